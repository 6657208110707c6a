// What follows the pointer: coordinates, grid and layer in the toolbar, and in the line along the
// bottom how far things have moved and how the placement or the router is doing.
#include <cmath>
#include <cstdio>
#include <memory>
#include <string>

#include "editor/base/grid_doubling.h"
#include "editor/router/router.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/status.h"
#include "editor/tools/tools.h"
#include "editor/views/toolbar_fields.h"
#include "editor/views/views.h"
#include "messages/shell.h"
#include "zibdb.h"
#include "zibdb/message_format.h"

namespace {

using namespace texts::status_fields;

/// As a person would say it: "840 KB", "12 MB", "2.1 GB".
std::string sizeText(double bytes) {
  // Units are decimal, so 840,000 gives "840 KB" and 2.1e9 gives "2.1 GB". The unit is chosen
  // before rounding: 999,999 bytes read "1000 KB", not "1 MB".
  if (bytes >= 1e9) return filledText("%.1f GB", {bytes / 1e9});
  return bytes >= 1e6 ? filledText("%.0f MB", {bytes / 1e6}) : filledText("%.0f KB", {bytes / 1e3});
}

// The text found for `message` serves as the printf format, so the values must match its
// conversions in number, order and type. Strings have to come in as `c_str()`, because a
// std::string cannot pass through the variable arguments. A result longer than 511 characters is
// cut off.
template <class... Values>
void append(std::string& line, int message, Values... values) {
  char text[512];
  std::snprintf(text, sizeof text, LangStr(message), values...);
  line += text;
}

// Returns a string of its own, so several lengths can stand in one message however long the text
// from UiUnitsFromBase lasts.
std::string inUserUnits(int length) { return UiUnitsFromBase(length); }

// ---------------------------------------------------------------- the grid

int gridOfTool(const dbView& header) {
  switch (Ui->tool) {
    case kComponentTool:
    case kPinTool:
    case kGateSwapTool:
    case kConnectionTool:
      return header.placementGridX;
    case kObstacleTool:
    case kErrorTool:
    case kTextTool:
    case kMatrixTool:
      return header.detailGridX;
    case kDatumTool:
    case kDrillChartTool:
    case kDimensionTool:
    case kMeasureTool:
    case kBlockTool:
      // These tools follow the grid of the window, which initMenu fills from the detail grid; zero
      // or less means none is set, and the routing grid stands in.
      return Ui->gridX > 0 ? Ui->gridX : header.routingGrid;
    default:
      // The halving is a whole-number division, so a routing grid of 25 shows as 12. In debug mode
      // the stored grid is shown instead.
      return gridDoubled && !DebugMode ? header.routingGrid / 2 : header.routingGrid;
  }
}

// ---------------------------------------------------------------- what is being edited

bool isOutlineWithoutCorners(const AltEntry& entry) {
  // The kind has to be tested first: only an obstacle's record may be read as a DbObs.
  return entry.view.kind == kKindObstacle &&
         static_cast<const DbObs*>(entry.record)->cornerCount == 0;
}

void appendMove(std::string& line) {
  // The straight distance, with its fraction dropped: 300 across and 400 up give 500, while 1 and
  // 1 give 1.
  const int distance = static_cast<int>(std::hypot(double{1} * Ui->movedX, Ui->movedY));
  append(line, kMoved, inUserUnits(Ui->movedX).c_str(), inUserUnits(Ui->movedY).c_str(),
         inUserUnits(distance).c_str());
}

// Reads the footprint into a temporary copy on the heap to find the pin's name. A number above the
// pad count adds nothing; the caller has already ruled out zero and below.
void appendPin(std::string& line, const DbComp& component, int pin) {
  const auto footprint = std::make_unique<DbSym>();
  AltGet(kKindFootprint, component.footprint, footprint.get());
  if (pin <= footprint->padCount) append(line, kPinOf, NameStr(footprint->pad[pin].pinName));
}

// ---------------------------------------------------------------- lengths of the placement

/// Inches or centimetres.
double forDisplay(double length) {
  // With a base unit of 0.001 inch, a length of 2000 is 2 inches, or 5.08 centimetres on a metric
  // board.
  constexpr double kCentimetresPerInch = 2.54;
  const dbView header = boardHeader();
  const double inches = length * header.baseUnitInches;
  return header.flags & kBoardMetric ? inches * kCentimetresPerInch : inches;
}

struct PlacementLength {
  double total = 0;     ///< of the board, while it is not stale
  double change = 0;    ///< by the running move, to be added when it ends
  double baseline = 0;  ///< of what is dragged, when its lines were first drawn
};
// Lives from one update of the line to the next and is shared by all place windows, since it
// describes the board and not a view.
PlacementLength placementLength;

/// The connections must lead where the components are now.
void repairConnections() {
  // Works only when connections are pending and no edit is running. The flag goes into a local
  // copy of the header, so DbPut must store it before DbRepair, which is handed nothing, can find
  // it in the database.
  dbView header = boardHeader();
  if (!(header.flags & kPendingConnections) || AltGetDepth() > 0) return;
  header.flags |= kPendingReconnect;
  DbPut(&header);
  DbRepair();
}

// Adds up the pieces between neighbouring corners: (0,0), (3,0), (3,4) give 3 + 4 = 7. Ids count
// from 1, and an id that yields no record is skipped.
double boardLength() {
  const dbView header = boardHeader();
  double sum = 0;
  for (int id = 1; id <= header.connectionCount; ++id) {
    const auto* connection = static_cast<const DbConn*>(AltGetPtr(kKindConnection, id));
    for (int i = 1; connection && i < connection->cornerCount; ++i) {
      const DbCrn &from = connection->corner[i - 1], &to = connection->corner[i];
      sum += DistPointPoint(from.x, from.y, to.x, to.y);
    }
  }
  return sum;
}

}  // namespace

