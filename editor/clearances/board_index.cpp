// Objects are filed by their parts: a segment, a via, an edge of an outline. Each part has its
// exact box and the layers on which it has that box, so that a gather reads no record.
#include "editor/clearances/board_index.h"

#include <memory>
#include <utility>

#include "editor/base/box_grid.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/edit_level.h"
#include "zibdb/layer_table.h"
#include "zibdb/pin.h"

namespace {

using Layers = uint32_t;  ///< bit L for layer L
constexpr Layers kAllLayers = ~Layers{0};

// Layer 0 means all layers, both for a part that is filed and for a gather that asks. Layer 3
// gives 0b1000.
Layers layersOf(int layer) { return layer == 0 ? kAllLayers : Layers{1} << layer; }

bool isSameBox(const Extents& a, const Extents& b) {
  return a.xMin == b.xMin && a.yMin == b.yMin && a.xMax == b.xMax && a.yMax == b.yMax;
}

// Objects and their parts live in two vectors and refer to each other by index, since pointers
// would break when the vectors grow. The constructor first collects all parts, then makes the grid
// from their total extent; from then on addPart files into the grid directly. Parts of one object
// form a linked list, which lets reload take out a single connection, and the slots it frees are
// chained for reuse.
class BoardIndex : CopperVisitor {
 public:
  explicit BoardIndex(const Extents* near);

  void reload(int id, const DbConn* connection);

  void startGather(MzGatherList& list) {
    list.clear();
    // Raising the count makes the stamps of all objects out of date at once. Several gathers after
    // one start share a list without duplicates.
    ++gathers_;
  }
  void gather(const Extents& box, int layer, MzGatherList& list);

  int pinNet(int component, int pin) const {
    const bool known = size_t(component) < pinNets_.size();
    return known && size_t(pin) < pinNets_[component].size() ? pinNets_[component][pin] : 0;
  }
  // The marks belong to the object, which reload keeps, so they outlast a change of route. The
  // reference holds only until another object is added.
  uint8_t& marks(int connection) { return objects_[objectOf(connection)].entry.flags; }

 private:
  struct Object {
    UrObjEntry entry;
    unsigned lastGather = 0;
    int firstPart = -1;
  };
  // The number of a part in `parts_` is also its number in the grid, so a slot may be reused only
  // after the grid has let go of it.
  struct Part {
    Extents box;
    Layers layers;
    int object;
    int corner;  ///< of a connection
    int next;    ///< of the same object, or of the free parts; -1 none
  };

  int addObject(UrObjKind kind, int id, int sub, int net);
  int objectOf(int connection);
  void addPart(int object, const Extents& box, Layers layers, int corner = 0);
  template <class BoxOnLayer>
  void addStack(int object, int corner, BoxOnLayer boxOn);
  bool isFar(const Extents& box) const { return near_ && !areWithin(*near_, box); }
  bool isFar(const RoutedCopper& route) const;
  int reachOf(int padstack);
  void notePinNet(int component, int pin, int net);
  void addObstacle(int id, int component);

  void route(const RoutedCopper& route) override;
  void pads(int component, const DbComp& record) override;
  void obstacle(const DbObs&, int id, int component) override { addObstacle(id, component); }
  void text(const DbText& record, int id, int component) override;

