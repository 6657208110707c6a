/*
 * Builds a board in the database from a text source in which the first word of a line says what
 * the rest of it describes. The lines are carried out in order, and later ones look up what
 * earlier ones made: pins need their part, tracks and vias need the net of their pins, and a pour
 * names its net. What a net line learns about its pins is kept in a map for the tracks and vias
 * that follow. A separate pass turns the texts of parts that stand upside down.
 */
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <map>
#include <memory>
#include <string>

#include "source.h"
#include "starter.h"
#include "zibdb.h"

namespace {

constexpr int kPourNumber = 1;
// Two places closer than this in one direction count as being in line.
constexpr int kSlack = kUnitsPerMil / 4;  ///< sources round the places of metric pads

class Demo {
 public:
  Demo(const std::string& library) : library_(library) {}

  // Each branch takes its words from the line from left to right, so the order of the reading
  // statements is the grammar of the source. The code after a call of fail() relies on it not
  // returning.
  void read(Line& line) {
    const std::string what = line.word();
    if (what == "title") return title(line);
    if (what == "outline") return shape(line, kObsBoardOutline, 0, 10 * kUnitsPerMil, kNoNet);
    if (what == "part") return part(line);
    if (what == "locked") return lock(line);
    if (what == "net") return net(line);
    if (what == "track") return track(line);
    if (what == "via") return via(line);
    if (what == "text") return text(line);
    if (what == "pour") return pour(line);
    line.fail("'" + what + "' is unknown");
  }

 private:
  struct Pin {
    int component, pad;
  };

  // One word without a blank, such as "100,250.5", in mils.
  static Point point(Line& line) {
    const std::string text = line.word();
    double x, y;
    if (std::sscanf(text.c_str(), "%lf,%lf", &x, &y) != 2) line.fail("'" + text + "' is no point");
    return {mils(x), mils(y)};
  }

  // Changes a copy of the header and puts it back. Up to the last byte of the field, strncpy fills
  // what a shorter title leaves with zeros, so nothing of an old one remains.
  static void title(Line& line) {
    dbView header = boardHeader();
    std::strncpy(header.title, line.rest().c_str(), sizeof header.title - 1);
    DbPut(&header);
  }

  void part(Line& line) {
    DbComp record = {};
    record.name = NameCreate(line.word().c_str());
    const std::string footprint = line.word();
    int id = SymFind(footprint.c_str());
    // The library is asked only for a footprint that the board does not have yet.
    if (id == 0) id = DbLoadSym(footprint.c_str(), library_.c_str());
    if (id == 0) line.fail("there is no footprint " + footprint);
    record.footprint = int16_t(id);
    const Point at = point(line);
    record.x = at.x;
    record.y = at.y;
    // The source gives degrees, the record holds sixtieths of them: 90 becomes 5400.
    record.rotation = int16_t(line.number() * 60);
    if (!line.done()) record.value = NameCreate(line.rest().c_str());
    CompPut(CompCreate(), &record);
  }

  static void lock(Line& line) {
    while (!line.done()) {
      const std::string name = line.word();
      const int component = CompFind(name.c_str());
      if (component == 0) line.fail("there is no part " + name);
      // Sets the bit in the stored record itself, so the other flags stay and no CompPut is
      // needed.
      CompGetPtr(component)->flags |= kCompLocked;
    }
  }

  // Reads "U1.3" as pad 3 of the part U1. Pads count from 1, and atoi gives 0 for what is no
  // number, so that fails too. The first point divides the word, so a part's name must not contain
  // one.
  static Pin pin(Line& line) {
    const std::string text = line.word();
    const size_t dot = text.find('.');
    const int component = CompFind(text.substr(0, dot).c_str());
    if (component == 0 || dot == std::string::npos) line.fail("there is no pin " + text);
    const int pad = std::atoi(text.c_str() + dot + 1);
    if (pad < 1 || pad > SymPads(CompGetPtr(component)->footprint)) line.fail("no pin " + text);
    return {component, pad};
  }

  // A bare corner at the place of the pad. Width and layer are 0 until the caller sets them.
  static DbCrn cornerAt(Pin pin) {
    DbSymPad pad;
    SymGetPadIdx(pin.component, pin.pad, &pad);
    return {.x = pad.x,
            .y = pad.y,
            .width = 0,
            .via = 0,
            .layer = 0,
            .flags = 0,
            .subnet = 0,
            .companion = 0};
  }

