// "merge.txt": what the merge of a design did, line by line.
#pragma once

#include <string>

/// The report is open while this lives; then the person gets to see it.
class MergeReport {
 public:
  explicit MergeReport(int firstLine);  ///< a message
  ~MergeReport();
  MergeReport(const MergeReport&) = delete;

  void refuse(const std::string& fault);

 private:
  const std::string path_;
  std::string end_;
};

/// Adds a line to the log and to the report, when one is open.
void reportMerge(const std::string& line);
