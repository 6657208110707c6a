// A board file as its loaders read it: one record after another in the current form, with the
// names that belong to it, and nothing in it that a table would object to.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "zibdb/core/files/record_check.h"
#include "zibdb/core/files/record_stream.h"

class BoardFile {
 public:
  /// Throws BadFile, as `next` does, when there is no such file or it is no board file.
  explicit BoardFile(const char* path);
  /// The same from its start, whatever has become of the file since.
  BoardFile again() const { return BoardFile(reader_); }

  /// The kind of the next record, kKindFileEnd after the last one.
  int next();

  template <class Record>
  Record& record() {
    return *reinterpret_cast<Record*>(record_.get());
  }
  template <class Record>
  const Record& record() const {
    return *reinterpret_cast<const Record*>(record_.get());
  }
  const FileContents& contents() const { return contents_; }
  int position(int kind) const { return contents_.count[kind]; }  ///< of the current record
  int revision() const { return reader_.revision(); }

  bool hasHeader() const { return contents_.count[kKindHeader] > 0; }
  const dbView& header() const { return *header_; }  ///< the defaults while there is none
  bool isOld() const { return old_; }                ///< the file is in the 7.0 form

  /// The text that belongs to the record's name field `index`.
  const char* name(int index) const { return index < nameCount_ ? names_[index].c_str() : ""; }
  /// Makes the current record's names in the active database and writes them to `record`,
  /// which is that record or a copy of it.
  void createNames(void* record) const;

 private:
  explicit BoardFile(RecordReader reader);
  int readRecord();
  void addName(const char* text);
  void checkNames(int kind) const;
  bool unknownIsWhole(int length) const;

  RecordReader reader_;
  std::unique_ptr<std::byte[]> record_, oldRecord_;
  std::unique_ptr<dbView> header_;
  FileContents contents_ = {};
  std::vector<std::string> names_;
  int nameCount_ = 0;
  size_t nameBytes_ = 0;
  int kind_ = 0;
  bool old_ = false;
};
