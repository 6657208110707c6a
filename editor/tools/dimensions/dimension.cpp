/*
 * Turns one or two points into the lines and the text of a dimension and puts them into the open
 * edit as new, picked records. The text is made and measured first, because the lines leave a gap
 * for it or stand beside it. Shapes are laid out in a frame of their own, with the dimension along
 * x, then turned to their place and converted to the frame of the component being drawn. Sizes and
 * styles come from the preferences at each build, so a change in the properties dialog shows in
 * the next one. The open edit has to be there before a build.
 */
#include "editor/tools/dimensions/dimension.h"

#include <cstring>

#include "editor/dialogs/forms/form.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/settings/settings_section.h"
#include "editor/tools/common/new_corner.h"
#include "editor/tools/common/session.h"
#include "messages/tools.h"

using namespace tools;

namespace {

using namespace texts::dimension;

constexpr int kHalfTurn = kFullTurn / 2;
constexpr int kNew = int{kAltCreated} | kAltPicked;

/// What a person has typed stays as it is.
int lengthOf(double inches, double atFirst) {
  // The exact comparison tells an untouched default from a chosen length: only the default goes
  // through usualLength.
  return inches == atFirst ? usualLength(inches) : lengthOfInches(inches);
}
int lineWidth() { return lengthOf(prefs.lineWidthDimension, kDimensionLine); }
int textHeight() { return lengthOf(prefs.textHeightDimension, kDimensionText); }

// Made in two steps: the constructor fills in and measures the text, so that the caller can work
// out the place from width and height, and put then gives it name, owner and position.
struct Label {
  explicit Label(int value) {
    constexpr const char* kUnits[] = {"", "m", "in", "cm", "mm", "u"};
    std::string words = UiUnitsFromBase(value);
    // Leading blanks would count in the measured width and push the text off centre.
    words.erase(0, words.find_first_not_of(' '));
    const size_t unit = boardHeader().displayUnit;
    // The display unit is an index into kUnits; a unit beyond the table adds nothing.
    if (prefs.includeUnitsDimension && unit < std::size(kUnits)) words += kUnits[unit];
    DbDefault(kKindText, &text, boardHeader().textCount + 1);
    std::strncpy(text.text, words.c_str(), sizeof text.text - 1);
    text.height = textHeight(), text.strokeWidth = lineWidth();
    text.layer = uint8_t(Ui->layer);
    text.flags |= kTextWithComponent | kTextDimension;
    TextCalcMinMax(&text);
    width = text.xMax - text.xMin, height = text.yMax - text.yMin;
  }

  void put(const std::string& name, Point at, int rotation) {
    text.name = NameCreate(name.c_str());
    text.owner = drawingOwner();
    // The place arrives in board coordinates, but the record is kept in the frame of the component
    // being drawn.
    at = toFrame(at, drawingComponent());
    text.x = at.x, text.y = at.y;
    text.rotation = int16_t(normalisedAngle(rotation));
    // Measured again, because the extents from the constructor belong to the text before it was
    // moved and turned.
    TextCalcMinMax(&text);
    putInEdit(kKindText, boardHeader().textCount + 1, &text, kNew);
  }

