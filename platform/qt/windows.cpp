/*
 * Keeps the table of windows and builds the toolkit widgets that each one stands for. Creation
 * enters a Window in the table first, then makes its widgets, and places it after that; callers
 * elsewhere hold only an id, which is looked up anew on each call. Events of a top-level shell are
 * queued as messages, while changes of size and the end of a window reach its procedure directly.
 * Since a procedure may create or destroy windows, the loops that lead to one run over a copy of
 * the table, whose shared pointers keep the entries alive.
 */
#include "platform/windows.h"

#include <QApplication>
#include <QCloseEvent>
#include <QFrame>
#include <QGridLayout>
#include <QMainWindow>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QScreen>
#include <QStyle>

#include "platform/keys.h"
#include "platform/menus.h"
#include "platform/qt/application.h"
#include "platform/qt/child_frames.h"
#include "platform/qt/pictures.h"
#include "platform/qt/pixels.h"
#include "platform/qt/queue.h"
#include "platform/qt/surface_impl.h"
#include "platform/qt/window.h"

namespace platform {

namespace {

// Allocated once and never freed, so the table still exists while static objects are torn down at
// exit. New windows are appended, which keeps it in order of age.
std::vector<WindowPtr>& registry() {
  static auto* windows = new std::vector<WindowPtr>;
  return *windows;
}

// An id is a counter in the shape of a pointer and must not be dereferenced. The first is 1, so
// null names no window, and a number is not given out again after its window has ended.
WindowId nextId() {
  static uintptr_t last = 0;
  return reinterpret_cast<WindowId>(++last);
}

/// What the desktop puts around a window; before it has done so, around the one it belongs to.
QSize borderOf(const QWidget& window) {
  // An outer size of 816 by 639 around 800 by 600 gives 16 by 39. A difference of zero both ways
  // counts as "no border yet", and the search climbs from owner to owner until one has a border or
  // there is no further parent.
  const QSize border = window.frameGeometry().size() - window.size();
  return border.isNull() && window.parentWidget() ? borderOf(*window.parentWidget()->window())
                                                  : border;
}

// `area` is the whole window with its border, in screen coordinates for a top-level window and in
// those of the parent for the others. An empty one leaves the window where it is.
void place(Window& window, const Rect& area) {
  if (area.empty()) return;
  if (window.isTopLevel()) {
    const bool isFramed = window.outer->frameGeometry() != window.outer->geometry();
    // This has to precede the move below, which can come back here through a Move event and
    // adoptBorder. Once there is a border, the empty rectangle ends that loop; until then the
    // place is kept, to be applied again when the border is known.
    window.unframed = isFramed ? Rect{} : area;
    const QSize border = borderOf(*window.outer);
    const QRect place = toWidget(area);
    // The toolkit moves a window by the corner of its frame but sizes it without the frame. With a
    // border of 16 by 39, a place of 400 by 300 becomes a widget of 384 by 261.
    window.outer->move(place.topLeft());
    window.outer->resize(place.size() - border);
  } else {
    window.outer->setGeometry(toWidget(area));
  }
}

/// A top-level window that leaves closing to its procedure.
template <class Widget>
class Shell : public Widget {
 public:
  Shell(QWidget* owner, Qt::WindowFlags flags, WindowId window)
      : Widget(owner, flags), window_(window) {}

 protected:
  // Ignoring the event keeps the widget open. The window goes only if its procedure passes
  // WM_CLOSE on to defaultProcedure or destroys the window itself.
  void closeEvent(QCloseEvent* event) override {
    event->ignore();
    enqueue(window_, WM_CLOSE);
  }
  void changeEvent(QEvent* event) override {
    Widget::changeEvent(event);
    if (event->type() == QEvent::WindowStateChange) enqueue(window_, WM_SIZE);
  }
  // Sees each event before the base class, whose own event() leads on to closeEvent and
  // changeEvent.
  bool event(QEvent* event) override {
    if (event->type() == QEvent::WindowActivate) enqueue(window_, WM_ACTIVATE, 1);
    if (event->type() == QEvent::WindowDeactivate) {
      enqueue(window_, WM_ACTIVATE, 0);
      dropGrab();
    }
    if (event->type() == QEvent::Move) adoptBorder();
    if (event->type() == QEvent::ScreenChangeInternal && this->isWindow() && !this->parentWidget())
      followDisplay(*this);
    return Widget::event(event);
  }

 private:
  // Places the window a second time when its border has appeared, as the first time could only
  // estimate it. The rectangle is passed as a copy because place() clears `unframed` before it
  // reads the area.
  void adoptBorder() {
    const WindowPtr window = findWindow(window_);
    if (window && !window->unframed.empty() && this->frameGeometry() != this->geometry())
      place(*window, Rect(window->unframed));
  }

