// Two components trade places. With only one picked, its equals light up and a click names the
// other.
#include <map>
#include <set>
#include <utility>

#include "editor/edits/component_edits.h"
#include "editor/edits/edit_entries.h"
#include "editor/edits/edited_connections.h"
#include "editor/placer/parts/footprint_class.h"
#include "editor/placer/placer.h"
#include "editor/placer/room/outline.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/tools/common/session.h"
#include "editor/tools/components/placing.h"
#include "editor/views/views.h"
#include "messages/placer.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/message_format.h"
#include "zibdb/pin.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::component_swap;

bool wasFollowing = false;  ///< what is picked, when the command was given

void drawAllSwapChoices(int picked, int mode) {
  const DbComp sample = latestComp(picked);
  const int footprint = originalFootprint(sample);
  const EditLevel shown;
  const Scratch<PairList> pairs;
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    const DbComp other = latestComp(id);
    if (other.flags & (kCompLocked | kCompFixed) || other.rotation != sample.rotation ||
        originalFootprint(other) != footprint)
      continue;
    putInEdit(kKindComponent, id, &other, 0);
    if (Ui->kind != kPlaceWindow) continue;
    PairCollect(id, pairs.get(), 0);
    DrawPairLines(pairs.get(), mode);
  }
  PairLinesFree();
  if (Ui->kind != kPlaceWindow) AltAddCompConns(0);
  DrawAlt(mode);
}

/// Where a pad of the same net has come, tracks stay and go over to the other part. Nets whose pins
/// have a fixed order keep it.
void exchangeTracks(int a, int b) {
  edits::EditedConnections connections;
  const auto netAt = [&](Pin pin) {
    const int net = connections.netAt(pin);
    return net > 0 && !(NetGetPtr(net)->flags & kNetNoReconnection) ? net : 0;
  };
  std::map<Pin, Pin> goesTo;
  for (Pin old{a, SymPads(CompGetPtr(a)->footprint)}; old.pad >= 1; --old.pad) {
    DbSymPad was;
    SymGetPad(CompGetPtr(a), old.pad, &was);
    for (Pin now{b, padCountOf(latestComp(b))}; now.pad >= 1; --now.pad)
      if (placeOf(now) == Point{was.x, was.y} && netAt(now) != 0 && netAt(now) == netAt(old) &&
          !goesTo.contains(old) && !goesTo.contains(now))
        goesTo[old] = now, goesTo[now] = old;
  }
  std::set<int> changing;
  for (const auto& [pin, partner] : goesTo)
    for (const int id : connections.at(pin)) changing.insert(id);
  const auto after = [&](Pin pin) { return goesTo.contains(pin) ? goesTo[pin] : pin; };
  const ScratchConn connection;
  for (const int id : changing) {
    ConnGet(id, connection.get());
    setFromPin(*connection, after(fromPin(*connection)));
    setToPin(*connection, after(toPin(*connection)));
    connections.put(id, *connection);
  }
}

/// When the checks refuse, the two stay as they were and what was picked stays picked.
void swapAndDrop(int a, int b) {
  AltPush();
  doCompSwap(a, b);
  if (Ui->kind != kPlaceWindow) AltAddCompConns(0);
  if (a != b) exchangeTracks(a, b);
  PlTreeMapAlt(0);
  Ui->followsPointer = false;  // nothing is to follow the pointer
  if (!UpRestartDrag(Chosen::kByPlacer)) {
    while (AltGetDepth() > 1) AltPop(0);
    PlTreeClose();
    Ui->followsPointer = wasFollowing;  // Escape would keep what rests
    CompToolChoice(IDM_DRAG_INIT);
    WinRedraw(1);  // the other one and its tracks have left the picture
  }
  USetCursor(kCursorIdle);
}

