// Gerber files: inches, absolute, leading zeros left out, arcs of any quadrant.
#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <utility>

#include "editor/base/preferences.h"
#include "editor/output/devices/devices.h"
#include "messages/output.h"
#include "platform/text.h"
#include "zibdb/database.h"
#include "zibdb/message_format.h"

using namespace art;

namespace {

using namespace texts::gerber;

// A position in whole steps of the file. Comparing these rather than inches tells whether two
// points are the same once written.
struct Steps {
  int64_t x = 0, y = 0;
  friend bool operator==(const Steps&, const Steps&) = default;
};

// Visits marks and collects blocks in `body_`, leaving out what the last blocks already set:
// aperture, position and line mode. That state belongs to one file, while the apertures are shared
// with the caller and may serve several.
class GerberWriter {
 public:
  GerberWriter(GerberForm form, Apertures& apertures)
      : isExtended_(form == GerberForm::kExtended), apertures_(apertures) {}

  std::string text(const Artwork& artwork, const std::string& title);

  void operator()(const Flash& flash) {
    select(flash.shape, flash.width, flash.height, false);
    block(coordinates(flash.at) + "D03");
  }

  void operator()(const Stroke& stroke) {
    select(kShapeRound, stroke.width, stroke.width, true);
    moveTo(stroke.from);
    lineTo(stroke.to);
  }

  void operator()(const Arc& arc) {
    // Ends that are rounded together, or past each other, would be read as a whole circle.
    constexpr int kShortestArc = 4;
    const Steps from = stepsOf(arc.from), to = stepsOf(arc.to), centre = stepsOf(arc.centre);
    // How far the arc rises above its chord, in steps. Radius 0.1 inch and a sweep of 4° at 1000
    // steps per inch give about 0.06, under a quarter step, so a straight stroke replaces it.
    const double bulge = arc.radius() * (1 - std::cos(arc.sweep() / 2)) * perInch_;
    if (std::abs(from.x - to.x) + std::abs(from.y - to.y) <= kShortestArc || bulge < 0.25)
      return (*this)(Stroke{arc.from, arc.to, arc.width});
    select(kShapeRound, arc.width, arc.width, true);
    moveTo(arc.from);
    if (std::exchange(isStraight_, false)) block("G03");
    block(coordinates(arc.to) + filledText("I%dJ%dD01", {centre.x - from.x, centre.y - from.y}));
  }

  void operator()(const Area& area) {
    isExtended_ ? region(area.corners) : strokeOver(area.corners);
  }

 private:
  Steps stepsOf(Spot p) const {
    // Three digits before the point with fine steps, else two. The margin keeps rounding from
    // adding a digit: at 1000 steps, 99.9989 becomes 99999. The negated test also refuses values
    // that are not numbers.
    const double limit = isFine_ ? 1000 : 100;
    if (!(std::abs(p.x) < limit - 0.001 && std::abs(p.y) < limit - 0.001))
      throw Refusal(messageText(kTooFar));
    return {std::llround(p.x * perInch_), std::llround(p.y * perInch_)};
  }

  std::string coordinates(Spot p) {
    const Steps to = stepsOf(p);
    // Incremental output takes the difference of rounded positions, so rounding errors do not add
    // up. From (1, 1) to (1.5, 1) at 1000 steps it writes X500Y0, else X1500Y1000.
    const Steps origin = !isExtended_ && reportSettings.incremental ? at_ : Steps{};
    at_ = to;
    isDrawing_ = false;
    return "X" + std::to_string(to.x - origin.x) + "Y" + std::to_string(to.y - origin.y);
  }

  void block(const std::string& words) {
    body_ += words;
    // The extended form ends blocks with an asterisk whatever the settings say; the standard form
    // does so when no other sign is set.
    body_ += isExtended_ || !reportSettings.endOfBlock ? '*' : reportSettings.endOfBlock;
    body_ += newLine_;
  }

  void select(PadShape shape, double width, double height, bool draws) {
    const DbDcode& code = apertures_.find(shape, width, height, draws);
    if (std::exchange(current_, code.number) == code.number) return;
    // Definitions are noted at first use, so the head lists just the apertures of this file and
    // not all of the run's.
    used_.emplace(code.number, definitionOf(shape, code));
    block((isExtended_ ? "D" : "G54D") + std::to_string(code.number));
    isDrawing_ = false;
  }

  static std::string definitionOf(PadShape shape, const DbDcode& code) {
    const double inches = boardHeader().baseUnitInches;
    // The square's stored height is passed over, because lookups ignore it too. The form follows
    // the shape asked for, since a round pen may be answered by a drawing code stored with another
    // shape.
    const int height = code.shape == kShapeSquare ? code.width : code.height;
    const char* form = shape == kShapeRound    ? "C,%.6f"
                       : shape == kShapeOblong ? "O,%.6fX%.6f"
                                               : "R,%.6fX%.6f";
    return filledText(form, {code.width * inches, height * inches});
  }

  void moveTo(Spot p) {
    // Strokes that join end to end need no move between them. The position is trusted only after a
    // line, as flashes, arcs and a new aperture clear the flag.
    if (!isDrawing_ || stepsOf(p) != at_) block(coordinates(p) + "D02");
  }

