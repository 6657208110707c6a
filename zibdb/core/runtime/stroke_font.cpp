// Texts as strokes: the font of the boards, and where each stroke of a text lies.
//
// Drawing, plotting and the extents of texts all rest on TextGetSegments. A character is scaled
// at its own origin, put behind the one before it (or on its place along a circle), and at the
// end the whole text is mirrored, turned and moved to where it stands.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>
#include <span>
#include <string>
#include <vector>

#include "platform/files.h"
#include "platform/text.h"
#include "zibdb/base.h"
#include "zibdb/config.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/font_check.h"
#include "zibdb/font_file.h"
#include "zibdb/numbers.h"
#include "zibdb/scratch.h"
#include "zibdb/text_letters.h"

namespace {

// Twice this value is 0x7FFFFFFE, which still fits an int.
constexpr int kFar = 0x3FFFFFFF;  ///< nothing of a text is farther from its origin
constexpr int kHalfTurn = kFullTurn / 2;

// A run within StrokeFont::strokes. A character the file does not define keeps a count of 0 and
// draws nothing.
struct Glyph {
  int first = 0;
  int count = 0;
};

struct StrokeFont {
  int height = 0;  ///< 0 while no font is loaded
  Glyph glyph[kMostCharacters + 1];
  std::vector<FontStroke> strokes;

  std::span<const FontStroke> strokesOf(int character) const {
    return std::span(strokes).subspan(glyph[character].first, glyph[character].count);
  }
};
StrokeFont font;

// ---------------------------------------------------------------- the font file

struct BadFont {
  int code;
  std::string detail = {};
};

/// Takes a file apart from its start.
class Reader {
 public:
  explicit Reader(const std::string& content) : content_(content) {}

  /// The next record; a file that ends before it is refused with error `code`.
  template <class Record>
  Record next(int code) {
    Record record;
    // `place_` never passes the size, so this subtraction cannot wrap round.
    if (content_.size() - place_ < sizeof record) throw BadFont{code};
    std::memcpy(&record, &content_[place_], sizeof record);
    place_ += sizeof record;
    return record;
  }

 private:
  // Not a copy: the content has to outlive the reader.
  const std::string& content_;
  size_t place_ = 0;
};

FontHead readHead(Reader& reader) {
  const auto head = reader.next<FontHead>(21703);
  if (std::strncmp(head.title, kFontTitle, sizeof head.title) != 0) throw BadFont{21710};
  if (head.majorVersion != kFontMajorVersion) throw BadFont{21711};
  if (head.minorVersion != kFontMinorVersion) throw BadFont{21712};
  // Zero must not get through: `scaled` divides by the height, and 0 also means that no font is
  // loaded.
  if (head.height < 1 || head.height > 32000) throw BadFont{21715, std::to_string(head.height)};
  if (head.characterCount < 1 || head.characterCount > kMostCharacters)
    throw BadFont{21717, std::to_string(head.characterCount)};
  return head;
}

StrokeFont readFont(const char* path) {
  std::string content;
  if (!platform::readFile(path, content)) throw BadFont{21701, path};
  Reader reader(content);
  const FontHead head = readHead(reader);
  StrokeFont loaded;
  // The running total gives each character its place before any stroke is read, since all
  // character records come first. Counts of 3 and 5 give the runs {0, 3} and {3, 5}, and then 8
  // strokes follow.
  int strokes = 0;
  for (int i = 0; i < head.characterCount; ++i) {
    const auto character = reader.next<FontCharacter>(21723);
    if (character.code < 1 || character.code > kMostCharacters)
      throw BadFont{21725, std::to_string(character.code)};
    if (character.strokeCount < 0 || character.strokeCount > kMostStrokes)
      throw BadFont{21726, std::to_string(character.strokeCount)};
    loaded.glyph[character.code] = {strokes, character.strokeCount};
    strokes += character.strokeCount;
  }
  for (; strokes > 0; --strokes) loaded.strokes.push_back(reader.next<FontStroke>(21733));
  loaded.height = head.height;
  return loaded;
}

// ---------------------------------------------------------------- strokes of a text

int characterOf(char32_t letter) {
  // Unicode has two code points for micro and two for ohm; both of each pair lead to one
  // character. Any other letter above 0xFF becomes the box.
  constexpr char32_t kMicro = 0xB5, kGreekMu = 0x3BC, kOmega = 0x3A9, kOhm = 0x2126;
  if (letter == kGreekMu) return kMicro;
  if (letter == kOmega || letter == kOhm) return kOhmCharacter;
  return letter <= 0xFF ? int(letter) : kBoxCharacter;
}

int bounded(double value) { return std::clamp(truncated(value), -kFar, kFar); }

Point pointOn(const TextStroke& stroke, bool end) {
  return end ? Point{stroke.x2, stroke.y2} : Point{stroke.x1, stroke.y1};
}

/// Replaces both ends of each stroke by what `change` makes of them.
template <class Change>
void changePoints(std::span<TextStroke> strokes, Change change) {
  for (TextStroke& stroke : strokes) {
    const Point from = change(pointOn(stroke, false));
    const Point to = change(pointOn(stroke, true));
    stroke = {from.x, from.y, to.x, to.y};
  }
}

void turn(std::span<TextStroke> strokes, int angle) {
  if (normalisedAngle(angle) == 0) return;
  changePoints(strokes, [&](Point p) { return turned(p, angle); });
}

void move(std::span<TextStroke> strokes, int64_t dx, int64_t dy) {
  // dx and dy are 64 bits wide, so the sum is complete before `clamped` cuts it down.
  changePoints(strokes, [&](Point p) { return Point{clamped(p.x + dx), clamped(p.y + dy)}; });
}

// Starts inside out. A character without strokes keeps high below zero, which the Setter takes as
// the sign to advance by a blank.
struct Width {
  int low = kFar, high = -kFar;
};

Width widthOf(std::span<const TextStroke> strokes) {
  Width width;
  for (const TextStroke& stroke : strokes) {
    width.low = std::min({width.low, stroke.x1, stroke.x2});
    width.high = std::max({width.high, stroke.x1, stroke.x2});
  }
  return width;
}

/// Sets one text, character by character.
class Setter {
 public:
  Setter(const DbText& text, TextStrokes& out)
      : text_(text), out_(out), resolution_(activeDb ? int(activeDb->header.resolution) : 60) {}

