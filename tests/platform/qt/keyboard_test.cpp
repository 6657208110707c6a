/*
 * Builds key events by hand and checks how two functions read them. virtualKeyOf weighs the sign
 * of a key against its place on the keyboard, and signTypedBy looks at the text and the modifiers
 * held.
 */
#include "platform/qt/keyboard.h"

#include <gtest/gtest.h>

#include <QKeyEvent>

#include "platform/keys.h"

using namespace platform;

TEST(Keyboard, MeansItsLettersOrElseThePlacesOfItsKeys) {
  // Scan codes as X11 counts them, 8 above the key codes of Linux: Q is 16 there and 24 here.
  constexpr int kPlaceOfQ = 24, kPlaceOfI = 31, kPlaceOfSemicolon = 47, kPlaceOfM = 58;
  constexpr int kPlaceOfEight = 17, kPlaceOfBackslash = 51;
  const struct {
    const char* keyboard;
    // Ш is no Latin letter, so place 31 makes it I, but a French A stays A although it lies at the
    // place of Q. Zero means that neither sign nor place gave a key.
    int key, place, means;
  } cases[] = {{"Russian", u'Ш', kPlaceOfI, 'I'},
               {"Greek", u'Ι', kPlaceOfI, 'I'},
               {"Greek", Qt::Key_Semicolon, kPlaceOfQ, 'Q'},
               {"French", Qt::Key_A, kPlaceOfQ, 'A'},
               {"French", Qt::Key_Comma, kPlaceOfM, VK_OEM_COMMA},
               {"French", Qt::Key_Underscore, kPlaceOfEight, '8'},
               {"French", Qt::Key_Asterisk, kPlaceOfBackslash, VK_MULTIPLY},
               {"German", Qt::Key_NumberSign, kPlaceOfBackslash, 0},
               {"German", u'Ö', kPlaceOfSemicolon, 0}};
  for (const auto& c : cases) {
    const QKeyEvent event(QEvent::KeyPress, c.key, {}, c.place, 0, 0);
    EXPECT_EQ(virtualKeyOf(event), c.means) << c.keyboard << " " << c.place;
  }
}

TEST(Keyboard, TellsWhichSignIsTypedWhereverItsKeyLies) {
  const struct {
    Qt::KeyboardModifiers held;
    const char* text;
    // Zero stands for no sign: letters, digits, an empty text and anything typed with Control give
    // it, while Shift does not matter.
    int sign;
  } cases[] = {{Qt::ShiftModifier, ".", '.'}, {{}, "*", '*'}, {{}, "a", 0}, {{}, "3", 0},
               {Qt::ControlModifier, ".", 0}, {{}, "ç", 0},   {{}, "", 0}};
  for (const auto& c : cases) {
    const QKeyEvent event(QEvent::KeyPress, Qt::Key_unknown, c.held, c.text);
    EXPECT_EQ(signTypedBy(event), c.sign) << c.text;
  }
}