  // Adds the corner at `to` itself, so the record must come with the corners before it, but
  // without that one.
  static void connect(Pin from, Pin to, int net, DbConn& record) {
    record.fromComp = int16_t(from.component);
    record.fromPin = int16_t(from.pad);
    record.toComp = int16_t(to.component);
    record.toPin = int16_t(to.pad);
    record.net = int16_t(net);
    record.corner[record.cornerCount++] = cornerAt(to);
    ConnPutChecked(ConnCreate(), &record);
  }

  // Joins the pins in a chain, in the order of the line: A.1 B.2 C.3 gives the connections A.1 to
  // B.2 and B.2 to C.3. A single pin gets no connection but is still noted in netOf_, which is
  // enough for a via.
  void net(Line& line) {
    DbNet record;
    DbDefault(kKindNet, &record, 1);
    record.name = NameCreate(line.word().c_str());
    // One number serves as the usual, the least and the greatest width.
    record.connWidth = record.minWidth = record.maxWidth = mils(line.number());
    const int id = NetCreate();
    NetPut(id, &record);
    Pin last = pin(line);
    netOf_[{last.component, last.pad}] = id;
    while (!line.done()) {
      const Pin next = pin(line);
      netOf_[{next.component, next.pad}] = id;
      const auto connection = std::make_unique<DbConn>();
      connection->corner[connection->cornerCount++] = cornerAt(last);
      connect(last, next, id, *connection);
      last = next;
    }
  }

  /// Where the way to `to` is neither straight nor diagonal, it gets a bend.
  static void leadTo(DbConn& record, Point to, bool diagonalFirst) {
    // The new corner starts as a copy of the one before, which carries layer and width along the
    // track. The via is cleared, or it would be repeated at every corner that follows.
    const auto add = [&](Point at) {
      DbCrn& corner = record.corner[record.cornerCount] = record.corner[record.cornerCount - 1];
      corner.x = at.x, corner.y = at.y, corner.via = 0;
      ++record.cornerCount;
    };
    const DbCrn from = record.corner[record.cornerCount - 1];
    // d is the shorter of the two distances and so the length of the diagonal piece in each
    // direction. From 0,0 to 100,30 it is 30: the bend lies at 30,30 with the diagonal first,
    // otherwise at 70,0.
    const int dx = to.x - from.x, dy = to.y - from.y, d = std::min(std::abs(dx), std::abs(dy));
    const Point diagonal = {dx < 0 ? -d : d, dy < 0 ? -d : d};
    // A bend closer than kSlack to either end would only make a tiny piece, so such a way goes in
    // one line.
    if (d > kSlack && std::abs(std::abs(dx) - std::abs(dy)) > kSlack) {
      add(diagonalFirst ? Point{from.x + diagonal.x, from.y + diagonal.y}
                        : Point{to.x - diagonal.x, to.y - diagonal.y});
    }
    add(to);
  }

  /// Places are written in tenths of a mil, and a pad may lie between two.
  static Point inLineWith(const DbCrn& pad, Point at) {
    if (std::abs(at.x - pad.x) <= kSlack) at.x = pad.x;
    if (std::abs(at.y - pad.y) <= kSlack) at.y = pad.y;
    return at;
  }

  /// From pad to pad; the name of a layer after a point leads through a via.
  void track(Line& line) {
    const Pin from = pin(line), to = pin(line);
    // A pin that no net line has named yields 0 here, which is why 0 must be refused before the
    // two are compared.
    const int net = netOf_[{from.component, from.pad}];
    if (net == 0 || net != netOf_[{to.component, to.pad}]) line.fail("the pins have other nets");
    const auto record = std::make_unique<DbConn>();
    record->corner[record->cornerCount++] = cornerAt(from);
    const auto last = [&]() -> DbCrn& { return record->corner[record->cornerCount - 1]; };
    // Must be set before the first leadTo(), which copies it onwards.
    last().width = NetGetPtr(net)->connWidth;
    for (;;) {
      // A corner holds the layer of the piece that leaves it. After a via, this therefore changes
      // the via's own corner, while the piece before it keeps the old layer.
      last().layer = uint8_t(layerNamed(line));
      while (line.hasNumberNext())
        leadTo(*record, inLineWith(cornerAt(from), inLineWith(cornerAt(to), point(line))), false);
      if (line.done()) break;
      last().via = 1;
    }
    leadTo(*record, {cornerAt(to).x, cornerAt(to).y}, true);
    // leadTo() ended with a corner on the pad, and connect() adds its own there. Only the bend
    // before it, if there is one, is to stay.
    --record->cornerCount;
    connect(from, to, net, *record);
  }

