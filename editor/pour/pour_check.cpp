// The check that finished pours keep their distance, and the files by which batch runs compare
// them.
#include <fstream>
#include <utility>

#include "editor/base/host.h"
#include "editor/pour/fill/surroundings.h"
#include "editor/pour/kept_fills.h"
#include "editor/pour/pour.h"
#include "messages/pour.h"
#include "zibdb.h"
#include "zibdb/marker_types.h"
#include "zibdb/message_format.h"

namespace pour {
namespace {

using namespace texts::pour_check;

// Goes into the marker's detail2 through an int16_t, so it must not exceed 32767.
constexpr int kPartOfAFill = 9999;
// The tolerance is taken off each clearance before the test, so a gap that is short by less than 1
// mil passes. Pours whose clearance is above 0 but at most 2 mils are reported as unchecked
// instead of being tested.
constexpr double kToleranceMils = 1, kSmallestClearanceMils = 2, kSamePlaceMils = 0.5;

struct Verdict {
  int errors = 0;
  std::string unchecked;  ///< a line for each such pour

  bool failed() const { return errors > 0 || !unchecked.empty(); }
};

struct FilledPour {
  int id, net, layer;
  FillPtr fill;
};

bool isPour(const DbObs& obstacle) { return obstacle.kind == kObsCopperPour; }

bool hasBoardOutline() {
  for (int id = ObsBoardFirst(); id != 0; id = ObsNext(id)) {
    if (ObsGetPtr(id)->kind == kObsBoardOutline) return true;
  }
  return false;
}

/// The copper of other nets. Other pours count by the edges of what was really filled.
std::vector<Neighbour> GeoDrcImageBuild(const DbObs& zone, const Box& window, const Units& units,
                                        const std::vector<FilledPour>& pours) {
  const int net = netOf(zone);
  std::vector<Neighbour> copper = surroundingsOf(zone, window, units).neighbours;
  // Pour outlines go because they do not tell where copper ended up; the loop below adds the real
  // strokes. Copper of the zone's own net may touch it, unless isNoConnect is set.
  std::erase_if(copper, [net](const Neighbour& other) {
    return other.isPour || other.sort == Neighbour::kCutOut ||
           (other.net == net && !other.isNoConnect);
  });
  for (const FilledPour& other : pours) {
    if (!other.fill || other.layer != zone.layer || other.net == net) continue;
    for (const Stroke& stroke : other.fill->strokes) {
      const Shape shape = Shape::band(stroke.curve(), stroke.width / 2.0);
      if (stroke.role == Stroke::kScanLine || !shape.box().meets(window)) continue;
      copper.push_back({.sort = Neighbour::kTrack,
                        .shape = shape,
                        .net = other.net,
                        .kind = kKindObstacle,
                        .id = other.id,
                        .part = kPartOfAFill});
    }
  }
  return copper;
}

// When no slot is to be had the marker is dropped, but check counts the place all the same.
void markTooClose(int id, const DbObs& zone, const Neighbour& other, Point place) {
  DbError marker{};
  marker.x = place.x;
  marker.y = place.y;
  marker.object1 = id;
  marker.detail1 = -1;
  marker.kind1 = kKindObstacle;
  marker.object2 = other.id;
  marker.detail2 = int16_t(other.part);
  marker.kind2 = uint8_t(other.kind);
  marker.type = kErrPourSpacing;
  marker.layer = zone.layer;
  if (const int slot = DbErrorCreate(); slot > 0) DbErrorPut(slot, &marker);
}

/// How many places are too close.
int check(int id, const DbObs& zone, const KeptFill& fill, const std::vector<FilledPour>& pours) {
  const Units& units = fill.units;
  const Clearances clearances(zone, units);
  std::vector<Box> boxes;
  // Item i of the grid is stroke i of the fill, so each stroke needs its box, in the same order.
  for (const Stroke& stroke : fill.strokes) {
    boxes.push_back(stroke.curve().box().grown(stroke.width / 2.0));
  }
  if (boxes.empty()) return 0;
  const Grid grid(std::move(boxes));
  int errors = 0;
  for (const Neighbour& other :
       GeoDrcImageBuild(zone, grid.bounds().grown(clearances.largest()), units, pours)) {
    // The test is on centre lines, so the neighbour grows by the clearance less the tolerance here
    // and by half the stroke's width below. With 8 mils of clearance and a stroke 10 mils wide,
    // the centre line must stay 8 - 1 + 5 = 12 mils away.
    const Shape guarded = other.shape.grown(clearances.from(other) - units.mils(kToleranceMils));
    std::optional<Region> region;
    int regionWidth = 0;
    std::optional<Vec> marked;
    grid.each(guarded.box(), [&](int i) {
      const Stroke& stroke = fill.strokes[i];
      // A region depends on the neighbour and the stroke's width alone, so runs of equally wide
      // strokes share one.
      if (std::exchange(regionWidth, stroke.width) != stroke.width)
        region.emplace(guarded.grown(stroke.width / 2.0));
      Spans tooClose;
      region->cover(stroke.curve(), tooClose);
      for (const Span& span : tooClose) {
        const Vec place = stroke.curve().at((span.from + span.to) / 2);
        // Only the last place marked for this neighbour is compared, so strokes visited in turn
        // that meet at one spot give one marker.
        if (marked && length(place - *marked) < units.mils(kSamePlaceMils)) continue;
        marked = place;
        markTooClose(id, zone, other, units.boardPlace(place));
        ++errors;
      }
    });
  }
  return errors;
}

Verdict checkAll() {
  std::vector<FilledPour> pours;
  // All pours are filled before any is checked, because check also measures each against the fills
  // of the others.
  eachPlacedObstacle(isPour, [&](int id, const DbObs& zone) {
    GeoFillFree(zone.uid);
    pours.push_back({id, netOf(zone), zone.layer, GeoRefillOne(zone, false).fill});
  });
  Verdict verdict;
  const bool hasOutline = hasBoardOutline();
  const Units units;
  for (const FilledPour& one : pours) {
    // A pour without a net is not tested itself, but its strokes still count as foreign copper for
    // the others on its layer.
    if (one.net == 0 || GeoLevIsNetPlane(one.layer)) continue;
    const DbObs* stored = ObsGetPtr(one.id);
    const std::string name = NameStr(stored->name);
    const double clearance = units.length(stored->clearance);
    if (!hasOutline && verdict.unchecked.empty()) verdict.unchecked = LangStr(kNoOutline);
    if (clearance > 0 && clearance <= units.mils(kSmallestClearanceMils)) {
      verdict.unchecked += messageText(kTooSmall, name);
    } else if (!hasOutline || !one.fill || host::interrupted()) {
      verdict.unchecked += messageText(kUnchecked, name);
    } else {
      verdict.errors += check(one.id, *stored, *one.fill, pours);
    }
  }
  // These fills marked no unreached pads: the next paint makes them again, and does.
  for (const FilledPour& one : pours) {
    if (one.fill) GeoFillFree(one.fill->recipe.uid);
  }
  if (!verdict.unchecked.empty()) host::tell(verdict.unchecked.c_str());
  return verdict;
}

void dump(const KeptFill& fill, std::ostream& out) {
  const auto point = [](Point p) { return filledText("(%02ld,%02ld)", {p.x, p.y}); };
  for (const Stroke& stroke : fill.strokes) {
    out << point(stroke.from) << " - ";
    // A straight stroke gives "(100,200) - (300,200) w(10)"; an arc has its centre between the
    // ends.
    if (stroke.radius != 0) out << point(stroke.centre) << " - ";
    out << point(stroke.to) << filledText(" w(%ld)\n", {stroke.width});
  }
}

}  // namespace
}  // namespace pour

