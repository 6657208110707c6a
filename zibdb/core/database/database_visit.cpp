#include "zibdb/database_visit.h"

#include "zibdb/core/database/open_database.h"

namespace {
DatabaseVisit* innermost = nullptr;
}

DatabaseVisit::DatabaseVisit() : home_(activeDb), outer_(innermost) { innermost = this; }

DatabaseVisit::~DatabaseVisit() {
  innermost = outer_;
  if (!staying_ && (!home_ || isOpen(home_))) activeDb = home_;
}

void DatabaseVisit::endAll() {
  for (; innermost; innermost = innermost->outer_)
    if (isOpen(innermost->home_)) activeDb = innermost->home_;
}
