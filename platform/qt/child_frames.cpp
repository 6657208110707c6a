// The area of a frame in which windows with frames of their own live, one of them active.
//
// Which one is active is decided here and the toolkit follows, since both sides must have heard of
// a change before activateChildFrame returns. What a person does with a frame's edge happens in
// the toolkit first and comes here as a message.
#include "platform/qt/child_frames.h"

#include <QApplication>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QMenu>
#include <QMouseEvent>
#include <QStyle>
#include <QStyleOptionTitleBar>
#include <algorithm>

#include "platform/keys.h"
#include "platform/qt/application.h"
#include "platform/qt/pictures.h"
#include "platform/qt/pixels.h"
#include "platform/qt/queue.h"
#include "platform/qt/window.h"

namespace platform {

namespace {

// While this is set, a press on a child frame's edge is reported and then swallowed, so the
// toolkit starts no move or resize.
bool onlyTellAboutFrames = false;

// Null when the window's outer widget is no such area, which callers use as their test of the
// kind.
QMdiArea* areaOf(Window& window) { return qobject_cast<QMdiArea*>(window.outer); }
QMdiSubWindow* frameWidget(Window& window) { return qobject_cast<QMdiSubWindow*>(window.outer); }

/// The first step of a cascade on which no other frame stands. The toolkit would look for free
/// room, and find it outside the area.
QRect usualPlace(const QMdiArea& area, const QMdiSubWindow& frame) {
  // At least 1, or the loop below would never leave its first place.
  const int step = std::max(frame.style()->pixelMetric(QStyle::PM_TitleBarHeight), 1);
  // An area of 800 by 600 gives frames of 600 by 450. With a step of 24 they fit at 0, 24 and so
  // on up to 144, seven places in all; once those are taken, the first one is used again.
  const QRect first(QPoint(), area.size() * 3 / 4);
  for (QRect place = first; area.rect().contains(place); place.translate(step, step)) {
    const auto standsThere = [&](const QMdiSubWindow* other) {
      return other != &frame && !other->isMinimized() && other->pos() == place.topLeft();
    };
    if (std::ranges::none_of(area.subWindowList(), standsThere)) return place;
  }
  return first;
}

/// What a client area knows beyond a plain window.
struct ClientArea {
  WindowId id, frame;
  // May name a frame that no longer exists, so readers go through activeChildFrame, which checks.
  WindowId active = nullptr;
  // Command numbers in the menu count up from firstId, one for each child frame.
  int windowMenu, firstId;
};

std::vector<ClientArea>& clientAreas() {
  static std::vector<ClientArea> areas;
  return areas;
}

// The pointer leads into a vector that moves when another area is made. Look the area up again
// after sending a message, as activate does.
ClientArea* clientArea(WindowId id) {
  for (ClientArea& area : clientAreas())
    if (area.id == id) return &area;
  return nullptr;
}

// Rebuilds the description of the title bar from the frame's state and asks the style which part
// lies under the point. Below the bar everything inside the frame counts as border; outside the
// frame there is no area.
FrameArea areaAt(const QMdiSubWindow& frame, QPoint p) {
  QStyleOptionTitleBar bar;
  bar.initFrom(&frame);
  bar.titleBarFlags = frame.windowFlags();
  bar.titleBarState = frame.windowState();
  bar.subControls = QStyle::SC_All;
  bar.rect = {0, 0, frame.width(),
              frame.style()->pixelMetric(QStyle::PM_TitleBarHeight, &bar, &frame)};
  if (!bar.rect.contains(p)) return frame.rect().contains(p) ? kFirstBorder : kNoArea;
  switch (frame.style()->hitTestComplexControl(QStyle::CC_TitleBar, &bar, p, &frame)) {
    case QStyle::SC_TitleBarSysMenu:
      return kSystemMenu;
    case QStyle::SC_TitleBarMinButton:
      return kMinimiseBox;
    // One place in the bar holds either of these, depending on whether the frame is maximised.
    case QStyle::SC_TitleBarMaxButton:
    case QStyle::SC_TitleBarNormalButton:
      return kMaximiseBox;
    default:
      return kCaption;
  }
}

/// Turns what happens to a child frame's edge, or to the empty part of the area, into messages.
class EdgeWatch : public QObject {
 public:
  // The owner deletes the watch. The window is kept as an id, not a pointer, since it may be gone
  // while its widget still gets events; the filter then lets them pass.
  EdgeWatch(QObject* owner, WindowId window) : QObject(owner), window_(window) {}

 protected:
  bool eventFilter(QObject* object, QEvent* event) override {
    const WindowPtr window = findWindow(window_);
    if (!window) return false;
    auto* widget = static_cast<QWidget*>(object);
    return window->kind == WindowKind::ChildFrame ? onEdge(*window, event)
                                                  : onEmptyPart(*window, widget, event);
  }

