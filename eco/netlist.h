// A design as a netlist tells it: parts by reference, nets by their pins' names. It holds no ids
// but those of footprints and packages, so the netlist's and the board's can be compared.
#pragma once

#include <map>
#include <set>
#include <stdexcept>
#include <string>
#include <vector>

#include "zibdb/records.h"

/// Why the board stays as it is.
struct MergeRefused : std::runtime_error {
  using std::runtime_error::runtime_error;
};

struct PinName {
  std::string part, pin;
  int repeat = 0;  ///< how many pads before it have that name too

  std::string text() const { return part + "." + pin; }
  friend auto operator<=>(const PinName&, const PinName&) = default;
};

struct Part {
  int id = 0;
  int32_t uid = 0, uidInNetlist = 0;  ///< the latter as the board has noted it
  bool isKnown = false;               ///< its id is from a netlist of this project
  std::string partType, value;
  int footprint = 0;  ///< the original of its own copy
  std::string footprintName;
  int pads = 0, nets = 0;
  std::set<std::string> alternates;  ///< footprints that the schematic allows, too
  int package = 0;
  bool isMadeOnBoard = false;         ///< it stays when the netlist lacks it
  std::map<int, std::string> fields;  ///< from the schematic, by number
};

struct Net {
  int id = 0;
  DbNet rules{};
  std::set<PinName> pins;
};

struct Netlist {
  int database = 0;
  double baseUnitInches = 0;
  std::map<std::string, Part> parts;
  std::map<std::string, Net> nets;
};

/// Of the active database. Free vias, test points and jumpers are no parts.
Netlist readNetlist();
/// Refuses a netlist that has a pin on two nets.
std::map<PinName, std::string> netsByPin(const Netlist& netlist);
/// Of each part that is on any, those that the other design knows, too.
std::map<std::string, std::set<std::string>> netsByPart(const Netlist& netlist,
                                                        const Netlist& other);
/// A hole, which lies on one net, and a connector are two things, whatever names and ids say.
bool isOneOfThemHole(const Part& present, const Part& wanted);

/// For a part or net whose name another one of the netlist has.
template <class Named>
std::string formerName(std::string name, const Named& board, const Named& wanted) {
  name += "_old";
  while (board.contains(name) || wanted.contains(name)) name += '_';
  return name;
}

bool isPart(int component);
std::string footprintName(int id);
PinName pinNameOf(int component, int pad);
int padNamed(int component, const PinName& name);  ///< 0: it has none
