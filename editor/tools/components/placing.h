// Components on the pointer: picking them into an edit, changing them there, and putting them down.
//
// A pick opens the edit. Its component entries are the selection, unless they are deleted or only
// context. placeEdit (edit_state.h) counts them and knows where their drag began.
#pragma once

#include <span>

#include "editor/edits/edit_entries.h"
#include "editor/tools/components/component_tool.h"
#include "editor/tools/components/edit_state.h"
#include "zibdb/numbers.h"

// ---------------------------------------------------------------- picking; 1 when something was

int UpPick();      ///< at the pointer; the entry's key2 is the nearest pad
int UpPickArea();  ///< in the drag box
int UpPickNext(int command);
int UpPickAll();  ///< by the criteria that the person gives
int CompPickVisible(const DbComp* component);
void UpStartDrag();
void UpHoldByOrigin();  ///< one that is picked comes to stand where the pointer goes next
/// The connections of the edit's components come into it; `withVias`: their free vias may too.
void AltAddCompConns(int withVias);

// ---------------------------------------------------------------- the picture of a drag

enum DragPicture : int { kDragShow = 3, kDragHide = 4 };
/// Takes the picture away. kDragShow then lets the edit follow the pointer and draws it again.
void eraseDragLines(int mode);
void drawRemainder(int mode);  ///< the same, leaving the ratsnest of the whole board alone
void PlaceRatsnestToggle(int drawMode);

// ---------------------------------------------------------------- changing what is picked

void UpRotate(int aboutCentre);
void UpMirror(std::span<const int> leftOut = {});
void UpChangeFootprint();
void UpSetSelFlag(int command);  ///< cmd::kFix or cmd::kLock
void UpSpreadSelected();
bool UpPlaceSelected();  ///< false after telling that it makes no attempts
void UpPackSelected();
void UpRenameSelected();

int recalcCluster();  ///< makes one of the edit's components; its head
void UpPickCluster();
void UpClusterBreak();

/// The layer of a component that lies on one only; 0 on several, -1 on none.
int CompSingleLayer(int component);

// ---------------------------------------------------------------- putting down

/// Who has chosen the places.
enum class Chosen {
  kByHand,
  kByPlacer,
  kByPlacerOverlapping,  ///< placement outlines do not count
};

/// Commits the edit and ends the mode: 1. With 0 the checks refuse, and all stays picked.
int UpRestartDrag(Chosen places = Chosen::kByHand);
int UpNonPlaceChanges(bool mayOverlap = false);  ///< those checks, and connections are repaired
/// The same, but in the place window nothing refuses: what cannot be unrouted is told. So it is for
/// the placer's places where online checks are off.
bool settlePlacement(Chosen places = Chosen::kByHand);
void returnToFormerTool();  ///< after a routing tool has lent a via to the component tool
/// Unroutes the tracks that are in the way of the open edit. 0, after saying why, when something
/// must stay as it is or the person wants to keep them. `firstNew` as for settleEdit.
int UpRipUpClear(int firstNew = INT_MAX);
