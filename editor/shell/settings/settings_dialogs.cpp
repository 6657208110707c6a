// Smaller settings of a board: thermal pads, backups, the first routing pass.
#include "editor/shell/settings/settings_dialogs.h"

#include <cstdint>
#include <cstring>
#include <string>

#include "editor/dialogs/forms/form.h"
#include "editor/edits/commit.h"
#include "editor/router/router_state.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/settings/board_settings.h"
#include "messages/edits.h"
#include "messages/sheets.h"
#include "messages/shell.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"

namespace {

using namespace texts::settings_dialogs;
using namespace texts::sweep_sheet;
using dialogs::Form;

/// A field that is empty changes nothing.
int distanceIn(const Form& form, int id, int complaint, int now) {
  // The value in force stands in for an empty field, and it passes through the same test: if it is
  // 0 or less, leaving the field empty is refused as well.
  const int distance = form.length(id, complaint).value_or(now);
  if (distance <= 0) dialogs::refuse(id, complaint);
  return distance;
}

// Gives the stored attribute, or a blank one with its key filled in, so the caller can set a value
// and call AttrPut without caring which it got. Nothing is stored here. BackupDialog keeps the
// count under number 0 and the folder under number 1.
DbAttr backupAttribute(int minorId) {
  DbAttr attribute = {};
  if (AttrGet(kAttrBackup, kKindHeader, minorId, 0, &attribute)) return attribute;
  // Clears whatever the failed search may have left, so the new attribute holds only what is set
  // below.
  attribute = {};
  attribute.key = kAttrBackup;
  attribute.majorKind = kKindHeader;
  attribute.majorId = static_cast<int16_t>(minorId);
  return attribute;
}

// ---------------------------------------------------------------- the first routing pass

struct Percentage {
  int id;
  // Points to an array with one value for each of five passes; the dialog uses element 0, the
  // first pass.
  uint8_t (DbSf::*ofPass)[5];
};
constexpr Percentage kPercentages[] = {{kViaCostField, &DbSf::viaCost},
                                       {kHopCostField, &DbSf::hopCost},
                                       {kLimitField, &DbSf::searchLimit},
                                       {kAttemptsField, &DbSf::iterate}};

/// The pass begins anew, enabled, without its special ways.
void beginPassAnew(DbSf& strategy) {
  constexpr int kSet = kPassEnabled | kPassBeyondWindow | kPassMaze;
  constexpr int kCleared = kPassDone | kPassFanout | kPassFast | kPassReduceVias | kPassCheckAll |
                           kPassCheckAndRip | kPassCleanUp | kPassNearest | kPassHeuristic;
  // Clearing comes after setting, so a bit in both lists would end up cleared. Bits in neither
  // list keep their value.
  strategy.passFlags[0] = static_cast<int16_t>((strategy.passFlags[0] | kSet) & ~kCleared);
  // The changed record goes in between these two calls, so the whole change of the pass is one
  // edit.
  AltPush();
  putInEdit(kKindRoutingStrategy, 0, &strategy, 0);
  commitEdit();
}

}  // namespace

