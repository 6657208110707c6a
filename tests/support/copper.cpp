/*
 * Makes padstacks, packages and routes for tests and reads copper back out of the records.
 * copperOf and copperOfObstacles flatten corners into straight track pieces and vias, which
 * holdsAll compares. groupsByTouch and groupsByCorners sort a net's pins into connected groups,
 * one by geometry, the other by equal corner points, and share pinsOf, Groups and result, so their
 * answers can be set side by side. Both put the pins into Groups ahead of any other copper,
 * because result takes a pin's index for its item number.
 */
#include "support/copper.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>
#include <set>
#include <tuple>

#include "zibdb/layer_table.h"
#include "zibdb/scratch.h"

// Clears the levels that are left out, so a shape from an earlier definition does not linger
// there. An id that is not yet valid is reached by creating padstacks until it is.
void definePadstack(int id, int radius, int layer) {
  DbThru padstack;
  while (!KindIdValid(kKindPadstack, id)) ThruCreate();
  ThruGet(id, &padstack);
  for (int l = 1; l <= kMaxLayers; ++l) {
    const bool hasShape = layer == kAllLayers || l == layer;
    padstack.level[l] = {};
    if (hasShape) padstack.level[l] = {radius, radius, radius, radius, 0, kShapeRound, 0, 0};
  }
  ThruPut(id, &padstack);
}

// The only pin sits in slot 1 under the name that PlacedPart::pad gives to pad 1.
int packageOf(int pinType) {
  const int id = PackCreate();
  ScratchPack package;
  DbDefault(kKindPackage, package.get(), id);
  package->pinCount = 1;
  package->pin[1] = {};
  package->pin[1].pinName = kNumberName + 1;
  package->pin[1].pinType = uint8_t(pinType);
  PackPut(id, package.get());
  return id;
}

int addRoute(PadOf from, PadOf to, const std::vector<Bend>& corners, const char* net) {
  const int id = ConnCreate();
  ScratchConn connection;
  DbDefault(kKindConnection, connection.get(), id);
  connection->net = int16_t(Board::net(net));
  connection->fromComp = int16_t(from.component);
  connection->fromPin = int16_t(from.pad);
  connection->toComp = int16_t(to.component);
  connection->toPin = int16_t(to.pad);
  connection->cornerCount = int16_t(corners.size());
  for (size_t i = 0; i < corners.size(); ++i) {
    DbCrn& corner = connection->corner[i] = {};
    corner.x = corners[i].at.x;
    corner.y = corners[i].at.y;
    corner.width = corners[i].width;
    corner.via = uint8_t(corners[i].via);
    // A layer covers the segment that starts at its corner, and none starts at the last one:
    // layers 1, 2, 2 are stored as 1, 2, 0.
    corner.layer = i + 1 < corners.size() ? uint8_t(corners[i].layer) : 0;
  }
  ConnPutChecked(id, connection.get());
  return id;
}

std::vector<int> connectionsOf(int net) {
  std::vector<int> ids;
  for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id)) ids.push_back(id);
  // Ascending ids make the result independent of the order of the net's chain.
  std::sort(ids.begin(), ids.end());
  return ids;
}

// ------------------------------------------------------------------------------------- geometry

