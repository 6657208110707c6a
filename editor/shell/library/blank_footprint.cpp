// What every new footprint begins with.
#include "editor/shell/library/blank_footprint.h"

#include <algorithm>
#include <cstring>

#include "zibdb.h"
#include "zibdb/footprint_preview.h"
#include "zibdb/lengths.h"
#include "zibdb/scratch.h"

namespace {

int addFootprint(const char* name) {
  const dbView header = boardHeader();
  const int id = SymCreate();
  const ScratchSym footprint;
  DbDefault(kKindFootprint, footprint.get(), id);
  footprint->name = NameCreate(name);
  footprint->padCount = 1;
  footprint->pad[1] = {};
  footprint->pad[1].pinName = NameCreate("1");
  // The pad gets the first padstack after those of the vias: with 3 via padstacks of 10 in all,
  // min(4, 10) is 4. Where the 3 via padstacks are all there are, min(4, 3) gives the last of them
  // rather than an id past the end.
  footprint->pad[1].padstack =
      static_cast<int16_t>(std::min(header.viaPadstackCount + 1, int{header.padstackCount}));
  SymPut(id, footprint.get());
  return id;
}

int layerNamed(const char* name, int code) {
  const int layer = LevFind(name);
  if (!layer) ComErrVoid(code);
  return layer;
}

struct Label {
  const char* text;
  TextType type;
  int halfHeights;  ///< above the origin
};
constexpr Label kAssembly[] = {
    {"&FP", kTextFootprint, 0},
    {"&Pack", kTextPackage, 3},
    {"&Value", kTextValue, 6},
    {"&Comp", kTextReference, 9},
};
constexpr Label kSilkscreen[] = {{"&Comp", kTextReference, 9}};

void addLabel(const Label& label, int layer, int footprint) {
  constexpr double kMetricHeight = 2 / 25.4, kMetricStroke = 0.25 / 25.4;  // inches
  const int id = TextCreate();
  DbText text;
  newRecord(kKindText, &text, id);
  // On a metric board the text is 2 mm high with a stroke of 0.25 mm; on others the sizes from
  // newRecord stay.
  if (boardHeader().flags & kBoardMetric) {
    text.height = lengthOfInches(kMetricHeight);
    text.strokeWidth = lengthOfInches(kMetricStroke);
  }
  text.owner = static_cast<int16_t>(footprint);
  text.layer = static_cast<uint8_t>(layer);
  text.type = label.type;
  text.x = 0;
  // The assembly labels at 0, 3, 6 and 9 half heights stand 1.5 text heights apart. The height
  // must be final here.
  text.y = label.halfHeights * text.height / 2;
  std::strcpy(text.text, label.text);
  TextPut(id, &text);
}

}  // namespace

void makeBlankFootprint(const char* name) {
  // Both layers are looked up before the first record is made, so a missing one is reported while
  // the database is still unchanged.
  const int assembly = layerNamed("AST", 34131);
  const int silkscreen = layerNamed("SST", 34130);
  const int footprint = addFootprint(name);
  for (const Label& label : kAssembly) addLabel(label, assembly, footprint);
  for (const Label& label : kSilkscreen) addLabel(label, silkscreen, footprint);
  addComponent(name, footprint);
}
