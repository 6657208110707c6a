// What is put in order after an edit belongs to that edit.
//
// Repairs and retraces write the tables directly, at any time between an edit and its undo: a save
// or a zoom is enough. While an Aftermath lives, the tables of connections, components and
// obstacles tell the undo buffer what they are about to lose, so that Undo still gives back the
// board as it was before the edit. Levels that are committed meanwhile do not become the undo step.
#pragma once

#include <vector>

class Aftermath {
 public:
  /// What only completes a board (missing outlines and names), or moves all of it, stays.
  enum Undone : bool { kStays, kWithTheEdit };

  explicit Aftermath(Undone undone = kWithTheEdit);
  ~Aftermath();
  Aftermath(const Aftermath&) = delete;
  Aftermath& operator=(const Aftermath&) = delete;

 private:
  bool wasRecorded_;
};

// Called by the tables: before a change or a removal, after a creation.
void noteChange(int kind, int id);
void noteRemoval(int kind, const std::vector<int>& ids);
void noteCreation(int kind, int id);
