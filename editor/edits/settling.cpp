/*
 * Decides whether the open edit has room on the board, and unroutes tracks where that helps. The
 * changed objects are collected once in Changes, and small scopes derived from Judged then narrow
 * what the clearance check looks at: changed tracks against everything, tracks against changed
 * parts and drawings, and a part against its surroundings. The ripping sweep works on the same
 * scopes. Parts are checked before tracks, because unrouting cannot make room between two parts.
 * The scopes refer to the board and the Changes, which must outlive them.
 */
#include "editor/edits/settling.h"

#include <algorithm>

#include "editor/base/preferences.h"
#include "editor/clearances/clearances.h"
#include "editor/edits/edited_copper.h"
#include "editor/edits/judged_objects.h"
#include "editor/edits/refusal.h"
#include "editor/edits/ripping.h"
#include "messages/base.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/edit_level.h"
#include "zibdb/message_format.h"

namespace {

using texts::shared::kNoRoomHere, texts::shared::kRipUp, texts::shared::kTooClose;

/// What the open edit has changed.
struct Changes : CopperObjects {
  explicit Changes(int firstNew) : firstNew(firstNew) {
    take(kKindComponent, parts);
    take(kKindObstacle, obstacles);
    take(kKindText, texts);
    take(kKindConnection, tracks);
    // changedCopper alone would miss a copied connection that equals its stored one; from firstNew
    // on it counts all the same. With INT_MAX the loop adds practically nothing.
    for (const AltView& entry : editEntries(kKindConnection))
      if (entry.id >= firstNew && !(entry.flags & kAltDeleted)) tracks.insert(entry.id);
  }
  void take(int kind, std::set<int>& into) {
    for (const int id : changedCopper(kind)) {
      into.insert(id);
      hasCreated |= !KindIdValid(kind, id);
    }
  }
  /// Copied, or made by the edit when it traced a net anew.
  bool isNew(int track) const { return track >= firstNew || !KindIdValid(kKindConnection, track); }

  bool hasCreated = false;  ///< any of them is not in the tables yet
  const int firstNew;
};

/// The tracks that the edit has changed, where it has, against everything.
class ChangedTracks final : public Judged {
 public:
  ChangedTracks(const IndexedBoard& board, const Changes& changes)
      : Judged(board), changes_(changes) {}

  std::vector<int> connections() const override {
    return {changes_.tracks.begin(), changes_.tracks.end()};
  }
  // A new track is judged as the base class does it. For another one the stored record is compared
  // with the edited one, so that an old violation elsewhere on it does not refuse the edit.
  CornerSpan judgedSpan(int id, const DbConn& connection) const override {
    return changes_.isNew(id) ? Judged::judgedSpan(id, connection)
                              : changedSpan(connection, *ConnGetPtr(id), false);
  }

 private:
  const Changes& changes_;
};

/// All tracks, whole, against the parts and drawings that the edit has changed.
class TracksInTheWay final : public Judged {
 public:
  TracksInTheWay(const IndexedBoard& board, const Changes& changes)
      : Judged(board), changes_(changes) {
    // Picked once, here: the same tracks are looked at again after the ripping, and a change made
    // to the Changes later does not alter the list.
    for (const int id : board.connections())
      if (meetsChange(latestConn(id))) ids_.push_back(id);
  }

  std::vector<int> connections() const override { return ids_; }
  void gatherNearSpan(const DbConn& connection, int first, int last,
                      MzGatherList& list) const override {
    Judged::gatherNearSpan(connection, first, last, list);
    // Dropping the unchanged neighbours keeps a track from being blamed for what it was already
    // too close to.
    std::erase_if(list, [&](const UrObjEntry& object) { return !changes_.has(object); });
  }

 private:
  bool meetsChange(const DbConn& connection) const {
    static MzGatherList near;
    gatherNearSpan(connection, 0, connection.cornerCount - 1, near);
    return !near.empty();
  }

  const Changes& changes_;
  std::vector<int> ids_;
};

/// Where it was before the edit, and where it is.
struct Stand {
  // A part that is not in the tables has no earlier place; there `was` equals `now`, and isNew
  // keeps the two from being compared as if it had stood still.
  explicit Stand(int id)
      : now(latestComp(id)), was(KindIdValid(kKindComponent, id) ? *CompGetPtr(id) : now) {
    const int entry = AltGetObj(kKindComponent, id);
    // A footprint that is in the edit makes the part new as well, since its pads may have moved
    // while its place and rotation stayed.
    isNew = (entry != 0 && isNewRecord(AltLoadPtr(entry)->view)) ||
            AltGetObj(kKindFootprint, now.footprint) != 0;
  }
  DbComp now, was;
  bool isNew;  ///< itself, or in its shape
};

/// Whether two parts stand to each other as they did.
bool standAsBefore(const Stand& a, const Stand& b) {
  // The way to the other part, turned back into the frame of the first. If b lies 100 to the right
  // of a and both are turned a quarter about a, the way turns along and comes out as 100 to the
  // right again.
  const auto inFrameOf = [](const DbComp& one, const DbComp& other) {
    return turned(wayBetween({one.x, one.y}, {other.x, other.y}), -one.rotation);
  };
  return !a.isNew && !b.isNew && inFrameOf(a.now, b.now) == inFrameOf(a.was, b.was) &&
         normalisedAngle(a.now.rotation - b.now.rotation) ==
             normalisedAngle(a.was.rotation - b.was.rotation);
}

/// What a part has come nearer to: not its own pads, nor what has moved along with it, unless all
/// `others` count.
class AroundPart final : public Judged {
 public:
  AroundPart(const IndexedBoard& board, int part, bool others = false)
      : Judged(board), part_(part), stand_(part), others_(others) {}

