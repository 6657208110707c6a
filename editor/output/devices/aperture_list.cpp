// Lists of apertures as text files, in inches, one line each:
//
//   D10   Round     0.01000  0.01000   TH      0    0.0000      D10      0
#include <cmath>
#include <ctime>
#include <sstream>
#include <unordered_map>

#include "editor/base/preferences.h"
#include "editor/base/text_file.h"
#include "editor/output/devices/apertures.h"
#include "editor/output/output.h"
#include "messages/base.h"
#include "messages/output.h"
#include "platform/files.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/message_format.h"
#include "zibdb/numbers.h"
#include "zibdb/path_buffer.h"

namespace {

using namespace texts::aperture_list;

/// Of two shapes with one word, it is read as the first.
constexpr struct {
  PadShape shape;
  const char* word;
} kShapeWords[] = {
    {kShapeRound, "Round"},   {kShapeSquare, "Square"}, {kShapeRectangle, "Rectangle"},
    {kShapeOblong, "Oblong"}, {kShapeOval, "Oblong"},   {kShapeThermal, "Therm45"},
    {kShapeAnnulus, "Donut"},
};

// ---------------------------------------------------------------- writing

std::string heading() {
  char version[256];
  // The text from ctime ends with a line break of its own, so an empty line follows the date. The
  // reader skips empty lines and those that begin with #.
  DbVersion(version);
  const std::time_t now = std::time(nullptr);
  return filledText("# Format Gerber, Precision %1.1f\n#\n# Author: %s\n# Date:   %s",
                    {reportSettings.precision, version, std::ctime(&now)}) +
         "#\n#      Shape     Width    Height  Type   Tool  Tool_Size   Legend   R90\n#\n";
}

// Rounds to the decimals of the chosen precision: four for 3.4, else three. At 0.00001 inch per
// unit and precision 3.4, size 1234 becomes 123.4 steps, is cut to 123 after adding a half, and
// gives 0.0123.
double inches(int size) {
  const double steps = std::abs(reportSettings.precision - 3.4) < 1e-6 ? 10000 : 1000;
  return std::trunc(size * steps * boardHeader().baseUnitInches + 0.5) / steps;
}

// Takes a copy, since it alters the aperture for the list. A drawing aperture is made round first,
// because the next step then sets its height to its width. Without a number or a known kind there
// is no line.
std::string lineOf(DbDcode aperture) {
  if (aperture.number == 0 || (aperture.kind != kApertureDraw && aperture.kind != kApertureFlash))
    return "";
  if (aperture.kind == kApertureDraw) aperture.shape = kShapeRound;
  if (aperture.shape == kShapeRound || aperture.shape == kShapeSquare)
    aperture.height = aperture.width;
  // The scale changes the rings and gaps that sizesOf adds or takes off, not the aperture's own
  // width and height.
  const ApertureSizes sizes = sizesOf(aperture, postProcessScale);
  for (const auto& [shape, word] : kShapeWords)
    if (shape == aperture.shape)
      return filledText(
          "D%-4d %-9s %-3.5f  %-3.5f   TH      0    0.0000      D%-4d    0\n",
          {aperture.number, word, inches(sizes.first), inches(sizes.second), aperture.number});
  // A shape without a word in the table is logged and left out, and the rest of the list is still
  // written.
  LogStr(messageText(kNotWritten, aperture.number).c_str());
  return "";
}

// ---------------------------------------------------------------- reading

/// Reads a whole list before anything changes, and logs every line that is wrong.
class ListReader {
 public:
  explicit ListReader(const std::string& content) {
    std::istringstream lines(content);
    // When two apertures of the board share a number, emplace keeps the first, so a list line
    // changes the one with the lower id.
    for (int d = 1; d <= recordCount(kKindDcode); ++d) idOfNumber.emplace(apertureOf(d).number, d);
    while (std::getline(lines, line_)) {
      // Trailing blanks and control characters go, among them the carriage return of files with
      // CRLF. The cast matters: where char is signed, bytes above 127 would be negative and be cut
      // off too.
      ++lineNumber_;
      while (!line_.empty() && static_cast<uint8_t>(line_.back()) <= ' ') line_.pop_back();
      if (line_.empty() || line_[0] == '#') continue;
      // The first sign tells the kind of line and is cut off, so that D10 is read as the number
      // 10.
      std::istringstream words(line_.substr(1));
      if (line_[0] == '%')
        readUnit(words);
      else if (line_[0] != 'D' || !readAperture(words))
        fail(kBadLine);
    }
  }

  std::vector<DbDcode> apertures;
  std::unordered_map<int, int> idOfNumber;  ///< on the board
  bool failed = false, overwrites = false;

 private:
  void fail(int why) {
    constexpr size_t kLongestLine = 254;
    LogStr(messageText(kLine, LangStr(why), lineNumber_).c_str());
    LogStr(line_.substr(0, kLongestLine).c_str());
    failed = true;
  }

  void readUnit(std::istream& words) {
    std::string unit;
    words >> unit;
    // Only the first eight letters are compared, so a longer word that begins with them passes as
    // well. A missing word is empty and fails.
    if (platform::sameName(unit.substr(0, sizeof "IMPERIAL" - 1), "IMPERIAL")) return;
    fail(kBadLine);
    LogStr(LangStr(kOnlyImperial));
  }

  // Refuses negative sizes and the one value that stands for no coordinate. The size is set even
  // then, so callers must heed the result.
  static bool toBase(double inches, int32_t& size) {
    size = rounded(inches / boardHeader().baseUnitInches);
    return inches >= 0 && size != kNoCoordinate;
  }

