// Chooses the report for the probed object, and has what several reports say alike.
#include <cmath>
#include <cstdio>

#include "editor/sheets/query/query.h"
#include "editor/sheets/sheets.h"
#include "editor/sheets/window/text_window.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/status.h"
#include "editor/views/probed_objects.h"
#include "messages/sheets.h"
#include "zibdb.h"
#include "zibdb/corners.h"
#include "zibdb/scratch.h"

namespace {

namespace msg = texts::reports;

// The part is a layer for a padstack, a pad for a footprint and a pin for a component, and 0 means
// the whole object. A connection is named by its net. Kinds without a case give an empty text.
std::string statusText(const ProbedObject& object) {
  const int id = object.id, part = object.pin;
  const auto named = [&](int message) { return messageText(message, nameOf(object.kind, id)); };
  const auto withPart = [&](int message, const std::string& name) {
    return messageText(message, nameOf(object.kind, id), name);
  };
  switch (object.kind) {
    case kKindLayer:
      return named(msg::kIsLayer);
    case kKindPadstack:
      return part ? withPart(msg::kIsPadstackLayer, nameOf(kKindLayer, part))
                  : named(msg::kIsPadstack);
    case kKindFootprint:
      return part ? withPart(msg::kIsPad, padName(id, part)) : named(msg::kIsFootprint);
    case kKindPackage:
      return named(msg::kIsPackage);
    case kKindComponent:
      return part ? withPart(msg::kIsPin, padName(CompGetPtr(id)->footprint, part))
                  : named(msg::kIsComponent);
    case kKindNet:
      return named(msg::kIsNet);
    case kKindConnection:
      return messageText(msg::kIsNet, nameOf(kKindNet, ConnGetPtr(id)->net));
    case kKindObstacle:
      return named(msg::kIsObstacle);
    case kKindText:
      return messageText(msg::kIsText, textRecord(id).text);
    case kKindError: {
      DbError marker;
      DbErrorGet(id, &marker);
      return LangStr(ErrorTypeName(marker.type));
    }
    default:
      return "";
  }
}

// What the second number means depends on the kind; for a connection it is a corner. Kinds that
// have no part ignore it.
void report(const ProbedObject& object) {
  switch (object.kind) {
    case kKindLayer:
      return queryLayer(object.id);
    case kKindPadstack:
      return queryThru(object.id, object.pin);
    case kKindFootprint:
      return querySym(object.id, object.pin);
    case kKindPackage:
      return queryPack(object.id);
    case kKindComponent:
      return queryCompPin(object.id, object.pin);
    case kKindNet:
      return queryNet(object.id);
    case kKindConnection:
      return queryConn(object.id, object.pin);
    case kKindObstacle:
      return queryObs(object.id);
    case kKindText:
      return queryText(object.id);
    case kKindReport:
      return queryReport(object.id);
    case kKindError:
      return queryError(object.id);
    default:
      ComErrInt(50995, object.kind);
  }
}

}  // namespace

void UiQueryUpdate() {
  const ProbedObject object = Ui->probed;
  // If the object has gone, the old text stays as it is.
  if (!isThere({.kind = object.kind, .id = object.id, .pin = object.pin})) return;
  report(object);
  // QueryBegin and QueryAddLine change the text without redrawing, so the scroll bars and the
  // picture are brought up to date once, at the end.
  QueryRefresh();
  OutStr("UiQueryUpdate: done");
}

// Does not open a window. The object has to be in Ui->probed before the redraw command, because
// UiQueryUpdate takes it from there.
void showInQuery(const ProbedObject& object) {
  if (!queryWindow()) return;
  const TextWindowTurn turn(WinBlockOf(queryWindow()));
  Ui->probed = object;
  QueryCommand(queryWindow(), cmd::kRedraw);
  UStatusText(statusText(object).c_str());
}

// The text lies in what MemStr hands out and is not the caller's to free. QueryConnLengths puts
// two results into one message, so two calls in a row must not share a buffer.
const char* UiDoubleFromBase(double length) {
  constexpr int kBaseUnits = 6, kRoom = 512;
  const dbView& header = boardHeader();
  const double shown = length * header.displayPerBase;
  char* const text = MemStr();
  // In this unit the length is printed as it is stored, without the factor.
  if (header.displayUnit == kBaseUnits) {
    std::snprintf(text, kRoom, "%lf", length);
  } else if (header.displayDigits == 0) {
    // Rounds away from zero just above the half: 2.6 gives 3, 2.5 gives 2 and -2.6 gives -3.
    // Adding 0.0 turns a negative zero into a plain one, so that -0.2 is not printed as -0.
    std::snprintf(text, kRoom, "%.0f", std::trunc(shown + std::copysign(0.4999999, shown)) + 0.0);
  } else {
    // snprintf returns the length the text would have had, so it is limited to what the buffer
    // holds. Then zeros are cut from the end: 12.500 becomes 12.5. The decimal point stops the
    // loop, so zeros before it stay.
    int end = std::min(std::snprintf(text, kRoom, "%.*lf", header.displayDigits, shown), kRoom - 1);
    while (text[end - 1] == '0') text[--end] = '\0';
  }
  return text;
}

