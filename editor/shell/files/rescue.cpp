#include "editor/shell/files/rescue.h"

#include <algorithm>
#include <cstdio>
#include <set>
#include <utility>
#include <vector>

#include "editor/base/paths.h"
#include "editor/shell/files/board_file.h"
#include "editor/shell/files/rescue_notes.h"
#include "messages/shell.h"
#include "platform/own_files.h"
#include "zibdb.h"
#include "zibdb/message_format.h"

namespace {

using namespace texts::rescue;

/// What the open board has come from, until it is saved.
struct Taken {
  std::string rescue;  ///< goes then
  std::string board;   ///< which that is a copy of
  std::vector<RescueNote> notes;
} taken;

std::set<std::string> knownStamps;  ///< of the copies that the person knows of

/// A board that has come from a copy is still the one that this was a copy of.
std::string workBehind(const std::string& name) {
  return name == CurrentBoardName && !taken.board.empty() ? taken.board : fileOf(name);
}

/// Of editors that have ended. Their copies are where the person finds them.
std::vector<RescueNote> unsavedWork(const std::string& work) {
  const std::string saved = hasFile(work) ? platform::fileStamp(work) : "";
  std::vector<RescueNote> unsaved;
  for (RescueNote note : notesOf(work)) {
    if (isAtWork(note) || note.stamp == saved) continue;
    note.copy = copyToOffer(note);
    if (!note.copy.empty()) unsaved.push_back(note);
  }
  return unsaved;
}

/// With a save: whose work it is has gone on, and knew of the copy. What this process has backed up
/// is in the file now. And nothing is lost with a note whose copy somebody has deleted.
bool maySaveEnd(const RescueNote& note) {
  if (isAtWork(note)) return false;
  const bool isOwnBackup = isOwn(note) && !isRescue(note.copy);
  const bool isKnown = isOwnBackup || knownStamps.contains(note.stamp);
  return (isMine(note) && isKnown) || copyNow(note).empty();
}

}  // namespace

std::string writeRescue(const std::string& work, bool (*write)(const char* path)) {
  const bool isFootprint = work == kFootprintWork;
  const std::string home = isFootprint     ? rescueFolder()
                           : hasFile(work) ? folderOf(workBehind(work))
                                           : platform::workingFolder() + "/";
  for (const std::string& folder : placesBeside(home)) {
    const std::string rescue = claimRescue(folder, isFootprint ? ".llb" : ".zib");
    if (rescue.empty()) continue;
    if (!write(rescue.c_str())) {
      platform::removeFile(rescue);
      continue;
    }
    noteCopy(work, rescue);
    std::fprintf(stderr, "Vantry: the %s was rescued to %s\n", isFootprint ? "footprint" : "board",
                 rescue.c_str());
    return rescue;
  }
  std::fprintf(stderr, "Vantry: the board could not be rescued\n");
  return {};
}

void noteCopy(const std::string& work, const std::string& copy) {
  if (makeNote(workBehind(work), copy) && isRescue(copy)) forgetBackups(work);
}

void forgetBackups(const std::string& work) {
  for (const RescueNote& note : notesOf(workBehind(work)))
    if (isOwn(note) && !isRescue(note.copy)) forget(note);
}

void dismissCopy(const std::string& copy) {
  for (const RescueNote& note : notesAbout(copy)) forget(note);
}

std::vector<std::string> unsavedCopies(const std::string& work) {
  std::vector<std::string> copies;
  for (const RescueNote& note : unsavedWork(work)) copies.push_back(note.copy);
  return copies;
}

void tellOfRescues(const std::string& work) {
  std::string copies;
  for (const RescueNote& note : unsavedWork(work)) {
    copies += "\n" + note.copy;
    if (!isOwn(note)) knownStamps.insert(note.stamp);  // the person may come back to it
  }
  if (copies.empty()) return;
  const int what = work == kFootprintWork ? kFootprintLeft
                   : hasFile(work)        ? kBoardLeft
                                          : kNewBoardLeft;
  UMessage(messageText(what, copies).c_str());
}

void takeUpRescue(const std::string& copy, bool isRestart) {
  taken = {};
  if (hasSwitch('b') && !isRestart) return;  // a batch changes the file that it was given
  taken.notes = notesAbout(copy);
  for (const RescueNote& note : taken.notes) knownStamps.insert(note.stamp);
  if (isRestart || (!taken.notes.empty() && isRescue(copy))) taken.rescue = copy;
  if (taken.notes.empty()) return;
  const RescueNote& note = taken.notes.front();
  const bool hasItsName = isRestart && platform::isSameFile(note.work, CurrentBoardName);
  if (hasFile(note.work) && !hasItsName) taken.board = note.work;
  if (hasFile(note.work) || isRestart) knowBoardFile(note.known);
}

const std::string& boardOfOpenCopy() { return taken.board; }

void boardIsSaved(const std::string& board) {
  const Taken done = std::exchange(taken, {});
  const bool isOurs = std::ranges::all_of(done.notes, maySaveEnd);
  for (const std::vector<RescueNote>& notes : {notesOf(board), done.notes})
    for (const RescueNote& note : notes)
      if (maySaveEnd(note)) forget(note);
  if (isOurs && !done.rescue.empty() && done.rescue != board) platform::removeFile(done.rescue);
}
