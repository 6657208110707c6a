/*
 * Fills the nine sweeps of the routing strategy from a text. A single record serves as working
 * copy: each line changes it and stores it again in the sweep that the header selects. So select()
 * has to come before the SfPut() meant for a sweep, and a sweep inherits from the one before it in
 * the source whatever its own lines do not change.
 */
#include <algorithm>
#include <cstdio>
#include <map>

#include "source.h"
#include "starter.h"
#include "zibdb.h"

namespace {

constexpr int kLastSweep = 8, kLastPass = 4;
constexpr int kEnabled = 0x1000, kBeyondWindow = 0x0010;

using Words = std::map<std::string, int>;
const Words kPassKinds = {{"patterns", 0x0001}, {"maze", 0x0002},   {"clean_up", 0x0040},
                          {"rip", 0x0080},      {"check", 0x0100},  {"fewer_vias", 0x0200},
                          {"fast", 0x0400},     {"fan_out", 0x0800}};
const Words kDirections = {{"up", 1}, {"down", 2}, {"left", 4}, {"right", 8}, {"everywhere", 0x10}};

int meaningOf(const std::string& word, const Words& words, const Line& line) {
  if (!words.contains(word)) line.fail("'" + word + "' is unknown");
  return words.at(word);
}

// The range is checked before the fraction is cut off: with a limit of 4, 2.7 becomes 2 but 4.5 is
// refused. The callers' casts to narrower types rely on this limit.
int upTo(int most, Line& line) {
  const double number = line.number();
  if (number < 0 || number > most) line.fail("a number is not within 0 to " + std::to_string(most));
  return int(number);
}

uint8_t percent(Line& line) { return uint8_t(upTo(100, line)); }
int16_t squares(Line& line) { return int16_t(upTo(500, line)); }

void readPass(Line& line, DbSf& sweep) {
  const int pass = upTo(kLastPass, line);
  // A listed pass is enabled by being listed. "maze+rip" gives 0x1000 | 0x0010 | 0x0002 | 0x0080 =
  // 0x1092.
  int word = kEnabled | kBeyondWindow;
  std::istringstream kinds(line.word());
  for (std::string kind; std::getline(kinds, kind, '+');) word |= meaningOf(kind, kPassKinds, line);
  sweep.passFlags[pass] = int16_t(word);
  // The four percentages come together or not at all; without them the pass keeps those of the
  // working copy.
  if (line.done()) return;
  for (uint8_t* byPass : {sweep.viaCost, sweep.hopCost, sweep.searchLimit, sweep.iterate})
    byPass[pass] = percent(line);
}

void readSetting(const std::string& what, Line& line, DbSf& sweep) {
  if (what == "pass") {
    readPass(line, sweep);
  } else if (what == "window") {
    sweep.mapWidth = squares(line);
    sweep.mapHeight = squares(line);
  } else if (what == "overlap") {
    sweep.overlapX = squares(line);
    sweep.overlapY = squares(line);
  } else if (what == "directions") {
    for (uint8_t& direction : sweep.startDirection)
      direction = uint8_t(meaningOf(line.word(), kDirections, line));
  } else if (what == "bias") {
    const uint8_t bias = percent(line);
    // Odd layers get the bias and even ones its complement: 30 gives 30, 70, 30, 70 and so on.
    for (int layer = 1; layer <= kMaxLayers; ++layer)
      sweep.layerDirection[layer] = layer % 2 ? bias : 100 - bias;
  } else if (what == "bottleneck") {
    std::fill_n(sweep.layerBottleneck + 1, kMaxLayers, percent(line));
  } else {
    line.fail("'" + what + "' is unknown");
  }
}

void select(int entry) {
  changeHeader([&](dbView& header) { header.strategyEntry = uint8_t(entry); });
}

}  // namespace

void makeRoutingStrategy(const std::string& source) {
  DbSf sweep;
  SfGet(&sweep);
  std::fill_n(sweep.layerUse + 1, kMaxLayers, 1);
  // Counting down leaves entry 0 selected, so settings ahead of the first "sweep" line go there.
  for (int entry = kLastSweep; entry >= 0; --entry) {
    select(entry);
    std::snprintf(sweep.name, sizeof sweep.name, "Sweep %d", entry);
    SfPut(&sweep);
  }
  for (Line& line : readSource(source)) {
    const std::string what = line.word();
    if (what == "sweep") {
      select(upTo(kLastSweep, line));
      std::snprintf(sweep.name, sizeof sweep.name, "%s", line.rest().c_str());
      // Only the enabling bit goes: passes 1 to 4 run in this sweep if it lists them itself, but
      // their inherited percentages remain.
      for (int pass = 1; pass <= kLastPass; ++pass) sweep.passFlags[pass] &= ~kEnabled;
    } else {
      readSetting(what, line, sweep);
    }
    SfPut(&sweep);
  }
  select(0);
}
