// The vias and subnets of every net as text, for batch runs to compare.
#include <fstream>
#include <map>
#include <set>

#include "editor/base/host.h"
#include "editor/pour/planes/planes.h"
#include "editor/pour/pour.h"
#include "messages/pour.h"
#include "zibdb.h"
#include "zibdb/corners.h"
#include "zibdb/message_format.h"

namespace {

constexpr size_t kLineLength = 70;

using Pairs = std::set<std::pair<int, int>>;

// Sets sort and drop duplicates, so the dump does not depend on the order of the connections, and
// a pin where three tracks end is listed once.
struct NetContent {
  Pairs vias, testPoints, pins;

  void addVia(Point at, int padstack) {
    vias.emplace(at.x, at.y);
    if (padstack != 0 && ThruGetPtr(padstack)->flags & kPadstackTestPoint)
      testPoints.emplace(at.x, at.y);
  }

  // An end without a placed pad is left out. One at a free via or test point counts as a via at
  // its place, not as a pin.
  void addEnd(int component, int pin) {
    const auto pad = pour::placedPad(component, pin);
    if (!pad) return;
    if (CompGetPtr(component)->freeVia & kFreeViaOrTestPoint) return addVia(pad->at, pad->padstack);
    pins.emplace(component, pin);
  }
};

NetContent contentOf(int net) {
  NetContent content;
  for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id)) {
    const DbConn& connection = *ConnGetPtr(id);
    content.addEnd(connection.fromComp, connection.fromPin);
    content.addEnd(connection.toComp, connection.toPin);
    for (const DbCrn& corner : cornersOf(connection)) {
      if (corner.via) content.addVia(placeOf(corner), corner.via);
    }
  }
  return content;
}

void writePlaces(std::ostream& out, const char* title, const char* word, const Pairs& places) {
  out << filledText("%s count %d.\n", {title, places.size()});
  for (const auto& [x, y] : places) out << filledText("%s(%d,%d)\n", {word, x, y});
}

// Groups appear in the order of their first pin, and subnet numbers are not printed, so the same
// joins under other numbers give the same text. Pins with subnet 0 share one group.
void writeSubnets(std::ostream& out, const Pairs& pins) {
  std::vector<std::vector<std::string>> groups;
  std::map<int, size_t> groupOf;
  for (const auto& [component, pin] : pins) {
    const auto [slot, isNew] = groupOf.emplace(GeoPinSubnet(component, pin), groups.size());
    if (isNew) groups.emplace_back();
    groups[slot->second].push_back(filledText("%d.%d", {component, pin}));
  }
  for (const std::vector<std::string>& names : groups) {
    std::string line = "Subnet " + names[0];
    for (size_t i = 1; i < names.size(); ++i) {
      // The length is checked before a name is added, so a line may pass the limit by one name: at
      // 69 characters, ", 12.3" is still added and makes 75.
      if (line.size() < kLineLength) {
        line += ", " + names[i];
      } else {
        out << line << ",\n";
        line = "       " + names[i];
      }
    }
    out << line << '\n';
  }
}

}  // namespace

void GeoMinconDump(const char* file) {
  std::ofstream out(file);
  out << "\n-----Mincon Regression Test Dump\n";
  for (int net = 1; net <= boardHeader().netCount; ++net) {
    const NetContent content = contentOf(net);
    out << filledText("\nNet %d\n", {net});
    writePlaces(out, "via", "Via", content.vias);
    writePlaces(out, "testpoint", "TP", content.testPoints);
    writeSubnets(out, content.pins);
  }
  // A failed open or write leaves the stream in a failed state, so one check after the flush
  // covers them all.
  if (!(out << '\n').flush()) host::tell(LangStr(texts::subnet_dump::kNotWritten));
}
