// Makes the stroke font file from its source: compile_font OUTPUT SOURCE. The source tells its
// form.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <fstream>
#include <iostream>
#include <iterator>
#include <map>
#include <numbers>
#include <sstream>
#include <stdexcept>
#include <string>
#include <vector>

#include "zibdb/font_file.h"

namespace {

constexpr double kCapital = 10;  ///< height of a capital in the source
constexpr int kUnits = 100;      ///< font units for each unit of the source
/// Room before every character. The next one follows the largest x at a distance that only depends
/// on the pen's width, and a character that does not reach right of 0 counts as a blank.
constexpr double kLeftMargin = 1.4;
// A dot is therefore a square of 0.6 drawn with four lines.
constexpr double kDot = 0.3;  ///< half the side of a dot

struct Point {
  double x = 0, y = 0;
};
Point operator+(Point a, Point b) { return {a.x + b.x, a.y + b.y}; }
Point operator-(Point a, Point b) { return {a.x - b.x, a.y - b.y}; }
Point operator*(Point a, double factor) { return {a.x * factor, a.y * factor}; }

struct Line {
  Point from, to;
};
using Glyph = std::vector<Line>;
using Glyphs = std::map<std::string, Glyph>;

// The whole word has to be "x,y": the check for the end of the text refuses "3,4z".
Point pointOf(const std::string& text) {
  std::istringstream in(text);
  Point point;
  char comma = 0;
  if (!(in >> point.x >> comma >> point.y) || comma != ',' || in.peek() != EOF)
    throw std::runtime_error("'" + text + "' is no point");
  return point;
}

double length(Point p) { return std::hypot(p.x, p.y); }

/// A quarter of an ellipse from `from` to `to`, touching there the lines to `corner`. Small ones
/// get along with fewer lines.
void addQuarter(Glyph& glyph, Point from, Point corner, Point to) {
  // The corner mirrored at the middle between both ends: from 0,5 by corner 0,10 to 5,10 the
  // centre is 5,5. With a radius of 5 that makes four lines, each over 22.5 degrees.
  const Point centre = from + to - corner;
  const double radius = std::max(length(from - centre), length(to - centre));
  const int lines = radius < 1.2 ? 2 : radius < 2.8 ? 3 : 4;
  Point last = from;
  for (int i = 1; i <= lines; ++i) {
    // The last line ends at `to` itself instead of a computed point, so that the next stroke joins
    // it without a rounding error.
    const double angle = i * std::numbers::pi / 2 / lines;
    const Point next =
        i == lines ? to
                   : centre + (from - centre) * std::cos(angle) + (to - centre) * std::sin(angle);
    glyph.push_back({last, next});
    last = next;
  }
}

void addDot(Glyph& glyph, Point at) {
  const Point corners[] = {{-kDot, -kDot}, {kDot, -kDot}, {kDot, kDot}, {-kDot, kDot}};
  // The remainder leads from the fourth corner back to the first and closes the square.
  for (int i = 0; i < 4; ++i) glyph.push_back({at + corners[i], at + corners[(i + 1) % 4]});
}

// Points are joined by lines until ";" lifts the pen. "~" gives the corner of a curve that runs
// from the last point to the next one, so "0,5 ~0,10 5,10" is one quarter. "*" sets a dot.
Glyph drawn(const std::vector<std::string>& words) {
  Glyph glyph;
  bool penDown = false;
  bool rounding = false;
  Point last, corner;
  for (const std::string& word : words) {
    if (word == ";") {
      penDown = false;
    } else if (word[0] == '*') {
      // A dot neither moves nor lifts the pen, so a stroke can go on after it.
      addDot(glyph, pointOf(word.substr(1)));
    } else if (word[0] == '~') {
      corner = pointOf(word.substr(1));
      rounding = true;
    } else {
      const Point next = pointOf(word);
      if (rounding)
        addQuarter(glyph, last, corner, next);
      else if (penDown)
        glyph.push_back({last, next});
      last = next;
      penDown = true;
      rounding = false;
    }
  }
  return glyph;
}

// Starts inside out, so that the first point sets all four limits. A glyph without lines stays
// that way, with its low above its high.
struct Extent {
  Point low{1e9, 1e9}, high{-1e9, -1e9};
};

Extent extentOf(const Glyph& glyph) {
  Extent extent;
  for (const Line& line : glyph)
    for (const Point p : {line.from, line.to}) {
      extent.low = {std::min(extent.low.x, p.x), std::min(extent.low.y, p.y)};
      extent.high = {std::max(extent.high.x, p.x), std::max(extent.high.y, p.y)};
    }
  return extent;
}

// Unlike operator[], this does not quietly add an empty glyph for a misspelt name.
const Glyph& find(const Glyphs& glyphs, const std::string& name) {
  const auto entry = glyphs.find(name);
  if (entry == glyphs.end()) throw std::runtime_error("there is no '" + name + "'");
  return entry->second;
}

// Scales about the origin of the source first, then shifts; the offset itself is not scaled.
void add(Glyph& glyph, const Glyph& part, double scale, Point offset) {
  for (const Line& line : part)
    glyph.push_back({line.from * scale + offset, line.to * scale + offset});
}

/// "A + grave"
Glyph accented(const Glyphs& glyphs, const std::string& letter, const std::string& mark) {
  constexpr double kCapitalRise = 3;
  Glyph glyph = find(glyphs, letter);
  const Glyph& sign = find(glyphs, mark);
  // Measured before the mark is added, which would widen it.
  const Extent extent = extentOf(glyph);
  // Marks are drawn around x = 0 and at the height for small letters. One that reaches above y = 1
  // is raised by 3 over letters higher than 8; one below the letter stays where it is. A capital
  // from x = 0 to 6 gets its grave at an offset of 3,3.
  const bool above = extentOf(sign).high.y > 1;
  const double rise = above && extent.high.y > 8 ? kCapitalRise : 0;
  add(glyph, sign, 1, {(extent.low.x + extent.high.x) / 2, rise});
  return glyph;
}

/// "1*0.5@0,5 fraction"
Glyph assembled(const Glyphs& glyphs, const std::vector<std::string>& parts) {
  Glyph glyph;
  for (const std::string& part : parts) {
    const size_t at = part.find('@');
    const size_t star = part.find('*');
    // npos is the largest size, so the name ends at whichever sign comes first, or with the word.
    // "1*0.5@0,5" gives the name "1".
    const std::string name = part.substr(0, std::min(at, star));
    // stod stops at the '@', so "0.5@0,5" gives 0.5; the offset is read separately.
    const double scale = star == std::string::npos ? 1 : std::stod(part.substr(star + 1));
    add(glyph, find(glyphs, name), scale,
        at == std::string::npos ? Point{} : pointOf(part.substr(at + 1)));
  }
  return glyph;
}

using Definition = std::vector<std::string>;  ///< the words after the name

/// All that the source defines. Parts may stand after what uses them.
Glyphs readGlyphs(const std::string& name) {
  std::ifstream file(name);
  if (!file) throw std::runtime_error("cannot be read");
  std::map<std::string, Definition> definitions;
  std::string line;
  while (std::getline(file, line)) {
    std::istringstream words(line);
    std::string key;
    // "//" begins a comment only as a word of its own, which leaves "/" free to be a character.
    if (!(words >> key) || key == "//") continue;
    Definition definition{std::istream_iterator<std::string>(words), {}};
    // try_emplace keeps the first entry and reports the second, where operator[] would replace it
    // silently.
    if (!definitions.try_emplace(key, definition).second)
      throw std::runtime_error("'" + key + "' is there twice");
  }
  Glyphs glyphs;
  const auto isAssembled = [](const Definition& d) { return !d.empty() && d[0] == "="; };
  for (const auto& [key, definition] : definitions)
    if (!isAssembled(definition)) glyphs[key] = drawn(definition);
  // Drawn glyphs are all there by now. Assembled ones follow in the byte order of their names, so
  // one can use another assembled glyph only if that name sorts before its own; otherwise find()
  // throws.
  for (const auto& [key, definition] : definitions) {
    if (!isAssembled(definition)) continue;
    const Definition parts(definition.begin() + 1, definition.end());
    // Exactly three words with "+" in the middle mean a letter and its mark; anything else is a
    // list of parts.
    glyphs[key] = parts.size() == 3 && parts[1] == "+" ? accented(glyphs, parts[0], parts[2])
                                                       : assembled(glyphs, parts);
  }
  return glyphs;
}

/// The name of a character in the source, which is UTF-8.
std::string nameOf(int code) {
  if (code < 0x80) return std::string(1, static_cast<char>(code));
  // Two bytes are enough up to 0x7FF, and the callers stop at 0xFF: 0xE9 becomes C3 A9.
  return {static_cast<char>(0xC0 | code >> 6), static_cast<char>(0x80 | (code & 0x3F))};
}

// The shift is sideways only, as all characters share one base line. Sixteen bits hold about 327
// units of the source either way.
FontStroke strokeOf(const Line& line, double shift) {
  const auto units = [](double value) { return static_cast<int16_t>(std::lround(value * kUnits)); };
  return {units(line.from.x + shift), units(line.from.y), units(line.to.x + shift),
          units(line.to.y)};
}

template <class Value>
void append(std::string& file, const Value& value) {
  // Copies the bytes as they lie in memory, so the file has the byte order and structure layout of
  // the machine that makes it. Only for types without pointers.
  file.append(reinterpret_cast<const char*>(&value), sizeof value);
}

std::string fontFile(const Glyphs& glyphs) {
  constexpr int kNoBreakSpace = 0xA0;
  constexpr int kSoftHyphen = 0xAD;
  FontHead head{};
  std::strcpy(head.title, kFontTitle);
  head.majorVersion = kFontMajorVersion;
  head.minorVersion = kFontMinorVersion;
  head.height = static_cast<int16_t>(kCapital * kUnits);
  std::string characters, strokes;
  const auto add = [&](int code, const std::string& name) {
    const Glyph& glyph = find(glyphs, name);
    // Moves the leftmost point to the margin: a glyph that begins at 0.5 is shifted by 0.9. One
    // without lines has no such point, but then nothing uses the shift.
    const double shift = kLeftMargin - extentOf(glyph).low.x;
    for (const Line& line : glyph) append(strokes, strokeOf(line, shift));
    if (glyph.size() > kMostStrokes) throw std::runtime_error(name + " has too many lines");
    // Characters and strokes grow in the same order, so these counts are what tells which strokes
    // belong to which character.
    append(characters, FontCharacter{int16_t(code), int16_t(glyph.size()), 0});
    ++head.characterCount;
  };
  // From '!' to '~' and from 0xA1 to 0xFF, 189 characters in all, each of which the source must
  // define. Spaces and control codes are left out, and the soft hyphen borrows the glyph of "-".
  for (int code = '!'; code <= 0xFF; ++code)
    if (code <= '~' || code > kNoBreakSpace) add(code, code == kSoftHyphen ? "-" : nameOf(code));
  add(kBoxCharacter, "box");
  add(kOhmCharacter, "Ω");
  std::string file;
  // The head goes first in the file but is appended only now, when its count of characters is
  // complete.
  append(file, head);
  return file + characters + strokes;
}

}  // namespace

int main(int count, char** arguments) try {
  if (count != 3) throw std::runtime_error("usage: compile_font OUTPUT SOURCE");
  const std::string content = fontFile(readGlyphs(arguments[2]));
  // Opened after the font is complete, so a mistake in the source leaves an existing output file
  // as it was.
  std::ofstream output(arguments[1], std::ios::binary);
  if (!output.write(content.data(), std::streamsize(content.size())).flush())
    throw std::runtime_error("the font cannot be written");
} catch (const std::exception& fault) {
  // Without a third argument there is no source to name.
  std::cerr << "error: " << (count > 2 ? arguments[2] : "") << ": " << fault.what() << '\n';
  return 1;
}
