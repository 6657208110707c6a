/*
 * Walks the copper of the board and hands it to a visitor: first routes, then pads, obstacles and
 * texts. A CopperQuery picks which state of the records is read, stored or with the open edit laid
 * over them, and which kinds, layers and unplaced components count; routes heed the state alone.
 * Obstacles and texts are given once for each component that eachPlace finds for their owner.
 */
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/geometry/copper/places.h"

namespace {

class Walk {
 public:
  explicit Walk(const CopperQuery& query) : query_(query) {}

  template <class Visit>
  void routes(Visit visit) const {
    for (int id = 1; id <= boardHeader().connectionCount; ++id) {
      const DbConn* const connection =
          seesEdit() ? static_cast<const DbConn*>(AltGetPtr(kKindConnection, id)) : ConnGetPtr(id);
      if (!connection || isGone(kKindConnection, id)) continue;
      visit({*connection, boxOf(*connection), std::max<int>(connection->net, 0), id, connection});
    }
    // Loose copper comes as a route too, with a null connection. Its id is then that of an
    // obstacle, so an id means nothing without that pointer.
    eachObstacle([&](const DbObs& record, int id) {
      if (isLooseCopper(record))
        visit({RouteCorners(record), boxOf(record), std::max<int>(record.net, 0), id, nullptr});
    });
  }

  void pads(CopperVisitor& visitor) const {
    // isShown comes first, so a component deleted in the edit is dropped before its record is
    // read.
    for (int id = 1; id <= boardHeader().componentCount; ++id)
      if (isShown(id) && componentOf(id).footprint != 0) visitor.pads(id, componentOf(id));
  }

  void obstacles(CopperVisitor& visitor) const {
    if (query_.kinds == 0) return;
    eachObstacle([&](const DbObs& record, int id) {
      if (!isAmong(query_.kinds, record.kind) || !isWanted(record.layer)) return;
      // routes() hands these over already; without this test they would be visited twice.
      if (isLooseCopper(record)) return;
      eachPlace(record.owner, [&](int component) {
        if (isShown(component)) visitor.obstacle(record, id, component);
      });
    });
  }

  void texts(CopperVisitor& visitor) const {
    for (int id = 1; id <= boardHeader().textCount; ++id) {
      DbText record;
      seesEdit() ? void(AltGet(kKindText, id, &record)) : TextGet(id, &record);
      if (!isWanted(record.layer) || isGone(kKindText, id)) continue;
      eachPlace(record.owner, [&](int component) {
        if (isShown(component)) visitor.text(record, id, component);
      });
    }
  }

 private:
  bool seesEdit() const { return query_.state == CopperQuery::kEdited; }
  bool isGone(int kind, int id) const { return seesEdit() && isDeletedInEdit(kind, id); }
  // Bit n stands for layer n: a mask of 6 lets layers 1 and 2 through. Layer 0 passes whatever the
  // mask.
  bool isWanted(int layer) const { return layer == 0 || query_.layers >> layer & 1; }

  const DbComp& componentOf(int id) const {
    return query_.state == CopperQuery::kStored ? *CompGetPtr(id) : latestComp(id);
  }
  /// Whether what this component has is on the board; 0 is the board itself.
  bool isShown(int component) const {
    if (component == 0) return true;
    return !isGone(kKindComponent, component) &&
           (query_.unplaced || !(componentOf(component).flags & kCompNotPlaced));
  }

  template <class Visit>
  void eachObstacle(Visit visit) const {
    for (int id = 1; id <= boardHeader().obstacleCount; ++id) {
      // An obstacle that the edit has a copy of is read from that copy, the others from the table.
      const int edited = seesEdit() ? AltGetObj(kKindObstacle, id) : 0;
      const DbObs* const record =
          edited ? static_cast<const DbObs*>(AltLoadPtr(edited)->record) : ObsGetPtr(id);
      if (record && !isGone(kKindObstacle, id)) visit(*record, id);
    }
  }

  const CopperQuery query_;
};

}  // namespace

uint32_t copperLayers() {
  uint32_t layers = 0;
  for (const int layer : routingLayers) layers |= layerBits(layer);
  return layers;
}

void eachCopper(const CopperQuery& query, CopperVisitor& visitor) {
  const Walk walk(query);
  walk.routes([&](const RoutedCopper& route) { visitor.route(route); });
  walk.pads(visitor);
  walk.obstacles(visitor);
  walk.texts(visitor);
}

void eachRoute(const std::function<void(const RoutedCopper&)>& visit) { Walk({}).routes(visit); }
