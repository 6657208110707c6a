/*
 * Keeps the reference texts of a component through a change that may lose them. PartNames copies
 * them when it is built and notes the side the component is on; restore() then adds those that are
 * missing from their layer. So it has to be built before the change and restored after it, while
 * the component still has the same id.
 */
#include "zibdb/component_names.h"

#include <algorithm>

#include "zibdb/board_tables.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/tables/text_table.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/files.h"

namespace {

bool isOnBottom(int component) { return CompGetPtr(component)->flags & kCompBottom; }

}  // namespace

bool showsReference(int owner, int layer) {
  const auto& texts = activeDb->texts->records;
  for (int id = texts.first(owner); id != 0; id = texts.next(id)) {
    const DbText& text = *texts.at(id);
    if (text.type == kTextReference && (layer == kOnAnyLayer || text.layer == layer)) return true;
  }
  return false;
}

PartNames::PartNames(int component) : component_(component), wasOnBottom_(isOnBottom(component)) {
  const auto& texts = activeDb->texts->records;
  for (int id = texts.first(-component); id != 0; id = texts.next(id))
    if (texts.at(id)->type == kTextReference) texts_.push_back(*texts.at(id));
}

void PartNames::restore() const {
  std::vector<DbText> missing = texts_;
  // Mirroring comes before the test for missing texts, so that each is looked for on the layer
  // where it would now stand.
  for (DbText& text : missing)
    if (isOnBottom(component_) != wasOnBottom_) MirrorText(&text, text.x);
  std::erase_if(missing,
                [&](const DbText& text) { return showsReference(-component_, text.layer); });
  for (DbText& text : missing) TextPut(TextCreate(), &text);
}
