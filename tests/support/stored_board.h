// What the tables of the active board hold, in forms that compare whatever their order.
#pragma once

#include <algorithm>
#include <set>
#include <string>
#include <vector>

#include "zibdb.h"
#include "zibdb/corners.h"
#include "zibdb/marker_types.h"
#include "zibdb/scratch.h"

/// All that a person would miss: lines of numbers, each beginning with the kind of its record.
class StoredBoard {
 public:
  StoredBoard() {
    for (int id = 1; id <= boardHeader().componentCount; ++id) addComponent(*CompGetPtr(id));
    for (int id = 1; id <= boardHeader().netCount; ++id)
      lines_.push_back({kKindNet, numberOf(NetGetPtr(id)->name), NetGetPtr(id)->reconnection});
    for (int id = 1; id <= boardHeader().connectionCount; ++id) addConnection(*ConnGetPtr(id));
    for (int id = 1; id <= boardHeader().obstacleCount; ++id)
      if (!isLeftBehind(ObsGetPtr(id)->owner)) addObstacle(*ObsGetPtr(id));
    DbText t;
    for (int id = 1; id <= boardHeader().textCount; ++id) {
      TextGet(id, &t);
      if (isLeftBehind(t.owner)) continue;
      const Point at = counted({t.x, t.y}, t.owner);
      lines_.push_back({kKindText, at.x, at.y, t.rotation, t.layer, t.height});
    }
    for (int id = 1; id <= boardHeader().errorCount; ++id) addMarker(id);
    std::ranges::sort(lines_);
  }

  bool operator==(const StoredBoard&) const = default;

  /// The first few lines that have gone (-) or come (+); empty when the boards are the same.
  std::string changesSince(const StoredBoard& before) const {
    constexpr size_t kMostLetters = 1500;
    std::vector<Line> changed;
    std::ranges::set_symmetric_difference(before.lines_, lines_, std::back_inserter(changed));
    std::string text;
    for (const Line& line : changed) {
      text += std::ranges::binary_search(before.lines_, line) ? "\n-" : "\n+";
      for (const int number : line) text += " " + std::to_string(number);
    }
    return text.substr(0, kMostLetters);
  }

 private:
  using Line = std::vector<int>;

  /// By its text: an Undo that loads the board again gives the names other ids.
  static int numberOf(int name) { return int(std::hash<std::string>()(NameStr(name)) % 1000003); }

  /// From the datum: a repair may shift the board and its datum alike.
  static Point counted(Point p, int owner = 0) {
    return owner != 0 ? p : wayBetween({boardHeader().datumX, boardHeader().datumY}, p);
  }

  /// The own footprint of a part that was undone goes with the next save.
  static bool isLeftBehind(int owner) {
    if (owner <= 0 || CompSymNext(0, owner) != 0) return false;
    const ScratchSym footprint;
    SymGet(owner, footprint.get());
    return footprint->original != 0;
  }

  void addComponent(const DbComp& c) {
    constexpr int kSeen = kCompLocked | kCompFixed | kCompBottom | kCompNotPlaced;
    const Point at = counted({c.x, c.y});
    Line line{kKindComponent, numberOf(c.name), at.x,          at.y,
              c.rotation,     c.flags & kSeen,  c.cluster != 0};
    const ScratchSym footprint;
    footprint->padCount = 0;
    if (c.footprint != 0) SymGet(c.footprint, footprint.get());
    for (const DbSymPad& pad : std::span(footprint->pad + 1, footprint->padCount))
      line.insert(line.end(), {pad.x, pad.y, pad.padstack});
    lines_.push_back(std::move(line));
  }

  /// By segments and vias: which way it runs, and where it bends by nothing, nobody sees. A pick
  /// drops such corners.
  void addConnection(const DbConn& connection) {
    const int net = connection.net != 0 ? numberOf(NetGetPtr(connection.net)->name) : 0;
    const auto segments = segmentsOf(connection);
    for (size_t i = 0; i < segments.size();) {
      const DbCrn& c = segments[i];
      const DbCrn* end = &c + 1;
      while (++i < segments.size() && goesStraightOn(c, *end)) ++end;
      const Point a = counted(placeOf(c)), b = counted(placeOf(*end));
      if (a == b && c.layer != 0) continue;
      const std::pair from{a.x, a.y}, to{b.x, b.y};
      const auto [low, high] = std::minmax(from, to);
      lines_.push_back({kKindConnection, net, low.first, low.second, high.first, high.second,
                        c.layer, c.layer != 0 ? c.width : 0});
    }
    for (const DbCrn& c : cornersOf(connection))
      if (const Point at = counted(placeOf(c)); c.via != 0)
        lines_.push_back({kKindConnection, net, at.x, at.y, c.via});
  }

  /// From the segment that begins at `a` into the one that begins at `b`.
  static bool goesStraightOn(const DbCrn& a, const DbCrn& b) {
    const Point way = wayBetween(placeOf(a), placeOf(b)),
                next = wayBetween(placeOf(b), placeOf((&b)[1]));
    const int64_t across = int64_t{way.x} * next.y - int64_t{way.y} * next.x;
    const int64_t along = int64_t{way.x} * next.x + int64_t{way.y} * next.y;
    const bool isAlike = a.layer != 0 && a.layer == b.layer && a.width == b.width && b.via == 0;
    const bool isAtArc = isArc(a) || isArc(b) || isArc((&b)[1]);
    return isAlike && across == 0 && along >= 0 && !isAtArc;
  }

  void addObstacle(const DbObs& obstacle) {
    Line line{kKindObstacle, obstacle.kind, obstacle.layer, obstacle.width};
    for (const DbCrn& c : std::span(obstacle.corner, obstacle.cornerCount)) {
      const Point at = counted(placeOf(c), obstacle.owner);
      line.insert(line.end(), {at.x, at.y});
    }
    lines_.push_back(std::move(line));
  }

  /// Without what it names: markers do not follow the ids of their objects. Those of unreached pads
  /// tell of a pour as it was filled last, which may have been before other edits.
  void addMarker(int id) {
    DbError marker;
    DbErrorGet(id, &marker);
    if (marker.type == kErrPadNotPoured) return;
    const Point at = counted({marker.x, marker.y});
    lines_.push_back(
        {kKindError, at.x, at.y, marker.type, marker.layer, marker.actual, marker.required});
  }

  std::vector<Line> lines_;
};

/// "U1.3 GND" for each end of a connection, by the number of the pad. Free vias are no pins.
inline std::set<std::string> pinsInNets() {
  std::set<std::string> pins;
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    const DbConn& c = *ConnGetPtr(id);
    const std::string net = c.net != 0 ? NameStr(NetGetPtr(c.net)->name) : "";
    for (const auto& [part, pad] : {std::pair{c.fromComp, c.fromPin}, {c.toComp, c.toPin}})
      if (part != 0 && CompGetPtr(part)->freeVia == 0)
        pins.insert(NameStr(CompGetPtr(part)->name) + ("." + std::to_string(pad)) + " " + net);
  }
  return pins;
}
