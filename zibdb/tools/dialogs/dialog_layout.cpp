// Where the entries of a dialog stand.
//
// Row by row, the width that a group has to spare is spread evenly before, between and after the
// entries of the row. Rows of as many entries as the row before line up in columns, and what
// stands side by side has its first lines at one height.
#include <algorithm>

#include "zibdb/base.h"
#include "zibdb/tools/dialogs/dialog_kit.h"

namespace {

constexpr int kGap = 2;             ///< at least, between the entries of a row
constexpr int kTopMargin = 4;       ///< over the first row of a group
constexpr int kBottomMargin = 2;    ///< of a group without a frame
constexpr int kFrameCaption = 8;    ///< what lies in a frame begins below its caption
constexpr int kFrameMargins = 20;   ///< above and below, with the caption
constexpr int kFrameSides = 8;      ///< left and right together
constexpr int kDialogSides = 12;    ///< the same for the dialog, unless its title is wider anyway
constexpr int kButtonDrop = 4;      ///< push buttons keep away from what is above them
constexpr int kListShortening = 4;  ///< lists are that much narrower than their place

/// An entry, and for a group the rows in it.
struct Block;
using Row = std::vector<Block>;
struct Block {
  DialogItem* item;
  std::vector<Row> rows = {};
  int room = 0;    ///< the width of its column
  int middle = 0;  ///< of its first line, below its top

