// Whether the open edit may be kept, and the sweep that unroutes what breaks a clearance.
#include "editor/base/meanwhile.h"
#include "editor/base/settings_in_force.h"
#include "editor/clearances/check_scope.h"
#include "editor/clearances/clearances.h"
#include "editor/edits/connection_corners.h"
#include "editor/router/cells.h"
#include "editor/router/maze/mapping.h"
#include "editor/router/switches.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/edit_level.h"
#include "zibdb/scratch.h"

namespace {

bool isAfterEdit() { return MzGoal.routeMode == kModeCheckAfterEdit; }

// ------------------------------------------------------------------------------ the open edit

/// What the edit has changed, newest first, until `check` answers false. New records are left out,
/// as nothing knows their ids yet.
template <class Check>
bool forChangedRecords(Check check) {
  for (int index = AltGetMax(); index >= 1; --index) {
    const AltEntry* const entry = AltLoadPtr(index);
    if (entry->view.flags & (kAltCreated | kAltDeleted)) continue;
    if (!check(entry->view, entry->record)) return false;
  }
  return true;
}

CornerSpan spanToCheck(int id, const DbConn& connection, bool widened) {
  const DbConn* const stored = id <= boardHeader().connectionCount ? ConnGetPtr(id) : nullptr;
  return stored ? changedSpan(connection, *stored, widened) : CornerSpan{0, lastCorner(connection)};
}

bool checkChangedConnection(int id, const DbConn& connection, bool whole) {
  const int ref = refOfConnection(id), last = lastCorner(connection);
  if (ref == 0) return false;
  if (last < 0) return true;
  const CornerSpan span = whole ? CornerSpan{0, last} : spanToCheck(id, connection, true);
  if (!CheckConnSpanEx(ref, &connection, span.first, span.last, 1, 0)) {
    if (id != MzGoal.connIndex) marksOf(ref) |= kEntryChanged;
    return false;
  }
  if (isOn(kTestNoInstallCheck) && (passWord() & kPassFast)) return true;
  return CheckConnSpan(ref, &connection, 0, last);
}

// ---------------------------------------------------------------------------------- the sweep

int largestSpacing() { return std::ranges::max(MzLevTable[0].rowMax); }

/// Where copper may have come too close to the components of the edit.
Extents reachOfEditedComponents() {
  Extents box;
  for (const AltView& entry : editEntries(kKindComponent)) {
    if (entry.flags & kAltDeleted) continue;
    const DbComp& component = latestComp(entry.id);
    extend(box, component);
    for (int pin = padCountOf(component); pin >= 1; --pin) {
      const PlacedPad pad(component, pin);
      for (const int layer : routingLayers)
        if (const std::optional<Figure> figure = pad.figure(layer))
          extend(box, grown(figure->extents(), largestSpacing()));
    }
  }
  return box;
}

int violationsOf(int ref, const DbConn& connection, int first, int last, int mode) {
  CheckErrorCount = 0;
  CheckMode = mode;
  CheckConnSpan(ref, &connection, first, last);
  CheckMode = kCheckTest;
  return CheckErrorCount;
}

struct Offender {
  int ref;
  int violations = 0;
  Extents box = {};

  /// False when it is clean, which it is then marked as.
  bool recount() {
    const DbConn& connection = latestConn(connectionIdOf(ref));
    box = copperBox(connection);
    violations = violationsOf(ref, connection, 0, lastCorner(connection),
                              isAfterEdit() ? kCheckReport : kCheckCount);
    if (violations == 0) marksOf(ref) |= kEntryDone;
    return violations > 0;
  }
};

/// Each connection loses copper once at most. Only those near it can gain by that.
void ripWorstFirst(std::vector<Offender> offenders) {
  while (!offenders.empty()) {
    const auto place = std::ranges::max_element(offenders, {}, &Offender::violations);
    const Offender worst = *place;
    offenders.erase(place);
    ripFailingSpan(worst.ref);
    marksOf(worst.ref) |= kEntryDone;
    for (Offender& other : offenders)
      if (areWithin(other.box, worst.box, largestSpacing())) other.recount();
    std::erase_if(offenders, [](const Offender& other) { return other.violations == 0; });
  }
}

// ------------------------------------------------------------------------------------ ripping

bool mustBeRipped(int ref, const DbConn& connection, int segment) {
  const DbCrn &from = connection.corner[segment], &to = connection.corner[segment + 1];
  if ((from.flags & kCornerArc) || (from.flags & to.flags & kCornerLocked)) return false;
  const auto isInWindow = [](const DbCrn& c) { return isInside(placeOf(c), UrState.innerBox); };
  const DbCrn& end = connection.corner[nextCorner(connection, segment)];
  if (!qtreeBuilt && !(isInWindow(from) && isInWindow(end))) return false;
  return violationsOf(ref, connection, segment, segment + 1, kCheckCount) > 0;
}

/// One unrouted segment from corner `first` to `last`, and over those that are unrouted beside it.
void unroute(DbConn& connection, int first, int last) {
  connection.corner[first].via = connection.corner[last].via = 0;
  while (first > 0 && connection.corner[first - 1].layer == 0) --first;
  while (last < lastCorner(connection) && connection.corner[last].layer == 0) ++last;
  connection.corner[first].layer = 0;
  eraseCorners(connection, first + 1, last - first - 1);
  connection.flags &= ~kConnThroughPlane;
}

}  // namespace

