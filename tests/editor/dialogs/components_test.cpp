// Components, their footprints and free vias, through the components sheet.
#include "editor/checks/checks.h"
#include "editor/edits/component_edits.h"
#include "editor/edits/net_membership.h"
#include "editor/placer/parts/former_names.h"
#include "editor/reports/report_tables.h"
#include "messages/base.h"
#include "messages/dialogs.h"
#include "messages/edits.h"
#include "support/conflicts.h"
#include "support/parts.h"
#include "support/stored_board.h"
#include "tests/editor/dialogs/demo_dialogs.h"

namespace {

using edits::baseNameOf;

// Drives the components sheet by scripted dialogs and checks the board records that result. A test
// selects rows, queues the steps for the dialogs to come, sends the command and then looks at the
// last message box, single records or the difference from an earlier snapshot. The helpers here
// prepare what the demo board lacks: footprints with renamed pads, free vias and a pick from the
// library. Several tests end with an undo and an empty difference, which shows that the whole
// change was a single edit.
class Components : public DemoDialogs {
 protected:
  /// A footprint like that one, with other names for its pads, or fewer of them.
  static void addVariant(const char* name, const char* model, std::vector<const char*> pins) {
    // The model is copied into scratch memory and altered there, so its own record stays as it is.
    // Pads count from 1, hence pad[i + 1] for the first name. The list must not be longer than the
    // model's pads, since only those have a shape and place to copy; a shorter list cuts off the
    // last pads.
    const ScratchSym footprint;
    SymGet(SymFind(model), footprint.get());
    footprint->name = NameCreate(name);
    // The copy must not carry the identity of its model.
    footprint->uid = 0;
    footprint->padCount = int16_t(pins.size());
    for (size_t i = 0; i < pins.size(); ++i) footprint->pad[i + 1].pinName = NameCreate(pins[i]);
    SymPut(SymCreate(), footprint.get());
  }

  /// In the sheet: a new component that is given a via's footprint.
  static void addFreeVia(const std::string& steps) {
    // With a row selected the same command would copy that component, so the selection is emptied
    // first.
    selectComponents({});
    Ui->toolFlags = kFreeVia;
    run(cmd::kNewItem, steps);
  }

