// Checks, router, pours and films are held against each other: what is copper for one of them is so
// for all.
#include <random>

#include "editor/clearances/board_index.h"
#include "editor/clearances/clearances.h"
#include "editor/output/artwork/board_walk.h"
#include "editor/pour/poured_copper.h"
#include "editor/router/maze/object_map.h"
#include "editor/router/router.h"
#include "editor/shell/commands.h"
#include "editor/shell/files/board_environment.h"
#include "editor/shell/frame/windows.h"
#include "editor/views/views.h"
#include "support/copper.h"
#include "support/parts.h"
#include "support/windows.h"
#include "zibdb/color_rules.h"
#include "zibdb/copper.h"

namespace {

// Things reach at most 60 from their place, teardrops apart, so with cells 400 apart they stay
// clear of their neighbours.
constexpr int kWidth = 20 * kMil, kReach = 60 * kMil;

/// A point, and whether there is copper on its layer.
struct Probe {
  std::string what;
  Point at;
  int layer;
  bool isCopper = true;
};

Figure::Spot spotOf(art::Spot s) { return {s.x, s.y}; }

// Zero means that the point lies on the mark, and callers test for nothing else. For areas there
// is no real distance: the result is zero inside and infinite outside.
double distanceTo(const art::Mark& mark, Point p) {
  const auto ofLine = [&](art::Spot from, art::Spot to, double width) {
    return gap({Figure::kLine, {spotOf(from), spotOf(to), {}, {}}, width / 2}, Figure::disc(p));
  };
  // A flash is measured as a disc of its smaller dimension. For an oblong one this is too little
  // rather than too much, so no copper is claimed where there is none.
  if (const auto* flash = std::get_if<art::Flash>(&mark.shape))
    return ofLine(flash->at, flash->at, std::min(flash->width, flash->height));
  if (const auto* stroke = std::get_if<art::Stroke>(&mark.shape))
    return ofLine(stroke->from, stroke->to, stroke->width);
  if (const auto* arc = std::get_if<art::Arc>(&mark.shape)) {
    const Figure figure{Figure::kArc,
                        {spotOf(arc->from), spotOf(arc->to), spotOf(arc->centre), {}},
                        arc->width / 2};
    return gap(figure, Figure::disc(p));
  }
  const std::vector<art::Spot>& corners = std::get<art::Area>(mark.shape).corners;
  bool isInside = false;
  for (size_t i = 0; i < corners.size(); ++i) {
    const art::Spot a = corners[i], b = corners[(i + 1) % corners.size()];
    // Even-odd rule: each edge that a ray from the point to the right crosses flips the answer.
    // The first comparison is true only if the ends differ in y, so the division never meets zero.
    isInside ^= (a.y > p.y) != (b.y > p.y) && p.x < a.x + (b.x - a.x) * (p.y - a.y) / (b.y - a.y);
  }
  return isInside ? 0 : HUGE_VAL;
}

// Gives a point to look up for every kind of mark: the centre of a flash, the start of a stroke or
// arc, the first corner of an area. The member that the shape has decides at compile time.
Point anyPointOf(const art::Mark& mark) {
  const art::Spot spot = std::visit(
      [](const auto& shape) {
        if constexpr (requires { shape.at; })
          return shape.at;
        else if constexpr (requires { shape.from; })
          return shape.from;
        else
          return shape.corners[0];
      },
      mark.shape);
  return {rounded(spot.x), rounded(spot.y)};
}

// Tests put things on the board and note, for each, a point where copper is or is not expected.
// The checks, the router's map, the films and the pours are then asked about the same points.
class OneCopper : public testing::Test {
 protected:
  static constexpr int kPitch = 400, kColumns = 7, kRows = 4;

  OneCopper() {
    loadStrokeFont();
    // Layers 1 and 2 are the ones in use, and every clearance on them is 8, so a single number
    // serves in all the calculations below.
    for (int id = 1; id <= boardHeader().layerCount; ++id) {
      DbLev layer = *LevGetPtr(id);
      layer.flags = id <= 2 ? kLayerRouting : kLayerUnused;
      layer.padToPad = layer.trackToPad = layer.trackToTrack = 8 * kMil;
      layer.viaToVia = layer.padToVia = layer.trackToVia = 8 * kMil;
      LevPut(id, &layer);
    }
    // The 25 is a radius: pads and vias are 50 across.
    definePadstack(PartsBoard::kThrough, 25 * kMil);
  }

  int any(int below) { return int(random() % below); }
  // About one thing in three has no net, the others one of N0 to N3. Whether something is copper
  // must not depend on it.
  int anyNet() { return any(3) ? Board::net(("N" + std::to_string(any(4))).c_str()) : kNoNet; }

