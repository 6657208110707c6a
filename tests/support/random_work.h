// A person who clicks, drags and gives commands at random, in the whole editor, on a routed board.
//
// Whatever is done, the editor lives, one Undo gives the board before the last edit, what changes
// nothing costs no Undo, pins stay in their nets, letting go leaves no level open, and what is
// saved loads again. A tool or a mode joins by describing itself as a Trade, in the test program of
// its own subsystem:
//
//   class Tracks : public RandomWork {};
//   TEST_P(Tracks, AreRoutedByHand) { work({{cmd::kDefaultRouting}, {cmd::kAddVia, cmd::kFinish}});
//   } INSTANTIATE_TEST_SUITE_P(AtRandom, Tracks, everyWorkplace(), nameOfWorkplace);
//
// Half of the commands that stand in the menu bar or the toolbar are given there ("up:"), all
// others with the pointer in place.
//
// WORK_SEED and WORK_RUNS in the environment give other and longer work, WORK_BOARD another board
// (a path; also a template, which is an empty one), WORK_METRIC a workspace in millimetres;
// WORK_ALOUD prints it.
#pragma once

#include <functional>
#include <iostream>
#include <random>

#include "editor/base/preferences.h"
#include "editor/routing/hand.h"
#include "editor/sheets/sheet.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/windows.h"
#include "support/conflicts.h"
#include "support/editor_run.h"
#include "support/menu_bar.h"
#include "support/routed_board.h"
#include "support/stored_board.h"
#include "zibdb/last_edit.h"

/// What a person does to any record in its sheet.
struct SheetEdit {
  int sheet, kind, command;
  std::string steps;       ///< in the dialog that opens; a # becomes an even number below 200
  int sub = kWholeRecord;  ///< of the row, where a record has several
};

struct Trade {
  std::vector<int> tools;     ///< commands; each run begins with one of them
  std::vector<int> commands;  ///< given between the clicks, beside Escape, Undo and the zooms
  bool changesNets = false;   ///< else only cmd::kDelete may take pins out, and nothing adds any
  std::function<void()> judge = {};  ///< what else must hold after every step
  /// With online checks no step brings copper of two nets too close, or opens a joint, unless it
  /// asks or marks the place.
  bool keepsSpacings = false;
  /// Commands whose changes to a running mode join its last edit, or which store what rests there
  /// before an edit of their own.
  std::vector<int> tidying = {};
  std::vector<SheetEdit> sheets = {};
};

struct Workplace {
  const char* name;
  bool isFromOutside;  ///< else the demo board
  int windowKind;
};

inline auto everyWorkplace() {
  return testing::Values(
      Workplace{"Demo", false, kDesignWindow}, Workplace{"DemoWithChecks", false, kRouteWindow},
      Workplace{"DemoPlacing", false, kPlaceWindow}, Workplace{"Outside", true, kDesignWindow},
      Workplace{"OutsideWithChecks", true, kRouteWindow});
}
inline std::string nameOfWorkplace(const testing::TestParamInfo<Workplace>& info) {
  return info.param.name;
}
inline void PrintTo(const Workplace& place, std::ostream* out) { *out << place.name; }

class RandomWork : public testing::TestWithParam<Workplace> {
 protected:
  void SetUp() override {
    makeBoard("worked.ZIB");
    startEditor("worked");
    prefs.userClass = 1;  // a beep in place of a box that stays for a while
    prefs.autoPan = 0;
    platform::script::settle();
    if (Ui->kind != GetParam().windowKind)
      give(GetParam().windowKind == kPlaceWindow ? cmd::kPlaceMode : cmd::kOnlineChecks);
    if (std::getenv("WORK_METRIC")) {
      platform::script::dialog("click 57982, click 31340");
      platform::script::dialog("click 61404, click 31340");
      give(cmd::kSystemSettings);
    }
    ASSERT_EQ(Ui->kind, GetParam().windowKind);
  }
  void TearDown() override { platform::script::end(); }

