// The options of the interactive placement commands, and the order in which components are renamed.
#include "editor/base/lookups.h"
#include "editor/dialogs/forms/form.h"
#include "editor/placer/phases.h"
#include "editor/placer/placer.h"
#include "messages/placer.h"
#include "zibdb.h"

namespace {

using namespace texts::placement_options;

constexpr dialogs::FlagBox kFastLengthsBox[] = {{kFastLengths, kPlacePassQuickLengths}},
                           kGeneralBoxes[] = {{kMatrixOption, kMatrixMayOverlap},
                                              {kSwapOption, kNoSwapAfterMatrix, true}};

// Packs two directions into one number, the secondary above the low 8 bits, so primary must stay
// below 256. For example, 1 and 2 give 1 | 512 = 513.
constexpr int order(int primary, int secondary) { return primary | secondary << 8; }

constexpr dialogs::Option kOrders[] = {{kRightThenUp, order(kRenameRightwards, kRenameUpwards)},
                                       {kRightThenDown, order(kRenameRightwards, kRenameDownwards)},
                                       {kLeftThenUp, order(kRenameLeftwards, kRenameUpwards)},
                                       {kLeftThenDown, order(kRenameLeftwards, kRenameDownwards)},
                                       {kUpThenRight, order(kRenameUpwards, kRenameRightwards)},
                                       {kUpThenLeft, order(kRenameUpwards, kRenameLeftwards)},
                                       {kDownThenRight, order(kRenameDownwards, kRenameRightwards)},
                                       {kDownThenLeft, order(kRenameDownwards, kRenameLeftwards)}};
// Shown as chosen when the record holds no order yet.
constexpr int kUsualOrder = order(kRenameRightwards, kRenameDownwards);

}  // namespace

void PsOptionsDialog() {
  const DbPs shown = placementStrategy();
  dialogs::Form form(kOptionsTitle);
  form.group(kGeneralGroup, [&] { form.boxes(kGeneralBoxes, shown.options); });
  form.group(kPlacingGroup, [&] {
    // The form edits only entry 0 of state, percent1 and percent2; the other entries are written
    // back as they were.
    form.boxes(kFastLengthsBox, shown.state[0]);
    form.scrollEdit(kCooling, shown.percent1[0]);
    form.scrollEdit(kMoves, shown.percent2[0]);
  });
  form.run([&] {
    // Read again when the form is confirmed, so that fields it does not show keep their present
    // values. Where number() yields nothing, the stored percentage stays.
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
  const int stored = order(shown.primaryDir, shown.secondaryDir);
  // 0 means that neither direction has been stored.
  const int now = stored != 0 ? stored : kUsualOrder;
  dialogs::Form form(kRenameTitle);
  form.column([&] { form.radios(kOrders, now, 1, ud::kTwoInRow); });
  form.run([&] {
    const int chosen = form.chosen(kOrders).value_or(now);
    // Nothing is written without a change. If no order was stored and the usual one is confirmed,
    // the record therefore keeps its zeros.
    if (chosen == now) return;
    DbPs record = placementStrategy();
    record.primaryDir = chosen, record.secondaryDir = chosen >> 8;
    PsPut(&record);
  });
}
