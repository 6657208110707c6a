// What two people may change apart from each other: of each thing on the board one or more aspects.
//
// Each has a number that tells whether it is the same, whatever ids, unit and datum a board has. So
// names, nets and layers count by their texts and unique ids.
//
// A new aspect of parts is a row in partFields(): saves then note it, and merges keep it. Others
// are noted in aspects.cpp, and the room of the merge that brings the thing asks whose it is.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "zibdb/core/database/save_history.h"
#include "zibdb/left_to_planes.h"
#include "zibdb/records.h"

constexpr int kLockFlags = kCompLocked | kCompFixed;
constexpr int kPlaceFlags = kCompNotPlaced | kCompBottom;
constexpr int kRoutingFlags = kNetNotSelectable | kNetLeftToPlanes;

/// Board files have these numbers: a new one comes after the last but kNetOfPin. From kRouting on
/// each thing has one that is not 0: so what a board lacks was not noted yet when it was saved.
enum Aspect : int32_t {
  kNameOfPart,
  kPlace,  ///< with the net of a free via
  kValue,
  kPartType,
  kFootprint,  ///< its name and number of pads, or the padstack of a free via
  kGroup,
  kCluster,
  kLocks,
  kMarks,
  kFields,       ///< that the schematic has given it, but for its value
  kPartDrawing,  ///< its own texts and shapes
  kNameOfNet,
  kTracks,  ///< with their vias, wherever they lie
  kTrackLocks,
  kNetRules,
  kNetColor,
  kSpacings,      ///< of a layer
  kPlaneNets,     ///< the same
  kBoardShape,    ///< of the board itself
  kBoardText,     ///< the same
  kPads,          ///< of a part, with the name of its footprint
  kPadSize,       ///< of a padstack on a layer or, without one, what else it is like
  kNewFootprint,  ///< that new parts get
  kRouting,       ///< whether the net is to be routed
  kViaKinds,      ///< of the vias in its tracks

  kNetOfPin = 1000,  ///< and on, by the number of the pad
};

struct PartField {
  Aspect aspect;
  int32_t (*look)(const DbComp& part);
  void (*copy)(const DbComp& from, DbComp& to);
};
std::span<const PartField> partFields();

/// Padstacks and footprints are the same where they have one name. This stands for their uid.
int32_t uidByName(int name, int32_t layerUid = 0);

/// All as it is now, by uid and aspect, but for numbers of 0 and without the saves of persons.
std::vector<Noted> presentState();