  /// A short track from a pad on the top, which ends in a via.
  void via(Line& line) {
    const Pin from = pin(line);
    const auto record = std::make_unique<DbConn>();
    // Only this end is filled in; toComp and toPin stay 0, since no pad lies at the other.
    record->fromComp = int16_t(from.component);
    record->fromPin = int16_t(from.pad);
    record->net = int16_t(netOf_[{from.component, from.pad}]);
    if (record->net == 0) line.fail("the pin has no net");
    DbCrn& start = record->corner[record->cornerCount++] = cornerAt(from);
    // Set before leadTo(), which copies both into the further corners.
    start.layer = kTop, start.width = NetGetPtr(record->net)->connWidth;
    leadTo(*record, point(line), false);
    record->corner[record->cornerCount - 1].via = 1;
    ConnPutChecked(ConnCreate(), record.get());
  }

  // Makes an obstacle from all the points left on the line. The corners go in as written; none is
  // added to close the shape.
  static void shape(Line& line, int kind, int layer, int width, int net) {
    const auto record = std::make_unique<DbObs>();
    DbDefault(kKindObstacle, record.get(), 1);
    record->name = -1;
    record->kind = uint8_t(kind);
    record->layer = uint8_t(layer);
    record->width = width;
    record->net = int16_t(net);
    if (kind == kObsCopperPour) {
      record->clearance = 12 * kUnitsPerMil;
      record->pourOrder = kPourNumber;
    }
    while (!line.done()) {
      const Point at = point(line);
      DbCrn& corner = record->corner[record->cornerCount++];
      corner.x = at.x;
      corner.y = at.y;
    }
    ObsPut(ObsCreate(), record.get());
  }

  static void pour(Line& line) {
    const int net = NetFind(line.word().c_str());
    const int layer = layerNamed(line);
    shape(line, kObsCopperPour, layer, 10 * kUnitsPerMil, net);
  }

  static void text(Line& line) {
    DbText record;
    DbDefault(kKindText, &record, 1);
    record.name = -1;
    record.layer = uint8_t(layerNamed(line));
    const Point at = point(line);
    record.x = at.x;
    record.y = at.y;
    record.height = mils(line.number());
    // A seventh of the height: letters of 70 mils get strokes of 10.
    record.strokeWidth = record.height / 7;
    std::strncpy(record.text, line.rest().c_str(), sizeof record.text - 1);
    TextPut(TextCreate(), &record);
  }

  std::string library_;
  std::map<std::pair<int, int>, int> netOf_;
};

}  // namespace

void makeDemo(const std::string& source, const std::string& library) {
  Demo demo(library);
  for (Line& line : readSource(source)) demo.read(line);
  changeHeader([&](dbView& header) {
    header.flags |= kPendingReconnect;  // the tracks take the place of the plain connections
  });
}

// Treats the texts of parts turned by exactly 180 degrees. It does not look at the text's own
// rotation, so a second call would move the same texts again.
void turnNamesUpright() {
  constexpr int16_t kUpsideDown = 180 * 60;
  for (int id = 1; id <= boardHeader().textCount; ++id) {
    DbText text;
    TextGet(id, &text);
    // A negative owner is the number of a component with its sign turned. The test comes first so
    // that CompGetPtr() gets no other.
    if (text.owner >= 0 || CompGetPtr(-text.owner)->rotation != kUpsideDown) continue;
    // The text's half turn and that of its part add up to a full one. As it now runs the other way
    // from its point, the point moves to the opposite side: from -40,100 with height 40 to 40,140,
    // which keeps the same strip above the part.
    text.x = -text.x, text.y += text.height, text.rotation = kUpsideDown;
    TextPut(id, &text);
  }
}
