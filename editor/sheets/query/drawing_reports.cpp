// The reports on obstacles, texts, output entries and error markers.
#include "editor/clearances/markers.h"
#include "editor/output/jobs/jobs.h"
#include "editor/sheets/query/query.h"
#include "messages/sheets.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/drawn_copper.h"
#include "zibdb/holes.h"
#include "zibdb/scratch.h"

namespace {

namespace msg {
using namespace texts::drawing_reports;
using texts::reports::kLayer;
using texts::reports::kNet;
using texts::reports::kObstacle;
using texts::reports::kText;
}  // namespace msg

// Writes the query window's reports on obstacles, texts, output entries and error markers. Each
// public function reads its record, opens the report with QueryBegin and adds the lines in reading
// order. Two conventions run through the code: the sign of an owner tells footprint, component and
// board apart, and an obstacle's width field means a width, a height or a group number depending
// on its kind. A marker may outlive what it marks, so its objects are looked up again before they
// are described.
bool hasHeight(int height) {
  // Divided by the size of a base unit, this is a limit in units: at 0.001 inch a unit it is 1.9,
  // so a height of 2 counts and 1 does not.
  constexpr double kLeastInches = 0.0019;
  return height > kLeastInches / boardHeader().baseUnitInches;
}

bool isOfGroup(const DbObs& obstacle) {
  return obstacle.kind == kObsGroupKeepIn || obstacle.kind == kObsGroupKeepOut;
}

std::string componentText(int id) {
  return messageText(byRole(id, msg::kOfFreeVia, msg::kOfTestPoint, msg::kOfComponent),
                     nameOf(kKindComponent, id));
}

// ---------------------------------------------------------------- obstacles

void addWidth(const DbObs& obstacle) {
  // Group areas keep their group number in the width field. Just its low 16 bits count, with a
  // sign, so 65535 is shown as -1.
  if (isOfGroup(obstacle)) return addMessage(msg::kGroup, int16_t(obstacle.width));
  // The kinds from component keep-in to placement outline hold a height. The test relies on their
  // order in the enumeration, so a new kind put between them would be reported as having a height,
  // too.
  if (obstacle.kind < kObsComponentKeepIn || obstacle.kind > kObsPlacementOutline)
    return addMessage(msg::kWidth, exactText(obstacle.width));
  addMessage(hasHeight(obstacle.width) ? msg::kHeight : msg::kNoHeight, exactText(obstacle.width));
}

// Owner 0 is the board, a positive owner is a footprint and a negative one is a component: -12
// means component 12. If the obstacle is tied to a pin of a component, the pin and the first of
// its nets are named in place of the component.
std::string ownerText(const DbObs& obstacle) {
  const int owner = obstacle.owner, pad = tiedPinOf(obstacle);
  if (owner == 0) return LangStr(msg::kOfBoard);
  if (owner > 0) {
    // The pad's name is added if CompSymNext finds a component for this footprint; otherwise the
    // footprint stands alone.
    const std::string part = pad && CompSymNext(0, owner) ? "." + padName(owner, pad) : "";
    return messageText(msg::kOfFootprint) + nameOf(kKindFootprint, owner) + part + '"';
  }
  if (pad == 0) return componentText(-owner);
  const std::vector<int> nets = netsAtPin(-owner, pad);
  return pinText(-owner, pad) + (nets.empty()
                                     ? messageText(msg::kPinWithoutNet)
                                     : messageText(msg::kPinOnNet, nameOf(kKindNet, nets[0])));
}

// ---------------------------------------------------------------- error markers

void addMarkedConnection(int id, int corner) {
  if (!KindIdValid(kKindConnection, id)) return addMessage(msg::kConnectionGone);
  const DbConn& connection = *ConnGetPtr(id);
  QueryConnPins(connection, connection.fromComp);
  // A corner outside the connection, such as -1, leaves out the place but keeps the ends.
  if (corner >= 0 && corner < connection.cornerCount)
    QueryAddLocation(LangStr(msg::kConnectionCorner), connection.corner[corner].x,
                     connection.corner[corner].y);
}

void addMarkedObstacle(int id, int corner) {
  if (id == 0) return addMessage(msg::kObstacleGone);
  // Works on a scratch copy because the corners are moved below; the stored obstacle must stay
  // relative to its owner.
  const ScratchObs obstacle;
  ObsGet(id, obstacle.get());
  addMessage(msg::kMarkedObstacle, nameText(obstacle->name), obstacleInWords(id));
  // Corners of a component's obstacle count from the component, so they are turned and shifted to
  // its place before one is shown as a location. Those of the board and of footprints are shown as
  // stored.
  if (obstacle->owner < 0) {
    DbComp owner;
    AltGet(kKindComponent, -obstacle->owner, &owner);
    ObsRotate(obstacle.get(), owner.x, owner.y, owner.rotation);
  }
  if (corner >= 0 && corner < obstacle->cornerCount)
    QueryAddLocation(LangStr(msg::kObstacleCorner), obstacle->corner[corner].x,
                     obstacle->corner[corner].y);
}

// The number in a marker depends on the kind: components and nets are stored by their lasting
// identity and searched for, obstacles go through markedObstacle, and connections and texts are
// checked as plain numbers. For a net that is gone, or a kind not listed, no line is added.
void addMarked(int kind, int id, int part) {
  switch (markedKind(kind)) {
    case kKindConnection:
      return addMarkedConnection(id, part);
    case kKindObstacle:
      return addMarkedObstacle(markedObstacle(id), part);
    case kKindText:
      return addMessage(KindIdValid(kKindText, id) ? msg::kMarkedText : msg::kTextGone,
                        nameOf(kKindText, id));
    case kKindComponent:
      // The indentation is left out when the component can no longer be found.
      return QueryAddLine((CompFindUID(id) ? "   " : "") + markedPinText(id, part));
    case kKindNet:
      if (const int net = NetFindUID(id)) addMessage(msg::kNet, nameOf(kKindNet, net));
      return;
  }
}

void queryErrorObjects(const DbError& marker) {
  QueryAddLine("");
  addMessage(marker.kind2 ? msg::kObjectNumber : msg::kOnlyObject, 1);
  addMarked(marker.kind1, marker.object1, marker.detail1);
  QueryAddLine("");
  // A second kind of 0 means that the marker concerns one object, which the heading above has then
  // already said.
  if (marker.kind2 == 0) return;
  addMessage(msg::kObjectNumber, 2);
  addMarked(marker.kind2, marker.object2, marker.detail2);
}

/// What a marked pin lacks has to be mended in its padstack.
void queryErrorPadstack(const DbError& marker) {
  // Stays 0 if the first object is no component or is gone; the padstack is then 0 as well and
  // nothing is added.
  const int id = marker.kind1 == kKindComponent ? CompFindUID(marker.object1) : 0;
  const int padstack = id ? PlacedPad(*CompGetPtr(id), marker.detail1).padstack : 0;
  if (padstack == 0) return;
  if (marker.type == kErrLayerChange && !joinsLayers(*ThruGetPtr(padstack)))
    addMessage(msg::kNoPlatedHole, nameOf(kKindPadstack, padstack));
  if (marker.type == kErrCopperUnconnected)
    addMessage(msg::kHoleTakesPad, nameOf(kKindPadstack, padstack));
}

// The first placement outline decides. Component 0 and a component without an outline both give 0,
// which hasHeight takes as no height.
int heightOfComponent(int id) {
  for (const int obstacle : id ? obstaclesOf(-id) : std::vector<int>())
    if (ObsGetPtr(obstacle)->kind == kObsPlacementOutline) return ObsGetPtr(obstacle)->width;
  return 0;
}

void queryErrorHeight(int component, const DbObs& area) {
  QueryAddLine("");
  const bool keepsOut = area.kind == kObsComponentKeepOut;
  if (!keepsOut && area.kind != kObsComponentKeepIn) return;
  const int height = heightOfComponent(component);
  // Heights are compared in words only if both are known. If one is missing, the area applies at
  // any height and the report just says that the component is inside the keep-out or outside the
  // keep-in.
  if (!hasHeight(height) || !hasHeight(area.width))
    return addMessage(keepsOut ? msg::kInKeepOut : msg::kOutOfKeepIn);
  addMessage(keepsOut ? msg::kTooHigh : msg::kHighAsThat, exactText(height));
  addMessage(keepsOut ? msg::kKeepOutHeight : msg::kKeepInHeight, exactText(area.width));
}

void queryErrorGroup(int component, const DbObs& area) {
  if (!isOfGroup(area)) return;
  QueryAddLine("");
  // A component that is gone is reported as group 0.
  addMessage(msg::kComponentGroup, component ? CompGetPtr(component)->group : 0);
  addMessage(area.kind == kObsGroupKeepOut ? msg::kInGroupKeepOut : msg::kOutOfGroupKeepIn);
}

}  // namespace

