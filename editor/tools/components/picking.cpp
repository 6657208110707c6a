// Picking components at the pointer and in a box.
#include "editor/tools/components/picking.h"

#include <optional>

#include "editor/edits/component_edits.h"
#include "editor/placer/placer.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/frame/windows.h"
#include "editor/tools/common/session.h"
#include "editor/views/views.h"
#include "messages/tools.h"
#include "zibdb/exact_distances.h"
#include "zibdb/layer_table.h"

using namespace tools;

namespace {

using namespace texts::component_edits;

bool isBlockTool() { return Ui->tool == kBlockTool; }
bool isComponentTool() { return Ui->tool == kComponentTool; }

/// Whether the component is of the sort that the tool's mode names.
bool isWantedSort(const DbComp& component) {
  // With no sort in the tool's flags, ordinary components alone fit. With both bits set, either
  // sort does.
  const int wanted = Ui->toolFlags & kFreeViaOrTestPoint;
  const int sort = component.freeVia & kFreeViaOrTestPoint;
  return wanted != 0 ? (sort & wanted) != 0 : sort == 0;
}

// The jumper bit must agree both ways: jumpers are not offered without it, nor other parts with
// it.
bool isOffered(const DbComp& component) {
  return !(component.flags & kCompNotPlaced) &&
         (component.freeVia & kJumper) == (Ui->toolFlags & kJumper);
}

// ---------------------------------------------------------------- at the pointer

Extents pickBoxOf(int id, const DbComp& component) {
  Extents box = boxOf(component);
  // A box without width says nothing about the part's extent, so it is gathered from the part's
  // obstacles as they lie on the board.
  if (box.xMin != box.xMax) return box;
  if (Ui->tool == kPinTool) return {};
  const ScratchObs placed;
  for (int obstacle = ObsCompFirst(id); obstacle != 0; obstacle = ObsNext(obstacle)) {
    ObsGetAbs(obstacle, id, placed.get());
    include(box, boxOf(*placed));
  }
  return box;
}

/// The current layer if the pad has copper there, else the first on which it has; 0 for none.
int pickLayerOf(int padstack) {
  // The layer must be one for routing as well; a padstack's shape on another layer does not count.
  const auto hasCopper = [=](int layer) {
    return LevGetPtr(layer)->flags & kLayerRouting && ThruIsDefined(padstack, layer);
  };
  if (padstack == 0) return 0;
  if (KindIdValid(kKindLayer, Ui->layer) && hasCopper(Ui->layer)) return Ui->layer;
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
    if (hasCopper(layer)) return layer;
  return 0;
}

/// A part without pads, such as a logo or an enclosure's drawing, may cover half the board. So a
/// click takes it only with a tool that is for whole parts.
bool takesWithoutPads() { return isBlockTool() || (isComponentTool() && toolOfClick == kNoTool); }

/// Where a click might mean something else, it must hit a pad.
bool needsExactPick() {
  // The block tool wants a hit in all windows. Other tools accept a near miss in the place window,
  // and elsewhere while neither the automatic tool nor a via mode is on.
  if (isBlockTool()) return true;
  return Ui->kind != kPlaceWindow && (prefs.autoTool || Ui->toolFlags & kFreeViaOrTestPoint);
}

/// What has copper of the current layer under the pointer comes before all else: first the sort
/// that the tool is for, as a via may lie in a pad. Then the nearest counts.
struct Search {
  ComponentHit hit;
  // Compared from left to right, with false before true and the smaller distance first.
  std::tuple<bool, bool, int, bool> best{true, true, INT_MAX, true};

  // With a via of the wanted sort inside a pad of another, both under the pointer, the via offers
  // {false, false, ...} and wins even if the pad's centre is nearer. Away from the pointer the
  // second element is false for all, so distance decides and the sort breaks ties. On a full tie
  // the first offer stays.
  void offer(int away, ComponentHit candidate, bool isUnderPointer = false) {
    const bool isOther = !isWantedSort(latestComp(candidate.component));
    const std::tuple offered{!isUnderPointer, isUnderPointer && isOther, away, isOther};
    if (offered < best) best = offered, hit = candidate;
  }

