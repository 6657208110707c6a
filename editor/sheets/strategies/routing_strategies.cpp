/*
 * Reads routing strategies by the id of a row, changes copies of them and writes these back.
 * changedStrategies gathers the edited copies by id without storing anything; commitStrategies
 * then puts them between one AltPush and one commitEdit. Once they are stored, enterRoutingAgain
 * lets the design window take them up.
 */
#include "editor/sheets/strategies/routing_strategies.h"

#include <cstring>

#include "editor/edits/commit.h"
#include "editor/sheets/window/text_window.h"
#include "editor/shell/frame/windows.h"
#include "editor/views/views.h"
#include "zibdb.h"

DbSf strategyOf(Row row) {
  DbSf strategy;
  AltGet(kKindRoutingStrategy, row.id, &strategy);
  return strategy;
}

std::string strategyName(Row row) {
  const DbSf strategy = strategyOf(row);
  return {strategy.name, strnlen(strategy.name, sizeof strategy.name)};
}

std::vector<Row> selectedParts() {
  std::vector<Row> rows = selectedRows();
  std::erase_if(rows, [](Row row) { return row.sub == 0; });
  return rows;
}

std::map<int, DbSf> changedStrategies(const std::vector<Row>& rows,
                                      const std::function<void(DbSf&, Row)>& change) {
  std::map<int, DbSf> strategies;
  // try_emplace takes in the stored strategy for an id's first row alone; later rows of that id
  // add to the same copy.
  for (const Row row : rows)
    change(strategies.try_emplace(row.id, strategyOf(row)).first->second, row);
  return strategies;
}

void commitStrategies(const std::map<int, DbSf>& strategies) {
  AltPush();
  for (const auto& [id, strategy] : strategies) AltPut(kKindRoutingStrategy, id, 0, &strategy);
  commitEdit();
}

void enterRoutingAgain(bool alsoDesign) {
  void* const window = windowOfKind(kDesignWindow);
  WinBlock* const block = window ? WinBlockOf(window) : nullptr;
  UrObjInvalidate();
  if (!block || !block->view.allocated) return;
  const bool routes = block->record.kind == kRouteWindow;
  if (!routes && !(alsoDesign && block->record.kind == kDesignWindow)) return;
  const ScopedWindow turn(block);
  // Set to the opposite first: a route window ends with the checks on, the other kind with them
  // off.
  Ui->DRCEnabled = !routes;  // the command toggles it
  UiGraphCommand(cmd::kOnlineChecks);
}
