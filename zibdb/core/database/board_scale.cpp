// Shifting and scaling: each kind of record has one step that moves its positions and scales its
// sizes, applied to the table and to what the undo overlay holds of that kind.
#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <span>
#include <vector>

#include "zibdb/attributes.h"
#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/database/header.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/tables/attribute_table.h"
#include "zibdb/core/tables/error_table.h"
#include "zibdb/database.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/files.h"
#include "zibdb/lengths.h"
#include "zibdb/numbers.h"
#include "zibdb/overlay.h"
#include "zibdb/scratch.h"

namespace {

/// What happens to a board: positions are scaled, then moved; sizes are scaled.
struct Step {
  int dx = 0, dy = 0;
  double factor = 1;

  // The comparison with 1 is exact, so a factor that merely comes close to 1 still runs the whole
  // step.
  bool isIdle() const { return dx == 0 && dy == 0 && factor == 1; }

  // Rounds to the nearest unit by adding 0.4999 on the side of the sign before the fraction is
  // dropped. Exact halves thus go towards zero: 5 at 0.5 gives 2.9999 and becomes 2, and -5
  // becomes -2. An unset coordinate passes through, and a factor of 1 skips the clamp as well.
  int scaled(int value) const {
    if (value == kNoCoordinate || factor == 1) return value;
    return std::clamp(truncated(factor * value + (value < 0 ? -0.4999 : 0.4999)), -kFarthest,
                      kFarthest);
  }
  // The shift is added after scaling, so dx and dy count in the new units: 100 at 0.5 moved by 7
  // gives 57, not 53. The sum is taken in 64 bits and clamped before it is narrowed, for it could
  // overflow an int.
  int moved(int value, int by) const {
    if (value == kNoCoordinate) return value;
    const int64_t sum = int64_t{scaled(value)} + by;
    return int(std::clamp<int64_t>(sum, -2 * kFarthest, 2 * kFarthest));  // pads lie further yet
  }

