// Copying padstacks and footprints between databases, which may differ in units and layers.

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <optional>
#include <string>
#include <vector>

#include "messages/library.h"
#include "platform/text.h"
#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/component_names.h"
#include "zibdb/core/database/header.h"
#include "zibdb/core/database/name_table.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/database/record_names.h"
#include "zibdb/database.h"
#include "zibdb/database_visit.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/files.h"
#include "zibdb/lengths.h"
#include "zibdb/numbers.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::database;

/// Steps of the lengths that people type, in base units; the halves of sizes are on the fine one.
struct UsualSteps {
  double coarse, fine;

  explicit UsualSteps(const BoardUnit& unit) {
    constexpr double kMillimetre = 1 / 25.4, kMil = 0.001;
    coarse = (unit.isMetric ? 0.1 * kMillimetre : 5 * kMil) / unit.inches;
    fine = (unit.isMetric ? 0.005 * kMillimetre : 0.5 * kMil) / unit.inches;
  }
};

/// Brings lengths into another unit. One that was typed in that unit has lost up to half a unit on
/// its way into the source, and a quarter more when it was halved there: it becomes what was typed.
/// One that is usual in the source's own unit stays what it is, unless the other one is rounder: a
/// library in inches has 62 mils for 1.575 mm, too.
class UnitChange {
 public:
  UnitChange(const BoardUnit& from, const BoardUnit& to)
      : factor_(from.inches / to.inches), from_(from), to_(to) {}

  double operator()(int length) const {
    constexpr double kExact = 0.01;
    const double exact = length * factor_, lost = 0.75 * factor_;
    const double offCoarse = std::remainder(exact, to_.coarse);
    if (std::abs(offCoarse) <= lost) return exact - offCoarse;
    const bool isUsual = std::abs(std::remainder(length, from_.fine)) < kExact;
    const double off = std::remainder(exact, isUsual ? to_.coarse / 4 : to_.fine);
    return std::abs(off) <= (isUsual ? factor_ / 2 : lost) ? exact - off : exact;
  }

 private:
  double factor_;
  UsualSteps from_, to_;
};

/// What an object of one database becomes in another one.
class Passage {
 public:
  Passage(int source, int target) : source_(source), target_(target) {
    SetActiveDatabase(source);
    const dbView from = activeDb->header;
    const std::vector<LayerNames> sourceLayers = layerNames();
    SetActiveDatabase(target);
    const dbView& to = activeDb->header;
    const std::vector<LayerNames> targetLayers = layerNames();

    resolution_ = to.resolution;
    sourceResolution_ = from.resolution;
    const double fromUnit = from.resolution * from.baseUnitInches;
    const double toUnit = to.resolution * to.baseUnitInches;
    if (std::abs(100 * fromUnit / toUnit - 100) > 1) {
      LogStr(LangStr(kUnitsDifferMessage));
      unitChange_.emplace(unitOf(from), unitOf(to));
      coarserUnit_ = std::max(1.0, from.baseUnitInches / to.baseUnitInches);
    }
    sourceLayer_.resize(targetLayers.size());
    for (size_t i = 1; i < targetLayers.size(); i++)
      sourceLayer_[i] = matching(targetLayers[i], sourceLayers);
  }

  void enterSource() const { SetActiveDatabase(source_); }
  void enterTarget() const { SetActiveDatabase(target_); }

  /// In the same unit, lengths that miss the display grid by rounding alone come back onto it.
  int converted(int length) const {
    if (length == kNoCoordinate) return length;
    const double exact =
        unitChange_ ? (*unitChange_)(length) : double(length) * resolution_ / sourceResolution_;
    const int result = std::clamp(rounded(exact), -kFarthestInFootprint, kFarthestInFootprint);
    if (unitChange_) return result;
    const int rest = result % resolution_;
    if (rest == 1 || rest == -1) return result - rest;
    if (resolution_ > 1 && std::abs(rest) == resolution_ - 1) {
      const int64_t next = int64_t{result} + (rest > 0 ? 1 : -1);
      return int(std::clamp<int64_t>(next, -kNoCoordinate, kNoCoordinate));
    }
    return result;
  }
  /// They may have come from the same length, on ways through other units.
  bool areAsGood(int a, int b) const { return std::abs(double(a) - b) <= coarserUnit_; }
  template <class... Lengths>
  void convert(Lengths&... lengths) const {
    ((lengths = converted(lengths)), ...);
  }

