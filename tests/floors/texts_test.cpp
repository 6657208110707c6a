// Each text of data/messages/ that has a name is asked for by a source.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

namespace {

std::string contentOf(const std::filesystem::path& path) {
  std::ifstream file(path);
  return {std::istreambuf_iterator<char>(file), {}};
}

bool hasWord(const std::string& text, const std::string& word) {
  const auto isPartOfName = [](unsigned char letter) { return std::isalnum(letter) != 0; };
  for (size_t at = text.find(word); at != std::string::npos; at = text.find(word, at + 1))
    if (!isPartOfName(text[at + word.size()])) return true;
  return false;
}

}  // namespace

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
        for (const std::string& source : sources)
          if (source.find(line.substr(1, line.size() - 2)) != std::string::npos) users += source;
      }
      const size_t name = line.find(" k"), end = line.find(": ");
      if (std::isdigit(line[0]) && name == line.find(' ') && end != std::string::npos &&
          !hasWord(users, line.substr(name + 1, end - name - 1)))
        unused += line + '\n';
    }
  }
  EXPECT_EQ(unused, "");
}
