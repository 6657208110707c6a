// A straight piece of track between two vias on a jumper layer becomes a component whose two pads
// stand where the vias stood. Its route falls into three: a lead-in to pin 1, an unrouted link from
// pin to pin, and a lead-out from pin 2. A piece that no jumper fits, or whose pads have no room,
// stays a track and gets a marker.
#include "editor/routing/board/jumpers.h"

#include <algorithm>
#include <map>
#include <span>
#include <string>
#include <vector>

#include "editor/base/host.h"
#include "editor/base/settings_in_force.h"
#include "editor/edits/footprint_change.h"
#include "editor/edits/names.h"
#include "editor/edits/refusal.h"
#include "editor/routing/board/wire_room.h"
#include "editor/shell/frame/status.h"
#include "messages/base.h"
#include "messages/routing.h"
#include "zibdb.h"
#include "zibdb/corners.h"
#include "zibdb/edit_level.h"
#include "zibdb/marker_types.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::jumpers;
using texts::shared::kJumperPadstackName;

constexpr int kJumperLengths = 5;
constexpr int kFirstVia = 1;

/// A straight way along one of the axes.
struct Span {
  Point from, to;

  bool isStraight() const { return from.x == to.x || from.y == to.y; }
  bool joinsSameHoles(const Span& other) const {
    return (from == other.from && to == other.to) || (from == other.to && to == other.from);
  }
  int64_t length() const {
    return std::abs(int64_t{to.x} - from.x) + std::abs(int64_t{to.y} - from.y);
  }
  int angle() const {
    const int quarters = from.y == to.y ? (from.x < to.x ? 0 : 2) : (from.y < to.y ? 1 : 3);
    return quarters * kQuarterTurn;
  }
};

/// A segment of a stored connection that ought to be a jumper.
struct Candidate {
  int connection, corner, layer, net;
  Span span;
  int footprint = 0;  ///< 0: none fits there
  bool isWire = false;
};

Span spanAt(const DbConn& route, int corner) {
  return {placeOf(route.corner[corner]), placeOf(route.corner[corner + 1])};
}

bool isCandidate(const DbConn& route, int corner, int layer) {
  if (corner < 1 || corner >= route.cornerCount - 2) return false;
  const DbCrn &start = route.corner[corner], &end = route.corner[corner + 1];
  return start.layer == layer && start.via != 0 && end.via != 0 && end.layer != 0 &&
         end.layer != layer && spanAt(route, corner).isStraight();
}

std::vector<Candidate> findCandidates() {
  std::vector<Candidate> found;
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
    if (!(LevGetPtr(layer)->flags & kLayerJumper)) continue;
    for (int id = 1; id <= recordCount(kKindConnection); ++id) {
      const DbConn& route = *ConnGetPtr(id);
      for (int corner = 1; corner < route.cornerCount - 2; ++corner)
        if (isCandidate(route, corner, layer))
          found.push_back({id, corner, layer, std::max<int>(route.net, 0), spanAt(route, corner)});
    }
  }
  return found;
}

bool jumperDirectionOk(const Span& span, int layer) {
  DbLev record;
  AltGet(kKindLayer, layer, &record);
  return !((record.flags & kLayerNoVerticalJumpers) && span.from.x == span.to.x) &&
         !((record.flags & kLayerNoHorizontalJumpers) && span.from.y == span.to.y);
}

/// The one that the layer's table names for this length, from the libraries if need be; 0 none.
int footprintFor(const Span& span, int layer) {
  for (int place = 1; place <= kJumperLengths; ++place) {
    DbAttr entry{};
    AltGetAttr(kAttrJumperLength, kKindLayer, layer, place, &entry);
    if (entry.name == 0 || entry.value <= 0 || entry.value != span.length()) continue;
    const std::string name = NameStr(entry.name);
    if (const int footprint = SymFind(name.c_str())) return footprint;
    return recordCount(kKindFootprint) < kMaxFootprints ? DbLoadSym(name.c_str(), "") : 0;
  }
  return 0;
}

Span padsOf(const DbSym& footprint) {
  return {{footprint.pad[1].x, footprint.pad[1].y}, {footprint.pad[2].x, footprint.pad[2].y}};
}

bool validateJumperSym(int footprint, const Span& span) {
  const ScratchSym shape;
  AltGet(kKindFootprint, footprint, shape.get());
  return shape->padCount == 2 && padsOf(*shape).isStraight() &&
         padsOf(*shape).length() == span.length();
}

/// Pad 1 on the span's start, pad 2 on its end.
DbComp jumperOn(const Span& span, int footprint) {
  const ScratchSym shape;
  AltGet(kKindFootprint, footprint, shape.get());
  const Span pads = padsOf(*shape);
  DbComp jumper;
  DbDefault(kKindComponent, &jumper, 0);
  jumper.footprint = int16_t(footprint);
  jumper.rotation = int16_t(normalisedAngle(span.angle() - pads.angle()));
  const Point origin = wayBetween(turned(pads.from, jumper.rotation), span.from);
  jumper.x = origin.x;
  jumper.y = origin.y;
  jumper.freeVia |= kJumper;
  jumper.partType = edits::createName(std::string("JUMPER") + UiUnitsFromBase(span.length()));
  return jumper;
}