  void work(const Trade& trade, int runs = 6) {
    constexpr int kSteps = 10;
    dice_.seed(numberIn("WORK_SEED", 1) + GetParam().windowKind);
    ways_.seed(numberIn("WORK_SEED", 1));
    runs = numberIn("WORK_RUNS", runs);
    if (trade.keepsSpacings) known_ = conflictsOfBoard();
    for (int run = 0; run < runs && !HasFailure(); ++run) {
      story_ = "run " + std::to_string(run) + ":";
      give(cmd::kZoomAll), give(trade.tools[run % trade.tools.size()]);
      earlier_.assign(1, {});
      lastEdit_ = numberOfLastEdit();
      for (int step = 0; step < kSteps && !HasFailure(); ++step)
        watch(trade, [&] { return anyStep(trade); });
      for (int again = 0; again < 3; ++again)  // a zoom, an outline, the block that it becomes
        watch(trade, [&] { return give(IDM_LET_GO); });
      EXPECT_EQ(AltGetDepth(), 0) << story_;
    }
    if (!HasFailure()) expectToLoadAgain();
  }

  int undone = 0;  ///< how many edits were taken back and compared

 private:
  static int numberIn(const char* variable, int otherwise) {
    return std::getenv(variable) ? std::atoi(std::getenv(variable)) : otherwise;
  }

  static void makeBoard(const std::string& path) {
    const char* const other = std::getenv("WORK_BOARD");
    if (GetParam().isFromOutside && !other) {
      const RoutedBoard board;
      ASSERT_EQ(DbSave(path.c_str(), 0), 1);
    } else {
      std::ofstream(path, std::ios::binary)
          << contentOf(other ? other : platform::installationFolder() + "/demo.ZIB");
    }
  }

  // ---------------------------------------------------------------- the person

  int any(size_t count) { return int(dice_() % count); }

  void tell(const std::string& step) {
    story_ += step;
    if (std::getenv("WORK_ALOUD")) std::cerr << step;
  }

  int give(int command) {
    const bool goesUp = person::isInBars(command) && ways_() % 2;
    const person::WayToBars way(goesUp);
    tell((goesUp ? " up:" : " ") + std::to_string(command));
    send(command);
    platform::script::settle();
    while (Mode.busy) Mode.busy();  // a batch
    platform::script::settle();
    return command;
  }

  template <class Record>
  Point anywhereOn(const Record& outline) {
    const int at = any(std::max(outline.cornerCount - 1, 1));
    const DbCrn &a = outline.corner[at], &b = outline.corner[at + 1];
    return any(2) || outline.cornerCount < 2 ? placeOf(a) : Point{(a.x + b.x) / 2, (a.y + b.y) / 2};
  }

  /// Mostly where something lies: a pad, a track, an outline, a text.
  Point anyPlace() {
    const dbView& header = boardHeader();
    const int what = any(8);
    if (what < 5 && header.connectionCount > 0) {
      const DbConn& connection = *ConnGetPtr(1 + any(header.connectionCount));
      return what < 3 ? placeOf(connection.corner[0]) : anywhereOn(connection);
    }
    if (what == 5 && header.obstacleCount > 0) {
      const int id = any(2) ? int{header.obstacleCount} : ObsBoardFirst();
      if (id != 0) return anywhereOn(*ObsGetPtr(id));
    }
    if (what == 6 && header.textCount > 0) {
      DbText text;
      TextGet(1 + any(header.textCount), &text);
      const DbComp owner = text.owner < 0 ? *CompGetPtr(-text.owner) : DbComp{};
      return moved({owner.x, owner.y}, turned({text.x, text.y}, owner.rotation));
    }
    return {header.viewLeft + any(header.viewWidth), header.viewBottom + any(header.viewHeight)};
  }

