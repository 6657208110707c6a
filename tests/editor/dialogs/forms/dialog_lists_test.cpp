/*
 * Runs the functions that fill combo boxes inside a scripted dialog and compares the values behind
 * the entries with what a small board holds. `valuesOf` opens a dialog with a single drop-down
 * list, lets the given function fill it when the dialog starts, then chooses the entries one after
 * another and reads their values back. The fixture puts `script::begin` and `script::end` around
 * each test. The colour test needs no list: it asks for a colour once without a scripted answer
 * and once with one.
 */
#include "editor/dialogs/forms/dialog_lists.h"

#include <gtest/gtest.h>

#include "platform/script.h"
#include "support/board.h"
#include "support/copper.h"
#include "zibdb.h"

namespace script = platform::script;

namespace {

constexpr int kList = 21541;

std::vector<int> valuesSeen;

/// The values that `fill` gives a combo box, in its order.
template <class Fill>
std::vector<int> valuesOf(Fill fill) {
  // The callback captures nothing, so it reaches `fill` through this static pointer, which must
  // hold until `UDRun` returns.
  static Fill* filling;
  filling = &fill;
  valuesSeen.clear();
  UDCreate(
      [](int reason) {
        if (reason != ud::kStart) return 1;
        (*filling)();
        char name[256];
        for (int i = 1; i <= UDGetListCount(kList); ++i) {
          UDGetListString(kList, i, name, sizeof name);
          UDSetEntry(kList, name);
          valuesSeen.push_back(UDGetComboValue(kList));
        }
        return 1;
      },
      32831, nullptr);
  UDAddCombo(ud::kDropDownList, kList, "List", 20, 5, ud::kNewRow, 1);
  UDRun();
  return valuesSeen;
}

class DialogLists : public testing::Test {
 protected:
  DialogLists() { script::begin(); }
  ~DialogLists() override { script::end(); }
};

}  // namespace

TEST_F(DialogLists, OfferTheLayersAndNetsOfTheBoard) {
  Board board;
  const dbView header = boardHeader();
  std::vector<int> layers;
  for (int layer = 0; layer <= header.layerCount; ++layer) layers.push_back(layer);
  EXPECT_EQ(valuesOf([] { UDFillLayers(kList, 1); }), layers);
  // With 1 the list begins with layer 0, with 0 it begins with layer 1.
  layers.erase(layers.begin());
  EXPECT_EQ(valuesOf([] { UDFillLayers(kList, 0); }), layers);

  const std::vector<int> nets = {board.net("GND"), board.net("VCC")};
  EXPECT_EQ(valuesOf([] { UDFillNets(kList); }), nets);
}

TEST_F(DialogLists, TellTestPointsFromOtherPadstacks) {
  enum { kVia = 1, kTestPoint, kUndefined };
  CreateDatabase("vias");
  changeHeader([&](dbView& header) { header.viaPadstackCount = kUndefined; });
  DbInit();
  for (int id = kVia; id <= kUndefined; ++id) {
    definePadstack(id, id == kUndefined ? 0 : 10);
    DbThru padstack;
    ThruGet(id, &padstack);
    padstack.name = NameCreate(("P" + std::to_string(id)).c_str());
    padstack.flags = id == kTestPoint ? kPadstackTestPoint : 0;
    ThruPut(id, &padstack);
  }
  // The second argument works as bits: 1 asks for vias, 2 for test points and 3 for both. The
  // padstack of size 0 appears in none of the lists.
  EXPECT_EQ(valuesOf([] { UDFillPadstacks(kList, 1); }), std::vector<int>{kVia});
  EXPECT_EQ(valuesOf([] { UDFillPadstacks(kList, 2); }), std::vector<int>{kTestPoint});
  EXPECT_EQ(valuesOf([] { UDFillPadstacks(kList, 3); }), (std::vector<int>{kVia, kTestPoint}));
}

TEST_F(DialogLists, KeepTheColourWhenNoneIsChosen) {
  uint32_t color = 0x112233, custom[16] = {};
  EXPECT_EQ(UDColor(&color, custom), 0);
  EXPECT_EQ(color, 0x112233u);
  script::colour(0xFF0000);
  EXPECT_EQ(UDColor(&color, custom), 1);
  EXPECT_EQ(color, 0xFF0000u);
}
