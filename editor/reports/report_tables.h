// The reports: each is a title, its columns and a function that gives its rows.
#pragma once

#include <span>
#include <string>
#include <vector>

using ReportRows = std::vector<std::vector<std::string>>;

struct Report {
  int title;            ///< a message, as the columns are
  const int* isWanted;  ///< its switch in the settings
  std::vector<int> columns;
  ReportRows (*rows)();
};

std::span<const Report> allReports();
std::string reportText(const Report& report);  ///< in columns as wide as their longest entry

/// What was renamed or swapped since the last back annotation: PIN, COMP or NET, was, is.
ReportRows renamings();
void forgetRenamings();
