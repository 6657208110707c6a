/*
 * Brings a file's shapes and texts into the board's tables. Each record comes through obstacle()
 * or text(), where mapPlace() first turns its ids into the board's. What belongs to the board
 * itself is then moved and looked for, in a copy by uid, else by place and likeness; what is not
 * found is created, unless the board has deleted it. ofCopy() collects the uids that the file has,
 * and finish() deletes by them what the file has dropped, so it must follow the last record.
 * DrawingOfPart stands apart: it keeps the drawing of one part, to put it back later.
 */
#include "zibdb/core/merge/drawings.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "messages/library.h"
#include "zibdb/base.h"
#include "zibdb/copper_clearing.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/files/old_form.h"
#include "zibdb/core/merge/merge_report.h"
#include "zibdb/core/merge/places.h"
#include "zibdb/core/tables/obstacle_table.h"
#include "zibdb/core/tables/text_table.h"
#include "zibdb/database.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/last_merge.h"
#include "zibdb/message_format.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::merged_drawings;

Point startOf(const DbObs& drawn) { return placeOf(drawn.corner[0]); }
Point startOf(const DbText& text) { return {text.x, text.y}; }

std::string nameOf(const DbObs& drawn) {
  const std::string kind = LangStr(ObsKindName(drawn.kind));
  return drawn.net > 0 ? messageText(kOfNet, kind, NameStr(NetGetPtr(drawn.net)->name)) : kind;
}
std::string nameOf(const DbText& text) { return messageText(kText, text.text); }

template <class Drawing>
void report(int message, const Drawing& drawn) {
  const std::string layer =
      drawn.layer != 0 ? NameStr(LevGetPtr(drawn.layer)->name) : LangStr(kEveryLayer);
  reportMerge(messageText(message, nameOf(drawn), placeText(startOf(drawn)), layer));
}

/// Both kinds of drawings are merged alike.
struct Shapes {
  using Record = DbObs;
  static constexpr int kKind = kKindObstacle;
  static constexpr Aspect kAspect = kBoardShape;
  static constexpr int kLeftOut = kObsNotInExtents;
  static auto& records() { return activeDb->obstacles->records; }
  static int find(int32_t uid) { return ObsFindUID(uid); }
  static int create() { return ObsCreate(); }
  static void put(int id, DbObs* record) { ObsPut(id, record); }
};
struct Texts {
  using Record = DbText;
  static constexpr int kKind = kKindText;
  static constexpr Aspect kAspect = kBoardText;
  static constexpr int kLeftOut = kTextNotInExtents;
  static auto& records() { return activeDb->texts->records; }
  static int find(int32_t uid) { return TextFindUID(uid); }
  static int create() { return TextCreate(); }
  static void put(int id, DbText* record) { TextPut(id, record); }
};

/// Makes `length` the other one when only rounding lies between them.
void snap(int32_t& length, int32_t other) {
  if (isSameLength(length, other)) length = other;
}

/// In the old form it is a whole number of these units.
void snapClearance(int32_t& clearance, int32_t other) {
  const int unit = OldUnits(activeDb->header).width;
  // With a unit of 10, the file's 40 and the board's 47 both give 4, and as 40 is whole, it
  // becomes 47. Of 43 and 47 neither is whole, so only snap() may still join them.
  const bool isWhole = clearance % unit == 0 || other % unit == 0;
  if (isWhole && clearance / unit == other / unit) clearance = other;
  snap(clearance, other);
}

/// The place in the board's drawing where the file's stands, and its size.
void snap(DbObs& record, const DbObs& other) {
  snap(record.width, other.width), snap(record.fillPitch, other.fillPitch);
  snapClearance(record.clearance, other.clearance);
  for (int i = 0; i < std::min(record.cornerCount, other.cornerCount); i++) {
    DbCrn& corner = record.corner[i];
    snap(corner.x, other.corner[i].x), snap(corner.y, other.corner[i].y);
    snap(corner.width, other.corner[i].width);
    // A width of zero on either side is no difference: the file's corner takes what the board has,
    // be it the zero or the other width.
    if (corner.width == 0 || other.corner[i].width == 0) corner.width = other.corner[i].width;
  }
}

void snap(DbText& record, const DbText& other) {
  snap(record.x, other.x), snap(record.y, other.y);
  snap(record.height, other.height), snap(record.strokeWidth, other.strokeWidth);
  snap(record.radius, other.radius);
}

