#include "platform/qt/keyboard.h"

#include <gtest/gtest.h>

#include <QKeyEvent>

#include "platform/keys.h"

using namespace platform;

TEST(Keyboard, MeansItsLettersOrElseThePlacesOfItsKeys) {
  constexpr int kPlaceOfQ = 24, kPlaceOfI = 31, kPlaceOfSemicolon = 47, kPlaceOfM = 58;
  const struct {
    const char* keyboard;
    int key, place, means;
  } cases[] = {{"Russian", u'Ш', kPlaceOfI, 'I'},
               {"Greek", u'Ι', kPlaceOfI, 'I'},
               {"French", Qt::Key_A, kPlaceOfQ, 'A'},
               {"French", Qt::Key_Comma, kPlaceOfM, VK_OEM_COMMA},
               {"German", u'Ö', kPlaceOfSemicolon, 0}};
  for (const auto& c : cases) {
    const QKeyEvent event(QEvent::KeyPress, c.key, {}, c.place, 0, 0);
    EXPECT_EQ(virtualKeyOf(event), c.means) << c.keyboard << " " << c.place;
  }
}
