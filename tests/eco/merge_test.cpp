// The merge program as the editor starts it.
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <future>
#include <map>
#include <set>

#include "editor/shell/files/board_commands.h"
#include "editor/shell/files/board_file.h"
#include "editor/shell/frame/message_loop.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/library/library_manager.h"
#include "platform/process.h"
#include "platform/writers_turn.h"
#include "support/child.h"
#include "support/copper.h"
#include "support/editor_run.h"
#include "support/parts.h"
#include "support/programs.h"
#include "zibdb/attributes.h"
#include "zibdb/corners.h"
#include "zibdb/exact_distances.h"
#include "zibdb/own_footprints.h"
#include "zibdb/pin.h"
#include "zibdb/routed_copper.h"
#include "zibdb/scratch.h"

namespace {

namespace script = platform::script;
using Nets = std::map<std::string, std::set<std::string>>;

// Describes the loaded board as net names with their pins, such as "C3.1", taken from both ends of
// each connection. Names instead of ids let a merged board be compared with the netlist, whose
// records may be numbered differently. A pin without a connection does not appear.
Nets netsOfBoard() {
  Nets nets;
  const auto name = [](int part, int pin) {
    return std::string(NameStr(CompGetPtr(part)->name)) + "." +
           NameStr(SymGetPadPtr(CompGetPtr(part)->footprint, pin)->pinName);
  };
  for (int id = 1; id <= header().connectionCount; ++id) {
    const DbConn& c = *ConnGetPtr(id);
    nets[NameStr(NetGetPtr(c.net)->name)].insert(
        {name(c.fromComp, c.fromPin), name(c.toComp, c.toPin)});
  }
  return nets;
}

// Joins two pads, counted from 1, by a straight connection on layer 0, which stands for unrouted:
// the net gains the pins but no track. Both parts must exist on the loaded board.
void link(const char* net, const char* from, int fromPin, const char* to, int toPin) {
  DbSymPad a, b;
  SymGetPadIdx(CompFind(from), fromPin, &a);
  SymGetPadIdx(CompFind(to), toPin, &b);
  addRoute({CompFind(from), fromPin}, {CompFind(to), toPin}, {{{a.x, a.y}, 0}, {{b.x, b.y}, 0}},
           net);
}

/// From the datum, since a board that grows is shifted as a whole.
CopperImage copperFromDatum(const char* net) {
  CopperImage copper = copperOf(NetFind(net));
  const auto shift = [](Point& p) { p.x -= header().datumX, p.y -= header().datumY; };
  for (TrackPiece& track : copper.tracks) shift(track.a), shift(track.b);
  for (ViaPlace& via : copper.vias) shift(via.at);
  return copper;
}

// Replaces whatever board is in memory. A failed assertion leaves this helper alone; the test that
// called it goes on.
void loadDemo() {
  ASSERT_EQ(DbLoadExtended((platform::installationFolder() + "/demo.ZIB").c_str(), 0), 1);
}

// The demo stays in memory after it is saved, so a test can go on to change it and save the result
// as the netlist without touching b.ZIB.
void saveRoutedDemo() {
  loadDemo();
  ASSERT_EQ(DbSave("b.ZIB", 0), 1);
}

// The arguments are the board, the report, the netlist and, if wanted, another output. What the
// program writes to its error stream replaces the file "said", so that holds one run at a time.
// Leak detection is off, so that a leak does not change the exit status that the tests compare.
int runMerge(const std::string& files) {
  const std::string program = "ASAN_OPTIONS=detect_leaks=0 " + shellPathOf("ostrel") + " -B ";
  return WEXITSTATUS(std::system((program + files + " 2>said").c_str()));
}
int mergeInto(const std::string& output) {
  // The quotes keep the shell from taking & as its own sign. The report of b.ZIB ends up in b.ECO,
  // and with an empty output the merge replaces b.ZIB itself.
  return runMerge("b.ZIB '&FILE' '&PATHn.ZNL' " + output);
}
int merge() { return mergeInto(""); }
/// Of the last merge.
std::string warnings() {
  const std::string said = contentOf("said");
  // Without "Revmark: " in the text, find gives npos and the whole of it is returned, so an
  // unexpected message shows up in the comparison.
  return said.substr(0, said.find("Revmark: "));
}

// b.ZIB is the routed demo, and n.ZNL a changed copy: without C1 and VIN, with a new part and new
// nets, U1 moved and RESET renamed. The merge has to take the nets and parts from the netlist, but
// places and tracks from the board.
TEST(Merge, KeepsTheDesignersWorkAndFollowsTheNetlist) {
  saveRoutedDemo();
  const CopperImage reset = copperFromDatum("RESET"), crystal = copperFromDatum("XTAL1");
  ASSERT_FALSE(reset.tracks.empty());
  const int x = CompGetPtr(CompFind("U1"))->x - header().datumX;

  loadDemo();
  CompDelete(CompFind("C1"));
  NetDelete(NetFind("VIN"));
  link("VRAW", "D1", 1, "D1", 2);
  DbComp part = *CompGetPtr(CompFind("R1"));
  const ScratchSym head;
  part.footprint = int16_t(SymGetOriginalHeader(part.footprint, head.get()));
  // The copy would otherwise carry the name and the id of R1, and the merge knows parts by both.
  part.name = NameCreate("R10"), part.uid = 0;
  CompPut(CompCreate(), &part);
  link("NEW", "R10", 1, "J1", 1);
  part = *CompGetPtr(CompFind("U1"));
  // The place of U1 differs in the netlist only. The check against x below shows that the board's
  // place wins.
  part.x += 600000;
  CompPut(CompFind("U1"), &part);
  // Only the name changes, while the connections stay with the same record. The tracks of RESET
  // are therefore expected under NRESET.
  NetGetPtr(NetFind("RESET"))->name = NameCreate("NRESET");
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);
  const Nets wanted = netsOfBoard();

  // The same netlist is merged twice. The first round adds R10; the second must find nothing left
  // to do, and the board has to pass the same checks after both.
  for (const char* report : {"Part R10 added", "already was"}) {
    ASSERT_EQ(merge(), 0) << contentOf("said");
    EXPECT_NE(contentOf("b.ECO").find(report), std::string::npos) << contentOf("b.ECO");
    ASSERT_EQ(DbLoadExtended("b.ZIB", 0), 1);
    EXPECT_EQ(netsOfBoard(), wanted);
    EXPECT_EQ(CompFind("C1"), 0);
    EXPECT_NE(CompFind("H1"), 0);
    EXPECT_EQ(CompGetPtr(CompFind("U1"))->x - header().datumX, x);
    EXPECT_TRUE(holdsAll(copperFromDatum("NRESET"), reset));
    EXPECT_FALSE(copperFromDatum("XTAL1").tracks.empty());
    EXPECT_FALSE(holdsAll(copperFromDatum("XTAL1"), crystal)) << "the track into C1 has gone";
    EXPECT_TRUE(copperFromDatum("NEW").tracks.empty());
    EXPECT_FALSE(CompGetPtr(CompFind("R10"))->flags & kCompNotPlaced);
  }
}

// Gathers tracks and vias without the names of their nets, so that copper can be compared even
// after nets were renamed or joined.
CopperImage copperOfAllNets() {
  CopperImage all;
  for (int id = 1; id <= header().netCount; ++id) {
    const CopperImage own = copperFromDatum(NameStr(NetGetPtr(id)->name));
    std::ranges::copy(own.tracks, std::back_inserter(all.tracks));
    std::ranges::copy(own.vias, std::back_inserter(all.vias));
  }
  return all;
}

/// Each of them gets what the next one has, and the last one what the first has.
template <class Value>
void passRound(const std::vector<int>& parts, Value DbComp::*field) {
  // The first part is overwritten in the first step, but the last one needs its value. The others
  // can be read in time, since part i + 1 is still unchanged at step i. With the names C3, C4, C5,
  // C6 the parts end up as C4, C5, C6, C3.
  const Value first = CompGetPtr(parts[0])->*field;
  for (size_t i = 0; i < parts.size(); ++i) {
    DbComp part = *CompGetPtr(parts[i]);
    part.*field = i + 1 < parts.size() ? CompGetPtr(parts[i + 1])->*field : first;
    CompPut(parts[i], &part);
  }
}

// Each case changes names or ids in the netlist and says what the report must tell. Where the
// names move and the ids stay, parts are renamed; where the ids move and the names with their nets
// stay, nothing has changed.
TEST(Merge, KnowsPartsByTheirIdsUnlessTheNamesTellMore) {
  struct Case {
    const char* what;
    std::function<void()> draw;
    const char* told;
    bool keepsAllParts = true;
  };
  const auto capacitors = [] {
    std::vector<int> parts;
    for (const char* name : {"C3", "C4", "C5", "C6"}) parts.push_back(CompFind(name));
    return parts;
  };
  const auto annotate = [&] { passRound(capacitors(), &DbComp::name); };
  // H1 keeps its id and gets another name. As it is on no net, the id is not enough to take it for
  // the same part, so H9 is expected as an addition.
  const auto nameAnotherHole = [] {
    DbComp hole = *CompGetPtr(CompFind("H1"));
    hole.name = NameCreate("H9"), CompPut(CompFind("H1"), &hole);
  };
  loadDemo();
  for (const int part : capacitors()) ASSERT_NE(part, 0);
  // In the second case the part deleted as C4 is the one that was C3 before. The name C3 has
  // passed to the former C6 by then, which is why the report speaks of C3_old.
  for (const auto& [what, draw, told, keepsAllParts] :
       {Case{"annotated anew", annotate, "Part C3 is now C4"},
        Case{"with one part less", [&] { annotate(), CompDelete(CompFind("C4")); },
             "Part C3_old removed", false},
        Case{"a part on no net", nameAnotherHole, "Part H9 added"},
        Case{"ids counted anew", [&] { passRound(capacitors(), &DbComp::uid); }, "already was"}}) {
    SCOPED_TRACE(what);
    saveRoutedDemo();
    // The first merge uses the demo's own netlist, so the second one meets a board that has been
    // through a merge, as in daily work.
    ASSERT_EQ(DbSave("n.ZNL", 0), 1);
    ASSERT_EQ(merge(), 0) << contentOf("said");
    ASSERT_EQ(DbLoadExtended("b.ZIB", 0), 1);
    const CopperImage before = copperOfAllNets();
    loadDemo(), draw();
    ASSERT_EQ(DbSave("n.ZNL", 0), 1);
    const Nets wanted = netsOfBoard();
    ASSERT_EQ(merge(), 0) << contentOf("said");
    EXPECT_NE(contentOf("b.ECO").find(told), std::string::npos) << contentOf("b.ECO");
    ASSERT_EQ(DbLoadExtended("b.ZIB", 0), 1);
    EXPECT_EQ(netsOfBoard(), wanted);
    // A part that goes takes tracks along, so all the copper can be expected back only where no
    // part was deleted.
    if (keepsAllParts) {
      EXPECT_TRUE(holdsAll(copperOfAllNets(), before));
    }
  }
}

