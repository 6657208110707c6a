// Nothing includes upwards: docs/architecture.md shows the floors.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <regex>
#include <string>

namespace {

struct Room {
  std::string_view path;
  int floor;
};

/// The longest path that fits counts.
constexpr Room kRooms[] = {
    {"platform/", 0},
    {"zibdb", 1},
    {"editor/base/", 2},
    {"editor/shell/commands.h", 2},  // nothing but numbers
    {"editor/pour/", 3},
    {"editor/clearances/", 4},
    {"editor/edits/", 5},
    {"editor/checks/", 6},
    {"editor/output/", 6},
    {"editor/placer/", 6},
    {"editor/router/", 6},
    {"editor/", 7},
    {"editor/checks/commands/", 7},
    {"editor/output/commands/", 7},
    {"editor/placer/commands/", 7},
    {"editor/placer/density/", 7},
    {"editor/placer/hand/", 7},
    {"editor/placer/placer.h", 7},  // what the editor asks of all its rooms
    {"editor/router/commands/", 7},
    {"eco/", 7},
    {"launcher/", 8},
};

int floorOf(std::string_view path) {
  const Room* found = nullptr;
  for (const Room& room : kRooms)
    if (path.starts_with(room.path) && (!found || room.path.size() > found->path.size()))
      found = &room;
  return found ? found->floor : -1;
}

std::string upwardIncludes(const std::filesystem::path& file, const std::string& name) {
  static const std::regex include(R"re(^\s*#include "([^"]+)")re");
  std::string found, line;
  std::ifstream source(file);
  for (int number = 1; std::getline(source, line); ++number) {
    std::smatch header;
    if (std::regex_search(line, header, include) && floorOf(header.str(1)) > floorOf(name))
      found += name + ':' + std::to_string(number) + ": " + line + '\n';
  }
  return found;
}

}  // namespace

TEST(Floors, NothingIncludesUpwards) {
  const std::filesystem::path root = SOURCE_ROOT;
  std::string upwards;
  int files = 0;
  for (const char* part : {"platform", "zibdb", "editor", "eco", "launcher"}) {
    for (const auto& entry : std::filesystem::recursive_directory_iterator(root / part)) {
      const std::string kind = entry.path().extension();
      if (kind != ".h" && kind != ".cpp") continue;
      upwards += upwardIncludes(entry.path(), std::filesystem::relative(entry.path(), root));
      ++files;
    }
  }
  EXPECT_GT(files, 0);
  EXPECT_EQ(upwards, "");
}