 private:
  // Returning true keeps the event from the frame, false lets the toolkit act on it as well. Moves
  // and changes of state are therefore only observed.
  bool onEdge(Window& window, QEvent* event) {
    const QMdiSubWindow& frame = *frameWidget(window);
    switch (event->type()) {
      // The frame does not close by itself. The program hears WM_CLOSE and decides.
      case QEvent::Close:
        event->ignore();
        enqueue(window_, WM_CLOSE);
        return true;
      case QEvent::WindowStateChange:
        enqueue(window_, WM_SIZE);
        return false;
      case QEvent::MouseMove:
        enqueue(window_, WM_NCMOUSEMOVE, areaAt(frame, static_cast<QMouseEvent*>(event)->pos()));
        return false;
      case QEvent::MouseButtonPress:
        enqueue(window_, WM_NCLBUTTONDOWN, areaAt(frame, static_cast<QMouseEvent*>(event)->pos()));
        return onlyTellAboutFrames;
      case QEvent::KeyPress:  // a minimised frame has the focus itself
      case QEvent::KeyRelease:
        return translateKey(window, event);
      default:
        return false;
    }
  }

  bool onEmptyPart(Window& window, QWidget* at, QEvent* event) {
    if (event->type() == QEvent::ContextMenu) {
      const Point p = fromWidget(QPointF(static_cast<QContextMenuEvent*>(event)->globalPos()));
      enqueue(window_, WM_CONTEXTMENU, 0, packed(p.x, p.y));
      return true;
    }
    // The area lays out its children itself.
    if (event->type() != QEvent::Resize) translate(window, at, event);
    return false;
  }

  WindowId window_;
};

}  // namespace

void askAboutFrames(bool on) { onlyTellAboutFrames = on; }

// ---------------------------------------------------------------- making

WindowId createClientArea(WindowId frame, const WindowSpec& spec, int windowMenu, int firstId) {
  const WindowPtr around = findWindow(frame);
  // The area is laid into the frame's canvas, so a frame without one cannot have it.
  if (!around || !around->canvas) return nullptr;
  const WindowPtr window = addWindow(WindowKind::ClientArea, frame, spec);
  auto* area = new QMdiArea(around->canvas);
  window->outer = area;
  area->setFrameShape(QFrame::NoFrame);
  area->setBackground(toQt(spec.background));
  area->setHorizontalScrollBarPolicy(Qt::ScrollBarAsNeeded);
  area->setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded);
  // A scrolling area gets its mouse events in the viewport, so tracking and the filter belong
  // there.
  area->viewport()->setMouseTracking(true);
  auto* watch = new EdgeWatch(area, window->id);
  area->viewport()->installEventFilter(watch);
  area->hide();
  clientAreas().push_back({window->id, frame, nullptr, windowMenu, firstId});

  const WindowId id = window->id;
  // The choice is queued, not carried out within the signal; handledByFrames picks it up later. A
  // null choice, and the frame that is already active, are passed over. Only the id is captured,
  // since a pointer to the entry could go stale.
  QObject::connect(area, &QMdiArea::subWindowActivated, area, [id](QMdiSubWindow* chosen) {
    const ClientArea* area = clientArea(id);
    const WindowPtr child = chosen ? windowAround(chosen) : nullptr;
    if (area && child && child->id != area->active)
      enqueue(id, WM_MDIACTIVATE, 0, intptr_t(child->id));
  });
  moveWindow(id, spec.place.empty() ? clientRect(frame) : spec.place);
  return id;
}

WindowId createChildFrame(WindowId areaId, const WindowSpec& spec, bool minimised) {
  const WindowPtr around = findWindow(areaId);
  if (!around || !areaOf(*around)) return nullptr;
  // Noted now, because a frame that starts minimised must hand the activation back to this one.
  const WindowId before = activeChildFrame(areaId);
  const WindowPtr window = addWindow(WindowKind::ChildFrame, areaId, spec);
  auto* inside = new QWidget;
  fillWithCanvas(*window, inside);
  auto* frame = new QMdiSubWindow;
  frame->setWidget(inside);
  window->outer = frame;
  frame->setWindowTitle(fromText(spec.title));
  frame->setWindowIcon(iconNamed(spec.icon));
  frame->installEventFilter(new EdgeWatch(frame, window->id));
  // The keys for closing and changing are handled in handledByFrames; shortcuts in the frame's own
  // menu would compete with them.
  for (QAction* action : frame->systemMenu()->actions()) action->setShortcut({});
  inside->setFocusProxy(window->canvas);
  {
    // Adding a frame can make the toolkit activate it. That signal is held back, since the
    // activation is decided below.
    const QSignalBlocker quiet(areaOf(*around));
    areaOf(*around)->addSubWindow(frame);
  }
  if (spec.place.empty()) {
    // The frame is already in the area's list here, which is why usualPlace leaves it out of the
    // comparison.
    frame->setGeometry(usualPlace(*areaOf(*around), *frame));
  } else {
    frame->setGeometry(toWidget(spec.place));
  }
  applyCursor(*window);
  if (minimised) {
    frame->showMinimized();
    if (const WindowPtr active = findWindow(before)) activate(*active);
  } else {
    frame->show();
    activate(*window);
  }
  adoptSizes(*window);
  return window->id;
}