  DialogSize& size() { return item->size; }
  bool isPlainGroup() const { return item->itemClass == kGroupBegin && !item->hasFrame(); }
  bool fillsColumn() const { return item->itemClass == kTextItem || item->hasFrame(); }
};

/// The last row of so many entries each may be short, and lines up all the same.
void fillUp(std::vector<Row>& rows) {
  static DialogItem nothing;
  for (size_t i = 1; i < rows.size(); ++i) {
    const int inRow = rows[i][0].item->inRow;
    if (inRow && inRow == rows[i - 1][0].item->inRow)
      while (rows[i].size() < rows[i - 1].size()) rows[i].push_back({&nothing});
  }
}

Block blockAt(std::vector<DialogItem>& items, size_t& at) {
  Block block{&items[at++]};
  if (block.item->itemClass != kGroupBegin) return block;
  while (items[at].itemClass != kGroupEnd) {
    if (items[at].startsRow || block.rows.empty()) block.rows.emplace_back();
    block.rows.back().push_back(blockAt(items, at));
  }
  ++at;
  fillUp(block.rows);
  return block;
}

// ---------------------------------------------------------------- sizes

int widthOf(const Row& row) {
  int width = 0;
  for (const Block& block : row) width += block.room + kGap;
  return width;
}

int middleOf(const Row& row) {
  int middle = 0;
  for (const Block& block : row) middle = std::max(middle, block.middle);
  return middle;
}

int heightOf(const Row& row) {
  const int middle = middleOf(row);
  int height = 0;
  for (const Block& block : row)
    height = std::max(height, middle - block.middle + block.item->size.height);
  return height;
}

int topMarginOf(const Block& group) {
  return !group.rows.empty() && group.rows[0][0].item->startsRow ? kTopMargin : 0;
}

void lineUp(const std::vector<Row*>& rows);

/// Makes the entries with this number in their rows a column. Labels and their fields, which are
/// groups of one row each, become columns within it.
void lineUpColumn(const std::vector<Row*>& rows, size_t column) {
  std::vector<Row*> inside;
  for (Row* row : rows) {
    Block& block = (*row)[column];
    if (!block.isPlainGroup() || block.rows.size() != 1) break;
    if (!inside.empty() && inside[0]->size() != block.rows[0].size()) break;
    inside.push_back(&block.rows[0]);
  }
  if (inside.size() == rows.size()) {
    lineUp(inside);
    for (Row* row : rows) (*row)[column].size().width = widthOf((*row)[column].rows[0]);
  }
  int room = 0;
  for (Row* row : rows) room = std::max(room, (*row)[column].size().width);
  for (Row* row : rows) {
    Block& block = (*row)[column];
    block.room = room;
    if (block.fillsColumn()) block.size().width = room;
  }
}

void lineUp(const std::vector<Row*>& rows) {
  for (size_t column = 0; column < rows[0]->size(); ++column) lineUpColumn(rows, column);
}

bool hasPushButton(const Row& row) {
  return std::any_of(row.begin(), row.end(),
                     [](const Block& block) { return block.item->isPushButton(); });
}

bool isSpacer(const Row& row) { return row.size() == 1 && row[0].item->itemClass == kSpacer; }

/// Rows with push buttons stay by themselves; columns go on below a spacer.
void lineUpRows(std::vector<Row>& rows) {
  for (size_t first = 0, next; first < rows.size(); first = next) {
    std::vector<Row*> alike = {&rows[first]};
    for (next = first + 1; next < rows.size() && !isSpacer(rows[first]); ++next) {
      if (isSpacer(rows[next])) continue;
      if (rows[next].size() != rows[first].size()) break;
      if (hasPushButton(rows[next]) || hasPushButton(rows[first])) break;
      alike.push_back(&rows[next]);
    }
    lineUp(alike);
  }
}

void measureControl(Block& block) {
  const DialogItem& item = *block.item;
  block.size() = item.own;
  const bool hasSeveralLines = item.itemClass == kListItem || item.itemClass == kTextItem;
  const int firstLine = item.itemClass == kComboItem ? kLineHeight + 4
                        : hasSeveralLines            ? kLineHeight + 2
                                                     : item.own.height;
  block.middle = std::min(firstLine, item.own.height) / 2;
  if (!item.isPushButton()) return;
  block.size().height += kButtonDrop;
  block.middle += kButtonDrop;
}

void measure(Block& block) {
  if (block.item->itemClass != kGroupBegin) return measureControl(block);
  for (Row& row : block.rows)
    for (Block& entry : row) measure(entry);
  lineUpRows(block.rows);

  DialogSize size = block.item->own;
  const int sides = block.item->number == 0 ? kDialogSides : 0;
  int height = 0;
  for (const Row& row : block.rows) {
    size.width = std::max(size.width, widthOf(row) + sides);
    height += heightOf(row);
  }
  const bool hasFrame = block.item->hasFrame();
  if (hasFrame) size.width += kFrameSides;
  height += hasFrame ? kFrameMargins : kBottomMargin;
  block.size() = {size.width, std::max(size.height, height) + kTopMargin};
  if (!hasFrame && !block.rows.empty()) block.middle = topMarginOf(block) + middleOf(block.rows[0]);
}

// ---------------------------------------------------------------- places

void place(Block& block, int x, int y) {
  block.item->x = x;
  block.item->y = y;
  y += topMarginOf(block);
  if (block.item->hasFrame()) y += kFrameCaption;
  for (Row& row : block.rows) {
    int width = 0;
    for (const Block& entry : row) width += entry.room;
    const int gap = (block.size().width - width) / (static_cast<int>(row.size()) + 1);
    int entryX = x + gap;
    for (Block& entry : row) {
      place(entry, entryX, y + middleOf(row) - entry.middle);
      entryX += entry.room + gap;
    }
    y += heightOf(row);
  }
}

platform::Control controlFor(const DialogItem& item) {
  int y = item.y;
  DialogSize size = item.size;
  if (item.itemClass == kGroupBegin) size.height -= kFrameCaption;
  if (item.isPushButton()) {
    y += kButtonDrop;
    size.height -= kButtonDrop;
  }
  if (item.itemClass == kListItem || item.itemClass == kComboItem) size.width -= kListShortening;
  if (item.itemClass == kComboItem) size.height = std::max(size.height, item.lines * kLineHeight);
  const auto kind = item.isControl() ? static_cast<platform::ControlKind>(item.itemClass)
                                     : platform::ControlKind::Button;
  return {kind, item.style, {item.x, y, item.x + size.width, y + size.height}, item.id, item.text};
}

}  // namespace

void arrange(Dialog& dialog) {
  size_t at = 0;
  Block root = blockAt(dialog.items, at);
  measure(root);
  place(root, 0, 0);
}

platform::DialogSpec dialogSpec(const Dialog& dialog) {
  constexpr int kDialogMargin = 8;
  const DialogSize& size = dialog.items[0].size;
  platform::DialogSpec spec{.title = dialog.title,
                            .place = {0, 0, size.width, size.height + kDialogMargin},
                            .centred = true};
  for (const DialogItem& item : dialog.items)
    if (item.isControl() || item.hasFrame()) spec.controls.push_back(controlFor(item));
  return spec;
}

void UDTraceItem(const DialogItem* item) {
  OutFormat("Name='%s', idx=%d, xP=%d, yP=%d, xD=%d, yD=%d, class=%d, id=%d", item->text.c_str(),
            item->number, item->x, item->y, item->size.width, item->size.height, item->itemClass,
            item->id);
}
