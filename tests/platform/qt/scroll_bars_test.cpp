/*
 * Checks that the moves of a dragged thumb merge into the last one while they wait, and that a
 * line step before them is kept. The toolkit's scroll bar is worked directly, and the view's
 * procedure notes each WM_VSCROLL.
 */
#include <gtest/gtest.h>

#include <QApplication>
#include <QScrollBar>

#include "platform/script.h"
#include "platform/windows.h"

using namespace platform;

TEST(ScrollBars, OnlyTheLastPlaceOfAThumbThatIsDraggedWaits) {
  std::vector<std::pair<intptr_t, intptr_t>> heard;
  const WindowId frame = createFrame({.place = {0, 0, 400, 300}});
  const WindowId view = createChild(
      frame, {.place = {0, 0, 300, 200},
              .style = kVerticalScroll,
              .procedure = [&](WindowId w, int message, intptr_t wParam, intptr_t lParam) {
                if (message == WM_VSCROLL) heard.emplace_back(wParam, lParam);
                return defaultProcedure(w, message, wParam, lParam);
              }});
  setScroll(view, Bar::Vertical, {.minimum = 0, .maximum = 100, .page = 20, .position = 0});
  showWindow(frame), showWindow(view), script::settle();
  QScrollBar* bar = nullptr;
  // The view gives no access to its bar, so it is looked for among all widgets; the range set
  // above tells it from bars without one.
  for (QWidget* widget : QApplication::allWidgets())
    if (auto* found = qobject_cast<QScrollBar*>(widget); found && found->maximum() > 0) bar = found;
  ASSERT_TRUE(bar);
  bar->triggerAction(QAbstractSlider::SliderSingleStepAdd);
  // Nothing is delivered within this loop, so the moves pile up, and of positions 1 to 50 the last
  // is heard.
  for (int position = 1; position <= 50; ++position) {
    bar->setSliderPosition(position);
    bar->triggerAction(QAbstractSlider::SliderMove);
  }
  script::settle();
  EXPECT_EQ(heard, (std::vector<std::pair<intptr_t, intptr_t>>{{kLineDown, 0}, {kThumbMoves, 50}}));
}