  void lineTo(Spot p) {
    // G01 holds until an arc writes G03, so it is repeated only after one.
    if (!std::exchange(isStraight_, true)) block("G01");
    block(coordinates(p) + "D01");
    isDrawing_ = true;
  }

  void region(const std::vector<Spot>& corners) {
    block("G36");
    // Starting at the last corner makes the final line close the outline. There must be at least
    // one corner.
    block(coordinates(corners.back()) + "D02");
    for (const Spot corner : corners) lineTo(corner);
    block("G37");
    isDrawing_ = false;
  }

  /// The standard form has no areas: a fine pen goes along the edge and over the inside.
  void strokeOver(const std::vector<Spot>& corners) {
    // The pitch is less than the pen's width, so neighbouring strokes overlap and leave no gaps.
    const double pen = isFine_ ? 0.001 : 0.002, pitch = isFine_ ? 0.0007 : 0.001;
    // `before` starts at the last corner and is back there after each full pass, which is why the
    // scan below can go on using it without setting it again.
    Spot before = corners.back();
    for (const Spot corner : corners) (*this)(Stroke{std::exchange(before, corner), corner, pen});
    const auto [lowest, highest] = std::ranges::minmax(corners, {}, &Spot::y);
    for (double y = lowest.y + pitch / 2; y < highest.y; y += pitch) {
      std::vector<double> crossings;
      for (const Spot b : corners) {
        const Spot a = std::exchange(before, b);
        // A corner exactly on the scan line counts as above it, so crossings come in pairs. Level
        // edges never pass, which also rules out a division by zero. The edge from (0, 0) to (4,
        // 2) crosses y = 1 at x = 2.
        if ((a.y < y) != (b.y < y))
          crossings.push_back(a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y));
      }
      std::ranges::sort(crossings);
      // Between the first and second crossing is inside, between the second and third outside, and
      // so on.
      for (size_t i = 0; i + 1 < crossings.size(); i += 2)
        (*this)(Stroke{{crossings[i], y}, {crossings[i + 1], y}, pen});
    }
  }

  void parameter(std::string& to, const std::string& words) const {
    to += "%" + words + "*%" + newLine_;
  }

  const bool isExtended_;
  // Must stay declared above `perInch_`, which is initialised from it.
  const bool isFine_ = reportSettings.precision == 3.4;
  const double perInch_ = isFine_ ? 10000 : 1000;
  const std::string newLine_ = reportSettings.crlf ? "\r\n" : "\n";
  Apertures& apertures_;
  std::string body_;
  std::map<int, std::string> used_;  ///< definitions by D number
  int current_ = 0;
  Steps at_;
  bool isDrawing_ = false;  ///< a line has ended at `at_`
  bool isStraight_ = true;
};

std::string GerberWriter::text(const Artwork& artwork, const std::string& title) {
  const bool isFilledFirst = artwork.isNegative && isExtended_;
  // Artwork that is filled first comes out positive, so its title must not call it negative.
  block("G04 " + plainTitle(isFilledFirst ? Artwork{} : artwork, title));
  // The title is set aside as the start of the head. The aperture definitions belong between it
  // and the body, but are known only once all marks have been written.
  std::string head = std::exchange(body_, {});
  if (!isExtended_) block("G70"), block(reportSettings.incremental ? "G91" : "G90");
  block("G75"), block("G01");
  if (isFilledFirst) {
    if (artwork.outline.size() < 3) throw Refusal(messageText(kNoOutline));
    // The outline is filled in dark, then LPC makes the marks that follow cut holes in it.
    region(artwork.outline);
    parameter(body_, "LPC");
  }
  for (const Mark& mark : artwork.marks) std::visit(*this, mark.shape);
  // Some readers take a file without any aperture for one of the standard form.
  if (used_.empty()) select(kShapeRound, 0.01, 0.01, true);
  block("M02");
  if (!isExtended_) return head + body_;

  parameter(head, isFine_ ? "FSLAX34Y34" : "FSLAX23Y23");
  parameter(head, "MOIN");
  for (const auto& [number, definition] : used_)
    parameter(head, "ADD" + std::to_string(number) + definition);
  parameter(head, "LPD");
  return head + body_;
}

}  // namespace

std::string gerberText(const Artwork& artwork, const std::string& title, GerberForm form,
                       Apertures& apertures) {
  return GerberWriter(form, apertures).text(artwork, title);
}

std::string wholeTitle(const Artwork& artwork, const std::string& title) {
  return artwork.isNegative ? title + messageText(kNegative) : title;
}

std::string plainTitle(const Artwork& artwork, const std::string& title) {
  const std::string whole = wholeTitle(artwork, title);
  std::string plain;
  for (std::string_view rest = whole; !rest.empty();) {
    const char32_t letter = platform::takeLetter(rest);
    // Each letter outside printable ASCII becomes one blank, and so does any sign that would end
    // the comment block early: "A*B" becomes "A B".
    const bool isSign = letter < ' ' || letter > '~' || letter == '*' || letter == '%' ||
                        letter == char32_t(reportSettings.endOfBlock);
    plain += isSign ? ' ' : char(letter);
  }
  return plain;
}