  void straight() {
    int64_t pen = 0;
    // Letters that are turned one by one get twice the usual gap.
    const int64_t gap = int64_t{text_.strokeWidth} * (text_.charAngle == 0 ? 2 : 4);
    for (std::string_view rest = letters(); !rest.empty();) {
      const std::span strokes = append(characterOf(platform::takeLetter(rest)));
      turn(strokes, text_.charAngle);
      const Width width = widthOf(strokes);
      // Only what reaches left of the origin is pushed right. With strokes from -3 to 10 and a gap
      // of 4, the shift is 3, the right edge 13, and the pen advances by 17.
      const int shift = std::max(0, -width.low);
      move(strokes, pen + shift, 0);
      const int right = strokes.empty() ? 0 : width.high + shift;
      pen += (right > 0 ? right : blank()) + gap;
    }
    // Mirroring comes before the rotation; the other way round, the text would lean to the
    // opposite side.
    mirror();
    turn(all(), text_.rotation);
  }

  /// The text begins at the left of the circle and runs clockwise over its top.
  void onCircle() {
    const int radius = text_.radius;
    // With rotation 0 this is the half turn, the left end of the circle. The angle then falls with
    // each character.
    int angle = normalisedAngle(text_.rotation + kHalfTurn);
    for (std::string_view rest = letters(); !rest.empty();) {
      const std::span strokes = append(characterOf(platform::takeLetter(rest)));
      const int high = widthOf(strokes).high;
      const int64_t width = (high > 0 ? high : blank()) + int64_t{text_.strokeWidth} * 2;
      // Centres the character on its origin, so that it sits evenly about its point on the circle.
      move(strokes, -(width / 2), 0);
      // At the top the angle is a quarter turn and the character stands upright; at the left end
      // it is turned by a quarter.
      turn(strokes, angle - kQuarterTurn);
      const double radians = angle * std::numbers::pi / kHalfTurn;
      move(strokes, truncated(radius * std::cos(radians)), truncated(radius * std::sin(radians)));
      // The advance as an angle at the centre: a width equal to the radius gives an eighth of the
      // full turn. Adding 0.5 rounds to the nearest unit.
      const double step = std::atan2(double(width), radius) / std::numbers::pi * kHalfTurn;
      angle = normalisedAngle(angle - truncated(step + 0.5));
    }
    // No turn follows here as it does in `straight`, because the rotation is already in the
    // starting angle.
    mirror();
  }

 private:
  // The text may fill its array with no terminator, hence the bounded length.
  std::string_view letters() const { return {text_.text, strnlen(text_.text, sizeof text_.text)}; }

  std::span<TextStroke> all() { return {out_.stroke, size_t(out_.count)}; }

  double scaled(double units) const {
    // The resolution cancels out except for rounding. At text height 100 and font height 50, 10
    // units become 20.
    return units * text_.height / (double(font.height) * resolution_) * resolution_;
  }

