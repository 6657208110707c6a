/*
 * Turns broken rules into stored marker records, and removes those that no longer hold. What a
 * check finds comes in through `violation` or `CheckAddError`, and the mode of the check decides
 * whether it goes to a list, to a stored marker or just into the error count. Storing refuses a
 * marker that is already there. `renewMarkers` builds on this: it first drops the old ones that
 * were not found again, then offers everything found for storing.
 */
#include "editor/clearances/markers.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "editor/clearances/check.h"
#include "zibdb.h"

namespace {

// Lack of room is kept apart from a known marker, because `CheckAddError` still counts the former
// as an error.
enum Stored { kStored, kKnownAlready, kNoRoom };

DbError markerOf(const Violation& found, int flags) {
  return {.x = found.at.x,
          .y = found.at.y,
          .object1 = found.first.id,
          .object2 = found.second.id,
          .detail1 = int16_t(found.first.detail),
          .detail2 = int16_t(found.second.detail),
          .kind1 = uint8_t(found.first.kind),
          .kind2 = uint8_t(found.second.kind),
          .type = found.type,
          .layer = uint8_t(found.layer),
          .flags = uint8_t(flags),
          .reserved = {},
          .actual = found.actual,
          .required = found.required,
          .text = found.text};
}

/// One that follows its conflict stands also for those that a check would make.
bool isNew(int id, const DbError& marker) {
  DbError lasting = marker;
  lasting.flags = kMarkerFollows;
  // Both puts write to the same id, so the record ends up with the flags that the caller asked
  // for.
  return DbErrorPut(id, &lasting) && DbErrorPut(id, &marker);
}

Stored store(const Violation& found, int flags) {
  const int id = DbErrorCreate();
  if (id <= 0) return kNoRoom;
  const DbError marker = markerOf(found, flags);
  if (DebugMode) {
    const std::string x = BaseToStr(marker.x), y = BaseToStr(marker.y);
    OutFormat("Design Rule Error at [%s,%s]L%d: %s", x.c_str(), y.c_str(), found.layer,
              LangStr(ErrorTypeName(found.type)));
    DbErrorOut(&marker, "CheckAddError");
  }
  return isNew(id, marker) ? kStored : kKnownAlready;
}

}  // namespace

bool addMarker(const Violation& found, int flags) { return store(found, flags) == kStored; }

void CheckAddError(const Check& check, const Violation& found) {
  // With a list the violation is just handed over: it is neither stored nor counted here.
  if (check.mode == kCheckReport && check.list) return check.list->push_back(found);
  if (check.mode != kCheckReport || store(found, check.markerFlags) != kKnownAlready)
    ++check.errorCount;
}

bool violation(const Check& check, const Violation& found, const Extents& spot) {
  if (check.mode == kCheckMap) check.scope.CheckMapMark(spot, found.layer);
  if (!check.isRecording()) return false;
  CheckAddError(check, found);
  return check.reportsAll;
}

void deleteMarkersThat(const std::function<bool(const DbError&)>& go) {
  // The ids are gathered first, so that no record goes while the loop is still walking them.
  std::vector<int> ids;
  for (int id = 1; id <= boardHeader().errorCount; ++id) {
    DbError marker;
    DbErrorGet(id, &marker);
    if (go(marker)) ids.push_back(id);
  }
  if (!ids.empty()) deleteRecords(kKindError, ids);
}

void renewMarkers(const std::function<bool(const DbError&)>& isOld,
                  const std::vector<Violation>& found) {
  deleteMarkersThat([&](const DbError& marker) {
    return isOld(marker) && std::ranges::none_of(found, [&](const Violation& violation) {
             // Built with the old marker's own flags, so a difference in flags alone does not make
             // it a different conflict.
             const DbError again = markerOf(violation, marker.flags);
             return std::memcmp(&again, &marker, sizeof marker) == 0;
           });
  });
  for (const Violation& violation : found) addMarker(violation);
}

void CheckClearErrors(const CheckScope& scope, int all) {
  deleteMarkersThat([&](const DbError& marker) {
    return (all == 1 || (marker.flags & kMarkerOfCheck)) && scope.mayChangeAt({marker.x, marker.y});
  });
}
