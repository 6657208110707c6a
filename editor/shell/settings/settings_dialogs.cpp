// Smaller settings of a board: thermal pads, backups, the first routing pass.
#include "editor/shell/settings/settings_dialogs.h"

#include <array>
#include <cstring>
#include <iterator>
#include <string>

#include "editor/shell/commands.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/shell/settings/board_settings.h"
#include "editor/shell/settings/length_field.h"
#include "messages/sheets.h"
#include "messages/shell.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"

namespace {

using namespace texts::settings_dialogs;
using namespace texts::sweep_sheet;

// ---------------------------------------------------------------- thermal pads

struct Distance {
  int id;
  int refusal;  ///< message
};
constexpr Distance kDistances[] = {
    {kSmallInnerGap, kBadSmallInnerGap}, {kSmallOuterGap, kBadSmallOuterGap},
    {kSmallSpokes, kBadSmallSpokes},     {kLargeInnerGap, kBadLargeInnerGap},
    {kLargeOuterGap, kBadLargeOuterGap}, {kLargeSpokes, kBadLargeSpokes}};
constexpr int kDistanceCount = std::size(kDistances);
std::array<LengthField, kDistanceCount> distances;

int onDistances(int reason) {
  if (reason != ud::kOk) return 1;
  for (int i = 0; i < kDistanceCount; ++i) {
    if (distances[i].read() && distances[i].x() > 0) continue;
    UMessage(LangStr(kDistances[i].refusal));
    UDSetFocus(kDistances[i].id);
    return 0;
  }
  return 1;
}

void addDistances(int group, int first, int end) {
  constexpr int kWidth = 10;
  UDBeginGroup(group, ud::kNewRow, 1);
  for (int i = first; i < end; ++i)
    UDAddEdit(0, kDistances[i].id, ud::kNewRow, kWidth, distances[i].shown().c_str(), -1, 1);
  UDEndGroup();
}

// ---------------------------------------------------------------- backups

constexpr int kMostBackups = 1000;  ///< and minutes between two
constexpr int kUsualBackups = 5;

struct Backups {
  int minutes, kept;
  bool eachSweep;
  char folder[256];
};
Backups backups;

bool readCount(int id, int& count) {
  int typed;
  if (!UDGetInt(id, &typed, 0, kMostBackups)) return false;
  if (typed != ud::kNoValue) count = typed;
  return true;
}

int onBackups(int reason) {
  if (reason != ud::kOk) return 1;
  if (!readCount(kMinutes, backups.minutes) || !readCount(kBackupsKept, backups.kept)) return 0;
  backups.eachSweep = UDIsButtonChecked(kEachSweep) == 1;
  UDGetText(kFolder, backups.folder, sizeof backups.folder);
  return 1;
}

DbAttr backupAttribute(int minorId) {
  DbAttr attribute = {};
  if (AttrGet(kAttrBackup, kKindHeader, minorId, 0, &attribute)) return attribute;
  attribute = {};
  attribute.key = kAttrBackup;
  attribute.majorKind = kKindHeader;
  attribute.majorId = static_cast<int16_t>(minorId);
  return attribute;
}

void storeBackups() {
  dbView header = boardHeader();
  header.backupMinutes = static_cast<int16_t>(backups.minutes);
  header.saveEachSweep = backups.eachSweep;
  storeSettings(header);
  DbAttr count = backupAttribute(0);
  if (count.value != backups.kept) {
    count.value = backups.kept;
    AttrPut(&count);
  }
  DbAttr folder = backupAttribute(1);
  if (!*backups.folder || std::strcmp(NameStr(folder.name), backups.folder) == 0) return;
  const bool isNone = std::strcmp(backups.folder, "-") == 0;
  folder.name = isNone ? 0 : NameCreate(backups.folder);
  AttrPut(&folder);
}

// ---------------------------------------------------------------- the first routing pass

struct Percentage {
  int id;
  uint8_t (DbSf::*ofPass)[5];
};
constexpr Percentage kPercentages[] = {{kViaCostField, &DbSf::viaCost},
                                       {kHopCostField, &DbSf::hopCost},
                                       {kLimitField, &DbSf::searchLimit},
                                       {kAttemptsField, &DbSf::iterate}};
DbSf strategy;

int onPass(int reason) {
  constexpr int kMost = 100;
  if (reason != ud::kOk) return 1;
  for (const Percentage& percentage : kPercentages) {
    int typed;
    if (!UDGetInt(percentage.id, &typed, 0, kMost)) return 0;
    if (typed != ud::kNoValue) (strategy.*percentage.ofPass)[0] = static_cast<uint8_t>(typed);
  }
  return 1;
}

/// The pass begins anew, enabled, without its special ways.
void beginPassAnew() {
  constexpr int kSet = 0x1000 | 0x10 | 0x2;
  constexpr int kCleared = 0x2000 | 0x800 | 0x400 | 0x200 | 0x100 | 0x80 | 0x40 | 0x4 | 0x1;
  strategy.passFlags[0] = static_cast<int16_t>((strategy.passFlags[0] | kSet) & ~kCleared);
  EditLevel edit;
  edit.put(kKindRoutingStrategy, 0, &strategy);
  UBroadcastCommand(IDM_ALT_NOTIFY);
  edit.keep();
  UMenuEnable(cmd::kUndo, 1);
}

}  // namespace

