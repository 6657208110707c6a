/*
 * Moves records between board files and memory: a prefix of kind and length, then the body. The
 * reader holds the whole file and compares each known record's length with what its kind, or the
 * count inside it, asks for. The writer derives lengths by the same rules. The DbFile functions
 * share one reader and one writer. A direction must be opened before it is used, and only closing
 * a written file commits it. The active database's version chooses the form there.
 */
#include "zibdb/core/files/record_stream.h"

#include <cstring>
#include <memory>

#include "messages/library.h"
#include "zibdb/base.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/files/old_form.h"
#include "zibdb/database.h"
#include "zibdb/files.h"

namespace {

// Goes to and from the file as raw bytes, so field order and sizes are part of the file format.
struct Prefix {
  int16_t kind;
  uint16_t length;
};

/// Kinds whose length follows from a count inside the record.
struct CountedKind {
  int kind;
  // Where an int16_t count lies, in bytes from the start of the record.
  int countOffset;
  int head, element;        ///< current form
  int oldHead, oldElement;  ///< 7.0 form
  // The largest count that is still accepted.
  int limit;
  int error, oldError;
};

// A footprint with a count of 3 takes 52 + 20 * 3 = 112 bytes, or 48 + 16 * 3 = 96 in the old
// form.
constexpr CountedKind kCountedKinds[] = {
    {kKindFootprint, 8, 52, 20, 48, 16, kMaxPads, 21150, 21156},
    {kKindPackage, 8, 32, 16, 32, 16, kMaxPads, 21151, 21151},
    {kKindConnection, 34, 36, 20, 36, 12, kMaxCorners, 21175, 21157},
    {kKindObstacle, 46, 52, 20, 48, 12, kMaxCorners + 1, 21180, 21158},
};

const CountedKind* countedKind(int kind) {
  for (const CountedKind& counted : kCountedKinds)
    if (counted.kind == kind) return &counted;
  // Null sends the callers on to the kinds of fixed length.
  return nullptr;
}

/// The length that the record's own count asks for, -1 for an impossible count.
int countedLength(const CountedKind& kind, const void* record, bool oldForm) {
  int16_t count;
  // Copied rather than cast, since a body may start at an odd address within the file's bytes.
  std::memcpy(&count, static_cast<const char*>(record) + kind.countOffset, sizeof count);
  // The -1 equals no length that a prefix can hold, so the reader's comparison refuses such a
  // record.
  if (count < 0 || count > kind.limit) return -1;
  return oldForm ? kind.oldHead + kind.oldElement * count : kind.head + kind.element * count;
}

bool isText(int kind) { return kind == kKindName || kind == kKindNote; }

// Other kinds are handed on by the reader as kKindUnknown.
bool isKnown(int kind) {
  return (kind > 0 && kind <= kKindFileEnd) || kind == kKindDcode || kind == kKindPinMap;
}

/// Length of the known kinds without a text or a count.
int fixedLength(int kind, bool oldForm) {
  if (kind == kKindFileTag || kind == kKindFileEnd) return sizeof(DbFileTag);
  return kind == kKindAttribute && oldForm ? kOldAttributeSize : DbSizeOf(kind, nullptr);
}

constexpr int kMaxText = 256;  ///< with its end

/// Fills `record` up to the kind's length with what a new record has there.
void pad(int kind, void* record, const char* body, int length) {
  if (kind == kKindReport && !activeDb)
    std::memset(record, 0, sizeof(DbReport));  // its defaults need a name table
  else
    DbDefault(kind, record, 1);
  // Overwrites only the first `length` bytes; the fields behind them keep their defaults.
  std::memcpy(record, body, length);
  if (kind != kKindHeader) return;
  auto* header = static_cast<dbView*>(record);
  // Has to follow the copy, to override even version numbers that the short body brought.
  header->versionMajor = header->versionMinor = 0;  // a short header is an old one
}

void fillTag(DbFileTag* tag, bool oldForm) {
  std::memset(tag->banner, 0, sizeof tag->banner);
  std::strcpy(tag->banner, oldForm ? "Zorva INC., Vantry Database V7.00"
                                   : "Zorva INC., Vantry Database V9.2.3\x1a");
  // Either value lies outside 10 to 99, the range that the reader refuses.
  tag->generation = oldForm ? 501 : 7;
  tag->revision = oldForm ? 49 : 3;
}

int lengthToWrite(int kind, const void* record, bool oldForm) {
  if (isText(kind)) {
    // Counts the terminator, so a text of 255 characters just fits.
    const int length = int(std::strlen(static_cast<const char*>(record))) + 1;
    if (length > kMaxText) ComErrInt(kind == kKindName ? 21195 : 21196, length);
    return length;
  }
  if (const CountedKind* counted = countedKind(kind)) {
    const int length = countedLength(*counted, record, oldForm);
    int16_t count;
    std::memcpy(&count, static_cast<const char*>(record) + counted->countOffset, sizeof count);
    if (length < 0)
      ComErrInt(kind == kKindFootprint ? 21190
                : kind == kKindPackage ? 21191
                                       : counted->error,
                count);
    return length;
  }
  if (kind == kKindNode) return sizeof(DbNode);
  // Such a record carries its length itself, as no table here has it.
  if (kind == kKindUnknown) return static_cast<const DbUnknown*>(record)->length;
  if (!isKnown(kind)) ComErrInt(21197, kind);
  return fixedLength(kind, oldForm);
}

}  // namespace

