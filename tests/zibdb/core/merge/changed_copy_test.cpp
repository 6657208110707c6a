// Two people go on with copies of one board, and one takes in what the other has done.
#include <gtest/gtest.h>

#include <numeric>

#include "platform/files.h"
#include "support/board.h"
#include "support/copper.h"
#include "support/stored_board.h"
#include "zibdb/attributes.h"
#include "zibdb/core/database/aspects.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/corners.h"
#include "zibdb/datum.h"
#include "zibdb/last_merge.h"
#include "zibdb/lengths.h"
#include "zibdb/own_footprints.h"
#include "zibdb/pin.h"
#include "zibdb/properties.h"
#include "zibdb/repair_opened.h"
#include "zibdb/routed_copper.h"
#include "zibdb/scratch.h"

namespace {

// The tests build a small board, let a copy and the board change apart, and check what
// DbLoadExtended with mode 4 makes of the two. The fixture saves the common state as kBoard;
// makeCopy changes that state and saves it as kCopy; a test then opens kBoard again, changes it
// and calls merge. One open database is shared by all helpers, which reach it through global
// functions, so whichever file was opened last is the one they read and change. Merges are
// repeated to show that a second one alters nothing more, and changeSides lets the copy take in
// the result.
enum Part : int16_t { kU1 = 1, kU2, kX1 };
// Indexed by Part. Ids begin at 1, so entry 0 is only a filler. These are the places as the board
// is first built; code that runs after an opening has to go through there or read the part's
// record.
constexpr Point kPlaces[] = {{}, {100000, 100000}, {200000, 100000}, {150000, 180000}};
constexpr const char *kBoard = "board.ZIB", *kCopy = "copy.ZIB";

/// A board that is opened may move.
Point there(Point at) {
  // The shift is read off U1: if it now stands at (110000, 105000) instead of (100000, 100000),
  // the point (50000, 10000) becomes (60000, 15000). It holds as long as U1 exists and the test
  // has not moved it by itself.
  const DbComp& part = *CompGetPtr(kU1);
  return {at.x + part.x - kPlaces[kU1].x, at.y + part.y - kPlaces[kU1].y};
}
// Pad 1 lies on the origin of the part and the next ones 20000 further up, as SetUp lays them out,
// so pad 3 of U1 is 40000 above pad 1. The record gives the present place, but rotation and side
// are left out, so this fits parts that are neither turned nor mirrored.
Point padAt(PadOf pad) {
  const DbComp& part = *CompGetPtr(pad.component);
  return {part.x, part.y + (pad.pad - 1) * 20000};
}

// A corner with layer 0 starts no track, so the two corners make a link that is still to be
// routed. The net comes to exist with its first link.
void join(const char* net, PadOf a, PadOf b) {
  addRoute(a, b, {{padAt(a), 0}, {padAt(b), 0}}, net);
}

// A merge may bring a part from one side and a track from the other. This walks the connections
// and demands that each end lies exactly on the centre of the pad it belongs to, wherever the part
// has ended up.
void expectTracksAtPads() {
  for (int id = 1; id <= header().connectionCount; ++id) {
    const DbConn& route = *ConnGetPtr(id);
    eachEnd(route, [&](Pin pin) {
      // The pin at which the route begins owns the first corner, and the other pin the last one.
      const DbCrn& end = route.corner[pin == fromPin(route) ? 0 : route.cornerCount - 1];
      EXPECT_EQ(placeOf(end), PlacedPad(*CompGetPtr(pin.component), pin.pad).at) << id;
    });
  }
}

/// A record has room for more corners than the type.
template <class Change>
void changePour(Change change) {
  // The pour of SetUp is obstacle 1. The change is made in a buffer and then stored, so this needs
  // a board on which obstacle 1 has not been deleted.
  const ScratchObs pour;
  ObsGet(1, pour.get());
  change(*pour);
  ObsPut(1, pour.get());
}

// The fixture leaves kBoard on the disk as the common ancestor of both sides. Tests that run
// through several cases call SetUp again, which writes a fresh kBoard and so drops what the last
// case has saved there.
struct ChangedCopy : testing::Test {
  void SetUp() override {
    // Flags is global and would stay set for later tests, so TearDown clears it.
    Flags['b' - 'a'] = 1;  // nobody is shown the report
    Board board("board", 2);
    definePadstack(1, 600);
    // The ids of the parts follow from the order in which they are made, so this list has to keep
    // the order of the enum. The pad distances are those that padAt counts on.
    for (const auto& [part, name] : {std::pair{kU1, "U1"}, {kU2, "U2"}, {kX1, "X1"}})
      board.component(name, kPlaces[part]).pad({0, 0}).pad({0, 20000}).pad({0, 40000});
    // GND becomes connection 1, with a straight track on the first layer, and VCC connection 2, a
    // link without a track. Tests delete them by these numbers, so new connections have to come
    // after them.
    addRoute({kU1, 1}, {kU2, 1}, {{padAt({kU1, 1})}, {padAt({kU2, 1}), 0}}, "GND");
    join("VCC", {kX1, 2}, {kX1, 3});
    board.text("NOTE", {50000, 50000});
    // The outline is a triangle whose last corner repeats the first. Tests shift corner 2, the one
    // at (90000, 90000), when the pour is to get another shape.
    board.obstacle({{0, 0}, {90000, 0}, {90000, 90000}, {0, 0}}, 0, kObsCopperPour);
    // The net is looked up by name and therefore has to exist: the routes come first.
    changePour([](DbObs& pour) { pour.net = int16_t(NetFind("GND")); });
    ASSERT_EQ(DbSave(kBoard, 0), 1);
    openBoard(kBoard);  // its layers get their unique ids
    // Saved again so that the ids are in the file. Board and copy both start from it and then
    // agree on them, which lets a merge recognise a layer by something other than its name.
    ASSERT_EQ(DbSave(kBoard, 0), 1);
  }
  void TearDown() override { Flags['b' - 'a'] = 0; }

  // Mode 0 puts the file in the place of what was open, so changes that were not saved are lost.
  // Tests rely on that to get back to the common state. The ASSERT of gtest leaves just this
  // function, so a failed load shows up as a failure while the test itself runs on.
  static void openBoard(const char* path) {
    ASSERT_EQ(DbLoadExtended(path, 0), 1);
    DbBranchUIDs();
  }
  template <class Work>
  static void makeCopy(Work work) {
    // The work starts from kBoard as it was last saved, whatever was open before. Afterwards the
    // copy is still open: what is read now belongs to it, and kBoard has to be opened again before
    // the board is changed.
    openBoard(kBoard), work();
    ASSERT_EQ(DbSave(kCopy, 0), 1);
  }
  /// From here on the copy takes in what has come of it.
  static void changeSides() {
    ASSERT_EQ(DbSave("merged.ZIB", 0), 1);
    // The old copy has to be read before the merged file takes its name. After this the open board
    // is the copy as it was, and the next merge takes in the merged board, since merge reads from
    // the name kCopy.
    openBoard(kCopy), std::filesystem::rename("merged.ZIB", kCopy);
  }
  /// What is reported of it.
  static std::string merge() {
    std::string report;
    // Mode 4 takes the file into the open board instead of replacing it. The file itself stays as
    // it is, so calling this twice in a row merges the same copy again, into a board that already
    // has its changes.
    EXPECT_EQ(DbLoadExtended(kCopy, 4), 1);
    EXPECT_TRUE(platform::readFile("merge.txt", report));
    return report;
  }
};

}  // namespace

/// The copy lacks X1.
TEST_F(ChangedCopy, BringsItsOwnNetUnlessItIsTheSame) {
  // In the last column stands the net in which U1.2 and U2.2 of the copy have to end. In the first
  // case the board has put U1.3 and X1.1 into NET_3, the copy U1.2 and U2.2; no pin is common, so
  // the net of the copy becomes NET_3000. With U1.2 on both sides the two are one net, and so are
  // two nets that bear the typed name SDA.
  const struct {
    const char *what, *net;
    int pin;  ///< of U1, that the board joins to the other
    PadOf other;
    const char* ofFile;
  } cases[] = {{"both got the name offered", "NET_3", 3, {kX1, 1}, "NET_3000"},
               {"between parts of the copy", "NET_3", 3, {kU2, 3}, "NET_3000"},
               {"with a pin in common", "NET_3", 2, {kX1, 1}, "NET_3"},
               {"both typed the name", "SDA", 3, {kX1, 1}, "SDA"}};
  for (const auto& [what, net, pin, other, ofFile] : cases) {
    SCOPED_TRACE(what);
    // The name goes into the lambda by an init capture because not every compiler lets a lambda
    // capture a structured binding directly.
    makeCopy([&, name = net] {
      // The link of VCC ends at X1, so it goes before the part does.
      deleteRecords(kKindConnection, {2}), deleteRecords(kKindComponent, {kX1});
      join(name, {kU1, 2}, {kU2, 2});
    });
    openBoard(kBoard);
    join(net, {kU1, pin}, other);
    // Wanted are the pins of the board before the merge and the two of the copy. Where U1.2 is in
    // NET_3 on both sides the set simply holds it once. The pins of X1 stay in, as the copy's lack
    // of that part must not cost the board its nets.
    std::set<std::string> pins = pinsInNets();
    for (const char* const pad : {"U1.2 ", "U2.2 "}) pins.insert(std::string(pad) + ofFile);
    for (int time = 1; time <= 2; ++time) {
      const std::string report = merge();
      EXPECT_EQ(pinsInNets(), pins);
      // The new name has to be told on the second merge too, since the file still says NET_3; and
      // it must not be told where the nets were found to be the same.
      const bool isTold = report.find("Net NET_3000 is NET_3 in the file") != report.npos;
      EXPECT_EQ(isTold, std::string(ofFile) != net) << report;
    }
  }
}

namespace {

/// The text and the pour of the board itself, by what they are like.
std::vector<std::string> drawings() {
  std::vector<std::string> all;
  // Heights and corners are counted from the datum, so that a board which is shifted as a whole on
  // opening gives the same strings. A text moved up by 6000 gives a number larger by 6000.
  const Point datum{header().datumX, header().datumY};
  DbText note;
  for (int id = TextBoardFirst(); id != 0; id = TextNext(id))
    TextGet(id, &note), all.push_back(note.text + std::to_string(note.y - datum.y) + " turned " +
                                      std::to_string(note.rotation));
  for (int id = ObsBoardFirst(); id != 0; id = ObsNext(id)) {
    const DbObs& pour = *ObsGetPtr(id);
    const char* const net = pour.net > 0 ? NameStr(NetGetPtr(pour.net)->name) : "-";
    all.push_back(net + std::to_string(pour.corner[2].x - datum.x));
  }
  // The order of the records may differ after a merge and does not matter here, so the strings are
  // sorted before they are compared.
  std::ranges::sort(all);
  return all;
}

/// More than there are, by a netlist.
void getParts(const std::string& letter) {
  for (int i = 1; i <= 6; ++i) {
    // Each new part is a copy of X1 under names such as R1 to R6, so X1 has to be there. The
    // unique id is cleared, or seven parts would bear the id of X1.
    DbComp part = *CompGetPtr(kX1);
    part.name = NameCreate((letter + std::to_string(i)).c_str()), part.uid = 0;
    const int id = CompCreate();
    CompPut(id, &part);
    // The id in the netlist is the running number. Two boards that call this with the same letter
    // hold the same six parts; with different letters they have the same numbers on parts of
    // different names, as two designs would.
    DbAttr inNetlist{};
    inNetlist.key = kAttrIdInNetlist, inNetlist.majorKind = kKindComponent;
    inNetlist.majorId = int16_t(id), inNetlist.minorKind = kObjectItself, inNetlist.value = i;
    AttrPut(&inNetlist);
  }
}

int countOf(const std::string& part, const std::string& text) {
  int count = 0;
  // The search goes on one character after each hit, so overlapping hits count as well: "aa" is
  // found twice in "aaa".
  for (size_t at = 0; (at = text.find(part, at)) != text.npos; ++at) ++count;
  return count;
}

}  // namespace

