// The query window, and the reports that explain an object in it.
//
// A report begins with its title and adds lines. Names stand in quotes behind the word for their
// kind, and places in brackets: that is how a click on them finds its way.
#pragma once

#include <string>

#include "editor/sheets/sheet.h"
#include "editor/sheets/words.h"
#include "zibdb/message_format.h"

// ---------------------------------------------------------------- the window

void* queryWindow();  ///< null while it is closed
int QueryCommand(void* window, int command);
void QueryBegin(const std::string& title);   ///< opens the window when there is none
void QueryAddLine(const std::string& line);  ///< one that does not fit any more is dropped
void QueryRefresh();
void QueryClear();

void forgetProbed();  ///< in every window: its board has gone, or is no longer in front
const std::string& queryText();

/// Has the open window explain the object, and names that in the status line.
void showInQuery(const ProbedObject&);

// ---------------------------------------------------------------- for the reports

template <class... Arguments>
void addMessage(int message, const Arguments&... arguments) {
  QueryAddLine(messageText(message, arguments...));
}

void addLinesOfBits(int flags, std::span<const BitText> texts);  ///< one for each that is set
void addLineOfFirstBit(int flags, std::span<const BitText> texts);
void QueryAddLocation(const std::string& label, int x, int y);

/// A field that came from the schematic, under its name in that table of the configuration.
void addSchematicField(int message, int table, const DbAttr& field);

std::string exactText(int length);  ///< with all the digits of the display precision
std::string obstacleText(int message, int obstacle);  ///< its kind, then its name

/// One of three messages, by what the component is.
int byRole(int component, int freeVia, int testPoint, int other);
void addUser(int component, int pin = 0);  ///< "Used by ..."

struct ConnLengths {
  double routed = 0, unrouted = 0;
  int vias = 0;
};
/// Tells what is wrong with the connection, and with `summary` what it measures.
ConnLengths QueryConnLengths(const DbConn&, bool summary);
/// Its ends; with a component, that end first and then the net.
void QueryConnPins(const DbConn&, int component);

// ---------------------------------------------------------------- the reports

void queryLayer(int layer);
void queryThru(int padstack, int layer);
void querySym(int footprint, int pad);
void queryPack(int package);
void queryCompPin(int component, int pin);
void queryNet(int net);
void queryConn(int connection, int corner);
void queryObs(int obstacle);
void queryText(int text);
void queryReport(int entry);
void queryError(int marker);
