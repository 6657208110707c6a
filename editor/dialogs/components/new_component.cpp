// New components: copies, and those that begin with nothing but a name.
#include "editor/dialogs/components/new_component.h"

#include "editor/dialogs/forms/record_edit.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/edits/commit.h"
#include "editor/edits/component_edits.h"
#include "editor/edits/footprint_change.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/status.h"
#include "editor/tools/components/edit_state.h"
#include "editor/tools/components/placing.h"
#include "messages/base.h"
#include "messages/dialogs.h"
#include "zibdb.h"

namespace dialogs {

namespace {

using namespace texts::new_component;

struct Model {
  // 0 if there was no component to copy and the record holds the defaults.
  int id = 0;
  DbComp record{};
  int net = 0;  ///< of a free via
};

/// The first component of the edit, which ends here; without one, the defaults.
Model takeModel() {
  Model model;
  const std::vector<AltView> entries = selectedEntries(kKindComponent);
  if (entries.empty()) {
    DbDefault(kKindComponent, &model.record, recordCount(kKindComponent) + 1);
    model.record.freeVia = int16_t(Ui->toolFlags & kJumper);
  } else {
    model.id = entries.front().id;
    AltGet(kKindComponent, model.id, &model.record);
  }
  // Read while the edit is still open, as the net may have been changed there; the loop below
  // discards it.
  if (model.record.freeVia & kFreeViaOrTestPoint && Ui->toolFlags & kFreeViaOrTestPoint)
    model.net = EditedConnections().netAt({model.id, 1});
  while (AltGetDepth() > 0) AltPopKeepingUndo(0);

  // Pads and drawing are as the board has them again.
  if (KindIdValid(kKindComponent, model.id)) {
    const DbComp& stored = *CompGetPtr(model.id);
    // The edit may have put the component on the other side or given it another footprint. Pads
    // and drawing went back with the edit, so the record has to go back too.
    if ((stored.flags ^ model.record.flags) & kCompBottom ||
        stored.footprint != model.record.footprint)
      model.record = stored;
  }
  return model;
}

// Sets the pointer's place and both ends of the drag to one point, so the next move starts from a
// distance of zero.
void holdAt(Point place) {
  Ui->snappedX = place.x;
  Ui->snappedY = place.y;
  placeEdit.dragOrigin = placeEdit.dragLast = place;
}

/// In the table at once, so that it has its id; the edit that it opens takes it back with Undo.
int createCopy(const Model& model) {
  DbComp copy = model.record;
  // The footprint of a via is shared; any other is copied for the new component.
  const bool needsFootprint = copy.footprint != 0 && !headOf(copy.footprint).isVia();
  requireRoomFor(1, needsFootprint);
  OwnedDrawing drawing;
  // All checks for room stand before the first thing is created, so a refusal leaves nothing to
  // take back.
  if (model.id != 0) drawing.requireRoom(-model.id, 1);

  // Has to come before the footprint is copied, because the footprint copy is made with this name.
  copy.name = createFreeName(CompFind, NameStr(copy.name));
  copy.uid = 0;
  copy.cluster = 0;  // only its head can be clicked, and the copy goes elsewhere
  copy.flags |= kCompCopied;
  // In the graphic tool the copy starts at the pointer; in a sheet, which has no such place, at
  // the datum.
  moveOrigin(copy, Ui->graphic ? onToolGrid({Ui->snappedX, Ui->snappedY})
                               : Point{boardHeader().datumX, boardHeader().datumY});
  if (Ui->graphic) holdAt({copy.x, copy.y});
  if (needsFootprint) copy.footprint = int16_t(createFootprintCopy(copy.footprint, copy.name));
  const int id = CompCreate();
  CompPut(id, &copy);

  AltPush();
  putInEdit(kKindComponent, id, &copy, kAltExists);
  if (model.id != 0) drawing.UcCompAttached(model.id, id);
  if (model.net > 0) UcConnAddPin(id, 1, model.net);
  return id;
}

// Takes createCopy back in reverse: first the level it opened, then the record in the table. The
// modified mark returns to what it was before the copy, so a cancelled one does not make the board
// look changed.
void dropCopy(int id, int wasModified) {
  AltPop(0);
  CompDelete(id);
  changeHeader([&](dbView& header) { header.modified = int16_t(wasModified); });
  Ui->probed = {};
  UStatusText(LangStr(texts::shared::kCancelled));
}

}  // namespace

// Moves by the way from the old origin to the new one, so that the rest of the component comes
// along; setting x and y alone would leave it behind.
void moveOrigin(DbComp& component, Point origin) {
  moveComponent(component, wayBetween({component.x, component.y}, origin));
}

void UeCompLocValid(DbComp& component) {
  if (!Ui || !Ui->graphic) return;
  const dbView& view = boardHeader();
  // A component exactly on the edge of the view counts as out of sight.
  const bool isInSight = component.x > view.viewLeft && component.x < view.viewRight &&
                         component.y > view.viewBottom && component.y < view.viewTop;
  const bool isCarried = placeEdit.carried != Point{};  // and so lies where the person wants it
  if ((Ui->inCommand && !isCarried) || !isInSight) {
    const auto centre = [](int low, int high, int grid) {
      // Rounds to the placement grid: a middle of 525 with grid 100 gives 500. A grid of 0 is
      // taken as 1, since the remainder by 0 is undefined.
      return middle(low, high) - middle(low, high) % std::max(grid, 1);
    };
    moveOrigin(component, onToolGrid({centre(view.viewLeft, view.viewRight, view.placementGridX),
                                      centre(view.viewBottom, view.viewTop, view.placementGridY)}));
  }
  // Pointer and drag are brought to the component, else it would jump with the next movement.
  CursorToBoardPoint(component.x, component.y);
  holdAt({component.x, component.y});
}

}  // namespace dialogs

int UcCompCopy() {
  using namespace dialogs;
  // Read before anything is created, for dropCopy to restore.
  const int wasModified = boardHeader().modified;
  const Model model = takeModel();
  int id = 0;
  if (!attempt([&] { id = createCopy(model); })) return 0;
  Ui->probed = {kKindComponent, id};
  // Without a footprint there is nothing to place, so the dialog has to supply one, and Cancel
  // there removes the new component.
  if (model.record.footprint == 0 && !UeComp()) {
    dropCopy(id, wasModified);
    return 0;
  }
  // A sheet has no placing to follow, so the edit is committed at once. In the graphic tool it
  // stays open.
  if (!Ui->graphic) {
    UStatusText(messageText(kMade, componentName(id)).c_str());
    commitEdit();
  }
  return 1;
}