// Each case runs once with the change in the copy and once with it on the board, since a merge has
// to come to the same drawings from both directions.
TEST_F(ChangedCopy, HasTheDrawingsAsOnlyOneHasChangedThem) {
  const auto nothing = [] {};
  const auto moveNote = [](int distance) {
    DbText note;
    TextGet(1, &note), note.y += distance, TextPut(1, &note);
  };
  const auto copyNote = [&] {  // and move the first one away
    DbText note;
    // The new text has the words and the place of the first one but no unique id yet, and the
    // first one then goes up by 6000. Whoever matched texts by words and place would take the new
    // one for the old.
    TextGet(1, &note), note.uid = 0, TextPut(TextCreate(), &note), moveNote(6000);
  };
  // Shape and net change together; both are in the string that drawings makes of a pour.
  const auto changeShape = [] {
    changePour([](DbObs& pour) { pour.corner[2].x -= 30000, pour.net = int16_t(NetFind("VCC")); });
  };
  struct Case {
    const char* what;
    std::function<void()> one, other;
    const char* told;
    // Tells whose drawings remain: those of the side that ran the first function, those of the
    // other side, or those of the file, whichever side that was. The last is for texts that both
    // have moved.
    enum { kOnes, kOthers, kFiles } result = kOnes;
  };
  const Case cases[] = {
      {"a text moved", [&] { moveNote(6000); }, nothing, ""},
      {"a text turned",
       [] {
         DbText note;
         TextGet(1, &note), note.rotation = kFullTurn / 4, TextPut(1, &note);
       },
       nothing, ""},
      {"a text copied", copyNote, nothing, ""},
      {"a pour changed", changeShape, nothing, ""},
      {"a text deleted", [] { deleteRecords(kKindText, {1}); }, nothing, "\"NOTE\" is gone"},
      {"a pour deleted", [] { deleteRecords(kKindObstacle, {1}); }, nothing, "pour of GND is gone"},
      {"a text moved, and deleted by the other", [&] { moveNote(6000); },
       [] { deleteRecords(kKindText, {1}); }, ""},
      {"a text moved by both", [&] { moveNote(6000); }, [&] { moveNote(9000); },
       "\"NOTE\" was changed on both sides", Case::kFiles},
      {"a text and a pour deleted with a part",
       [] {
         deleteRecords(kKindConnection, {2}), deleteRecords(kKindComponent, {kX1});
         deleteRecords(kKindText, {1}), deleteRecords(kKindObstacle, {1});
       },
       nothing, "\"NOTE\" is gone"},
      {"all deleted with most parts, as in a piece of the board",
       [] {
         // Two of three parts are gone here, against one of three in the case before. Such a side
         // counts as a piece of the board, and what it lacks was not deleted from the design: the
         // drawings of the other side have to stay or come back.
         deleteRecords(kKindConnection, {1, 2}), deleteRecords(kKindComponent, {kU2, kX1});
         deleteRecords(kKindText, {1}), deleteRecords(kKindObstacle, {1});
       },
       nothing, "", Case::kOthers},
      {"a text deleted, and a netlist taken in",
       [] { getParts("R"), deleteRecords(kKindText, {1}); }, nothing, "\"NOTE\" is gone"},
      {"a text deleted, and a netlist taken in by both",
       [] { getParts("R"), deleteRecords(kKindText, {1}); }, [] { getParts("R"); },
       "\"NOTE\" is gone"},
  };
  for (const auto& [what, one, other, told, result] : cases)
    for (const bool isInCopy : {true, false}) {
      SCOPED_TRACE(std::string(what) + (isInCopy ? " in the copy" : " on the board"));
      // Starts the pair of files afresh, as the last round has left its own copy and may have left
      // a changed board open.
      SetUp();
      makeCopy(isInCopy ? one : other);
      // The copy is still open after makeCopy, so these are the drawings of the file.
      const std::vector<std::string> ofFile = drawings();
      openBoard(kBoard), isInCopy ? other() : one();
      // With the result kOnes and the change in the copy, both sides of the comparison are true
      // and the file is wanted. With the change on the board they differ, and the board's drawings
      // are wanted. For kOthers it is the reverse, and kFiles asks for the file in both runs.
      const bool isAsFile = result == Case::kFiles || (result == Case::kOnes) == isInCopy;
      const std::vector<std::string> wanted = isAsFile ? ofFile : drawings();
      for (int time = 1; time <= 2; ++time) {
        const std::string report = merge();
        EXPECT_EQ(drawings(), wanted);
        // The message is demanded of the first merge that takes in the change. A change made on
        // the board needs none, and on the second merge there is nothing left to tell.
        EXPECT_TRUE(!isInCopy || time == 2 || report.find(told) != report.npos) << report;
        // The counter that a caller can ask and the lines in the report have to agree, on the
        // second merge as well.
        EXPECT_EQ(drawingsGoneInLastMerge(), countOf(" is gone", report)) << report;
        EXPECT_EQ(countOf("%", report), 0) << report;
      }
    }
}

/// Both have begun from one template.
TEST_F(ChangedCopy, TakesNothingAwayFromAnotherDesign) {
  // U1, U2 and X1 are common from the template, but R1 to R6 stand against C1 to C6. The text and
  // the pour that the copy has deleted were part of its own design, so the board keeps them. With
  // R on both sides, as in the test before, the same deletion would be followed.
  makeCopy([] { getParts("R"), deleteRecords(kKindText, {1}), deleteRecords(kKindObstacle, {1}); });
  openBoard(kBoard), getParts("C");
  const std::vector<std::string> all = drawings();
  merge();
  EXPECT_EQ(drawings(), all);
}

/// With the field of the schematic, or without.
TEST_F(ChangedCopy, EmptiesAValue) {
  // A value stands in two places, in the record of the part and in the attribute that holds the
  // field VALUE. Both are set here, so that neither contradicts the other; without a field the
  // attribute has no name, and the record alone has to carry the change.
  const auto setValue = [](const char* value, bool hasField) {
    DbComp part = *CompGetPtr(kU1);
    part.value = NameCreate(value);
    CompPut(kU1, &part);
    DbAttr field{};
    AttrGet(kAttrPartField, kKindComponent, kU1, SymAttrInt("VALUE"), &field);
    field.minorKind = kDesign, field.name = hasField ? part.value : 0;
    AttrPut(&field);
  };
  for (const bool hasField : {true, false}) {
    openBoard(kBoard), setValue("10k", hasField);
    // The value of 10k is saved into the common state. Otherwise the copy would differ from its
    // ancestor by nothing, and there would be no change to bring.
    ASSERT_EQ(DbSave(kBoard, 0), 1);
    makeCopy([&] { setValue("", hasField); });
    openBoard(kBoard);
    ASSERT_STREQ(NameStr(CompGetPtr(kU1)->value), "10k");
    const std::string report = merge();
    EXPECT_STREQ(NameStr(CompGetPtr(kU1)->value), "") << hasField;
    EXPECT_NE(report.find("U1 now has the value \"\" of the file"), report.npos) << report;
  }
}

TEST_F(ChangedCopy, KnowsALayerThatHasGotAnotherName) {
  makeCopy([] {
    // Name and nickname both change, which leaves no name to match the layer by. A merge that went
    // by names would add the layer as a new one, and the count of layers would rise.
    DbLev bottom = *LevGetPtr(2);
    bottom.name = NameCreate("SOLDER"), bottom.nickname = NameCreate("S");
    LevPut(2, &bottom);
  });
  openBoard(kBoard);
  const int layers = header().layerCount;
  merge();
  EXPECT_EQ(header().layerCount, layers);
}

// ------------------------------------------------------------------------ where parts are

namespace {

// The part is found by name and not by id, as a merge may give ids in another order. The change is
// made on a copy of the record, which then replaces the stored one.
template <class Change>
void changePart(const char* name, Change change) {
  DbComp part = *CompGetPtr(CompFind(name));
  change(part);
  CompPut(CompFind(name), &part);
}

/// Its footprint, under that name.
template <class Change>
void changeFootprint(const char* part, const char* name, Change change) {
  // The new footprint starts as that of the part. Without its unique id and its original it is one
  // in its own right and not a variant of the old one. The part is pointed at it before
  // completeParts runs.
  const ScratchSym footprint;
  SymGet(CompGetPtr(CompFind(part))->footprint, footprint.get());
  footprint->name = NameCreate(name), footprint->uid = 0, footprint->original = 0;
  change(*footprint);
  // A name that is known already gives the id that is overwritten, so there are not two footprints
  // of one name. With the name X1 this changes the footprint that new parts of that kind would
  // get.
  const int known = SymFind(name), id = known != 0 ? known : SymCreate();
  SymPut(id, footprint.get());
  changePart(part, [&](DbComp& record) { record.footprint = int16_t(id); });
  completeParts();
}

// Pad 3 stands for the place because it lies 40000 off the origin: a quarter turn moves it, while
// the origin and pad 1 would stay. Side, lock, value, type and cluster are added, so one string
// tells whether the part has changed in one of these.
std::string placeAndValueOf(const char* name) {
  const DbComp& part = *CompGetPtr(CompFind(name));
  const Point pad = wayBetween({header().datumX, header().datumY}, PlacedPad(part, 3).at);
  return std::to_string(pad.x) + " " + std::to_string(pad.y) +
         (part.flags & kCompBottom ? " below" : "") +
         (part.flags & kCompLocked ? " locked " : " ") +
         (part.flags & kCompNotSelectable ? "not routed " : "") + NameStr(part.value) + " " +
         NameStr(part.partType) +
         (part.cluster != 0 ? std::string(" with ") + NameStr(CompGetPtr(part.cluster)->name) : "");
}

/// Changes each record of the file.
template <class Change>
void rewrite(const char* path, Change change) {
  const auto record = std::make_unique<char[]>(kMaxRecordSize);
  std::filesystem::copy_file(path, "was.ZIB", std::filesystem::copy_options::overwrite_existing);
  ASSERT_TRUE(DbFileOpen("was.ZIB", 'r') == 1 && DbFileOpen(path, 'w') == 1);
  // The record that ends the file is passed on as well, since the kind is looked at after the
  // writing. The change sees records of different kinds in one buffer and has to check the kind
  // before it takes the bytes for a type.
  for (int kind = 0; kind != kKindFileEnd;) {
    DbRead(&kind, record.get());
    change(kind, record.get());
    ASSERT_EQ(DbWrite(kind, record.get()), 1);
  }
  DbFileClose('r'), DbFileClose('w');
}

}  // namespace

/// X1 is changed here, U2 there, and U1 by both.
TEST_F(ChangedCopy, LeavesPartsAsOnlyOneHasChangedThem) {
  // The second argument makes the two changes to U1 differ: the copy passes a quarter of a turn,
  // the board half of one. A change that ignores it, such as the lock, is the same on both sides,
  // and then there is nothing to report.
  const struct {
    const char* what;
    std::function<void(const char* part, int by)> change;
    const char* told;
  } cases[] = {
      {"moved", [](const char* part, int by) { changePart(part, [&](DbComp& p) { p.x += by; }); },
       "U1 was changed on both sides, and now has the place of the file"},
      {"turned",
       [](const char* part, int by) {
         changePart(part, [&](DbComp& p) { p.rotation = int16_t(by); });
       },
       "U1 was changed on both sides, and now has the place of the file"},
      {"put below", [](const char* part, int) { MirrorComp(CompFind(part), 0); }, ""},
      {"locked",
       [](const char* part, int) { changePart(part, [](DbComp& p) { p.flags |= kCompLocked; }); },
       ""},
      {"not to be routed",
       [](const char* part, int) {
         changePart(part, [](DbComp& p) { p.flags |= kCompNotSelectable; });
       },
       ""},
      {"given a value",
       [](const char* part, int by) {
         changePart(part, [&](DbComp& p) { p.value = NameCreate(std::to_string(by).c_str()); });
       },
       "U1 was changed on both sides, and now has the value of the file"},
      {"given a type whose package has its name",
       [](const char* part, int by) {
         // The package and the part type share one name made from the number, so the two sides get
         // different packages, each made on its own board and under an id that the other may use
         // for another name.
         const ScratchPack package;
         const int id = PackCreate();
         DbDefault(kKindPackage, package.get(), id);
         package->name = NameCreate(std::to_string(by).c_str()), PackPut(id, package.get());
         changePart(part, [&](DbComp& p) { p.partType = package->name, p.package = int16_t(id); });
       },
       "U1 was changed on both sides, and now has the part type of the file"},
      {"put into a cluster",
       [](const char* part, int by) {
         // The number picks the head so that the sides disagree on U1: the copy puts it with X1,
         // the board with U2.
         const int head = CompFind(by == kFullTurn / 4 ? "X1" : "U2");
         changePart(part, [&](DbComp& p) { p.cluster = int16_t(head); });
       },
       "U1 was changed on both sides, and now has the cluster of the file"},
  };
  constexpr int kQuarter = kFullTurn / 4;
  for (const auto& [what, change, told] : cases) {
    SCOPED_TRACE(what);
    SetUp();
    makeCopy([&, &change = change] { change("U2", kQuarter), change("U1", kQuarter); });
    openBoard(kCopy);
    // The states wanted for U1 and U2 are read from the stored copy. X1 is read as well, to show
    // below that the board's change to it is visible in the string at all.
    const std::string u1 = placeAndValueOf("U1"), u2 = placeAndValueOf("U2"),
                      x1 = placeAndValueOf("X1");
    openBoard(kBoard), change("X1", kQuarter), change("U1", 2 * kQuarter);
    const std::string onBoard = placeAndValueOf("X1");
    ASSERT_NE(onBoard, x1);
    for (int time = 1; time <= 2; ++time) {
      // The copy wins for U1, which both have changed, while X1 keeps what the board has done to
      // it. The message is asked of the first merge; the empty string used on the second is found
      // in every report.
      const std::string report = merge();
      EXPECT_EQ(placeAndValueOf("U1"), u1);
      EXPECT_EQ(placeAndValueOf("U2"), u2);
      EXPECT_EQ(placeAndValueOf("X1"), onBoard);
      EXPECT_NE(report.find(time == 1 ? told : ""), report.npos) << report;
    }
    // The other direction: the copy, which knows nothing of the merge so far, takes in the merged
    // board and has to show the same parts.
    ASSERT_EQ(DbSave("merged.ZIB", 0), 1);
    openBoard(kCopy);
    ASSERT_EQ(DbLoadExtended("merged.ZIB", 4), 1);
    EXPECT_EQ(placeAndValueOf("X1"), onBoard) << "in the copy";
    EXPECT_EQ(placeAndValueOf("U1"), u1) << "in the copy";
  }
}

TEST_F(ChangedCopy, BringsNoValueThatWasTakenBackAfterASave) {
  const auto setValue = [](const char* value) {
    changePart("U1", [=](DbComp& part) { part.value = NameCreate(value); });
  };
  // The 47k is the common state and the copy was saved with 22k. The open copy then goes back to
  // 47k and takes in its own saved file. Compared with the common state alone, only the file would
  // seem changed and 22k would come back; the merge has to see that the open board is the later
  // one.
  openBoard(kBoard), setValue("47k");
  ASSERT_EQ(DbSave(kBoard, 0), 1);
  makeCopy([&] { setValue("22k"); });
  openBoard(kCopy), setValue("47k"), merge();
  EXPECT_STREQ(NameStr(CompGetPtr(kU1)->value), "47k");
}

// Measured from U1, places do not depend on how the board as a whole lies or where its datum is.
// U1 itself must stay where it is in the tests that use this.
static Point placeFromU1(const char* name) {
  const DbComp &part = *CompGetPtr(CompFind(name)), &u1 = *CompGetPtr(CompFind("U1"));
  return wayBetween({u1.x, u1.y}, {part.x, part.y});
}

