// Work in another database than the caller's.
#pragma once

struct DbBlock;

/// While it lives, other databases may be active; then the one from before is again, and it
/// already is when a fatal error is reported: what the program saves then is the person's board.
class DatabaseVisit {
 public:
  DatabaseVisit();
  ~DatabaseVisit();
  DatabaseVisit(const DatabaseVisit&) = delete;
  DatabaseVisit& operator=(const DatabaseVisit&) = delete;

  DbBlock* home() const { return home_; }
  void stay() { staying_ = true; }  ///< the database active at the end stays active

  /// For the fatal path: makes the database of the outermost visit active.
  static void endAll();

 private:
  DbBlock* home_;
  bool staying_ = false;
};

/// While it lives, the database from before all visits is active. A person who is asked something
/// sees the windows painted.
class VisitPause {
 public:
  VisitPause();
  ~VisitPause();
  VisitPause(const VisitPause&) = delete;
  VisitPause& operator=(const VisitPause&) = delete;

 private:
  DbBlock* visited_;
};