  platform::Point anyPixel() {
    const Point place = anyPlace();
    const platform::Rect view = platform::clientRect(activeWindow());
    ViewDcPrepare(1);
    const platform::Point pixel{std::clamp(ViewPixelX(place.x), 1, view.right - 2),
                                std::clamp(ViewPixelY(place.y), 1, view.bottom - 2)};
    tell(" (" + std::to_string(place.x) + "," + std::to_string(place.y) + ")");
    platform::script::moveMouse(activeWindow(), pixel);
    platform::script::settle();
    return pixel;
  }

  int inSheet(const SheetEdit& edit) {
    if (AltGetDepth() > 0 || holdsConnection()) return give(IDM_LET_GO);
    give(edit.sheet);
    const int count = recordCount(edit.kind);
    if (count > 0) {
      const int row = 1 + any(count);
      std::string steps = edit.steps;
      for (size_t at; (at = steps.find('#')) != steps.npos;)
        steps.replace(at, 1, std::to_string(2 * any(100)));
      tell(" row " + std::to_string(row) + " " + steps);
      selectRows({{row, edit.sub}}, -1);
      platform::script::begin();  // steps that no dialog wanted are for no other
      boxesSeen_ = 0;
      platform::script::dialog(steps);
      give(edit.command);
    }
    give(kDesignWindow);
    return edit.command;
  }

  /// The command that was given, 0 for the mouse.
  int anyStep(const Trade& trade) {
    using namespace platform;
    constexpr int kAlways[] = {IDM_LET_GO, cmd::kUndo, cmd::kZoomIn, cmd::kZoomAll, cmd::kRedraw};
    if (!trade.sheets.empty() && any(2)) return inSheet(trade.sheets[any(trade.sheets.size())]);
    const int what = any(16);
    if (what == 0) return give(kAlways[any(std::size(kAlways))]);
    if (what < 6 && !trade.commands.empty())
      return give(trade.commands[any(trade.commands.size())]);
    const platform::Point at = anyPixel();
    if (what == 6) {
      tell("key");
      script::pressKey(activeWindow(), any(2) ? VK_SPACE : VK_RIGHT);
    } else if (what < 9) {
      tell("drag");
      script::pressButton(activeWindow(), at);
      script::releaseButton(activeWindow(), anyPixel());
    } else {
      tell(what == 9 ? "shift" : "click");
      script::click(activeWindow(), at, script::Button::Left, what == 9 ? script::kShift : 0);
    }
    script::settle();
    return 0;
  }

  // ---------------------------------------------------------------- what must hold

  static bool isRepairDue() { return boardHeader().flags & kPendingReconnect; }

  template <class Step>
  void watch(const Trade& trade, Step step) {
    const std::set<std::string> pins = pinsInNets();
    const bool wasRepairDue = isRepairDue();
    const bool wasInMode = Mode.choice != nullptr;
    const bool wasRouting = holdsConnection();  // also by a click that its tool had no use for
    const bool wasChecked = Ui->kind == kRouteWindow;
    const int command = step();
    // A due repair traces all nets anew, also when Undo reads a file. That is no edit of this step.
    const bool repairs = wasRepairDue && (!isRepairDue() || command == cmd::kMinimiseConnections);
    if (!trade.changesNets && command != cmd::kUndo) expectPins(pins, command == cmd::kDelete);
    if (trade.keepsSpacings && AltGetDepth() == 0) expectNoNewConflicts(wasChecked);
    if (trade.judge) {
      SCOPED_TRACE(story_);
      trade.judge();
    }
    const StoredBoard now;
    if (AltGetDepth() > 0) {
      if (wasRouting) {  // who leaves a route for another tool tidies its net
        earlier_.clear();
        lastEdit_ = numberOfLastEdit();
      }
      // Parts that rested are stored, but the board is never seen without the copy of them.
      const bool storesOnTheWay =
          command == cmd::kNewItem && Ui->tool == kComponentTool && numberOfLastEdit() != lastEdit_;
      if (storesOnTheWay) earlier_.assign(3, now), lastEdit_ = numberOfLastEdit();
      if (earlier_.empty() || now != earlier_.back()) earlier_.push_back(now);
      return;
    }
    // A sheet changes what StoredBoard does not tell: the rules of a layer, the via of a net.
    if (now == earlier_.front() && command != cmd::kUndo && trade.sheets.empty()) {
      EXPECT_EQ(numberOfLastEdit(), lastEdit_) << "an Undo for no change, " << story_;
    }
    // Undo ends a mode, so only half of the edits that leave one running are taken back.
    const bool isEdit = now != earlier_.front() && command != cmd::kUndo && earlier_.size() <= 2;
    const bool tidies = (wasRouting && command == IDM_LET_GO) ||
                        (wasInMode && std::ranges::count(trade.tidying, command));
    const bool onlyLooks = command == cmd::kPlaceMode || command == cmd::kOnlineChecks;
    if (onlyLooks && !wasInMode && !repairs) {
      EXPECT_EQ(now.changesSince(earlier_.front()), "") << "by looking, " << story_;
    }
    if (isEdit && !repairs && !tidies && (!Mode.choice || any(2))) expectOneUndo(now);
    earlier_.assign(1, {});
    lastEdit_ = numberOfLastEdit();
  }

