// The width that a mode routes with, and the width of tracks that are there already.
#include <string>

#include "editor/base/meanwhile.h"
#include "editor/dialogs/forms/form.h"
#include "editor/router/conn_edit.h"
#include "editor/routing/hand.h"
#include "editor/routing/routing.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/status.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/scratch.h"

namespace {

enum Text {
  kTrackWidth = 56315,
  kWidth = 56320,
  kScope = 56325,
  kSegment = 56330,
  kConnection = 56335,
  kNet = 56340,
  kOutsideLimits = 56371,
  kNoLength = 56374,
};

bool stepsAsk = true;  ///< until the first step has been taken
int lastWidth = 0;
int lastScope = kSegment;

bool checkRouteWidth(int layer, int width, bool asks) {
  const int net = heldConn().net;
  if (width < 1 || net < 1) return width >= 1;
  if (const int rule = widthOnLayer(net, layer, 0); rule != 0) {
    const std::string question =
        "Width already specified for layer " + std::to_string(layer) + ". Override?";
    return width == rule || !asks || UAskOkCancel(question.c_str());
  }
  const bool isWithin = width >= NetGetPtr(net)->minWidth && width <= NetGetPtr(net)->maxWidth;
  return isWithin || !asks || UAskOkCancel(LangStr(kOutsideLimits));
}

int heldLayer() {
  const int layer = heldConn().corner[MzGoal.crn1Index].layer;
  return layer != 0 ? layer : Ui->layer;
}

int checkedWidth(const dialogs::Form& form) {
  const std::optional<int> width = form.length(kWidth, kNoLength);
  if (!width || !checkRouteWidth(heldLayer(), *width, true)) throw dialogs::Refusal{kWidth};
  return *width;
}

void putWidth(int id, int first, int end) {
  const ScratchConn route;
  ConnGet(id, route.get());
  for (int i = first; i < std::min(end, lastCorner(*route)); ++i)
    route->corner[i].width = lastWidth;
  putConnection(id, *route);
}

}  // namespace

int widthStepOf(int command) {
  return command == cmd::kWider ? boardHeader().resolution : -boardHeader().resolution;
}

void showNewWidth() {
  UStatusSetPrefix((std::string("New width: ") + BaseToStr(MzGoal.routeWidth)).c_str());
  UiUpdateStatus();
}

int UrWidthStep(int step) {
  if (Ui->tool != kRouteTool && Ui->tool != kManualShoveTool)
    return UStatusBeep("Please use one of the manual route modes to change width."), 0;
  if (!holdsConnection())
    return UStatusBeep("Please select the track whose width you want to change."), 0;
  if (!checkRouteWidth(heldLayer(), MzGoal.routeWidth + step, stepsAsk)) return 0;
  MzGoal.routeWidth += step;
  stepsAsk = false;
  showNewWidth();
  return 1;
}

void routeWidthDialog() {
  dialogs::Form form(kTrackWidth);
  form.lengthEdit(kWidth, MzGoal.routeWidth);
  form.run([&] { MzGoal.routeWidth = checkedWidth(form); });
}

void changeTrackWidth() {
  constexpr dialogs::Option kScopes[] = {
      {kSegment, kSegment}, {kConnection, kConnection}, {kNet, kNet}};
  {
    dialogs::Form form(kTrackWidth);
    form.lengthEdit(kWidth, lastWidth != 0 ? lastWidth : MzGoal.routeWidth);
    form.group(kScope, [&] { form.radios(kScopes, lastScope); });
    const auto accept = [&] {
      lastWidth = checkedWidth(form);
      lastScope = form.chosen(kScopes).value_or(kSegment);
    };
    if (!form.run(accept) || !readyForStep()) return;
  }

  EditLevel level;
  if (lastScope == kSegment)
    putWidth(MzGoal.connIndex, MzGoal.crn1Index - isArc(heldConn().corner[MzGoal.crn1Index]),
             MzGoal.crn2Index);
  else if (lastScope == kConnection || heldConn().net < 1)
    putWidth(MzGoal.connIndex, 0, kMaxCorners);
  else
    for (int id = ConnNetFirst(heldConn().net); id != 0; id = ConnNetNext(id))
      putWidth(id, 0, kMaxCorners);
  const Meanwhile<int> unshoved(Ui->tool, kRouteTool);
  if (stepAccepted() || UAskYesNo("Width change will create errors. Is this Ok?"))
    commitHandEdit(level);
}
