// What has to be given back on every way out.
#pragma once

#include <utility>

#include "zibdb/tools.h"
#include "zibdb/views.h"

/// The hourglass, then the arrow.
class WaitCursor {
 public:
  WaitCursor() { USetCursor(1); }
  ~WaitCursor() { USetCursor(2); }
  WaitCursor(const WaitCursor&) = delete;
  WaitCursor& operator=(const WaitCursor&) = delete;
};

/// The hourglass, then whatever was there.
class BusyCursor {
 public:
  BusyCursor() : before_(USetCursor(1)) {}
  ~BusyCursor() { USetCursor(before_); }
  BusyCursor(const BusyCursor&) = delete;
  BusyCursor& operator=(const BusyCursor&) = delete;

 private:
  const int before_;
};

/// A setting has another value for a while.
template <class T>
class Meanwhile {
 public:
  Meanwhile(T& setting, T value) : setting_(setting), before_(std::exchange(setting, value)) {}
  ~Meanwhile() { setting_ = before_; }
  Meanwhile(const Meanwhile&) = delete;
  Meanwhile& operator=(const Meanwhile&) = delete;

 private:
  T& setting_;
  const T before_;
};

/// The current window changes its kind: what is mapped anew meanwhile is not painted yet.
class KindSwitch {
 public:
  KindSwitch() : block_(Ui->block) { Ui->flags |= kWinPanning; }
  ~KindSwitch() {
    block_->record.flags &= ~kWinPanning;
    if (Ui) Ui->flags &= ~kWinPanning;
  }
  KindSwitch(const KindSwitch&) = delete;
  KindSwitch& operator=(const KindSwitch&) = delete;

 private:
  WinBlock* block_;
};