  /// Each thing has a cell of its own, and lies anywhere in it.
  Point place() {
    // Cells are used up in shuffled order and not checked for running out: the 28 there are must
    // suffice for all calls in a test. Cell 9, for example, is column 2 of row 1, so x is from
    // 1050 to 1149 and y from 650 to 749.
    const int cell = cells[next++];
    return inMils(250 + cell % kColumns * kPitch + any(100),
                  250 + cell / kColumns * kPitch + any(100));
  }

  void expect(const char* what, Point at, int layer, bool isCopper = true) {
    // Nothing is measured yet, as the index, map and films are made once the board is complete.
    probes.push_back({what, at, layer, isCopper});
  }

  void addPart(const char* what, int owner = 0) {
    const Point at = place();
    const int part = board.component(what, at).pad({0, 0});
    // A free via is a part with this field set; its pad is expected on both layers like that of
    // any other part.
    if (owner) changeComponent(part, [&](DbComp& via) { via.freeVia = kFreeVia; });
    for (const int layer : {1, 2}) expect(what, at, layer);
  }

  void addRoutes() {
    const Point at = place(), beside = moved(at, {kReach, 0});
    const int layer = 1 + any(2);
    DbConn& route = *ConnGetPtr(board.track({moved(at, {-kReach, 0}), at, beside}, layer, kWidth));
    // The reference is used up before the next track is added. The via shows on both layers
    // although the track stays on one.
    route.corner[1].via = PartsBoard::kThrough;
    // 30 from the via's centre and so outside its radius of 25: what is found here is the track
    // itself.
    expect("track", moved(at, {kReach / 2, 0}), layer);
    for (const int other : {1, 2}) expect("via", at, other);

    const Point centre = place();
    DbConn& bend = *ConnGetPtr(board.track(
        {moved(centre, {kReach, 0}), centre, moved(centre, {0, kReach})}, layer, kWidth));
    bend.corner[1].flags = kCornerArc | kCornerClockwise;  // a lie: it takes the shorter way
    // The middle corner is the arc's centre. Halfway round the quarter circle both offsets are 60
    // times 0.707, about 42.4.
    expect("arc", moved(centre, {kReach * 707 / 1000, kReach * 707 / 1000}), layer);
  }

  /// From a pad of 50 to another, 16 wide: it is widened where it leaves them.
  int addTeardrops(Point at, int layer) {
    const int from = board.component("DROP1", at).pad({0, 0});
    const int to = board.component("DROP2", moved(at, {200 * kMil, 0})).pad({0, 0});
    const int id = board.connect({from, 1}, {to, 1}, "DROPS");
    DbConn& track = *ConnGetPtr(id);
    track.corner[0].layer = uint8_t(layer), track.corner[0].width = 16 * kMil;
    // The board's own flag has to be on as well as the narrow track and the wide pads be there.
    changeHeader([](dbView& header) { header.flags |= kBoardTeardrops; });
    return id;
  }

  void addLooseCopper() {
    const Point at = place(), start = place();
    // A via without a connection is an obstacle of one corner that carries a padstack.
    DbObs& via = *ObsGetPtr(board.obstacle({at}));
    via.flags = kObsLooseTrack, via.net = int16_t(anyNet());
    via.corner[0].via = PartsBoard::kThrough;
    for (const int layer : {1, 2}) expect("loose via", at, layer);

    const int layer = 1 + any(2);
    const int id = board.obstacle({start, moved(start, {kReach, 0})}, 0, kObsTrack, layer);
    ObsGetPtr(id)->flags = kObsLooseTrack;
    change(id, kWidth);
    expect("loose track", moved(start, {kReach / 2, 0}), layer);
  }

  static void change(int id, int width, int net = kNoNet) {
    // The record is copied, changed and written back whole, so flags set earlier through the
    // pointer are kept. The solid fill matters for areas, which are probed in their middle.
    const ScratchObs record;
    ObsGet(id, record.get());
    record->width = width, record->net = int16_t(net), record->fill = kFillSolid;
    ObsPut(id, record.get());
  }

