// The commands for the layers that are selected in their sheet or shown in the query window, and
// those for jumpers.
#include <bitset>

#include "editor/checks/checks.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/edits/commit.h"
#include "editor/edits/connection_corners.h"
#include "editor/edits/names.h"
#include "editor/routing/board/jumpers.h"
#include "editor/routing/routing.h"
#include "editor/sheets/objects/objects.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/tools/common/session.h"
#include "messages/routing.h"
#include "platform/windows.h"
#include "zibdb/busy_cursor.h"
#include "zibdb/edit_level.h"
#include "zibdb/holes.h"
#include "zibdb/last_edit.h"

namespace {

using namespace texts::layer_commands;

constexpr int kFewestLayers = 2;
constexpr int kEveryColumn = 0x1F;

using Layers = std::bitset<kMaxLayers + 1>;

/// Those of the open edit. The global layer is none.
Layers loadedLayers() {
  // Ids outside 1 to the board's layer count are passed over, so the result can be empty although
  // the edit holds an entry.
  Layers layers;
  for (const AltView& entry : editEntries(kKindLayer))
    if (entry.id >= 1 && entry.id <= boardHeader().layerCount) layers.set(entry.id);
  return layers;
}

/// False after a beep, with no edit open.
bool loadLayers() {
  // Three things must hold: the routed command succeeds, it leaves an edit open, and that edit
  // holds a real layer. With the global layer alone selected the last one fails, and the edit is
  // thrown away.
  if (UiRouteCommand(IDM_LOAD_ALT) && AltGetDepth() > 0 && loadedLayers().any()) return true;
  discardEdits();
  UStatusBeep(LangStr(kNoLayerSelected));
  return false;
}

void announce(Doing doing) { UStatusAnnounce(LangStr(static_cast<int>(doing))); }

/// Every table has changed with the number of layers: no Undo can take that back.
void afterLayerCountChanged() {
  AltPush();
  AltPop(0);
  UMenuSetState(cmd::kUndo, kMenuGreyed);
  WinRedrawAll();
}

/// Those that the windows work on.
std::vector<int*> currentLayers() {
  // Pointers into the window records, two for each window, so that deleteLayers can write new
  // numbers straight back. They hold only while those windows exist.
  std::vector<int*> layers;
  for (const platform::WindowId window : platform::childrenOf(ClientWindow))
    if (WinBlock* const block = WinBlockOf(window))
      layers.insert(layers.end(), {&block->record.layer, &block->record.previousLayer});
  return layers;
}

/// The router has numbered the layers by their types.
void rebuildDesignWindow() {
  void* const design = windowOfKind(kDesignWindow);
  if (!design) return;
  const ScopedWindow turn(WinBlockOf(design));
  WinRedraw(1);
}

void editLayers() {
  // loadFor opens the edit; editLoadedLayers then commits or cancels it.
  if (loadFor(Doing::Properties, kNoLayerSelected)) editLoadedLayers();
}

void copyLayer() {
  if (!loadLayers()) return;
  announce(Doing::Adding);
  Ui->columnMask = kEveryColumn;
  // The new layer goes behind the last one. The source has to be read before discardEdits, because
  // only the open edit tells which layer was selected.
  const int source = AltGetFirst(kKindLayer), id = boardHeader().layerCount + 1;
  discardEdits();
  if (id > kMaxLayers) return UStatusClearMenuHelp();

  // A copy by value: the changes below must not reach the source's own record in the table.
  DbLev layer = *LevGetPtr(source);
  layer.uid = 0;
  layer.name = edits::createFreeName(LevFind, NameStr(layer.name));
  layer.nickname = edits::createFreeName(LevNickFind, NameStr(layer.nickname));
  // The partner belongs to the source; keeping it would give one layer two partners.
  layer.pairedLayer = 0;
  // A document layer takes its new free name for the library too, a drill layer keeps the source's
  // library name, and the others become inner layers there.
  if (layer.flags & kLayerDocument)
    layer.libraryName = layer.name;
  else if (!(layer.flags & kLayerDrill))
    layer.libraryName = NameCreate("INNER");
  AltPush();
  putInEdit(kKindLayer, id, &layer, kAltCreated);
  commitEdit();
  // Comes after the commit, when layer `id` stands in the table.
  LevUpdate(source, id);
  if (layer.flags & (kLayerRouting | kLayerPlane)) removeUnjoinedPads(id);
  afterLayerCountChanged();
  SendProbe(kKindLayer, id, 0, 0);
  UStatusClearMenuHelp();
  UStatusTextHold(messageText(kAdded, NameStr(layer.name)).c_str());
}

void deleteLayers() {
  if (!loadLayers()) return;
  announce(Doing::Deleting);
  // Count and name are taken now, since `text` is used once more for the final message, when the
  // layers are gone.
  const int count = int(loadedLayers().count());
  const std::string name = NameStr(LevGetPtr(AltGetFirst(kKindLayer))->name);
  const auto text = [&](int one, int many) {
    return count == 1 ? messageText(one, name) : messageText(many, count);
  };
  // With four layers on the board, deleting two leaves two and may go on; deleting three would
  // leave one and is refused before the question is asked.
  const bool leavesEnough = boardHeader().layerCount - count >= kFewestLayers;
  if (!leavesEnough) UMessage(LangStr(kTwoLayersStay));
  const bool goesOn = leavesEnough && UAskOkCancel(text(kDeleteOne, kDeleteMany).c_str());
  UStatusClearMenuHelp();
  if (!goesOn) return cancelEdit();

  const BusyCursor busy;
  const int probed = Ui->probed.id;
  const std::vector<int*> current = currentLayers();
  // The layer numbers of the windows go in before the deletion and come out after it in the same
  // order, so `left.ids[i]` belongs to `current[i]`.
  FollowedIds left(kKindLayer);
  for (const int* const layer : current) left.ids.push_back(*layer);
  commitDeletion();
  // A window without a layer keeps its 0. One whose layer has no number any more falls back to
  // layer 1.
  for (size_t i = 0; i < current.size(); ++i)
    if (*current[i] != 0) *current[i] = std::max(left.ids[i], 1);
  afterLayerCountChanged();
  // The probed number may now lie past the end: 6 becomes 4 on a board with four layers left, and
  // 0 becomes 1.
  SendProbe(kKindLayer, std::clamp(probed, 1, int{boardHeader().layerCount}), 0, 0);
  UStatusTextHold(text(kDeletedOne, kDeletedMany).c_str());
}

/// How many segments it has unrouted. Both halves of an arc go by the corner where it begins.
int unrouteSegments(DbConn& route, const Layers& layers, bool keepLocked) {
  int count = 0;
  bool goes = false;
  // Corner `i` carries the layer of the segment from `i` to `i + 1`, so the last corner begins
  // none.
  for (int i = 0; i < route.cornerCount - 1; ++i) {
    DbCrn& corner = route.corner[i];
    // At an arc's centre `goes` keeps the answer given for the corner before it, so an arc is
    // never unrouted by half.
    if (!isArcCentre(route.corner, i, route.cornerCount))
      goes = corner.layer <= kMaxLayers && layers[corner.layer] && !(keepLocked && isHeld(corner));
    if (!goes) continue;
    // Layer 0 means unrouted. The vias at both ends go with the track.
    corner.layer = corner.via = route.corner[i + 1].via = 0;
    ++count;
  }
  if (count > 0) joinUnroutedSegments(route);
  return count;
}

int unrouteLayers(int command) {
  if (!loadLayers()) return 1;
  const BusyCursor busy;
  const Layers layers = loadedLayers();
  const ScratchConn route;
  int total = 0;
  for (int id = 1; id <= recordCount(kKindConnection); ++id) {
    ConnGet(id, route.get());
    const int count = unrouteSegments(*route, layers, command == cmd::kUnrouteUnlocked);
    if (count > 0) putInEdit(kKindConnection, id, route.get(), 0);
    total += count;
  }
  commitEdit();
  UStatusText(messageText(kUnrouted, total).c_str());
  return 1;
}

void convertToJumpers() {
  UiRouteCommand(IDM_LET_GO);
  if (AltGetDepth() == 0) AltPush();
  deleteJumperMarkers();
  createJumpers();
  // The number shows whether the commit has made an edit. Without this test the placement check
  // would be joined to an older edit that has nothing to do with jumpers.
  const unsigned lastEdit = numberOfLastEdit();
  Ui->graphic ? tools::commitToolEdit() : commitEdit();
  if (numberOfLastEdit() != lastEdit) joinLastEdit([] { checkPlacementAll(1); });
}

void deleteJumpers() { frViaTouchAll(kJumper); }

void showLayerPopup() {
  // With no layer selected only the conversion is offered, as it works on the whole board.
  if (Ui->selectedCount == 0) return void(showObjectPopup({}, {cmd::kConvertToJumpers}));
  showObjectPopup(
      {cmd::kProperties, cmd::kNewItem, cmd::kDelete},
      {tools::kSeparator, cmd::kUnrouteRows, cmd::kUnrouteUnlocked, cmd::kConvertToJumpers});
}

// `just` wraps the handlers that take no command. unrouteLayers stands here bare, because it needs
// the command to know whether locked tracks stay.
constexpr Action kActions[] = {
    {cmd::kProperties, just<editLayers>},
    {IDM_CONTEXT_MENU, just<showLayerPopup>},
    {cmd::kNewItem, just<copyLayer>},
    {cmd::kDelete, just<deleteLayers>},
    {cmd::kUnrouteRows, unrouteLayers},
    {cmd::kUnrouteUnlocked, unrouteLayers},
    {cmd::kConvertToJumpers, just<convertToJumpers>},
    {cmd::kDeleteAllJumpers, just<deleteJumpers>},
};

}  // namespace

void editLoadedLayers() {
  if (UeLevel()) {
    commitProperties(kKindLayer);
    DbRepair();  // at once, as part of this edit: a new jumper layer loses its tracks
    rebuildDesignWindow();
  } else {
    cancelEdit();
  }
  UStatusClearMenuHelp();
}

int LevObjCommand(int command) { return runObjectCommand(kActions, command); }
