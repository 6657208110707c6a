// An index of all copper and barriers of the board, for work that is not bound to the routing
// window. Objects are named by their ids.
//
// It shows the board as it was when it was built, but for the connections that were reloaded. The
// router's list and map stay as they are meanwhile: whoever stores an edit that was made over the
// index makes them invalid (UrObjInvalidate).
#pragma once

#include "editor/clearances/check.h"

inline bool qtreeBuilt = false;

/// Replaces one that is there. With `near` only for what may be too close to something in that box.
void MzQTreeInit(const Extents* near = nullptr);
void MzQTreeClose();  ///< also without a tree

/// The whole board, with its index for a scope. One that is built already is used, and stays.
class IndexedBoard final : public CheckScope {
 public:
  explicit IndexedBoard(const Extents* near = nullptr) {
    if (own_) MzQTreeInit(near);
  }
  ~IndexedBoard() {
    if (own_) MzQTreeClose();
  }
  IndexedBoard(const IndexedBoard&) = delete;
  IndexedBoard& operator=(const IndexedBoard&) = delete;

  bool isWholeBoard() const override { return true; }
  std::vector<int> connections() const override;
  std::vector<UrObjEntry> pads() const override;
  std::vector<UrObjEntry> drawings() const override;
  void gatherNearSpan(const DbConn&, int first, int last, MzGatherList&) const override;
  void gatherNearBox(const Extents&, int objClass, int layer, MzGatherList&) const override;
  uint8_t* marks(int connection) const override;
  void replace(int id, const DbConn& changed) const override;

 private:
  const bool own_ = !qtreeBuilt;
};

/// Takes up the connections of the open edit as they are now. Those that it creates or deletes are
/// left out.
void MzQTreeReloadAlt();
/// The same for one connection; null takes it out.
void MzQTreeReloadConn(int id, const DbConn* connection);

// Gathers empty the list first. Layer 0 is every layer.

/// What has a box that overlaps the rectangle.
void MzQTreeGatherRect(Point corner, Point opposite, int layer, MzGatherList& list);
/// The rectangle grown by `extra` and all the room that an object of the class may need.
void MzQTreeGatherNear(Point corner, Point opposite, int objClass, int layer, int extra,
                       MzGatherList& list);
/// All that may be too close to the copper of corners `first` to `last`.
void MzQTreeGatherConn(const DbConn* connection, int first, int last, MzGatherList& list);

int MzQTreePinNet(int component, int pin);  ///< 0: no connection ends there
uint8_t& MzQTreeMarks(int connection);      ///< UrObjFlag, as the display list would hold them
