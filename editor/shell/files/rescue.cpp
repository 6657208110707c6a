#include "editor/shell/files/rescue.h"

#include <cstdio>
#include <utility>
#include <vector>

#include "editor/base/paths.h"
#include "editor/shell/files/board_file.h"
#include "platform/own_files.h"
#include "zibdb.h"

namespace {

constexpr std::string_view kNoteEnd = ".rescues";

std::string takenUp;

std::string noteOf(const std::string& rescue) {
  const std::string folder = folderOf(rescue);
  return folder + "." + rescue.substr(folder.size()).append(kNoteEnd);
}

std::vector<std::string> placesFor(const std::string& boardFolder) {
  return {boardFolder, platform::personalFolder() + "/rescued/", "/var/tmp/"};
}

/// "" when nothing can be made there.
std::string claimIn(const std::string& folder) {
  constexpr int kMostRescues = 1000;
  if (folder.starts_with(platform::personalFolder())) platform::makeFolder(folder);
  for (int number = 1; number <= kMostRescues; ++number) {
    const std::string count = number == 1 ? "" : "-" + std::to_string(number);
    const std::string name = folder + "Backup0" + count + ".zib";
    if (platform::claimFile(name, CurrentBoardName)) return name;
  }
  return {};
}

std::vector<std::string> rescuesOf(const std::string& board) {
  std::vector<std::string> rescues;
  for (const std::string& folder : placesFor(folderOf(board))) {
    for (const std::string& note : platform::filesIn(folder)) {
      if (!note.starts_with(".Backup0") || !note.ends_with(kNoteEnd)) continue;
      std::string named;
      if (!platform::readFile(folder + note, named) || named != board) continue;
      rescues.push_back(folder + note.substr(1, note.size() - 1 - kNoteEnd.size()));
    }
  }
  return rescues;
}

}  // namespace

std::string writeRescue(bool (*write)(const char* path)) {
  const std::string home = isUntitled() ? platform::fullName(".") : folderOf(CurrentBoardName);
  for (const std::string& folder : placesFor(home)) {
    const std::string rescue = claimIn(folder);
    if (rescue.empty()) continue;
    if (!write(rescue.c_str())) {
      platform::removeFile(rescue);
      continue;
    }
    if (const platform::File note = platform::openOwnFile(noteOf(rescue), "w"))
      std::fputs(CurrentBoardName, note.get());
    std::fprintf(stderr, "Vantry: the board was rescued to %s\n", rescue.c_str());
    return rescue;
  }
  std::fprintf(stderr, "Vantry: the board could not be rescued\n");
  return {};
}

void tellOfRescues(const std::string& board) {
  std::string newer;
  for (const std::string& rescue : rescuesOf(board))
    if (platform::fileTime(rescue) >= platform::fileTime(board)) newer += "\n" + rescue;
  if (newer.empty()) return;
  UMessage(("The editor ended before this board was saved. Newer work lies in" + newer).c_str());
}

void takeUpRescue(const std::string& rescue) { takenUp = rescue; }

void boardIsSaved(const std::string& board) {
  for (const std::string& rescue : rescuesOf(board)) platform::removeFile(noteOf(rescue));
  const std::string rescue = std::exchange(takenUp, {});
  if (rescue.empty() || rescue == board) return;
  platform::removeFile(noteOf(rescue));
  platform::removeFile(rescue);
}
