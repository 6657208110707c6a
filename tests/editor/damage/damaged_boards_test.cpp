// Boards that are damaged, but not so that the loader refuses them, go through the whole editor.
// None may end it, hang it or eat the memory.
//
// DAMAGE_SEED and DAMAGE_BOARDS in the environment give another and longer sweep; DAMAGE tries the
// damage that it names (or the file with that full path) instead, DAMAGE_STATION only the stations
// that it names.
#include <sys/resource.h>
#include <sys/time.h>
#include <unistd.h>

#include <csignal>

#include "damage.h"
#include "editor/base/preferences.h"
#include "editor/shell/files/board_file.h"
#include "stations.h"
#include "support/child.h"
#include "support/editor_run.h"

extern "C" [[gnu::weak]] void __sanitizer_print_stack_trace();

namespace {

constexpr int kPatience = 2;  ///< seconds of processor time until the person presses Escape
constexpr int kLongestCommand = 10;
constexpr long kMostMemory = 1500 * 1024;                    ///< KB
constexpr int kHung = 70, kOutOfMemory = 71, kRefused = 72;  ///< exit status

void watch(int) {
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  if (++secondsWithoutAnswer >= kPatience) UStopRequest(1);
  if (secondsWithoutAnswer < kLongestCommand && usage.ru_maxrss < kMostMemory) return;
  if (__sanitizer_print_stack_trace) __sanitizer_print_stack_trace();
  std::_Exit(usage.ru_maxrss < kMostMemory ? kHung : kOutOfMemory);
}

void startWatchedEditor() {
  const itimerval everySecond = {{1, 0}, {1, 0}};
  alarm(0);  // the time on the clock depends on what else the machine does
  std::signal(SIGPROF, watch);
  setitimer(ITIMER_PROF, &everySecond, nullptr);
  startEditor(kSoundFile);
  prefs.userClass = 1;  // a beep in place of a box that stays for a while
  platform::moveWindow(ApplicWindow, {0, 0, 640, 480});
  platform::script::settle();
}

std::string setting(const char* variable, const char* otherwise) {
  return std::getenv(variable) ? std::getenv(variable) : otherwise;
}

struct Case {
  std::string damage, station;
};

class DamagedBoards : public testing::Test {
 protected:
  void write(const std::string& damage) const {
    std::ofstream(kDamagedFile, std::ios::binary)
        << (damage.starts_with('/') ? contentOf(damage) : damaged(sound, damage));
  }

  /// In one editor for as long as it lives.
  void expectToLive(const std::vector<Case>& cases) const {
    for (size_t next = 0; next < cases.size(); ++next) {
      const ChildResult result = inChild([&] {
        std::ofstream("case") << next;
        startWatchedEditor();
        for (size_t i = next; i < cases.size(); ++i) {
          std::ofstream("case") << i;
          write(cases[i].damage);
          *CurrentBoardName = 0;
          openDamagedBoard();
          if (CurrentBoardName != here(kDamagedFile)) std::_Exit(kRefused);
          std::ranges::find(kStations, cases[i].station, &Station::name)->work();
        }
      });
      if (result.status == 0) return;
      next = std::stoul(contentOf("case"));
      ADD_FAILURE() << "status " << result.status << " at " << cases[next].station << " with "
                    << cases[next].damage << "\n"
                    << result.log.substr(std::min(result.log.find("Error code"), result.log.size()),
                                         200);
    }
  }

  std::string withAccepted(const std::string& accepted, std::span<const std::string> words) const {
    std::string all = accepted;
    for (const std::string& word : words) all += word + " ";
    std::ofstream("damage") << all;  // stays if the loader does not come back
    write(all);
    if (DbLoad(kDamagedFile, kLoadAll)) return DbDestroy(), all;
    const size_t half = words.size() / 2;
    if (half == 0) return accepted;
    return withAccepted(withAccepted(accepted, words.first(half)), words.subspan(half));
  }

  /// As much of some damage as the loader accepts.
  std::string acceptedDamage(std::mt19937& dice) const {
    constexpr int kTries = 20;
    std::vector<std::string> words(kTries);
    for (std::string& word : words) word = anyDamage(sound, dice);
    inChild([&] {
      Flags['b' - 'a'] = 1;
      std::freopen("refusals", "w", stderr);
      std::ofstream("damage") << withAccepted("", words);
    });
    return contentOf("damage");
  }

  static void addStations(std::vector<Case>& cases, const std::string& damage) {
    for (const Station& station : kStations)
      if (setting("DAMAGE_STATION", station.name).find(station.name) != std::string::npos)
        cases.push_back({damage, station.name});
  }

  const std::string sound = soundBoard();
};

TEST_F(DamagedBoards, ThatOnceEndedOrHungTheEditorNoLongerDo) {
  expectToLive({
      {"Obs.corner[1].via=100", "look"},
      {"Text.strokeWidth=2147483647 Text.text[0]=87 Text.widthPercent=1000", "look"},
      {"Attr.value=2147483647", "checks"},
      {"Attr.value=2147483647", "hand"},
      {"Lev1.viaToVia=8388608 Lev.trackToVia=2147483647", "router"},
      {"Header.routingGrid=2 Header.viaGrid=2 Header.fanoutDistance=2147483647 "
       "Lev.trackToVia=67108864",
       "router"},
      {"Header.thermalGapA=2147483647 Header.thermalGapB=2147483647 Header.thermalSpoke=2147483647",
       "output"},
      {"Header.thermalGapB=-2147483648 Header.thermalSpoke=-2147483648", "output"},
      {"Text.height=536870912 Text.strokeWidth=536870912 Text.widthPercent=1000 Text.x=536870912",
       "tools"},
  });
}

class DamagedBoard : public DamagedBoards, public testing::WithParamInterface<const char*> {};

TEST_P(DamagedBoard, GoesThroughEveryStation) {
  std::vector<Case> cases;
  addStations(cases, GetParam());
  expectToLive(cases);
}

INSTANTIATE_TEST_SUITE_P(
    WithMuchMissing, DamagedBoard,
    testing::Values("Obs.gone Sf.gone Ps.gone Color.gone Pack.gone Lev.flags=32",
                    "Conn.gone Comp.gone Obs.owner=0 Text.gone Attr.majorKind=0"));

TEST_F(DamagedBoards, AtRandom) {
  std::mt19937 dice(std::stoi(setting("DAMAGE_SEED", "1")));
  std::vector<Case> cases;
  for (int boards = std::stoi(setting("DAMAGE_BOARDS", "2")); boards > 0; --boards)
    addStations(cases, std::getenv("DAMAGE") ? std::getenv("DAMAGE") : acceptedDamage(dice));
  expectToLive(cases);
}

}  // namespace