namespace {

// How far a point may be off a track's centre line and still lie on it for liesOn. kTouching is
// far stricter and decides whether copper is joined.
constexpr double kCutTolerance = 6.5;
constexpr double kTouching = 0.01;

// Measures to the centre line and ignores the width. The foot of the perpendicular is clamped to
// the piece: from (130, 40) to the piece (0, 0)-(100, 0) the share 1.3 becomes 1 and the distance
// is 50. `length` is the squared length; a piece of length 0 is treated as a point.
double distance(double px, double py, const TrackPiece& t) {
  const double dx = double(t.b.x) - t.a.x, dy = double(t.b.y) - t.a.y;
  const double length = dx * dx + dy * dy;
  const double share =
      length == 0 ? 0 : std::clamp(((px - t.a.x) * dx + (py - t.a.y) * dy) / length, 0.0, 1.0);
  return std::hypot(px - (t.a.x + share * dx), py - (t.a.y + share * dy));
}

// Cross product whose sign tells on which side of the line from a to b the point p lies; 0 means
// on it. Working in double keeps large coordinates from overflowing.
double side(Point a, Point b, Point p) {
  return (double(b.x) - a.x) * (double(p.y) - a.y) - (double(b.y) - a.y) * (double(p.x) - a.x);
}

bool touch(const TrackPiece& s, const TrackPiece& t) {
  // The ends are tested first, because side gives 0 for a point on the line and the strict
  // crossing test below would miss a T joint or an overlap along one line.
  if (distance(s.a.x, s.a.y, t) < kTouching || distance(s.b.x, s.b.y, t) < kTouching ||
      distance(t.a.x, t.a.y, s) < kTouching || distance(t.b.x, t.b.y, s) < kTouching) {
    return true;
  }
  return side(s.a, s.b, t.a) * side(s.a, s.b, t.b) < 0 &&
         side(t.a, t.b, s.a) * side(t.a, t.b, s.b) < 0;
}

// Tests 41 evenly spaced points, both ends included. Each may be held by a different track, so a
// piece that is cut in two in the other image still counts. Widths are not compared.
bool liesOn(const TrackPiece& piece, const std::vector<TrackPiece>& tracks) {
  constexpr int kSamples = 40;
  for (int i = 0; i <= kSamples; ++i) {
    const double share = double(i) / kSamples;
    const double x = piece.a.x + share * (double(piece.b.x) - piece.a.x);
    const double y = piece.a.y + share * (double(piece.b.y) - piece.a.y);
    const bool isHeld = std::any_of(tracks.begin(), tracks.end(), [&](const TrackPiece& t) {
      return t.layer == piece.layer && distance(x, y, t) <= kCutTolerance;
    });
    if (!isHeld) return false;
  }
  return true;
}

// A layer other than 0 replaces the corners' own. The via is taken before the skip, so one on the
// last corner or at the start of an unrouted segment is kept too.
void addCorners(CopperImage& image, const DbCrn* corner, int count, int layer) {
  for (int i = 0; i < count; ++i) {
    const Point at{corner[i].x, corner[i].y};
    if (corner[i].via != 0) image.vias.push_back({at, corner[i].via});
    const int own = layer != 0 ? layer : corner[i].layer;
    if (i + 1 == count || own == 0) continue;
    const Point next{corner[i + 1].x, corner[i + 1].y};
    if (at != next) image.tracks.push_back({at, next, own, corner[i].width});
  }
}

// Disjoint sets: each item points to a parent, and a root points to itself. Items number from 0 in
// the order of add, and join hangs one root under the other, so joining twice does no harm.
class Groups {
 public:
  int add() {
    parent_.push_back(int(parent_.size()));
    return parent_.back();
  }
  int find(int i) const { return parent_[i] == i ? i : find(parent_[i]); }
  void join(int a, int b) { parent_[find(a)] = find(b); }