/// Another datum and a lock are no places.
TEST_F(ChangedCopy, LeavesPartsWhereTheyAreThoughItHasAnotherDatum) {
  for (const bool isBare : {false, true}) {
    SCOPED_TRACE(isBare);
    SetUp(), openBoard(kBoard);
    // Without the pour and the text there are no drawings that could show how the two boards lie
    // to each other.
    if (isBare) deleteRecords(kKindObstacle, {1}), deleteRecords(kKindText, {1});
    ASSERT_EQ(DbSave(kBoard, 0), 1);
    makeCopy([] {
      // The copy sets another datum, moves U2 and locks X1, and the board moves X1. The shift of
      // the datum must not be added to the parts, and the lock has to arrive without taking the
      // place of X1 in the copy along.
      setDatum(header().datumX + 24000, header().datumY + 12000);
      changePart("U2", [](DbComp& part) { part.y += 6000; });
      changePart("X1", [](DbComp& part) { part.flags |= kCompLocked; });
    });
    const Point u2 = placeFromU1("U2");
    openBoard(kBoard), changePart("X1", [](DbComp& part) { part.y += 9000; });
    const Point x1 = placeFromU1("X1");
    // Twice the board takes in the copy, then the copy takes in the result. A shift that was
    // counted once too often would show in one of the three.
    for (int time = 1; time <= 3; ++time) {
      const std::string report = merge();
      EXPECT_EQ(placeFromU1("U2"), u2);
      EXPECT_EQ(placeFromU1("X1"), x1) << report;
      EXPECT_TRUE(CompGetPtr(CompFind("X1"))->flags & kCompLocked);
      if (time == 2) changeSides();
    }
  }
}

/// Here all parts are placed, two of them together, and the pour gets another shape.
TEST_F(ChangedCopy, BringsATextToItsPlaceWhereAllElseHasMoved) {
  makeCopy([] {
    DbText text;
    TextGet(1, &text), text.uid = 0, std::strcpy(text.text, "NEW"), TextPut(TextCreate(), &text);
  });
  openBoard(kBoard), changePour([](DbObs& pour) { pour.corner[2].x -= 30000; });
  // U1 and U2 go 60000 to the right and X1 9000. Were the text to follow the two parts that moved
  // together, it would come to 110000 from the datum; it has to be at 50000, where the copy has
  // it.
  for (const auto& [name, way] : {std::pair{"U1", 60000}, {"U2", 60000}, {"X1", 9000}})
    changePart(name, [&, by = way](DbComp& part) { part.x += by; });
  merge();
  DbText text;
  // The new text is the second one on the board. The check of its words guards the check of its
  // place.
  TextGet(2, &text);
  ASSERT_STREQ(text.text, "NEW");
  EXPECT_EQ(text.x - header().datumX, 50000);
}

/// Both get X2 by a netlist, which puts it beside the board, and one of them places it.
TEST_F(ChangedCopy, LeavesANewPartWhereSomebodyHasPlacedIt) {
  const auto getX2 = [] {
    DbComp part = *CompGetPtr(kX1);
    // CompAutoSpread runs on both sides, so each has X2 somewhere beside the board without anybody
    // having chosen that place.
    part.name = NameCreate("X2"), part.uid = 0, part.flags |= kCompNotPlaced;
    CompPut(CompCreate(), &part), CompAutoSpread();
  };
  // Moves X2 without touching the flag for a part that is not placed. Which of the two places was
  // chosen has to follow from what changed since.
  const auto place = [] { changePart("X2", [](DbComp& part) { part.x += 200000; }); };
  for (const bool isInCopy : {true, false}) {
    SCOPED_TRACE(isInCopy);
    makeCopy([&] { getX2(), isInCopy ? place() : void(); });
    // The copy is open here. Where the board is the side that places X2, the wanted place is read
    // again once that is done.
    Point wanted = placeFromU1("X2");
    openBoard(kBoard), getX2();
    if (!isInCopy) place(), wanted = placeFromU1("X2");
    for (int time = 1; time <= 3; ++time) {
      merge();
      EXPECT_EQ(placeFromU1("X2"), wanted);
      if (time == 2) changeSides();
    }
  }
}

/// X1 is deleted here, with which U2.2 was joined. A netlist has taken U1.3 off VCC, which goes on.
TEST_F(ChangedCopy, BringsADeletedPartBackWithItsNets) {
  openBoard(kBoard);
  // The new links are connections 3, 4 and 5, after the two of SetUp. Deleting 2, 3 and 4 later
  // takes X1 off both of its nets, which frees U2.2, and takes U1.3 off VCC; connection 5 keeps
  // U1.2 and U2.3 there.
  join("SDA", {kX1, 1}, {kU2, 2});
  join("VCC", {kU1, 2}, {kU1, 3}), join("VCC", {kU1, 2}, {kU2, 3});
  ASSERT_EQ(DbSave(kBoard, 0), 1);
  std::set<std::string> pins = pinsInNets();
  // X1 comes back with its pins, and U2.2 returns to SDA with it. U1.3 stays off VCC, for the
  // board has taken it off a net that it still has.
  pins.erase("U1.3 VCC");
  makeCopy([] { changePart("U1", [](DbComp& part) { part.value = NameCreate("1k"); }); });
  openBoard(kBoard);
  deleteRecords(kKindConnection, {2, 3, 4}), deleteRecords(kKindComponent, {kX1});
  for (const bool isFirst : {true, false}) {
    const std::string report = merge();
    EXPECT_EQ(pinsInNets(), pins) << report;
    // X1 is named as brought back by the first merge. By the second it is on the board already, so
    // the list is empty.
    EXPECT_EQ(partsBackInLastMerge(), std::vector<std::string>(isFirst ? 1 : 0, "X1"));
  }
}

TEST_F(ChangedCopy, KnowsATextThatCameWithAMerge) {
  const auto changeText = [](int id, auto change) {
    DbText text;
    TextGet(id, &text), change(text), TextPut(id, &text);
  };
  makeCopy([&] {
    const int id = TextCreate();
    // The inner function takes the text by value: text 1 is stored again as it was, and the
    // changed copy goes into the new record.
    changeText(1, [&](DbText note) {
      note.uid = 0, std::strcpy(note.text, "REV_B"), note.x += 9000, TextPut(id, &note);
    });
  });
  openBoard(kBoard), merge();
  ASSERT_EQ(DbSave(kBoard, 0), 1);
  // The copy is opened and saved directly, since makeCopy would begin from kBoard and lose the
  // history of this copy. Text 2 is the one that the board has received by the first merge. The
  // second merge has to move it there, not add another REV_B.
  openBoard(kCopy), changeText(2, [](DbText& text) { text.y += 6000; });
  ASSERT_EQ(DbSave(kCopy, 0), 1);
  const std::vector<std::string> inCopy = drawings();
  openBoard(kBoard), merge();
  EXPECT_EQ(drawings(), inCopy);
}

// ------------------------------------------------------------------------ rules

namespace {

/// Of a net on the first layer, and of all on that layer.
void setRules(const char* name, int layer, int length) {
  // Four rules get the same number: two of the net, its spacing on layer 1, and the track spacing
  // of the layer given. The layer is a parameter so that two sides can change different layers;
  // the attribute is for layer 1 regardless.
  DbNet net = *NetGetPtr(NetFind(name));
  net.maxWidth = length, net.color = length;
  NetPut(NetFind(name), &net);
  DbAttr spacing{};
  spacing.key = kAttrNetSpacing, spacing.value = length, spacing.majorKind = kKindNet;
  spacing.majorId = int16_t(NetFind(name)), spacing.minorKind = kKindLayer, spacing.minorId = 1;
  AttrPut(&spacing);
  LevGetPtr(layer)->trackToTrack = length;
}

// The values come in the order in which setRules sets them, so after a call with 1200 the result
// is four times 1200.
std::vector<int> rulesOf(const char* name, int layer) {
  const DbNet& net = *NetGetPtr(NetFind(name));
  DbAttr spacing;
  AttrGet(kAttrNetSpacing, kKindNet, NetFind(name), 1, &spacing);
  return {net.maxWidth, net.color, spacing.value, LevGetPtr(layer)->trackToTrack};
}

}  // namespace

TEST_F(ChangedCopy, LeavesRulesAsOnlyOneHasSetThem) {
  // The parentheses matter: they make four equal numbers, where braces would make the two numbers
  // 4 and 1500.
  const std::vector<int> ofBoard(4, 1500), ofCopy(4, 1200);
  makeCopy([] { setRules("VCC", 2, 1200); });
  openBoard(kBoard), setRules("GND", 1, 1500);
  ASSERT_EQ(DbSave(kBoard, 0), 1);
  for (int time = 1; time <= 2; ++time) {
    const std::string report = merge();
    EXPECT_EQ(rulesOf("VCC", 2), ofCopy);
    EXPECT_EQ(rulesOf("GND", 1), ofBoard);
    // Two rules come from the copy, those of net VCC and those of layer 2. On the second merge
    // they are equal on both sides and nothing is counted.
    EXPECT_EQ(rulesOfLastMerge(), time == 1 ? 2 : 0) << report;
  }
}

TEST_F(ChangedCopy, LeavesEachRuleThatOnlyTheBoardHasSet) {
  // Sets one attribute of GND for number 1 of the given kind, a padstack or a layer, as the
  // board's own rule.
  const auto rule = [](int key, int minorKind) {
    DbAttr attribute{};
    attribute.key = uint8_t(key), attribute.value = 1500, attribute.majorKind = kKindNet;
    attribute.majorId = int16_t(NetFind("GND")), attribute.minorKind = uint8_t(minorKind);
    attribute.minorId = 1;
    AttrPut(&attribute);
  };
  using Change = std::function<void(DbNet&, DbLev&)>;
  // One entry for each field and attribute that the check below reads. A rule that is added to the
  // merge needs an entry here and a place in that list, or its loss goes unnoticed.
  const std::vector<Change> changes = {
      [](DbNet& net, DbLev&) { net.routeLayers = 1; },
      [](DbNet& net, DbLev&) { net.lengthGroup = 2; },
      [](DbNet& net, DbLev&) { net.group = 2; },
      [](DbNet& net, DbLev&) { net.weight = 7; },
      [](DbNet& net, DbLev&) { net.reconnection = kReconnectHorizontal; },
      [](DbNet& net, DbLev&) { net.flags |= kNetNoShove; },
      [](DbNet& net, DbLev&) { net.flags |= kNetNoRipUp; },
      [](DbNet& net, DbLev&) { net.flags |= kNetShare; },
      [](DbNet& net, DbLev&) { net.flags |= kNetTestPoint; },
      [](DbNet& net, DbLev&) { net.minWidth = 300; },
      [](DbNet& net, DbLev&) { net.connWidth = 900; },
      [](DbNet& net, DbLev&) { net.maxWidth = 900; },
      [](DbNet& net, DbLev&) { net.minLength = 900; },
      [](DbNet& net, DbLev&) { net.maxLength = 900; },
      [&](DbNet&, DbLev&) { rule(kAttrNetVia, kKindPadstack); },
      [&](DbNet&, DbLev&) { rule(kAttrNetSpacing, kKindLayer); },
      [&](DbNet&, DbLev&) { rule(kAttrNetWidth, kKindLayer); },
      [](DbNet&, DbLev& layer) { layer.padToPad = 1500; },
      [](DbNet&, DbLev& layer) { layer.trackToPad = 1500; },
      [](DbNet&, DbLev& layer) { layer.trackToTrack = 1500; },
      [](DbNet&, DbLev& layer) { layer.viaToVia = 1500; },
      [](DbNet&, DbLev& layer) { layer.padToVia = 1500; },
      [](DbNet&, DbLev& layer) { layer.trackToVia = 1500; },
      [](DbNet&, DbLev& layer) { layer.spacing7 = 1500; }};
  // The copy has to differ in something, or there would be nothing to take in. It changes no rule,
  // so the rules of the board must come through untouched.
  makeCopy([] { changePart("U2", [](DbComp& part) { part.x += 6000; }); });
  for (size_t i = 0; i < changes.size(); ++i) {
    openBoard(kBoard);
    DbNet net = *NetGetPtr(NetFind("GND"));
    // The net is a copy that has to be stored again, while the layer is changed where it lies. The
    // reopening at the start of the round has put back the rules of the round before, so just one
    // differs.
    changes[i](net, *LevGetPtr(1)), NetPut(NetFind("GND"), &net);
    const auto rules = [] {
      std::vector<int> all;
      const DbNet& now = *NetGetPtr(NetFind("GND"));
      const DbLev& layer = *LevGetPtr(1);
      all = {now.routeLayers,  now.lengthGroup,    now.group,      now.weight,
             now.reconnection, now.flags,          now.minWidth,   now.connWidth,
             now.maxWidth,     now.minLength,      now.maxLength,  layer.padToPad,
             layer.trackToPad, layer.trackToTrack, layer.viaToVia, layer.padToVia,
             layer.trackToVia, layer.spacing7};
      // The attributes are added one value after the other, so one that is lost or doubled changes
      // the length of the list.
      for (const int key : {kAttrNetVia, kAttrNetSpacing, kAttrNetWidth})
        for (const DbAttr& one : attributesOf(key, kKindNet, NetFind("GND")))
          all.push_back(one.value);
      return all;
    };
    const std::vector<int> before = rules();
    merge();
    EXPECT_EQ(rules(), before) << "rule " << i;
  }
}

TEST_F(ChangedCopy, TellsOfRulesThatBothHaveSet) {
  makeCopy([] { setRules("GND", 1, 1200); });
  openBoard(kBoard), setRules("GND", 1, 1500);
  // The name of the layer is read before the merge runs, since the definitions are carried out
  // from left to right.
  const std::string layer = NameStr(LevGetPtr(1)->name), report = merge();
  EXPECT_EQ(rulesOf("GND", 1), std::vector<int>(4, 1200));
  EXPECT_NE(report.find("Net GND now has the rules of the file"), report.npos) << report;
  EXPECT_NE(report.find("Layer " + layer + " now has the spacings"), report.npos) << report;
  // GND and layer 1 are the two that are counted; the single values in them are not counted one by
  // one.
  EXPECT_EQ(rulesOfLastMerge(), 2);
}