/// TextFindSame leaves free texts out.
bool isFreeTextThere(const DbText& text) {
  const auto isSame = [&](int, const DbText& other) {
    // Lengths must agree exactly here; isTextThere() snaps those of the board's own texts before.
    // Of the flags only the mirroring counts.
    return other.type == text.type && other.layer == text.layer && other.x == text.x &&
           other.y == text.y && other.rotation == text.rotation && other.height == text.height &&
           other.strokeWidth == text.strokeWidth && !std::strcmp(other.text, text.text) &&
           ((other.flags ^ text.flags) & kTextMirrored) == 0;
  };
  return text.type == kTextFree && activeDb->texts->records.findOwned(text.owner, 1, isSame) != 0;
}

int drawingsGone = 0;  ///< in the last merge

}  // namespace

int drawingsGoneInLastMerge() { return drawingsGone; }

DrawingOfPart::DrawingOfPart(int part) : part_(part), wasOnBottom_(isOnBottom(part)) {
  // Part 7 owns its drawings as -7. Shapes vary in length with their corners, so they are kept as
  // bytes.
  const auto& shapes = activeDb->obstacles->records;
  for (int id = shapes.first(-part); id != 0; id = shapes.next(id))
    shapes_.push_back(bytesOf(*shapes.at(id)));
  const auto& texts = activeDb->texts->records;
  for (int id = texts.first(-part); id != 0; id = texts.next(id)) texts_.push_back(*texts.at(id));
}

void DrawingOfPart::restore(DrawingMerge& drawings) const {
  drawings.deleteOf(-part_);
  // The side is compared with that at construction, so the object must be made before the part is
  // changed or turned over.
  const bool isTurnedOver = isOnBottom(part_) != wasOnBottom_;
  const ScratchObs shape;
  for (const auto& bytes : shapes_) {
    std::memcpy(shape.get(), bytes.data(), bytes.size());
    if (isTurnedOver) MirrorObs(shape.get(), 0);
    ObsPut(ObsCreate(), shape.get());
  }
  for (DbText text : texts_) {
    if (isTurnedOver) MirrorText(&text, text.x);
    TextPut(TextCreate(), &text);
  }
}

void DrawingMerge::deleteOf(int owner) {
  // All ids are gathered before the first is deleted, since the walk needs each record to find the
  // next.
  const auto idsOf = [owner](const auto& records) {
    std::vector<int> ids;
    for (int id = records.first(owner); id != 0; id = records.next(id)) ids.push_back(id);
    return ids;
  };
  deleteRecords(kKindObstacle, idsOf(activeDb->obstacles->records));
  deleteRecords(kKindText, idsOf(activeDb->texts->records));
}

/// False when the owner or the layer has no counterpart: the thing has no place then.
template <class Drawing>
bool DrawingMerge::mapPlace(int kind, Drawing& record) const {
  const int owner = record.owner, layer = record.layer;
  if (owner < 0 && merge_.known.parts[-owner].isLeftOut) return false;
  mapIds(kKindFootprint, merge_.footprints, kind, &record);
  // The owner is already the board's footprint here. One that stays keeps its own drawing, so the
  // file's is dropped.
  if (merge_.footprintsThatStay.contains(record.owner)) return false;
  if (owner < 0) mapIds(kKindComponent, merge_.components, kind, &record);
  mapIds(kKindLayer, merge_.layers, kind, &record);
  // Zero stands for the board itself or for every layer, and also for a missing counterpart. Layer
  // 5 that became 0 has lost its place; a layer that was 0 before has not.
  return (owner == 0) == (record.owner == 0) && (layer == 0) == (record.layer == 0);
}

