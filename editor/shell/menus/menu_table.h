// What is in the menus, and when it can be used.
#pragma once

#include <span>

/// What the states of the commands depend on. It is looked at once for each update.
struct Situation {
  int kind = 0;
  int tool = 0;
  int picks = 0;            ///< the component tool picks 1 free vias, 2 test points, 4 jumpers
  int selectedRows = 0;     ///< of a spreadsheet
  bool showsBoard = false;  ///< a graphic window, but not the density
  bool isDesign = false;    ///< the same, but not the library
  bool hasMode = false;     ///< a tool waits for points, or something runs
  bool copiesRoutes = false;
  bool holdsTrack = false;  ///< a routing tool has one
  bool editsLibrary = false;
  bool editsPins = false;  ///< pins of footprints may be changed

  // The open edit.
  bool edits = false;            ///< it holds something,
  bool holdsComponents = false;  ///< with the component tool,
  bool holdsOneGroup = false;    ///< all of them of one group
  bool holdsTexts = false;
  bool holdsObstacles = false;
  bool holdsGrid = false;  ///< its first obstacle is a placement matrix
  bool holdsErrors = false;

  // The board.
  bool hasNextComponent = false;  ///< one that can be picked next
  bool hasJumperLayer = false;
  bool hasJumpers = false;
  bool hasTestPoints = false;

  friend bool operator==(const Situation&, const Situation&) = default;
};

using Condition = bool (*)(const Situation&);

/// The lines of a popup follow it, up to the next popup, an End, or a Break: a separator after it.
struct MenuLine {
  enum Kind { Item, Separator, Popup, End, Break } kind;
  int id = 0;
  Condition enabled = nullptr;  ///< without one, nobody looks at it while the editor is idle
};

struct BarMenu {
  int id;
  std::span<const MenuLine> lines;
};

extern const std::span<const BarMenu* const> kMenuBar;  ///< without its last menu,
extern const BarMenu kToolMenu;
extern const BarMenu kHelpMenu;    ///< which is this
extern const BarMenu kExpertMenu;  ///< or for experts this

/// Commands outside the tool menu that depend on the situation.
struct CommandState {
  int command;
  Condition enabled;
};
extern const std::span<const CommandState> kCommandStates;

/// Commands, popups and buttons that work on boards only, not on the footprints of a library.
extern const std::span<const int> kBoardCommands;

bool isReserved(int command);  ///< an item without effect, which is always greyed
