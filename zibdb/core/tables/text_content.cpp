// What texts say on a component, where they stand on the board, and how they are coloured.
#include <cstring>

#include "messages/library.h"
#include "platform/text.h"
#include "zibdb.h"
#include "zibdb/core/tables/color_table.h"
#include "zibdb/core/tables/component_table.h"
#include "zibdb/core/tables/footprint_table.h"
#include "zibdb/core/tables/package_table.h"
#include "zibdb/core/tables/text_table.h"
#include "zibdb/extents.h"
#include "zibdb/scratch.h"
#include "zibdb/text_letters.h"

namespace {

using namespace texts::text_content;

// The whole field is cleared first, so nothing of a longer earlier text is left behind the new
// words, and at most all bytes but the last are copied, so the field always ends in 0. The words
// must not lie in the same field, because they would be wiped before they are read.
void setText(DbText* text, std::string_view words) {
  constexpr size_t kLongest = sizeof text->text - 1;
  std::memset(text->text, 0, sizeof text->text);
  platform::fitting(words, kLongest).copy(text->text, kLongest);
}

// The sign of the owner tells its kind: below 0 it is a component, above 0 a footprint, and 0 is
// the board itself. An owner of -12 therefore means component 12; for the two other kinds the
// answer is null.
const DbComp* ownerComponent(const DbText& text) {
  return text.owner < 0 ? activeDb->components->records.at(-text.owner) : nullptr;
}

// A text of a component goes by the component's footprint, and a text of a footprint by its owner,
// which is then the footprint id itself. The message stands in when no record is found under that
// id.
const char* footprintName(const DbText& text) {
  const DbComp* component = ownerComponent(text);
  const int footprint = component ? component->footprint : text.owner;
  const DbSym* record = activeDb->footprints->records.at(footprint);
  return record ? NameStr(record->name) : LangStr(kNoFootprintMessage);
}

// The package is asked first, then the part type, and the message numbered `otherwise` comes last.
// The component may be null, which leads straight to the message.
const char* packageName(const DbComp* component, int otherwise) {
  if (component && component->package != 0) {
    return NameStr(activeDb->packages->records.at(component->package)->name);
  }
  return component && component->partType != 0 ? NameStr(component->partType) : LangStr(otherwise);
}

/// Of the footprint, or of the one that it was copied from.
const char* originalFootprintName(int footprint, int fromTable) {
  Scratch<DbSym> record;
  const auto read = [&](int id) {
    if (fromTable) {
      SymGet(id, record.get());
    } else {
      AltGet(kKindFootprint, id, record.get());
    }
  };
  read(footprint);
  // One step back is taken, not a whole chain of copies. The id is passed by value, so it survives
  // the overwriting of the record that it comes from.
  if (record->original > 0) read(record->original);
  return NameStr(record->name);
}

/// The component's value of the attribute that the text names, with or without '&' before it.
bool attributeText(DbText* text) {
  if (text->owner >= 0) return false;
  const std::string whole = platform::utf8(text->text);
  // The bool serves as the start position: "&Value" is cut from 1 and gives "Value", while "Value"
  // is cut from 0 and stays whole.
  const std::string name = whole.substr(whole.starts_with('&'));
  QueryAttrib entry;
  DbAttr attribute;
  // The search runs from the highest entry down to 0, so of several entries that match, the one
  // with the highest number wins.
  for (int i = SchemAttribLimit(0); i >= 0; --i) {
    GetQueryAttrib(i, 0, &entry);
    if (!platform::sameName(entry.name, whole) && !platform::sameName(entry.name, name)) continue;
    // A matching name does not end the search. If the component has no such attribute, an entry
    // further down may still supply one.
    if (!AttrGet(kAttrPartField, kKindComponent, -text->owner, entry.value, &attribute)) continue;
    setText(text, NameStr(attribute.name));
    return true;
  }
  return false;
}

// TextColor and TextPickValid both ask with this key, so a text is coloured and picked by the same
// properties.
Colored colored(const DbText& text) { return {kRuleText, text.layer, text.type, kTextAnyType}; }

}  // namespace

void setLetters(DbText& text, std::string_view letters) {
  setText(&text, platform::latinOrUtf8(letters));
}

