/*
 * Keeps hidden text files that tell which copy holds the unsaved work of which board, and finds
 * both again later. makeNote writes one field to a line and notesIn reads them back in the same
 * order, so the two must change together. A copy is known by its stamp rather than its name:
 * copyNow tries the noted name, then other copies nearby, then the twin kept beside the note.
 * notesOf searches from the work and notesAbout from a copy. Notes of this process are remembered
 * in ownNotes, so that keepNotesFresh can renew them and isAtWork can judge by age elsewhere.
 */
#include "editor/shell/files/rescue_notes.h"

#include <filesystem>
#include <functional>
#include <set>
#include <sstream>

#include "editor/base/paths.h"
#include "editor/shell/files/board_file.h"
#include "editor/shell/files/rescue.h"
#include "platform/own_files.h"
#include "platform/process_mark.h"

namespace {

namespace fs = std::filesystem;

constexpr std::string_view kNoteEnd = ".rescues";
// Differs from the prefix of backups in case, and the comparisons heed case: "BACKUP1.zib" is no
// rescue.
constexpr std::string_view kRescue = "Backup0";
constexpr std::string_view kBackup = "BACKUP";
constexpr char kLastPlace[] = "/var/tmp/";

// Full names, added by makeNote once a note is written; one leaves when it can no longer be
// refreshed.
std::set<std::string> ownNotes;

std::string fileName(const std::string& path) { return path.substr(folderOf(path).size()); }

/// Of fileOf(). Nobody knows in which folder the editor will start next.
std::vector<std::string> notePlaces(const std::string& work) {
  std::vector<std::string> places = placesBeside(folderOf(work));
  // Work without a file has no folder of its own, so only the two common places remain.
  if (!hasFile(work)) places.erase(places.begin());
  return places;
}

/// The board's name and more must fit into a name of 255 bytes. A process has one note about its
/// newest backup, and one about each rescue.
std::string noteName(const std::string& work, const std::string& copy, const std::string& process) {
  // For amp.zib and process P a backup gives ".amp.zib-P.rescues", which the next backup replaces;
  // the rescue Backup0-2.zib gives ".amp.zib-P-Backup0-2.zib.rescues" and stands beside it. A name
  // of 151 bytes or more becomes its hash, which is enough because the work is read from the
  // note's text, not from its name.
  constexpr size_t kLongest = 150;
  std::string name = fileName(work);
  if (name.size() > kLongest) name = std::to_string(std::hash<std::string>{}(name));
  const std::string rescue = isRescue(copy) ? "-" + fileName(copy) : "";
  return "." + name + "-" + process + rescue + std::string(kNoteEnd);
}

// The added ending also keeps notesIn from taking the twin for a note.
std::string twinOf(const std::string& note) { return note + ".copy"; }

// The former twin goes first, since neither a link nor this kind of copy replaces an existing
// file. A hard link keeps the content when the backup's own name is removed; where none can be
// made, a real copy is tried. If that fails too, the note stands without a twin.
void makeTwin(const std::string& copy, const std::string& note) {
  std::error_code noLink, ignored;
  platform::removeFile(twinOf(note));
  if (!fileName(copy).starts_with(kBackup)) return;
  fs::create_hard_link(copy, twinOf(note), noLink);
  if (noLink) fs::copy_file(copy, twinOf(note), ignored);
}

/// Also to another disk.
bool moveFile(const std::string& from, const std::string& to) {
  // Overwriting is needed because copyToOffer passes a target name that is already claimed.
  std::error_code error;
  return platform::renameFile(from, to) ||
         (fs::copy_file(from, to, fs::copy_options::overwrite_existing, error) &&
          platform::removeFile(from));
}

/// A note beside its board goes along when somebody moves or copies the folder.
void followFolder(RescueNote& note, const std::string& folder) {
  if (folder == rescueFolder() || folder == kLastPlace) return;
  // Taken before the loop, which changes note.work first. A note naming /a/x.zib and
  // /a/BACKUP1.zib but found in /b/ then speaks of /b/x.zib and /b/BACKUP1.zib; a copy that lay
  // outside /a/ keeps its path.
  const std::string former = folderOf(note.work);
  for (std::string* file : {&note.work, &note.copy})
    if (folderOf(*file) == former) *file = folder + fileName(*file);
}

std::vector<RescueNote> notesIn(const std::vector<std::string>& places) {
  std::vector<RescueNote> notes;
  for (const std::string& folder : places) {
    for (const std::string& name : platform::filesIn(folder)) {
      std::string text;
      const bool isNote = name.starts_with('.') && name.ends_with(kNoteEnd);
      if (!isNote || !platform::readFile(folder + name, text)) continue;
      RescueNote note;
      note.file = folder + name;
      std::istringstream lines(text);
      // A note with fewer lines leaves the last fields empty, which isMine relies on for the
      // person.
      for (std::string* line :
           {&note.work, &note.copy, &note.stamp, &note.known, &note.process, &note.person})
        std::getline(lines, *line);
      followFolder(note, folder);
      notes.push_back(std::move(note));
    }
  }
  return notes;
}

}  // namespace