  void addDrawing(const char* what, int kind, bool isCopper = true, int owner = 0) {
    const Point at = place();
    const int layer = 1 + any(2), side = kReach;
    // Drawings of a part are stored relative to its origin, with the part as negative owner. The
    // probe stays in board coordinates.
    const Point origin = owner ? originOf(owner) : Point{};
    const Point from{at.x - origin.x, at.y - origin.y}, right = moved(from, {side, 0});
    const bool isLine = isAmong(kCopperLines, kind);
    const int id =
        isLine ? board.obstacle({from, right}, -owner, kind, layer)
               : board.obstacle({from, right, moved(right, {0, side}), moved(from, {0, side})},
                                -owner, kind, layer);
    change(id, kWidth, anyNet());
    // Lines are probed at mid-length and copper areas in the middle. Outlines that are no copper
    // are probed on their lower edge, where they would show if anyone took them for copper.
    expect(what, moved(at, {side / 2, isLine || !isCopper ? 0 : side / 2}), layer, isCopper);
  }

  void addText(const char* what, int type, int owner = 0) {
    const Point at = place();
    const Point origin = owner ? originOf(owner) : Point{};
    DbText text;
    const int id = board.text("I", {at.x - origin.x, at.y - origin.y}, -owner), layer = 1 + any(2);
    TextGet(id, &text);
    text.type = uint8_t(type), text.layer = uint8_t(layer);
    text.height = 100 * kMil, text.strokeWidth = kWidth;
    TextPut(id, &text);
    // For a part's text this gives the place on the board, which the strokes and therefore the
    // probe need.
    text = placedText(id, owner);
    const ScratchStrokes strokes;
    TextGetSegments(&text, strokes.get());
    // A failed assertion leaves this helper, not the test; it keeps the first stroke from being
    // read when there is none.
    ASSERT_GT(strokes->count, 0) << what;
    const TextStroke& stroke = strokes->stroke[0];
    expect(what, {middle(stroke.x1, stroke.x2), middle(stroke.y1, stroke.y2)}, layer);
  }

  /// On a film of that layer alone.
  static art::Artwork film(int layer) {
    const DbColor rule{
        .rule = kRuleLayer, .kind = 0, .layer = uint8_t(layer), .reserved = {}, .value = 0};
    return art::artworkOf({&rule, 1}, art::Planes::kAlone);
  }

  static bool isOnFilm(const art::Artwork& film, Point p) {
    return std::ranges::any_of(film.marks,
                               [&](const art::Mark& mark) { return distanceTo(mark, p) == 0; });
  }
  static bool isKnownToChecks(Point p, int layer) {
    MzGatherList found;
    // A rectangle of a single point finds just what covers that point.
    MzQTreeGatherRect(p, p, layer, found);
    return !found.empty();
  }
  static bool isInMap(Point p, int layer) {
    ObjList found;
    ObjMapGetBlock(p, layer, found);
    // The map also returns an entry for the board's edge, which is no copper.
    return std::ranges::any_of(found, [](int entry) { return entry != kMapEdgeIndex; });
  }

