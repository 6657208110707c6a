// The desktop connection, and texts and colours on their way to it.
#pragma once

#include <QColor>
#include <QPoint>
#include <QRect>
#include <QString>
#include <string_view>

#include "platform/shapes.h"

class QApplication;

namespace platform {

/// Starts the connection if need be. Every function that needs one begins with this.
QApplication& application();
void endIfAsked();  ///< by a signal from outside; for the pauses of long work
bool applicationRuns();

/// The process is about to end: the frames may save what is open, in any state that still handles
/// messages. Nobody is asked.
void tellSessionEnds();

/// Texts of the suite, names of files among them (platform/text.h).
QString fromText(std::string_view);
std::string toText(const QString&);

inline QColor toQt(Colour c) { return QColor(c & 0xFF, c >> 8 & 0xFF, c >> 16 & 0xFF); }
inline Colour fromQt(const QColor& c) { return rgb(c.red(), c.green(), c.blue()); }
inline QPoint toQt(Point p) { return {p.x, p.y}; }
inline Point fromQt(QPoint p) { return {p.x(), p.y()}; }
inline QRect toQt(const Rect& r) { return {r.left, r.top, r.width(), r.height()}; }
inline Rect fromQt(const QRect& r) {
  return {r.left(), r.top(), r.left() + r.width(), r.top() + r.height()};
}

}  // namespace platform
