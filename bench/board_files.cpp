// Opening and saving boards, with the repair that opening includes.
//
//   bench_board_files [FOLDER]   the boards of a folder, then a made one and its double
#include <cstdio>
#include <filesystem>
#include <string>

#include "bench/support/timing.h"
#include "platform/files.h"
#include "tests/support/outside_file.h"

namespace {

constexpr char kFile[] = "made.ZIB";
constexpr int kPads = 8, kPinsOfNet = 5, kPitch = 24000, kColumns = 90;

/// Components of eight pins in rows; nets join neighbours, every other one by tracks.
void makeBoard(int connections) {
  const int components = connections / 4, nets = connections / (kPinsOfNet - 1);
  OutsideFile file(kFile);
  file.ground(1, kPendingReconnect | kPendingConnections | kPendingOutlines | kPendingNames);
  DbSymPad pads[kPads];
  for (int i = 0; i < kPads; i++) pads[i] = {0, i % 4 * 3000, i / 4 * 9000, 1, 0, 0};
  file.footprint("EIGHT", {pads[0], pads[1], pads[2], pads[3], pads[4], pads[5], pads[6], pads[7]});
  const auto x = [](int component) { return (component - 1) % kColumns * kPitch; };
  const auto y = [](int component) { return (component - 1) / kColumns * kPitch; };
  for (int i = 1; i <= components; i++)
    file.component(("U" + std::to_string(i)).c_str(), 1, x(i), y(i));
  for (int i = 1; i <= nets; i++) file.net(("NET" + std::to_string(i)).c_str());

  DbConn route = {};
  route.cornerCount = 2;
  for (int net = 1; net <= nets; net++) {
    for (int k = 1; k < kPinsOfNet; k++) {  // pin n of a net is its pin of component net + n
      const auto at = [&](int n) { return (net + n - 1) % components + 1; };
      const auto end = [&](int n) -> DbCrn {
        return {x(at(n)) + pads[n].x, y(at(n)) + pads[n].y, 480, 0, uint8_t(net % 2), 0, 0, 0};
      };
      route.fromComp = int16_t(at(k - 1));
      route.fromPin = int16_t(k);
      route.toComp = int16_t(at(k));
      route.toPin = int16_t(k + 1);
      route.net = int16_t(net);
      route.corner[0] = end(k - 1);
      route.corner[1] = end(k);
      file.add(kKindConnection, &route);
    }
  }
}

/// Milliseconds of opening, saving and opening again.
struct Times {
  double first = 0, save = 0, second = 0;
};

Times measure(const std::string& path) {
  Times times;
  int loaded = 0;
  times.first = millisecondsOf([&] { loaded = DbLoad(path.c_str(), kLoadAll); });
  const dbView header = boardHeader();
  if (!loaded) std::printf("%s is refused\n", path.c_str());
  times.save = millisecondsOf([&] { DbSave(kFile, 0); });
  times.second = millisecondsOf([&] { DbLoad(kFile, kLoadAll); });
  std::printf("%-24s %6d connections: open %7.1f ms, save %6.1f ms, open again %7.1f ms\n",
              header.title, header.connectionCount, times.first, times.save, times.second);
  DbClose();
  return times;
}

}  // namespace

int main(int count, char** arguments) {
  const std::string folder = count > 1 ? platform::fullName(arguments[1]) : "";
  std::filesystem::current_path(platform::privateFolder());  // the log goes with it
  DllInit(kLibraryVersion, nullptr, nullptr, nullptr, "Board files");
  Flags['b' - 'a'] = 1;
  if (!folder.empty())
    for (const std::string& name : platform::filesIn(folder))
      if (name.ends_with(".ZIB")) measure(folder + '/' + name);

  makeBoard(16000);
  const Times one = measure(kFile);
  makeBoard(32000);
  const Times two = measure(kFile);
  std::printf("Twice the board: open %.2f, save %.2f, open again %.2f times as long\n",
              two.first / one.first, two.save / one.save, two.second / one.second);
}
