/*
 * Keeps one table that ties keys to commands and reads it both ways: from a pressed key to the
 * command it runs, and from a command to the key text shown in menus and help. AccelInit must run
 * before anything adds or looks up. addCommandKeys then fills the table from the command list, by
 * way of UAccelAdd, which guards against clashes. UKeyToCommand searches that table first and
 * falls back on choosing a layer by its number.
 */
#include "editor/shell/menus/accelerators.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <optional>
#include <vector>

#include "editor/shell/commands.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/menus/key_names.h"
#include "editor/shell/menus/menus.h"
#include "messages/shell.h"
#include "platform/keys.h"
#include "zibdb.h"
#include "zibdb/message_format.h"

using namespace platform;

namespace {

using namespace texts::accelerators;

struct Accelerator {
  int key;
  int modifiers;
  int command;
};

// Empty until AccelInit, so that a table not yet made differs from one without entries.
std::optional<std::vector<Accelerator>> table;

// The code is the error number reported when the table does not exist yet.
std::vector<Accelerator>& tableOr(int code) {
  if (!table) ComErrInt(code, 0);
  return *table;
}

struct CommandKeys {
  int command;
  std::string_view keys;
};
// Each row of the command table shrinks to its number and its key text; the other columns are
// dropped here.
constexpr CommandKeys kKeys[] = {
#define ROW(name, number, keys, enabled, answer) {number, keys},
#include "editor/shell/command_table.h"
};

/// A key as the table has it: by its character when it gives one.
Accelerator asStored(const Accelerator& pressed) {
  const int character = characterOf(pressed.key);
  if (character) return {character, pressed.modifiers | kCharacter, pressed.command};
  return {pressed.key, pressed.modifiers | kVirtualKey, pressed.command};
}

// A marked letter has no key of its own: it is read from the command's text.
void add(const Key& key, int command) {
  if (key.key == kMarkedLetter)
    UMenuMnemonicAccel(command, key.modifiers);
  else
    UAccelAdd(key.key, key.modifiers, command);
}

// ---------------------------------------------------------------- names

struct KeyName {
  int key;  ///< a character or virtual key: no two here share a number
  int message;
};
constexpr KeyName kKeyNames[] = {
    {VK_TAB, kTabKey},      {VK_ESCAPE, kEscapeKey}, {VK_INSERT, kInsertKey},
    {VK_PRIOR, kPageUpKey}, {VK_DELETE, kDeleteKey}, {VK_NEXT, kPageDownKey},
    {VK_HOME, kHomeKey},    {VK_BACK, kBackKey},     {VK_RETURN, kEnterKey},
};

// Signs must be tested first, since '.' and VK_DELETE are both 46, and 'p' and VK_F1 both 112.
// Tab, Enter and Escape lie below the space and so reach the name list. A key without a name gives
// an empty string.
std::string nameOf(const Accelerator& key) {
  const bool isSign = (key.modifiers & kCharacter) && key.key > ' ';
  if (isSign) return std::string(1, static_cast<char>(key.key));
  for (const KeyName& name : kKeyNames)
    if (name.key == key.key) return LangStr(name.message);
  if (key.key >= VK_F1 && key.key <= VK_F12) return "F" + std::to_string(key.key - VK_F1 + 1);
  return {};
}

std::string nameWithModifiers(const Accelerator& key) {
  constexpr struct {
    int modifier, message;
  } kModifiers[] = {{kWithCtrl, kCtrl}, {kWithAlt, kAlt}, {kWithShift, kShift}};
  const std::string name = nameOf(key);
  if (name.empty()) return {};
  std::string text;
  for (const auto& [modifier, message] : kModifiers)
    if (key.modifiers & modifier) text += LangStr(message);
  return text + name;
}

// ---------------------------------------------------------------- layers by their digits

bool isDigit(int character) { return character >= '0' && character <= '9'; }

/// The layer of that number, or else the first that has the number in its name.
int layerCommand(int number) {
  const dbView header = boardHeader();
  if (number <= header.layerCount) return cmd::kFirstLayer + number;
  const std::string digits = std::to_string(number);
  // With 8 layers, 12 is no layer's number, so the first layer with "12" anywhere in its name is
  // taken, even one named "112".
  for (int id = 1; id <= header.layerCount; ++id) {
    DbLev layer;
    LevGet(id, &layer);
    if (std::strstr(NameStr(layer.name), digits.c_str())) return cmd::kFirstLayer + id;
  }
  return 0;
}

bool isLockOrModifier(int virtualKey) {
  return virtualKey == VK_SHIFT || virtualKey == VK_CONTROL || virtualKey == VK_MENU ||
         virtualKey == VK_CAPITAL || virtualKey == VK_NUMLOCK;
}

}  // namespace

