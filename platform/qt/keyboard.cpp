// From the desktop's keys to ours, and the presses that long work asks about.
#include "platform/qt/keyboard.h"

#include <QApplication>
#include <QKeyEvent>
#include <QWindow>
#include <bitset>
#include <cctype>
#include <string_view>

#include "platform/clock.h"
#include "platform/keys.h"
#include "platform/qt/application.h"
#include "platform/qt/control_widgets.h"
#include "platform/qt/queue.h"
#include "platform/qt/window.h"

namespace platform {

namespace {

// Size of both key tables. A power of two, so that `& (kKeys - 1)` brings any code handed in from
// outside into their range.
constexpr int kKeys = 256;
std::bitset<kKeys> pressed;  ///< since last asked
// Held at this moment, as the latch below has seen it. isKeyDown reads it for keys other than
// Shift, Ctrl and Alt.
std::bitset<kKeys> down;

struct KeyPair {
  int toolkit;
  int virtualKey;
};

// Read in both directions. From the toolkit, Return and Enter both give VK_RETURN; on the way back
// toolkitKeyOf takes the first row that fits, so the order of rows with the same virtual key
// matters: Tab has to stand before Backtab.
constexpr KeyPair kNamedKeys[] = {
    {Qt::Key_Cancel, VK_CANCEL},     {Qt::Key_Backspace, VK_BACK}, {Qt::Key_Tab, VK_TAB},
    {Qt::Key_Backtab, VK_TAB},       {Qt::Key_Clear, VK_CLEAR},    {Qt::Key_Return, VK_RETURN},
    {Qt::Key_Enter, VK_RETURN},      {Qt::Key_Shift, VK_SHIFT},    {Qt::Key_Control, VK_CONTROL},
    {Qt::Key_Alt, VK_MENU},          {Qt::Key_AltGr, VK_MENU},     {Qt::Key_Pause, VK_PAUSE},
    {Qt::Key_CapsLock, VK_CAPITAL},  {Qt::Key_Escape, VK_ESCAPE},  {Qt::Key_PageUp, VK_PRIOR},
    {Qt::Key_PageDown, VK_NEXT},     {Qt::Key_End, VK_END},        {Qt::Key_Home, VK_HOME},
    {Qt::Key_Left, VK_LEFT},         {Qt::Key_Up, VK_UP},          {Qt::Key_Right, VK_RIGHT},
    {Qt::Key_Down, VK_DOWN},         {Qt::Key_Printer, VK_PRINT},  {Qt::Key_Execute, VK_EXECUTE},
    {Qt::Key_Print, VK_SNAPSHOT},    {Qt::Key_Insert, VK_INSERT},  {Qt::Key_Delete, VK_DELETE},
    {Qt::Key_Help, VK_HELP},         {Qt::Key_Menu, VK_APPS},      {Qt::Key_NumLock, VK_NUMLOCK},
    {Qt::Key_ScrollLock, VK_SCROLL},
};

/// The keys of the numeric pad that have a code of their own.
constexpr KeyPair kPadKeys[] = {
    {Qt::Key_Asterisk, VK_MULTIPLY}, {Qt::Key_Plus, VK_ADD},      {Qt::Key_Minus, VK_SUBTRACT},
    {Qt::Key_Period, VK_DECIMAL},    {Qt::Key_Comma, VK_DECIMAL}, {Qt::Key_Slash, VK_DIVIDE},
};

/// What a key gives alone and with Shift. Where a layout differs, the character still finds the
/// key that bears it here.
struct SignKey {
  char alone, shifted;
  int virtualKey;
};

// The row for '*' is for an asterisk typed outside the pad. On the way back toolkitKeyOf finds
// VK_MULTIPLY among the pad's keys first.
constexpr SignKey kSignKeys[] = {
    {';', ':', VK_OEM_1},     {'=', '+', VK_OEM_PLUS},   {',', '<', VK_OEM_COMMA},
    {'-', '_', VK_OEM_MINUS}, {'.', '>', VK_OEM_PERIOD}, {'/', '?', VK_OEM_2},
    {'`', '~', VK_OEM_3},     {'[', '{', VK_OEM_4},      {'\\', '|', VK_OEM_5},
    {']', '}', VK_OEM_6},     {'\'', '"', VK_OEM_7},     {'*', '*', VK_MULTIPLY},
};

/// Where the keys lie that mean the same on every layout, whatever they write with Shift.
int keyAtPlace(quint32 scanCode) {
  constexpr quint32 kDigits = 10, kMinus = 20, kComma = 59, kPeriod = 60;
  // Ten places in a row, with the zero last: scan code 10 gives '1', and 19 gives index 9, which
  // is '0'. kMinus is the first place past them.
  if (scanCode >= kDigits && scanCode < kMinus) return "1234567890"[scanCode - kDigits];
  if (scanCode == kComma) return VK_OEM_COMMA;
  if (scanCode == kPeriod) return VK_OEM_PERIOD;
  return 0;
}

/// The only letter whose place writes a sign there.
bool isGreekQ(int key, quint32 scanCode) {
  constexpr quint32 kPlaceOfQ = 24;
  return scanCode == kPlaceOfQ && (key == Qt::Key_Semicolon || key == Qt::Key_Colon);
}

/// For those whose keyboard writes Greek or Cyrillic, say.
int letterAtPlace(quint32 scanCode) {
  // Each row is a run of neighbouring scan codes, so the distance from its first is the index: 26
  // - 24 = 2 gives 'E'.
  constexpr struct {
    quint32 first;
    std::string_view letters;
  } kRows[] = {{24, "QWERTYUIOP"}, {38, "ASDFGHJKL"}, {52, "ZXCVBNM"}};
  for (const auto& [first, letters] : kRows)
    if (scanCode >= first && scanCode < first + letters.size()) return letters[scanCode - first];
  return 0;
}

/// Sees everything before any window does, also while nothing is delivered.
class Latch : public QObject {
 protected:
  // Only watches: it returns false on every path, so the event goes on to its receiver. Keys count
  // at the toolkit's window objects alone; the same key passing on to a widget is not noted again.
  bool eventFilter(QObject* at, QEvent* event) override {
    if (event->type() == QEvent::Quit) {  // the desktop is about to end the program
      tellSessionEnds();
      postQuit(0);
    }
    if (event->type() == QEvent::MouseButtonRelease && at->isWindowType()) tellDelayedLeaves();
    const bool isPress = event->type() == QEvent::KeyPress;
    if (!at->isWindowType() || (!isPress && event->type() != QEvent::KeyRelease)) return false;
    const auto* key = static_cast<QKeyEvent*>(event);
    const int virtualKey = virtualKeyOf(*key);
    // Repeats of a held key are left out, or takeKeyPress would report a new press for as long as
    // the key stays down.
    if (!virtualKey || key->isAutoRepeat()) return false;
    down[virtualKey] = isPress;
    if (isPress) pressed[virtualKey] = true;
    return false;
  }
};

}  // namespace

// Has no parent, so it belongs to the caller. Until it is installed, nothing but latchKeyPress
// fills the tables.
QObject* newKeyLatch() { return new Latch; }

// Goes from the surest sign to the weakest: pad, function keys, letters, named keys, then place,
// then the character written, and last the place of a letter. The first that fits wins, so moving
// a step changes the result on some layouts.
int virtualKeyOf(const QKeyEvent& event) {
  const int key = event.key();
  const bool onPad = event.modifiers() & Qt::KeypadModifier;
  if (onPad) {
    // A pad key that moves instead, such as Home, matches nothing in this block and is found among
    // the named keys further down.
    if (key >= Qt::Key_0 && key <= Qt::Key_9) return VK_NUMPAD0 + key - Qt::Key_0;
    for (const KeyPair& pair : kPadKeys)
      if (pair.toolkit == key) return pair.virtualKey;
  }
  if (key >= Qt::Key_F1 && key <= Qt::Key_F24) return VK_F1 + key - Qt::Key_F1;
  // Letters and the space have the same code on both sides.
  if ((key >= Qt::Key_A && key <= Qt::Key_Z) || key == Qt::Key_Space) return key;
  for (const KeyPair& pair : kNamedKeys)
    if (pair.toolkit == key) return pair.virtualKey;
  // Place goes before character because Shift changes the latter. Where Shift+2 writes a double
  // quote, the sign table would give VK_OEM_7; scan code 11 gives '2'.
  if (const int place = keyAtPlace(event.nativeScanCode())) return place;
  if (key >= Qt::Key_0 && key <= Qt::Key_9) return key;
  // Has to come before the sign table, which would turn the semicolon written there into VK_OEM_1.
  if (isGreekQ(key, event.nativeScanCode())) return 'Q';
  for (const SignKey& sign : kSignKeys)
    if (sign.alone == key || sign.shifted == key) return sign.virtualKey;
  // Reached only when neither the key nor its character is known, so a Latin layout with its
  // letters elsewhere keeps them. Gives 0 if the place is no letter's either.
  return letterAtPlace(event.nativeScanCode());
}

// Gives 0 unless the key wrote exactly one ASCII punctuation character without Ctrl, Alt or the
// pad. The test for 0x80 comes first, as std::ispunct takes no arbitrary numbers.
int signTypedBy(const QKeyEvent& event) {
  constexpr auto kOtherUse = Qt::ControlModifier | Qt::AltModifier | Qt::KeypadModifier;
  const QString text = event.text();
  const int sign = text.size() == 1 ? text[0].unicode() : 0;
  return sign < 0x80 && std::ispunct(sign) && !(event.modifiers() & kOtherUse) ? sign : 0;
}

// The way back from virtualKeyOf. `onPad` stays true only if one of the first two lookups returns;
// a key in no table comes back unchanged, which suits letters, digits and the space.
int toolkitKeyOf(int virtualKey, bool& onPad) {
  onPad = true;
  if (virtualKey >= VK_NUMPAD0 && virtualKey <= VK_NUMPAD0 + 9)
    return Qt::Key_0 + virtualKey - VK_NUMPAD0;
  for (const KeyPair& pair : kPadKeys)
    if (pair.virtualKey == virtualKey) return pair.toolkit;
  onPad = false;
  if (virtualKey >= VK_F1 && virtualKey < VK_NUMLOCK) return Qt::Key_F1 + virtualKey - VK_F1;
  for (const KeyPair& pair : kNamedKeys)
    if (pair.virtualKey == virtualKey) return pair.toolkit;
  for (const SignKey& sign : kSignKeys)
    if (sign.virtualKey == virtualKey) return sign.alone;
  return virtualKey;
}

// Turns one key event into one message in the queue. True means that the event is dealt with, even
// where no message came of it; false means that the key has no virtual key here.
bool translateKey(Window& window, QEvent* event) {
  // Taking this one says that the key is no shortcut of the toolkit's.
  if (event->type() == QEvent::ShortcutOverride) return true;
  const auto& key = *static_cast<QKeyEvent*>(event);
  const int virtualKey = virtualKeyOf(key);
  if (!virtualKey) return false;
  const bool released = event->type() == QEvent::KeyRelease;
  // A held key thus gives a row of presses and a single release at its end.
  if (released && key.isAutoRepeat()) return true;
  // A release and a press at the same moment are one key that is held.
  static quint64 lastRelease = 0;
  // The queue is asked to withdraw the release only if the times match, as with a release and a
  // press both stamped 5000. If it has none to withdraw, the press counts as a new one.
  const bool repeats =
      key.isAutoRepeat() || (!released && lastRelease && key.timestamp() == lastRelease &&
                             withdrawRelease(window.id, virtualKey));
  // A press clears it, so only the release directly before a press can be paired with it.
  lastRelease = released ? key.timestamp() : 0;
  // Alt itself counts as pressed with Alt, whatever the modifiers of its own event say.
  const bool withAlt = key.modifiers() & Qt::AltModifier || key.key() == Qt::Key_Alt;
  uint32_t data = 1 | signTypedBy(key) << kTypedSignShift;
  if (withAlt) data |= kKeyWithAlt;
  // A first press has neither flag, a repeat has this one, and a release has both.
  if (released || repeats) data |= kKeyWasDown;
  if (released) data |= kKeyReleased;
  const int number =
      released ? (withAlt ? WM_SYSKEYUP : WM_KEYUP) : (withAlt ? WM_SYSKEYDOWN : WM_KEYDOWN);
  enqueueInput(window.id, number, virtualKey, static_cast<int32_t>(data),
               heldKeys(key.modifiers(), QGuiApplication::mouseButtons()));
  return true;
}

// Only signs change with Shift here: VK_OEM_2 gives '?', but '2' stays '2'.
int shiftedCharacterOf(int virtualKey) {
  for (const SignKey& sign : kSignKeys)
    if (sign.virtualKey == virtualKey) return sign.shifted;
  return characterOf(virtualKey);
}

// ---------------------------------------------------------------- keys.h

int characterOf(int virtualKey) {
  // Letters come out as capitals, and 0 stands for a key that writes nothing.
  if ((virtualKey >= '0' && virtualKey <= '9') || (virtualKey >= 'A' && virtualKey <= 'Z'))
    return virtualKey;
  if (virtualKey >= VK_NUMPAD0 && virtualKey <= VK_NUMPAD0 + 9)
    return '0' + virtualKey - VK_NUMPAD0;
  for (const SignKey& sign : kSignKeys)
    if (sign.virtualKey == virtualKey) return sign.alone;
  // The first row that fits decides, so VK_DECIMAL gives a period and not a comma.
  for (const KeyPair& pair : kPadKeys)
    if (pair.virtualKey == virtualKey) return pair.toolkit;  // which is the character itself
  switch (virtualKey) {
    // The codes of these keys are also their ASCII control characters, or the space.
    case VK_BACK:
    case VK_TAB:
    case VK_RETURN:
    case VK_ESCAPE:
    case VK_SPACE:
      return virtualKey;
    default:
      return 0;
  }
}

// Shift, Ctrl and Alt are answered as of the current message, other keys as of now. A message
// handled late therefore still sees the modifiers it came with.
bool isKeyDown(int virtualKey) {
  if (!applicationRuns()) return false;
  const int held = currentMessage().held;
  switch (virtualKey) {
    case VK_SHIFT:
      return held & kShiftHeld;
    case VK_CONTROL:
      return held & kCtrlHeld;
    case VK_MENU:
      return held & kAltHeld;
    default:
      return down[virtualKey & (kKeys - 1)];
  }
}

// Asking clears the mark, so one press is reported once, even if the key has long been released.
bool takeKeyPress(int virtualKey) {
  const bool was = pressed[virtualKey & (kKeys - 1)];
  pressed[virtualKey & (kKeys - 1)] = false;
  return was;
}

// Marks a press without marking the key as held.
void latchKeyPress(int virtualKey) { pressed[virtualKey & (kKeys - 1)] = true; }

// For long work to call as often as it likes: the request to end is looked at on each call while
// the application runs, drawing and listening only after a pause of 20.
void pollKeys() {
  constexpr int64_t kBetween = 20;
  static int64_t last = 0;
  if (!applicationRuns()) return;
  endIfAsked();
  const int64_t now = milliseconds();
  if (now - last < kBetween) return;
  showDrawings();
  listenToToolkit();
  last = milliseconds();  // showing may have taken a while
}

}  // namespace platform
