// Copies of work that has changed since it was saved: the backups, and the rescue that is written
// when the editor must end without asking anybody.
//
// A rescue replaces no file: it is "Backup0.zib", else "Backup0-2.zib" and so on, beside the board
// or, where that fails, in the person's own folder. A hidden note tells whose copy is where, so
// that whoever opens that board next is told. What has no file yet is noted in the person's own
// folder, and told of at the next start. A backup that was noted outlives those that push it out.
//
// A note goes in one way only: whose work it is saves the board, and knows of the copy. A save by
// anybody else ends nothing.
#pragma once

#include <string>
#include <vector>

/// Footprints of the library manager, as a name of work.
constexpr char kFootprintWork[] = "footprint";

/// Calls `write` with one free name after the other until it succeeds. That name, or "".
std::string writeRescue(const std::string& work, bool (*write)(const char* path));
void noteCopy(const std::string& work, const std::string& copy);  ///< the newest of this process
void keepNotesFresh();  ///< now and then: so other machines see that this process still runs
void forgetBackups(const std::string& work);  ///< of this process: nobody will miss them

void dismissCopy(const std::string& copy);  ///< the person has been asked about it

/// Left by an editor that has ended, and not what the work's own file holds. Clocks are set back
/// and archives bring times of elsewhere, so which of the two is newer nobody knows.
std::vector<std::string> unsavedCopies(const std::string& work);
void tellOfRescues(const std::string& work);

/// The board that is open now has come from that file; "": from none. After a restart that is a
/// rescue, and it goes with the first save.
void takeUpRescue(const std::string& copy, bool isRestart = false);
/// The file that it is a copy of, "" when it is no such copy.
const std::string& boardOfOpenCopy();
void boardIsSaved(const std::string& board);
