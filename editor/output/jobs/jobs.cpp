#include "editor/output/jobs/jobs.h"

#include <algorithm>
#include <cstring>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "editor/base/no_change.h"
#include "editor/base/preferences.h"
#include "editor/output/jobs/output_files.h"
#include "editor/output/output.h"
#include "zibdb.h"
#include "zibdb/color_rules.h"
#include "zibdb/drawn_copper.h"

namespace {

constexpr uint32_t kWhite = 0xFFFFFF;

DbColor layerRule(int layer, uint32_t value) { return {kRuleLayer, 0, uint8_t(layer), {}, value}; }
DbColor outlineRule(uint32_t value) {
  return {kRuleObstacle, kObsBoardOutline, kEveryLayer, {}, value};
}

bool isFor(const DbColor& a, const DbColor& b) {
  return a.rule == b.rule && a.kind == b.kind && a.layer == b.layer;
}

/// Null: the job has none.
const DbColor* ruleLike(const DbReport& job, const DbColor& like) {
  const auto found =
      std::ranges::find_if(rulesOf(job), [&](const DbColor& rule) { return isFor(rule, like); });
  return found == rulesOf(job).end() ? nullptr : &*found;
}

void setRule(DbReport& job, const DbColor& rule) {
  if (const DbColor* known = ruleLike(job, rule))
    job.layer[known - job.layer] = rule;
  else if (job.layerCount + 1 < int(std::size(job.layer)))
    job.layer[++job.layerCount] = rule;
}

/// Its colour on the screen, also when it is hidden there.
uint32_t colorOfLayer(int layer) {
  DbColor rule = layerRule(layer, kWhite);
  if (const int id = DbColorFind(&rule)) DbColorGet(id, &rule);
  return rule.value & kWhite ? rule.value & kWhite : kWhite;
}

bool isDrawnOn(int layer) {
  return !placedObstacles([layer](const DbObs& o) { return o.layer == layer; }).empty() ||
         !placedTexts([layer](int other) { return other == layer; }).empty();
}

bool isSilkscreen(int layer) { return layer == LevFind("SST") || layer == LevFind("SSB"); }

bool isUsed(int layer) {
  if (LevGetPtr(layer)->flags & (kLayerUnused | kLayerDrill)) return false;
  return isMadeFrom(layer) || isDrawnOn(layer);
}

std::vector<DbReport> jobsOfBoard() {
  std::vector<DbReport> jobs(boardHeader().reportCount);
  for (size_t i = 0; i < jobs.size(); ++i) DbReportGet(int(i) + 1, &jobs[i]);
  return jobs;
}

/// A load, also that of an undo, gives every job a rule for the track keep-outs.
DbReport asLoaded(DbReport job) {
  const DbColor keepOuts = {kRuleObstacle, kObsTrackKeepOut, kEveryLayer, {}, kColorHidden};
  if (!ruleLike(job, keepOuts)) setRule(job, keepOuts);
  return job;
}

/// One of the default jobs carries a sum over all of them as they were made, also in a file: who
/// changes, adds or deletes one leaves a sum that is wrong. Their order counts for nothing, since
/// Undo puts a deleted one at the end. It leaves out for which layer a job is, since layers come,
/// go and change their numbers and names.
using Sum = uint64_t;

Sum sumIn(const DbReport& job) {
  Sum sum;
  std::memcpy(&sum, job.reserved34, sizeof sum);
  return sum;
}

void putSum(DbReport& job, Sum sum) { std::memcpy(job.reserved34, &sum, sizeof sum); }

void leaveOutLayer(DbReport& job) {
  job.color = 0;
  DbColor* const shown = firstLayerRow(job);
  if (!shown) return;
  std::shift_left(shown, std::end(job.layer), 1);
  --job.layerCount;
}

Sum sumOf(DbReport job) {
  Sum sum = 14695981039346656037u;  // FNV-1a
  const auto add = [&](const void* bytes, size_t count) {
    for (const uint8_t byte : std::span(static_cast<const uint8_t*>(bytes), count))
      sum = (sum ^ byte) * 1099511628211u;
  };
  job = asLoaded(job);
  leaveOutLayer(job);
  putSum(job, 0);
  for (int32_t* const name : {&job.file, &job.device, &job.title}) {
    const std::string text = NameStr(std::exchange(*name, 0));  // its id differs from file to file
    add(text.c_str(), text.size() + 1);
  }
  add(&job, sizeof job);
  return sum;
}

Sum sumOf(const std::vector<DbReport>& jobs) {
  Sum sum = 0;
  for (const DbReport& job : jobs) sum += sumOf(job);
  return sum;
}

bool areAsMade(const std::vector<DbReport>& jobs) {
  return std::ranges::find(jobs, sumOf(jobs), sumIn) != jobs.end();
}

void addJob(int layer) {
  DbReport job = jobForLayer(layer);
  if (const int id = DbReportCreate()) DbReportPut(id, &job);
}

/// For layer 0 after the board's outline.
void nameAfter(DbReport& job, int layer) {
  const std::string name = wordsOfLayers("OUTLINE")[layer];
  job.file = NameCreate(("*-" + name + kGerberEnding).c_str());
  job.title = NameCreate(name.c_str());
  job.color = layer ? LevGetPtr(layer)->name : 0;
}

/// A default job goes with its layer, also when that is not used any more, and has its name.
void followLayer(int id) {
  DbReport job;
  DbReportGet(id, &job);
  if (const DbColor* const shown = firstLayerRow(job); shown && isUsed(shown->layer)) {
    nameAfter(job, shown->layer);
    DbReportPut(id, &job);
  } else if (!showsOutline(job)) {
    DbReportDelete(id);
  }
}

/// A person's own job goes with the last layer that it shows: its film would be empty.
void deleteJobsWithoutLayer() {
  const NoChange onlyOutput;
  for (int id = boardHeader().reportCount; id > 0; --id) {
    DbReport job;
    DbReportGet(id, &job);
    const bool hadLayer = job.flags & kJobEnabled && job.color != 0;
    if (hadLayer && !firstLayerRow(job) && !LevFind(NameStr(job.color))) DbReportDelete(id);
  }
}

}  // namespace