void DistanceDialog() {
  const dbView now = boardHeader();
  Form form(kDistanceTitle);
  form.note(" ");
  form.group(kSmallPads, [&] {
    form.lengthEdit(kSmallInnerGap, now.thermalGapA);
    form.lengthEdit(kSmallOuterGap, now.thermalGapB);
    form.lengthEdit(kSmallSpokes, now.thermalSpoke);
  });
  form.group(kLargePads, [&] {
    form.lengthEdit(kLargeInnerGap, now.largeThermalGapA);
    form.lengthEdit(kLargeOuterGap, now.largeThermalGapB);
    form.lengthEdit(kLargeSpokes, now.largeThermalSpoke);
  });
  // Starts as a copy of the whole header, so storing it changes only the six thermal values. The
  // fallback for an empty field is always taken from now and never from this half-filled copy.
  dbView h = now;
  const bool isAccepted = form.run([&] {
    h.thermalGapA = distanceIn(form, kSmallInnerGap, kBadSmallInnerGap, now.thermalGapA);
    h.thermalGapB = distanceIn(form, kSmallOuterGap, kBadSmallOuterGap, now.thermalGapB);
    h.thermalSpoke = distanceIn(form, kSmallSpokes, kBadSmallSpokes, now.thermalSpoke);
    h.largeThermalGapA = distanceIn(form, kLargeInnerGap, kBadLargeInnerGap, now.largeThermalGapA);
    h.largeThermalGapB = distanceIn(form, kLargeOuterGap, kBadLargeOuterGap, now.largeThermalGapB);
    h.largeThermalSpoke = distanceIn(form, kLargeSpokes, kBadLargeSpokes, now.largeThermalSpoke);
  });
  // The repaint depends on storeSettings reporting success, not just on the dialog being accepted.
  if (isAccepted && storeSettings(h)) ViewRepaintAll();
}

void BackupDialog() {
  constexpr int kNumberWidth = 6, kFolderWidth = 25;
  constexpr int kMost = 1000;  ///< backups, and minutes between two
  constexpr int kUsualCount = 5;
  dbView header = boardHeader();
  DbAttr count = backupAttribute(0), folder = backupAttribute(1);
  // A count of 0 is shown as 5. Accepting that 5 unchanged writes no attribute, because wanted
  // then equals kept.
  const int kept = count.value ? count.value : kUsualCount;
  Form form(kBackupTitle);
  form.column([&] {
    form.edit(kMinutes, kNumberWidth, std::to_string(header.backupMinutes));
    form.edit(kBackupsKept, kNumberWidth, std::to_string(kept));
    form.edit(kFolder, kFolderWidth, NameStr(folder.name));
  });
  form.box(kEachSweep, header.saveEachSweep);
  // The storing happens inside this function, so the result of run is not needed.
  form.run([&] {
    const int minutes = form.number(kMinutes, 0, kMost).value_or(header.backupMinutes);
    const int wanted = form.number(kBackupsKept, 0, kMost).value_or(kept);
    const std::string typed = form.fileName(kFolder);
    // All fields are checked before the first store, so a refused entry leaves header, count and
    // folder as they were.
    if (typed.size() > kMaxNameLength) edits::refuse(kFolder, texts::typed_names::kTooLong);
    header.backupMinutes = static_cast<int16_t>(minutes);
    header.saveEachSweep = form.isChecked(kEachSweep);
    storeSettings(header);
    if (wanted != kept) {
      count.value = wanted;
      AttrPut(&count);
    }
    // An untouched or emptied field keeps the old folder. A single "-" is the way to remove it,
    // which stores name 0.
    if (form.isTouched(kFolder) && !typed.empty()) {
      folder.name = typed == "-" ? 0 : NameCreate(typed.c_str());
      AttrPut(&folder);
    }
  });
}

int RoutingPassDialog() {
  constexpr int kWidth = 5, kMost = 100;
  DbSf now;
  KindGet(kKindRoutingStrategy, 0, &now);
  Form form(kPassTitle);
  form.column([&] {
    for (const auto& [id, ofPass] : kPercentages)
      form.edit(id, kWidth, std::to_string((now.*ofPass)[0]));
  });
  DbSf strategy = now;
  const bool isAccepted = form.run([&] {
    // The limit of 100 keeps each number within a uint8_t. An empty field takes the value from
    // now.
    for (const auto& [id, ofPass] : kPercentages)
      (strategy.*ofPass)[0] = uint8_t(form.number(id, 0, kMost).value_or((now.*ofPass)[0]));
  });
  // Accepting without a change must not restart the pass, so the records are compared byte by
  // byte. If a cost of 40 becomes 41, the pass begins anew and the result is 1; if it stays 40,
  // nothing is stored.
  if (!isAccepted || std::memcmp(&strategy, &now, sizeof now) == 0) return 0;
  beginPassAnew(strategy);
  return 1;
}
