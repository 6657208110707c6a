// A file that may be a copy of this board: what it has of the same parts and nets.
//
// A board from elsewhere counts its uids alike, and they mean something else there. So most of them
// must be of something alike, for a file to be a copy.
#pragma once

#include <cstdint>
#include <limits>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "zibdb/core/files/board_file.h"
#include "zibdb/core/merge/way_to_board.h"
#include "zibdb/database.h"
#include "zibdb/numbers.h"

/// As a swapped pin names it: its uid, and what it was called then.
using PartOfPin = std::pair<int32_t, std::string>;

/// What a part or a pin was before the schematic was told of another one, and how often it was.
struct ToldName {
  std::string first;
  int times = 0;
};

struct FilePart {
  std::string name, firstName, value;
  int32_t uid = 0;
  bool isOfSchematic = true, isVia = false;
  Point placeInFile = {}, place = {};    ///< the other one on the board
  std::map<int, std::string> nets = {};  ///< by pin, as the board calls them
  ToldName told = {};
  std::set<int> swappedPins = {};
  int pads = 0;
};

struct FileNet {
  std::string name;
  int32_t uid = 0;
  int onBoard = 0;             ///< which it is there
  int common = 0, others = 0;  ///< pins of the board that have it there, too, and that have not
};

struct CopiedBoard {
  explicit CopiedBoard(BoardFile file);

  bool isOlderThanCopy(int32_t uid) const { return uid >= lastBeforeCopy_; }
  /// The board has it from an earlier merge.
  bool isBrought(const FilePart& part) const;
  /// Both sides have made one of that name since.
  bool isMadeTwice(const FileNet& net) const;

  bool isCopy = false;                                     ///< of this board, not another one
  std::vector<FilePart> parts = std::vector<FilePart>(1);  ///< by position
  std::vector<FileNet> nets = std::vector<FileNet>(1);     ///< by position
  std::set<PartOfPin> swapped;                             ///< those that its swapped pins name
  WayToBoard way;

 private:
  bool isNewerThanCopy(int32_t uid) const;
  void read(BoardFile& file);
  void noteNet(const DbNet& net, const std::string& name);
  void noteConnection(const DbConn& connection);
  void noteObstacle(const DbObs& drawn);
  void noteFormerName(const DbAttr& former, const std::string& name);
  void noteUid(int32_t uid, int (*findOnBoard)(int uid));

  int32_t lastBeforeCopy_ = std::numeric_limits<int32_t>::max();  ///< uids count down
};

/// Of the board, 0 none; no free vias.
int partOfUid(int32_t uid);
/// What the schematic calls a part of the board.
std::string firstNameOf(int component);
ToldName toldNameOf(int component);
bool isInNet(int component, int pin, const std::string& name);
bool isInPlaceOf(const FilePart& part, int component);
