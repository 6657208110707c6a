// A part is picked for the router by a click on its pad, whatever the grid, and wherever the
// routing window lies.
#include "editor/edits/edited_connections.h"
#include "editor/router/router.h"
#include "editor/shell/commands.h"
#include "messages/router.h"
#include "support/person.h"
#include "zibdb/corners.h"

using namespace person;

namespace {

class PickedComponent : public AtTheDemo {
 protected:
  /// The routing window, which stands in the middle of the view, gets so many squares of the grid.
  static void sizeWindow(int squares) {
    DbSf strategy;
    SfGet(&strategy);
    strategy.mapWidth = strategy.mapHeight = int16_t(squares);
    SfPut(&strategy);
  }
};

bool isAt(int part, int id) {
  return ConnGetPtr(id)->fromComp == part || ConnGetPtr(id)->toComp == part;
}

std::vector<int> routed() {
  std::vector<int> ids;
  for (int id = 1; id <= boardHeader().connectionCount; ++id)
    if (hasTrack(*ConnGetPtr(id))) ids.push_back(id);
  return ids;
}

TEST_F(PickedComponent, IsTheOneWhosePadIsClickedAndLosesAllItsTracks) {
  choose(cmd::kAutoRouteBoard);
  sizeWindow(60);
  const std::vector<int> before = routed();
  std::set<int> parts;
  for (const int id : before) parts.insert(ConnGetPtr(id)->fromComp);
  for (const int part : parts) {
    if (part == 0 || FrViaIsFreeVia(part, 0)) continue;
    const std::string name = NameStr(CompGetPtr(part)->name);
    std::vector<int> others;
    std::ranges::copy_if(before, std::back_inserter(others),
                         [=](int id) { return !isAt(part, id); });
    const DbConn& track =
        *ConnGetPtr(*std::ranges::find_if(before, [=](int id) { return isAt(part, id); }));
    choose(cmd::kAutoUnrouteComponent);
    click(inMils(placeOf(track.fromComp == part ? fromPin(track) : toPin(track))));
    EXPECT_EQ(routed(), others) << name;
    choose(cmd::kUndo);
    ASSERT_EQ(routed(), before) << name;
  }
}

TEST_F(PickedComponent, IsRoutedOnceTheViewHasBroughtTheRoutingWindowThere) {
  sizeWindow(60);
  const size_t before = routed().size();
  const Point pin{1400, 380};  // of J3, with open connections
  pointAt({500, 400}), press('C');
  choose(cmd::kAutoRouteComponent);
  click(pin), rest();
  EXPECT_EQ(std::string(Ui->block->status), LangStr(texts::router::kTextOutOfReach));
  EXPECT_EQ(routed().size(), before);
  press('C'), click(pin), rest();
  EXPECT_GT(routed().size(), before);
}

}  // namespace
