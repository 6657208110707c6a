// Random edits over every kind of record: undone and redone, the board is as it was.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <map>
#include <random>
#include <set>
#include <string>
#include <vector>

#include "support/board.h"
#include "zibdb.h"
#include "zibdb/scratch.h"

namespace {

constexpr int kKinds[] = {kKindRoutingStrategy,
                          kKindPlacementStrategy,
                          kKindLayer,
                          kKindPadstack,
                          kKindFootprint,
                          kKindPackage,
                          kKindComponent,
                          kKindNet,
                          kKindConnection,
                          kKindObstacle,
                          kKindText,
                          kKindColorRule,
                          kKindReport,
                          kKindError,
                          kKindDcode};

// For these kinds content takes the second 32-bit word of the record as the uid.
bool hasUid(int kind) {
  return (kind >= kKindPadstack && kind <= kKindNet) || kind == kKindObstacle || kind == kKindText;
}

// Ids of routing strategies run from 0 to 8, so for this kind 0 is a record and not a sign of
// none.
int firstId(int kind) { return kind == kKindRoutingStrategy ? 0 : 1; }
int lastId(int kind) {
  if (kind == kKindRoutingStrategy) return 8;
  if (kind == kKindPlacementStrategy) return 1;
  // Counts up to the first id that is not valid. An empty table gives 0, below firstId, and loops
  // over it do nothing.
  int id = 0;
  while (KindIdValid(kind, id + 1)) ++id;
  return id;
}

/// All records with the ids in them replaced by the rank of the uid of what they name, so that
/// records that were deleted and created again compare equal.
std::multiset<std::string> content() {
  // For each kind with uids, the rank of the record at an id. Uids 70, 50 and 60 at the ids 1 to 3
  // give the ranks 3, 1 and 2. Element 0 is unused, as ids start at 1.
  std::map<int, std::vector<int16_t>> ranks;
  Scratch<DbSym> record;
  for (const int kind : kKinds) {
    if (!hasUid(kind)) continue;
    std::vector<std::pair<int, int>> uids;
    for (int id = 1; id <= lastId(kind); ++id) {
      KindGet(kind, id, record.get());
      const auto* words = reinterpret_cast<const int32_t*>(record.get());
      uids.emplace_back(words[1], id);
    }
    std::sort(uids.begin(), uids.end());
    ranks[kind].resize(uids.size() + 1);
    for (size_t rank = 0; rank < uids.size(); ++rank) {
      ranks[kind][uids[rank].second] = int16_t(rank + 1);
    }
  }
  std::multiset<std::string> all;
  const auto add = [&](int kind, void* bytes) {
    for (const auto& [renumbered, map] : ranks) {
      KindRenumberRefs(renumbered, map.data(), int(map.size()) - 1, kind, bytes);
    }
    // The kind comes first as one char, so equal bytes of two kinds stay apart. Only the length
    // that DbSizeOf gives is compared: the buffer is reused, and what lies behind may be left from
    // a longer record.
    all.insert(std::string(1, char(kind)) +
               std::string(static_cast<const char*>(bytes), size_t(DbSizeOf(kind, bytes))));
  };
  for (const int kind : kKinds) {
    for (int id = firstId(kind); id <= lastId(kind); ++id) {
      KindGet(kind, id, record.get());
      const auto* connection = reinterpret_cast<const DbConn*>(record.get());
      const bool isRemnant =
          kind == kKindConnection && !connection->fromComp && !connection->toComp;
      if (!isRemnant) add(kind, record.get());  // any put would delete it
    }
  }
  DbAttr attribute;
  AttrSearch(0, 0, 0, 0);
  while (AttrNext(&attribute)) add(kKindAttribute, &attribute);
  return all;
}

/// What differs, by kind, for a message.
std::string difference(const std::multiset<std::string>& a, const std::multiset<std::string>& b) {
  std::vector<std::string> lost, gained;
  // Both multisets are sorted, as set_difference requires, and a record that is there twice on one
  // side and once on the other counts as one difference.
  std::set_difference(a.begin(), a.end(), b.begin(), b.end(), std::back_inserter(lost));
  std::set_difference(b.begin(), b.end(), a.begin(), a.end(), std::back_inserter(gained));
  std::string text;
  for (const std::string& record : lost) text += " -" + std::to_string(record[0]);
  for (const std::string& record : gained) text += " +" + std::to_string(record[0]);
  // One lost and one gained record of the same size are most likely one record that changed, so
  // the bytes that differ are named. Element 0 is the kind, hence i - 1 is the offset in the
  // record.
  if (lost.size() == 1 && gained.size() == 1 && lost[0].size() == gained[0].size()) {
    for (size_t i = 1; i < lost[0].size(); ++i) {
      if (lost[0][i] == gained[0][i]) continue;
      text += " at " + std::to_string(i - 1) + ": " + std::to_string(uint8_t(lost[0][i])) + " " +
              std::to_string(uint8_t(gained[0][i]));
    }
  }
  return text;
}

/// A record gets its uid when it is first stored.
void giveUids() {
  Scratch<DbSym> record;
  for (const int kind : kKinds) {
    for (int id = firstId(kind); id <= lastId(kind); ++id) {
      KindGet(kind, id, record.get());
      // Stored as it was read. Without this round a record could first get its uid in a later
      // edit, and undoing that would seem to leave a difference.
      KindPut(kind, id, record.get());
    }
  }
}

// Makes random edits, each closed as one level and so undone in one go. Records are picked from
// the tables and new ones get ids past them; what is still pending is read through AltGet. The
// same seed gives the same sequence of picks on the same board.
class Editor {
 public:
  explicit Editor(unsigned seed) : random_(seed) {}