  /// The library's C0603 is picked in the browser; then the question is answered.
  static void pickFromLibrary(const std::string& answer, const std::string& then) {
    // Three dialogs are queued before the command that opens the first. The click opens the
    // browser from within the properties dialog, so the steps in "then" come last, after the
    // browser and the question have closed.
    script::dialog("click 57419, " + then);
    script::dialog("choose " + std::to_string(kLibraries) + " 2, set " + std::to_string(kNames) +
                   " C0603, click " + std::to_string(kBrowserOk));
    script::dialog(answer);
    command(cmd::kProperties);
  }
  static constexpr int kLibraries = 1000, kNames = 1001, kBrowserOk = 1;
};

TEST_F(Components, TheLastValueSurvivesSavingAndLoading) {
  // The same field is written three times, so the file must hold the last value and not one of the
  // two before it.
  for (const char* value : {"10K", "22K", "33K"}) {
    selectComponents({"U1"});
    properties(std::string("set 57417 ") + value + ", " + kOk);
  }
  ASSERT_EQ(DbSave("again.ZIB", 0), 1);
  // Loading makes the loaded board the active one, and part() reads from whichever is active. The
  // edited board's number is kept so that it can be made active again at the end.
  const int edited = GetActiveDatabase();
  ASSERT_EQ(DbLoadExtended("again.ZIB", 0), 1);
  EXPECT_STREQ(NameStr(part("U1").value), "33K");
  SetActiveDatabase(edited);
}

// Keyboards give the Greek letter or the ohm sign where old boards have the other letter.
TEST_F(Components, AreFoundByLettersThatLookTheSameAndTellWhatIsDrawnAsABox) {
  // The name is put straight into the record with the micro sign U+00B5, past the dialog, as an
  // old board would have it. The search is then typed with the Greek mu U+03BC and must find it
  // without a message.
  DbComp old = part("R2");
  old.name = NameCreate("R-\u00B5");
  CompPut(CompFind("R2"), &old);
  run(cmd::kFind, "set 57706 R-\u03BC, " + kOk + ", " + kCancel);
  EXPECT_EQ(lastBox(), "");

  selectComponents({"R-\u00B5"});
  // The ohm sign U+2126 is stored as the Greek omega U+03A9. The character U+62B5 is stored
  // unchanged, but the message names it.
  properties("set 57417 4\u2126\u62B5, " + kOk);
  EXPECT_STREQ(NameStr(part("R-\u00B5").value), "4\u03A9\u62B5");
  EXPECT_EQ(lastBox(), messageText(texts::shared::kDrawnAsBox, "\u62B5"));
}

// The values are written past the dialog because typing would not leave them so: a typed name such
// as r20 comes out as R20, which is what would happen to h1 if an untouched field were taken as
// typed. The extra unit in x would show a place that was rounded for display and read back. OK is
// tried on one part and on three together, where the fields have to stand for differing values.
TEST_F(Components, PlainOkLeavesOddTextsAndPlacesAlone) {
  DbComp odd = part("H1");
  odd.name = NameCreate("h1");
  odd.value = NameCreate("0");
  odd.partType = NameCreate("A B");
  odd.rotation = -630;
  odd.x += 1;
  CompPut(CompFind("H1"), &odd);
  selectComponents({"h1"});
  const auto before = board();
  properties(kOk);
  selectComponents({"h1", "U1", "R2"});
  properties(kOk);
  EXPECT_EQ(changesSince(before), "");
  EXPECT_EQ(lastBox(), "");
  // An OK without a change must not count as something the schematic has to be told.
  EXPECT_FALSE(boardHeader().flags & kBoardBackAnnotationDue);
}

// In each case a valid new value is entered along with the one wrong field. An empty difference
// therefore shows that the good field was not applied on its own before the bad one was refused.
// Cancel follows OK because the refusal leaves the dialog open.
TEST_F(Components, AWrongFieldIsNamedAndChangesNothing) {
  const struct {
    const char* step;
    int message;
  } cases[] = {{"set 57429 far", texts::component_fields::kNoX},
               {"set 57432 99999999", texts::component_fields::kNoY},
               {"set 57435 400", texts::component_dialog::kNoRotation},
               {"set 57441 NONE", texts::component_dialog::kNoSuchCluster},
               {"set 57408 u2", texts::component_dialog::kNameTaken}};
  selectComponents({"U1"});
  const auto before = board();
  for (const auto& one : cases) {
    selectComponents({"U1"});
    properties(std::string("set 57417 new, ") + one.step + ", " + kOk + ", " + kCancel);
    EXPECT_EQ(lastBox(), LangStr(one.message));
    EXPECT_EQ(changesSince(before), "") << one.step;
  }
}

// Name, place and the fixed mark are entered in one dialog, and the move still happens although
// the part is fixed by the same OK. Only the next move is refused. A single undo then has to bring
// back everything, the former name attribute and the footprint's name included.
TEST_F(Components, MoveAndRenameAreOneUndoAndFixedOnesStay) {
  selectComponents({"R2"});
  const auto before = board();
  properties("set 57408 r20, set 57429 1800, set 57447 1, " + kOk);
  // Typed places count from the board's datum, whereas the record holds absolute base units.
  EXPECT_EQ(part("R20").x, boardHeader().datumX + mils(1800));
  EXPECT_STREQ(NameStr(edits::headOf(part("R20").footprint).name), "C0603_R2_R20");
  DbAttr former;
  ASSERT_TRUE(AttrGet(kAttrFormerName, kKindComponent, CompFind("R20"), 0, &former));
  EXPECT_STREQ(NameStr(former.name), "R2");
  EXPECT_TRUE(allEndOnTheirPads());

  selectComponents({"R20"});
  properties("set 57429 1900, " + kOk + ", " + kCancel);
  EXPECT_EQ(lastBox(), "R20 is fixed and cannot move.");
  command(cmd::kUndo);
  EXPECT_EQ(changesSince(before), "");
}

TEST_F(Components, NetsFollowPinNamesToAnotherFootprintOnTheSameSide) {
  // The pads keep the places of C0603 and only their names change: in TURNED pad 1 is called 2 and
  // pad 2 is called 1, while HALF has lost its second pad.
  addVariant("TURNED", "C0603", {"2", "1"});
  addVariant("HALF", "C0603", {"1"});
  selectComponents({"R2"});
  command(cmd::kOppositeSide);
  selectComponents({"R2"});
  const auto before = board();
  // A Pin holds the pad's number in the footprint, not its name, so this place belongs to pad 1
  // whatever it is called later.
  const Point pin1 = placeOf(Pin{CompFind("R2"), 1});

  properties("set 57423 half, " + kOk + ", " + kCancel);
  EXPECT_EQ(lastBox(), "Footprint HALF has no pin 2, which is connected.");
  EXPECT_EQ(changesSince(before), "");

  selectComponents({"R2"});
  properties("set 57423 turned, " + kOk);
  EXPECT_EQ(footprintOf("R2"), "TURNED");
  // The net still holds the pin named 1, which is now pad 2. Pad 1 has not moved, as the check of
  // its place shows, so the tracks are what had to go over to the other pad.
  EXPECT_EQ(pinsOf("Q1"), (std::set<std::string>{"R2.1", "U3.15"}));
  EXPECT_EQ(edits::compPadPinName(CompFind("R2"), 1), "2");
  EXPECT_EQ(placeOf(Pin{CompFind("R2"), 1}), pin1);
  EXPECT_TRUE(part("R2").flags & kCompBottom);
  EXPECT_TRUE(allEndOnTheirPads());

  selectComponents({"R2"});  // the former one is listed now
  run(cmd::kChangeFootprint, "see 64491, click 64491, " + kOk);
  EXPECT_EQ(footprintOf("R2"), "C0603");
  EXPECT_EQ(pinsOf("L1"), (std::set<std::string>{"D2.2", "R2.2"}));
  EXPECT_TRUE(allEndOnTheirPads());
}

// Such an attribute refers to its pin by the pad's number. When TURNED gives the name 1 to pad 2,
// an attribute left at number 1 would speak of the wrong pin. The report goes by names, so it has
// to read the same before and after.
TEST_F(Components, WhatIsNotedOfPinsFollowsThemToAnotherFootprint) {
  addVariant("TURNED", "C0603", {"2", "1"});
  const int r2 = CompFind("R2"), c5 = CompFind("C5");  // their first pins are swapped
  // Both attributes are read into the list before the loop writes the first, otherwise the second
  // read could find a record that has already been exchanged.
  for (DbAttr first : {formerName(r2, 1), formerName(c5, 1)}) {
    // The attribute that holds R2's name goes to C5 and the other one to R2, each at pad 1.
    first.majorId = int16_t(first.name == CompGetPtr(r2)->name ? c5 : r2), first.minorId = 1;
    AttrPut(&first);
  }
  const ReportRows before = renamings();
  ASSERT_EQ(before.size(), 2u);
  selectComponents({"R2", "C5"});
  properties("set 57423 TURNED, " + kOk);
  ASSERT_EQ(footprintOf("R2") + footprintOf("C5"), "TURNEDTURNED");
  EXPECT_EQ(renamings(), before);
}

// It tells by their places in the footprint's list which pins may be swapped.
TEST_F(Components, APackageGoesWhenTheNewFootprintHasItsPinsInAnotherOrder) {
  addVariant("ALIKE", "C0603", {"1", "2"});
  addVariant("TURNED", "C0603", {"2", "1"});
  givePackage({CompFind("R2")}, 2);
  const auto change = [](const std::string& footprint) {
    selectComponents({"R2"});
    properties("set 57423 " + footprint + ", " + kOk);
  };
  // ALIKE has the same names in the same order, so the package stays and no box appears. TURNED
  // has the same names in reverse, so the package goes and the person is told.
  change("ALIKE");
  EXPECT_NE(part("R2").package, 0);
  EXPECT_TRUE(script::boxes().empty());
  change("TURNED");
  EXPECT_EQ(footprintOf("R2"), "TURNED");
  EXPECT_EQ(part("R2").package, 0);
  EXPECT_EQ(lastBox(), LangStr(texts::edits::kOtherOrder));
  command(cmd::kUndo);
  EXPECT_NE(part("R2").package, 0);
}

TEST_F(Components, AReplacementFromALibraryIsHeldInTheEdit) {
  const ScratchSym own;
  SymGet(SymFind("C0603"), own.get());
  // The board's C0603 gets an insertion point of 777 that the library's does not have, so this one
  // number tells which of the two the board holds. The former value is kept for comparison.
  const int insertion = std::exchange(own->insertX, 777);
  SymPut(SymFind("C0603"), own.get());
  // This reads into the same scratch record as above, so what was in it is overwritten by each
  // call.
  const auto insertionOf = [&](int footprint) {
    return SymGet(footprint, own.get()), own->insertX;
  };
  selectComponents({"R2"});
  const auto before = board();
  const int footprints = recordCount(kKindFootprint), obstacles = recordCount(kKindObstacle);

  // The replacement was agreed to but the properties dialog is cancelled: the board must still
  // have its own C0603.
  pickFromLibrary(kOk, kCancel);
  EXPECT_EQ(changesSince(before), "");
  EXPECT_EQ(insertionOf(SymFind("C0603")), 777);

  selectComponents({"R2"});
  // The browsed footprint is dropped as a whole when another name is typed over it, so the 777
  // stays although the dialog ends with OK.
  pickFromLibrary(kOk, "set 57423 LED0805, " + kOk);  // what is typed afterwards holds
  EXPECT_EQ(footprintOf("R2"), "LED0805");
  EXPECT_EQ(insertionOf(SymFind("C0603")), 777);
  command(cmd::kUndo);

  selectComponents({"R2"});
  // Now the replacement is carried out. Equal counts of footprints and obstacles show that the old
  // drawing is gone and that no copy from the library was left behind.
  pickFromLibrary(kOk, kOk);
  EXPECT_EQ(insertionOf(SymFind("C0603")), insertion);
  EXPECT_EQ(recordCount(kKindFootprint), footprints);
  EXPECT_EQ(recordCount(kKindObstacle), obstacles);
  EXPECT_TRUE(allEndOnTheirPads());
  command(cmd::kUndo);
  EXPECT_EQ(changesSince(before), "");

  selectComponents({"R2"});
  // The other answer keeps both: the picked footprint comes in under a name of its own, and R3,
  // which was not selected, stays with the board's C0603.
  pickFromLibrary("click 57467, " + kOk, "key Enter");  // takes what has been browsed
  EXPECT_EQ(footprintOf("R2"), "C0603_REV1");
  EXPECT_EQ(footprintOf("R3"), "C0603");
}

using Names = std::multiset<std::array<int, 5>>;

// Only texts of the reference type count, so a part whose name has been turned into another type
// gives an empty set. The entries are x, y, rotation, height and layer in this order, which is why
// index 1 is used for y further down.
Names namesOf(const char* part) {
  Names names;
  DbText text;
  for (int id = TextCompFirst(CompFind(part)); id != 0; id = TextNext(id))
    if (TextGet(id, &text), text.type == kTextReference)
      names.insert({text.x, text.y, text.rotation, text.height, text.layer});
  return names;
}

// R1 and C1 keep the name where the footprint put it, and the others differ in one respect each.
// Replacing C0603 must move only the untouched names to the library's place. Only R1 and R2 are
// selected, yet the replacement reaches every part listed here.
TEST_F(Components, NamesThatSomebodyHasChangedStayWhenTheirFootprintIsReplaced) {
  const struct {
    const char* part;
    void (*change)(DbText&);  ///< null: nobody has touched it
  } cases[] = {{"R1", nullptr},
               {"R2", [](DbText& name) { name.x += 100; }},
               {"R3", [](DbText& name) { name.rotation = kQuarterTurn; }},
               {"R4", [](DbText& name) { name.height /= 2; }},
               {"R5", [](DbText& name) { name.layer = uint8_t(LevFind("ASYTOP")); }},
               {"R6", [](DbText& name) { name.type = kTextPackage; }},  // the name has gone
               {"R7",  // has two, and one has been moved
                [](DbText& name) {
                  DbText other = name;
                  other.uid = 0, other.x += 100, TextPut(TextCreate(), &other);
                }},
               {"C1", nullptr},
               {"C2", [](DbText& name) { name.x += 100; }}};
  // Taken before the loop below moves the names, so this is still the place that the library
  // gives.
  const Names ofLibrary = namesOf("R1");
  DbText text;
  for (int id = 1; id <= recordCount(kKindText); ++id) {  // the board's footprint shows it higher
    TextGet(id, &text);
    // A negative owner is a component and a positive one a footprint, so both lead to a footprint
    // here. Raising the texts of parts and footprints alike by 1000 keeps the names in agreement
    // with the board's footprint, and they count as untouched.
    const int owner = text.owner < 0 ? CompGetPtr(-text.owner)->footprint : text.owner;
    if (baseNameOf(owner) == "C0603") text.y += 1000, TextPut(id, &text);
  }
  selectComponents({"C1", "C2"});
  command(cmd::kOppositeSide);
  for (const auto& one : cases) {
    const int id = TextCompFirst(CompFind(one.part));
    TextGet(id, &text);
    if (one.change) one.change(text), TextPut(id, &text);
  }
  selectComponents({"R1", "R2"});
  const auto before = board();
  std::map<const char*, Names> changed;
  // Recorded after the changes and before the replacement, since these are the sets that must come
  // out the same.
  for (const auto& one : cases)
    if (one.change) changed[one.part] = namesOf(one.part);

  pickFromLibrary(kOk, kOk);

  for (const auto& [part, names] : changed) EXPECT_EQ(namesOf(part), names) << part;
  EXPECT_EQ(namesOf("R1"), ofLibrary);
  // C1 is on the other side, where x is mirrored, so only y is compared with the library's.
  EXPECT_EQ((*namesOf("C1").begin())[1], (*ofLibrary.begin())[1]) << "below the board";
  command(cmd::kUndo);
  EXPECT_EQ(changesSince(before), "");

  selectComponents({"R2"});
  properties("set 57423 LED0805, " + kOk);
  // With a footprint of another name, even a name that was moved by hand goes to the place the new
  // footprint gives it.
  EXPECT_EQ(namesOf("R2"), namesOf("D2")) << "it has another footprint";
}

// With one row selected the command copies it under the next free name. The copy must not share
// its footprint record with U1, and its obstacles must have the copy as owner, which is the
// negative component number.
TEST_F(Components, ACopyHasItsOwnFootprintAndDrawing) {
  selectComponents({"U1"});
  const auto before = board();
  command(cmd::kNewItem);
  EXPECT_EQ(footprintOf("U4"), "QFP32");
  EXPECT_NE(part("U4").footprint, part("U1").footprint);
  EXPECT_NE(part("U4").uid, part("U1").uid);
  EXPECT_EQ(ObsGetPtr(ObsCompFirst(CompFind("U4")))->owner, -CompFind("U4"));
  command(cmd::kUndo);
  EXPECT_EQ(changesSince(before), "");

  selectComponents({});
  run(cmd::kNewItem, kOk + ", " + kCancel);
  EXPECT_EQ(lastBox(), "A footprint name must be specified.");
  EXPECT_EQ(changesSince(before), "");
}

TEST_F(Components, WhatHangsOnThePointerIsInNoFile) {
  // Opens the file as a second board, counts what is in it, throws it away and makes the edited
  // board active again. Without the last step the commands that follow would work on another
  // board.
  const auto inFile = [](const std::string& file) {
    const int active = GetActiveDatabase();
    EXPECT_EQ(DbLoadExtended(file.c_str(), 0), 1) << file;
    const std::tuple found{recordCount(kKindComponent), recordCount(kKindFootprint),
                           recordCount(kKindObstacle), pinsInNets()};
    DeleteActiveDatabase();
    SetActiveDatabase(active);
    return found;
  };
  command(cmd::kSave);
  const auto before = inFile("demo.ZIB");
  // The copy of R2 now follows the pointer and its edit is still open, as the depth above 0
  // confirms. Both a save and a backup have to write the board as it was before this edit.
  command(kComponentTool), click(padOf("R2", 1)), command(cmd::kNewItem);
  ASSERT_GT(AltGetDepth(), 0);
  command(cmd::kSave), command(cmd::kBackup);
  EXPECT_TRUE(inFile("demo.ZIB") == before);
  EXPECT_TRUE(inFile("BACKUP1.ZIB") == before);

  // The click puts the copy down far from the other parts and so ends its edit; from here on it
  // belongs in the file.
  click({100000, 100000}), command(IDM_LET_GO), command(cmd::kSave);
  EXPECT_EQ(get<0>(inFile("demo.ZIB")), get<0>(before) + 1);
  command(cmd::kUndo), command(cmd::kSave);
  EXPECT_TRUE(inFile("demo.ZIB") == before) << "its own footprint has gone too";
}

// X1 was added by hand, so renaming it leaves nothing to report back, unlike the renaming of R2,
// which leaves a former name.
TEST_F(Components, APartThatNoSchematicKnowsHasNoFormerName) {
  selectComponents({});
  run(cmd::kNewItem, "set 57408 x1, set 57423 C0603, " + kOk);
  selectComponents({"X1"});
  properties("set 57408 x2, " + kOk);
  ASSERT_NE(CompFind("X2"), 0);
  DbAttr former;
  EXPECT_FALSE(AttrGet(kAttrFormerName, kKindComponent, CompFind("X2"), 0, &former));
}

TEST_F(Components, DeletingClosesTheNetsAroundThem) {
  selectComponents({"U1", "C7", "R2"});
  const auto before = board();
  std::map<std::string, std::set<std::string>> expected;
  for (const char* net : {"GND", "VCC", "RESET", "DATA"}) {
    expected[net] = pinsOf(net);
    // The dot is part of the prefix so that U1. matches U1.3 but would not match U10.3.
    std::erase_if(expected[net],
                  [](auto& pin) { return pin.starts_with("U1.") || pin.starts_with("C7."); });
  }
  // The deletion asks first, and Cancel must leave the board alone.
  script::answer(platform::Answer::Cancel);
  command(cmd::kDelete);
  EXPECT_EQ(changesSince(before), "");

  selectComponents({"U1", "C7", "R2"});
  command(cmd::kDelete);
  EXPECT_EQ(CompFind("U1"), 0);
  for (const auto& [net, pins] : expected) {
    EXPECT_EQ(pinsOf(net.c_str()), pins);
    EXPECT_LE(NetCheck(NetFind(net.c_str())), 1) << net;
  }
  // This net joined D2.2 and R2.2. With R2 gone a single pin is left, which needs no connection,
  // so none remains.
  EXPECT_EQ(pinsOf("L1").size(), 0u);
  EXPECT_TRUE(allEndOnTheirPads());
  command(cmd::kUndo);
  EXPECT_EQ(changesSince(before), "");
}

TEST_F(Components, FreeViasNeedANetAndCanBecomeComponents) {
  // The dash stands for no net and is refused. The dialog stays open, and the remaining steps
  // correct the net in the same dialog.
  addFreeVia("set 57083 -, " + kOk + ", set 57083 vcc, set 57439 500, set 57443 700, " + kOk);
  EXPECT_EQ(lastBox(), "Free vias must be attached to a net");
  ASSERT_NE(CompFind("~FV1"), 0);
  // The pin's name is read from the footprint and not assumed, as it comes from the via.
  const std::string viaPin = "~FV1." + edits::compPadPinName(CompFind("~FV1"), 1);
  EXPECT_TRUE(pinsOf("VCC").contains(viaPin));
  EXPECT_TRUE(allEndOnTheirPads());

  selectComponents({"~FV1"});
  properties("set 57083 GND, " + kOk);
  EXPECT_FALSE(pinsOf("VCC").contains(viaPin));
  EXPECT_TRUE(pinsOf("GND").contains(viaPin));

  selectComponents({"~FV1"});
  properties("set 57013 C0603, " + kOk);
  // With an ordinary footprint it loses the tilde from its name and the free via mark, but keeps
  // its net, now on pin 1. The way back is refused because C0603 has more than one pin.
  EXPECT_EQ(footprintOf("FV1"), "C0603");
  EXPECT_EQ(part("FV1").freeVia, 0);
  EXPECT_TRUE(pinsOf("GND").contains("FV1.1"));
  EXPECT_TRUE(allEndOnTheirPads());

  selectComponents({"FV1"});
  properties("set 57423 " + std::string(NameStr(ThruGetPtr(1)->name)) + ", " + kOk + ", " +
             kCancel);
  EXPECT_EQ(lastBox(), "Can't convert multiple pin component to a free via");
}

TEST_F(Components, MirroringTakesTheTracksAlongAndPassesOverFreeVias) {
  addFreeVia(kOk);
  selectComponents({"U3", "~FV1"});
  script::answer(platform::Answer::Cancel);
  command(cmd::kOppositeSide);
  // Cancelling must also close the edit that was begun for the mirroring.
  EXPECT_EQ(AltGetDepth(), 0);

  selectComponents({"U3", "~FV1"});
  command(cmd::kOppositeSide);
  EXPECT_TRUE(part("U3").flags & kCompBottom);
  EXPECT_FALSE(part("~FV1").flags & kCompBottom);
  EXPECT_TRUE(allEndOnTheirPads());
}

// The pads of R2 change sides but its tracks do not. They have to be reported as open; a track
// that ends beside its pad would be a different fault, and only that one is ruled out here.
TEST_F(Components, ASurfacePartOnTheOtherSideLeavesItsTracksOpen) {
  ASSERT_EQ(conflictsOfBoard(), Conflicts{});
  selectComponents({"R2"});
  command(cmd::kOppositeSide);
  ASSERT_TRUE(part("R2").flags & kCompBottom);
  for (const auto& [net, fault] : conflictsOfBoard()) EXPECT_NE(fault, kBesideItsPad) << net;
}

TEST_F(Components, WithOnlineChecksATypedPlaceMakesRoomForThePart) {
  if (Ui->kind != kRouteWindow) command(cmd::kOnlineChecks);
  // Counted beforehand, so the accepted place is held only to adding no conflict and removing
  // none.
  const Conflicts known = conflictsOfBoard();
  selectComponents({"R2"});
  properties("set 57429 1000, " + kOk + ", " + kCancel);
  EXPECT_EQ(lastBox(), LangStr(texts::shared::kNoRoomHere));
  properties("set 57429 1800, set 57432 1600, " + kOk + ", " + kCancel);
  EXPECT_EQ(part("R2").x, boardHeader().datumX + mils(1800)) << lastBox();
  EXPECT_EQ(conflictsOfBoard(), known);

  prefs.allowDrcErrors = 1;
  // The very place that was refused above is accepted once errors are allowed.
  properties("set 57429 1000, " + kOk + ", " + kCancel);
  EXPECT_EQ(part("R2").x, boardHeader().datumX + mils(1000)) << "errors are allowed";
}

TEST_F(Components, APolarArrayCountsOnPastNamesThatAreTaken) {
  // Taking U5 and U6 leaves U4 free, so an array that starts at U4 has to go on with U7, U8 and
  // U9.
  for (const auto& [from, to] : {std::pair{"R8", "U5"}, {"R9", "U6"}}) {
    selectComponents({from});
    properties(std::string("set 57408 ") + to + ", " + kOk);
  }
  open(kDesignWindow);
  const auto before = board();
  // The dialog takes the radius in the units on display, so the 6000 base units are converted to
  // the text a person would type.
  const std::string radius = UiUnitsFromBase(6000);
  // A count of 16001 is refused and then corrected to 4 in the same dialog.
  run(cmd::kPolarArray, "set 57423 LED0805, set 59409 u4, set 59433 16001, " + kOk +
                            ", set 59427 " + radius + ", set 59433 4, " + kOk);
  EXPECT_EQ(lastBox(), "A board can hold 16000 footprints.");
  const struct {
    const char* name;
    Point place;
  } members[] = {{"U4", {6000, 0}}, {"U7", {0, 6000}}, {"U8", {-6000, 0}}, {"U9", {0, -6000}}};
  int rotation = 0;
  for (const auto& member : members) {
    ASSERT_NE(CompFind(member.name), 0);
    const DbComp& placed = part(member.name);
    EXPECT_EQ(wayBetween({boardHeader().datumX, boardHeader().datumY}, {placed.x, placed.y}),
              member.place);
    // The expected rotation is compared first and then advanced, so the four members must have 0,
    // 1, 2 and 3 quarter turns.
    EXPECT_EQ(placed.rotation, std::exchange(rotation, rotation + kQuarterTurn));
    EXPECT_EQ(ObsGetPtr(ObsCompFirst(CompFind(member.name)))->owner, -CompFind(member.name));
  }
  command(cmd::kUndo);
  EXPECT_EQ(changesSince(before), "");
}

TEST_F(Components, APickedPartIsTheFirstOfAPolarArrayAndIsPutDown) {
  const auto before = board();
  const int count = recordCount(kKindComponent);
  command(kComponentTool);
  const int idlePrompt = Ui->block->prompt;
  click(padOf("R9", 1));
  // The picked R9 counts as the first of the three, so only R20 and R21 are added. R21 is the
  // third, two thirds of a full turn on, or 240 degrees. The prompt must be the idle one again, as
  // nothing is left on the pointer.
  run(cmd::kPolarArray, "set 59409 R20, set 59427 500, set 59430 0, set 59433 3, " + kOk);
  EXPECT_EQ(recordCount(kKindComponent), count + 2);
  EXPECT_EQ(Ui->block->prompt, idlePrompt);
  EXPECT_EQ(part("R9").x, boardHeader().datumX + mils(500));
  EXPECT_EQ(part("R21").rotation, 2 * kFullTurn / 3);
  EXPECT_TRUE(allEndOnTheirPads());
  command(cmd::kUndo);
  EXPECT_EQ(changesSince(before), "");
}

TEST_F(Components, TheHeadOfAClusterHandsItOverWhenItLeaves) {
  selectComponents({"R3", "R4"});
  properties("set 57441 r2, " + kOk);
  // A cluster is the number of its head, and the head bears its own number too. When R2 leaves, R3
  // takes over, and R4 must be pointed to R3 as well.
  for (const char* member : {"R2", "R3", "R4"}) EXPECT_EQ(part(member).cluster, CompFind("R2"));
  selectComponents({"R2"});
  properties("set 57441 -, " + kOk);
  EXPECT_EQ(part("R2").cluster, 0);
  for (const char* member : {"R3", "R4"}) EXPECT_EQ(part(member).cluster, CompFind("R3"));
}

TEST_F(Components, FreeViasAreSelectedByNet) {
  addFreeVia("set 57083 VCC, set 57439 500, " + kOk);
  addFreeVia("set 57083 GND, set 57439 600, " + kOk);
  open(kDesignWindow);
  command(kComponentTool);
  Ui->toolFlags = kFreeVia;
  // No free via is on RX, so the first try gives the message and the dialog stays open for the
  // second. Only the via on GND may be chosen.
  run(cmd::kQueueByCriteria, "set 57083 RX, " + kOk + ", set 57083 gnd, " + kOk);
  EXPECT_EQ(lastBox(), "No free vias meet criteria");
  EXPECT_FALSE(part("~FV1").flags & kCompChosen);
  EXPECT_TRUE(part("~FV2").flags & kCompChosen);
  // TearDown expects that no edit is open, so what was chosen is let go first.
  command(IDM_LET_GO);
}

TEST_F(Components, ATestPointIsAddedToItsNet) {
  open(kPadstackSheet);
  selectRows({{1, kWholeRecord}}, -1);
  properties("set 56904 1, " + kOk);
  selectComponents({});
  Ui->toolFlags = kTestPoint;
  run(cmd::kNewItem, "set 57083 -, " + kOk + ", set 57083 rx, " + kOk);
  EXPECT_EQ(script::dialogs().back(), "Add Test Point");
  EXPECT_EQ(lastBox(), "Test points must be attached to a net");
  ASSERT_NE(CompFind("~TP1"), 0);
  EXPECT_EQ(FrViaGetNetId(CompFind("~TP1")), NetFind("RX"));
}

// Removing Y1 makes its tracks on this net be joined or dropped while they have no room for
// another corner. The remaining pins must still be connected and the ends must lie on their pads.
TEST_F(Components, OneWhoseTracksHaveAllTheCornersThereCanBeIsDeleted) {
  selectComponents({"Y1"});
  const ScratchConn full;
  for (int id = ConnNetFirst(NetFind("XTAL2")); id != 0; id = ConnNetNext(id)) {
    ConnGet(id, full.get());
    // Both ends are copied out before the loop overwrites the corners between and after them.
    const DbCrn first = full->corner[0], last = full->corner[full->cornerCount - 1];
    full->cornerCount = kMaxCorners;
    // The corners form a zigzag from the first one: corner 1 is moved by (10, 100), corner 2 by
    // (20, 0), corner 3 by (30, 100). No two neighbours fall together, so none can be left out as
    // a duplicate.
    for (int i = 1; i < kMaxCorners; ++i) {
      full->corner[i] = first;
      moveTo(full->corner[i], moved(placeOf(first), {10 * i, 100 * (i % 2)}));
    }
    // The real end goes back into the last place, or the track would no longer reach its pad.
    full->corner[kMaxCorners - 1] = last;
    ConnPut(id, full.get());
  }
  std::set<std::string> others = pinsOf("XTAL2");
  others.erase("Y1.1");
  command(cmd::kDelete);
  EXPECT_EQ(pinsOf("XTAL2"), others);
  EXPECT_TRUE(allEndOnTheirPads());
}

}  // namespace