  // An id and not a pointer, since the shell is deleted later than its entry in the table;
  // findWindow then gives null.
  WindowId window_;
};

/// From the innermost out, so that a window can still see its parent when it ends.
void end(const WindowPtr& window) {
  // WM_DESTROY may lead to destroyWindow for this window again, or for a parent that is already
  // ending. The flag makes that second call do nothing.
  if (window->isEnding) return;
  window->isEnding = true;
  // Each nested call erases from the table, which would invalidate an iterator over it. Owned
  // top-level windows end here too, because their `parent` is the owner.
  const std::vector<WindowPtr> all = registry();
  for (const WindowPtr& other : all)
    if (other->parent == window->id) end(other);
  // The window is still in the table and has its widgets, so the procedure can use its id as
  // before. Timers and the mouse are released afterwards, which also covers what the procedure
  // started just now.
  callProcedure(window, WM_DESTROY, 0, 0);
  stopTimer(window->id, -1);
  postWhenReadable(-1, window->id, 0);
  if (mouseGrabber() == window->id) releaseMouse();
  std::erase(registry(), window);
  if (window->kind == WindowKind::ChildFrame) leave(*window);
  if (window->outer) {
    // Deletion waits for the event loop, and the window would stay on the screen until then.
    window->outer->hide();
    window->outer->deleteLater();  // the toolkit may be in the middle of one of its events
  }
}

}  // namespace

// ---------------------------------------------------------------- registry

const std::vector<WindowPtr>& allWindows() { return registry(); }

// A window that is ending is still found until end() has erased it. The result shares ownership,
// so it outlasts a removal from the table.
WindowPtr findWindow(WindowId id) {
  for (const WindowPtr& window : registry())
    if (window->id == id) return window;
  return nullptr;
}

// The innermost window wins, as the climb starts at the widget itself. It does not stop at a
// top-level widget but goes on to the owner.
WindowPtr windowAround(const QWidget* widget) {
  for (; widget; widget = widget->parentWidget())
    for (const WindowPtr& window : registry())
      if (window->outer == widget || window->canvas == widget) return window;
  return nullptr;
}

// The entry can be found from here on although `outer` is still null. The caller has to set it
// before anything that uses the widget is called with this id.
WindowPtr addWindow(WindowKind kind, WindowId parent, const WindowSpec& spec) {
  application();
  auto window = std::make_shared<Window>();
  window->id = nextId();
  window->kind = kind;
  window->parent = parent;
  window->className = spec.className;
  window->procedure = spec.procedure;
  window->style = spec.style;
  window->background = spec.background;
  registry().push_back(window);
  return window;
}

intptr_t callProcedure(const WindowPtr& window, int number, intptr_t wParam, intptr_t lParam) {
  const WindowPtr alive = window;  // the procedure may destroy its window
  if (!alive->procedure) return defaultProcedure(alive->id, number, wParam, lParam);
  return alive->procedure(alive->id, number, wParam, lParam);
}

// A top-level window is its own frame. Null if the window, or one on the way up, is no longer in
// the table.
WindowPtr frameOf(const Window& window) {
  WindowPtr frame = findWindow(window.id);
  while (frame && !frame->isTopLevel()) frame = findWindow(frame->parent);
  return frame;
}

// ---------------------------------------------------------------- making and ending

/// Lays the canvas into `outer`, with scroll bars at its edges if the style asks for them.
void fillWithCanvas(Window& window, QWidget* outer) {
  // Sets `outer` as well as `canvas`, and gives `outer` its layout, so it must come before any
  // change to either.
  auto* canvas = new Canvas(outer, window.id);
  window.outer = outer;
  window.canvas = canvas;
  auto* grid = new QGridLayout(outer);
  grid->setContentsMargins(0, 0, 0, 0);
  grid->setSpacing(0);
  grid->addWidget(canvas, 0, 0);
  auto addBar = [&](Bar bar, Qt::Orientation orientation) {
    auto* widget = new QScrollBar(orientation, outer);
    window.bars[int(bar)] = widget;
    // The horizontal bar goes below the canvas and the vertical one to its right; with both, the
    // corner cell stays empty.
    bar == Bar::Horizontal ? grid->addWidget(widget, 1, 0) : grid->addWidget(widget, 0, 1);
    setScroll(window.id, bar, {});
    reportScrolling(window, bar);
  };
  if (window.style & kHorizontalScroll) addBar(Bar::Horizontal, Qt::Horizontal);
  if (window.style & kVerticalScroll) addBar(Bar::Vertical, Qt::Vertical);
}

WindowId createFrame(const WindowSpec& spec) {
  const WindowPtr window = addWindow(WindowKind::Frame, nullptr, spec);
  auto* frame = new Shell<QMainWindow>(nullptr, Qt::Window, window->id);
  auto* middle = new QWidget(frame);
  frame->setCentralWidget(middle);
  fillWithCanvas(*window, middle);
  // fillWithCanvas took the central widget for the outer one. What is moved, shown and titled is
  // the main window around it, so this has to be corrected before place().
  window->outer = frame;
  frame->setWindowTitle(fromText(spec.title));
  // The size if the caller names no place: a screen with 1920 by 1040 available gives 1536 by 832.
  frame->resize(application().primaryScreen()->availableSize() * 4 / 5);
  place(*window, spec.place);
  window->outer->setWindowIcon(iconNamed(spec.icon));
  applyCursor(*window);
  return window->id;
}

// An unknown owner is no error: the popup then stands alone as an ordinary window.
WindowId createPopup(WindowId owner, const WindowSpec& spec) {
  const WindowPtr ownerWindow = findWindow(owner);
  const WindowPtr window = addWindow(WindowKind::Popup, owner, spec);
  QWidget* over = ownerWindow ? ownerWindow->outer.data() : nullptr;
  // Only what counts as a dialog stays in front of its owner.
  auto* shell = new Shell<QWidget>(over, over ? Qt::Dialog : Qt::Window, window->id);
  // Showing the popup leaves the active window active; raiseWindow is what activates it.
  shell->setAttribute(Qt::WA_ShowWithoutActivating);
  fillWithCanvas(*window, shell);
  shell->setWindowTitle(fromText(spec.title));
  place(*window, spec.place);
  window->outer->setWindowIcon(iconNamed(spec.icon));
  applyCursor(*window);
  return window->id;
}

static void fillFrame(Window& window, QWidget* parent) {
  auto* outer = new QFrame(parent);
  fillWithCanvas(window, outer);
  // Works on the layout that fillWithCanvas has just made, and replaces its zero margins by one
  // pixel for the border.
  if (window.style & kBorder) {
    outer->setFrameStyle(int(QFrame::Box) | int(QFrame::Plain));
    outer->layout()->setContentsMargins(1, 1, 1, 1);
  }
}

QWidget* makeCanvasControl(Window& dialog, QWidget* parent, const Control& control) {
  const WindowPtr window =
      addWindow(WindowKind::Child, dialog.id,
                {.className = "canvas", .style = kBorder | kOwnArrow, .procedure = {}});
  fillFrame(*window, parent);
  window->outer->setGeometry(toWidget(control.place));
  // What is drawn before the dialog appears is to stay, so there is no first paint.
  window->outer->layout()->activate();
  // With size and kind already noted, adoptSize finds no change, so it neither invalidates the
  // canvas nor sends WM_SIZE. The layout is activated before this because the canvas has no final
  // size until then.
  window->client = fromWidget(window->canvas->size());
  window->sizeKind = kSizeRestored;
  return window->outer;
}

WindowId createChild(WindowId parent, const WindowSpec& spec) {
  const WindowPtr around = findWindow(parent);
  // Checked before addWindow, so that a failure leaves no entry behind.
  if (!around || !around->canvas) return nullptr;
  const WindowPtr window = addWindow(WindowKind::Child, parent, spec);
  if (spec.style & (kHorizontalScroll | kVerticalScroll | kBorder)) {
    fillFrame(*window, around->canvas);
  } else {
    // Without bars or border no widget is needed around the canvas, and both pointers name the
    // same one.
    window->outer = window->canvas = new Canvas(around->canvas, window->id);
  }
  if (spec.style & kTooltip) window->outer->setAttribute(Qt::WA_TransparentForMouseEvents);
  // A child that was never hidden explicitly would appear together with its parent. This one waits
  // for showWindow.
  window->outer->hide();
  // place() ignores an empty rectangle, so a child without a place is given the whole client area
  // of its parent.
  place(*window, spec.place.empty() ? clientRect(parent) : spec.place);
  applyCursor(*window);
  return window->id;
}

void destroyWindow(WindowId id) {
  if (const WindowPtr window = findWindow(id)) end(window);
}

bool isWindow(WindowId id) { return findWindow(id) != nullptr; }

intptr_t defaultProcedure(WindowId id, int message, intptr_t wParam, intptr_t lParam) {
  const WindowPtr window = findWindow(id);
  if (!window) return 0;
  switch (message) {
    case WM_CLOSE:
      destroyWindow(id);
      return 0;
    case WM_PAINT:
      Paint{id};
      return 0;
    case WM_QUERYENDSESSION:
      return 1;
    // The menu belongs to the frame, while the key may arrive at a child. The letter travels on as
    // lParam, and the frame's procedure sees the command before the default below opens the menu.
    case WM_SYSKEYDOWN:
      if (lParam & kKeyWithAlt)
        if (const WindowPtr frame = frameOf(*window))
          sendMessage(frame->id, WM_SYSCOMMAND, SC_KEYMENU, wParam);
      return 0;
    case WM_SYSCOMMAND:
      return wParam == SC_KEYMENU && openMenuByLetter(id, static_cast<char>(lParam));
    case WM_COMMAND:
      return activateFromMenu(*window, static_cast<int>(wParam));
    default:
      return 0;
  }
}

// ---------------------------------------------------------------- what a window is

std::string className(WindowId id) {
  const WindowPtr window = findWindow(id);
  return window ? window->className : "";
}

std::string windowTitle(WindowId id) {
  const WindowPtr window = findWindow(id);
  return window ? toText(window->outer->windowTitle()) : "";
}

void setWindowTitle(WindowId id, std::string_view title) {
  if (const WindowPtr window = findWindow(id)) window->outer->setWindowTitle(fromText(title));
}

WindowId parentOf(WindowId id) {
  const WindowPtr window = findWindow(id);
  return window ? window->parent : nullptr;
}

// `parent` holds the owner only for a top-level window, so this is null for a child, where
// parentOf gives the window around it.
WindowId ownerOf(WindowId id) {
  const WindowPtr window = findWindow(id);
  return window && window->isTopLevel() ? window->parent : nullptr;
}

// The topmost comes first: children at positions 1, 4 and 2 in the toolkit's list are returned as
// 4, 2, 1. Windows that are ending and owned top-level windows are left out.
std::vector<WindowId> childrenOf(WindowId id) {
  std::vector<WindowPtr> children;
  for (const WindowPtr& window : registry())
    if (window->parent == id && !window->isTopLevel() && !window->isEnding)
      children.push_back(window);
  // The toolkit keeps siblings from the lowest to the topmost.
  auto height = [](const WindowPtr& w) {
    return w->outer->parentWidget()->children().indexOf(w->outer);
  };
  std::stable_sort(children.begin(), children.end(),
                   [&](const WindowPtr& a, const WindowPtr& b) { return height(a) > height(b); });
  std::vector<WindowId> ids;
  for (const WindowPtr& window : children) ids.push_back(window->id);
  return ids;
}

// `slot` is 0 or 1 and indexes the array directly. The pointers stay the caller's: ending the
// window does not free them.
void* windowData(WindowId id, int slot) {
  const WindowPtr window = findWindow(id);
  return window ? window->data[slot] : nullptr;
}

void setWindowData(WindowId id, int slot, void* data) {
  if (const WindowPtr window = findWindow(id)) window->data[slot] = data;
}

// ---------------------------------------------------------------- sizes

void adoptSize(Window& window) {
  QWidget* canvas = window.canvas;
  if (!canvas || !isWindow(window.id)) return;  // another one may have ended it meanwhile
  const int kind = isMinimised(window.id)   ? kSizeMinimised
                   : isMaximised(window.id) ? kSizeMaximised
                                            : kSizeRestored;
  const QSize size = fromWidget(canvas->size());
  if (size == window.client && kind == window.sizeKind) return;
  // The first report counts as a resize even if the size matches, since clientRect may have filled
  // in `client` before. A minimised window keeps its last size: one of 800 by 600 that is restored
  // to the same size gets WM_SIZE twice but keeps its pixels and is not invalidated.
  const bool resized = (size != window.client || window.sizeKind < 0) && kind != kSizeMinimised;
  if (kind != kSizeMinimised) window.client = size;
  // Noted before the procedure runs, so that a call from there back into adoptSize finds nothing
  // new. The surface, too, has its new size by then.
  window.sizeKind = kind;
  if (resized) {
    if (window.surface)
      window.surface->impl().resize(size.width(), size.height(), window.background);
    invalidate(window.id);
  }
  callProcedure(findWindow(window.id), WM_SIZE, kind,
                packed(window.client.width(), window.client.height()));
}

void adoptSizes(Window& root) {
  // The toolkit lays out lazily; without this the canvas could still have its old size. The parent
  // is told before its children, because its procedure may move them.
  if (QLayout* layout = root.outer->layout()) layout->activate();
  adoptSize(root);
  const std::vector<WindowPtr> all = registry();
  for (const WindowPtr& window : all)
    if (window->parent == root.id && !window->isTopLevel()) adoptSizes(*window);
}

// Gives the size last told and not the canvas's present one, so it agrees with the latest WM_SIZE.
// Only while that is empty is the canvas asked, and the answer is kept.
Rect clientRect(WindowId id) {
  const WindowPtr window = findWindow(id);
  if (!window) return {};
  if (!window->canvas) return fromWidget(window->outer->rect());
  if (window->client.isEmpty()) window->client = fromWidget(window->canvas->size());
  return {0, 0, window->client.width(), window->client.height()};
}

// In screen coordinates for either sort: a top-level window with its frame, a child by mapping its
// corner, as its own geometry is relative to the parent.
Rect windowRect(WindowId id) {
  const WindowPtr window = findWindow(id);
  if (!window) return {};
  if (window->isTopLevel()) return fromWidget(window->outer->frameGeometry());
  const QPoint corner = window->outer->mapToGlobal(QPoint(0, 0));
  return fromWidget(QRect(corner, window->outer->size()));
}

Rect screenRect() { return fromWidget(application().primaryScreen()->availableGeometry()); }

namespace {
QWidget* inside(const Window& window) { return window.canvas ? window.canvas : window.outer; }
}  // namespace

// Counted from the corner of the client area: if that lies at (100, 80), then (5, 5) becomes (105,
// 85), and fromScreen goes the other way. For an unknown id both return the point as it came.
Point toScreen(WindowId id, Point p) {
  const WindowPtr window = findWindow(id);
  return window ? fromWidget(inside(*window)->mapToGlobal(toWidgetExactly(p))) : p;
}

Point fromScreen(WindowId id, Point p) {
  const WindowPtr window = findWindow(id);
  return window ? fromWidget(inside(*window)->mapFromGlobal(toWidgetExactly(p))) : p;
}

// ---------------------------------------------------------------- place and state

void showWindow(WindowId id, bool shown) {
  const WindowPtr window = findWindow(id);
  if (!window) return;
  window->outer->setVisible(shown);
  // Only a window being shown is told its size, which for a new one is normally the first WM_SIZE.
  if (shown) adoptSizes(*window);
}

void moveWindow(WindowId id, const Rect& area) {
  const WindowPtr window = findWindow(id);
  if (!window) return;
  place(*window, area);
  adoptSizes(*window);
}

void raiseWindow(WindowId id) {
  const WindowPtr window = findWindow(id);
  if (!window) return;
  window->outer->raise();
  if (window->isTopLevel()) window->outer->activateWindow();
}

void minimiseWindow(WindowId id) {
  const WindowPtr window = findWindow(id);
  if (!window) return;
  const bool isChild = window->kind == WindowKind::ChildFrame;
  // Has to be asked before minimising, which changes the active one. If this window was itself
  // active, the choice of the next is left to the toolkit.
  const WindowId active = isChild ? activeChildFrame(window->parent) : nullptr;
  // The toolkit activates what it minimises, and would give it the size of a maximised one.
  auto* area = isChild ? qobject_cast<QMdiArea*>(findWindow(window->parent)->outer) : nullptr;
  // Set only around the call, so that later activations maximise as usual.
  if (area) area->setOption(QMdiArea::DontMaximizeSubWindowOnActivation);
  window->outer->showMinimized();
  if (area) area->setOption(QMdiArea::DontMaximizeSubWindowOnActivation, false);
  if (active && active != id) activateChildFrame(active);  // the toolkit prefers the minimised one
  adoptSizes(*window);
}

void maximiseWindow(WindowId id) {
  const WindowPtr window = findWindow(id);
  if (!window) return;
  window->outer->showMaximized();
  adoptSizes(*window);
}

void restoreWindow(WindowId id) {
  const WindowPtr window = findWindow(id);
  if (!window) return;
  window->outer->showNormal();
  adoptSizes(*window);
}

// False also when a window around it is hidden. A minimised window still counts as visible.
bool isVisible(WindowId id) {
  const WindowPtr window = findWindow(id);
  return window && window->outer->isVisible();
}

bool isMinimised(WindowId id) {
  const WindowPtr window = findWindow(id);
  return window && window->outer->isMinimized();
}

bool isMaximised(WindowId id) {
  const WindowPtr window = findWindow(id);
  return window && window->outer->isMaximized();
}

// For a child, the top-level widget around it is flashed. The toolkit does nothing if that is
// already active.
void flashWindow(WindowId id) {
  if (const WindowPtr window = findWindow(id)) QApplication::alert(window->outer->window());
}

}  // namespace platform
