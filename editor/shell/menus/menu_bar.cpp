// Builds the menu bar from its tables and changes it: its states, its last menu, and the items
// that the active window adds.
#include "editor/shell/menus/menu_bar.h"

#include "editor/base/preferences.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/outside.h"
#include "editor/shell/menus/accelerators.h"
#include "editor/shell/menus/menus.h"
#include "editor/views/views.h"
#include "platform/text.h"
#include "zibdb.h"

using namespace platform;

namespace {

// Builds the menu bar and keeps its items and states up to date. UMenuInit fills the key table
// first, because commandText takes the hints from it, and then adds the fixed menus and a last one
// that depends on the user class. UMenuSetState changes an item together with its toolbar button
// and counts the call. UMenuRefresh exchanges the items of the active window: it removes the
// recorded ones and sends IDM_INIT, during which UMenuAddItem is open to the window.
constexpr int kExpert = 3;       ///< user class
constexpr int kNoPopup = 30999;  ///< what is added to it is in no menu

MenuId bar = nullptr;
// Only lines with a condition are kept here. UpdateMenuState goes through them, so an entry has to
// go when its item leaves the bar.
std::vector<BarItem> items;

// Lets UpdateMenuState notice that a state was set since its last pass, even if the situation is
// the same.
unsigned changes = 0;
bool stale = true;        ///< the active window is to be asked for its states
bool canAddItems = true;  ///< while the bar is built or the window is asked

// The popup is kept as well, because removing the item starts from the menu that holds it.
struct WindowItem {
  int popup;
  int command;
};
std::vector<WindowItem> windowItems;  ///< what the active window has added

/// The key after a text's bar: a character, with ^ for Ctrl or + for Alt before it.
void addKeyOf(int command, std::string_view key, const std::string& text) {
  int modifiers = kCharacter;
  // The length keeps a lone "^" or "+" usable as the key itself. "^S" becomes 'S' with kCharacter
  // | kWithCtrl.
  if (key.size() == 2 && (key[0] == '^' || key[0] == '+')) {
    modifiers |= key[0] == '^' ? kWithCtrl : kWithAlt;
    key.remove_prefix(1);
  }
  // Exactly one character may be left, so an empty key or a longer name ends here.
  if (key.size() != 1) UFatalError(32233, text.c_str());
  UAccelAdd(platform::upperCase(key[0]), modifiers, command);
}

void addBarItem(MenuId menu, const MenuLine& line) {
  if (line.id == cmd::kDesignTree && !hasDesignTree()) return;
  addCommand(menu, line.id);
  UMenuSetState(line.id, kMenuEnabled);  // its button, too
  if (line.enabled) items.push_back({menu, line});
}

MenuId barPopup(int popup, int code) {
  const MenuId menu = findPopup(bar, popup);
  if (!menu) ComErrInt(code, popup);
  return menu;
}

// The popup is hung into the bar before it is filled, because addBarItem sets states by searching
// from the bar.
void addBarMenu(int menu) {
  fillMenu(addPopup(bar, menu, commandText(menu).name), linesOf(menu), addBarItem);
}

int lastMenu(int userClass) { return userClass == kExpert ? cmd::kExpertPopup : cmd::kHelpPopup; }

// ---------------------------------------------------------------- how the menus begin

struct PreferenceMark {
  int command;
  int Preferences::*preference;
  bool marked = true;  ///< while the preference is set, or while it is not
};
// kBlockKeepsTracks is the opposite of its preference, hence the false.
constexpr PreferenceMark kPreferenceMarks[] = {
    {cmd::kBlockTakesLocked, &Preferences::blockSelectLocked},
    {cmd::kBlockTakesInvisible, &Preferences::blockSelectInvisible},
    {cmd::kBlockKeepsTracks, &Preferences::blockBreakTracks, false},
    {cmd::kDimensionGridless, &Preferences::snapToGridlessDimension},
    {cmd::kDimensionOnGrid, &Preferences::snapToGridDimension},
    {cmd::kDimensionAtOutlines, &Preferences::snapToBrdoutDimension},
    {cmd::kDimensionAtPads, &Preferences::snapToPadDimension},
    {cmd::kDimensionRelative, &Preferences::relativeDimension},
    {cmd::kDimensionAbsolute, &Preferences::absoluteDimension},
    {cmd::kMeasureOnGrid, &Preferences::snapToGridMeasure},
};

void setFirstStates() {
  UMenuSetState(cmd::kNewFree, kMenuGreyed);
  for (const PreferenceMark& mark : kPreferenceMarks) {
    const bool isSet = prefs.*mark.preference != 0;
    // For kBlockKeepsTracks with blockBreakTracks at 0, false == false gives the check mark.
    UMenuSetState(mark.command, isSet == mark.marked ? kMenuChecked : kMenuUnchecked);
  }
}

}  // namespace

// ---------------------------------------------------------------- building

CommandText commandText(int command) {
  const std::string text = LangStr(command);
  const size_t end = text.find('|');
  // The key must be registered before keyNameOf is asked below. In "&Save|^S" the bar is at 5,
  // which leaves "&Save" as the name; without a bar, npos keeps the whole text.
  if (end != std::string::npos) addKeyOf(command, std::string_view(text).substr(end + 1), text);
  return {text.substr(0, end), keyNameOf(command)};
}

