// A small board to try things on. It is made active when it comes into being and deleted with
// its records when it goes.
//
//   Board board;
//   const int u1 = board.component("U1", {1000, 2000}).pad({100, 0});
//   const int u2 = board.component("U2", {5000, 2000}).pad({100, 0});
//   const int route = board.connect({u1, 1}, {u2, 1});
#pragma once

#include <initializer_list>

#include "zibdb.h"
#include "zibdb/numbers.h"

dbView header();  ///< of the active board

/// A component with a footprint of its own, named as the component is.
class PlacedPart {
 public:
  explicit PlacedPart(int id) : id_(id) {}
  operator int() const { return id_; }

  PlacedPart& pad(Point at, int padstack = 1);

 private:
  int id_;
};

struct PadOf {
  int component;
  int pad;
};

class Board {
 public:
  explicit Board(const char* name = "board", int viaPadstacks = 1);
  ~Board();
  Board(const Board&) = delete;
  Board& operator=(const Board&) = delete;

  void activate() { SetActiveDatabase(id_); }

  PlacedPart component(const char* name, Point origin, int footprint = 0);
  int footprint(const char* name, std::initializer_list<Point> pads = {});
  static int net(const char* name);  ///< the one of that name, or a new one

  /// An unrouted connection from pad to pad.
  int connect(PadOf from, PadOf to, const char* net = "N1");
  /// A routed connection that ends at no pad.
  int track(std::initializer_list<Point> corners, int layer = 1, int width = 200);
  int obstacle(std::initializer_list<Point> corners, int owner = 0, int kind = 0, int layer = 1);
  int text(const char* text, Point at, int owner = 0);

  /// The same shape on every layer; with `layer` only on that one.
  void padstack(int id, PadShape shape, int halfWidth, int halfHeight, int layer = 0);
  /// A colour rule; the hidden colour hides.
  void color(int rule, int layer, uint32_t value, int kind = 0);

  static Point corner(int connection, int index);

  /// Has the open edit delete a record.
  static void markDeleted(int kind, int id);

 private:
  int id_;
};
