// A person made of text, for tests.
//
// Once a script has begun, no box or dialog waits for anybody: boxes are recorded and answered,
// dialogs are driven by their controls' ids, and whatever has no answer is left by its way out.
#pragma once

#include <string>
#include <vector>

#include "platform/boxes.h"
#include "platform/keys.h"

namespace platform::script {

void begin();  ///< forgets what was recorded and planned before
void end();

struct ShownBox {
  Icon icon;
  Buttons buttons;
  std::string caption;
  std::string text;
  Answer answer;
};

/// Answers the next box that has none yet; at later ones the person presses Enter.
void answer(Answer);
const std::vector<ShownBox>& boxes();

/// What to do in the next dialog that opens: steps divided by commas, each done as a person would
/// and followed by all that comes of it.
///   set ID TEXT   types into an edit field or combo box, chooses an entry, checks (0, 1, 2)
///   click ID      presses a button
///   choose ID N   chooses entry N, from 1
///   scroll ID N   moves a scroll bar there
///   focus ID      goes to a control
///   see ID        records the control's text
///   key NAME      Enter, Escape, Tab, F1
/// A comma within a text is written \,.
void dialog(std::string steps);
const std::vector<std::string>& seen();     ///< what `see` recorded
const std::vector<std::string>& dialogs();  ///< titles of the dialogs that opened
const std::vector<std::string>& faults();   ///< steps that could not be done

/// The answer of the next file, colour, font or print question; without one it is cancelled. An
/// empty name takes the one that is offered.
void files(std::vector<std::string> names, int type = 1);
void colour(Colour);
void menuChoice(int id);  ///< of the next menu that opens

// Input, as it arrives from the desktop.
enum Modifiers { kNone = 0, kShift = 1, kCtrl = 2, kAlt = 4 };
void pressKey(WindowId, int virtualKey, int modifiers = kNone);  ///< and releases it
void holdKey(WindowId, int virtualKey, int repeats);             ///< without releasing it
void releaseKey(WindowId, int virtualKey);
void moveMouse(WindowId, Point, int modifiers = kNone);
enum class Button { Left, Middle, Right };
void pressButton(WindowId, Point, Button = Button::Left, int modifiers = kNone);
void releaseButton(WindowId, Point, Button = Button::Left, int modifiers = kNone);
void click(WindowId, Point, Button = Button::Left, int modifiers = kNone);
void doubleClick(WindowId, Point, Button = Button::Left, int modifiers = kNone);

/// Handles all that waits, paints and due timers included.
void settle();

}  // namespace platform::script
