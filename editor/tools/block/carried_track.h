// A connection of which a block carries some segments away, or whose ends it moves.
#pragma once

#include <optional>
#include <vector>

#include "zibdb/extents.h"
#include "zibdb/numbers.h"

/// The area that was marked.
struct Region {
  const DbObs* outline;  ///< null: everything
  bool has(Point p) const;
  bool has(const Extents& box) const;
};

class CarriedTrack {
 public:
  explicit CarriedTrack(const DbConn& connection);

  /// With `breakTracks` segments are cut at the outline; else a routed run is taken whole or not.
  void take(const Region& region, bool breakTracks);
  /// That segment, or without `breakTracks` the routed run around it.
  void setTaken(int segment, bool breakTracks, bool isTaken);
  bool isTaken(int segment) const { return pieces_[segment].isTaken; }
  bool hasTaken() const;

  template <class Move>
  void carry(Move move) {
    for (Piece& piece : pieces_) piece.carried = move(piece.carried);
  }
  void lockTaken();
  void unrouteTaken();

  struct Nearest {
    int segment, distance, layer;
  };
  /// Of the segments that a block may take, where they are now.
  std::optional<Nearest> nearest(Point p) const;
  Extents boxOfTaken() const;
  void highlightTaken(const DbConn& connection) const;

  /// Gives the connection its corners: what was carried off is joined to what stayed, and to the
  /// pads as the open edit has them, by unrouted segments. Whether it has another shape now.
  bool writeInto(DbConn& connection) const;

 private:
  /// A corner, with the segment that begins there.
  struct Piece {
    DbCrn corner;
    Point carried;  ///< where the block has taken the corner
    bool isTaken = false;
  };

  int segments() const { return int(pieces_.size()) - 1; }
  int endOf(int segment) const;  ///< the corner that ends it: an arc has its centre between
  DbCrn cornerNow(int segment, int corner) const;
  std::pair<int, int> runAround(int segment) const;  ///< the routed segments, as first and end
  void cutAt(const DbObs& outline);

  std::vector<Piece> pieces_;
};