void DrawingMerge::obstacle(DbObs& record) {
  if (record.flags & kObsNotInExtents || !mapPlace(kKindObstacle, record)) return;
  if (record.net > 0) record.net = int16_t(merge_.nets[record.net]);
  // Net 0 comes from the file itself or from a net that maps to nothing; both are stored as no
  // net.
  if (record.net == 0) record.net = kNoNet;
  for (int i = 0; i < record.cornerCount; i++) {
    DbCrn& corner = record.corner[i];
    corner.layer = uint8_t(merge_.layers[corner.layer]);
    if (record.owner != 0) continue;
    // The mark for a missing coordinate must stay as it is: moved along, it would pass for a real
    // place.
    if (corner.x != kNoCoordinate) corner.x += merge_.way.x;
    if (corner.y != kNoCoordinate) corner.y += merge_.way.y;
  }
  // This has to precede the test for copper, which goes by the kind; otherwise the layer might not
  // be noted.
  if (record.flags & kObsFromSeedsOnly) record.kind = kObsCopperPour;
  if (isAmong(kDrawnCopper, record.kind) || record.kind == kObsCopperPour)
    layersOfFile_.noteCopper(record.layer,
                             merge_.scope.changeOf(record.uid, record.uid, kBoardShape));
  if (record.owner == 0) return ofBoard(record);
  if (ObsFindSame(1, 0, &record, 0) == 0) create<Shapes>(record);
}

template <class Table>
int DrawingMerge::create(typename Table::Record& record) const {
  record.uid = merge_.uidOfNew(record.uid, Table::find);
  record.name = -1;
  const int id = Table::create();
  Table::put(id, &record);
  return id;
}

/// In a copy they are known by their unique ids, wherever they are. The id of what has come, else
/// 0.
template <class Table>
int DrawingMerge::ofCopy(typename Table::Record& record) {
  const Changed change = merge_.scope.changeOf(record.uid, record.uid, Table::kAspect);
  const int id = Table::find(record.uid);
  // Noted before any return: what stays as the board has it must also count as present in the file
  // when deleteGone() looks.
  inFile_.insert(record.uid);
  // A uid that is found on a drawing of a part or footprint does not count as the board's own.
  if (id == 0 || Table::records().at(id)->owner != 0)
    return merge_.deletions.hasDeleted(kBoard, change) ? 0 : create<Table>(record);
  if (!change.inFile || change.isAlike) return 0;
  // The record replaces the board's as a whole, so the board's name has to be carried over first.
  record.name = Table::records().at(id)->name;
  // When both sides have changed it, the file's version wins, and the user is told.
  if (change.onBoard) report(kChangedByBoth, record);
  Table::put(id, &record);
  return id;
}

template <class Table>
void DrawingMerge::deleteGone() {
  // Deleting waits until the loop is over, so that the ids hold and report() can still read each
  // record.
  std::vector<int> gone;
  for (int id = 1; id <= Table::records().count(); ++id) {
    const auto& drawn = *Table::records().at(id);
    // Drawings with this flag are turned away before their uid is noted, so they would all seem to
    // be gone from the file.
    const bool isBoards = drawn.owner == 0 && !(drawn.flags & Table::kLeftOut);
    if (!isBoards || inFile_.contains(drawn.uid)) continue;
    const Changed change = merge_.scope.changeOf(drawn.uid, drawn.uid, Table::kAspect);
    if (merge_.deletions.hasDeleted(kFile, change)) gone.push_back(id), report(kIsGone, drawn);
  }
  drawingsGone += int(gone.size());
  deleteRecords(Table::kKind, gone);
}

void DrawingMerge::finish() {
  drawingsGone = 0;
  // Only kinds that were loaded are compared. Without its flag, a kind would have no uids in the
  // set, and all of it would look deleted.
  if (merge_.scope.isCopy() && merge_.flags & kLoadObstacles) deleteGone<Shapes>();
  if (merge_.scope.isCopy() && merge_.flags & kLoadTexts) deleteGone<Texts>();
  // This comes after the deletions, so an outline that has just gone no longer counts. When the
  // file has brought none, nothing is checked.
  if (bringsOutline_ && ObsCheckBoardOutline() != 0)
    reportMerge(LangStr(texts::merge_report::kTwoOutlines));
}