/// Corners `first` to `last` of a route, without vias at their ends.
void cutOut(DbConn& part, const DbConn& route, int first, int last) {
  ConnCpy(&part, &route);
  std::copy(route.corner + first, route.corner + last + 1, part.corner);
  part.cornerCount = int16_t(last - first + 1);
  if (first > 0) part.corner[0].via = 0;
  DbCrn& end = part.corner[last - first];
  if (last < route.cornerCount - 1) end.via = end.layer = 0;
  ConnCalcMinMax(&part);
}

/// Where a route leaves the board for a wire, and comes back.
struct WireEnds {
  Pin start, end;
};

/// The route keeps its id as the lead-in. The lead-out gets the new id.
void createLeads(const DbConn& route, int id, int corner, const WireEnds& wire, int leadOutId) {
  const ScratchConn part;
  cutOut(*part, route, 0, corner);
  setToPin(*part, wire.start);
  putInEdit(kKindConnection, id, part.get(), 0);

  cutOut(*part, route, corner + 1, route.cornerCount - 1);
  setFromPin(*part, wire.end);
  putInEdit(kKindConnection, leadOutId, part.get(), kAltCreated);
}

void createLink(const DbConn& route, int corner, const WireEnds& wire, int id) {
  const ScratchConn link;
  cutOut(*link, route, corner, corner + 1);
  link->corner[0].layer = 0;
  setFromPin(*link, wire.start);
  setToPin(*link, wire.end);
  putInEdit(kKindConnection, id, link.get(), kAltCreated);
}

/// The pads of jumpers may have a padstack of their own, which follows the first via; 0 without it.
int jumperPadstack() {
  const std::string name = LangStr(kJumperPadstackName);
  for (int id = boardHeader().viaPadstackCount + 1; id <= recordCount(kKindPadstack); ++id)
    if (name == NameStr(ThruGetPtr(id)->name)) return id;
  return 0;
}

void updateJumperPadstack() {
  const int twin = jumperPadstack();
  if (twin == 0) return;

  DbThru padstack;
  AltGet(kKindPadstack, kFirstVia, &padstack);
  const DbThru& own = *ThruGetPtr(twin);
  padstack.name = own.name;
  padstack.uid = own.uid;
  // Pads are soldered, and vias are not: how each joins planes stays its own.
  padstack.flags &= ~kPadstackDirectToPlane;
  padstack.flags |= own.flags & kPadstackDirectToPlane;
  putInEdit(kKindPadstack, twin, &padstack, 0);
  for (int id = 1; id <= recordCount(kKindComponent); ++id) {  // to be measured again
    const int footprint = CompGetPtr(id)->footprint;
    int pad = footprint != 0 ? SymPads(footprint) : 0;
    while (pad > 0 && SymGetThru(footprint, pad) != twin) --pad;
    if (pad > 0) putInEdit(kKindComponent, id, CompGetPtr(id), 0);
  }
}

/// Finds each a footprint, and loads those that the board has not yet, with their padstacks.
void chooseFootprints(std::vector<Candidate>& candidates) {
  for (Candidate& candidate : candidates) {
    if (!jumperDirectionOk(candidate.span, candidate.layer)) continue;
    const int footprint = footprintFor(candidate.span, candidate.layer);
    if (footprint != 0 && validateJumperSym(footprint, candidate.span))
      candidate.footprint = footprint;
  }
}

/// Pads are measured by the table, which has the padstack of the open edit as long as this lives.
class PadstackInForce {
 public:
  explicit PadstackInForce(int id) : id_(id) {
    if (id_ == 0) return;
    stored_ = *ThruGetPtr(id_);
    DbThru edited;
    AltGet(kKindPadstack, id_, &edited);
    ThruPut(id_, &edited);
  }
  ~PadstackInForce() {
    if (id_ != 0) ThruPut(id_, &stored_);
  }
  PadstackInForce(const PadstackInForce&) = delete;
  PadstackInForce& operator=(const PadstackInForce&) = delete;

 private:
  const int id_;
  DbThru stored_;
};

class Conversion {
 public:
  void run();

 private:
  struct Place {
    int connection, corner;
  };
  Place placeNow(const Candidate& candidate) const;
  bool createComponentJumper(std::span<Candidate> candidates, WireRoom& room);
  bool tryJumper(std::span<Candidate*> sharing, WireRoom& room, std::vector<int>& changed);
  void createErrorMarker(const Candidate& candidate);
  std::string nextName();

  /// By stored connection: the ids of its lead-outs, by the stored corner that they begin at.
  std::map<int, std::map<int, int>> leadOuts_;
  int lastNumber_ = 0;
  int nextMarker_ = newRecordId(kKindError);
};