CornerSpan changedSpan(const DbConn& changed, const DbConn& stored, bool widened) {
  const int count = changed.cornerCount, surplus = count - stored.cornerCount;
  const auto runsAlike = [](const DbCrn& a, const DbCrn& b) {
    return placeOf(a) == placeOf(b) && a.layer == b.layer && a.width == b.width;
  };
  const DbCrn *const now = changed.corner, *const was = stored.corner;
  const int common = std::min(count, int{stored.cornerCount}) - 1;
  int first = 0;
  while (first < common && runsAlike(now[first], was[first]) && now[first].via == was[first].via &&
         placeOf(now[first + 1]) == placeOf(was[first + 1]))
    ++first;
  int last = std::max(count - 1, 0);
  while (last > first && last - surplus >= 1 && runsAlike(now[last - 1], was[last - 1 - surplus]) &&
         now[last].via == was[last - surplus].via &&
         placeOf(now[last]) == placeOf(was[last - surplus]))
    --last;
  const bool differs = first < common || surplus > 0;
  if (differs && last == first) last = std::min(first + 1, count - 1);
  if (!widened || !differs) return {first, last};
  return {std::max(first - 1, 0), std::min(last + 1, count - 1)};
}

int CheckAlt(int whole) {
  const Meanwhile options(drcRulesInForce, isAfterEdit() ? spacingOnly() : drcRulesInForce);
  CheckMode = isAfterEdit() ? kCheckReport : kCheckMap;
  bool passed = true;
  forChangedRecords([&](const AltView& entry, const void* record) {
    if (entry.kind == kKindComponent)
      passed &= CheckCompPads(entry.id, static_cast<const DbComp*>(record), 1) != 0;
    if (entry.kind != kKindConnection) return true;
    passed &= checkChangedConnection(entry.id, *static_cast<const DbConn*>(record), whole == 1);
    return true;
  });
  CheckMode = kCheckTest;
  return passed;
}

int CheckAltQuiet(int variant) {
  CheckMode = kCheckTest;
  return forChangedRecords([&](const AltView& entry, const void* record) -> bool {
    if (entry.kind == kKindComponent)
      return CheckCompPads(entry.id, static_cast<const DbComp*>(record), 1);
    if (entry.kind != kKindConnection) return true;
    const auto* connection = static_cast<const DbConn*>(record);
    const int ref = refOfConnection(entry.id);
    if (ref == 0 || connection->cornerCount == 0) return ref != 0;
    const auto [first, last] = spanToCheck(entry.id, *connection, false);
    return variant == 1 ? CheckConnSpanEx(ref, connection, first, last, 1, 1)
                        : CheckConnSpan(ref, connection, first, last);
  });
}

bool connNearBox(const DbConn* connection, const Extents& box) {
  return areWithin(copperBox(*connection), box);
}

int CheckConns(int mode) {
  const Meanwhile options(drcRulesInForce, spacingOnly());
  const Meanwhile reportAll(routerSwitches.rtFlags, routerSwitches.rtFlags | kRtReportAll);
  const Extents reach = mode == 0 ? reachOfEditedComponents() : Extents{};
  CheckErrorCount = 0;
  std::vector<Offender> offenders;
  for (const int ref : connectionRefs()) {
    marksOf(ref) &= ~kEntryDone;
    const bool isTaken =
        mode == 0 ? reach.xMin <= reach.xMax && connNearBox(&latestConn(connectionIdOf(ref)), reach)
                  : !(marksOf(ref) & (kEntryExcluded | kEntryUnselected));
    if (Offender found{ref}; isTaken && found.recount()) offenders.push_back(found);
  }
  if (mode == 0) return offenders.empty();
  ripWorstFirst(std::move(offenders));
  return 1;
}

void ripFailingSpan(int ref) {
  const int id = connectionIdOf(ref);
  const ScratchConn connection;
  ConnCpy(connection.get(), &latestConn(id));
  if (!qtreeBuilt) connSplitAtWindow(connection.get(), 0);
  int first = 0, last = lastCorner(*connection) - 1;
  while (first <= last && !mustBeRipped(ref, *connection, first)) ++first;
  while (last > first && !mustBeRipped(ref, *connection, last)) --last;
  if (first > last) return;
  unroute(*connection, first, nextCorner(*connection, last));

  EditLevel step;
  if (qtreeBuilt) {
    MzQTreeReloadConn(id, connection.get());
    AltPut(kKindConnection, id, 0, connection.get());
  } else {
    replaceConnection(ref, connection.get());
  }
  step.keep();
}