  void gatherNearBox(const Extents& box, int objClass, int layer,
                     MzGatherList& list) const override {
    Judged::gatherNearBox(box, objClass, layer, list);
    std::erase_if(list, [&](const UrObjEntry& object) {
      // The part that owns the object: pads carry it in id, other things but connections in sub. 0
      // means that no part owns it, and such an object stays in the list.
      const int other = object.kind == kPadEntry          ? object.id
                        : object.kind != kConnectionEntry ? object.sub
                                                          : 0;
      return other != 0 && (other == part_ || (!others_ && standAsBefore(stand_, Stand(other))));
    });
  }

 private:
  const int part_;
  const Stand stand_;
  const bool others_;
};

// A part in a cluster passes without being checked.
bool partsFit(const IndexedBoard& board, const Changes& changes) {
  return std::ranges::all_of(changes.parts, [&](int id) {
    const DbComp& part = latestComp(id);
    return part.cluster != 0 ||
           CheckCompPads({AroundPart(board, id), kCheckCount}, id, &part, 0) != 0;
  });
}

void ripUp(const CheckScope& scope) {
  for (const int id : scope.connections()) {
    const DbConn& connection = latestConn(id);
    // These are marked before the sweep, which in mode 1 passes over excluded entries. Net 0 has
    // no record to ask, hence the test before NetGetPtr.
    const bool isExcluded =
        (connection.flags & (kConnNotSelectable | kConnNoRipUp)) ||
        (connection.net > 0 && (NetGetPtr(connection.net)->flags & kNetNotSelectable));
    if (isExcluded) *scope.marks(id) |= kEntryExcluded;
  }
  CheckConns({scope}, 1);
}

}  // namespace

Settled settleEdit(const std::function<bool()>& mayRip, int firstNew) {
  const Changes changes(firstNew);
  if (changes.isEmpty()) return Settled::kYes;
  const Extents place = copperBoxOf(changes, CopperQuery::kEdited);
  const IndexedBoard board(changes.hasCreated ? nullptr : &place);
  // Asked before the person is, so that nobody agrees to a ripping that could not help.
  if (!partsFit(board, changes)) return Settled::kNoRoom;
  const ChangedTracks changed(board, changes);
  const TracksInTheWay others(board, changes);
  const auto allPass = [&] { return connectionsPass({changed}) && connectionsPass({others}); };
  if (allPass()) return Settled::kYes;
  if (!mayRip()) return Settled::kDeclined;
  // The second sweep sees the tracks as the first has left them, and so rips no more for what is
  // already gone.
  ripUp(changed);
  ripUp(others);
  // Checked again, because the sweep passes over excluded connections, locked segments and arcs.
  return allPass() ? Settled::kYes : Settled::kNoRoom;
}

void clearWayOfMovedParts(bool withClusters) {
  const IndexedBoard board;
  Changes changes(INT_MAX);
  // The clusters must go before TracksInTheWay is made, as that picks its tracks in its
  // constructor.
  if (!withClusters)
    std::erase_if(changes.parts, [](int id) { return latestComp(id).cluster != 0; });
  ripUp(ChangedTracks(board, changes));
  ripUp(TracksInTheWay(board, changes));
}

std::string tellsCrowded(const std::vector<int>& parts, bool withClusters) {
  constexpr int kMostNames = 20;
  const IndexedBoard board;
  const auto tracksPass = [&](std::set<int> ids) {
    Changes changes(INT_MAX);
    changes.parts = std::move(ids);
    return connectionsPass({TracksInTheWay(board, changes)});
  };
  // One check for all parts together: when it passes, the check of the tracks part by part is
  // spared below.
  const bool allPass = tracksPass({parts.begin(), parts.end()});
  std::string names;
  int count = 0;
  for (const int id : parts) {
    const DbComp& part = latestComp(id);
    if (part.cluster != 0 && !withClusters) continue;
    // Here neighbours count even when they have moved along with the part; its own copper alone is
    // left out.
    const AroundPart others(board, id, true);
    if (CheckCompPads({others, kCheckCount}, id, &part, 0) && (allPass || tracksPass({id})))
      continue;
    // Counting goes on past the names: with 23 crowded parts 20 are named, and the dots stand for
    // the other 3.
    if (++count <= kMostNames) names += (count > 1 ? ", " : "") + std::string(NameStr(part.name));
  }
  if (count > kMostNames) names += ", ...";
  return count == 0 ? "" : messageText(kTooClose, names);
}

void settleOrRefuse(int field) {
  if (prefs.allowDrcErrors) return;
  const auto mayRip = [] { return UAskOkCancel(LangStr(kRipUp)) != 0; };
  switch (settleEdit(mayRip)) {
    case Settled::kYes:
      return;
    case Settled::kNoRoom:
      edits::refuse(field, kNoRoomHere);
    case Settled::kDeclined:
      // Without a text, since the person has just pressed Cancel and needs no message.
      throw edits::Refusal{field};
  }
}