bool GeoPourDrc() { return pour::checkAll().failed(); }

void GeoPourDrcLog(const char* board) {
  // Appending lets the runs over many boards gather in one file; boards that pass leave no line in
  // it.
  std::ofstream log("pourdiff.out", std::ios::app);
  const pour::Verdict verdict = pour::checkAll();
  if (!verdict.failed()) return;
  log << filledText("---%s failed pour DRC with %d errors\n", {board, verdict.errors})
      << verdict.unchecked;
}

void GeoDumpPours() {
  const auto refuse = [](const std::string& file) {
    host::tell(messageText(texts::pour_check::kNotCreated, file).c_str());
  };
  std::ofstream list("allpours.txt");
  if (!list) return refuse("allpours.txt");
  const std::vector<pour::FillPtr> fills = pour::keptFills();
  int number = 0;
  // The list is walked from its end, so pour1.txt holds the last of the kept fills.
  for (auto fill = fills.rbegin(); fill != fills.rend(); ++fill) {
    const std::string name = filledText("pour%d.txt", {++number});
    list << filledText("%s uid(%d)\n", {name, (*fill)->recipe.uid});
    std::ofstream file(name);
    pour::dump(**fill, file);
    // Flushing brings out a failed write while it can still be told; the files after this one are
    // then not made.
    if (!file.flush()) return refuse(name);
  }
}
