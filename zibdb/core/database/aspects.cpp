/*
 * Works out a 32-bit number for each aspect of parts, nets, layers, padstacks, footprints and the
 * board's own drawing, so that two states can be compared number by number. State does this in its
 * constructor: its add methods bring names, uids and lengths to a form that does not depend on the
 * board, mix them with Print and collect what is not 0. presentState then sorts the result and
 * removes double keys. The table kPartFields serves both ways, as its rows can look at a field and
 * also copy it. All of it reads the active database, which must be open.
 */
#include "zibdb/core/database/aspects.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <limits>
#include <map>
#include <set>
#include <string_view>

#include "zibdb/attributes.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/database/rules.h"
#include "zibdb/core/tables/footprint_table.h"
#include "zibdb/core/tables/obstacle_table.h"
#include "zibdb/core/tables/package_table.h"
#include "zibdb/core/tables/text_table.h"
#include "zibdb/database.h"
#include "zibdb/mirror.h"
#include "zibdb/pin.h"
#include "zibdb/properties.h"
#include "zibdb/routed_copper.h"

namespace {

// Mixes values into one number, and their order counts. What has no fixed order must therefore be
// sorted first or have its prints added up. Zeros at the start leave no trace: Print(0, 0) is 0
// and Print(0, 7) equals Print(7).
class Print {
 public:
  template <class... Values>
  explicit Print(Values... values) {
    (add(values), ...);
  }
  void add(int64_t value) {
    // Numbers can be compared only if they were mixed in the same way, so another constant or
    // rotation would make everything look changed.
    constexpr uint32_t kMix = 0x9E3779B1;
    number_ = (std::rotl(number_, 5) ^ uint32_t(value)) * kMix;
  }
  void add(std::string_view text) {
    for (const char letter : text) add(letter);
  }
  // The implicit conversion lets one Print be a value within another.
  operator uint32_t() const { return number_; }

 private:
  uint32_t number_ = 0;
};

int32_t printOfName(int name) {
  return name > 0 ? Print(std::string_view(NameStr(name))) : Print();
}

// These templates make plain functions out of a member or a mask, since the table of fields holds
// function pointers.
template <auto field>
int32_t numberIn(const DbComp& part) {
  return part.*field;
}
template <auto field>
void copyField(const DbComp& from, DbComp& to) {
  to.*field = from.*field;
}
template <int flags>
int32_t flagsIn(const DbComp& part) {
  return part.flags & flags;
}
template <int flags>
void copyFlags(const DbComp& from, DbComp& to) {
  // Bits outside the mask stay. With mask 6, a target of 9 and a source of 4, the result is 9 | 4
  // = 13.
  to.flags = int16_t((to.flags & ~flags) | (from.flags & flags));
}

// A footprint that was derived from another names it in `original`; the part then counts as having
// that one. Null if the part's footprint has no record.
const DbSym* originalOf(const DbComp& part) {
  const auto& footprints = activeDb->footprints->records;
  const DbSym* const own = footprints.at(part.footprint);
  return own && own->original != 0 ? footprints.at(own->original) : own;
}

int32_t typeOf(const DbComp& part) {
  const DbPack* const package = activeDb->packages->records.at(part.package);
  return Print(printOfName(part.partType), package ? printOfName(package->name) : 0);
}

// The cast keeps kCompMark2 to 16 bits. If it were negative, widening it to int would set the
// upper half of the mask as well.
constexpr int kMarkFlags = kCompNotSelectable | kCompKey | kCompMemory | kCompDecoupler |
                           kCompMark1 | uint16_t(kCompMark2);
constexpr PartField kPartFields[] = {
    {kValue, [](const DbComp& part) { return printOfName(part.value); }, copyField<&DbComp::value>},
    {kPartType, typeOf,
     [](const DbComp& from, DbComp& to) {
       to.partType = from.partType, to.package = from.package;
     }},
    {kFootprint,
     [](const DbComp& part) {
       // The name comes from the original but the number of pads from the part itself.
       const DbSym* const original = originalOf(part);
       return original ? Print(printOfName(original->name), padCountOf(part)) : 0;
     },
     [](const DbComp& from, DbComp& to) {  // a part gets its own back once it is in its place
       if (isFreeVia(from)) to.footprint = from.footprint;
     }},
    {kGroup, numberIn<&DbComp::group>, copyField<&DbComp::group>},
    {kLocks, flagsIn<kLockFlags>, copyFlags<kLockFlags>},
    {kMarks, flagsIn<kMarkFlags>, copyFlags<kMarkFlags>},
};

/// A track, an arc or a via: where it begins, ends and has its centre, its width and layer.
using Piece = std::array<int32_t, 8>;

/// Their places and padstacks.
using Vias = std::set<std::array<int, 3>>;

/// More or fewer of the kind that a net has most are no change of its kinds.
uint32_t printOfKinds(const Vias& vias) {
  // Vias are a set of places and padstacks, so one that several connections share is counted once.
  std::map<int, uint32_t> counts;  // by padstack
  for (const auto& [x, y, padstack] : vias) ++counts[padstack];
  const auto most =
      std::ranges::max_element(counts, {}, [](const auto& one) { return one.second; });
  // With 10 vias of A and 2 of B, A counts as 0 and B as 2, which gives A * 1 + B * 3 below. An
  // eleventh via of A changes nothing, a third of B does.
  if (most != counts.end()) most->second = 0;
  // A sum, since the map is ordered by padstack ids and these differ between boards.
  uint32_t print = 0;
  for (const auto& [padstack, count] : counts)
    print += uint32_t(printOfName(ThruGetPtr(padstack)->name)) * (count + 1);
  return print;
}

class State {
 public:
  State() { addParts(), addNets(), addLayers(), addPadstacks(), addDrawings(); }
  std::vector<Noted> all;

