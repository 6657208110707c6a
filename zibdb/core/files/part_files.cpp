// Part files: which package and footprint a part has, one part a line:
//
//   74LS00           DIP14      DIP14, SO14
//
// Words stand apart by blanks or a comma, or in double quotes. What follows the footprint are
// footprints that the part may have instead. "user.prt" goes before "system.prt".
#include <cstdio>
#include <cstring>
#include <optional>
#include <string>

#include "platform/files.h"
#include "zibdb.h"
#include "zibdb/core/database/open_database.h"

namespace {

constexpr const char* kPartFiles[] = {"user.prt", "system.prt"};
constexpr const char* kNoPackage = "-";
constexpr size_t kMaxWord = 255;  ///< that callers' buffers hold

/// The words of a line, the empty one at its end.
class Words {
 public:
  explicit Words(std::string line) : line_(std::move(line)) {}

  std::string next() {
    while (at_ < line_.size() && uint8_t(line_[at_]) <= ' ') ++at_;
    return skip('"', 1) ? quoted() : bare();
  }

 private:
  std::string quoted() {
    const size_t end = std::min(line_.find('"', at_), line_.size());
    std::string word = line_.substr(at_, end - at_);
    at_ = std::min(end + 1, line_.size());
    skipSeparator(2);
    return word;
  }

  std::string bare() {
    const size_t end = std::min(line_.find_first_of(" \t,", at_), line_.size());
    std::string word = line_.substr(at_, end - at_);
    at_ = end;
    skipSeparator(2);
    return word;
  }

  void skipSeparator(int commas) {
    skip(',', commas);
    skip(' ', 1);
    skip('\t', 1);
  }

  bool skip(char c, int times) {
    const size_t before = at_;
    while (times-- > 0 && at_ < line_.size() && line_[at_] == c) ++at_;
    return at_ > before;
  }

  std::string line_;
  size_t at_ = 0;
};

/// The lines of a part file that are neither empty nor comments.
class PartFile {
 public:
  /// Nothing, and a line in the log, for a file that cannot be read.
  static std::optional<PartFile> open(const char* name) {
    char path[kPathSize];
    if (!SwFindFile(name, path)) {
      LogStrStr("Library file not found:", name);
      return {};
    }
    PartFile file;
    if (!platform::readFile(path, file.text_)) {
      LogStrStr("Error opening library file:", path);
      return {};
    }
    file.text_ = platform::withoutTwins(platform::utf8(file.text_));
    return file;
  }

  std::optional<Words> next() {
    while (at_ < text_.size()) {
      const size_t end = std::min(text_.find('\n', at_), text_.size());
      std::string line = text_.substr(at_, end - at_);
      at_ = end + 1;
      line.erase(line.find_last_not_of(" \t\r\n") + 1);
      if (!line.empty() && line[0] != '!') return Words(std::move(line));
    }
    return {};
  }

 private:
  std::string text_;
  size_t at_ = 0;
};

/// Gives the words after the part's name of every line for it to `use`, which tells whether the
/// line counts. The second file is only read when none did in the first.
template <class Use>
int lookUp(const std::string& part, Use&& use) {
  for (const char* name : kPartFiles) {
    std::optional<PartFile> file = PartFile::open(name);
    int found = 0;
    while (std::optional<Words> line = file ? file->next() : std::nullopt) {
      if (line->next() == part && use(*line)) found = 1;
    }
    if (found) return 1;
  }
  return 0;
}

int findOrLoadFootprint(const std::string& name) {
  const int id = SymFind(name.c_str());
  return id != 0 ? id : DbLoadSym(name.c_str(), "");
}

void addAlternate(int component, const std::string& name) {
  const int footprint = findOrLoadFootprint(name);
  if (footprint == 0) {
    LogStrStr("Unable to find Alternate Footprint: ", name.c_str());
    if (DebugMode) OutFormat("findOnePart: can't find alt footprint %s", name.c_str());
    return;
  }
  DbAttr attribute;
  DbDefault(kKindAttribute, &attribute, 0);
  attribute.key = kAttrFootprint;
  attribute.majorKind = kKindComponent;
  attribute.minorKind = kDesign;
  attribute.majorId = int16_t(component);
  attribute.minorId = int16_t(footprint);
  attribute.name = NameCreate(name.c_str());
  AttrPut(&attribute);
}

void addAlternates(int component, Words& words) {
  for (std::string name = words.next(); !name.empty(); name = words.next()) {
    addAlternate(component, name);
  }
}

void copyWord(char* to, const std::string& word) {
  to[platform::fitting(word, kMaxWord).copy(to, kMaxWord)] = '\0';
}

/// As a word that reads back as one.
std::string written(const std::string& word) {
  const bool isPlain = !word.empty() && word[0] != '!' && word.find_first_of(" \t,") == word.npos;
  return isPlain ? word : '"' + word + '"';
}

std::optional<PartFile> scan;  ///< of ScanNextPart

}  // namespace

int PartFind(const char* part, char* footprint, int component) {
  requireDb(23801, __LINE__);
  return lookUp(part, [&](Words& words) {
    words.next();  // the package
    const std::string name = words.next();
    if (!name.empty()) copyWord(footprint, name);
    addAlternates(component, words);
    return true;
  });
}

int CompFindPart(int component, DbComp* record) {
  requireDb(23801, __LINE__);
  if (record->partType == 0) ComErrInt(23888, component);
  return lookUp(NameStr(record->partType), [&](Words& words) {
    const std::string package = words.next(), name = words.next();
    if (package != kNoPackage) record->package = int16_t(PackFind(package.c_str()));
    const int footprint = name.empty() ? 0 : findOrLoadFootprint(name);
    if (footprint == 0) {
      if (DebugMode) OutFormat("findOnePart: can't find footprint %s", name.c_str());
      return false;
    }
    record->footprint = int16_t(footprint);
    addAlternates(component, words);
    return true;
  });
}

int ScanNextPart(int start, const char* file, char* part, char* package, char* footprint,
                 char* alternate) {
  if (start) {
    if (scan) ComErrInt(23876, start);
    scan = PartFile::open(file);
    if (!scan) return 0;
  }
  if (!scan) ComErrInt(23879, start);
  std::optional<Words> line = scan->next();
  const struct {
    char* to;
    const char* missing;
  } fields[] = {{part, "ScanNextPart: Missing part name entry"},
                {package, "ScanNextPart: Missing package entry"},
                {footprint, "ScanNextPart: Missing footprint entry"}};
  for (const auto& field : fields) {
    const std::string word = line ? line->next() : "";
    if (word.empty()) {
      if (line) LogStr(field.missing);
      scan.reset();
      return 0;
    }
    copyWord(field.to, word);
  }
  const std::string other = line->next();
  copyWord(alternate, other.empty() ? "-" : other);
  return 1;
}

int PartWrite(const char* part, const char* package, const char* footprint) {
  char path[kPathSize];
  if (!SwFindFile(kPartFiles[0], path)) std::strcpy(path, kPartFiles[0]);
  const platform::File file = platform::openFile(path, "a");
  if (!file) {
    LogStrStr("Error opening user part file:", path);
    return 0;
  }
  const std::string columns = platform::padded(written(part), 16) + ' ' +
                              platform::padded(written(package[0] ? package : kNoPackage), 10);
  std::fprintf(file.get(), "%s %s\n", columns.c_str(), written(footprint).c_str());
  return std::fflush(file.get()) == 0;
}
