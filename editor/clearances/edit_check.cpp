// Whether the open edit may be kept.
#include "editor/clearances/clearances.h"
#include "zibdb.h"
#include "zibdb/copper.h"

namespace {

/// What the edit has changed, newest first, until `accept` answers false. New records are left out,
/// as nothing knows their ids yet.
template <class Accept>
bool forChangedRecords(Accept accept) {
  for (int index = AltGetMax(); index >= 1; --index) {
    const AltEntry* const entry = AltLoadPtr(index);
    if (entry->view.flags & (kAltCreated | kAltDeleted)) continue;
    if (!accept(entry->view, entry->record)) return false;
  }
  return true;
}

CornerSpan spanToCheck(int id, const DbConn& connection, bool widened) {
  // An id above the stored count, or one without a record, has no earlier state to compare with,
  // so its span runs from corner 0 to the last.
  const DbConn* const stored = id <= boardHeader().connectionCount ? ConnGetPtr(id) : nullptr;
  return stored ? changedSpan(connection, *stored, widened)
                : CornerSpan{0, connection.cornerCount - 1};
}

bool checkChangedConnection(const Check& check, int id, const DbConn& connection, bool whole) {
  const int last = connection.cornerCount - 1;
  // A connection that the scope does not mark fails even when it has no corners, as the test for
  // an empty one comes second.
  if (!check.scope.marks(id)) return false;
  if (last < 0) return true;
  const CornerSpan span = whole ? CornerSpan{0, last} : spanToCheck(id, connection, true);
  if (!CheckConnSpanEx(check, id, &connection, span.first, span.last, 1, 0)) {
    check.scope.noteFailure(id);
    return false;
  }
  // The changed span has passed here. Unless the check looks at changes alone, the connection must
  // then pass a second time from end to end.
  return check.changesOnly || CheckConnSpan(check, id, &connection, 0, last);
}

}  // namespace

CornerSpan changedSpan(const DbConn& changed, const DbConn& stored, bool widened) {
  // Corner `k` counted from the far end has its match at `k - surplus` in the stored record. With
  // 5 corners now and 4 stored, the surplus is 1 and `now[4]` is compared with `was[3]`.
  const int count = changed.cornerCount, surplus = count - stored.cornerCount;
  const auto runsAlike = [](const DbCrn& a, const DbCrn& b) {
    return placeOf(a) == placeOf(b) && a.layer == b.layer && a.width == b.width;
  };
  const DbCrn *const now = changed.corner, *const was = stored.corner;
  const int common = std::min(count, int{stored.cornerCount}) - 1;
  int first = 0;
  // A segment has its layer and width in its start corner, so it is unchanged only if that corner,
  // its via and the place of the next corner are all alike.
  while (first < common && runsAlike(now[first], was[first]) && now[first].via == was[first].via &&
         placeOf(now[first + 1]) == placeOf(was[first + 1]))
    ++first;
  int last = std::max(count - 1, 0);
  // With a corner X put into A B C D to make A B X C D, `first` stops at 1 and `last` at 3, so the
  // span runs from B to C.
  while (last > first && last - surplus >= 1 && runsAlike(now[last - 1], was[last - 1 - surplus]) &&
         now[last].via == was[last - surplus].via &&
         placeOf(now[last]) == placeOf(was[last - surplus]))
    --last;
  const bool differs = first < common || surplus > 0;
  // Cutting a loop out, as from A B X B C to A B C, leaves both at 1. The span then takes in the
  // next corner, so that it holds a segment.
  if (differs && last == first) last = std::min(first + 1, count - 1);
  if (!widened || !differs) return {first, last};
  return {std::max(first - 1, 0), std::min(last + 1, count - 1)};
}

int CheckAlt(const Check& check, int whole) {
  Check ofConnections = check;
  bool passed = true;
  forChangedRecords([&](const AltView& entry, const void* record) {
    if (entry.kind == kKindComponent) {
      passed &= CheckCompPads(check, entry.id, static_cast<const DbComp*>(record), 1) != 0;
      ofConnections.mode = kCheckTest;  // what has been changed before a component leaves no trace
    } else if (entry.kind == kKindConnection) {
      const auto& connection = *static_cast<const DbConn*>(record);
      passed &= checkChangedConnection(ofConnections, entry.id, connection, whole == 1);
    }
    // A failure does not end the walk, so the remaining changed records are checked too.
    return true;
  });
  return passed;
}

int CheckAltQuiet(const CheckScope& scope, int variant) {
  const Check check{scope};
  return forChangedRecords([&](const AltView& entry, const void* record) -> bool {
    if (entry.kind == kKindComponent)
      return CheckCompPads(check, entry.id, static_cast<const DbComp*>(record), 1);
    if (entry.kind != kKindConnection) return true;
    const auto* connection = static_cast<const DbConn*>(record);
    if (!scope.marks(entry.id)) return false;
    if (connection->cornerCount == 0) return true;
    const auto [first, last] = spanToCheck(entry.id, *connection, false);
    return variant == 1 ? CheckConnSpanEx(check, entry.id, connection, first, last, 1, 1)
                        : CheckConnSpan(check, entry.id, connection, first, last);
  });
}
