/*
 * Sends each line of a merge to a report file and to the log. The file handle is shared by the
 * whole program, so only one MergeReport should live at a time; its destructor writes the last
 * line and closes the file before the viewer opens it.
 */
#include "zibdb/core/files/merge_report.h"

#include <cstdarg>
#include <cstdio>

#include "platform/files.h"
#include "platform/own_files.h"
#include "zibdb/base.h"
#include "zibdb/config.h"
#include "zibdb/tools.h"

namespace {
constexpr char kReportFile[] = "merge.txt";
constexpr int kLineSize = 1024;
platform::File report;
}  // namespace

MergeReport::MergeReport(const char* firstLine) {
  report = platform::openOwnFile(kReportFile, "w");
  reportMerge("%s", firstLine);
}

MergeReport::~MergeReport() {
  reportMerge("%s", end_.c_str());
  const bool written = report != nullptr;
  report.reset();
  if (written && !hasSwitch('b')) RunNotepad(kReportFile);
}

void reportMerge(const char* format, ...) {
  char line[kLineSize];
  va_list arguments;
  va_start(arguments, format);
  std::vsnprintf(line, sizeof line, format, arguments);
  va_end(arguments);
  // Without an open report the line still reaches the log.
  if (report) std::fprintf(report.get(), "%s\n", line);
  LogStrStr("Merge file: ", line);
}
