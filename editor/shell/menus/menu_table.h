// What is in the menus, and when it can be used, as command_table.h tells it.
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
  bool holdsTrack = false;        ///< a routing tool has one
  bool editsLibrary = false;      ///< its manager is open,
  bool worksOnFootprint = false;  ///< and its footprint is what the windows show
  bool editsPins = false;         ///< pins of footprints may be changed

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

/// A row of command_table.h. What a menu holds follows it, up to the next menu; what a popup holds,
/// up to its end or the next popup.
struct MenuLine {
  enum Kind { Menu, Popup, EndPopup, Separator, Command, Also } kind;
  int id = 0;
  Condition enabled = nullptr;  ///< without one it can always be used
};
extern const std::span<const MenuLine> kMenuLines;  ///< and behind the menus all other commands
std::span<const MenuLine> linesOf(int menu);

/// For commands, popups and buttons that do not work on the footprints of a library.
bool boardsOnly(const Situation&);
bool isForBoardsOnly(int command);
bool isReserved(int command);  ///< an item without effect, which is always greyed