  // Three quarters of the text's height: 75 for a height of 100.
  int blank() const { return bounded(scaled(font.height) * 3.0 / 4.0); }

  int across(int units) const {
    // The percentage stretches x only. The product is made in 64 bits, as it can exceed an int
    // before the division.
    return bounded(int64_t{bounded(scaled(units))} * text_.widthPercent / 100);
  }

  /// The strokes of a character at the text's origin. What does not fit any more is left out.
  std::span<TextStroke> append(int character) {
    const size_t first = out_.count;
    for (const FontStroke& stroke : font.strokesOf(character)) {
      if (out_.count == kMaxTextStrokes) break;
      out_.stroke[out_.count++] = {across(stroke.x1), bounded(scaled(stroke.y1)), across(stroke.x2),
                                   bounded(scaled(stroke.y2))};
    }
    // The span looks into `out_` itself, so turning and moving it changes the result in place.
    return all().subspan(first);
  }

  void mirror() {
    // Negates x about the text's own origin, so it has to happen before TextGetSegments moves the
    // text to its place.
    if (text_.flags & kTextMirrored) changePoints(all(), [](Point p) { return Point{-p.x, p.y}; });
  }

  const DbText& text_;
  TextStrokes& out_;
  const int resolution_;
};

void setExtents(DbText& text, std::span<const TextStroke> strokes) {
  if (strokes.empty()) {
    text.xMin = text.xMax = text.x;
    text.yMin = text.yMax = text.y;
    return;
  }
  text.xMin = text.yMin = INT_MAX;
  text.xMax = text.yMax = INT_MIN;
  for (const TextStroke& stroke : strokes) {
    text.xMin = std::min({text.xMin, stroke.x1, stroke.x2});
    text.yMin = std::min({text.yMin, stroke.y1, stroke.y2});
    text.xMax = std::max({text.xMax, stroke.x1, stroke.x2});
    text.yMax = std::max({text.yMax, stroke.y1, stroke.y2});
  }
}

}  // namespace

int FontInit(const char* path) {
  try {
    // readFont builds a separate font, so the current one is replaced only after the whole file
    // has been read.
    font = readFont(path);
  } catch (const BadFont& fault) {
    UFatalError(fault.code, fault.detail.c_str());
  }
  return 1;
}

bool isSoundFont(const char* path) {
  try {
    readFont(path);
  } catch (const BadFont&) {
    return false;
  }
  return true;
}

int loadSuiteFont() {
  char path[kPathSize];
  if (!SwFindFile("vantry.fnt", path)) return 0;
  // Checked beforehand because FontInit reports a bad file through UFatalError, which would leave
  // no chance to turn to the installation's own font.
  if (isSoundFont(path)) return FontInit(path);
  LogStrStr("The stroke font is damaged: ", path);
  return FontInit((platform::installationFolder() + "/vantry.fnt").c_str());
}

// Height 0 makes TextGetSegments return no strokes until a font is loaded again.
void FontReset() { font = {}; }

void TextGetSegments(DbText* text, TextStrokes* out) {
  out->count = 0;
  // Without a font the text's extents stay as they were.
  if (font.height == 0) return;
  Setter setter(*text, *out);
  text->radius == 0 ? setter.straight() : setter.onCircle();
  const std::span strokes(out->stroke, size_t(out->count));
  move(strokes, text->x, text->y);
  // Measured after the move, so the extents are in the same coordinates as text->x and text->y.
  setExtents(*text, strokes);
}

// The strokes are thrown away; what counts is that TextGetSegments writes the extents into `text`.
void TextCalcMinMax(DbText* text) {
  const ScratchStrokes strokes;
  TextGetSegments(text, strokes.get());
}

// Gives each such letter once, in the order of first appearance. Only the mapping decides, not the
// loaded font: a letter up to 0xFF counts as drawn even if the font has no strokes for it.
std::string lettersWithoutStrokes(std::string_view text) {
  std::string found;
  while (!text.empty()) {
    const std::string_view before = text;
    const bool isDrawn = characterOf(platform::takeLetter(text)) != kBoxCharacter;
    const std::string_view letter = before.substr(0, before.size() - text.size());
    if (!isDrawn && found.find(letter) == found.npos) found += letter;
  }
  return found;
}

// The strokes come in the font's own units, without scaling, and replace what `out` held.
void GetRawCharSegs(int character, TextStrokes* out) {
  if (character < 1 || character > kMostCharacters) ComErrInt(21776, character);
  out->count = 0;
  for (const FontStroke& stroke : font.strokesOf(character))
    out->stroke[out->count++] = {stroke.x1, stroke.y1, stroke.x2, stroke.y2};
}