/// 0 when there is none, or it must stay.
int pickCompSwap() {
  const int id = partnerAtPointer();
  if (id == 0) return 0;
  const DbComp partner = latestComp(id);
  const std::string name = NameStr(partner.name);
  if (partner.flags & kCompFixed) {
    UMessage(messageText(kPartnerIsFixed, name).c_str());
    return 0;
  }
  const bool isFree = !(partner.flags & kCompLocked);
  return isFree || UAskOkCancel(messageText(kPartnerIsLocked, name).c_str()) ? id : 0;
}

int swapDrag(int command) {
  const std::vector<int> picked = edits::selectedIds(kKindComponent);
  if (picked.empty()) return 0;
  switch (command) {
    case IDM_EXPOSE:
      drawAllSwapChoices(picked[0], kDrawHighlight);
      return 1;
    case IDM_MOUSE_MOVE:
      USetCursor(kCursorArrow);
      UiUpdateStatus();
      return 1;
    case IDM_POINTER_LEFT:  // the partner may be looked for
      return tools::returnPointer(), UiUpdateStatus(), 0;
    case IDM_SELECT:
      if (const int partner = pickCompSwap()) {
        drawAllSwapChoices(picked[0], kDrawNormal);
        swapAndDrop(picked[0], partner);
      }
      return 1;
    case IDM_RELEASE:
      drawAllSwapChoices(picked[0], kDrawNormal);
      return 1;
    case IDM_LET_GO:
      drawAllSwapChoices(picked[0], kDrawNormal);
      return CompToolChoice(IDM_LET_GO);
    case cmd::kSwap:
    case cmd::kFirstLayer:
      UStatusBeep(LangStr(kClickPartner));
      return 1;
    default:
      return 0;
  }
}

}  // namespace

int partnerAtPointer() {
  const Point pointer{Ui->mouseX, Ui->mouseY};
  int best = 0;
  std::pair<int, int> bestRank;  // the current layer first, then all layers; then the nearest
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    const DbComp component = latestComp(id);
    const Extents box = boxOf(component);
    const bool isVia = component.freeVia & kFreeViaOrTestPoint;  // it has no other side
    if (isVia || component.cluster != 0 ||
        !holds(box, {pointer.x, pointer.y, pointer.x, pointer.y}))
      continue;
    const int layer = CompSingleLayer(id);
    const Point centre = centreOf(box);
    const std::pair rank{layer == Ui->layer ? 0 : 1 + (layer != 0),
                         DistPointPoint(centre.x, centre.y, pointer.x, pointer.y)};
    if (best == 0 || rank < bestRank) best = id, bestRank = rank;
  }
  if (best == 0) UBeep();
  return best;
}

void doCompSwap(int a, int b) {
  const auto becomes = [](int id, const DbComp& other) {
    DbComp record = latestComp(id);
    putInEdit(kKindComponent, id, &record, 0);
    if ((record.flags ^ other.flags) & kCompBottom) MirrorComp(id, 1);
    record = latestComp(id);
    putOrigin(record, {other.x, other.y});
    record.rotation = other.rotation;
    CompExtentsFromAlt(id, &record);
    putInEdit(kKindComponent, id, &record, 0);
  };
  const DbComp first = *CompGetPtr(a), second = *CompGetPtr(b);
  becomes(a, second);
  becomes(b, first);
}

void swapComp() {
  const std::vector<int> picked = edits::selectedIds(kKindComponent);
  if (picked.empty()) return UBeep();
  eraseDragLines(kDragHide);
  wasFollowing = Ui->followsPointer;
  if (picked.size() == 2) return swapAndDrop(picked[1], picked[0]);
  if (picked.size() > 2) return swapAndDrop(picked[0], picked[0]);  // only a pair trades places
  drawAllSwapChoices(picked[0], kDrawHighlight);
  USetCursor(kCursorArrow);
  Mode.choice = swapDrag;
  Ui->followsPointer = true;  // or letting go would count as a click
  UStatusPrompt(kClickPartner);
}
