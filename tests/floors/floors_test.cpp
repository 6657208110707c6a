// What only the sources can tell: nothing includes upwards (docs/architecture.md shows the floors),
// and every command has an answer.
#include <gtest/gtest.h>

#include <cctype>
#include <filesystem>
#include <fstream>
#include <regex>
#include <set>
#include <string>
#include <utility>

namespace {

// A path matches as a plain prefix, so an entry may name a folder, a single file or the beginning
// of several names.
struct Room {
  std::string_view path;
  int floor;
};

/// The longest path that fits counts.
constexpr Room kRooms[] = {
    {"platform/", 0},
    {"zibdb", 1},
    {"editor/base/", 2},
    {"editor/shell/command", 2},  // nothing but the numbers of commands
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
    {"editor/tools/components/", 7},
    {"editor/placer/placer.h", 7},  // what the editor asks of all its rooms
    {"editor/router/commands/", 7},
    {"eco/", 7},
    {"launcher/", 8},
};

// The longest match wins in whatever order the table stands: editor/checks/commands/ is on floor 7
// although editor/checks/ is on 6. A path without a match gives -1, so an include of an unknown
// header is not taken as upward.
int floorOf(std::string_view path) {
  const Room* found = nullptr;
  for (const Room& room : kRooms)
    if (path.starts_with(room.path) && (!found || room.path.size() > found->path.size()))
      found = &room;
  return found ? found->floor : -1;
}

/// The router's rooms are its own. Others include the headers beside them.
bool isPastTheDoor(const std::string& header, const std::string& from) {
  // A further slash after the house means a room inside it: editor/router/router.h is open to
  // others, editor/router/commands/ and what it holds are not.
  constexpr std::string_view kHouse = "editor/router/";
  return header.starts_with(kHouse) && header.find('/', kHouse.size()) != header.npos &&
         !from.starts_with(kHouse);
}

// Gives one line of text for each include that breaks a rule, or an empty string. Headers of the
// same floor are allowed, and includes in angle brackets are not looked at. The name must be
// relative to the source root, as the table's paths are.
std::string upwardIncludes(const std::filesystem::path& file, const std::string& name) {
  static const std::regex include(R"re(^\s*#include "([^"]+)")re");
  std::string found, line;
  std::ifstream source(file);
  for (int number = 1; std::getline(source, line); ++number) {
    std::smatch header;
    if (std::regex_search(line, header, include) &&
        (floorOf(header.str(1)) > floorOf(name) || isPastTheDoor(header.str(1), name)))
      found += name + ':' + std::to_string(number) + ": " + line + '\n';
  }
  return found;
}

/// All that is named in the sources of the editor.
std::set<std::string> wordsOfEditor(const std::filesystem::path& root) {
  // Takes every run of letters, digits and underscores, also from comments and strings. Headers
  // are passed over, so the command table cannot itself vouch for the names it lists.
  std::set<std::string> words;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(root / "editor")) {
    if (entry.path().extension() != ".cpp") continue;
    std::ifstream source(entry.path());
    std::string word;
    for (char letter; source.get(letter);) {
      if (std::isalnum(static_cast<unsigned char>(letter)) || letter == '_')
        word += letter;
      else
        words.insert(std::exchange(word, {}));
    }
  }
  return words;
}

}  // namespace

TEST(Floors, NothingIncludesUpwardsOrPastTheRoutersDoor) {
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
  // Without a file looked at, the empty list of findings would prove nothing.
  EXPECT_GT(files, 0);
  EXPECT_EQ(upwards, "");
}

// With a Turkish desktop the capital of i is none of A to Z: platform/text.h knows what is meant.
TEST(Floors, CaseFollowsNoLocale) {
  // Matches whole words, with or without std:: before them, and in comments too.
  static const std::regex call(R"re(\b(strn?casecmp|toupper|tolower)\b)re");
  const std::filesystem::path root = SOURCE_ROOT;
  for (const char* part : {"platform", "zibdb", "editor", "eco", "launcher"}) {
    for (const auto& entry : std::filesystem::recursive_directory_iterator(root / part)) {
      std::ifstream source(entry.path());
      for (std::string line; std::getline(source, line);)
        EXPECT_FALSE(std::regex_search(line, call)) << entry.path() << ": " << line;
    }
  }
}

TEST(Commands, ThatAreLeftToTheActiveWindowAreKnownToOne) {
  const std::filesystem::path root = SOURCE_ROOT;
  const std::set<std::string> words = wordsOfEditor(root);
  // A row begins with a macro in capitals, whose first argument is the command's name, and
  // mentions ACTIVE_WINDOW further on. The brackets catch that name.
  const std::regex row(R"(^ *[A-Z]+\((\w+), .*ACTIVE_WINDOW)");
  std::ifstream table(root / "editor/shell/command_table.h");
  int rows = 0;
  for (std::string line; std::getline(table, line);) {
    std::smatch command;
    if (!std::regex_search(line, command, row)) continue;
    EXPECT_TRUE(words.contains(command[1])) << command[1];
    ++rows;
  }
  // Fails if the table cannot be read or its rows have taken another form, when the loop would
  // have checked nothing.
  EXPECT_GT(rows, 0);
}
