// A desktop where no program moves the pointer, as natively on Wayland: only this hand does.
#pragma once

#include <QApplication>
#include <QWindow>
#include <cstdlib>

#include "platform/shapes.h"

/// The toolkit's own hand for tests.
Q_GUI_EXPORT void qt_handleMouseEvent(QWindow*, const QPointF& local, const QPointF& global,
                                      Qt::MouseButtons, Qt::MouseButton, QEvent::Type,
                                      Qt::KeyboardModifiers, int time);

/// Before the first window is made.
inline void useStillPointer() { setenv("QT_QPA_PLATFORM", "minimal", 1); }

inline void moveHand(platform::Point onScreen) {
  QWindow* const window = QApplication::topLevelWindows().front();
  const QPoint global(onScreen.x, onScreen.y);
  qt_handleMouseEvent(window, window->mapFromGlobal(global), global, {}, Qt::NoButton,
                      QEvent::MouseMove, {}, 1);
}
