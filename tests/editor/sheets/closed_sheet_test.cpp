// A sheet that is closed becomes an icon, and the keys are the board's again.
#include "editor/sheets/sheet.h"
#include "support/person.h"

using namespace person;

TEST_F(AtTheDemo, UndoesTheEditOfASheetThatWasClosed) {
  constexpr int kMinWidth = 57571;
  choose(kNetSheet), selectRows({{1}}, -1);
  const int before = NetGetPtr(1)->minWidth;
  script::dialog(set(kMinWidth, "2") + kOk), choose(cmd::kProperties);
  ASSERT_NE(NetGetPtr(1)->minWidth, before);
  platform::sendMessage(activeWindow(), platform::WM_CLOSE), rest();
  press('U');
  EXPECT_EQ(NetGetPtr(1)->minWidth, before);
}
