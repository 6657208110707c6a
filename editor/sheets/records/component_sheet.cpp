// The sheet of components.
#include <algorithm>

#include "editor/dialogs/property_dialogs.h"
#include "editor/placer/placer.h"
#include "editor/sheets/sheet.h"
#include "editor/sheets/sheets.h"
#include "editor/sheets/words.h"
#include "editor/shell/commands.h"
#include "messages/base.h"
#include "messages/sheets.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/message_format.h"

namespace {

namespace msg {
using namespace texts::component_sheet;
using texts::shared::kNoComponentsSelected;
}  // namespace msg

// One bit for each column, the first column lowest. The seven columns would make 127, and without
// bit 0, the reference, 126 is left.
constexpr int kAllButName = 126;  ///< columns
// One of these flags is enough for a "yes" in the last column.
constexpr int kHeld = kCompLocked | kCompFixed | kCompKey | kCompMark1 | kCompMark2;

/// One without a footprint is only the place for a new one.
DbComp shown(Row row) {
  // A copy, so the defaults filled in below are only for display and the stored record keeps its
  // missing footprint.
  DbComp component = *CompGetPtr(row.id);
  if (component.footprint != 0) return component;
  DbDefault(kKindComponent, &component, rowCount() + 1);
  // A component holds the id of a name, not its text, so the words for the empty place need a name
  // of their own. It is set after DbDefault, so that the defaults cannot replace it.
  component.name = NameCreate(LangStr(msg::kPlaceForNew));
  return component;
}

std::string location(Row row) {
  const DbComp component = shown(row);
  // The order decides what is shown: a component that is not placed says so even when it belongs
  // to a cluster, and coordinates appear only when neither holds.
  if (component.flags & kCompNotPlaced) return LangStr(msg::kNotPlaced);
  if (component.cluster)
    return messageText(msg::kClustered, nameOf(kKindComponent, component.cluster));
  return " " + placeText(component.x, component.y);
}

constexpr Column kColumns[] = {
    {msg::kReference, Align::Left, [](Row row) { return " " + nameText(shown(row).name); }, 0,
     [] { return longestName(kKindComponent); }},
    {msg::kEnabled, Align::Centre,
     [](Row row) { return yesOrNo(!(shown(row).flags & kCompNotSelectable)); }},
    {msg::kFootprint, Align::Centre,
     [](Row row) { return nameOf(kKindFootprint, shown(row).footprint); }, 0,
     [] { return longestName(kKindFootprint); }},
    {msg::kPackage, Align::Centre, [](Row row) { return nameOf(kKindPackage, shown(row).package); },
     0, [] { return longestName(kKindPackage); }},
    {msg::kRotation, Align::Centre,
     [](Row row) { return " " + rotationText(shown(row).rotation); }},
    {msg::kLocation, Align::Centre, location},
    {msg::kHeld, Align::Centre, [](Row row) { return yesOrNo(shown(row).flags & kHeld); }},
};

std::vector<Row> rows() {
  const int count = recordCount(kKindComponent);
  // A block master in the last record gets no row: twelve records with such a last one give rows 1
  // to 11. The test for a count above 0 comes first, since an empty board has no last record to
  // look at.
  return rowsUpTo(count > 0 && CompGetPtr(count)->freeVia & kBlockMaster ? count - 1 : count);
}

void addWhere(std::vector<Row>& rows, auto matches) {
  for (int id = 1; id <= recordCount(kKindComponent); ++id)
    if (matches(*CompGetPtr(id))) rows.push_back({id});
}

void addOwner(std::vector<Row>& rows, int owner) {
  // The sign tells the kind of owner. -7 is component 7 and gives that one row, 7 is footprint 7
  // and gives every component that uses it, and 0 adds nothing.
  if (owner < 0) rows.push_back({-owner});
  if (owner > 0) addWhere(rows, [=](const DbComp& c) { return c.footprint == owner; });
}

void addEnds(std::vector<Row>& rows, int connection) {
  // Components are not checked for being there already. Following a net with connections from 1 to
  // 2 and from 2 to 3 adds the rows 1, 2, 2 and 3.
  rows.push_back({ConnGetPtr(connection)->fromComp});
  rows.push_back({ConnGetPtr(connection)->toComp});
}

// True means that the kind of object can be followed, even if no component matched. False is left
// for kinds that say nothing about components.
bool follow(const ProbedObject& object, std::vector<Row>& rows) {
  const int id = object.id;
  switch (object.kind) {
    case kKindPadstack:
      // Records without a footprint are passed over before usesPadstack is asked about footprint
      // 0.
      addWhere(rows, [=](const DbComp& c) { return c.footprint && usesPadstack(c.footprint, id); });
      return true;
    case kKindFootprint:
      return addOwner(rows, id), true;
    case kKindPackage:
      return addWhere(rows, [=](const DbComp& c) { return c.package == id; }), true;
    case kKindComponent:
      // Negated, because addOwner reads a negative owner as a component.
      return addOwner(rows, -id), true;
    case kKindNet:
      for (const int connection : connectionsOfNet(id)) addEnds(rows, connection);
      return true;
    case kKindConnection:
      return addEnds(rows, id), true;
    case kKindObstacle:
      return addOwner(rows, ObsGetPtr(id)->owner), true;
    case kKindText:
      return addOwner(rows, textRecord(id).owner), true;
    default:
      return false;
  }
}

/// Free vias alone, or test points alone, have a dialog of their own.
int load() {
  const std::vector<Row> rows = selectedRows();
  // The lines below read rows[0], so they rely on a nonzero answer meaning that something was
  // selected.
  if (!loadSelected(kKindComponent, BeforeLoading::DiscardEdits)) return 0;
  const auto sortOf = [](Row row) {
    const int flags = CompGetPtr(row.id)->freeVia;
    // The free via flag wins when both are set, and an ordinary component gives 0.
    return flags & kFreeVia ? int{kFreeVia} : flags & kTestPoint;
  };
  const bool alike =
      std::ranges::all_of(rows, [&](Row row) { return sortOf(row) == sortOf(rows[0]); });
  // Two free vias give kFreeVia, while a free via beside a test point gives 0, the same as
  // ordinary components.
  Ui->toolFlags = alike ? sortOf(rows[0]) : 0;
  return 1;
}

Refresh refresh() {
  if (rebuildWhenCounted({kKindComponent}) == Refresh::Rebuild) return Refresh::Rebuild;
  // Equal counts are not enough here: a single free via or test point among the edited components
  // also asks for a rebuild. Other edits only need a repaint.
  for (const AltView& entry : editEntries(kKindComponent))
    if (FrViaIsFreeVia(entry.id, kFreeViaOrTestPoint)) return Refresh::Rebuild;
  return Refresh::Repaint;
}

constexpr Action kActions[] = {
    {cmd::kSelectByCriteria, as<cmd::kFind>},
    {cmd::kShowComponents, as<cmd::kFind>},
    {cmd::kQueueForPlacement, as<cmd::kFind>},
};

const SheetSpec kComponents{
    .kind = kKindComponent,
    .columns = kColumns,
    .rows = rows,
    .sort = CompSort,
    .prompt = msg::kPrompt,
    .report = [](bool probe) { reportSelection(msg::kOne, msg::kMany, probe); },
    .follow = follow,
    .followedColumns = kAllButName,
    .followsEdit = true,
    .choose = [] { chooseByDialog(SelectCriteriaDialog, msg::kNoComponentsSelected); },
    .load = load,
    .refresh = refresh,
    .actions = kActions,
    .objectCommands = CompObjCommand,
};

}  // namespace

int CompViewProc(int command) { return sheetCommand(kComponents, command); }
