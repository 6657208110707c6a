// The reports: each is a title, its columns and a function that gives its rows.
#pragma once

#include <span>
#include <string>
#include <vector>

using ReportRows = std::vector<std::vector<std::string>>;

struct Report {
  const char* title;
  const int* isWanted;  ///< its switch in the settings
  std::vector<std::string> columns;
  ReportRows (*rows)();
};

std::span<const Report> allReports();
std::string reportText(const Report& report);  ///< in columns as wide as their longest entry

/// What was renamed or swapped since the last back annotation: PIN, COMP or NET, was, is.
ReportRows renamings();
void forgetRenamings();