  int targetLayers() const { return int(sourceLayer_.size()) - 1; }
  int sourceLayer(int target) const { return sourceLayer_[target]; }

  /// The target's layers that stand for one of the source; layer 0 is everywhere the same.
  std::vector<int> layersFor(int source) const {
    if (source == 0) return {0};
    std::vector<int> layers;
    for (int i = 1; i <= targetLayers(); i++)
      if (sourceLayer_[i] == source) layers.push_back(i);
    return layers;
  }

  /// Makes the names of a record of the source in the target, which is active afterwards.
  void renewNames(int kind, void* record) const {
    std::vector<std::string> names;
    enterSource();
    forEachName(kind, record, false, [&](NameField f) { names.push_back(NameStr(f.get())); });
    enterTarget();
    auto name = names.begin();
    forEachName(kind, record, false, [&](NameField f) { f.set(NameCreate((name++)->c_str())); });
  }

 private:
  struct LayerNames {
    std::string name, nickname, libraryName;
  };

  static std::vector<LayerNames> layerNames() {
    std::vector<LayerNames> names(activeDb->header.layerCount + 1);
    for (size_t i = 1; i < names.size(); i++) {
      const DbLev& layer = *LevGetPtr(int(i));
      names[i] = {NameStr(layer.name), NameStr(layer.nickname), NameStr(layer.libraryName)};
    }
    return names;
  }

  /// Several layers share a library name, as all planes do: it counts when nothing else fits.
  static int matching(const LayerNames& layer, const std::vector<LayerNames>& candidates) {
    for (const auto name : {&LayerNames::nickname, &LayerNames::name, &LayerNames::libraryName})
      for (size_t i = 1; i < candidates.size(); i++)
        if (!(layer.*name).empty() && platform::sameName(layer.*name, candidates[i].*name))
          return int(i);
    return 0;
  }

  int source_, target_;
  int resolution_, sourceResolution_;
  std::optional<UnitChange> unitChange_;  ///< when the display units differ
  double coarserUnit_ = 0;                ///< then: the longer base unit, in those of the target
  std::vector<int> sourceLayer_;          ///< by target layer
};

DbThru converted(const DbThru& from, const Passage& passage) {
  DbThru to = from;
  for (int i = 1; i <= passage.targetLayers(); i++) {
    DbThruLev& level = to.level[i];
    if (passage.sourceLayer(i) == 0) {
      level = {};
      continue;
    }
    level = from.level[passage.sourceLayer(i)];
    passage.convert(level.left, level.bottom, level.right, level.top, level.extraSize);
  }
  to.uid = 0;
  return to;
}

/// `copy` is of the active target.
bool isAsGood(int id, DbThru copy, const Passage& passage) {
  constexpr int32_t DbThruLev::*kLengths[] = {&DbThruLev::left, &DbThruLev::bottom,
                                              &DbThruLev::right, &DbThruLev::top,
                                              &DbThruLev::extraSize};
  const DbThru& known = *ThruGetPtr(id);
  for (int i = 1; i <= passage.targetLayers(); i++)
    for (const auto length : kLengths)
      if (passage.areAsGood(copy.level[i].*length, known.level[i].*length))
        copy.level[i].*length = known.level[i].*length;
  return ThruCompare(id, &copy);
}

int copyPadstack(const DbThru& padstack, const Passage& passage, bool overwrite) {
  DbThru copy = converted(padstack, passage);
  passage.renewNames(kKindPadstack, &copy);
  const std::string name = NameStr(copy.name);
  std::string candidate = name;
  for (int i = 1;; i++) {
    int id = ThruFind(candidate.c_str());
    if (id != 0 && isAsGood(id, copy, passage)) return id;
    if (id == 0 || overwrite) {
      if (id == 0) id = ThruCreate();
      copy.name = NameCreate(candidate.c_str());
      ThruPut(id, &copy);
      return id;
    }
    const std::string number = '_' + std::to_string(i);
    candidate = std::string(platform::fitting(name, kMaxNameLength - number.size())) + number;
  }
}

