/*
 * Turns ids into names for display and typed names into ids, and prepares names for new records.
 * Lookups by typed text try it as it stands and then in capitals. Names of components and pads are
 * read from the latest records, so they follow the open edit.
 */
#include "editor/edits/names.h"

#include "messages/base.h"
#include "zibdb.h"
#include "zibdb/latest.h"
#include "zibdb/message_format.h"
#include "zibdb/text_letters.h"

namespace edits {

namespace {

// Gives 0 for no component or no footprint, which lets the pad functions below skip their work
// without a check of their own.
int padCountOf(int component) {
  const int footprint = component > 0 ? latestComp(component).footprint : 0;
  return footprint != 0 ? SymPadsFromAlt(footprint) : 0;
}

}  // namespace

std::string cutText(const std::string& text, size_t bytes) {
  const std::string cut(platform::fitting(text, bytes));
  if (cut.size() < text.size()) UMessage(messageText(texts::shared::kCut, cut).c_str());
  return cut;
}

void tellBoxes(const std::string& drawn) {
  if (const std::string strange = lettersWithoutStrokes(drawn); !strange.empty())
    UMessage(messageText(texts::shared::kDrawnAsBox, strange).c_str());
}

int createName(const std::string& text) {
  return NameCreate(cutText(text, kMaxNameLength).c_str());
}

// A negative result of the second search becomes 0, so callers need to test for one value only.
int findTyped(Finder find, const std::string& name) {
  const int id = find(name.c_str());
  return id > 0 ? id : std::max(find(upperCase(name).c_str()), 0);
}

bool fitsPattern(const char* name, const std::string& pattern) {
  const std::string letters = platform::withoutTwins(name);  // texts keep theirs
  return pattern.empty() || LstrWildMatch(letters.c_str(), pattern.c_str()) ||
         LstrWildMatch(letters.c_str(), upperCase(pattern).c_str());
}

std::string freeName(Finder find, std::string name) {
  while (find(name.c_str()) > 0) name = nextName(name);
  return name;
}

int compPadByPinName(int component, const std::string& name) {
  const std::string capitals = upperCase(name);
  // Both spellings are tried on each pad, from the highest number down. For "a1", a pad 7 named
  // "A1" is found before a pad 3 named "a1".
  for (int pad = padCountOf(component); pad >= 1; --pad) {
    const std::string pin = compPadPinName(component, pad);
    if (pin == name || pin == capitals) return pad;
  }
  return 0;
}

std::string compPadPinName(int component, int pad) {
  if (pad < 1 || pad > padCountOf(component)) return "-";
  DbSymPad record;
  SymGetPadFromAlt(&latestComp(component), pad, &record);
  return NameStr(record.pinName);
}

std::string componentName(int component) {
  return component > 0 ? NameStr(latestComp(component).name) : "-";
}

std::string netName(int net) {
  if (net <= 0) return "-";
  DbNet record;
  AltGet(kKindNet, net, &record);
  return NameStr(record.name);
}

// Layer 0 stands for all layers and is named from the language texts, not from a layer record.
std::string layerName(int layer) {
  return layer == 0 ? LangStr(texts::shared::kGlobalLayer) : NameStr(LevGetPtr(layer)->name);
}

}  // namespace edits
