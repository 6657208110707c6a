// The dialogs for nets, pins, layers, drawing, padstacks and footprints.
#include "editor/base/settings_in_force.h"
#include "editor/shell/library/library_manager.h"
#include "messages/base.h"
#include "messages/dialogs.h"
#include "platform/dialogs.h"
#include "support/conflicts.h"
#include "tests/editor/dialogs/demo_dialogs.h"
#include "zibdb/attributes.h"
#include "zibdb/properties.h"

namespace {

class Records : public DemoDialogs {
 protected:
  // Puts a record into the set of edited records on which the hooks such as `UeNet` work, so that
  // a dialog can run without a sheet. A set is pushed only when there is none, so several calls in
  // a row gather several records for one dialog. `key2` picks a part of the record, such as the
  // pad of a footprint or the level of a padstack. It is entered after `AltPut`, so the entry has
  // to be stored a second time.
  static void load(int kind, int id, int key2 = 0, int flags = 0) {
    if (AltGetDepth() == 0) AltPush();
    const ScratchSym record;
    KindGet(kind, id, record.get());
    AltView entry;
    GetAltView(AltPut(kind, id, 0, record.get()), &entry);
    entry.key2 = int16_t(key2);
    entry.flags = int16_t(flags);
    AltStore(&entry, record.get());
  }

  // The first pour of the board. There has to be one, as the loop has no other end.
  static int pour() {
    int id = 1;
    while (ObsGetPtr(id)->kind != kObsCopperPour) ++id;
    return id;
  }

