/*
 * Judges for each side of a copy whether what it lacks may count as deleted. The constructor
 * counts the parts that both share and those that a side lacks though its history knows them, and
 * so fixes the answer for hasDeleted(). Files that are no copies keep the initial true, so nothing
 * counts as deleted there.
 */
#include "zibdb/core/merge/deletions.h"

#include <algorithm>
#include <set>

#include "zibdb/attributes.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/database.h"
#include "zibdb/pin.h"

/// Both sides have got it from there, each with a unique id of its own.
static bool isOfOneNetlist(const FilePart& part, int id) {
  DbAttr own;
  return part.idInNetlist != 0 && AttrGet(kAttrIdInNetlist, kKindComponent, id, 0, &own) &&
         own.value == part.idInNetlist;
}

Deletions::Deletions(const FileScope& file, const Counterparts& known) : file_(file) {
  if (!file.isCopy()) return;
  std::set<int> inBoth;
  int common = 0, lacking[2] = {}, all[2] = {};  // parts
  for (size_t i = 1; i < known.parts.size(); ++i) {
    const FilePart& part = file.parts()[i];
    const int id = known.parts[i].id;
    inBoth.insert(id);
    if (part.isVia) continue;
    ++all[kFile];
    common += id != 0 && (CompGetPtr(id)->uid == part.uid || isOfOneNetlist(part, id));
    lacking[kBoard] += id == 0 && hasHad(kBoard, part.uid);
  }
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    if (isFreeVia(id)) continue;
    ++all[kBoard];
    lacking[kFile] += !inBoth.contains(id) && hasHad(kFile, CompGetPtr(id)->uid);
  }
  const bool areTwoDesigns = 2 * common <= std::min(all[kBoard], all[kFile]);
  // Twelve common parts allow a loss of four, as 3 * 4 is not above 12; with five, the side may be
  // a piece.
  for (const Side side : {kBoard, kFile})
    mayLack_[side] = areTwoDesigns || (lacking[side] > 1 && 3 * lacking[side] > common);
}

/// A part may have got another name or place since, but hardly all of it is new.
bool Deletions::hasHad(Side side, int32_t uid) const {
  const SaveHistory &own = side == kBoard ? activeDb->saves : file_.saves(),
                    &other = side == kBoard ? file_.saves() : activeDb->saves;
  // The search needs the notes sorted by uid. One noted save that this side knows is enough.
  const auto notes = std::ranges::equal_range(other.noted, uid, {}, &Noted::uid);
  return std::ranges::any_of(notes, [&](const Noted& item) { return own.knows(item.save); });
}
