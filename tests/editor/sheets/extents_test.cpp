// Whatever the sheets change of padstacks and layers, the board is stored with the extents that it
// has when it is opened again.
#include "editor/sheets/sheet.h"
#include "support/person.h"

using namespace person;

namespace {

class ExtentsAfterAnEdit : public AtTheDemo {
 protected:
  template <class Record>
  static std::array<int, 4> boxOf(const Record& r) {
    return {r.xMin, r.yMin, r.xMax, r.yMax};
  }

  // Components are keyed by name and connections by id, so a mismatch names the record it
  // concerns.
  static std::map<std::string, std::array<int, 4>> extents() {
    std::map<std::string, std::array<int, 4>> all;
    for (int id = 1; id <= boardHeader().connectionCount; ++id)
      all["connection " + std::to_string(id)] = boxOf(*ConnGetPtr(id));
    for (int id = 1; id <= boardHeader().componentCount; ++id)
      all[NameStr(CompGetPtr(id)->name)] = boxOf(*CompGetPtr(id));
    return all;
  }

  // Notes the extents that the board holds, saves it, loads the file as a second database and
  // compares the two. The copy is dropped and the board made active again before the comparison,
  // since inSheet goes on to call Undo on the board.
  static void expectTrueExtents(const std::string& after) {
    const auto stored = extents();
    ASSERT_EQ(DbSave("saved", 0), 1);
    const int board = GetActiveDatabase();
    ASSERT_EQ(DbLoad("saved", kLoadAll), 1);
    // Works the extents out anew while the loaded copy is active, so the comparison does not rest
    // on boxes read from the file.
    DbCalcMinMax();
    const auto opened = extents();
    DeleteActiveDatabase();
    SetActiveDatabase(board);
    ASSERT_EQ(stored.size(), opened.size());
    for (const auto& [name, box] : opened) EXPECT_EQ(stored.at(name), box) << name << after;
  }

  // Checks the board after the command and again after its Undo. Taking the edit back also lets
  // the next case start from the same board, with the ids looked up beforehand still valid.
  static void inSheet(int sheet, int id, int column, int command, const std::string& steps) {
    choose(sheet), selectRows({{id, column}}, -1);
    script::dialog(steps), choose(command);
    expectTrueExtents(" after " + std::to_string(sheet) + " " + std::to_string(command) + steps);
    choose(cmd::kUndo);
    expectTrueExtents(" after its Undo");
  }
};

TEST_F(ExtentsAfterAnEdit, AreThoseOfTheBoardThatIsOpenedAgain) {
  expectTrueExtents(" at first");
  const int power = LevFind("POWER");
  const int ofPart = CompGetPinPadstack(CompFind("R2"), 1);
  inSheet(kLayerSheet, power, kWholeRecord, cmd::kProperties, "click 57232, " + kOk);
  inSheet(kPadstackSheet, 1, 1, cmd::kProperties, "click 56911, set 56925 90, " + kOk);
  inSheet(kPadstackSheet, ofPart, 1, cmd::kProperties, "set 56925 200, set 56921 200, " + kOk);
  inSheet(kLayerSheet, 1, kWholeRecord, cmd::kNewItem, kOk);
  inSheet(kLayerSheet, 1, kWholeRecord, cmd::kDelete, kOk);
}

}  // namespace