void addLinesOfBits(int flags, std::span<const BitText> texts) {
  for (const BitText& text : texts)
    if (flags & text.bit) addMessage(text.message);
}

// At most one line, and none at all when no bit matches.
void addLineOfFirstBit(int flags, std::span<const BitText> texts) {
  if (const std::string line = textOfFirstBit(flags, texts); !line.empty()) QueryAddLine(line);
}

void QueryAddLocation(const std::string& label, int x, int y) {
  QueryAddLine(label + "[" + placeText(x, y) + "]");
}

void addSchematicField(int message, int table, const DbAttr& field) {
  // Searches from the highest index down, so with two fields of the same value the higher one
  // names it. A field that is not found adds no line.
  for (int index = SchemAttribLimit(table); index >= 0; --index) {
    QueryAttrib known;
    GetQueryAttrib(index, table, &known);
    if (known.value == field.minorId) return addMessage(message, known.name, nameText(field.name));
  }
}

std::string exactText(int length) { return BaseToStr(length); }

std::string obstacleText(int message, int obstacle) {
  // ObsKindName gives a message number, which has to be turned into its text before it can fill a
  // place in the other message.
  return messageText(message, messageText(ObsKindName(ObsGetPtr(obstacle)->kind)),
                     nameOf(kKindObstacle, obstacle));
}

int byRole(int component, int freeVia, int testPoint, int other) {
  if (FrViaIsFreeVia(component, kFreeVia)) return freeVia;
  return FrViaIsFreeVia(component, kTestPoint) ? testPoint : other;
}

void addUser(int component, int pin) {
  addMessage(byRole(component, msg::kUsedByFreeVia, msg::kUsedByTestPoint, msg::kUsedByComponent),
             pinText(component, pin));
}

void QueryConnPins(const DbConn& connection, int component) {
  // The connection may be turned round below, so that is done to a copy and the board keeps its
  // direction.
  const ScratchConn copy;
  ConnCpy(copy.get(), &connection);
  // Turned when the component is at the far end alone. If both ends are on it, the order stays.
  if (component != 0 && copy->toComp == component && copy->fromComp != component)
    ConnReverse(copy.get());
  const std::string net = component ? messageText(msg::kOfNet, nameOf(kKindNet, copy->net)) : "";
  QueryAddLine(endsText(*copy, msg::kFreeFrom, msg::kBetween, msg::kFreeTo) + net);
}

// Corner i starts the segment to corner i + 1 and gives its layer, where 0 means unrouted. A first
// segment of 300 on layer 1 and a second of 400 on layer 0 give 300 routed and 400 unrouted.
// Warnings are added whatever summary says.
ConnLengths QueryConnLengths(const DbConn& connection, bool summary) {
  ConnLengths sums;
  bool lacksVia = false;
  const DbCrn* const corner = connection.corner;
  for (int i = 0; i < connection.cornerCount - 1; ++i) {
    const DbCrn &from = corner[i], &to = corner[i + 1];
    (from.layer ? sums.routed : sums.unrouted) += DistPointPoint(from.x, from.y, to.x, to.y);
    // A via is missing where two routed segments on different layers meet at a corner without one.
    // A change to or from an unrouted segment does not count, and i > 0 guards the look back.
    lacksVia |= i > 0 && !from.via && from.layer && corner[i - 1].layer &&
                from.layer != corner[i - 1].layer;
    if (from.layer || placeOf(from) != placeOf(to)) continue;
    addMessage(msg::kZeroLength);
    addMessage(msg::kUseMincon);
  }
  // Runs over the corners, not the segments, so a via at the last corner is counted too.
  for (const DbCrn& one : cornersOf(connection)) sums.vias += one.via != 0;
  if (summary)
    addMessage(msg::kLengths, UiDoubleFromBase(sums.routed), UiDoubleFromBase(sums.unrouted));
  if (summary && sums.vias > 0) addMessage(sums.vias == 1 ? msg::kOneVia : msg::kVias, sums.vias);
  if (lacksVia) addMessage(msg::kLacksVia);
  return sums;
}