void queryObs(int id) {
  const DbObs& obstacle = *ObsGetPtr(id);
  QueryBegin(obstacleText(msg::kObstacle, id));
  addMessage(obstacle.layer ? msg::kLayer : msg::kObstacleOnAll,
             nameOf(kKindLayer, obstacle.layer));
  addWidth(obstacle);
  QueryAddLine(messageText(msg::kObstacleOf) + ownerText(obstacle));
  // A positive net is named, 0 stands for any net and a negative one for none. The last is not
  // said of an obstacle tied to an owner's pad, for which ownerText has already named the pad
  // where it could.
  if (obstacle.net >= 0)
    addMessage(obstacle.net ? msg::kNet : msg::kAnyNet, nameOf(kKindNet, obstacle.net));
  else if (obstacle.owner == 0 || tiedPinOf(obstacle) == 0)
    addMessage(msg::kWithoutNet);
  QueryAddLine("");
  for (int i = 0; i < obstacle.cornerCount; ++i) {
    const DbCrn& corner = obstacle.corner[i];  // an owned one counts from its owner
    const std::string place = obstacle.owner ? lengthText(corner.x) + "," + lengthText(corner.y)
                                             : placeText(corner.x, corner.y);
    QueryAddLine(messageText(msg::kCorner, i) + "[" + place + "]");
  }
}