/// The board was begun from it.
TEST_F(ChangedCopy, HasTheRulesOfATemplate) {
  std::vector<int> ofTemplate;
  // The copy keeps nets and layers but no parts. Its rules are noted while it is open, before it
  // is saved.
  makeCopy([&] {
    deleteRecords(kKindConnection, {1, 2}), deleteRecords(kKindComponent, {kU1, kU2, kX1});
    ofTemplate = rulesOf("GND", 1);
  });
  openBoard(kBoard), setRules("GND", 1, 1500);
  const std::string report = merge();
  // Only the board has changed these rules, so between two copies of a design they would stay at
  // 1500. A file without parts is taken for its rules, and these win: the width of the net and the
  // spacing of the layer go back.
  EXPECT_EQ(rulesOf("GND", 1).front(), ofTemplate.front());
  EXPECT_EQ(rulesOf("GND", 1).back(), ofTemplate.back());
  EXPECT_EQ(report.find("is not in the file"), report.npos) << "that hides what counts";
  EXPECT_EQ(rulesOfLastMerge(), 2);
}

// ------------------------------------------------------------------------ what both have routed

namespace {

// Pad 1 of each part, the one used for GND.
constexpr PadOf kU1Gnd = {kU1, 1}, kU2Gnd = {kU2, 1}, kX1Gnd = {kX1, 1};

// The points of the way are written in the places of kPlaces and shifted here, while the two ends
// are read from the parts. A part that is to move has to move before this is called. Corners are
// on the first layer by default, and the last gets layer 0 because no track starts there. An empty
// way gives one straight track.
void route(PadOf a, std::initializer_list<Point> way, PadOf b, const char* net) {
  std::vector<Bend> corners{{padAt(a)}};
  for (const Point at : way) corners.push_back({there(at)});
  corners.push_back({padAt(b), 0});
  addRoute(a, b, corners, net);
}
// Takes the links away along with their tracks, so the pins leave the net until they are joined
// again.
void unroute(const char* net) { deleteRecords(kKindConnection, connectionsOf(NetFind(net))); }

// GND goes from U1 straight to U2 when the copy is made, and SDA is open.
void gndAlsoBelow() { route(kU1Gnd, {{100000, 50000}, {200000, 50000}}, kU2Gnd, "GND"); }
// The way has three tracks: down from U1 to y 50000, across to x 200000, and up to U2. Where a
// case asks for three tracks of GND, it asks for this way.
void gndBelow() { unroute("GND"), gndAlsoBelow(); }
// Between (100000, 120000) and (130000, 80000) the track crosses the height of 100000, on which
// GND runs straight from U1 to U2. It fits only after GND has been led away or taken up.
void sdaThrough() {  // where GND was
  unroute("SDA");
  route({kU1, 2}, {{130000, 80000}, {170000, 80000}}, {kU2, 2}, "SDA");
}
// At x 150000 the track goes from y 65000 down to 30000 and so cuts the way of gndBelow, which
// runs across at y 50000. The straight track of GND at y 100000 stays clear of it.
void vccAcross() {  // the way below
  unroute("VCC");
  route({kX1, 2},
        {{230000, 200000},
         {230000, 65000},
         {150000, 65000},
         {150000, 30000},
         {250000, 30000},
         {250000, 220000}},
        {kX1, 3}, "VCC");
}
void gndToX1() { route(kU2Gnd, {{240000, 100000}, {240000, 180000}}, kX1Gnd, "GND"); }
// The track leaves X1 to the left and ends in a via at (60000, 30000), which lies inside the
// triangle of the pour. From there to U2 the layer is 0, so that stretch is still a link. That
// makes two tracks.
void gndToPour() {  // from X1
  unroute("GND");
  addRoute(kX1Gnd, kU2Gnd,
           {{padAt(kX1Gnd)},
            {there({60000, 180000})},
            {there({60000, 30000}), 0, 1},
            {padAt(kU2Gnd), 0}},
           "GND");
}
// Has no second pin: the route ends at the via in the pour.
void stubToPour() {
  addRoute(kX1Gnd, {0, 0}, {{padAt(kX1Gnd)}, {there({60000, 30000}), 0, 1}}, "GND");
}
// The open counterpart of gndToPour: X1 and U2 are joined and U1 is left out of GND.
void openPour() { unroute("GND"), join("GND", kX1Gnd, kU2Gnd); }
void openGnd() { unroute("GND"), join("GND", kU1Gnd, kU2Gnd); }

/// Changes layers at that via.
void gndOver(Point via) {
  // The via has padstack 1. The track before it is on layer 1 and the one behind it on layer 2, so
  // the route has three corners, two tracks and one via, the numbers that later checks count.
  unroute("GND");
  addRoute(kU1Gnd, kU2Gnd, {{padAt(kU1Gnd)}, {there(via), 2, 1}, {padAt(kU2Gnd), 0}}, "GND");
}

void renameNet(const char* from, const char* to) {
  // The record keeps its id, so the connections that refer to it go along with the new name.
  const int id = NetFind(from);
  DbNet net = *NetGetPtr(id);
  net.name = NameCreate(to);
  NetPut(id, &net);
}
// Unlike changePart this has the pending connections repaired, so that the ends of links come to
// the new place of the pads.
void move(Part id, int distance) {
  DbComp part = *CompGetPtr(id);
  part.x += distance;
  CompPut(id, &part);
  changeHeader([](dbView& header) { header.flags |= kPendingConnections; });
  DbRepair();  // links follow
}
// The old track goes before the part moves, and the new one is laid after, since the places of the
// pads are read at that moment.
void gndToMovedU2() { unroute("GND"), move(kU2, 20000), route(kU1Gnd, {}, kU2Gnd, "GND"); }
/// With other centres, but they cover the former ones.
void enlargePadsOfU2() {
  definePadstack(3, 1200);
  DbThru large = *ThruGetPtr(3);
  large.name = NameCreate("LARGE"), ThruPut(3, &large);
  // The pads shift by 900 and have a radius of 1200, so the former centre still lies on the pad,
  // and a track that ends there is still joined to it. The merge then has to bring the end to the
  // new centre.
  changeFootprint("U2", "OTHER", [](DbSym& footprint) {
    for (int pad = 1; pad <= footprint.padCount; ++pad)
      footprint.pad[pad].x += 900, footprint.pad[pad].padstack = 3;
  });
}
// Lengths are rounded when they are converted, so going to this unit and back can leave them a
// little off: a rule of 1201 comes back as 1200 in a later test. A merge must not take that for a
// change.
void makeMetric() { convertToUnit({1.0 / 25400, 1, true}); }

int addPart(Point at) {
  DbComp part = *CompGetPtr(kX1);
  // The place is written as in kPlaces and shifted to the open board. The part is X1 under another
  // name and without its unique id, so it has three pads like the others.
  at = there(at);
  part.name = NameCreate("X2"), part.uid = 0, part.x = at.x, part.y = at.y;
  const int id = CompCreate();
  CompPut(id, &part);
  return id;
}

}  // namespace

TEST_F(ChangedCopy, BringsItsTracksAndCostsNone) {
  const auto nothing = [] {};
  const std::string kept = "keeps the tracks of the board", both = "has tracks of both";
  // The first function makes the common state, the other two the changes of each side. When
  // isAsBoard holds, the merge must leave the board exactly as it was. Otherwise the result of the
  // first merge is what the second may not change. With 0 the tracks are not counted.
  const struct {
    const char* what;
    std::function<void()> before, inCopy, onBoard;
    std::string open;  ///< nets that are open then, but for VCC and SDA as they came
    std::string told = "";
    bool isAsBoard = true;
    size_t tracks = 0;  ///< of GND, where its way counts
  } cases[] = {
      {"rerouted, and another net through there", nothing, nothing,
       [] { gndBelow(), sdaThrough(); }, ""},
      {"rerouted, and a part put there", nothing, nothing,
       [] {
         // The new part sits on the middle of the straight way between U1 and U2, where the copy
         // still has its track. The old track must not come back through it.
         gndBelow(), addPart({150000, 100000});
       },
       ""},
      {"unrouted for another net", nothing, nothing, [] { openGnd(), sdaThrough(); }, "GND"},
      {"one of two joins rerouted, and one made", [] { join("GND", kU2Gnd, kX1Gnd); }, nothing,
       [] { gndBelow(), gndToX1(); }, ""},
      {"a part moved with its track", nothing, nothing, gndToMovedU2, ""},
      {"a part moved there, and given larger pads here", nothing, gndToMovedU2, enlargePadsOfU2, "",
       "", false},
      {"a part moved here, and given larger pads there", nothing, enlargePadsOfU2, gndToMovedU2, "",
       "", false},
      {"routed there to a part that was tried elsewhere here", openGnd,
       [] { unroute("GND"), route(kU1Gnd, {}, kU2Gnd, "GND"); },
       [] { move(kU2, 20000), DbSave("saved.ZIB", 0), move(kU2, -20000); }, "", "", false},
      {"a track led through the room of a part that was deleted here", vccAcross, nothing,
       [] { unroute("VCC"), deleteRecords(kKindComponent, {kX1}), gndBelow(); }, "", "", false, 3},
      {"a part moved there without its track, which was rerouted here", nothing,
       [] { move(kU2, 20000), openGnd(); }, gndBelow, "GND", "has lost the tracks at pins", false},
      {"each has made one join", [] { openGnd(), join("GND", kU2Gnd, kX1Gnd); },
       [] { unroute("GND"), route(kU1Gnd, {}, kU2Gnd, "GND"), join("GND", kU2Gnd, kX1Gnd); },
       [] { openGnd(), gndToX1(); }, "", "", false},
      {"a part joined there, all rerouted here", nothing,
       [] {
         // The part is made first, as an argument, so that route can read the place of its pad.
         // The copy joins a new pin to U2 while the board reroutes the rest; the link has to
         // arrive without the old track.
         route(kU2Gnd, {}, {int16_t(addPart({260000, 100000})), 1}, "GND");
       },
       [] { gndBelow(), sdaThrough(); }, "", "", false},
      {"rerouted there", nothing, gndBelow, sdaThrough, "", "", false, 3},
      {"rerouted there for another net, and a pin joined to it here", nothing,
       [] { gndBelow(), sdaThrough(); }, gndToX1, "", "", false},
      {"rerouted there, and a change here taken back after a backup", nothing, gndBelow,
       [] { openGnd(), DbBackup(), unroute("GND"), route(kU1Gnd, {}, kU2Gnd, "GND"); }, "", "",
       false, 3},
      {"a via moved a little there",
       [] {
         gndOver({150000, 100000});
       },
       [] {
         // The via moves by 300, half the radius of its padstack. Two tracks have to remain, and
         // not the old and the new pair together.
         gndOver({150300, 100000});
       },
       nothing, "", "", false, 2},
      {"rerouted there, and the net renamed", [] { renameNet("GND", "MASS"); },
       [] { renameNet("MASS", "GND"), DbSave(kCopy, 0), gndBelow(); }, nothing, "", "", false, 3},
      {"rerouted there, in the way of a new track", nothing, [] { gndBelow(), sdaThrough(); },
       vccAcross, "", kept},
      {"locked here, and rerouted there", nothing, gndBelow,
       [] {
         // The lock is set on the first corner of each connection. It does not keep the copy's way
         // out; the report has to say that the tracks of the file were taken.
         for (const int id : connectionsOf(NetFind("GND")))
           ConnGetPtr(id)->corner[0].flags |= kCornerLocked;
       },
       "", "has the tracks of the file", false, 3},
      {"both have made the same join", openGnd, gndBelow,
       [] {
         unroute("GND");
         route(kU1Gnd, {{120000, 80000}, {180000, 80000}}, kU2Gnd, "GND");
       },
       "", kept},
      {"taken up there", nothing, openGnd, nothing, ""},
      {"a way to a pour taken up there", gndToPour, openPour, nothing, "GND"},
      {"a way to a pour taken up here", gndToPour, nothing, openPour, "GND", both, false, 2},
      {"rerouted there, and a way to a pour taken up",
       [] { gndToPour(), route(kU1Gnd, {}, kU2Gnd, "GND"); },
       [] { gndBelow(), join("GND", kU2Gnd, kX1Gnd); }, nothing, "GND", "", false, 5},
      {"a track there that ends in a pour", [] { join("GND", kU2Gnd, kX1Gnd); }, stubToPour,
       gndAlsoBelow, "GND", both, false},
      {"taken up there for another net", nothing, [] { openGnd(), sdaThrough(); }, nothing, "GND",
       "is open where", false},
      {"taken up here", nothing, nothing, openGnd, "", both, false},
      {"taken up by both, and laid again there", nothing,
       [] { openGnd(), DbSave(kCopy, 0), unroute("GND"), route(kU1Gnd, {}, kU2Gnd, "GND"); },
       [] { openGnd(), DbSave("saved.ZIB", 0); }, "", "", false},
      {"the copy was metric for a while", nothing,
       [] {
         // The unit is kept before the conversion so that the copy goes back to it. What differs
         // then is rounding.
         const BoardUnit unit = unitOf(header());
         makeMetric(), convertToUnit(unit);
       },
       nothing, "", "", false},
      {"made metric here, where a track is nearly upright",
       [] {
         // The two corners are 1 apart in x over a height of 40000. Rounding to the other unit can
         // make that track upright, which must not look like another way.
         unroute("GND"), route(kU1Gnd, {{150001, 50000}, {150000, 90000}}, kU2Gnd, "GND");
       },
       nothing, makeMetric, "", "", false},
      {"rerouted here over the place of a part", nothing, nothing,
       [] {
         // X1 has to leave first: its pad 2 was at (150000, 200000), just where the new track
         // passes. The merge has to go by the new place of X1, not by the one that the copy still
         // has.
         move(kX1, 60000), unroute("GND");
         route(kU1Gnd, {{100000, 200000}, {200000, 200000}}, kU2Gnd, "GND");
       },
       ""},
      {"the copy lacks X1", gndToX1,
       [] {
         // The nets of X1 are opened before the part is deleted, then GND is laid again between
         // the two parts that remain.
         unroute("GND"), unroute("VCC"), deleteRecords(kKindComponent, {kX1});
         route(kU1Gnd, {}, kU2Gnd, "GND");
       },
       [] { gndBelow(), gndToX1(), sdaThrough(); }, ""},
  };
  for (const auto& [what, before, inCopy, onBoard, open, told, isAsBoard, tracks] : cases) {
    SCOPED_TRACE(what);
    SetUp();
    openBoard(kBoard), join("SDA", {kU1, 2}, {kU2, 2}), before();
    ASSERT_EQ(DbSave(kBoard, 0), 1);
    makeCopy(inCopy);
    openBoard(kBoard), onBoard();
    // The snapshot is taken before the merge. Where the board may change, it is replaced after the
    // first merge, so that the second is held against the first.
    StoredBoard merged;
    for (int time = 1; time <= 2; ++time) {
      const std::string report = merge();
      EXPECT_NE(report.find(told.empty() || time == 2 ? "" : "Net GND " + told), report.npos)
          << report;
      // No case here ends with tracks that had to be given up for want of room, so the report must
      // not speak of it.
      EXPECT_EQ(report.find("unrouted"), report.npos) << report;
      EXPECT_EQ(unroutedPieces(NetFind("GND")) != 0, open == "GND");
      if (tracks != 0) {
        EXPECT_EQ(copperOf(NetFind("GND")).tracks.size(), tracks);
      }
      if (time == 1 && !isAsBoard) merged = StoredBoard();
      EXPECT_EQ(StoredBoard().changesSince(merged), "");
      expectTracksAtPads();
    }
    // Whoever has the copy comes to the same by taking that board in, but for rounding.
    if (std::string(what).find("metric") != std::string::npos) continue;
    ASSERT_EQ(DbSave("merged.ZIB", 0), 1);
    openBoard(kCopy);
    ASSERT_EQ(DbLoadExtended("merged.ZIB", 4), 1);
    EXPECT_EQ(StoredBoard().changesSince(merged), "") << "in the copy";
  }
}

