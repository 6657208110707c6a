// The board's file as everything that opens, saves and backs it up sees it.
//
// CurrentBoardName names the board at any time. LoadFilename does so, too, but while a question for
// a file is open it holds the answer.
#pragma once

#include <string>

#include "editor/output/output.h"
#include "editor/shell/files/board_commands.h"
#include "zibdb/records.h"

// ---------------------------------------------------------------- state

bool isBoardModified();
void setBoardModified(bool modified);
void giveUpChanges();  ///< those so far are not worth a rescue, though one may still save them
bool areChangesGivenUp();

/// What it is called, here and in the frame's title.
void nameBoard(const std::string& path);
void nameBoardUntitled();
std::string untitledName();
/// It has never been in a file, so it is not saved without a question.
bool isUntitled();

/// Its file is now as the editor has it; whatever changes there later is somebody else's work.
void knowBoardFile();
/// The same of a file that was read from then on.
void knowBoardFile(const std::string& stamp);
const std::string& knownBoardFile();
/// That file is the board's, or that of the board which is open as a copy, and was changed.
bool holdsOthersWork(const std::string& path);

bool hasEnding(const std::string& path, const char* extension);   ///< in any case, with its point
std::string withEnding(std::string path, const char* extension);  ///< in place of its own

/// The extension of boards, with its point: that of the file that was opened last.
extern std::string DefaultBoardExt;

/// There is another board now: nothing that was prepared for the former one holds.
void boardReplaced();
/// There are another grid and another map: what was to come back of them does not.
void forgetEnvironment();

// ---------------------------------------------------------------- questions

/// A file to read, by its full path; empty when none was chosen. `offered` is a name or a folder
/// with its separator.
std::string askToOpen(const char* title, const std::string& offered, const char* filters,
                      const char* extension);
/// The installation's folder of templates and settings.
std::string templateFolder();

// ---------------------------------------------------------------- files it is linked to

enum BoardLink { kNetlistLink = 0, kSchematicLink = 1, kLastLink = 3 };
DbAttr boardLink(int link);
std::string linkedFile(int link);
void linkFile(int link, const std::string& path);  ///< "" ends the link
void leaveNetlistBehind();  ///< for a board that is saved elsewhere: what lies there is another one

// ---------------------------------------------------------------- while a file is written

/// The board has its own grid and map limits, and what windows still hold has been written back.
class Writing {
 public:
  Writing();
  ~Writing();
  Writing(const Writing&) = delete;
  Writing& operator=(const Writing&) = delete;
};

// ---------------------------------------------------------------- commands

/// What a batch has made of the board. A file that somebody else has written meanwhile stays as it
/// is, and the board is kept as a rescue: false.
bool saveUnasked(const std::string& path);
std::string keepBoard();  ///< as it is now, as a rescue: its name, or ""

void OpenBoard();
void NewBoard();       ///< from a template, with the parts and nets of a netlist when one is chosen
void LoadIntoBoard();  ///< strategies, colours, apertures, output jobs or another board
/// 1 when the numbered backups have a new first one.
int backUp(bool replacesNewest = false);
void runRegression();        ///< switch v: what the marker files in the working folder ask for
extern bool regressionDone;  ///< the editor ends without having started, and that is no failure

extern uint32_t LastTick;  ///< when active time was last counted, 0 before the first board