// In the netlist all pins of GND move to RESET and GND is gone. The board must follow with its
// nets, keep all its copper and hand the pours of GND to RESET.
TEST(Merge, ANetThatJoinsAnotherTakesItsTracksAndPoursAlong) {
  saveRoutedDemo();
  const CopperImage before = copperOfAllNets();
  // The pours of GND are counted up here, and those of RESET are subtracted after the merge. Zero
  // at the end means that all of them have changed over.
  int pours = 0;
  for (int id = 1; id <= header().obstacleCount; ++id)
    pours += ObsGetPtr(id)->kind == kObsCopperPour && ObsGetPtr(id)->net == NetFind("GND");
  ASSERT_GT(pours, 0);
  // The netlist is left without obstacles, so the pours found later can only come from the board.
  // Counting down reaches all records even if a deletion moves later ones to lower ids.
  for (int id = header().obstacleCount; id > 0; --id) ObsDelete(id);
  for (int id = 1; id <= header().connectionCount; ++id)
    if (ConnGetPtr(id)->net == NetFind("GND")) ConnGetPtr(id)->net = int16_t(NetFind("RESET"));
  // The nets were written straight into the connection records, so these are linked anew before
  // GND is deleted.
  ConnNetRelink(), NetDelete(NetFind("GND"));
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);
  const Nets wanted = netsOfBoard();

  ASSERT_EQ(merge(), 0) << contentOf("said");

  EXPECT_NE(contentOf("b.ECO").find("Net GND is part of RESET now, and has its widths"),
            std::string::npos);
  ASSERT_EQ(DbLoadExtended("b.ZIB", 0), 1);
  EXPECT_EQ(netsOfBoard(), wanted);
  EXPECT_TRUE(holdsAll(copperOfAllNets(), before));
  for (int id = 1; id <= header().obstacleCount; ++id)
    pours -= ObsGetPtr(id)->kind == kObsCopperPour && ObsGetPtr(id)->net == NetFind("RESET");
  EXPECT_EQ(pours, 0);
}

// XTAL1 has a plane on layer 3 of the board, and the netlist joins its pins to RESET. Exactly one
// plane must be left, on the same layer, and it must belong to RESET.
TEST(Merge, ANetThatJoinsAnotherTakesItsPlaneAlong) {
  loadDemo();
  DbAttr plane{};
  plane.key = kAttrNetPlane, plane.majorKind = kKindNet, plane.minorKind = kKindLayer;
  plane.majorId = int16_t(NetFind("XTAL1")), plane.minorId = 3, plane.value = 1;
  AttrPut(&plane);
  ASSERT_EQ(DbSave("b.ZIB", 0), 1);
  for (int id = 1; id <= header().connectionCount; ++id)
    if (ConnGetPtr(id)->net == NetFind("XTAL1")) ConnGetPtr(id)->net = int16_t(NetFind("RESET"));
  ConnNetRelink(), NetDelete(NetFind("XTAL1"));
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);

  ASSERT_EQ(merge(), 0) << contentOf("said");

  ASSERT_EQ(DbLoadExtended("b.ZIB", 0), 1);
  const std::vector<DbAttr> planes = attributesOf(kAttrNetPlane, kKindNet, 0);
  ASSERT_EQ(planes.size(), 1u);
  EXPECT_EQ(planes[0].majorId, NetFind("RESET"));
  EXPECT_EQ(planes[0].minorId, 3);
}

// Makes an unconnected copy of C3 under another name and without its id. Callers add the
// connections with link.
void addPart(const char* name, int flags = 0) {
  const ScratchSym head;
  DbComp part = *CompGetPtr(CompFind("C3"));
  part.footprint = int16_t(SymGetOriginalHeader(part.footprint, head.get()));
  // The offset grows with the number of parts, so that several copies do not lie on each other:
  // with 30 parts it is 240000, with 31 it is 246000.
  part.name = NameCreate(name), part.uid = 0, part.y += 60000 + 6000 * header().componentCount;
  part.flags = int16_t(part.flags | flags);
  CompPut(CompCreate(), &part);
  ASSERT_TRUE(completeParts());
}

// All pins on the net of the given one, itself included. The set is empty when the pin has no
// connection.
std::set<std::string> pinsWith(const std::string& pin) {
  for (const auto& [name, pins] : netsOfBoard())
    if (pins.contains(pin)) return pins;
  return {};
}

// R20 and C20 lead from VCC to a pin of U1 that the schematic leaves free, and C22 lies beside
// them.
TEST(Merge, PartsThatOnlyTheBoardHasStayInTheirNets) {
  // The new part has the same neighbours as C22, C3.1 and U1.1, though the second net is called
  // IRQ instead of NET_2. That makes it look like C22 drawn once more, which the merge should warn
  // about.
  const auto addBesideC22 = [](const char* name) {
    addPart(name), link("VCC", name, 1, "C3", 1), link("IRQ", name, 2, "U1", 1);
  };
  // An empty twin means that no warning may come. Otherwise it holds the pair of names as the
  // warning gives it, the board's part first.
  struct Case {
    const char* what;
    std::function<void()> draw;
    std::string twin = {};  ///< as the box names it
  } cases[] = {
      {"another name of a net", [] { NetGetPtr(NetFind("VCC"))->name = NameCreate("VDD"); }},
      {"a name that nobody has given", [] { link("N$1", "J2", 2, "J2", 6); }},
      {"a net for the free pin", [] { link("IRQ", "U1", 1, "J2", 2); }},
      {"the free pin in another net", [] { link("RESET", "U1", 1, "R1", 2); }},
      {"C22 under another name", [&] { addBesideC22("C30"); }, "C22 and C30"},
      {"another C22", [] { addPart("C22"), link("RESET", "C22", 1, "R1", 2); }, "C22_old and C22"},
  };
  for (const auto& [what, draw, twin] : cases) {
    SCOPED_TRACE(what);
    loadDemo();
    // These three go into b.ZIB alone, because the demo is loaded afresh before the netlist is
    // drawn.
    for (const char* name : {"R20", "C20", "C22"}) addPart(name, kCompCopied);
    // N$1 joins R20.2 and C20.1 and nothing else. One of the cases has a net of that name in the
    // netlist for two pins of J2, and the two nets must not become one.
    link("VCC", "R20", 1, "C3", 1), link("N$1", "R20", 2, "C20", 1);
    link("NET_2", "C20", 2, "U1", 1);
    link("VCC", "C22", 1, "C3", 1), link("NET_2", "C22", 2, "U1", 1);
    ASSERT_EQ(DbSave("b.ZIB", 0), 1);
    const CopperImage before = copperOfAllNets();
    loadDemo(), draw();
    ASSERT_EQ(DbSave("n.ZNL", 0), 1);
    // The second merge has the same netlist. The warning belongs to the first one, while the nets
    // and the copper must be right after both.
    for (const bool isFirst : {true, false}) {
      ASSERT_EQ(merge(), 0) << contentOf("said");
      const std::string warning =
          "Warning: these parts may be there twice, made on the board and from the netlist: " +
          twin + "\n";
      EXPECT_EQ(warnings(), isFirst && !twin.empty() ? warning : "");
      ASSERT_EQ(DbLoadExtended("b.ZIB", 0), 1);
      // Where the netlist has a C22 of its own, that one gets the name and the board's part goes
      // on as C22_old. Its connections are looked up under the new name.
      const std::string besides = twin.starts_with("C22_old") ? "C22_old" : "C22";
      EXPECT_TRUE(pinsWith("C3.1").contains("R20.1"));
      EXPECT_TRUE(pinsWith("C3.1").contains(besides + ".1"));
      EXPECT_EQ(pinsWith("C20.1"), (std::set<std::string>{"C20.1", "R20.2"}));
      EXPECT_TRUE(pinsWith("U1.1").contains("C20.2"));
      EXPECT_TRUE(pinsWith("U1.1").contains(besides + ".2"));
      EXPECT_TRUE(holdsAll(copperOfAllNets(), before));
    }
  }
}

// Both are in the netlist, which has them on no net.
TEST(Merge, APartOfTheBoardJoinsNoPinsOfTheNetlist) {
  // On the board C20.1 joins J2.2 and J2.6 in the net OWN, while the netlist leaves both pins of
  // J2 free. A part that only the board has may not decide that, so J2.2 must end on no net.
  saveRoutedDemo();
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);
  addPart("C20", kCompCopied), link("OWN", "C20", 1, "J2", 2), link("OWN", "C20", 1, "J2", 6);
  ASSERT_EQ(DbSave("b.ZIB", 0), 1);
  ASSERT_EQ(merge(), 0) << contentOf("said");
  ASSERT_EQ(DbLoadExtended("b.ZIB", 0), 1);
  EXPECT_EQ(netOfPad(CompFind("J2"), 2), 0);
}