bool RecordReader::open(std::string_view path) {
  at_ = 0;
  revision_ = 0;
  auto bytes = std::make_shared<std::string>();
  const bool isRead = platform::readFile(path, *bytes);
  // Replaced even after a failure, so nothing of the former file is read again. Copies of this
  // reader keep the former bytes.
  bytes_ = std::move(bytes);
  return isRead;
}

bool RecordReader::seek(size_t position) {
  // The very end is allowed; reading there gives 21186. Whether a record starts at the position is
  // not checked.
  if (position > bytes_->size()) return false;
  at_ = position;
  return true;
}

// `kindOut` stays 0 until a record has passed. A broken prefix or a cut-off body leaves the
// position where it was; a record refused later has already been passed over.
int RecordReader::read(int* kindOut, void* record, bool oldForm) {
  *kindOut = 0;
  Prefix prefix;
  const std::string& bytes = *bytes_;
  // The position never exceeds the size, so this unsigned subtraction cannot wrap.
  if (bytes.size() - at_ < sizeof prefix) return 21186;
  std::memcpy(&prefix, bytes.data() + at_, sizeof prefix);
  // The upper bound also limits the copies below: the caller's buffer must hold kMaxRecordSize
  // bytes.
  if (prefix.kind <= 0 || prefix.length == 0 || prefix.length > kMaxRecordSize) return 21187;
  const int kind = prefix.kind, length = prefix.length;
  const char* body = bytes.data() + at_ + sizeof prefix;
  if (bytes.size() - at_ - sizeof prefix < size_t(length)) return 21188;
  at_ += sizeof prefix + length;

  if (!isKnown(kind)) {
    std::memcpy(record, body, length);
    *kindOut = kKindUnknown;
    return length;
  }
  if (isText(kind)) {
    // The first zero must be the last byte: "ab" passes with length 3, but not with 4 and two
    // zeros.
    if (length > kMaxText || std::memchr(body, 0, length) != body + length - 1) return 21160;
    std::memcpy(record, body, length);
    *kindOut = kind;
    return length;
  }
  if (const CountedKind* counted = countedKind(kind)) {
    // The body must reach past the count before that is read: with the count at 8, at least 10
    // bytes.
    if (length < counted->countOffset + 2 || countedLength(*counted, body, oldForm) != length)
      return oldForm ? counted->oldError : counted->error;
    std::memcpy(record, body, length);
    *kindOut = kind;
    return length;
  }

  const int expected = fixedLength(kind, oldForm);
  if (kind == kKindFileTag || kind == kKindFileEnd) {
    if (length != expected) return 21120;
    DbFileTag tag;
    std::memcpy(&tag, body, sizeof tag);
    revision_ = tag.revision;
    if (tag.generation >= 10 && tag.generation <= 99) return 21124;
  }
  // A shorter record is filled up with defaults, a longer one cut to the part known here. Either
  // way the length returned is the expected one, not that in the file.
  if (length < expected)
    pad(kind, record, body, length);
  else
    std::memcpy(record, body, expected);
  *kindOut = kind;
  return expected;
}

