/*
 * Writes to the status line of a design window and reads back what it shows, as text in
 * window.status or as the colour of a pixel in the bar. Some tests put the text in by the UStatus
 * calls; others change the board or the window record and let UiUpdateStatus compose the line.
 * Both work on the window that Ui points at, which the fixture sets before each test.
 */
#include "editor/shell/frame/status.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

#include "editor/shell/commands.h"
#include "support/child.h"
#include "support/windows.h"
#include "zibdb.h"

using namespace platform;

namespace {

class Status : public testing::Test {
 protected:
  // The members are built before this body runs, so window.record is there to be pointed at.
  Status() {
    StatusInit();
    Ui = &window.record;
  }

  /// The middle of the line along the bottom, where only the bar changes the colour.
  Colour colourAt(int percent) {
    for (WindowId const child : childrenOf(ApplicWindow)) {
      if (className(child) != "ZibInfo") continue;
      const Rect area = clientRect(child);
      return surfaceOf(child).pixelAt(area.width() * percent / 100, area.height() - 4);
    }
    return 0;
  }

  Board board;
  TestFrame frame;
  TestWindow window{kDesignWindow};
};

}  // namespace

TEST_F(Status, TakesPromptsAndTextsOfAnyLength) {
  const std::string prefix(2000, 'P'), text(3000, 't');
  UStatusSetPrefix(prefix.c_str());
  UStatusText(text.c_str());
  // The prompt alone fills the 255 characters that are kept, so nothing of the text gets in.
  EXPECT_EQ(std::string(window.status), std::string(255, 'P'));
  UStatusSetPrefix("Width 10");
  UStatusText("Pick a corner");
  EXPECT_STREQ(window.status, "Width 10  Pick a corner");
}

TEST_F(Status, AHeldTextGivesWayAfterAMoment) {
  UStatusTextHold("Nothing is selected.");
  UStatusText("[1,2]");
  EXPECT_STREQ(window.status, "Nothing is selected.");
  std::this_thread::sleep_for(std::chrono::milliseconds(1510));
  UStatusText("[1,2]");
  EXPECT_STREQ(window.status, "[1,2]");
}

/// On a large board a command has much to do after it has told why it refuses.
TEST_F(Status, AHeldTextStaysForAMomentAfterTheWork) {
  constexpr std::chrono::milliseconds kMoment{1510};
  const auto shownAfter = [&](std::chrono::milliseconds pause) {
    std::this_thread::sleep_for(pause);
    UiUpdateStatus();
    return std::string(window.status);
  };
  UStatusTextHold("Nothing is selected.");
  // The first pause stands for the work after the refusal. It is longer than the moment, yet the
  // text must still be there, and the next moment counts from when the work is over.
  EXPECT_EQ(shownAfter(kMoment), "Nothing is selected.");
  showChangedPrompt();
  EXPECT_EQ(shownAfter({}), "Nothing is selected.");
  EXPECT_NE(shownAfter(kMoment), "Nothing is selected.");
}

TEST_F(Status, TheBarGrowsWithTheWork) {
  constexpr Colour kGreen = rgb(0, 0x7F, 0);
  UStatusSetRange(200);
  const Colour without = colourAt(25);
  UStatusSetPos(100);
  // 100 of 200 fills half of the bar, so it is green at a quarter and not yet at three quarters.
  EXPECT_EQ(colourAt(25), kGreen);
  EXPECT_EQ(colourAt(75), without);
  UStatusSetPos(200);
  EXPECT_EQ(colourAt(99), kGreen);
  EXPECT_NE(fatalError([] { UStatusSetPos(201); }), "");
  UStatusEndRange();
  EXPECT_EQ(colourAt(25), without);
}

TEST_F(Status, TellsCoordinatesFromTheDatumAndTheMoveOfWhatIsEdited) {
  const int part = board.component("U1", {1000, 2000}).pad({100, 0});
  dbView header = boardHeader();
  header.datumX = 3 * header.resolution;
  DbPut(&header);
  window.record.snappedX = 5 * header.resolution;
  UiUpdateStatus();
  // The place 5 less the datum 3 gives 2.
  EXPECT_NE(std::string(window.status).find("[2,0]"), std::string::npos) << window.status;

  DbComp component;
  CompGet(part, &component);
  AltPush();
  AltPut(kKindComponent, part, 0, &component);
  window.record.movedX = 3 * header.resolution;
  window.record.movedY = -4 * header.resolution;
  UiUpdateStatus();
  // 3 and -4 make the distance 5, the root of 9 + 16.
  EXPECT_NE(std::string(window.status).find("3, -4  Distance 5"), std::string::npos)
      << window.status;
  AltPop(0);
}

TEST_F(Status, ThePlaceWindowTellsTheLengthOfAllConnections) {
  // One inch in base units, so pads three of them apart must read 3.00.
  const int inch = static_cast<int>(1 / boardHeader().baseUnitInches);
  const int u1 = board.component("U1", {0, 0}).pad({0, 0});
  const int u2 = board.component("U2", {3 * inch, 0}).pad({0, 0});
  board.connect({u1, 1}, {u2, 1});
  window.record.kind = kPlaceWindow;
  UiUpdateStatus();
  EXPECT_NE(std::string(window.status).find("Connections 3.00"), std::string::npos)
      << window.status;
}
