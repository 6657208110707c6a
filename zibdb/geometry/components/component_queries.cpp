// Questions about components that the editor asks before it offers a command.
#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/tables/color_table.h"
#include "zibdb/core/tables/component_table.h"
#include "zibdb/core/tables/footprint_table.h"
#include "zibdb/core/tables/obstacle_table.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/edit_level.h"
#include "zibdb/geometry.h"

namespace {

/// Classes: 0 ordinary components, 1 free vias, 2 test points, 3 both of these, 4 jumpers.
bool isOfClass(const DbComp& component, int componentClass) {
  const int special = component.freeVia & (kFreeViaOrTestPoint | kJumper);
  // The class is used as a bit mask: a test point, 2, matches classes 2 and 3 but not 1. Class 0
  // has no bits and needs its own test.
  return componentClass == 0 ? special == 0 : (special & componentClass) != 0;
}

bool isHeldBack(const DbComp& component) {
  return component.flags & (kCompLocked | kCompFixed | kCompMarked);
}

// One sign is enough: membership in a cluster or any of the three flags.
bool waitsForPlace(const DbComp& component) {
  return component.cluster != 0 ||
         (component.flags & (kCompNotPlaced | kCompChosen | kCompNext)) != 0;
}

}  // namespace

// Sees only components in the open edit; those that the edit deletes do not count.
int CompAnyInAlt(int componentClass) {
  for (const AltView& entry : editEntries(kKindComponent)) {
    if (entry.flags & kAltDeleted) continue;
    const auto* component = static_cast<const DbComp*>(AltLoadPtr(entry.index)->record);
    if (isOfClass(*component, componentClass)) return 1;
  }
  return 0;
}

int CompAnyMarked(int componentClass) {
  const int count = requireDb(5230211, 1240).header.componentCount;
  for (int id = 1; id <= count; ++id) {
    const DbComp& component = *CompGetPtr(id);
    if ((component.flags & kCompChosen) && isOfClass(component, componentClass)) return 1;
  }
  return 0;
}

// Adds up the change counts of the three tables that these questions depend on. The sum is
// unsigned and may wrap, so compare it with an earlier one for equality, not for order.
unsigned CompChanges() {
  const DbBlock& db = requireDb(5230211, 1260);
  return db.components->records.changes() + db.footprints->records.changes() +
         db.obstacles->records.changes();
}

// Answers 1 as soon as one component other than `except` that is not held back either waits to be
// placed or lies off the board.
int CompAnyNextEligible(int except) {
  const int count = requireDb(5230211, 1260).header.componentCount;
  const auto isCandidate = [except](int id) {
    return id != except && !isHeldBack(*CompGetPtr(id));
  };
  for (int id = 1; id <= count; ++id) {
    if (isCandidate(id) && waitsForPlace(*CompGetPtr(id))) return 1;
  }
  for (int id = 1; id <= count; ++id) {  // the slower question only when it decides
    if (!isCandidate(id)) continue;
    // A copy is needed because CompIsOffBoard changes the rotation and extents of what it is
    // given.
    DbComp candidate = *CompGetPtr(id);
    if (CompIsOffBoard(&candidate)) return 1;
  }
  return 0;
}

int CompSideVisible(const DbComp* component) {
  // Called only for its check that a database is open; the result is not needed.
  requireDb(5230345, 1296);
  const bool isBottom = component->flags & kCompBottom;
  const int named = LevNickFind(isBottom ? "BOT" : "TOP");
  // When no layer has the nickname, the bottom is taken to be layer 2 and the top layer 1.
  const int layer = named != 0 ? named : isBottom ? 2 : 1;
  return pickableByRules({kRuleLayer, layer});
}

void CompOut(const DbComp* component, const char* title) {
  OutFormat("%s: Component \"%s\"", title, NameStr(component->name));
  OutFormat("\t Origin:[%s,%s]", BaseToStr(component->x), BaseToStr(component->y));
  OutFormat("\txMin %s, xMax %s, yMin %s, yMax %s", BaseToStr(component->xMin),
            BaseToStr(component->xMax), BaseToStr(component->yMin), BaseToStr(component->yMax));
  OutFormat("\tflag %d, symbol %d, group %d, cluster %d, rotation %d", component->flags,
            component->footprint, component->group, component->cluster, component->rotation);
}
