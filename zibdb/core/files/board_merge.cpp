// Merging a board file into the open board.
//
// The file is read twice: first only to be checked, so that a damaged one changes nothing. Then
// each record updates its namesake or becomes a new one, and what it refers to follows the maps
// from the file's ids to the board's.
#include <cmath>
#include <cstddef>
#include <cstdlib>
#include <cstring>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "zibdb/attributes.h"
#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/component_names.h"
#include "zibdb/core/database/header.h"
#include "zibdb/core/database/name_table.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/files/board_load.h"
#include "zibdb/core/files/footprint_sides.h"
#include "zibdb/core/files/former_nets.h"
#include "zibdb/core/files/merge_report.h"
#include "zibdb/core/files/report_unit.h"
#include "zibdb/core/files/rounding.h"
#include "zibdb/core/overlay/aftermath.h"
#include "zibdb/core/tables/footprint_table.h"
#include "zibdb/core/tables/obstacle_table.h"
#include "zibdb/core/tables/text_table.h"
#include "zibdb/database.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/files.h"
#include "zibdb/forget_undo.h"
#include "zibdb/lengths.h"
#include "zibdb/net_renaming.h"
#include "zibdb/numbers.h"
#include "zibdb/properties.h"
#include "zibdb/scratch.h"
#include "zibdb/tools.h"

namespace {

// The largest value of an int16_t, the type in which FileIds keeps the board's ids.
constexpr int kMaxId = 32767;
// Its sizeof is 4, as it counts the closing zero; componentToUpdate relies on that when it checks
// whether the suffix still fits.
constexpr char kRenameSuffix[] = "000";
constexpr char kValue[] = "VALUE", kHeight[] = "COMPHEIGHT";  ///< properties of parts

/// The next name to try. The longest ones are cut first, so that their number can grow.
void countOn(char* name) {
  // A name of full length loses its last eight characters before it is counted on; a shorter one
  // stays whole. NameIncr gets the same limit, so the buffer needs kMaxNameLength + 1 characters.
  constexpr size_t kRoomForNumber = 8;
  if (std::strlen(name) == kMaxNameLength) name[kMaxNameLength - kRoomForNumber] = '\0';
  NameIncr(name, kMaxNameLength);
}

/// From the file's ids to the board's; 0 for what has no counterpart.
class FileIds {
 public:
  // One zeroed slot for each id from 0 to 32767, so an id that was not set reads as 0, just like
  // one outside the range.
  FileIds() : map_(kMaxId + 1) {}
  int operator[](int id) const { return id >= 0 && id <= kMaxId ? map_[id] : 0; }
  // There is no range check here, unlike in the reading operator: `id` has to be a position from 0
  // to kMaxId.
  void set(int id, int boardId) { map_[id] = int16_t(boardId); }
  // Searches from the board's side, through all slots. 0 is ruled out first, because the unset
  // slots hold it and would be taken for a match.
  bool holds(int boardId) const { return boardId > 0 && std::ranges::count(map_, boardId) != 0; }
  // For KindRenumberRefs, which wants the bare array; kMaxId is its last index, not its length.
  const int16_t* map() const { return map_.data(); }

 private:
  std::vector<int16_t> map_;
};

/// Things of the board itself by their places. Rounding may have moved those of a file a little.
class Places {
 public:
  // The map is a multimap, so things that share a place are all kept and the caller's test chooses
  // among them.
  void add(Point at, int id) { ids_.insert({{at.x, at.y}, id}); }

  /// One near that place that matches, 0 none.
  template <class Matches>
  int find(Point at, Matches matches) const {
    const auto place = near(at, matches);
    return place != ids_.end() ? place->second : 0;
  }
  /// The same, and it is not found again.
  template <class Matches>
  int take(Point at, Matches matches) {
    const auto place = near(at, matches);
    if (place == ids_.end()) return 0;
    const int id = place->second;
    // Without this, two vias of the file in one spot would both be taken for the same via of the
    // board, and the second would overwrite the first.
    ids_.erase(place);
    return id;
  }

 private:
  using Ids = std::multimap<std::pair<int, int>, int>;

  template <class Matches>
  Ids::const_iterator near(Point at, Matches matches) const {
    const int reach = roundingOfFiles();
    // Ids are ordered by x, then y, so the search starts at the left edge of the strip and ends
    // past the right one. With a reach of 2 around (100, 50) it looks at x from 98 to 102 and
    // accepts y from 48 to 52. The first match in that order is returned, which need not be the
    // nearest.
    auto place = ids_.lower_bound({at.x - reach, -kNoCoordinate});
    for (; place != ids_.end() && place->first.first <= at.x + reach; ++place)
      if (std::abs(place->first.second - at.y) <= reach && matches(place->second)) return place;
    return ids_.end();
  }

  Ids ids_;
};

/// Makes `length` the other one when only rounding lies between them.
void snap(int32_t& length, int32_t other) {
  // The board's value wins, so lengths that differ by rounding alone become equal and can then be
  // compared exactly. Any greater difference stays and keeps the two apart.
  if (isSameLength(length, other)) length = other;
}

/// The place in the board's drawing where the file's stands, and its size.
void snap(DbObs& record, const DbObs& other) {
  snap(record.width, other.width), snap(record.fillPitch, other.fillPitch);
  snap(record.clearance, other.clearance);
  // Goes to the shorter of the two corner lists, so nothing beyond either end is read. With
  // unequal counts the surplus corners stay as they are.
  for (int i = 0; i < std::min(record.cornerCount, other.cornerCount); i++) {
    DbCrn& corner = record.corner[i];
    snap(corner.x, other.corner[i].x), snap(corner.y, other.corner[i].y);
    snap(corner.width, other.corner[i].width);
  }
}

void snap(DbText& record, const DbText& other) {
  snap(record.x, other.x), snap(record.y, other.y);
  snap(record.height, other.height), snap(record.strokeWidth, other.strokeWidth);
  snap(record.radius, other.radius);
}

/// How many footprints and mirrored padstacks a board gets with the components of a file. Every
/// component but a free via gets a copy of its footprint; the copies that the file has go back to
/// their originals.
class ComponentNeeds {
 public:
  // Footprints have to be noted before the components that stand on them, since noteComponent
  // looks up their padstacks by position.
  void note(int kind, const BoardFile& file) {
    if (kind == kKindFootprint) noteFootprint(file.record<DbSym>(), file.contents().padCount);
    if (kind == kKindComponent) noteComponent(file.record<DbComp>());
  }
  int footprints() const { return footprints_; }
  int mirroredPadstacks() const { return int(mirrored_.size()); }

 private:
  void noteFootprint(const DbSym& footprint, const std::vector<int16_t>& padCounts) {
    const size_t original = footprint.original;
    // A copy with as many pads as its original needs no record of its own. So a 14-pin footprint
    // with one copy and one part on that copy counts two: one for the original, one for the part.
    // If the copy has another pad count, it counts as well.
    const bool goesBack =
        original > 0 && original < padCounts.size() && padCounts[original] == footprint.padCount;
    if (!goesBack) footprints_++;
    // Appended even when the footprint goes back to its original, so that the index stays the
    // footprint's position in the file.
    std::set<int>& used = padstacksOf_.emplace_back();
    for (int i = 1; i <= footprint.padCount; i++) used.insert(footprint.pad[i].padstack);
  }
  void noteComponent(const DbComp& component) {
    if (component.footprint == 0 || component.freeVia & kFreeViaOrTestPoint) return;
    footprints_++;
    const std::set<int>& padstacks = padstacksOf_[component.footprint];
    // A set, since a padstack is mirrored once for all parts that use it: two parts on the bottom
    // with the padstacks 3 and 5 need two mirrored ones, not four.
    if (component.flags & kCompBottom) mirrored_.insert(padstacks.begin(), padstacks.end());
  }

