// What a file that is merged has: its parts and nets, and which pins are in them.
//
// It is read to its end before anything changes, so a damaged file leaves the board as it is.
#pragma once

#include <map>
#include <string>
#include <utility>
#include <vector>

#include "zibdb/core/database/aspects.h"
#include "zibdb/core/files/board_file.h"
#include "zibdb/files.h"
#include "zibdb/numbers.h"

/// Parts and nets of the board take the place and the pins that the file has.
inline bool updatesBoard(int loadFlags) {
  return loadFlags & kLoadComponents && loadFlags & kLoadNets && !(loadFlags & kLoadRenamed);
}

struct FilePart {
  std::string name, firstName;  ///< that is what the schematic calls it
  int32_t uid = 0;
  Point at = {};
  bool isVia = false, isOfSchematic = true;
  int pads = 0, timesTold = 0;  ///< other names, to the schematic
  int32_t idInNetlist = 0;
  std::map<int, int> nets = {};  ///< their positions, by pin
};

struct FileNet {
  std::string name;
  int32_t uid = 0;
};

/// Who has changed something since the two sides have parted. In a file that is no copy all counts
/// as changed.
struct Changed {
  bool onBoard = false, inFile = true;
  bool isAlike = false;  ///< now

  bool isOnlyOnBoard() const { return onBoard && !inFile; }
  bool byBoth() const { return onBoard && inFile && !isAlike; }
};

class FileScope {
 public:
  /// Throws BadFile when it can not be merged into the active board with these flags.
  FileScope(const char* path, int flags);

  /// From its start, and as it was then: somebody may replace it while it is merged.
  BoardFile file() const { return file_.again(); }
  const dbView& version() const { return version_; }  ///< the file's header, all 0 without one
  bool hasHeader() const { return version_.baseUnitInches != 0; }
  /// It was a copy of this board once, or the board of it, so uids tell what is the same.
  bool isCopy() const { return isCopy_; }
  const SaveHistory& saves() const { return saves_; }
  bool hasNews() const;  ///< false: the board has come through all saves of the copy
  Changed changeOf(int32_t uid, int32_t uidInFile, int32_t aspect) const;
  /// Of the pads of a part. Where one side has given it another footprint, that counts more than a
  /// pad that the other has corrected.
  Changed changeOfPads(int32_t uid, int32_t uidInFile) const;
  bool isTemplate() const { return parts_.size() == 1; }  ///< it is merged for its rules
  /// Whether a net or layer stays with the board's.
  bool leavesRules(int32_t uid, int32_t uidInFile, Aspect rules) const;

  // By position, from 1.
  const std::vector<FilePart>& parts() const { return parts_; }
  const std::vector<FileNet>& nets() const { return nets_; }
  /// The corners where drawings of the board itself begin, by their uids.
  const std::map<int32_t, Point>& drawings() const { return drawings_; }
  /// What the schematic says of the part at that position: the name id of the text, 0 none.
  int fieldOf(int position, const char* property) const;

 private:
  void note(int kind, const BoardFile& file);
  void noteAttribute(const DbAttr& attribute, const std::string& name);

  const BoardFile file_;
  dbView version_ = {};
  bool isCopy_ = false;
  SaveHistory saves_;
  std::vector<FilePart> parts_ = std::vector<FilePart>(1);
  std::vector<FileNet> nets_ = std::vector<FileNet>(1);
  std::map<int32_t, Point> drawings_;
  std::map<std::pair<int, int>, std::string> fields_;  ///< by the part's position and their number
};
