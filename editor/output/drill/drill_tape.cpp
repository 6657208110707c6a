/*
 * Writes the board's holes as texts for a drilling machine. A hole is first assigned to a tape by
 * its plating and, for a blind via, by its padstack. The holes of a tape are then grouped by size
 * into tools, which the head lists and the body uses in the same order. Files are added only once
 * it is known that no via lacks its hole.
 */
#include "editor/output/drill/drill_tape.h"

#include <cmath>
#include <map>
#include <set>

#include "editor/output/artwork/artwork.h"
#include "messages/output.h"
#include "zibdb.h"
#include "zibdb/holes.h"
#include "zibdb/message_format.h"

namespace {

using namespace texts::drill_tape;

constexpr char kPlatedTape[] = "*-PTH.DRL", kUnplatedTape[] = "*-NPTH.DRL", kOfVias[] = "*-VIA-",
               kEnding[] = ".DRL";

std::vector<std::string> wordsOfPadstacks() {
  std::vector<std::string> names;
  for (int id = 1; id <= boardHeader().padstackCount; ++id)
    names.push_back(NameStr(ThruGetPtr(id)->name));
  return fileWords(names);
}

std::string tapeOf(const Hole& hole, const std::vector<std::string>& words) {
  if (!hole.isPlated) return kUnplatedTape;
  if (!hole.isVia || !isBlind(hole.padstack)) return kPlatedTape;
  // The words stand in the order of the padstack ids, which start at 1.
  return kOfVias + words[hole.padstack - 1] + kEnding;
}

std::string placeText(Point p) {
  const dbView& header = boardHeader();
  return filledText("X%.4fY%.4f", {(double(p.x) - header.datumX) * header.baseUnitInches,
                                   (double(p.y) - header.datumY) * header.baseUnitInches});
}

std::string textOf(const std::vector<Hole>& holes) {
  std::map<int64_t, std::vector<std::string>> byTool;  // by size, in ten thousandths
  std::set<std::pair<int64_t, std::string>> drilled;
  for (const Hole& hole : holes) {
    // As whole numbers, sizes that print alike share a tool: a diameter of 0.032 inch becomes 320
    // and is written as 0.0320.
    const int64_t size = std::llround(2e4 * hole.halfSize * boardHeader().baseUnitInches);
    const std::string from = placeText(hole.from), to = placeText(hole.to);
    // Ends that print alike make a plain hole; otherwise G85 joins them into a slot.
    const std::string line = from == to ? from : from + "G85" + to;
    // Holes are compared as they print, so no line is repeated for one tool.
    if (drilled.emplace(size, line).second) byTool[size].push_back(line);
  }
  std::string head = "M48\nINCH\n", body;
  int tool = 0;
  for (const auto& [size, lines] : byTool) {
    head += filledText("T%dC%.4f\n", {++tool, double(size) / 1e4});
    body += filledText("T%d\n", {tool});
    for (const std::string& line : lines) body += line + "\n";
  }
  return head + "%\nG90\nG05\n" + body + "M30\n";
}

}  // namespace

void addDrillTapes(OutputFiles& files) {
  int undrilled = 0;
  const std::vector<std::string> words = wordsOfPadstacks();
  std::map<std::string, std::vector<Hole>> tapes;
  for (const Hole& hole : boardHoles(&undrilled)) tapes[tapeOf(hole, words)].push_back(hole);
  if (undrilled) {
    throw Refusal(messageText(kNoHole, NameStr(ThruGetPtr(undrilled)->name)));
  }
  for (const auto& [name, holes] : tapes) files.add(name, textOf(holes));
  files.retire(kPlatedTape);  // an old tape beside the new ones would be drilled too
  files.retire(kUnplatedTape);
  for (const std::string& old : filesOfBoard(kOfVias, kEnding)) files.retire(old);
}
