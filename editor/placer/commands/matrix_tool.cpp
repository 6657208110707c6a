// The matrix tool: draws new matrices, moves and copies whole ones, and moves, adds and deletes
// single lines.
//
// While the pointer is at work, the open edit holds the matrices as they would be after a click,
// and is shown as a ghost. Each move makes them anew from what they were when the step began.
#include <utility>

#include "editor/base/still_hand.h"
#include "editor/edits/commit.h"
#include "editor/edits/component_edits.h"
#include "editor/placer/placer.h"
#include "editor/placer/room/matrix.h"
#include "editor/placer/room/outline.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/shell/scopes.h"
#include "editor/tools/tools.h"
#include "editor/views/views.h"
#include "messages/placer.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/message_format.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::matrix_tool;

// id is the obstacle's record number, and the same number finds its copy in the open edit. For a
// new matrix it is one past the last stored obstacle.
struct Held {
  int id;
  MatrixLines lines;  ///< when the step began; without the line that follows the pointer
};

// One step of work, shared by the three modes. pickRowOrColumn, pickArea and newMatrix fill it by
// position, so the order of the fields matters.
struct Work {
  std::vector<Held> held;
  // Where a move of whole matrices is measured from. For a new matrix it is the last corner set
  // before the box has cells.
  Point dragEnd;
  bool movesColumn = false;  ///< or a row, where one line follows the pointer
  int pickedLine = 0;        ///< where that was; kNoCoordinate for one that is being added
  std::optional<Point> pickedAt = {};  ///< until what was picked has left its place
  bool copies = false;
  bool isGhostShown = false;
} work;

Point pointer() { return {Ui->snappedX, Ui->snappedY}; }
Extents dragBox() { return {Ui->pressX, Ui->pressY, Ui->releaseX, Ui->releaseY}; }

// Reads the stored obstacles, not the open edit. Ids run from 1, and an id without a record is
// passed over.
std::vector<Held> storedMatrices() {
  std::vector<Held> matrices;
  for (int id = 1; id <= boardHeader().obstacleCount; ++id)
    if (const DbObs* obstacle = ObsGetPtr(id); obstacle && obstacle->kind == kObsGrid)
      matrices.push_back({id, MatrixLines::of(*obstacle)});
  return matrices;
}

// ---------------------------------------------------------------- the edit and its ghost

void showGhost(bool shown) {
  // Showing and hiding use the same draw call, so the flag has to tell whether the ghost is on
  // screen. A call that asks for the present state draws nothing.
  if (std::exchange(work.isGhostShown, shown) != shown) DrawAlt(kDrawGhost);
}

MatrixLines linesInEdit(int id) {
  const ScratchObs obstacle;
  AltGet(kKindObstacle, id, obstacle.get());
  return MatrixLines::of(*obstacle);
}

// The ghost goes first, while the edit still holds the lines it was drawn from. The record is read
// back from the edit, so that only its lines change.
void put(int id, const MatrixLines& lines) {
  showGhost(false);
  const ScratchObs obstacle;
  AltGet(kKindObstacle, id, obstacle.get());
  lines.storeIn(*obstacle);
  putInEdit(kKindObstacle, id, obstacle.get(), 0);
}

/// The edit is open and holds the matrices.
void begin(ChoiceHandler mode) {
  UMenuSetState(cmd::kNewItem, kMenuEnabled);
  UMenuSetState(cmd::kDelete, kMenuEnabled);
  USetCursor(kCursorCommand);
  Mode.choice = mode;
  showGhost(true);
}

// The ghost is hidden before the edit closes, because drawing it needs the edit's contents. The
// result is always 1, so that a mode can return it as a handled command.
int end(bool commits) {
  showGhost(false);
  commits ? commitEdit() : AltPopKeepingUndo(0);
  // This also empties held. A reference into it, such as the one in editLineChoice, must not be
  // used after end().
  work = {};
  Mode.choice = nullptr;
  Ui->followsPointer = true;
  USetCursor(kCursorIdle);
  WinRedraw(0);
  return 1;
}

// Marks what the edit holds as deleted and commits that, so the stored records go only with the
// commit. The call of showGhost in end() then finds nothing to do.
int deleteHeld() {
  showGhost(false);
  AltSetFlag(kAltDeleted);
  return end(true);
}