  // Also sets `titleId`, so it has to be called before that is used, even where the text itself is
  // not wanted.
  static DbText title() {
    DbText text{};
    for (int id = 1; std::string_view(text.text) != "EIGHT LIGHTS"; ++id)
      TextGet(titleId = id, &text);
    return text;
  }
  static inline int titleId;
};

TEST_F(Records, PlainOkChangesNothing) {
  // The last two padstacks now differ in a flag. When both are loaded, the dialog has no common
  // value for it, and OK must leave each its own.
  ThruGetPtr(recordCount(kKindPadstack))->flags ^= kPadstackNonPlated;  // unlike the one before it
  const auto before = board();
  const struct {
    int kind;
    int (*hook)();
  } dialogs[] = {{kKindLayer, UeLevel}, {kKindNet, UeNet},       {kKindObstacle, UeObs},
                 {kKindText, UeText},   {kKindFootprint, UeSym}, {kKindPadstack, UeThru}};
  for (const auto& one : dialogs) {
    for (const int count : {1, 2}) {
      // Takes the last record for a count of 1 and the last two for a count of 2.
      for (int id = 1; id <= count; ++id) load(one.kind, recordCount(one.kind) + 1 - id);
      EXPECT_EQ(through(one.hook, kOk), 1) << one.kind << ": " << lastBox();
    }
  }
  EXPECT_EQ(changesSince(before), "");
}

// ---------------------------------------------------------------- nets

TEST_F(Records, SeveralNetsKeepWhatIsLeftOpen) {
  select(kNetSheet, NetFind, {"GND", "RX"});
  // A copy, because the record itself changes below.
  const DbNet before = *NetGetPtr(NetFind("RX"));
  through(UeNet, "set 57541 7, set 57512 0, " + kOk);
  const DbNet& after = *NetGetPtr(NetFind("RX"));
  EXPECT_EQ(after.group, 7);
  EXPECT_EQ(after.flags, before.flags | kNetNotSelectable);
  EXPECT_EQ(after.weight, before.weight);
  EXPECT_EQ(after.connWidth, before.connWidth);
  // Changing the net is not enough: the flag has to be handed on to its connections.
  EXPECT_TRUE(ConnGetPtr(ConnNetFirst(NetFind("RX")))->flags & kConnNotSelectable);
}

TEST_F(Records, SeveralNetsRefuseAWidthThatOneOfThemCannotTake) {
  const int most = NetGetPtr(NetFind("RX"))->maxWidth;
  const auto width = [](const char* net) { return NetGetPtr(NetFind(net))->connWidth; };
  select(kNetSheet, NetFind, {"TX", "RX"});
  const auto before = board();
  // RX has 10 mils as its minimum and its maximum, so 11 is refused. It is accepted when the
  // maximum is raised to 11 in the same dialog.
  const std::string tooWide = UiUnitsFromBase(most + mils(1));
  properties("set 57581 " + tooWide + ", " + kOk + ", " + kCancel);
  EXPECT_EQ(lastBox(), "The width lies outside the minimum of 10 and the maximum of 10.");
  EXPECT_EQ(changesSince(before), "");
  properties("set 57581 " + tooWide + ", set 57586 " + tooWide + ", " + kOk);
  EXPECT_EQ(width("RX"), most + mils(1));
  EXPECT_EQ(width("TX"), width("RX"));

  const auto first = [] { return ConnGetPtr(ConnNetFirst(NetFind("RX")))->corner; };
  // Layer 0 marks the first segment as not routed. When the maximum goes back to 10, the net's
  // width of 11 has to follow, and so does this segment.
  first()->layer = 0, first()->width = width("RX");
  properties(std::string("set 57586 ") + UiUnitsFromBase(most) + ", " + kOk);
  EXPECT_EQ(width("RX"), most);
  EXPECT_EQ(first()->width, most) << "it is not routed yet";
}

TEST_F(Records, AWidthByLayerGoesWithCancelAndWithUndo) {
  const auto setWidth = [](const std::string& end) {
    select(kNetSheet, NetFind, {"RX"});
    // The click opens the smaller dialog, which takes the answers laid ready next. What is in
    // `end` is done after that one has closed, in the dialog of the net.
    script::dialog("click 57548, " + end);
    script::dialog("set 57602 2, " + kOk);
    through(UeNet, "");
  };
  // The sheet is opened before the board is recorded, because opening it may sort the table and so
  // change the order of the records.
  select(kNetSheet, NetFind, {"RX"});
  const auto before = board();
  setWidth(kCancel);
  EXPECT_EQ(lastBox(), LangStr(texts::net_rules::kBelowMinimum));
  EXPECT_EQ(changesSince(before), "");

  // A minimum of 3 lies above the width of 2 that the layer was given, so it is refused; 2 is just
  // allowed.
  setWidth("set 57571 3, " + kOk + ", set 57571 2, " + kOk);
  EXPECT_EQ(lastBox(), messageText(texts::net_dialog::kMinAboveLayer, UiUnitsFromBase(mils(2))));
  EXPECT_EQ(NetGetPtr(NetFind("RX"))->minWidth, mils(2));
  EXPECT_TRUE(NetGetPtr(NetFind("RX"))->flags & kNetLayerWidths);
  command(cmd::kUndo);
  EXPECT_EQ(changesSince(before), "");
}

TEST_F(Records, ThirtyLayersFitTheDialogsOfNets) {
  // Creates layers until `LevCreate` returns 0, which means that the board is full.
  for (int layer; (layer = LevCreate()) != 0;) {
    DbLev record = *LevGetPtr(1);
    record.name = record.nickname = NameCreate(("L" + std::to_string(layer)).c_str());
    LevPut(layer, &record);
  }
  for (int layer = 1; layer <= kMaxLayers; ++layer) LevGetPtr(layer)->flags = kLayerRouting;
  select(kNetSheet, NetFind, {"RX"});
  // The field belongs to the last layer: 57600 + 2 * 30 = 57660.
  EXPECT_EQ(through(UeNetLayerValuesDialog, "set 57660 20, " + kOk), 1);
  DbAttr spacing;
  AttrGet(kAttrNetSpacing, kKindNet, NetFind("RX"), kMaxLayers, &spacing);
  EXPECT_EQ(spacing.value, mils(20));
}

// ---------------------------------------------------------------- layers

TEST_F(Records, JumperSettingsAndANewNameAreBothStored) {
  const int layer = LevFind("SSTOP");
  WinSetLayer(layer);
  script::dialog("click 57244, click 57256, set 57213 links, " + kOk);
  // This dialog is opened by the second click in the one before. Its values must be stored
  // together with the new name of the layer, and names typed in small letters are stored in
  // capitals.
  script::dialog("set 57263 j, click 57274, set 62105 300, set 62155 wire3, " + kOk);
  command(cmd::kProperties);
  EXPECT_EQ(LevFind("LINKS"), layer);
  EXPECT_EQ(LevGetPtr(layer)->flags, kLayerJumper | kLayerNoHorizontalJumpers);
  DbAttr length;
  ASSERT_TRUE(AttrGet(kAttrJumperLength, kKindLayer, layer, 1, &length));
  EXPECT_EQ(length.value, mils(300));
  EXPECT_STREQ(NameStr(length.name), "WIRE3");
  EXPECT_EQ(jumperPrefix, "J");
}

TEST_F(Records, ALayerSwitchesItsRoutingInAllStrategiesUntilUndo) {
  const int layer = LevFind("SSTOP");
  // Counts in how many of the nine strategies the layer is in use.
  const auto strategiesUsing = [&] {
    int count = 0;
    DbSf strategy;
    for (int entry = 0; entry < 9; ++entry)
      KindGet(kKindRoutingStrategy, entry, &strategy), count += strategy.layerUse[layer];
    return count;
  };
  const int before = strategiesUsing();
  WinSetLayer(layer);
  // The name is refused and the dialog cancelled, so the click that came before it must not have
  // reached the strategies.
  properties("click 57232, set 57225 nowhere, " + kOk + ", " + kCancel);
  EXPECT_EQ(strategiesUsing(), before);
  for (const char* const type : {"click 57232, ", "click 57244, "}) {  // for tracks, for jumpers
    properties(type + kOk);
    EXPECT_EQ(strategiesUsing(), 9) << type;
    command(cmd::kUndo);
    EXPECT_EQ(strategiesUsing(), before) << type;
  }
  properties("click 57232, " + kOk);
  // The layer is already switched on by the step before. Changing its kind must not switch it off
  // again.
  properties("click 57244, " + kOk);
  EXPECT_EQ(strategiesUsing(), 9) << "from one to the other";

  WinSetLayer(1);
  properties("click 57236, " + kOk + ", " + kCancel);
  EXPECT_EQ(lastBox(), LangStr(texts::layer_dialog::kHasTracks));
}

TEST_F(Records, ATrackOnALayerThatHasJustBecomeOneForTracksKeepsClearOfPads) {
  if (Ui->kind != kRouteWindow) command(cmd::kOnlineChecks);
  const int layer = LevFind("GND");
  command(cmd::kZoomAll), command(kRouteTool), command(cmd::kFirstLayer + layer);
  properties("click 57232, " + kOk);
  // Recorded after the layer has changed its kind, so that a difference at the end can come only
  // from the new track.
  const Conflicts before = conflictsOfBoard();
  click(padOf("J4", 1)), command(cmd::kFirstLayer + layer);
  click({mils(2950), mils(2000)}), command(IDM_LET_GO);
  EXPECT_EQ(conflictsOfBoard(), before);
}

TEST_F(Records, ANewJumperLayerLosesItsTracksAtOnceAndUntilUndo) {
  const auto before = board();
  WinSetLayer(LevFind("BOTTOM"));
  script::answer(platform::Answer::Cancel);
  properties("click 57244, " + kOk + ", " + kCancel);
  EXPECT_EQ(lastBox(), LangStr(texts::layer_dialog::kOnlyWires));
  EXPECT_EQ(changesSince(before), "");

  properties("click 57244, " + kOk);
  const auto after = board();
  EXPECT_NE(after, before);
  command(cmd::kZoomAll);
  // The tracks have to be gone as soon as the dialog closes. If drawing the board were what
  // removed them, the data would change here, after the undo step had been recorded.
  EXPECT_EQ(changesSince(after), "") << "by looking";
  command(cmd::kUndo), command(cmd::kZoomAll);
  EXPECT_EQ(changesSince(before), "");
}

// ---------------------------------------------------------------- drawing

TEST_F(Records, OnlyCopperCarriesANet) {
  open(kObstacleSheet);
  const int id = pour();
  selectRows({{id}}, -1);
  // The first OK is refused because the pour still has its net. The steps then return to the old
  // kind and give it another net, which is accepted.
  properties("set 62511 Via keep-out, " + kOk + ", set 62511 Copper pour, set 62543 vcc, " +
             "set 62591 3, set 62503 1, " + kOk);
  EXPECT_EQ(lastBox(), "This kind cannot carry a net: Via keep-out.");
  EXPECT_EQ(ObsGetPtr(id)->net, NetFind("VCC"));
  EXPECT_EQ(ObsGetPtr(id)->pourOrder, 3);
  EXPECT_TRUE(ObsGetPtr(id)->flags & kObsIsolatesOwn);
}

TEST_F(Records, ALinesWidthBecomesNoHeight) {
  open(kObstacleSheet);
  // The same field holds the width of a line or the height of a part, depending on the kind. When
  // the kind changes, the number must not be taken over with its other meaning.
  const int id = pour(), width = ObsGetPtr(id)->width;
  constexpr int kWhole = -1, kKindColumn = 0x04;
  selectRows({{id}}, kWhole);
  // The net is given up first, since the kinds that follow carry none.
  properties("set 62511 Drawing, set 62543 -, " + kOk);
  // Editing the whole row and editing just the column of the kind must have the same effect.
  for (const int columns : {kWhole, kKindColumn}) {
    selectRows({{id}}, columns);
    properties("set 62511 Placement outline, " + kOk);
    ASSERT_EQ(ObsGetPtr(id)->kind, kObsPlacementOutline) << lastBox();
    EXPECT_FALSE(isHeight(ObsGetPtr(id)->width));
    properties("set 62511 Free track, " + kOk);
    EXPECT_EQ(ObsGetPtr(id)->width, width);
  }
}

TEST_F(Records, AWidthForSeveralObstaclesIsNoHeight) {
  constexpr int kWidthColumn = 0x02;
  open(kObstacleSheet);
  std::map<int, int> rows;  // by kind
  // If a component has several obstacles of a kind, the last one stays in the map.
  for (int id = ObsCompFirst(CompFind("U3")); id != 0; id = ObsNext(id))
    rows[ObsGetPtr(id)->kind] = id;
  const int line = rows.at(kObsComponentOutline), body = rows.at(kObsPlacementOutline);
  // The case needs the line in front of the body, so the test stops here if their ids lie the
  // other way round.
  ASSERT_LT(line, body);
  const int height = ObsGetPtr(body)->width;
  selectRows({{line}, {body}}, kWidthColumn);
  properties("set 62599 13, " + kOk);
  EXPECT_EQ(ObsGetPtr(line)->width, mils(13));
  // 13 mils are a width and apply to the line. The body keeps its height although it was selected
  // too.
  EXPECT_EQ(ObsGetPtr(body)->width, height);
}

TEST_F(Records, AnObstacleIsRenamedAsOftenAsOneLikes) {
  open(kObstacleSheet);
  for (const std::string name : {"ONE", "TWO", "THREE"}) {
    selectRows({{1}}, -1), properties("set 62531 " + name + ", " + kOk);
    EXPECT_EQ(NameStr(ObsGetPtr(1)->name), name);
  }
}

TEST_F(Records, AnOutlineOfTheBoardOrAnAreaForPartsHoldsOnAllLayers) {
  open(kObstacleSheet);
  const int id = pour();
  const struct {
    const char* kind;
    int number;
    const char* alsoChosen;
    int layer;
  } cases[] = {{"Board outline", kObsBoardOutline, "", 0},
               {"Board outline", kObsBoardOutline, "set 62537 SSTOP, ", LevFind("SSTOP")},
               {"Height keep-out", kObsComponentKeepOut, "", 0}};
  for (const auto& [kind, number, alsoChosen, layer] : cases) {
    // The pour must start on another layer, or the check below would pass without any change. The
    // undo at the end restores this for the next case.
    ASSERT_NE(ObsGetPtr(id)->layer, layer);
    selectRows({{id}}, -1);
    properties("set 62511 " + std::string(kind) + ", set 62543 -, " + alsoChosen + kOk);
    EXPECT_EQ(ObsGetPtr(id)->kind, number) << lastBox();
    EXPECT_EQ(ObsGetPtr(id)->layer, layer);
    command(cmd::kUndo);
  }
}

TEST_F(Records, AttachedDrawingStaysWhereItLies) {
  const int id = pour(), owner = CompFind("U3");  // which is turned
  // A corner is stored relative to its owner, and U3 is turned, so the numbers in the record
  // change. The test therefore compares places on the board, which `ObsGetAbs` works out again.
  const Point corner = placeOf(ObsGetPtr(id)->corner[1]);
  load(kKindObstacle, id);
  script::dialog("click 62546, " + kOk);
  script::dialog("set 62566 u3, click 62574, set 62578 8, " + kOk);
  through(UeObs, "");
  const ScratchObs placed;
  ObsGetAbs(id, owner, placed.get());
  // A negative owner is a component, and a negative net is a pin of it: -8 is pin 8.
  EXPECT_EQ(placed->owner, -owner);
  EXPECT_EQ(placed->net, -8);
  EXPECT_EQ(placeOf(placed->corner[1]), corner);

  const DbText before = title();
  load(kKindText, titleId);
  // The first OK leads to the dialog that asks for the component, answered by the next line. The
  // second OK then closes this one.
  script::dialog("click 51877, " + kOk + ", " + kOk);  // a value needs its component
  script::dialog("click 51833, set 51854 U3, " + kOk);
  through(UeText, "");
  DbText after;
  TextGetAbs(titleId, owner, &after);
  EXPECT_EQ(after.type, kTextValue);
  EXPECT_STREQ(after.text, "&Value");
  EXPECT_EQ((Point{after.x, after.y}), (Point{before.x, before.y}));
  // The angle on the board is the sum of two turns and may lie outside the usual range, so it is
  // normalised before it is compared.
  EXPECT_EQ(normalisedAngle(after.rotation), before.rotation);
}

TEST_F(Records, OnlyTextsOfTheBoardAreAttachedWhenSeveralBecomeReferences) {
  // Called for `titleId`; the text is not needed.
  title();
  const int ofPart = TextCompFirst(CompFind("U1"));
  load(kKindText, ofPart), load(kKindText, titleId);
  script::dialog("click 51857, " + kOk + ", " + kOk);
  script::dialog("click 51833, set 51854 U3, " + kOk);
  through(UeText, "");
  const auto ownerOf = [](int id) {
    // `TextGet` gives the text as it is stored, with the component as a negative owner, hence the
    // minus sign below.
    DbText text;
    TextGet(id, &text);
    return text.type == kTextReference ? edits::componentName(-text.owner) : "";
  };
  EXPECT_EQ(ownerOf(ofPart), "U1");
  EXPECT_EQ(ownerOf(titleId), "U3");
}

TEST_F(Records, ATextKeepsItsBytesUntilItIsTypedAndTellsWhatIsLost) {
  using texts::shared::kDrawnAsBox;
  DbText text = title();
  // The escape ends before the H, which is no hexadecimal digit, so this is the single byte B5,
  // the micro sign in the older one-byte encoding.
  std::strcpy(text.text, "\xB5H");  // as old boards have it
  TextPut(titleId, &text);
  const std::string ohms = [] {
    std::string many;
    // Each sign takes two bytes in UTF-8, so 60 of them make 120. The text is cut at 100 bytes,
    // which is after 50 whole signs.
    for (int i = 0; i < 60; ++i) many += "Ω";
    return many;
  }();
  const struct {
    std::string steps, stored, box;
  } cases[] = {
      {"set 51849 100", "\xB5H", ""},
      {"set 51829 10µH", "10\xB5H", ""},
      {"set 51829 抵抗", "抵抗", messageText(kDrawnAsBox, "抵抗")},
      {"set 51829 " + ohms, ohms.substr(0, 100),
       messageText(texts::shared::kCut, ohms.substr(0, 100))},
  };
  for (const auto& [steps, stored, box] : cases) {
    load(kKindText, titleId);
    EXPECT_EQ(through(UeText, steps + ", " + kOk), 1);
    TextGet(titleId, &text);
    EXPECT_EQ(text.text, stored);
    EXPECT_EQ(lastBox(), box);
  }
}

TEST_F(Records, AHeightSurvivesSavingAndLoading) {
  int id = ObsCompFirst(CompFind("U1"));
  while (ObsGetPtr(id)->kind != kObsPlacementOutline) id = ObsNext(id);
  load(kKindObstacle, id);
  through(UeObs, "set 62599 120, " + kOk);
  DbAttr height;
  // The height is also kept as a text in field 121 of the component, with three decimals, so 120
  // becomes 120.000.
  ASSERT_TRUE(AttrGet(kAttrPartField, kKindComponent, CompFind("U1"), 121, &height));
  EXPECT_STREQ(NameStr(height.name), "120.000");
}

TEST_F(Records, SelectionsPutWhatMatches) {
  AltPush();
  // The first pattern finds nothing, which gives a message and leaves the dialog open. The second
  // finds the title, although that is written in capitals.
  script::dialog("set 51829 nothing*, " + kOk + ", set 51829 eight*, " + kOk);
  EXPECT_EQ(UeTextSelect(), 1);
  EXPECT_EQ(lastBox(), "No text matches.");
  EXPECT_EQ(editEntries(kKindText).size(), 1u);
  script::dialog("set 62511 Copper pour, " + kOk);
  EXPECT_EQ(UeObsSelect(), 1);
  EXPECT_EQ(AltGetFirst(kKindObstacle), pour());
  // One level is chosen, so the padstack is put into the set with just that level marked.
  script::dialog("click 56911, choose 56971 1, " + kOk);
  EXPECT_EQ(UeThruSelect(), 1);
  DbThru via;
  AltGet(kKindPadstack, 1, &via);
  EXPECT_TRUE(via.level[1].flags & kPadSelected);
  EXPECT_FALSE(via.level[2].flags & kPadSelected);
  AltPop(0);
}

// ---------------------------------------------------------------- padstacks and footprints

TEST_F(Records, APadIsGivenByItsSizeAndOffset) {
  open(kPadstackSheet);
  const int id = recordCount(kKindPadstack);
  // A reference into the stored record, so the checks further down read what the dialogs have
  // written there.
  const DbThruLev& pad = ThruGetPtr(id)->level[1];
  selectRows({{id, 1}}, -1);
  // With a width of 600 the offset may be at most half of it. 301 is refused; 300 puts the left
  // edge at 300 - 300 = 0 and the right one at 300 + 300 = 600.
  properties("click 56913, set 56925 600, set 56921 200, set 56929 301, " + kOk +
             ", set 56929 300, " + kOk);
  EXPECT_EQ(lastBox(), LangStr(texts::padstack_dialog::kOffsetXTooLarge));
  EXPECT_EQ(ThruGetPtr(id)->level[1].left, 0);
  EXPECT_EQ(ThruGetPtr(id)->level[1].right, mils(600));

  // A width that cannot be halved without a remainder. Setting the angle alone must not work the
  // edges out again from rounded halves, which would lose one unit.
  ThruGetPtr(id)->level[1].left = 1;  // an odd width
  load(kKindPadstack, id, 1);
  through(UeThru, "set 56965 90, " + kOk);
  EXPECT_EQ(pad.left + pad.right, mils(600) + 1);
  EXPECT_EQ(pad.angle, kQuarterTurn);

  // Padstack 1 is one for vias, which is why this shape is refused here.
  load(kKindPadstack, 1);
  through(UeThru, "click 56915, " + kOk + ", " + kCancel);
  EXPECT_EQ(lastBox(), LangStr(texts::padstack_dialog::kNoViaShape));
}

TEST_F(Records, ANewPadGoesOnWhereTheRowEnds) {
  const int id = SymFind("TO220");
  // Pad 3 is the model for the new pad. The dialog proposes the next name, 4; 2 is refused as it
  // is taken.
  load(kKindFootprint, id, 3, kAltCreated);
  through(UeSym, "see 55896, set 55896 2, " + kOk + ", set 55896 tab, " + kOk);
  EXPECT_EQ(script::seen().back(), "4");
  EXPECT_EQ(lastBox(), LangStr(texts::footprint_dialog::kPinNameTaken));
  ASSERT_EQ(SymPads(id), 4);
  const auto pad = [&](int number) { return *SymGetPadPtr(id, number); };
  EXPECT_STREQ(NameStr(pad(4).pinName), "TAB");
  // The new pad continues the row by the distance between the two before it.
  EXPECT_EQ(pad(4).x - pad(3).x, pad(3).x - pad(2).x);
  EXPECT_EQ(pad(4).padstack, pad(3).padstack);

  load(kKindFootprint, id, 2);
  through(UeSym, "set 55851 far, " + kOk + ", set 55851 10, choose 55861 1, set 55832 1, " + kOk);
  EXPECT_EQ(lastBox(), LangStr(texts::component_fields::kNoX));
  EXPECT_EQ(pad(2).x, mils(10));
  // The padstacks for vias come first, so this is the first one behind them.
  EXPECT_EQ(pad(2).padstack, boardHeader().viaPadstackCount + 1);
  EXPECT_EQ(pad(2).flags, kPadViasUnder);
}

// ---------------------------------------------------------------- from the sheets

TEST_F(Records, WhatIsWrongIsNamedAndChangesNothing) {
  // These sheets are opened before the board is recorded below, so that sorting their tables does
  // not show up as a change.
  open(kObstacleSheet), open(kTextSheet);
  // Gives a function instead of a row, so that the id is looked up when the sheet is open and not
  // while the table of cases is built.
  const auto named = [](int (*find)(const char*), const char* name) {
    return [=] { return Row{find(name), kWholeRecord}; };
  };
  const auto rx = named(NetFind, "RX"), top = named(LevFind, "TOP");
  const auto thePour = [] { return Row{pour()}; };
  // `title` runs for its side effect; the comma then gives the row with the id that it has found.
  const auto theTitle = [] { return title(), Row{titleId}; };
  const auto aPad = [] { return Row{recordCount(kKindPadstack), 1}; };
  const auto noPad = [] {
    Row row = {recordCount(kKindPadstack), 1};
    while (ThruGetPtr(row.id)->level[row.sub].shape != kShapeNone) ++row.sub;
    return row;
  };
  const struct {
    int sheet;
    std::function<Row()> row;
    const char* steps;
    int message;
  } cases[] = {
      {kNetSheet, rx, "set 57505 gnd", texts::net_dialog::kNameTaken},
      {kNetSheet, rx, "set 57571 900", texts::net_dialog::kMinAboveMax},
      {kNetSheet, rx, "set 57581 900", texts::net_dialog::kWidthOutside},
      {kNetSheet, rx, "set 57586 wide", texts::net_dialog::kNoMaxWidth},
      {kLayerSheet, top, "set 57213 bottom", texts::layer_dialog::kNameTaken},
      {kLayerSheet, top, "set 57217 bot", texts::layer_dialog::kNicknameTaken},
      {kLayerSheet, top, "set 57225 sstop", texts::layer_dialog::kMirrorTaken},
      {kObstacleSheet, thePour, "set 62599 -1", texts::obstacle_dialog::kNoWidth},
      {kObstacleSheet, thePour, "set 62540 near", texts::obstacle_dialog::kNoClearance},
      {kObstacleSheet, thePour, "set 62537 Global Layer",
       texts::obstacle_dialog::kNotOnGlobalLayer},
      {kTextSheet, theTitle, "set 51849 0", texts::text_dialog::kNoHeight},
      {kTextSheet, theTitle, "set 51889 -500", texts::text_dialog::kNoRadius},
      {kTextSheet, theTitle, "set 51899 1001", texts::text_dialog::kLetterWidthRange},
      {kTextSheet, theTitle, "click 51837, click 51827", texts::text_dialog::kNoString},
      {kPadstackSheet, aPad, "click 56911, set 56925 60, set 56921 50",
       texts::padstack_dialog::kMustBeEven},
      {kPadstackSheet, aPad, "click 56915, set 56925 0", texts::padstack_dialog::kNeedsSize},
      {kPadstackSheet, noPad, "set 56925 60", texts::padstack_dialog::kNeedsShape},
      {kFootprintSheet, named(SymFind, "TO220_U2"), "set 55891 c0603",
       texts::footprint_dialog::kNameTaken},
  };
  const auto before = board();
  for (const auto& one : cases) {
    open(one.sheet);
    selectRows({one.row()}, -1);
    // The brackets build a `std::string` first, because two character pointers cannot be added.
    properties(one.steps + (", " + kOk) + ", " + kCancel);
    EXPECT_EQ(lastBox(), messageText(one.message, "10", "10")) << one.steps;  // the widths of RX
    EXPECT_EQ(changesSince(before), "") << one.steps;
  }
}

TEST_F(Records, ANewNetKeepsWhatItsSmallerDialogsSay) {
  select(kNetSheet, NetFind, {});
  const auto before = board();
  // The four clicks open four smaller dialogs one after another, and the scripts below answer them
  // in the same order. The net does not exist yet, so their values have to be held until the last
  // OK.
  script::dialog("set 57505 spare, click 57543, click 57544, click 57549, click 57533, " + kOk);
  script::dialog("click 57532, " + kOk);
  script::dialog("set 57551 long, " + kOk + ", set 57551 100, set 57539 3, " + kOk);
  script::dialog("set 57602 30, " + kOk);
  script::dialog("set 57601 0, " + kOk);
  command(cmd::kNewItem);
  EXPECT_EQ(lastBox(), LangStr(texts::net_rules::kNoLength));
  ASSERT_NE(NetFind("SPARE"), 0);
  const DbNet net = *NetGetPtr(NetFind("SPARE"));
  EXPECT_EQ(net.reconnection, kReconnectNone | kReconnectNotDynamic);
  EXPECT_EQ(net.minLength, mils(100));
  EXPECT_EQ(net.lengthGroup, 3);
  // Of the first two bits the lower one is cleared and the other is still set, so one layer was
  // taken away and its neighbour was not.
  EXPECT_EQ(net.routeLayers & 3, 2u);
  DbAttr spacing;
  AttrGet(kAttrNetSpacing, kKindNet, NetFind("SPARE"), 1, &spacing);
  // Field 57602 is the one of layer 1, by the same 57600 + 2 * layer.
  EXPECT_EQ(spacing.value, mils(30));
  command(cmd::kUndo);
  EXPECT_EQ(changesSince(before), "");
}

TEST_F(Records, APlaneThatStopsBeingOneLosesItsNetAfterAQuestion) {
  const auto makeLayer = [](const std::string& steps) {
    select(kLayerSheet, LevFind, {"SSBOT"});
    properties(steps);
  };
  // The 0 asks for no particular net, so this counts the planes of the whole board.
  const auto hasPlane = [] { return attributesOf(kAttrNetPlane, kKindNet, 0).size(); };
  makeLayer("click 57236, " + kOk);
  select(kNetSheet, NetFind, {"VCC"});
  run(cmd::kNetLayers, "set " + std::to_string(57600 + 2 * LevFind("SSBOT")) + " 1, " + kOk);
  script::answer(platform::Answer::Cancel);
  makeLayer("click 57232, " + kOk + ", " + kCancel);
  EXPECT_EQ(hasPlane(), 1u);
  makeLayer("click 57232, " + kOk);
  EXPECT_EQ(hasPlane(), 0u);
  // The flag of the net says that it has planes, so it has to go with the last of them and to
  // return with the undo.
  EXPECT_FALSE(NetGetPtr(NetFind("VCC"))->flags & kNetPlaneLayers);
  command(cmd::kUndo);
  EXPECT_EQ(hasPlane(), 1u);
  EXPECT_TRUE(NetGetPtr(NetFind("VCC"))->flags & kNetPlaneLayers);
}

TEST_F(Records, TheFillOfAPourGoesWithCancelOfItsDialog) {
  const auto hatch = [](const std::string& end) {
    open(kObstacleSheet);
    selectRows({{pour()}}, -1);
    script::dialog("click 62544, " + end);
    // An angle of 181 is refused and 45 accepted, so the smaller dialog always ends with OK.
    // Whether its values reach the pour is decided by `end` in the larger one.
    script::dialog("click 62553, set 62556 40, set 62559 181, " + kOk + ", set 62559 45, " + kOk);
    command(cmd::kProperties);
  };
  hatch(kCancel);
  EXPECT_EQ(lastBox(), LangStr(texts::obstacle_options::kAngleRange));
  EXPECT_NE(ObsGetPtr(pour())->fill, kFillCrossHatched);
  hatch(kOk);
  EXPECT_EQ(ObsGetPtr(pour())->fill, kFillCrossHatched);
  EXPECT_EQ(ObsGetPtr(pour())->fillPitch, mils(40));
  EXPECT_EQ(ObsGetPtr(pour())->fillAngle, 45);
}

TEST_F(Records, InALibraryAnObstacleThatIsTiedToAPinStaysInItsFootprint) {
  open(kLibraryWindow);
  const auto choose = [](int list, int entry) {
    // Selecting an entry from the program does not tell the window, so the message that a person's
    // click would cause is sent afterwards, with the list in its low word and the event in the
    // high one.
    platform::setEntrySelected(LibManWindow(), list, entry, true);
    platform::sendMessage(LibManWindow(), platform::WM_COMMAND, list | platform::kChosen << 16);
    script::settle();
  };
  constexpr int kLibraries = 1000, kFootprints = 1001;
  choose(kLibraries, platform::entryCount(LibManWindow(), kLibraries) - 1);
  choose(kFootprints, platform::findEntry(LibManWindow(), kFootprints, "TO220"));
  // From here on the sheets show the library and not the board, so obstacle 1 belongs to the
  // footprint.
  ASSERT_TRUE(LibManUsesOwnDb());
  open(kObstacleSheet);
  const int owner = ObsGetPtr(1)->owner;
  ASSERT_NE(owner, 0);
  selectRows({{1}}, -1);
  script::dialog("set 62511 Free track, set 62537 TOP, click 62548, " + kOk);
  script::dialog("click 62574, set 62578 2, " + kOk);
  command(cmd::kProperties);
  // Tied to pin 2 by the negative number, while the owner is still the footprint.
  EXPECT_EQ(ObsGetPtr(1)->net, -2);
  EXPECT_EQ(ObsGetPtr(1)->owner, owner);
}

TEST_F(Records, TracksFollowAPadThatIsMovedInTheSheet) {
  open(kFootprintSheet);
  const auto before = board();
  selectRows({{SymFind("TO220_U2"), 1}}, -1);
  properties("set 55856 -80, " + kOk);
  // The pad belongs to the footprint, so it moves in the components that use it, and the ends of
  // their tracks have to move along.
  EXPECT_EQ(SymGetPadPtr(SymFind("TO220_U2"), 1)->y, -mils(80));
  EXPECT_TRUE(allEndOnTheirPads());
  command(cmd::kUndo);
  EXPECT_EQ(changesSince(before), "");
}

TEST_F(Records, ALineOfTheDrillChartIsNoModelForANewObstacle) {
  open(kObstacleSheet);
  const int line = pour();
  // Marks the pour in the way in which the lines of the drill chart are marked. A new obstacle
  // modelled on it must be refused before a dialog opens.
  ObsGetPtr(line)->flags |= kObsNotInExtents;
  const auto before = board();
  selectRows({{line}}, -1);
  command(cmd::kNewItem);
  EXPECT_TRUE(script::dialogs().empty());
  EXPECT_EQ(changesSince(before), "");
}

TEST_F(Records, SeveralObstaclesKeepTheirComponentsWhenNoneIsNamed) {
  open(kObstacleSheet);
  const int first = ObsCompFirst(CompFind("U1")), second = ObsCompFirst(CompFind("U3"));
  ObsGetPtr(first)->net = -1;  // tied to a pin, and the other is not
  const auto before = board();
  selectRows({{first}, {second}}, -1);
  script::dialog("click 62546, " + kOk);
  script::dialog(kOk);
  command(cmd::kProperties);
  // Both dialogs must have been opened; otherwise the unchanged board would prove nothing about
  // the second.
  EXPECT_EQ(script::dialogs().size(), 2u);
  EXPECT_EQ(changesSince(before), "");
}

TEST_F(Records, ForAMetricSchematicAHeightIsKeptInMillimetres) {
  DbAttr link;
  AttrGet(kAttrSchematicLink, kDesign, 100, 0, &link);
  // With this value in the link, heights are written in millimetres: 2.54 mm becomes 2.540, where
  // it would otherwise be 100 mils.
  link.value = 101;
  AttrPut(&link);
  open(kObstacleSheet);
  int id = ObsCompFirst(CompFind("U1"));
  while (ObsGetPtr(id)->kind != kObsPlacementOutline) id = ObsNext(id);
  selectRows({{id}}, -1);
  properties("set 62599 2.54 mm, " + kOk);
  DbAttr height;
  ASSERT_TRUE(AttrGet(kAttrPartField, kKindComponent, CompFind("U1"), 121, &height));
  EXPECT_STREQ(NameStr(height.name), "2.540");
}

TEST_F(Records, OnABoardWithJumpersTheFirstViaTakesItsTwinAlong) {
  select(kLayerSheet, LevFind, {"SSBOT"});
  properties("click 57244, " + kOk);
  // Makes the twin from the via if there is none yet. The copy gets a uid of 0, so that it does
  // not pass for the same padstack as its model.
  if (ThruFind("JUMPER") == 0) {
    DbThru twin = *ThruGetPtr(1);
    twin.name = NameCreate("JUMPER"), twin.uid = 0;
    ThruPut(ThruCreate(), &twin);
  }
  open(kPadstackSheet);
  selectRows({{1, 1}}, -1);
  properties("set 56925 70, set 56921 70, " + kOk);
  // A width of 70 mils reaches 35 to either side of the centre.
  EXPECT_EQ(ThruGetPtr(ThruFind("JUMPER"))->level[1].left, mils(35));
}

// Nobody solders a via, so it may join planes without reliefs.
TEST_F(Records, PadsThatAreMadeLikeAViaKeepTheirReliefs) {
  const auto isDirect = [](int id) {
    return (ThruGetPtr(id)->flags & kPadstackDirectToPlane) != 0;
  };
  select(kLayerSheet, LevFind, {"SSBOT"});
  properties("click 57244, " + kOk);
  open(kPadstackSheet);
  selectRows({{1, 1}}, -1);
  properties("set 56909 1, " + kOk);
  ASSERT_TRUE(isDirect(1));
  selectRows({{1, 1}}, -1);
  command(cmd::kNewItem);
  // A new padstack is added at the end, so the count is its id.
  const int pad = recordCount(kKindPadstack);
  EXPECT_FALSE(isDirect(pad)) << "a copy";

  // Under this name the copy is the twin of via 1. The two then share their shape, but not the
  // flag for planes.
  ThruGetPtr(pad)->name = NameCreate("JUMPER");
  for (const int edited : {1, pad}) {  // each takes the other along
    selectRows({{edited, 1}}, -1);
    // The id is part of the size, so the two rounds set different sizes and the second cannot pass
    // on the result of the first.
    properties("set 56925 7" + std::to_string(edited) + ", " + kOk);
    EXPECT_EQ(ThruGetPtr(1)->level[1].left, ThruGetPtr(pad)->level[1].left);
    EXPECT_TRUE(isDirect(1) && !isDirect(pad)) << edited;
  }
  command(cmd::kConvertToJumpers);
  EXPECT_FALSE(isDirect(pad)) << "wire jumpers";
}

TEST_F(Records, ALibraryThatCannotBeReadHidesNoPadstacksOfTheNext) {
  // Building the library makes another database the active one, so the board that is being edited
  // has to be remembered and made active again.
  const int edited = GetActiveDatabase();
  {
    Board library("good");
    library.padstack(1, kShapeRound, 900, 900);
    DbThru padstack = *ThruGetPtr(1);
    padstack.uid = 0;
    padstack.name = NameCreate("FAR");
    ThruPut(ThruCreate(), &padstack);
    ASSERT_EQ(DbSave("good.llb", 0), 1);
  }
  SetActiveDatabase(edited);
  std::ofstream("bad.llb") << "no library";
  // The unreadable library is entered first, so the search meets it before it comes to the good
  // one.
  for (const char* name : {"bad.llb", "good.llb"}) USetProfileString("PADSTACK_LIB", name, name);
  open(kFootprintSheet);
  selectRows({{SymFind("TO220_U2"), 1}}, -1);
  // A padstack from a library is chosen by its name with the library in brackets; OK has to bring
  // it into the board.
  properties("set 55861 far [good.llb], " + kOk);
  EXPECT_STREQ(NameStr(ThruGetPtr(SymGetThru(SymFind("TO220_U2"), 1))->name), "FAR");
}

}  // namespace