bool isMadeFrom(int layer) {
  const int flags = LevGetPtr(layer)->flags;
  if (flags & (kLayerUnused | kLayerDrill) || layer == DrillLayerFind()) return false;
  if (flags & (kLayerRouting | kLayerPlane)) return true;
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    const int footprint = CompGetPtr(id)->footprint;
    for (int pad = footprint ? SymPads(footprint) : 0; pad > 0; --pad)
      if (ThruIsDefined(SymGetThru(footprint, pad), layer)) return true;
  }
  return isSilkscreen(layer) && isDrawnOn(layer);
}

bool showsLayer(const DbReport& job, int layer) {
  const DbColor* rule = ruleLike(job, layerRule(layer, 0));
  if (!rule) rule = ruleLike(job, layerRule(kEveryLayer, 0));
  return rule && !(rule->value & kColorHidden);
}

void setLayerShown(DbReport& job, int layer, bool shown) {
  if (showsLayer(job, layer) == shown) return;
  setRule(job, layerRule(layer, shown ? colorOfLayer(layer) : kColorHidden));
  const DbColor* const first = firstLayerRow(job);
  job.color = first ? LevGetPtr(first->layer)->name : 0;  // tells that it had one when that is gone
}

bool showsOutline(const DbReport& job) {
  const DbColor* rule = ruleLike(job, outlineRule(0));
  return !rule || !(rule->value & kColorHidden);
}

void setOutlineShown(DbReport& job, bool shown) {
  if (showsOutline(job) != shown) setRule(job, outlineRule(shown ? kWhite : kColorHidden));
}

DbReport jobForLayer(int layer) {
  DbReport job;
  DbDefault(kKindReport, &job, 0);
  nameAfter(job, layer);
  job.device = NameCreate(prefs.extendedGerber ? kExtendedGerber : kGerber);
  setRule(job, layerRule(layer, layer ? colorOfLayer(layer) : kColorHidden));
  setRule(job, outlineRule(layer ? kColorHidden : kWhite));
  return job;
}

bool isShown(int layer) {
  return std::ranges::any_of(jobsOfBoard(),
                             [layer](const DbReport& job) { return showsLayer(job, layer); });
}

void PPRowsReload() {
  if (!boardHeader().loaded) return;
  const bool hasNone = boardHeader().reportCount == 0;
  if (!hasNone && AltGetDepth() > 0) return;
  if (!hasNone && !areAsMade(jobsOfBoard())) return deleteJobsWithoutLayer();
  const NoChange onlyOutput;
  for (int id = boardHeader().reportCount; id > 0; --id) followLayer(id);
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
    if (isUsed(layer) && !isShown(layer)) addJob(layer);
  if (hasNone) addJob(0);
  std::vector<DbReport> jobs = jobsOfBoard();
  const Sum sum = sumOf(jobs);
  for (size_t i = 0; i < jobs.size(); ++i) {
    putSum(jobs[i], i == 0 ? sum : 0);
    DbReportPut(int(i) + 1, &jobs[i]);
  }
}

void makeOwn(DbReport& job) { putSum(job, 0); }
