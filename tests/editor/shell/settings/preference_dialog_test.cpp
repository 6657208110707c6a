// The boxes for the modes in which the drawing works: they tell what it does, whichever window is
// in front.
#include "messages/shell.h"
#include "support/child.h"
#include "support/person.h"
#include "zibdb/settings.h"

using namespace person;
using namespace texts::preference_dialog;

namespace {

struct Modes {
  bool checks, reconnects;
  bool operator==(const Modes&) const = default;
};
// GoogleTest finds this by its name and the type's namespace, and uses it for failed comparisons
// and for PrintToString.
void PrintTo(const Modes& modes, std::ostream* out) {
  *out << (modes.checks ? "checks" : "no checks") << (modes.reconnects ? ", reconnects" : "");
}
// All four combinations. Taken as start and as goal they give 16 changes for each window in front.
constexpr Modes kAll[] = {{false, false}, {true, false}, {false, true}, {true, true}};

Modes now() {
  // Whether placing reconnects is not kept as a flag here but read from the kind of the drawing's
  // window. That window must therefore be open.
  return {areChecksOnline(), WinBlockOf(windowOfKind(kDesignWindow))->record.kind == kPlaceWindow};
}

Modes saved() {
  const auto isOn = [](const char* key) {
    char value[20];
    UGetProfileString("PREFERENCES", key, value, sizeof value);
    // Only the text "1" counts as on.
    return std::string(value) == "1";
  };
  return {isOn("ACTIVATE_ON_LINE_DRC"), isOn("INSTANTANEOUS_RECONN_MODE")};
}

void save(Modes modes) {
  // Writes the settings without the dialog, for sessions that begin later.
  changePreferences("PREFERENCES", {{"ACTIVATE_ON_LINE_DRC", modes.checks ? "1" : "0"},
                                    {"INSTANTANEOUS_RECONN_MODE", modes.reconnects ? "1" : "0"}});
}

std::string check(int box, bool on) { return set(box, on ? "1" : "0"); }

/// The checks can be changed only while placing does not reconnect.
std::string boxes(Modes modes) {
  // Reconnecting is switched off first to free the box of the checks, and gets its own value last.
  // For no checks with reconnecting the steps are 0, 0, 1.
  return check(kReconnect, false) + check(kOnlineCheck, modes.checks) +
         check(kReconnect, modes.reconnects);
}

void choosePreferences(const std::string& steps) {
  // The steps are laid ready first, because the command opens the dialog that uses them up.
  script::dialog(steps), choose(cmd::kPreferences);
}

using ModesOfTheDrawing = AtTheDemo;

}  // namespace

TEST_F(ModesOfTheDrawing, FollowTheirBoxesWhateverIsInFront) {
  for (const int front : {int{kNetSheet}, int{kDensityWindow}, int{kDesignWindow}})
    for (const Modes from : kAll)
      for (const Modes to : kAll) {
        SCOPED_TRACE(testing::Message() << LangStr(front) << ": " << testing::PrintToString(from)
                                        << " -> " << testing::PrintToString(to));
        // The starting modes are set before the window is chosen, since a change of modes would
        // bring the drawing to the front again.
        choosePreferences(boxes(from) + kOk), choose(front);
        void* const before = activeWindow();
        choosePreferences(boxes(to) + click(kSaveDefaults) + kOk);
        EXPECT_EQ(now(), to);
        EXPECT_EQ(saved(), to);
        // A change of modes brings the drawing forward. OK without a change leaves the window that
        // was active.
        EXPECT_EQ(activeWindow(), from == to ? before : windowOfKind(kDesignWindow));
      }
  // Each step must have found a box that it could change.
  EXPECT_EQ(script::faults(), std::vector<std::string>{});
}

// It could not come to the front without closing the manager.
TEST_F(ModesOfTheDrawing, StayWhileTheLibraryManagerIsOpen) {
  choosePreferences(check(kOnlineCheck, true) + kOk);
  choose(kLibraryWindow);
  choosePreferences(check(kOnlineCheck, false) + check(kReconnect, true) + click(kSaveDefaults) +
                    kOk);
  // Each of the two boxes refuses its step, which makes two faults. Saving and OK still work, so
  // the modes set before are what is written.
  EXPECT_EQ(script::faults().size(), 2) << "the boxes are not grey";
  EXPECT_TRUE(LibManIsOpen());
  EXPECT_EQ(now(), (Modes{true, false}));
  EXPECT_EQ(saved(), (Modes{true, false}));
}

TEST(ModesOfTheNextDrawing, StayAsTheyWereSavedWhereOnlyLibrariesAreEdited) {
  save({true, false}), startEditor("-l"), rest();
  // With no drawing there is nothing to read the modes from, so saving has to keep those in the
  // settings.
  ASSERT_EQ(windowOfKind(kDesignWindow), nullptr);
  choosePreferences(click(kSaveDefaults) + kOk);
  EXPECT_EQ(saved(), (Modes{true, false}));
  script::end();
}

// The box of the routing map needs the map, which the window has only with the checks.
TEST_F(ModesOfTheDrawing, AreNotThoseThatACommandBorrows) {
  press('B');
  ASSERT_EQ(Ui->kind, kRouteWindow);
  choosePreferences(click(kSaveDefaults) + kOk);
  // Both modes are still off in the settings, although the key has put the window into another
  // kind.
  EXPECT_EQ(saved(), (Modes{false, false}));
  choosePreferences(boxes({true, false}) + kOk);
  EXPECT_EQ(now(), (Modes{true, false}));
}

// Placing that reconnects begins with checks, as ever, whatever was saved of those.
TEST(ModesOfTheNextDrawing, AreThoseThatWereSaved) {
  std::filesystem::copy_file(platform::installationFolder() + "/demo.ZIB", "b.ZIB");
  for (const Modes modes : kAll) {
    // Saved as no checks with reconnecting, the modes begin as checks with reconnecting. The other
    // three begin as saved.
    const Modes expected{modes.checks || modes.reconnects, modes.reconnects};
    const auto begin = [&] {
      save(modes), startEditor("b"), rest();
      // Each case needs a session of its own, so it runs in a child, and the exit status carries
      // the result back.
      std::_Exit(now() == expected ? 0 : 1);
    };
    EXPECT_EQ(inChild(begin).status, 0) << testing::PrintToString(modes);
  }
}