MenuId menuBar() { return bar; }
const std::vector<BarItem>& conditionalItems() { return items; }
unsigned menuChanges() { return changes; }

void addCommand(MenuId menu, int command) {
  const CommandText text = commandText(command);
  // In a menu text, the tab puts the key into a column of its own.
  addItem(menu, command, text.key.empty() ? text.name : text.name + '\t' + text.key);
  if (isReserved(command)) enableItem(menu, command, false);
}

void fillMenu(MenuId menu, std::span<const MenuLine> lines, AddItem add) {
  // Popups are one level deep: each is added to the menu itself, and EndPopup leads back there.
  MenuId popup = menu;
  for (const MenuLine& line : lines) {
    switch (line.kind) {
      case MenuLine::Popup:
        popup = addPopup(menu, line.id, commandText(line.id).name);
        break;
      case MenuLine::EndPopup:
        popup = menu;
        break;
      case MenuLine::Separator:
        addSeparator(popup);
        break;
      default:
        add(popup, line);
        break;
    }
  }
}

void* UMenuInit(void* frame) {
  // Must precede all texts, since commandText adds further keys to the same table.
  AccelInit();
  addCommandKeys();
  bar = createMenu();
  for (const int menu : {cmd::kFilePopup, cmd::kEditPopup, cmd::kViewPopup, cmd::kToolPopup,
                         cmd::kOptionsPopup, cmd::kAutoPopup, cmd::kWindowPopup})
    addBarMenu(menu);
  addBarMenu(lastMenu(prefs.userClass));
  setFirstStates();
  setMenuBar(frame, bar);
  if (DebugMode) OutStr("Completed UMenuInit");
  return findPopup(bar, cmd::kWindowPopup);
}

// prefs.userClass has to hold the new class already, because UMenuAddItem checks the preference,
// not this argument, when the refresh below asks the window for its items.
void UMenuSetUserClass(int userClass) {
  removeItem(bar, cmd::kHelpPopup);
  removeItem(bar, cmd::kExpertPopup);
  // Without this, UpdateMenuState would go on setting items of the menu just removed.
  std::erase_if(items, [](const BarItem& item) { return !hasItem(bar, item.line.id); });
  addBarMenu(lastMenu(userClass));
  UMenuSetState(cmd::kSaveStrategy, kMenuEnabled);
  UMenuSetState(cmd::kRepeatPass, kMenuEnabled);
  UMenuInvalidate();
  UMenuRefresh();
}

// ---------------------------------------------------------------- items of the active window

void UMenuAddItem(int level, int popup, int command) {
  // Tested first, so a call for no menu is ignored at any time, even while adding is closed.
  if (popup == kNoPopup) return;
  if (!canAddItems) ComErrInt(32257, command);
  if (level == kExpert && prefs.userClass != kExpert) return;
  const MenuId menu = barPopup(popup, 32219);
  // An item that is already there is not recorded, so the next refresh cannot remove one that
  // belongs to the fixed menus.
  if (hasItem(menu, command)) return;
  addBarItem(menu, {MenuLine::Also, command});
  windowItems.push_back({popup, command});
}

void UMenuAddSeparator(int level, int popup) {
  if (popup == kNoPopup) return;
  if (!canAddItems) ComErrInt(32261, popup);
  if (level == kExpert && prefs.userClass != kExpert) return;
  addSeparator(barPopup(popup, 32219));
}

// ---------------------------------------------------------------- states

void UMenuSetState(int command, int state) {
  // Counts even when the state stays the same. The next UpdateMenuState then applies its
  // conditions again, and these win over what is set here.
  ++changes;
  // A reserved command cannot be enabled by any caller; it stays grey.
  if (state == kMenuEnabled && isReserved(command)) state = kMenuGreyed;
  switch (state) {
    case kMenuEnabled:
    case kMenuGreyed:
      enableItem(bar, command, state == kMenuEnabled);
      break;
    case kMenuChecked:
    case kMenuUnchecked:
      checkItem(bar, command, state == kMenuChecked);
      break;
    default:
      ComErrInt(32275, state);
  }
  ToolbarSetState(command, state);
}

void UMenuEnable(int command, int enabled) {
  UMenuSetState(command, enabled ? kMenuEnabled : kMenuGreyed);
}

// Only marks the bar, so several calls in a row cost a single query at the next UMenuRefresh.
void UMenuInvalidate() { stale = true; }

void UMenuRefresh() {
  if (!stale) return;
  if (!bar) ComErrInt(32273, 0);
  for (const WindowItem& item : windowItems) removeItem(findPopup(bar, item.popup), item.command);
  windowItems.clear();
  canAddItems = true;
  if (void* const child = activeWindow()) {
    const ScopedWindow asked(Ui ? WinBlockOf(child) : nullptr);  // another one may be at work
    // sendMessage returns only after the window has answered, so adding can be closed right
    // afterwards.
    sendMessage(child, WM_COMMAND, IDM_INIT);
  }
  canAddItems = stale = false;
  ToolbarRefresh();
}