 private:
  std::vector<int> parent_;
};

struct PinPlace {
  PadOf pin;
  Point at;
  int padstack;
};

// The map keeps a pad once even when several connections end there, and orders the pins by
// component and pad.
std::vector<PinPlace> pinsOf(int net) {
  std::map<std::pair<int, int>, PinPlace> pins;
  for (const int id : connectionsOf(net)) {
    const DbConn& c = *ConnGetPtr(id);
    for (const PadOf pin : {PadOf{c.fromComp, c.fromPin}, PadOf{c.toComp, c.toPin}}) {
      if (pin.component == 0) continue;
      DbSymPad pad;
      SymGetPadIdx(pin.component, pin.pad, &pad);
      pins[{pin.component, pin.pad}] = {pin, {pad.x, pad.y}, pad.padstack};
    }
  }
  std::vector<PinPlace> list;
  for (const auto& [key, pin] : pins) list.push_back(pin);
  return list;
}

/// The layers on which a padstack touches tracks.
std::vector<int> layersOf(int padstack) {
  const dbView header = boardHeader();
  std::vector<int> layers;
  for (int layer = 1; layer <= header.layerCount; ++layer) {
    DbThruLev shape;
    ThruGetLev(padstack, layer, &shape);
    const bool hasTracks = carriesTracks(layer);
    if (hasTracks && shape.shape != kShapeNone) layers.push_back(layer);
  }
  return layers;
}

bool hasCopper(int padstack, int layer) {
  const std::vector<int> layers = layersOf(padstack);
  return std::find(layers.begin(), layers.end(), layer) != layers.end();
}

bool shareLayer(int padstack, int other) {
  const std::vector<int> layers = layersOf(padstack);
  return std::any_of(layers.begin(), layers.end(),
                     [other](int layer) { return hasCopper(other, layer); });
}

PinGroups result(const std::vector<PinPlace>& pins, const Groups& groups) {
  PinGroups found;
  std::map<int, int> numbers;
  for (size_t i = 0; i < pins.size(); ++i) {
    found.pins.push_back(pins[i].pin);
    // Roots become 0, 1, 2 in the order in which the pins meet them: roots 7, 3, 7 give 0, 1, 0
    // and a count of 2. Which item happened to be the root thus does not show.
    found.group.push_back(numbers.emplace(groups.find(int(i)), int(numbers.size())).first->second);
  }
  found.count = int(numbers.size());
  return found;
}

}  // namespace

CopperImage copperOf(int net) {
  CopperImage image;
  for (const int id : connectionsOf(net)) {
    const DbConn& connection = *ConnGetPtr(id);
    addCorners(image, connection.corner, connection.cornerCount, 0);
    for (const int component : {connection.fromComp, connection.toComp}) {
      // A part flagged as a free via or test point counts as a via with the padstack of its pad 1.
      if (component == 0 || !(CompGetPtr(component)->freeVia & kFreeViaOrTestPoint)) continue;
      DbSymPad pad;
      SymGetPadIdx(component, 1, &pad);
      image.vias.push_back({{pad.x, pad.y}, pad.padstack});
    }
  }
  return image;
}

CopperImage copperOfObstacles() {
  CopperImage image;
  // Stops at the first id that is not valid.
  for (int id = 1; KindIdValid(kKindObstacle, id); ++id) {
    const DbObs& obstacle = *ObsGetPtr(id);
    if (obstacle.kind != kObsTrack || !(obstacle.flags & kObsLooseTrack)) continue;
    addCorners(image, obstacle.corner, obstacle.cornerCount, obstacle.layer);
  }
  return image;
}

// Works one way only: b may have more copper than a. Tracks may be off by kCutTolerance, but vias
// must agree exactly in place and padstack.
bool holdsAll(const CopperImage& b, const CopperImage& a) {
  for (const TrackPiece& piece : a.tracks) {
    if (!liesOn(piece, b.tracks)) return false;
  }
  return std::all_of(a.vias.begin(), a.vias.end(), [&](const ViaPlace& via) {
    return std::any_of(b.vias.begin(), b.vias.end(), [&](const ViaPlace& other) {
      return other.at == via.at && other.padstack == via.padstack;
    });
  });
}

bool PinGroups::joined(PadOf a, PadOf b) const {
  const auto groupOf = [this](PadOf pin) {
    for (size_t i = 0; i < pins.size(); ++i) {
      if (pins[i].component == pin.component && pins[i].pad == pin.pad) return group[i];
    }
    return -1;
  };
  // A pin that is not listed gives -1, so two unknown pins do not count as joined.
  return groupOf(a) >= 0 && groupOf(a) == groupOf(b);
}

