/*
 * Checks RecordTable against a plain vector that goes through the same random steps, and checks
 * that stored records keep their addresses. After each step a search by name must give the same id
 * in both. The table keeps its count in the header field it is given, so a board has to be open.
 */
#include "zibdb/core/database/record_table.h"

#include <gtest/gtest.h>

#include <random>

#include "support/board.h"

namespace {

/// What a table holds, kept the plain way.
struct Model {
  struct Item {
    int name, value;
  };
  // One empty item at 0, so that an index equals an id and 0 can mean not found.
  std::vector<Item> items{{}};

  int find(int name, int after) const {
    for (int id = after + 1; id < int(items.size()); ++id) {
      if (items[id].name == name) return id;
    }
    return 0;
  }
};

TEST(RecordTable, FindsAndMovesAsAPlainListDoes) {
  Board board;
  // A fixed seed, so a failure comes back at the same step.
  std::mt19937 random(1);
  const auto below = [&](int n) { return int(random() % n); };
  for (const Gap gap : {Gap::kCloseUp, Gap::kFillWithLast}) {
    RecordTable<DbNet> table(&dbView::netCount);
    Model model;
    int made = 0;
    for (int step = 0; step < 3000; ++step) {
      const int count = table.count();
      const int act = below(10);
      DbNet net{};
      net.name = 1 + below(20);
      // A number that is not used twice in a run tells records of the same name apart.
      net.minWidth = ++made;
      if (act < 4 || count == 0) {
        table.store(table.append(), net);
        model.items.push_back({net.name, net.minWidth});
      } else if (act < 6) {
        const int id = 1 + below(count);
        table.store(id, net);
        model.items[id] = {net.name, net.minWidth};
      } else if (act < 7) {
        std::vector<int> ids;
        // Gives one to four ids, and the same id may come up twice.
        for (int i = below(4); i >= 0; --i) ids.push_back(1 + below(count));
        const IdMap map = table.remove(ids, gap);
        std::vector<Model::Item> left(map.newCount + 1);
        for (int id = 1; id <= map.oldCount; ++id) {
          const bool deleted = std::find(ids.begin(), ids.end(), id) != ids.end();
          ASSERT_EQ(map.deleted(id), deleted);
          // The model takes the new places from the map, so it needs no rule for either way of
          // closing gaps. Whether the table followed its own map shows in the searches and the
          // final comparison.
          if (!deleted) left[map.live(id)] = model.items[id];
        }
        model.items = left;
      }
      const int name = 1 + below(20), after = below(5);
      ASSERT_EQ(table.find(Key::kName, name, after), model.find(name, after));
    }
    ASSERT_EQ(table.count() + 1, int(model.items.size()));
    for (int id = 1; id <= table.count(); ++id) {
      EXPECT_EQ(table.at(id)->minWidth, model.items[id].value);
    }
    // Both runs count in netCount, so the second would not start at 0 without this.
    table.clear();
  }
}

TEST(RecordTable, StoredRecordsStayWhereTheyAre) {
  Board board;
  std::vector<DbNet*> places;
  for (int i = 0; i < 1000; ++i) {
    board.net(("N" + std::to_string(i)).c_str());
    places.push_back(NetGetPtr(i + 1));
  }
  for (int i = 0; i < 1000; ++i) EXPECT_EQ(NetGetPtr(i + 1), places[i]);
  NetDelete(1);
  // Deleting changes which id leads to a record, but not where it lies: the former second net is
  // now 1, at its old address.
  EXPECT_EQ(NetGetPtr(1), places[1]);
}

}  // namespace