namespace {

// The corners are changed where they lie in the record, the last one included. The parameter is a
// plain function pointer, so the lambdas given to it cannot capture anything.
void changeGnd(void (*change)(DbCrn& corner)) {
  for (const int id : connectionsOf(NetFind("GND")))
    for (DbCrn& corner : std::span(ConnGetPtr(id)->corner, size_t(ConnGetPtr(id)->cornerCount)))
      change(corner);
}
// Corners without a via have 0 and keep it. Padstack 2 has to be defined before this is used.
void enlargeVias() {
  changeGnd([](DbCrn& corner) { corner.via = corner.via != 0 ? 2 : 0; });
}
void lockGnd() {
  changeGnd([](DbCrn& corner) { corner.flags |= kCornerLocked; });
}
// After gndOver just one corner starts a track on layer 1, so this locks one of three.
void lockFirst() {
  changeGnd([](DbCrn& corner) { corner.flags |= corner.layer == 1 ? kCornerLocked : 0; });
}
void widenFirst() {  // of two tracks
  changeGnd([](DbCrn& corner) { corner.width += corner.layer == 1 ? 120 : 0; });
}
// The routing flags are cleared before the new ones are set, and other flags of the net stay.
void setRouting(int flags) {
  DbNet net = *NetGetPtr(NetFind("GND"));
  net.flags = int16_t((net.flags & ~kRoutingFlags) | flags), NetPut(NetFind("GND"), &net);
}

/// "2 large, 1 locked, not routed". Of a connection its last corner is locked, too.
std::string detailsOfGnd() {
  // Static because the lambda below may not capture. They are set to 0 on each call, or the counts
  // would add up.
  static int large, locked;
  large = locked = 0;
  changeGnd([](DbCrn& corner) {
    large += corner.via == 2, locked += (corner.flags & kCornerLocked) != 0;
  });
  const int flags = NetGetPtr(NetFind("GND"))->flags;
  return std::to_string(large) + " large, " + std::to_string(locked) + " locked" +
         (flags & kNetNotSelectable ? ", not routed" : "") +
         (flags & kNetLeftToPlanes ? ", left to planes" : "");
}

}  // namespace

TEST_F(ChangedCopy, HasLocksAndViasAsOnlyOneHasSetThem) {
  const auto nothing = [] {};
  const auto sdaBesideVia = [] {
    // The corner lies 1900 above the centre of the via of GND. A radius of 600 leaves 1300 to the
    // line of the track, one of 1500 just 400, too little for the track and its spacing.
    unroute("SDA"), route({kU1, 2}, {{150000, 101900}}, {kU2, 2}, "SDA");
  };
  // The route of GND has three corners. If the other side has widened one track, its corner keeps
  // the state of that side, so two of three locks arrive. If both have set locks, those of the
  // board stand: one where the copy has locked all, three where the board has.
  const struct {
    const char* what;
    std::function<void()> one, other;
    std::string result, resultHere = "";  ///< if it is another where the board has changed it
  } cases[] = {
      {"larger vias", enlargeVias, nothing, "1 large, 0 locked"},
      {"larger vias, and another net led past", enlargeVias, sdaThrough, "1 large, 0 locked"},
      {"larger vias, and a track widened", enlargeVias, widenFirst, "1 large, 0 locked"},
      {"larger vias, and all locked", enlargeVias, lockGnd, "1 large, 3 locked"},
      {"not to be routed", [] { setRouting(kNetNotSelectable); }, nothing,
       "0 large, 0 locked, not routed"},
      {"left to planes", [] { setRouting(kNetNotSelectable | kNetLeftToPlanes); }, nothing,
       "0 large, 0 locked, left to planes"},
      {"locked", lockGnd, nothing, "0 large, 3 locked"},
      {"locked, and one of two tracks widened", lockGnd, widenFirst, "0 large, 2 locked"},
      {"locked, and one of two tracks locked by the other", lockGnd, lockFirst, "0 large, 1 locked",
       "0 large, 3 locked"},
  };
  openBoard(kBoard), definePadstack(1, 600), definePadstack(2, 1500);
  join("SDA", {kU1, 2}, {kU2, 2}), gndOver({150000, 100000});
  ASSERT_EQ(DbSave(kBoard, 0), 1);
  for (const auto& [what, one, other, result, resultHere] : cases)
    for (const bool isInCopy : {true, false}) {
      SCOPED_TRACE(std::string(what) + (isInCopy ? " there" : " here"));
      // The copy gets one change and the board the other, and the outer loop then swaps them.
      makeCopy(isInCopy ? one : other), openBoard(kBoard), isInCopy ? other() : one();
      for (int time = 1; time <= 3; ++time) {
        const std::string report = merge();
        EXPECT_EQ(detailsOfGnd(), isInCopy || resultHere.empty() ? result : resultHere) << report;
        if (time == 2) changeSides();
      }
    }
  // A track that lies too near to where the larger via would be.
  makeCopy(enlargeVias), openBoard(kBoard), sdaBesideVia();
  // The padstack can come only where there is room for it. The via keeps its old size, and the
  // report counts it.
  EXPECT_NE(merge().find("Net GND has no room for some vias of one side: 1"), std::string::npos);
  EXPECT_EQ(detailsOfGnd(), "0 large, 0 locked");
}

/// Its notes lack all that is noted since. That is no change, which would keep the tracks away.
TEST_F(ChangedCopy, BringsItsTracksToABoardOfAFormerVersion) {
  openBoard(kBoard), gndOver({150000, 100000});
  ASSERT_EQ(DbSave(kBoard, 0), 1);
  // The copy is made from the stripped board below, so both sides lack these notes in their common
  // state. Where nothing is noted, the merge cannot tell from the notes whether the board has
  // changed its tracks.
  rewrite(kBoard, [](int kind, char* record) {
    auto* const head = reinterpret_cast<DbUnknown*>(record);
    if (kind != kKindUnknown || !isSaveHistory(*head) || head->key == 0) return;
    Noted* const first = reinterpret_cast<Noted*>(head + 1);
    // The length counts from the start of the record, head included, so the items lie between the
    // end of the head and this point.
    Noted* const end = reinterpret_cast<Noted*>(record + head->length);
    const auto isLater = [](const Noted& item) {
      return item.aspect >= kRouting && item.aspect < kNetOfPin;
    };
    // The items that stay are moved up in their order and the record is cut behind the last of
    // them. The new length is again counted from the start of the record.
    head->length = uint16_t(reinterpret_cast<char*>(std::remove_if(first, end, isLater)) - record);
  });
  makeCopy(gndBelow), openBoard(kBoard), repairOpenedBoard();
  merge();
  // Three tracks are the way below that the copy has laid. The board itself had two, through its
  // via.
  EXPECT_EQ(copperOf(NetFind("GND")).tracks.size(), 3u);
}

namespace {

// A free via is stored as a component with one pad, so that links can end at it. It gets padstack
// 1 through a footprint made for that, and belongs to no net until a link joins it to a pin.
int putFreeVia(Point at) {
  const int id = FrViaCreate();
  DbComp via;
  DbDefault(kKindComponent, &via, id);
  via.freeVia = kFreeVia, via.footprint = int16_t(FrViaPadstackFootprint(1));
  via.x = there(at).x, via.y = there(at).y;
  FrViaPut(id, &via);
  return id;
}
/// Into the pour.
void stitch(Point at) {
  // The link from U1 to the via has layer 0 at both corners, so there is no track: the pour is
  // what joins them.
  addRoute(kU1Gnd, {putFreeVia(at), 1}, {{padAt(kU1Gnd), 0}, {there(at), 0}}, "GND");
}
void linkToVcc(int via, Point at) {
  const PadOf pin{kX1, 2};
  addRoute(pin, {via, 1}, {{padAt(pin), 0}, {there(at), 0}}, "VCC");
}
void stitchVcc(Point at) { linkToVcc(putFreeVia(at), at); }

/// Those of the pins that are joined to it.
std::string netsOfVia(int id) {
  // The names are put together without anything between them. A via that is wrongly joined to two
  // nets gives GNDVCC, which no case expects, and one without links gives an empty string.
  std::set<std::string> nets;
  for (int route = 1; route <= header().connectionCount; ++route)
    eachEnd(*ConnGetPtr(route), [&](Pin pin) {
      if (pin.component == id) nets.insert(NameStr(NetGetPtr(ConnGetPtr(route)->net)->name));
    });
  return std::accumulate(nets.begin(), nets.end(), std::string());
}

struct Stitch {
  Point at;
  std::string net;
  // Not explicit, so that a bare point in the lists of the cases stands for a via of GND there.
  Stitch(Point place, const char* ofNet = "GND") : at(place), net(ofNet) {}
};

/// The via, with its links gone.
int unlink(Point at) {
  // Searches from the last component down, and the place has to match exactly. The caller must
  // name a place where a free via lies, since nothing else ends the loop.
  int id = header().componentCount;
  while (!isFreeVia(id) || Point{CompGetPtr(id)->x, CompGetPtr(id)->y} != there(at)) --id;
  // The links are gathered first and deleted together, so the list is not changed while it is
  // walked. Only links of GND are looked at; the via itself stays, with its id.
  std::vector<int> links;
  for (const int link : connectionsOf(NetFind("GND")))
    eachEnd(*ConnGetPtr(link), [&](Pin pin) {
      if (pin.component == id) links.push_back(link);
    });
  deleteRecords(kKindConnection, links);
  return id;
}
void deleteStitch(Point at) { deleteRecords(kKindComponent, {unlink(at)}); }
/// Moves the via from there.
PadOf moveVia(Point to, Point from) {
  // The record is kept, so the via has the same unique id at its new place and a merge can see
  // that it was moved, not replaced. Its links are gone, and the caller makes new ones from the
  // pin returned.
  const int id = unlink(from);
  DbComp via = *CompGetPtr(id);
  via.x = there(to).x, via.y = there(to).y, CompPut(id, &via);
  return {int16_t(id), 1};
}
void linkTo(Point to, Point from) {
  addRoute(kU1Gnd, moveVia(to, from), {{padAt(kU1Gnd), 0}, {there(to), 0}}, "GND");
}
/// With a track that may still end on its way.
void leadTo(Point to, Point from, std::optional<Point> end = {}) {
  std::vector<Bend> way = {{padAt(kU1Gnd)}, {there(to), 0}};
  // The extra corner has layer 0, so the track from U1 ends there and the rest of the way to the
  // via is a link. Without it the track goes on to the via. With the same place for both points
  // this turns a link into a track.
  if (end) way.insert(way.begin() + 1, {there(*end), 0});
  addRoute(kU1Gnd, moveVia(to, from), way, "GND");
}

}  // namespace

TEST_F(ChangedCopy, BringsNoLargerViaWhereAFreeOneHasComeTooNear) {
  openBoard(kBoard), definePadstack(1, 600), definePadstack(2, 1500), gndOver({150000, 100000});
  ASSERT_EQ(DbSave(kBoard, 0), 1);
  // The free via lies 2200 from the via of GND. With radii of 600 and 1500 just 100 would be left
  // between them, against 1000 with the present size.
  makeCopy(enlargeVias), openBoard(kBoard), stitchVcc({150000, 102200});
  EXPECT_NE(merge().find("Net GND has no room for some vias of one side: 1"), std::string::npos);
  EXPECT_EQ(detailsOfGnd(), "0 large, 0 locked");
}