  int footprints_ = 0;
  // Starts with one empty set for position 0, because positions in the file count from 1.
  std::vector<std::set<int>> padstacksOf_{1};  ///< by footprint
  std::set<int> mirrored_;
};

// The line break keeps part and pin apart. Without it, pin 12 of U1 and pin 2 of U11 would both
// read "U112" and two nets would seem to share a pin.
std::string pinOf(const std::string& part, int pin) { return part + "\n" + std::to_string(pin); }

bool isViaOrTestPoint(const DbComp& component) { return component.freeVia & kFreeViaOrTestPoint; }

/// The file's parts and nets by name.
class NetsOfFile {
 public:
  void note(int kind, const BoardFile& file) {
    // Vias and test points get an empty name instead of being left out, so that the index stays
    // the component's position. noteConnection passes over the empty ones.
    if (kind == kKindComponent)
      parts_.push_back(isViaOrTestPoint(file.record<DbComp>()) ? "" : file.name(0));
    if (kind == kKindNet) nets_.push_back(file.name(0));
    if (kind == kKindConnection) noteConnection(file.record<DbConn>());
  }
  std::set<std::string> parts() const { return {parts_.begin(), parts_.end()}; }
  std::set<std::string> nets() const { return {nets_.begin(), nets_.end()}; }
  const PinsOfNets& pins() const { return pins_; }

 private:
  // Looks up names by position, so parts and nets have to be read before the connections. Ends
  // that refer to nothing known are left out. A net without any connected pin gets no entry in
  // pins_, in contrast to pinsOfBoard.
  void noteConnection(const DbConn& connection) {
    const size_t net = connection.net;
    if (connection.net <= 0 || net >= nets_.size()) return;
    for (const auto& [part, pin] : {std::pair{connection.fromComp, connection.fromPin},
                                    std::pair{connection.toComp, connection.toPin}})
      if (part > 0 && size_t(part) < parts_.size() && !parts_[part].empty())
        pins_[nets_[net]].insert(pinOf(parts_[part], pin));
  }

  std::vector<std::string> parts_{""}, nets_{""};  ///< by position
  PinsOfNets pins_;
};

/// The fields that the file's parts bring from the schematic.
class FieldsOfFile {
 public:
  // The field is kept under the part's position in the file, as the part has no id on the board
  // during the first reading.
  void note(int kind, const BoardFile& file) {
    if (kind != kKindAttribute) return;
    const auto& field = file.record<DbAttr>();
    if (field.key == kAttrPartField && field.majorKind == kKindComponent)
      texts_[{field.majorId, field.minorId}] = file.name(0);
  }
  /// The name id of its text, 0 none.
  int of(int position, const char* property) const {
    // `position` is that of the part in the file, not its id on the board. The text is entered in
    // the board's name table only here, so the first reading leaves that table alone.
    const auto text = texts_.find({position, SymAttrInt(property)});
    return text != texts_.end() ? NameCreate(text->second.c_str()) : 0;
  }

 private:
  std::map<std::pair<int, int>, std::string> texts_;  ///< by the part's position and their number
};

/// Those without pins, too.
PinsOfNets pinsOfBoard() {
  PinsOfNets nets;
  // The subscript alone creates an empty set, which is how a net without connections gets into the
  // result.
  for (int id = 1; id <= activeDb->header.netCount; id++) nets[NameStr(NetGetPtr(id)->name)];
  for (int id = 1; id <= activeDb->header.connectionCount; id++) {
    const DbConn& connection = *ConnGetPtr(id);
    for (const auto& [part, pin] : {std::pair{connection.fromComp, connection.fromPin},
                                    std::pair{connection.toComp, connection.toPin}})
      if (connection.net > 0 && part > 0 && !isViaOrTestPoint(*CompGetPtr(part)))
        nets[NameStr(NetGetPtr(connection.net)->name)].insert(
            pinOf(NameStr(CompGetPtr(part)->name), pin));
  }
  return nets;
}

// Changes nothing but the flag: neither pads nor drawing are mirrored. A component that is on the
// right side already is not written again.
void setSide(int component, bool isOnBottom) {
  DbComp record = *CompGetPtr(component);
  if (isOnBottom == ((record.flags & kCompBottom) != 0)) return;
  record.flags ^= kCompBottom;
  CompPut(component, &record);
}

/// TextFindSame leaves free texts out.
bool isFreeTextThere(const DbText& text) {
  // An exact comparison with no allowance for rounding; isTextThere passes a text that has been
  // snapped to the board's one. Of the flags only the mirroring counts.
  const auto isSame = [&](int, const DbText& other) {
    return other.type == text.type && other.layer == text.layer && other.x == text.x &&
           other.y == text.y && other.rotation == text.rotation && other.height == text.height &&
           other.strokeWidth == text.strokeWidth && !std::strcmp(other.text, text.text) &&
           ((other.flags ^ text.flags) & kTextMirrored) == 0;
  };
  return text.type == kTextFree && activeDb->texts->records.findOwned(text.owner, 1, isSame) != 0;
}

// Carries one file into the active database. run() reads the records in the file's order and
// store() hands each to the method for its kind. That method replaces the file's ids by the
// board's, finds a namesake or makes a new record, and notes the new id for the records that refer
// to it. This relies on the file's order: layers, padstacks, footprints, packages, components,
// nets, then what refers to them. The maps and sets belong to a single merge, so one object serves
// for one run.
class Merge {
 public:
  // The path is kept as a pointer and read until the end of run(), so the caller's string has to
  // live that long.
  Merge(const char* path, int flags) : path_(path), flags_(flags) {}

  void run() {
    // Everything that check() can refuse is refused here, before the first change to the board.
    // Below this line records are overwritten and the undo steps are gone.
    check();
    forgetUndo();
    // Made after the check and before the first record, because component, connection and obstacle
    // use it without asking whether it is there.
    formerNets_.emplace();
    reportMerge("Loading merge file %s", path_);
    // Has to come before any net is stored: net() looks for its namesake, and a net that still had
    // its old name would be left behind beside a second one with the new name.
    if (updates()) renameFormerNets();
    // Taken before the file adds its parts, so that tellWhatStays looks only at those the board
    // had before.
    const int formerParts = activeDb->header.componentCount;
    // The flag as it was before the merge; it is put back at the very end, whatever the steps
    // between do to it.
    const int due = activeDb->header.flags & kBoardBackAnnotationDue;
    activeDb->header.strategyEntry = 0;
    constexpr int kRepair = kPendingReconnect | kPendingConnections;
    // Remembers which of the two repairs were due already. Loading components asks for both, and
    // if it turns out that nothing gives way, this earlier state comes back.
    const int pending = activeDb->header.flags & kRepair;
    if (flags_ & kLoadComponents) activeDb->header.flags |= kRepair;
    // The file's rules take the place of the board's, of which one at most is left.
    if (flags_ & kLoadColorRules)
      while (activeDb->header.colorRuleCount > 1) DbColorDelete(1);

    // The second reading, from the start. file_ points to this local object and is valid only
    // until run() returns.
    BoardFile file(path_);
    file_ = &file;
    for (int kind = file.next(); kind != kKindFileEnd; kind = file.next()) {
      // Other records refer to layers through the map, so new layers are completed as soon as the
      // run of layer records ends. For later records the list is empty and the call does nothing.
      if (kind != kKindLayer) pairNewLayers();
      // Same idea: once the last footprint is read, all originals have their ids, and the copies
      // that came before them can be resolved before a component asks for them.
      if (kind != kKindFootprint) matchEarlyCopies();
      store(kind);
    }
    // For a file whose last record is a layer, after which the loop calls this no more.
    pairNewLayers();
    // The head of a cluster may come after its members, so this waits until all components have
    // their ids.
    joinClusters();
    if (updates()) dropNamesOfOthers();
    // Asked only when the file really added an outline; one that the board had already does not
    // set bringsOutline_.
    if (bringsOutline_ && ObsCheckBoardOutline() != 0)
      reportMerge("Warning: The file has another board outline: only one of them may stay");
    activeDb->header.strategyEntry = 0;
    LogStrStr("Loaded file ", path_);
    if (flags_ & kLoadComponents) {
      // The order matters from here on. Drawing comes from the footprint first, so that
      // normalising can mirror it with its part. The sides are set after that, and the former
      // names are put back last, since normalising goes by the flag that component() has set for
      // it.
      giveFootprintDrawing({withoutDrawing_.begin(), withoutDrawing_.end()});
      normaliseBoard(version_, flags_);
      for (const auto& [id, isOnBottom] : isOnBottom_) setSide(id, isOnBottom);
      for (const PartNames& names : formerNames_) names.restore();
      completeDrawing();
      if (updates()) tellWhatStays(formerParts);
      // Puts the two repair flags back to what they were before the merge. If neither was set
      // then, both are cleared again before DbRepair runs; if one was, that one stays.
      if (!(activeDb->header.marks & kMarkLibrary) && !formerNets_->giveWay())
        activeDb->header.flags = int16_t((activeDb->header.flags & ~kRepair) | pending);
    }
    DbRepair();
    dbView& header = activeDb->header;
    header.flags = int16_t((header.flags & ~kBoardBackAnnotationDue) | due);
    header.modified = 1;
  }

