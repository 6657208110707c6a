// Probing makes one object the selected one of every window. The graphic windows highlight it, and
// the schematic that the board belongs to selects it, too.
#include <algorithm>
#include <string>

#include "editor/sheets/query/query.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/windows.h"
#include "editor/views/probed_objects.h"
#include "editor/views/views.h"
#include "platform/ipc.h"
#include "zibdb.h"

namespace {

// Turns a request for a kind, number and part into an object that exists, and makes it the
// selection that the windows share. SendProbe first clamps the request, then fills the query
// window, then copies the object into the window records and Ui, and broadcasts last, so that a
// window that answers the notice finds the new selection in its record. On request the linked
// schematic is told as well. forgetProbed is the way back to no selection.
bool hasParts(int kind) {
  return kind == kKindPadstack || kind == kKindFootprint || kind == kKindComponent ||
         kind == kKindConnection;
}

bool canBeProbed(int kind) {
  return (kind >= kKindLayer && kind <= kKindText) || kind == kKindReport || kind == kKindError;
}

/// The nearest object that exists; kind 0 when there is none of that kind.
ProbedObject existing(int kind, int id, int part) {
  const int count = probedCount(kind);
  if (count < 1) return {};
  // Out of range numbers move to the nearest end: with 9 objects, 12 becomes 9 and -3 becomes 1.
  // The clamp needs a count of at least 1, hence the return above.
  id = std::clamp(id, 1, count);
  part = std::max(part, 0);
  // Kinds without parts keep the number they were given, as there is no count to hold it against.
  if (hasParts(kind)) part = std::min(part, partsOf(kind, id));
  return {.kind = kind, .id = id, .pin = part, .uid = identityOf(kind, id)};
}

/// The board tells whether its schematic is one of nets (1, 101) or of sheets.
void tellSchematic(const ProbedObject& object) {
  constexpr int kDesignRecord = 100;
  enum Type { kNet = 0, kComponent = 1, kOfSheets = 2 };
  const bool isComponent = object.kind == kKindComponent;
  int net = object.kind == kKindNet ? object.id : 0;
  // A connection is told as the net it belongs to; one without a net is not told at all.
  if (object.kind == kKindConnection) net = ConnGetPtr(object.id)->net;
  if (!platform::listensToPrograms() || (!isComponent && net <= 0)) return;
  DbAttr link;
  if (!AttrGet(kAttrSchematicLink, kDesign, kDesignRecord, 0, &link)) {
    if (DebugMode) OutStr("SendProbe: no attached dsn");
    return;
  }
  // The variant is added to the type: a net goes out as 0 or 2, a component as 1 or 3, the higher
  // number being for a schematic of sheets.
  const int variant = link.value == 1 || link.value == 101 ? 0 : kOfSheets;
  const int uid = isComponent ? object.uid : identityOf(kKindNet, net);
  platform::tellPrograms(
      {kSelectInSchematic, (isComponent ? kComponent : kNet) + variant, std::to_string(uid)});
}

}  // namespace

void setProbedEverywhere(const ProbedObject& object) {
  for (void* window : platform::childrenOf(ClientWindow))
    if (WinBlock* block = WinBlockOf(window)) block->record.probed = object;
  if (WinBlock* const query = WinBlockOf(queryWindow())) query->record.probed = object;
  if (Ui) Ui->probed = object;
}

void forgetProbed() {
  setProbedEverywhere({});
  HighlightLastClear();
  QueryClear();
}

int SendProbe(int kind, int id, int subIndex, int broadcast) {
  // Zero does not clear the selection: the old one stays, and forgetProbed has to be called for
  // that.
  if (kind == 0 || id == 0) return 0;
  if (!canBeProbed(kind)) ComErrInt(31873, kind);
  const ProbedObject object = existing(kind, id, subIndex);
  if (object.kind == 0) return 0;
  if (Ui && Ui->graphic && Ui->kind != kPlaceWindow) UHighlightObject(0, 0, 0);
  showInQuery(object);
  setProbedEverywhere(object);
  UBroadcastCommand(IDM_PROBE_NOTIFY);
  SheetRefreshFlag = 0;
  if (broadcast) tellSchematic(object);
  return 1;
}

int UProbe(int kind, int id, int subIndex, int broadcast) {
  return SendProbe(kind, id, subIndex, broadcast);
}
