// Finds what a text names and probes it: "COMP U5", "U5.3", "[1000,500]", or the word under the
// pointer in any text of the query window.
#include <algorithm>
#include <cstdio>
#include <string>
#include <string_view>
#include <vector>

#include "editor/sheets/sheets.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/windows.h"
#include "editor/views/graphic_view.h"
#include "editor/views/views.h"
#include "messages/views.h"
#include "platform/text.h"
#include "zibdb.h"
#include "zibdb/canvas.h"

namespace {

using namespace texts::probe_text;
using platform::upperCase;

// Speaks only in DebugMode; otherwise a failed lookup stays silent. The message is itself the
// format and gets the name as its one argument. Anything beyond 511 characters is cut off.
void explain(int message, const std::string& name) {
  if (!DebugMode) return;
  char text[512];
  std::snprintf(text, sizeof text, LangStr(message), name.c_str());
  UMessage(text);
}

// ---------------------------------------------------------------- words

struct Word {
  // Compared with the pointer's column in wordAt, so pointing at the opening quote or bracket
  // picks the word behind it.
  size_t begin;  ///< in the text, with its quote or bracket
  std::string text;
};

/// Quotes and brackets hold words together and do not belong to them.
std::vector<Word> wordsOf(std::string_view text) {
  std::vector<Word> words;
  // COMP "U 5" gives COMP at 0 and U 5 at 5; the blank inside the quotes does not divide.
  for (size_t at = text.find_first_not_of(' '); at < text.size();
       at = text.find_first_not_of(' ', at)) {
    const char close = text[at] == '"' ? '"' : text[at] == '[' ? ']' : ' ';
    const size_t first = close == ' ' ? at : at + 1;
    // Without a closing sign find gives npos, which min turns into the length: an open quote or
    // bracket takes the rest of the text.
    const size_t end = std::min(text.find(close, first), text.size());
    words.push_back({at, std::string(text.substr(first, end - first))});
    // The closing sign is stepped over, or a closing quote would open the next word. This may land
    // one past the end, where the next search gives npos and ends the loop.
    at = close == ' ' ? end : end + 1;
  }
  return words;
}

/// The word at a column, or the one before it.
size_t wordAt(const std::vector<Word>& words, int column) {
  // The words are in order, so the last match is the nearest. In "COMP U5" columns 0 to 4 give
  // COMP and later ones U5. A column before the first word gives index 0, so the caller must rule
  // out an empty list.
  size_t found = 0;
  for (size_t i = 0; i < words.size(); ++i)
    if (words[i].begin <= static_cast<size_t>(std::max(column, 0))) found = i;
  return found;
}

// Shares the keyword table with the object kinds, so it must differ from them. lookupObject
// handles it before any search by name.
constexpr int kLocation = 22;
// Spelled in upper case, because keywordKind raises the typed word before it compares.
constexpr struct {
  const char* word;
  int kind;
} kKeywords[] = {
    {"LAYER", kKindLayer},         {"VIA", kKindPadstack},   {"PADSTACK", kKindPadstack},
    {"FOOTPRINT", kKindFootprint}, {"FP", kKindFootprint},   {"PACKAGE", kKindPackage},
    {"COMPONENT", kKindComponent}, {"COMP", kKindComponent}, {"NET", kKindNet},
    {"OBSTACLE", kKindObstacle},   {"OBS", kKindObstacle},   {"TEXT", kKindText},
    {"REPORT", kKindReport},       {"ERROR", kKindError},    {"LOCATION", kLocation}};

int keywordKind(const std::string& word) {
  const std::string wanted = upperCase(word);
  for (const auto& keyword : kKeywords)
    if (wanted == keyword.word) return keyword.kind;
  return 0;
}

// ---------------------------------------------------------------- names

int reportFind(const std::string& file) {
  for (int id = 1; id <= boardHeader().reportCount; ++id) {
    DbReport report;
    DbReportGet(id, &report);
    if (file == NameStr(report.file)) return id;
  }
  return 0;
}

// 0 means not found, and also a kind that has no search by name. UiProbeString relies on this when
// it passes kind 0 for a text without a keyword.
int findNamed(int kind, const std::string& name) {
  switch (kind) {
    case kKindLayer:
      return LevFind(name.c_str());
    case kKindPadstack:
      return ThruFind(name.c_str());
    case kKindFootprint:
      return SymFind(name.c_str());
    case kKindPackage:
      return PackFind(name.c_str());
    case kKindComponent:
      return CompFind(name.c_str());
    case kKindNet:
      return NetFind(name.c_str());
    case kKindObstacle:
      return ObsFind(name.c_str());
    case kKindText:
      return TextFind(name.c_str());
    case kKindReport:
      return reportFind(name);
    default:
      return 0;
  }
}

/// As typed, or else in upper case.
int findInAnyCase(int kind, const std::string& name) {
  const int id = findNamed(kind, name);
  return id != 0 ? id : findNamed(kind, upperCase(name));
}

// ---------------------------------------------------------------- places

/// "x,y", seen from the datum, becomes the middle of the view.
bool parseLocation(const std::string& text) {
  const size_t comma = text.find(',');
  if (comma == std::string::npos) return false;
  const int x = UiUnitsToBase(text.substr(0, comma).c_str(), 1);
  const int y = UiUnitsToBase(text.substr(comma + 1).c_str(), 1);
  if (x == kNoCoordinate || y == kNoCoordinate) return false;
  const dbView header = boardHeader();
  // With the datum at 200,100, an offset of 1000,500 in base units becomes 1200,600. The sum is
  // taken in 64 bits, so a huge entry fails the range check instead of wrapping round.
  const int64_t boardX = int64_t{x} + header.datumX, boardY = int64_t{y} + header.datumY;
  if (boardX < header.xMin || boardX > header.xMax || boardY < header.yMin || boardY > header.yMax)
    return false;
  WinRecord* found = nullptr;
  WinFindGraphic(&found);
  if (!found) return false;
  {
    // The flag and the zoom go through the current window, so the graphic window has to be current
    // for both. The old width and height are passed on, which moves the view without changing its
    // scale.
    const ScopedWindow turn(found->block);
    Ui->flags |= kWinCentreMark;
    ZoomTo(static_cast<int>(boardX), static_cast<int>(boardY), header.viewWidth, header.viewHeight);
  }
  if (Mode.choice) {
    UrObjInvalidate();
    WinRedrawAll();
  } else {
    ViewRepaintAll();
  }
  return true;
}

// ---------------------------------------------------------------- names with a dot

/// Calls find(name, part) for every way to divide the text: names may have dots themselves.
template <class Find>
bool atAnyDot(const std::string& text, Find find) {
  // "A.B.C" is tried as A with B.C, then as A.B with C. The first success ends the search, and
  // dots after the fourth are not tried as a division.
  constexpr int kMostDots = 4;
  size_t dot = text.find('.');
  for (int i = 0; i < kMostDots && dot != std::string::npos; ++i, dot = text.find('.', dot + 1))
    if (find(text.substr(0, dot), text.substr(dot + 1))) return true;
  return false;
}

// A full name wins over a beginning, and among beginnings the lowest layer number wins. An empty
// name is kept out of the loop because every name starts with it.
int layerNamed(const std::string& name) {
  if (const int layer = findInAnyCase(kKindLayer, name)) return layer;
  const std::string start = upperCase(name);
  for (int layer = 1; layer <= boardHeader().layerCount && !start.empty(); ++layer)
    if (upperCase(NameStr(LevGetPtr(layer)->name)).starts_with(start)) return layer;
  return 0;
}

// The third argument of SendProbe is the part of the object, here a layer. A false result makes
// atAnyDot try the next dot, so one text can bring several messages in DebugMode.
bool probeLayerOfPadstack(const std::string& name, const std::string& layerName) {
  const int padstack = findInAnyCase(kKindPadstack, name);
  if (padstack == 0) return explain(kNoPadstack, name), false;
  const int layer = layerNamed(layerName);
  if (layer == 0) return explain(kNoLayer, layerName), false;
  return SendProbe(kKindPadstack, padstack, layer, 0);
}

/// The last pad of that name, 0 when there is none.
int padNamed(int footprint, const std::string& name) {
  // Footprint 0 has no pads to search, so a component without a footprint ends up with the message
  // about the pin.
  int pad = footprint != 0 ? SymPads(footprint) : 0;
  while (pad > 0 && name != NameStr(SymGetPadPtr(footprint, pad)->pinName)) --pad;
  return pad;
}

bool probePadOfFootprint(const std::string& name, const std::string& padName) {
  const int footprint = findInAnyCase(kKindFootprint, name);
  if (footprint == 0) return explain(kNoFootprint, name), false;
  const int pad = padNamed(footprint, padName);
  if (pad == 0) return explain(kNoPad, padName), false;
  return SendProbe(kKindFootprint, footprint, pad, 0);
}

bool probePinOfComponent(const std::string& text, int mode) {
  // Divides at the first dot only, "U5.3" into U5 and 3. The text must hold a dot, which
  // UiProbeString has checked.
  const size_t dot = text.find('.');
  const std::string name = text.substr(0, dot), pinName = text.substr(dot + 1);
  const int component = findInAnyCase(kKindComponent, name);
  if (component == 0) return explain(kNoComponent, name), false;
  const int pin = padNamed(CompGetPtr(component)->footprint, pinName);
  if (pin == 0) return explain(kNoPin, pinName), false;
  return SendProbe(kKindComponent, component, pin, mode);
}

bool probeDotted(const std::string& text, int mode) {
  // The order decides when a text fits several: padstack, footprint, then component. Only the
  // component's probe gets the mode.
  return atAnyDot(text, probeLayerOfPadstack) || atAnyDot(text, probePadOfFootprint) ||
         probePinOfComponent(text, mode);
}

// ---------------------------------------------------------------- lookup

bool lookupObject(int kind, const std::string& name, int mode) {
  // A location ends the search even when it cannot be used, so its text is not looked up as a name
  // afterwards.
  if (kind == kLocation) {
    parseLocation(name);
    return true;
  }
  const int id = findNamed(kind, name);
  return id != 0 && SendProbe(kind, id, 0, mode);
}

bool lookupAnyObject(const std::string& name, int mode) {
  // The order settles names used twice: a component wins over a net of the same name. Texts and
  // reports are missing here and are found only with their keyword.
  for (const int kind : {kKindComponent, kKindNet, kKindFootprint, kKindPackage})
    if (lookupObject(kind, name, mode)) return true;
  for (const int kind : {kKindPadstack, kKindObstacle, kKindLayer})
    if (lookupObject(kind, name, 0)) return true;
  return false;
}

}  // namespace

