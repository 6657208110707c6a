// The sweep that unroutes what breaks a clearance.
#include "editor/edits/ripping.h"

#include "editor/clearances/clearances.h"
#include "editor/edits/connection_corners.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/edit_level.h"
#include "zibdb/scratch.h"

namespace {

int largestSpacing() { return std::ranges::max(MzLevTable[0].rowMax); }

/// Where copper may have come too close to the components of the edit.
Extents reachOfEditedComponents() {
  // With no component left in the edit the box stays as it was made; CheckConns compares its xMin
  // and xMax before it relies on it.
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

// errorCount is set back through the const check, so the result is for this span alone and a sum
// kept there by a caller is lost.
int violationsOf(const Check& check, int id, const DbConn& connection, int first, int last) {
  check.errorCount = 0;
  CheckConnSpan(check, id, &connection, first, last);
  return check.errorCount;
}

struct Offender {
  int id;
  int violations = 0;
  Extents box = {};

  /// False when it is clean, which it is then marked as.
  bool recount(const Check& check) {
    // Read anew at every recount, because ripping replaces the record in the edit.
    const DbConn& connection = latestConn(id);
    box = copperBox(connection);
    const auto [first, last] = check.scope.judgedSpan(id, connection);
    violations = violationsOf(check, id, connection, first, last);
    if (violations == 0) *check.scope.marks(id) |= kEntryDone;
    return violations > 0;
  }
};

/// Each connection loses copper once at most. Only those near it can gain by that.
void ripWorstFirst(const Check& check, std::vector<Offender> offenders) {
  while (!offenders.empty()) {
    const auto place = std::ranges::max_element(offenders, {}, &Offender::violations);
    // A copy, with the box from before the ripping: it still holds the copper that goes, and so
    // finds the neighbours that may gain by it.
    const Offender worst = *place;
    offenders.erase(place);
    ripFailingSpan(check, worst.id);
    *check.scope.marks(worst.id) |= kEntryDone;
    for (Offender& other : offenders)
      if (areWithin(other.box, worst.box, largestSpacing())) other.recount(check);
    // With counts of 5, 2 and 1 the first is ripped; if the second now counts 0, it leaves here
    // with its track whole.
    std::erase_if(offenders, [](const Offender& other) { return other.violations == 0; });
  }
}

/// Every violation of the spacing is counted, in kCheckReport also marked.
Check countingCheck(const Check& asked) {
  Check check = asked;
  if (check.mode != kCheckReport) check.mode = kCheckCount;
  check.rules = spacingOnly(asked.rules);
  // Without this the counts could not tell the worst connection from the others.
  check.reportsAll = true;
  return check;
}

// ------------------------------------------------------------------------------------ ripping

bool mustBeRipped(const Check& check, int id, const DbConn& connection, int segment) {
  // The locks and the scope are asked before the costly count. A segment is locked when both of
  // its corners are.
  const DbCrn &from = connection.corner[segment], &to = connection.corner[segment + 1];
  if ((from.flags & kCornerArc) || (from.flags & to.flags & kCornerLocked)) return false;
  const DbCrn& end = connection.corner[nextCorner(connection, segment)];
  return check.scope.mayChangeAt(placeOf(from)) && check.scope.mayChangeAt(placeOf(end)) &&
         violationsOf(check, id, connection, segment, segment + 1) > 0;
}

/// One unrouted segment from corner `first` to `last`, and over those that are unrouted beside it.
void unroute(DbConn& connection, int first, int last) {
  connection.corner[first].via = connection.corner[last].via = 0;
  while (first > 0 && connection.corner[first - 1].layer == 0) --first;
  while (last < lastCorner(connection) && connection.corner[last].layer == 0) ++last;
  connection.corner[first].layer = 0;
  // The layer of a segment is kept at its first corner. For first 2 and last 4 with corner 1
  // unrouted, first becomes 1 and corners 2 and 3 go: 4 - 1 - 1 = 2.
  eraseCorners(connection, first + 1, last - first - 1);
  connection.flags &= ~kConnThroughPlane;
}

}  // namespace

bool connNearBox(const DbConn* connection, const Extents& box) {
  return areWithin(copperBox(*connection), box);
}

bool connectionsPass(const Check& asked) {
  // Stops at the first connection that fails, so those after it are neither counted nor marked as
  // done.
  const Check check = countingCheck(asked);
  return std::ranges::all_of(check.scope.connections(),
                             [&](int id) { return !Offender{id}.recount(check); });
}

int CheckConns(const Check& asked, int mode) {
  Check check = countingCheck(asked);
  const Extents reach = mode == 0 ? reachOfEditedComponents() : Extents{};
  std::vector<Offender> offenders;
  for (const int id : check.scope.connections()) {
    uint8_t& marks = *check.scope.marks(id);
    marks &= ~kEntryDone;
    const bool isTaken = mode == 0 ? reach.xMin <= reach.xMax && connNearBox(&latestConn(id), reach)
                                   : !(marks & (kEntryExcluded | kEntryUnselected));
    if (Offender found{id}; isTaken && found.recount(check)) offenders.push_back(found);
  }
  if (mode == 0) return offenders.empty();
  // In kCheckReport the count above has left the markers; the recounts during the ripping add
  // none.
  check.mode = kCheckCount;
  ripWorstFirst(check, std::move(offenders));
  // This does not say that everything passes now: locked segments and arcs may still fail. Who
  // needs to know asks connectionsPass afterwards.
  return 1;
}

void ripFailingSpan(const Check& check, int id) {
  const ScratchConn connection;
  ConnCpy(connection.get(), &latestConn(id));
  check.scope.splitAtEdge(*connection);
  // Taken after the split, since the span is given in corner numbers of the record as it is now.
  // One less turns the last corner into the last segment.
  auto [first, last] = check.scope.judgedSpan(id, *connection);
  --last;
  while (first <= last && !mustBeRipped(check, id, *connection, first)) ++first;
  while (last > first && !mustBeRipped(check, id, *connection, last)) --last;
  if (first > last) return;
  // What lies between the outermost failing segments goes too: if 3 and 5 fail, 4 is unrouted with
  // them, even where it is clean or locked.
  unroute(*connection, first, nextCorner(*connection, last));

  EditLevel step;
  check.scope.replace(id, *connection);
  step.keep();
}