// Three holes of a template are on CHASSIS, and H4 is on no net.
TEST(Merge, AFirstNetlistLeavesTheHolesOfATemplate) {
  // The board has H1, H2 and H3 on CHASSIS. The netlist lacks H2, H3 and H4 in all cases, and draw
  // decides what it says of H1. The set joined is the whole net that H2 must be on afterwards.
  struct Case {
    const char* what;
    int flags;  ///< of all parts: drawn here or with another program
    std::function<void()> draw;
    std::set<std::string> joined;
  } const cases[] = {
      {"the netlist lacks them", 0, [] { CompDelete(CompFind("H1")); }, {"H1.1", "H2.1", "H3.1"}},
      {"H1 is a test point",
       kCompCopied,
       [] { link("RESET", "H1", 1, "R1", 2), link("CHASSIS", "J2", 2, "J2", 6); },
       {"H2.1", "H3.1", "J2.2", "J2.6"}},
      {"H1 and H4 are capacitors",
       0,
       [] {
         // H4 has been deleted before draw is called. H1 has to go as well before a capacitor can
         // take its name.
         CompDelete(CompFind("H1"));
         for (const char* name : {"H1", "H4"})
           addPart(name), link("RESET", name, 1, "R1", 2), link("GND", name, 2, "C3", 2);
       },
       {"H1_old.1", "H2.1", "H3.1"}},
      {"H1 has a ring of vias",
       0,
       [] { CompDelete(CompFind("H1")), addPart("H1"), link("CHASSIS", "H1", 1, "H1", 2); },
       {"H1.1", "H1.2", "H2.1", "H3.1"}},
  };
  for (const auto& [what, flags, draw, joined] : cases) {
    SCOPED_TRACE(what);
    loadDemo();
    link("CHASSIS", "H1", 1, "H2", 1), link("CHASSIS", "H2", 1, "H3", 1);
    for (int id = 1; id <= header().componentCount; ++id) CompGetPtr(id)->flags |= flags;
    ASSERT_EQ(DbSave("b.ZIB", 0), 1);
    loadDemo();
    for (const char* hole : {"H2", "H3", "H4"}) CompDelete(CompFind(hole));
    draw();
    ASSERT_EQ(DbSave("n.ZNL", 0), 1);
    // The second round repeats the merge with an unchanged netlist, and must neither warn nor move
    // the holes to another net.
    for (int time = 0; time < 2; ++time) {
      ASSERT_EQ(merge(), 0) << contentOf("said");
      ASSERT_EQ(DbLoadExtended("b.ZIB", 0), 1);
      EXPECT_EQ(warnings(), "");
      EXPECT_EQ(pinsWith("H2.1"), joined) << contentOf("b.ECO");
      // H4 has to give up its name in the same case as H1, where the netlist has capacitors called
      // H1 and H4, and in no other.
      EXPECT_EQ(CompFind("H4_old") != 0, joined.contains("H1_old.1"));
    }
  }
}

// It calls VCC VDD, and VIN VCC. It lacks H1.
TEST(Merge, AFirstNetlistLeavesHolesAndPoursWithThePinsOfTheirNet) {
  // Searches from the last obstacle down, so it needs a board with at least one pour. It is called
  // on the demo and again on the merged board.
  const auto pour = [] {
    int id = header().obstacleCount;
    while (ObsGetPtr(id)->kind != kObsCopperPour) --id;
    return ObsGetPtr(id);
  };
  loadDemo(), link("VCC", "H1", 1, "C3", 1), pour()->net = int16_t(NetFind("VCC"));
  ASSERT_EQ(DbSave("b.ZIB", 0), 1);
  loadDemo(), CompDelete(CompFind("H1"));
  // VCC gives up its name before VIN takes it. The other way round, two nets would be called VCC
  // when the next one is looked up.
  NetGetPtr(NetFind("VCC"))->name = NameCreate("VDD");
  NetGetPtr(NetFind("VIN"))->name = NameCreate("VCC");
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);
  ASSERT_EQ(merge(), 0) << contentOf("said");
  ASSERT_EQ(DbLoadExtended("b.ZIB", 0), 1);
  // H1 and the pour were on VCC together with C3.1. They must follow that pin to VDD, and not stay
  // with the name VCC, which now means the former VIN.
  EXPECT_TRUE(pinsWith("H1.1").contains("C3.1")) << contentOf("b.ECO");
  EXPECT_EQ(pour()->net, NetFind("VDD"));
}

// The first merge has H1 and C20 in the netlist, the second has a netlist without them. Once a
// netlist has had a part, its absence means that it was deleted, so both must go, and be told of.
TEST(Merge, APartOfTheBoardThatTheNetlistHasHadGoesWithIt) {
  loadDemo(), CompDelete(CompFind("H1"));
  ASSERT_EQ(DbSave("without.ZNL", 0), 1);
  loadDemo(), link("GND", "H1", 1, "C3", 2);
  addPart("C20", kCompCopied), link("VCC", "C20", 1, "C3", 1), link("OWN", "C20", 2, "U1", 1);
  ASSERT_EQ(DbSave("b.ZIB", 0), 1);
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);
  ASSERT_EQ(merge(), 0) << contentOf("said");
  EXPECT_EQ(warnings(), "");

  ASSERT_EQ(runMerge("b.ZIB '&FILE' without.ZNL"), 0) << contentOf("said");

  for (const char* gone : {"parts are gone, since the netlist lacks them: C20, H1\n",
                           "nets are gone, since the netlist lacks them: OWN\n"})
    EXPECT_NE(contentOf("said").find(gone), std::string::npos) << contentOf("said");
  ASSERT_EQ(DbLoadExtended("b.ZIB", 0), 1);
  EXPECT_EQ(CompFind("C20"), 0);
}

// It came with a template or from another program, or an older netlist has had it, and is connected
// later.
TEST(Merge, AMountingHoleThatTheNetlistLacksMayBeConnected) {
  // The two rounds differ in whether an earlier netlist has had H1. In both, a netlist without H1
  // is merged, the designer then connects the hole on the board, and the next merge with that same
  // netlist must leave the connection.
  for (const bool wasInNetlist : {false, true}) {
    SCOPED_TRACE(wasInNetlist);
    saveRoutedDemo();
    if (wasInNetlist) {
      ASSERT_EQ(DbSave("n.ZNL", 0), 1);
      ASSERT_EQ(merge(), 0) << contentOf("said");
    }
    // The merge runs as a program of its own, so the board in memory is still the demo with H1
    // here.
    CompDelete(CompFind("H1"));
    ASSERT_EQ(DbSave("n.ZNL", 0), 1);
    ASSERT_EQ(merge(), 0) << contentOf("said");
    ASSERT_EQ(DbLoadExtended("b.ZIB", 0), 1);
    link("GND", "H1", 1, "C3", 2);
    ASSERT_EQ(DbSave("b.ZIB", 0), 1);

    ASSERT_EQ(merge(), 0) << contentOf("said");

    ASSERT_EQ(DbLoadExtended("b.ZIB", 0), 1);
    EXPECT_TRUE(pinsWith("H1.1").contains("C3.2")) << contentOf("b.ECO");
  }
}

// H1 is in the netlist without a net, but on GND on the board. The first merge takes it off its
// net and warns; at the second there is nothing left to warn about.
TEST(Merge, TellsOfAMountingHoleThatTheNetlistHasOnNoNet) {
  loadDemo();
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);
  link("GND", "H1", 1, "C3", 2);
  ASSERT_EQ(DbSave("b.ZIB", 0), 1);
  for (const char* told : {"Warning: these parts are on no net any more, since the netlist has "
                           "them on none: H1\n",
                           ""}) {
    ASSERT_EQ(merge(), 0) << contentOf("said");
    EXPECT_EQ(warnings(), told);
  }
}

/// The least gap from a pad of the part to a track of another net, in mils.
double leastGapAround(const char* reference) {
  const int part = CompFind(reference);
  const Nets nets = netsOfBoard();
  // The value stays this large when no track of another net shares a layer with the pads, so a
  // lower bound holds then, too.
  double least = 1e9;
  for (int id = 1; id <= header().connectionCount; ++id) {
    const DbConn& c = *ConnGetPtr(id);
    for (int pad = 1; pad <= SymPads(CompGetPtr(part)->footprint); ++pad) {
      // Skips the connections of the pad's own net. The pad's number is compared with pin names
      // here, so the helper suits parts whose pins are named by their numbers.
      if (nets.at(NameStr(NetGetPtr(c.net)->name))
              .contains(reference + ("." + std::to_string(pad))))
        continue;
      // A segment runs from its corner to the next one in the same array, which is why the address
      // after from may be read. Corners on layer 0 are unrouted and have no copper to measure.
      for (const DbCrn& from : segmentsOf(c)) {
        if (const auto copper = from.layer ? Figure::pad(part, pad, from.layer) : std::nullopt)
          least = std::min(
              least, gap(*copper, Figure::line(placeOf(from), placeOf((&from)[1]), from.width)));
      }
    }
  }
  // Turns units into mils. At the 60 units to a mil that these tests count with, 480 units are 8.
  return least * header().baseUnitInches * 1000;
}

// Takes all connections of the net that end at U3 or J4 away from the loaded board. The ids are
// collected first, because deleting while walking along the net would change the chain that
// ConnNetNext follows.
void cutOffU3AndJ4(const char* net) {
  const auto isCutOff = [](int part) { return part == CompFind("U3") || part == CompFind("J4"); };
  std::vector<int> links;
  for (int id = ConnNetFirst(NetFind(net)); id != 0; id = ConnNetNext(id))
    if (isCutOff(ConnGetPtr(id)->fromComp) || isCutOff(ConnGetPtr(id)->toComp)) links.push_back(id);
  deleteRecords(kKindConnection, links);
}

// U3.16, U3.10 and J4.7 leave VCC and form the new net VLED, as if something in the schematic now
// separated them from the supply.
void putBehindFuse() {
  cutOffU3AndJ4("VCC");
  link("VLED", "U3", 16, "U3", 10), link("VLED", "U3", 10, "J4", 7);
}

// U3 and J4 get a supply of their own. Then the schematic is as before.
TEST(Merge, TracksBetweenPinsThatLeaveANetTogetherGoAlong) {
  // The first merge moves the three pins to VLED, the second brings them back to VCC. The tracks
  // between them must join them by touch both times, while U3 keeps its distance from tracks of
  // other nets.
  saveRoutedDemo();
  putBehindFuse();
  for (const char* net : {"VLED", "VCC"}) {
    ASSERT_EQ(DbSave("n.ZNL", 0), 1);
    ASSERT_EQ(merge(), 0) << contentOf("said");
    ASSERT_EQ(DbLoadExtended("b.ZIB", 0), 1);
    const PinGroups groups = groupsByTouch(NetFind(net));
    const PadOf supply{CompFind("U3"), 10};
    EXPECT_TRUE(groups.joined(supply, {CompFind("U3"), 16})) << net;
    EXPECT_TRUE(groups.joined(supply, {CompFind("J4"), 7})) << net;
    // The bound is 8 mils, less a hundredth for rounding.
    EXPECT_GE(leastGapAround("U3"), 7.99) << net;
    // Brings the untouched demo back to memory, which the next round saves as its netlist.
    loadDemo();
  }
}

void giveWidth(const char* name, int width) {
  DbNet net = *NetGetPtr(NetFind(name));
  net.minWidth = net.connWidth = net.maxWidth = width, NetPut(NetFind(name), &net);
}