// ---------------------------------------------------------------- the table

void AccelInit() {
  if (table) ComErrInt(33251, 0);
  table.emplace();
}

void UAccelAdd(int key, int modifiers, int command) {
  auto& keys = tableOr(32207);
  if (keys.size() == kMostAccelerators) ComErrInt(32203, command);
  // Digits skip the clash test, so several commands may share one; UAccelFind then returns the one
  // added first. For other keys a repeat of the same pair is ignored and a second command is an
  // error.
  if (!isDigit(key)) {
    const int bound = UAccelFind(modifiers, key);
    if (bound == command) return;
    if (bound) UFatalError(32205, LangStr(command));
  }
  keys.push_back({key, modifiers, command});
}

int UAccelFind(int modifiers, int key) {
  for (const Accelerator& entry : tableOr(32201))
    if (entry.key == key && entry.modifiers == modifiers) return entry.command;
  return 0;
}

void UMenuMnemonicAccel(int command, int modifiers) {
  // The letter after the first mark counts, in upper case: "Sa&ve" gives V. A text without a mark,
  // or ending in one, adds nothing.
  const char* mark = std::strpbrk(LangStr(command), "|&");
  if (mark && mark[1]) UAccelAdd(platform::upperCase(mark[1]), modifiers, command);
}

void addCommandKeys() {
  for (const auto& [command, keys] : kKeys) {
    if (command == cmd::kExitAtOnce && !DebugEnabled) continue;
    for (const Key& key : keysNamed(keys)) add(key, command);
  }
}

std::string keyNameOf(int command) {
  for (const Accelerator& entry : tableOr(32201)) {
    if (entry.command != command) continue;
    // An entry whose key has no name is passed over, so a later key of the same command can still
    // be shown.
    if (std::string name = nameWithModifiers(entry); !name.empty()) return name;
  }
  return {};
}

const char* UHotkeyText(int command) {
  constexpr int kLongest = 512;
  const std::string name = keyNameOf(command);
  char* const text = MemStr();
  *text = 0;
  if (!name.empty()) std::snprintf(text, kLongest, "%s", messageText(kHotkey, name).c_str());
  return text;
}

std::string helpOn(int command) {
  constexpr int kLongest = 255;
  char text[kLongest + 1];
  if (!LangTest(command, kLongest, text)) return {};
  std::string help = text;
  // Without a '|', find gives npos, which erase would reject by throwing; min turns it into the
  // length, and nothing is cut.
  help.erase(std::min(help.find('|'), help.size()));
  std::erase(help, '&');
  if (LangTest(UMenuHelpId(command), kLongest, text))
    help += std::string(": ") + text;
  else
    ComErrExpect(33972);
  return help + UHotkeyText(command);
}

// ---------------------------------------------------------------- from a key to its command

int UKeyToCommand(int virtualKey, uint32_t keyData) {
  constexpr int kPerCtrl = 10, kPerShift = 20;
  if (keyData & kKeyReleased) ComErrInt(32287, virtualKey);
  // A key held down repeats its message; only the first press runs a command.
  if (keyData & kKeyWasDown) return 0;

  const bool ctrl = isKeyDown(VK_CONTROL);
  const bool shift = isKeyDown(VK_SHIFT);
  const bool alt = keyData & kKeyWithAlt;
  const int held = (ctrl ? kWithCtrl : 0) | (shift ? kWithShift : 0) | (alt ? kWithAlt : 0);
  const Accelerator key = asStored({virtualKey, held, 0});
  // A sign counts as it is typed, for one keyboard needs Shift where another has a key. What lies
  // on a digit comes after the layers.
  const int ofSign = UAccelFind(kCharacter, typedSign(keyData));
  const bool isNumber = (key.modifiers & kCharacter) && isDigit(key.key);
  if (ofSign && !isNumber) return ofSign;
  if (const int command = UAccelFind(key.modifiers, key.key)) return command;

  if (isNumber) {
    // Ctrl adds 10 and Shift 20: Ctrl+3 means 13, and Ctrl+Shift+3 means 33.
    const int number = key.key - '0' + (ctrl ? kPerCtrl : 0) + (shift ? kPerShift : 0);
    if (const int command = layerCommand(number)) return command;
    if (ofSign) return ofSign;
  }
  // No beep for a lone modifier or lock key, for Alt combinations or for '='.
  if (!isLockOrModifier(virtualKey) && !alt && key.key != '=') UStatusBeep(LangStr(kNoCommand));
  return 0;
}
