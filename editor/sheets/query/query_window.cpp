// The query window: a plain text over the frame, in which every name can be clicked.
#include <algorithm>
#include <memory>
#include <optional>
#include <string_view>

#include "editor/base/text_file.h"
#include "editor/sheets/file_name.h"
#include "editor/sheets/query/query.h"
#include "editor/sheets/sheets.h"
#include "editor/sheets/window/text_window.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/views/probed_objects.h"
#include "editor/views/views.h"
#include "messages/base.h"
#include "messages/sheets.h"
#include "platform/boxes.h"
#include "platform/keys.h"
#include "platform/printing.h"
#include "platform/text.h"
#include "zibdb.h"
#include "zibdb/copper_changes.h"

using namespace platform;

namespace {

namespace msg {
using namespace texts::query_window;
using texts::shared::kCannotWrite;
using texts::shared::kNoPrintJob;
}  // namespace msg

// A loaded listing is cut to this length, while a report drops the line that would pass it.
constexpr size_t kLongestText = 7999;
constexpr int kMargin = 4;  ///< pixels left of the text

// The state of the one query window. Painting, scroll bars, clicks and printing read the text
// through lines().
struct Query {
  WindowId window = nullptr;
  std::string text;
  int top = 0, left = 0;           ///< lines and letters that are scrolled away
  std::optional<unsigned> copper;  ///< DbCopperChanges when it was reported; none for a listing
  // These outlive the window.
  bool follows = true;  ///< the probed object
  Font font;
} query;

std::vector<std::string_view> lines() {
  // The views point into query.text, so they must not be used after it changes. min() covers a
  // last line without a line break. An empty line in the middle is kept, but a break at the very
  // end adds no further line.
  std::vector<std::string_view> lines;
  for (std::string_view rest = query.text; !rest.empty();) {
    lines.push_back(rest.substr(0, rest.find('\n')));
    rest.remove_prefix(std::min(lines.back().size() + 1, rest.size()));
  }
  return lines;
}

// ---------------------------------------------------------------- view

int lineHeight() { return std::max(textHeight(query.font), 1); }
// At least 1, because QueryRefresh divides by it.
int letterWidth() { return std::max(averageLetterWidth(query.font), 1); }

void setBar(Bar bar, int& position, int size, int visible) {
  // The position is corrected in place, so callers may hand in one that is out of range. With 50
  // lines and 20 visible, the last position is 30 and the bar's range ends at 49, because a scroll
  // bar stops one page short of its end.
  const int page = std::max(visible, 1), maximum = std::max(size - page, 0);
  position = std::clamp(position, 0, maximum);
  setScroll(
      query.window, bar,
      {.maximum = maximum + page - 1, .page = page, .position = position, .enabled = maximum > 0});
}

void scroll(int& position, int code, int thumb) {
  constexpr int kPage = 10;
  // Indexed by the scroll code. The values may lie outside the text, because QueryRefresh clamps
  // the position through setBar.
  const int wanted[] = {position - 1,     position + 1, position - kPage,
                        position + kPage, thumb,        thumb};
  // Other codes have no entry in the table and leave the position alone.
  if (code < kLineUp || code > kThumbMoves) return;
  position = wanted[code];
  QueryRefresh();
}

void paint() {
  const Paint painting(query.window);
  Surface& surface = surfaceOf(query.window);
  surface.textColour(rgb(0, 0, 0));
  const int height = lineHeight(), x = kMargin - query.left * letterWidth();
  // Lines above the window are skipped but still move y: with top 3 and a height of 10, y starts
  // at -30 and the fourth line is drawn at 0.
  int y = -query.top * height;
  for (const std::string_view line : lines()) {
    if (y >= 0 && y < surface.height()) surface.text(x, y, line, query.font);
    y += height;
  }
}

// Resets copper, which marks the text as a listing; QueryBegin sets it again afterwards. The
// callers see to the redrawing.
void show(const std::string& title, std::string text) {
  query.text = std::move(text);
  query.top = query.left = 0;
  query.copper.reset();
  setWindowTitle(query.window, title);
}

// ---------------------------------------------------------------- commands

std::string askListing(FileUse use) {
  const std::string title = LangStr(msg::kListingTitle);
  return askFile(use, "QUERY.LIS", title.c_str(), "Listing|*.lis", ".lis");
}

void QueryLoadListing() {
  const std::string path = askListing(FileUse::Open);
  // The window is tested after the dialog, since it may have gone in the meantime.
  if (path.empty() || !query.window) return;
  std::string text;
  if (!readFile(path, text)) return UMessage(messageText(msg::kCannotRead, path).c_str());
  // lines() splits at line feeds alone, so carriage returns would stay in the text.
  std::erase(text, '\r');
  show(path, std::string(fitting(utf8(text.c_str()), kLongestText)));
  QueryRefresh();
}

void QuerySaveListing() {
  const std::string path = askListing(FileUse::Save);
  if (!path.empty() && !writeTextFile(path, query.text))
    UMessage(messageText(msg::kCannotWrite, path).c_str());
}

void QueryPrint() {
  constexpr int kLinesPerInch = 6, kLongestLine = 510;
  // Tells a cancelled dialog, which ends quietly, from a job that could not begin, which is
  // reported.
  bool cancelled = false;
  const auto job = PrintJob::begin(query.window, LangStr(msg::kTitle), true, "", &cancelled);
  if (cancelled) return;
  if (!job) return UMessage(LangStr(msg::kNoPrintJob));
  // At 600 dots per inch a line is 100 dots high.
  const Font font{.height = job->dotsPerInch() / kLinesPerInch};
  int y = 0;
  for (const std::string_view line : lines()) {
    // The page turns before a line that would not fit, and y goes back to 0 only if nextPage
    // succeeds.
    if (y + font.height >= job->page().height() && job->nextPage()) y = 0;
    job->page().text(0, y, fitting(line, kLongestLine), font);
    y += font.height;
  }
  if (!job->finish()) UMessage(LangStr(msg::kNotPrinted));
}

void QueryChooseFont() {
  query.font = askFont(query.window, query.font).value_or(query.font);
  QueryRefresh();
}

void undo() {
  // Goes straight to UiRouteCommand, since QueryCommand would find kUndo in kActions and come back
  // here. The expose follows only an undo that returned nonzero.
  if (UiRouteCommand(cmd::kUndo)) UiRouteCommand(IDM_EXPOSE);
}

void initMenus() {
  UMenuAddItem(0, cmd::kEditPopup, cmd::kQueryKeep);
  UMenuAddItem(0, cmd::kToolPopup, cmd::kColors);
}

// QueryCommand runs the entry that matches; a command not listed here goes on to UiRouteCommand.
// Follow and keep just set the flag and leave the text as it is.
constexpr Action kActions[] = {
    {IDM_INIT, just<initMenus>},
    {cmd::kPrintKey, just<QueryPrint>},
    {cmd::kSelectRelatedRows,
     [](int) { return SendProbe(Ui->probed.kind, Ui->probed.id, Ui->probed.pin, 0), 1; }},
    {cmd::kUndo, just<undo>},
    {cmd::kQueryFollow, [](int) { return query.follows = true, 1; }},
    {cmd::kQueryKeep, [](int) { return query.follows = false, 1; }},
    {cmd::kOpenListing, just<QueryLoadListing>},
    {cmd::kSaveListing, just<QuerySaveListing>},
    {cmd::kListingFont, just<QueryChooseFont>},
};

// ---------------------------------------------------------------- mouse and keys

void probeRequest(platform::Point at) {
  constexpr size_t kLongestLine = 255;
  const std::vector<std::string_view> all = lines();
  const auto number = static_cast<size_t>(at.y / lineHeight() + query.top);
  const std::string line(number < all.size() ? fitting(all[number], kLongestLine) : "");
  const int x = at.x - kMargin + query.left * letterWidth();
  // Letters may differ in width, so the text is measured: the column grows until the next letter
  // would end beyond x.
  size_t column = 0;
  while (column < line.size() && textWidth(fitting(line, column + 1), query.font) <= x) ++column;
  if (DebugMode)
    UMessage(filledText("%s\ncolumn %d: %s", {line, column, line.substr(column, 1)}).c_str());
  const TextWindowTurn turn(WinBlockOf(query.window));
  if (!UiProbeString(line.c_str(), static_cast<int>(column), 1))
    UStatusBeep(LangStr(msg::kNothingNamed));
}

void contextMenu() {
  const int kind = WinBlockOf(query.window)->record.probed.kind;
  std::vector<int> items{cmd::kProperties};
  // These three kinds get no entries for a new item or for deleting. A 0 in the list becomes a
  // separator.
  if (kind != kKindPackage && kind != kKindReport && kind != kKindError)
    items.insert(items.end(), {cmd::kNewItem, cmd::kDelete, 0});
  items.insert(
      items.end(),
      {cmd::kFind, cmd::kProbeNext, cmd::kProbePrevious, 0, cmd::kOpenListing, cmd::kSaveListing, 0,
       query.follows ? cmd::kQueryKeep : cmd::kQueryFollow, 0, cmd::kListingFont, cmd::kPrintKey});
  UMenuInvalidate();
  UMenuBeginPopup();
  for (const int item : items) item ? UMenuAddPopupItem(item) : UMenuAddPopupSeparator();
  UMenuTrackPopupAt(query.window);
  UMenuRefresh();
}

bool QueryKeyDown(WindowId window, int key, uint32_t keyData) {
  if (isKeyDown(VK_CONTROL) && (key == 'N' || key == 'P'))
    return QueryCommand(window, key == 'N' ? cmd::kProbeNext : cmd::kProbePrevious), true;
  const int command = UKeyToCommand(key, keyData);
  // The query window is asked first, then the frame, and the beep comes if neither takes the
  // command. The key counts as used even then; a key without a command goes to the default
  // procedure.
  if (command != 0 && command != IDM_NULL && !QueryCommand(window, command) && !frameTakes(command))
    beepUnusedKey();
  return command != 0;
}

void onDestroy(WindowId window) {
  delete WinBlockOf(window);
  // The block is deleted, so the window must no longer lead to it. Clearing query.window makes
  // later refreshes return early, while the font and the follow setting stay for the next window.
  setWindowData(window, 0, nullptr);
  query.window = nullptr;
  query.text.clear();
}

intptr_t QueryWindowProc(WindowId window, int message, intptr_t wParam, intptr_t lParam) {
  // Messages that arrive while createPopup is still running come here, because query.window is set
  // after it returns.
  if (window != query.window) return defaultProcedure(window, message, wParam, lParam);
  if (const auto answer = onHelpOrMenu(window, message, wParam, lParam)) return *answer;
  const int code = static_cast<int>(wParam);
  switch (message) {
    case WM_PAINT:
      return paint(), 0;
    case WM_CLOSE:
      return destroyWindow(window), 0;
    case WM_VSCROLL:
      return scroll(query.top, code, static_cast<int>(lParam)), 0;
    case WM_HSCROLL:
      return scroll(query.left, code, static_cast<int>(lParam)), 0;
    case WM_MOUSEMOVE:
      return UStatusFollowWindow(window), 0;
    case WM_SETCURSOR:
      return setCursor(Cursor::Query), 1;
    case WM_COMMAND:
      return UStatusFollowWindow(window), QueryCommand(window, code & 0xFFFF);
    case WM_RBUTTONDOWN:
    case WM_MBUTTONDOWN:
      return isLetGoButton(message) ? QueryCommand(window, IDM_EXPOSE) : (contextMenu(), 0);
    case WM_RBUTTONDBLCLK:
    case WM_MBUTTONDBLCLK:
      return isLetGoButton(message) && QueryCommand(window, cmd::kSelectRelatedRows);
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN:
      if (QueryKeyDown(window, code, static_cast<uint32_t>(lParam))) return 1;
      break;
    case WM_LBUTTONDOWN:
      probeRequest(unpackedPoint(lParam));
      break;
    case WM_SIZE:
    case WM_FONTCHANGE:
      QueryRefresh();
      break;
    case WM_DESTROY:
      onDestroy(window);
  }
  return defaultProcedure(window, message, wParam, lParam);
}

Rect firstPlace() {
  constexpr int kInset = 3;
  // An active window at 100, 50 that is 1200 wide and 800 high gives the corner 103, 53 and a size
  // of 400 by 400.
  const Rect around =
      windowRect(activeWindow() && !isMinimised(activeWindow()) ? activeWindow() : ClientWindow);
  const platform::Point corner{around.left + kInset, around.top + kInset};
  return {corner.x, corner.y, corner.x + around.width() / 3, corner.y + around.height() / 2};
}

}  // namespace

