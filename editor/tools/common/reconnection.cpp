// Joining the pins of nets anew by the shortest ways, around the copper that they have.
#include <set>

#include "editor/base/grid_doubling.h"
#include "editor/clearances/object_list.h"
#include "editor/edits/pour_fills.h"
#include "editor/edits/reconnect.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/tools/common/session.h"
#include "messages/tools.h"
#include "zibdb/busy_cursor.h"

using namespace tools;

namespace {

using namespace texts::tools;

bool mayReconnect(int net) {
  return KindIdValid(kKindNet, net) && !(NetGetPtr(net)->flags & kNetNotSelectable);
}

/// Unless a person has picked it: without reconnection a net keeps the order of its pins.
bool mayReconnectUnasked(int net) {
  return mayReconnect(net) && !(NetGetPtr(net)->reconnection & kReconnectNone);
}

int reconnectBoard() {
  int count = 0;
  // The undo file brackets the whole loop, and an interrupted loop reaches the pop as well.
  AltPushUndoFile(gridDoubled);
  for (int net = 1; net <= boardHeader().netCount && !interruptedLately(); ++net) {
    if (!mayReconnectUnasked(net)) continue;
    TraceNetReconn(net);
    ++count;
  }
  AltPopUndoFile();
  UMenuSetState(cmd::kUndo, kMenuEnabled);
  if (Ui) WinRedraw(0);
  return count;
}

// Collects nets that are in the edit themselves or through a connection. Deleted entries do not
// count, and the set names each net once.
std::set<int> netsOfEdit() {
  const auto counts = [](const AltView& entry) { return !(entry.flags & kAltDeleted); };
  std::set<int> nets;
  for (const AltView& entry : editEntries(kKindNet))
    if (counts(entry)) nets.insert(entry.id);
  for (const AltView& entry : editEntries(kKindConnection)) {
    const DbConn& connection = recordOf<DbConn>(entry);
    if (counts(entry) && !(connection.flags & kConnNotSelectable)) nets.insert(connection.net);
  }
  return nets;
}

int reconnectEdit() {
  int count = 0;
  for (const int net : netsOfEdit()) {
    if (!mayReconnect(net)) continue;
    count += reconnectNetInEdit(net);
    // The nets joined so far stay in the edit.
    if (interruptedLately()) break;
  }
  AltInvalidatePours(1);
  return count;
}

// A connection that was only picked has an entry in the edit too; the comparison with the board's
// record keeps its net from being reconnected for nothing.
bool isChanged(const AltView& entry) {
  return entry.flags & (kAltCreated | kAltDeleted) ||
         !ConnCmp(ConnGetPtr(entry.id), &latestConn(entry.id));
}

}  // namespace

void tools::reconnectChangedNets() {
  const PictureHold hold;
  // The nets are gathered before the first is reconnected, because reconnecting works on the same
  // edit whose entries are walked here.
  std::set<int> nets;
  for (const AltView& entry : editEntries(kKindConnection))
    if (isChanged(entry)) nets.insert(latestConn(entry.id).net);
  for (const int net : nets)
    if (mayReconnectUnasked(net)) reconnectNetInEdit(net);
}

int UpReconnNets() {
  const BusyCursor busy;
  UClearKeyStates();
  // An edit that holds no records is treated like none: the board itself is reconnected, with its
  // own undo file. Otherwise the result goes into the open edit, to be committed or cancelled with
  // it.
  const int count = AltGetDepth() == 0 || AltGetMax() == 0 ? reconnectBoard() : reconnectEdit();
  TotalLengthInvalidate();
  UStatusText(messageText(kNetsReconnected, count).c_str());
  return count;
}

int totalLengthStale = 1;

void TotalLengthInvalidate() { totalLengthStale = 1; }
