#include <gtest/gtest.h>

#include <QApplication>
#include <QWindow>

#include "platform/script.h"
#include "platform/windows.h"

/// The toolkit's own hand for tests.
Q_GUI_EXPORT void qt_handleMouseEvent(QWindow*, const QPointF& local, const QPointF& global,
                                      Qt::MouseButtons, Qt::MouseButton, QEvent::Type,
                                      Qt::KeyboardModifiers, int time);

using namespace platform;

// As natively on Wayland.
TEST(Pointer, IsBelievedWhereNoProgramMovesIt) {
  setenv("QT_QPA_PLATFORM", "minimal", 1);
  std::vector<Point> moves;
  const WindowId frame = createFrame({.place = {0, 0, 400, 300}});
  const WindowId view = createChild(
      frame, {.place = {0, 0, 300, 200},
              .procedure = [&](WindowId w, int message, intptr_t wParam, intptr_t lParam) {
                if (message == WM_MOUSEMOVE) moves.push_back(unpackedPoint(lParam));
                return defaultProcedure(w, message, wParam, lParam);
              }});
  showWindow(frame);
  showWindow(view);
  script::settle();
  const Point hand{120, 80}, onScreen = toScreen(view, hand);
  QWindow* const window = QApplication::topLevelWindows().front();
  const QPoint global(onScreen.x, onScreen.y);
  qt_handleMouseEvent(window, window->mapFromGlobal(global), global, {}, Qt::NoButton,
                      QEvent::MouseMove, {}, 1);
  script::settle();
  ASSERT_EQ(moves, std::vector{hand});

  setMousePosition(toScreen(view, {30, 40}));
  script::settle();
  EXPECT_EQ(mousePosition(), onScreen);
  EXPECT_EQ(moves, (std::vector{hand, hand})) << "what lies under it may be new";
}