void DistanceDialog() {
  dbView header = boardHeader();
  const int values[kDistanceCount] = {header.thermalGapA,      header.thermalGapB,
                                      header.thermalSpoke,     header.largeThermalGapA,
                                      header.largeThermalGapB, header.largeThermalSpoke};
  for (int i = 0; i < kDistanceCount; ++i) distances[i] = LengthField(kDistances[i].id, values[i]);
  if (!UDCreate(onDistances, kDistanceTitle, nullptr)) return;
  constexpr int kOfSmallPads = 3;
  UDAddItem(ud::kLeftText, 0, " ", ud::kNewRow, 1);
  addDistances(kSmallPads, 0, kOfSmallPads);
  addDistances(kLargePads, kOfSmallPads, kDistanceCount);
  if (!UDRun()) return;
  header.thermalGapA = distances[0].x();
  header.thermalGapB = distances[1].x();
  header.thermalSpoke = distances[2].x();
  header.largeThermalGapA = distances[3].x();
  header.largeThermalGapB = distances[4].x();
  header.largeThermalSpoke = distances[5].x();
  if (storeSettings(header)) ViewRepaintAll();
}

void BackupDialog() {
  constexpr int kNumberWidth = 6, kFolderWidth = 25;
  const dbView header = boardHeader();
  const int kept = backupAttribute(0).value;
  backups = {header.backupMinutes, kept ? kept : kUsualBackups, header.saveEachSweep != 0, {}};
  const std::string folder = NameStr(backupAttribute(1).name);
  if (!UDCreate(onBackups, kBackupTitle, nullptr)) return;
  UDBeginGroup(0, ud::kNewRow, 1);
  UDAddEdit(0, kMinutes, ud::kNewRow, kNumberWidth, "", backups.minutes, 1);
  UDAddEdit(0, kBackupsKept, ud::kNewRow, kNumberWidth, "", backups.kept, 1);
  UDAddEdit(0, kFolder, ud::kNewRow, kFolderWidth, folder.c_str(), -1, 1);
  UDEndGroup();
  UDAddButton(ud::kCheckBox, kEachSweep, ud::kNewRow, backups.eachSweep, 1);
  if (UDRun()) storeBackups();
}

int RoutingPassDialog() {
  constexpr int kWidth = 5;
  KindGet(kKindRoutingStrategy, 0, &strategy);
  if (!UDCreate(onPass, kPassTitle, nullptr)) return 0;
  UDBeginGroup(0, ud::kNewRow, 1);
  for (const Percentage& percentage : kPercentages)
    UDAddEdit(0, percentage.id, ud::kNewRow, kWidth, "", (strategy.*percentage.ofPass)[0], 1);
  UDEndGroup();
  if (!UDRun()) return 0;
  beginPassAnew();
  return 1;
}
