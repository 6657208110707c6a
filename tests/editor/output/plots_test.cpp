// Plots are made through the menu and read by programs that are not ours.
#include <sys/resource.h>

#include <regex>

#include "editor/base/preferences.h"
#include "editor/output/jobs/jobs.h"
#include "editor/output/output.h"
#include "editor/pour/pour.h"
#include "editor/sheets/sheet.h"
#include "support/copper.h"
#include "support/editor_run.h"
#include "support/person.h"
#include "support/stored_board.h"
#include "zibdb/color_rules.h"
#include "zibdb/edit_level.h"
#include "zibdb/exact_distances.h"
#include "zibdb/own_footprints.h"
#include "zibdb/scratch.h"

namespace {

namespace fs = std::filesystem;
namespace script = platform::script;

// Standard output and error both go to the file said, which each call overwrites. A status other
// than zero fails the test but does not stop it, so the caller still gets the text.
std::string outputOf(const std::string& command) {
  EXPECT_EQ(std::system((command + " >said 2>&1").c_str()), 0) << command << contentOf("said");
  return contentOf("said");
}

/// A grey picture as pdftoppm writes it.
struct Picture {
  int width = 0, height = 0;
  std::string grey;

  Picture(const std::string& pdf, int perInch) {
    outputOf("pdftoppm -gray -singlefile -r " + std::to_string(perInch) + " " + pdf + " picture");
    const std::string file = contentOf("picture.pgm");
    std::sscanf(file.c_str(), "P5 %d %d", &width, &height);
    // The pixels are the last width times height bytes, one byte each, so the length of the header
    // before them does not matter.
    grey = file.substr(file.size() - size_t(width) * height);
  }
  // Rows count from the top of the page. Without the cast, grey values above 127 could come out
  // negative where char is signed.
  int at(int x, int y) const { return uint8_t(grey[size_t(y) * width + x]); }
};

/// The first inch square of a Gerber file as gerbv shows it, in mils.
class Film {
 public:
  explicit Film(const std::string& file) {
    // One inch at 1000 dots per inch makes one dot a mil. Copper is painted white, and an empty
    // output is demanded because gerbv may complain about a file and still draw it.
    EXPECT_EQ(
        outputOf("gerbv -x png -D 1000 -O 0x0 -W 1x1 -B 0 -f '#ffffffff' -o film.png " + file), "");
    outputOf("/usr/bin/python3 -c \"import zlib,struct,sys\n" + std::string(kUnpack) + "\"");
    light_ = contentOf("film.raw");
  }
  // The picture's rows run downwards while y runs upwards, so y 0 is read from row 999 and y 999
  // from row 0. Both coordinates must lie within 0 to 999.
  bool isCopper(int x, int y) const { return light_.at(size_t(999 - y) * 1000 + x) != 0; }

 private:
  // A small PNG reader. It joins the IDAT chunks, inflates them and undoes the row filters 0 to 4
  // for the first colour channel alone, which is enough for white on black. Colour type 6 has four
  // bytes a pixel, otherwise three are assumed. The result is one byte of 0 or 1 for each dot. The
  // script is passed to the shell within double quotes, so it must not contain any itself.
  static constexpr char kUnpack[] = R"(
d=open('film.png','rb').read();p=8;z=b'';n=3+(d[25]==6)
while p<len(d):
  l,t=struct.unpack('>I4s',d[p:p+8]);z+=d[p+8:p+8+l]*(t==b'IDAT');p+=l+12
z=zlib.decompress(z);up=[0]*1000;out=bytearray()
for y in range(1000):
  r=z[y*(1000*n+1):(y+1)*(1000*n+1)];row=list(r[1::n]);a=c=0
  for x in range(1000):
    b=up[x];q=a+b-c
    a=row[x]=(row[x]+(0,a,b,(a+b)//2,min((a,b,c),key=lambda v:abs(q-v)) if r[0]==4 else 0)[r[0]])&255;c=b
  up=row;out+=bytes(v>127 for v in row)
open('film.raw','wb').write(out))";
  std::string light_;
};

struct Probe {
  int x, y;
  bool copper;
  const char* what;
};

void expectFilm(const std::string& file, std::initializer_list<Probe> probes) {
  const Film film(file);
  for (const Probe& p : probes) EXPECT_EQ(film.isCopper(p.x, p.y), p.copper) << p.what;
}

class Plots : public testing::Test {
 protected:
  // Works on a writable copy called b.ZIB in the current folder, which is why the output files
  // below begin with b-. The helpers that count in mils need this call first, since mil stays 0
  // until a board is loaded.
  void open(const char* installed) {
    fs::copy_file(platform::installationFolder() + "/" + installed, "b.ZIB");
    fs::permissions("b.ZIB", fs::perms::owner_write, fs::perm_options::add);
    startEditor("b.ZIB");
    script::settle();
    // The number of base units in a mil depends on the board. With a base unit of 0.00001 inch it
    // is 100.
    mil = rounded(0.001 / header().baseUnitInches);
  }
  Point at(int x, int y) const { return {header().datumX + x * mil, header().datumY + y * mil}; }

  // All sizes are halves and in mils, so a halfHole of 20 gives a hole of 40 mils. Copper goes on
  // the one given layer only, and without a halfHole the drill layer stays empty. The id in the
  // name keeps the names apart.
  int padstack(int layer, PadShape shape, int halfWidth, int halfHeight, int halfHole = 0,
               int flags = 0) const {
    DbThru record{};
    const int id = ThruCreate();
    record.name = NameCreate(("P" + std::to_string(id)).c_str());
    record.flags = int16_t(flags);
    record.level[layer] = {
        halfWidth * mil, halfHeight * mil, halfWidth * mil, halfHeight * mil, 0, shape, 0, 0};
    const int hole = halfHole * mil;
    if (hole) record.level[LevFind("DRILL")] = {hole, hole, hole, hole, 0, kShapeRound, 0, 0};
    ThruPut(id, &record);
    return id;
  }

  // Each call makes a footprint of its own with a single pad, number 1, at the origin, so the pin
  // lies exactly at the part's place. The place is in base units, as at() returns it.
  static int part(Point place, int padstack, int degrees = 0) {
    const ScratchSym footprint;
    const int shape = SymCreate(), id = CompCreate();
    DbDefault(kKindFootprint, footprint.get(), shape);
    footprint->padCount = 1;
    footprint->pad[1] = {kNumberName + 1, 0, 0, int16_t(padstack), 0, 0};
    SymPut(shape, footprint.get());
    DbComp record;
    DbDefault(kKindComponent, &record, id);
    record.footprint = int16_t(shape), record.x = place.x, record.y = place.y;
    // Rotation is stored in sixtieths of a degree: 90 degrees become 5400.
    record.rotation = int16_t(degrees * 60);
    CompPut(id, &record);
    return id;
  }

  // Unlike padstack(), this takes its width in base units, so callers multiply by mil.
  static int obstacle(std::vector<DbCrn> corners, int kind, int layer, int width) {
    const ScratchObs record;
    const int id = ObsCreate();
    DbDefault(kKindObstacle, record.get(), id);
    record->kind = uint8_t(kind), record->layer = uint8_t(layer), record->width = width;
    record->cornerCount = int16_t(corners.size());
    std::ranges::copy(corners, record->corner);
    // Only the second corner is asked for an arc, so a curve has to be given there, and there must
    // be at least two corners.
    if (corners[1].flags) record->flags |= kObsArcs;
    ObsPut(id, record.get());
    return id;
  }
  DbCrn corner(int x, int y, int flags = 0) const {
    return {at(x, y).x, at(x, y).y, 0, 0, 0, int16_t(flags), 0, 0};
  }

  /// A closed rectangle.
  int frame(int left, int bottom, int right, int top, int kind, int layer, int net = kNoNet) const {
    // The first corner comes again as the fifth, which closes the line. It is 10 mils wide, so an
    // edge at 100 covers 95 to 105. Probes below rely on that.
    const int id = obstacle({corner(left, bottom), corner(right, bottom), corner(right, top),
                             corner(left, top), corner(left, bottom)},
                            kind, layer, 10 * mil);
    // The record is changed in place after it was stored, for the fields that obstacle() does not
    // set.
    DbObs& record = *ObsGetPtr(id);
    record.net = int16_t(net), record.fill = kFillSolid, record.clearance = 0;
    return id;
  }

  // Puts pin 1 of both parts on the net. Both ends name layer 0, where a route that is to be a
  // track on copper names layer 1.
  static void join(int from, int to, const char* net) {
    const auto place = [](int id) { return Point{CompGetPtr(id)->x, CompGetPtr(id)->y}; };
    addRoute({from, 1}, {to, 1}, {{place(from), 0}, {place(to), 0}}, net);
  }

