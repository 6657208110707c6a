// DXF drawings of release 12.
#include <algorithm>
#include <cmath>
#include <set>

#include "editor/output/devices/devices.h"
#include "editor/output/jobs/output_files.h"
#include "zibdb.h"
#include "zibdb/message_format.h"

using namespace art;

namespace {

constexpr size_t kLongestLayer = 28;  ///< readers take 31 letters, with its number

// Visits the marks and appends each as entities to one text. The current layer is state shared by
// all shapes, and the text is moved out at the end, so a writer serves for one drawing.
class DxfWriter {
 public:
  std::string text(const Artwork& artwork, const std::string& title) {
    pair(999, plainTitle(artwork, title));
    header(artwork.box());
    tables(artwork);
    pair(0, "SECTION"), pair(2, "ENTITIES");
    for (const Mark& mark : artwork.marks) {
      // Must be set before the visit, since every entity writes this name.
      layer_ = layers_[mark.layer];
      std::visit(*this, mark.shape);
    }
    pair(0, "ENDSEC"), pair(0, "EOF");
    return std::move(text_);
  }

  void operator()(const Flash& flash) {
    const auto [x, y] = flash.at;
    if (flash.shape == kShapeRectangle) {
      const double w = flash.width / 2, h = flash.height / 2;
      pair(0, "SOLID"), pair(8, layer_);
      // The corners go in a zigzag, lower pair then upper pair, both from left to right. A SOLID
      // listed round its edge would come out as a bow tie.
      spot(0, {x - w, y - h}), spot(1, {x + w, y - h}), spot(2, {x - w, y + h}),
          spot(3, {x + w, y + h});
      return;
    }
    const double size = std::min(flash.width, flash.height);
    const Spot half{(flash.width - size) / 2, (flash.height - size) / 2};
    disc({x - half.x, y - half.y}, size);
    if (flash.shape == kShapeRound) return;
    disc({x + half.x, y + half.y}, size);
    polyline({{x - half.x, y - half.y}, {x + half.x, y + half.y}}, size);
  }
  void operator()(const Stroke& stroke) {
    // A stroke without length has no direction to be wide across, so it becomes a dot.
    stroke.from == stroke.to ? disc(stroke.from, stroke.width)
                             : polyline({stroke.from, stroke.to}, stroke.width);
  }
  void operator()(const Arc& arc) {
    // A half turn gives tan(45°) = 1, a quarter turn about 0.414. The bulge is written at both
    // ends, but an open line has no side after its last vertex.
    polyline({arc.from, arc.to}, arc.width, std::tan(arc.sweep() / 4));
  }
  void operator()(const Area& area) { polyline(area.corners, 0, 0, true); }

 private:
  void pair(int code, const std::string& value) {
    text_ += std::to_string(code) + "\n" + value + "\n";
  }
  void number(int code, double value) { pair(code, filledText("%.6f", {value})); }
  // The index picks the group codes: point 0 uses 10 and 20, point 3 uses 13 and 23.
  void spot(int index, Spot p) { number(10 + index, p.x), number(20 + index, p.y); }

  /// `bulge`: the tangent of a quarter of each side's turn.
  void polyline(const std::vector<Spot>& corners, double width, double bulge = 0,
                bool closed = false) {
    // Group 66 announces the vertices, which run until SEQEND, so the two must be written
    // together.
    pair(0, "POLYLINE"), pair(8, layer_), pair(66, "1"), spot(0, {}), pair(70, closed ? "1" : "0");
    number(40, width), number(41, width);
    for (const Spot corner : corners) {
      pair(0, "VERTEX"), pair(8, layer_), spot(0, corner);
      if (bulge != 0) number(42, bulge);
    }
    pair(0, "SEQEND"), pair(8, layer_);
  }

  /// A ring so wide that it has no hole.
  void disc(Spot at, double size) {
    // Two half turns make a circle. For size 8 its centre line has radius 2 and the width is 4, so
    // it covers everything from the middle out to radius 4.
    polyline({{at.x - size / 4, at.y}, {at.x + size / 4, at.y}}, size / 2, 1, true);
  }

  void header(const Box& box) {
    pair(0, "SECTION"), pair(2, "HEADER");
    constexpr const char* kInches = "1";
    pair(9, "$ACADVER"), pair(1, "AC1009");
    pair(9, "$INSUNITS"), pair(70, kInches);
    pair(9, "$EXTMIN"), spot(0, box.low);
    pair(9, "$EXTMAX"), spot(0, box.high);
    pair(0, "ENDSEC");
  }

  void tables(const Artwork& artwork) {
    // The set gives layers with the same name a single entry, and its size is needed before the
    // first entry is written.
    std::set<std::string> names;
    for (const Mark& mark : artwork.marks) names.insert(layers_[mark.layer]);
    pair(0, "SECTION"), pair(2, "TABLES");
    // The line type comes before the layers, because each of them refers to CONTINUOUS.
    pair(0, "TABLE"), pair(2, "LTYPE"), pair(70, "1");
    pair(0, "LTYPE"), pair(2, "CONTINUOUS"), pair(70, "0"), pair(3, "Solid line");
    pair(72, "65"), pair(73, "0"), number(40, 0), pair(0, "ENDTAB");
    pair(0, "TABLE"), pair(2, "LAYER"), pair(70, std::to_string(names.size()));
    int count = 0;
    for (const std::string& name : names) {
      constexpr int kPlainColors = 7;
      pair(0, "LAYER"), pair(2, name), pair(70, "0");
      // Colours run from 1 to 7 and start again: the eighth name gets 1.
      pair(62, std::to_string(count++ % kPlainColors + 1)), pair(6, "CONTINUOUS");
    }
    pair(0, "ENDTAB"), pair(0, "ENDSEC");
  }

  // The table and the entities both take their names from this list, so no entity names a layer
  // that the table lacks.
  const std::vector<std::string> layers_ = wordsOfLayers("0", kLongestLayer);
  std::string text_;
  std::string layer_;
};

}  // namespace

std::string dxfText(const Artwork& artwork, const std::string& title) {
  return DxfWriter().text(artwork, title);
}
