/*
 * Works out the names of output files and puts the files of a run on disk. Names are resolved
 * against LoadFilename, and besideBoard() drops any folder they carry, so add() and retire() stay
 * beside the board while addAt() takes a path as given. OutputFiles gathers contents in memory
 * until write(), which stages them all under passing names, then removes the retired files, then
 * renames the staged ones into place.
 */
#include "editor/output/jobs/output_files.h"

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <cstring>
#include <map>

#include "editor/base/paths.h"
#include "editor/output/artwork/artwork.h"
#include "messages/output.h"
#include "platform/own_files.h"
#include "platform/text.h"
#include "zibdb.h"
#include "zibdb/config.h"
#include "zibdb/message_format.h"

namespace {

using namespace texts::output_files;

/// Written whole, but not yet in its place.
class Staged {
 public:
  ~Staged() {
    for (const std::string& name : names_) platform::removeFile(name);
  }

  bool add(const std::string& path, const std::string& content) {
    // A folder of that name is refused before any write has failed, so write() needs a cause to
    // report.
    errno = EISDIR;
    if (platform::folderExists(path) || (platform::fileExists(path) && !platform::canWrite(path)))
      return false;
    // Listed before it is claimed, so that the destructor also removes a file whose writing fails
    // halfway.
    names_.push_back(platform::passingName(folderOf(path), "out" + std::to_string(names_.size())));
    if (!platform::claimFile(names_.back(), path)) return false;
    platform::SafeWriter file(names_.back());
    return file.write(content) && file.commit();
  }

  bool place(size_t index, const std::string& path) const {
    return platform::renameFile(names_[index], path);
  }

 private:
  std::vector<std::string> names_;
};

std::string fileWord(std::string_view name) {
  std::string word;
  while (!name.empty()) {
    const char32_t letter = platform::takeLetter(name);
    word += letter <= '~' && std::isalnum(int(letter)) ? char(letter) : '_';
  }
  return word.empty() ? "_" : word;
}

std::string pathFor(const std::string& name) {
  const std::string path = besideBoard(name), file = path.substr(folderOf(path).size());
  if (file.empty() || file[0] == '.') throw Refusal(messageText(kNoFileName, name));
  return path;
}

}  // namespace

std::string besideBoard(const std::string& name) {
  const std::string board = platform::nameToWrite(LoadFilename), folder = folderOf(board);
  const std::string file = board.substr(folder.size());
  std::string path = folder;
  for (const char c : name.substr(name.find_last_of("/\\") + 1))
    path += c == '*' ? file.substr(0, file.rfind('.')) : std::string(1, c);
  return path;
}

std::vector<std::string> filesOfBoard(const std::string& start, std::string_view ending) {
  const std::string folder = folderOf(besideBoard("*")), own = besideBoard("*-");
  const std::vector<std::string> beside = platform::filesIn(folder);
  // Beside amp.zib, a board amp-2.zib claims amp-2-top.GBR, as "amp-2-" is longer than "amp-". The
  // length test keeps the board itself, and neighbours with shorter names, from claiming its
  // files.
  const auto isOfNeighbour = [&](const std::string& path) {
    return std::ranges::any_of(beside, [&](const std::string& board) {
      const std::string first = folder + board.substr(0, board.rfind('.')) + "-";
      return platform::upperCase(board).ends_with(".ZIB") && first.size() > own.size() &&
             path.starts_with(first);
    });
  };
  std::vector<std::string> found;
  for (const std::string& name : beside) {
    const std::string path = folder + name;
    if (path.starts_with(besideBoard(start)) && path.ends_with(ending) && !isOfNeighbour(path))
      found.push_back(path);
  }
  return found;
}

std::vector<std::string> fileWords(const std::vector<std::string>& names, size_t longest) {
  std::map<std::string, int> alike;
  std::vector<std::string> words;
  for (const std::string& name : names) {
    // Cut before counting, so that words alike after the cut are numbered too; the number comes on
    // top of `longest`. "A/B" and "a b" give "A_B" and "a_b-2", and as fileWord() never yields a
    // hyphen, no other word can equal a numbered one.
    const std::string word = fileWord(name).substr(0, longest);
    const int number = ++alike[platform::upperCase(word)];
    words.push_back(number > 1 ? word + "-" + std::to_string(number) : word);
  }
  return words;
}

std::vector<std::string> wordsOfLayers(const std::string& forNone, size_t longest) {
  // Takes index 0, so that a layer's number is the index of its word.
  std::vector<std::string> names{forNone};
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
    names.push_back(NameStr(LevGetPtr(layer)->name));
  return fileWords(names, longest);
}

void requireOtherThanBoard(const std::string& path) {
  if (platform::sameName(platform::nameToWrite(path), platform::nameToWrite(LoadFilename)))
    throw Refusal(messageText(kIsBoard, path));
}

void OutputFiles::add(const std::string& name, std::string content) {
  addAt(pathFor(name), std::move(content));
}

void OutputFiles::retire(const std::string& name) {
  retired_.push_back(pathFor(name));
  requireOtherThanBoard(retired_.back());
}

void OutputFiles::addAt(const std::string& path, std::string content) {
  const auto isSame = [&](const File& file) { return platform::sameName(file.path, path); };
  requireOtherThanBoard(path);
  if (std::ranges::any_of(files_, isSame)) throw Refusal(messageText(kSameName, path));
  files_.push_back({path, std::move(content)});
}

std::vector<std::string> OutputFiles::paths() const {
  std::vector<std::string> paths;
  for (const File& file : files_) paths.push_back(file.path);
  return paths;
}

bool OutputFiles::anyExists() const {
  // Retired files count too, because write() would delete them.
  return std::ranges::any_of(paths(), platform::fileExists) ||
         std::ranges::any_of(retired_, platform::fileExists);
}

void OutputFiles::write() const {
  const auto failure = [](const File& file) {
    return Refusal(messageText(kNotWritten, file.path, std::strerror(errno)));
  };
  Staged staged;
  for (const File& file : files_)
    if (!staged.add(file.path, file.content)) throw failure(file);
  // Must come before the renames: the comparison is exact, so a retired path that differs from a
  // new one in case alone is removed, and where the file system ignores case that would be the new
  // file.
  for (const std::string& path : retired_)
    if (std::ranges::count(paths(), path) == 0) platform::removeFile(path);
  // Staged took one name for each file in the same order, so the indexes agree.
  for (size_t i = 0; i < files_.size(); ++i)
    if (!staged.place(i, files_[i].path)) throw failure(files_[i]);
}