PinGroups groupsByTouch(int net) {
  const std::vector<PinPlace> pins = pinsOf(net);
  const CopperImage image = copperOf(net);
  struct Item {
    TrackPiece place;
    int padstack;  ///< 0: a track
  };
  std::vector<Item> items;
  // Pins and vias become pieces of length 0, told from tracks by their padstack.
  for (const PinPlace& pin : pins) items.push_back({{pin.at, pin.at, 0, 0}, pin.padstack});
  for (const ViaPlace& via : image.vias) items.push_back({{via.at, via.at, 0, 0}, via.padstack});
  for (const TrackPiece& track : image.tracks) items.push_back({track, 0});
  const auto meet = [](const Item& a, const Item& b) {
    if (a.padstack && b.padstack) {
      return a.place.a == b.place.a && shareLayer(a.padstack, b.padstack);
    }
    if (!a.padstack && !b.padstack) {
      return a.place.layer == b.place.layer && touch(a.place, b.place);
    }
    const Item &point = a.padstack ? a : b, &track = a.padstack ? b : a;
    // The distance runs to the centre of the pad or via, so a track that only reaches its rim does
    // not count.
    return hasCopper(point.padstack, track.place.layer) &&
           distance(point.place.a.x, point.place.a.y, track.place) < kTouching;
  };
  Groups groups;
  for (size_t i = 0; i < items.size(); ++i) {
    groups.add();
    for (size_t j = 0; j < i; ++j) {
      if (meet(items[i], items[j])) groups.join(int(i), int(j));
    }
  }
  return result(pins, groups);
}

// Joins only corners at the very same point and layer, so tracks that cross or meet midway stay
// apart, unlike in groupsByTouch. With `links` the two pins of a connection are joined whatever
// its copper.
PinGroups groupsByCorners(int net, bool links) {
  const std::vector<PinPlace> pins = pinsOf(net);
  Groups groups;
  std::map<std::tuple<int, int, int>, int> places;  // x, y, layer
  const auto place = [&](Point at, int layer) {
    const auto [found, isNew] = places.try_emplace({at.x, at.y, layer}, 0);
    if (isNew) found->second = groups.add();
    return found->second;
  };
  const auto joinLayers = [&](int item, Point at, int padstack) {
    for (const int layer : layersOf(padstack)) groups.join(item, place(at, layer));
  };
  // All pins are added before joinLayers runs, since place adds items as well and would shift the
  // pins' numbers.
  for (size_t i = 0; i < pins.size(); ++i) groups.add();
  for (size_t i = 0; i < pins.size(); ++i) joinLayers(int(i), pins[i].at, pins[i].padstack);
  const CopperImage image = copperOf(net);
  // The via gets an item of its own, which ties together its places on all the layers it touches.
  for (const ViaPlace& via : image.vias) joinLayers(groups.add(), via.at, via.padstack);
  for (const TrackPiece& t : image.tracks) groups.join(place(t.a, t.layer), place(t.b, t.layer));
  const auto indexOf = [&](int component, int pad) {
    const auto pin = std::find_if(pins.begin(), pins.end(), [&](const PinPlace& p) {
      return p.pin.component == component && p.pin.pad == pad;
    });
    return int(pin - pins.begin());
  };
  for (const int id : connectionsOf(net)) {
    const DbConn& c = *ConnGetPtr(id);
    if (links) groups.join(indexOf(c.fromComp, c.fromPin), indexOf(c.toComp, c.toPin));
  }
  return result(pins, groups);
}

int unroutedPieces(int net) {
  std::set<std::tuple<int, int, int, int>> pieces;
  for (const int id : connectionsOf(net)) {
    const DbConn& c = *ConnGetPtr(id);
    for (int i = 0; i + 1 < c.cornerCount; ++i) {
      if (c.corner[i].layer != 0) continue;
      std::pair a{c.corner[i].x, c.corner[i].y}, b{c.corner[i + 1].x, c.corner[i + 1].y};
      // Ordering the ends lets the set count a piece once, whichever way it is drawn: (5, 0)-(1,
      // 0) and (1, 0)-(5, 0) are the same.
      if (b < a) std::swap(a, b);
      pieces.insert({a.first, a.second, b.first, b.second});
    }
  }
  return int(pieces.size());
}