  int pick(int low, int high) { return std::uniform_int_distribution<>(low, high)(random_); }

  void edit() {
    // The new ids of the last edit have become records of the tables or nothing, so counting
    // starts again from the tables.
    newIds_.fill(0);
    AltPush();
    for (int step = pick(1, 25); step > 0; --step) {
      // One step in four has a level of its own. Half of the steps change, three in ten create and
      // two in ten erase.
      const bool nested = pick(0, 3) == 0;
      if (nested) AltPush();
      const int what = pick(0, 9);
      what < 5 ? change() : what < 8 ? create() : erase();
      // One nested level in three is dropped. Its new ids are not given back, so later ones leave
      // gaps.
      if (nested) AltPop(pick(0, 2) > 0);
    }
    AltPop(1);
  }

 private:
  /// A record of the edit or the tables that still lives, 0 when there is none.
  int existing(int kind) {
    const int last = lastId(kind);
    if (last < firstId(kind)) return 0;
    const int id = pick(firstId(kind), last);
    // There is no second try: a pick that meets a deleted record also gives 0.
    return isDeleted(kind, id) ? 0 : id;
  }

  static bool isDeleted(int kind, int id) {
    const int index = AltGetObj(kind, id);
    // Stays zero when there is no pending entry for the record, which then is not deleted.
    AltView view{};
    if (index) GetAltView(index, &view);
    return view.flags & kAltDeleted;
  }

  void put(int kind, int id, const void* record, int flags = 0) {
    AltView view;
    GetAltView(AltPut(kind, id, 0, record), &view);
    // The flags are added to those that AltPut left in the entry, and the entry is stored a second
    // time to hold them.
    view.flags |= int16_t(flags);
    AltStore(&view, record);
  }

  void change() {
    const int kind = kKinds[pick(0, std::size(kKinds) - 1)];
    const int id = existing(kind);
    // Id 0 is a routing strategy like the others; for other kinds it means that nothing was found,
    // and an attribute is changed instead.
    if (kind != kKindRoutingStrategy && id == 0) return changeAttribute();
    Scratch<DbSym> record;
    AltGet(kind, id, record.get());
    vary(kind, record.get());
    put(kind, id, record.get());
    if (kind == kKindComponent) bringConnections(id);
  }

  /// Whoever moves a component leads its connections to where its pads are now.
  void bringConnections(int component) {
    DbComp moved;
    AltGet(kKindComponent, component, &moved);
    ScratchConn connection;
    // Goes past the table to the ids made in this edit, since a new connection may end at the
    // moved part too.
    for (int id = 1; id <= std::max(lastId(kKindConnection), newIds_[kKindConnection]); ++id) {
      if (isDeleted(kKindConnection, id)) continue;
      // Ids in neither place are gaps left by dropped levels.
      if (!KindIdValid(kKindConnection, id) && !AltGetObj(kKindConnection, id)) continue;
      AltGet(kKindConnection, id, connection.get());
      // Both can hold, as for the connections that createPart makes; then both ends are moved
      // before the one put. The from end is corner 0, the to end the last.
      const bool from = connection->fromComp == component, to = connection->toComp == component;
      DbSymPad pad;
      if (from) {
        SymGetPadFromAlt(&moved, connection->fromPin, &pad);
        connection->corner[0].x = pad.x, connection->corner[0].y = pad.y;
      }
      if (to) {
        SymGetPadFromAlt(&moved, connection->toPin, &pad);
        DbCrn& last = connection->corner[connection->cornerCount - 1];
        last.x = pad.x, last.y = pad.y;
      }
      if (from || to) put(kKindConnection, id, connection.get());
    }
  }

