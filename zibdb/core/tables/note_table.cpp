/*
 * Keeps notes as a list that can only be added to or cleared as a whole. Ids start at 1, so note n
 * is at index n - 1, and the count in the header has to change together with the list.
 */
#include "zibdb/core/tables/note_table.h"

#include <climits>
#include <cstring>

#include "zibdb.h"
#include "zibdb/core/database/open_database.h"

namespace {

constexpr int kMaxNoteLength = 255;

DbBlock& database(int place = __builtin_LINE()) { return requireDb(5246201, place); }

void forgetNotes(DbBlock& db) {
  db.notes->texts.clear();
  db.header.noteCount = 0;
}

}  // namespace

void NoteInit() { forgetNotes(database()); }

void NoteClose() { forgetNotes(database()); }

int NoteAdd(const char* text) {
  DbBlock& db = database();
  const size_t length = std::strlen(text);
  // Too long a note is an error, whereas a full table only gives 0.
  if (length > kMaxNoteLength) ComErrInt(5246010, int(length));
  if (db.header.noteCount == SHRT_MAX) return 0;
  db.notes->texts.emplace_back(text);
  db.header.modified = 1;
  return ++db.header.noteCount;
}

void NoteGet(int id, char* out) {
  const auto& texts = database().notes->texts;
  if (id < 1 || id > int(texts.size())) ComErrInt(5246040, id);
  const std::string& text = texts[id - 1];
  // Copies the terminator too, so the caller's buffer needs up to 256 bytes.
  std::memcpy(out, text.c_str(), text.size() + 1);
}

/// Notes cannot be replaced: the text is kept as one more note before the program ends.
void NotePut(int, const char* text) { ComErrInt(5246050, NoteAdd(text)); }
