// The smallest rectangle around everything that a board shows.
//
// Drawing that belongs to a footprint appears once for every component on it. How far it
// reaches is worked out once for each footprint and rotation, then only moved.
#include <map>
#include <utility>

#include "zibdb/board_tables.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/tables/obstacle_table.h"
#include "zibdb/core/tables/text_table.h"
#include "zibdb/database.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/extents.h"
#include "zibdb/overlay.h"
#include "zibdb/scratch.h"

namespace {

/// Widens `extents` by a rectangle, moved by `by`; an empty one adds nothing.
template <class Rectangle>
void widen(Extents& extents, const Rectangle& r, Point by = {}) {
  if (r.xMin > r.xMax || r.yMin > r.yMax) return;
  // Added in 64 bits, so that the sum cannot wrap before it is clamped.
  const auto moved = [by](int64_t x, int64_t y) {
    return Point{clamped(x + by.x), clamped(y + by.y)};
  };
  extents.add(moved(r.xMin, r.yMin));
  extents.add(moved(r.xMax, r.yMax));
}

// An object with an entry among those being edited; its stored record is then left out of the
// extents.
bool isEdited(int kind, int id) { return AltGetObj(kind, id) != 0; }

// Good for one calculation: the extents only grow, and the drawings kept for footprints are not
// renewed.
class BoardExtents {
 public:
  BoardExtents(DbBlock& db, bool withHidden) : db_(db), withHidden_(withHidden) {}

  Extents calculate() {
    addComponents();
    addBoardDrawing();
    addConnections();
    return extents_;
  }

 private:
  struct Drawing {
    Extents obstacles, texts;
  };

  void addComponents() {
    for (int id = 1; id <= db_.header.componentCount; ++id) {
      const DbComp& component = *CompGetPtr(id);
      // Of an edited component only the obstacles of its footprint still count. Its own rectangle,
      // its drawing and the texts are left out.
      const bool edited = isEdited(kKindComponent, id);
      if (!edited) widen(extents_, component);
      const Point origin{component.x, component.y};
      if (component.footprint > 0) {
        // The reference stays good while others are added, as a std::map does not move its
        // elements.
        const Drawing& drawing = footprintDrawing(component.footprint, component.rotation);
        widen(extents_, drawing.obstacles, origin);
        if (!edited) widen(extents_, drawing.texts, origin);
      }
      if (!edited) {
        // Drawing of the component itself is filed under the negative id. It is not kept, since no
        // other component shares it.
        const Drawing own = drawingOf(-id, component.rotation);
        widen(extents_, own.obstacles, origin);
        widen(extents_, own.texts, origin);
      }
    }
  }

  void addBoardDrawing() {
    const Drawing drawing = drawingOf(0, 0);
    widen(extents_, drawing.obstacles);
    widen(extents_, drawing.texts);
  }

  void addConnections() {
    for (int id = 1; id <= db_.header.connectionCount; ++id) {
      DbConn* connection = ConnGetPtr(id);
      if (!connection || connection->cornerCount < 1) continue;
      // Brings the rectangle in the stored connection up to date before it is read.
      ConnCalcMinMax(connection);
      widen(extents_, *connection);
    }
  }

  const Drawing& footprintDrawing(int footprint, int rotation) {
    // A hundred components on one footprint with the same rotation walk its drawing once; another
    // rotation makes a second entry, since the rectangle of a turned shape has to be worked out
    // from the shape.
    const std::pair place(footprint, rotation);
    const auto known = footprints_.find(place);
    if (known != footprints_.end()) return known->second;
    return footprints_.emplace(place, drawingOf(footprint, rotation)).first->second;
  }

