// A sheet is a table of columns and a few choices; one engine does the rest.
//
//   constexpr Column kColumns[] = {
//       {kNameHeading, Align::Left, [](Row row) { return nameOf(kKindNet, row.id); }},
//       {kColourHeading, Align::Centre, colourOfNet, kColourColumn},
//   };
//   const SheetSpec kNets{.kind = kKindNet, .columns = kColumns, .prompt = kPrompt};
//   int NetViewProc(int command) { return sheetCommand(kNets, command); }
//
// Screen and paper both ask a column for the text of a cell; nothing of a record is kept. All
// functions here work on the current window.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "editor/shell/commands.h"
#include "editor/shell/dispatch/actions.h"
#include "editor/shell/dispatch/command_routing.h"
#include "zibdb/views.h"

// ---------------------------------------------------------------- rows and columns

enum RowFlag : int {
  kGroupHead = 1,  ///< never highlighted; a click on it selects the rows up to the next one
  kRowNotSelectable = 2,
};

/// What a row shows: a record, or one of its pads, layers or passes.
struct Row {
  int id = 0;
  int sub = 0;    ///< 0: the record itself
  int flags = 0;  ///< RowFlag
};

enum class Align { Right, Left, Centre };

enum ColumnFlag : int {
  kColumnNotSelectable = 1,
  kColourColumn = 2,  ///< its text is a decimal colour; with bit 0x10000000 the swatch is hatched
  kSubRowsOnly = 4,   ///< empty where `sub` is 0
};

struct Column {
  int heading;  ///< a message; '|' divides its lines
  Align align;
  std::string (*cell)(Row);
  int flags = 0;               ///< ColumnFlag
  int (*longest)() = nullptr;  ///< letters to make room for from the start; later it grows
};

// ---------------------------------------------------------------- a sheet

enum class Refresh { None, Repaint, Rebuild };

struct SheetSpec {
  int kind = 0;  ///< RecordKind of the rows' ids; when its count changes the sheet is built anew
  std::span<const Column> columns = {};
  /// In rising order of id and sub.
  /// Null: a row for each record. Setting Ui->pendingMessage refuses the window with that message.
  std::vector<Row> (*rows)() = nullptr;
  int64_t (*fingerprint)() = nullptr;  ///< changes when the rows do although that count stays
  int (*sort)(int id) = nullptr;       ///< sorts the table before it is listed

  int prompt = 0;  ///< message, while nothing is selected
  /// Tells the selection in the status line; `probe`: the person has just made it.
  void (*report)(bool probe) = nullptr;
  /// The rows that have to do with the probed object; false when its kind is none of this sheet's.
  bool (*follow)(const ProbedObject&, std::vector<Row>& rows) = nullptr;
  int followedColumns = -1;    ///< the column mask after `follow` and `choose`
  bool followsEdit = false;    ///< also all else of the probed kind that the open edit holds
  void (*choose)() = nullptr;  ///< Find and Select all ask what to select

  /// Opens a level with the selected rows (IDM_LOAD_ALT); 0 and no level when it cannot.
  int (*load)() = nullptr;
  Refresh (*refresh)() = nullptr;  ///< looks at the edit that another window is about to commit

  /// A dialog of the sheet's own; without selected rows the message `nothingSelected` beeps.
  void (*properties)() = nullptr;
  int nothingSelected = 0;
  std::span<const Action> actions = {};          ///< tried before anything else
  int (*objectCommands)(int command) = nullptr;  ///< gets what is left
};

/// The whole kind handler of a sheet.
int sheetCommand(const SheetSpec&, int command);

/// An action that stands for another command.
template <int other>
int as(int) {
  return UiRouteCommand(other);
}

// ---------------------------------------------------------------- the selection

std::vector<Row> selectedRows();  ///< from the top; none when the window is no built sheet
inline bool isColumnSelected(int column) { return Ui->columnMask >> column & 1; }
/// These rows become the selection, in sight. A `sub` of kWholeRecord stands for all rows of an id.
void selectRows(const std::vector<Row>& rows, int columnMask);
void addToSelection(const std::vector<Row>& rows, int columnMask);
constexpr int kWholeRecord = -1;

/// The text of a cell as it is drawn.
std::string cellText(int row, int column);
int rowCount();
int kindOfRows();

// ---------------------------------------------------------------- what most sheets do alike

std::string nameOf(int kind, int id);  ///< of a record in its table; empty for id 0
int longestName(int kind);
std::string yesOrNo(bool yes);

struct BitText {
  int bit;
  int message;
};
/// Without any of the bits: the message `otherwise`, or nothing.
std::string textOfFirstBit(int flags, std::span<const BitText> texts, int otherwise = 0);

std::vector<Row> rowsUpTo(int count);
void addGroup(std::vector<Row>& rows, int id, int parts, int flags = 0);  ///< head and parts
int64_t fingerprintOfParts(int kind);

void showPrompt(int message);  ///< also as the window's status text, so that it is seen at once
/// The status line for a selection of `count` rows: `text` and what can be done, or the prompt.
void showSelected(int count, const std::string& text);
/// A `report`: message `one` with the name, `many` with the count; the first row is probed.
void reportSelection(int one, int many, bool probe);

/// The probe comes back to this sheet, whose selection then follows it unless it is kept.
void probeFromSheet(int kind, int id, int part, bool keepSelection);

// For `choose`; the message `noneFound` beeps when nothing is selected afterwards.
void chooseByDialog(int (*dialog)(), int noneFound);  ///< which puts its matches into the open edit
void chooseByPattern(int noneFound);
void selectChosen(const std::vector<Row>& rows, int noneFound);

void discardEdits();
enum class BeforeLoading { EndMode, DiscardEdits };
/// A `load`: every selected record, marked kAltLoaded.
int loadSelected(int kind, BeforeLoading);
/// A `refresh`: rebuilds when records of these kinds come or go, else repaints.
Refresh rebuildWhenCounted(std::initializer_list<int> kinds);

Refresh rebuildWhenEdited(int kind);

/// Shows a context menu; 0 is a separator.
int showPopup(const std::vector<int>& commands);
