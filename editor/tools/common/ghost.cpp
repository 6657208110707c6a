/*
 * Draws the pictures of tools and remembers whether they are on the screen, so that a repeated
 * call leaves them right. Showing needs a window and no living PictureHold, while hiding is
 * allowed during a hold. The open edit has one shared state, editShownAs, which UrAltDraw changes
 * through the same functions as the tools.
 */
#include "editor/tools/common/ghost.h"

#include <optional>

#include "editor/routing/routing.h"
#include "editor/views/views.h"
#include "zibdb.h"

namespace tools {
namespace {

int holds = 0;
std::optional<int> editShownAs;  ///< DrawMode

bool canShow() { return holds == 0 && Ui && UiView; }

}  // namespace

PictureHold::PictureHold() { ++holds; }
PictureHold::~PictureHold() { --holds; }
bool PictureHold::isHeld() { return holds > 0; }

void Ghost::show() {
  if (shown_ || !canShow()) return;
  draw_();
  shown_ = true;
}

void Ghost::hide() {
  if (shown_ && Ui && UiView) draw_();
  shown_ = false;
}

void showEditAs(int drawMode) {
  if (!canShow() || AltGetDepth() == 0) return;
  if (editShownAs == kDrawGhost && drawMode == kDrawGhost) return;
  // Ghost and highlight are erased differently, so the old picture goes before the mode changes.
  if (editShownAs != drawMode) hideEdit();
  DrawAlt(drawMode);
  editShownAs = drawMode;
}

void showEdit() {
  if (Ui) showEditAs(Ui->followsPointer ? kDrawGhost : kDrawHighlight);
}

void hideEdit() {
  if (editShownAs) DrawAlt(editShownAs == kDrawGhost ? kDrawGhost : kDrawErase);
  editShownAs.reset();
}

void forgetEditPicture() { editShownAs.reset(); }

}  // namespace tools

void UrAltDraw(int mode) {
  switch (mode) {
    case kAltDrawShow:
      return tools::showEdit();
    case kAltDrawHide:
      return tools::hideEdit();
    case kAltDrawForget:
      return tools::forgetEditPicture();
    default:
      ComErrInt(51094, mode);
  }
}
