// A part is picked for the router by a click on its pad, whatever the grid.
#include "editor/edits/edited_connections.h"
#include "editor/shell/commands.h"
#include "support/person.h"
#include "zibdb/corners.h"

using namespace person;

namespace {

using PickedComponent = AtTheDemo;

std::vector<int> routed() {
  std::vector<int> ids;
  for (int id = 1; id <= boardHeader().connectionCount; ++id)
    if (hasTrack(*ConnGetPtr(id))) ids.push_back(id);
  return ids;
}

TEST_F(PickedComponent, IsTheOneWhosePadIsClicked) {
  choose(cmd::kAutoRouteBoard);
  const std::vector<int> before = routed();
  std::set<int> parts;
  for (const int id : before) parts.insert(ConnGetPtr(id)->fromComp);
  for (const int part : parts) {
    if (part == 0 || FrViaIsFreeVia(part, 0)) continue;
    const std::string name = NameStr(CompGetPtr(part)->name);
    const auto isItsOwn = [&](int id) {
      return ConnGetPtr(id)->fromComp == part || ConnGetPtr(id)->toComp == part;
    };
    const DbConn& track = *ConnGetPtr(*std::ranges::find_if(before, isItsOwn));
    choose(cmd::kAutoUnrouteComponent);
    click(inMils(placeOf(track.fromComp == part ? fromPin(track) : toPin(track))));
    const std::vector<int> after = routed();
    EXPECT_LT(after.size(), before.size()) << name;
    for (const int id : before) {
      EXPECT_TRUE(isItsOwn(id) || std::ranges::count(after, id)) << name;
    }
    choose(cmd::kUndo);
    ASSERT_EQ(routed(), before) << name;
  }
}

}  // namespace