TEST_F(ChangedCopy, HasNoOtherViasWhereTheyWouldNotDo) {
  openBoard(kBoard), definePadstack(1, 600), definePadstack(2, 600, 2), gndOver({150000, 100000});
  ASSERT_EQ(DbSave(kBoard, 0), 1);
  makeCopy([] {
    // In the copy all of GND goes to layer 2, where the other padstack suffices. The board has
    // widened its track on the first layer and keeps it, and that track could not be joined to a
    // via without copper on its layer.
    enlargeVias(), changeGnd([](DbCrn& corner) { corner.layer = corner.layer != 0 ? 2 : 0; });
  });
  openBoard(kBoard), widenFirst(), merge();
  EXPECT_EQ(detailsOfGnd(), "0 large, 0 locked") << "a track needs the layer that they lack";

  openBoard(kBoard), definePadstack(2, 1500), enlargeVias();
  DbComp free = *CompGetPtr(putFreeVia({50000, 10000}));
  // The free via is found by its unique id here and after the merges, as its number may change
  // when the copy takes the board in.
  free.footprint = int16_t(FrViaPadstackFootprint(2)), CompPut(CompFindUID(free.uid), &free);
  ASSERT_EQ(DbSave(kBoard, 0), 1);
  makeCopy([] {
    DbThru large = *ThruGetPtr(2);
    // Both sides have the same padstack under two names. The vias and the free via have to stay
    // with the large kind; a merge that went by names alone would find no match for either.
    large.name = NameCreate("RENAMED"), ThruPut(2, &large);
  });
  openBoard(kBoard);
  for (int time = 1; time <= 3; ++time) {
    const std::string report = merge();
    EXPECT_EQ(detailsOfGnd(), "1 large, 0 locked") << "each lacks the other's kind; " << report;
    EXPECT_EQ(SymGetThru(CompGetPtr(CompFindUID(free.uid))->footprint, 1), 2) << report;
    if (time == 2) changeSides();
  }
}

TEST_F(ChangedCopy, HasTheFreeViasThatNobodyHasDeleted) {
  // B beside A would do, but kBesideA is only 1250 off, and two radii of 600 leave just 50 between
  // the vias. kAlong lies on the line from U1 through B: from (100000, 100000) the line falls by
  // 2.25 per unit of x, so 44000 further left it is at y 1000.
  constexpr Point kA{50000, 10000}, kB{60000, 10000}, kC{70000, 10000}, kBesideA{51250, 10000},
      kHalfWay{90000, 80000}, kAlong{56000, 1000};  // beyond B, from U1
  const auto nothing = [] {};
  const std::string noRoom = "GND has no room for some vias of one side: 1";
  // The list holds all free vias that the board has to have after each of the three merges, with
  // their nets. A via that is not listed is as much a failure as one that is missing.
  const struct {
    const char* what;
    std::function<void()> before, inCopy, onBoard;
    std::vector<Stitch> vias;
    std::string told = "";
  } cases[] = {
      {"each has put one", nothing, [&] { stitch(kA); }, [&] { stitch(kB); }, {kA, kB}},
      {"put there, and a track rerouted here", nothing, [&] { stitch(kA); }, gndBelow, {kA}},
      {"one deleted there",
       [&] { stitch(kA), stitch(kB); },
       [&] { deleteStitch(kA); },
       [&] { stitch(kC); },
       {kB, kC}},
      {"one deleted here",
       [&] { stitch(kA), stitch(kB); },
       [&] { stitch(kC); },
       [&] { deleteStitch(kA); },
       {kB, kC}},
      {"one moved there along its track",
       [&] { stitch(kB), leadTo(kB, kB); },
       [&] { leadTo(kAlong, kB); },
       [&] { stitch(kC); },
       {kAlong, kC}},
      {"one moved there along its track, and the net rerouted here",
       [&] { stitch(kB), leadTo(kB, kB); },
       [&] { leadTo(kAlong, kB); },
       gndAlsoBelow,
       {kB}},
      {"one moved there along its track, which was taken up here",
       [&] { stitch(kB), leadTo(kB, kB); },
       [&] { leadTo(kAlong, kB); },
       [&] { linkTo(kB, kB); },
       {kAlong}},
      {"one moved there to where it has no room, and another one put where it was",
       [&] { stitch(kB); },
       [&] { linkTo(kA, kB), stitchVcc(kB); },
       [&] { stitchVcc(kA); },
       {{kA, "VCC"}, {kB, "VCC"}},
       noRoom},
      {"one moved there whose track ends on its way",
       [&] { stitch(kB), leadTo(kB, kB, kHalfWay); },
       [&] { leadTo(kA, kB, kHalfWay); },
       nothing,
       {kA}},
      {"the same, and that track taken up here",
       [&] { stitch(kB), leadTo(kB, kB, kHalfWay); },
       [&] { leadTo(kA, kB, kHalfWay); },
       [&] { linkTo(kB, kB); },
       {kA}},
      {"of no net, one deleted there and one here",
       [&] { putFreeVia(kA), putFreeVia(kB), putFreeVia(kC); },
       [&] { deleteStitch(kA); },
       [&] { deleteStitch(kB); },
       {{kC, ""}}},
      {"nearly into one place",
       nothing,
       [&] { stitch(kBesideA); },
       [&] { stitch(kA); },
       {kA},
       noRoom},
      {"into one place, for two nets",
       nothing,
       [&] { stitch(kA); },
       [&] { stitchVcc(kA); },
       {{kA, "VCC"}},
       noRoom},
      {"into one place, for two nets of which each was rerouted by the other",
       nothing,
       [&] {
         // Each side reroutes the net for which the other puts its via. Here A goes to GND, and
         // VCC is told of the lack of room, while the case before leaves A to the via that the
         // board has put.
         stitch(kA), unroute("VCC"), route({kX1, 2}, {{170000, 210000}}, {kX1, 3}, "VCC");
       },
       [&] { gndBelow(), stitchVcc(kA); },
       {kA},
       "VCC has no room for some vias of one side: 1"},
      {"one replaced there for another net, and another put here",
       [&] { stitch(kA); },
       [&] { deleteStitch(kA), stitchVcc(kA); },
       [&] { stitch(kB); },
       {{kA, "VCC"}, kB}},
      {"one given to another net there, which was rerouted here",
       [&] { stitch(kA); },
       [&] { linkToVcc(unlink(kA), kA); },
       [&] { vccAcross(), stitch(kB); },
       {{kA, "VCC"}, kB}},
      {"a track lies there here",
       nothing,
       [&] { stitch(kA); },
       [&] {
         gndBelow(), unroute("VCC");
         // The track runs from x 40000 to 80000 at a height of 10000 and so passes over A, where
         // the copy has put a via of another net. The via gives way to it.
         route({kX1, 2}, {{40000, 200000}, {40000, 10000}, {80000, 10000}}, {kX1, 3}, "VCC");
       },
       {},
       noRoom},
      {"its link led to a pin that has got another net here",
       [&] { stitch(kA); },
       nothing,
       [&] {
         const int via = unlink(kA);
         // U1.1 is in SDA here while the copy still links the via to it. Were the link of the copy
         // followed, the via would come to join SDA; it has to stay with GND through U2.1.
         unroute("GND"), join("SDA", kU1Gnd, {kX1, 1});
         addRoute(kU2Gnd, {via, 1}, {{padAt(kU2Gnd), 0}, {there(kA), 0}}, "GND");
       },
       {kA}},
      {"one deleted there with a part",
       [&] { stitch(kA); },
       [&] { deleteStitch(kA), unroute("VCC"), deleteRecords(kKindComponent, {kX1}), stitch(kC); },
       [&] { stitch(kB); },
       {kB, kC}},
      {"the copy is a piece of the board",
       [&] { stitch(kA); },
       [&] {
         // Two of three parts are gone, so the copy is a piece and the lack of A is no deletion.
         // In the case before it lacks just X1, and there A goes.
         deleteStitch(kA), unroute("VCC"), unroute("GND");
         deleteRecords(kKindComponent, {kU2, kX1}), stitch(kC);
       },
       [&] { stitch(kB); },
       {kA, kB, kC}},
  };
  for (const auto& [what, before, inCopy, onBoard, vias, told] : cases) {
    SCOPED_TRACE(what);
    SetUp();
    openBoard(kBoard), before();
    ASSERT_EQ(DbSave(kBoard, 0), 1);
    makeCopy(inCopy);
    openBoard(kBoard), onBoard();
    for (int time = 1; time <= 3; ++time) {
      const std::string report = merge();
      std::set<std::tuple<int, int, std::string>> wanted, found;
      // The places are converted after each merge, because after the exchange of sides another
      // board is open, which may lie elsewhere.
      for (const auto& [at, net] : vias) wanted.emplace(there(at).x, there(at).y, net);
      for (int id = 1; id <= header().componentCount; ++id)
        if (isFreeVia(id)) found.emplace(CompGetPtr(id)->x, CompGetPtr(id)->y, netsOfVia(id));
      EXPECT_EQ(found, wanted) << time << report;
      EXPECT_TRUE(time != 1 || report.find(told) != report.npos) << report;
      if (what == cases[0].what) {
        EXPECT_EQ(report.find("GND keeps the tracks"), report.npos) << "both have the same";
      }
      const std::vector<int32_t> saves = activeDb->saves.saves;
      // Gives the saving something to repair. The list of saves has to be the same afterwards.
      changeHeader([](dbView& header) { header.flags |= kPendingConnections; });
      ASSERT_EQ(DbSave("merged.ZIB", 0), 1);
      EXPECT_EQ(activeDb->saves.saves, saves) << "the next merge takes a repair for a change";
      if (time != 2) continue;  // then the copy takes in what has come of it
      // Does what changeSides does with the file saved just above: the copy is read before its
      // name is taken over.
      openBoard(kCopy), std::filesystem::rename("merged.ZIB", kCopy);
    }
  }
}

TEST_F(ChangedCopy, LeavesAFreeViaOfTheKindAndWithTheLockThatOnlyOneHasGivenIt) {
  int via = 0;
  openBoard(kBoard), definePadstack(2, 700), via = putFreeVia({50000, 10000});
  ASSERT_EQ(DbSave(kBoard, 0), 1);
  const auto kind = [&] { return SymGetThru(CompGetPtr(via)->footprint, 1); };
  const auto choose = [&](int padstack) {
    DbComp record = *CompGetPtr(via);
    record.footprint = int16_t(FrViaPadstackFootprint(padstack));
    // The lock goes with the larger padstack, so one call makes both changes. Choosing padstack 1
    // stores the via as it was, which is the side that has changed nothing.
    if (padstack == 2) record.flags |= kCompLocked;
    CompPut(via, &record);
  };
  for (const bool isInCopy : {false, true}) {
    makeCopy([&] { choose(isInCopy ? 2 : 1); });
    openBoard(kBoard), choose(isInCopy ? 1 : 2);
    const std::string report = merge();
    EXPECT_EQ(kind(), 2) << isInCopy << report;
    EXPECT_TRUE(CompGetPtr(via)->flags & kCompLocked) << isInCopy;
  }
}

TEST_F(ChangedCopy, TakesRoundedRulesForTheSame) {
  openBoard(kBoard), setRules("VCC", 2, 1201);
  ASSERT_EQ(DbSave(kBoard, 0), 1);
  makeCopy([] {
    const BoardUnit unit = unitOf(header());
    makeMetric(), convertToUnit(unit);
    // Makes sure that the rounding has happened: 1201 has become 1200. Otherwise the test would
    // pass without testing anything.
    ASSERT_EQ(rulesOf("VCC", 2)[0], 1200);
  });
  openBoard(kBoard), setRules("VCC", 2, 1500);
  const std::string report = merge();
  // The 1200 of the copy counts as unchanged, so the 1500 of the board is the only change and
  // stays.
  EXPECT_EQ(rulesOf("VCC", 2), std::vector<int>(4, 1500)) << report;
}

/// GND goes round below in an arc, and SDA here where that leaves room. In the copy GND goes
/// straight.
TEST_F(ChangedCopy, LeadsNoTracksThroughEachOtherWhereAnArcWas) {
  openBoard(kBoard), unroute("GND");
  route(kU1Gnd, {{150000, 100000}}, kU2Gnd, "GND");
  const ScratchConn arc;
  const int id = connectionsOf(NetFind("GND"))[0];
  // Read into a buffer with room for all corners, as the record holds more of them than the type
  // declares.
  ConnGet(id, arc.get());
  arc->corner[1].flags = kCornerArc | kCornerCounterClockwise;
  ConnPut(id, arc.get());
  ASSERT_EQ(DbSave(kBoard, 0), 1);
  makeCopy([] { unroute("GND"), route(kU1Gnd, {}, kU2Gnd, "GND"); });
  // SDA goes from y 120000 down to 80000 and back, so it crosses the straight line at y 100000
  // twice. It fits while GND goes round below. The straight way of the copy would run through it,
  // so the arc has to stay.
  openBoard(kBoard), route({kU1, 2}, {{150000, 80000}}, {kU2, 2}, "SDA");
  merge();
  EXPECT_FALSE(copperOf(NetFind("SDA")).tracks.empty());
  EXPECT_TRUE(isArc(ConnGetPtr(connectionsOf(NetFind("GND"))[0])->corner[1]));
}

/// X1 is moved here onto the way that SDA has in the copy, and its track goes over the rest of that
/// way. VCC has another track there, at the old place of X1.
TEST_F(ChangedCopy, TakesUpNothingForTracksThatPadsCut) {
  makeCopy([] {
    unroute("VCC"), route({kX1, 2}, {}, {kX1, 3}, "VCC");
    // SDA of the copy runs at y 120000 from U1.2 to U2.2.
    move(kU2, 20000), route({kU1, 2}, {{140000, 120000}}, {kU2, 2}, "SDA");
  });
  openBoard(kBoard);
  // Puts pad 2 of X1 at (150000, 120000), on that line. SDA cannot come whole, whatever else is
  // taken up for it.
  changePart("X1", [](DbComp& part) { part.y -= 80000; });
  unroute("VCC");
  // The track crosses the height of 120000 at x 120000. Giving it up would not help SDA, which the
  // pad stops anyway, so VCC has to stay routed and SDA open.
  route({kX1, 2}, {{135000, 112000}, {120000, 112000}, {120000, 140000}}, {kX1, 3}, "VCC");
  for (int time = 1; time <= 2; ++time) {
    const std::string report = merge();
    EXPECT_EQ(unroutedPieces(NetFind("VCC")), 0) << report;
    EXPECT_NE(unroutedPieces(NetFind("SDA")), 0) << report;
  }
}