void UiUpdateCoords(std::string& line) {
  const dbView header = boardHeader();
  // Measured from the datum: a pointer at 1500 with the datum at 1000 reads as 500.
  const std::string x = inUserUnits(Ui->snappedX - header.datumX);
  const std::string y = inUserUnits(Ui->snappedY - header.datumY);
  ToolbarSetField(kFieldX, x.c_str(), 0);
  ToolbarSetField(kFieldY, y.c_str(), 0);
  line += " [" + x + "," + y + "]";

  // Entry 1 may be loaded only when an edit is running and has entries. That first entry also
  // decides whether a pin is named, however many others move along.
  if (AltGetDepth() == 0 || AltGetMax() == 0) return;
  const AltEntry* const first = AltLoadPtr(1);
  if (isOutlineWithoutCorners(*first)) return;
  appendMove(line);
  if (first->view.kind == kKindComponent && first->view.key2 > 0)
    appendPin(line, *static_cast<const DbComp*>(first->record), first->view.key2);
}

double UiConnLengthSum() {
  double sum = 0;
  for (int i = 0; i < dragLineCount(); ++i) {
    const DragLine dragged = dragLine(i);
    sum += DistPointPoint(dragged.x1, dragged.y1, dragged.x2, dragged.y2);
  }
  return sum;
}

// Keeps the total without recounting the board at each move. While components are dragged only the
// change is shown; the first update after the edit adds it to the total. If the board has 10000
// and the dragged lines go from 800 to 650, the change is -150 and the total becomes 9850.
void UiUpdatePlaceStats(std::string& line) {
  PlacementLength& length = placementLength;
  if (AltGetDepth() > 0) {
    if (Ui->tool != kComponentTool) return;
    const double dragged = UiConnLengthSum();
    // Zero stands for "not measured yet", so the first sum that is not zero becomes the baseline.
    // When no lines are left the baseline falls back to zero and the change with it.
    if (length.baseline == 0 || dragged == 0) length.baseline = dragged;
    length.change = dragged - length.baseline;
    return append(line, kLengthChange, forDisplay(length.change));
  }
  length.baseline = 0;
  // A full count already contains the last move, so the change is added only when the old total
  // still holds.
  if (totalLengthStale) {
    repairConnections();
    length.total = boardLength();
    totalLengthStale = 0;
  } else {
    length.total += length.change;
  }
  // Without this, each further update at rest would add the same change again.
  length.change = 0;
  append(line, kTotalLength, forDisplay(length.total));
}

namespace {

void appendRouting(std::string& line, int strategyEntry) {
  constexpr int kPasses = 4;
  // The figures in MzGoal are shown only while the router's state is allocated; counts of zero are
  // left out.
  if (!UrState.allocated) return;
  if (strategyEntry > 0) {
    DbSf strategy;
    SfGet(&strategy);
    append(line, kStrategy, strategy.name);
  }
  if (MzGoal.passIndex >= 1 && MzGoal.passIndex <= kPasses) append(line, kPass, MzGoal.passIndex);
  if (MzGoal.routedCount > 0) append(line, kRouted, MzGoal.routedCount);
  if (MzGoal.remainingCount > 0) append(line, kRemaining, MzGoal.remainingCount);
}

}  // namespace

void UiUpdateStatus() {
  const dbView header = boardHeader();
  if (!header.loaded || !Ui) return;
  if (Ui->graphic)  // a sheet has no tool
    ToolbarSetField(kFieldGrid, UiUnitsFromBase(gridOfTool(header)), 0);
  ToolbarSetField(kFieldLayer, std::to_string(Ui->layer).c_str(), 0);

  std::string line;
  UiUpdateCoords(line);
  if (Ui->kind == kPlaceWindow) UiUpdatePlaceStats(line);
  if (Ui->kind == kRouteWindow) appendRouting(line, header.strategyEntry);
  // The prompt of the running mode goes before that of the window; 0 means there is none. Memory
  // figures appear only when no prompt is shown and no edit is running.
  const int prompt = Mode.prompt != 0 ? Mode.prompt : Ui->block ? Ui->block->prompt : 0;
  if (Ui->graphic && prompt != 0)  // what is to be done next
    line += std::string("   ") + LangStr(prompt);
  else if (AltGetDepth() == 0)
    append(line, kMemory, sizeText(HeapUsed()).c_str(), sizeText(HeapAvail()).c_str());
  UStatusRest(line.c_str());
}