  template <class... Sizes>
  void scale(Sizes&... sizes) const {
    ((sizes = scaled(sizes)), ...);
  }
  void move(int& x, int& y) const {
    x = moved(x, dx);
    y = moved(y, dy);
  }
  /// Drawing of a footprint or a component lies relative to it.
  void place(int& x, int& y, int owner) const {
    // An owned point gets no shift, since its owner already carries it: text of a component would
    // otherwise move twice, once with the component and once by itself.
    if (owner != 0)
      scale(x, y);
    else
      move(x, y);
  }
};

void apply(const Step& step, DbAttr& a) {
  if (holdsLength(a)) step.scale(a.value);
}

void apply(const Step& step, DbDcode& d) { step.scale(d.width, d.height); }

void apply(const Step& step, DbLev& l) {
  step.scale(l.padToPad, l.trackToPad, l.trackToTrack, l.viaToVia, l.padToVia, l.trackToVia,
             l.spacing7, l.size8);
}

void apply(const Step& step, DbThru& padstack) {
  // Entry 0 of the levels is left as it is; all later ones are scaled.
  for (DbThruLev& level : std::span(padstack.level).subspan(1))
    step.scale(level.left, level.bottom, level.right, level.top, level.extraSize);
}

void apply(const Step& step, DbSym& footprint) {
  step.scale(footprint.reserved16[0], footprint.reserved16[1], footprint.insertX,
             footprint.insertY);
  // Pads count from 1 to padCount inclusive. Their places are relative to the footprint, so they
  // are scaled but not moved, which is why symShift takes no dx and dy.
  for (int i = 1; i <= footprint.padCount; i++) step.scale(footprint.pad[i].x, footprint.pad[i].y);
}

void apply(const Step& step, DbNet& net) {
  step.scale(net.minWidth, net.connWidth, net.maxWidth, net.minLength, net.maxLength);
}

void apply(const Step& step, DbReport& report) { step.scale(report.shiftX, report.shiftY); }

void apply(const Step& step, DbObs& o) {
  // For the two group kinds the width is not treated as a length and must keep its value.
  if (o.kind != kObsGroupKeepIn && o.kind != kObsGroupKeepOut) step.scale(o.width);
  step.scale(o.fillPitch, o.clearance);
  for (int i = 0; i < o.cornerCount; i++) {
    step.place(o.corner[i].x, o.corner[i].y, o.owner);
    if (o.owner == 0) step.scale(o.corner[i].width);
  }
}

void apply(const Step& step, DbText& text) {
  step.place(text.x, text.y, text.owner);
  step.scale(text.strokeWidth, text.height, text.radius);
}

void apply(const Step& step, DbComp& component) { step.move(component.x, component.y); }

// Corners of a connection are absolute and have no owner, so they move with the board while their
// widths are just scaled.
void apply(const Step& step, DbConn& connection) {
  step.scale(connection.reserved16);
  for (int i = 0; i < connection.cornerCount; i++) {
    step.move(connection.corner[i].x, connection.corner[i].y);
    step.scale(connection.corner[i].width);
  }
}

void apply(const Step& step, DbError& marker) {
  step.move(marker.x, marker.y);
  step.scale(marker.actual, marker.required);
}

// Gives each kind the same untyped signature, so that altShiftKind and the table in scaleRecord
// can call it. The cast is unchecked: the record must really be of type Record.
template <class Record>
void applyTo(void* record, int dx, int dy, double factor) {
  apply(Step{dx, dy, factor}, *static_cast<Record*>(record));
}

template <class Record>
void applyToOverlay(int kind, const Step& step) {
  altShiftKind(applyTo<Record>, kind, step.dx, step.dy, step.factor);
}

/// The whole table of a kind, then its records in the overlay.
template <class Record>
void shiftKind(int kind, int first, int last, const Step& step) {
  // An idle step neither reads nor writes a record, in the table or in the overlay.
  if (step.isIdle()) return;
  {
    // The inner block ends the life of this buffer before the overlay is worked on.
    const Scratch<Record> record;
    // Both bounds are inclusive, so an empty table, with first 1 and last 0, is passed over. Each
    // record is changed in the buffer and put back under its own id, which keeps references by id
    // valid.
    for (int id = first; id <= last; id++) {
      KindGet(kind, id, record.get());
      apply(step, *record);
      KindPut(kind, id, record.get());
    }
  }
  applyToOverlay<Record>(kind, step);
}

// The header's fields are named by offset, for some lie off their alignment.
constexpr size_t kHeaderSizes[] = {
    offsetof(dbView, resolution),       offsetof(dbView, routingGrid),
    offsetof(dbView, viaGrid),          offsetof(dbView, visibleGridX),
    offsetof(dbView, visibleGridY),     offsetof(dbView, placementGridX),
    offsetof(dbView, placementGridY),   offsetof(dbView, detailGridX),
    offsetof(dbView, detailGridY),      offsetof(dbView, displayResolution),
    offsetof(dbView, drillSymbolSize),  offsetof(dbView, drillSymbolLineWidth),
    offsetof(dbView, thermalGapA),      offsetof(dbView, thermalGapB),
    offsetof(dbView, thermalSpoke),     offsetof(dbView, largeThermalGapA),
    offsetof(dbView, largeThermalGapB), offsetof(dbView, largeThermalSpoke),
    offsetof(dbView, fanoutDistance),   offsetof(dbView, testPitch),
};
constexpr size_t kHeaderXs[] = {offsetof(dbView, datumX), offsetof(dbView, displayListX),
                                offsetof(dbView, viewLeft), offsetof(dbView, viewRight),
                                offsetof(dbView, drillChartX)};
constexpr size_t kHeaderYs[] = {offsetof(dbView, datumY), offsetof(dbView, displayListY),
                                offsetof(dbView, viewBottom), offsetof(dbView, viewTop),
                                offsetof(dbView, drillChartY)};

// Copies the four bytes out and back, because an int reference to a misaligned field would be
// undefined behaviour. The offset must be that of a 32-bit field.
template <class Change>
void changeField(dbView& header, size_t offset, Change change) {
  char* field = reinterpret_cast<char*>(&header) + offset;
  int32_t value;
  std::memcpy(&value, field, sizeof value);
  value = change(value);
  std::memcpy(field, &value, sizeof value);
}

// The default argument is evaluated where the function is called, so requireDb is given the line
// of the caller and not this one.
const dbView& header(int place = __builtin_LINE()) { return requireDb(5259201, place).header; }

/// The header remembers a doubling or halving, for the editor to undo it before it saves.
void noteScale(double factor) {
  const bool up = factor == 2.0;
  // Both factors are exact in binary, so comparing for equality is enough. Other factors leave no
  // mark.
  if (!up && factor != 0.5) return;
  dbView& header = activeDb->header;
  if (header.pendingScale != 0) ComErrExpect(up ? 5259035 : 5259036);
  header.marks |= up ? kMarkScaledUp : kMarkScaledDown;
  header.pendingScale = 2;
}

}  // namespace