/// Earlier jumpers may have cut the candidate's route.
Conversion::Place Conversion::placeNow(const Candidate& candidate) const {
  Place place{candidate.connection, candidate.corner};
  if (const auto cut = leadOuts_.find(candidate.connection); cut != leadOuts_.end())
    for (const auto& [first, id] : cut->second)
      if (first <= candidate.corner) place = {id, candidate.corner - first};
  return place;
}

std::string Conversion::nextName() {
  std::string name;
  do name = jumperPrefix + std::to_string(++lastNumber_);
  while (CompFind(name.c_str()) != 0);
  return name;
}

/// For the first of them. Two routes of a net may share their holes, and then share the wire.
bool Conversion::createComponentJumper(std::span<Candidate> candidates, WireRoom& room) {
  const Candidate& first = candidates.front();
  std::vector<Candidate*> sharing;
  for (Candidate& other : candidates)
    if (other.footprint != 0 && other.net == first.net && other.span.joinsSameHoles(first.span))
      sharing.push_back(&other);
  std::vector<int> changed;
  const bool isMade = tryJumper(sharing, room, changed);
  for (Candidate* const candidate : sharing) {
    candidate->isWire = isMade;
    if (!isMade) leadOuts_[candidate->connection].erase(candidate->corner + 1);
  }
  if (!isMade) room.reload(changed);
  return isMade;
}

/// `changed` gets the connections that have other copper.
bool Conversion::tryJumper(std::span<Candidate*> sharing, WireRoom& room,
                           std::vector<int>& changed) {
  const Candidate& first = *sharing.front();
  const int id = newRecordId(kKindComponent);
  int nextId = newRecordId(kKindConnection);
  if (id > kMaxComponents || nextId + std::ssize(sharing) > kMaxConnections) return false;
  try {
    EditLevel step;
    DbComp jumper = jumperOn(first.span, first.footprint);
    step.put(kKindComponent, id, &jumper, kAltCreated);
    const ScratchConn route;
    for (const Candidate* const candidate : sharing) {
      const Place place = placeNow(*candidate);
      AltGet(kKindConnection, place.connection, route.get());
      if (!isCandidate(*route, place.corner, candidate->layer)) return false;
      WireEnds wire{{id, 1}, {id, 2}};
      if (candidate->span.from != first.span.from) std::swap(wire.start, wire.end);
      if (candidate == &first) createLink(*route, place.corner, wire, nextId++);
      createLeads(*route, place.connection, place.corner, wire, nextId);
      leadOuts_[candidate->connection][candidate->corner + 1] = nextId;
      changed.insert(changed.end(), {place.connection, nextId++});
    }
    room.reload(changed);
    edits::requireRoomFor(0, 1);
    edits::OwnedDrawing().copy(first.footprint, -id);
    if (!room.take(id, first.net, changed)) return false;

    jumper.name = edits::createName(nextName());
    jumper.footprint = int16_t(edits::createFootprintCopy(first.footprint, jumper.name));
    step.put(kKindComponent, id, &jumper, kAltCreated);
    step.keep();
    return true;
  } catch (const edits::Refusal&) {  // a table is full
    return false;
  }
}

void Conversion::createErrorMarker(const Candidate& candidate) {
  if (nextMarker_ > kMaxErrors) return;
  DbError marker;
  DbDefault(kKindError, &marker, 0);
  marker.type = kErrWrongJumper;
  marker.x = middle(candidate.span.from.x, candidate.span.to.x);
  marker.y = middle(candidate.span.from.y, candidate.span.to.y);
  marker.layer = uint8_t(candidate.layer);
  marker.kind1 = kKindConnection;
  marker.object1 = placeNow(candidate).connection;
  if (DebugMode) DbErrorOut(&marker, "createErrorMarker (jumpers)");
  putInEdit(kKindError, nextMarker_++, &marker, kAltCreated);
}

void Conversion::run() {
  int made = 0;
  std::vector<Candidate> candidates = findCandidates(), failed;
  chooseFootprints(candidates);
  updateJumperPadstack();
  const PadstackInForce pads(jumperPadstack());
  const IndexedBoard board;
  WireRoom room(board);
  for (size_t i = 0; i < candidates.size(); ++i) {
    const Candidate& candidate = candidates[i];
    if (candidate.isWire || (candidate.footprint != 0 &&
                             createComponentJumper(std::span(candidates).subspan(i), room))) {
      ++made;
    } else {
      failed.push_back(candidate);
    }
    host::status(messageText(kProgress, made, failed.size()).c_str());
  }
  // Only now is it known in which connection each of them lies.
  for (const Candidate& candidate : failed) createErrorMarker(candidate);
  UStatusTextHold(messageText(kResult, made, failed.size()).c_str());
}

}  // namespace

void deleteJumperMarkers() {
  DbError marker;
  for (int id = recordCount(kKindError); id >= 1; --id) {
    AltGet(kKindError, id, &marker);
    if (marker.type == kErrWrongJumper) putInEdit(kKindError, id, &marker, kAltDeleted);
  }
}

void createJumpers() {
  const BusyCursor busy;
  EditLevel step;
  Conversion().run();
  step.keep();
}