// On the board VCC has wide tracks, a spacing, a via rule and flags of its own. The new net VLED
// must take over the rules of VCC, unless the netlist gives it other widths.
TEST(Merge, ANewNetHasTheRulesOfTheOneThatMostOfItsPinsHaveLeft) {
  constexpr int kMil = 60, kWidth = 40 * kMil, kSpacing = 25 * kMil;
  // VLED has three pins from VCC in the first case. In the second, U3.8, U3.13 and J4.8 come from
  // GND, which makes three of each, and the rules of VCC must still win. In the third, VCC itself
  // is gone from the netlist and its other pins are on V1.
  const struct {
    const char* what;
    std::function<void()> draw;  ///< VCC and VLED have the usual widths
    int width;
    const char* told = "Net VLED has the widths, spacings and kinds of vias of VCC\n";
  } cases[] = {
      {"a part of VCC", [] {}, kWidth},
      {"as many pins of GND",
       [] {
         cutOffU3AndJ4("GND");
         link("VLED", "U3", 16, "U3", 8), link("VLED", "U3", 8, "U3", 13);
         link("VLED", "U3", 13, "J4", 8);
       },
       kWidth},
      {"nothing is VCC any more",
       [] {
         NetDelete(NetFind("VCC")), link("V1", "C3", 1, "C4", 1), link("V1", "C4", 1, "R1", 1);
       },
       kWidth},
      {"the netlist has other widths", [] { giveWidth("VLED", 12 * kMil); }, 12 * kMil,
       "\nNet VLED is narrower than VCC, as the netlist says\n"},
  };
  for (const auto& [what, draw, width, told] : cases) {
    SCOPED_TRACE(what);
    loadDemo();
    const auto vcc = int16_t(NetFind("VCC"));
    giveWidth("VCC", kWidth);
    // Two flags are set to tell them apart later: the one against ripping up is a rule and must
    // pass to VLED, the one against selecting must not. The reconnection mode of VCC must not pass
    // on either.
    NetGetPtr(vcc)->flags |= kNetNotSelectable | kNetNoRipUp;
    NetGetPtr(vcc)->reconnection = kReconnectNone;
    for (const DbAttr& rule :
         {DbAttr{kAttrNetSpacing, kKindNet, kKindLayer, 0, vcc, 1, 0, 0, kSpacing, {}},
          DbAttr{kAttrNetVia, kKindNet, kKindPadstack, 0, vcc, 2, 0, 0, 1, {}}})
      AttrPut(&rule);
    ASSERT_EQ(DbSave("b.ZIB", 0), 1);
    // The board just saved is discarded here, and the netlist is drawn from a fresh demo. draw
    // comes last, since it may delete VCC, which giveWidth needs, or replace the widths of VLED.
    loadDemo(), putBehindFuse(), giveWidth("VCC", 8 * kMil), draw();
    ASSERT_EQ(DbSave("n.ZNL", 0), 1);

    ASSERT_EQ(merge(), 0) << contentOf("said");

    EXPECT_NE(contentOf("b.ECO").find(told), std::string::npos) << contentOf("b.ECO");
    ASSERT_EQ(DbLoadExtended("b.ZIB", 0), 1);
    const int id = NetFind("VLED");
    const DbNet& net = *NetGetPtr(id);
    EXPECT_EQ(net.connWidth, width);
    EXPECT_EQ(net.maxWidth, width);
    EXPECT_EQ(net.reconnection, kReconnectStandard);
    // With 40 mils VLED follows VCC, and spacing, via rule and flag are expected as well. With the
    // 12 mils of the netlist none of them may have been taken over.
    const bool isAlike = width == kWidth;
    EXPECT_EQ(net.flags & (kNetNotSelectable | kNetNoRipUp), isAlike ? kNetNoRipUp : 0);
    DbAttr rule;
    // The value counts only where AttrGet has found a rule; otherwise 0 stands for none.
    EXPECT_EQ(AttrGet(kAttrNetSpacing, kKindNet, id, 1, &rule) ? rule.value : 0,
              isAlike ? kSpacing : 0);
    EXPECT_EQ(AttrGet(kAttrNetVia, kKindNet, id, 2, &rule), isAlike);
  }
}

// VCC has a plane on the board, and the netlist spreads its 13 pins over other nets. A warning is
// due when new nets have most of them: with 7 of 13 gone to VLED it comes, with 6 it does not.
// Pins that go to RESET, which the board has already, or all together to VDD call for none.
TEST(Merge, TellsOfAPlaneThatMostPinsHaveLeftForNewNets) {
  const struct {
    std::vector<std::pair<const char*, int>> nets;  ///< and how many of VCC's 13 pins they have
    const char* takers = nullptr;
  } cases[] = {
      {{{"VCC", 6}, {"VLED", 7}}, "VLED"},
      {{{"VCC", 3}, {"V1", 5}, {"V2", 5}}, "V1, V2"},
      {{{"VCC", 7}, {"VLED", 6}}},
      {{{"VCC", 3}, {"RESET", 10}}},  // which is there already
      {{{"VDD", 13}}},
  };
  loadDemo();
  std::set<std::pair<std::string, int>> pins;
  // Both ends of each connection go into the set, where a pin that several connections share
  // counts once.
  for (int id = ConnNetFirst(NetFind("VCC")); id != 0; id = ConnNetNext(id))
    for (const Pin pin : {fromPin(*ConnGetPtr(id)), toPin(*ConnGetPtr(id))})
      pins.emplace(NameStr(CompGetPtr(pin.component)->name), pin.pad);
  // The numbers of pins in each case add up to 13. With fewer pins the loop below would run past
  // the end of the set.
  ASSERT_EQ(pins.size(), 13u);
  const DbAttr plane{
      kAttrNetPlane, kKindNet, kKindLayer, 0, int16_t(NetFind("VCC")), 3, 0, 0, 1, {}};
  for (const auto& [nets, takers] : cases) {
    loadDemo(), AttrPut(&plane);
    ASSERT_EQ(DbSave("b.ZIB", 0), 1);
    loadDemo(), NetDelete(NetFind("VCC"));
    auto pin = pins.begin();
    for (const auto& [name, count] : nets) {
      // A net of n pins needs n - 1 links in a chain. For 6 pins the loop draws 5 and stops at the
      // sixth, and the step after it goes on to the first pin of the next net.
      for (int i = 1; i < count; ++i, ++pin)
        link(name, pin->first.c_str(), pin->second, std::next(pin)->first.c_str(),
             std::next(pin)->second);
      ++pin;
    }
    ASSERT_EQ(DbSave("n.ZNL", 0), 1);

    ASSERT_EQ(merge(), 0) << contentOf("said");

    EXPECT_EQ(warnings(), takers ? std::string("Warning: VCC keeps its plane or pour, but most of "
                                               "its pins are on ") +
                                       takers + " now\n"
                                 : "");
  }
}

// The first merge writes to another file and may leave no backup. The one through the link changes
// the board in lamp, so BACKUP1 must appear there and not beside the link. The last two change
// nothing and may not make a second one.
TEST(Merge, OneThatChangesTheBoardMakesABackupBesideIt) {
  std::filesystem::create_directory("lamp");
  loadDemo();
  ASSERT_EQ(DbSave("lamp/b.ZIB", 0), 1);
  std::filesystem::create_symlink("lamp/b.ZIB", "link.ZIB");
  for (const char* part : {"C1", "H1"}) CompDelete(CompFind(part));
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);
  ASSERT_EQ(runMerge("lamp/b.ZIB report n.ZNL lamp/other.ZIB"), 0) << contentOf("said");
  EXPECT_FALSE(std::filesystem::exists("lamp/BACKUP1.ZIB"));
  for (const auto& [output, told] :
       {std::pair{"link.ZIB", "Part H1 stays"}, {"", "already was"}, {"", "already was"}}) {
    // Makes the netlist 61 seconds newer before each run while its content stays, so its time
    // alone must not count as a change.
    std::filesystem::last_write_time(
        "n.ZNL", std::filesystem::last_write_time("n.ZNL") + std::chrono::seconds(61));
    ASSERT_EQ(runMerge("lamp/b.ZIB report n.ZNL " + std::string(output)), 0) << contentOf("said");
    EXPECT_NE(contentOf("report").find(told), std::string::npos);
  }
  EXPECT_FALSE(std::filesystem::exists("lamp/BACKUP2.ZIB"));
  // The backup holds the board as it was before the change, still with C1.
  for (const auto& [file, hasPart] : {std::pair{"lamp/b.ZIB", false}, {"lamp/BACKUP1.ZIB", true}}) {
    ASSERT_EQ(DbLoadExtended(file, 0), 1) << file;
    EXPECT_EQ(CompFind("C1") != 0, hasPart) << file;
  }
}

// C5 gets the footprint of D1 in the netlist and is spelt c5 there. The part must stay where it
// was under its new spelling, and tracks of other nets that the new pads come too near must be
// unrouted there.
TEST(Merge, ALargerFootprintStaysInItsPlaceAndShortsNoTrack) {
  saveRoutedDemo();
  const int x = CompGetPtr(CompFind("C5"))->x - header().datumX;
  const ScratchSym head;
  DbComp part = *CompGetPtr(CompFind("C5"));
  part.footprint = int16_t(SymGetOriginalHeader(CompGetPtr(CompFind("D1"))->footprint, head.get()));
  part.name = NameCreate("c5");  // still the same part
  CompPut(CompFind("C5"), &part);
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);
  const Nets wanted = netsOfBoard();

  ASSERT_EQ(merge(), 0) << contentOf("said");

  EXPECT_NE(contentOf("b.ECO").find("is unrouted where it came too near c5."), std::string::npos);
  ASSERT_EQ(DbLoadExtended("b.ZIB", 0), 1);
  EXPECT_EQ(netsOfBoard(), wanted);
  EXPECT_EQ(CompGetPtr(CompFind("c5"))->x - header().datumX, x);
  EXPECT_GE(leastGapAround("c5"), 7.99);
}

/// The part has the other one's footprint there.
void saveNetlistWithFootprintOf(const char* reference, int part) {
  const ScratchSym head;
  DbComp changed = *CompGetPtr(part);
  changed.footprint =
      int16_t(SymGetOriginalHeader(CompGetPtr(CompFind(reference))->footprint, head.get()));
  // The change stays on the board in memory. A caller that wants the old footprint back has to
  // load again, while two calls in a row give a netlist with both parts changed.
  CompPut(part, &changed);
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);
}