// Scales one record in the caller's buffer and stores nothing. With a shift of 0, positions are
// scaled but not moved. A kind that is not in the table leaves the record unchanged.
void scaleRecord(int kind, void* record, double factor) {
  constexpr struct {
    int kind;
    void (*apply)(void* record, int dx, int dy, double factor);
  } kSteps[] = {
      {kKindAttribute, applyTo<DbAttr>},  {kKindDcode, applyTo<DbDcode>},
      {kKindLayer, applyTo<DbLev>},       {kKindPadstack, applyTo<DbThru>},
      {kKindFootprint, applyTo<DbSym>},   {kKindNet, applyTo<DbNet>},
      {kKindReport, applyTo<DbReport>},   {kKindObstacle, applyTo<DbObs>},
      {kKindText, applyTo<DbText>},       {kKindComponent, applyTo<DbComp>},
      {kKindConnection, applyTo<DbConn>}, {kKindError, applyTo<DbError>},
  };
  for (const auto& step : kSteps)
    if (step.kind == kind) step.apply(record, 0, 0, factor);
}

int DbScale(double factor, int dx, int dy) {
  if (!header().loaded) ComErrInt(5259552, 0);
  // Remembered because the steps below write through the tables. If the board was unmodified
  // before, it counts as unmodified afterwards; a board that was already modified stays so.
  const int16_t modified = header().modified;
  // Order matters further down: connShift compares the ends of connections with pads, so
  // footprints and components must have their new places by then.
  headerShift(dx, dy, factor);
  attrShift(factor);
  dcodeShift(factor);
  levShift(factor);
  thruShift(factor);
  symShift(factor);
  netShift(factor);
  reportShift(factor);
  obsShift(dx, dy, factor);
  textShift(dx, dy, factor);
  compShift(dx, dy, factor);
  connShift(dx, dy, factor);
  errShift(dx, dy, factor);
  if (modified == 0) activeDb->header.modified = 0;
  // Comes after headerShift, which puts back a whole copy of the header, so that the marks are set
  // on the final one.
  noteScale(factor);
  return 1;
}

// All changes are made on a copy of the header, which DbPut stores at the end in one go.
void headerShift(int dx, int dy, double factor) {
  const Step step{dx, dy, factor};
  dbView h = header();
  const auto scaled = [&](int value) { return step.scaled(value); };
  const auto movedX = [&](int value) { return step.moved(value, dx); };
  const auto movedY = [&](int value) { return step.moved(value, dy); };
  // A positive size stays at least 1: a grid of 1 at factor 0.1 would round to 0, and a grid of 0
  // cannot be divided by. Zero and negative values are kept unchanged.
  const auto size = [&](int value) { return value > 0 ? std::max(scaled(value), 1) : value; };
  // The resolution is among these sizes, so it follows the factor: 60 becomes 30 at 0.5.
  for (const size_t offset : kHeaderSizes) changeField(h, offset, size);
  for (const size_t offset : kHeaderXs) changeField(h, offset, movedX);
  for (const size_t offset : kHeaderYs) changeField(h, offset, movedY);
  for (int i = 1; i <= h.drillSymbolCount; i++)
    h.drillSymbol[i].halfHole = scaled(h.drillSymbol[i].halfHole);
  // A view without width is not set, and its centre is left alone.
  if (h.viewWidth != 0) {
    h.viewCentreX = movedX(h.viewCentreX);
    h.viewCentreY = movedY(h.viewCentreY);
    h.viewWidth = scaled(h.viewWidth);
    h.viewHeight = scaled(h.viewHeight);
  }
  // Numbers grow by the factor and the unit shrinks by it, so the real size of the board stays: at
  // factor 2, a unit of 1/60000 inch becomes 1/120000.
  h.baseUnitInches /= factor;
  h.displayPerBase = 0;  // asks DbPut to compute it
  h.oldWidthUnit = 0;
  // The old extents and windows no longer fit the new coordinates and go back to the unset mark,
  // negated for the maximum.
  h.xMin = h.yMin = kNoCoordinate;
  h.xMax = h.yMax = -kNoCoordinate;
  h.firstWindowX = h.firstWindowY = h.currentWindowX = h.currentWindowY = kNoCoordinate;
  DbPut(&h);
}

