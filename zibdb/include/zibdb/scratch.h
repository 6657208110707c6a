// Room for a whole record, taken from the stack of scratch buffers and given back on every way
// out. The content is undefined until it is written.
#pragma once

#include "zibdb/base.h"

template <class Record>
class Scratch {
  static_assert(sizeof(Record) <= kMaxRecordSize);

 public:
  Scratch() : record_(static_cast<Record*>(MemAllocUnion())) {}
  ~Scratch() { MemFreeUnion(record_); }
  Scratch(const Scratch&) = delete;
  Scratch& operator=(const Scratch&) = delete;

  Record* get() const { return record_; }
  Record* operator->() const { return record_; }
  Record& operator*() const { return *record_; }

 private:
  Record* record_;
};

using ScratchConn = Scratch<DbConn>;
using ScratchObs = Scratch<DbObs>;
using ScratchSym = Scratch<DbSym>;
using ScratchPack = Scratch<DbPack>;
using ScratchStrokes = Scratch<TextStrokes>;
