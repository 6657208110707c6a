// File > Load settings with a whole board, and what the person is told of it.
#include "support/person.h"
#include "support/stored_board.h"

using namespace person;

namespace {

void merge(const char* file, platform::Answer copies = platform::Answer::No) {
  script::answer(copies), script::files({here(file)});
  choose(cmd::kLoadOther);
}

}  // namespace

TEST_F(AtTheDemo, LoadsNothingWhenTheQuestionIsClosed) {
  std::filesystem::copy_file("b.ZIB", "copy.ZIB");
  const StoredBoard before;
  drawBox({500, 2600}, {700, 2700}), press(platform::VK_ESCAPE);
  const StoredBoard drawn;
  ASSERT_NE(drawn.changesSince(before), "");
  merge("copy.ZIB", platform::Answer::Cancel);
  EXPECT_EQ(StoredBoard().changesSince(drawn), "");
  choose(cmd::kUndo);
  EXPECT_EQ(StoredBoard().changesSince(before), "");
}