/// What the three modes do alike. `follow` puts the matrices for the pointer's place.
int anyMode(int command, void (*follow)()) {
  // The result is 1 for a command that was handled and 0 for one that was not. IDM_RELEASE only
  // takes the ghost away and leaves the edit open; IDM_LET_GO gives the edit up.
  switch (command) {
    case IDM_MOUSE_MOVE:
      USetCursor(kCursorCommand);
      UiUpdateStatus();
      follow();
      showGhost(true);
      return 1;
    case IDM_RELEASE:
      showGhost(false);
      return 1;
    case IDM_EXPOSE:
      work.isGhostShown = false;  // the paint has wiped it
      showGhost(true);
      return 1;
    case IDM_LET_GO:
      return end(false);
    default:
      return 0;
  }
}

// ---------------------------------------------------------------- a new matrix

/// Two clicks give its box; then the pointer's place in the box gives the distance of its lines.
void followWithNew() {
  // Works on a copy of the base. Until that has cells, the pointer adds one column and one row to
  // it, so after the first click the ghost spans from that corner to the pointer.
  MatrixLines lines = work.held[0].lines;
  if (!lines.hasCells()) {
    lines.columns.push_back(pointer().x);
    lines.rows.push_back(pointer().y);
    return put(work.held[0].id, lines);
  }
  // At least 1, so that the step handed to guessRows is never 0, even with no resolution and no
  // placement step.
  const int unit = std::max(int{boardHeader().resolution}, 1);
  const Extents box{lines.columns.front(), lines.rows.front(), lines.columns.back(),
                    lines.rows.back()};
  const auto guess =
      guessRows(box, work.dragEnd, pointer(),
                {std::max(placementStep().x, unit), std::max(placementStep().y, unit)});
  // Without a guess the bare box is put, and the status line keeps its text.
  put(work.held[0].id, guess ? guess->matrix : lines);
  if (!guess) return;
  // Pitch and count are told for the rows first, then for the columns. A box 1000 high with a
  // pitch of 250 counts 4.
  UStatusText(messageText(kGuessed, BaseToStr(guess->pitch.y), BaseToStr(guess->pitch.x),
                          heightOf(box) / guess->pitch.y, widthOf(box) / guess->pitch.x)
                  .c_str());
}

int newMatrixChoice(int command) {
  if (command == cmd::kDelete) return end(false);
  if (command == cmd::kNewItem) {
    UStatusBeep(LangStr(kFinishFirst));
    return 1;
  }
  if (command != IDM_SELECT) return anyMode(command, followWithNew);
  followWithNew();
  const MatrixLines lines = linesInEdit(work.held[0].id);
  // A bare box has 2 columns and 2 rows, 4 lines in all, and a click on it goes on to the choice
  // of distances. With one more line, say 3 columns and 2 rows, the click commits.
  if (lines.hasCells() && lines.columns.size() + lines.rows.size() > 4) return end(true);
  // Tests the base from before this click, so the corner is taken for the last time by the click
  // that completes the box. Later clicks leave it alone.
  if (!work.held[0].lines.hasCells()) work.dragEnd = pointer();
  work.held[0].lines = lines;
  showGhost(true);
  return 1;
}

// Beeps and opens nothing when the obstacle table is full. lines is the base to start from: empty,
// one crossing or a whole box.
void newMatrix(const MatrixLines& lines) {
  if (boardHeader().obstacleCount >= kMaxObstacles) return UBeep();
  const int id = boardHeader().obstacleCount + 1;
  const ScratchObs obstacle;
  DbDefault(kKindObstacle, obstacle.get(), id);
  obstacle->kind = kObsGrid;
  obstacle->net = kNoNet;
  // The record starts as a single crossing at the pointer, so the edit has something to show even
  // when lines is empty.
  MatrixLines{{pointer().x}, {pointer().y}}.storeIn(*obstacle);
  AltPush();
  putInEdit(kKindObstacle, id, obstacle.get(), kAltCreated);
  work = {{{id, lines}}, {Ui->anchorX, Ui->anchorY}};
  // Both calls belong to the condition. put() needs the record that was just created in the edit,
  // and reading the lines back makes the base agree with what the record holds.
  if (!lines.columns.empty()) put(id, lines), work.held[0].lines = linesInEdit(id);
  begin(newMatrixChoice);
}