  std::optional<Extents> near_;  ///< what does not meet it is left out
  std::vector<int> reaches_;     ///< how far the pads of a padstack reach at most, -1 not known yet
  int widestVia_ = 0;
  std::vector<Object> objects_;
  std::vector<Part> parts_;
  int firstFreePart_ = -1;
  std::vector<int> ofConnection_;              ///< its object, -1 none yet
  std::vector<std::vector<int16_t>> pinNets_;  ///< by component and pin
  std::optional<BoxGrid> grid_;                ///< made when the parts are known
  unsigned gathers_ = 0;
};

BoardIndex::BoardIndex(const Extents* near) {
  if (near) {
    // Widened by the largest margin in row 0 of the table, so that objects just outside the area
    // that still matter to something inside are kept.
    near_ = grown(*near, std::ranges::max(MzLevTable[0].rowMax) + 1);
    for (int via = 1; via <= boardHeader().viaPadstackCount; ++via)
      widestVia_ = std::max(widestVia_, reachOf(via));
  }
  // Must be sized before any net is noted, because notePinNet ignores components beyond the end.
  pinNets_.resize(boardHeader().componentCount + 1);
  for (const AltView& entry : editEntries(kKindConnection))  // nothing else knows a new via's net
    if ((entry.flags & (kAltCreated | kAltDeleted)) == kAltCreated)
      eachEnd(latestConn(entry.id), [&](Pin pin) {
        if (isFreeVia(latestComp(pin.component)))
          notePinNet(pin.component, pin.pad, latestConn(entry.id).net);
      });
  // Pads and tied obstacles read the nets that route() notes, so they get the right net only when
  // the connections are visited before them.
  eachCopper({.state = CopperQuery::kEdited,
              .unplaced = true,
              .kinds = kBarriers | drawnCopper(!(drcRulesInForce & kDrcWithoutDetail)),
              .layers = copperLayers()},
             *this);
  Extents area;
  for (const Part& part : parts_) extend(area, part.box);
  // addPart has left the grid alone so far because there was none. All parts collected are now
  // filed under their own index.
  grid_.emplace(area, int(parts_.size()));
  for (size_t i = 0; i < parts_.size(); ++i) grid_->add(parts_[i].box, int(i));
}

int BoardIndex::addObject(UrObjKind kind, int id, int sub, int net) {
  // The entry holds 16-bit numbers, so ids, nets and pins must stay within 32767.
  objects_.push_back({{kind, 0, int16_t(id), int16_t(net), int16_t(sub)}});
  return int(objects_.size()) - 1;
}

int BoardIndex::objectOf(int connection) {
  // New slots are filled with -1, so a connection added after the index was built gets its object
  // on first use. Its net stays 0 until reload sets it.
  if (size_t(connection) >= ofConnection_.size()) ofConnection_.resize(connection + 1, -1);
  int& object = ofConnection_[connection];
  if (object < 0) object = addObject(kConnectionEntry, connection, 0, 0);
  return object;
}

void BoardIndex::addPart(int object, const Extents& box, Layers layers, int corner) {
  // This also holds for later reloads: a segment moved out of the area is no longer found.
  if (isFar(box)) return;
  int number = firstFreePart_;
  if (number < 0) {
    number = int(parts_.size());
    parts_.emplace_back();
  } else {
    firstFreePart_ = parts_[number].next;
  }
  // The part goes to the front of its object's list, so the old head becomes its successor.
  parts_[number] = {box, layers, object, corner, objects_[object].firstPart};
  objects_[object].firstPart = number;
  if (grid_) grid_->add(box, number);
}

/// A pad or via: one part for each run of layers on which it has the same box.
template <class BoxOnLayer>
void BoardIndex::addStack(int object, int corner, BoxOnLayer boxOn) {
  Extents runBox;
  Layers run = 0;
  for (const int layer : routingLayers) {
    const std::optional<Extents> box = boxOn(layer);
    if (!box) continue;
    // A different box closes the run. With equal boxes on layers 1 and 2 and a larger one on 3, a
    // part with 0b0110 is filed here and a new run starts with 0b1000. A layer without a shape
    // does not end a run, so 1 and 3 can share a part.
    if (run && !isSameBox(*box, runBox)) addPart(object, runBox, std::exchange(run, 0), corner);
    runBox = *box;
    run |= layersOf(layer);
  }
  // The last run has no successor to close it.
  if (run) addPart(object, runBox, run, corner);
}

void BoardIndex::reload(int id, const DbConn* connection) {
  const int object = objectOf(id);
  // While the constructor is still collecting there is no grid to remove from, so a connection
  // must not have any parts yet when it comes here then.
  for (int& first = objects_[object].firstPart; first >= 0;) {
    // The successor is read before the slot's link is overwritten for the free list. `first`
    // refers to the object itself, so its list is empty when the loop ends.
    const int number = std::exchange(first, parts_[first].next);
    grid_->remove(parts_[number].box, number);
    parts_[number].next = std::exchange(firstFreePart_, number);
  }
  // Null takes the copper out and leaves the object with its marks.
  if (!connection) return;
  objects_[object].entry.net = connection->net;
  const int last = connection->cornerCount - 1;
  for (int i = 0; i <= last; i = nextCorner(*connection, i)) {
    const DbCrn& corner = connection->corner[i];
    // The last corner starts no segment, and layer 0 is an open one without copper.
    if (i < last && corner.layer) {
      Extents box = trackBox(*connection, i);
      // Teardrops share the part of their segment, so its box has to take them in.
      for (const Figure& line : teardropsOf(*connection, i)) extend(box, line.extents());
      addPart(object, box, layersOf(corner.layer), i);
    }
    if (!corner.via) continue;
    addStack(object, i, [&](int layer) -> std::optional<Extents> {
      const ViaShape via = viaShape(corner.via, layer);
      if (!via) return std::nullopt;
      return boxAround(placeOf(corner), placeOf(corner), via.reach());
    });
  }
}

void BoardIndex::notePinNet(int component, int pin, int net) {
  if (component < 1 || size_t(component) >= pinNets_.size() || pin < 1) return;
  std::vector<int16_t>& nets = pinNets_[component];
  if (size_t(pin) >= nets.size()) nets.resize(pin + 1);
  // The first net noted for a pin stays. A later one that differs changes nothing and is only
  // reported in debug mode.
  if (nets[pin] == 0) nets[pin] = int16_t(net);
  if (nets[pin] != net && DebugMode) OutStr("QTREE - Doubly used pin.");
}

void BoardIndex::route(const RoutedCopper& route) {
  if (!route.connection) return addObstacle(route.id, 0);
  // Nets are noted even if the route is left out as too far, since a pad at its end may still
  // reach into the area.
  notePinNet(route.connection->fromComp, route.connection->fromPin, route.net);
  notePinNet(route.connection->toComp, route.connection->toPin, route.net);
  if (!isFar(route)) reload(route.id, route.connection);
}

/// Its record's box may be older than the edit, or than the size of its vias.
bool BoardIndex::isFar(const RoutedCopper& route) const {
  if (!near_) return false;
  Extents box;
  box.addCorners(route.corners.data(), int(route.corners.size()));
  // Starting from the widest via saves looking up each one. Whole track widths are used where half
  // would do, so the test may keep too much but does not drop copper that matters.
  int width = widestVia_;
  for (const DbCrn& corner : route.corners) width = std::max(width, corner.width);
  return isFar(grown(box, width));
}

int BoardIndex::reachOf(int padstack) {
  if (size_t(padstack) >= reaches_.size()) reaches_.resize(padstack + 1, -1);
  int& reach = reaches_[padstack];
  if (reach >= 0) return reach;
  // Replaces the -1, so a padstack without copper is remembered as 0 and not worked out again.
  reach = 0;
  for (const int layer : routingLayers) {
    DbThruLev pad;
    ThruGetLev(padstack, layer, &pad);
    // Doubling leaves room for the corners of a turned shape, which lie up to 1.41 times as far
    // out as its largest side. Sides of 10 and 15 give 30.
    reach = std::max(reach, 2 * std::max({pad.left, pad.bottom, pad.right, pad.top}));
  }
  return reach;
}

void BoardIndex::pads(int component, const DbComp& record) {
  for (int pin = 1, pins = padCountOf(record); pin <= pins; ++pin) {
    const PlacedPad pad(record, pin);
    // A rough box around the pad's centre is enough to leave it out before its figures are made.
    if (near_ && (!pad || isFar(boxAround(pad.at, pad.at, reachOf(pad.padstack))))) continue;
    const int object = addObject(kPadEntry, component, pin, pinNet(component, pin));
    addStack(object, 0, [&](int layer) -> std::optional<Extents> {
      const std::optional<Figure> figure = pad.figure(layer);
      if (!figure) return std::nullopt;
      return figure->extents();
    });
  }
}

void BoardIndex::addObstacle(int id, int component) {
  const ObstacleShape& shape = obstacleShape(id, component);
  if (shape.edges.empty()) return;
  // An obstacle tied to a pin takes the net of that pin, as noted from the connections, and not
  // its own.
  const int net = shape.tiedPin ? pinNet(component, shape.tiedPin) : shape.net;
  const int object = addObject(kObstacleEntry, id, component, net);
  // A shape with an inside is filed as one box, so that a gather in its middle finds it. Others
  // are filed edge by edge, and the empty space they enclose yields nothing.
  if (hasInside(shape.kind)) return addPart(object, shape.box, layersOf(shape.layer));
  for (const ObstacleShape::Edge& edge : shape.edges)
    addPart(object, edge.box, layersOf(edge.layer));
}

void BoardIndex::text(const DbText&, int id, int component) {
  const DbText text = placedText(id, component);
  // A box turned inside out means that there is nothing to file.
  if (text.xMin > text.xMax) return;
  addPart(addObject(kTextEntry, id, component, 0), textBlock(text).extents(), layersOf(text.layer));
}

void BoardIndex::gather(const Extents& box, int layer, MzGatherList& list) {
  const Layers wanted = layersOf(layer);
  grid_->visitOverlapping(box, [&](int number, const Extents&) {
    const Part& part = parts_[number];
    // The layer is tested before the object is stamped; otherwise a part on another layer would
    // hide a later one that fits.
    if (!(part.layers & wanted)) return;
    Object& object = objects_[part.object];
    if (std::exchange(object.lastGather, gathers_) == gathers_) return;
    list.push_back(object.entry);
    // The corner is that of the first part found. Further segments of the same connection are not
    // listed, so a caller who needs them must go through the connection.
    if (object.entry.kind == kConnectionEntry) list.back().sub = int16_t(part.corner);
  });
}

std::unique_ptr<BoardIndex> theIndex;

BoardIndex& builtIndex() {
  // Every access from outside passes here, so a call before MzQTreeInit or after MzQTreeClose is
  // reported by this error.
  if (!theIndex) ComErrVoid(2202664);
  return *theIndex;
}

}  // namespace

