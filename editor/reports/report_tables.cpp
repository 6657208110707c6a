/*
 * Collects the rows of each report from the board and lays them out as text. The table in
 * allReports() ties a title, a switch and the column headings to a function without arguments;
 * reportText() calls that function and aligns what it returns. A row is a plain list of strings,
 * so its cells must come in the order of the headings. Several reports are filtered or regrouped
 * from the rows of a shared function, such as partRows() or pinsWithNets().
 */
#include "editor/reports/report_tables.h"

#include <algorithm>
#include <array>
#include <map>
#include <set>

#include "editor/base/preferences.h"
#include "editor/checks/checks.h"
#include "editor/sheets/statistics/statistics.h"
#include "editor/sheets/words.h"
#include "messages/output.h"
#include "platform/text.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/holes.h"
#include "zibdb/message_format.h"
#include "zibdb/placed_pads.h"
#include "zibdb/scratch.h"

namespace {

namespace msg = texts::report_tables;

using std::to_string;

/// R2 before R10.
ReportRows sorted(ReportRows rows) {
  // Only the first cell is compared. Rows that share it stay in the order they were collected,
  // which is why the sort has to be stable: the connections of one net remain in the order of
  // their ids.
  std::ranges::stable_sort(rows, [](const auto& a, const auto& b) {
    return lstrAlphaCmp(a[0].c_str(), b[0].c_str()) < 0;
  });
  return rows;
}

/// A sum may be longer than any length that a record holds.
std::string sumText(double length) {
  // The number of decimals is put into the format first: 3 digits give "%.3f".
  return filledText("%." + to_string(boardHeader().resolutionDigits) + "f",
                    {length * boardHeader().displayPerBase});
}
std::string xText(int x) { return lengthText(x - boardHeader().datumX); }
std::string yText(int y) { return lengthText(y - boardHeader().datumY); }
std::string netName(int net) { return nameText(NetGetPtr(net)->name); }
std::string padstackName(int id) { return nameText(ThruGetPtr(id)->name); }

// ---------------------------------------------------------------- parts

bool isPart(int id) { return id != 0 && !(CompGetPtr(id)->freeVia & kFreeViaOrTestPoint); }

// Free vias and test points are components too, but they are left out here and listed by viaRows()
// instead. Ids start at 1; 0 means no component.
std::vector<int> parts() {
  std::vector<int> ids;
  for (int id = 1; id <= boardHeader().componentCount; ++id)
    if (isPart(id)) ids.push_back(id);
  return ids;
}

std::string footprintName(const DbComp& part) {
  if (part.footprint == 0) return {};
  const ScratchSym head;
  // The original header is preferred for the name; the footprint's present one serves when there
  // is no original.
  if (!SymGetOriginalHeader(part.footprint, head.get())) SymGetHeader(part.footprint, head.get());
  return nameText(head->name);
}

bool isDrilled(const DbComp& part) {
  for (int pad = part.footprint ? SymPads(part.footprint) : 0; pad > 0; --pad) {
    const DbThru& padstack = *ThruGetPtr(SymGetThru(part.footprint, pad));
    // One plated hole is enough. Non-plated ones do not count, so a surface mount part with bare
    // locating holes still goes with the surface mount parts. Without a footprint there are no
    // pads to look at, and the answer is false.
    if (holeOf(padstack) && !(padstack.flags & kPadstackNonPlated)) return true;
  }
  return false;
}

// The place is handed in apart from the part, so that the same columns serve for its origin and
// for its insertion point. Not placed is tested first and hides the side the part is marked for.
std::vector<std::string> partRow(const DbComp& part, Point at) {
  const int side = part.flags & kCompNotPlaced ? msg::kNotPlacedWord
                   : part.flags & kCompBottom  ? msg::kBottom
                                               : msg::kTop;
  return {nameText(part.name),         nameText(part.value), nameText(part.partType),
          footprintName(part),         xText(at.x),          yText(at.y),
          rotationText(part.rotation), LangStr(side)};
}

// The order matters: partRows() adds 1 to a top value to get the bottom one, so each bottom must
// directly follow its top.
enum Mounting { kAnyMounting, kSurfaceTop, kSurfaceBottom, kDrilledTop, kDrilledBottom };

// The choice is a template argument because the report table holds functions that take none. A
// drilled part on the bottom comes to kDrilledTop + 1 = kDrilledBottom. Parts not yet placed are
// listed as well.
template <Mounting wanted>
ReportRows partRows() {
  ReportRows rows;
  for (const int id : parts()) {
    const DbComp& part = *CompGetPtr(id);
    const int mounting =
        (isDrilled(part) ? kDrilledTop : kSurfaceTop) + ((part.flags & kCompBottom) != 0);
    if (wanted == kAnyMounting || mounting == wanted)
      rows.push_back(partRow(part, {part.x, part.y}));
  }
  return sorted(rows);
}

ReportRows insertionRows() {
  ReportRows rows;
  const ScratchSym head;
  for (const int id : parts()) {
    const DbComp& part = *CompGetPtr(id);
    if (part.footprint == 0) continue;
    SymGetHeader(part.footprint, head.get());
    // The insertion point is kept in the footprint's own coordinates and has to be carried along
    // with the part's placement. Parts without a footprint have none and were skipped.
    rows.push_back(partRow(part, placedPoint(part, {head->insertX, head->insertY})));
  }
  return sorted(rows);
}

ReportRows partListRows() {
  std::map<std::array<std::string, 3>, std::vector<std::string>> alike;
  // Parts are alike when footprint, value and part type all agree; these are cells 3, 1 and 2 of
  // partRow(), and changing its order would break the grouping. The rows come sorted, so the
  // references within a group do too: R1, R2 and R10 give the count 3 and "R1 R2 R10".
  for (const auto& row : partRows<kAnyMounting>())
    alike[{row[3], row[1], row[2]}].push_back(row[0]);
  ReportRows rows;
  for (const auto& [kind, references] : alike) {
    std::string all;
    for (const std::string& reference : references) all += (all.empty() ? "" : " ") + reference;
    rows.push_back({kind[0], kind[1], kind[2], to_string(references.size()), all});
  }
  return rows;
}

// ---------------------------------------------------------------- nets

/// Pin and net; the net is empty for a pin on none.
ReportRows pinsWithNets() {
  ReportRows rows;
  for (const int id : parts()) {
    for (int pad = 1; pad <= padsOf(id); ++pad) {
      // ConnFind() gives 0 for a pin that no connection reaches. The empty net that follows from
      // it is what netsByPinRows() drops and unusedPinRows() keeps.
      const int connection = ConnFind(id, pad, 0);
      rows.push_back({pinText(id, pad), connection ? netName(ConnGetPtr(connection)->net) : ""});
    }
  }
  return sorted(rows);
}

ReportRows netsByPinRows() {
  ReportRows rows = pinsWithNets();
  std::erase_if(rows, [](const auto& row) { return row[1].empty(); });
  return rows;
}

ReportRows pinsByNetRows() {
  std::map<std::string, std::string> pins;
  for (const auto& row : netsByPinRows())
    pins[row[1]] += (pins[row[1]].empty() ? "" : " ") + row[0];
  ReportRows rows;
  for (const auto& [net, all] : pins) rows.push_back({net, all});
  // The map has its nets in plain text order, with N10 before N2, so they are sorted once more. A
  // net without pins on any part gets no row.
  return sorted(rows);
}

ReportRows unusedPinRows() {
  ReportRows rows;
  for (const auto& row : pinsWithNets())
    if (row[1].empty()) rows.push_back({row[0]});
  return rows;
}

ReportRows netLengthRows() {
  ReportRows rows;
  for (int net = 1; net <= boardHeader().netCount; ++net)
    rows.push_back({netName(net), sumText(NetRoutedLength(net, 0))});
  return sorted(rows);
}

ReportRows layerLengthRows() {
  ReportRows rows;
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
    if (!carriesTracks(layer)) continue;
    double length = 0;
    for (int net = 1; net <= boardHeader().netCount; ++net) length += NetRoutedLength(net, layer);
    rows.push_back({nameText(LevGetPtr(layer)->name), sumText(length)});
  }
  // Left unsorted, so that the layers stay in the order of the board.
  return rows;
}

