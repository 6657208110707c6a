#include "editor/shell/files/rescue.h"

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <filesystem>
#include <set>
#include <sstream>
#include <utility>
#include <vector>

#include "editor/base/paths.h"
#include "editor/shell/files/board_file.h"
#include "messages/shell.h"
#include "platform/own_files.h"
#include "platform/process_mark.h"
#include "zibdb.h"
#include "zibdb/message_format.h"

namespace {

namespace fs = std::filesystem;
using namespace texts::rescue;

constexpr std::string_view kNoteEnd = ".rescues";
constexpr std::string_view kRescue = "Backup0";
constexpr std::string_view kBackup = "BACKUP";
constexpr char kLastPlace[] = "/var/tmp/";

/// What a hidden note tells, a line each.
struct Note {
  std::string file;
  std::string work;  ///< the name of the board
  std::string copy;
  std::string stamp;    ///< of the copy: backups move on to other names
  std::string known;    ///< stamp of the board's own file as that editor knew it
  std::string process;  ///< mark of the one that has made it; while it runs nothing is lost
};

/// What the open board has come from, until it is saved.
struct Taken {
  std::string rescue;  ///< goes then
  std::vector<Note> notes;
} taken;

std::set<std::string> toldStamps;  ///< of the copies that the person knows of

std::string fileName(const std::string& path) { return path.substr(folderOf(path).size()); }
bool hasFile(const std::string& work) { return work.starts_with('/'); }
std::string ownFolder() { return platform::personalFolder() + "/rescued/"; }

std::vector<std::string> placesBeside(const std::string& folder) {
  return {folder, ownFolder(), kLastPlace};
}

/// However it was opened, it has its notes in one place.
std::string fileOf(const std::string& work) {
  return hasFile(work) ? platform::nameBehindLinks(work) : work;
}

/// Of fileOf(). Nobody knows in which folder the editor will start next.
std::vector<std::string> notePlaces(const std::string& work) {
  std::vector<std::string> places = placesBeside(folderOf(work));
  if (!hasFile(work)) places.erase(places.begin());
  return places;
}

/// "" when nothing can be made there.
std::string claimIn(const std::string& folder, const std::string& ending) {
  constexpr int kMostRescues = 1000;
  if (folder == ownFolder()) platform::makeFolder(folder);
  for (int number = 1; number <= kMostRescues; ++number) {
    const std::string count = number == 1 ? "" : "-" + std::to_string(number);
    const std::string name = folder + std::string(kRescue) + count + ending;
    if (platform::claimFile(name, CurrentBoardName)) return name;
  }
  return {};
}

/// Beside the note about a backup: the same once more, for the backups of others push that out.
std::string twinOf(const std::string& note) { return note + ".copy"; }

void makeTwin(const std::string& copy, const std::string& note) {
  std::error_code noLink, ignored;
  platform::removeFile(twinOf(note));
  if (!fileName(copy).starts_with(kBackup)) return;
  fs::create_hard_link(copy, twinOf(note), noLink);
  if (noLink) fs::copy_file(copy, twinOf(note), ignored);
}

void forget(const Note& note) {
  platform::removeFile(note.file);
  platform::removeFile(twinOf(note.file));
}

/// A backup has moved on when it is no longer what was noted. "" when it has gone.
std::string copyNow(const Note& note) {
  if (platform::fileStamp(note.copy) == note.stamp) return note.copy;
  const std::string folder = folderOf(note.copy);
  for (const std::string& name : platform::filesIn(folder))
    if ((name.starts_with(kBackup) || name.starts_with(kRescue)) &&
        platform::fileStamp(folder + name) == note.stamp)
      return folder + name;
  return {};
}

/// Where the person finds it. "" when it has gone.
std::string copyToOffer(const Note& note) {
  const std::string copy = copyNow(note), twin = twinOf(note.file);
  if (!copy.empty() || platform::fileStamp(twin) != note.stamp) return copy;
  const std::string free = claimIn(folderOf(note.copy), ".zib");
  return !free.empty() && platform::renameFile(twin, free) ? free : twin;
}

/// A note beside its board goes along when somebody moves or copies the folder.
void followFolder(Note& note, const std::string& folder) {
  if (folder == ownFolder() || folder == kLastPlace) return;
  const std::string former = folderOf(note.work);
  for (std::string* file : {&note.work, &note.copy})
    if (folderOf(*file) == former) *file = folder + fileName(*file);
}

std::vector<Note> notesIn(const std::vector<std::string>& places) {
  std::vector<Note> notes;
  for (const std::string& folder : places) {
    for (const std::string& name : platform::filesIn(folder)) {
      std::string text;
      const bool isNote = name.starts_with('.') && name.ends_with(kNoteEnd);
      if (!isNote || !platform::readFile(folder + name, text)) continue;
      Note note;
      note.file = folder + name;
      std::istringstream lines(text);
      for (std::string* line : {&note.work, &note.copy, &note.stamp, &note.known, &note.process})
        std::getline(lines, *line);
      followFolder(note, folder);
      notes.push_back(std::move(note));
    }
  }
  return notes;
}

std::vector<Note> notesOf(const std::string& work) {
  std::vector<Note> notes = notesIn(notePlaces(fileOf(work)));
  std::erase_if(notes, [&](const Note& note) {
    return note.work != work && !(hasFile(work) && platform::isSameFile(note.work, work));
  });
  return notes;
}

std::vector<Note> notesAbout(const std::string& copy) {
  std::vector<Note> notes = notesIn(placesBeside(folderOf(copy)));
  std::erase_if(notes, [&](const Note& note) { return copyNow(note) != copy; });
  return notes;
}

bool isOwn(const Note& note) { return note.process == platform::processMark(); }

/// Of an editor on another machine only its notes tell, and it makes a new one now and then.
bool isAtWork(const Note& note) {
  constexpr int64_t kDay = 24 * 60 * 60;  // seconds
  const platform::Life life = platform::lifeOf(note.process);
  if (life == platform::Life::Unknown)
    return std::time(nullptr) - platform::fileTime(note.file) < kDay;
  return life == platform::Life::Running && !isOwn(note);
}

/// Of editors that have ended. Their copies are where the person finds them.
std::vector<Note> unsavedWork(const std::string& work) {
  const std::string saved = hasFile(work) ? platform::fileStamp(work) : "";
  std::vector<Note> unsaved;
  for (Note note : notesOf(work)) {
    if (isAtWork(note) || note.stamp == saved) continue;
    note.copy = copyToOffer(note);
    if (!note.copy.empty()) unsaved.push_back(note);
  }
  return unsaved;
}

}  // namespace