// Unlike TextExpand, this puts a general message in place of a reference, not the component's
// name. Texts of other types than these three keep their stored words.
void resolveText(DbText* text) {
  if (text->type == kTextReference) setText(text, LangStr(kReferenceMessage));
  if (text->type == kTextFootprint) setText(text, footprintName(*text));
  if (text->type == kTextPackage)
    setText(text, packageName(ownerComponent(*text), kNoPackageMessage));
}

// The component must not be null for references, footprints and values, where it is read directly.
// `fromTable` decides whether footprint records are read with SymGet or with AltGet.
void TextExpand(DbText* text, const DbComp* component, int fromTable) {
  switch (text->type) {
    case kTextReference:
      setText(text, NameStr(component->name));
      break;
    case kTextFootprint:
      if (component->footprint == 0) break;
      setText(text, originalFootprintName(component->footprint, fromTable));
      break;
    case kTextPackage:
      setText(text, packageName(component, kNoPackageOnBoardMessage));
      break;
    case kTextValue:
      setText(text, NameStr(component->value));
      break;
    case kTextAttribute:
      // Without a value, a bare attribute name such as "&Tolerance" or an empty text becomes one
      // blank, so the name does not show on the board. Other words, such as "5%", stay.
      if (!attributeText(text) && (text->text[0] == '&' || text->text[0] == 0)) setText(text, " ");
      break;
    default:
      break;
  }
}

// A component of 0, or one above the count, stands for none: the text is then handed out as stored
// and is expected to belong to the board. With a component the text must have an owner, and its
// position relative to that component is turned and moved to where it lies on the board.
void TextGetAbs(int id, int component, DbText* out) {
  const int components = requireDb(21601, __LINE__).header.componentCount;
  AltGet(kKindText, id, out);
  if (component == 0 || component > components) {
    if (out->owner != 0) ComErrExpect(21682);
    return;
  }
  if (out->owner == 0) ComErrExpect(21684);
  const DbComp* placed = CompGetPtr(component);
  TextRotate(out, placed->x, placed->y, placed->rotation);
}

// Turns about the origin first and shifts afterwards, so the text must still be relative to its
// component when this is called. A second call would turn and shift it again.
void TextRotate(DbText* text, int dx, int dy, int angle) {
  const auto placed = [&](int x, int y) {
    const Point p = turned({std::max(x, -INT_MAX), std::max(y, -INT_MAX)}, angle);  // negatable
    // The sum is formed in 64 bits and then clamped, so a text far out stops at the limit and does
    // not wrap round to the other side.
    return Point{clamped(int64_t{p.x} + dx), clamped(int64_t{p.y} + dy)};
  };
  // All four corners are turned, because after a turn the old lowest corner need not be the lowest
  // any more. The box is built from the old extents before anything in the text is overwritten.
  Extents box;
  for (const int x : {text->xMin, text->xMax}) {
    for (const int y : {text->yMin, text->yMax}) box.add(placed(x, y));
  }
  box.storeIn(*text);
  const Point origin = placed(text->x, text->y);
  text->x = origin.x;
  text->y = origin.y;
  const int rotation = text->rotation + angle;
  // Three quarters and a half turn together give a quarter. A sum of exactly one full turn is left
  // as it is, and so is a negative one; TextPut brings a negative angle back into range.
  text->rotation = int16_t(rotation > kFullTurn ? rotation - kFullTurn : rotation);
}

// The names are consecutive messages, so their order must follow the numbers of the text types.
// kTextAnyType has a name as well and is the last one allowed.
int TextTypeName(int type) {
  if (type < 0 || type > kTextAnyType) ComErrInt(21681, type);
  return kFirstTypeName + type;
}

int TextColor(const DbText* text) { return colorByRules(colored(*text)); }

int TextPickValid(const DbText* text) { return pickableByRules(colored(*text)); }

void TextOut(const DbText* text, const char* prefix) {
  OutFormat("%s: Text string = %s", prefix, text->text);
  OutFormat("%s: width=%s, height=%s, x=%s, y=%s, rot=%d, symId=%d, lev=%d", prefix,
            BaseToStr(text->strokeWidth), BaseToStr(text->height), BaseToStr(text->x),
            BaseToStr(text->y), text->rotation, text->owner, text->layer);
}

void TextCpy(DbText* to, const DbText* from) { *to = *from; }
