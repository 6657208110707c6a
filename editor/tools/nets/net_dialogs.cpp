#include "editor/tools/nets/net_dialogs.h"

#include <set>

#include "editor/sheets/words.h"
#include "editor/shell/settings/options.h"
#include "editor/tools/common/session.h"

using namespace tools;

namespace {

enum Text {
  kNameTitle = 63309,
  kNameBox = 63340,
  kPattern = 64501,
  kSelectTitle = 64559,
  kGroup = 64561,
  kViaTitle = 64571,
  kViaList = 64572,
  kNoMatch = 64583,
  kFirstVia = 64590,
};
constexpr int kMostCheckBoxes = 90;

// ---------------------------------------------------------------- vias

std::vector<bool> allowed;  ///< by padstack

bool usesList() { return boardHeader().viaPadstackCount > kMostCheckBoxes; }

std::string viaLabel(int padstack) {
  return filledText(isTestPoint(padstack) ? "%s   (Test point)" : "%s   ",
                    {nameText(ThruGetPtr(padstack)->name)});
}

int onVias(int reason) {
  for (int via = 1; via < int(allowed.size()); ++via) {
    if (reason == ud::kOk)
      allowed[via] =
          usesList() ? UDIsListSelected(kViaList, via) : UDIsButtonChecked(kFirstVia + via);
    if (reason != ud::kStart || !usesList()) continue;
    UDAddListString(kViaList, viaLabel(via).c_str(), via);
    UDSetListSelected(kViaList, via, allowed[via]);
  }
  return 1;
}

/// Puts `via` in the place of the selected nets' others of its sort; how many.
int netReplaceVias(int via) {
  const auto isOther = [=](int padstack) {
    return padstack != 0 && padstack != via && isTestPoint(padstack) == isTestPoint(via);
  };
  std::set<std::pair<int, int>> places;
  const ScratchConn connection;
  for (const AltView& net : editEntries(kKindNet)) {
    for (const int id : connectionsOfNet(net.id)) {
      AltGet(kKindConnection, id, connection.get());
      for (DbCrn& corner : std::span(connection->corner, connection->cornerCount))
        if (isOther(corner.via)) corner.via = uint8_t(via), places.insert({corner.x, corner.y});
      putInEdit(kKindConnection, id, connection.get(), 0);
    }
  }
  for (const int id : freeViasOfSelectedNets()) {
    DbComp record = latestComp(id);
    if (!isOther(CompGetPinPadstack(id, 1))) continue;
    record.footprint = int16_t(FrViaPadstackFootprint(via));
    putInEdit(kKindComponent, id, &record, 0);
    places.insert({record.x, record.y});
  }
  return int(places.size());
}

void offerReplacement(int via) {
  EditLevel trial;
  const int count = netReplaceVias(via);
  if (count == 0) return;
  const std::vector<AltView> nets = editEntries(kKindNet);
  const std::string sort = isTestPoint(via) ? "test point" : "via",
                    name = nameText(ThruGetPtr(via)->name);
  const std::string where =
      nets.size() == 1 ? "net " + nameText(NetGetPtr(nets[0].id)->name) : "the selected nets";
  if (!UAskYesNo(filledText("Do you want to replace the existing %ss on %s with %s %s?",
                            {sort, where, sort, name})
                     .c_str()))
    return;
  trial.keep();
  UMessage(
      filledText("Total of %d %s%s replaced using %s", {count, sort, count == 1 ? "" : "s", name})
          .c_str());
}

// ---------------------------------------------------------------- names

std::string netName;

int onName(int reason) {
  if (reason == ud::kStart) UDFillNets(kNameBox), UDSetEntry(kNameBox, netName.c_str());
  if (reason != ud::kOk) return 1;
  char text[256];
  UDGetComboText(kNameBox, text, sizeof text);
  netName = text;
  if (netName.empty()) UDSetFocus(kNameBox);
  return !netName.empty();
}

int onSelection(int reason) {
  if (reason != ud::kOk) return 1;
  char pattern[256];
  int group;
  UDGetText(kPattern, pattern, sizeof pattern);
  if (!UDGetInt(kGroup, &group, 0, 100)) return UDSetFocus(kGroup), 0;
  bool found = false;
  for (int id = 1; id <= boardHeader().netCount; ++id) {
    const DbNet net = *NetGetPtr(id);
    if ((*pattern && !LstrWildMatch(NameStr(net.name), pattern)) ||
        (group != ud::kNoValue && net.group != group))
      continue;
    AltPut(kKindNet, id, 0, &net);
    found = true;
  }
  if (!found) UMessage(LangStr(kNoMatch));
  return found;
}

}  // namespace

std::vector<int> freeViasOfSelectedNets() {
  std::vector<int> ids;
  for (int id = 1; id <= boardHeader().componentCount; ++id)
    if (FrViaIsFreeVia(id, 0) && AltGetObj(kKindNet, FrViaGetNetId(id))) ids.push_back(id);
  return ids;
}

bool netViaDialog() {
  constexpr int kWidth = 40, kLines = 16;
  if (!UDCreate(onVias, kViaTitle, nullptr)) return false;
  allowed.assign(boardHeader().viaPadstackCount + 1, false);
  if (usesList()) UDAddListbox(ud::kMultipleSelection, kViaList, kWidth, kLines, ud::kNewRow, 1);
  for (int via = 1; via < int(allowed.size()); ++via) {
    allowed[via] = isInViaList(AltGetFirst(kKindNet), via);
    if (usesList()) continue;
    UDAddButton(ud::kCheckBox, kFirstVia + via, ud::kThreeInRow, allowed[via], 1);
    UDSetText(kFirstVia + via, kFirstVia + via, viaLabel(via).c_str());
  }
  if (!UDRun()) return false;
  int entry = newRecordId(kKindAttribute);
  for (int via = 1; via < int(allowed.size()); ++via) {
    for (const AltView& net : editEntries(kKindNet)) {
      const DbAttr rule{kAttrNetVia, kKindNet, kKindPadstack,        0, net.id, int16_t(via),
                        0,           0,        allowed[via] ? 1 : 0, {}};
      if (isInViaList(net.id, via) != allowed[via]) AltPut(kKindAttribute, entry++, 0, &rule);
    }
    if (allowed[via]) offerReplacement(via);
  }
  return true;
}

std::string askNetName(const std::string& label, const std::string& proposal) {
  constexpr int kWidth = 30, kLines = 6;
  netName = proposal;
  if (!UDCreate(onName, kNameTitle, nullptr)) return "";
  UDAddComboText(ud::kSorted | ud::kDropDown, kNameBox,
                 label.empty() ? LangStr(kNameBox) : label.c_str(), kWidth, kLines, ud::kNewRow, 1);
  return UDRun() ? netName : "";
}

int NetSelectDialog() {
  constexpr int kPatternWidth = 24, kGroupWidth = 10;
  if (!UDCreate(onSelection, kSelectTitle, nullptr)) return 0;
  UDAddEdit(0, kPattern, ud::kNewRow, kPatternWidth, "", -1, 1);
  UDAddEdit(0, kGroup, ud::kNewRow, kGroupWidth, "", -1, 1);
  return UDRun() != 0;
}
