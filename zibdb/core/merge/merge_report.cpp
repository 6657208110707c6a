#include "zibdb/core/merge/merge_report.h"

#include <cstdarg>
#include <cstdio>

#include "platform/files.h"
#include "platform/own_files.h"
#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/config.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/merge/file_scope.h"
#include "zibdb/database.h"
#include "zibdb/pin.h"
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
  if (report) std::fprintf(report.get(), "%s\n", line);
  LogStrStr("Merge file: ", line);
}

void reportWhatStays(const FileScope& file, int formerParts) {
  const std::set<std::string> parts = file.parts(), nets = file.nets();
  for (int id = 1; id <= formerParts; id++)
    if (const DbComp& part = *CompGetPtr(id);
        !isFreeVia(part) && !parts.contains(NameStr(part.name)))
      reportMerge("Component %s is not in the file and stays", NameStr(part.name));
  for (int id = 1; id <= activeDb->header.netCount; id++)
    if (const char* name = NameStr(NetGetPtr(id)->name); !nets.contains(name))
      reportMerge("Net %s is not in the file and stays", name);
}
