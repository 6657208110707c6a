/*
 * Checks that a typed letter replaces a field's text when that text is a lone "-", and is added to
 * any longer text tried here. The edit field and the line edit inside a combo box go through the
 * same click and key press, sent to them as toolkit events.
 */
#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QKeyEvent>
#include <QMouseEvent>

#include "platform/qt/control_widgets.h"
#include "platform/windows.h"

namespace {

std::string afterClickAndTyping(QLineEdit& field, const char* shown) {
  field.setText(shown);
  field.resize(100, 20);
  // Far to the right of the short text, so the click puts the caret behind it: "-5" becomes "-5G",
  // not "G-5".
  const QPointF end(90, 10);
  for (const QEvent::Type type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
    QMouseEvent event(type, end, end, end, Qt::LeftButton, Qt::LeftButton, {});
    QCoreApplication::sendEvent(&field, &event);
  }
  QKeyEvent key(QEvent::KeyPress, Qt::Key_G, {}, "G");
  QCoreApplication::sendEvent(&field, &key);
  return field.text().toStdString();
}

TEST(Fields, WhatIsTypedTakesThePlaceOfTheSignForNothing) {
  platform::screenRect();  // starts the toolkit
  platform::EditField edit(nullptr, [](auto...) {});
  platform::ComboBox combo(nullptr, true, [](auto...) {});
  for (QLineEdit* const field : {static_cast<QLineEdit*>(&edit), combo.lineEdit()}) {
    EXPECT_EQ(afterClickAndTyping(*field, "-"), "G");
    EXPECT_EQ(afterClickAndTyping(*field, "-5"), "-5G");
  }
}

}  // namespace
