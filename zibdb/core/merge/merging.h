// What the rooms of a merge share: the file that is being read, and where its things are on the
// board.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <map>
#include <set>
#include <vector>

#include "zibdb/board_tables.h"
#include "zibdb/core/database/record_table.h"
#include "zibdb/core/files/board_file.h"
#include "zibdb/core/merge/counterparts.h"
#include "zibdb/core/merge/deletions.h"
#include "zibdb/core/merge/file_scope.h"
#include "zibdb/core/merge/origins.h"
#include "zibdb/core/merge/places.h"
#include "zibdb/core/merge/way_to_board.h"
#include "zibdb/database.h"
#include "zibdb/files.h"

/// From the file's ids to the board's; 0 for what has no counterpart.
class FileIds {
 public:
  static constexpr int kMaxId = 32767;

  FileIds() : map_(kMaxId + 1) {}
  int operator[](int id) const { return id >= 0 && id <= kMaxId ? map_[id] : 0; }
  void set(int id, int boardId) { map_[id] = int16_t(boardId); }
  bool holds(int boardId) const { return boardId > 0 && std::ranges::count(map_, boardId) != 0; }
  const int16_t* map() const { return map_.data(); }

 private:
  std::vector<int16_t> map_;
};

struct Merging {
  Merging(const FileScope& ofFile, int loadFlags) : scope(ofFile), flags(loadFlags) {}

  bool updates() const { return updatesBoard(flags); }
  /// The board's kind of vias that is the file's; 0 where it lacks that.
  int viaKind(int padstackInFile) const {
    const int own = padstacks[padstackInFile];
    return own <= boardHeader().viaPadstackCount ? own : 0;
  }
  const Counterpart& partInFile() const { return known.parts[file->position(kKindComponent)]; }
  const Counterpart& netInFile() const { return known.nets[file->position(kKindNet)]; }
  /// Of what came from the file, or has the same unique id there.
  Changed changeOf(int32_t uid, int32_t aspect) const {
    const auto inFile = uidsInFile.find(uid);
    return scope.changeOf(uid, inFile != uidsInFile.end() ? inFile->second : uid, aspect);
  }
  /// New things of a copy keep theirs, and the next merge knows them by that; 0: they get one.
  int32_t uidOfNew(int32_t inFile, int (*find)(int32_t uid)) const {
    return scope.isCopy() && find(inFile) == 0 ? inFile : 0;
  }

  /// Of what many parts share and both sides know by its name. A template is merged for that.
  bool bringsNews(int32_t uid, int32_t uidInFile, Aspect aspect) {
    uidsInFile[uid] = uidInFile;
    return scope.isTemplate() || scope.changeOf(uid, uidInFile, aspect).inFile;
  }

  const FileScope& scope;
  const int flags;
  const Counterparts known{scope, flags};
  const Deletions deletions{scope, known};
  const double factor = unitOfFile(scope.version());  ///< from its base units to the board's
  const Point way = wayToBoard(scope, known);         ///< from its origin to the board's
  BoardFile* file = nullptr;                          ///< at the record that is being merged
  std::vector<DbAttr> swapsInFile;                    ///< with the board's ids
  Origins origins;
  FileIds layers, padstacks, footprints, packages, components, nets;
  std::set<int> footprintsThatStay;       ///< with what they draw
  Places otherVias;                       ///< in tracks of the file, of kinds that the board lacks
  std::map<int32_t, int32_t> uidsInFile;  ///< by those on the board
};

/// A record that is kept has its own length, not that of its type.
template <class Record>
std::vector<std::byte> bytesOf(const Record& record) {
  const auto* const bytes = reinterpret_cast<const std::byte*>(&record);
  return {bytes, bytes + recordSize(record)};
}

/// Makes the ids of one kind in a record of the file those of the board.
inline void mapIds(int kind, const FileIds& ids, int recordKind, void* record) {
  KindRenumberRefs(kind, ids.map(), FileIds::kMaxId, recordKind, record);
}
