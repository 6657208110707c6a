#include "editor/router/install.h"

#include "editor/base/host.h"
#include "editor/clearances/clearances.h"
#include "editor/edits/connection_corners.h"
#include "editor/edits/pour_fills.h"
#include "editor/edits/reconnect.h"
#include "editor/router/driver/kept_paths.h"
#include "editor/router/driver/latches.h"
#include "editor/router/maze/costs.h"
#include "editor/router/maze/maze.h"
#include "editor/router/maze/object_map.h"
#include "editor/router/maze/search.h"
#include "editor/router/room.h"
#include "editor/router/router.h"
#include "editor/router/shove/shove.h"
#include "editor/router/switches.h"
#include "editor/router/tidy/tidy.h"
#include "messages/edits.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/running_sweep.h"
#include "zibdb/scratch.h"

namespace {

using host::Hand;

bool stoppedAtHop = false;

/// Changes the goal's connection as the open edit has it; `change` tells whether it did.
template <class Change>
void changeGoalConnection(Change change) {
  const ScratchConn connection;
  AltGet(kKindConnection, MzGoal.connIndex, connection.get());
  if (change(*connection))
    AltPut(kKindConnection, MzGoal.connIndex, MzGoal.objIndex, connection.get());
}

/// The path was drawn by hand with the shoving tool, and is in the open edit already.
bool isPartial() {
  const bool isAutomatic = MzGoal.routeMode != kModeSteering;
  return MzGoal.ripFail && host::hand() == Hand::kShoving && !isAutomatic;
}

/// The steering tool holds what was routed before, until the installation is over.
bool toolKeepsLatches() {
  return host::hand() == Hand::kSteering &&
         (MzGoal.routeMode == kModeOneConnection || MzGoal.routeMode == kModeSteering);
}

/// All that the person has drawn stays in place, but for the corners next to what is not drawn yet.
bool latchDrawnParts(DbConn& connection) {
  const int last = lastCorner(connection);
  if (hasGap(connection)) {
    latchCorners(connection, 0, firstGap(connection) - 1);
    latchCorners(connection, lastGapEnd(connection) + 1, last + 1);
    return true;
  }
  latchCorners(connection, 0, last - 1);
  const int held = std::clamp(MzGoal.crn1Index, 0, std::max(last - 1, 0));
  if (held == last - 1 || connection.corner[held + 1].via)
    connection.corner[held].flags &= ~kCornerLatched;
  return true;
}

bool passesCheck(int whole = 0) { return CheckAlt(trialCheck(true), whole); }

/// When all is tidied, connections of one net share the vias that would be too near to each other.
/// But a wire between two vias cannot give way, and their holes would overlap.
bool passesLastCheck() { return CheckAlt(trialCheck(!UrState.anyLayerFlag8), 0); }

/// While the ripped connections are routed again the maze is theirs.
class MazeLentToHops {
 public:
  MazeLentToHops() { MazeSwap(1); }
  ~MazeLentToHops() { MazeSwap(0); }
  MazeLentToHops(const MazeLentToHops&) = delete;
  MazeLentToHops& operator=(const MazeLentToHops&) = delete;
};

bool routeHops(bool partial, int mayStayOpen) {
  if (!UrState.hopEnabled || MzGoal.hopCount == 0) return true;
  int entry = MzGoal.hopCount;
  {
    const MazeLentToHops lent;
    while (entry > 0 && (HopAttempt(entry, partial) || mayStayOpen-- > 0) && !host::interrupted())
      --entry;
  }
  PrepNet(UrObj(MzGoal.objIndex).net);
  if (entry == 0) return true;
  OutStr("InstallPath: Hop Failed");
  stoppedAtHop = true;
  hopFail(entry);
  return false;
}

bool ripHops() {
  bool ripped = true;
  for (int entry = 1; entry <= MzGoal.hopCount; ++entry) {
    if (hopRip(entry)) continue;
    hopFail(entry);
    ripped = false;
  }
  return ripped;
}

/// A path may end at the window's edge and leave the rest to a later window. That will do for what
/// was unrouted, but not for a connection that was complete before it was ripped or laid anew.
/// `mayStayOpen` of those are allowed when the goal's has become complete in their stead.
bool leavesCompleteOnesComplete(int mayStayOpen) {
  if (MzGoal.routeMode == kModeSteering || isOn(kRtAlwaysRip)) return true;
  const auto opened = std::ranges::count_if(mappedConnectionsOfEdit(), [](const AltView& entry) {
    const DbConn& edited = latestConn(entry.id);
    return hasGap(edited) && !hasGap(*ConnGetPtr(entry.id)) && !isPlaneNet(edited.net);
  });
  return opened == 0 || (opened <= mayStayOpen && !hasGap(latestConn(MzGoal.connIndex)));
}

bool tidyUp() {
  StraightenAlt();
  if (host::interrupted()) return false;
  if (!isOn(kRtNoCleanUp)) CleanAlt();
  return true;
}

bool processPath(bool partial, int mayStayOpen) {
  if (partial) {
    AltGet(kKindConnection, MzGoal.connIndex, &curConn);
    connSplitAtWindow(&curConn, MzGoal.crn1Index);
    AltPut(kKindConnection, MzGoal.connIndex, MzGoal.objIndex, &curConn);
  } else if (!pathAttachEnds(&curConn)) {
    return false;
  }
  if (host::interrupted()) return false;
  if (!ShovePath(&curConn)) {
    if (!partial && ((passFlags() & kPassNearest) || MzGoal.routeMode == kModeSteering))
      Nearest(&curConn);
    OutStr("InstallPath: ShovePath FAILED");
    return false;
  }
  const bool isUnchecked = UrState.fastMode;
  if (!isUnchecked && !passesCheck()) {
    OutStr("processPath: initial altCheck failure");
    return false;
  }
  if (!routeHops(partial, mayStayOpen) || host::interrupted()) return false;
  if (!partial && !isUnchecked && !leavesCompleteOnesComplete(mayStayOpen)) return false;
  if (!partial && !toolKeepsLatches()) changeGoalConnection(unlatch);
  if (!tidyUp()) return false;
  if (!isUnchecked && !passesLastCheck()) {
    OutStr("processPath: final altCheck failure");
    return false;
  }
  return !host::interrupted();
}

/// For debugging: every track must be in the object map where its middle lies.
void mapTest() {
  ObjList there;
  for (const int entry : UrObjConnections()) {
    const auto& connection = *ConnGetPtr(UrObj(entry).id);
    for (int i = 0; i < lastCorner(connection); ++i) {
      const DbCrn &a = connection.corner[i], &b = connection.corner[i + 1];
      const Point at{middle(a.x, b.x), middle(a.y, b.y)};
      if (!UrState.strategy.layerUse[a.layer] || a.layer == 0 || isArcPiece(connection, i) ||
          !isInside(at, UrState.mapBox))
        continue;
      ObjMapGetBlock(at, a.layer, there);
      if (std::ranges::find(there, entry) != there.end()) continue;
      ConnOut(&connection, "mapTest", 1);
      FlashFormat("mapTest: error at crn %d [%s,%s]L%d", i, BaseToStr(at.x), BaseToStr(at.y),
                  a.layer);
      break;
    }
  }
}

bool shoveDrawnPath() {
  const BusyCursor busy;
  const ScratchConn path;
  AltGet(kKindConnection, MzGoal.connIndex, path.get());
  connSplitAtWindow(path.get(), MzGoal.crn1Index);
  latchCorners(*path, 0, path->cornerCount);
  AltPut(kKindConnection, MzGoal.connIndex, MzGoal.objIndex, path.get());
  if (!ShovePath(path.get()) || host::interrupted() || !tidyUp()) return false;
  changeGoalConnection(
      [](DbConn& connection) { return unlatch(connection) | connReduce(&connection); });
  return true;
}

bool isManualPathAccepted(int drcKind) {
  if (drcKind == 1 && host::takesErrors()) return true;
  return isOn(kTestNoInstallCheck) || !UrState.routeWindowMap || passesCheck(MzGoal.connIndex == 0);
}

/// The held connection is left to the tool, which is still showing it.
void redrawEditedConnections() {
  if (!host::isWatched()) return;
  for (const AltView& entry : editEntries(kKindConnection)) {
    if (!(entry.flags & kAltCreated)) {
      const DbConn* const stored = ConnGetPtr(entry.id);
      DrawConnPart(stored, 1, 0, lastCorner(*stored), 0);
    }
    if (entry.id == MzGoal.connIndex || (entry.flags & kAltDeleted)) continue;
    const auto* const edited = static_cast<const DbConn*>(AltLoadPtr(entry.index)->record);
    DrawConnPart(edited, 0, 0, lastCorner(*edited), 0);
  }
}

}  // namespace

