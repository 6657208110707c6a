// Somebody gets a part of the board, and it comes back by File > Load settings.
#include "editor/sheets/sheet.h"
#include "support/person.h"
#include "support/stored_board.h"

using namespace person;

namespace {

void deleteAllBut(const std::set<std::string>& parts) {
  choose(kComponentSheet);
  std::vector<Row> rows;
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    const DbComp& part = *CompGetPtr(id);
    if (!part.freeVia && !parts.contains(NameStr(part.name))) rows.push_back({id});
  }
  selectRows(rows, -1), choose(cmd::kDelete);
  platform::sendMessage(activeWindow(), platform::WM_CLOSE), rest();
}

}  // namespace

TEST_F(AtTheDemo, GetsAPartBackThatLeavesTheRestAlone) {
  choose(cmd::kSave);
  const StoredBoard before;
  const auto pins = pinsInNets();
  script::files({here("part.ZIB")}), choose(cmd::kSaveAs);
  deleteAllBut({"U2", "C6", "C7", "R2", "D2"});
  choose(cmd::kSave);
  script::files({here("b.ZIB")}), choose(cmd::kOpen);
  for (int time = 1; time <= 2; ++time) {
    script::answer(platform::Answer::No), script::files({here("part.ZIB")});
    choose(cmd::kLoadOther);
    EXPECT_EQ(pinsInNets(), pins);
    EXPECT_EQ(StoredBoard().changesSince(before), "");
  }
}
