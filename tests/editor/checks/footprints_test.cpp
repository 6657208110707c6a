// Each shipped footprint once on a board from each template.
#include "editor/shell/commands.h"
#include "support/person.h"
#include "zibdb/own_footprints.h"
#include "zibdb/scratch.h"

using namespace person;

namespace {

// Reads the footprint names from the shipped library, then places one part of each on a board made
// from a template and runs the design check, which must find no errors. The names are collected
// first, using the same board data that the editor later fills, so that data is released before
// the editor starts.
std::vector<std::string> footprintsIn(const std::string& library) {
  std::vector<std::string> names;
  DbLoadFpNames(library.c_str());
  for (int id = 1; id <= boardHeader().footprintCount; ++id) {
    const ScratchSym head;
    SymGetHeader(id, head.get());
    // The name is copied into a string, as the list must outlive the database that is destroyed
    // below.
    names.emplace_back(NameStr(head->name));
  }
  DbDestroy();
  return names;
}

class ShippedFootprints : public testing::TestWithParam<const char*> {};
INSTANTIATE_TEST_SUITE_P(, ShippedFootprints,
                         testing::Values("two_layers", "four_layers", "two_layers_mm",
                                         "four_layers_mm"),
                         [](const auto& made) { return std::string(made.param); });

TEST_P(ShippedFootprints, KeepTheDistancesOfTheTemplate) {
  const std::string data = platform::installationFolder() + "/", library = data + "footprints.llb";
  const std::vector<std::string> names = footprintsIn(library);
  ASSERT_GT(names.size(), 40u);
  std::filesystem::copy(data + GetParam() + ".tpl", "b.ZIB");
  startEditor("b");
  for (int i = 0; i < int(names.size()); ++i) {
    const int id = CompCreate();
    DbComp part;
    DbDefault(kKindComponent, &part, id);
    part.footprint = int16_t(DbLoadSym(names[i].c_str(), library.c_str()));
    // Parts stand in rows of seven: number 9 goes to column 2 of row 1, at (5000, 2000).
    const Point place = onBoard({2500 * (i % 7), 2000 * (i / 7)});
    part.x = place.x, part.y = place.y;
    CompPut(id, &part);
  }
  completeParts();
  script::dialog(kOk), choose(cmd::kCheckDesign);
  EXPECT_EQ(lastBox(), "Verify Board Design: No errors found.");
  script::end();
}

}  // namespace
