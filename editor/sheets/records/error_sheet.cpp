// The sheet of the markers that the design checks have left.
#include "editor/edits/commit.h"
#include "editor/sheets/sheet.h"
#include "editor/sheets/sheets.h"
#include "editor/sheets/words.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/tools/common/session.h"
#include "messages/sheets.h"
#include "platform/windows.h"
#include "zibdb.h"
#include "zibdb/marker_types.h"
#include "zibdb/message_format.h"

namespace {

namespace msg = texts::error_sheet;

std::string reportOnConn(const DbConn& connection) {
  return endsText(connection, msg::kFreeFrom, msg::kBetween, msg::kFreeTo) +
         messageText(msg::kOfNet, nameOf(kKindNet, connection.net));
}

std::string objectText(int kind, int id, int part) {
  // A marker keeps only ids, and its objects may have been deleted since the check ran. So each
  // case makes sure that the object still exists before it describes it.
  switch (markedKind(kind)) {
    case kKindConnection:
      return KindIdValid(kKindConnection, id) ? reportOnConn(*ConnGetPtr(id))
                                              : messageText(msg::kConnectionGone);
    case kKindObstacle:
      // Turns the id kept in the marker into that of the present obstacle, with 0 when it is gone.
      id = markedObstacle(id);
      return id ? obstacleInWords(id) : messageText(msg::kObstacleGone);
    case kKindText:
      return messageText(KindIdValid(kKindText, id) ? msg::kText : msg::kTextGone,
                         nameOf(kKindText, id));
    case kKindComponent:
      return markedPinText(id, part);
    case kKindNet:
      // A net is marked by its unique id and not by its record id, so it has to be looked up
      // before it can be named. A net that is gone leaves the text empty.
      return NetFindUID(id) ? messageText(msg::kNet, nameOf(kKindNet, NetFindUID(id))) : "";
    default:
      return "";
  }
}

std::string commentString(Row row) {
  const DbError marker = markerOf(row.id);
  const std::string first = objectText(marker.kind1, marker.object1, marker.detail1);
  const std::string second = objectText(marker.kind2, marker.object2, marker.detail2);
  // The separator is set only between two texts, so a marker with one object does not end in "; ".
  return first.empty() || second.empty() ? first : first + "; " + second;
}

constexpr Column kColumns[] = {
    {msg::kLocation, Align::Left,
     [](Row row) { return " [" + placeText(markerOf(row.id).x, markerOf(row.id).y) + "]"; }},
    {msg::kType, Align::Left,
     [](Row row) { return messageText(ErrorTypeName(markerOf(row.id).type)); }},
    {msg::kObjects, Align::Left, commentString},
};

std::vector<Row> rows() {
  std::vector<Row> rows = rowsUpTo(recordCount(kKindError));
  // Online markers get no row, so ids may have gaps and a row's place does not give its id: with
  // marker 2 online, five markers give the rows 1, 3, 4 and 5.
  std::erase_if(rows, [](Row row) { return markerOf(row.id).flags & kMarkerOnline; });
  return rows;
}

int64_t fingerprint() {
  // The number of rows can stay the same while other markers are shown. Rows 1 and 3 give 4, rows
  // 1 and 4 give 5, and so the change is noticed.
  int64_t sum = 0;
  for (const Row row : rows()) sum += row.id;
  return sum;
}

void report(bool probe) {
  const std::vector<Row> rows = selectedRows();
  if (rows.size() != 1) return reportSelection(msg::kOne, msg::kMany, probe);
  // A single marker is probed whatever `probe` says. The argument matters only for the report on
  // none or several.
  probeFromSheet(kKindError, rows[0].id, 0, false);
  const DbError marker = markerOf(rows[0].id);
  // Positions are shown from the board's datum: with the datum at x = 100, a marker at x = 250
  // reads as a length of 150.
  showSelected(1, messageText(msg::kOne, lengthText(marker.x - boardHeader().datumX),
                              lengthText(marker.y - boardHeader().datumY)));
}

int load() { return loadSelected(kKindError, BeforeLoading::DiscardEdits); }

/// The marker lies in the middle of the design window. A sheet that covers it goes behind, and the
/// pointer to the marker, where the next key works.
void giveWayTo(Point marker) {
  void* const design = windowOfKind(kDesignWindow);
  const platform::Rect sheet = platform::windowRect(Ui->block->window);
  // Only the centre of the design window is tested, because centreOnMarker has just moved the
  // marker there. A sheet that covers another part of the window may stay in front.
  const bool isSeen = design && !platform::isMinimised(design) &&
                      !sheet.contains(platform::windowRect(design).centre());
  if (isSeen) return;
  UWindowCreate(kDesignWindow, 0, 0);
  // Reached only when the design window had to be brought up. If the marker was already in sight,
  // the pointer stays where the user has it.
  tools::movePointerTo(marker);
}

void centreOnMarker() {
  const std::vector<Row> rows = selectedRows();
  if (rows.size() != 1)
    return UStatusBeep(LangStr(rows.empty() ? msg::kNoneSelected : msg::kOnlyOne));
  const DbError marker = markerOf(rows[0].id);
  // The view must be centred before giveWayTo runs, since that takes the middle of the design
  // window for the marker's place.
  changeHeader([&](dbView& header) {
    header.viewCentreX = marker.x;
    header.viewCentreY = marker.y;
  });
  ViewRepaintAll();
  giveWayTo({marker.x, marker.y});
}

void deleteMarkers() {
  if (!load()) return UStatusBeep(LangStr(msg::kNoneSelected));
  // Counted while the level is open, because commitEdit closes it and the message below still
  // needs the number.
  const int count = AltGetMax();
  AltSetFlag(kAltDeleted);
  commitEdit();
  // The probed marker may be among those deleted, so the probe moves to the id before it: 6
  // becomes 5, and 1 becomes 0.
  SendProbe(kKindError, Ui->probed.id - 1, 0, 0);
  WinRedraw(1);
  UStatusTextHold(messageText(msg::kDeleted, count).c_str());
  UStatusClearMenuHelp();
}

constexpr Action kActions[] = {
    {IDM_DEFAULT, just<centreOnMarker>},
    {cmd::kShowError, just<centreOnMarker>},
    {cmd::kDelete, just<deleteMarkers>},
    {IDM_CONTEXT_MENU,
     [](int) {
       // Both commands need a selection. Without one no menu opens, and the 1 reports the command
       // as handled.
       return Ui->selectedCount == 0 ? 1 : showPopup({cmd::kDelete, cmd::kShowError});
     }},
};

const SheetSpec kErrors{
    .kind = kKindError,
    .columns = kColumns,
    .rows = rows,
    .fingerprint = fingerprint,
    .prompt = msg::kPrompt,
    .report = report,
    .load = load,
    .refresh = [] { return rebuildWhenCounted({kKindError}); },
    .actions = kActions,
};

}  // namespace

int DrcViewProc(int command) { return sheetCommand(kErrors, command); }