  static void givePlane(int layer, const char* net) {
    const DbAttr assigned{kAttrNetPlane,  kKindNet, kKindLayer, 0, int16_t(Board::net(net)),
                          int16_t(layer), 0,        0,          1, {}};
    AttrPut(&assigned);
  }

  static void changeJobs(const std::function<void(DbReport&)>& change) {
    // The jobs are reloaded before they are counted. Each one is then copied out, changed and put
    // back, so a change that is meant for one job has to pick it out itself.
    PPRowsReload();
    for (int id = 1; id <= header().reportCount; ++id) {
      DbReport job;
      DbReportGet(id, &job);
      change(job);
      DbReportPut(id, &job);
    }
  }

  /// Which the demo board has.
  static void expectOnlyOpenConnectionsToBeTold() {
    // The sentence has to be the end of the text, so a further remark after it in the same box
    // fails the test as well.
    EXPECT_TRUE(person::lastBox().ends_with("connections are not routed yet.\n"))
        << person::lastBox();
  }

  int mil = 0;
};

/// What a reader of the standard form is told by hand: the format, and the aperture list.
std::string withHeader(const std::string& file) {
  // The coordinates have three whole and four decimal digits, without leading zeros and in inches,
  // so X32000 is 3.2 inches.
  std::string text = "%FSLAX34Y34*%\n%MOIN*%\n";
  const std::string list = contentOf("b.APP");
  const std::regex line(R"(\nD(\d+) +(\w)(\w)\w* +([\d.]+) +([\d.]+))");
  for (std::sregex_iterator i(list.begin(), list.end(), line), end; i != end; ++i) {
    const auto& m = *i;
    // Round and rectangular shapes both begin with R, so the second letter decides first. A line
    // "D11 Rect 0.0600 0.0300" becomes "%ADD11R,0.0600X0.0300*%".
    const std::string shape = m[3] == "o" ? "C," : (m[2] == "O" ? "O," : "R,") + m[4].str() + "X";
    text += "%ADD" + m[1].str() + shape + m[5].str() + "*%\n";
  }
  // The stream is a temporary and closes at the end of this statement, so the file is complete
  // when its name is returned.
  std::ofstream("told.GBR") << text << contentOf(file);
  return "told.GBR";
}

TEST_F(Plots, ShowEveryShapeWhereItIsOnTheBoard) {
  open("DEFAULT.ZIB");
  // The figures that the film has to show. They are worked out from the board's records and not
  // from the plot, so the two can be held against each other.
  std::vector<Figure> copper;
  for (const PadShape shape :
       {kShapeRound, kShapeSquare, kShapeOblong, kShapeRectangle, kShapeOval}) {
    // The shapes after the square get a half height of 15, so a turn by 90 or 30 degrees shows.
    // This relies on the order of the shape values, and so does the column below, which is the
    // value times 150.
    const int id = padstack(1, shape, 40, shape > kShapeSquare ? 15 : 40);
    for (const int degrees : {0, 90, 30})
      copper.push_back(*Figure::pad(part(at(shape * 150, 100 + degrees * 5), id, degrees), 1, 1));
  }
  for (const auto& [x, way] : {std::pair{200, kCornerClockwise}, {500, kCornerCounterClockwise}}) {
    // The middle corner is the centre: the arc runs from 100 mils to the right of it to 100 mils
    // above it.
    const int arc = obstacle({corner(x + 100, 800), corner(x, 800, way), corner(x, 900)}, kObsTrack,
                             1, 12 * mil);
    copper.push_back(Figure::arc(ObsGetPtr(arc)->corner, 12 * mil));
  }
  // This one is not added to the expected figures, so a film that shows the keep-out fails.
  obstacle({corner(800, 700), corner(900, 700), corner(900, 900)}, kObsComponentKeepOut, 1,
           10 * mil);

  for (const std::string device : {kExtendedGerber, kGerber}) {
    for (const bool isTurned : {false, true}) {  // mirrored and turned so, x and y change places
      changeJobs([&](DbReport& job) {
        job.device = NameCreate(device.c_str());
        job.flags = kJobEnabled | (isTurned ? kJobMirrored : 0);
        job.rotation = isTurned ? 270 : 0;
      });
      send(cmd::kRunPostProcess);
      ASSERT_TRUE(script::boxes().empty()) << script::boxes()[0].text;
      const Film film(device == kGerber ? withHeader("b-TOP.GBR") : "b-TOP.GBR");
      int wrong = 0;
      for (int x = 4; x < 996; x += 5) {
        for (int y = 4; y < 996; y += 5) {
          const auto covers = [&](int dx, int dy) {
            // A dot covers the mil from x to x + 1, so the spot is moved to the dot's middle. A
            // gap of 0 to any figure means that there is copper.
            const Figure spot = Figure::disc(moved(at(x + dx, y + dy), {mil / 2, mil / 2}));
            return std::ranges::any_of(copper, [&](const Figure& f) { return gap(f, spot) == 0; });
          };
          const bool shown = isTurned ? film.isCopper(y, x) : film.isCopper(x, y);
          // A dot counts only if it differs from what is expected at its own place and also 2 mils
          // away on all four sides. That forgives rounding along the edges but not a shape that is
          // missing, moved or turned.
          wrong += shown != covers(0, 0) && shown != covers(2, 0) && shown != covers(-2, 0) &&
                   shown != covers(0, 2) && shown != covers(0, -2);
        }
      }
      EXPECT_EQ(wrong, 0) << device << isTurned;
    }
  }
}

TEST_F(Plots, APlaneHasReliefsAndKeepsOffForeignHoles) {
  open("four_layers.tpl");
  const int plane = LevFind("GND");
  obstacle({corner(20, 20), corner(980, 20), corner(980, 980), corner(20, 980)}, kObsBoardOutline,
           0, 10 * mil);
  const int own = part(at(200, 200), padstack(plane, kShapeRound, 30, 30, 20));
  // The same pad as the first, only with the flag, so the difference between the two on the film
  // comes from the flag alone.
  const int direct =
      part(at(500, 200), padstack(plane, kShapeRound, 30, 30, 20, kPadstackDirectToPlane));
  part(at(800, 200), padstack(1, kShapeRound, 30, 30, 20));
  join(own, direct, "GND");
  givePlane(plane, "GND"), givePlane(LevFind("POWER"), "VCC");
  changeJobs([](DbReport& job) {  // hidden pads are still holes to keep off
    // Rules count from 1, so the counter is raised before the slot is written. Being the last
    // rule, it comes after those that the job already has.
    job.layer[++job.layerCount] = {kRulePad, 0, kEveryLayer, {}, kColorHidden};
  });

  send(cmd::kRunPostProcess);

  ASSERT_TRUE(script::boxes().empty()) << script::boxes()[0].text;
  // The pad reaches 30 mils from its centre, so 32 and 38 are in the gap and 43 is plane again.
  // The two spoke probes are both about 35 mils out and differ only in direction: 25, 25 lies on
  // the diagonal. The foreign part has no copper here, so only its hole of 20 is kept clear. The
  // outline at 20 is 10 wide and leaves the plane bare up to 25.
  expectFilm("b-GND.GBR", {{200 + 27, 200, true, "inside the ring"},
                           {200 + 32, 200, false, "the ring"},
                           {200 + 38, 200, false, "the ring"},
                           {200 + 43, 200, true, "outside the ring"},
                           {200 + 25, 200 + 25, true, "a spoke"},
                           {200 + 30, 200 + 18, false, "beside the spoke"},
                           {500 + 50, 200, true, "a direct pin"},
                           {800 + 26, 200, false, "a foreign hole"},
                           {800 + 32, 200, true, "beyond it"},
                           {22, 500, false, "the edge"},
                           {5, 500, false, "off the board"}});
}

/// The house mills along the middle of the line.
TEST_F(Plots, TheOutlineIsAThinLineAndPlanesKeepOffAllOfIt) {
  open("four_layers_mm.tpl");
  const int plane = LevFind("GND");
  const auto edge = [&](int low, int high, int layer, int width) {
    const int id = frame(low, low, high, high, kObsBoardOutline, layer);
    // Replaces the 10 mils that frame() gives to each line.
    ObsGetPtr(id)->width = width * mil;
  };
  // One line is wider than the film should show and one is thinner. The wide one is expected bare
  // at 106 although it reaches 125, and the thin one is not to be thickened as far as 404.
  edge(100, 900, 0, 50), edge(400, 600, LevFind("DRLDWG"), 4);
  const auto cut = [&](std::vector<DbCrn> corners) {
    obstacle(std::move(corners), kObsBoardOutline, LevFind("DRLDWG"), 40 * mil);
  };
  cut({corner(200, 300), corner(300, 300)});
  cut({corner(200, 700), corner(300, 700), corner(200, 700)});
  // Start and end are the same, which makes it a full circle of 100 mils around 700, 700.
  cut({corner(800, 700), corner(700, 700, kCornerClockwise), corner(800, 700)});
  givePlane(plane, "GND");

  send(cmd::kRunPostProcess);

  expectFilm("b-OUTLINE.GBR", {{100, 500, true, "the edge"},
                               {103, 500, true, "its line"},
                               {106, 500, false, "a wide line"},
                               {94, 500, false, "a wide line"},
                               {400, 500, true, "the slot"},
                               {404, 500, false, "a line that was thinner"},
                               {250, 315, true, "a slot that is one line"},
                               {250, 715, true, "one that is led there and back"},
                               {800, 700, true, "a round window"},
                               {806, 700, false, "its line"}});
  // The plane goes by the true width, whatever the outline film shows: half of 50 around 100
  // leaves it bare up to 125.
  expectFilm("b-GND.GBR", {{120, 500, false, "the edge"}, {130, 500, true, "the plane"}});
}

TEST_F(Plots, APlaneIsPartedByItsPoursWhateverTheJobHides) {
  open("four_layers.tpl");
  const int plane = LevFind("GND"), pad = padstack(plane, kShapeRound, 30, 30, 20);
  frame(700, 800, 900, 900, kObsBoardOutline, 0);  // a window, drawn first
  frame(20, 20, 980, 980, kObsBoardOutline, 0);
  // A pour of another net within the plane of GND. Its pins swap their roles: inside it a VCC pin
  // gets reliefs and a GND pin is foreign.
  frame(100, 400, 600, 700, kObsCopperPour, plane, Board::net("VCC"));
  frame(700, 100, 900, 300, kObsCopperArea, plane);
  join(part(at(200, 550), pad), part(at(200, 200), pad), "VCC");
  // This pin lies in the copper area, which the film leaves bare, so neither of its two
  // connections to GND is made by the plane.
  const int cutOff = part(at(800, 200), pad);
  join(part(at(450, 550), pad), cutOff, "GND");
  join(cutOff, part(at(500, 200), pad), "GND");
  givePlane(plane, "GND");
  changeJobs([](DbReport& job) {
    // Hides obstacles of any kind on all layers of each job. The edges of the pour and the area
    // must still part the plane, or different nets would run together.
    job.layer[++job.layerCount] = {kRuleObstacle, kObsAnyKind, kEveryLayer, {}, kColorHidden};
  });

  send(cmd::kRunPostProcess);

  ASSERT_EQ(script::boxes().size(), 1u);
  EXPECT_NE(script::boxes()[0].text.find("part the net GND"), std::string::npos);
  // All four sides of the pour have to be cut. The one at x 100 is the last to be drawn, back to
  // the first corner. At 235 the probe is 35 mils from its pin, in the gap between the pad's 30
  // and the plane.
  expectFilm("b-GND.GBR", {{350, 400, false, "the pour's lower edge"},
                           {100, 650, false, "its closing edge"},
                           {350, 450, true, "the pour"},
                           {350, 350, true, "the plane"},
                           {235, 550, false, "the relief of the pour's pin"},
                           {200, 550, true, "that pin"},
                           {450, 550, false, "the plane's pin in the pour"},
                           {200, 200, false, "the pour's pin in the plane"},
                           {720, 120, false, "the area"},
                           {800, 800, false, "the window's edge"}});
}

/// Nothing of it parts the plane alone, but for the closed line.
TEST_F(Plots, APlaneInPiecesIsToldWhenItPartsANetThatCountsAsComplete) {
  open("four_layers.tpl");
  const int plane = LevFind("GND"), pad = padstack(plane, kShapeRound, 30, 30, 20);
  const int foreign = padstack(plane, kShapeRound, 55, 55, 20);
  frame(20, 20, 980, 980, kObsBoardOutline, 0);
  frame(40, 40, 960, 960, kObsTrack, plane);
  const int own = part(at(200, 200), pad), other = part(at(800, 200), pad);
  join(own, other, "GND");
  givePlane(plane, "GND"), givePlane(LevFind("POWER"), "VCC");
  const auto line = [&](std::vector<DbCrn> corners) {
    obstacle(corners, kObsComponentOutline, plane, 10 * mil);
  };
  // Eight pins at a distance of 140 have their neighbours 107 mils away, less than the 110 that
  // two pads of 55 take up, so the ring is closed. With seven, the two pins beside the missing one
  // are 198 mils apart and the plane passes between them.
  const auto ring = [&](int count) {  // of foreign pins whose clearances touch
    for (int i = 0; i < count; ++i) {
      const double angle = 2 * std::numbers::pi * i / 8;
      part(at(200 + rounded(140 * std::cos(angle)), 200 + rounded(140 * std::sin(angle))), foreign);
    }
  };
  // Each line runs from 40, 10 to 10, 40 in its quarter and so crosses the diagonal at 25, 25,
  // where the spoke is. The first three ways leave one spoke, the fourth cuts the last.
  const auto cutSpokes = [&](int count) {
    const std::pair<int, int> ways[] = {{1, 1}, {-1, 1}, {-1, -1}, {1, -1}};
    for (const auto& [x, y] : std::span(ways).first(count))
      line({corner(200 + 40 * x, 200 + 10 * y), corner(200 + 10 * x, 200 + 40 * y)});
  };
  const struct {
    const char* name;
    std::function<void()> draw;
    bool parts;
  } cases[] = {
      {"a line around both", [] {}, false},
      {"a line around one", [&] { frame(100, 100, 300, 300, kObsComponentOutline, plane); }, true},
      {"half a gap",
       [&] {
         line({corner(500, 30), corner(500, 500)});
       },
       false},
      {"two halves",
       [&] {
         // The first line ends halfway up. The second touches its end and goes on past the closed
         // track at 960, so only both together reach from one side to the other.
         line({corner(500, 30), corner(500, 500)});
         line({corner(450, 495), corner(500, 495), corner(550, 970)});
       },
       true},
      {"a ring with a way out", [&] { ring(7); }, false},
      {"a closed ring", [&] { ring(8); }, true},
      {"a pin with one spoke left", [&] { cutSpokes(3); }, false},
      {"a pin without any", [&] { cutSpokes(4); }, true},
      {"an area over the pin", [&] { frame(150, 150, 250, 250, kObsCopperArea, plane); }, true},
      {"an area, and a track that makes up for it",
       [&] {
         frame(150, 150, 250, 250, kObsCopperArea, plane);
         addRoute({own, 1}, {other, 1}, {{at(200, 200), 1}, {at(800, 200), 1}}, "GND");
       },
       false},
  };
  for (const auto& [name, draw, parts] : cases) {
    // The boxes add up over the cases, so only the difference belongs to this one.
    const size_t told = script::boxes().size();
    // A copy of the counts from before the case. Whatever has been added beyond them is deleted at
    // the end, last one first, so the next case starts from the same board.
    const dbView before = header();
    draw();
    send(cmd::kRunPostProcess);
    EXPECT_EQ(script::boxes().size() - told, parts ? 1u : 0u) << name;
    // When nothing is to be told there is no new box to read. The wanted words stand in its place,
    // so the next check holds by itself.
    const std::string text = parts ? script::boxes().back().text : "part the net GND";
    EXPECT_NE(text.find("part the net GND"), std::string::npos) << name << text;
    script::dialog("click 31340");
    send(cmd::kCheckDesign);
    const std::string verdict = script::boxes().back().text;
    // The design check has to come to the same result as the plots, also when it is that nothing
    // is parted.
    EXPECT_EQ(verdict.find("part the net GND") != std::string::npos, parts) << name << verdict;
    while (header().obstacleCount > before.obstacleCount) ObsDelete(header().obstacleCount);
    while (header().connectionCount > before.connectionCount) ConnDelete(header().connectionCount);
    while (header().componentCount > before.componentCount) CompDelete(header().componentCount);
  }
}

TEST_F(Plots, APourKeepsOffAllThatTheFilmShows) {
  open("DEFAULT.ZIB");
  changeHeader([](dbView& header) { header.flags |= kBoardTeardrops; });
  const int land = padstack(1, kShapeRound, 75, 75), small = padstack(1, kShapeRound, 10, 10);
  // The track is 50 mils wide and the pads reach 75. At 240, 192 the probe is outside both, so
  // only a teardrop can put copper there.
  addRoute({part(at(150, 150), land), 1}, {part(at(850, 150), land), 1},
           {{at(150, 150), 1, 0, 50 * mil}, {at(850, 150), 1, 0, 50 * mil}}, "DROPS");
  // Adds a route of one arc around x, 500 with a radius of 100. The centre is the route's middle
  // corner, and its flags are set only after the route has been made.
  const auto bend = [&](int x, Point to, int way) {  // from the right of its centre
    const int id = addRoute({part(at(x + 100, 500), small), 1}, {part(to, small), 1},
                            {{at(x + 100, 500)}, {at(x, 500)}, {to}}, std::to_string(x).c_str());
    ConnGetPtr(id)->corner[1].flags = int16_t(kCornerArc | way);
  };
  bend(200, at(100, 500), kCornerCounterClockwise);
  bend(600, at(600, 600), kCornerClockwise);  // the shorter way all the same
  obstacle({corner(100, 800), corner(300, 800)}, 2, 1, 10 * mil);
  // This line lies above the pour, which ends at 960, so a bare film at 990 shows that the line
  // itself is left out.
  obstacle({corner(100, 990), corner(300, 990)}, 11, 1, 10 * mil);
  frame(20, 20, 960, 960, kObsCopperPour, 1);

  send(cmd::kRunPostProcess);

  ASSERT_TRUE(script::boxes().empty()) << script::boxes()[0].text;
  // At 671, 571 the probe is 45 degrees along the quarter, since 100 mils on the diagonal are 71
  // each way, and 676, 576 is about 7 mils further out. At 200, 408 the lower half of the circle
  // would keep the pour off if the arc went that way.
  expectFilm("b-TOP.GBR", {{240, 150 + 42, true, "a teardrop"},
                           {240, 150 + 50, false, "the gap beside it"},
                           {400, 150 + 45, true, "the pour beside the track"},
                           {200, 600, true, "half a circle"},
                           {200, 608, false, "the gap beside it"},
                           {200, 408, true, "the pour where it does not go"},
                           {671, 571, true, "a quarter"},
                           {676, 576, false, "the gap beside it"},
                           {200, 800, true, "an open line"},
                           {200, 808, false, "the gap beside it"},
                           {200, 990, false, "an insertion outline"}});
}

TEST_F(Plots, ABottomPartAndItsTextAreSeenFromTheTop) {
  open("DEFAULT.ZIB");
  const int id = part(at(500, 500), padstack(1, kShapeRectangle, 40, 15));
  const ScratchSym footprint;
  SymGet(CompGetPtr(id)->footprint, footprint.get());
  // The pad is 200 mils off the origin, so a part that is turned over about its own place shows it
  // on the other side.
  footprint->pad[1].x = 200 * mil;
  footprint->original = CompGetPtr(id)->footprint, footprint->uid = 0;  // only a copy is mirrored
  CompGetPtr(id)->footprint = int16_t(SymCreate());
  SymPut(CompGetPtr(id)->footprint, footprint.get());
  DbText text;
  const int words = TextCreate();
  DbDefault(kKindText, &text, words);
  // A negative owner ties the text to the part, and its place counts from there: it is drawn
  // around 600, 600.
  text.owner = int16_t(-id), text.layer = 1, text.x = 100 * mil, text.y = 100 * mil;
  text.height = 200 * mil, text.strokeWidth = 20 * mil;
  std::strcpy(text.text, "L");
  TextPut(words, &text);
  // The comma runs the plots first and then reads the film that they have written.
  const auto plotted = [](const char* file) { return send(cmd::kRunPostProcess), Film(file); };
  const Film before = plotted("b-TOP.GBR");

  MirrorComp(id, 0);
  const Film after = plotted("b-BOTTOM.GBR");

  int ofText = 0, wrong = 0;
  for (int x = 2; x < 998; x += 4) {
    for (int y = 2; y < 998; y += 4) {
      ofText += y > 550 && before.isCopper(x, y);
      // Looking through the board turns left and right around. Dot x covers x to x + 1, so its
      // mirror image about 500 is dot 999 - x.
      wrong += before.isCopper(x, y) != after.isCopper(999 - x, y);
    }
  }
  // The pad was at 700 and is now at 300. Its half width of 40 still covers a spot 35 mils to the
  // left.
  EXPECT_TRUE(after.isCopper(300 - 35, 500));
  // The pad ends at 515, so copper above 550 can only be the text. Without this check two films
  // that both lack it would agree.
  EXPECT_GT(ofText, 200);
  EXPECT_LT(wrong, 20);
}

TEST_F(Plots, EachHoleIsOnceOnTheTapeOfItsKind) {
  open("four_layers.tpl");
  const int drill = LevFind("DRILL"), round = padstack(1, kShapeRound, 30, 30, 20);
  // Stores a changed copy of the padstack and returns its id, so that a call can stand where
  // part() expects one.
  const auto change = [](int id, const std::function<void(DbThru&)>& how) {
    DbThru record = *ThruGetPtr(id);
    how(record);
    ThruPut(id, &record);
    return id;
  };
  // Two parts at one place: their hole must be on the tape only once.
  part(at(100, 100), round), part(at(100, 100), round);
  part(at(300, 100), padstack(1, kShapeRound, 60, 60, 60, kPadstackNonPlated));
  part(at(500, 100),
       change(padstack(1, kShapeRound, 60, 60, 20),
              [&](DbThru& slot) {
                slot.level[drill].shape = kShapeOblong;
                // The slot is 100 mils long and 40 wide, and the part is turned by 90 degrees. The
                // centre of the tool goes 50 - 20 = 30 mils each way from 100, which gives Y0.0700
                // to Y0.1300 on the tape below.
                slot.level[drill].left = slot.level[drill].right = 50 * mil;
              }),
       90);
  // The via loses its copper on layer 2 and gets a tape of its own, named after it.
  change(1, [&](DbThru& via) { via.level[2] = {}, via.name = NameCreate("blind"); });
  const int land = padstack(1, kShapeRound, 20, 20);
  addRoute({part(at(100, 300), land), 1}, {part(at(300, 300), land), 1},
           {{at(100, 300)}, {at(200, 300), 1, 1}, {at(300, 300)}});

  send(cmd::kDrillTape);

  EXPECT_EQ(contentOf("b-PTH.DRL"),
            "M48\nINCH\nT1C0.0400\n%\nG90\nG05\nT1\nX0.5000Y0.0700G85X0.5000Y0.1300\n"
            "X0.1000Y0.1000\nM30\n");
  EXPECT_NE(contentOf("b-NPTH.DRL").find("T1\nX0.3000Y0.1000\nM30"), std::string::npos);
  EXPECT_NE(contentOf("b-VIA-blind.DRL").find("T1\nX0.2000Y0.3000\nM30"), std::string::npos);

  // The drill layer still has a shape but its size is 0, and a via in use has to be reported for
  // that.
  change(1, [&](DbThru& via) { via.level[drill] = {0, 0, 0, 0, 0, kShapeRound, 0, 0}; });
  send(cmd::kDrillTape);
  ASSERT_EQ(script::boxes().size(), 1u);
  EXPECT_NE(script::boxes()[0].text.find("has no hole"), std::string::npos);
}

TEST_F(Plots, PinsThatNothingDrillsAreTold) {
  open("four_layers.tpl");
  // Both get copper on two layers below, and only the second has no hole. The third padstack has
  // copper on layer 1 alone, like a pad on the surface, and must not be reported.
  const int drilled = padstack(1, kShapeRound, 30, 30, 20), bare = padstack(1, kShapeRound, 30, 30);
  for (const int id : {drilled, bare}) {
    DbThru record = *ThruGetPtr(id);
    record.level[2] = record.level[1];
    ThruPut(id, &record);
  }
  part(at(100, 100), drilled), part(at(300, 100), padstack(1, kShapeRound, 30, 30));
  send(cmd::kDrillTape);
  EXPECT_TRUE(script::boxes().empty());
  part(at(500, 100), bare);
  send(cmd::kDrillTape);
  ASSERT_EQ(script::boxes().size(), 1u);
  EXPECT_NE(script::boxes()[0].text.find(
                "not drilled: " + std::string(NameStr(ThruGetPtr(bare)->name)) + "."),
            std::string::npos);
}

TEST_F(Plots, ViasWhoseNamesDifferOnlyInSignsHaveATapeEach) {
  open("four_layers.tpl");
  for (const int via : {1, 2}) {
    DbThru record = *ThruGetPtr(1);
    // Both signs become an underscore in the file's name. What is left differs only in capitals,
    // so the second one gets a number as well.
    record.level[2] = {}, record.name = NameCreate(via == 1 ? "blind+" : "Blind-");
    ThruPut(via, &record);
  }
  const int land = padstack(1, kShapeRound, 20, 20);
  addRoute({part(at(100, 300), land), 1}, {part(at(900, 300), land), 1},
           {{at(100, 300)}, {at(200, 300), 1, 1}, {at(700, 300), 1, 2}, {at(900, 300)}});
  // The second run finds the tapes of the first. It must give the same names to the same vias
  // again.
  for (int run = 0; run < 2; ++run) {
    send(cmd::kDrillTape);
    EXPECT_NE(contentOf("b-VIA-blind_.DRL").find("T1\nX0.2000Y0.3000\nM30"), std::string::npos);
    EXPECT_NE(contentOf("b-VIA-Blind_-2.DRL").find("T1\nX0.7000Y0.3000\nM30"), std::string::npos);
  }
}

TEST_F(Plots, AreOfTheBoardAndNotOfWhatThePointerCarries) {
  open("demo.ZIB");
  send(cmd::kAutoPostProcess);
  // The film from before the part is picked up, to compare with the one made while it hangs on the
  // pointer.
  const std::string poured = contentOf("b-BOTTOM.GBR");
  send(kComponentTool);
  script::settle();
  DbSymPad pad;
  SymGetPadIdx(CompFind("C6"), 1, &pad);
  ViewDcPrepare(1);
  const platform::Point pixel{ViewPixelX(pad.x), ViewPixelY(pad.y)};
  script::moveMouse(activeWindow(), pixel);
  script::click(activeWindow(), pixel);
  script::moveMouse(activeWindow(), {pixel.x + 40, pixel.y + 40});
  script::settle();
  // Without a part in hand the two films would agree whatever the plots read.
  ASSERT_NE(AltGetFirst(kKindComponent), 0);

  send(cmd::kAutoPostProcess);

  // Compared as a plain truth value, so a failure does not print two whole films.
  EXPECT_TRUE(contentOf("b-BOTTOM.GBR") == poured);
}

TEST_F(Plots, OfTheDemoBoardAreReadWithoutComplaint) {
  open("demo.ZIB");
  send(cmd::kAutoPostProcess);
  script::settle();
  for (const char* file : {"b-TOP.GBR", "b-BOTTOM.GBR", "b-SMTOP.GBR", "b-SSTOP.GBR",
                           "b-DRLDWG.GBR", "b-OUTLINE.GBR", "b-PTH.DRL"})
    EXPECT_EQ(outputOf(std::string("gerbv -x png -o film.png ") + file), "") << file;
  // In ten-thousandths of an inch this is a line to 3.2, 2.14.
  EXPECT_NE(contentOf("b-OUTLINE.GBR").find("X32000Y21400D01"), std::string::npos);
  EXPECT_NE(contentOf("b-PTH.DRL").find("X3.0400Y2.0400\n"), std::string::npos);

  const OutputJob drawing{.title = "Demo", .file = "b.dxf", .device = OutputJob::kDxf};
  ASSERT_TRUE(DxfInit(&drawing));
  PPRenderLayer(&drawing);
  PPCloseOutput();
  // The script prints the drawing's version, the number of errors and fixes that the audit finds,
  // and the largest x and y of the polylines on layer 0. Its inner quotes are escaped twice, for
  // C++ and for the shell.
  EXPECT_EQ(
      outputOf("/usr/bin/python3 -c \"import ezdxf; d = ezdxf.readfile('b.dxf'); a = d.audit();"
               "p = [v.dxf.location for e in d.modelspace().query('POLYLINE[layer==\\\"0\\\"]') "
               "for v in e.vertices];"
               "print(d.dxfversion, len(a.errors + a.fixes), max(q.x for q in p), max(q.y for q in "
               "p))\""),
      "AC1009 0 3.2 2.2\n");
}

TEST_F(Plots, APrintIsToScale) {
  open("demo.ZIB");
  const OutputJob job{.title = "", .file = "b.pdf", .toFile = true};
  PrintMgrInit(&job);
  PrintMgrEnd();
  const Picture page("b.pdf", 100);
  Extents ink;
  for (int y = 0; y < page.height; ++y)
    for (int x = 0; x < page.width; ++x)
      if (page.at(x, y) < 128) ink.add({x, y});
  // At 100 dots an inch, 320 by 220 dots are the board's 3.2 by 2.2 inches.
  EXPECT_NEAR(ink.xMax - ink.xMin, 320, 2);
  EXPECT_NEAR(ink.yMax - ink.yMin, 220, 2);

  const std::string board = contentOf("b.ZIB");
  // Here the print is told to write over the board's own file, which has to stay as it was.
  const OutputJob misnamed{.title = "", .file = "b.ZIB", .toFile = true};
  PrintMgrInit(&misnamed);
  PrintMgrEnd();
  EXPECT_TRUE(contentOf("b.ZIB") == board);
}

TEST_F(Plots, APrintShowsWhatLiesOnAPour) {
  constexpr int kDark = 100, kWhite = 250;
  open("demo.ZIB");
  for (const std::string look : {"31903 0", "31904 1", "31903 1"}) {  // then in color, as on screen
    script::dialog("set 31902 1, set 31907 b.pdf, set " + look + ", click 31340");
    send(cmd::kPrint);
    const Picture page("b.pdf", 50);
    const auto count = [&](int least, int most) {
      // Counts the dots from least up to but not including most. Since the upper end is left out,
      // the paper at 250 and above falls into neither group.
      return std::ranges::count_if(
          page.grey, [=](char dot) { return uint8_t(dot) >= least && uint8_t(dot) < most; });
    };
    EXPECT_GT(count(0, kDark), 0) << look;
    // The dark things on the pour must be there but cover less than half as many dots as the
    // lighter tones. A pour printed black would turn that round.
    EXPECT_LT(2 * count(0, kDark), count(kDark, kWhite)) << look;
  }
}

// Without the other layers a pour is ink that keeps the acid off. Unused ones show pads, but count
// for nothing.
TEST_F(Plots, APrintOfOneCopperLayerIsBlack) {
  open("demo.ZIB");
  // Only layer 2 and the unused layers are drawn, so just one layer that counts as copper is in
  // the print.
  for (int layer = 1; layer <= header().layerCount; ++layer)
    UiView->drawn[layer] = layer == 2 || LevGetPtr(layer)->flags & kLayerUnused;
  // Neither black nor white: the fully white paper is left out of both counts, or it would
  // outweigh the ink.
  const auto isGrey = [](char dot) { return uint8_t(dot) > 0 && uint8_t(dot) < 255; };
  const auto isBlack = [](char dot) { return dot == 0; };
  for (const bool inColor : {false, true}) {  // in color it is to be read
    script::dialog("set 31902 1, set 31904 " + std::to_string(inColor) +
                   ", set 31907 b.pdf, click 31340");
    send(cmd::kPrint);
    const Picture page("b.pdf", 600);
    const auto greyDots = std::ranges::count_if(page.grey, isGrey);
    const auto blackDots = std::ranges::count_if(page.grey, isBlack);
    // The rarer of the two may be at most a twentieth of the other, so smoothed edges are allowed
    // but not a mixture.
    EXPECT_LT(20 * std::min(greyDots, blackDots), std::max(greyDots, blackDots));
    EXPECT_EQ(greyDots > blackDots, inColor);
  }
}

TEST_F(Plots, APrintTellsWhereItIsAndWhatIsCutOff) {
  open("demo.ZIB");
  const auto print = [](const std::string& scale) {
    // Begins the script anew, so that the boxes counted below are those of this print alone.
    script::begin();
    script::dialog("set 31902 1, set 31907 b.pdf, set 7371 " + scale + ", click 31340");
    send(cmd::kPrint);
    EXPECT_NE(std::string(Ui->block->status).find(here("b.pdf")), std::string::npos);
    return script::boxes().size();
  };
  // The board is 3.2 inches wide, so twice its size is 6.4 inches and still fits on the page.
  EXPECT_EQ(print("2"), 0u);
  EXPECT_EQ(print("3"), 1u) << "9.6 inches on 8.3";
}

TEST_F(Plots, WhatCannotBeWrittenTrulyReplacesNothing) {
  open("demo.ZIB");
  std::ofstream("b-TOP.GBR") << "old";
  // Whatever the cause, one box has to name it, the old film must keep its content, and no
  // apertures may be left on the board. The causes can therefore follow each other without a new
  // board.
  const auto expectRefusal = [](const char* cause) {
    script::begin();
    send(cmd::kRunPostProcess);
    ASSERT_EQ(script::boxes().size(), 1u) << cause;
    EXPECT_NE(script::boxes()[0].text.find(cause), std::string::npos) << script::boxes()[0].text;
    EXPECT_EQ(contentOf("b-TOP.GBR"), "old");
    EXPECT_EQ(header().dcodeCount, 0);
  };
  prefs.maxApertures = 12;
  expectRefusal("more apertures");
  prefs.maxApertures = 0;

  // A folder of that name stands where the film should go, so this one file cannot be written.
  fs::create_directory("b-OUTLINE.GBR");
  expectRefusal("b-OUTLINE.GBR");
  fs::remove("b-OUTLINE.GBR");

  rlimit limit;
  getrlimit(RLIMIT_FSIZE, &limit);
  // Only the soft limit is lowered. The hard limit has to stay, because a process without
  // privileges could not raise it again for the steps that follow.
  const rlimit small{4000, limit.rlim_max};
  setrlimit(RLIMIT_FSIZE, &small);
  expectRefusal("too large");
  setrlimit(RLIMIT_FSIZE, &limit);

  changeJobs([](DbReport& job) { job.file = NameCreate("../*.ZIB"); });
  expectRefusal("the board itself");
}

TEST_F(Plots, SayWhatTheyLeaveOutAndWhatIsOutsideAndKeepNoOldTape) {
  open("demo.ZIB");
  changeJobs([](DbReport& job) { job.flags &= ~kJobNotShifted; });  // a person's own
  const int inner = LevFind("POWER");
  DbLev layer = *LevGetPtr(inner);
  layer.flags = kLayerRouting;
  LevPut(inner, &layer);
  // The layer becomes a plane but is given no net, which leads to the remark that no pin joins it.
  layer = *LevGetPtr(LevFind("GND")), layer.flags = kLayerPlane;  // which nobody gives to the net
  LevPut(LevFind("GND"), &layer);
  MirrorComp(CompFind("R1"), 0);  // the first to need paste below
  // A part that is not placed has holes that are missing from the tape, and it has to be named for
  // that.
  CompGetPtr(CompFind("U1"))->flags |= kCompNotPlaced;
  const auto moveTo = [&](const char* part, Point place) {
    DbComp record = *CompGetPtr(CompFind(part));
    record.x = place.x, record.y = place.y, CompPut(CompFind(part), &record);
  };
  // Parts below the board's lower edge. This one still has a pad on the board and is not expected
  // in the list of parts outside, unlike the two that follow.
  moveTo("J1", at(600, -10));  // one pad is on the board
  moveTo("J3", at(1000, -110)), moveTo("R9", at(1500, -110));
  std::ofstream("b-NPTH.DRL") << "of holes that are plated now";

  send(cmd::kRunPostProcess);

  // Everything that is left out is told in a single box, and each text below answers one of the
  // changes above.
  ASSERT_EQ(script::boxes().size(), 1u);
  for (const char* const line :
       {"connections are not routed yet.", "no pin joins: GND.", "shows GND, POWER, SPBOT, SSBOT.",
        "tape: U1.", "drilled: J3, R9."})
    EXPECT_NE(script::boxes()[0].text.find(line), std::string::npos) << script::boxes()[0].text;
  EXPECT_TRUE(fs::exists("b-PTH.DRL"));
  // No tape replaces the old one, so it has to be removed, or it would pass for a part of this
  // set.
  EXPECT_FALSE(fs::exists("b-NPTH.DRL"));
}

/// The editor begins with the online checks off, so nobody has looked for shorts before.
TEST_F(Plots, TellWhereCopperOfTwoNetsTouchesAndLeaveTheBoardAsItIs) {
  open("demo.ZIB");
  send(cmd::kRunPostProcess);  // the board has its apertures now
  EXPECT_EQ(person::lastBox().find("touches"), std::string::npos) << person::lastBox();
  DbComp moved = *CompGetPtr(CompFind("R2"));
  const DbComp& other = *CompGetPtr(CompFind("R9"));
  // R2 is put exactly onto R9, so pads of different nets overlap.
  moved.x = other.x, moved.y = other.y, CompPut(CompFind("R2"), &moved);
  // Taken after the move and before the run, so what differs later comes from the run alone.
  const StoredBoard before;
  send(cmd::kRunPostProcess);
  EXPECT_NE(person::lastBox().find("Copper of two nets touches in "), std::string::npos)
      << person::lastBox();
  EXPECT_EQ(StoredBoard().changesSince(before), "") << "it has got markers";

  // The overlap is still in the records, but a part that is not placed is not plotted and must not
  // be reported.
  CompGetPtr(CompFind("R2"))->flags |= kCompNotPlaced;
  send(cmd::kRunPostProcess);
  EXPECT_EQ(person::lastBox().find("touches"), std::string::npos) << "it is in no plot";
}

TEST_F(Plots, TellOfOlderFilmsAndDropOlderTapesButNotThoseOfANeighbour) {
  open("demo.ZIB");
  // Switches off the job for the bottom film. An older film of that job stays, and the message
  // does not name it among those that no job makes.
  changeJobs([](DbReport& job) {
    if (std::string(NameStr(job.file)) == "*-BOTTOM.GBR") job.flags &= ~kJobEnabled;
  });
  // The board b-VIA-2.ZIB lies in the same folder, and its tape begins with b-VIA- just as the via
  // tapes of b.ZIB do. It has to be recognised as the neighbour's and left alone.
  const char* const kStay[] = {"b-GONE.GBR", "b-BOTTOM.GBR", "b-VIA-2.ZIB", "b-VIA-2-TOP.GBR",
                               "b-VIA-2-PTH.DRL"};
  for (const char* const file : kStay) std::ofstream(file) << "old";
  std::ofstream("b-VIA-MICRO.DRL") << "of a padstack that has another name now";

  send(cmd::kRunPostProcess);

  ASSERT_EQ(script::boxes().size(), 1u);
  EXPECT_NE(script::boxes()[0].text.find("new ones: b-GONE.GBR."), std::string::npos);
  for (const char* const file : kStay) EXPECT_TRUE(fs::exists(file)) << file;
  EXPECT_FALSE(fs::exists("b-VIA-MICRO.DRL"));
}

TEST_F(Plots, ShowEachLayerWhateverItsName) {
  open("demo.ZIB");
  // Each sign outside of plain letters becomes an underscore, so the first two names both turn
  // into "__" and one gets a number. The third differs from the outline's name only in capitals,
  // which also counts as the same.
  const std::pair<const char*, const char*> kNames[] = {
      {"TOP", "顶层"}, {"BOTTOM", "底层"}, {"SMTOP", "Outline"}};
  for (const auto& [before, after] : kNames) LevGetPtr(LevFind(before))->name = NameCreate(after);

  send(cmd::kRunPostProcess);
  const OutputJob drawing{.title = "", .file = "b.dxf", .device = OutputJob::kDxf};
  DxfInit(&drawing), PPRenderLayer(&drawing), PPCloseOutput();

  expectOnlyOpenConnectionsToBeTold();
  for (const char* film : {"b-__.GBR", "b-__-2.GBR", "b-OUTLINE.GBR", "b-Outline-2.GBR"})
    EXPECT_TRUE(fs::exists(film)) << film;
  for (const char* layer : {"\n8\n__\n", "\n8\n__-2\n"})
    EXPECT_NE(contentOf("b.dxf").find(layer), std::string::npos) << layer;
}

TEST_F(Plots, TheDefaultJobsFollowTheLayersInUse) {
  open("DEFAULT.ZIB");
  send(cmd::kPostProcessSettings);  // makes the jobs of a board without parts
  script::settle();
  const std::string library = platform::installationFolder() + "/footprints.llb";
  const int id = CompCreate();
  DbComp dip;
  DbDefault(kKindComponent, &dip, id);
  dip.footprint = int16_t(DbLoadSym("DIP8", library.c_str()));
  // The place is put together from an x and a y that are measured from the datum, so the part lies
  // at 1000, 1000 mils.
  dip.x = at(1000, 0).x, dip.y = at(0, 1000).y;
  CompPut(id, &dip);
  completeParts();

  send(cmd::kRunPostProcess);
  for (const char* film : {"b-SMTOP.GBR", "b-SMBOT.GBR", "b-SSTOP.GBR", "b-OUTLINE.GBR"})
    EXPECT_TRUE(fs::exists(film)) << film;
  EXPECT_FALSE(fs::exists("b-SSBOT.GBR"));

  // Nothing was on the bottom silkscreen until now. The part brings its outline there, and a job
  // has to appear without anybody opening the settings.
  MirrorComp(id, 0);
  send(cmd::kRunPostProcess);
  EXPECT_TRUE(fs::exists("b-SSBOT.GBR"));

  // The last job is deleted by hand. The next run may not take the missing job for one that it
  // still has to make.
  const int jobs = header().reportCount;
  DbReportDelete(jobs);
  send(cmd::kRunPostProcess);
  EXPECT_EQ(header().reportCount, jobs - 1) << "one that a person has deleted came back";
}

/// The first job, which shows TOP, or a copy of it.
void changeFirstJob(int command, const std::string& inDialog) {
  // The text for the dialog has to be queued before the command that opens it. With the command
  // for a new item, the selected first job is the one that is copied.
  person::choose(cmd::kPostProcessSettings), selectRows({{1}}, -1);
  script::dialog(inDialog + ", " + person::kOk), person::choose(command);
}

TEST_F(Plots, AJobThatAPersonHasChangedGoesWithTheLayerThatItShows) {
  open("demo.ZIB");
  const int top = LevFind("TOP");
  changeFirstJob(cmd::kProperties, "set 45013 first.gbr");
  changeFirstJob(cmd::kNewItem, "set 45013 framed.gbr, set 45021 1");
  changeFirstJob(cmd::kNewItem, "set 45013 mill.gbr, set 45021 1");
  // Of the three jobs only this copy no longer shows TOP, so it is the one that must outlive the
  // layer.
  changeJobs([&](DbReport& job) {
    if (std::string(NameStr(job.file)) == "mill.gbr") setLayerShown(job, top, false);
  });
  person::choose(kLayerSheet), selectRows({{top}}, -1), person::choose(cmd::kDelete);
  send(cmd::kRunPostProcess);
  for (const char* film : {"first.gbr", "framed.gbr"}) EXPECT_FALSE(fs::exists(film)) << film;
  for (const char* film : {"mill.gbr", "b-BOTTOM.GBR"}) EXPECT_TRUE(fs::exists(film)) << film;
}

/// The board house would take it for one of the board.
TEST_F(Plots, AnUnusedLayerHasNoFilmAndKeepsNoOlderOne) {
  open("demo.ZIB");
  changeFirstJob(cmd::kProperties, "set 45013 first.gbr, set 45021 1");
  // The film of the first pass is still in the folder during the second, so it has to be removed
  // and not merely skipped. The third pass shows that the job itself has been kept.
  for (const int16_t type : {kLayerRouting, kLayerUnused, kLayerRouting}) {
    LevGetPtr(LevFind("TOP"))->flags = type;
    send(cmd::kRunPostProcess);
    EXPECT_EQ(fs::exists("first.gbr"), type == kLayerRouting);
    EXPECT_TRUE(fs::exists("b-BOTTOM.GBR"));
  }
}

TEST_F(Plots, AFileIsNamedAfterItsDeviceUnlessItHasANameOfItsOwn) {
  open("demo.ZIB");
  send(cmd::kPostProcessSettings);
  script::settle();
  struct Case {
    const char *file, *device, *after;
  };
  // The order matters, since each case starts with the device that the one before has left. The
  // name follows when the device changes, as from DXF to GERBER in the second case. In the sixth
  // the device stays GERBER, so the typed .DXF is kept. An ending like .GTL is kept even through a
  // change.
  constexpr Case kCases[] = {
      {"*-TOP.GBR", "DXF", "*-TOP.DXF"},    {"*-TOP.dxf", "GERBER", "*-TOP.GBR"},
      {"*-TOP.GBR", "PRINT", "*-TOP.GBR"},  {"*-TOP.GBR", "DXF", "*-TOP.DXF"},
      {"*-TOP.GTL", "GERBER", "*-TOP.GTL"}, {"*-TOP.DXF", "GERBER", "*-TOP.DXF"},
      {"top", "EXTENDED GERBER", "top"},
  };
  for (const auto& [file, device, after] : kCases) {
    selectRows({{1}}, -1);
    script::dialog("set 45013 " + std::string(file) + ", set 45017 " + device + ", click 31340");
    send(cmd::kProperties);
    script::settle();
    EXPECT_EQ(cellText(0, 0), after) << file << " as " << device;
  }
}

TEST_F(Plots, TheDefaultJobsFollowTheLayersAlsoAfterTheUndoOfAnAutoroute) {
  open("demo.ZIB");
  send(cmd::kRunPostProcess);
  const int jobs = header().reportCount;
  script::dialog(person::kOk);
  person::choose(cmd::kRouteBoard);
  // The undo takes back the routing, and the jobs must still be known as the default ones
  // afterwards.
  person::choose(cmd::kUndo);
  // Turning the part over puts the first things on a bottom layer, which needs a job more than
  // before.
  MirrorComp(CompFind("R2"), 0);
  send(cmd::kRunPostProcess);
  EXPECT_GT(header().reportCount, jobs);
}

/// On the next day a part goes to the bottom, whose silkscreen had been empty.
TEST_F(Plots, TheDefaultJobsOfAnEarlierSessionFollowTheLayersUnlessSomebodyHasChangedThem) {
  open("demo.ZIB");
  send(cmd::kRunPostProcess);
  send(cmd::kSave);
  // The saved board with its default jobs, from which each case starts again.
  const std::string untouched = contentOf("b.ZIB");
  // Works on the last job and saves the board. An empty text means that the command opens no
  // dialog, and then none is queued.
  const auto edit = [](int command, const char* inDialog) {
    person::choose(cmd::kPostProcessSettings);
    selectRows({{header().reportCount}}, -1);
    if (*inDialog) script::dialog(inDialog);
    person::choose(command), person::choose(cmd::kSave);
  };
  const struct {
    const char* what;
    std::function<void()> act;
    bool follows;
  } kCases[] = {
      {"nothing is changed", [] {}, true},
      {"a job is shifted", [&] { edit(cmd::kProperties, "set 45031 25.4, click 31340"); }, false},
      {"a job is deleted", [&] { edit(cmd::kDelete, ""); }, false}};
  for (const auto& [what, dayBefore, follows] : kCases) {
    // The stream closes at the end of this statement, so the file is complete before it is opened.
    std::ofstream("b.ZIB", std::ios::binary) << untouched;
    const auto reopen = [] { script::files({here("b.ZIB")}), person::choose(cmd::kOpen); };
    // The board is opened a second time after the edit, so the program can only know from the file
    // whether somebody has changed the jobs.
    reopen(), dayBefore(), reopen();
    person::choose(kDesignWindow);
    MirrorComp(CompFind("R2"), 0);
    // A film from an earlier case would look as if this run had made it.
    fs::remove("b-SSBOT.GBR");
    send(cmd::kRunPostProcess);
    EXPECT_EQ(fs::exists("b-SSBOT.GBR"), follows) << what;
    // Refuses to save, so the part that was turned over does not get into the file.
    script::answer(platform::Answer::No), person::choose(cmd::kClose);
  }
}

TEST_F(Plots, TheDefaultJobsKeepToTheirLayersUnlessSomebodyHasChangedThem) {
  open("demo.ZIB");
  const std::string routing = "click 57232, ", name = "set 57213 ";
  const auto change = [](const char* layer, int command, const std::string& inDialog = "") {
    person::choose(kLayerSheet);
    selectRows({{LevFind(layer)}}, -1);
    if (!inDialog.empty()) script::dialog(inDialog + person::kOk);
    person::choose(command);
  };
  // Removes all films, runs the jobs and returns the names of what is there afterwards. The first
  // two characters, "b-", and the ending are cut off, so b-TOP.GBR gives TOP.
  const auto plot = [] {
    for (const auto& file : fs::directory_iterator("."))
      if (file.path().extension() == ".GBR") fs::remove(file);
    send(cmd::kRunPostProcess);
    expectOnlyOpenConnectionsToBeTold();
    std::set<std::string> films;
    for (const auto& file : fs::directory_iterator("."))
      if (file.path().extension() == ".GBR") films.insert(file.path().stem().string().substr(2));
    return films;
  };
  // The films from before any change. Each later check expects these and the named inner layers,
  // and nothing else.
  const std::set<std::string> outer = plot();
  const auto expectFilms = [&](std::set<std::string> inner) {
    inner.insert(outer.begin(), outer.end());
    EXPECT_EQ(plot(), inner);
    for (int id = 1; id <= header().reportCount; ++id) {
      DbReport job;
      DbReportGet(id, &job);
      const int layer = LevFind(NameStr(job.title));
      // The name alone is not enough: a job whose title is a layer's name must really show that
      // layer.
      EXPECT_TRUE(!layer || showsLayer(job, layer)) << NameStr(job.title);
    }
  };

  change("INNER12", cmd::kDelete);
  change("INNER1", cmd::kProperties, routing);
  expectFilms({"INNER1"});
  person::choose(cmd::kPostProcessSettings);
  change("INNER1", cmd::kProperties, name + "SIG1, ");
  person::choose(cmd::kPostProcessSettings);
  EXPECT_EQ(cellText(rowCount() - 1, 0), "*-SIG1.GBR");
  // The name INNER1 has become free and now goes to another layer. The job of the renamed layer
  // may not come back to it by the old name.
  change("INNER2", cmd::kProperties, name + "INNER1, " + routing);
  expectFilms({"SIG1", "INNER1"});
  // The copy is called SIG2. When the original is deleted, its film has to go and that of the copy
  // has to stay.
  change("SIG1", cmd::kNewItem);
  change("SIG1", cmd::kDelete);
  expectFilms({"SIG2", "INNER1"});
  change("SIG2", cmd::kProperties, "click 57252, ");
  expectFilms({"INNER1"});

  // Deleting a job and undoing it changes the order of the jobs. That must not count as a person's
  // change, so the films still have to follow when the layer changes its type.
  for (const int deleted : {1, 3}) {  // Undo puts it at the end
    person::choose(cmd::kPostProcessSettings), selectRows({{deleted}}, -1);
    person::choose(cmd::kDelete), person::choose(cmd::kUndo);
    change("SIG2", cmd::kProperties, routing);
    expectFilms({"SIG2", "INNER1"});
    change("SIG2", cmd::kProperties, "click 57252, ");
    expectFilms({"INNER1"});
  }

  person::choose(cmd::kPostProcessSettings);
  selectRows({{header().reportCount}}, -1);
  // From here on one job is changed by a person. The next rename of the layer is not followed any
  // more, and the film keeps the name INNER1.
  script::dialog("set 45031 25.4, " + person::kOk);
  person::choose(cmd::kProperties);
  change("INNER1", cmd::kProperties, name + "SIG3, ");
  expectFilms({"INNER1"});
}

TEST_F(Plots, TheDrillsSheetHasEachSizeOfTheBoard) {
  open("DEFAULT.ZIB");
  part(at(100, 100), padstack(1, kShapeRound, 30, 30, 10));
  send(kDrillSheet);
  script::settle();
  EXPECT_EQ(rowCount(), 1);
  part(at(300, 100), padstack(1, kShapeRound, 30, 30, 20));
  // The sheet stays open while the part is added, so the new hole size has to appear through the
  // redraw alone.
  send(cmd::kRedraw);
  script::settle();
  EXPECT_EQ(rowCount(), 2);
}

TEST_F(Plots, WhatIsTypedForAHoleSizeIsSavedWhileItsHolesAreAway) {
  open("DEFAULT.ZIB");
  // Used twice: first to make the hole size and, after the board was saved without it and opened
  // again, to bring the same size back.
  const auto drill = [&] {
    part(at(100, 100), padstack(1, kShapeRound, 30, 30, 20));
    person::choose(kDrillSheet);
  };
  drill(), selectRows({{1}}, -1);
  script::dialog("set 62355 0.05, set 62359 PRESSFIT, " + person::kOk);
  person::choose(cmd::kProperties);
  person::choose(kComponentSheet), selectRows({{1}}, -1), person::choose(cmd::kDelete);
  send(cmd::kSave);
  script::files({here("b.ZIB")}), person::choose(cmd::kOpen);
  person::choose(kDrillSheet);
  // No hole is left, so the sheet is empty, although the file still has what was typed for the
  // size.
  EXPECT_EQ(rowCount(), 0);
  drill();
  ASSERT_EQ(rowCount(), 1);
  EXPECT_EQ(cellText(0, 2), "0.05");
  EXPECT_EQ(cellText(0, 3), "PRESSFIT");
}

TEST_F(Plots, TheSheetEditsJobsAndItsPreviewReachesNoFile) {
  open("demo.ZIB");
  const int rules = header().colorRuleCount;
  send(cmd::kPostProcessSettings);
  script::settle();
  selectRows({{1}}, -1);
  // Begins with the space that parts the names in the cell, so the longer text below must be
  // exactly one name longer.
  const std::string layers = cellText(0, 3), bottom = " " + nameOf(kKindLayer, 2);
  ASSERT_EQ(layers.find(bottom), std::string::npos);
  script::dialog("set 45025 2, set 45031 100, choose 45019 2, click 31340");
  send(cmd::kProperties);
  script::settle();
  EXPECT_EQ(cellText(0, 3).size(), layers.size() + bottom.size()) << cellText(0, 3);
  EXPECT_NE(cellText(0, 3).find(bottom), std::string::npos);
  EXPECT_EQ(cellText(0, 5), "2:1");
  EXPECT_EQ(cellText(0, 6), "100,0");
  selectRows({{1}}, -1);
  // An empty value takes the shift back, which the cell shows as a dash.
  script::dialog("set 45031 , click 31340");
  send(cmd::kProperties);
  EXPECT_EQ(cellText(0, 6), "-");
  send(cmd::kPlotPreview);
  EXPECT_TRUE(isPreviewing());
  send(cmd::kSave);
  send(cmd::kPlotPreview);  // from the design window, where it is shown
  EXPECT_FALSE(isPreviewing());
  // The board was saved while the preview was on. It is read back from the file to see that the
  // rules for drawing the preview were not saved with it.
  ASSERT_EQ(DbLoadExtended("b.ZIB", 0), 1);
  EXPECT_EQ(header().colorRuleCount, rules);
}

TEST_F(Plots, TheSheetsPopupRunsTheJobsThatAreLeft) {
  open("demo.ZIB");
  send(cmd::kPostProcessSettings);
  script::settle();
  for (const int choice : {int{cmd::kDelete}, int{cmd::kRunPostProcess}}) {
    // Both commands are chosen from the popup on the last row. After the first, the last row is
    // another job, and the missing outline film shows which one was deleted.
    selectRows({{header().reportCount}}, -1);
    script::menuChoice(choice);
    platform::sendMessage(activeWindow(), platform::WM_COMMAND, IDM_CONTEXT_MENU);
    script::settle();
  }
  EXPECT_TRUE(fs::exists("b-TOP.GBR"));
  EXPECT_FALSE(fs::exists("b-OUTLINE.GBR"));
}

TEST_F(Plots, UndoFindsItsObstacleAfterTheChartWasRemade) {
  open("demo.ZIB");
  const int id = frame(100, 100, 200, 200, kObsTrack, 1), uid = ObsGetPtr(id)->uid;
  // A new hole size makes the drill chart longer when it is next remade.
  part(at(50, 50), padstack(1, kShapeRound, 9, 9, 3));
  {
    const ScratchObs wider;
    ObsGet(id, wider.get());
    wider->width = 30 * mil;
    // The change of width becomes a step that can be undone. It is recorded while the obstacle
    // still has its old id.
    EditLevel step;
    step.put(kKindObstacle, id, wider.get());
    step.keep();
  }
  GeoDrdUpdate();
  const int count = header().obstacleCount;
  // If the id were still the same, an undo that goes by the id would pass too, and the test would
  // show nothing.
  ASSERT_NE(ObsFindUID(uid), id);

  send(cmd::kUndo);

  // The width is that of frame() again, on the obstacle with this uid wherever it now stands, and
  // the chart keeps its lines.
  EXPECT_EQ(ObsGetPtr(ObsFindUID(uid))->width, 10 * mil);
  EXPECT_EQ(header().obstacleCount, count);
}

TEST_F(Plots, TheDrillChartFollowsTheHolesAndIsNoEdit) {
  open("demo.ZIB");
  const int sizes = header().drillSymbolCount, obstacles = header().obstacleCount;
  EXPECT_GT(sizes, 1);
  EXPECT_FALSE(header().modified);
  // With no hole changed, remaking the chart must leave the number of obstacles as it was.
  GeoDrdUpdate();
  EXPECT_EQ(header().obstacleCount, obstacles);

  const DrillSymbol smallest = header().drillSymbol[1];
  part(at(50, 50), padstack(1, kShapeRound, 9, 9, 3));
  GeoDrdUpdate();
  EXPECT_EQ(header().drillSymbolCount, sizes + 1);
  // The new hole is smaller than all others and takes the first place. The former first moves to 2
  // and has to keep its symbol, or drawings made earlier would no longer agree.
  EXPECT_EQ(header().drillSymbol[2].symbol, smallest.symbol);
  EXPECT_GT(header().obstacleCount, obstacles);
}

}  // namespace