// An absolute path is a file; any other text, such as kFootprintWork, is only a name.
bool hasFile(const std::string& work) { return work.starts_with('/'); }

std::string fileOf(const std::string& work) {
  return hasFile(work) ? platform::nameBehindLinks(work) : work;
}

std::string rescueFolder() { return platform::personalFolder() + "/rescued/"; }

// In order of preference: writers stop at the first that works, readers look through all.
std::vector<std::string> placesBeside(const std::string& folder) {
  return {folder, rescueFolder(), kLastPlace};
}

std::string claimRescue(const std::string& folder, const std::string& ending) {
  constexpr int kMostRescues = 1000;
  if (folder == rescueFolder()) platform::makeFolder(folder);
  // Number 1 gives "Backup0.zib", number 2 "Backup0-2.zib". After a thousand names that cannot be
  // claimed the result is empty, and callers try the next folder.
  for (int number = 1; number <= kMostRescues; ++number) {
    const std::string count = number == 1 ? "" : "-" + std::to_string(number);
    const std::string name = folder + std::string(kRescue) + count + ending;
    if (platform::claimFile(name, CurrentBoardName)) return name;
  }
  return {};
}

bool isRescue(const std::string& file) { return fileName(file).starts_with(kRescue); }

bool makeNote(const std::string& work, const std::string& copy) {
  const std::string process = platform::processMark();
  for (const std::string& folder : notePlaces(work)) {
    if (folder == rescueFolder()) platform::makeFolder(folder);
    const std::string name = folder + noteName(work, copy, process);
    platform::dropLink(name);
    platform::SafeWriter note(name);
    for (const std::string& line : {work, copy, platform::fileStamp(copy), knownBoardFile(),
                                    process, platform::personalFolder()})
      note.write(line + "\n");
    // Only a committed note is remembered and gets a twin; otherwise the remains are removed and
    // the next place is tried.
    if (note.commit()) {
      ownNotes.insert(name);
      makeTwin(copy, name);
      return true;
    }
    platform::removeFile(name);
  }
  return false;
}

void keepNotesFresh() {
  std::erase_if(ownNotes, [](const std::string& note) { return !platform::refreshSign(note); });
}

void forget(const RescueNote& note) {
  platform::removeFile(note.file);
  platform::removeFile(twinOf(note.file));
}

std::vector<RescueNote> notesOf(const std::string& work) {
  std::vector<RescueNote> notes = notesIn(notePlaces(fileOf(work)));
  std::erase_if(notes, [&](const RescueNote& note) {
    // Two paths may lead to one file, so files are compared as such; names without a file must
    // match exactly.
    return note.work != work && !(hasFile(work) && platform::isSameFile(note.work, work));
  });
  return notes;
}

std::vector<RescueNote> notesAbout(const std::string& copy) {
  std::vector<RescueNote> notes = notesIn(placesBeside(folderOf(copy)));
  // Compares where the copy is now, so a note still counts when its copy has been renamed.
  std::erase_if(notes, [&](const RescueNote& note) { return copyNow(note) != copy; });
  return notes;
}

std::string copyNow(const RescueNote& note) {
  if (platform::fileStamp(note.copy) == note.stamp) return note.copy;
  for (const std::string& folder : placesBeside(folderOf(note.copy)))
    for (const std::string& name : platform::filesIn(folder))
      if ((name.starts_with(kBackup) || name.starts_with(kRescue)) &&
          platform::fileStamp(folder + name) == note.stamp)
        return folder + name;
  const std::string twin = twinOf(note.file);
  return platform::fileStamp(twin) == note.stamp ? twin : "";
}

std::string copyToOffer(const RescueNote& note) {
  const std::string copy = copyNow(note);
  // A twin is hidden and goes with its note, so it is moved to a rescue name before it is offered.
  // If a move fails, the claimed name is given up; if all places fail, the twin itself is offered.
  if (copy != twinOf(note.file)) return copy;
  for (const std::string& folder : placesBeside(folderOf(note.copy))) {
    const std::string free = claimRescue(folder, ".zib");
    if (free.empty()) continue;
    if (moveFile(copy, free)) return free;
    platform::removeFile(free);
  }
  return copy;
}

/// Who has the same name on two machines has the same folder there. Older notes tell of nobody.
bool isMine(const RescueNote& note) {
  return note.person.empty() || note.person == platform::personalFolder();
}

bool isOwn(const RescueNote& note) { return note.process == platform::processMark(); }

/// Of an editor on another machine only its notes tell.
bool isAtWork(const RescueNote& note) {
  // Applies only where the life of the process is unknown: a note refreshed 599 seconds ago counts
  // as at work, one of 600 does not. This process never counts as at work on its own notes while
  // it is known to run.
  constexpr int64_t kLongestWork = 600;  // seconds; keepNotesFresh has to wait for its end
  const platform::Life life = platform::lifeOf(note.process);
  if (life == platform::Life::Unknown) return platform::ageOfSign(note.file) < kLongestWork;
  return life == platform::Life::Running && !isOwn(note);
}
