/*
 * Turns the raw records of a stream into checked ones in the current form. Each call of next()
 * gathers the names that precede a record, converts the record if the file is old, checks both and
 * leaves the result in one buffer, which the next call overwrites. Damage to the file as a whole
 * is thrown as BadFile, while a single record that fails its check is skipped with its names.
 * createNames then needs an active database, since only there do the texts become name numbers.
 */
#include "zibdb/core/files/board_file.h"

#include <cstring>
#include <utility>

#include "messages/library.h"
#include "platform/text.h"
#include "zibdb/base.h"
#include "zibdb/core/database/name_table.h"
#include "zibdb/core/database/record_names.h"
#include "zibdb/core/files/old_form.h"
#include "zibdb/database.h"

namespace {

constexpr int kMaxNames = 9603;
constexpr size_t kMaxNameBytes = 48 << 20;  ///< what a name table surely takes

/// Names travel on past records of these kinds, to the next one that has some.
bool leavesNames(int kind) {
  return kind == kKindRoutingStrategy || kind == kKindPlacementStrategy ||
         kind == kKindConnection || kind == kKindNote;
}

/// Names in other records may be those of files, which another letter does not find.
bool isFoundByName(int kind, const DbAttr& attribute) {
  return kind == kKindLayer || kind == kKindPadstack || kind == kKindFootprint ||
         kind == kKindPackage || kind == kKindComponent || kind == kKindNet ||
         kind == kKindObstacle || kind == kKindText || kind == kKindPinMap ||
         (kind == kKindAttribute && attribute.majorKind == kKindComponent);
}

RecordReader readerOf(const char* path) {
  RecordReader reader;
  if (!reader.open(path)) throw BadFile{texts::file_faults::kUnreadable};
  return reader;
}

}  // namespace

BoardFile::BoardFile(const char* path) : BoardFile(readerOf(path)) {}

BoardFile::BoardFile(RecordReader reader)
    : reader_(std::move(reader)),
      record_(std::make_unique<std::byte[]>(kMaxRecordSize)),
      oldRecord_(std::make_unique<std::byte[]>(kMaxRecordSize)),
      header_(std::make_unique<dbView>()) {
  // Until the header record comes, header() and the limits in contents_ are those of a default
  // board.
  DbDefault(kKindHeader, header_.get(), 1);
  contents_.layerCount = header_->layerCount;
  contents_.viaPadstackCount = header_->viaPadstackCount;
  // A copied reader may stand anywhere in the file, and again() has to begin at the file tag.
  reader_.seek(0);
  int kind;
  const int fault = reader_.read(&kind, record_.get(), false);
  if (kind == 0 && streamFault(fault) == texts::file_faults::kUnknownVersion)
    throw BadFile{texts::file_faults::kUnknownVersion};
  if (kind != kKindFileTag) throw BadFile{texts::file_faults::kNoBoardFile};
}

int BoardFile::readRecord() {
  int kind;
  const int length = reader_.read(&kind, record_.get(), old_);
  // With kind 0 the reader's length is a fault code. The 0 returned below is another matter: it
  // makes next() skip the record.
  if (kind == 0) throw BadFile{streamFault(length)};
  if (kind == kKindUnknown && !unknownIsWhole(length)) return 0;
  return kind;
}

int BoardFile::next() {
  if (!leavesNames(kind_)) nameCount_ = 0;
  for (;;) {
    kind_ = readRecord();
    if (kind_ == kKindName) {
      addName(reinterpret_cast<const char*>(record_.get()));
      continue;
    }
    if (kind_ == kKindFileEnd) return kind_;
    if (kind_ == kKindFileTag) throw BadFile{texts::file_faults::kTwoBoards};
    // This comes before the conversion because the header itself may be in the old form.
    if (kind_ == kKindHeader) old_ = usesOldForm(record<dbView>());
    if (old_ && hasOldForm(kind_)) {
      // Only the pointers change places, so the conversion reads one buffer and writes the other.
      std::swap(record_, oldRecord_);
      fromOldForm(kind_, oldRecord_.get(), OldUnits(*header_), record_.get());
    }
    if (kind_ != 0) checkNames(kind_);
    if (isFoundByName(kind_, record<DbAttr>()))
      for (int i = 0; i < nameCount_; ++i) names_[i] = platform::withoutTwins(names_[i]);
    // A refused record takes its names with it, or the next record would get them as its own.
    if (kind_ != 0 && checkRecord(kind_, record_.get(), contents_)) break;
    nameCount_ = 0;
  }
  if (kind_ == kKindHeader) *header_ = record<dbView>();
  return kind_;
}

void BoardFile::addName(const char* text) {
  if (nameCount_ == kMaxNames) throw BadFile{texts::file_faults::kLooseNames};
  // The strings stay when nameCount_ goes back to 0, and later names reuse them.
  if (nameCount_ == int(names_.size())) names_.emplace_back();
  std::string& name = names_[nameCount_++] = platform::utf8(text);
  if (name.size() > kMaxNameLength) {
    LogStrStr("A name is too long and was cut: ", name.c_str());
    name.resize(platform::fitting(name, kMaxNameLength).size());
  }
  // This sum is never set back, so the limit of 50331648 bytes holds for all names of the file
  // together.
  nameBytes_ += name.size();
  if (nameBytes_ > kMaxNameBytes) throw BadFile{texts::file_faults::kManyNames};
}

void BoardFile::checkNames(int kind) const {
  int least = 0, most = kMaxNames;
  switch (kind) {
    case kKindHeader:
      most = 2 * record<dbView>().drillSymbolCount + 4;
      break;
    case kKindLayer:
    case kKindComponent:
      least = 1, most = 3;
      break;
    case kKindReport:
      least = 1, most = 4;
      break;
    case kKindFootprint:
      // Names are matched by position, so the number must be exact: 8 pads need 9 names, and a
      // package of 8 pins needs 17.
      least = most = 1 + record<DbSym>().padCount;
      break;
    case kKindPackage:
      least = most = 1 + 2 * record<DbPack>().pinCount;
      break;
    default:
      return;
  }
  if (nameCount_ < least || nameCount_ > most) throw BadFile{texts::file_faults::kNamesMissing};
}

/// A record of another version is kept as it is, so only its own frame can be checked.
bool BoardFile::unknownIsWhole(int length) const {
  const auto& unknown = *reinterpret_cast<const DbUnknown*>(record_.get());
  // The product is taken in 64 bits: a damaged nameCount of 1 << 30 would overflow an int and
  // might pass.
  if (length >= int(sizeof unknown) && unknown.length <= length && unknown.nameCount >= 0 &&
      int64_t{sizeof unknown} + int64_t{4} * unknown.nameCount <= unknown.length)
    return true;
  LogStr("Left out a damaged record of an unknown kind");
  return false;
}

void BoardFile::createNames(void* record) const {
  // Texts go to the name fields in the order of the visit; fields beyond the last text get an
  // empty one.
  int next = 0;
  forEachName(kind_, record, false, [&](NameField field) { field.set(NameCreate(name(next++))); });
}
