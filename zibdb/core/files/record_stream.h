// The frames of a board file: one record after another, each behind its kind and length.
//
// What a reader hands on is whole: as long as its kind and its own count say, never longer than
// a scratch buffer, with terminated texts. What it means is for others to check.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "platform/files.h"
#include "zibdb/records.h"

/// Whether a database of this version keeps its records in the 7.0 forms in files.
inline bool usesOldForm(const dbView& header) {
  return header.versionMajor < 7 || (header.versionMajor == 7 && header.versionMinor == 0);
}

class RecordReader {
 public:
  bool open(std::string_view path);
  /// The length of the next record; an error code with kind 0 when it is damaged.
  int read(int* kind, void* record, bool oldForm);
  int revision() const { return revision_; }  ///< in the last file tag read
  size_t position() const { return at_; }
  bool seek(size_t position);

 private:
  std::shared_ptr<const std::string> bytes_;  ///< copies of a reader read the same
  size_t at_ = 0;
  int revision_ = 0;
};

/// What an error code of `RecordReader::read` means: a message.
int streamFault(int code);

class RecordWriter {
 public:
  explicit RecordWriter(std::string_view path) : file_(path) {}
  bool isOpen() const { return file_.isOpen(); }
  /// File tags are filled in; everything else is written as it stands, in the given form.
  bool write(int kind, void* record, bool oldForm);
  bool commit();  ///< false when anything failed: the old file is as it was

 private:
  platform::SafeWriter file_;
  bool failed_ = false;
};
