// What has to be given back on every way out.
#pragma once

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
