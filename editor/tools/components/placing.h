// Components on the pointer: picking them into an edit, changing them there, and putting them down.
//
// A pick opens the edit and changes nothing in it: who puts down, locks or leaves a part that was
// only clicked finds it where it was. Its component entries are the selection, unless they are
// deleted or only context. placeEdit (edit_state.h) counts them and knows where their drag began.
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
/// The snapped point lies on another grid when the tool has just changed that.
Point onToolGrid(Point p);
bool isBehindPointer();  ///< what is picked would move to catch up with it
void UpGoBack();         ///< what has followed the pointer, by exactly as much
void UpHoldByOrigin();   ///< one that is picked comes to stand where the pointer goes next
/// The connections of the edit's components come into it; `withVias`: their free vias may too.
void AltAddCompConns(int withVias);

// ---------------------------------------------------------------- the picture of a drag

enum DragPicture : int { kDragShow = 3, kDragHide = 4 };
/// Takes the picture away. kDragShow then lets the edit follow the pointer and draws it again.
void eraseDragLines(int mode);
void drawRemainder(int mode);  ///< the same, leaving the ratsnest of the whole board alone
void PlaceRatsnestToggle(int drawMode);

// ---------------------------------------------------------------- changing what is picked

/// Comes before whatever moves or turns it. Until then all is as the board has it, a lock that the
/// person has overridden too, and free vias that will come along are not in it yet.
void beginChange();
void UpRotate(int aboutCentre);
void UpMirror(std::span<const int> leftOut = {});
bool UpChangeFootprint();                 ///< false when it was cancelled
void UpSetSelFlag(int command);           ///< cmd::kFix or cmd::kLock
bool hasComeAlong(const AltView& entry);  ///< a free via that a part has taken with it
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

/// Stores the edit. False, after saying why, when its parts may not stand there; then all stays
/// picked.
bool putDown(Chosen places = Chosen::kByHand);
int UpRestartDrag(Chosen places = Chosen::kByHand);  ///< the same, and ends the mode
/// After a free via was picked, or a routing tool has lent one to the component tool.
void returnToFormerTool();
/// Unroutes the tracks that are in the way of the open edit. False, after saying why, when
/// something must stay as it is or the person wants to keep them.
bool UpRipUpClear();
