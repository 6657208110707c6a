// What a run has achieved, for the log and for the person.
#include "editor/output/output.h"
#include "editor/pour/pour.h"
#include "editor/router/commands/run.h"
#include "editor/router/driver/latches.h"
#include "editor/router/driver/needless_tracks.h"
#include "editor/router/switches.h"
#include "editor/shell/frame/status.h"
#include "messages/router.h"
#include "zibdb.h"
#include "zibdb/left_to_planes.h"
#include "zibdb/message_format.h"

namespace {

using namespace texts::router_statistics;

RunClock::time_point startTick;

std::string workDone() {
  using namespace std::chrono;
  const int routed = MzGoal.routedCount;
  const auto elapsed = duration_cast<seconds>(RunClock::now() - startTick);
  // Comes first, so that a run without success reports no time at all.
  if (routed < 1) return messageText(kNoneRouted);
  // The limits are strict: exactly two hours still reads as 120 minutes, and 5400 seconds as 90.
  // Hours and minutes are passed on with fractions, seconds as a whole number.
  if (elapsed > 2h) return messageText(kRoutedInHours, routed, double(elapsed.count()) / 3600);
  if (elapsed > 2min) return messageText(kRoutedInMinutes, routed, double(elapsed.count()) / 60);
  return messageText(kRoutedInSeconds, routed, elapsed.count());
}

struct Tally {
  int total = 0, complete = 0;
};

Tally countConnections() {
  Tally tally;
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    const DbConn& connection = *ConnGetPtr(id);
    // Connections that hide their gaps enter neither number, so they cannot shift the percentage.
    if (hidesGaps(connection)) continue;
    ++tally.total;
    tally.complete += !isLeft(id);
  }
  return tally;
}

}  // namespace

int unroutedCount() {
  int count = 0;
  // Differs from isLeft() in two ways: connections that are not selectable are left out, and
  // GeoConnPlaneDone() is not asked.
  for (int id = 1; id <= boardHeader().connectionCount; ++id)
    count += !(ConnGetPtr(id)->flags & kConnNotSelectable) && hasGap(*ConnGetPtr(id)) &&
             !isLeftToPours(id);
  return count;
}

bool isLeft(int id) {
  const DbConn& connection = *ConnGetPtr(id);
  // A gap alone does not make a connection open. It counts as done when a plane joins it, or when
  // it is left to the pours.
  return hasGap(connection) && !GeoConnPlaneDone(&connection) && !isLeftToPours(id);
}

Left countLeft() {
  Left left;
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    const DbConn& connection = *ConnGetPtr(id);
    if (hidesGaps(connection) || !isLeft(id)) continue;
    // The flag picks which of the two counters goes up, so every open connection is counted
    // exactly once.
    ++(connection.flags & kConnNotSelectable ? left.toFanOut : left.toSweeps);
  }
  return left;
}

std::string stateOfBoard() {
  const auto [total, complete] = countConnections();
  // Also keeps the percentage below from dividing by zero.
  if (total == 0) return messageText(kNoConnections);
  // Integer division rounds down: 199 of 200 gives 99, so 100 appears only when nothing is open.
  return messageText(kComplete, complete, total, complete * 100 / total, total - complete);
}

std::string remarkOnShorts() {
  const std::string line = lineOnShorts();
  return line.empty() ? "" : "\n\n" + line + LangStr(texts::router::kTextUnrouteShorts);
}

void startRunClock(RunClock::time_point start) { startTick = start; }

void showStatistics() {
  if (routerSwitches.testOptions) {
    LogStr("Sweep completed (or interrupted)");
    logTestOptions();
  }
  // Both texts are made once, so the log and the message box show the same numbers.
  const std::string work = workDone(), state = stateOfBoard();
  LogStr(work.c_str());
  LogStr(state.c_str());
  UStatusTextHold(state.c_str());  // "Sweep 1 begins" may still be held
  // Switch b suppresses only the box, which would wait for a person; log and status line get their
  // text either way.
  if (!hasSwitch('b')) UMessage((work + '\n' + state + remarkOnShorts()).c_str());
}

void logTestOptions() {
  constexpr int kTexts[] = {kNoTests, kTest1, kTest2, kTests};
  // The two options form an index from 0 to 3: the second one alone gives 2, both together 3. This
  // relies on isOn() returning 0 or 1 for them.
  LogStr(LangStr(kTexts[isOn(kTestOption1) + 2 * isOn(kTestOption2)]));
}
