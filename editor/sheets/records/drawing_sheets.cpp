// The sheets of texts and of obstacles.
#include "editor/dialogs/property_dialogs.h"
#include "editor/edits/names.h"
#include "editor/sheets/sheet.h"
#include "editor/sheets/sheets.h"
#include "editor/sheets/words.h"
#include "editor/shell/commands.h"
#include "editor/shell/library/library_manager.h"
#include "messages/sheets.h"
#include "zibdb.h"
#include "zibdb/drawn_copper.h"
#include "zibdb/edit_level.h"
#include "zibdb/message_format.h"
#include "zibdb/scratch.h"

namespace {

namespace msg = texts::drawing_sheets;

// One bit for each column. Both sheets in this file have six, so the lowest six bits are set.
constexpr int kAllColumns = 63;

// What belongs to a footprint appears once for each of its users, so five components give "5" and
// an unused footprint gives "0". With a component or the board as owner there is just one.
std::string instances(int owner) { return std::to_string(owner > 0 ? usersOf(owner).size() : 1); }

/// What belongs to a footprint is edited in the library manager.
std::vector<Row> rowsOf(int kind, int (*ownerOf)(int id)) {
  std::vector<Row> rows = rowsUpTo(recordCount(kind));
  // A positive owner is a footprint. Its rows stay in the list but cannot be selected while the
  // library manager is closed.
  if (!LibManIsOpen())
    for (Row& row : rows) row.flags = ownerOf(row.id) > 0 ? kRowNotSelectable : 0;
  return rows;
}

/// The parts of a dimension differ in the last letter of their names.
void addSiblings(std::vector<Row>& rows, int nameId, int (*find)(const char*)) {
  std::string name = nameText(nameId);
  // back() needs at least one character, so an item without a name has no siblings.
  if (name.empty()) return;
  // From "DIM3B" this looks up "DIM3A" to "DIM3Z", whatever the last letter was. A row is added
  // for each of the 26 names with whatever id `find` returns, also when no such name exists.
  for (name.back() = 'A'; name.back() <= 'Z'; ++name.back()) rows.push_back({find(name.c_str())});
}

int ownerProbed(const ProbedObject& object) {
  // Gives the owner as texts and obstacles store it, a footprint as positive and a component as
  // negative. Any other kind would be taken for a component, so callers must sort those out first.
  return object.kind == kKindFootprint ? object.id : -object.id;
}

// ---------------------------------------------------------------- texts

std::string ownerText(Row row) {
  const int owner = textRecord(row.id).owner;
  if (owner == 0) return " ";
  // The sign selects the table: 4 is footprint 4 and -4 is component 4. The board itself, 0, was
  // answered above with a blank.
  return owner > 0 ? nameOf(kKindFootprint, owner) : nameOf(kKindComponent, -owner);
}

constexpr Column kTextColumns[] = {
    {msg::kTextName, Align::Left, [](Row row) { return nameOf(kKindText, row.id); }, 0,
     [] { return longestName(kKindText); }},
    {msg::kString, Align::Centre, [](Row row) { return std::string(textRecord(row.id).text); }},
    {msg::kTextType, Align::Centre,
     [](Row row) { return messageText(TextTypeName(textRecord(row.id).type)); }},
    {msg::kTextLayer, Align::Centre,
     [](Row row) { return edits::layerName(textRecord(row.id).layer); }},
    {msg::kOwner, Align::Centre, ownerText},
    {msg::kTextUses, Align::Centre, [](Row row) { return instances(textRecord(row.id).owner); },
     kColumnNotSelectable},
};

bool followTexts(const ProbedObject& object, std::vector<Row>& rows) {
  switch (object.kind) {
    case kKindFootprint:
    case kKindComponent:
      for (const int id : textsOf(ownerProbed(object))) rows.push_back({id});
      return true;
    case kKindObstacle:
      // The obstacles and the text of a dimension share a name up to the last letter, so the
      // obstacle's name leads to the text through TextFind. Other obstacles add no rows but still
      // count as followed.
      if (const DbObs& obstacle = *ObsGetPtr(object.id); obstacle.flags & kObsDimension)
        addSiblings(rows, obstacle.name, TextFind);
      return true;
    case kKindText:
      return rows.push_back({object.id}), true;
    default:
      return false;
  }
}

/// A text is known by what it says.
void reportTexts(bool probe) {
  const std::vector<Row> rows = selectedRows();
  // None or several go to the common report, which does its own probing. Only a single text is
  // handled below.
  if (rows.size() != 1) return reportSelection(msg::kOneText, msg::kManyTexts, probe);
  // The common report is bypassed for one text, so the probe to the other windows has to be sent
  // here.
  if (probe) probeFromSheet(kKindText, rows[0].id, 0, false);
  showSelected(1, messageText(msg::kOneText, textRecord(rows[0].id).text));
}

constexpr Action kTextActions[] = {{cmd::kSelectTexts, as<cmd::kFind>}};

const SheetSpec kTexts{
    .kind = kKindText,
    .columns = kTextColumns,
    .rows = [] { return rowsOf(kKindText, [](int id) { return int{textRecord(id).owner}; }); },
    .sort = TextSort,
    .prompt = msg::kTextPrompt,
    .report = reportTexts,
    .follow = followTexts,
    .followedColumns = kAllColumns,
    .followsEdit = true,
    .choose = [] { chooseByDialog(UeTextSelect, msg::kNoTextFound); },
    .load = [] { return loadSelected(kKindText, BeforeLoading::EndMode); },
    .refresh =
        [] {
          // Components and footprints are named as well, because the owner and the number of uses
          // in a row are worked out from them.
          return rebuildWhenCounted({kKindText, kKindComponent, kKindFootprint});
        },
    .actions = kTextActions,
    .objectCommands = TextObjCommand,
};

// ---------------------------------------------------------------- obstacles

std::string widthText(Row row) {
  const DbObs& obstacle = *ObsGetPtr(row.id);
  // For the two group areas the width field holds a plain number and not a length, so it must not
  // be converted to the user's units.
  const bool isGroup = obstacle.kind == kObsGroupKeepIn || obstacle.kind == kObsGroupKeepOut;
  return isGroup ? std::to_string(obstacle.width) : lengthText(obstacle.width);
}

constexpr Column kObstacleColumns[] = {
    {msg::kObstacleName, Align::Left, [](Row row) { return nameOf(kKindObstacle, row.id); }, 0,
     [] { return longestName(kKindObstacle); }},
    {msg::kWidth, Align::Centre, widthText},
    {msg::kObstacleType, Align::Centre,
     [](Row row) { return messageText(ObsKindName(ObsGetPtr(row.id)->kind)); }},
    {msg::kObstacleLayer, Align::Centre,
     [](Row row) { return edits::layerName(ObsGetPtr(row.id)->layer); }},
    {msg::kCorners, Align::Centre,
     [](Row row) { return std::to_string(ObsGetPtr(row.id)->cornerCount); }, kColumnNotSelectable},
    {msg::kObstacleUses, Align::Centre, [](Row row) { return instances(ObsGetPtr(row.id)->owner); },
     kColumnNotSelectable},
};

void addOfNet(std::vector<Row>& rows, int net) {
  // Negative nets count as 0. Following net 0 thus gathers obstacles that store 0 or -1, while net
  // 5 matches only those that store 5.
  for (int id = 1; id <= recordCount(kKindObstacle); ++id)
    if (std::max<int>(ObsGetPtr(id)->net, 0) == net) rows.push_back({id});
}

bool followObstacles(const ProbedObject& object, std::vector<Row>& rows) {
  switch (object.kind) {
    case kKindFootprint:
    case kKindComponent:
      // Without a pin, all obstacles of the owner are taken. With one, only those tied to that pin
      // are, so probing pin 3 leaves out the outline and the copper of other pins.
      for (const int id : obstaclesOf(ownerProbed(object)))
        if (object.pin == 0 || tiedPinOf(*ObsGetPtr(id)) == object.pin) rows.push_back({id});
      return true;
    case kKindNet:
      return addOfNet(rows, object.id), true;
    case kKindConnection:
      // A connection stands for its whole net here, so obstacles along the other connections of
      // that net are included.
      return addOfNet(rows, ConnGetPtr(object.id)->net), true;
    case kKindObstacle:
      return rows.push_back({object.id}), true;
    case kKindText:
      // The way back from followTexts: the name of a dimension's text leads to its obstacles
      // through ObsFind.
      if (const DbText text = textRecord(object.id); text.flags & kTextDimension)
        addSiblings(rows, text.name, ObsFind);
      return true;
    default:
      return false;
  }
}

/// A component's obstacle is placed by that component.
int loadObstacles() {
  // This has to come first, since it fills the edit whose entries the loop below goes through.
  if (!loadSelected(kKindObstacle, BeforeLoading::DiscardEdits)) return 0;
  const ScratchObs obstacle;
  // Each entry is a copy, as AltLoad and AltStore work on a changeable one. Without the AltStore
  // at the end the new turn would be lost with the copy.
  for (AltView entry : editEntries(kKindObstacle)) {
    AltLoad(entry.index, &entry, obstacle.get());
    if (obstacle->owner >= 0) continue;
    // The owner is negative for a component, so an obstacle with owner -7 gets the turn 7.
    // Obstacles of the board or of a footprint were skipped above and keep theirs.
    entry.turn = static_cast<int16_t>(-obstacle->owner);
    AltStore(&entry, obstacle.get());
  }
  return 1;
}

constexpr Action kObstacleActions[] = {{cmd::kSelectObstacles, as<cmd::kFind>}};

const SheetSpec kObstacles{
    .kind = kKindObstacle,
    .columns = kObstacleColumns,
    .rows = [] { return rowsOf(kKindObstacle, [](int id) { return int{ObsGetPtr(id)->owner}; }); },
    .sort = ObsSort,
    .prompt = msg::kObstaclePrompt,
    .report = [](bool probe) { reportSelection(msg::kOneObstacle, msg::kManyObstacles, probe); },
    .follow = followObstacles,
    .followedColumns = kAllColumns,
    .followsEdit = true,
    .choose = [] { chooseByDialog(UeObsSelect, msg::kNoObstacleFound); },
    .load = loadObstacles,
    .refresh =
        [] {
          return rebuildWhenCounted({kKindObstacle, kKindComponent, kKindFootprint});
        },
    .actions = kObstacleActions,
    .objectCommands = ObsObjCommand,
};

}  // namespace

int TextViewProc(int command) { return sheetCommand(kTexts, command); }
int ObsViewProc(int command) { return sheetCommand(kObstacles, command); }
