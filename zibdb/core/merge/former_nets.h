// What becomes of a board's copper when a file brings parts, tracks and drawings.
//
// The connections of both are in the table then. A pin that the file has on another net leaves its
// own with its copper. Where the file has all parts of a net, so does one that it has on none; and
// when the file has routed the net, its copper takes the place of the former.
//
// A net that goes on at parts which the file lacks is shared: the file can not show all of it. The
// pins and the copper of the board stay then, and the file only adds what is new.
//
// No two nets may meet after that. Tracks and vias of the board give way to what the file brings or
// moves, and those of the file to the parts and drawings that only the board has. What both have
// stands as the file has it and pushes nothing away, and a net that both have alike stays
// untouched.
#pragma once

#include <array>
#include <map>
#include <set>
#include <vector>

#include "zibdb/copper_clearing.h"
#include "zibdb/core/merge/copper_there.h"
#include "zibdb/core/merge/swaps.h"

class FormerNets {
 public:
  explicit FormerNets(const SharedSwaps& swaps);

  void noteUpdate(int component);  ///< before the file's record takes its place
  /// The file has this drawing of the board itself; `isNew`: the board had not.
  void noteDrawing(const DbObs& drawn, bool isNew);
  /// A via of the file that has a padstack of the board there.
  void noteOtherVia(Point at) { otherVias_.insert({at.x, at.y}); }
  /// Once the file's parts are in their places. False when all connections are as they were.
  bool giveWay();

 private:
  /// As the board has it.
  struct Net {
    std::vector<int> connections;
    std::set<Pad> parts;                          ///< their pins
    std::set<Pad> vias;                           ///< free ones that the file has not
    CopperClaim leavers{CopperClaim::kTouching};  ///< pins that leave it or move, where they were
    bool hasLeavers = false, keepsPins = false, isRouted = false;
  };
  struct FileNet {
    std::vector<int> connections;
    CopperThere copper, there;  ///< the file's own, and the board's before anything gives way
    bool isRouted = false;
  };
  enum class Origin { kBoard, kBoth, kFile };  ///< kFile: it was not there before, or elsewhere
  using Drawing = std::array<int, 5>;

  bool fileHasNets() const;
  void readNets();
  void setAlikeAside();
  template <class Visit>
  void eachOfFile(Visit visit) const;
  bool isOfFile(int component) const;
  bool speaksFor(Pad pad) const;
  bool hasMoved(Pad updated) const;
  int netNow(Pad pad) const;
  Origin originOf(Pad pad) const;
  Origin originOf(const DbObs& drawn, int component) const;
  template <class Visit>
  void eachDrawing(Visit visit) const;
  void claimRoom();
  void clearOtherVias();
  void clearFile();
  void clearBoard();

  Net formerNet(int net) const;
  CopperThere copperThere(const Net& former) const;
  void reportPins(int net, const Net& former) const;
  bool isReplaced(int net, const Net& former) const;
  bool clearNet(int net, const Net& former);
  bool bringsNew(int net, const Net& former);
  bool reduceToNew(int connection, const CopperThere& there);
  void cut(const Net& former);
  void traceAnew(const std::vector<int>& nets) const;
  void deleteCopperWithoutPins() const;

  const SharedSwaps& swaps_;
  const int connections_, components_;  ///< those of the board come first
  std::map<int, Point> updatedParts_;   ///< with their former places
  std::map<Pad, PlacedPad> updated_;
  std::map<Drawing, bool> drawnByFile_;
  std::set<std::pair<int, int>> otherVias_;
  std::map<Pad, int> netInFile_, netOnBoard_;
  std::map<int, FileNet> fileNets_;  ///< but for those that both have alike
  std::set<int> shared_, alike_;     ///< nets
  CopperClearing stays_{"copper of the board", "Copper of the board"};
  CopperClearing comes_{"copper of the file", "Copper of the file"};
  std::vector<int> gone_;                ///< connections
  std::set<int> goneVias_, copiedVias_;  ///< free ones; the board has the copied ones otherwise
};
