/*
 * Compares a caller's header bytewise with the board's present one and writes it only on a
 * difference.
 */
#include "editor/shell/settings/board_settings.h"

#include <cstring>

#include "zibdb/database.h"
#include "zibdb/drawing.h"

bool storeSettings(dbView header) {
  dbView before = boardHeader();
  if (std::memcmp(&before, &header, sizeof header) == 0) return false;
  if (!drawSettings.editsLibrary) header.modified = 1;
  DbPut(&header);
  return true;
}