  void changeAttribute() {
    const int component = existing(kKindComponent);
    if (component == 0) return;
    DbAttr attribute{};
    attribute.key = kAttrPartField;
    attribute.majorKind = kKindComponent;
    attribute.majorId = int16_t(component);
    attribute.minorId = int16_t(pick(1, 3));
    attribute.value = pick(1, 9);
    // minorId runs from 1 to 3, so four ids per component keep attributes apart: component 2 with
    // 3 gives 1011, component 3 with 1 gives 1013. createPart counts the same way.
    put(kKindAttribute, 1000 + component * 4 + attribute.minorId, &attribute);
  }

  void vary(int kind, void* record) {
    // This goes up to 100000, which int16_t can't hold, so the 16-bit fields below get a
    // remainder.
    const int value = pick(1, 100000);
    switch (kind) {
      case kKindRoutingStrategy:
        static_cast<DbSf*>(record)->overlapX = int16_t(value % 50);
        break;
      case kKindPlacementStrategy:
        static_cast<DbPs*>(record)->percent1[1] = int16_t(value % 100);
        break;
      case kKindLayer:
        static_cast<DbLev*>(record)->padToPad = value;
        break;
      case kKindPadstack:
        static_cast<DbThru*>(record)->level[1].extraSize = value;
        break;
      case kKindFootprint:
        static_cast<DbSym*>(record)->insertX = value;
        break;
      case kKindPackage:
        static_cast<DbPack*>(record)->flags ^= 1;
        break;
      case kKindComponent:
        static_cast<DbComp*>(record)->x = value;
        static_cast<DbComp*>(record)->group = int16_t(value % 7);
        break;
      case kKindNet:
        static_cast<DbNet*>(record)->maxLength = value;
        break;
      case kKindConnection:
        static_cast<DbConn*>(record)->corner[0].width = value;
        break;
      case kKindObstacle:
        static_cast<DbObs*>(record)->corner[0].x = value;
        if (const int net = existing(kKindNet)) static_cast<DbObs*>(record)->net = int16_t(net);
        break;
      case kKindText:
        static_cast<DbText*>(record)->height = value;
        break;
      case kKindColorRule:
        static_cast<DbColor*>(record)->value = uint32_t(value);
        break;
      case kKindReport:
        static_cast<DbReport*>(record)->shiftX = value;
        break;
      case kKindError:
        static_cast<DbError*>(record)->x = value;
        break;
      case kKindDcode:
        static_cast<DbDcode*>(record)->width = value;
        break;
    }
  }

  int newId(int kind) {
    int& id = newIds_[kind];
    // With 12 records in the table the first new id is 13 and the next 14, though neither is in
    // the table yet.
    id = std::max(id, lastId(kind)) + 1;
    return id;
  }

  void create() {
    constexpr int kNew[] = {kKindPadstack,   kKindFootprint, kKindComponent, kKindNet,
                            kKindConnection, kKindObstacle,  kKindText,      kKindColorRule,
                            kKindReport,     kKindError,     kKindDcode};
    const int kind = kNew[pick(0, std::size(kNew) - 1)];
    Scratch<DbSym> record;
    DbDefault(kind, record.get(), 0);
    const int component = existing(kKindComponent);
    switch (kind) {
      // In these three the name is the first 32-bit word. names_ is not reset between edits, so
      // each name is new.
      case kKindPadstack:
      case kKindFootprint:
      case kKindNet:
        *reinterpret_cast<int32_t*>(record.get()) =
            NameCreate(("X" + std::to_string(++names_)).c_str());
        break;
      case kKindComponent: {
        createPart();
        return;
      }
      case kKindConnection: {
        auto& connection = *reinterpret_cast<DbConn*>(record.get());
        const int other = existing(kKindComponent), net = existing(kKindNet);
        // A connection needs both parts and a net; lacking one, the step does nothing.
        if (!component || !other || !net) return;
        connection.fromComp = int16_t(component), connection.toComp = int16_t(other);
        connection.fromPin = 1, connection.toPin = 2, connection.net = int16_t(net);
        connection.cornerCount = 3;
        for (int i = 0; i < 3; ++i)
          connection.corner[i].width = 480, connection.corner[i].layer = 1;
        connection.corner[1].x = pick(0, 100000);
        break;
      }
      case kKindObstacle: {
        auto& obstacle = *reinterpret_cast<DbObs*>(record.get());
        obstacle.layer = 1, obstacle.cornerCount = 2, obstacle.corner[1].x = pick(1, 1000);
        // Owners are negated component ids; with no component this is 0.
        obstacle.owner = int16_t(-component);
        break;
      }
      case kKindText:
        reinterpret_cast<DbText*>(record.get())->owner = int16_t(-component);
        break;
      case kKindError: {
        auto& marker = *reinterpret_cast<DbError*>(record.get());
        marker.type = 1, marker.x = pick(0, 5), marker.kind1 = kKindObstacle, marker.object1 = 1;
        break;
      }
      case kKindDcode:
        reinterpret_cast<DbDcode*>(record.get())->number = int16_t(10 + ++names_);
        break;
    }
    put(kind, newId(kind), record.get(), kAltCreated);
  }

