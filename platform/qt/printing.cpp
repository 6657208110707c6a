/*
 * Runs a print job from the choice of its target to its end. PrintJob::begin settles on a file or
 * a printer and opens the first page; the caller then draws on page(), calls nextPage() between
 * pages and finish() at the end. A job destroyed before finish() is aborted. While a script runs,
 * its answers replace the dialog and the default printer.
 */
#include "platform/printing.h"

#include <QDir>
#include <QPrintDialog>
#include <QPrinter>
#include <QPrinterInfo>

#include "platform/files.h"
#include "platform/qt/application.h"
#include "platform/qt/queue.h"
#include "platform/qt/script_state.h"
#include "platform/qt/surface_impl.h"
#include "platform/qt/window.h"

namespace platform {

struct PrintJob::Impl {
  QPrinter printer{QPrinter::HighResolution};
  QPainter painter;
  // Declared last, so it is destroyed first: it draws with the painter, which in turn needs the
  // printer.
  std::unique_ptr<Surface> page;

  bool begin() {
    if (!painter.begin(&printer)) return false;
    newPage();
    return true;
  }
  // Each page is a new Surface over the same painter, so a reference from page() must not be kept
  // past nextPage().
  void newPage() {
    const QRect area = printer.pageRect(QPrinter::DevicePixel).toRect();
    page = std::make_unique<Surface>(
        std::make_unique<Surface::Impl>(painter, area.width(), area.height()));
  }
};

namespace {

/// Whether the person wants it printed, on the printer that they chose.
bool choosePrinter(WindowId owner, QPrinter& printer) {
  if (script::isRunning()) return true;
  if (!hasDisplay()) return false;
  const WindowPtr window = findWindow(owner);
  // Lets the queue go on delivering messages while the dialog runs its own loop.
  const ModalLoop loop;
  // Without a name the dialog would propose one in the home folder.
  const QString name = printer.docName().replace('/', '-') + ".pdf";
  printer.setOutputFileName(QDir::current().absoluteFilePath(name));
  QPrintDialog dialog(&printer, window ? window->outer->window() : nullptr);
  dialog.setOptions(QAbstractPrintDialog::PrintToFile | QAbstractPrintDialog::PrintShowPageSize);
  return dialog.exec() == QDialog::Accepted;
}

/// A script's printer writes each job into the next file that the script names.
std::string scriptedDocument() {
  const auto answer = script::isRunning() ? script::takeFiles() : std::nullopt;
  return answer && !answer->names.empty() ? answer->names.front() : "";
}

}  // namespace

Colour paleInk(Colour colour) {
  const uint8_t parts[] = {uint8_t(colour), uint8_t(colour >> 8), uint8_t(colour >> 16)};
  const auto range = std::ranges::minmax(parts);
  const auto pale = [&](int part) {
    // Pure red (255, 0, 0) gives 255 for red and kLightInk - 1 for the others; a grey gives
    // kLightInk - 1 throughout. Dividing by the largest part makes (128, 0, 0) just as strong, and
    // the 1 is for black.
    return kLightInk - 1 + (0x100 - kLightInk) * (part - range.min) / std::max<int>(range.max, 1);
  };
  return rgb(pale(parts[0]), pale(parts[1]), pale(parts[2]));
}

std::string usualPrinter() {
  application();
  if (!script::isRunning()) return QPrinterInfo::defaultPrinterName().toStdString();
  return qEnvironmentVariable("PRINTER", "Script").toStdString();  // empty: a script has none
}

std::unique_ptr<PrintJob> PrintJob::begin(WindowId owner, const std::string& name, bool ask,
                                          const std::string& file, bool* cancelled) {
  application();
  auto impl = std::make_unique<Impl>();
  QPrinter& printer = impl->printer;
  printer.setDocName(fromText(name));
  if (const std::string document = file.empty() ? scriptedDocument() : file; !document.empty()) {
    printer.setOutputFormat(QPrinter::PdfFormat);
    printer.setOutputFileName(fromText(resolved(document)));
  }
  // A file that has its name needs no printer, whose dialog would propose another one.
  const bool chosen = !ask || !file.empty() || choosePrinter(owner, printer);
  // Set before the later failures can return: a null job with false here means an error, not a
  // refusal.
  if (cancelled) *cancelled = !chosen;
  if (!chosen) return nullptr;
  const bool goesNowhere = printer.outputFileName().isEmpty() && QPrinterInfo(printer).isNull();
  if (goesNowhere || !impl->begin()) return nullptr;
  return std::unique_ptr<PrintJob>(new PrintJob(std::move(impl)));
}

PrintJob::PrintJob(std::unique_ptr<Impl> impl) : impl_(std::move(impl)) {}

PrintJob::~PrintJob() {
  if (!impl_->painter.isActive()) return;
  // Has to come before end(), which would complete the document. After finish() the painter is
  // inactive and this is not reached.
  impl_->printer.abort();
  impl_->painter.end();
}

int PrintJob::dotsPerInch() const { return impl_->printer.resolution(); }
Surface& PrintJob::page() { return *impl_->page; }

bool PrintJob::nextPage() {
  if (!impl_->printer.newPage()) return false;
  impl_->newPage();
  return true;
}

bool PrintJob::finish() {
  // The state is read after end(), because the output is completed there and may still fail.
  return impl_->painter.end() && impl_->printer.printerState() != QPrinter::Error;
}

}  // namespace platform
