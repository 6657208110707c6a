// The markers of broken rules.
#pragma once

#include <functional>
#include <vector>

#include "zibdb/extents.h"
#include "zibdb/marker_types.h"

/// An object as a marker names it.
struct Party {
  int kind = 0, id = 0, detail = 0;

  static Party pad(const DbComp& component, int pin) {
    return {kKindComponent, component.uid, pin};
  }
  static Party connection(int id, int corner = 0) { return {kKindConnection, id, corner}; }
  static Party obstacle(int id, int edge = 0) { return {kKindObstacle, id, edge}; }
  static Party text(int id) { return {kKindText, id, 0}; }
  friend auto operator<=>(const Party&, const Party&) = default;
};

struct Violation {
  MarkerType type;
  Point at;
  int layer = 0;
  Party first = {}, second = {};
  int actual = 0;  ///< a distance is negative where the two overlap
  int required = 0;
  int text = 0;  ///< name id
  friend bool operator==(const Violation&, const Violation&) = default;
};

/// Stores a marker, and nothing else. False when there is one like it, or no room.
bool addMarker(const Violation& found, int flags = 0);
void deleteMarkersThat(const std::function<bool(const DbError&)>& go);

/// Those that `isOld` names go unless they are found again, and what is new gets one.
void renewMarkers(const std::function<bool(const DbError&)>& isOld,
                  const std::vector<Violation>& found);
