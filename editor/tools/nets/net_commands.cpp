// The commands for the nets that are selected in a sheet or probed in the query window.
#include <set>

#include "editor/dialogs/property_dialogs.h"
#include "editor/edits/connection_corners.h"
#include "editor/edits/edited_connections.h"
#include "editor/edits/names.h"
#include "editor/sheets/sheets.h"
#include "editor/sheets/words.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/tools/common/session.h"
#include "editor/tools/nets/net_dialogs.h"
#include "messages/base.h"
#include "messages/tools.h"
#include "zibdb/left_to_planes.h"
#include "zibdb/lengths.h"

using namespace tools;

namespace {

using namespace texts::net_commands;
using texts::net_dialogs::kViasAssigned;

constexpr int kFirstColour = 30460;  ///< command; each colour has two
// The place in the array is what a command selects, so the order must match the menu that
// showPalette builds. Both 30464 and 30465 give index 2, which is 0x00FF00.
constexpr uint32_t kPalette[] = {0x000000, 0x0000FF, 0x00FF00, 0xFF0000, 0x00FFFF, 0xFF00FF,
                                 0xFFFF00, 0xFFFFFF, 0x7F7F7F, 0x00007F, 0x007F00, 0x7F0000,
                                 0x007F7F, 0x7F007F, 0x7F7F00, 0xC0C0C0};

// Callers may read the selected nets from the open edit only after this gives true. Otherwise the
// edit is already cancelled and the user has been told, so they just return.
bool loadNets() {
  if (UiRouteCommand(IDM_LOAD_ALT) && AltGetDepth() > 0 && AltGetFirst(kKindNet)) return true;
  cancelToolEdit();
  return refuse(kNoneSelected), false;
}

// Ends the edit that loadNets or netNew opened. An empty report leaves the status text as it was,
// and the 1 tells the dispatcher that the command is dealt with.
int finish(const std::string& report) {
  commitToolEdit();
  if (!report.empty()) UStatusText(report.c_str());
  return 1;
}

// The result is 1 here too: a cancelled command has still been handled and must not be passed on
// to another tool.
int cancel() { return cancelToolEdit(), UStatusText(LangStr(texts::shared::kCancelled)), 1; }

/// Sums what `change` counts over the connections of the selected nets.
template <class Change>
int changeConnections(int report, Change change) {
  const ScratchConn connection;
  int count = 0;
  // The end is read once, before the loop, so that records put into the edit meanwhile cannot
  // lengthen the walk.
  for (int id = 1, end = newRecordId(kKindConnection); id < end; ++id) {
    AltView entry{};
    // A connection counts if the board has it or if only the open edit does.
    if (!KindIdValid(kKindConnection, id) && !AltGetObj(kKindConnection, id)) continue;
    AltGetEntry(kKindConnection, id, &entry, connection.get());
    // The change functions read corner[0] and corner[cornerCount - 2] as segments, so a connection
    // with fewer than two corners must not reach them.
    if (entry.flags & kAltDeleted || connection->cornerCount < 2 ||
        !AltGetObj(kKindNet, connection->net))
      continue;
    // `change` works on the scratch copy and says how many things it changed. At 0 the copy is
    // dropped, and the connection stays out of the edit.
    const int changes = change(*connection);
    if (changes > 0) putInEdit(kKindConnection, id, connection.get(), 0);
    count += changes;
  }
  return finish(report ? messageText(report, count) : "");
}

// A segment runs from its corner to the next one, and the corner where it starts holds its layer
// and width. Layer 0 means that there is no copper yet.
bool isUnrouted(const DbCrn& segment) { return segment.layer == 0; }

// A bare two-corner line without a via is unrouted already. It gives 0, so it is neither counted
// nor written again.
int unroute(DbConn& c) {
  if (c.cornerCount == 2 && isUnrouted(c.corner[0]) && c.corner[0].via == 0) return 0;
  return unrouteConnection(c), 1;
}

// Puts one unrouted segment in place of everything from the first gap to the last. With six
// corners and segment layers 1, 0, 2, 0, 1, first is 1 and last is 3, so corners 2 and 3 go and
// the gap runs from corner 1 to the old corner 4. With one gap or none the two indexes meet and
// nothing changes.
int netCollapseUnrouted(DbConn& c) {
  int first = 0, last = c.cornerCount - 2;
  while (first < last && !isUnrouted(c.corner[first])) ++first;
  while (last > first && !isUnrouted(c.corner[last])) --last;
  if (last > first) ConnCrnDelete(&c, first + 1, last - first);
  return last > first;
}

// A single gap is enough to unroute the whole connection, while one that is routed from end to end
// is left alone.
int netUnroutePartial(DbConn& c) {
  return std::ranges::any_of(segmentsOf(c), isUnrouted) ? unroute(c) : 0;
}

// One locked corner protects the whole connection, not just the segments beside it.
int netUnrouteUnlocked(DbConn& c) {
  const auto isLocked = [](const DbCrn& corner) { return (corner.flags & kCornerLocked) != 0; };
  return std::ranges::any_of(cornersOf(c), isLocked) ? 0 : unroute(c);
}

// `widthFor` is called twice for a segment, and the second call may see the new width already in
// place. It must therefore return its own result unchanged when given it, as clamping or looking
// up a rule does.
template <class Width>
int changeWidths(DbConn& c, Width widthFor) {
  bool changed = false;
  // The last corner starts no segment, so its width is not touched.
  for (DbCrn& segment : std::span(c.corner, c.cornerCount - 1))
    if (!isUnrouted(segment))
      changed |= std::exchange(segment.width, widthFor(segment)) != widthFor(segment);
  // This counts as one change per connection, however many segments got a new width.
  return changed;
}

// With limits of 10 and 50, a width of 5 becomes 10, 70 becomes 50 and 30 stays.
int netWidthsClamp(DbConn& c) {
  const DbNet& net = *NetGetPtr(c.net);
  return changeWidths(c, [&](const DbCrn& s) {
    return s.width > net.maxWidth ? net.maxWidth : std::max(s.width, net.minWidth);
  });
}

int netWidthsByLayer(DbConn& c) {
  return changeWidths(c, [&](const DbCrn& s) {
    DbAttr rule;
    // Without a rule for this net and layer, or with a rule of 0, the segment keeps its width.
    return AttrGet(kAttrNetWidth, kKindNet, c.net, s.layer, &rule) && rule.value != 0 ? rule.value
                                                                                      : s.width;
  });
}

int netLock(DbConn& c) {
  int count = 0;
  for (int i = 0; i < c.cornerCount; ++i) {
    // An end that only an unrouted segment reaches has no copper to hold. With segment layers 0,
    // 1, 1 the first corner stays free and the other three are locked, and a bare unrouted line
    // gets no locks at all.
    const bool isLooseEnd = (i == 0 && isUnrouted(c.corner[0])) ||
                            (i == c.cornerCount - 1 && isUnrouted(c.corner[i - 1]));
    if (!isLooseEnd && !(c.corner[i].flags & kCornerLocked))
      c.corner[i].flags |= kCornerLocked, ++count;
  }
  return count;
}

int netUnlock(DbConn& c) {
  // The count comes first, because the loop below clears the flags that it looks at.
  const int count = int(std::ranges::count_if(cornersOf(c), isHeld));
  for (DbCrn& corner : std::span(c.corner, c.cornerCount))
    corner.flags &= ~(kCornerLocked | kCornerLatched);
  return count;
}

// Free vias are components with a lock flag of their own, so they are changed apart from the
// corners. The number reported covers the corners only.
int setLocks(int command) {
  const bool locks = command == cmd::kLock;
  for (const int id : freeViasOfSelectedNets()) {
    DbComp via = *CompGetPtr(id);
    via.flags = int16_t(locks ? via.flags | kCompLocked : via.flags & ~kCompLocked);
    AltPut(kKindComponent, id, 0, &via);
  }
  return locks ? changeConnections(kLocked, netLock) : changeConnections(kUnlocked, netUnlock);
}

void dissolveFreeVias() {
  for (const AltView& net : editEntries(kKindNet))
    FrViaConvertNetFreeToConn(net.id, kFreeViaOrTestPoint, 0, 0);
}

// Answering no keeps the free vias but still unroutes the connections. They are dissolved first,
// since changeConnections works on the connections as the edit then holds them.
int netUnrouteAll(int) {
  if (!freeViasOfSelectedNets().empty() && UAskYesNo(LangStr(kRemoveVias))) dissolveFreeVias();
  return changeConnections(kUnrouted, unroute);
}

int netToggleDisabled(int) {
  changeSelected<DbNet>(kKindNet, [](DbNet& net, const AltView&) {
    // Each net flips for itself, so a mixed selection stays mixed. The mark for planes is cleared
    // whichever way the flag turns.
    net.flags = int16_t((net.flags ^ kNetNotSelectable) & ~kNetLeftToPlanes);
  });
  return changeConnections(0, [](DbConn&) { return 1; });  // so that the windows draw them anew
}

int netDelete(int) {
  const std::vector<AltView> nets = editEntries(kKindNet);
  const bool isOne = nets.size() == 1;
  // loadNets has made sure that there is a first net. The name is copied now because the last
  // message needs it after the net is gone.
  const std::string name = nameText(recordOf<DbNet>(nets[0]).name);
  const auto text = [&](int one, int many) {
    return isOne ? messageText(one, name) : messageText(many, nets.size());
  };
  if (!UAskOkCancel(text(kAskDeleteOne, kAskDeleteMany).c_str())) return cancel();
  // The connections and free vias must be in the edit before AltSetFlag marks it, or they would
  // outlive their nets.
  for (const AltView& net : nets)
    for (const int id : connectionsOfNet(net.id)) addConnectionToEdit(id);
  dissolveFreeVias();
  AltSetFlag(kAltDeleted);
  finish(text(kDeletedOne, kDeletedMany));
  // The probe moves to the net before the first deleted one. The count is read after the commit,
  // which keeps the probe from pointing past the last net.
  SendProbe(kKindNet, std::min<int>(nets[0].id - 1, boardHeader().netCount), 0, 0);
  return WinRedraw(1), 1;
}

int netNew() {
  constexpr double kWidth = 0.01;  // inches
  constexpr int16_t kMadeByHand = 0x400;
  const int id = boardHeader().netCount + 1;
  // The model has to be read before cancelToolEdit closes the edit that it is found in.
  const int model = UiRouteCommand(IDM_LOAD_ALT) && AltGetDepth() > 0 ? AltGetFirst(kKindNet) : 0;
  cancelToolEdit();
  if (!hasRoomFor(kKindNet)) return 1;
  DbNet net;
  newRecord(kKindNet, &net, id);
  net.minWidth = net.connWidth = net.maxWidth = usualLength(kWidth);
  // A model replaces the whole record, including the default widths. The name and uid are then set
  // anew, so that the two nets do not share them.
  if (model != 0) net = *NetGetPtr(model);
  net.name = edits::createFreeName(NetFind, nameText(net.name)), net.uid = 0,
  net.flags |= kMadeByHand;
  AltPush();
  putInEdit(kKindNet, id, &net, kAltCreated);
  // A copy of a model is created without asking. A net made from nothing goes through the
  // properties first, and cancelling there drops it.
  if (model == 0 && !UeNet()) return cancel();
  // The properties may have changed the record in the edit, so it is read back before its name is
  // used.
  AltGet(kKindNet, id, &net);
  finish(messageText(kCreated, nameText(net.name)));
  WinRedraw(1);
  return SendProbe(kKindNet, NetFind(NameStr(net.name)), 0, 0), 1;
}

int editProperties(int) { return UeNet() ? (commitProperties(kKindNet), 1) : cancel(); }

int showMenu() {
  using namespace cmd;
  // In the library, deleting is the only command of the table that NetObjCommand carries out, so
  // no other is offered.
  if (inLibrary()) return Ui->selectedCount == 0 || showToolMenu({kDelete});
  if (Ui->selectedCount == 0)
    return showToolMenu({kNewItem, kSelectAll, kSelectRelatedRows, kAddRelatedRows, kUndo});
  return showToolMenu({kProperties,
                       kToggleRouting,
                       kNewItem,
                       kDelete,
                       kSelectAll,
                       kSelectRelatedRows,
                       kAddRelatedRows,
                       kSeparator,
                       kNetColor,
                       kSeparator,
                       kRemoveLooseCorners,
                       kUnroutePartial,
                       kUnrouteBetweenGaps,
                       kUnrouteRows,
                       kUnrouteUnlocked,
                       kWidthsByLayer,
                       kForceWidths,
                       kSeparator,
                       kMinimiseConnections,
                       kLock,
                       kUnlock,
                       kAssignVias,
                       kSeparator,
                       kNetPins,
                       kUndo});
}

int showPalette() {
  UMenuBeginPopup();
  // Entry 3 gets command 30466, and NetObjCommand gets the index back as (30466 - 30460) / 2 = 3.
  for (int i = 0; i < int(std::size(kPalette)); ++i)
    UMenuAddPopupColor(kFirstColour + 2 * i, kPalette[i]);
  return UMenuTrackPopup(), 1;
}

int netColourSet(uint32_t colour) {
  changeSelected<DbNet>(kKindNet, [=](DbNet& net, const AltView&) { net.color = int32_t(colour); });
  return finish("");
}

// Fixes the report and the change at compile time, so that a row of the table can hold a plain
// function that takes the command.
template <int report, auto change>
int onConnections(int) {
  return changeConnections(report, change);
}

/// These find the selected nets in the open edit, and end it.
constexpr Action kOnSelection[] = {
    {IDM_DEFAULT, editProperties},
    {cmd::kProperties, editProperties},
    {cmd::kRemoveLooseCorners, onConnections<kCornersRemoved, joinUnroutedSegments>},
    {cmd::kUnrouteBetweenGaps, onConnections<kCollapsed, netCollapseUnrouted>},
    {cmd::kUnroutePartial, onConnections<kUnroutedPartial, netUnroutePartial>},
    {cmd::kUnrouteUnlocked, onConnections<kUnroutedUnlocked, netUnrouteUnlocked>},
    {cmd::kWidthsByLayer, onConnections<kWidthsChanged, netWidthsByLayer>},
    {cmd::kForceWidths, onConnections<kWidthsChanged, netWidthsClamp>},
    {cmd::kUnrouteRows, netUnrouteAll},
    {cmd::kMinimiseConnections, [](int) { return UpReconnNets(), finish(""); }},
    {cmd::kAssignVias,
     [](int) { return netViaDialog() ? finish(LangStr(kViasAssigned)) : cancel(); }},
    {cmd::kToggleRouting, netToggleDisabled},
    {cmd::kLock, setLocks},
    {cmd::kUnlock, setLocks},
    {cmd::kDelete, netDelete},
};

/// A repair also measures the whole board, which is too much for every refresh of the menus.
bool netsAwaitRepair() {
  return boardHeader().flags & (kPendingConnections | kPendingNetSegments | kPendingReconnect);
}

}  // namespace

int NetObjCommand(int command) {
  // Division rounds towards zero, so 30459 would also give index 0, and the lower bound needs its
  // own test. At the top, 30491 still gives 15, the last colour, and 30492 gives 16 and falls
  // through.
  if (const int colour = (command - kFirstColour) / 2;
      command >= kFirstColour && colour < int(std::size(kPalette)))
    return !loadNets() || netColourSet(kPalette[colour]);
  // A command that the library does not allow, or one without selected nets, still returns 1 and
  // goes no further.
  for (const Action& action : kOnSelection)
    if (action.command == command)
      return (inLibrary() && command != cmd::kDelete) || !loadNets() || action.act(command);
  switch (command) {
    case IDM_INIT:
      ConnObjCommand(command);
      if (netsAwaitRepair()) DbRepair();
      return 1;
    case IDM_CONTEXT_MENU:
      return showMenu();
    case cmd::kNetColor:
      return showPalette();
    case cmd::kNewItem:
      return inLibrary() || netNew();
    default:
      return ConnObjCommand(command);
  }
}