 private:
  // A number of 0 is left out. Where a thing must be noted even so, the callers set a bit with `|
  // 1` or `| 2`.
  void add(int32_t uid, int32_t aspect, uint32_t number) {
    if (number != 0) all.emplace_back(uid, aspect, int32_t(number), 0);
  }
  /// In a part of an inch that divides the units of all boards.
  uint32_t length(int64_t units) const { return uint32_t(units) * unit_; }
  int32_t uidOfLayer(int layer) const { return layer != 0 ? LevGetPtr(layer)->uid : 0; }
  // Net 0 and negative numbers stand for no record and pass through unchanged.
  static int32_t uidOfNet(int net) { return net > 0 ? NetGetPtr(net)->uid : net; }

  void addParts();
  void addNets();
  void addLayers();
  void addPadstacks();
  void addDrawings();
  Print printOf(const DbSym& footprint, bool isFromBelow) const;
  Print printOf(const DbObs& shape) const;
  Print printOf(const DbText& text) const;
  int32_t printOf(std::vector<Piece>& tracks) const;
  void addPieces(RouteCorners route, std::vector<Piece>& pieces, bool onlyLocked) const;

  // Must stay before unit_, which is worked out from it. Both are ready when the constructor's
  // body calls the add methods.
  const dbView& board_ = boardHeader();
  const uint32_t unit_ = uint32_t(std::llround(board_.baseUnitInches * 121'920'000));
};

void State::addParts() {
  // First the net of each pad is gathered from the connections, as parts do not hold it. Index 0
  // is unused for parts and pads alike.
  std::vector<std::vector<int32_t>> nets(board_.componentCount + 1);
  std::vector<uint32_t> fields(board_.componentCount + 1);
  for (int id = 1; id <= board_.componentCount; ++id)
    nets[id].resize(padCountOf(*CompGetPtr(id)) + 1);
  for (int id = 1; id <= board_.connectionCount; ++id)
    eachEnd(*ConnGetPtr(id), [&, net = ConnGetPtr(id)->net](Pin pin) {
      // Ends at a pad that the part does not have are passed over, or they would write past the
      // vector.
      if (pin.pad < std::ssize(nets[pin.component])) nets[pin.component][pin.pad] = uidOfNet(net);
    });
  const int value = SymAttrInt("VALUE");
  // Added up, so the order in which the attributes were made does not count. VALUE is left out
  // because kValue covers it.
  for (const DbAttr& field : attributesOf(kAttrPartField, kKindComponent, 0))
    if (field.minorId != value && field.majorId <= board_.componentCount)
      fields[field.majorId] += Print(field.minorId, printOfName(field.name));
  for (int id = 1; id <= board_.componentCount; ++id) {
    const DbComp& part = *CompGetPtr(id);
    add(part.uid, kNameOfPart, printOfName(part.name) | 1);
    for (const PartField& field : kPartFields) add(part.uid, field.aspect, field.look(part));
    // Measured from the datum, so a moved datum alone is no change. A free via has its net here,
    // taken from its last pad, because the loop over pins below is not reached for it.
    add(part.uid, kPlace,
        Print(length(part.x - board_.datumX), length(part.y - board_.datumY), part.rotation,
              part.flags & kPlaceFlags, isFreeVia(part) ? nets[id].back() : 0) |
            1);
    // This is the kPlace entry just added; it is sure to be there because `| 1` keeps its number
    // from being 0.
    if (part.flags & kCompNotPlaced) all.back().save = kNobodys;
    add(part.uid, kFields, fields[id]);
    if (isFreeVia(part)) continue;
    // If there is an original, the part's own footprint has a record too, so it can be
    // dereferenced here.
    if (const DbSym* const original = originalOf(part))
      add(part.uid, kPads,
          Print(printOfName(original->name),
                printOf(*activeDb->footprints->records.at(part.footprint),
                        part.flags & kCompBottom)));
    if (part.cluster != 0) add(part.uid, kCluster, CompGetPtr(part.cluster)->uid);
    // A pad without a net has 0 and gets no entry.
    for (size_t pad = 1; pad < nets[id].size(); ++pad)
      add(part.uid, kNetOfPin + int(pad), nets[id][pad]);
  }
}

/// As one sees it from above, since a part that is turned over has the same pads.
Print State::printOf(const DbSym& footprint, bool isFromBelow) const {
  // A mirrored footprint with a pad at x = -50 gives 50 when seen from below, just like an
  // unmirrored one with the pad at 50.
  const auto across = [&](int x) { return length(isFromBelow ? -x : x); };
  Print print(across(footprint.insertX), length(footprint.insertY));
  for (int i = 1; i <= footprint.padCount; ++i) {
    const DbSymPad& pad = footprint.pad[i];
    print.add(across(pad.x)), print.add(length(pad.y)), print.add(pad.flags);
    print.add(printOfName(pad.pinName)), print.add(nameFromAbove(pad.padstack));
  }
  return print;
}

// A corner stands for the piece that starts at it, so its lock, width and layer are those of that
// piece. nextCorner steps over the centre of an arc, which is stored as the corner right after its
// start.
void State::addPieces(RouteCorners route, std::vector<Piece>& pieces, bool onlyLocked) const {
  const auto add = [&](Point a, Point b, Point centre, int width, int layer) {
    // The lesser end comes first, so that a track drawn the other way round is the same piece:
    // from (5, 0) to (2, 0) becomes (2, 0) to (5, 0).
    if (std::pair(b.x, b.y) < std::pair(a.x, a.y)) std::swap(a, b);
    pieces.push_back({a.x, a.y, b.x, b.y, centre.x, centre.y, width, layer});
  };
  for (int i = 0; i < int(route.size()); i = nextCorner(route, i)) {
    const Point from = placeOf(route[i]);
    if (onlyLocked && !(route[i].flags & kCornerLocked)) continue;
    if (route[i].via != 0) add(from, from, from, 0, 0);
    // The last corner starts no piece, and one on layer 0 starts no track.
    if (i >= route.last() || route[i].layer == 0) continue;
    const Point to = placeOf(route[nextCorner(route, i)]);
    // A straight piece has (0, 0) here, and printOf tells arcs from it by that.
    const Point centre = startsArc(route, i) ? placeOf(route[i + 1]) : Point{};
    add(from, to, centre, route[i].width, uidOfLayer(route[i].layer));
  }
}

/// Connections share tracks: so each piece counts once. Those that move along with their parts are
/// the same, so they count from the corner of all.
int32_t State::printOf(std::vector<Piece>& tracks) const {
  // Sorting brings equal pieces together for unique and gives Print a fixed order. The caller's
  // vector is changed.
  std::ranges::sort(tracks);
  tracks.erase(std::unique(tracks.begin(), tracks.end()), tracks.end());
  // For x the first end is enough, as addPieces put the lesser x there; for y either end may be
  // the lower.
  Point corner{std::numeric_limits<int32_t>::max(), std::numeric_limits<int32_t>::max()};
  for (const Piece& piece : tracks)
    corner = {std::min(corner.x, piece[0]), std::min({corner.y, piece[1], piece[3]})};
  Print print;
  for (const Piece& piece : tracks) {
    const bool isArc = piece[4] != 0 || piece[5] != 0;
    // Indices 0 to 3 are the ends, 4 and 5 the centre, 6 the width. With the corner at (100, 40),
    // a track from (120, 40) to (150, 40) counts as 20, 0, 50, 0. The centre is moved only for
    // arcs, and the width never.
    for (int i = 0; i < 7; ++i)
      print.add(length(i >= (isArc ? 6 : 4) ? piece[i] : piece[i] - (i % 2 ? corner.y : corner.x)));
    // The layer's uid is no length, so it is not scaled.
    print.add(piece[7]);
  }
  return print;
}

void State::addNets() {
  std::vector<std::vector<Piece>> tracks(board_.netCount + 1), locked = tracks;
  std::vector<Vias> vias(board_.netCount + 1);
  for (int id = 1; id <= board_.connectionCount; ++id) {
    const DbConn& route = *ConnGetPtr(id);
    // Both lists are indexed by net, and a locked piece goes into both: locking changes
    // kTrackLocks but leaves kTracks alone.
    addPieces(route, tracks[route.net], false), addPieces(route, locked[route.net], true);
    for (const DbCrn& corner : cornersOf(route))
      if (corner.via != 0) vias[route.net].insert({corner.x, corner.y, corner.via});
  }
  for (int id = 1; id <= board_.netCount; ++id) {
    const DbNet& net = *NetGetPtr(id);
    const Rules rules = rulesOfNet(id);
    Print print;
    // Choices are plain numbers; only the lengths depend on the board's unit.
    for (const int choice : rules.choices) print.add(choice);
    for (const int size : rules.lengths) print.add(length(size));
    add(net.uid, kNameOfNet, printOfName(net.name) | 1);
    add(net.uid, kTracks, printOf(tracks[id]) | 1);
    add(net.uid, kTrackLocks, printOf(locked[id]));
    add(net.uid, kNetRules, print), add(net.uid, kNetColor, net.color);
    // The added bit makes sure that a net with none of these flags is noted as well.
    add(net.uid, kRouting, (net.flags & kRoutingFlags) | 2);
    add(net.uid, kViaKinds, printOfKinds(vias[id]) | 1);
  }
}

void State::addLayers() {
  std::array<uint32_t, kMaxLayers + 1> planes{};
  // The minor id is the layer here and serves as an index, hence the check of its range. Adding up
  // the uids makes the order of the attributes irrelevant.
  for (const DbAttr& plane : attributesOf(kAttrNetPlane, kKindNet, 0))
    if (plane.value != 0 && plane.minorId >= 0 && plane.minorId <= kMaxLayers)
      planes[plane.minorId] += uidOfNet(plane.majorId);
  for (int id = 1; id <= board_.layerCount; ++id) {
    Print print;
    for (const int size : rulesOfLayer(id).lengths) print.add(length(size));
    add(LevGetPtr(id)->uid, kSpacings, print), add(LevGetPtr(id)->uid, kPlaneNets, planes[id]);
  }
}

void State::addPadstacks() {
  constexpr int kOwnFlags = kPadNotInForce;  ///< others follow from the padstack's and its hole
  for (int id = 1; id <= board_.padstackCount; ++id) {
    const DbThru& padstack = *ThruGetPtr(id);
    // One entry without a layer for the padstack as a whole, then one for each layer. The key is
    // made from the name, so renaming a padstack makes it another one.
    add(uidByName(padstack.name), kPadSize, Print(padstack.flags) | 1);
    for (int layer = 1; layer <= board_.layerCount; ++layer) {
      const DbThruLev& pad = padstack.level[layer];
      Print size(pad.shape);
      // Where there is no pad, only that fact counts; sizes left in the record must not look like
      // a change.
      if (pad.shape != kShapeNone)
        size = Print(length(pad.left), length(pad.bottom), length(pad.right), length(pad.top),
                     length(pad.extraSize), pad.shape, pad.flags & kOwnFlags, pad.angle);
      add(uidByName(padstack.name, uidOfLayer(layer)), kPadSize, size | 1);
    }
  }
}

Print State::printOf(const DbObs& shape) const {
  constexpr int kDerived = kObsNew | kObsArcs;
  // What belongs to the board is measured from the datum. Shapes of a part or footprint already
  // lie relative to their owner.
  const Point from = shape.owner == 0 ? Point{board_.datumX, board_.datumY} : Point{};
  Print print(length(shape.width), length(shape.fillPitch), length(shape.clearance), shape.kind,
              uidOfLayer(shape.layer), shape.fill, shape.fillAngle, shape.flags & ~kDerived,
              uidOfNet(shape.net), shape.trackFlags, shape.pourOrder);
  for (const DbCrn& corner : RouteCorners(shape)) {
    // Subtracted in 64 bits, so that far corners cannot overflow an int.
    print.add(length(int64_t{corner.x} - from.x)), print.add(length(int64_t{corner.y} - from.y));
    print.add(length(corner.width)), print.add(corner.flags);
  }
  return print;
}

Print State::printOf(const DbText& text) const {
  const Point from = text.owner == 0 ? Point{board_.datumX, board_.datumY} : Point{};
  Print print(length(text.x - from.x), length(text.y - from.y), length(text.height),
              length(text.strokeWidth), length(text.radius), text.rotation, text.widthPercent,
              text.charAngle, uidOfLayer(text.layer), text.type, text.flags & ~kTextNew);
  print.add(std::string_view(text.text));
  return print;
}

void State::addDrawings() {
  // Drawing of parts and footprints has no entry of its own. The prints are added up for each
  // owner, whatever the order of the records, and noted after both tables have been read.
  std::vector<uint32_t> ofParts(board_.componentCount + 1), ofFootprints(board_.footprintCount + 1);
  const auto addAll = [&](const auto& records, Aspect aspect, int derived) {
    for (int id = 1; id <= records.count(); ++id) {
      const auto* const drawn = records.at(id);
      if (!drawn || drawn->flags & derived) continue;
      // Owner 0 is the board, a positive one a footprint and a negative one a component: -7 is
      // component 7.
      if (drawn->owner == 0)
        add(drawn->uid, aspect, printOf(*drawn) | 1);
      else if (drawn->owner > 0)
        ofFootprints[drawn->owner] += printOf(*drawn);
      else if (-drawn->owner <= board_.componentCount)
        ofParts[-drawn->owner] += printOf(*drawn);
    }
  };
  addAll(activeDb->obstacles->records, kBoardShape, kObsNotInExtents);
  addAll(activeDb->texts->records, kBoardText, kTextNotInExtents);
  for (int id = 1; id <= board_.componentCount; ++id)
    add(CompGetPtr(id)->uid, kPartDrawing, ofParts[id]);
  // Footprints derived from another are passed over here; they show up in kPads of the parts that
  // use them.
  for (int id = 1; id <= board_.footprintCount; ++id)
    if (const DbSym* const footprint = activeDb->footprints->records.at(id);
        footprint && footprint->original == 0)
      add(uidByName(footprint->name), kNewFootprint,
          Print(printOf(*footprint, false), ofFootprints[id]) | 1);
}

}  // namespace

std::span<const PartField> partFields() { return kPartFields; }

int32_t uidByName(int name, int32_t layerUid) { return Print(printOfName(name), layerUid); }

std::vector<Noted> presentState() {
  std::vector<Noted> all = std::move(State().all);
  // Sorted by number within a key, so that of several namesakes the one with the lowest number
  // stays, whatever their ids.
  std::ranges::sort(all, {}, [](const Noted& item) { return std::pair(item.key(), item.number); });
  // Boards from outside may have two padstacks or footprints of one name.
  const auto namesakes = std::ranges::unique(all, {}, &Noted::key);
  all.erase(namesakes.begin(), namesakes.end());
  return all;
}
