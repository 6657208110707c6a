// Files that damage, malice or other programs have made wrong. Whatever they hold, they are
// loaded or refused, and the board that was open stays as it is.
#include <gtest/gtest.h>

#include <climits>
#include <cstring>
#include <random>
#include <string>
#include <vector>

#include "platform/files.h"
#include "support/board.h"
#include "support/child.h"
#include "support/outside_file.h"
#include "zibdb/core/database/open_database.h"

namespace {

// Makes twelve tests of 250 files, which begin at 0, 250 and so on up to 2750.
constexpr int kFiles = 3000, kBatch = 250;

/// One record of every kind that a board can have.
void makeRichBoard(Board& board) {
  const int u1 = board.component("U1", {200000, 300000}).pad({0, 0}).pad({3000, 0});
  const int u2 = board.component("U2", {260000, 300000}).pad({0, 0}).pad({3000, 0});
  board.connect({u1, 1}, {u2, 1}, "GROUND");
  board.connect({u1, 2}, {u2, 2}, "POWER");
  board.obstacle({{0, 0}, {500000, 0}, {500000, 500000}}, 0, kObsBoardOutline);
  board.obstacle({{0, 0}, {900, 0}}, -u1);
  // Turns a copy of the second obstacle into a circle: the third corner repeats the first, and the
  // clockwise flag is on the one between them.
  DbObs circle;
  ObsGet(2, &circle);
  circle.flags = kObsCircle;
  circle.cornerCount = 3;
  circle.corner[1].flags = kCornerClockwise;
  circle.corner[2] = circle.corner[0];
  ObsPut(ObsCreate(), &circle);
  board.text("some text", {1000, 1000});
  board.text("own", {10, 10}, -u2);
  DbPack package;
  DbDefault(kKindPackage, &package, 1);
  package.pinCount = 2;
  PackPut(PackCreate(), &package);
  DbAttr attribute = {};
  // This attribute refers to two records, net 1 and padstack 1, so there are two ids in it that
  // damage can send astray.
  attribute.key = kAttrNetVia;
  attribute.majorKind = kKindNet;
  attribute.majorId = 1;
  attribute.minorKind = kKindPadstack;
  attribute.minorId = 1;
  attribute.value = 1;
  AttrPut(&attribute);
  NoteAdd("a note");
  DbReport report;
  DbDefault(kKindReport, &report, 1);
  report.layerCount = 2;
  DbReportPut(DbReportCreate(), &report);
  DbError marker = {};
  marker.type = 1;
  DbErrorPut(DbErrorCreate(), &marker);
  const DbDcode dcode = {10, 1, kShapeRound, 600, 600, 0, 0};
  DbDcodePut(DbDcodeCreate(), &dcode);
  const DbPinMap pin = {CompGetPtr(u1)->uid, kNumberName + 1, NameCreate("value"), 0};
  PinMapPut(&pin);
  DbColorDefaults();
}

std::vector<std::string> goodFiles() {
  {
    Board board("rich");
    makeRichBoard(board);
    DbSave("rich.ZIB", 0);
    DbSave("colors.ZIB", 2);
    DbSaveV70("old.ZIB", 0);
  }
  writeTwoParts("two.ZIB");
  std::vector<std::string> contents;
  // The rich board is in the list twice, so two of every five damaged files come from it.
  for (const char* name : {"rich.ZIB", "old.ZIB", "two.ZIB", "rich.ZIB", "colors.ZIB"})
    platform::readFile(name, contents.emplace_back());
  return contents;
}

/// One record of a file with its names ahead of it.
struct Entry {
  std::string names, record;
};

class Damager {
 public:
  // Changes are made to whole entries, and the file is joined again afterwards. The records around
  // a changed one therefore stay readable, unless its length was hit, and the damage gets past the
  // reader to the code that uses the records.
  std::string damaged(const std::string& file) {
    std::vector<Entry> entries = entriesOf(file);
    for (int changes = below(3) + 1; changes > 0; changes--) change(entries);
    std::string result;
    for (const Entry& entry : entries) result += entry.names + entry.record;
    if (below(20) == 0) result.resize(below(int(result.size())));
    if (below(20) == 0) result[below(int(result.size()))] = char(below(256));
    return result;
  }

