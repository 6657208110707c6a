// What the three sheets of routing strategies share. A row's id is the entry, from 0.
//
// Entries are read and written by id: the header's current entry belongs to the autorouter, which
// may be running while a sheet is painted.
#pragma once

#include <functional>
#include <map>

#include "editor/sheets/sheet.h"
#include "zibdb/records.h"

constexpr int kListedStrategies = 9;

DbSf strategyOf(Row row);
std::string strategyName(Row row);
std::vector<Row> selectedParts();  ///< the selected rows without the titles

/// By their ids: the strategies of these rows, changed for each of them.
std::map<int, DbSf> changedStrategies(const std::vector<Row>& rows,
                                      const std::function<void(DbSf&, Row)>& change);
void commitStrategies(const std::map<int, DbSf>& strategies);  ///< as one step to undo

/// The board's window takes up the changed strategy when it is in the route kind, or else, with
/// `alsoDesign`, in the design kind.
void enterRoutingAgain(bool alsoDesign);