// The nets of both pads of C5 get a spacing of 25 mils on layer 1. When C5 takes the footprint of
// D1, the tracks around its new pads must be cleared to that distance and not merely to the usual
// one.
TEST(Merge, AChangedPadKeepsTheSpacingOfItsNet) {
  constexpr int kMil = 60;
  loadDemo();
  const int part = CompFind("C5");
  for (const int pad : {1, 2}) {
    DbAttr rule;
    AttrGet(kAttrNetSpacing, kKindNet, ConnGetPtr(ConnFind(part, pad, 0))->net, 1, &rule);
    rule.minorKind = kKindLayer, rule.value = 25 * kMil;
    AttrPut(&rule);
  }
  ASSERT_EQ(DbSave("b.ZIB", 0), 1);
  saveNetlistWithFootprintOf("D1", part);

  ASSERT_EQ(merge(), 0) << contentOf("said");

  ASSERT_EQ(DbLoadExtended("b.ZIB", 0), 1);
  EXPECT_GE(leastGapAround("C5"), 24.99);
}

TEST(Merge, AFootprintThatChangesBelowTheBoardMovesNoTrack) {
  loadDemo();
  const ScratchSym head;
  DbComp part = *CompGetPtr(CompFind("C5"));
  part.footprint = int16_t(SymGetOriginalHeader(part.footprint, head.get()));
  // The copies lie on the lower side, 40000 units right of the board, and the loop sets them 60000
  // apart. The route below therefore starts at pad 1 of B1 and ends 60000 further, at pad 1 of B2.
  part.flags |= kCompBottom, part.uid = 0, part.x = header().xMax + 40000;
  for (const char* name : {"B1", "B2"}) {
    part.name = NameCreate(name), part.y += 60000;
    CompPut(CompCreate(), &part);
  }
  ASSERT_TRUE(completeParts());
  const PadOf from{CompFind("B1"), 1}, to{CompFind("B2"), 1};
  const Point a = PlacedPad(*CompGetPtr(from.component), 1).at;
  const auto beside = [&](int x, int y) { return Point{a.x + x, a.y + y}; };
  addRoute(from, to,
           {{a, 2}, {beside(20000, 20000), 2}, {beside(20000, 40000), 2}, {beside(0, 60000)}},
           "BELOW");
  ASSERT_EQ(DbSave("b.ZIB", 0), 1);
  const CopperImage before = copperFromDatum("BELOW");
  saveNetlistWithFootprintOf("D1", from.component);
  saveNetlistWithFootprintOf("D1", to.component);

  ASSERT_EQ(merge(), 0) << contentOf("said");

  EXPECT_NE(contentOf("b.ECO").find("Part B2 has the footprint"), std::string::npos);
  ASSERT_EQ(DbLoadExtended("b.ZIB", 0), 1);
  // The copper from before is the one that must hold all the rest here. Tracks may have gone in
  // the merge, but none may have moved or come anew, and the next check rules out that all are
  // gone.
  EXPECT_TRUE(holdsAll(before, copperFromDatum("BELOW")));
  EXPECT_FALSE(copperFromDatum("BELOW").tracks.empty());
}

TEST(Merge, ANewPartTakesNoTrackAlongFromWhereItIsBorn) {
  loadDemo();
  const CopperImage reset = copperOf(NetFind("RESET"));
  // Takes the track of RESET that extends furthest sideways, so that there is room for a pad on
  // its middle.
  const TrackPiece track = *std::ranges::max_element(
      reset.tracks, {}, [](const TrackPiece& piece) { return std::abs(piece.b.x - piece.a.x); });
  const Point middle{(track.a.x + track.b.x) / 2, (track.a.y + track.b.y) / 2};
  const DbSymPad& pad = *SymGetPadPtr(CompGetPtr(CompFind("R1"))->footprint, 1);
  changeHeader([&](dbView& h) {
    // Sets the datum so that a copy of R1 placed there would have its pad 1 exactly on the middle
    // of that track. A new part that is born at the datum thus touches RESET before it is moved
    // away.
    h.datumX = middle.x - pad.x, h.datumY = middle.y - pad.y;
    h.viewLeft = h.xMin, h.viewRight = h.xMin + 60 * 60000;  // tracks follow as far as one sees
  });
  ASSERT_EQ(DbSave("b.ZIB", 0), 1);
  const CopperImage before = copperFromDatum("RESET");
  const DbConn& route = *ConnGetPtr(ConnNetFirst(NetFind("RESET")));
  // Name and pin are copied before new parts and connections are created, so they do not depend on
  // the records staying where they are.
  const std::string member = NameStr(CompGetPtr(route.fromComp)->name);
  const int pin = route.fromPin;
  const ScratchSym head;
  for (const char* name : {"R10", "R11", "R12"}) {
    DbComp part = *CompGetPtr(CompFind("R1"));
    part.footprint = int16_t(SymGetOriginalHeader(part.footprint, head.get()));
    part.name = NameCreate(name), part.uid = 0;
    CompPut(CompCreate(), &part);
    link("RESET", name, 1, member.c_str(), pin);
  }
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);

  ASSERT_EQ(merge(), 0) << contentOf("said");

  ASSERT_EQ(DbLoadExtended("b.ZIB", 0), 1);
  const CopperImage after = copperFromDatum("RESET");
  // The two checks together mean that the copper of RESET is the same as before: nothing lost and
  // nothing added.
  EXPECT_TRUE(holdsAll(before, after));
  EXPECT_TRUE(holdsAll(after, before));
}

// On the board, the first alternate footprint of C5 becomes the one that it has. The netlist names
// the footprint of D1 instead, yet the designer's choice among the part's own footprints must
// stay, and the report must say so.
TEST(Merge, AFootprintThatTheDesignerChoseAmongThePartsOwnStays) {
  loadDemo();
  const int part = CompFind("C5");
  const ScratchSym head;
  SymGetOriginalHeader(CompGetPtr(part)->footprint, head.get());
  DbAttr alternate;
  AttrGet(kAttrFootprint, kKindComponent, part, 1, &alternate);
  alternate.minorKind = kDesign, alternate.name = head->name;
  AttrPut(&alternate);
  const std::string chosen = NameStr(head->name);
  ASSERT_EQ(DbSave("b.ZIB", 0), 1);
  loadDemo();
  saveNetlistWithFootprintOf("D1", part);

  ASSERT_EQ(merge(), 0) << contentOf("said");
  EXPECT_NE(contentOf("b.ECO").find("C5 keeps the footprint " + chosen), std::string::npos)
      << contentOf("b.ECO");
}

// A package knows pins by their places in the footprint's list, and tells which may be swapped.
TEST(Merge, APartHasNoPackageThatKnowsItsPinsInAnotherOrder) {
  // isTurned swaps the first two pins in the netlist, and isKept tells whether C5 may still have a
  // package after the merge. It may where the order of the package and of the footprint on the
  // board agree.
  const struct {
    const char* footprint;  ///< nullptr: the board's own one of that name stays
    bool boardHasPackage, isTurned, isKept;
  } cases[] = {{"ALIKE", true, false, true},
               {"TURNED", true, true, false},
               {nullptr, false, false, true},
               {nullptr, false, true, false}};
  for (const auto& [name, boardHasPackage, isTurned, isKept] : cases) {
    loadDemo();
    if (boardHasPackage) givePackage({CompFind("C5")}, 2);
    ASSERT_EQ(DbSave("b.ZIB", 0), 1);

    loadDemo();
    givePackage({CompFind("C5")}, 2);
    DbComp part = *CompGetPtr(CompFind("C5"));
    const ScratchSym head, footprint;
    SymGet(SymGetOriginalHeader(part.footprint, head.get()), footprint.get());
    if (name) footprint->name = NameCreate(name);
    const ScratchPack package;
    PackGet(part.package, package.get());
    // Footprint and package are turned together, so they still fit each other within the netlist.
    // The mismatch arises only when one of them meets the board's own.
    if (isTurned) {
      std::swap(footprint->pad[1], footprint->pad[2]);
      std::swap(package->pin[1], package->pin[2]);
    }
    PackPut(part.package, package.get());
    footprint->uid = 0, part.footprint = int16_t(SymCreate());
    SymPut(part.footprint, footprint.get()), CompPut(CompFind("C5"), &part);
    ASSERT_EQ(DbSave("n.ZNL", 0), 1);

    ASSERT_EQ(merge(), 0) << contentOf("said");
    ASSERT_EQ(DbLoadExtended("b.ZIB", 0), 1);
    EXPECT_EQ(CompGetPtr(CompFind("C5"))->package != 0, isKept) << (name ? name : "the same");
  }
}

// The net OWN changes from layer 2 to layer 1 at a via beside D1.2. The netlist drops VIN, the net
// of that pad, and the via has to go. The connection must then have one unrouted segment and not
// pass for routed with two tracks that do not meet.
TEST(Merge, AConnectionThatLosesItsViaIsNoLongerRouted) {
  constexpr int kMil = 60;
  loadDemo();
  DbSymPad from, to, changed;
  SymGetPadIdx(CompFind("J2"), 2, &from);
  SymGetPadIdx(CompFind("H1"), 1, &to);
  SymGetPadIdx(CompFind("D1"), 2, &changed);
  Point via{changed.x, changed.y};  // too near the pad, which its thin tracks are not
  while (gap(Figure::disc(via), *Figure::pad(CompFind("D1"), 2, 1)) < 15 * kMil) via.x -= kMil;
  addRoute({CompFind("J2"), 2}, {CompFind("H1"), 1},
           {{{from.x, from.y}, 2, 0, kMil}, {via, 1, 1, kMil}, {{to.x, to.y}}}, "OWN");
  ASSERT_EQ(DbSave("b.ZIB", 0), 1);
  NetDelete(NetFind("VIN"));
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);

  ASSERT_EQ(merge(), 0) << contentOf("said");

  ASSERT_EQ(DbLoadExtended("b.ZIB", 0), 1);
  const DbConn& cut = *ConnGetPtr(ConnNetFirst(NetFind("OWN")));
  EXPECT_FALSE(hasVia(cut));
  EXPECT_EQ(std::ranges::count(segmentsOf(cut), 0, &DbCrn::layer), 1);
}

// A free via is kept as a part with one pad, so it can be the end of a connection with pin 1. Both
// callers run FrViaSetupDatabase on the loaded board before they use this.
int putFreeVia(const char* name, Point at) {
  const int id = FrViaCreate();
  DbComp via;
  DbDefault(kKindComponent, &via, id);
  via.name = NameCreate(name), via.freeVia = kFreeVia;
  via.footprint = int16_t(FrViaPadstackFootprint(1)), via.x = at.x, via.y = at.y;
  FrViaPut(id, &via);
  return id;
}

