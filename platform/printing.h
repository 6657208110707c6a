// Printing: one job, page by page, each page a Surface.
//
// Paper has no colours to combine with: every raster operation copies there. What is white or
// nearly so is made for dark windows, and is black on it.
#pragma once

#include <memory>
#include <string>

#include "platform/surface.h"
#include "platform/windows.h"

namespace platform {

/// For what covers much of a page: the same hue, so pale that all else can be read on it.
Colour paleInk(Colour colour);

std::string usualPrinter();  ///< its name; empty when there is none

/// A Font with a height is measured and drawn in the page's dots.
class PrintJob {
 public:
  /// Asks for the printer; without `ask` it is the usual one. With a file name the pages go there
  /// as a PDF document. Null when the person changed their mind, which sets `cancelled`, or when
  /// there is no printer.
  static std::unique_ptr<PrintJob> begin(WindowId owner, const std::string& name, bool ask = true,
                                         const std::string& file = "", bool* cancelled = nullptr);
  ~PrintJob();  ///< a job that was not finished prints nothing more

  int dotsPerInch() const;
  Surface& page();  ///< the current one, its size in dots
  bool nextPage();
  bool finish();  ///< false: the printer or the file refused

 private:
  struct Impl;
  explicit PrintJob(std::unique_ptr<Impl>);
  std::unique_ptr<Impl> impl_;
};

}  // namespace platform