int UiProbeString(const char* text, int column, int mode) {
  const std::vector<Word> words = wordsOf(text);
  if (words.empty() || !isBoardLoaded()) return 0;
  int lastKind = 0;
  // The last keyword anywhere in the text counts, even one behind the pointer. With the pointer on
  // U5 in "COMP U5" it still says that a component is meant.
  for (const Word& word : words)
    if (const int kind = keywordKind(word.text)) lastKind = kind;

  const size_t at = wordAt(words, column);
  std::string name = words[at].text;
  if (const int kind = keywordKind(name)) {
    // On a keyword, the word after it is what gets probed.
    name = at + 1 < words.size() ? words[at + 1].text : "";
    if (lookupObject(kind, name, mode)) return 1;
  } else if (name.find('.') != std::string::npos) {
    if (probeDotted(name, mode)) return 1;
  } else if (name.find_first_of("[,]") != std::string::npos) {
    if (parseLocation(name)) return 1;
  }
  // What failed above comes here too, so a name with a dot is also tried undivided. As typed, all
  // kinds are tried before upper case is, so an exact match of another kind beats an upper-case
  // match of the kind asked for.
  for (const std::string& tried : {name, upperCase(name)})
    if (lookupObject(lastKind, tried, mode) || lookupAnyObject(tried, mode)) return 1;
  explain(kNothingFound, name);
  return 0;
}
