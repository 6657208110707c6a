/*
 * Decides whether a file is a copy of the open board and gathers what the two share. The
 * constructor reads the records in file order and pairs parts and nets with the board's by uid.
 * From the paired parts it learns the way between the two boards and moves the file's places along
 * it. Only then does it count pairs that are alike against pairs that differ. The free functions
 * answer questions about parts of the open board.
 */
#include "zibdb/core/merge/copied_board.h"

#include <algorithm>

#include "zibdb/attributes.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/merge/rounding.h"
#include "zibdb/corners.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/pin.h"
#include "zibdb/routed_copper.h"

namespace {

Point placeOf(const DbComp& part) { return {part.x, part.y}; }

// One likeness is enough: present name, first name or place. The place must already have been
// moved to the board.
bool isSame(const FilePart& part, int component) {
  return part.name == NameStr(CompGetPtr(component)->name) ||
         part.firstName == firstNameOf(component) || isInPlaceOf(part, component);
}

bool isSame(const FileNet& net) {
  // With 3 pins in common and 2 others it is the same net under a new name; with none of either,
  // only the name decides.
  const bool isRenamed = net.common > 0 && net.common >= net.others;
  return isRenamed || net.name == NameStr(NetGetPtr(net.onBoard)->name);
}

}  // namespace

std::string firstNameOf(int component) {
  DbAttr former;
  const bool isRenamed = AttrGet(kAttrFormerName, kKindComponent, component, 0, &former);
  // Without the attribute the part was never renamed, and its present name is the first.
  return NameStr(isRenamed ? former.name : CompGetPtr(component)->name);
}

ToldName toldNameOf(int component) {
  DbAttr told;
  if (!AttrGet(kAttrToldName, kKindComponent, component, 0, &told)) return {};
  return {NameStr(told.name), told.extra};
}

int partOfUid(int32_t uid) {
  const int id = uid != 0 ? CompFindUID(uid) : 0;
  return id != 0 && !isFreeVia(id) ? id : 0;
}

bool isInNet(int component, int pin, const std::string& name) {
  const int net = netOfPad(component, pin);
  // A pad without a net matches no name.
  return net > 0 && name == NameStr(NetGetPtr(net)->name);
}

bool isInPlaceOf(const FilePart& part, int component) {
  return isSamePlace(part.place, placeOf(*CompGetPtr(component)));
}

CopiedBoard::CopiedBoard(BoardFile file) {
  read(file);
  // Holds references into `parts`, which must not grow from here on.
  std::vector<std::pair<const FilePart&, int>> known;  // with their ids on the board
  for (const FilePart& part : parts)
    if (const int id = part.isVia ? 0 : partOfUid(part.uid); id != 0) known.emplace_back(part, id);
  // Every known part is noted before the way is asked for, since it rests on all of them.
  for (const auto& [part, id] : known) way.notePart(part.placeInFile, placeOf(*CompGetPtr(id)));
  const Point wayToBoard = way.get();
  // Until here `place` is still at its default, so isInPlaceOf means nothing earlier.
  for (FilePart& part : parts) part.place = moved(way.inUnitsOfBoard(part.placeInFile), wayToBoard);

  int same = 0, other = 0;
  for (const auto& [part, id] : known) ++(isSame(part, id) ? same : other);
  for (FileNet& net : nets) {
    if (net.onBoard == 0) continue;
    ++(isSame(net) ? same : other);
    // The uid matched by chance: the name differs and most pins lie elsewhere, so the pairing is
    // undone.
    if (!isSame(net) && net.others > 0) net.onBoard = 0;
  }
  // A tie is not enough, so a file that shares nothing (0 against 0) is no copy.
  isCopy = same > other;
}

bool CopiedBoard::isNewerThanCopy(int32_t uid) const {
  // The initial maximum means that no shared uid was found, and then nothing counts as newer.
  const bool isAgeKnown = lastBeforeCopy_ != std::numeric_limits<int32_t>::max();
  return isAgeKnown && !isOlderThanCopy(uid);
}

