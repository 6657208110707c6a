// What the library manager's window shares with the work that it offers.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/windows.h"
#include "zibdb/footprint_preview.h"

namespace library_manager {

constexpr int kNoLibrary = -1;
constexpr char kEnglishTemplate[] = "template.imp";

enum ControlId {
  kLibraries = 1000,
  kFootprints = 1001,
  kAdd = 1002,
  kRemove = 1003,
  kSave = 1010,
  kDelete = 1011,
  kCreate = 1012,
  kSaveAs = 1014,
  kLibrariesFrame = 1030,
  kFootprintsFrame = 1031,
};

struct Manager {
  platform::WindowId window = nullptr;
  FootprintPreview scratch;            ///< the footprint that is being edited
  bool usesOwn = false;                ///< its database is the active one
  bool isAside = false;                ///< while a sheet that only boards have is in front
  bool viewIsGoing = false;            ///< somebody ends the library window already
  std::vector<std::string> libraries;  ///< full paths, as the list shows them
  int current = kNoLibrary;            ///< where the footprint came from
  std::string footprint;               ///< its name there
  std::string known;                   ///< stamp of that library as this manager knows it
  std::string copy;                    ///< of it as it is now; empty while there is none
};
extern std::unique_ptr<Manager> manager;  ///< null while it is closed

// ---------------------------------------------------------------- the two databases

void useDatabase(bool own);           ///< or the board's
bool emptyScratch(const char* from);  ///< makes the manager's own anew, from a template
void endTool();

// ---------------------------------------------------------------- libraries

/// Shows the bound libraries and the footprints of the selected ones. Their numbers may have
/// changed: all is found again by path.
void relist(const std::vector<std::string>& selected, const std::string& current);
void scanFootprints();
void addLibraries();
void removeLibraries();

// ---------------------------------------------------------------- footprints

void openFootprint(int entry);
void createFootprint();
void deleteSelected();
void offerRescued();  ///< what an editor that has ended left unsaved
void dropCopy();      ///< the footprint is saved, or given up

/// These give false while the footprint is neither saved nor given up.
bool save();
bool saveAs();
bool offerToSave();

}  // namespace library_manager
