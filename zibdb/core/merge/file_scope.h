// What a file that is merged speaks for: its parts, its nets and their pins.
//
// It is read to its end before anything changes, so a damaged file leaves the board as it is.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "zibdb/core/files/board_file.h"
#include "zibdb/core/merge/renamed_parts.h"
#include "zibdb/files.h"
#include "zibdb/net_renaming.h"

using FormerPins = std::map<std::string, std::string>;  ///< by pin, which one had its net first
using ToldPins = std::map<std::string, ToldName>;       ///< the same before all that was told

/// Parts and nets of the board take the place and the pins that the file has.
inline bool updatesBoard(int loadFlags) {
  return loadFlags & kLoadComponents && loadFlags & kLoadNets && !(loadFlags & kLoadRenamed);
}

class FileScope {
 public:
  /// Throws BadFile when it can not be merged into the active board with these flags.
  FileScope(const char* path, int flags);

  /// From its start, and as it was then: somebody may replace it while it is merged.
  BoardFile file() const { return file_.again(); }
  const dbView& version() const { return version_; }  ///< the file's header
  std::set<std::string> partNames() const { return {parts_.begin(), parts_.end()}; }
  /// Without those that can not take the places of their namesakes.
  std::set<std::string> parts() const;
  /// What the part at that position is called on the board; "" for free vias.
  const std::string& part(int position) const { return parts_[position]; }
  std::string partOfUid(int32_t uidInFile) const;  ///< "" when the file lacks it
  /// It was a copy of this board once, so uids tell what is the same.
  bool isCopy() const { return isCopy_; }
  /// What places count from in a copy, where it or the board has got another datum since.
  const std::optional<SamePlace>& there() const { return there_; }
  /// Those that are new in a copy, and came to the board by an earlier merge.
  const std::set<std::string>& broughtParts() const { return broughtParts_; }
  const RenamedParts& renamed() const { return renamed_; }
  std::set<std::string> nets() const { return {nets_.begin(), nets_.end()}; }
  const PinsOfNets& pins() const { return pins_; }
  /// What a copy calls a net of the board.
  std::string netInFile(const std::string& net) const;
  /// By what they are called there: the same of all that their uids tell.
  const std::map<std::string, std::string>& netsOfBoard() const { return netsOfBoard_; }
  /// Names that a copy and the board have given to nets since, and that nobody has typed.
  const std::set<std::string>& offeredTwice() const { return offeredTwice_; }
  /// Of pins that were swapped.
  const FormerPins& formerPins() const { return formerPins_; }
  const ToldPins& toldPins() const { return toldPins_; }
  /// Of its footprints, by position.
  const std::vector<int16_t>& padCounts() const { return padCounts_; }
  /// What the schematic says of the part at that position: the name id of the text, 0 none.
  int fieldOf(int position, const char* property) const;

 private:
  void noteCopy(const CopiedBoard& file);
  void note(int kind, const BoardFile& file);
  void notePart(const BoardFile& file);
  void notePins(const DbConn& connection);
  void noteFormerPin(const DbAttr& former, const std::string& name);

  const BoardFile file_;
  dbView version_ = {};
  bool isCopy_ = false;
  std::optional<SamePlace> there_;
  RenamedParts renamed_;
  std::set<std::string> broughtParts_;
  std::vector<std::string> parts_{""}, nets_{""};  ///< by position
  std::set<std::string> misfits_;  ///< parts with another number of pins than on the board
  std::map<int32_t, std::string> partsByUid_;
  PinsOfNets pins_;
  std::map<std::string, std::string> netsOfBoard_;  ///< what a copy calls them
  std::set<std::string> offeredTwice_;
  FormerPins formerPins_;
  ToldPins toldPins_;
  std::vector<int16_t> padCounts_;
  std::map<std::pair<int, int>, std::string> fields_;  ///< by the part's position and their number
};

/// As PinsOfNets has it.
std::string pinOf(const std::string& part, int pin);
std::string partOfPin(const std::string& pin);
int numberOfPin(const std::string& pin);
