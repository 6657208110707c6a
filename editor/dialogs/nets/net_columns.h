// What the dialogs for nets share.
#pragma once

#include "editor/dialogs/forms/record_edit.h"

namespace dialogs {

/// Of the nets sheet.
enum NetColumn {
  kWidthsColumn = 0x04,
  kRoutingColumn = 0x08,
  kShareColumn = 0x10,
  kWeightColumn = 0x20,
  kReconnectionColumn = 0x40,
  kWholeNet = 0x7F,
};

using NetEdit = RecordEdit<DbNet>;

std::vector<int> signalLayers();
bool runNetLengthsDialog();

}  // namespace dialogs
