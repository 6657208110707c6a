/*
 * Draws boxes with the obstacle tool in the demo editor and checks which kind and layer the new
 * obstacle takes over from what was drawn or chosen before it. The checks find a new obstacle
 * through the board header's count, so they rely on new records getting the highest number.
 * Answers to dialogs are queued before the command that opens them, and within a test each box
 * depends on the ones before it.
 */
#include "support/person.h"
#include "zibdb/corners.h"

using namespace person;

namespace {

class NewObstacles : public ByHandAtTheDemo {
 protected:
  static void addPart(const std::string& name, Point at) {
    script::dialog(set(kReference, name) + set(kFootprint, "DIP8") + kOk);
    choose(cmd::kPickComponents), pointAt(at), press(platform::VK_INSERT), click(at);
    // A fatal assertion leaves only this helper, so the calling test runs on after it.
    ASSERT_NE(CompFind(name.c_str()), 0) << lastBox();
  }
  static int kindOfBox(Point from, Point to) {
    // Escape ends the drawing first, so the record read next is the finished box and not one in
    // progress.
    drawBox(from, to), press(platform::VK_ESCAPE);
    return ObsGetPtr(boardHeader().obstacleCount)->kind;
  }
};

TEST_F(NewObstacles, AreNotLikeThoseThatComeWithAPart) {
  script::files({platform::installationFolder() + "/two_layers.tpl"});
  choose(cmd::kNew);
  // A part is put down right before each box, so a box that copied the latest obstacle would take
  // after the part's. The first box is the board's outline, the second a track.
  addPart("U1", {500, 500});
  EXPECT_EQ(kindOfBox({0, 0}, {2000, 1500}), kObsBoardOutline);
  addPart("U2", {1000, 500});
  EXPECT_EQ(kindOfBox({1400, 200}, {1800, 600}), kObsTrack);
}

TEST_F(NewObstacles, KeepPartsOutOnAllLayersAsTheOneBeforeDoes) {
  choose(kObstacleTool), choose(cmd::kFirstLayer + 1);
  drawBox({500, 500}, {800, 800}), press(platform::VK_ESCAPE);
  changeObstacleAt({500, 650}, set(kObstacleKind, "Height keep-out"));
  // The box was drawn with another layer chosen, yet the new kind puts it on layer 0, and the next
  // box must follow it there.
  ASSERT_EQ(ObsGetPtr(boardHeader().obstacleCount)->layer, 0);
  EXPECT_EQ(kindOfBox({1000, 500}, {1300, 800}), kObsComponentKeepOut);
  EXPECT_EQ(ObsGetPtr(boardHeader().obstacleCount)->layer, 0);
}

TEST_F(NewObstacles, KeepTracksOutOfAllLayersOnceThePersonHasChosenTheGlobalOne) {
  choose(kObstacleTool), press('2');
  click({1500, 0}), press(platform::VK_ESCAPE);
  EXPECT_EQ(Ui->layer, 2) << "the board's outline lies on all layers, and chooses none";
  press('0');
  // The undo at the end of each round takes the box away again, so in the second round layer 0 has
  // to come from the person's choice and not from the last record.
  for (const int x : {500, 1000}) {
    EXPECT_EQ(kindOfBox({x, 500}, {x + 300, 800}), kObsRouteKeepOut);
    EXPECT_EQ(ObsGetPtr(boardHeader().obstacleCount)->layer, 0);
    choose(cmd::kUndo);
  }
  choose(kDimensionTool), click({500, 500}), click({1000, 500});
  EXPECT_EQ(ObsGetPtr(boardHeader().obstacleCount)->layer, 2) << "a dimension is copper";
}

TEST_F(NewObstacles, StayTheLineThatIsDrawnAfterAClosedShape) {
  drawBox({500, 500}, {800, 800}), press(platform::VK_ESCAPE);
  changeObstacleAt({500, 650}, set(kObstacleKind, "Placement outline"));
  const std::vector<Point> corners{{1000, 500}, {1000, 800}, {1300, 800}};
  // Neither two nor three clicks may gain a closing corner, although the obstacle before them is a
  // closed box: three clicks must give three corners.
  for (const size_t count : {2, 3}) {
    const int before = boardHeader().obstacleCount;
    choose(cmd::kNewObstacle);
    for (size_t i = 0; i < count; ++i) click(corners[i]);
    script::dialog(set(kObstacleKind, "Drawing") + kOk);
    press(platform::VK_RETURN), press(platform::VK_ESCAPE);
    ASSERT_EQ(boardHeader().obstacleCount, before + 1);
    const DbObs& line = *ObsGetPtr(before + 1);
    // The dialog asks for "Drawing", but the line ends as the same component outline kind as the
    // shape before it.
    EXPECT_EQ(line.kind, kObsComponentOutline);
    ASSERT_EQ(line.cornerCount, count);
    for (size_t i = 0; i < count; ++i) EXPECT_EQ(inMils(placeOf(line.corner[i])), corners[i]);
    choose(cmd::kUndo);  // the shape is the model again
  }
}

TEST_F(NewObstacles, AreDrawnInPlaceOfAFanOut) {
  choose(cmd::kPlaceMode), choose(cmd::kAutoFanoutComponent);
  const int before = boardHeader().obstacleCount;
  drawBox({500, 500}, {800, 800}), press(platform::VK_ESCAPE);
  EXPECT_EQ(boardHeader().obstacleCount, before + 1);
}

}  // namespace
