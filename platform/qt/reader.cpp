#include "platform/reader.h"

#include <QApplication>
#include <QFontDatabase>
#include <QShortcut>
#include <QTextBrowser>

#include "platform/qt/application.h"
#include "platform/qt/pictures.h"

namespace platform {
namespace {

constexpr QSize kFirstSize(640, 480);
constexpr int kMargin = 16;

QTextBrowser* openReader(const std::string& title) {
  if (!applicationRuns()) return nullptr;
  for (QWidget* widget : application().topLevelWidgets()) {
    auto* reader = qobject_cast<QTextBrowser*>(widget);
    if (reader && reader->isVisible() && reader->windowTitle() == fromText(title)) return reader;
  }
  return nullptr;
}

QTextBrowser* readerFor(const std::string& title) {
  application();
  if (QTextBrowser* reader = openReader(title)) return reader;
  // While a dialog waits for its answer, only what belongs to it can be scrolled.
  auto* reader = new QTextBrowser(QApplication::activeModalWidget());
  reader->setWindowFlag(Qt::Window);
  reader->setAttribute(Qt::WA_DeleteOnClose);
  reader->setWindowTitle(fromText(title));
  reader->setOpenLinks(false);
  reader->document()->setDocumentMargin(kMargin);
  reader->setWindowIcon(iconNamed(""));
  reader->resize(kFirstSize);
  if (const QWidget* over = QApplication::activeWindow())
    reader->move(over->geometry().center() - reader->rect().center());
  QObject::connect(new QShortcut(Qt::Key_Escape, reader), &QShortcut::activated, reader,
                   &QWidget::close);
  return reader;
}

void bringUp(QTextBrowser* reader) {
  reader->show();
  reader->raise();
  reader->activateWindow();
}

}  // namespace

void showText(const std::string& title, const std::string& text) {
  QTextBrowser* reader = readerFor(title);
  reader->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
  reader->setLineWrapMode(QTextEdit::NoWrap);
  reader->setPlainText(fromText(text));
  bringUp(reader);
}

void showPage(const std::string& title, const std::string& page,
              const std::function<void(const std::string& target)>& follow) {
  QTextBrowser* reader = readerFor(title);
  reader->setMarkdown(fromText(page));
  reader->disconnect(SIGNAL(anchorClicked(QUrl)));
  QObject::connect(reader, &QTextBrowser::anchorClicked, reader,
                   [follow](const QUrl& target) { follow(toText(target.toString())); });
  bringUp(reader);
}

void closeReader(const std::string& title) {
  if (QTextBrowser* reader = openReader(title)) reader->close();
}

std::string readerText(const std::string& title) {
  const QTextBrowser* reader = openReader(title);
  return reader ? toText(reader->toPlainText()) : "";
}

}  // namespace platform
