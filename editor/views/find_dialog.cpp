// Two dialogs of the board's windows: Find takes the cursor to a component, a pin or a place; the
// other makes a layer the current one.
#include "editor/base/meanwhile.h"
#include "editor/base/preferences.h"
#include "editor/dialogs/forms/form.h"
#include "editor/edits/names.h"
#include "editor/sheets/sheet.h"
#include "editor/sheets/words.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/tools/components/placing.h"
#include "editor/views/graphic_view.h"
#include "editor/views/views.h"
#include "messages/base.h"
#include "messages/views.h"
#include "platform/windows.h"
#include "zibdb.h"
#include "zibdb/lengths.h"
#include "zibdb/numbers.h"
#include "zibdb/pin.h"

namespace {

namespace msg {
using namespace texts::find_dialog;
using texts::shared::kLayerLabel;
}  // namespace msg

bool markIsShown = false;

// ---------------------------------------------------------------- what a text names

struct Found {
  Pin pin{};      ///< that was named, or
  Point place{};  ///< that was typed
};

std::optional<Found> thingNamed(const std::string& text) {
  const size_t dot = text.find('.');
  const std::string name = text.substr(0, dot);
  const int component = name.empty() ? 0 : edits::findTyped(CompFind, name);
  if (component && dot != text.npos)
    for (int pad = padsOf(component); pad >= 1; --pad)
      if (padName(CompGetPtr(component)->footprint, pad) == text.substr(dot + 1))
        return Found{.pin = {component, pad}};
  Point typed{kNoCoordinate, kNoCoordinate};
  UiUnitPairToBase(text.c_str(), &typed.x, &typed.y);
  if (typed.x != kNoCoordinate && typed.y != kNoCoordinate)
    return Found{.place = moved(typed, {boardHeader().datumX, boardHeader().datumY})};
  if (component) return Found{.pin = {component, 1}};
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    if (!LstrWildMatch(NameStr(CompGetPtr(id)->name), text.c_str())) continue;
    UMessage(LangStr(msg::kIsWildCard));
    return Found{.pin = {id, 1}};
  }
  return {};
}

// ---------------------------------------------------------------- going there

/// What has its place on the board was only looked at before another thing was named, and stays. To
/// a place that was typed it goes along, as do a new one and a line that is being routed.
Point letGoFor(const Found& found) {
  if (found.pin.component == 0) return found.place;
  const bool isBack = pointerLeft();
  const Point place = placeOf(found.pin);  // which may have been in hand itself
  if (isBack) UEndCommand();
  return place;
}

void bringIntoView(Point place) {
  constexpr double kMargin = 0.5;  // inches
  const int64_t margin = lengthOfInches(kMargin);
  const dbView header = boardHeader();
  markIsShown = place.x >= header.viewLeft + margin && place.x <= header.viewRight - margin &&
                place.y >= header.viewBottom + margin && place.y <= header.viewTop - margin;
  if (markIsShown) return DrawTargetMark(place.x, place.y, kDrawNormal, kMarkCentre);
  UiRouteCommand(IDM_RELEASE);
  ZoomToKeepCursor(place.x, place.y, header.viewWidth, header.viewHeight);
  UiRouteCommand(IDM_EXPOSE);
}

/// Nothing snaps meanwhile. Only the grids go back: a tool may commit in between, and takes its own
/// again then.
class FinestGrids {
 public:
  FinestGrids() {
    Ui->gridX = Ui->gridY = 1;
    changeHeader([](dbView& h) {
      h.placementGridX = h.placementGridY = h.detailGridX = h.detailGridY = h.resolution;
    });
  }
  ~FinestGrids() {
    changeHeader([this](dbView& h) {
      h.placementGridX = before_.placementGridX, h.placementGridY = before_.placementGridY;
      h.detailGridX = before_.detailGridX, h.detailGridY = before_.detailGridY;
    });
    if (Ui) UiRouteCommand(IDM_GRID_CHANGED);
  }

 private:
  const dbView before_ = boardHeader();
};

void holdCursorAt(Point place) {
  const Point fromDatum = wayBetween({boardHeader().datumX, boardHeader().datumY}, place);
  Ui->mouseX = Ui->snappedX = Ui->anchorX = place.x;
  Ui->mouseY = Ui->snappedY = Ui->anchorY = place.y;
  Ui->relativeX = fromDatum.x;
  Ui->relativeY = fromDatum.y;
}

/// A running mode takes it as a click there.
void moveCursorTo(Point place) {
  const Meanwhile anyAngle(prefs.anyAngleRouting, 1);
  const FinestGrids grids;
  UpHoldByOrigin();
  Ui->flags |= kWinCursorHeld;
  holdCursorAt(place);
  UiRouteCommand(IDM_MOUSE_MOVE);
  CursorToBoardPoint(place.x, place.y);
  holdCursorAt(place);
  if (Mode.choice) UiRouteCommand(IDM_SELECT);
  if (Ui) Ui->flags &= ~kWinCursorHeld;
}

}  // namespace

void UiFindDialog() {
  constexpr int kWidth = 24;
  if (std::exchange(markIsShown, false)) WinRedraw(0);  // a paint may have taken it off already
  std::optional<Found> found;
  dialogs::Form form(msg::kFindTitle);
  form.note(LangStr(msg::kWhatToType));
  form.note(LangStr(msg::kWildCards));
  form.edit(msg::kNameField, kWidth, "");
  const auto findEndDialog = [&] {
    found = thingNamed(form.text(msg::kNameField));
    if (!found) dialogs::refuse(msg::kNameField, msg::kNotFound);
  };
  if (!form.run(findEndDialog) || !Ui) return;
  const Point place = letGoFor(*found);
  if (!Ui) return;
  platform::updateWindow(Ui->block->window);
  bringIntoView(place);
  moveCursorTo(place);
  if (Ui) UiUpdateStatus();  // the toolbar shows the person's grid again
}

void UiLayerDialog() {
  constexpr int kWidth = 28;
  dialogs::Form form(msg::kLayerTitle);
  form.combo(msg::kLayerLabel, ud::kDropDownList | dialogs::Form::kLabelAbove, kWidth,
             nameOf(kKindLayer, Ui->layer));
  form.addLayers(msg::kLayerLabel);
  form.run([&] { UPostCommand(cmd::kFirstLayer + form.listValue(msg::kLayerLabel).value_or(0)); });
}
