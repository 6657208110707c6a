// The suite counts the display's own pixels. The toolkit's widgets count larger ones on a display
// that is scaled; whatever passes between the two goes through here.
#pragma once

#include <QPointF>
#include <QRectF>
#include <QWidget>
#include <cmath>

#include "platform/shapes.h"

namespace platform {

/// Pixels of the display for one of the toolkit's: those of the display that has the main window.
double pixelRatio();

/// The main window has come to another display. All windows are told, if that has other pixels.
void followDisplay(const QWidget& frame);

inline QPointF toWidgetExactly(Point p) { return {p.x / pixelRatio(), p.y / pixelRatio()}; }
inline QPoint toWidget(Point p) { return toWidgetExactly(p).toPoint(); }
inline QRect toWidget(const Rect& r) {
  const QPoint corner = toWidget(Point{r.left, r.top});
  const QPoint end = toWidget(Point{r.right, r.bottom});
  return {corner, QSize(end.x() - corner.x(), end.y() - corner.y())};
}
/// All widget pixels of which the area has a part.
inline QRect widgetPixelsOf(const Rect& r) {
  const double n = pixelRatio();
  return QRectF(r.left / n, r.top / n, r.width() / n, r.height() / n).toAlignedRect();
}

inline Point fromWidget(QPointF p) {
  return {int(std::lround(p.x() * pixelRatio())), int(std::lround(p.y() * pixelRatio()))};
}
/// Large enough to cover the widget.
inline QSize fromWidget(QSize size) {
  constexpr double kRounding = 1e-6;
  const auto length = [](int n) { return int(std::ceil(n * pixelRatio() - kRounding)); };
  return {length(size.width()), length(size.height())};
}
inline Rect fromWidget(const QRect& r) {
  const Point corner = fromWidget(QPointF(r.topLeft()));
  const QSize size = fromWidget(r.size());
  return {corner.x, corner.y, corner.x + size.width(), corner.y + size.height()};
}

}  // namespace platform
