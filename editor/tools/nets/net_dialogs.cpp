/*
 * Asks which vias the selected nets may use, asks for the name of a net, and selects nets by name
 * and group. The via dialog reads the nets from the open edit and writes rules into it. For each
 * allowed via it then tries a replacement in an inner edit level, which is kept only if the user
 * agrees. The caller opens the outer edit beforehand and commits or cancels it afterwards.
 */
#include "editor/tools/nets/net_dialogs.h"

#include <set>

#include "editor/dialogs/forms/form.h"
#include "editor/sheets/words.h"
#include "editor/tools/common/session.h"
#include "messages/tools.h"
#include "zibdb/message_format.h"

using namespace tools;

namespace {

using namespace texts::net_dialogs;

// A via's check box has the number kFirstVia + via, and vias count from 1, so the first box is
// 64591.
constexpr int kFirstVia = 64590;
constexpr int kMostCheckBoxes = 90;

// ---------------------------------------------------------------- vias

std::string viaLabel(int padstack) {
  return messageText(isTestPoint(padstack) ? kTestPointLabel : kViaLabel,
                     nameText(ThruGetPtr(padstack)->name));
}

/// Puts `via` in the place of the selected nets' others of its sort; how many.
int netReplaceVias(int via) {
  // A corner without a via holds 0 and is left so. Test points are replaced by test points only,
  // and vias by vias only.
  const auto isOther = [=](int padstack) {
    return padstack != 0 && padstack != via && isTestPoint(padstack) == isTestPoint(via);
  };
  // Connections that meet at one via each hold it as a corner. Collecting places instead of
  // counting corners makes that one via in the message.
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
    // A free via is a component, and the padstack of its pin 1 tells which via it is. Changing the
    // footprint replaces it.
    if (!isOther(CompGetPinPadstack(id, 1))) continue;
    record.footprint = int16_t(FrViaPadstackFootprint(via));
    putInEdit(kKindComponent, id, &record, 0);
    places.insert({record.x, record.y});
  }
  return int(places.size());
}

void offerReplacement(int via) {
  // The replacement is made first, to learn whether there is anything to ask about. Both early
  // returns leave without keep(), which drops all of it.
  EditLevel trial;
  const int count = netReplaceVias(via);
  if (count == 0) return;
  const std::vector<AltView> nets = editEntries(kKindNet);
  const std::string sort = LangStr(isTestPoint(via) ? kTestPointWord : kViaWord),
                    name = nameText(ThruGetPtr(via)->name);
  const std::string where = nets.size() == 1
                                ? messageText(kOneNet, nameText(NetGetPtr(nets[0].id)->name))
                                : LangStr(kSelectedNets);
  if (!UAskYesNo(messageText(kReplaceVias, sort, where, sort, name).c_str())) return;
  trial.keep();
  UMessage(messageText(kSoManyReplaced, count, sort, count == 1 ? "" : "s", name).c_str());
}

/// Puts those that match into the open edit.
void selectNets(const dialogs::Form& form) {
  const std::string pattern = form.text(kPattern);
  const std::optional<int> group = form.number(kGroup, 0, 100);
  bool found = false;
  for (int id = 1; id <= boardHeader().netCount; ++id) {
    const DbNet net = *NetGetPtr(id);
    // An empty pattern matches every name. An empty group field makes the net's group compare with
    // itself, so it excludes nothing.
    if ((!pattern.empty() && !LstrWildMatch(NameStr(net.name), pattern.c_str())) ||
        net.group != group.value_or(net.group))
      continue;
    AltPut(kKindNet, id, 0, &net);
    found = true;
  }
  if (!found) dialogs::refuse(0, kNoMatch);
}

}  // namespace

std::vector<int> freeViasOfSelectedNets() {
  std::vector<int> ids;
  // A free via belongs to the selection when its net is in the open edit, so this list is empty
  // when no net is loaded.
  for (int id = 1; id <= boardHeader().componentCount; ++id)
    if (FrViaIsFreeVia(id, 0) && AltGetObj(kKindNet, FrViaGetNetId(id))) ids.push_back(id);
  return ids;
}

bool netViaDialog() {
  constexpr int kWidth = 40, kLines = 16;
  const int vias = boardHeader().viaPadstackCount;
  const bool usesList = vias > kMostCheckBoxes;
  dialogs::Form form(kViaTitle);
  if (usesList) form.listBox(kViaList, kWidth, kLines);
  for (int via = 1; via <= vias; ++via) {
    // The boxes start out as the first selected net has them, though the other nets may differ.
    const bool isListed = isInViaList(AltGetFirst(kKindNet), via);
    if (usesList) {
      form.addEntry(kViaList, viaLabel(via), via, isListed);
    } else {
      form.box(kFirstVia + via, isListed, 1, ud::kThreeInRow);
      form.rename(kFirstVia + via, viaLabel(via));
    }
  }
  // Vias count from 1, so index 0 is unused.
  std::vector<bool> allowed(vias + 1);
  const bool accepted = form.run([&] {
    for (int via = 1; via <= vias; ++via)
      allowed[via] = usesList ? form.isChosen(kViaList, via) : form.isChecked(kFirstVia + via);
  });
  if (!accepted) return false;
  // Each rule written takes the next attribute number, so the number must go up only when a rule
  // is really put into the edit.
  int entry = newRecordId(kKindAttribute);
  for (int via = 1; via <= vias; ++via) {
    for (const AltView& net : editEntries(kKindNet)) {
      const DbAttr rule{kAttrNetVia, kKindNet, kKindPadstack,        0, net.id, int16_t(via),
                        0,           0,        allowed[via] ? 1 : 0, {}};
      // Each net is compared for itself, so only those that differ from the answer get a rule.
      if (isInViaList(net.id, via) != allowed[via]) AltPut(kKindAttribute, entry++, 0, &rule);
    }
    if (allowed[via]) offerReplacement(via);
  }
  return true;
}

std::string askNetName(const std::string& label, const std::string& proposal) {
  constexpr int kWidth = 30;
  dialogs::Form form(kNameTitle);
  form.labelledCombo(kNameBox, label.empty() ? LangStr(kNameBox) : label,
                     ud::kSorted | ud::kDropDown | dialogs::Form::kLabelAbove, kWidth, proposal);
  form.addNets(kNameBox);
  std::string name;
  const auto take = [&] {
    name = form.text(kNameBox);
    // An empty name is refused inside the form, so an empty result can only mean that the user
    // cancelled.
    if (name.empty()) throw dialogs::Refusal{kNameBox};
  };
  return form.run(take) ? name : "";
}

int NetSelectDialog() {
  constexpr int kPatternWidth = 24;
  dialogs::Form form(kSelectTitle);
  form.edit(kPattern, kPatternWidth, "");
  form.edit(kGroup, dialogs::Form::kValueWidth, "");
  return form.run([&] { selectNets(form); });
}
