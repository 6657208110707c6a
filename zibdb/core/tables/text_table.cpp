// The text table: what is stored is checked, named and has its extents.
#include "zibdb/core/tables/text_table.h"

#include <cstring>
#include <string>

#include "zibdb.h"
#include "zibdb/core/database/new_name.h"
#include "zibdb/core/database/references.h"
#include "zibdb/numbers.h"

namespace {

constexpr int kMaxWidthPercent = 1000;
constexpr int kDefaultHeight = 1000;  ///< in display units
// The flags that make two texts different for sameContent. Others, such as kTextNew, do not count
// there.
constexpr int kComparedFlags = kTextMirrored | kTextNotInExtents;

// The default argument is evaluated where the function is called, so requireDb is given the line
// of the caller and not of this function.
OwnedTable<DbText>& texts(int place = __builtin_LINE()) {
  return requireDb(21601, place).texts->records;
}

/// `angle` less or plus one turn; what is still no angle ends the program.
int16_t checkedAngle(int angle, int code) {
  if (angle < 0) {
    angle += kFullTurn;
  } else if (angle >= kFullTurn) {
    angle -= kFullTurn;
  }
  // One turn is corrected and no more: minus a quarter has become three quarters and a full turn
  // 0, but two and a half turns are still one and a half here and end the program.
  if (angle < 0 || angle > kFullTurn) ComErrInt(code, angle);
  return int16_t(angle);
}

// Compares the text with the counts in the header, so the layers, footprints and components that
// it refers to must exist before it is stored. An owner of -3 needs at least three components.
void check(const OwnedTable<DbText>& records, int id, const DbText& text) {
  const dbView& header = activeDb->header;
  if (!records.has(id)) ComErrInt(21650, id);
  if (text.type > kTextAnyType) ComErrInt(21651, text.type);
  if (text.strokeWidth < 0) ComErrInt(21652, text.strokeWidth);
  if (text.radius < 0) ComErrInt(21654, text.radius);
  if (text.layer > header.layerCount) ComErrInt(21656, text.layer);
  if (text.widthPercent < 1 || text.widthPercent > kMaxWidthPercent) {
    ComErrInt(21657, text.widthPercent);
  }
  if (text.owner > header.footprintCount) ComErrInt(21671, text.owner);
  if (-text.owner > header.componentCount) ComErrInt(21675, -text.owner);
}

void completeText(DbText* text) {
  // The end is set before the field is read as a C string below; a text that fills the whole field
  // loses its last byte.
  text->text[sizeof text->text - 1] = 0;
  // For these two types a fixed placeholder is stored, whatever the caller passed. TextGet can
  // therefore hand out resolved words, and putting them back does not freeze them in the table.
  if (text->type == kTextReference) std::strcpy(text->text, "&Comp");
  if (text->type == kTextPackage) std::strcpy(text->text, "&Pack");
  if (text->text[0] == 0) std::strcpy(text->text, "Empty string");
}

void completeExtents(DbText* text) {
  TextCalcMinMax(text);
  // Texts of footprints and components are kept relative to their owner, so their coordinates say
  // nothing about the extents of the board.
  if (text->owner != 0 || (text->flags & kTextNotInExtents)) return;
  DbExtendMinMax(text->xMin, text->yMin);
  DbExtendMinMax(text->xMax, text->yMax);
}

bool sameShape(const DbText& a, const DbText& b) {
  return a.strokeWidth == b.strokeWidth && a.height == b.height && a.x == b.x && a.y == b.y &&
         a.radius == b.radius && a.rotation == b.rotation && a.widthPercent == b.widthPercent &&
         a.charAngle == b.charAngle;
}

/// Free texts are never the same; of pin names the words count, of all others what they stand for.
bool sameContent(const DbText& a, const DbText& b) {
  if (a.layer != b.layer || a.type != b.type || a.type == kTextFree) return false;
  // The exclusive or leaves the bits in which the two differ, and the mask keeps those that
  // matter.
  if ((a.flags ^ b.flags) & kComparedFlags) return false;
  return a.type != kTextPinName || std::strcmp(a.text, b.text) == 0;
}

}  // namespace

