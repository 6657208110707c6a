// The width that a mode routes with, and the width of tracks that are there already.
#include <set>
#include <string>

#include "editor/base/lookups.h"
#include "editor/base/preferences.h"
#include "editor/dialogs/forms/form.h"
#include "editor/edits/connection_corners.h"
#include "editor/edits/refusal.h"
#include "editor/routing/hand.h"
#include "editor/routing/routing.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/status.h"
#include "messages/routing.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/lengths.h"
#include "zibdb/message_format.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::width_edits;

bool stepsAsk = true;  ///< until the first step has been taken
// 0 until the dialog has been accepted once; until then the dialog proposes the routing width.
// putWidth reads the width from here.
int lastWidth = 0;
int lastScope = kSegment;

/// What to ask before the width is used on that layer; empty when the net's rules allow it.
std::string objectionTo(int width, int layer) {
  const int net = heldConn().net;
  if (net < 1) return {};
  // A width set for the layer goes before the net's limits, and nothing but that exact width
  // passes unasked. With a rule of 8 a width of 10 raises the question, even where the net allows
  // up to 12.
  if (const int rule = widthOnLayer(net, layer, 0); rule != 0) {
    if (width == rule) return {};
    return messageText(kLayerHasWidth, layer);
  }
  const bool isWithin = width >= NetGetPtr(net)->minWidth && width <= NetGetPtr(net)->maxWidth;
  return isWithin ? "" : LangStr(kOutsideLimits);
}

/// One question at most, about the first of the layers whose rule it breaks.
bool checkRouteWidth(const std::set<int>& layers, int width, bool asks) {
  if (width < 1) return false;  // a step that leaves nothing
  // The set is sorted, so the question is about the lowest layer with an objection. Without `asks`
  // the rules are passed over, and the width just has to be at least 1.
  for (const int layer : layers)
    if (const std::string question = objectionTo(width, layer); asks && !question.empty())
      return UAskOkCancel(question.c_str());
  return true;
}

int heldLayer() {
  const int layer = heldConn().corner[MzGoal.crn1Index].layer;
  return layer != 0 ? layer : Ui->layer;
}

// A connection without a net stands alone even if the whole net is asked for.
std::vector<int> connectionsIn(int scope) {
  if (scope != kNet || heldConn().net < 1) return {MzGoal.connIndex};
  return connectionsOfNet(heldConn().net);
}

// Starts with the held layer, so the result is not empty even where nothing is routed. Unrouted
// segments add no layer.
std::set<int> layersIn(int scope) {
  std::set<int> layers{heldLayer()};
  if (scope == kSegment) return layers;
  for (const int id : connectionsIn(scope))
    for (const DbCrn& corner : segmentsOf(*ConnGetPtr(id)))
      if (corner.layer != 0) layers.insert(corner.layer);
  return layers;
}

int typedWidth(const dialogs::Form& form) {
  const int width = form.length(kWidth, kNoLength).value_or(0);
  if (width < 1) edits::refuse(kWidth, kNoLength);
  return width;
}

// Covers the segments from `first` up to but not including `end`. Segment i runs from corner i to
// i + 1, so the last corner has none and limits the range. The change goes into the open edit, not
// into the stored connection.
void putWidth(int id, int first, int end) {
  const ScratchConn route;
  ConnGet(id, route.get());
  for (int i = first; i < std::min(end, lastCorner(*route)); ++i)
    route->corner[i].width = lastWidth;
  putConnection(id, *route);
}

void putWidths() {
  const int k = MzGoal.crn1Index;
  const DbCrn* const corner = heldConn().corner + k;
  // An arc has two segments that must keep one width. For k = 3 the range is segment 3 alone, 2
  // and 3 if corner 3 is an arc, 3 and 4 if corner 4 is one.
  if (lastScope == kSegment)
    return putWidth(MzGoal.connIndex, k - isArc(corner[0]), k + 1 + isArc(corner[1]));
  for (const int id : connectionsIn(lastScope)) putWidth(id, 0, kMaxCorners);
}

/// False after Cancel.
bool askForWidthAndScope() {
  constexpr dialogs::Option kScopes[] = {
      {kSegment, kSegment}, {kConnection, kConnection}, {kNet, kNet}};
  dialogs::Form form(kTrackWidth);
  form.lengthEdit(kWidth, lastWidth != 0 ? lastWidth : MzGoal.routeWidth);
  form.radioGroup(kScope, kScopes, lastScope);
  return form.run([&] {
    const int width = typedWidth(form), scope = form.chosen(kScopes).value_or(kSegment);
    // The check stands before the two assignments, so a refused entry leaves the last width and
    // scope as they were.
    if (!checkRouteWidth(layersIn(scope), width, true)) throw dialogs::Refusal{kWidth};
    lastWidth = width;
    lastScope = scope;
  });
}

}  // namespace

// Sets the width for what is routed next; track that is there already keeps its own. The check
// looks at the held layer alone.
bool setRouteWidth(int width, bool asks) {
  if (!checkRouteWidth({heldLayer()}, width, asks)) return false;
  MzGoal.routeWidth = width;
  return true;
}

// The size of a step comes from the board's units, and any command but kWider gives it a minus
// sign.
int widthStepOf(int command) {
  constexpr double kMetricStep = 0.001;  // inches; a display unit is too small to be seen there
  const dbView& header = boardHeader();
  const int step = header.flags & kBoardMetric ? usualLength(kMetricStep) : header.resolution;
  return command == cmd::kWider ? step : -step;
}

void showNewWidth() {
  UStatusSetPrefix(messageText(kNewWidth, BaseToStr(MzGoal.routeWidth)).c_str());
  UiUpdateStatus();
}

int UrWidthStep(int step) {
  if (Ui->tool != kRouteTool && Ui->tool != kManualShoveTool)
    return UStatusBeep(LangStr(kNeedsRouteMode)), 0;
  if (!holdsConnection()) return UStatusBeep(LangStr(kSelectTrack)), 0;
  // The question comes up until a step succeeds. After Cancel stepsAsk is still true, so the next
  // step asks again.
  if (!setRouteWidth(MzGoal.routeWidth + step, stepsAsk)) return 0;
  stepsAsk = false;
  showNewWidth();
  return 1;
}

bool routeWidthDialog() {
  dialogs::Form form(kTrackWidth);
  form.lengthEdit(kWidth, MzGoal.routeWidth);
  return form.run([&] {
    if (!setRouteWidth(typedWidth(form), true)) throw dialogs::Refusal{kWidth};
  });
}

// The widths are put twice: once on trial in wouldKeepRules, whose level is dropped, and again in
// the level that is committed.
void changeTrackWidth() {
  if (!askForWidthAndScope() || !readyForStep()) return;
  // The user is asked only if the trial breaks a rule and the preferences don't allow errors.
  const bool isWanted =
      wouldKeepRules(putWidths) || prefs.allowDrcErrors || UAskYesNo(LangStr(kWouldBreakRules));
  // The trial and the question may have cost the hold, so it is checked a second time.
  if (!isWanted || !readyForStep()) return;
  EditLevel level;
  putWidths();
  commitHandEdit(level);
}