// C3.2 leads to a via within its pad, and that one to a second via beside it. With another
// footprint for C3 both vias must stay; when C3 is deleted, one must go. What is left has to be on
// GND and hang together.
TEST(Merge, FreeViasGoWithAPinThatLeavesTheirNetAndNotWithAFootprint) {
  const struct {
    void (*change)();  ///< in the netlist
    int stay;
  } cases[] = {{[] { saveNetlistWithFootprintOf("D2", CompFind("C3")); }, 2},
               {[] { CompDelete(CompFind("C3")), DbSave("n.ZNL", 0); }, 1}};
  for (const auto& [change, stay] : cases) {
    loadDemo();
    // Writes n.ZNL and leaves its change in memory, which is why the demo is loaded once more
    // before the vias are placed.
    change();
    loadDemo(), FrViaSetupDatabase();
    const PadOf pad{CompFind("C3"), 2};
    const Point at = PlacedPad(*CompGetPtr(pad.component), pad.pad).at, beside{at.x + 8000, at.y};
    const int inPad = putFreeVia("FV1", at), other = putFreeVia("FV2", beside);
    addRoute(pad, {inPad, 1}, {{at}, {at}}, "GND");
    addRoute({inPad, 1}, {other, 1}, {{at}, {beside}}, "GND");
    ASSERT_EQ(DbSave("b.ZIB", 0), 1);

    ASSERT_EQ(merge(), 0) << contentOf("said");

    ASSERT_EQ(DbLoadExtended("b.ZIB", 0), 1);
    int vias = 0;
    for (int id = 1; id <= header().componentCount; ++id) {
      if (!isFreeVia(id)) continue;
      ++vias;
      EXPECT_EQ(netOfPad(id, 1), NetFind("GND"));
    }
    EXPECT_EQ(vias, stay);
    EXPECT_EQ(groupsByCorners(NetFind("GND"), true).count, 1);
  }
}

TEST(Merge, AChangedPadTakesUpFreeViasAndTellsOfPartsAndDrawnCopper) {
  loadDemo();
  const ScratchSym head;
  DbComp part = *CompGetPtr(CompFind("C1"));
  part.footprint = int16_t(SymGetOriginalHeader(CompGetPtr(CompFind("D1"))->footprint, head.get()));
  CompPut(CompFind("C1"), &part);
  // C1 has the footprint of D1 at this point, so these are the places that its pads will have
  // after the merge. The second half of the test uses them to put obstacles in the way on a board
  // where C1 still has its old footprint.
  DbSymPad pad, other;
  SymGetPadIdx(CompFind("C1"), 1, &pad), SymGetPadIdx(CompFind("C1"), 2, &other);
  const int padsTop = Figure::pad(CompFind("C1"), 1, 1)->extents().yMax;
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);

  loadDemo(), FrViaSetupDatabase();
  const int via = putFreeVia("FV1", {pad.x, pad.y});
  putFreeVia("FV2", {other.x, other.y});
  DbSymPad ground;
  SymGetPadIdx(CompFind("U1"), 3, &ground);
  addRoute({CompFind("U1"), 3}, {via, 1}, {{{ground.x, ground.y}, 0}, {{pad.x, pad.y}, 0}}, "GND");
  part = *CompGetPtr(CompFind("H1"));
  // H1 is set right under the future pad 1 of C1, and the merge must tell of the contact.
  part.x = pad.x, part.y = pad.y;
  CompPut(CompFind("H1"), &part);
  const ScratchObs shield;  // 4 mil above the pads
  DbDefault(kKindObstacle, shield.get(), 1);
  shield->name = NameCreate("shield"), shield->kind = kObsTrack, shield->layer = 1;
  // The line is 120 wide and runs 300 above the top of the pads. Half its width is 60, which
  // leaves a gap of 240 units, or 4 mils.
  shield->net = kNoNet, shield->width = 120, shield->cornerCount = 2;
  moveTo(shield->corner[0], {pad.x, padsTop + 300}),
      moveTo(shield->corner[1], {other.x, padsTop + 300});
  ObsPut(ObsCreate(), shield.get());
  ASSERT_EQ(DbSave("b.ZIB", 0), 1);

  ASSERT_EQ(merge(), 0) << contentOf("said");
  EXPECT_NE(contentOf("said").find("C1.1 of XTAL1 touches H1.1 of no net at "), std::string::npos)
      << contentOf("said");
  EXPECT_NE(contentOf("said").find("is too near the copper \"shield\" of no net at "),
            std::string::npos)
      << contentOf("said");
  EXPECT_NE(contentOf("b.ECO").find("The free via of no net at "), std::string::npos);
  ASSERT_EQ(DbLoadExtended("b.ZIB", 0), 1);
  // Both free vias lay in pads of C1 and must be gone, the one on GND as well as the one without a
  // net.
  for (int id = 1; id <= header().componentCount; ++id) EXPECT_FALSE(FrViaIsFreeVia(id, kFreeVia));
}

/// On all layers, as part of that footprint or of the board (0).
void drawBox(int kind, int owner, const Extents& box) {
  const ScratchObs drawn;
  DbDefault(kKindObstacle, drawn.get(), 1);
  drawn->kind = int16_t(kind), drawn->owner = int16_t(owner), drawn->net = kNoNet;
  drawn->layer = 0, drawn->cornerCount = 0;
  // The first corner comes again as the fifth, which closes the box.
  for (const Point corner :
       {Point{box.xMin, box.yMin}, Point{box.xMax, box.yMin}, Point{box.xMax, box.yMax},
        Point{box.xMin, box.yMax}, Point{box.xMin, box.yMin}})
    moveTo(drawn->corner[drawn->cornerCount++], corner);
  ObsPut(ObsCreate(), drawn.get());
}

TEST(Merge, TellsWhatThePersonHasToLookAt) {
  constexpr int kMil = 60;
  loadDemo();
  CompDelete(CompFind("H1"));
  const int part = CompFind("C5");
  saveNetlistWithFootprintOf("D1", part);
  // Covers both pads of C5 with the new footprint, as the netlist has it. The outline is drawn
  // around this area later.
  Extents pads = Figure::pad(part, 1, 1)->extents();
  extend(pads, Figure::pad(part, 2, 1)->extents());

  loadDemo();
  const ScratchSym head;
  const int footprint = SymGetOriginalHeader(CompGetPtr(CompFind("D1"))->footprint, head.get());
  // The keep-out belongs to the footprint of D1 on the board, so it reaches C5 only when the merge
  // gives C5 that footprint.
  drawBox(kObsRouteKeepOut, footprint, boxAround({0, 0}, {0, 0}, 1000 * kMil));
  int outline = ObsBoardFirst();
  while (ObsGetPtr(outline)->kind != kObsBoardOutline) outline = ObsNext(outline);
  deleteRecords(kKindObstacle, {outline});
  // The new outline passes 4 mils from the future pads of C5, which is too near for AREF.
  drawBox(kObsBoardOutline, 0, grown(pads, 4 * kMil));
  ASSERT_EQ(DbSave("b.ZIB", 0), 1);

  ASSERT_EQ(merge(), 0) << contentOf("said");

  const std::string report = contentOf("b.ECO");
  for (const char* told : {"Part H1 stays", "Warning: A keep-out of C5 lies over copper of ",
                           "Warning: C5.1 of AREF is too near the board's outline at "})
    EXPECT_NE(report.find(told), report.npos) << told << " is missing in\n" << report;
}

TEST(Merge, RefusesToPutAPinUnderCopperDrawnForItsFormerNet) {
  loadDemo();
  DbSymPad pad;
  SymGetPadIdx(CompFind("D1"), 2, &pad);
  const ScratchObs area;
  DbDefault(kKindObstacle, area.get(), 1);
  area->name = NameCreate("heat sink"), area->kind = kObsCopperArea, area->layer = 1;
  area->net = int16_t(NetFind("VIN")), area->cornerCount = 0;
  // Four corners with the last equal to the first make a triangle around D1.2, which reaches 30000
  // units, or 500 mils, from the pad.
  for (const Point to : {Point{-1, -1}, {1, -1}, {0, 1}, {-1, -1}})
    moveTo(area->corner[area->cornerCount++], {pad.x + to.x * 30000, pad.y + to.y * 30000});
  ObsPut(ObsCreate(), area.get());
  ASSERT_EQ(DbSave("b.ZIB", 0), 1);
  // D1.2 leaves VIN, but the net lives on between other pins. The pad would then lie under copper
  // of a net that it is not on, and the merge must refuse.
  deleteRecords(kKindConnection, {ConnNetFirst(NetFind("VIN"))});
  link("VIN", "J1", 1, "U1", 1);
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);

  EXPECT_EQ(merge(), 1);
  EXPECT_NE(contentOf("said").find("D1.2 would touch the copper \"heat sink\""), std::string::npos);

  NetDelete(NetFind("VIN"));  // the copper would be left without a net, and join whatever it covers
  link("VRAW", "D1", 1, "D1", 2);
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);
  EXPECT_EQ(merge(), 1);
  EXPECT_NE(contentOf("said").find("\"heat sink\" of no net"), std::string::npos);
}

// Each case spoils the netlist in one way. The merge must fail, name the cause on its error
// stream, in the report and in the log, and leave b.ZIB as it was, byte for byte.
TEST(Merge, RefusesWhatIsWrongAndLeavesTheBoard) {
  saveRoutedDemo();
  const std::string before = contentOf("b.ZIB");
  const std::pair<const char*, std::function<void()>> cases[] = {
      {"on two nets", [] { link("VIN", "J1", 1, "U1", 29); }},
      {"two parts are named", [] { CompGetPtr(2)->name = CompGetPtr(1)->name; }},
      {"a part without a name", [] { CompGetPtr(1)->name = 0; }},
      {"give that another net", [] { NetDelete(NetFind("GND")); }},
      {"has no pin",
       [] { SymGetPadPtr(CompGetPtr(CompFind("R1"))->footprint, 1)->pinName = NameCreate("X"); }},
      {"no footprint for X1, X2",
       [] {
         for (const char* name : {"X1", "X2"}) {
           const int id = CompCreate();
           DbComp part;
           DbDefault(kKindComponent, &part, id);
           part.name = NameCreate(name);
           CompPut(id, &part);
         }
       }},
      {"n.ZNL: ", nullptr},
  };
  for (const auto& [cause, spoil] : cases) {
    loadDemo();
    // Without a function to spoil it, the netlist is a file that holds no netlist at all. The
    // casts give both branches the same type, which the conditional needs.
    spoil ? (spoil(), void(DbSave("n.ZNL", 0))) : void(std::ofstream("n.ZNL") << "no netlist");
    EXPECT_EQ(merge(), 1) << cause;
    for (const char* file : {"said", "b.ECO", "vantry.log"})
      EXPECT_NE(contentOf(file).find(cause), std::string::npos) << cause;
    // The contents are compared before the check sees them, so a failure does not print two whole
    // boards.
    EXPECT_TRUE(contentOf("b.ZIB") == before) << cause;
  }
}

