#include "zibdb/database_visit.h"

#include "zibdb/core/database/open_database.h"

namespace {

/// Not in the visits themselves: after a fault their stack has been abandoned.
int visits = 0;
DbBlock* firstHome = nullptr;

}  // namespace

DatabaseVisit::DatabaseVisit() : home_(activeDb) {
  if (visits++ == 0) firstHome = home_;
}

DatabaseVisit::~DatabaseVisit() {
  if (visits > 0) --visits;
  if (!staying_ && (!home_ || isOpen(home_))) activeDb = home_;
}

void DatabaseVisit::endAll() {
  if (visits > 0 && isOpen(firstHome)) activeDb = firstHome;
  visits = 0;
}

VisitPause::VisitPause() : visited_(activeDb) {
  if (visits > 0 && isOpen(firstHome)) activeDb = firstHome;
}

VisitPause::~VisitPause() {
  if (!visited_ || isOpen(visited_)) activeDb = visited_;
}
