// How sheets and reports put pins, places and roles into words, and what both ask of records.
#pragma once

#include <string>
#include <vector>

#include "editor/base/lookups.h"
#include "zibdb/records.h"

std::string nameText(int name);       ///< of a name id
std::string lengthText(int value);    ///< in display units
std::string placeText(int x, int y);  ///< "x,y", seen from the datum
std::string inQuotes(const std::string& text);
/// The keys that choose a layer; `both` names Ctrl with Shift.
std::string layerKey(int layer, const char* both);

int padsOf(int component);
std::string padName(int footprint, int pad);  ///< empty when there is no such pad
std::string pinText(int component, int pin);  ///< U1.3; only U1 when there is no such pin
std::vector<int> connectionsOfComponent(int component);
/// The nets of the connections at a pin: the first, then each that differs from that.
std::vector<int> netsAtPin(int component, int pin);

/// "U1.3" to "R2.1", with these messages for a free beginning, the word between and a free end.
std::string endsText(const DbConn& connection, int freeFrom, int between, int freeTo);
int markedKind(int kind);  ///< the RecordKind of a marker's object; old files number them otherwise
int markedObstacle(int object);       ///< by its index, or else its unique id; 0: gone
std::string obstacleInWords(int id);  ///< what it is, and whose or its name
/// The component that an error marker names by its unique id, with pin and nets, or by its index.
std::string markedPinText(int object, int pin);

/// Owners are as in obstacles and texts: a footprint, or minus a component (with its footprint's).
std::vector<int> obstaclesOf(int owner);
std::vector<int> textsOf(int owner);
DbText textRecord(int id);
std::vector<int> usersOf(int footprint);  ///< components
bool usesPadstack(int footprint, int padstack);

inline int widthOf(const DbThruLev& pad) { return pad.left + pad.right; }
inline int heightOf(const DbThruLev& pad) { return pad.bottom + pad.top; }
inline int offsetX(const DbThruLev& pad) { return (pad.right - pad.left) / 2; }
inline int offsetY(const DbThruLev& pad) { return (pad.top - pad.bottom) / 2; }