TEST(Merge, WritesNoBoardOverItsNetlist) {
  saveRoutedDemo();
  loadDemo();
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);
  const std::string netlist = contentOf("n.ZNL");
  // A hard link is the same file under another name, so comparing names would not be enough to
  // protect the netlist.
  std::filesystem::create_hard_link("n.ZNL", "link.ZIB");
  for (const char* output : {"n.ZNL", "link.ZIB"}) {
    EXPECT_EQ(mergeInto(output), 1) << output;
    EXPECT_NE(contentOf("said").find("would replace the netlist"), std::string::npos) << output;
    EXPECT_TRUE(contentOf("n.ZNL") == netlist) << output;
  }
}

// The designer saves while the merge is at work: it waits for the rest of its netlist.
TEST(Merge, GoesWithoutStandardFiles) {
  loadDemo();
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);
  ASSERT_EQ(DbSave("b.ZIB", 0), 1);
  // The shell closes all three standard files, so files that the merge opens may get their
  // numbers, 0 to 2. A merge that hangs is ended after 300 seconds and then fails the check of the
  // status.
  const std::string merging = "ASAN_OPTIONS=detect_leaks=0 timeout 300 " + shellPathOf("ostrel") +
                              " -B b.ZIB '&FILE' '&PATHn.ZNL' <&- >&- 2>&-";
  EXPECT_EQ(std::system(merging.c_str()), 0);
}

TEST(Merge, ReplacesNothingThatWasSavedMeanwhile) {
  saveRoutedDemo();
  const std::string netlist = contentOf("b.ZIB");
  // The netlist is a pipe, so the test decides when the merge can go on. Opening it for writing
  // waits until the merge has opened it for reading; by then the merge is expected to have read
  // the board.
  ASSERT_EQ(mkfifo("n.ZNL", 0600), 0);
  std::future<int> status = std::async(std::launch::async, merge);
  {
    std::ofstream pipe("n.ZNL", std::ios::binary);  // once the merge reads
    // Another board, with a single part, takes the place of b.ZIB before the merge has its
    // netlist. The merge must notice, give up and leave this one. The pipe closes at the end of
    // the block, which ends the netlist for the reader.
    saveBoard("b.ZIB");
    pipe << netlist;
  }
  EXPECT_EQ(status.get(), 1);
  EXPECT_NE(contentOf("said").find("another program has written"), std::string::npos);
  ASSERT_EQ(DbLoadExtended("b.ZIB", 0), 1);
  EXPECT_EQ(header().componentCount, 1);
}

// It waits for its turn with a whole board in hand, and what is there then is not what it has read.
TEST(Merge, LooksAgainWhenItsTurnComes) {
  saveRoutedDemo();
  const std::string netlist = contentOf("b.ZIB");
  ASSERT_EQ(mkfifo("n.ZNL", 0600), 0);
  std::future<int> status;
  {
    // While the test holds the turn of this folder, the merge can read and compute but not replace
    // the board.
    const platform::WritersTurn turn("b.ZIB");
    status = std::async(std::launch::async, merge);
    std::ofstream("n.ZNL", std::ios::binary) << netlist;  // once the merge reads
    // After 5 seconds the merge must still be waiting. That is well within the 10 seconds for
    // which WritersTurn has patience, so it has not given up either.
    EXPECT_EQ(status.wait_for(std::chrono::seconds(5)), std::future_status::timeout);
    // The board changes while the merge waits. The turn ends with the block, and the merge must
    // then compare the file again before it writes.
    saveBoard("b.ZIB");
  }
  EXPECT_EQ(status.get(), 1);
  EXPECT_NE(contentOf("b.ECO").find("another program has written"), std::string::npos);
  ASSERT_EQ(DbLoadExtended("b.ZIB", 0), 1);
  EXPECT_EQ(header().componentCount, 1);
}

// A slow disk, or a process that was stopped.
TEST(Merge, NeitherItNorTheEditorWritesWhileOthersDo) {
  saveRoutedDemo();
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);
  startEditor("b.ZIB");
  const std::string before = contentOf("b.ZIB");
  {
    const platform::WritersTurn turn("b.ZIB");
    std::future<int> status = std::async(std::launch::async, merge);
    setBoardModified(true);
    send(cmd::kSave);
    // The result is awaited within the block, so the turn is held until the merge has run out of
    // patience. The editor's save has to fail for the same reason, with a message, and the board
    // must still count as modified.
    EXPECT_EQ(status.get(), 1);
  }
  EXPECT_NE(contentOf("said").find("another program is writing"), std::string::npos);
  ASSERT_FALSE(script::boxes().empty());
  EXPECT_NE(script::boxes().back().text.find("another program is writing"), std::string::npos);
  EXPECT_TRUE(isBoardModified());
  EXPECT_TRUE(contentOf("b.ZIB") == before);
}

// A shared folder, where only its owner may replace a file that all may write to.
TEST(Merge, WritesIntoAReportThatItMayNotReplace) {
  if (geteuid() != 0) GTEST_SKIP() << "only the superuser can play two people";
  saveRoutedDemo();
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);
  // The old report is long and made of one sign, so any of it left behind the new text would be
  // found.
  std::ofstream("b.ECO") << std::string(10'000, '#');
  // The sticky bit lets only the owner of a file or of the folder replace it, or the superuser.
  // The other person may thus write into b.ECO but not put a new file in its place.
  chmod("b.ECO", 0666), chmod(".", 01777);
  chmod(platform::privateFolder().c_str(), 0755);  // where it finds its data
  ASSERT_EQ(chown("b.ZIB", 65534, -1), 0);
  // The child gives up the superuser's rights for good, which would spoil the rest of the tests in
  // this process. _Exit leaves without running the cleanup that belongs to the parent.
  const ChildResult run = inChild([] { std::_Exit(setuid(65534) == 0 ? merge() : -1); });
  if (run.status == 126) GTEST_SKIP() << "the other one may not enter the build's folder";
  EXPECT_EQ(run.status, 0) << contentOf("said");
  EXPECT_NE(contentOf("b.ECO").find("already was"), std::string::npos);
  EXPECT_EQ(contentOf("b.ECO").find('#'), std::string::npos);
}

TEST(Merge, ANetlistThatIsExportedMeanwhileIsStillOffered) {
  saveRoutedDemo();
  const std::string netlist = contentOf("b.ZIB");
  ASSERT_EQ(mkfifo("n.ZNL", 0600), 0);
  std::future<int> status = std::async(std::launch::async, merge);
  {
    std::ofstream pipe("n.ZNL", std::ios::binary);  // once the merge reads
    std::ofstream("new.ZNL", std::ios::binary) << netlist;
    // The new export is dated 5 seconds ahead, so it is clearly newer than the netlist that the
    // merge has begun to read.
    std::filesystem::last_write_time(
        "new.ZNL", std::filesystem::file_time_type::clock::now() + std::chrono::seconds(5));
    // The name now leads to the new file, while the merge still holds the pipe and gets its
    // netlist from there.
    std::filesystem::rename("new.ZNL", "n.ZNL");
    pipe << netlist;
  }
  EXPECT_EQ(status.get(), 0);
  ASSERT_EQ(DbLoadExtended("b.ZIB", 0), 1);
  DbAttr link;
  ASSERT_TRUE(AttrGet(kAttrBoardLink, kDesign, 0, 0, &link));
  // The board must remember a time before that of the new export, or the editor would take the new
  // netlist for one that was merged already.
  EXPECT_LT(link.value, platform::fileTime("n.ZNL"));

  EXPECT_EQ(merge(), 0);
  ASSERT_EQ(DbLoadExtended("b.ZIB", 0), 1);
  ASSERT_TRUE(AttrGet(kAttrBoardLink, kDesign, 0, 0, &link));
  EXPECT_EQ(link.word, UFileChecksum("n.ZNL")) << "it lies beside the board";
}

TEST(Merge, ChangesNoBoardWithoutAReport) {
  saveRoutedDemo();
  const std::string before = contentOf("b.ZIB");
  CompDelete(CompFind("C1"));
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);
  // A folder of that name makes it impossible to write the report. The merge must then fail and
  // leave the board alone.
  std::filesystem::create_directory("b.ECO");
  EXPECT_EQ(merge(), 1);
  EXPECT_NE(contentOf("said").find("b.ECO: Is a directory"), std::string::npos)
      << contentOf("said");
  EXPECT_TRUE(contentOf("b.ZIB") == before);
}

// A refusal is put in front of the last report, which must still follow in full. After two
// refusals the notice may appear once only, so the second one replaces the first.
TEST(Merge, ARefusalKeepsTheReportOfTheMergeBeforeIt) {
  saveRoutedDemo();
  loadDemo();
  CompDelete(CompFind("C1"));
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);
  EXPECT_EQ(merge(), 0);
  const std::string report = contentOf("b.ECO");
  std::ofstream("n.ZNL") << "no netlist";
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(merge(), 1);
    const std::string refused = contentOf("b.ECO");
    const size_t refusal = refused.find("The netlist was not merged");
    EXPECT_NE(refusal, std::string::npos);
    EXPECT_EQ(refusal, refused.rfind("The netlist was not merged")) << refused;
    EXPECT_TRUE(refused.ends_with(report)) << refused;
  }
}

// The file with the name of the report holds a board here, so the merge must refuse and leave it
// as it was.
TEST(Merge, ItsReportReplacesNoBoard) {
  saveRoutedDemo();
  ASSERT_EQ(DbSave("b.ECO", 0), 1);
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);
  const std::string before = contentOf("b.ECO");
  EXPECT_EQ(merge(), 1);
  EXPECT_TRUE(contentOf("b.ECO") == before);
}

/// Until the editor has heard of its merge.
void awaitMerge() {
  const int before = header().componentCount;
  // Ends when the number of parts changes or a box appears, and after 10000 looks of 20
  // milliseconds, about 200 seconds, in any case. A merge that causes neither of the two is waited
  // for to the end.
  for (int looks = 0; header().componentCount == before && script::boxes().empty() && looks < 10000;
       ++looks) {
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    script::settle();
    readProgramMessages();
  }
}

/// File > New with n.ZNL.
void newBoardFromNetlist(const std::string& from) {
  saveBoard("empty.zib");
  startEditor("empty.zib");
  // The three answers are planned in the order of the questions, template, netlist and new board,
  // before the command that asks them.
  script::files({from});
  script::files({here("n.ZNL")});
  script::files({here("n.ZIB")});
  send(cmd::kNew);
  awaitMerge();
}

