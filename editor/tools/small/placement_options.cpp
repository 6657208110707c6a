// The options of the interactive placement commands, and the order in which components are renamed.
#include "editor/placer/phases.h"
#include "editor/tools/common/session.h"

namespace {

enum Text {
  kOptionsTitle = 57805,
  kGeneralGroup = 57810,
  kMatrixOption = 57820,
  kSwapOption = 57825,
  kRenameTitle = 57830,
  kPlacingGroup = 57860,
  kFastLengths = 57875,
  kMoves = 57880,
  kCooling = 57885,
};
constexpr int kStateFastLengths = 0x4;

struct Order {
  int button;
  uint8_t primary, secondary;
};
constexpr Order kOrders[] = {{57854, 8, 1}, {57856, 8, 2}, {57846, 4, 1}, {57848, 4, 2},
                             {57850, 1, 8}, {57842, 1, 4}, {57852, 2, 8}, {57844, 2, 4}};
constexpr Order kUsualOrder = kOrders[1];

void setBit(int16_t& word, int bit, bool on) { word = int16_t(on ? word | bit : word & ~bit); }

bool readPercentage(int id, int16_t& field) {
  int value;
  if (!UDGetInt(id, &value, 0, 100)) return false;
  if (value != ud::kNoValue) field = int16_t(value);
  return true;
}

int onOptions(int reason) {
  if (reason != ud::kOk) return 1;
  DbPs record = placementStrategy();
  if (!readPercentage(kCooling, record.percent1[0]) || !readPercentage(kMoves, record.percent2[0]))
    return 0;
  setBit(record.state[0], kStateFastLengths, UDIsButtonChecked(kFastLengths));
  setBit(record.options, kNoSwapAfterMatrix, !UDIsButtonChecked(kSwapOption));
  setBit(record.options, kMatrixMayOverlap, UDIsButtonChecked(kMatrixOption));
  PsPut(&record);
  return 1;
}

int onOrder(int reason) {
  if (reason != ud::kOk) return 1;
  Order chosen = kUsualOrder;
  for (const Order& order : kOrders)
    if (UDIsButtonChecked(order.button)) chosen = order;
  DbPs record = placementStrategy();
  record.primaryDir = chosen.primary, record.secondaryDir = chosen.secondary;
  PsPut(&record);
  return 1;
}

}  // namespace

void PsOptionsDialog() {
  const DbPs record = placementStrategy();
  if (!UDCreate(onOptions, kOptionsTitle, nullptr)) return;
  UDBeginGroup(kGeneralGroup, ud::kNewRow, 1);
  UDAddButton(ud::kCheckBox, kMatrixOption, ud::kNewRow, record.options & kMatrixMayOverlap, 1);
  UDAddButton(ud::kCheckBox, kSwapOption, ud::kNewRow, !(record.options & kNoSwapAfterMatrix), 1);
  UDEndGroup();
  UDBeginGroup(kPlacingGroup, ud::kNewRow, 1);
  UDAddButton(ud::kCheckBox, kFastLengths, ud::kNewRow, record.state[0] & kStateFastLengths, 1);
  UDAddScrollEdit(0, kCooling, ud::kNewRow, "", 3, record.percent1[0], 0, 100, 1);
  UDAddScrollEdit(0, kMoves, ud::kNewRow, "", 3, record.percent2[0], 0, 100, 1);
  UDEndGroup();
  UDRun();
}

void RenameDirDialog() {
  const DbPs record = placementStrategy();
  const Order now = record.primaryDir || record.secondaryDir
                        ? Order{0, record.primaryDir, record.secondaryDir}
                        : kUsualOrder;
  if (!UDCreate(onOrder, kRenameTitle, nullptr)) return;
  UDBeginGroup(0, ud::kNewRow, 1);
  for (const Order& order : kOrders)
    UDAddButton(ud::kRadioButton, order.button, ud::kTwoInRow,
                order.primary == now.primary && order.secondary == now.secondary, 1);
  UDEndGroup();
  UDRun();
}
