// Who has changed nothing finds the edit before it under Undo, whatever was in hand.
#include "platform/keys.h"
#include "support/person.h"
#include "support/stored_board.h"
#include "zibdb/corners.h"
#include "zibdb/last_edit.h"

using namespace person;

namespace {

// The pad's place is read from the board at the time of the call, so it follows a part that has
// been moved.
Point padOf(const char* part, int pad = 1) {
  DbSymPad found;
  SymGetPadIdx(CompFind(part), pad, &found);
  return inMils({found.x, found.y});
}

/// In the middle of the longest segment.
Point someTrack() {
  Point middle{};
  int longest = 0;
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    for (const DbCrn& corner : segmentsOf(*ConnGetPtr(id))) {
      // A segment is given by the corner it starts from, and its end is the corner stored right
      // after it.
      const DbCrn& end = (&corner)[1];
      const int length = DistPointPoint(corner.x, corner.y, end.x, end.y);
      // Segments on layer 0 do not count, and of two equally long ones the first is kept.
      if (corner.layer == 0 || length <= longest) continue;
      longest = length;
      middle = inMils({(corner.x + end.x) / 2, (corner.y + end.y) / 2});
    }
  }
  return middle;
}

void pickPart() { choose(kComponentTool), click(padOf("R9")); }
void pickText() {
  choose(kTextTool);
  DbText text;
  // Steps over the texts that belong to a part until it meets one with owner 0, so the board must
  // hold such a text.
  int id = 0;
  do TextGet(++id, &text);
  while (text.owner != 0);
  // Without a hit there would be nothing to confirm, and the act would pass for no reason.
  click(inMils({text.x, text.y}));
  ASSERT_GT(AltGetDepth(), 0);
}
void pickTrack(int tool) { choose(tool), click(someTrack()); }

struct Act {
  const char* name;
  void (*act)();
};

constexpr Act kActs[] = {
    {"a part is clicked twice", [] { pickPart(), click(padOf("R9")); }},
    {"a part is clicked, then Escape", [] { pickPart(), press(platform::VK_ESCAPE); }},
    {"a box is drawn around parts, then Escape",
     [] {
       choose(kComponentTool), drag({2050, 500}, {2500, 1100});
       ASSERT_GT(AltGetDepth(), 0);
       press(platform::VK_ESCAPE);
     }},
    {"the properties of a part are confirmed",
     [] { pickPart(), script::dialog(kOk), choose(cmd::kProperties); }},
    {"a part is swapped with itself", [] { pickPart(), choose(cmd::kSwap), click(padOf("R9")); }},
    {"a part is turned all the way round",
     [] {
       pickPart();
       // Four quarter turns bring the part back to where it began.
       for (int turn = 0; turn < 4; ++turn) choose(cmd::kRotate);
       click(padOf("R9"));
     }},
    {"the dialog of a text is confirmed",
     [] { pickText(), script::dialog(kOk), choose(cmd::kProperties), press(platform::VK_ESCAPE); }},
    {"a finished track is finished",
     [] { choose(kRouteTool), pointAt(someTrack()), press('F'), press(platform::VK_ESCAPE); }},
    {"a track is slid nowhere",
     [] { pickTrack(cmd::kStartSegmentEditing), click(someTrack()), press(platform::VK_ESCAPE); }},
};

class Unchanged : public AtTheDemo {};

TEST_F(Unchanged, LeavesTheLastEditToBeUndone) {
  // Zero stands for the design window as it is. The other two commands switch a window on, and the
  // same command at the end of the round switches it off.
  for (const int window : {0, +cmd::kOnlineChecks, +cmd::kPlaceMode}) {
    if (window) choose(window);
    // Moving R2 by 100 mils is the edit that must stay the last one.
    choose(kComponentTool), click(padOf("R2"));
    click({padOf("R2").x + 100, padOf("R2").y + 100});
    const StoredBoard board;
    for (const Act& act : kActs) {
      const unsigned edit = numberOfLastEdit();
      act.act();
      EXPECT_EQ(AltGetDepth(), 0) << act.name;
      // The board is compared with its state before the first act, so a change that one act leaves
      // behind also shows in those after it.
      EXPECT_EQ(StoredBoard().changesSince(board), "") << act.name << ", in window " << Ui->kind;
      EXPECT_EQ(numberOfLastEdit(), edit) << act.name << ", in window " << Ui->kind;
    }
    if (window) choose(window);
  }
}

}  // namespace