TEST(Merge, ANewBoardWithANetlistEndsWithItsPartsOnTheScreen) {
  loadDemo();
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);
  const Nets wanted = netsOfBoard();
  newBoardFromNetlist(platform::installationFolder() + "/four_layers.tpl");
  EXPECT_EQ(netsOfBoard(), wanted);
  EXPECT_TRUE(script::boxes().empty()) << script::boxes()[0].text;
}

// All but its holes was deleted, which the schematic had, and one was renamed. The next project
// lacks them, and other parts of it have the ids that they had. H9 has two pads.
TEST(Merge, ABoardMayBeTheTemplateOfTheNextProject) {
  // The ids of the holes on the left pass to the parts on the right in the next project, so a
  // merge that trusts ids alone would take R2 for the hole H1.
  constexpr std::pair<const char*, const char*> kOneId[] = {
      {"H1", "R2"}, {"H2", "R3"}, {"H9", "D4"}};
  loadDemo(), addPart("H9");
  link("GND", "H1", 1, "H2", 1), link("GND", "H9", 1, "H1", 1), link("GND", "H9", 2, "H1", 1);
  std::map<std::string, int> ids;
  for (const auto& [hole, part] : kOneId) ids[part] = CompGetPtr(CompFind(hole))->uid;
  ASSERT_EQ(DbSave("b.ZIB", 0), 1);
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);
  // After this merge the holes count as parts that the netlist has had, so a later netlist without
  // them would remove them.
  ASSERT_EQ(merge(), 0) << contentOf("said");
  ASSERT_EQ(DbLoadExtended("b.ZIB", 0), 1);
  for (int id = header().componentCount; id > 0; --id)
    if (*NameStr(CompGetPtr(id)->name) != 'H') CompDelete(id);
  ASSERT_EQ(DbSave("b.ZIB", 0), 1);
  // H1 also gets a former name, as a renamed part has it. That must not tie it to the old project
  // once the board serves as a template.
  DbAttr former{};
  former.key = kAttrFormerName, former.majorKind = kKindComponent, former.name = NameCreate("H8");
  former.majorId = int16_t(CompFind("H1")), AttrPut(&former);
  ASSERT_EQ(DbSave("own.tpl", 0), 1);
  loadDemo();
  for (const char* hole : {"H1", "H2"}) CompDelete(CompFind(hole));
  for (const auto& [part, id] : ids) CompGetPtr(CompFind(part.c_str()))->uid = id;
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);

  // Merged directly, the finished board loses its holes, since its old netlist had them. The check
  // after File > New shows the difference: there they stay and are still joined.
  ASSERT_EQ(merge(), 0) << contentOf("said");
  EXPECT_NE(warnings().find("parts are gone, since the netlist lacks them: H1, H2\n"),
            std::string::npos)
      << "without File > New it has the old project's netlist: " << contentOf("b.ECO");

  newBoardFromNetlist(here("own.tpl"));

  EXPECT_NE(CompFind("R2"), 0) << contentOf("n.ECO");
  for (const char* pin : {"H2.1", "H9.1", "H9.2"})
    EXPECT_TRUE(pinsWith("H1.1").contains(pin)) << pin << contentOf("n.ECO");
}

// Its schematic is a copy of the former one without C1, and was annotated anew: R2 and R3 have
// exchanged their names, and so have the test points H1 and H2.
TEST(Merge, ANewBoardFromAFinishedOneHasAllPartsInTheirPlaces) {
  constexpr std::pair<const char*, const char*> kRenamed[] = {{"R2", "R3"}, {"H1", "H2"}};
  const auto draw = [] {
    loadDemo(), link("RESET", "H1", 1, "R1", 2), link("VCC", "H2", 1, "C3", 1);
  };
  const auto placeOf = [](const char* part) {
    const DbComp& c = *CompGetPtr(CompFind(part));
    return Point{c.x - header().datumX, c.y - header().datumY};
  };
  draw();
  ASSERT_EQ(DbSave("b.ZIB", 0), 1);
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);
  ASSERT_EQ(merge(), 0) << contentOf("said");
  draw(), CompDelete(CompFind("C1"));
  std::map<const char*, Point> places;
  for (const auto& [before, now] : kRenamed) {
    // The places are noted under the names that the parts will have: R3 is expected where R2 is
    // now, and the other way round. This has to happen before the names are exchanged.
    places[now] = placeOf(before), places[before] = placeOf(now);
    std::swap(CompGetPtr(CompFind(before))->name, CompGetPtr(CompFind(now))->name);
  }
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);

  newBoardFromNetlist(here("b.ZIB"));

  EXPECT_EQ(CompFind("C1"), 0);
  for (const auto& [part, place] : places) EXPECT_EQ(placeOf(part), place) << part;
}

TEST(Merge, TheEditorTellsWhatItCostAndTheFirstWarnings) {
  constexpr int kInch = 60000;
  loadDemo();
  saveNetlistWithFootprintOf("D1", CompFind("C5"));
  loadDemo();
  const ScratchSym head;
  const int footprint = SymGetOriginalHeader(CompGetPtr(CompFind("D1"))->footprint, head.get());
  // The keep-out reaches 3 inches, so it covers much copper and causes more warnings than the box
  // should show. The box must have fewer than ten line breaks, begin with the routing result and
  // end with the name of the report.
  drawBox(kObsRouteKeepOut, footprint, boxAround({0, 0}, {0, 0}, 3 * kInch));
  ASSERT_EQ(DbSave("b.ZIB", 0), 1);
  startEditor("b.ZIB");

  ASSERT_EQ(RunRevmark("n.ZNL"), 1);
  awaitMerge();

  ASSERT_EQ(script::boxes().size(), 1u);
  const std::string& told = script::boxes()[0].text;
  EXPECT_NE(told.find(" connections were routed before the merge, "), told.npos) << told;
  EXPECT_LT(told.find(" connections were routed"), told.find("Warning: ")) << told;
  EXPECT_LT(std::ranges::count(told, '\n'), 10) << told;
  EXPECT_TRUE(told.ends_with("b.ECO")) << told;
}

TEST(Merge, OneOfTheEditorMakesOneBackupWithWhatWasNotSaved) {
  saveRoutedDemo();
  CompDelete(CompFind("C1"));
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);
  startEditor("b.ZIB");
  // The new value is in the editor only and not in b.ZIB. The backup must hold it, along with C1,
  // and the merge may not add a second backup of its own.
  CompGetPtr(CompFind("R2"))->value = NameCreate("470"), setBoardModified(true);
  ASSERT_EQ(RunRevmark("n.ZNL"), 1);
  awaitMerge();
  EXPECT_FALSE(std::filesystem::exists("BACKUP2.ZIB"));
  ASSERT_EQ(DbLoadExtended("BACKUP1.ZIB", 0), 1);
  EXPECT_STREQ(NameStr(CompGetPtr(CompFind("R2"))->value), "470");
  EXPECT_NE(CompFind("C1"), 0);
}

TEST(Merge, OneThatWasDeclinedIsNoMeasureForTheNext) {
  saveRoutedDemo();
  CompDelete(CompFind("C1"));
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);
  startEditor("b.ZIB");
  ASSERT_EQ(RunRevmark("n.ZNL"), 1);
  // The board counts as modified only after the merge has started, so the editor has to ask before
  // it opens the result. No answer is planned, and the merged board is declined.
  setBoardModified(true), awaitMerge();
  ASSERT_EQ(script::boxes().size(), 1u) << "whether to open the merged board";
  // The unrouted board then replaces the merged one. The next merge must be measured against this
  // board: the editor takes up the result without another box, although far fewer connections are
  // routed than before the declined merge.
  send(cmd::kAutoUnrouteBoard);
  script::answer(platform::Answer::Yes), send(cmd::kSave);  // in its place
  ASSERT_EQ(script::boxes().size(), 2u);
  ASSERT_EQ(merge(), 0) << contentOf("said");
  script::settle(), readProgramMessages();
  EXPECT_EQ(CompFind("C1"), 0);
  EXPECT_EQ(script::boxes().size(), 2u) << script::boxes().back().text;
}

// As when another logout has emptied the folder for them.
TEST(Merge, OneWhoseMessageIsLostIsTakenUpAllTheSame) {
  saveRoutedDemo();
  CompDelete(CompFind("C1"));
  ASSERT_EQ(DbSave("n.ZNL", 0), 1);
  startEditor("b.ZIB");
  const auto merge = [] {
    ASSERT_EQ(RunRevmark("n.ZNL"), 1);
    // The folder through which the merge would report to the editor is deleted right after the
    // start, so the editor has to find out in another way.
    std::filesystem::remove_all(std::getenv("XDG_RUNTIME_DIR") + std::string("/vantry"));
  };
  // Gives the editor 200 milliseconds of looking for messages, enough to show whether it would ask
  // or open something a second time.
  const auto goOn = [] {
    for (int i = 0; i < 10; ++i) {
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
      script::settle(), readProgramMessages();
    }
  };
  merge();
  setBoardModified(true), awaitMerge(), goOn();
  EXPECT_EQ(script::boxes().size(), 1u) << "No was the answer";
  EXPECT_NE(CompFind("C1"), 0);

  script::answer(platform::Answer::Yes), merge();  // in place of the merged one
  // While the library window is open, the result of the merge must wait. Only after the window has
  // closed may the board change and the box with the lost parts appear.
  ASSERT_EQ(UWindowCreate(kLibraryWindow, 0, 0), 1);
  while (!platform::statusOfLastProgram()) goOn();
  goOn();
  EXPECT_TRUE(LibManIsOpen());
  EXPECT_EQ(script::boxes().size(), 2u) << script::boxes().back().text;
  ASSERT_EQ(LibManClose(), 1);
  readProgramMessages();
  EXPECT_EQ(CompFind("C1"), 0);
  EXPECT_NE(script::boxes().back().text.find("are gone, since the netlist"), std::string::npos);
}

// The merge fails on a file that is no netlist, and the editor must show the reason in exactly one
// box.
TEST(Merge, TheEditorTellsWhyItsMergeWasRefused) {
  std::ofstream("n.ZNL") << "no netlist";
  newBoardFromNetlist(platform::installationFolder() + "/four_layers.tpl");
  ASSERT_EQ(script::boxes().size(), 1u);
  EXPECT_NE(script::boxes()[0].text.find("n.ZNL: "), std::string::npos);
}

}  // namespace
