// What is invalid, and painting it.
#include "platform/qt/application.h"
#include "platform/qt/queue.h"
#include "platform/qt/surface_impl.h"
#include "platform/qt/window.h"

namespace platform {

// The surface is made at the first request, with the size and background that the window has then.
// A later setBackground leaves its pixels alone until a paint that erases.
Surface& surfaceOf(WindowId id) {
  const WindowPtr window = findWindow(id);
  if (!window) {
    static Surface nowhere(1, 1);  // what is drawn into a window that is gone
    return nowhere;
  }
  if (!window->surface) {
    const Rect area = clientRect(id);
    window->surface = std::make_unique<Surface>(area.width(), area.height(), window->background);
  }
  return *window->surface;
}

void setBackground(WindowId id, Colour colour) {
  if (const WindowPtr window = findWindow(id)) window->background = colour;
}

void invalidate(WindowId id, bool erase) { invalidate(id, clientRect(id), erase); }

void invalidate(WindowId id, const Rect& area, bool erase) {
  const WindowPtr window = findWindow(id);
  if (!window || !window->canvas) return;
  const Rect inside = intersection(area, clientRect(id));
  if (inside.empty()) return;
  window->invalid += toQt(inside);
  // One request to erase holds for the whole invalid region until the next paint, even if later
  // calls pass false.
  window->erase |= erase;
  wakeQueue();
}

void validate(WindowId id) {
  const WindowPtr window = findWindow(id);
  if (!window) return;
  window->invalid = {};
  window->erase = false;
}

Rect invalidRect(WindowId id) {
  const WindowPtr window = findWindow(id);
  return window && !window->invalid.isEmpty() ? fromQt(window->invalid.boundingRect()) : Rect{};
}

void updateWindow(WindowId id) {
  const WindowPtr window = findWindow(id);
  if (!window || window->invalid.isEmpty() || !isVisible(id)) return;
  dispatchMessage({id, WM_PAINT});
}

Paint::Paint(WindowId id) : window_(id), area_(invalidRect(id)) {
  const WindowPtr window = findWindow(id);
  if (!window) return;
  // Tells dispatchMessage that the paint took place; otherwise it would validate the window and
  // drop what was invalidated meanwhile.
  window->painted = true;
  Surface::Impl& surface = surfaceOf(id).impl();
  // Emptied before any drawing, so that what is invalidated during the paint stays for the next
  // one.
  surface.paintArea = std::exchange(window->invalid, {});
  surface.painting = true;
  surface.clipChanged();
  if (std::exchange(window->erase, false)) surfaceOf(id).fill(area_, window->background);
}

Paint::~Paint() {
  const WindowPtr window = findWindow(window_);
  // The window may have gone during the paint. surfaceOf is not used here, as it would make a
  // missing surface.
  if (!window || !window->surface) return;
  window->surface->impl().painting = false;
  window->surface->impl().clipChanged();
}

void scrollWindow(WindowId id, int dx, int dy, bool erase) {
  const WindowPtr window = findWindow(id);
  if (!window || !window->canvas || (dx == 0 && dy == 0)) return;
  const QRect area = toQt(clientRect(id));
  surfaceOf(id).scroll(dx, dy);
  const QRegion uncovered = QRegion(area) - area.translated(dx, dy);
  // Invalid parts move with their pixels. At height 100 and dy -10, rows 90 to 99 are uncovered
  // and an invalid row 50 becomes row 40.
  window->invalid = (window->invalid.translated(dx, dy) & area) + uncovered;
  window->erase |= erase;
  wakeQueue();
}

}  // namespace platform
