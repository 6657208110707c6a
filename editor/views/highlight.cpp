// The one object that is highlighted: the probed one. Another takes its place, and the former is
// drawn as it was.
#include <string>

#include "editor/placer/placer.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/scopes.h"
#include "editor/views/probed_objects.h"
#include "editor/views/views.h"
#include "messages/views.h"
#include "zibdb.h"
#include "zibdb/canvas.h"
#include "zibdb/message_format.h"
#include "zibdb/scratch.h"

namespace {

namespace msg = texts::highlight;

// Draws the probed object in highlight mode and, before that, its predecessor in normal mode.
// UHighlightObject and UiDoProbe both go through highlightInstead, which keeps the current object
// in last. From there draw looks up the kind in kHighlights and calls a function that also draws
// what belongs to the object, such as the pads of a net or the components that use a footprint.
// These functions serve both modes, so a highlight is taken back by the same walk that drew it.
// The last two functions empty last without drawing.
constexpr int kNeverHighlighted = 0x2101;  ///< component flags
ProbedObject last;                         ///< kind 0: nothing is highlighted

bool isLit(int mode) { return mode == kDrawHighlight; }

/// Outside the graphic windows the status line names what is highlighted.
void nameInPrompt(int mode, int message, const char* name) {
  // Drawing the former object normally passes here too, but must not put its name into the status
  // line.
  if (isLit(mode) && !Ui->graphic) UStatusSetPrefix(messageText(message, name).c_str());
}

// ---------------------------------------------------------------- the ratsnest

/// Collects the pairs and draws them; too many are drawn not at all.
template <class Collect>
void drawPairs(int mode, int error, Collect collect) {
  // Each collector gets a list whose count is 0. Exactly kMaxPairs pairs are still drawn; one more
  // gives only the error. Both ways go on to free the lines and close the pairs.
  const Scratch<PairList> pairs;
  pairs->count = 0;
  collect(pairs.get());
  if (pairs->count > kMaxPairs) {
    ComErrExpect(error);
  } else {
    DrawPairLines(pairs.get(), mode);
  }
  PairLinesFree();
  PairClose();
}

// ---------------------------------------------------------------- components

bool isShown(const DbComp& component, int hidingFlags) {
  return !(component.flags & hidingFlags) && component.cluster == 0;
}

// Numbers from connections and probes arrive here unchecked: a pad below 1 or beyond the
// component's parts draws nothing.
void drawPadOf(int id, int pad, int mode) {
  const DbComp& component = *CompGetPtr(id);
  if (pad >= 1 && pad <= partsOf(kKindComponent, id)) DrawCompPad(id, &component, pad, mode, 1);
}

/// The pad, or with 0 the whole component.
void drawComponent(int id, int pad, int mode) {
  const DbComp& component = *CompGetPtr(id);
  if (pad != 0) return drawPadOf(id, pad, mode);
  DrawCompPads(id, &component, mode, 1);
  DrawCompObs(id, &component, mode, 1);
}

// Corners count from 0, so a connection with 4 corners is drawn from 0 to 3.
void drawConnection(const DbConn& connection, int mode) {
  DrawConnPart(&connection, 0, 0, connection.cornerCount - 1, isLit(mode));
}

// Component and pin must match at the same end: a connection from pin 2 of component 5 to pin 3 of
// component 7 does not touch pin 3 of component 5.
bool touches(const DbConn& connection, int component, int pin) {
  return (connection.fromComp == component && connection.fromPin == pin) ||
         (connection.toComp == component && connection.toPin == pin);
}

// Pin 0 takes all connections of the component.
void drawConnectionsOf(int component, int pin, int mode) {
  for (int id = ConnCompFirst(component); id != 0; id = ConnCompNext(component, id)) {
    const DbConn* connection = ConnGetPtr(id);
    if (connection && (pin == 0 || touches(*connection, component, pin)))
      drawConnection(*connection, mode);
  }
}

bool showsConnections() { return Ui->kind == kRouteWindow || Ui->kind == kDesignWindow; }

// The name appears only for a whole component, not for a pin. What is drawn besides depends on the
// window: connections in the route and design windows, the ratsnest in the place window.
void lightComponent(int id, int pin, int mode) {
  if (!isShown(*CompGetPtr(id), kNeverHighlighted)) return;
  if (pin == 0) nameInPrompt(mode, msg::kComponent, NameStr(CompGetPtr(id)->name));
  drawComponent(id, pin, mode);
  if (showsConnections()) drawConnectionsOf(id, pin, mode);
  if (Ui->kind != kPlaceWindow) return;
  if (pin != 0)
    drawPairs(mode, 59071, [=](PairList* list) { PairPinCollect(id, pin, list); });
  else
    drawPairs(mode, 59072, [=](PairList* list) { PairCollect(id, list, 0); });
}

// ---------------------------------------------------------------- what components are made of

bool isTemporary(int footprint) {
  const ScratchSym head;
  SymGetHeader(footprint, head.get());
  return head->flags & kFootprintTemporary;
}

// Finds the pads by going from each footprint to its pads, and from a pad with this padstack to
// the components that use the footprint. Components that are not placed are left out here, while
// lightFootprint does not test for that.
void lightPadstack(int id, int, int mode) {
  nameInPrompt(mode, msg::kPadstack, NameStr(ThruGetPtr(id)->name));
  for (int footprint = 1; footprint <= boardHeader().footprintCount; ++footprint) {
    if (isTemporary(footprint)) continue;
    for (int pad = 1; pad <= SymPads(footprint); ++pad) {
      if (SymGetThru(footprint, pad) != id) continue;
      for (int user = CompSymNext(0, footprint); user != 0; user = CompSymNext(user, footprint))
        if (isShown(*CompGetPtr(user), kNeverHighlighted | kCompNotPlaced))
          drawPadOf(user, pad, mode);
    }
  }
}

// A temporary footprint is named in the status line, but none of its components are drawn.
void lightFootprint(int id, int pad, int mode) {
  const ScratchSym head;
  SymGetHeader(id, head.get());
  nameInPrompt(mode, msg::kFootprint, NameStr(head->name));
  if (head->flags & kFootprintTemporary) return;
  for (int user = CompSymNext(0, id); user != 0; user = CompSymNext(user, id))
    if (isShown(*CompGetPtr(user), kNeverHighlighted)) drawComponent(user, pad, mode);
}

void lightPackage(int id, int pin, int mode) {
  const ScratchPack head;
  PackGetHeader(id, head.get());
  nameInPrompt(mode, msg::kPackage, NameStr(head->name));
  for (int user = 1; user <= boardHeader().componentCount; ++user) {
    const DbComp& component = *CompGetPtr(user);
    if (component.package != id || !isShown(component, kNeverHighlighted)) continue;
    if (component.footprint == 0 || pin > SymPads(component.footprint)) return;
    drawComponent(user, pin, mode);
  }
}

// ---------------------------------------------------------------- nets

void drawEnds(const DbConn& connection, int mode) {
  // A connection that carries its own highlight flag keeps its ends lit, even when the net is
  // drawn normally again.
  if (connection.flags & kConnHighlighted) mode = kDrawHighlight;
  // An end without a component has no pad to draw.
  if (connection.fromComp > 0) drawPadOf(connection.fromComp, connection.fromPin, mode);
  if (connection.toComp > 0) drawPadOf(connection.toComp, connection.toPin, mode);
}

// The pads at the ends are drawn in each kind of window, the connections themselves only where
// showsConnections allows it. Obstacles are not reached through connections, so all are searched
// for the net.
void lightNet(int id, int, int mode) {
  nameInPrompt(mode, msg::kNet, NameStr(NetGetPtr(id)->name));
  if (Ui->kind == kPlaceWindow)
    drawPairs(mode, 59069, [id](PairList* list) { PairNetCollect(id, list); });
  for (int connection = ConnNetFirst(id); connection != 0; connection = ConnNetNext(connection)) {
    const DbConn* record = ConnGetPtr(connection);
    if (!record) continue;
    if (showsConnections()) drawConnection(*record, mode);
    drawEnds(*record, mode);
  }
  for (int obstacle = 1; obstacle <= boardHeader().obstacleCount; ++obstacle)
    if (ObsGetPtr(obstacle)->net == id) ViewDrawObs(ObsGetPtr(obstacle), mode, 1);
}

// Stands for its whole net. A connection without a net draws nothing.
void lightConnection(int id, int, int mode) {
  const DbConn* connection = ConnGetPtr(id);
  if (connection && connection->net > 0) lightNet(connection->net, 0, mode);
}

// ---------------------------------------------------------------- the rest

void lightObstacle(int id, int, int mode) {
  nameInPrompt(mode, msg::kObstacle, NameStr(ObsGetPtr(id)->name));
  ViewDrawObs(ObsGetPtr(id), mode, 1);
}

void lightText(int id, int, int mode) {
  DbText text;
  TextGet(id, &text);
  nameInPrompt(mode, msg::kText, text.text);
  DrawTextObj(&text, mode, 1);
}

void lightError(int id, int, int mode) {
  DbError marker;
  DbErrorGet(id, &marker);
  DrawError(&marker, mode);
}

struct Highlight {
  int kind;
  void (*draw)(int id, int part, int mode);
};
// A kind that is missing here draws nothing, in either mode.
constexpr Highlight kHighlights[] = {
    {kKindPadstack, lightPadstack}, {kKindFootprint, lightFootprint},
    {kKindPackage, lightPackage},   {kKindComponent, lightComponent},
    {kKindNet, lightNet},           {kKindConnection, lightConnection},
    {kKindObstacle, lightObstacle}, {kKindText, lightText},
    {kKindError, lightError},
};

/// Colours that shine through each other could not cover the highlight.
void draw(const ProbedObject& object, int mode) {
  // Also asked for the former object, which may have gone from the board since it was highlighted.
  if (!isThere(object)) return;
  const Meanwhile<bool> covering(drawSettings.translucent, false);
  for (const Highlight& highlight : kHighlights)
    if (highlight.kind == object.kind) highlight.draw(object.id, object.pin, mode);
}

// The uid is left out, since highlightInstead fills it in only after this comparison.
bool isSame(const ProbedObject& a, const ProbedObject& b) {
  return a.kind == b.kind && a.id == b.id && a.pin == b.pin;
}

/// An object drawn normally covers what it shone through before, so the same one stays as it is.
void highlightInstead(ProbedObject object) {
  // The former object goes first because the two may share parts. A pad that belongs to both a
  // component and its net would otherwise lose the new highlight again.
  if (!isSame(last, object)) draw(last, kDrawNormal);
  // Emptied before the check, so that an object that is not there ends the highlight without a
  // successor.
  last = {};
  if (!isThere(object)) return;
  draw(object, kDrawHighlight);
  object.uid = identityOf(object.kind, object.id);
  last = object;
}

}  // namespace

void UHighlightObject(int kind, int id, int subIndex) {
  // An id of 0 is accepted only when all three are 0, which takes the highlight away. A kind with
  // id 0 is ignored, and the former highlight stays.
  if (!Ui || isEditing() || (id == 0 && (kind != 0 || subIndex != 0))) return;
  highlightInstead({.kind = kind, .id = id, .pin = subIndex});
}

void UiDoProbe() {
  // With nothing probed, the former highlight stays.
  if (Ui && Ui->probed.kind != 0 && !isEditing()) highlightInstead(Ui->probed);
}

// Forgets without drawing: what is on the screen stays until something else redraws it.
void HighlightLastClear() { last = {}; }

void HighlightForgetEdited() {
  // An object held by the running edit is forgotten, so that the next highlight does not draw it
  // normally at its old place.
  if (last.kind != 0 && AltGetObj(last.kind, last.id) != 0) last = {};
}
