// One board after another.
#include "editor/sheets/sheet.h"
#include "support/hasty.h"
#include "support/person.h"

using namespace person;

TEST_F(AtTheDemo, IsOpenedAfterABoardWithMoreLayers) {
  // The copy is made before the layer is added, so "other.ZIB" keeps the old count while the open
  // board gets one more.
  std::filesystem::copy_file("b.ZIB", "other.ZIB");
  const int layers = boardHeader().layerCount;
  choose(kLayerSheet), selectRows({{LevFind("BOTTOM")}}, -1), choose(cmd::kNewItem);
  ASSERT_EQ(boardHeader().layerCount, layers + 1);
  choose(cmd::kSave);
  // kFirstLayer + n chooses layer n. The number chosen here is one that "other.ZIB" does not have,
  // so opening it must not leave Ui->layer past the last layer.
  choose(kDesignWindow), choose(cmd::kFirstLayer + layers + 1);
  ASSERT_EQ(Ui->layer, layers + 1);
  script::files({here("other.ZIB")}), choose(cmd::kOpen);
  EXPECT_EQ(boardHeader().layerCount, layers);
  EXPECT_EQ(Ui->layer, 1);

  // This leaves layer 1 first; otherwise the 1 expected after kNew could be a leftover from the
  // opening above.
  choose(cmd::kFirstLayer + LevFind("SSTOP"));
  script::files({platform::installationFolder() + "/two_layers.tpl"}), choose(cmd::kNew);
  EXPECT_EQ(Ui->layer, 1) << "a new board begins there, too";
}

// The folder has the board "amp.ZIB" and its next netlist.
TEST(NewBoard, AsksBeforeItReplacesTheOneWhoseNameItGets) {
  setenv("QT_QPA_PLATFORM", "minimal", 1);
  saveBoard("amp.ZIB"), saveBoard("amp.znl", 2);
  const std::string before = contentOf("amp.ZIB");
  startEditor("amp.ZIB");
  script::end();  // the dialogs are the toolkit's own
  const Hasty person({platform::installationFolder() + "/two_layers.tpl", here("amp.znl"), ""});
  send(cmd::kNew);
  EXPECT_EQ(person.questions, 1);
  EXPECT_TRUE(contentOf("amp.ZIB") == before);
}

TEST(Board, WithoutAnEndingGivesTheNextOneItsOwn) {
  setenv("QT_QPA_PLATFORM", "minimal", 1);
  saveBoard("lights v1.1");
  // The inner quotes keep the name with its blank one argument. The ".1" must not pass for a file
  // ending: "lights v1.2" has to become "lights v1.2.ZIB".
  startEditor("\"lights v1.1\"");
  script::end();
  const Hasty person({"lights v1.2"});
  send(cmd::kSaveAs);
  EXPECT_TRUE(std::filesystem::exists("lights v1.2.ZIB"));
}