// ---------------------------------------------------------------- activation

WindowId activeChildFrame(WindowId id) {
  const ClientArea* area = clientArea(id);
  return area && isWindow(area->active) ? area->active : nullptr;
}

// Tells the toolkit first, then the two windows. Going from A to B, A gets the pair A, B while it
// is still the active one, then B is entered as active and gets the same pair. If none was active,
// only B hears of it. Activating the active frame again sends nothing.
void activate(Window& window) {
  ClientArea* area = clientArea(window.parent);
  if (!area) return;
  const WindowId before = activeChildFrame(area->id);
  const WindowId next = window.id;
  if (const WindowPtr around = findWindow(area->id)) {
    // The toolkit must not report this change back as if a person had made it.
    const QSignalBlocker quiet(areaOf(*around));
    areaOf(*around)->setActiveSubWindow(frameWidget(window));
  }
  if (before == next) return;
  const WindowId areaId = area->id;
  // The window that is left is still the active one when it hears of it: what it has to end is its.
  if (before) sendMessage(before, WM_MDIACTIVATE, intptr_t(before), intptr_t(next));
  // The window that was left may have done anything in answer: made another area, which moves the
  // entries, or destroyed the next frame. So the area is looked up anew and the id checked.
  area = clientArea(areaId);
  if (!area || !isWindow(next)) return;
  area->active = next;
  sendMessage(next, WM_MDIACTIVATE, intptr_t(before), intptr_t(next));
}

void activateChildFrame(WindowId id) {
  const WindowPtr window = findWindow(id);
  if (window && window->kind == WindowKind::ChildFrame) activate(*window);
}

void leave(Window& window) {
  ClientArea* area = clientArea(window.parent);
  if (!area || area->active != window.id) return;
  // Cleared first, so that activate sends no farewell to the frame that is gone. If all others are
  // minimised, none is active afterwards.
  area->active = nullptr;
  for (const WindowId other : childrenOf(area->id)) {
    const WindowPtr next = findWindow(other);
    if (isMinimised(other)) continue;
    activate(*next);
    return;
  }
}

// True means that the message is used up. WM_MDIACTIVATE is taken only when it is addressed to a
// client area; the ones that activate sends to child frames pass through.
bool handledByFrames(const Message& message) {
  if (message.number == WM_MDIACTIVATE && clientArea(message.window)) {
    // Much of what the toolkit reports is an echo of what was done here since.
    const WindowPtr around = findWindow(message.window);
    const WindowPtr chosen = findWindow(reinterpret_cast<WindowId>(message.lParam));
    // If the toolkit has moved on since the message was queued, carrying it out would switch back
    // to an older choice.
    if (chosen && areaOf(*around)->currentSubWindow() == chosen->outer) activate(*chosen);
    return true;
  }
  if (message.number != WM_KEYDOWN || !(message.held & kCtrlHeld)) return false;
  // The numbers of the function keys are consecutive, so these are F4 and F6. Ctrl with F6 or Tab
  // goes to another frame.
  constexpr int kClose = VK_F1 + 3, kNext = VK_F1 + 5;
  const int key = static_cast<int>(message.wParam);
  if (key != kClose && key != kNext && key != VK_TAB) return false;
  for (const ClientArea& area : clientAreas()) {
    const WindowId active = activeChildFrame(area.id);
    const WindowPtr window = findWindow(message.window);
    // Only an area in the same outer frame as the window with the key counts, and only if it has
    // an active child. Otherwise the key stays free for other uses.
    if (!active || !window || frameOf(*window)->id != area.frame) continue;
    if (key == kClose) {
      // Posted as a request, so the frame can still ask about unsaved work or refuse.
      postMessage(active, WM_CLOSE);
      return true;
    }
    const std::vector<WindowId> order = childrenOf(area.id);
    if (order.size() < 2) return true;
    const bool back = message.held & kShiftHeld;
    // The lowest comes next, so that going on leads through all of them.
    activateChildFrame(back ? order[1] : order.back());
    return true;
  }
  return false;
}

// ---------------------------------------------------------------- arranging

static std::vector<WindowPtr> openChildFrames(WindowId id) {
  std::vector<WindowPtr> open;
  for (const WindowId child : childrenOf(id))
    if (!isMinimised(child)) open.push_back(findWindow(child));
  return open;
}