double lengthOf(const DbConn& connection) {
  double length = 0;
  // The last corner starts no stretch, so a connection with fewer than two corners has length 0.
  // nextCorner() decides where the following stretch begins, which need not be one corner on.
  for (int i = 0; i + 1 < connection.cornerCount; i = nextCorner(connection, i))
    length += trackLength(connection, i);
  return length;
}

template <bool onlyOpen>
ReportRows connectionRows() {
  const auto end = [](int component, int pin) { return component ? pinText(component, pin) : "-"; };
  ReportRows rows;
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    const DbConn& c = *ConnGetPtr(id);
    // The report of unrouted connections also leaves out those made through a plane, since they
    // need no track.
    if (onlyOpen && (isRouted(c) || c.flags & kConnThroughPlane)) continue;
    rows.push_back(
        {netName(c.net), end(c.fromComp, c.fromPin), end(c.toComp, c.toPin), sumText(lengthOf(c))});
  }
  return sorted(rows);
}

ReportRows statisticsRows() {
  const Tally all = countBoard().all;
  return {{LangStr(msg::kLayers), to_string(all.layers)},
          {LangStr(msg::kComponents), to_string(all.components)},
          {LangStr(msg::kPlaced), to_string(all.placed)},
          {LangStr(msg::kOffTheBoard), to_string(all.offBoard)},
          {LangStr(msg::kNotPlaced), to_string(all.notPlaced)},
          {LangStr(msg::kPins), to_string(all.pins)},
          {LangStr(msg::kNets), to_string(all.nets)},
          {LangStr(msg::kConnections), to_string(all.connections)},
          {LangStr(msg::kComplete), to_string(all.complete)},
          {LangStr(msg::kPartlyRouted), to_string(all.partial)},
          {LangStr(msg::kUnrouted), to_string(all.unrouted)},
          {LangStr(msg::kVias), to_string(all.vias)},
          {LangStr(msg::kTestPoints), to_string(all.testPoints)},
          {LangStr(msg::kRoutedLength), sumText(all.routedLength)},
          {LangStr(msg::kUnroutedLength), sumText(all.unroutedLength)},
          {LangStr(msg::kErrorMarkers), to_string(all.errors)}};
}