  void expectPins(const std::set<std::string>& before, bool mayLose) {
    const std::set<std::string> now = pinsInNets();
    for (const std::string& pin : now) EXPECT_TRUE(before.contains(pin)) << pin << ", " << story_;
    for (const std::string& pin : before)
      EXPECT_TRUE(mayLose || now.contains(pin)) << pin << " is lost, " << story_;
  }

  /// One may come only without checks, where the person was asked about it or sees a marker, or
  /// with an Undo of its cure.
  void expectNoNewConflicts(bool wasChecked) {
    const auto& boxes = platform::script::boxes();
    const bool wasAsked = std::any_of(boxes.begin() + boxesSeen_, boxes.end(), [](const auto& box) {
      return box.buttons == platform::Buttons::YesNo;
    });
    boxesSeen_ = boxes.size();
    const bool isExcused = wasAsked || !wasChecked;
    const Conflicts marked = markedConflicts();
    for (const auto& conflict : conflictsOfBoard())
      EXPECT_TRUE(!known_.insert(conflict).second || isExcused || marked.contains(conflict))
          << conflict.first << " and " << conflict.second << ", " << story_;
  }

  void expectOneUndo(const StoredBoard& after) {
    const bool isInMode = Mode.choice != nullptr;  // there a second Undo may go further back
    give(cmd::kUndo);
    const StoredBoard back;
    if (back != earlier_.back()) {
      EXPECT_EQ(back.changesSince(earlier_.front()), "")
          << story_ << "\nwhere the edit was" << after.changesSince(earlier_.front());
    }
    ++undone;
    if (isInMode) return;
    give(cmd::kUndo);
    EXPECT_EQ(StoredBoard().changesSince(after), "") << "undoing the Undo, " << story_;
  }

  static void expectToLoadAgain() {
    const std::set<std::string> pins = pinsInNets();
    const int obstacles = boardHeader().obstacleCount, texts = boardHeader().textCount;
    ASSERT_EQ(DbSave("again.ZIB", 0), 1);
    const int active = GetActiveDatabase();
    ASSERT_EQ(DbLoadExtended("again.ZIB", 0), 1);
    EXPECT_EQ(pinsInNets(), pins);
    EXPECT_EQ(boardHeader().obstacleCount, obstacles);
    EXPECT_EQ(boardHeader().textCount, texts);
    SetActiveDatabase(active);
  }

  std::mt19937 dice_;
  std::mt19937 ways_;  ///< of its own, so that a seed means the same work whichever way it is given
  Conflicts known_;    ///< also those that have gone: an Undo may bring them back
  size_t boxesSeen_ = 0;
  std::string story_;  ///< of the run, for the report of a failure
  /// The board when no edit was open last, and as copies have changed it during the open one.
  std::vector<StoredBoard> earlier_;
  unsigned lastEdit_ = 0;  ///< when no edit was open last
};