 private:
  // True for a merge that brings the board up to the file: parts and nets together, and parts with
  // a known name are not to be renamed. In other cases the file is only added, and nets, rules and
  // planes of the board are not taken from their owners.
  bool updates() const {
    return flags_ & kLoadComponents && flags_ & kLoadNets && !(flags_ & kLoadRenamed);
  }
  void check();
  void renameFormerNets() const;
  void tellWhatStays(int formerParts) const;
  void checkRoom(const FileContents& contents, const ComponentNeeds& needs) const;
  void store(int kind);

  void header(const dbView& from);
  void technology(const dbView& from);
  void strategy(DbSf& record);
  void layer(DbLev& record);
  void warnOfOtherUse(int layer);
  void pairNewLayers();
  void padstack(DbThru& record);
  int createPadstack(const DbThru& record, const char* name);
  int padstackOfPad(int id);
  void footprint(DbSym& record);
  void matchEarlyCopies();
  int counterpartOfCopy(const DbSym& record) const;
  int footprintOfVias(const DbSym& record) const;
  int footprintToUpdate(const DbSym& record) const;
  void package(DbPack& record);
  void component(DbComp& record);
  int componentToUpdate(DbComp& record);
  void updateFields(int id, int value) const;
  void dropFormerNamesOf(int component) const;
  void dropNamesOfOthers() const;
  int viaToUpdate(const DbComp& record);
  void completeDrawing() const;
  void joinClusters();
  void net(DbNet& record);
  void dropRulesOf(int net) const;
  bool givePlane(int layer, int net) const;
  void connection(DbConn& record);
  void obstacle(DbObs& record);
  void text(DbText& record);
  bool isSameDrawing(int id, const DbObs& record, int net) const;
  int obstacleThere(const DbObs& record);
  int giveNetOf(const DbObs& record) const;
  bool isTextThere(const DbText& record);
  void deleteDrawingOf(int owner);
  bool isSeenFromBelow(int owner) const;
  void colorRule(DbColor& record);
  void attribute(DbAttr& record);

  // Replaces the references to `kind` in place. Call it once for each kind and record: a second
  // call would take the board's ids for the file's and map them again.
  void mapIds(int kind, const FileIds& ids, int recordKind, void* record) const {
    KindRenumberRefs(kind, ids.map(), kMaxId, recordKind, record);
  }
  /// False when the owner or the layer has no counterpart: the thing has no place then.
  template <class Drawing>
  bool mapPlace(int kind, Drawing& record) const;

  template <class Record>
  Record& current() {
    // The record in the file's own buffer, not a copy. What the methods change here is what
    // storeRecord(*file_, ...) stores afterwards.
    return file_->record<Record>();
  }

