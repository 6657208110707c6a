/*
 * Makes footprints in the database, one from each line of a text source. A line is read into a
 * description of the part, from which the places of the pins are worked out, then the pads with
 * their padstacks, and last the drawing on the assembly and silkscreen layers. All places are
 * relative to the middle of the footprint, with y growing upwards. The footprint is stored before
 * it is drawn, because its outlines and texts are records of their own that carry its number as
 * their owner.
 */
#include <algorithm>
#include <cstdio>
#include <memory>
#include <vector>

#include "source.h"
#include "starter.h"
#include "zibdb.h"

namespace {

constexpr int kLineWidth = 8 * kUnitsPerMil, kTextHeight = 40 * kUnitsPerMil;
constexpr int kMarkSize = 12 * kUnitsPerMil, kSilkGap = 10 * kUnitsPerMil;
constexpr int kNameGap = 14 * kUnitsPerMil;

struct Size {
  int x, y;
};

// One line of the source, its words in the order of these fields. Only pitch and span stay in
// millimetres; the other lengths are already in units of the database. A hole of 0 means pads on
// the surface.
struct Shape {
  std::string family, name;
  int pins;
  double pitch, span;  ///< millimetres
  Size pad;
  int hole;
  Size body;
  int height;        ///< over the board
  std::string mark;  ///< at pin 1: "marked" or "plus"
};

struct Pin {
  Point at;
  bool upright;  ///< its pad is turned by a quarter
};

Size size(Line& line) {
  const std::string text = line.word();
  double x, y;
  if (std::sscanf(text.c_str(), "%lfx%lf", &x, &y) != 2) line.fail("'" + text + "' is no size");
  return {millimetres(x), millimetres(y)};
}

// The order of these statements is the order of the words on the line; only the mark at the end
// may be missing.
Shape shapeOf(Line& line) {
  Shape s;
  s.family = line.word();
  s.name = line.word();
  s.pins = int(line.number());
  s.pitch = line.number();
  s.span = line.number();
  s.pad = size(line);
  s.hole = millimetres(line.number());
  s.body = size(line);
  s.height = millimetres(line.number());
  if (!line.done()) s.mark = line.word();
  return s;
}

/// Pin `i` of `count` in a row that is centred on 0.
int along(int i, int count, double pitch) { return millimetres((2 * i - (count - 1)) * pitch / 2); }

// The order in the result is the numbering: the first entry becomes pin 1.
std::vector<Pin> pinsOf(const Shape& s, const Line& line) {
  std::vector<Pin> pins;
  const int half = millimetres(s.span / 2);
  if (s.family == "two") {
    const int n = s.pins / 2;
    // Down the left side, then up the right one. With 8 pins at a pitch of 1 mm, pin 1 lies at y =
    // 1.5 mm on the left, pin 4 at -1.5, pin 5 opposite it at -1.5 and pin 8 at 1.5.
    for (int i = 0; i < n; i++) pins.push_back({{-half, -along(i, n, s.pitch)}, false});
    for (int i = 0; i < n; i++) pins.push_back({{half, along(i, n, s.pitch)}, false});
  } else if (s.family == "four") {
    const int n = s.pins / 4;
    // Counter-clockwise from the top of the left side: down, along the bottom to the right, up,
    // and back along the top. The pads at the bottom and top are upright.
    for (int i = 0; i < n; i++) pins.push_back({{-half, -along(i, n, s.pitch)}, false});
    for (int i = 0; i < n; i++) pins.push_back({{along(i, n, s.pitch), -half}, true});
    for (int i = 0; i < n; i++) pins.push_back({{half, along(i, n, s.pitch)}, false});
    for (int i = 0; i < n; i++) pins.push_back({{-along(i, n, s.pitch), half}, true});
  } else if (s.family == "row") {
    for (int i = 0; i < s.pins; i++) pins.push_back({{along(i, s.pins, s.pitch), 0}, false});
  } else if (s.family == "rows") {
    // Numbered in zigzag: pin 1 below, pin 2 above it, pin 3 below in the next column.
    for (int i = 0; i < s.pins; i++)
      pins.push_back({{along(i / 2, s.pins / 2, s.pitch), i % 2 ? half : -half}, false});
  } else {
    line.fail("'" + s.family + "' is no arrangement of pins");
  }
  return pins;
}

// The name tells the form and the size in whole mils, while padstack() gets the exact lengths. A
// pad of 60 by 60 mils with a hole of 35 is Q60X60H35 at pin 1 and R60X60H35 at the others.
int padstackFor(const Shape& s, const Pin& pin, bool first) {
  const Size pad = pin.upright ? Size{s.pad.y, s.pad.x} : s.pad;
  const auto inMils = [](int length) { return std::to_string((length + 30) / kUnitsPerMil); };
  // With holes, the square pad shows which pin is the first; a part with a single pin needs no
  // such sign.
  const bool square = s.hole == 0 || (first && s.pins > 1);
  std::string name = (s.hole == 0 ? "S" : square ? "Q" : "R") + inMils(pad.x) + "X" + inMils(pad.y);
  if (s.hole != 0) name += "H" + inMils(s.hole);
  return padstack(name, pad.x, pad.y, s.hole, square);
}

// Draws a line through the corners as given. Whoever wants it closed repeats the first corner at
// the end.
void draw(int footprint, int layer, int kind, int width, std::initializer_list<Point> corners) {
  const auto record = std::make_unique<DbObs>();
  DbDefault(kKindObstacle, record.get(), 1);
  record->name = -1;
  record->owner = int16_t(footprint);
  record->layer = uint8_t(layer);
  record->kind = uint8_t(kind);
  record->width = width;
  for (const Point corner : corners) {
    DbCrn& c = record->corner[record->cornerCount++];
    c.x = corner.x;
    c.y = corner.y;
  }
  ObsPut(ObsCreate(), record.get());
}

void rectangle(int footprint, int layer, int kind, int width, Size half) {
  const auto [x, y] = half;
  draw(footprint, layer, kind, width, {{-x, -y}, {x, -y}, {x, y}, {-x, y}, {-x, -y}});
}

/// Around what is round, so that it fits into a board's cut corner.
void octagon(int footprint, int layer, int kind, int width, Size half) {
  // 0.414 is about the root of 2 less 1, which makes all eight sides equally long: for r = 1000
  // each measures about 828. Only half.x counts; the parameters match those of rectangle() so that
  // drawPart() can choose between the two.
  const int r = half.x, s = r * 414 / 1000;
  draw(footprint, layer, kind, width,
       {{-s, -r}, {s, -r}, {r, -s}, {r, s}, {s, r}, {-s, r}, {-r, s}, {-r, -s}, {-s, -r}});
}

// Sets no wording, only the type that tells whether this is the reference or the value.
void label(int footprint, int layer, int type, int y) {
  DbText text;
  DbDefault(kKindText, &text, 1);
  text.name = -1;
  text.owner = int16_t(footprint);
  text.layer = uint8_t(layer);
  text.type = uint8_t(type);
  text.height = kTextHeight;
  text.strokeWidth = kLineWidth * 3 / 4;
  text.x = -kTextHeight;
  text.y = y;
  TextPut(TextCreate(), &text);
}

/// The body as far as no pad lies under its line, a mark at pin 1, and the name above.
void drawPart(int id, const Shape& s, const std::vector<Pin>& pins) {
  // How far the pads reach from the middle in each direction. One number serves both sides because
  // the pins lie symmetrically.
  Size pads = {0, 0};
  for (const Pin& pin : pins) {
    const Size half = pin.upright ? Size{s.pad.y / 2, s.pad.x / 2} : Size{s.pad.x / 2, s.pad.y / 2};
    pads.x = std::max(pads.x, std::abs(pin.at.x) + half.x);
    pads.y = std::max(pads.y, std::abs(pin.at.y) + half.y);
  }
  const Size body = {s.body.x / 2, s.body.y / 2};
  const Size outside = {std::max(body.x, pads.x) + kSilkGap, std::max(body.y, pads.y) + kSilkGap};
  const auto outline = s.pins == 1 ? octagon : rectangle;
  outline(id, kAssemblyTop, kObsComponentOutline, kLineWidth / 2, body);
  // For this kind the width carries the height of the part, not the thickness of a line.
  outline(id, kAssemblyTop, kObsPlacementOutline, s.height, outside);
  if (s.pins == 1) return;  // a hole needs no name

  const int x = outside.x, y = outside.y, c = kTextHeight;
  const auto silk = [&](std::initializer_list<Point> corners) {
    draw(id, kSilkTop, kObsComponentOutline, kLineWidth, corners);
  };
  if (s.family == "four") {
    // Only the four corners, each as an angle with arms of length c, since pads lie along all the
    // sides.
    for (const int i : {-1, 1})
      for (const int j : {-1, 1})
        silk({{i * x, j * (y - c)}, {i * x, j * y}, {i * (x - c), j * y}});
  } else if (s.mark == "marked") {
    // In a part of the family "two" with two pins, pins[1] is the right one. The line runs round
    // the left side and ends level with it above and below, so the closed side shows pin 1.
    const int open = pins[1].at.x;  // no outline beside it closes it
    silk({{open, y}, {-x, y}, {-x, -y}, {open, -y}});
  } else if (s.mark == "plus") {  // the can is round, and no other part hides what is at its corner
    // The upper left corner is cut off by 66 mils, and the cross stands in the free corner. Its
    // middle is 18 mils from both sides; 18 + 18 is less than 66, so it lies outside the slanting
    // line, and so do its arms of 10.
    constexpr int cut = 66 * kUnitsPerMil, aside = 18 * kUnitsPerMil, arm = 10 * kUnitsPerMil;
    const Point cross = {-x + aside, y - aside};
    silk({{-x, y - cut}, {-x + cut, y}, {x, y}, {x, -y}, {-x, -y}, {-x, y - cut}});
    silk({{cross.x - arm, cross.y}, {cross.x + arm, cross.y}});
    silk({{cross.x, cross.y - arm}, {cross.x, cross.y + arm}});
  } else if (s.family != "two") {
    // The pins of the other families lie in rows inside, so a closed line round pads and body
    // touches none.
    rectangle(id, kSilkTop, kObsComponentOutline, kLineWidth, outside);
  } else if (s.pins > 2 && body.x < millimetres(s.span / 2) - s.pad.x / 2 - kSilkGap) {
    rectangle(id, kSilkTop, kObsComponentOutline, kLineWidth, body);
  } else {
    silk({{-x, y}, {x, y}});
    silk({{-x, -y}, {x, -y}});
  }
  // A dash beside pin 1, from 12 to 24 mils outside the outline.
  if (s.pins > 2) silk({{-x - kMarkSize, pins[0].at.y}, {-x - 2 * kMarkSize, pins[0].at.y}});
  label(id, kSilkTop, kTextReference, y + kNameGap);
  // Half a text's height below the middle, so that the value stands centred on the body.
  label(id, kAssemblyTop, kTextValue, -kTextHeight / 2);
}

}  // namespace

void makeFootprints(const std::string& source) {
  const auto record = std::make_unique<DbSym>();
  for (Line& line : readSource(source)) {
    const Shape shape = shapeOf(line);
    const std::vector<Pin> pins = pinsOf(shape, line);
    // The one record serves all footprints, so it must be reset for each; the pads are counted up
    // from what it holds.
    DbDefault(kKindFootprint, record.get(), 1);
    record->name = NameCreate(shape.name.c_str());
    if (shape.hole == 0) record->flags = kFootprintSmd;
    for (const Pin& pin : pins) {
      // Counts before it writes, so the pads begin at index 1 and the index is the number of the
      // pin.
      const int n = ++record->padCount;
      record->pad[n].x = pin.at.x;
      record->pad[n].y = pin.at.y;
      record->pad[n].padstack = int16_t(padstackFor(shape, pin, n == 1));
    }
    const int id = SymCreate();
    SymPut(id, record.get());
    drawPart(id, shape, pins);
  }
}