// ---------------------------------------------------------------- padstacks and holes

ReportRows padstackRows() {
  // Indexed by the shape code of the pad, so the order must follow that numbering. Layers where
  // the padstack has no shape are skipped before the lookup.
  constexpr int kShapes[] = {0,          msg::kRound,   msg::kSquare, msg::kOblong, msg::kRectangle,
                             msg::kOval, msg::kThermal, msg::kAnnulus};
  ReportRows rows;
  for (int id = 1; id <= boardHeader().padstackCount; ++id) {
    for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
      const DbThruLev& shape = ThruGetPtr(id)->level[layer];
      if (shape.shape == kShapeNone) continue;
      rows.push_back({padstackName(id), nameText(LevGetPtr(layer)->name),
                      LangStr(kShapes[shape.shape]), lengthText(widthOf(shape)),
                      lengthText(heightOf(shape))});
    }
  }
  return rows;
}

ReportRows drillRows() {
  // Plated and non-plated holes of one size are counted apart. The map's order puts the smallest
  // drill first and, within a size, the non-plated holes before the plated.
  std::map<std::pair<int, bool>, int> counts;
  for (const Hole& hole : boardHoles()) ++counts[{hole.halfSize, hole.isPlated}];
  ReportRows rows;
  for (const auto& [kind, count] : counts)
    rows.push_back({lengthText(2 * kind.first), LangStr(kind.second ? msg::kYes : msg::kNo),
                    to_string(count)});
  return rows;
}

template <bool testPoints>
ReportRows viaRows() {
  // The set drops a via met again through another connection. Rows are compared as text, so two
  // count as one when net, padstack and shown place all agree.
  std::set<std::vector<std::string>> rows;  // connections share the vias of their trunk
  const auto add = [&](int net, int padstack, int x, int y) {
    // The padstack's flag decides, not the kind of component, so every via or test point met here
    // lands in exactly one of the two reports.
    if (bool(ThruGetPtr(padstack)->flags & kPadstackTestPoint) == testPoints)
      rows.insert({net ? netName(net) : "", padstackName(padstack), xText(x), yText(y)});
  };
  eachRoute([&](const RoutedCopper& route) {
    for (const DbCrn& corner : route.corners)
      if (corner.via) add(route.net, corner.via, corner.x, corner.y);
  });
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    // The reverse of parts(): what remains are the free vias and test points. A pad on no net is
    // listed with an empty one.
    if (isPart(id)) continue;
    for (int pin = 1; pin <= padsOf(id); ++pin) {
      DbSymPad pad;
      SymGetPadIdx(id, pin, &pad);
      const int connection = ConnFind(id, pin, 0);
      add(connection ? ConnGetPtr(connection)->net : 0, pad.padstack, pad.x, pad.y);
    }
  }
  return sorted({rows.begin(), rows.end()});
}

}  // namespace