bool CopiedBoard::isBrought(const FilePart& part) const {
  return isNewerThanCopy(part.uid) && partOfUid(part.uid) != 0;
}

bool CopiedBoard::isMadeTwice(const FileNet& net) const {
  const int id = NetFind(net.name.c_str());
  return id != 0 && isNewerThanCopy(net.uid) && isNewerThanCopy(NetGetPtr(id)->uid);
}

void CopiedBoard::read(BoardFile& file) {
  for (int kind = file.next(); kind != kKindFileEnd; kind = file.next()) {
    if (kind == kKindHeader) way.readHeader(file.header());
    if (kind == kKindComponent) {
      const auto& part = file.record<DbComp>();
      // The present name stands in as first name until an attribute brings another.
      parts.push_back({file.name(0), file.name(0), file.name(2), part.uid,
                       !(part.flags & kCompCopied), isFreeVia(part), placeOf(part)});
      parts.back().pads = file.contents().padsOfComponent(file.position(kKindComponent));
    }
    if (kind == kKindNet) noteNet(file.record<DbNet>(), file.name(0));
    if (kind == kKindConnection) noteConnection(file.record<DbConn>());
    if (kind == kKindObstacle) noteObstacle(file.record<DbObs>());
    if (kind == kKindText) noteUid(file.record<DbText>().uid, TextFindUID);
    if (kind == kKindAttribute) noteFormerName(file.record<DbAttr>(), file.name(0));
  }
}

/// Of a record to which a merge gives a new one: who shares it has it from before the copy.
void CopiedBoard::noteUid(int32_t uid, int (*findOnBoard)(int uid)) {
  // Uids count down, so the lowest shared one is the latest from before the copy. If that is 500,
  // then 620 is older than the copy and 499 newer.
  if (findOnBoard(uid) != 0) lastBeforeCopy_ = std::min(lastBeforeCopy_, uid);
}

void CopiedBoard::noteNet(const DbNet& net, const std::string& name) {
  noteUid(net.uid, NetFindUID);
  const int id = NetFindUID(net.uid);
  // Appended in file order behind the placeholder at 0, so the index is the net's id in the file.
  nets.push_back({name, net.uid, id});
}

void CopiedBoard::noteConnection(const DbConn& connection) {
  eachEnd(connection, [&](Pin pad) {
    const size_t part = pad.component, net = connection.net;
    // A negative id becomes a huge size_t and fails here too, as does a reference to something not
    // yet read.
    if (part >= parts.size() || net >= nets.size()) return;
    const int id = nets[net].onBoard;
    if (const int there = partOfUid(parts[part].uid); there != 0)
      ++(netOfPad(there, pad.pad) == id ? nets[net].common : nets[net].others);
    parts[part].nets[pad.pad] = id != 0 ? NameStr(NetGetPtr(id)->name) : nets[net].name;
  });
}

void CopiedBoard::noteObstacle(const DbObs& drawn) {
  noteUid(drawn.uid, ObsFindUID);
  // Only drawings that belong to the board itself and count for its extents can show the way.
  const bool isOfBoard = drawn.owner == 0 && !(drawn.flags & kObsNotInExtents);
  if (const int id = isOfBoard ? ObsFindUID(drawn.uid) : 0; id != 0)
    way.noteDrawing(placeOf(drawn.corner[0]), placeOf(ObsGetPtr(id)->corner[0]));
}

void CopiedBoard::noteFormerName(const DbAttr& former, const std::string& name) {
  const bool isTold = former.key == kAttrToldName;
  if ((!isTold && former.key != kAttrFormerName) || former.majorKind != kKindComponent) return;
  // A minor id other than 0 names a pin. The pair is kept even if the part's own id proves out of
  // range below.
  if (former.minorId != 0) swapped.insert({former.word, name});
  if (former.majorId <= 0 || former.majorId >= std::ssize(parts)) return;
  FilePart& part = parts[former.majorId];
  if (former.minorId != 0)
    part.swappedPins.insert(former.minorId);
  else
    isTold ? void(part.told = {name, former.extra}) : void(part.firstName = name);
}