void TextInit() { texts().clear(); }

void TextClose() { texts().clear(); }

int TextCreate() {
  auto& records = texts();
  if (records.count() >= kMaxTexts) ComErrRam(21644);
  return records.append();
}

// Removing a text can change the ids of others, so the references are renumbered at once. Ids that
// a caller still holds may be out of date afterwards.
void TextDelete(int id) {
  auto& records = texts();
  if (!records.has(id)) ComErrInt(21660, id);
  renumberReferences(kKindText, records.remove({id}));
}

void TextGet(int id, DbText* out) {
  auto& records = texts();
  if (!records.has(id)) ComErrInt(21649, id);
  if (const DbText* stored = records.at(id)) {
    *out = *stored;
    // Only the copy is resolved; the stored record keeps its placeholder and follows later changes
    // of its owner.
    resolveText(out);
  } else {
    DbDefault(kKindText, out, id);
  }
}

// Completes the caller's record as well as the stored one: height, words, uid, angles, extents and
// name may differ after the call. The checks come before the record is stored, so a text that
// fails them does not get into the table.
void TextPut(int id, DbText* text) {
  auto& records = texts();
  if (text->height < 1) {
    text->height = clamped(int64_t{kDefaultHeight} * activeDb->header.resolution);
  }
  check(records, id, *text);
  completeText(text);
  // This has to come before the naming below, which may build the name from the uid.
  if (text->uid == 0) text->uid = DbCreateUID();
  text->rotation = checkedAngle(text->rotation, 21655);
  text->charAngle = checkedAngle(text->charAngle, 21658);
  // With trusted extents, the box in the record is stored as it came and the board is not
  // extended.
  if (!activeDb->extentsTrusted) completeExtents(text);
  // A name of -1 asks for one made of the uid: uid -57 gives the name "-57". Any other name goes
  // through nameForNew only while the id has no stored record, so later puts keep it.
  if (text->name == -1) {
    text->name = NameCreate(std::to_string(text->uid).c_str());
  } else if (!activeDb->extentsTrusted && !records.at(id)) {
    text->name = nameForNew(records, id, text->name);
  }
  records.store(id, *text);
}

int TextBoardFirst() { return texts().first(0); }

int TextSymFirst(int footprint) {
  auto& records = texts();
  if (footprint < 1 || footprint > activeDb->header.footprintCount) ComErrInt(21643, footprint);
  return records.first(footprint);
}

// The texts of a component are filed under the negative id, which keeps component 5 apart from
// footprint 5.
int TextCompFirst(int component) {
  auto& records = texts();
  if (component < 1 || component > activeDb->header.componentCount) ComErrInt(21645, component);
  return records.first(-component);
}

int TextNext(int id) {
  auto& records = texts();
  if (!records.has(id)) ComErrInt(21646, id);
  return records.next(id);
}

int TextFind(const char* name) { return texts().find(Key::kName, NameFind(name)); }

int TextFindUID(int uid) { return texts().find(Key::kUid, uid); }

// Returns the id that the given text has after sorting. Without a map no id has changed, and the
// old one still holds.
int TextSort(int id) {
  const std::optional<IdMap> map = texts().sortByName();
  if (!map) return id;
  renumberReferences(kKindText, *map);
  return map->live(id);
}

// Looks only among texts of the same owner. `skip` keeps a text from being found as its own
// double, and `loose` leaves size, place and angles out of the comparison.
int TextFindSame(int first, int skip, const DbText* text, int loose) {
  return texts().findOwned(text->owner, first, [&](int id, const DbText& other) {
    return id != skip && sameContent(other, *text) && (loose || sameShape(other, *text));
  });
}
