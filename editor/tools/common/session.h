// How the tools edit. A pick opens level 1 of the overlay and puts what was picked there; the tool
// then holds it, as the running mode, until the edit is committed or cancelled. What is held either
// follows the pointer or rests. docs/tools.md tells how to add a tool.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "editor/base/distance.h"
#include "editor/base/lookups.h"
#include "editor/base/preferences.h"
#include "editor/base/still_hand.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/actions.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/status.h"
#include "editor/tools/common/ghost.h"
#include "editor/tools/tools.h"
#include "editor/views/views.h"
#include "messages/base.h"
#include "zibdb.h"
#include "zibdb/boxes.h"
#include "zibdb/corners.h"
#include "zibdb/edit_level.h"
#include "zibdb/extents.h"
#include "zibdb/latest.h"
#include "zibdb/message_format.h"
#include "zibdb/scratch.h"

namespace tools {

using edits::changeSelected, edits::isSelected, edits::recordOf, edits::selectedIds;

// ---------------------------------------------------------------- pointer and window

inline Point pointer() { return {Ui->mouseX, Ui->mouseY}; }
inline Point snapped() { return {Ui->snappedX, Ui->snappedY}; }
inline bool isFollowing() { return Ui->followsPointer; }
inline bool inLibrary() { return drawSettings.editsLibrary || Ui->kind == kLibraryWindow; }
Extents dragBox();
void movePointerTo(Point place);

/// What is held has its place here from now on, and is held by the point under the pointer. A pick
/// calls this by itself.
void holdHere();
/// For IDM_POINTER_LEFT: the pointer counts as there again, until it is back in the drawing.
void returnPointer();
void usePlacementGrid();
void useDetailGrid();

/// For the route window: false when the router's list and map cannot be had.
bool routerIsReady();
/// False, after saying so, in a library without a footprint.
bool hasFootprintToEdit();
/// False, after a beep, when the kind's table cannot take so many more.
bool hasRoomFor(int kind, int count = 1);

void promptWhileIdle(int message);  ///< for IDM_INIT, which also comes while something is held
void refuse(int message);           ///< in the status line, with a beep
int trackPointer(int cursor);       ///< what IDM_MOUSE_MOVE asks at least; 1
void savePreference(const char* key, int value);
void checkMenuItem(int command, bool checked);
int minimiseConnections();  ///< the command, in whichever kind the window is; 1
/// Joins anew, within the edit, the nets of the connections that it has changed.
void reconnectChangedNets();

constexpr int kSeparator = 0;
constexpr int checkedIf(bool checked, int command) { return checked ? -command : command; }
int showToolMenu(const std::vector<int>& items);  ///< at the pointer; 1

/// The layer that a command names, -1 for other commands.
int layerOfCommand(int command);

// ---------------------------------------------------------------- the edit

void openEdit();  ///< unless one is open
void closeEditIfEmpty();
void mergeSteps();    ///< levels above the first go into it,
void discardSteps();  ///< or are dropped

/// These two leave no level open, and the window is painted anew. An edit that changes nothing is
/// no step to undo.
void commitToolEdit();
void cancelToolEdit();
/// Ends the mode: the window's tool starts anew, and the next pick will follow the pointer.
void becomeIdle();

/// Takes a stored record into the edit as picked, and off the screen. Its entry.
AltView pickRecord(int kind, int id, const void* record, int flags = kAltPicked);
void pickAnew();  ///< what is picked is as the board has it again, and all else leaves the edit
/// Has `pick` take more; false when it finds none. What has only followed the pointer is back in
/// its place then, and all of it rests.
bool pickAlso(int (*pick)());
void deleteAllHeld();

// ---------------------------------------------------------------- places

inline bool isEmpty(const Extents& box) { return box.xMin > box.xMax; }
inline Point centreOf(const Extents& box) {
  return {clamped(box.xMin + (int64_t{box.xMax} - box.xMin) / 2),
          clamped(box.yMin + (int64_t{box.yMax} - box.yMin) / 2)};
}
inline bool contains(const Extents& box, const Extents& inner) {
  return isInside({inner.xMin, inner.yMin}, box) && isInside({inner.xMax, inner.yMax}, box);
}
inline void include(Extents& box, const Extents& other) {
  if (isEmpty(other)) return;
  box.add({other.xMin, other.yMin});
  box.add({other.xMax, other.yMax});
}
inline Point turnedAbout(Point p, Point centre, int angle) {
  return moved(centre, turned(wayBetween(centre, p), angle));
}
int rotationStep();  ///< of the board; a quarter turn when it has none

/// How far what is held has to go after the pointer.
class Follower {
 public:
  void begin() { first_ = last_ = snapped(), pickedAt_ = pointer(); }
  /// To where it has followed from.
  Point wayBack() const { return wayBetween(last_, first_); }
  /// The same, once the pointer is back there.
  Point goBack() {
    const Point way = isFollowing() ? wayBack() : Point{};
    isFollowing() ? void((last_ = first_, pickedAt_ = pointer())) : begin();
    return way;
  }
  Point step() {
    if (!isFollowing()) begin();
    return isStill(pickedAt_) ? Point{} : wayBetween(std::exchange(last_, snapped()), snapped());
  }

 private:
  Point first_, last_;
  std::optional<Point> pickedAt_;
};

/// What is drawn anew lies in the frame of this component and has this owner: both 0 on a board.
int drawingComponent();
int16_t drawingOwner();

/// Between the board and a component's own frame; that of component 0 is the board.
Point toFrame(Point onBoard, int component);
void toBoard(DbObs& obstacle, int component);
void toFrame(DbObs& obstacle, int component);

}  // namespace tools