  /// A component on a footprint of its own, connected and labelled, all in this edit.
  void createPart() {
    const int net = existing(kKindNet), original = existing(kKindFootprint);
    // Both ids are fixed first, since the component names the footprint while both are still
    // pending.
    const int footprint = newId(kKindFootprint), id = newId(kKindComponent);
    const std::string name = "P" + std::to_string(++names_);
    ScratchSym shape;
    DbDefault(kKindFootprint, shape.get(), 0);
    shape->name = NameCreate(name.c_str());
    shape->original = int16_t(original);
    shape->padCount = 2;
    shape->pad[1].padstack = shape->pad[2].padstack = 1;
    shape->pad[2].x = 500;
    put(kKindFootprint, footprint, shape.get(), kAltCreated);
    DbComp component{};
    component.name = NameCreate(name.c_str());
    component.footprint = int16_t(footprint);
    component.x = pick(0, 100000);
    component.cluster = int16_t(existing(kKindComponent));
    put(kKindComponent, id, &component, kAltCreated);
    if (net == 0) return;
    ScratchConn connection;
    DbDefault(kKindConnection, connection.get(), 0);
    connection->fromComp = connection->toComp = int16_t(id);
    connection->fromPin = 1, connection->toPin = 2, connection->net = int16_t(net);
    connection->cornerCount = 2;
    put(kKindConnection, newId(kKindConnection), connection.get(), kAltCreated);
    DbAttr attribute{};
    attribute.key = kAttrPartField, attribute.majorKind = kKindComponent;
    attribute.majorId = int16_t(id), attribute.minorId = 1, attribute.value = 5;
    put(kKindAttribute, 1000 + id * 4 + 1, &attribute);
  }

  void erase() {
    constexpr int kGoing[] = {kKindFootprint, kKindComponent, kKindNet,    kKindConnection,
                              kKindObstacle,  kKindText,      kKindReport, kKindError,
                              kKindDcode,     kKindColorRule};
    const int kind = kGoing[pick(0, std::size(kGoing) - 1)];
    const int id = existing(kind);
    if (id == 0) return;
    Scratch<DbSym> record;
    AltGet(kind, id, record.get());
    // Only this record is marked. What refers to it, such as a connection to a deleted component,
    // is not touched here.
    put(kind, id, record.get(), kAltDeleted);
  }

  std::mt19937 random_;
  std::array<int, 32> newIds_{};
  int names_ = 0;
};

class RandomEdits : public testing::TestWithParam<unsigned> {};

TEST_P(RandomEdits, AreUndoneAndRedone) {
  Board board;
  for (int i = 0; i < 12; ++i) {
    board.component(("U" + std::to_string(i)).c_str(), {i * 5000, 0}).pad({0, 0}).pad({100, 0});
  }
  for (int i = 1; i < 12; ++i) board.connect({i, 1}, {i + 1, 2}, i % 2 ? "A" : "B");
  giveUids();
  Editor editor(GetParam());
  for (int round = 0; round < 60; ++round) {
    const auto before = content();
    editor.edit();
    const auto after = content();
    ASSERT_EQ(AltUndo(0), 1);
    // Kept only if the undo has put something; an empty level is popped with 0.
    AltPop(AltGetMax() > 0);
    ASSERT_EQ(difference(before, content()), "") << "undo of " << round;
    // Every fourth round stays undone, so the next edit starts from an undone board; the others
    // are redone by a second undo.
    if (round % 4 == 3) continue;
    ASSERT_EQ(AltUndo(0), 1);
    AltPop(AltGetMax() > 0);
    ASSERT_EQ(difference(after, content()), "") << "redo of " << round;
  }
}

INSTANTIATE_TEST_SUITE_P(Seeds, RandomEdits, testing::Range(1u, 9u));

}  // namespace