// Attributes have no position, so no shift is taken. Those that hold no length are skipped before
// the store and are not written again.
void attrShift(double factor) {
  const Step step{0, 0, factor};
  if (step.isIdle()) return;
  for (DbAttr& attribute : attributesOf(0, 0, 0)) {
    if (!holdsLength(attribute)) continue;
    apply(step, attribute);
    attrStore(&attribute);
  }
  applyToOverlay<DbAttr>(kKindAttribute, step);
}

void dcodeShift(double factor) {
  shiftKind<DbDcode>(kKindDcode, 1, header().dcodeCount, {0, 0, factor});
}

void levShift(double factor) {
  // Layers start at record 0, where the other kinds start at 1, so record 0 is scaled along with
  // them.
  shiftKind<DbLev>(kKindLayer, 0, header().layerCount, {0, 0, factor});
}

void thruShift(double factor) {
  shiftKind<DbThru>(kKindPadstack, 1, header().padstackCount, {0, 0, factor});
}

void symShift(double factor) {
  shiftKind<DbSym>(kKindFootprint, 1, header().footprintCount, {0, 0, factor});
}

void netShift(double factor) { shiftKind<DbNet>(kKindNet, 1, header().netCount, {0, 0, factor}); }

void reportShift(double factor) {
  shiftKind<DbReport>(kKindReport, 1, header().reportCount, {0, 0, factor});
}

void obsShift(int dx, int dy, double factor) {
  shiftKind<DbObs>(kKindObstacle, 1, header().obstacleCount, {dx, dy, factor});
}

void textShift(int dx, int dy, double factor) {
  shiftKind<DbText>(kKindText, 1, header().textCount, {dx, dy, factor});
}

void compShift(int dx, int dy, double factor) {
  shiftKind<DbComp>(kKindComponent, 1, header().componentCount, {dx, dy, factor});
}

namespace {

/// A turned pad may round to another place than the corner that was on it.
void settleEnd(DbCrn& corner, int component, int pin, double factor) {
  // This end belongs to no component, so there is no pad to settle on.
  if (component == 0) return;
  DbSymPad pad;
  SymGetPadIdx(component, pin, &pad);
  // Takes the larger of the two distances, in 64 bits since the difference of two far coordinates
  // may not fit an int.
  const int64_t apart =
      std::max(std::abs(int64_t{pad.x} - corner.x), std::abs(int64_t{pad.y} - corner.y));
  // The tolerance grows with the factor: at 0.5 it is 1.5, so a corner 1 unit off is set on the
  // pad and one 2 units off is left where it is.
  if (apart > 1 + factor) return;
  corner.x = pad.x;
  corner.y = pad.y;
}

}  // namespace

// Cannot use shiftKind, for the ends have to be settled on the pads between reading and storing.
// Components must have been shifted before, or the pads would still be at their old places.
void connShift(int dx, int dy, double factor) {
  const Step step{dx, dy, factor};
  if (step.isIdle()) return;
  {
    const ScratchConn connection;
    for (int id = 1; id <= header().connectionCount; id++) {
      ConnGet(id, connection.get());
      // Taken before the record is put, and set again afterwards straight in the table, so that
      // the flag survives ConnPut.
      const int throughPlane = connection->flags & kConnThroughPlane;
      apply(step, *connection);
      // A mere move shifts pads and corners by the same whole number, so nothing can round apart.
      // With a single corner both ends would be the same point, and with none there would be no
      // corner to settle.
      if (const int n = connection->cornerCount; factor != 1 && n > 1) {
        settleEnd(connection->corner[0], connection->fromComp, connection->fromPin, factor);
        settleEnd(connection->corner[n - 1], connection->toComp, connection->toPin, factor);
      }
      ConnPut(id, connection.get());
      if (throughPlane) ConnGetPtr(id)->flags |= kConnThroughPlane;
    }
  }
  applyToOverlay<DbConn>(kKindConnection, step);
}

/// Markers that become equal all stay, for the ids of the others must.
void errShift(int dx, int dy, double factor) {
  const Step step{dx, dy, factor};
  if (step.isIdle()) return;
  for (int id = 1; id <= header().errorCount; id++) {
    DbError marker;
    DbErrorGet(id, &marker);
    apply(step, marker);
    // Overwrites the record under the same id instead of adding one, so the count that bounds the
    // loop stays the same.
    activeDb->errors->records.store(id, marker);
  }
  applyToOverlay<DbError>(kKindError, step);
}
