// What has to be given back on every way out.
#pragma once

#include "editor/base/meanwhile.h"
#include "zibdb/busy_cursor.h"
#include "zibdb/views.h"

/// The hourglass, then the cursor of idle views.
class WaitCursor {
 public:
  WaitCursor() { USetCursor(kCursorBusy); }
  ~WaitCursor() { USetCursor(kCursorIdle); }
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