MatrixLines linesOfDragBox() { return {{Ui->pressX, Ui->releaseX}, {Ui->pressY, Ui->releaseY}}; }

// ---------------------------------------------------------------- whole matrices

void followWithAll() {
  // No way at all while the pointer still rests where it picked, so a click on the spot does not
  // shift the matrix.
  const Point way = isStill(work.pickedAt) ? Point{} : wayBetween(work.dragEnd, pointer());
  // Bound by value: a shift written into work.held would be added again at each move.
  for (auto [id, lines] : work.held) {
    for (int& x : lines.columns) x = clamped(int64_t{x} + way.x);
    for (int& y : lines.rows) y = clamped(int64_t{y} + way.y);
    put(id, lines);
  }
}

/// The copies are new obstacles; those that were picked stay as they were.
int keepAsCopies() {
  // The moved lines are read out first, because AltPop throws away the edit that holds them. A
  // fresh edit then takes only the copies.
  showGhost(false);
  std::vector<MatrixLines> moved;
  for (const Held& matrix : work.held) moved.push_back(linesInEdit(matrix.id));
  AltPop(0);
  AltPush();
  const ScratchObs copy;
  // The id is asked for anew in each round. The loop ends once the next one would pass
  // kMaxObstacles, and the remaining matrices are not copied.
  for (size_t i = 0; i < moved.size() && newRecordId(kKindObstacle) <= kMaxObstacles; ++i) {
    // All but uid, name and lines is taken over from the stored original.
    ObsGet(work.held[i].id, copy.get());
    copy->uid = 0;
    copy->name = -1;
    moved[i].storeIn(*copy);
    putInEdit(kKindObstacle, newRecordId(kKindObstacle), copy.get(), kAltCreated);
  }
  return end(true);
}

int moveMatrixChoice(int command) {
  switch (command) {
    case IDM_SELECT:
      // Follows once more, so that the edit holds the place of the click itself and not that of
      // the last move.
      followWithAll();
      return work.copies ? keepAsCopies() : end(true);
    case cmd::kNewItem:
      // The first call turns the move into a copy; a further one only beeps. The originals, erased
      // in takeHeld, are painted again with the ghost out of the way.
      if (std::exchange(work.copies, true)) UBeep();
      showGhost(false);
      PaintOriginal();
      showGhost(true);
      return 1;
    case cmd::kDelete:
      // While copying, this drops the copies and leaves the originals; otherwise it deletes the
      // picked matrices.
      return work.copies ? end(false) : deleteHeld();
    default:
      return anyMode(command, followWithAll);
  }
}

// Expects work.held to be filled. The records enter the edit unchanged, so that the erasing takes
// the originals off the screen before the ghost appears. pickedAt is the raw mouse place, not the
// snapped one.
void takeHeld(ChoiceHandler mode) {
  AltPush();
  for (const Held& matrix : work.held) putInEdit(kKindObstacle, matrix.id, ObsGetPtr(matrix.id), 0);
  DrawAlt(kDrawErase);
  work.pickedAt = Point{Ui->mouseX, Ui->mouseY};
  begin(mode);
}

// When nothing is hit, no edit has been opened and the caller can go on to draw a new matrix.
bool pickArea() {
  work = {storedMatrices(), {Ui->anchorX, Ui->anchorY}};
  std::erase_if(work.held, [](const Held& matrix) {
    return !overlap(boxOf(*ObsGetPtr(matrix.id)), grown(dragBox(), 1, 1));
  });
  if (!work.held.empty()) takeHeld(moveMatrixChoice);
  return !work.held.empty();
}

// ---------------------------------------------------------------- one line

std::vector<int>& pickedKindOf(MatrixLines& lines) {
  return work.movesColumn ? lines.columns : lines.rows;
}

// The base lacks the picked line, so it is added here: at its old place while the pointer rests,
// else at the pointer.
void followWithLine() {
  MatrixLines lines = work.held[0].lines;
  const int here = work.movesColumn ? pointer().x : pointer().y;
  pickedKindOf(lines).push_back(isStill(work.pickedAt) ? work.pickedLine : here);
  put(work.held[0].id, lines);
}