void DrawingMerge::ofBoard(DbObs& record) {
  if (merge_.scope.isCopy()) {
    const int come = ofCopy<Shapes>(record), id = come != 0 ? come : ObsFindUID(record.uid);
    bringsOutline_ |= come != 0 && record.kind == kObsBoardOutline;
    // When nothing was taken over, a drawing that the board has not changed is the same on both
    // sides and is noted as such. One that only the board has changed is not noted.
    const bool isInBoth = !merge_.scope.changeOf(record.uid, record.uid, kBoardShape).onBoard;
    if (come != 0 || (id != 0 && isInBoth)) merge_.origins.noteDrawing(id, come != 0);
    return;
  }
  // Filled at the first need, as copies go by uid and never get here.
  if (!obstaclePlaces_) {
    obstaclePlaces_.emplace();
    for (int id = ObsBoardFirst(); id != 0; id = ObsNext(id))
      obstaclePlaces_->add(placeOf(ObsGetPtr(id)->corner[0]), id);
  }
  const Point at = placeOf(record.corner[0]);
  int id = obstaclePlaces_->find(at, [&](int other) { return isSame(other, record, record.net); });
  // Fixed before the second search: a drawing that was there on another net is also noted as new.
  const bool isNew = id == 0;
  if (isNew && merge_.updates())  // or on another net, as a pour for which there was no room
    id = obstaclePlaces_->find(at, [&](int other) {
      // Comparing with the drawing's own net leaves the net out of account. Two equal shapes of
      // the file, on nets 3 and 4, must not both claim one of the board's, or the second would
      // overwrite the net that the first has set.
      return !merge_.origins.isDrawnByFile(other) && isSame(other, record, ObsGetPtr(other)->net);
    });
  if (id == 0) {
    id = create<Shapes>(record);
    bringsOutline_ |= record.kind == kObsBoardOutline;
    // Without this, a drawing that the file has twice would come twice.
    obstaclePlaces_->add(at, id);
  } else if (merge_.updates()) {
    update(id, record);
  }
  merge_.origins.noteDrawing(id, isNew);
}

/// Whether the board's drawing is the file's, were that of this net. Who was saved in the old form
/// has lost the order in which pours give way to each other, and more (snap()).
bool DrawingMerge::isSame(int id, const DbObs& record, int net) const {
  // Snapping works on a copy, since the caller still needs the file's own lengths for the next
  // candidate or for create().
  const ScratchObs snapped;
  std::memcpy(snapped.get(), &record, obstacleSize(record.cornerCount));
  snap(*snapped, *ObsGetPtr(id));
  snapped->net = int16_t(net);
  // The order never makes a difference here; update() sees to it afterwards.
  snapped->pourOrder = ObsGetPtr(id)->pourOrder;
  return ObsFindSame(id, 0, snapped.get(), 0) == id;
}

void DrawingMerge::update(int id, const DbObs& record) const {
  const DbObs& former = *ObsGetPtr(id);
  // A zero does not replace an order: 0 from the file leaves the board's 3, but 2 from the file
  // replaces it.
  const int order = record.pourOrder != 0 ? record.pourOrder : former.pourOrder;
  if (former.net == record.net && former.pourOrder == order) return;
  const ScratchObs drawn;
  // Starts from the board's record, so that its unrounded lengths stay and only net and order
  // change.
  ObsGet(id, drawn.get());
  drawn->net = record.net, drawn->pourOrder = int16_t(order);
  ObsPut(id, drawn.get());
}

void DrawingMerge::text(DbText& record) {
  if (record.flags & kTextNotInExtents || !mapPlace(kKindText, record)) return;
  if (record.owner == 0) {
    record.x += merge_.way.x;
    record.y += merge_.way.y;
  }
  if (record.owner == 0 && merge_.scope.isCopy()) return void(ofCopy<Texts>(record));
  if (isTextThere(record)) return;
  const int id = create<Texts>(record);
  // The places exist by now: isTextThere() has filled them for any text of the board itself.
  if (record.owner == 0) textPlaces_->add({record.x, record.y}, id);
}

bool DrawingMerge::isTextThere(const DbText& record) {
  if (record.owner != 0) return TextFindSame(1, 0, &record, 0) || isFreeTextThere(record);
  DbText other;
  if (!textPlaces_) {
    textPlaces_.emplace();
    for (int id = TextBoardFirst(); id != 0; id = TextNext(id))
      TextGet(id, &other), textPlaces_->add({other.x, other.y}, id);
  }
  return textPlaces_->find({record.x, record.y}, [&](int id) {
    // Each candidate needs a fresh copy, or lengths snapped to one text would be compared with the
    // next.
    DbText snapped = record;
    TextGet(id, &other), snap(snapped, other);
    return TextFindSame(id, 0, &snapped, 0) == id || isFreeTextThere(snapped);
  }) != 0;
}