// Takes over the block: it is deleted at once if the window exists already, otherwise it hangs on
// the new window until onDestroy deletes it.
int QueryWindowCreate(WinBlock* block, int forReport) {
  if (query.window) {
    delete block;
    restoreWindow(query.window);
    raiseWindow(query.window);
    return 1;
  }
  // Remembered so that the keyboard goes back to where it was once the new window is shown.
  WindowId const focused = focusWindow();
  block->window = createPopup(ApplicWindow, {.className = "ZibQuery",
                                             .title = LangStr(msg::kTitle),
                                             .place = firstPlace(),
                                             .style = kHorizontalScroll | kVerticalScroll,
                                             .procedure = QueryWindowProc,
                                             .icon = "D_ZIBQUERY"});
  if (!block->window) ComErrInt(33242, 0);
  setWindowData(block->window, 0, block);
  query.window = block->window;
  showWindow(query.window);
  setFocus(focused ? focused : ApplicWindow);
  QueryRefresh();
  if (Ui) block->record.probed = Ui->probed;
  if (!forReport && isThere(block->record.probed)) QueryCommand(query.window, cmd::kRedraw);
  return 1;
}

void* queryWindow() { return query.window; }
const std::string& queryText() { return query.text; }

int QueryCommand(void* window, int command) {
  UserActive = 1;
  if (postPan(window, command)) return 1;
  // The two other names are replaced first, so that the test below and the search in kActions see
  // kProperties.
  if (command == cmd::kQueryProperties || command == IDM_DEFAULT) command = cmd::kProperties;
  if (command == cmd::kProperties || command == cmd::kNewItem || command == cmd::kDelete)
    UEndCommand();
  WinBlock* const block = WinBlockOf(window);
  if (!block) return 0;
  const TextWindowTurn turn(block);
  for (const Action& action : kActions)
    if (action.command == command) return action.act(command);
  return UiRouteCommand(command);
}