  bool readAperture(std::istream& words) {
    int number = 0, tool = 0, turned = 0;
    double first = 0, second = 0, toolSize = 0;
    std::string word, type, legend;
    // All nine fields must be there and be readable, though type, tool, tool size, legend and turn
    // are not kept. Anything after them is ignored.
    if (!(words >> number >> word >> first >> second >> type >> tool >> toolSize >> legend >>
          turned))
      return false;
    DbDcode aperture{};
    // The range is tested on the int, before the number is narrowed to 16 bits below.
    if (number < kFirstDcode || number > kLastDcode || !toBase(first, aperture.width) ||
        !toBase(second, aperture.height))
      return false;
    aperture.number = static_cast<int16_t>(number);
    aperture.kind = kApertureFlash;
    // Shape 0 means nothing found yet, so the first match stays: "Oblong" becomes kShapeOblong and
    // never kShapeOval.
    for (const auto& known : kShapeWords)
      if (!aperture.shape && platform::sameName(word, known.word)) aperture.shape = known.shape;
    // The failure is recorded here and the line still counts as read; returning false would have
    // it logged a second time as a bad line.
    if (!aperture.shape) fail(kUnknownShape);
    const bool exists = idOfNumber.contains(number);
    overwrites |= exists;
    // The counter rises only for numbers new to the board, as the test for existing ones comes
    // first. With 5 apertures on the board the third new one is checked as 8.
    if (!exists && recordCount(kKindDcode) + ++added_ > kMaxDcodes) return false;
    apertures.push_back(aperture);
    return true;
  }

  std::string line_;
  int lineNumber_ = 0, added_ = 0;
};

}  // namespace

int annularRing() {
  constexpr double kRingInches = 0.024;
  // Rounds to the nearest unit, with an exact half going down: 2400.5 plus 0.4999 is cut to 2400.
  return truncated(kRingInches / boardHeader().baseUnitInches + 0.4999);
}

ApertureSizes sizesOf(const DbDcode& aperture, PostProcessScale scale) {
  constexpr int kLargeThermal = 0x04;  ///< an aperture's flag
  // The product is made in 64 bits, so a large size times the multiplier does not overflow. The
  // divisor must not be zero.
  const auto scaled = [&](int64_t size) { return size * scale.multiplier / scale.divisor; };
  const int width = aperture.width;
  if (aperture.shape == kShapeAnnulus) return {width, clamped(width - scaled(annularRing()))};
  if (aperture.shape != kShapeThermal || width != aperture.height) return {width, aperture.height};
  const dbView& header = boardHeader();
  const bool large = aperture.flags & kLargeThermal;
  // A thermal is built outwards from its width. At scale 1, a width of 60 with gaps of 10 and 15
  // gives an inner diameter of 60 + 20 = 80 and an outer one of 80 + 30 = 110. Thermals of unequal
  // width and height were returned unchanged above.
  const int64_t inner = width + 2 * scaled(large ? header.largeThermalGapA : header.thermalGapA);
  return {clamped(inner + 2 * scaled(large ? header.largeThermalGapB : header.thermalGapB)),
          clamped(inner)};
}

DbDcode apertureOf(int id) {
  DbDcode aperture;
  AltGet(kKindDcode, id, &aperture);
  return aperture;
}

std::vector<DbDcode> aperturesOfBoard() {
  std::vector<DbDcode> apertures(boardHeader().dcodeCount);
  // Ids begin at 1, so entry i holds the aperture with id i + 1.
  for (size_t i = 0; i < apertures.size(); ++i) DbDcodeGet(int(i) + 1, &apertures[i]);
  return apertures;
}

std::string apertureListText(const std::vector<DbDcode>& apertures) {
  // A scale with a zero is replaced by the defaults first, as sizesOf divides by it for each line.
  if (postProcessScale.multiplier == 0 || postProcessScale.divisor == 0) PPSetDefaults();
  std::string text = heading();
  for (const DbDcode& aperture : apertures) text += lineOf(aperture);
  return text;
}

int GerberAppWrite(const char* path) {
  return writeTextFile(path, apertureListText(aperturesOfBoard()));
}

void GerberFmtWrite() {
  char name[kArgumentSize];
  // The name last saved to goes before the one loaded from, and its extension gives way to .FMT.
  writePath(name, *SaveFilename ? SaveFilename : LoadFilename);
  ComDeleteFileExt(name);
  const std::string path = std::string(name) + ".FMT";
  if (!writeTextFile(path, apertureListText(aperturesOfBoard())))
    UMessage(messageText(texts::shared::kCannotWrite, path).c_str());
}

// Gives 0 when the file cannot be read or any line is wrong, and then changes nothing. It gives 1
// when the list was taken in, and also when the user declines to overwrite; with `ask` 1 there is
// no question.
int GerberAppRead(const char* path, int ask) {
  std::string content;
  if (!platform::readFile(path, content)) return LogStr(messageText(kCannotRead, path).c_str()), 0;
  const ListReader list(content);
  if (list.failed) return 0;
  if (list.overwrites && ask != 1 && !UAskOkCancel(LangStr(kOverwrites))) return 1;
  EditLevel step;
  // The new id is asked for once and counted up here, so that the apertures added in this step get
  // consecutive ids.
  int nextId = newRecordId(kKindDcode);
  for (DbDcode aperture : list.apertures) {
    const auto known = list.idOfNumber.find(aperture.number);
    if (known == list.idOfNumber.end()) {
      step.put(kKindDcode, nextId++, &aperture, kAltCreated);
      continue;
    }
    // The list has no place for value and flags, so they are carried over from the board's
    // aperture, which the put would otherwise replace with zeros.
    aperture.value = apertureOf(known->second).value;
    aperture.flags = apertureOf(known->second).flags;
    step.put(kKindDcode, known->second, &aperture);
  }
  step.keep();  // past the gate: apertures are no part of the board
  return 1;
}