 private:
  // Takes the plain output of the generator, which the standard fixes for a given seed. The
  // distributions of the library may differ between platforms. The limit is a divisor and has to
  // be above zero.
  int below(int limit) { return int(random_() % unsigned(limit)); }

  static std::vector<Entry> entriesOf(const std::string& file) {
    std::vector<Entry> entries(1);
    // A record is two bytes of kind, two bytes of length and then as many bytes as the length
    // says: with a length of 16 the next one begins 20 bytes on.
    for (size_t at = 0; at + 4 <= file.size();) {
      uint16_t length;
      std::memcpy(&length, &file[at + 2], sizeof length);
      const std::string record = file.substr(at, 4 + length);
      at += record.size();
      // The low byte of the kind comes first in the file, so one byte is enough to tell the kind.
      if (record[0] == kKindName) {
        entries.back().names += record;
      } else {
        entries.back().record = record;
        entries.emplace_back();
      }
    }
    // An empty entry is started after each record that is not a name, so one is left over at the
    // end.
    entries.pop_back();
    return entries;
  }

  /// Rare kinds as often as common ones, the tags at both ends hardly ever.
  int pick(const std::vector<Entry>& entries) {
    // Draws a kind from 2 to 31 first and then one of its records. A kind that the file lacks
    // leads to another draw, so at least one entry must have a kind in that range or the calls
    // never end.
    const int kind = below(30) + 2;
    std::vector<int> candidates;
    for (int i = 0; i < int(entries.size()); i++)
      if (entries[i].record[0] == kind) candidates.push_back(i);
    return candidates.empty() ? pick(entries) : candidates[below(int(candidates.size()))];
  }

  void change(std::vector<Entry>& entries) {
    const int from = pick(entries), to = pick(entries);
    const Entry copy = entries[from];
    // An erase or insert makes this reference invalid, so the cases that do so have to return
    // without using it.
    std::string& record = entries[from].record;
    // Six of the sixteen draws change a record's presence, place, names, kind or length. The other
    // ten change fields inside it.
    switch (below(16)) {
      case 0:
        entries.erase(entries.begin() + from);
        return;
      case 1:
        entries.insert(entries.begin() + to, copy);
        return;
      case 2:
        std::swap(entries[from], entries[to]);
        return;
      case 3:
        entries[from].names = entries[to].names;
        return;
      case 4:
        record[0] = char(below(30));
        return;
      case 5:  // its length alone
        // Moves the low byte of the length by -4 to 4 and leaves the data alone, so the reader
        // looks for the next record in the wrong place.
        record[2] = char(record[2] + below(9) - 4);
        return;
      default:
        for (int fields = below(3) + 1; fields > 0; fields--) changeField(record);
    }
  }

  /// Counts, ids, lengths: what records refer to and compute with.
  void changeField(std::string& record) {
    constexpr int32_t kValues[] = {
        0,     -1,    1,     2,      3,      127,        255,     256,    1000,    1001,      3201,
        16000, 32000, 32767, -32768, 0x8001, 0x7FFFFFFF, INT_MIN, 100000, 1 << 28, -(1 << 28)};
    const int32_t value = kValues[below(int(std::size(kValues)))];
    // A field is 1, 2 or 4 bytes wide and lies at a multiple of its width after the four bytes of
    // kind and length. A record of 20 bytes has four places for width 4. Narrow fields take the
    // low bytes of the value: 1000 in one byte is 232.
    const int size = 1 << below(3), places = (int(record.size()) - 4) / size;
    if (places > 0) std::memcpy(&record[4 + below(places) * size], &value, size);
  }

