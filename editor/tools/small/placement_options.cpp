// The options of the interactive placement commands, and the order in which components are renamed.
#include "editor/dialogs/forms/form.h"
#include "editor/placer/phases.h"
#include "editor/tools/common/session.h"

namespace {

// An entry for a box or number also identifies its control: a value shown under kCooling is read
// back under kCooling.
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
constexpr dialogs::FlagBox kFastLengthsBox[] = {{kFastLengths, kStateFastLengths}},
                           kGeneralBoxes[] = {{kMatrixOption, kMatrixMayOverlap},
                                              {kSwapOption, kNoSwapAfterMatrix, true}};

// A radio button and the pair of directions it stands for.
struct Order {
  int button;
  uint8_t primary, secondary;
};
// Each row pairs one of 1 and 2 with one of 4 and 8, in either order, which makes eight rows. They
// are shown in the order of this table.
constexpr Order kOrders[] = {{57854, 8, 1}, {57856, 8, 2}, {57846, 4, 1}, {57848, 4, 2},
                             {57850, 1, 8}, {57842, 1, 4}, {57852, 2, 8}, {57844, 2, 4}};
// Taken by position, so moving the rows changes the default, now primary 8 and secondary 2.
constexpr Order kUsualOrder = kOrders[1];

}  // namespace

void PsOptionsDialog() {
  const DbPs shown = placementStrategy();
  dialogs::Form form(kOptionsTitle);
  form.group(kGeneralGroup, [&] { form.boxes(kGeneralBoxes, shown.options); });
  form.group(kPlacingGroup, [&] {
    form.boxes(kFastLengthsBox, shown.state[0]);
    form.scrollEdit(kCooling, shown.percent1[0]);
    form.scrollEdit(kMoves, shown.percent2[0]);
  });
  form.run([&] {
    // The record is read again here, so only the fields of this dialog are replaced. A number that
    // the form does not yield keeps its stored value.
    DbPs record = placementStrategy();
    record.percent1[0] = form.number(kCooling, 0, 100).value_or(record.percent1[0]);
    record.percent2[0] = form.number(kMoves, 0, 100).value_or(record.percent2[0]);
    form.flags(kFastLengthsBox).applyTo(record.state[0]);
    form.flags(kGeneralBoxes).applyTo(record.options);
    PsPut(&record);
  });
}

void RenameDirDialog() {
  const DbPs shown = placementStrategy();
  // Only when both directions are 0 does the usual order stand in. Button 0 is a filler, as the
  // comparison below uses the directions alone.
  const Order now = shown.primaryDir || shown.secondaryDir
                        ? Order{0, shown.primaryDir, shown.secondaryDir}
                        : kUsualOrder;
  dialogs::Form form(kRenameTitle);
  form.column([&] {
    for (const Order& order : kOrders)
      form.radio(order.button, order.primary == now.primary && order.secondary == now.secondary, 1,
                 ud::kTwoInRow);
  });
  form.run([&] {
    // If no button is checked, for instance because the stored pair matches no row, the usual
    // order is saved.
    Order chosen = kUsualOrder;
    for (const Order& order : kOrders)
      if (form.isChecked(order.button)) chosen = order;
    DbPs record = placementStrategy();
    record.primaryDir = chosen.primary, record.secondaryDir = chosen.secondary;
    PsPut(&record);
  });
}