/// One behind the other, three quarters of the area large, the active one in front.
void cascadeChildFrames(WindowId id) {
  const WindowPtr window = findWindow(id);
  if (!window || !areaOf(*window)) return;
  constexpr int kStep = 28;  // a title bar
  const QRect area = window->outer->rect();
  const QSize size(area.width() * 3 / 4, area.height() * 3 / 4);
  // A quarter of the height is left for the steps. In an area 600 high that is 150, room for 5
  // places, and the sixth frame starts at the corner again. At least 1, since the shift is a
  // remainder by this number.
  const int places = std::max(area.height() / 4 / kStep, 1);
  std::vector<WindowPtr> open = openChildFrames(id);
  // Frames are raised in turn, so the active one goes last to end up in front; the others keep
  // their order.
  std::ranges::stable_partition(
      open, [active = activeChildFrame(id)](const WindowPtr& w) { return w->id != active; });
  for (int i = 0; const WindowPtr& child : open) {
    const int shift = i++ % places * kStep;
    child->outer->showNormal();
    child->outer->setGeometry({{shift, shift}, size});
    child->outer->raise();
  }
  adoptSizes(*window);
}

void tileChildFrames(WindowId id, bool sideBySide) {
  const WindowPtr window = findWindow(id);
  if (!window || !areaOf(*window)) return;
  const std::vector<WindowPtr> open = openChildFrames(id);
  if (open.empty()) return;
  const Rect area = clientRect(id);
  const int count = int(open.size());
  // Columns of nearly equal height, or rows of nearly equal width.
  int lanes = 1;
  while ((lanes + 1) * (lanes + 1) <= count) ++lanes;
  for (int lane = 0, next = 0; lane < lanes; ++lane) {
    // The last lanes take what does not divide evenly. Five frames make two lanes, the first with
    // 2 frames and the second with 3.
    const int inLane = count / lanes + (lane >= lanes - count % lanes);
    for (int i = 0; i < inLane; ++i, ++next) {
      // Multiplied before dividing, so neighbours share an edge and no gap is left: a width of 100
      // in three parts has its edges at 0, 33, 66 and 100.
      auto share = [](int length, int n, int of) { return length * n / of; };
      Rect place{share(area.width(), lane, lanes), share(area.height(), i, inLane),
                 share(area.width(), lane + 1, lanes), share(area.height(), i + 1, inLane)};
      if (!sideBySide)
        place = {share(area.width(), i, inLane), share(area.height(), lane, lanes),
                 share(area.width(), i + 1, inLane), share(area.height(), lane + 1, lanes)};
      open[next]->outer->showNormal();
      open[next]->outer->setGeometry(toWidget(place));
    }
  }
  adoptSizes(*window);
}

// Fills rows from the lower left corner upwards. In an area of 400 by 300, icons of 160 by 30
// stand at 0 and 160 in the lowest row; the third would end at 480 and starts a row above.
void arrangeIcons(WindowId id) {
  const QRect area = toWidget(clientRect(id));
  int left = 0, bottom = area.height();
  for (const WindowId child : childrenOf(id)) {
    if (!isMinimised(child)) continue;
    QWidget* icon = findWindow(child)->outer;
    // The first icon of a row stays even if it is wider than the area; otherwise an empty row
    // would be left below it.
    if (left > 0 && left + icon->width() > area.width()) {
      left = 0;
      bottom -= icon->height();
    }
    icon->move(left, bottom - icon->height());
    left += icon->width();
  }
}

// ---------------------------------------------------------------- the list of windows

std::vector<ListedWindow> windowsListedIn(int popup) {
  // The command is the first id plus the position in the list: with 100 as the first id, the third
  // frame has 102. activateFromMenu counts the same windows in the same order, so a change to the
  // filter or the order here must be made there, too.
  std::vector<ListedWindow> list;
  for (const ClientArea& area : clientAreas()) {
    if (area.windowMenu != popup) continue;
    for (const WindowPtr& window : allWindows()) {
      if (window->parent != area.id || window->kind != WindowKind::ChildFrame) continue;
      list.push_back(
          {area.firstId + int(list.size()), windowTitle(window->id), window->id == area.active});
    }
  }
  return list;
}

bool activateFromMenu(Window& frame, int command) {
  for (const ClientArea& area : clientAreas()) {
    if (area.frame != frame.id) continue;
    int number = area.firstId;
    for (const WindowPtr& window : allWindows()) {
      if (window->parent != area.id || window->kind != WindowKind::ChildFrame) continue;
      // Each child frame uses up a number, whether or not it is the one looked for.
      if (number++ != command) continue;
      // Restored first, so that the frame chosen from the menu is open when it becomes active.
      if (isMinimised(window->id)) restoreWindow(window->id);
      activate(*window);
      return true;
    }
  }
  return false;
}

}  // namespace platform
