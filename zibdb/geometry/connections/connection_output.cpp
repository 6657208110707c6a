// A connection in the debug output.
#include <cstdio>
#include <string>

#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/database.h"
#include "zibdb/geometry.h"

namespace {

// The names bring their own leading space, so that they can be strung together without separators.
struct FlagName {
  int flag;
  const char* name;
};
constexpr FlagName kConnectionFlags[] = {
    {kConnNotSelectable, " Not-Selected"}, {kConnNoShove, " No-Shove"},
    {kConnNoRipUp, " No-Ripup"},           {kConnNetAttribute, " NetAttr"},
    {kConnHighlighted, " Highlight"},      {kConnArc, " Arc"},
    {kConnNoSweep, " No-Sweep"},
};
// The two directions have no space and must come after the arc, as names follow the order of the
// table: a clockwise arc reads " ArcCW".
constexpr FlagName kCornerFlags[] = {
    {kCornerLocked, " Locked"}, {kCornerLatched, " Latched"},     {kCornerArc, " Arc"},
    {kCornerClockwise, "CW"},   {kCornerCounterClockwise, "CCW"},
};

// Takes each known bit out of the flags once it is handled, so that what is left over are the bits
// without a name. The caller gets those only if it asks for them.
template <size_t kCount>
std::string namesOf(int flags, const FlagName (&names)[kCount], int* unnamed = nullptr) {
  std::string text;
  for (const FlagName& known : names) {
    if (flags & known.flag) text += known.name;
    flags &= ~known.flag;
  }
  if (unnamed) *unnamed = flags;
  return text;
}

std::string endOf(int component, int pin) {
  std::string name = "Node";
  if (component != 0) {
    const bool exists = component > 0 && component <= activeDb->header.componentCount;
    name = exists ? NameStr(CompGetPtr(component)->name) : "???";
  }
  return name + "." + std::to_string(pin);
}

// Whole values go without decimals: at a resolution of 100, 2500 gives "25" and 2550 gives
// "25.500".
std::string inUnits(int value) {
  const int resolution = activeDb->header.resolution;
  if (value % resolution == 0) return std::to_string(value / resolution);
  char text[64];
  std::snprintf(text, sizeof text, "%5.3f", double(value) / resolution);
  return text;
}

// Neither upright, level nor at 45 degrees: a way of 30 by 10 is oblique, one of 30 by 30 is not.
// The differences take 64 bits because two int coordinates can lie further apart than an int
// holds. Unrouted pieces, on layer 0, do not count.
bool isOblique(const DbCrn& from, const DbCrn& to) {
  const int64_t dx = int64_t{to.x} - from.x, dy = int64_t{to.y} - from.y;
  return from.layer != 0 && dx != 0 && dy != 0 && dx != dy && dx != -dy;
}

std::string cornerText(const DbConn& connection, int i) {
  const DbCrn& corner = connection.corner[i];
  std::string text = "    crn:" + std::to_string(i) + " [" + inUnits(corner.x) + "," +
                     inUnits(corner.y) + "] V:" + std::to_string(corner.via);
  // Layer and width describe the segment that begins at a corner, so the last corner has none to
  // show, and there is no next corner to compare it with.
  if (i < connection.cornerCount - 1) {
    text += " Lev:" + std::to_string(corner.layer);
    text += " W:" + std::to_string(corner.width / activeDb->header.resolution);
    if (isOblique(corner, connection.corner[i + 1])) text += " Oblique";
  }
  int unnamed = 0;
  text += namesOf(corner.flags, kCornerFlags, &unnamed);
  return unnamed != 0 ? text + " BadFlag" : text;
}

}  // namespace

void ConnOut(const DbConn* connection, const char* title, int full) {
  const dbView& header = requireDb(5240201, 201).header;
  const int net = connection->net;
  const bool netExists = net > 0 && net <= header.netCount;
  const std::string netName = netExists ? NameStr(NetGetPtr(net)->name) : "??";
  OutStr((std::string(title) + ": Connection from " +
          endOf(connection->fromComp, connection->fromPin) + " to " +
          endOf(connection->toComp, connection->toPin) + " net \"" + netName + "\" (" +
          std::to_string(net) + ")")
             .c_str());
  // Without full, the line with the ends and the net is all that is written.
  if (!full) return;
  OutStr(("\tFlags=" + namesOf(connection->flags, kConnectionFlags)).c_str());
  for (int i = 0; i < connection->cornerCount; ++i) OutStr(cornerText(*connection, i).c_str());
}
