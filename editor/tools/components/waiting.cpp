// Picking among the components that wait to be placed.
#include <span>

#include "editor/dialogs/forms/form.h"
#include "editor/edits/component_edits.h"
#include "editor/placer/placer.h"
#include "editor/sheets/sheets.h"
#include "editor/tools/common/session.h"
#include "editor/tools/components/picking.h"
#include "messages/tools.h"
#include "platform/text.h"

using namespace tools;

namespace {

using namespace texts::waiting_components;

// Radio buttons are numbered from kFirstChoice by the candidate's index, so 30 of them take 52570
// to 52599. Keep that range free of other fields.
enum : int { kCountLine = 52560, kFirstChoice = 52570 };
constexpr size_t kMostButtons = 30;

// ---------------------------------------------------------------- the dialog

void addButtons(dialogs::Form& form, std::span<const int> candidates, int proposal) {
  // Up to 10 candidates stand in one column, 11 to 19 in two, and 20 or more in three.
  constexpr int kMostInOneColumn = 10, kMostInTwoColumns = 19, kColumnWidth = 20;
  const int count = int(candidates.size());
  const int row = count <= kMostInOneColumn    ? ud::kNewRow
                  : count <= kMostInTwoColumns ? ud::kTwoInRow
                                               : ud::kThreeInRow;
  for (int i = 0; i < count; ++i) {
    const DbComp& component = *CompGetPtr(candidates[i]);
    std::string text = filledText("%s.%d ", {NameStr(component.name), padCountOf(component)});
    // Only a single column has room for the footprint's name. In several columns the text is
    // padded instead, so that the buttons line up.
    if (row != ud::kNewRow) {
      text = platform::padded(text, kColumnWidth);
    } else if (component.footprint != 0) {
      const ScratchSym head;
      SymGetHeader(component.footprint, head.get());
      text += NameStr(head->name);
    }
    form.radio(kFirstChoice + i, candidates[i] == proposal, 1, row);
    form.rename(kFirstChoice + i, text);
  }
}

// ---------------------------------------------------------------- taking one

std::vector<int> waitingComponents() {
  // The buffer is made for the largest possible number and then cut to the number that PlNext
  // reports.
  std::vector<int> ids(kMaxComponents);
  ids.resize(PlNext(ids.data(), kMaxComponents));
  return ids;
}

/// When none waits any more, the person may name others.
std::vector<int> candidatesOrRecycled() {
  // An empty result means that there is nothing to pick, and the person has been told or has
  // cancelled; callers just stop.
  std::vector<int> ids = waitingComponents();
  if (!ids.empty()) return ids;
  const int sort = Ui->toolFlags & kFreeVia     ? kFreeVias
                   : Ui->toolFlags & kTestPoint ? kTestPoints
                                                : kComponents;
  const std::string allPlaced = messageText(kAllPlaced, LangStr(sort));
  // With an edit open the person is only told. The criteria dialog is not offered, and the empty
  // list goes back.
  if (AltGetDepth() > 0) return UMessage(allPlaced.c_str()), ids;
  if (!UAskOkCancel((allPlaced + LangStr(kRecycle)).c_str())) return ids;
  USetCursor(kCursorIdle);
  if (!SelectCriteriaDialog()) return ids;
  ids = waitingComponents();
  if (ids.empty()) UMessage(LangStr(kNoneWaits));
  return ids;
}

// A member of a cluster does not count as standing, even when it has been placed.
bool standsOnBoard(int id) {
  DbComp component = *CompGetPtr(id);
  return !(component.flags & kCompNotPlaced) && component.cluster == 0 &&
         !CompIsOffBoard(&component);
}

/// What stays of a cluster is a cluster still, and comes next.
void regroup(int formerHead) {
  // The part that was taken out must already be stored with cluster 0, or this search would find
  // it and put it back into the group. When no member is left, the edit stays empty and no cluster
  // is made.
  AltPush();
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    DbComp member = *CompGetPtr(id);
    if (member.cluster != formerHead) continue;
    member.flags |= kCompNext;
    AltPut(kKindComponent, id, 0, &member);
  }
  if (AltGetMax() > 0) recalcCluster();
  commitToolEdit();
}

