// What people read stands in data/messages/, and what stands there has a use.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <regex>
#include <sstream>
#include <string>
#include <utility>
#include <vector>

namespace {

// A file that cannot be opened gives an empty string.
std::string contentOf(const std::filesystem::path& path) {
  std::ifstream file(path);
  return {std::istreambuf_iterator<char>(file), {}};
}

// Looks at the letter after each find, so kOk is not found in kOkay but is in "kOk)". At the very
// end of the text, the index equal to its size reads the closing zero, which is no letter.
bool hasWord(const std::string& text, const std::string& word) {
  const auto isPartOfName = [](unsigned char letter) { return std::isalnum(letter) != 0; };
  for (size_t at = text.find(word); at != std::string::npos; at = text.find(word, at + 1))
    if (!isPartOfName(text[at + word.size()])) return true;
  return false;
}

/// Calls `visit` with each text in quotes and with what its statement says before it. Neighbours
/// are one text.
template <class Visit>
void eachLiteral(const std::string& source, Visit visit) {
  // The statement gathers the code since the last semicolon or brace, without the quoted texts.
  // The literal is held back until the next code letter, which is what joins neighbours: "a" and
  // "b" on two lines arrive as one "ab".
  std::string statement, literal;
  for (size_t i = 0; i < source.size(); ++i) {
    const char letter = source[i];
    if (letter == '"') {
      while (source[++i] != '"') {
        // Takes the backslash and the letter behind it together, so an escaped quote does not end
        // the text.
        if (source[i] == '\\') literal += source[i++];
        literal += source[i];
      }
    } else if (source.compare(i, 2, "//") == 0) {
      i = source.find('\n', i);
    } else if (std::isspace(static_cast<unsigned char>(letter))) {
      // A blank leaves the literal waiting, as another quoted text may follow.
      statement += ' ';
    } else {
      if (!literal.empty()) visit(std::exchange(literal, {}), statement);
      // A quote as a character constant would otherwise open a text and turn the rest of the file
      // inside out.
      if (source.compare(i, 3, "'\"'") == 0) i += 2;
      if (letter == ';' || letter == '{' || letter == '}')
        statement.clear();
      else
        statement += letter;
    }
  }
}

}  // namespace

TEST(Texts, NoneForPeopleStandsInASource) {
  // Two neighbouring words in small letters count as language: "no such layer" matches, "Select
  // Footprint" and single names do not.
  const std::regex phrase(R"(\b[a-z]{2,},? [a-z]{2,}\b)");
  // For developers, for a terminal before there are messages, or compared with another's.
  const std::regex other(
      R"(\b((Log|Out|Flash|trace)\w*|refused|f?printf|fputs|UFatalError|invalid_argument|static_assert|starts_with)\(|log <<)");
  const std::string fileTypes = "|*.";
  std::string found;
  for (const char* part : {"editor", "eco", "zibdb/core/merge", "zibdb/tools"})
    for (const auto& entry :
         std::filesystem::recursive_directory_iterator(std::filesystem::path(SOURCE_ROOT) / part)) {
      const std::string name = entry.path().filename().string();
      // After a fault nothing may be counted on, and the history of messages is for developers.
      if (!entry.is_regular_file() || name == "fatal_restart.cpp" || name == "message_history.cpp")
        continue;
      eachLiteral(contentOf(entry.path()), [&](const std::string& text, const std::string& before) {
        // Reports a phrase unless it is a list of file types or its statement holds one of the
        // calls above.
        if (std::regex_search(text, phrase) && text.find(fileTypes) == text.npos &&
            !std::regex_search(before, other))
          found += name + ": " + text + '\n';
      });
    }
  EXPECT_EQ(found, "");
}

TEST(Texts, GiveNoLetterToTwoBoxesOfThePreferences) {
  std::istringstream lines(
      contentOf(std::filesystem::path(SOURCE_ROOT) / "data/messages/shell.txt"));
  std::string line;
  // Reads on to the heading. If there is none, the next loop finds no line and the count at the
  // end fails.
  while (std::getline(lines, line) && line != "[preference_dialog]") {
  }
  std::map<int, std::string> owners;
  while (std::getline(lines, line) && !line.starts_with('[')) {
    const size_t mark = line.find('&');
    if (mark == line.npos) continue;
    // An insert under a letter that is taken changes nothing and returns the first owner, which
    // the message names. Small and capital letters count as the same.
    const auto [owner, isFree] = owners.insert({std::tolower(line[mark + 1]), line});
    EXPECT_TRUE(isFree) << line << " has the letter of " << owner->second;
  }
  EXPECT_GT(owners.size(), 1u);
}

TEST(Texts, EachNameIsUsed) {
  const std::filesystem::path root = SOURCE_ROOT;
  std::vector<std::string> sources;
  for (const char* part : {"zibdb", "editor", "eco"})
    for (const auto& entry : std::filesystem::recursive_directory_iterator(root / part))
      if (entry.is_regular_file())
        sources.push_back(entry.path().stem().string() + '\n' + contentOf(entry.path()));

  std::string unused;
  for (const auto& entry : std::filesystem::directory_iterator(root / "data/messages")) {
    std::string line, users;  // all that may use the names of the section
    for (std::ifstream file(entry.path()); std::getline(file, line);) {
      if (line.starts_with('[')) {
        users.clear();
        // Only sources that mention the section are searched for its names, so a like-named word
        // elsewhere does not count as a use.
        for (const std::string& source : sources)
          if (source.find(line.substr(1, line.size() - 2)) != std::string::npos) users += source;
      }
      // A line counts if a number, one space and a name with k come before the colon: "12 kOk:
      // Fine" gives kOk. Other lines are passed over.
      const size_t name = line.find(" k"), end = line.find(": ");
      if (std::isdigit(line[0]) && name == line.find(' ') && end != std::string::npos &&
          !hasWord(users, line.substr(name + 1, end - name - 1)))
        unused += line + '\n';
    }
  }
  EXPECT_EQ(unused, "");
}