  void offerPads(int id, const DbComp& component) {
    const int pads = padCountOf(component);
    if (pads == 0 && takesWithoutPads())
      offer(distance({component.x, component.y}, pointer()), {id, 0, Ui->layer});
    // Counts down, so of two equal pads the one with the higher number wins.
    for (int index = pads; index >= 1; --index) {
      DbSymPad pad;
      SymGetPadFromAlt(&component, index, &pad);
      const int layer = pickLayerOf(pad.padstack), away = distance({pad.x, pad.y}, pointer());
      // A pad without copper on a routing layer has no figure to measure, so its centre must lie
      // within one placement grid step.
      const bool hits = layer != 0
                            ? gap(Figure::disc(pointer()), *Figure::pad(id, index, layer)) == 0
                            : away <= boardHeader().placementGridX;
      if (!hits && needsExactPick()) continue;
      const bool isCurrent = layer != 0 && layer == Ui->layer;
      // The added 1 prefers the current layer between pads at the same distance: 40 stays 40 there
      // and becomes 41 elsewhere.
      offer(away + !isCurrent, {id, index, layer != 0 ? layer : 1}, hits && isCurrent);
    }
  }
};

bool isVisibleForPick(const DbComp& component) {
  return (isBlockTool() && prefs.blockSelectInvisible) || CompPickVisible(&component);
}

/// Asks about a lock. The first change takes it off.
bool mayMove(const DbComp& component) {
  const std::string name = NameStr(component.name);
  const bool isVia = component.freeVia & kFreeViaOrTestPoint;
  // A fixed component is refused without a question; a lock can be overridden by the answer.
  if (component.flags & kCompFixed) {
    UStatusBeep(messageText(kIsFixed, name).c_str());
    return false;
  }
  if (!(component.flags & kCompLocked)) return true;
  const char* const sort =
      component.freeVia & kTestPoint ? LangStr(kTestPointName) : LangStr(kFreeViaName);
  const std::string question =
      isVia ? messageText(kViaIsLocked, sort, name) : messageText(kIsLocked, name);
  return askAboutClicked(question.c_str());
}

/// The tool's mode and grid follow what is picked, for as long as it is held.
void adaptMode(const DbComp& picked) {
  // Kept from the first pick, so that further picks do not replace the flags to return to.
  if (!placeEdit.ownFlags) placeEdit.ownFlags = Ui->toolFlags;
  int sort = picked.freeVia & kFreeViaOrTestPoint;
  // Keeps the bits that all held components share. A free via together with an ordinary part
  // leaves 0, which is the mode for ordinary components. The new one is not in the edit yet, so
  // its bits come from `picked`.
  for (const AltView& entry : editEntries(kKindComponent)) sort &= recordOf<DbComp>(entry).freeVia;
  Ui->toolFlags = sort | (Ui->toolFlags & kJumper);
  usePlacementGrid();
  const dbView& header = boardHeader();
  if (sort != 0) Ui->gridX = Ui->gridY = header.viaGrid != 0 ? header.viaGrid : header.routingGrid;
}

// Locked and fixed members stay out of the edit unless the caller overrides that. The head is
// already in the edit and is passed over.
void pickMembers(int head, bool overridesLocks) {
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    const DbComp& member = *CompGetPtr(id);
    if (member.cluster != head || AltGetObj(kKindComponent, id)) continue;
    if (member.flags & (kCompLocked | kCompFixed) && !overridesLocks) continue;
    pickRecord(kKindComponent, id, &member);
  }
}

// With the component tool the pad is 0, which stands for the whole part.
void probe(const ComponentHit& hit) {
  const int pad = isComponentTool() ? 0 : hit.pad;
  if (inLibrary())
    SendProbe(kKindFootprint, CompGetPtr(hit.component)->footprint, pad, 0);
  else
    SendProbe(kKindComponent, hit.component, pad, 1);
}

// ---------------------------------------------------------------- in a box

bool isInBox(const DbComp& component, const Extents& box) {
  if (!isWantedSort(component) || !isOffered(component) || component.flags & kCompFixed)
    return false;
  // A cluster counts by its origin alone, while another component must lie in the box entirely.
  const bool inside = component.cluster != 0 ? isInside({component.x, component.y}, box)
                                             : contains(box, boxOf(component));
  return inside && CompPickVisible(&component);
}