void keepInstallation(EditLevel& level) {
  hideGhost();
  host::showEdit();
  MapAltShadow(1);
  MapAlt(0);
  host::tellOtherWindows();
  AltInvalidatePours(1);
  level.keep();
  ViaReset();
}

int InstallPath(int mayStayOpen) {
  const bool partial = isPartial();
  if (partial) {
    if (MzGoal.passIndex != 0) PrepCost(0);
    MazeResetAgain(0, 1);
    UrObjConnFlagsClear(kEntryChanged);
    ViaReset();
  }
  WaveReset();

  bool installed;
  stoppedAtHop = false;
  {
    EditLevel level;
    installed = ripHops();
    if (isOn(kRtAlwaysRip)) MzGoal.ripFail = 1;
    if (partial) changeGoalConnection(latchDrawnParts);
    installed = installed && processPath(partial, mayStayOpen);
    MzGoal.ripFail = 0;
    if (partial || toolKeepsLatches())
      changeGoalConnection([&](DbConn& connection) {
        return unlatch(connection) | (partial && connReduce(&connection));
      });
    installed ? keepInstallation(level) : MapAltUndo();
  }

  AltGet(kKindConnection, MzGoal.connIndex, &curConn);
  mapConnection(&curConn, MzGoal.objIndex);
  if (isOn(kRtTestMap) && UrState.mapValid) mapTest();
  OutStr("InstallPath: Finished");
  return installed;
}

bool hasStoppedAtHop() { return stoppedAtHop; }

int urInstallManualPath(int drcKind) {
  EditLevel level;
  const bool shoves = host::hand() == Hand::kShoving && MzGoal.connIndex != 0;
  const bool isDrawn = !shoves || shoveDrawnPath();
  const bool viaStays = isDrawn && !isSweepRunning() && !removeEditLoops(MzGoal, routableArea());
  if (!isDrawn || !isManualPathAccepted(drcKind)) {
    MapAltUndo();
    return 0;
  }
  if (MzGoal.connIndex != 0) {
    MapAltShadow(1);
    MapAlt(0);
  }
  AltInvalidatePours(1);
  redrawEditedConnections();
  level.keep();
  if (viaStays) host::refuse(LangStr(texts::edits::kViaStays));
  return 1;
}