  DbText text;
  int width, height;
};

/// Corners in the dimension's own frame.
void putLine(const std::string& name, const std::vector<Point>& corners, Point origin, int angle) {
  constexpr size_t kClosedArrow = 4;
  const ScratchObs line;
  const int id = newRecordId(kKindObstacle);
  DbDefault(kKindObstacle, line.get(), id);
  line->name = NameCreate(name.c_str());
  line->layer = uint8_t(Ui->layer);
  line->width = lineWidth();
  // The number of corners decides the kind: four are a closed arrow and become a filled area,
  // while an open arrow with three or a line with two becomes a track. Another shape with four
  // corners would be filled too.
  line->kind = corners.size() == kClosedArrow ? kObsCopperArea : kObsTrack;
  line->flags |= kObsDimension;
  for (const Point p : corners) line->corner[line->cornerCount++] = newCorner(p);
  line->owner = drawingOwner();
  // Turning to the origin comes before toFrame, since the origin is given in board coordinates.
  ObsRotate(line.get(), origin.x, origin.y, angle);
  toFrame(*line, drawingComponent());
  putInEdit(kKindObstacle, id, line.get(), kNew);
}

// ---------------------------------------------------------------- settings

int typedLayer(const dialogs::Form& form) {
  const std::string text = form.text(kLayerBox);
  // An empty box or a dash keeps the current layer.
  if (text.empty() || text == "-") return Ui->layer;
  const bool isNumber = text.find_first_not_of("0123456789") == std::string::npos;
  const int named = isNumber ? 0 : LevFind(text.c_str());
  // Digits are read as a layer number, anything else as a name. "12" gives 12, while "123" gives
  // -1 and is refused; the limit of two digits also keeps std::stoi from overflowing.
  const int layer = isNumber && text.size() < 3 ? std::stoi(text) : named != 0 ? named : -1;
  if (layer < 0 || layer > boardHeader().layerCount) dialogs::refuse(kLayerBox, kNoSuchLayer);
  return layer;
}

void takeSettings(const dialogs::Form& form) {
  // All fields are read and checked before the first setting is stored, so a refusal comes while
  // the preferences are still as they were.
  const int layer = typedLayer(form),
            width = form.size(kWidthField, kBadWidth).value_or(lineWidth()),
            height = form.size(kHeightField, kBadHeight).value_or(textHeight());
  if (height == 0 && form.isTouched(kHeightField)) dialogs::refuse(kHeightField, kBadHeight);
  WinSetLayer(layer);
  prefs.absoluteDimension = form.isChecked(kAbsolute);
  prefs.openArrowDimension = form.isChecked(kOpenArrow);
  prefs.includeUnitsDimension = form.isChecked(kWithUnits);
  // The form works in base units and the preferences in inches, which is what lengthOf expects.
  prefs.lineWidthDimension = width * boardHeader().baseUnitInches;
  prefs.textHeightDimension = height * boardHeader().baseUnitInches;
}

}  // namespace

std::string dimFreeName() {
  // Counts up from the clock until a number is free. Testing the names with A is enough, because
  // both sorts of dimension have a member of that name.
  for (long number = UGetTicks();; ++number) {
    const std::string name = std::to_string(number);
    if (!NameFind((name + "_REL_A").c_str()) && !NameFind((name + "_ABS_A").c_str())) return name;
  }
}

void dimBuildRelative(const std::string& name, Point start, Point end, int angle) {
  // About three quarters of the text height, in whole numbers from left to right: 75 gives 37,
  // then 111, then 55.
  const int length = distance(start, end), s = textHeight() / 2 * 3 / 2;
  Label label(length);
  const int gap = label.width + 2 * s;
  // A text that would stand on its head is turned by half and starts from the other side of the
  // middle. With length 1000 and width 200 it starts at 600 and runs back to 400, instead of from
  // 400 to 600.
  const bool pointsLeft = angle > kQuarterTurn && angle < 3 * kQuarterTurn;
  const Point at = pointsLeft ? Point{length / 2 + label.width / 2, label.height}
                              : Point{length / 2 - label.width / 2, -label.height};
  label.put(name + "_REL_A", moved(start, turned(at, angle)), angle + (pointsLeft ? kHalfTurn : 0));
  // The start gets A, B and C for arrow, line and extension, the end D, E and F. endsOfHeld in the
  // tool finds the arrows by A and D, so this order must stay.
  char letter = 'A';
  for (const auto& [x, inwards] : {std::pair{0, 1}, std::pair{length, -1}}) {
    // The tip is the middle corner, and endsOfHeld reads it as corner[1]. With s = 55 the barbs at
    // the start lie at (55, 18) and (55, -18).
    std::vector<Point> arrow{
        {x + inwards * s, inwards * (s / 3)}, {x, 0}, {x + inwards * s, -inwards * (s / 3)}};
    // Repeating the first corner makes four, by which putLine knows a closed arrow.
    if (!prefs.openArrowDimension) arrow.push_back(arrow.front());
    // Each line stops half a gap before the middle: with length 1000 and gap 300 they run from 0
    // to 350 and from 1000 to 650. When the gap is wider than the length they point outwards;
    // length 200 ends the first at -50.
    const std::vector<Point> line{{x, 0}, {length / 2 - inwards * (gap / 2), 0}},
        extension{{x, 2 * s}, {x, -2 * s}};
    for (const auto& corners : {arrow, line, extension})
      putLine(name + "_REL_" + letter++, corners, start, angle);
  }
}