void MzQTreeInit(const Extents* near) {
  forgetObstacleShapes();
  // The table must be ready before the index is constructed, because the constructor takes its
  // margin from it. Old obstacle shapes are dropped first, so that the new index is built from
  // fresh ones.
  MzLevTableInit();
  theIndex = std::make_unique<BoardIndex>(near);
  qtreeBuilt = true;
}

void MzQTreeClose() {
  qtreeBuilt = false;
  theIndex.reset();
}

void MzQTreeReloadConn(int id, const DbConn* connection) { builtIndex().reload(id, connection); }

void MzQTreeReloadAlt() {
  if (!qtreeBuilt) return;
  for (const AltView& entry : editEntries(kKindConnection)) {
    // Entries flagged as created are passed over, even if they are also flagged as deleted. For
    // other deleted ones null is passed, which only removes their copper.
    if (entry.flags & kAltCreated) continue;
    MzQTreeReloadConn(entry.id, entry.flags & kAltDeleted ? nullptr : &latestConn(entry.id));
  }
}

void MzQTreeGatherRect(Point corner, Point opposite, int layer, MzGatherList& list) {
  builtIndex().startGather(list);
  builtIndex().gather(boxAround(corner, opposite), layer, list);
}

void MzQTreeGatherNear(Point corner, Point opposite, int objClass, int layer, int extra,
                       MzGatherList& list) {
  // The margin is the largest one for this class on the layer plus what the caller adds: 8 and 20
  // widen the box by 28 on each side.
  const int margin = MzLevTable[layer].rowMax[objClass] + extra;
  builtIndex().startGather(list);
  builtIndex().gather(boxAround(corner, opposite, margin), layer, list);
}

void MzQTreeGatherConn(const DbConn* connection, int first, int last, MzGatherList& list) {
  if (first < 0) ComErrInt(2202080, first);
  // The corners must satisfy 0 <= first <= last < cornerCount.
  if (last < first || last >= connection->cornerCount) ComErrInt(2202082, last);
  BoardIndex& index = builtIndex();
  // Started once for all pieces, so an object near several of them is listed once, with the corner
  // from the first hit.
  index.startGather(list);
  static std::vector<CopperPiece> pieces;
  copperPieces(*connection, first, last, pieces);
  for (const CopperPiece& piece : pieces) {
    // At least 1, so that copper which just touches is still found where the table has no margin.
    const int margin = std::max(MzLevTable[piece.layer].rowMax[piece.objClass()], 1);
    index.gather(grown(piece.box, margin), piece.layer, list);
  }
}

int MzQTreePinNet(int component, int pin) { return builtIndex().pinNet(component, pin); }

uint8_t& MzQTreeMarks(int connection) { return builtIndex().marks(connection); }