void queryText(int id) {
  const DbText text = textRecord(id);
  QueryBegin(messageText(msg::kText, nameText(text.name)));
  addMessage(TextTypeName(text.type));
  QueryAddLine(messageText(msg::kSays) + text.text + '"');
  addMessage(text.layer ? msg::kLayer : msg::kTextOnAll, nameOf(kKindLayer, text.layer));
  // The same signs as for obstacles: positive for a footprint, negative for a component, 0 for the
  // board.
  const std::string owner =
      text.owner > 0 ? messageText(msg::kTextOfFootprint) + nameOf(kKindFootprint, text.owner) + '"'
      : text.owner < 0 ? componentText(-text.owner)
                       : messageText(msg::kTextOfBoard);
  QueryAddLine(messageText(msg::kTextOf) + owner);
}

void queryReport(int id) {
  DbReport entry;
  AltGet(kKindReport, id, &entry);
  const std::string device = nameText(entry.device);
  QueryBegin(nameText(entry.file));
  addMessage(entry.flags & kJobEnabled ? msg::kInBatch : msg::kNotInBatch);
  addMessage(msg::kTitle, nameText(entry.title));
  addMessage(msg::kFile, nameText(entry.file));
  addMessage(device == "GERBER" ? msg::kGerber : msg::kDevice, device);
  addMessage(msg::kScale, entry.scaleNumerator, entry.scaleDenominator);
  addMessage(entry.flags & kJobNotShifted ? msg::kNotShifted : msg::kShifted,
             exactText(entry.shiftX), exactText(entry.shiftY));
  addMessage(entry.flags & kJobMirrored ? msg::kIsMirrored : msg::kNotMirrored);
  addMessage(msg::kRotation, entry.rotation);
}

void queryError(int id) {
  DbError marker;
  AltGet(kKindError, id, &marker);
  QueryBegin(LangStr(ErrorTypeName(marker.type)));
  addMessage(ErrorTypeName(marker.type));
  QueryAddLocation(LangStr(msg::kLocation), marker.x, marker.y);
  if (marker.layer) addMessage(msg::kLayer, nameOf(kKindLayer, marker.layer));
  // A negative distance is an overlap and is shown without its sign: -3 reads as an overlap of 3.
  // With 6 required, 4 is reported as a distance, while 6 or more adds no line.
  if (ErrorIsSpacing(marker.type) && (marker.actual < 0 || marker.actual < marker.required))
    QueryAddLine(messageText(marker.actual < 0 ? msg::kOverlap : msg::kDistance,
                             exactText(std::abs(marker.actual)), exactText(marker.required)));
  // The marker does not say which limit was broken; a length below the required one is too short,
  // and otherwise it is too long.
  if (marker.type == kErrNetLength)
    QueryAddLine(messageText(marker.actual < marker.required ? msg::kTooShort : msg::kTooLong,
                             exactText(marker.actual), exactText(marker.required)));
  queryErrorPadstack(marker);
  queryErrorObjects(marker);
  // Height and group are explained for a component against an obstacle, in that order. The
  // obstacle's number is checked last, before its record is read below.
  if (marker.type != kErrPlacement || marker.kind1 != kKindComponent ||
      marker.kind2 != kKindObstacle || !KindIdValid(kKindObstacle, marker.object2))
    return;
  // CompFindUID may give 0 here; both functions accept that as a component without height or
  // group.
  queryErrorHeight(CompFindUID(marker.object1), *ObsGetPtr(marker.object2));
  queryErrorGroup(CompFindUID(marker.object1), *ObsGetPtr(marker.object2));
}
