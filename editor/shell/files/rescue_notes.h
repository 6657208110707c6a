// The hidden notes that tell whose copy of which work is where, and those copies themselves.
//
// Beside the note about a backup lies the same backup once more: those of others push it out.
#pragma once

#include <string>
#include <vector>

/// A line each.
struct RescueNote {
  std::string file;
  std::string work;  ///< the name of the board
  std::string copy;
  std::string stamp;    ///< of the copy: backups move on to other names
  std::string known;    ///< stamp of the board's own file as that editor knew it
  std::string process;  ///< mark of the one that has made it; while it runs nothing is lost
  std::string person;   ///< whose work it is
};

bool hasFile(const std::string& work);
std::string fileOf(
    const std::string& work);  ///< however it was opened, it has its notes in one place
std::string rescueFolder();    ///< the person's own

/// Where a copy can go that belongs in that folder, the best place first.
std::vector<std::string> placesBeside(const std::string& folder);

/// An empty file for a rescue; "" when nothing can be made there.
std::string claimRescue(const std::string& folder, const std::string& ending);
bool isRescue(const std::string& file);  ///< by its name

bool makeNote(const std::string& work, const std::string& copy);
void forget(const RescueNote& note);
std::vector<RescueNote> notesOf(const std::string& work);
std::vector<RescueNote> notesAbout(const std::string& copy);

std::string copyNow(const RescueNote& note);      ///< "" when it has gone
std::string copyToOffer(const RescueNote& note);  ///< the same, where the person finds it

bool isMine(const RescueNote& note);    ///< of this person, on whatever machine
bool isOwn(const RescueNote& note);     ///< of this process
bool isAtWork(const RescueNote& note);  ///< of another one, which still runs