  /// What an owner's drawing covers when it is turned about the owner's origin.
  Drawing drawingOf(int owner, int rotation) {
    Drawing drawing;
    const auto& obstacles = db_.obstacles->records;
    for (int id = obstacles.first(owner); id != 0; id = obstacles.next(id)) {
      const DbObs& stored = *obstacles.at(id);
      if (isEdited(kKindObstacle, id) || isHidden(stored.flags, kObsNotInExtents)) continue;
      // Turning changes the corners, so it is done on a copy. The one scratch record serves all
      // obstacles in turn.
      ObsCpy(obstacle_.get(), &stored);
      if (owner != 0) {
        ObsRotate(obstacle_.get(), 0, 0, rotation);
      } else {
        // The board's drawing is not turned, so the rectangle that widen reads is worked out
        // directly.
        ObsCalcMinMax(obstacle_.get());
      }
      widen(drawing.obstacles, *obstacle_);
    }
    const auto& texts = db_.texts->records;
    for (int id = texts.first(owner); id != 0; id = texts.next(id)) {
      if (isEdited(kKindText, id) || isHidden(texts.at(id)->flags, kTextNotInExtents)) continue;
      DbText text;
      // A copy here as well, because TextRotate changes the text it is given.
      TextGet(id, &text);
      if (owner != 0) TextRotate(&text, 0, 0, rotation);
      widen(drawing.texts, text);
    }
    return drawing;
  }

  bool isHidden(int flags, int hidden) const { return !withHidden_ && (flags & hidden); }

  DbBlock& db_;
  const bool withHidden_;
  Extents extents_;
  std::map<std::pair<int, int>, Drawing> footprints_;  ///< by footprint and rotation
  ScratchObs obstacle_;
};

// `place` only tells requireDb which caller asked. If no board is loaded, the extents in the
// header stay as they are and the result is 0.
int calculateExtents(int place, bool withHidden) {
  DbBlock& db = requireDb(5200112, place);
  if (!db.header.loaded) return 0;
  BoardExtents(db, withHidden).calculate().storeIn(db.header);
  return 1;
}

}  // namespace

// Only widens. With x from 0 to 100, a point at 120 moves xMax to 120, while one at 50 changes
// nothing. After something was removed, the extents need a full calculation.
void DbExtendMinMax(int x, int y) {
  dbView& header = requireDb(5200110, 343).header;
  if (x < header.xMin) header.xMin = x;
  if (y < header.yMin) header.yMin = y;
  // Not an else branch: if the extents are still empty, with the minimum above the maximum, one
  // point has to set both.
  if (x > header.xMax) header.xMax = x;
  if (y > header.yMax) header.yMax = y;
}

int DbCalcMinMax() {
  // Leaves out what is flagged as not in the extents. The result is dropped, so callers get 0 even
  // after success, unlike with DbCalcAllMinMax.
  calculateExtents(383, false);
  return 0;
}

int DbCalcAllMinMax() { return calculateExtents(620, true); }

// Writes four numbers in the order xMin, yMin, xMax, yMax and leaves the header alone. Without a
// loaded board the array is not touched, so the caller has to fill it beforehand.
void DbCalcAltMinMax(int32_t* extents) {
  const DbBlock& db = requireDb(5200112, 559);
  if (!db.header.loaded) return;
  Extents all;
  for (int id = 1; id <= db.header.componentCount; ++id) {
    widen(all, *static_cast<const DbComp*>(AltGetPtr(kKindComponent, id)));
  }
  for (int index = 1; index <= AltGetMax(); ++index) {
    const AltEntry& entry = *AltLoadPtr(index);
    // Entries of all kinds share one list, so the kind must be checked before the record is cast
    // to a connection.
    if (entry.view.kind != kKindConnection || (entry.view.flags & kAltDeleted)) continue;
    auto* connection = static_cast<DbConn*>(entry.record);
    if (connection->cornerCount < 1) continue;
    ConnCalcMinMax(connection);
    widen(all, *connection);
  }
  extents[0] = all.xMin, extents[1] = all.yMin, extents[2] = all.xMax, extents[3] = all.yMax;
}
