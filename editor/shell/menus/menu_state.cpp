// Keeps the menus true to the board and the edit. This runs whenever the editor has nothing else
// to do, after every move of the mouse, so it asks the board only when that has changed.
#include "editor/base/preferences.h"
#include "editor/routing/hand.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "editor/shell/library/library_manager.h"
#include "editor/shell/menus/menu_bar.h"
#include "editor/shell/menus/menus.h"
#include "editor/tools/tools.h"
#include "editor/views/views.h"
#include "zibdb.h"

namespace {

// ---------------------------------------------------------------- the board

struct BoardFacts {
  // With changes, this tells which state of which board the facts belong to; readBoard leaves both
  // at 0 and boardFacts fills them in.
  int database = 0;
  unsigned changes = 0;
  bool hasNextComponent = false;
  bool hasJumpers = false;
  bool hasTestPoints = false;
};

BoardFacts readBoard() {
  BoardFacts facts;
  const dbView header = boardHeader();
  facts.hasNextComponent = CompAnyNextEligible(-1) != 0;
  int kinds = 0;
  // Gathers the bits of all components in one walk, so a jumper and a test point may be different
  // components. Numbers without a record are skipped.
  for (int id = 1; id <= header.componentCount; ++id)
    if (const DbComp* component = CompGetPtr(id)) kinds |= component->freeVia;
  facts.hasJumpers = kinds & kJumper;
  facts.hasTestPoints = kinds & kTestPoint;
  return facts;
}

// Walks through the components only when another database is active or the change count has moved;
// otherwise the kept facts are returned.
const BoardFacts& boardFacts() {
  static BoardFacts known;
  const int database = GetActiveDatabase();
  const unsigned changes = CompChanges();
  if (known.database == database && known.changes == changes) return known;
  known = readBoard();
  known.database = database;
  known.changes = changes;
  return known;
}

bool hasJumperLayer() {
  const dbView header = boardHeader();
  for (int id = 1; id <= header.layerCount; ++id)
    if (LevGetPtr(id)->flags & kLayerJumper) return true;
  return false;
}

// ---------------------------------------------------------------- the edit

bool editHoldsOneGroup() {
  // -1 stands for no component seen yet. Groups 3 and 3 give true, 3 and 5 false, and an edit
  // without components also false.
  int group = -1;
  for (int index = 1; index <= AltGetMax(); ++index) {
    const AltEntry* entry = AltLoadPtr(index);
    // Deleted entries still occupy their index. The test of the kind also has to come before the
    // cast to DbComp below.
    if (entry->view.kind != kKindComponent || (entry->view.flags & kAltDeleted)) continue;
    const int itsGroup = static_cast<const DbComp*>(entry->record)->group;
    if (group != -1 && itsGroup != group) return false;
    group = itsGroup;
  }
  return group != -1;
}

// Judges by the first obstacle alone.
bool editHoldsGrid() {
  const int first = AltGetFirst(kKindObstacle);
  if (first == 0) return false;
  const AltEntry* entry = AltLoadPtr(AltGetObj(kKindObstacle, first));
  return static_cast<const DbObs*>(entry->record)->kind == kObsGrid;
}

void lookAtEdit(Situation& now) {
  now.edits = AltGetMax() > 0;
  // Leaves the remaining fields at their initial values, so nothing counts as held.
  if (!now.edits) return;
  now.holdsComponents = now.tool == kComponentTool && AltGetFirst(kKindComponent);
  now.holdsOneGroup = now.holdsComponents && editHoldsOneGroup();
  now.holdsTexts = AltGetFirst(kKindText);
  now.holdsObstacles = AltGetFirst(kKindObstacle);
  now.holdsGrid = editHoldsGrid();
  now.holdsErrors = AltGetFirst(kKindError);
}

Situation lookAround() {
  // Keeps the three lowest flags: toolFlags of 10 gives 2.
  constexpr int kPicks = 7;
  Situation now;
  now.kind = Ui->kind;
  now.tool = Ui->tool;
  now.picks = Ui->toolFlags & kPicks;
  now.selectedRows = Ui->selectedCount;
  now.showsBoard = isGraphicKind(now.kind) && now.kind != kDensityWindow;
  now.isDesign = isDesignKind(now.kind);
  now.hasMode = Mode.choice != nullptr;
  now.copiesRoutes = Mode.choice == UrCopyRoutesChoice;
  now.holdsTrack = isRoutingTool(now.tool) && holdsConnection();
  now.editsLibrary = LibManIsOpen();
  now.worksOnFootprint = LibManUsesOwnDb();
  now.editsPins = now.editsLibrary || prefs.allowCompEdits;
  lookAtEdit(now);

  const BoardFacts& board = boardFacts();
  // The routing and error tools count as having a next one even if no component is eligible. While
  // a library is edited, the answer is no in any case.
  now.hasNextComponent =
      (board.hasNextComponent || isRoutingTool(now.tool) || now.tool == kErrorTool) &&
      !now.editsLibrary;
  now.hasJumperLayer = hasJumperLayer();
  now.hasJumpers = board.hasJumpers;
  now.hasTestPoints = board.hasTestPoints;
  return now;
}

}  // namespace

void UpdateMenuState() {
  if (!Ui || !menuBar()) return;
  static Situation shown;
  static unsigned changesThen = 0;
  const Situation now = lookAround();
  // Building the bar has already raised the counter above 0, so the first pass is not skipped.
  if (now == shown && menuChanges() == changesThen) return;
  for (const auto& [popup, line] : conditionalItems()) {
    const bool enabled = line.enabled(now);
    // Set directly, since UMenuSetState would raise the counter for each item.
    platform::enableItem(popup, line.id, enabled);
    if (line.kind == MenuLine::Command)
      ToolbarSetState(line.id, enabled ? kMenuEnabled : kMenuGreyed);
  }
  UMenuLibManState();
  shown = now;
  // Read again only here, because UMenuLibManState may have raised the counter; an earlier value
  // would make the next call repeat the whole pass.
  changesThen = menuChanges();
}

void UMenuLibManState() {
  static bool restricted = false;  // what is free again gets its own state from its window
  const bool isOpen = LibManIsOpen();
  // After the library manager closes, one more pass gets through to enable the lines again; then
  // restricted is false and nothing is done until it reopens.
  if (!isOpen && !restricted) return;
  for (const MenuLine& line : kMenuLines)
    if (line.enabled == boardsOnly) UMenuEnable(line.id, !isOpen);
  // On opening and on closing, the active window is asked anew, as the loop gave all these lines
  // one common state.
  if (restricted != isOpen) UMenuInvalidate();
  restricted = isOpen;
}