void QueryBegin(const std::string& title) {
  // QueryAddLine tests the same flag, so a whole report passes without touching a text that is
  // being kept.
  if (!query.follows) return;
  if (!query.window) UWindowCreate(kQueryWindow, 1, 1);
  show(title, "");
  // Has to follow show(), which resets it.
  query.copper = DbCopperChanges();
}

void QueryFollowBoard() {
  // A listing has no copper value and is left alone, as is a report made at the present count.
  if (!query.window || !query.follows || !query.copper || query.copper == DbCopperChanges()) return;
  // Nothing is recorded here, so a later call still finds the difference and makes up for it.
  if (AltGetDepth() > 0) return;
  const TextWindowTurn turn(WinBlockOf(query.window));
  if (!isThere(Ui->probed)) return;
  // The new report scrolls to the start through show(), so the place is put back afterwards.
  // QueryRefresh clamps it if the text has become shorter.
  const int top = query.top, left = query.left;
  UiQueryUpdate();
  query.top = top, query.left = left;
  QueryRefresh();
}

void QueryAddLine(const std::string& line) {
  // The line break is not in the sum: 7990 and a line of 8 pass as 7998 and give 7999, the most a
  // report can reach.
  if (query.follows && query.text.size() + line.size() < kLongestText) query.text += line + '\n';
}

void QueryClear() {
  // Works on a kept text too, and leaves copper empty, so QueryFollowBoard does not fill the
  // window again.
  if (query.window) show(LangStr(msg::kTitle), "");
  QueryRefresh();
}

void QueryRefresh() {
  if (!query.window) return;
  const std::vector<std::string_view> all = lines();
  int widest = 0;
  for (const std::string_view line : all) widest = std::max(widest, textWidth(line, query.font));
  const Rect client = clientRect(query.window);
  setBar(Bar::Vertical, query.top, static_cast<int>(all.size()), client.height() / lineHeight());
  // Counted in average letters, with 1 added because the division rounds down: 300 pixels and both
  // margins at 7 per letter give 44 + 1.
  setBar(Bar::Horizontal, query.left, (widest + 2 * kMargin) / letterWidth() + 1,
         client.width() / letterWidth());
  invalidate(query.window);
}
