// A person at the editor's menus, keys, mouse and dialogs. Places are mils from the datum, whatever
// the board counts in, unless `mil` says otherwise.
#pragma once

#include "editor/base/meanwhile.h"
#include "editor/base/preferences.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/library/library_manager.h"
#include "editor/views/views.h"
#include "platform/dialogs.h"
#include "support/editor_run.h"
#include "support/menu_bar.h"
#include "zibdb/lengths.h"

namespace person {

namespace script = platform::script;

inline const std::string kOk = "click 31340";

enum Field {
  kFootprintName = 1020,
  kMetric = 1025,
  kReference = 57408,
  kFootprint = 57423,
  kObstacleKind = 62511,
  kObstacleLayer = 62537,
  kObstacleNet = 62543,
  kObstacleWidth = 62599,
  kNetName = 63341,
};

inline std::string set(int field, const std::string& text) {
  return "set " + std::to_string(field) + " " + text + ", ";
}
inline std::string click(int control) { return "click " + std::to_string(control) + ", "; }

/// Until the editor has nothing left to do.
inline void rest() {
  script::settle();
  while (Mode.busy) platform::sendMessage(activeWindow(), platform::WM_COMMAND, IDM_IDLE);
  send(IDM_IDLE);
  script::settle();
}

inline bool isHandNeeded = false;  ///< for `choose` to reach the menu bar or the toolbar

inline void choose(int command) {
  const WayToBars way(isHandNeeded && needsBars(command));
  send(command), rest();
}
/// In the popup that the right button opens at the pointer.
inline void chooseInPlace(int command) {
  script::menuChoice(command);
  script::click(activeWindow(), pixelOfHand(), script::Button::Right), rest();
}
inline void press(int key, int modifiers = script::kNone) {
  script::pressKey(activeWindow(), key, modifiers), rest();
}
inline void pressInManager(int button) {
  platform::sendMessage(LibManWindow(), platform::WM_COMMAND, button | platform::kClicked << 16);
  rest();
}

inline double mil = 0.001;  ///< inches

inline Point onBoard(Point mils) {
  return {boardHeader().datumX + lengthOfInches(mils.x * mil),
          boardHeader().datumY + lengthOfInches(mils.y * mil)};
}
inline Point inMils(Point at) {
  const double length = mil / boardHeader().baseUnitInches;
  return {rounded((at.x - boardHeader().datumX) / length),
          rounded((at.y - boardHeader().datumY) / length)};
}

inline platform::Point pixelOf(Point place) {
  ViewDcPrepare(1);
  const Point at = onBoard(place);
  const platform::Point pixel = {ViewPixelX(at.x), ViewPixelY(at.y)};
  const platform::Rect view = platform::clientRect(activeWindow());
  EXPECT_TRUE(pixel.x >= 0 && pixel.x < view.right && pixel.y >= 0 && pixel.y < view.bottom)
      << place.x << "," << place.y << " is out of sight";
  return pixel;
}

inline void pointAt(Point place) {
  script::moveMouse(activeWindow(), pixelOf(place)), script::settle();
}
inline void click(Point place) {
  pointAt(place);
  script::click(activeWindow(), pixelOf(place)), script::settle();
}
inline void drag(Point from, Point to) {
  pointAt(from);
  script::pressButton(activeWindow(), pixelOf(from));
  script::moveMouse(activeWindow(), pixelOf(to));
  script::releaseButton(activeWindow(), pixelOf(to)), rest();
}

inline void chooseInMenuBar(int command, const std::string& inDialog = "") {
  if (!inDialog.empty()) script::dialog(inDialog);
  goToMenuBar(), send(command), rest(), moveHand(kBelowMenu);
}

inline void drawBox(Point from, Point to) { choose(cmd::kNewObstacle), drag(from, to); }

inline void changeObstacleAt(Point place, const std::string& fields) {
  script::dialog(fields + kOk);
  pointAt(place);
  script::doubleClick(activeWindow(), pixelOf(place)), rest();
}

inline std::string lastBox() { return script::boxes().empty() ? "" : script::boxes().back().text; }

/// An editor with the demo, whose view only the person moves.
class AtTheDemo : public testing::Test {
 protected:
  void SetUp() override {
    std::filesystem::copy_file(platform::installationFolder() + "/demo.ZIB", "b.ZIB");
    startEditor("b");
    prefs.autoPan = 0;
    rest();
  }
  ~AtTheDemo() override { script::end(); }
};

/// The same, where the hand goes up for what stands in the menu bar or the toolbar and has no key.
class ByHandAtTheDemo : public AtTheDemo {
  const Meanwhile<bool> goesUp{isHandNeeded, true};
};

}  // namespace person
