#include "zibdb/core/merge/merge_report.h"

#include <cstdio>

#include "messages/library.h"
#include "platform/files.h"
#include "platform/own_files.h"
#include "zibdb/base.h"
#include "zibdb/config.h"
#include "zibdb/message_format.h"
#include "zibdb/tools.h"

namespace {

using namespace texts::merge_report;

constexpr char kReportFile[] = "merge.txt";
platform::File report;

/// In the working folder or, where that fails, in the person's own. Gives its name.
std::string openReport() {
  report = platform::openOwnFile(kReportFile, "w");
  if (report) return kReportFile;
  platform::makeFolder(platform::personalFolder());
  const std::string path = platform::personalFolder() + "/" + kReportFile;
  report = platform::openOwnFile(path, "w");
  return path;
}

}  // namespace

MergeReport::MergeReport(int firstLine) : path_(openReport()), end_(LangStr(kComplete)) {
  reportMerge(LangStr(firstLine));
}

MergeReport::~MergeReport() {
  reportMerge(end_);
  const bool written = report != nullptr;
  report.reset();
  if (written && !hasSwitch('b')) RunNotepad(path_.c_str());
}

void MergeReport::refuse(const std::string& fault) { end_ = messageText(kNothingMerged, fault); }

void reportMerge(const std::string& line) {
  if (report) std::fprintf(report.get(), "%s\n", line.c_str());
  LogStrStr("Merge file: ", line.c_str());
}