int editLineChoice(int command) {
  Held& matrix = work.held[0];
  switch (command) {
    case IDM_SELECT:
      followWithLine();
      return end(true);
    case cmd::kNewItem:  // the picked line stays where it was, and another follows the pointer
      work.pickedAt.reset();
      pickedKindOf(matrix.lines).push_back(std::exchange(work.pickedLine, kNoCoordinate));
      // Handled like a mouse move, so that the added line shows at once.
      return anyMode(IDM_MOUSE_MOVE, followWithLine);
    case cmd::kDelete:
      // The base is already without the picked line, so putting it is the deletion. If no cells
      // are left, the whole matrix goes.
      put(matrix.id, matrix.lines);
      return linesInEdit(matrix.id).hasCells() ? end(true) : deleteHeld();
    default:
      return anyMode(command, followWithLine);
  }
}

/// The nearest line within a twentieth of the view; of equally near ones the first.
bool pickRowOrColumn() {
  // A view 20000 wide gives a limit of 1000. The test below is strict, so a line at exactly 1000
  // is not taken.
  int least = clamped((int64_t{boardHeader().viewRight} - boardHeader().viewLeft) / 20);
  work = {};
  for (const Held& matrix : storedMatrices()) {
    const std::vector<int>&x = matrix.lines.columns, &y = matrix.lines.rows;
    // front() and back() below need at least one line of either kind.
    if (x.empty() || y.empty()) continue;
    const auto offer = [&](bool isColumn, int line, Point from, Point to) {
      const int distance = DistPointSeg(Ui->mouseX, Ui->mouseY, from.x, from.y, to.x, to.y);
      if (distance < least) least = distance, work = {{matrix}, pointer(), isColumn, line};
    };
    // Rows are offered before columns, so where the two cross the row wins.
    for (const int row : y) offer(false, row, {x.front(), row}, {x.back(), row});
    for (const int column : x) offer(true, column, {column, y.front()}, {column, y.back()});
  }
  if (work.held.empty()) return false;
  // Moving one line needs a base without it, while moving the whole matrix needs the full base.
  if (Ui->followsPointer) std::erase(pickedKindOf(work.held[0].lines), work.pickedLine);
  takeHeld(Ui->followsPointer ? editLineChoice : moveMatrixChoice);
  return true;
}

}  // namespace

int MatrixTool(int event) {
  switch (event) {
    case IDM_INIT:
      UStatusPrompt(kPrompt);
      UEndCommand();
      [[fallthrough]];
    case IDM_GRID_CHANGED:
      Ui->gridX = boardHeader().placementGridX;
      Ui->gridY = boardHeader().placementGridY;
      return 1;
    case IDM_MOUSE_MOVE:
      USetCursor(kCursorIdle);
      UiUpdateStatus();
      return 1;
    case IDM_SELECT:
    case IDM_EXTEND:
    case cmd::kNewItem:
      // Ends a mode that is still open, since work has room for one step only.
      UiRouteCommand(IDM_LET_GO);
      if (event != cmd::kNewItem && pickRowOrColumn()) return 1;
      // A drag box gives both corners at once. Within a command nothing is set yet and the next
      // click gives the first corner; otherwise the pointer's place is that corner.
      newMatrix(Ui->dragBoxShown ? linesOfDragBox()
                : Ui->inCommand  ? MatrixLines{}
                                 : MatrixLines{{pointer().x}, {pointer().y}});
      return 1;
    case IDM_END_DRAG:
      Ui->followsPointer = true;
      UiRouteCommand(IDM_LET_GO);
      if (!pickArea()) newMatrix(linesOfDragBox());
      return 1;
    default:
      return 0;
  }
}

// Matrices without cells do not count. The selection is built first and then read from the highest
// id down to 1, leaving out free vias and test points.
bool placeInMatrix() {
  std::vector<MatrixLines> matrices;
  for (const Held& matrix : storedMatrices())
    if (matrix.lines.hasCells()) matrices.push_back(matrix.lines);
  if (matrices.empty()) return UMessage(LangStr(kNoMatrix)), false;

  const WaitCursor wait;
  UpSelectionBuild();
  std::vector<int> components;
  for (int id = int(placeEdit.selection.size()) - 1; id >= 1; --id)
    if (placeEdit.selection[id] && !(latestComp(id).freeVia & kFreeViaOrTestPoint))
      components.push_back(id);
  DbPs strategy;
  PsGet(&strategy);
  PlMatrix(components, matrices, strategy.options & kMatrixMayOverlap);
  CompRecalc();
  return true;
}