// Takes the part out of its cluster and clears the flags that made it wait. A change to its
// placing or its cluster goes through an edit of its own, committed before the caller opens the
// one for the drag.
void stopWaiting(int id) {
  DbComp component = *CompGetPtr(id);
  const int head = std::exchange(component.cluster, 0);
  const bool wasPlaced = !(component.flags & kCompNotPlaced);
  component.flags &= ~(kCompChosen | kCompNotPlaced | kCompNext);
  if (wasPlaced && head == 0) return CompPut(id, &component);  // that it waited is nothing to undo
  AltPush();
  AltPut(kKindComponent, id, 0, &component);
  commitToolEdit();
  // Comes after the commit, since regroup looks for members by what the board holds.
  if (head != 0) regroup(head);
}

// Works on a copy: the shifted position goes into the edit, while the record on the board keeps
// its old one.
void take(int id, bool toPointer) {
  DbComp component = *CompGetPtr(id);
  if (toPointer) moveComponent(component, wayBetween({component.x, component.y}, snapped()));
  pickRecord(kKindComponent, id, &component);
}

}  // namespace

int initPickDialog(int proposal, int count, const int* list) {
  constexpr int kNameWidth = 20;
  const std::span candidates(list, size_t(count));
  // Above 30 candidates the dialog asks for a name instead of showing a button for each.
  const bool byName = candidates.size() > kMostButtons;
  dialogs::Form form(kChoiceTitle);
  if (byName) {
    form.label(kCountLine, messageText(kSoManyWait, count));
    form.edit(kNameField, kNameWidth, NameStr(CompGetPtr(proposal)->name));
  } else {
    form.group(kChoiceGroup, [&] { addButtons(form, candidates, proposal); });
  }
  int chosen = 0;
  // Runs when the person accepts the form; 0 still in chosen means no valid answer, and the form
  // refuses it.
  const auto take = [&] {
    if (byName) chosen = CompFind(form.text(kNameField).c_str());
    for (int i = 0; !byName && i < count; ++i)
      if (form.isChecked(kFirstChoice + i)) chosen = candidates[i];
    if (chosen == 0) dialogs::refuse(0, byName ? kNoSuchComponent : kChooseOne);
  };
  return form.run(take) ? chosen : 0;
}

int UpPickNext(int command) {
  if (!UpInit()) return 0;
  const std::vector<int> candidates = candidatesOrRecycled();
  if (candidates.empty()) return 0;
  int id = candidates.front();
  // Only kPlaceNext asks which one; other commands take the first that waits.
  if (command == cmd::kPlaceNext)
    id = initPickDialog(id, int(candidates.size()), candidates.data());
  if (id == 0) return 0;
  cancelToolEdit();
  SendProbe(kKindComponent, id, 0, 0);
  // Must be asked before stopWaiting, which clears the flag and the cluster that the answer
  // depends on. Afterwards an unplaced part could look as if it stood on the board.
  const bool comesToPointer = !standsOnBoard(id);
  stopWaiting(id);
  openEdit();
  take(id, comesToPointer);
  // A part that already stands somewhere stays there and the pointer goes to it, so the drag
  // starts without a jump.
  if (!comesToPointer) movePointerTo({CompGetPtr(id)->x, CompGetPtr(id)->y});
  UpStartDrag();
  return 1;
}

int UpPickAll() {
  if (!UpInit() || !SelectCriteriaDialog()) return 0;
  std::vector<int> ids = waitingComponents();
  // Locked and fixed parts are left out before the test for an empty list, so a choice of nothing
  // else counts as none waiting.
  std::erase_if(ids, [](int id) { return CompGetPtr(id)->flags & (kCompLocked | kCompFixed); });
  if (ids.empty()) return UMessage(LangStr(kNoneWaits)), 0;
  openEdit();
  // One part always follows the pointer. Several do so only when none of them stands on the board;
  // a single standing one keeps the whole group where it is.
  Ui->followsPointer = ids.size() < 2 || std::ranges::none_of(ids, standsOnBoard);
  // Each part is moved by its own origin to the same snapped point, so several that follow the
  // pointer start on top of each other.
  for (const int id : ids) take(id, Ui->tool == kComponentTool && isFollowing());
  SendProbe(kKindComponent, ids.front(), 0, 0);
  UpStartDrag();
  return 1;
}