int streamFault(int code) {
  switch (code) {
    case 21186:
    case 21188:
      return texts::file_faults::kTruncated;
    case 21187:
      return texts::file_faults::kNoRecord;
    case 21120:
    case 21124:
      return texts::file_faults::kUnknownVersion;
    case 21160:
      return texts::file_faults::kDamagedText;
    // Also takes the codes of the counted kinds, such as 21175 and 21157.
    default:
      return texts::file_faults::kWrongLength;
  }
}

bool RecordWriter::write(int kind, void* record, bool oldForm) {
  if (kind == kKindFileTag || kind == kKindFileEnd)
    fillTag(static_cast<DbFileTag*>(record), oldForm);
  const Prefix prefix = {int16_t(kind), uint16_t(lengthToWrite(kind, record, oldForm))};
  if (file_.write(&prefix, sizeof prefix) && file_.write(record, prefix.length)) return true;
  // Stays set, so that one lost record prevents the commit even if later writes succeed.
  failed_ = true;
  return false;
}

bool RecordWriter::commit() { return !failed_ && file_.commit(); }

// ------------------------------------------------------- the one stream that callers share

namespace {

struct SharedStream {
  std::unique_ptr<RecordReader> reader;
  std::unique_ptr<RecordWriter> writer;
  int errors = 0;    ///< since a file was last opened
  int revision = 0;  ///< in the last file tag read
};
SharedStream shared;

// Without an active database the current form applies.
bool oldFormInForce() { return activeDb && usesOldForm(activeDb->header); }

}  // namespace

int DbFileOpen(const char* path, int direction) {
  bool opened = false;
  if (direction == 'r') {
    if (shared.reader) ComErrVoid(21110);
    auto reader = std::make_unique<RecordReader>();
    // Shared only once it is open, so a failed opening leaves nothing to close.
    if ((opened = reader->open(path))) shared.reader = std::move(reader);
  } else if (direction == 'w') {
    if (shared.writer) ComErrVoid(21111);
    auto writer = std::make_unique<RecordWriter>(path);
    if ((opened = writer->isOpen())) shared.writer = std::move(writer);
  } else {
    ComErrInt(21105, direction);
  }
  shared.errors = opened ? 0 : 1;
  return opened;
}

int DbFileClose(int direction) {
  if (direction == 'r') {
    if (!shared.reader) ComErrVoid(21140);
    shared.reader.reset();
  } else if (direction == 'w') {
    if (!shared.writer) ComErrVoid(21143);
    // After any error the writer is dropped without a commit; a failed commit counts as an error
    // itself.
    if (shared.errors == 0 && !shared.writer->commit()) shared.errors++;
    shared.writer.reset();
  } else {
    ComErrInt(21148, direction);
  }
  return shared.errors == 0;
}

int DbRead(int* kind, void* record) {
  if (!shared.reader) ComErrVoid(21181);
  const int result = shared.reader->read(kind, record, oldFormInForce());
  // Kept outside the reader, so that DbFileMinor can still answer after closing.
  shared.revision = shared.reader->revision();
  // Error codes are positive like lengths; only kind 0 tells them apart.
  if (*kind == 0) shared.errors++;
  return result;
}

int DbWrite(int kind, void* record) {
  if (!shared.writer) ComErrVoid(21182);
  if (shared.writer->write(kind, record, oldFormInForce())) return 1;
  shared.errors++;
  return 0;
}

int DbFileMinor() { return shared.revision; }

int DbFileTell() {
  if (!shared.reader) ComErrVoid(21131);
  return int(shared.reader->position());
}

int DbFileSeek(int position) {
  if (!shared.reader) ComErrVoid(21135);
  if (position < 0 || !shared.reader->seek(position)) ComErrInt(21136, position);
  return 1;
}