  const char* path_;
  int flags_;
  BoardFile* file_ = nullptr;
  // Stays zeroed when the file has no header. Then no padstack counts as one for vias, and no
  // outlines or names are completed.
  dbView version_ = {};  ///< the file's header
  NetsOfFile netsOfFile_;
  FieldsOfFile fieldsOfFile_;
  double factor_ = 1;    ///< from the file's base units to the board's
  int dx_ = 0, dy_ = 0;  ///< from the file's origin to the board's
  FileIds layers_, padstacks_, footprints_, packages_, components_, nets_;
  std::set<int> merged_;  ///< footprints of the board that came from the file
  FootprintSides sides_;
  std::vector<int16_t> padCounts_;                ///< of the file's footprints by position
  std::vector<std::pair<int, int>> earlyCopies_;  ///< with their originals, which come later
  // Being in this map means that the component on it has a footprint of its own. The value tells
  // the side: true from below, false from above, empty when it could not be told.
  std::map<int, std::optional<bool>> copies_;  ///< the file's by position: whether seen from below
  std::map<int, bool> isOnBottom_;             ///< components that the file has on such copies
  std::set<int> withoutDrawing_;  ///< components that the file has on a footprint itself
  std::vector<PartNames> formerNames_;
  std::optional<FormerNets> formerNets_;
  std::optional<Places> formerVias_;  ///< free ones
  // Filled at the first lookup and dropped by deleteDrawingOf, as they hold ids that deleting
  // changes.
  std::optional<Places> obstaclePlaces_, textPlaces_;
  std::set<int> drawnByFile_;  ///< obstacles of the board itself
  bool bringsOutline_ = false;
  std::vector<int> newLayers_;
  std::set<int> usedOtherwise_;      ///< layers that the file uses, with or without a plane
  std::set<int> unusedInFile_;       ///< layers
  std::set<int> cameFromFile_;       ///< components
  std::map<int32_t, int32_t> uids_;  ///< of the file's components, and what they are here
  struct Cluster {
    // `component` is an id on the board already, while `fileHead` is still a position in the file
    // until joinClusters.
    int component, fileHead;
  };
  std::vector<Cluster> clusters_;
  struct ViaPadstack {
    DbThru record;
    std::string name;
  };
  // The index is the position less one, as the via padstacks are the first ones of a file.
  std::vector<ViaPadstack> viaPadstacks_;  ///< of the file, as pads may need them
  std::set<int> onOtherVias_;              ///< the file's footprints of free vias that it lacks
  std::string lastViaName_[2];             ///< of free vias, of test points
};

// ---------------------------------------------------------------- before anything changes

void Merge::check() {
  if (!activeDb || !activeDb->header.loaded) throw BadFile{"there is no board to merge it into"};
  BoardFile file(path_);
  ComponentNeeds needs;
  // One pass feeds all three collectors and stores nothing. A damaged record that makes the reader
  // throw ends the merge here.
  for (int kind = file.next(); kind != kKindFileEnd; kind = file.next())
    needs.note(kind, file), netsOfFile_.note(kind, file), fieldsOfFile_.note(kind, file);
  if (file.hasHeader()) version_ = file.header();
  checkRoom(file.contents(), needs);
  padCounts_ = file.contents().padCount;
  // The limits below concern converting the board to the file's unit, which only happens when the
  // technology is loaded.
  if (!(flags_ & kLoadTechnology) || !file.hasHeader()) return;
  const dbView& h = activeDb->header;
  // File units for one board unit. From a board unit of 0.0001 inch to a file unit of 0.001 the
  // factor is 0.1: a resolution of 10 becomes 1 and just passes, while one of 5 would become 0.5
  // and is refused.
  const double factor = h.baseUnitInches / version_.baseUnitInches;
  if (h.resolution * factor < 1) throw BadFile{"its units are too large for this board"};
  // A side that is not set bears kNoCoordinate and is left out, since scaling that mark would
  // refuse boards that fit.
  for (const int side : {int{h.xMin}, int{h.yMin}, int{h.xMax}, int{h.yMax}})
    if (std::abs(side) != kNoCoordinate && std::abs(side * factor) > kFarthest)
      throw BadFile{"its units are too small for this board"};
}

// Counts as if each record were new, since namesakes are not known yet. With 900 of 1000 places
// taken, a file of 120 nets is refused even if the board has them all. Kinds that the flags leave
// out are not counted.
void Merge::checkRoom(const FileContents& contents, const ComponentNeeds& needs) const {
  const auto require = [this](int flag, int kind, int more) {
    if (flags_ & flag && recordCount(kind) + more > recordLimit(kind))
      throw BadFile{"the board has no room for all that it holds"};
  };
  require(kLoadPadstacks, kKindPadstack, contents.count[kKindPadstack] + needs.mirroredPadstacks());
  // Normalising also gives copies to parts of the board that have none of their own yet, so these
  // need room besides those of the file.
  require(kLoadComponents, kKindFootprint,
          needs.footprints() + int(componentsWithoutOwnFootprint().size()));
  for (const int kind : {kKindPackage, kKindComponent})
    require(kLoadComponents, kind, contents.count[kind]);
  for (const int kind : {kKindNet, kKindConnection}) require(kLoadNets, kind, contents.count[kind]);
  require(kLoadObstacles, kKindObstacle, contents.count[kKindObstacle]);
  require(kLoadTexts, kKindText, contents.count[kKindText]);
}

// ------------------------------------------------------------------------ settings, layers

void Merge::store(int kind) {
  const auto wants = [this](int flag) { return (flags_ & flag) != 0; };
  // The record is scaled in its buffer before any method sees it. The header itself is not,
  // because it comes while the factor is still 1; header() scales the lengths it takes from there
  // by hand.
  if (factor_ != 1) scaleRecord(kind, &current<std::byte>(), factor_);
  switch (kind) {
    case kKindHeader:
      return header(file_->header());
    case kKindRoutingStrategy:
      return wants(kLoadStrategies) ? strategy(current<DbSf>()) : void();
    // Layers are handled whatever the flags say, as is the header: nothing else can be placed
    // without the map of layers, the factor and the shift.
    case kKindLayer:
      return layer(current<DbLev>());
    case kKindPadstack:
      return wants(kLoadPadstacks) ? padstack(current<DbThru>()) : void();
    case kKindFootprint:
      return wants(kLoadComponents) ? footprint(current<DbSym>()) : void();
    case kKindPackage:
      return wants(kLoadComponents) ? package(current<DbPack>()) : void();
    case kKindComponent:
      return wants(kLoadComponents) ? component(current<DbComp>()) : void();
    case kKindNet:
      return wants(kLoadNets) ? net(current<DbNet>()) : void();
    case kKindConnection:
      return wants(kLoadNets) ? connection(current<DbConn>()) : void();
    case kKindObstacle:
      return wants(kLoadObstacles) ? obstacle(current<DbObs>()) : void();
    case kKindText:
      return wants(kLoadTexts) ? text(current<DbText>()) : void();
    case kKindColorRule:
      return wants(kLoadColorRules) ? colorRule(current<DbColor>()) : void();
    case kKindAttribute:
      // Names and rules that parts and nets need are kept as attributes, so a merge of both reads
      // them even without kLoadOthers. attribute() then chooses by key.
      if (wants(kLoadOthers) || (wants(kLoadComponents) && wants(kLoadNets)))
        attribute(current<DbAttr>());
      return;
    case kKindReport:
      shiftInBoardUnits(current<DbReport>());
      return wants(kLoadReports) ? storeRecord(*file_, kind) : void();
    case kKindPlacementStrategy:
      return wants(kLoadStrategies) ? storeRecord(*file_, kind) : void();
    case kKindUnknown:
      return storeRecord(*file_, kind);
    default:
      return wants(kLoadOthers) ? storeRecord(*file_, kind) : void();
  }
}

void Merge::header(const dbView& from) {
  if (file_->isOld())
    UWarning("Database",
             "Note: You are loading an older binary onto a newer design.\n"
             "You should first open the template you are merging and save it as a new binary.");
  // Has to come first: it converts the board to the file's unit, and the header read next must
  // show that unit, or the factor would scale the records wrongly.
  if (flags_ & kLoadTechnology) technology(from);
  dbView board = boardHeader();
  // From a file in 0.001 inch to a board in 0.0001 the factor is 10. With equal units it stays
  // exactly 1, and store() scales nothing.
  if (!isSameUnit(unitOf(from), unitOf(board)))
    factor_ = from.baseUnitInches / board.baseUnitInches;
  // Makes the two origins coincide. With the board's at 5000, the file's at 300 and a factor of 10
  // the shift is 2000: a point at 400 in the file is scaled to 4000 and lands at 6000, which is
  // 1000 from the origin in both.
  dx_ = clamped(board.datumX - std::llround(from.datumX * factor_));
  dy_ = clamped(board.datumY - std::llround(from.datumY * factor_));
  if (!(flags_ & kLoadStrategies) || file_->isOld()) return;
  board.translucent = from.translucent;
  std::memcpy(board.fanout, from.fanout, sizeof board.fanout);
  board.fanoutDistance = rounded(from.fanoutDistance * factor_);
  board.planeFanoutFreeVias = from.planeFanoutFreeVias;
  board.signalFanoutFreeVias = from.signalFanoutFreeVias;
  board.fanoutVia = from.fanoutVia;
  board.fanoutOnlyThatVia = from.fanoutOnlyThatVia;
  DbPut(&board);
}

void Merge::technology(const dbView& from) {
  const bool metricFile = from.flags & kBoardMetric;
  const bool metricBoard = activeDb->header.flags & kBoardMetric;
  if (metricFile && !metricBoard)
    UWarning("Database",
             "Note: You are loading a metric technology file onto an inch based design.\n"
             "If this was not intended, reload the board without saving.");
  if (metricBoard && !metricFile)
    UWarning("Database",
             "Note: You are loading an inch based technology file onto a metric design.\n"
             "If this was not intended, reload the board without saving.");
  // Before the header is read, so that the grids taken over below, which are in the file's unit,
  // go into a board that has that unit as well.
  convertToUnit(unitOf(from));
  dbView board = boardHeader();
  // These grids are taken only when they are set; the board keeps its own otherwise. The via grid
  // below is taken even when it is 0.
  if (from.routingGrid > 0) board.routingGrid = from.routingGrid;
  if (from.placementGridX > 0) board.placementGridX = from.placementGridX;
  if (from.placementGridY > 0) board.placementGridY = from.placementGridY;
  board.viaGrid = from.viaGrid;
  DbPut(&board);
}

void Merge::strategy(DbSf& record) {
  // Source and target are the same record, so a copy is needed: with layers 1 and 2 exchanged,
  // writing slot 2 from slot 1 would lose what slot 1 needs next. Slots that no layer of the file
  // is mapped to keep what the file had under that number.
  const DbSf from = record;
  for (int i = 1; i <= kMaxLayers; i++) {
    const int layer = layers_[i];
    if (layer == 0) continue;
    record.layerUse[layer] = from.layerUse[i];
    record.layerDirection[layer] = from.layerDirection[i];
    record.layerCost[layer] = from.layerCost[i];
    record.layerBottleneck[layer] = from.layerBottleneck[i];
  }
  storeRecord(*file_, kKindRoutingStrategy);
}

void Merge::layer(DbLev& record) {
  // Records count from 1 but layers from 0, so the first record gives 0 and is passed over, as are
  // those beyond the file's layer count.
  const int position = file_->position(kKindLayer) - 1;
  const int last = file_->hasHeader() ? file_->contents().layerCount : kMaxLayers;
  if (position == 0 || position > last) return;
  // With exactly these flags layers go by number, not by name, and the record is stored as it is.
  // Numbers that the board does not have stay unmapped.
  if (flags_ == (kLoadAll | kLoadMerge)) {
    storeRecord(*file_, kKindLayer);
    if (position <= activeDb->header.layerCount) layers_.set(position, position);
    return;
  }
  int match = LevFind(file_->name(0));
  if (match == 0) match = LevNickFind(file_->name(1));
  if (match != 0) {
    layers_.set(position, match);
    if (record.flags & kLayerUnused) unusedInFile_.insert(match);
    // Without this flag the layer is only matched, and the board's settings stay untouched.
    if (!(flags_ & kLoadLayerWidths)) return;
    DbLev board;
    LevGet(match, &board);
    const bool isOther = (board.flags ^ record.flags) & (kLayerUnused | kLayerPlane);
    if (isOther && !(record.flags & kLayerUnused)) usedOtherwise_.insert(match);
    // Copies all fields from padToPad up to, but not including, size8. This depends on their order
    // in DbLev: a field put between them is merged too, one moved out no longer is.
    std::memcpy(&board.padToPad, &record.padToPad,
                offsetof(DbLev, size8) - offsetof(DbLev, padToPad));
    return LevPut(match, &board);
  }
  // Missing layers are created only for a file with a header. Otherwise, or when LevCreate returns
  // 0, the layer keeps no counterpart, and drawing on it is left out.
  if (!file_->hasHeader()) return;
  const int created = LevCreate();
  if (created == 0) return;
  file_->createNames(&record);
  record.uid = 0;
  LevPut(created, &record);
  layers_.set(position, created);
  newLayers_.push_back(created);
}

/// The copper joins what it did in the file as soon as somebody gives the layer its type there.
void Merge::warnOfOtherUse(int layer) {
  // Taking the layer out of the set makes the warning come once, at its first copper, however much
  // follows.
  if (usedOtherwise_.erase(layer) == 0) return;
  const DbLev& board = *LevGetPtr(layer);
  reportMerge("Warning: The file has copper on the layer %s, which %s", NameStr(board.name),
              board.flags & kLayerUnused  ? "this board does not use"
              : board.flags & kLayerPlane ? "is a plane on this board"
                                          : "is no plane on this board");
}

/// The pair of a new layer may come after it in the file.
void Merge::pairNewLayers() {
  for (const int layer : newLayers_) {
    DbLev record;
    LevGet(layer, &record);
    // Until now the field held the file's number. A pair without counterpart becomes 0.
    record.pairedLayer = uint8_t(layers_[record.pairedLayer]);
    LevPut(layer, &record);
  }
  // Must be emptied, or the next call would map the pairs a second time, from numbers that are the
  // board's already.
  newLayers_.clear();
}

// ------------------------------------------------------------------ padstacks to components

void Merge::padstack(DbThru& record) {
  const int position = file_->position(kKindPadstack);
  // The file has its via padstacks first, as many as its header says.
  const bool forVias = position <= version_.viaPadstackCount;
  sides_.notePadstack(record);
  if (forVias) viaPadstacks_.push_back({record, file_->name(0)});
  if (const int match = ThruFind(file_->name(0))) {
    DbThru board;
    ThruGet(match, &board);
    file_->createNames(&board);
    board.flags = record.flags;
    // Only levels of layers that the file has are replaced. If its layer 2 is the board's 4, level
    // 2 goes to level 4, and the board's other levels stay as they are.
    for (int i = 1; i <= kMaxLayers; i++)
      if (layers_[i]) board.level[layers_[i]] = record.level[i];
    ThruPut(match, &board);
    padstacks_.set(position, match);
  } else if (!forVias) {
    // Those for vias are not created here and stay unmapped, so that one that no pad uses does not
    // end up on the board.
    padstacks_.set(position, createPadstack(record, file_->name(0)));
  }
}

int Merge::createPadstack(const DbThru& record, const char* name) {
  // Zeroed, so levels of layers that the file lacks stay empty.
  DbThru board = {};
  board.name = NameCreate(name);
  board.flags = record.flags;
  for (int i = 1; i <= kMaxLayers; i++)
    if (layers_[i]) board.level[layers_[i]] = record.level[i];
  const int id = ThruCreate();
  ThruPut(id, &board);
  return id;
}

/// A via padstack that the board lacks becomes an ordinary one as soon as a pad needs it.
int Merge::padstackOfPad(int id) {
  if (padstacks_[id] == 0 && id <= int(viaPadstacks_.size())) {
    const ViaPadstack& via = viaPadstacks_[id - 1];
    // Entered in the map, so that the next pad with this padstack finds it instead of creating a
    // second one.
    padstacks_.set(id, createPadstack(via.record, via.name.c_str()));
  }
  // Padstack 1 stands in where there is no counterpart, as a pad has to refer to one that exists.
  return padstacks_[id] ? padstacks_[id] : 1;
}

void Merge::footprint(DbSym& record) {
  const int position = file_->position(kKindFootprint);
  completeFootprint(*file_);
  sides_.note(position, record);
  // The original has no id yet, so the copy waits for matchEarlyCopies. One whose pad count
  // differs from its original's does not wait: it goes on below and becomes a footprint itself.
  if (record.original > position && record.original < std::ssize(padCounts_) &&
      padCounts_[record.original] == record.padCount) {
    earlyCopies_.emplace_back(position, record.original);
    return;
  }
  if (record.original) copies_[position] = sides_.isFromBelow(position, record.original);
  // The copy itself is not stored then: its components go onto the board's original, and
  // normalising makes them new copies.
  if (const int match = record.original ? counterpartOfCopy(record) : 0)
    return footprints_.set(position, match);
  if (record.original) copies_[position] = false;  // there is no other side to it

  const bool forVias = record.flags & kFootprintFreeViaOrTestPoint;
  for (int i = 1; i <= record.padCount; i++) {
    int16_t& padstack = record.pad[i].padstack;
    const bool isOther = forVias && !padstacks_[padstack];
    // Remembers the file's position, not an id. component() uses it to note the places of vias
    // that get padstack 1 instead of their own.
    if (isOther) onOtherVias_.insert(position);
    padstack = int16_t(isOther ? 1 : padstackOfPad(padstack));
  }
  if (const int own = forVias ? footprintOfVias(record) : 0) return footprints_.set(position, own);
  // Before `original` is cleared below, because the search treats former copies differently from
  // originals.
  int id = footprintToUpdate(record);
  record.original = 0;
  record.uid = 0;
  if (id != 0) {
    const ScratchSym board;
    SymGetHeader(id, board.get());
    // SymPut overwrites the whole record, so the board's uid is carried over. A new footprint goes
    // in with 0, as the file's uids are not valid here.
    record.uid = board->uid;
    deleteDrawingOf(id);  // that of the file comes with it
  } else {
    id = SymCreate();
  }
  SymPut(id, &record);
  footprints_.set(position, id);
  // Keeps a second footprint with the same name in this file from overwriting this one.
  merged_.insert(id);
}

/// A part that gets another footprint keeps the place of its copy, so the original may come later.
void Merge::matchEarlyCopies() {
  for (const auto& [copy, original] : earlyCopies_) {
    copies_[copy] = sides_.isFromBelow(copy, original);
    // 0 when the original has no counterpart either; its components then stand on no footprint.
    footprints_.set(copy, footprints_[original]);
  }
  earlyCopies_.clear();
}

/// The board has one for each of its via padstacks, which bears the padstack's name.
int Merge::footprintOfVias(const DbSym& record) const {
  // The pads of `record` bear the board's padstack ids by now, so they can be compared directly.
  // Vias and test points are told apart by the flags, and copies are passed over.
  for (int id = 1; id <= activeDb->header.footprintCount; id++) {
    const DbSym& board = *activeDb->footprints->records.at(id);
    if ((board.flags ^ record.flags) & kFootprintFreeViaOrTestPoint || board.original != 0)
      continue;
    if (board.padCount == 1 && board.pad[1].padstack == record.pad[1].padstack) return id;
  }
  return 0;
}

/// The board's namesake, 0 none. Parts that stand on one with other pads would lose pins, so the
/// file's comes beside it, and is found there by the next merge.
int Merge::footprintToUpdate(const DbSym& record) const {
  RecordTable<DbSym>& footprints = activeDb->footprints->records;
  int unused = 0;
  // Several footprints can share a name, so the search goes on from the last hit. One with equal
  // pad count is taken at once.
  for (int id = 0; (id = footprints.findInAnyCase(file_->name(0), id)) != 0;) {
    const DbSym& board = *footprints.at(id);
    if (board.original != 0 || merged_.contains(id)) continue;
    if (board.padCount == record.padCount) return id;
    // A namesake with other pads may be overwritten only if no component stands on it. It is a
    // second choice: one that fits may still follow.
    if (unused == 0 && !CompSymNext(0, id)) unused = id;
  }
  // A former copy does not overwrite a namesake with other pads, even an unused one.
  return record.original ? 0 : unused;
}

/// A component's own copy goes back to the footprint that it was made from: the one that came
/// with the file, else one of the board that bears the first part of its name.
int Merge::counterpartOfCopy(const DbSym& record) const {
  const int original = footprints_[record.original];
  if (original && SymPads(original) == record.padCount) return original;
  std::string name = file_->name(0);
  for (size_t cut = name.rfind('_'); cut != std::string::npos; cut = name.rfind('_')) {
    // Cuts one part at a time from the end: "SO14_A_3" is tried as "SO14_A", then as "SO14". Each
    // try has to match in pad count and be an original, else the cutting goes on until there is no
    // underscore left.
    name.resize(cut);
    const int match = SymFind(name.c_str());
    if (match == 0 || SymPads(match) != record.padCount) continue;
    const ScratchSym head;
    SymGetHeader(match, head.get());
    if (head->original == 0) return match;
  }
  return 0;
}

/// Of a footprint, or minus a component.
void Merge::deleteDrawingOf(int owner) {
  const auto idsOf = [owner](const auto& records) {
    std::vector<int> ids;
    // The ids are collected before anything is deleted, since deleting while walking the chain
    // would pull it from under the loop.
    for (int id = records.first(owner); id != 0; id = records.next(id)) ids.push_back(id);
    return ids;
  };
  deleteRecords(kKindObstacle, idsOf(activeDb->obstacles->records));
  deleteRecords(kKindText, idsOf(activeDb->texts->records));
  obstaclePlaces_.reset(), textPlaces_.reset();  // the others have new ids
}

void Merge::package(DbPack& record) {
  completePackage(*file_);
  int id = PackFind(file_->name(0));
  // The file's uid is not taken over: a package that exists keeps the board's, a new one goes in
  // with 0.
  record.uid = 0;
  if (id != 0) {
    DbPack board;
    PackGetHeader(id, &board);
    record.uid = board.uid;
  } else {
    id = PackCreate();
  }
  PackPut(id, &record);
  packages_.set(file_->position(kKindPackage), id);
}

void Merge::component(DbComp& record) {
  // Looked up by the file's position, so this has to happen before mapIds replaces `footprint`.
  const auto ownFootprint = copies_.find(record.footprint);
  const bool hasOwnFootprint = ownFootprint != copies_.end();
  const bool isOnBottom = record.flags & kCompBottom;
  if (hasOwnFootprint && ownFootprint->second) {  // normalising mirrors what is on the bottom
    // The flag now tells from which side the copy was drawn, not where the part is. The true side
    // waits in isOnBottom_ and is set by run() after normalising.
    record.flags &= ~kCompBottom;
    if (*ownFootprint->second) record.flags |= kCompBottom;
  }
  const int fileFootprint = record.footprint;
  mapIds(kKindFootprint, footprints_, kKindComponent, &record);
  mapIds(kKindPackage, packages_, kKindComponent, &record);
  // After the mapping, since completing reads the footprint on the board and needs its id there.
  completeComponent(*file_);
  record.x += dx_;
  record.y += dy_;
  if (onOtherVias_.contains(fileFootprint)) formerNets_->noteOtherVia({record.x, record.y});
  const int fileHead = record.cluster;
  // The head's position would mean some other component here, so the field is empty until
  // joinClusters.
  record.cluster = 0;
  const int32_t uidInFile = std::exchange(record.uid, 0);
  // The schematic's field goes before the value in the component's own record.
  if (const int value = fieldsOfFile_.of(file_->position(kKindComponent), kValue))
    record.value = value;
  int id = componentToUpdate(record);
  if (id != 0)
    updateFields(id, record.value), dropFormerNamesOf(id);
  else
    id = CompCreate();
  CompPut(id, &record);
  // These stand on a footprint itself, so run() gives them its drawing. Parts on a copy bring
  // their own, and vias get none.
  if (record.footprint && !hasOwnFootprint && !(record.freeVia & kFreeViaOrTestPoint))
    withoutDrawing_.insert(id);
  if (hasOwnFootprint) isOnBottom_[id] = isOnBottom;
  components_.set(file_->position(kKindComponent), id);
  // Read back from the table, as the record of a new component still had 0. attribute() uses the
  // pair to translate former names.
  if (uidInFile != 0) uids_[uidInFile] = CompGetPtr(id)->uid;
  cameFromFile_.insert(id);
  if (fileHead) clusters_.push_back({id, fileHead});
}

/// The board's component that `record` replaces; else 0, and the record has a free name.
int Merge::componentToUpdate(DbComp& record) {
  // Vias are matched by place before any name is tried. One that is found keeps the board's name
  // and uid.
  if (record.freeVia & kFreeViaOrTestPoint)
    if (const int same = viaToUpdate(record)) {
      record.uid = CompGetPtr(same)->uid;
      record.name = CompGetPtr(same)->name;
      return same;
    }
  const std::string name = file_->name(0);
  const int id = CompFind(name.c_str());
  if (id == 0) {
    reportMerge("Component %s copied and added", name.c_str());
    return 0;
  }
  char free[kMaxNameLength + 1];
  if (record.freeVia & kFreeViaOrTestPoint) {
    // Counting goes on from the last name given. Starting at the file's name each time would try
    // all earlier names again for each further via.
    std::string& last = lastViaName_[record.freeVia & kTestPoint ? 1 : 0];
    std::strcpy(free, last.empty() ? name.c_str() : last.c_str());
    while (CompFind(free)) countOn(free);
    last = free;
    record.name = NameCreate(free);
    return 0;
  }

  const DbComp& board = *CompGetPtr(id);
  const auto pads = [](int footprint) { return footprint ? SymPads(footprint) : 0; };
  // Parts without a footprint count as having no pads, so two such parts fit each other.
  const bool fits = pads(board.footprint) == pads(record.footprint);
  const bool isTaken = cameFromFile_.contains(id);  // the file has the name twice
  if (fits && !isTaken && !(flags_ & kLoadRenamed)) {
    record.uid = board.uid;
    formerNets_->noteUpdate(id);
    // Taken while the old record still stands, so that run() can restore it after normalising.
    formerNames_.emplace_back(id);
    // Drawing of a component is kept under its negative id. The file's drawing follows later and
    // would otherwise lie on top of the old.
    deleteDrawingOf(-id);
    reportMerge("Component %s copied, existing comp updated", name.c_str());
    return id;
  }

  if (!fits && !(flags_ & kLoadRenamed))
    reportMerge("Unable to update existing component %s -- number of pins does not match.",
                name.c_str());
  std::strcpy(free, name.c_str());
  // Appends while suffix and closing zero still fit: U7 becomes U7000, then U7000000 if that is
  // taken as well. After that the name is counted on until it is free.
  while (CompFind(free) && std::strlen(free) + sizeof kRenameSuffix <= sizeof free)
    std::strcat(free, kRenameSuffix);
  while (CompFind(free)) countOn(free);
  record.name = NameCreate(free);
  reportMerge("Component %s copied and renamed to %s", name.c_str(), free);
  return 0;
}

/// Loading gives a part the value and height of its fields, and the board's are out of date.
void Merge::updateFields(int id, int value) const {
  for (const char* const property : {kValue, kHeight}) {
    DbAttr field;
    // Only fields that the board's part has already are brought up to date; none is created here.
    if (!AttrGet(kAttrPartField, kKindComponent, id, SymAttrInt(property), &field)) continue;
    field.name =
        property == kValue ? value : fieldsOfFile_.of(file_->position(kKindComponent), property);
    // Without a text in the file the number goes too, so that no old value is left behind without
    // its text.
    if (field.name == 0) field.value = 0;
    AttrPut(&field);
  }
}

/// It has the name and the nets of the file now, which also tells what the schematic does not know
/// yet.
void Merge::dropFormerNamesOf(int component) const {
  // A file without any connected pin says nothing of nets, so the former names stay in that case.
  if (!updates() || netsOfFile_.pins().empty()) return;
  for (const DbAttr& former : attributesOf(kAttrFormerName, kKindComponent, component))
    removeAttribute(former);
}

/// A part was never called what another one is called, both on the board and in the schematic.
void Merge::dropNamesOfOthers() const {
  const auto isOfOther = [](const DbAttr& former) {
    // Names with another minorId belong to pins and are not judged here.
    const int other = former.minorId == 0 ? CompFind(NameStr(former.name)) : 0;
    DbAttr ofOther;
    return other != 0 && !AttrGet(kAttrFormerName, kKindComponent, other, 0, &ofOther);
  };
  // Repeats until a pass removes nothing, as one removal can be the reason for the next. If R1 was
  // R2 and R2 was R3, and R3 has no former name, R2 loses its own first, and then R1 does. If R1
  // and R2 have exchanged names, both keep them.
  for (bool goesOn = true; std::exchange(goesOn, false);)
    for (const DbAttr& former : attributesOf(kAttrFormerName, kKindComponent, 0))
      if (isOfOther(former)) removeAttribute(former), goesOn = true;
}

/// A free via has no name that anybody knows: it is the same when it stands in the same place.
int Merge::viaToUpdate(const DbComp& record) {
  if (flags_ & kLoadRenamed) return 0;
  // Filled at the file's first via, when none of its vias is on the board yet, so that it holds
  // the board's own alone.
  if (!formerVias_) {
    formerVias_.emplace();
    for (int id = 1; id <= activeDb->header.componentCount; id++)
      if (const DbComp& via = *CompGetPtr(id); via.freeVia & kFreeViaOrTestPoint)
        formerVias_->add({via.x, via.y}, id);
  }
  // It stands for one of the file.
  const int id = formerVias_->take({record.x, record.y}, [&](int via) {
    // A test point does not stand for a free via, nor the other way round, even in the same place.
    return ((CompGetPtr(via)->freeVia ^ record.freeVia) & kFreeViaOrTestPoint) == 0;
  });
  if (id != 0) formerNets_->noteUpdate(id);
  return id;
}

/// Files that the suite never saved may leave that to it.
void Merge::completeDrawing() const {
  const Aftermath completing(Aftermath::kStays);
  for (const int id : cameFromFile_)
    if (version_.flags & kPendingOutlines) completeOutline(id);
  for (const int id : cameFromFile_)
    if (version_.flags & kPendingNames) completeName(id);
}

void Merge::joinClusters() {
  for (const Cluster& cluster : clusters_) {
    DbComp record;
    CompGet(cluster.component, &record);
    // If the head has no counterpart this gives 0, and the component is in no cluster.
    record.cluster = int16_t(components_[cluster.fileHead]);
    CompPut(cluster.component, &record);
  }
}

// ------------------------------------------------------------------------ nets and drawing

void Merge::renameFormerNets() const {
  // Compares nets by the pins they connect, from what the first reading has collected; the board
  // is still unchanged here.
  const auto names = renamedNets(pinsOfBoard(), netsOfFile_.pins());
  renameNets(names);
  for (const auto& [before, now] : names)
    reportMerge("Net %s is now %s", before.c_str(), now.c_str());
}

/// A merge deletes neither parts nor nets.
void Merge::tellWhatStays(int formerParts) const {
  const std::set<std::string> parts = netsOfFile_.parts(), nets = netsOfFile_.nets();
  // Stops at the count from before the merge. All nets are looked at below, as those that the file
  // has added are in its list anyway.
  for (int id = 1; id <= formerParts; id++)
    if (const DbComp& part = *CompGetPtr(id);
        !isViaOrTestPoint(part) && !parts.contains(NameStr(part.name)))
      reportMerge("Component %s is not in the file and stays", NameStr(part.name));
  for (int id = 1; id <= activeDb->header.netCount; id++)
    if (const char* name = NameStr(NetGetPtr(id)->name); !nets.contains(name))
      reportMerge("Net %s is not in the file and stays", name);
}

void Merge::net(DbNet& record) {
  file_->createNames(&record);
  // -1 is kept as it is. Any other value is a mask with bit i - 1 for layer i: 5 means layers 1
  // and 3, and if those are the board's 1 and 4, it becomes 9. Layers without counterpart drop
  // out.
  if (record.routeLayers != -1) {
    uint32_t mask = 0;
    for (int i = 1; i <= kMaxLayers; i++)
      if (uint32_t(record.routeLayers) >> (i - 1) & 1 && layers_[i]) mask |= 1u << (layers_[i] - 1);
    record.routeLayers = int32_t(mask);
  }
  int id = NetFind(file_->name(0));
  record.uid = 0;
  if (id != 0) {
    record.uid = NetGetPtr(id)->uid;
    // The old rules go while the net is stored; those of the file come later as attributes and
    // would otherwise mix with them.
    if (updates()) dropRulesOf(id);
    reportMerge("Net %s merged into existing net", file_->name(0));
  } else {
    id = NetCreate();
    reportMerge("Net %s copied and added", file_->name(0));
  }
  NetPut(id, &record);
  nets_.set(file_->position(kKindNet), id);
}

/// Those of the file hold, and it may have none. It says nothing of layers that it does not use.
void Merge::dropRulesOf(int net) const {
  // A rule for a padstack that the file does not have stays, because the file cannot have replaced
  // it.
  for (const DbAttr& rule : attributesOf(kAttrNetVia, kKindNet, net))
    if (padstacks_.holds(rule.minorId)) removeAttribute(rule);
  for (const int key : {kAttrNetSpacing, kAttrNetWidth})
    for (const DbAttr& rule : attributesOf(key, kKindNet, net))
      if (layers_.holds(rule.minorId) && !unusedInFile_.contains(rule.minorId))
        removeAttribute(rule);
}

/// A plane has one net, and a copy takes it from none. False: it stays with that.
bool Merge::givePlane(int layer, int net) const {
  for (const DbAttr& plane : attributesOf(kAttrNetPlane, kKindNet, 0, layer)) {
    // The net has the plane already, so nothing needs to move.
    if (plane.majorId == net) continue;
    if (!updates()) {
      reportMerge("Warning: The plane %s stays with its net and is not given to %s",
                  NameStr(LevGetPtr(layer)->name), NameStr(NetGetPtr(net)->name));
      return false;
    }
    reportMerge("Net %s leaves the plane %s", NameStr(NetGetPtr(plane.majorId)->name),
                NameStr(LevGetPtr(layer)->name));
    removeAttribute(plane);
  }
  return true;
}

void Merge::connection(DbConn& record) {
  mapIds(kKindNet, nets_, kKindConnection, &record);
  mapIds(kKindComponent, components_, kKindConnection, &record);
  mapIds(kKindLayer, layers_, kKindConnection, &record);  // unrouted where there is none
  for (int i = 0; i < record.cornerCount; i++) {
    DbCrn& corner = record.corner[i];
    corner.x += dx_;
    corner.y += dy_;
    warnOfOtherUse(corner.layer);
    if (corner.via == 0) continue;
    const int padstack = padstacks_[corner.via];
    // A corner can only bear one of the board's via padstacks, which are its first ones. Others
    // become via 1, and the place is noted because the copper there differs from the file's.
    const bool forVias = padstack >= 1 && padstack <= activeDb->header.viaPadstackCount;
    corner.via = uint8_t(forVias ? padstack : 1);
    if (!forVias) formerNets_->noteOtherVia(placeOf(corner));
  }
  // A connection whose net has no counterpart is dropped. The others are stored from the file's
  // buffer with the changes made above.
  if (record.net != 0) storeRecord(*file_, kKindConnection);
}

template <class Drawing>
bool Merge::mapPlace(int kind, Drawing& record) const {
  // Remembered before the mapping overwrites them, to tell a reference that was lost from one that
  // was 0 from the start.
  const int owner = record.owner, layer = record.layer;
  mapIds(kKindFootprint, footprints_, kind, &record);
  if (owner < 0) mapIds(kKindComponent, components_, kind, &record);
  mapIds(kKindLayer, layers_, kind, &record);
  // If footprint 5 has no counterpart, its owner becomes 0, which would put its drawing on the
  // board itself; this refuses it.
  return (owner == 0) == (record.owner == 0) && (layer == 0) == (record.layer == 0);
}

/// Normalising mirrors components on the bottom with all they own. On a footprint of its own, one
/// has that as it is seen from below already.
bool Merge::isSeenFromBelow(int owner) const {
  return owner < 0 && CompGetPtr(-owner)->flags & kCompBottom && !withoutDrawing_.contains(-owner);
}

void Merge::obstacle(DbObs& record) {
  if (record.flags & kObsNotInExtents || !mapPlace(kKindObstacle, record)) return;
  if (record.net > 0) record.net = int16_t(nets_[record.net]);
  // A net that did not come along becomes 0 by the mapping; the copper is then kept without a net.
  if (record.net == 0) record.net = kNoNet;
  for (int i = 0; i < record.cornerCount; i++) {
    DbCrn& corner = record.corner[i];
    corner.layer = uint8_t(layers_[corner.layer]);
    // What belongs to a footprint or component does not move with the origin, so the shift is for
    // the board's own drawing.
    if (record.owner != 0) continue;
    // kNoCoordinate marks a coordinate that is not set, and shifting it would turn it into a real
    // place.
    if (corner.x != kNoCoordinate) corner.x += dx_;
    if (corner.y != kNoCoordinate) corner.y += dy_;
  }
  if (isSeenFromBelow(record.owner)) MirrorObs(&record, 0);
  if (record.flags & kObsFromSeedsOnly) record.kind = kObsCopperPour;
  if (isAmong(kDrawnCopper, record.kind) || record.kind == kObsCopperPour)
    warnOfOtherUse(record.layer);
  int there = obstacleThere(record);
  // Set before giveNetOf, so a drawing that changes its net counts as new for the nets, though no
  // obstacle is added.
  const bool isNew = there == 0;
  if (isNew && updates()) there = giveNetOf(record);
  if (record.owner == 0) {
    // Where the board has the drawing already, its own record is passed, as the file's may be off
    // by rounding.
    formerNets_->noteDrawing(there ? *ObsGetPtr(there) : record, isNew);
    drawnByFile_.insert(there);
  }
  if (there != 0) return;
  record.uid = 0;
  record.name = -1;
  const int id = ObsCreate();
  ObsPut(id, &record);
  if (record.owner != 0) return;
  bringsOutline_ |= record.kind == kObsBoardOutline;
  // Added so that the same drawing, if the file has it twice, is found the second time.
  // obstacleThere has filled the places by now.
  obstaclePlaces_->add(placeOf(record.corner[0]), id);
  drawnByFile_.insert(id);
}

/// Whether the board's drawing is the file's, were that of this net.
bool Merge::isSameDrawing(int id, const DbObs& record, int net) const {
  const ScratchObs snapped;
  // Works on a copy, because the next candidate must be compared with the file's record and not
  // with one already moved. Only the corners in use are copied.
  std::memcpy(snapped.get(), &record, obstacleSize(record.cornerCount));
  snap(*snapped, *ObsGetPtr(id));
  snapped->net = int16_t(net);
  if (file_->isOld()) snapped->pourOrder = ObsGetPtr(id)->pourOrder;  // the old form has none
  // The search starts at `id` itself, so any other result means that this one differs.
  return ObsFindSame(id, 0, snapped.get(), 0) == id;
}

int Merge::obstacleThere(const DbObs& record) {
  // Drawing of footprints and components is compared without allowance for rounding and without
  // the places, which hold the board's own drawing alone.
  if (record.owner != 0) return ObsFindSame(1, 0, &record, 0);
  if (!obstaclePlaces_) {
    obstaclePlaces_.emplace();
    for (int id = ObsBoardFirst(); id != 0; id = ObsNext(id))
      obstaclePlaces_->add(placeOf(ObsGetPtr(id)->corner[0]), id);
  }
  return obstaclePlaces_->find(placeOf(record.corner[0]),
                               [&](int id) { return isSameDrawing(id, record, record.net); });
}

/// To a pour, say, that the board has on another net: beside it the new one had no room. 0 if there
/// is none.
int Merge::giveNetOf(const DbObs& record) const {
  if (record.owner != 0) return 0;
  // Each candidate is compared as if the file's drawing had the candidate's net, so only the net
  // may differ. Drawing that the file has claimed already is left out, or a second obstacle in the
  // same place would take the net away again.
  const int id = obstaclePlaces_->find(placeOf(record.corner[0]), [&](int other) {
    return !drawnByFile_.contains(other) && isSameDrawing(other, record, ObsGetPtr(other)->net);
  });
  if (id == 0) return 0;
  const ScratchObs drawn;
  ObsGet(id, drawn.get());
  // Only the net changes; shape and place stay the board's, not the rounded ones of the file.
  drawn->net = record.net;
  ObsPut(id, drawn.get());
  return id;
}

void Merge::text(DbText& record) {
  if (record.flags & kTextNotInExtents || !mapPlace(kKindText, record)) return;
  if (record.owner == 0) {
    // As with obstacles, only text on the board itself is shifted.
    record.x += dx_;
    record.y += dy_;
  }
  if (isSeenFromBelow(record.owner)) MirrorText(&record, record.x);
  if (isTextThere(record)) return;
  record.uid = 0;
  record.name = -1;
  const int id = TextCreate();
  TextPut(id, &record);
  // Lets a repeated text of the file find this one; isTextThere has filled the places before.
  if (record.owner == 0) textPlaces_->add({record.x, record.y}, id);
}

bool Merge::isTextThere(const DbText& record) {
  // Owned texts are searched directly and have to match exactly, with no allowance for rounding.
  if (record.owner != 0) return TextFindSame(1, 0, &record, 0) || isFreeTextThere(record);
  DbText other;
  if (!textPlaces_) {
    textPlaces_.emplace();
    for (int id = TextBoardFirst(); id != 0; id = TextNext(id))
      TextGet(id, &other), textPlaces_->add({other.x, other.y}, id);
  }
  return textPlaces_->find({record.x, record.y}, [&](int id) {
    // A fresh copy for each candidate, since snapping moves it to that candidate's place.
    DbText snapped = record;
    TextGet(id, &other), snap(snapped, other);
    return TextFindSame(id, 0, &snapped, 0) == id || isFreeTextThere(snapped);
  }) != 0;
}

void Merge::colorRule(DbColor& record) {
  // 0xFF and 0 are no numbers of single layers and pass unchanged. A rule for a layer without
  // counterpart is dropped, because the 0 from the map would give it another meaning.
  if (record.layer != 0xFF && record.layer != 0) {
    record.layer = uint8_t(layers_[record.layer]);
    if (record.layer == 0) return;
  }
  storeRecord(*file_, kKindColorRule);
}

void Merge::attribute(DbAttr& record) {
  switch (record.key) {
    case kAttrJumperLength:
    case kAttrNetVia:
    case kAttrNetPlane:
    case kAttrNetSpacing:
    case kAttrNetWidth:
    case 20:
      break;
    case kAttrFormerName:  // of a part, or of a pin that was swapped
      // Former names only make sense where the merge updates the board; a plain copy leaves them
      // out.
      if (!updates() || record.majorKind != kKindComponent) return;
      break;
    default:
      return;
  }
  const auto part = uids_.find(record.word);
  // For a former name this is a component's uid in the file, translated to the one it has here.
  // Unknown uids and other keys get 0.
  record.word = record.key == kAttrFormerName && part != uids_.end() ? part->second : 0;
  const auto mapped = [this](int kind, int16_t& id) {
    const FileIds* ids = kind == kKindLayer       ? &layers_
                         : kind == kKindPadstack  ? &padstacks_
                         : kind == kKindFootprint ? &footprints_
                         : kind == kKindComponent ? &components_
                         : kind == kKindNet       ? &nets_
                                                  : nullptr;
    // Kinds without a map and references that are 0 pass unchanged. A reference that was set but
    // has no counterpart makes the whole attribute drop out.
    if (!ids || id == 0) return true;
    id = int16_t((*ids)[id]);
    return id != 0;
  };
  if (!mapped(record.majorKind, record.majorId) || !mapped(record.minorKind, record.minorId))
    return;
  // After the mapping, since both calls need the board's ids. If the plane stays with its net, the
  // attribute is not stored, so that the layer does not get two nets.
  if (record.key == kAttrNetPlane && record.value != 0) {
    warnOfOtherUse(record.minorId);
    if (!givePlane(record.minorId, record.majorId)) return;
  }
  storeRecord(*file_, kKindAttribute);
}

}  // namespace

// The object lives for this call alone. A BadFile thrown by the check goes on to the caller with
// the board unchanged.
void mergeFile(const char* path, int flags) { Merge(path, flags).run(); }