int copyFootprintAlone(int id, const Passage& passage) {
  const ScratchSym footprint;
  passage.enterSource();
  SymGet(id, footprint.get());
  std::vector<int> padstacks(activeDb->header.padstackCount + 1);  // pads share few of them
  for (int i = 1; i <= footprint->padCount; i++) {
    DbSymPad& pad = footprint->pad[i];
    int& copied = padstacks[pad.padstack];
    if (copied == 0) {
      passage.enterSource();
      copied = copyPadstack(*ThruGetPtr(pad.padstack), passage, false);
    }
    pad.padstack = int16_t(copied);
    passage.convert(pad.x, pad.y);
    pad.reserved = 0;
  }
  passage.convert(footprint->reserved16[0], footprint->reserved16[1], footprint->insertX,
                  footprint->insertY);
  footprint->uid = 0;
  footprint->original = 0;
  passage.renewNames(kKindFootprint, footprint.get());
  const int copy = SymCreate();
  SymPut(copy, footprint.get());
  return copy;
}

void convert(DbObs& obstacle, const Passage& passage) {
  passage.convert(obstacle.width, obstacle.fillPitch, obstacle.clearance);
  if (obstacle.net > 0) obstacle.net = kNoNet;
  obstacle.trackFlags = 0;
  for (int i = 0; i < obstacle.cornerCount; i++)
    passage.convert(obstacle.corner[i].x, obstacle.corner[i].y);
}

void convert(DbText& text, const Passage& passage) {
  passage.convert(text.strokeWidth, text.height, text.x, text.y, text.radius);
}

void moveBy(DbObs& obstacle, Point way) {
  for (int i = 0; i < obstacle.cornerCount; i++) {
    obstacle.corner[i].x += way.x;
    obstacle.corner[i].y += way.y;
  }
}

void moveBy(DbText& text, Point way) {
  text.x += way.x;
  text.y += way.y;
}

bool staysBehind(const DbObs& o) { return o.kind == kObsGrid || o.flags & kObsNotInExtents; }
bool staysBehind(const DbText& text) { return text.flags & kTextNotInExtents; }

/// Copies what the footprint draws, and with `placed` what the board draws around that
/// component, once for every layer of the target that stands for the drawing's own.
template <class Record>
void copyDrawing(int kind, int footprint, const DbComp* placed, int copy, const Passage& passage) {
  const Scratch<Record> record;
  passage.enterSource();
  for (int id = 1; KindIdValid(kind, id); passage.enterSource(), id++) {
    KindGet(kind, id, record.get());
    const bool ofBoard = record->owner == 0 && placed;
    if ((record->owner != footprint && !ofBoard) || staysBehind(*record)) continue;
    if (ofBoard) moveBy(*record, {-placed->x, -placed->y});
    convert(*record, passage);
    record->owner = int16_t(copy);
    passage.renewNames(kind, record.get());
    for (const int layer : passage.layersFor(record->layer)) {
      record->layer = uint8_t(layer);
      record->uid = 0;
      KindPut(kind, KindCreate(kind), record.get());
    }
  }
}

}  // namespace

int DbCopyThru(int source, const DbThru* padstack, int target, int overwrite) {
  const DatabaseVisit visit;
  const Passage passage(source, target);
  return copyPadstack(*padstack, passage, overwrite);
}

void DbCopyNames(int source, int part, int target, int component) {
  const DatabaseVisit visit;
  const Passage passage(source, target);
  const int footprint = CompGetPtr(component)->footprint;
  passage.enterSource();
  const bool isOnBottom = CompGetPtr(part)->flags & kCompBottom;
  for (int id = TextCompFirst(part); id != 0; passage.enterSource(), id = TextNext(id)) {
    DbText text;
    TextGet(id, &text);
    if (text.type != kTextReference) continue;
    if (isOnBottom) MirrorText(&text, text.x);
    convert(text, passage);
    text.owner = int16_t(-component);
    passage.renewNames(kKindText, &text);
    for (const int layer : passage.layersFor(text.layer)) {
      if (showsReference(footprint, layer)) continue;
      text.layer = uint8_t(layer);
      text.uid = 0;
      TextPut(TextCreate(), &text);
    }
  }
}

int DbCopyFootprint(int source, int footprint, int target, int mode) {
  const DatabaseVisit visit;
  const Passage passage(source, target);
  passage.enterSource();
  DbComp placed;
  const int component = mode == 1 ? CompSymNext(0, footprint) : 0;
  if (component != 0) CompGet(component, &placed);
  const DbComp* around = component != 0 ? &placed : nullptr;
  const int copy = copyFootprintAlone(footprint, passage);
  copyDrawing<DbObs>(kKindObstacle, footprint, around, copy, passage);
  copyDrawing<DbText>(kKindText, footprint, around, copy, passage);
  return copy;
}