std::string writeRescue(const std::string& work, bool (*write)(const char* path)) {
  const bool isFootprint = work == kFootprintWork;
  const std::string home = isFootprint     ? ownFolder()
                           : hasFile(work) ? folderOf(fileOf(work))
                                           : platform::workingFolder() + "/";
  for (const std::string& folder : placesBeside(home)) {
    const std::string rescue = claimIn(folder, isFootprint ? ".llb" : ".zib");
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

void noteCopy(const std::string& nameOfWork, const std::string& copy) {
  const std::string work = fileOf(nameOfWork);
  const std::string process = platform::processMark();
  const std::string name = "." + fileName(work) + "-" + process + std::string(kNoteEnd);
  for (const std::string& folder : notePlaces(work)) {
    if (folder == ownFolder()) platform::makeFolder(folder);
    platform::File note = platform::openOwnFile(folder + name, "w");
    if (!note) continue;
    const std::string lines =
        work + "\n" + copy + "\n" + platform::fileStamp(copy) + "\n" + knownBoardFile() + "\n";
    std::fputs((lines + process + "\n").c_str(), note.get());
    if (std::fclose(note.release()) == 0)  // a full disk is told of only now
      return makeTwin(copy, folder + name);
    platform::removeFile(folder + name);
  }
}

void forgetCopies(const std::string& work) {
  for (const Note& note : notesOf(work))
    if (isOwn(note)) forget(note);
}

void dismissCopy(const std::string& copy) {
  for (const Note& note : notesAbout(copy)) forget(note);
}

std::vector<std::string> unsavedCopies(const std::string& work) {
  std::vector<std::string> copies;
  for (const Note& note : unsavedWork(work)) copies.push_back(note.copy);
  return copies;
}

void tellOfRescues(const std::string& work) {
  std::string copies;
  for (const Note& note : unsavedWork(work)) {
    copies += "\n" + note.copy;
    toldStamps.insert(note.stamp);
  }
  if (copies.empty()) return;
  const int what = work == kFootprintWork ? kFootprintLeft
                   : hasFile(work)        ? kBoardLeft
                                          : kNewBoardLeft;
  UMessage(messageText(what, copies).c_str());
}

void takeUpRescue(const std::string& copy, bool isRestart) {
  taken = {};
  if (copy.empty()) return;
  taken.notes = notesAbout(copy);
  const bool isRescue = !taken.notes.empty() && fileName(copy).starts_with(kRescue);
  if (isRestart || isRescue) taken.rescue = copy;
  if (isRestart && isRescue) knowBoardFile(taken.notes.front().known);
}

std::string workOfOpenCopy() { return taken.notes.empty() ? "" : taken.notes.front().work; }

void boardIsSaved(const std::string& board) {
  const std::string saved = platform::fileStamp(board);
  for (const Note& note : notesOf(board)) {
    // Another editor on this board may have ended since it was opened here.
    const bool isUntold =
        note.stamp != saved && !toldStamps.contains(note.stamp) && !copyNow(note).empty();
    if (isOwn(note) || (!isUntold && !isAtWork(note))) forget(note);
  }
  const Taken done = std::exchange(taken, {});
  for (const Note& note : done.notes) forget(note);
  if (!done.rescue.empty() && done.rescue != board) platform::removeFile(done.rescue);
}
