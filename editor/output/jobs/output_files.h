// The files of one run. They are written together or not at all: half a set, old and new mixed,
// makes boards as wrong as a wrong file.
#pragma once

#include <string>
#include <vector>

/// The board's folder, with the name; '*' stands for that of the board.
std::string besideBoard(const std::string& name);
/// Files beside the board that are named after it: `start` is "*-", and what may follow. Those of a
/// neighbour whose own name begins so are not among them.
std::vector<std::string> filesOfBoard(const std::string& start, std::string_view ending);

/// For each name a word that is fit for a file. Those that differ only in signs and letters that it
/// cannot have are numbered.
std::vector<std::string> fileWords(const std::vector<std::string>& names, size_t longest = 64);
/// By layer, after the word for what is on none.
std::vector<std::string> wordsOfLayers(const std::string& forNone, size_t longest = 64);

void requireOtherThanBoard(const std::string& path);  ///< throws a Refusal

class OutputFiles {
 public:
  /// '*' stands for the board's name. Names come from boards, so the file always lies in the
  /// board's folder. Throws a Refusal for a name that is taken by another file of the run or by the
  /// board.
  void add(const std::string& name, std::string content);
  void addAt(const std::string& path, std::string content);  ///< where the person has chosen
  /// A file that an earlier run may have left. Unless this run has one of that name, it goes.
  void retire(const std::string& name);

  std::vector<std::string> paths() const;
  bool anyExists() const;
  void write() const;  ///< throws a Refusal that names file and cause

 private:
  struct File {
    std::string path, content;
  };
  std::vector<File> files_;
  std::vector<std::string> retired_;
};