/// X1 has a cooling area below its pads. Here it comes to lie with that where the copy has put U2
/// and its track.
TEST_F(ChangedCopy, LeadsNoTrackThroughCopperOfAPartThatStaysInItsPlace) {
  openBoard(kBoard);
  const int id = ObsCreate();
  const ScratchObs area;
  DbDefault(kKindObstacle, area.get(), id);
  // The negative owner marks the area as a part of X1. Its corners are then counted from the part,
  // so it moves along with X1.
  area->kind = kObsSolidCopper, area->layer = 1, area->owner = -kX1;
  for (const Point at : {Point{-20000, -50000}, {20000, -50000}, {20000, -42000}, {-20000, -42000}})
    moveTo(area->corner[area->cornerCount++], at);
  ObsPut(id, area.get());
  ASSERT_EQ(DbSave(kBoard, 0), 1);
  // U2.2 comes to (160000, 120000), with the track of SDA straight from U1.2 at the same height.
  makeCopy([] { move(kU2, -40000), openGnd(), route({kU1, 2}, {}, {kU2, 2}, "SDA"); });
  openBoard(kBoard);
  // The area lay at y 130000 to 138000 and now lies at 116000 to 124000, from x 130000 to 170000.
  // So it covers both the end of the track and the pad of U2. The track is left out and reported,
  // and the pad, which stays in its place, gives the warning.
  changePart("X1", [](DbComp& part) { part.y -= 14000; });
  const std::string report = merge();
  EXPECT_NE(unroutedPieces(NetFind("SDA")), 0) << report;
  EXPECT_NE(report.find("Net SDA is unrouted where"), report.npos) << report;
  EXPECT_NE(report.find("Warning"), report.npos) << "the pad itself stays there: " << report;
}

// The line goes from (5000, 0) to (25000, 10000), counted from X1. It lies to one side and aslant,
// so a mirrored one can be told from one that is not.
static void drawLineOfX1() {
  const int line = ObsCreate();
  const ScratchObs drawn;
  DbDefault(kKindObstacle, drawn.get(), line);
  drawn->kind = kObsComponentOutline, drawn->layer = 1, drawn->owner = -kX1;
  drawn->cornerCount = 2, drawn->width = 600;
  moveTo(drawn->corner[0], {5000, 0}), moveTo(drawn->corner[1], {25000, 10000});
  ObsPut(line, drawn.get());
}

static void labelX1() {
  const int label = TextCreate();
  DbText text;
  DbDefault(kKindText, &text, label);
  // The text stands 15000 to the right of the part, so turning the part over moves it to the other
  // side.
  text.type = kTextFree, text.owner = -kX1, text.layer = 1, text.x = 15000, text.height = 3000;
  std::strcpy(text.text, "+");
  TextPut(label, &text);
}

/// Its drawings are not alike from both sides.
TEST_F(ChangedCopy, LeavesAPartBelowTheBoardAsItIsDrawn) {
  openBoard(kBoard);
  // Drawn from above and then turned over, so the file holds the drawings as they are below. A
  // merge that mirrored them again, or not back, would change the stored board.
  drawLineOfX1(), labelX1(), MirrorComp(kX1, 0);
  ASSERT_EQ(DbSave(kBoard, 0), 1);
  makeCopy([] {});
  openBoard(kBoard);
  const StoredBoard before;
  for (int time = 1; time <= 2; ++time) {
    merge();
    EXPECT_EQ(StoredBoard().changesSince(before), "");
  }
}

/// X1 gets a line and a text of its own here, and was turned over there.
TEST_F(ChangedCopy, TurnsOverWhatOnlyTheBoardHasDrawn) {
  const auto lineOfX1 = [] { return placeOf(ObsGetPtr(ObsCompFirst(kX1))->corner[1]); };
  const auto textOfX1 = [] {
    DbText text;
    TextGet(TextCompFirst(kX1), &text);
    return std::tuple(text.x, text.layer, text.flags & kTextMirrored);
  };
  const ScratchSym footprint;
  openBoard(kBoard);
  // Both the footprint that X1 has and the one under its name get a pad off the middle line, as
  // the pads would otherwise look the same from both sides.
  for (const int id : {SymFind("X1"), int{CompGetPtr(kX1)->footprint}})
    SymGet(id, footprint.get()), footprint->pad[2].x = 3000, SymPut(id, footprint.get());
  ASSERT_EQ(DbSave(kBoard, 0), 1);
  // This board serves as the model: the drawings are made and turned over together, and the
  // results noted. It is not saved, and makeCopy starts again from the state before.
  openBoard(kBoard), drawLineOfX1(), labelX1(), MirrorComp(kX1, 0);
  const Point turned = lineOfX1();
  const auto turnedText = textOfX1();
  makeCopy([] { MirrorComp(kX1, 0); });
  openBoard(kBoard), drawLineOfX1(), labelX1();
  // The line drawn now lies on the other side than in the model; the merge is what has to turn it.
  ASSERT_NE(lineOfX1(), turned);
  merge();
  EXPECT_TRUE(CompGetPtr(kX1)->flags & kCompBottom);
  EXPECT_EQ(lineOfX1(), turned);
  EXPECT_EQ(textOfX1(), turnedText);
  SymGet(CompGetPtr(kX1)->footprint, footprint.get());
  // The pad at 3000 has to be turned exactly once; twice would give 3000 again.
  EXPECT_EQ(footprint->pad[2].x, -3000);
}

TEST_F(ChangedCopy, MayHaveAConnectionWithoutCorners) {
  makeCopy(gndBelow);
  rewrite(kCopy, [](int kind, char* record) {
    // The corners are taken away in the stored file, after the saving. The merge has to cope with
    // a route that has no first and no last corner, and the nets of the pins must not suffer.
    if (kind == kKindConnection) reinterpret_cast<DbConn*>(record)->cornerCount = 0;
  });
  openBoard(kBoard);
  const std::set<std::string> pins = pinsInNets();
  merge();
  EXPECT_EQ(pinsInNets(), pins);
}

/// X1 has three pads, and two are in VCC. One gives it another footprint, the other a value.
TEST_F(ChangedCopy, KnowsAPartThatOneHasGivenMorePadsOrFewer) {
  const auto givePads = [](int pads, const char* name = "OTHER") {
    changeFootprint("X1", name, [&](DbSym& footprint) {
      // Pad 4 is written in any case, but counts only when the number of pads reaches it. With 1
      // the part loses pads 2 and 3.
      footprint.pad[4] = footprint.pad[1], footprint.pad[4].y = 60000;
      footprint.padCount = int16_t(pads);
    });
  };
  const auto more = [&] { givePads(4); };
  const auto moreOfSameName = [&] { givePads(4, "X1"); };
  const auto moreInNets = [&] { givePads(4), join("SDA", {kX1, 4}, {kU2, 3}); };
  // Pads 2 and 3 are in VCC, so the net is opened before they go.
  const auto fewer = [&] { unroute("VCC"), givePads(1); };
  const auto value = [] { changePart("X1", [](DbComp& part) { part.value = NameCreate("1k"); }); };
  const struct {
    const char* what;
    std::function<void()> inCopy, onBoard;
    // The same number unless a case gives another. In the last case the board keeps three pads
    // because two of them are in VCC, while the copy, which has one, stays at one.
    int pads, padsInCopy = pads;  ///< after the copy has taken that in
  } cases[] = {
      {"more here", value, more, 4},
      {"more there", more, value, 4},
      {"more here, under the same name", value, moreOfSameName, 4},
      {"more there, under the same name", moreOfSameName, value, 4},
      {"more there, in a net", moreInNets, value, 4},
      {"more here, in a net", value, moreInNets, 4},
      {"fewer there than are in nets here", fewer, value, 3, 1},
  };
  for (const auto& [what, inCopy, onBoard, pads, padsInCopy] : cases) {
    SCOPED_TRACE(what);
    makeCopy(inCopy);
    openBoard(kBoard), onBoard();
    for (int time = 1; time <= 3; ++time) {
      merge();
      // X1 has to be recognised in spite of its other pads. If it were not, the part of the copy
      // would come as a fourth.
      EXPECT_EQ(header().componentCount, kX1);
      EXPECT_EQ(padCountOf(*CompGetPtr(kX1)), time < 3 ? pads : padsInCopy);
      // The value follows the part where both agree on its pads in the end. In the last case the
      // copy keeps its part as it is, and that has no value.
      EXPECT_EQ(*NameStr(CompGetPtr(kX1)->value) != 0, time < 3 || pads == padsInCopy);
      EXPECT_EQ(pinsInNets().contains("X1.4 SDA"), std::string(what).ends_with("in a net"));
      if (time == 2) changeSides();
    }
  }
  makeCopy(fewer);
  openBoard(kBoard), more(), merge();
  EXPECT_EQ(header().componentCount, kX1 + 1) << "both have: that of the copy comes beside it";
  EXPECT_TRUE(partsBackInLastMerge().empty()) << "nobody has deleted it";
}

/// As the footprint sheet adds it. A netlist knows the part by the name of its footprint.
TEST_F(ChangedCopy, KeepsTheNameOfAFootprintThatHasGotAPad) {
  const auto nameOfFootprint = [] {
    const ScratchSym original;
    // Asks for the original behind the part's own footprint, since that is where the name comes
    // from that a netlist uses.
    SymGetOriginalHeader(CompGetPtr(kX1)->footprint, original.get());
    return std::string(NameStr(original->name));
  };
  makeCopy([] {
    const int own = CompGetPtr(kX1)->footprint;
    const ScratchSym footprint;
    SymGet(own, footprint.get());
    footprint->pad[4] = footprint->pad[1], footprint->pad[4].y = 60000, footprint->padCount = 4;
    // Stored under the same id, so the part keeps its own footprint and the link to its original.
    // changeFootprint would make a new one under another name.
    SymPut(own, footprint.get());
  });
  openBoard(kBoard);
  const std::string name = nameOfFootprint();
  for (int time = 1; time <= 3; ++time) {
    merge();
    EXPECT_EQ(padCountOf(*CompGetPtr(kX1)), 4);
    EXPECT_EQ(nameOfFootprint(), name);
    if (time == 2) changeSides();
  }
}

TEST_F(ChangedCopy, MirrorsNoPartFromBelowThatHasGotAPad) {
  openBoard(kBoard);
  changeFootprint("X1", "ASKEW", [](DbSym& footprint) {  // pads that tell from which side one looks
    // The pads are shifted by 3000, 6000 and 9000, so each changes its place when it is mirrored.
    for (int pad = 1; pad <= footprint.padCount; ++pad) footprint.pad[pad].x += 3000 * pad;
  });
  MirrorComp(kX1, 0);
  ASSERT_EQ(DbSave(kBoard, 0), 1);
  makeCopy([] {
    const int own = CompGetPtr(kX1)->footprint;
    const ScratchSym footprint;
    SymGet(own, footprint.get());
    footprint->pad[4] = footprint->pad[1], footprint->pad[4].y = 60000, footprint->padCount = 4;
    SymPut(own, footprint.get());
  });
  const auto pads = [] {
    std::vector<std::pair<int, int>> places;
    for (int pad = 1; pad <= 4; ++pad) {
      const Point at =
          wayBetween(PlacedPad(*CompGetPtr(kU1), 1).at, PlacedPad(*CompGetPtr(kX1), pad).at);
      places.emplace_back(at.x, at.y);
    }
    return places;
  };
  openBoard(kCopy);
  const auto wanted = pads();
  openBoard(kBoard);
  // The sides are exchanged after each merge, so the part goes back and forth three times. A part
  // mirrored on the way would show in the very round that did it.
  for (int time = 1; time <= 6; ++time) {
    merge();
    EXPECT_EQ(pads(), wanted) << time;
    EXPECT_TRUE(CompGetPtr(kX1)->flags & kCompBottom) << time;
    changeSides();
  }
}

namespace {

// Changes the footprint where it is, by its id, so whatever uses it gets the change. That is the
// part alone for its own footprint, and later parts for the one found by name.
template <class Change>
void changePads(int footprint, Change change) {
  const ScratchSym record;
  SymGet(footprint, record.get()), change(*record), SymPut(footprint, record.get());
}

int givePadstack(int radius, const char* name) {
  const int id = ThruCreate();
  definePadstack(id, radius);
  DbThru padstack = *ThruGetPtr(id);
  padstack.name = NameCreate(name), ThruPut(id, &padstack);
  return id;
}

/// From above, with the size on the first layer. Those of X1, then those that new parts get.
std::vector<std::vector<int>> padsOfX1() {
  std::vector<std::vector<int>> pads;
  const DbComp& part = *CompGetPtr(CompFind("X1"));
  for (const int id : {int{part.footprint}, SymFind("X1")}) {
    // For the part's own footprint the x is negated if the part is below, so the numbers are those
    // seen from above, and turning the part over does not change them. The footprint found by name
    // is not turned.
    const int side = id == part.footprint && part.flags & kCompBottom ? -1 : 1;
    const ScratchSym footprint;
    SymGet(id, footprint.get());
    for (const DbSymPad& pad : std::span(footprint->pad + 1, size_t(footprint->padCount)))
      pads.push_back({side * pad.x, pad.y, pad.flags, ThruGetPtr(pad.padstack)->level[1].left});
  }
  return pads;
}

}  // namespace

