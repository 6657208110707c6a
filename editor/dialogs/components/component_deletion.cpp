// Asks before components are deleted, and ends the edit where nobody else does.
#include <algorithm>
#include <set>

#include "editor/dialogs/forms/record_edit.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/edits/commit.h"
#include "editor/edits/component_edits.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/library/library_manager.h"
#include "messages/base.h"
#include "messages/dialogs.h"
#include "zibdb.h"
#include "zibdb/busy_cursor.h"

namespace dialogs {

namespace {

using namespace texts::component_deletion;

bool goesUnasked(const std::vector<AltView>& entries) {
  const auto allAre = [&](int kinds) {
    return std::ranges::all_of(entries, [=](auto& one) { return FrViaIsFreeVia(one.id, kinds); });
  };
  return std::ranges::any_of(entries, [](auto& one) { return one.flags & kAltExists; }) ||
         allAre(kFreeViaOrTestPoint) || allAre(kJumper);
}

void ask(const std::vector<AltView>& entries) {
  confirm(0, entries.size() == 1 ? messageText(kDeleteOne, componentName(entries[0].id))
                                 : messageText(kDeleteMany, entries.size()));
  const auto connected =
      std::ranges::count_if(entries, [](auto& one) { return ConnCompFirst(one.id) != 0; });
  if (connected > 0) confirm(0, messageText(kSoManyConnected, connected));
}

/// Discards the open edit and begins anew with the components as the board has them: what a drag
/// has done to them, to their tracks and nets is not to be stored with the deletion.
void takeAsStored(const std::vector<int>& components) {
  while (AltGetDepth() > 0) AltPopKeepingUndo(0);
  AltPush();
  for (const int id : components) putInEdit(kKindComponent, id, CompGetPtr(id), 0);
}

}  // namespace

}  // namespace dialogs

int UcCompDelete(int asks) {
  using namespace dialogs;
  const bool commits = !Ui || !Ui->graphic;
  const std::vector<AltView> entries = selectedEntries(kKindComponent);
  const bool isDone = attempt([&] {
    if (asks && !goesUnasked(entries)) ask(entries);
    const BusyCursor busy;
    std::vector<int> components;
    for (const AltView& entry : entries)
      if (KindIdValid(kKindComponent, entry.id)) components.push_back(entry.id);
    takeAsStored(components);
    deleteComponents(components);
  });
  if (!isDone) {
    if (commits) AltPop(0), UStatusText(LangStr(texts::shared::kCancelled));
    return 0;
  }
  if (LibManUsesOwnDb() || (Ui && Ui->kind == kPlaceWindow))
    changeHeader([](dbView& header) { header.flags |= kPendingConnections; });
  if (commits) commitEdit();
  return 1;
}