  // With a fixed seed each batch and each run makes the same choices, so the number of a failed
  // file can be used to find it again.
  std::mt19937 random_{20250101};
};

using Loader = void (*)(const char* path);

/// What a person does with a board that opened: edits nothing, saves it, closes it.
void openAndSave(const char* path) {
  if (!DbLoad(path, kLoadAll)) return;
  EXPECT_EQ(DbSave("saved.ZIB", 0), 1);
  DbDestroy();
}

void deleteWhenLoaded(int loaded) {
  // After a refusal the active board is still the one that the test opened, and destroying it
  // would look like damage done by the loader.
  if (loaded) DbDestroy();
}

constexpr Loader kLoaders[] = {
    openAndSave,
    [](const char* path) { DbLoadExtended(path, 4); },
    [](const char* path) { deleteWhenLoaded(DbLoad(path, kLoadAll)); },
    [](const char* path) { deleteWhenLoaded(DbLoadNew(path)); },
    [](const char* path) { deleteWhenLoaded(DbLoad(path, kLoadAll)); },
    [](const char* path) { DbLoadExtended(path, 5); },
    [](const char* path) { DbLoadExtended(path, 1); },
    [](const char* path) { DbLoadExtended(path, 2); },
    [](const char* path) { DbLoadExtended(path, 3); },
    [](const char* path) { deleteWhenLoaded(DbLoadFpNames(path)); },
    [](const char* path) { DbLoadSym("TWO", path); },
    [](const char* path) { DbLoadThru("PAD", path); },
    [](const char* path) {
      dbView header;
      DbLoadHeader(path, &header);
    },
    [](const char* path) { PackLoad("PACKAGE", path); },
};

void write(const char* path, const std::string& content) {
  const platform::File file = platform::openFile(path, "wb");
  std::fwrite(content.data(), 1, content.size(), file.get());
}

/// The board that is open, which merges may have added to.
bool isWhole(int id, int component) {
  // The order matters: the id is compared with the count before CompGetPtr uses it. More
  // components than before are allowed, fewer are not if this one is lost.
  return GetActiveDatabase() == id && component <= activeDb->header.componentCount &&
         !std::strcmp(NameStr(CompGetPtr(component)->name), "OPEN");
}

}  // namespace

class HostileFiles : public testing::TestWithParam<int> {};

TEST_P(HostileFiles, AreLoadedOrRefusedAndHarmNothing) {
  Flags['b' - 'a'] = 1;
  const std::vector<std::string> good = goodFiles();
  std::vector<std::string> files;
  Damager damager;
  // Makes all 3000 files in every batch, because the generator runs on from one file to the next:
  // file 250 depends on the draws for those before it.
  for (int i = 0; i < kFiles; i++) files.push_back(damager.damaged(good[i % good.size()]));

  const int first = GetParam();
  // The loaders run in a child process, so a crash, or the abort below, ends only the child and is
  // seen here as its status.
  const ChildResult result = inChild([&] {
    Board open("open board");
    const int component = open.component("OPEN", {1000, 2000}).pad({0, 0});
    const int id = GetActiveDatabase();
    for (int i = first; i < first + kBatch; i++) {
      // Written ahead of the load, so that after a crash this file still has the number of the one
      // that caused it.
      write("case", std::to_string(i));
      write("hostile.ZIB", files[i]);
      // Five files in a row, one from each good file, go to the same loader: 0 to 4 to the first
      // and 5 to 9 to the second. With 14 loaders it starts over after 70 files.
      kLoaders[i / good.size() % std::size(kLoaders)]("hostile.ZIB");
      if (!isWhole(id, component)) std::abort();
    }
  });
  std::string number;
  platform::readFile("case", number);
  // Shows the last 400 characters of the log. The minimum keeps the start from going below zero
  // when the log is shorter.
  if (result.status != 0)
    ADD_FAILURE() << "file " << number << ", status " << result.status << "\n"
                  << result.log.substr(result.log.size() -
                                       std::min<size_t>(400, result.log.size()));
}

INSTANTIATE_TEST_SUITE_P(InBatches, HostileFiles, testing::Range(0, kFiles, kBatch));