// Four corrections meet four other changes, with the correction once in the copy and once on the
// board, which makes 32 runs. Both changes have to survive, and neither may be called a conflict.
TEST_F(ChangedCopy, HasThePadsAsOnlyOneHasCorrectedThem) {
  using Work = std::pair<const char*, void (*)()>;
  constexpr Work kCorrections[] = {
      {"a pad is moved, and may have vias",
       [] {
         changePads(CompGetPtr(kX1)->footprint,
                    [](DbSym& own) { own.pad[2].x += 300, own.pad[2].flags |= kPadViasUnder; });
       }},
      {"a pad gets another padstack",
       [] {
         const int other = givePadstack(900, "LARGE");
         changePads(CompGetPtr(kX1)->footprint,
                    [=](DbSym& own) { own.pad[2].padstack = int16_t(other); });
       }},
      {"all pads are larger", [] { definePadstack(ThruFind("PAD"), 900); }},
      {"new parts get other pads",
       [] { changePads(SymFind("X1"), [](DbSym& original) { original.pad[2].x += 300; }); }},
  };
  constexpr Work kOthers[] = {
      {"and it has another value",
       [] { changePart("X1", [](DbComp& part) { part.value = NameCreate("1k"); }); }},
      {"and it is elsewhere", [] { changePart("X1", [](DbComp& part) { part.y += 60000; }); }},
      {"and it is turned over", [] { MirrorComp(kX1, 0); }},
      {"and it has got a text", labelX1},
  };
  openBoard(kBoard);
  const int padstack = givePadstack(600, "PAD");
  for (const int id : {SymFind("X1"), int{CompGetPtr(kX1)->footprint}})
    changePads(id, [=](DbSym& footprint) {
      for (int i = 1; i <= footprint.padCount; ++i) footprint.pad[i].padstack = int16_t(padstack);
    });
  ASSERT_EQ(DbSave(kBoard, 0), 1);
  for (const auto& [correction, correct] : kCorrections)
    for (const auto& [work, change] : kOthers)
      for (const bool isInCopy : {true, false}) {
        SCOPED_TRACE(std::string(correction) + " " + work + (isInCopy ? ", there" : ", here"));
        // The correction is made once just to read the pads it gives. The board is not saved, so
        // the copy starts without it.
        openBoard(kBoard), correct();
        const auto wanted = padsOfX1();
        makeCopy(isInCopy ? correct : change);
        openBoard(kBoard), isInCopy ? change() : correct();
        for (int time = 1; time <= 3; ++time) {
          const std::string report = merge();
          EXPECT_EQ(padsOfX1(), wanted) << report;
          const DbComp& part = *CompGetPtr(kX1);
          // One of the four other changes has to be left on X1. For the place this is seen from
          // the way between U1 and X1, which no other case alters.
          const bool hasOther = part.flags & kCompBottom || *NameStr(part.value) ||
                                TextCompFirst(kX1) != 0 ||
                                placeFromU1("X1") != wayBetween(kPlaces[kU1], kPlaces[kX1]);
          EXPECT_TRUE(hasOther);
          EXPECT_EQ(report.find("on both sides"), report.npos) << report;
          if (time == 2) changeSides();
        }
      }
}

/// X1 is turned over, which gives it a padstack of its own, and that is enlarged.
TEST_F(ChangedCopy, KeepsTheSizesOfPadsThatAreTurnedOver) {
  openBoard(kBoard);
  const auto widen = [](int padstack) {
    DbThru wider = *ThruGetPtr(padstack);
    // The left side of the shape on the first layer grows by 300. That is the size that padsOfX1
    // reads.
    wider.level[1].shape = kShapeRectangle, wider.level[1].left += 300, ThruPut(padstack, &wider);
  };
  const int padstack = givePadstack(600, "PAD");
  widen(padstack);
  changePads(CompGetPtr(kX1)->footprint,
             [=](DbSym& own) { own.pad[1].padstack = int16_t(padstack); });
  ASSERT_EQ(DbSave(kBoard, 0), 1);
  makeCopy([] { changePart("X1", [](DbComp& part) { part.value = NameCreate("1k"); }); });
  // The padstack is asked for after the turning, since the part may have another one by then.
  // Widening it then leaves the padstack of the common state as it was.
  openBoard(kBoard), MirrorComp(kX1, 0), widen(SymGetThru(CompGetPtr(kX1)->footprint, 1));
  const auto wanted = padsOfX1();
  for (int time = 1; time <= 3; ++time) {
    merge();
    EXPECT_EQ(padsOfX1(), wanted) << time;
    if (time == 2) changeSides();
  }
}

/// Ben works in another unit, and has taken in Ann's copy of that board. Then she corrects pads.
TEST_F(ChangedCopy, TakesNoPadsBackThatWereOnlyRounded) {
  const auto setValue = [](const char* name) {
    changePart(name, [](DbComp& part) { part.value = NameCreate("1k"); });
  };
  makeCopy([=] { setValue("U2"); });
  // The board is converted before it takes in the copy, so the pads of the two differ by rounding.
  // That must not be reported as another footprint.
  openBoard(kBoard), repairOpenedBoard(), convertToUnit({1.0 / 25400, 1, true}), setValue("U1");
  EXPECT_EQ(merge().find("has the footprint"), std::string::npos);

  // From here the copy in the old unit is open and takes in the board in the new one. Its pad has
  // been moved by 300, which is a change, while the rounded pads of the file are none.
  changeSides();
  changePads(CompGetPtr(kX1)->footprint, [](DbSym& footprint) { footprint.pad[2].x += 300; });
  const auto wanted = padsOfX1();
  EXPECT_EQ(merge().find("on both sides"), std::string::npos);
  EXPECT_EQ(padsOfX1(), wanted);
}

/// The copy has given the names of U2 and X1 to each other. Here U2 gets the footprint of X1.
TEST_F(ChangedCopy, LeavesEachPartAFootprintOfItsOwn) {
  makeCopy([] {
    const int names[] = {CompGetPtr(kU2)->name, CompGetPtr(kX1)->name};
    // Both records are copied before one is stored, so that neither change is read back into the
    // other.
    DbComp u2 = *CompGetPtr(kU2), x1 = *CompGetPtr(kX1);
    u2.name = names[1], x1.name = names[0];
    CompPut(kU2, &u2), CompPut(kX1, &x1);
  });
  openBoard(kBoard), changeFootprint("U2", "X1", [](DbSym&) {});
  for (const bool hadCommonOne : {false, true}) {
    if (hadCommonOne)
      changePart("U1", [](DbComp& part) { part.footprint = CompGetPtr(kX1)->footprint; });
    merge();
    std::set<int> footprints;
    for (int id = 1; id <= header().componentCount; ++id)
      EXPECT_TRUE(footprints.insert(CompGetPtr(id)->footprint).second) << id << hadCommonOne;
  }
}

/// X1 gets a fourth pad here. There it was moved, and a track leads through where that pad comes.
TEST_F(ChangedCopy, LeadsNoTrackThroughPadsThatOnlyTheBoardHasGivenAPart) {
  openBoard(kBoard), unroute("VCC"), route({kX1, 2}, {}, {kX1, 3}, "VCC");
  ASSERT_EQ(DbSave(kBoard, 0), 1);
  makeCopy([] {
    // Puts X1 at (210000, 180000). The track then goes up at x 230000 from y 200000 to 220000.
    unroute("VCC"), move(kX1, 60000);
    route({kX1, 2}, {{230000, 200000}, {230000, 220000}}, {kX1, 3}, "VCC");
  });
  openBoard(kBoard);
  changeFootprint("X1", "OTHER", [](DbSym& footprint) {
    footprint.pad[4] = footprint.pad[1], footprint.padCount = 4;
    // Counted from where the copy has X1, the new pad lies at (230000, 210000), in the middle of
    // the upright track. So the part gets place and pad, and VCC is left open.
    footprint.pad[4].x = 20000, footprint.pad[4].y = 30000;
  });
  const std::string report = merge();
  EXPECT_EQ(placeFromU1("X1"), (Point{110000, 80000}));
  EXPECT_NE(unroutedPieces(NetFind("VCC")), 0) << report;
  EXPECT_EQ(report.find("Warning"), report.npos) << "X1 is not in its own way: " << report;
}

static void givePlane(const char* net) {
  LevGetPtr(2)->flags = kLayerPlane;
  // The plane attributes of layer 2 are removed for whatever net they name, as 0 stands for no
  // particular one. Without this the layer would have two nets after the second call.
  for (const DbAttr& former : attributesOf(kAttrNetPlane, kKindNet, 0, 2)) removeAttribute(former);
  DbAttr plane{};
  plane.key = kAttrNetPlane, plane.majorKind = kKindNet, plane.majorId = int16_t(NetFind(net));
  plane.minorKind = kKindLayer, plane.minorId = 2, plane.value = 1;
  AttrPut(&plane);
}

TEST_F(ChangedCopy, LeavesAPlaneToTheNetToWhichOnlyOneHasGivenIt) {
  for (const bool isInCopy : {true, false}) {
    openBoard(kBoard), givePlane("GND");
    ASSERT_EQ(DbSave(kBoard, 0), 1);
    makeCopy([&] { isInCopy ? givePlane("VCC") : void(); });
    openBoard(kBoard), isInCopy ? void() : givePlane("VCC");
    merge();
    const std::vector<DbAttr> planes = attributesOf(kAttrNetPlane, kKindNet, 0, 2);
    // Exactly one net may have the plane. A merge that added the new one beside the old would
    // leave two.
    ASSERT_EQ(planes.size(), 1);
    EXPECT_EQ(planes[0].majorId, NetFind("VCC")) << isInCopy;
  }
}

/// The board does not use layer 2 when the copy comes.
TEST_F(ChangedCopy, TakesALayerIntoUseWhereItHasNewCopper) {
  const auto nothing = [] {};
  const auto trackBelow = [] { gndOver({150000, 100000}); };
  const struct {
    const char* what;
    std::function<void()> before, inCopy;
    int type;
    // By default the board lays GND on layer 1 again, so that layer 2 holds no copper when the
    // merge begins.
    std::function<void()> onBoard = [] { unroute("GND"), route(kU1Gnd, {}, kU2Gnd, "GND"); };
  } cases[] = {
      {"a track", nothing, trackBelow, kLayerRouting},
      {"a track of a net that is unrouted here", nothing, trackBelow, kLayerRouting, openGnd},
      {"a track of a net that is rerouted here", nothing, trackBelow, kLayerUnused, gndBelow},
      {"a pour", nothing, [] { changePour([](DbObs& pour) { pour.layer = 2; }); }, kLayerRouting},
      {"a plane", nothing, [] { givePlane("GND"); }, kLayerPlane},
      {"a track that was there before", trackBelow, nothing, kLayerUnused},
  };
  for (const auto& [what, before, inCopy, type, onBoard] : cases) {
    SCOPED_TRACE(what);
    SetUp();
    openBoard(kBoard), LevGetPtr(2)->flags = kLayerRouting, before();
    ASSERT_EQ(DbSave(kBoard, 0), 1);
    makeCopy(inCopy);
    openBoard(kBoard), onBoard();
    // Set last and not saved, so the file still has the layer in use. A layer that is not used
    // must not be taken into use for a track that was there before the copy was made.
    LevGetPtr(2)->flags = kLayerUnused;
    const std::string report = merge();
    EXPECT_EQ(LevGetPtr(2)->flags, type) << report;
    EXPECT_EQ(layersTakenIntoUse().size(), type == kLayerUnused ? 0 : 1);
  }
}

/// What parts and vias of one kind share can only be as one side has it.
TEST_F(ChangedCopy, TellsWhatItChangesOnTheWholeBoard) {
  const auto name = [](int padstack, const char* to, int radius) {
    definePadstack(padstack, radius);
    DbThru record = *ThruGetPtr(padstack);
    record.name = NameCreate(to);
    ThruPut(padstack, &record);
  };
  // Padstack 1 has different names on the two sides, and 2 the same name with 900 against 600. The
  // original of X1 has a pad moved by 1000, and U2 a footprint of its own name. These give the
  // four lines looked for below.
  makeCopy([&] {
    // Makes room for padstack 2, which the board also creates before it names it.
    ThruCreate();
    name(1, "SMALL", 300), name(2, "PAD", 900);
    const ScratchSym moved;
    const int ofX1 = SymFind("X1");
    SymGet(ofX1, moved.get());
    moved->pad[2].x += 1000, SymPut(ofX1, moved.get());
    const int other = SymCreate();
    const ScratchSym footprint;
    SymGet(SymFind("U2"), footprint.get());
    footprint->name = NameCreate("OTHER"), footprint->uid = 0;
    SymPut(other, footprint.get());
    changePart("U2", [&](DbComp& part) { part.footprint = int16_t(other); });
    completeParts();
  });
  openBoard(kBoard), ThruCreate(), name(1, "VIA", 600), name(2, "PAD", 600);
  const std::string report = merge();
  for (const char* const line :
       {"has no vias \"SMALL\": those that come from the file are \"VIA\" here",
        "padstack \"PAD\" has the sizes", "footprint \"X1\" has the pads of the file",
        "U2 now has the footprint OTHER of the file"})
    EXPECT_NE(report.find(line), report.npos) << line << report;
}

/// All of its parts are copied. The editor or the schematic has named the nets.
TEST_F(ChangedCopy, JoinsOnlyNetsThatSomebodyHasNamed) {
  // The first four names are of the kinds that programs give, the last two count as typed. N$12
  // and N12 differ by a single character and stand on different sides of that line.
  for (const std::string net : {"NET_3", "Net-(U1-Pad2)", "N-000012", "N$12", "SDA", "N12"}) {
    const bool isNamed = net == "SDA" || net == "N12";
    makeCopy([&] { join(net.c_str(), {kU1, 2}, {kU2, 2}); });
    openBoard(kBoard), join(net.c_str(), {kU1, 2}, {kU2, 2});
    // Mode 5 brings the parts of the file as new ones: its U1 becomes U1000.
    ASSERT_EQ(DbLoadExtended(kCopy, 5), 1);
    const std::set<std::string> pins = pinsInNets();
    EXPECT_TRUE(pins.contains("U1.2 " + net)) << net;
    // A given name gets 000 behind it, as NET_3000, because equal names of that kind mean nothing.
    // A typed name such as SDA stays, and pins of both boards are then in one net.
    EXPECT_TRUE(pins.contains("U1000.2 " + net + (isNamed ? "" : "000"))) << net;
  }
}