const char* lockedQuestion() {
  if (Ui->toolFlags & kTestPoint) return LangStr(kTestPointsLocked);
  if (Ui->toolFlags & kFreeVia) return LangStr(kFreeViasLocked);
  return LangStr(kComponentsLocked);
}

}  // namespace

ComponentHit componentAtPointer() {
  Search search;
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    const DbComp& component = latestComp(id);
    if (!isOffered(component)) continue;
    // With the automatic tool other sorts are let through, because UpPick() then adapts the mode
    // to what was hit.
    if (isComponentTool() && !prefs.autoTool && !isWantedSort(component)) continue;
    // What is already held cannot be picked again, except with the block tool.
    if (AltGetObj(kKindComponent, id) && !isBlockTool()) continue;
    if (component.cluster == 0) {
      if (isInside(pointer(), pickBoxOf(id, component)) && isVisibleForPick(component))
        search.offerPads(id, component);
    } else if (component.cluster == id) {
      // A cluster is hit through its head, anywhere within its radius. Members other than the head
      // match neither branch.
      const int away = distance({component.x, component.y}, pointer());
      if (away <= component.clusterRadius && isVisibleForPick(component))
        search.offer(away, {id, 0, Ui->layer});
    }
  }
  return search.hit;
}

int UpPick() {
  if (!routerIsReady() || !UpInit()) return 0;
  const ComponentHit hit = componentAtPointer();
  if (hit.component == 0) return 0;
  probe(hit);
  const DbComp component = *CompGetPtr(hit.component);
  // Asked before the edit is opened, so a refusal leaves nothing to close.
  if (isComponentTool() && !mayMove(component)) return 0;

  WinSetLayer(hit.layer);
  openEdit();
  // Must precede putInEdit(), so that adaptMode() sees the earlier entries apart from the new one.
  if (prefs.autoTool) adaptMode(component);
  putInEdit(kKindComponent, hit.component, &component, kAltPicked | kAltJustPicked);
  // Notes which pad was hit, with 0 for the component as a whole.
  AltLoadPtr(AltGetObj(kKindComponent, hit.component))->view.key2 = int16_t(hit.pad);
  if (isComponentTool()) DrawAltLast();
  // The members join before UpStartDrag(), which counts the picked components. A locked head gets
  // here after a yes, and that answer then covers its members, too.
  if (isComponentTool() && component.cluster != 0)
    pickMembers(hit.component, component.flags & kCompLocked);
  UpStartDrag();
  // UpStartDrag() empties `pickedAt`, so this cannot come earlier.
  if (isComponentTool() && isFollowing()) placeEdit.pickedAt = pointer();
  return 1;
}

// Returns 1 when at least one component was picked and the drag has begun.
int UpPickArea() {
  if (!Ui || !UpInit()) return 0;
  openEdit();
  const Extents box = dragBox();
  std::optional<bool> unlocks;
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    const DbComp& component = *CompGetPtr(id);
    if (!isInBox(component, box)) continue;
    if (component.flags & kCompLocked) {
      // One question covers all locked components in the box. After a no they are left out, while
      // the unlocked ones are still picked.
      if (!unlocks) unlocks = UAskOkCancel(lockedQuestion()) != 0;
      if (!*unlocks) continue;
    }
    pickRecord(kKindComponent, id, &component);
  }
  const int first = AltGetFirst(kKindComponent);
  // Nothing was picked, so the edit opened above must not stay behind empty.
  if (first == 0) {
    closeEditIfEmpty();
    UBeep();
    return 0;
  }
  SendProbe(kKindComponent, first, 0, 0);
  UpStartDrag();
  return 1;
}

// One pad with copper on a visible track layer is enough. A component without such copper, or
// without a footprint, also counts as visible, as no layer could hide it. The result is 0 when all
// its copper is on hidden layers.
int CompPickVisible(const DbComp* component) {
  bool hasCopper = false;
  for (int pad = component->footprint != 0 ? SymPads(component->footprint) : 0; pad >= 1; --pad) {
    const int padstack = SymGetThru(component->footprint, pad);
    for (int layer = 1; padstack != 0 && layer <= boardHeader().layerCount; ++layer) {
      if (!carriesTracks(layer) || !ThruIsDefined(padstack, layer)) continue;
      if (LevelIsVisible(layer, 1)) return 1;
      hasCopper = true;
    }
  }
  return !hasCopper;
}
