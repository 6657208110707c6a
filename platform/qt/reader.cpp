/*
 * Shows plain text or Markdown pages in windows of their own, which are found again by their
 * title. showText and showPage both take the visible window of that title or make a new one, fill
 * it and bring it to the front. A page that gives way to another is remembered with its scroll
 * position, and going back restores both. No pointer to a window is kept here, since each deletes
 * itself once closed; every call searches the top-level widgets anew.
 */
#include "platform/reader.h"

#include <QApplication>
#include <QFontDatabase>
#include <QScrollBar>
#include <QShortcut>
#include <QTextBrowser>

#include "platform/qt/application.h"
#include "platform/qt/pictures.h"

namespace platform {
namespace {

constexpr QSize kFirstSize(640, 480);
constexpr int kMargin = 16;

class Reader : public QTextBrowser {
 public:
  using QTextBrowser::QTextBrowser;

  void turnTo(const QString& page) {
    // The first page has none before it, and the same page shown again is no step to go back over.
    if (page != page_ && !page_.isEmpty())
      former_.emplace_back(page_, verticalScrollBar()->value());
    setMarkdown(page_ = page);
  }

  /// Alt+Left.
  void backward() override {
    if (former_.empty()) return;
    const auto [page, scrolled] = former_.back();
    former_.pop_back();
    setMarkdown(page_ = page);
    // The position belongs to the restored page, so that page has to be set first.
    verticalScrollBar()->setValue(scrolled);
  }

 private:
  QString page_;
  std::vector<std::pair<QString, int>> former_;  ///< and how far each was scrolled
};

Reader* openReader(const std::string& title) {
  if (!applicationRuns()) return nullptr;
  for (QWidget* widget : application().topLevelWidgets()) {
    auto* reader = dynamic_cast<Reader*>(widget);
    // A closed reader lives on until its deferred deletion, so one that is no longer visible must
    // not be used again.
    if (reader && reader->isVisible() && reader->windowTitle() == fromText(title)) return reader;
  }
  return nullptr;
}

Reader* readerFor(const std::string& title) {
  application();
  if (Reader* reader = openReader(title)) return reader;
  // While a dialog waits for its answer, only what belongs to it can be scrolled.
  auto* reader = new Reader(QApplication::activeModalWidget());
  reader->setWindowFlag(Qt::Window);
  reader->setAttribute(Qt::WA_DeleteOnClose);
  reader->setWindowTitle(fromText(title));
  // The browser only reports a click through anchorClicked, which showPage connects; it must not
  // open the target itself.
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

void bringUp(Reader* reader) {
  reader->show();
  reader->raise();
  reader->activateWindow();
}

}  // namespace

void showText(const std::string& title, const std::string& text) {
  Reader* reader = readerFor(title);
  reader->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
  reader->setLineWrapMode(QTextEdit::NoWrap);
  reader->setPlainText(fromText(text));
  bringUp(reader);
}

void showPage(const std::string& title, const std::string& page,
              const std::function<void(const std::string& target)>& follow) {
  Reader* reader = readerFor(title);
  reader->turnTo(fromText(page));
  // A window used again still has the handler of the page before, and a click would run both.
  reader->disconnect(SIGNAL(anchorClicked(QUrl)));
  QObject::connect(reader, &QTextBrowser::anchorClicked, reader,
                   [follow](const QUrl& target) { follow(toText(target.toString())); });
  bringUp(reader);
}

void closeReader(const std::string& title) {
  if (Reader* reader = openReader(title)) reader->close();
}

std::string readerText(const std::string& title) {
  const Reader* reader = openReader(title);
  return reader ? toText(reader->toPlainText()) : "";
}

}  // namespace platform