void dimBuildAbsolute(const std::string& name, Point at, Zone zone) {
  const int h = textHeight();
  const int angle = kQuarterTurn * (zone == kLeft    ? 0
                                    : zone == kBelow ? 1
                                    : zone == kRight ? 2
                                                     : 3);
  // Beside the board the distance from the datum is measured in y, above and below it in x.
  Label label(zone == kLeft || zone == kRight ? at.y - boardHeader().datumY
                                              : at.x - boardHeader().datumX);
  const bool readsInwards = zone == kLeft || zone == kBelow;
  // Both cases leave half a text height between the text and the end of the tick. With h = 100 and
  // width 300 the text covers -450 to -150 and the tick ends at -100; only the end from which it
  // is read differs.
  const Point own = readsInwards ? Point{-h - label.width - h / 2, -label.height / 2}
                                 : Point{-h / 2 - h, label.height / 2};
  label.put(name + "_ABS_A", moved(at, turned(own, angle)), angle + (readsInwards ? 0 : kHalfTurn));
  putLine(name + "_ABS_A", {{-h, 0}, {h, 0}}, at, angle);
}

void dimSaveModes() {
  // Derived from its opposite here, so code that changes the mode sets only absoluteDimension and
  // then calls this.
  prefs.relativeDimension = !prefs.absoluteDimension;
  savePreference("SNAPTO_GRIDLESS_DIMENSION", prefs.snapToGridlessDimension);
  savePreference("SNAPTO_GRID_DIMENSION", prefs.snapToGridDimension);
  savePreference("SNAPTO_BRDOUT_DIMENSION", prefs.snapToBrdoutDimension);
  savePreference("SNAPTO_PAD_DIMENSION", prefs.snapToPadDimension);
  savePreference("RELATIVE_DIMENSION", prefs.relativeDimension);
  savePreference("ABSOLUTE_DIMENSION", prefs.absoluteDimension);
}

bool dimPropertiesDialog() {
  constexpr int kWidth = 12;
  dialogs::Form form(kTitle);
  const auto choice = [&form](int group, int first, int second, bool isFirst) {
    form.group(group, [&] {
      form.radio(first, isFirst);
      form.radio(second, !isFirst, 1, ud::kSameRow);
    });
  };
  choice(kModeGroup, kRelative, kAbsolute, !prefs.absoluteDimension);
  choice(kArrowGroup, kOpenArrow, kClosedArrow, prefs.openArrowDimension);
  form.box(kWithUnits, prefs.includeUnitsDimension);
  form.lengthEdit(kWidthField, lineWidth(), 1, ud::kNewRow, kWidth);
  form.lengthEdit(kHeightField, textHeight(), 1, ud::kNewRow, kWidth);
  form.combo(kLayerBox, ud::kDropDown | dialogs::Form::kLabelAbove, kWidth,
             Ui->layer != 0 ? NameStr(LevGetPtr(Ui->layer)->name) : "");
  form.addLayers(kLayerBox);
  // takeSettings has filled the preferences when run succeeds; what follows only stores them.
  // After a cancel nothing is written.
  if (!form.run([&] { takeSettings(form); })) return false;
  dimSaveModes();
  savePreference("OPEN_ARROW_DIMENSION", prefs.openArrowDimension);
  savePreference("INCLUDE_UNITS_DIMENSION", prefs.includeUnitsDimension);
  writeSetting("PREFERENCES", "LINE_WIDTH_DIMENSION", prefs.lineWidthDimension);
  writeSetting("PREFERENCES", "TEXT_HEIGHT_DIMENSION", prefs.textHeightDimension);
  return true;
}