  PartsBoard board{3000, 2000};
  TestFrame frame;
  std::mt19937 random;
  std::vector<int> cells;
  size_t next = 0;
  std::vector<Probe> probes;
};

// The seed is fixed, so each run has the same board. Every probe is compared both ways, and then
// the films are walked to catch copper that no probe was set for.
TEST_F(OneCopper, IsSeenByChecksRouterPoursAndFilms) {
  random.seed(11);
  for (int cell = 0; cell < kColumns * kRows; ++cell) cells.push_back(cell);
  std::ranges::shuffle(cells, random);
  addPart("pad");
  addPart("free via", kFreeVia);
  addRoutes();
  const Point pad = place();
  addTeardrops(pad, 1);
  // The point is 28.6 from the pad's centre, beyond its radius of 25, and 12 from the track's
  // middle, beyond its half width of 8. Copper there can only be the teardrop.
  expect("teardrop", moved(pad, inMils(26, 12)), 1);  // beside the pad and its track
  addLooseCopper();
  const int part = board.component("PART", place());
  addDrawing("line", kObsTrack);
  addDrawing("area", kObsCopperArea);
  addDrawing("solid copper", kObsSolidCopper);
  addDrawing("drawing", kObsComponentOutline);
  addDrawing("line of a part", kObsTrack, true, part);
  addDrawing("drawing of a part", kObsComponentOutline, true, part);
  addText("text", kTextFree);
  addText("text of a part", kTextCustom, part);
  addText("attribute of a part", kTextAttribute, part);
  addDrawing("placement outline", kObsPlacementOutline, false);
  addDrawing("insertion outline", kObsInsertionOutline, false);
  expect("nothing", place(), 1, false);
  // These two pads lie below all cells and give the pours a net to connect, one that no probed
  // thing belongs to.
  const int left = board.component("P1", inMils(150, 150)).pad({0, 0});  // for the pours to keep
  board.connect({left, 1}, {board.component("P2", inMils(2850, 150)).pad({0, 0}), 1}, "POUR");

  UWindowCreate(kDesignWindow, 0, 1);
  platform::script::settle();
  // The whole board has to be in view first, so that the router's map covers every probe.
  platform::sendMessage(activeWindow(), platform::WM_COMMAND, cmd::kZoomAll);
  platform::sendMessage(activeWindow(), platform::WM_COMMAND, cmd::kOnlineChecks);
  platform::script::settle();
  ASSERT_EQ(UrObjValidate(0), 1);
  const IndexedBoard index;
  // The empty film in front lets the layer number serve as index.
  const art::Artwork films[] = {{}, film(1), film(2)};
  for (const Probe& probe : probes) {
    SCOPED_TRACE(probe.what + " on layer " + std::to_string(probe.layer));
    EXPECT_EQ(isKnownToChecks(probe.at, probe.layer), probe.isCopper) << "checks";
    EXPECT_EQ(isInMap(probe.at, probe.layer), probe.isCopper) << "router";
    EXPECT_EQ(isOnFilm(films[probe.layer], probe.at), probe.isCopper) << "film";
  }
  for (const int layer : {1, 2}) {
    for (const art::Mark& mark : films[layer].marks) {
      const Point at = anyPointOf(mark);
      EXPECT_TRUE(isKnownToChecks(at, layer)) << "checks miss what is at " << at.x << ", " << at.y;
      EXPECT_TRUE(isInMap(at, layer)) << "the router misses what is at " << at.x << ", " << at.y;
    }
    // The pour is added after the films and the index were made, so it does not count as copper in
    // them. It covers all cells and must be open exactly where copper was found.
    const int pour = board.area(kObsCopperPour, {100, 100}, {2900, 1900}, 10 * kMil, layer);
    change(pour, 10 * kMil, Board::net("POUR"));
    const Strokes strokes = strokesOf(pour);
    for (const Probe& probe : probes) {
      if (probe.layer != layer) continue;
      EXPECT_EQ(covers(strokes, probe.at), !probe.isCopper) << "pours: " << probe.what;
    }
  }
}

/// A track ends 14 from a pad and from its track, and 3 from the teardrop between them.
TEST_F(OneCopper, ATrackKeepsOffTeardropsWhileTheyAreOn) {
  const Point pad = inMils(1000, 1000);
  addTeardrops(pad, 1);
  // With its half width of 5 the new track stays 39.7 - 25 - 5, about 9.7, from the pad and 22 - 8
  // - 5 = 9 from the track. Both exceed the 8 required, so a refusal can come from the teardrop
  // alone.
  const Point end = moved(pad, inMils(33, 22));
  const int id = board.track({end, moved(end, {0, 500 * kMil})}, 1, 10 * kMil);
  const auto passes = [&](int connection) {
    const IndexedBoard index;
    return CheckConnSpan({index}, connection, ConnGetPtr(connection), 0, 1) != 0;
  };
  for (const bool isOn : {true, false}) {
    // The board's flag stays on throughout; this setting by itself decides whether teardrops
    // count.
    drawSettings.teardrops = isOn;
    EXPECT_EQ(passes(id), !isOn);
    EXPECT_EQ(passes(ConnFind(CompFind("DROP1"), 1, 0)), !isOn) << "seen from the other side";
  }
}

/// The strokes of a bold text are 40 wide. A track and a pad keep 8 from their edges, or are too
/// near.
TEST_F(OneCopper, TracksAndPadsKeepOffTheWidthOfATextsStrokes) {
  DbText text;
  const int id = board.text("I", inMils(1000, 1000));
  TextGet(id, &text);
  text.layer = 1, text.height = 200 * kMil, text.strokeWidth = 40 * kMil;
  TextPut(id, &text);
  // Read again, because the box used below follows from the new height.
  TextGet(id, &text);
  for (const int room : {7, 8}) {
    const int track = board.track(
        {{text.xMax + (25 + room) * kMil, text.yMin}, {text.xMax + (25 + room) * kMil, text.yMax}},
        1, 10 * kMil);
    const Point beside{text.xMin - (45 + room) * kMil, text.yMin};
    const int part = board.component(room == 7 ? "NEAR" : "FAR", beside).pad({0, 0});
    const IndexedBoard index;
    EXPECT_EQ(CheckConnSpan({index}, track, ConnGetPtr(track), 0, 1), room == 8);
    EXPECT_EQ(CheckCompPads({index}, part, CompGetPtr(part), 0), room == 8);
    // Takes the pair out of the way before the next round: the track becomes unrouted and the part
    // moves off by 500.
    ConnGetPtr(track)->corner[0].layer = 0;
    CompGetPtr(part)->x -= 500 * kMil;
  }
}

}  // namespace