std::span<const Report> allReports() {
  static const std::vector<int> kPart = {msg::kReference, msg::kValue, msg::kPartType,
                                         msg::kFootprint, msg::kX,     msg::kY,
                                         msg::kRotation,  msg::kSide};
  static const std::vector<int> kConnection = {msg::kNet, msg::kFrom, msg::kTo, msg::kLength};
  static const std::vector<int> kVia = {msg::kNet, msg::kPadstack, msg::kX, msg::kY};
  // The table is built once, at the first call, but holds pointers into the settings, so a switch
  // changed later still counts. Reports are written in the order of the table; the offsets are
  // places in the settings, and a report that is moved within the table must keep its own.
  const int* const on = reportSettings.report;  // in the order of the settings file
  static const Report kReports[] = {
      {msg::kStatistics, on + 15, {msg::kWhat, msg::kHowMuch}, statisticsRows},
      {msg::kComponents, on + 0, kPart, partRows<kAnyMounting>},
      {msg::kSurfaceMountComponentsTop, on + 8, kPart, partRows<kSurfaceTop>},
      {msg::kSurfaceMountComponentsBottom, on + 2, kPart, partRows<kSurfaceBottom>},
      {msg::kThroughHoleComponentsTop, on + 10, kPart, partRows<kDrilledTop>},
      {msg::kThroughHoleComponentsBottom, on + 4, kPart, partRows<kDrilledBottom>},
      {msg::kInsertionPoints, on + 6, kPart, insertionRows},
      {msg::kPartsList,
       on + 9,
       {msg::kFootprint, msg::kValue, msg::kPartType, msg::kCount, msg::kReferences},
       partListRows},
      {msg::kNetlist, on + 5, {msg::kNet, msg::kPins}, pinsByNetRows},
      {msg::kNetsByPin, on + 16, {msg::kPin, msg::kNet}, netsByPinRows},
      {msg::kUnusedPins, on + 11, {msg::kPin}, unusedPinRows},
      {msg::kNetLengths, on + 3, {msg::kNet, msg::kRoutedLength}, netLengthRows},
      {msg::kTrackLengthByLayer, on + 1, {msg::kLayer, msg::kLength}, layerLengthRows},
      {msg::kConnections, on + 12, kConnection, connectionRows<false>},
      {msg::kUnroutedConnections, on + 14, kConnection, connectionRows<true>},
      {msg::kRenamedAndSwapped, on + 13, {msg::kWhat, msg::kWas, msg::kIs}, renamings},
      {msg::kPadstacks,
       on + 7,
       {msg::kPadstack, msg::kLayer, msg::kShape, msg::kWidth, msg::kHeight},
       padstackRows},
      {msg::kDrills,
       &reportSettings.drills,
       {msg::kDiameter, msg::kPlated, msg::kHoles},
       drillRows},
      {msg::kVias, &reportSettings.vias, kVia, viaRows<false>},
      {msg::kTestPoints, &reportSettings.testPoints, kVia, viaRows<true>},
  };
  return kReports;
}

std::string reportText(const Report& report) {
  ReportRows rows = report.rows();
  const std::string title = LangStr(report.title);
  // Letters are counted rather than bytes, or the underline would be too long for a title with
  // accented letters.
  std::string text = title + "\n" + std::string(platform::letterCount(title), '=') + "\n";
  if (rows.empty()) return text + LangStr(msg::kNone) + "\n\n";
  // The headings become the first row, so they take part in the widths like any entry. The
  // reference holds only while no further row is added.
  std::vector<std::string>& headings = *rows.emplace(rows.begin());
  for (const int column : report.columns) headings.emplace_back(LangStr(column));
  // There is one width for each heading, and the loop below indexes them by cell: a row with more
  // cells than the report has columns would write past the end.
  std::vector<size_t> widths(report.columns.size());
  for (const auto& row : rows)
    for (size_t i = 0; i < row.size(); ++i)
      widths[i] = std::max(widths[i], platform::letterCount(row[i]));
  for (const auto& row : rows) {
    for (size_t i = 0; i < row.size(); ++i)
      text += i + 1 < row.size() ? platform::padded(row[i], widths[i] + 2) : row[i] + "\n";
  }
  return text + "\n";
}
