// Saving the board, whole or in parts, and offering to.
//
// Only a file that holds all of the board gives the board its name and ends its being changed.
// Libraries are made from a copy, so that no failure can touch the board itself.
#include <cstdlib>
#include <span>
#include <string>

#include "editor/base/paths.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/files/board_file.h"
#include "editor/shell/files/rescue.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/scopes.h"
#include "messages/base.h"
#include "messages/shell.h"
#include "platform/boxes.h"
#include "platform/files.h"
#include "platform/own_files.h"
#include "platform/writers_turn.h"
#include "zibdb.h"
#include "zibdb/file_fault.h"
#include "zibdb/message_format.h"
#include "zibdb/path_buffer.h"

namespace {

using namespace texts::board_save;

enum SaveMode {
  kEverything = 0,
  kStrategies = 1,
  kLayersAndColours = 2,
  kReports = 3,
  kKnownKinds = 7
};

void report(const std::string& text) { UMessage(text.c_str()); }

// ---------------------------------------------------------------- after the save

int hasSchematicTool() {
  constexpr int kDesignRecord = 100;
  DbAttr attribute;
  return AttrGet(kAttrSchematicLink, kDesign, kDesignRecord, 0, &attribute) && attribute.value == 1;
}

int hasRenamedComponent() {
  DbAttr attribute;
  AttrSearch(kAttrFormerName, kKindComponent, 0, 0);
  return AttrNext(&attribute);
}

void offerBackAnnotation(bool wasModified) {
  dbView header = boardHeader();
  if (wasModified) header.flags |= kBoardBackAnnotationDue;
  DbPut(&header);
  if (!(header.flags & kBoardBackAnnotationDue)) return;
  if (hasSchematicTool() && hasRenamedComponent()) {
    report(LangStr(kHasRenames));
    return;
  }
  const std::string schematic = linkedFile(kSchematicLink);
  if (!schematic.empty() && UAskYesNo(messageText(kOfferBackAnnotation, schematic).c_str()))
    BackAnnotate();
}

// ---------------------------------------------------------------- the whole board

/// A library that is open stays one.
void clearLibraryMark(const std::string& path) {
  if (hasEnding(path, ".llb")) return;
  changeHeader([&](dbView& header) { header.marks &= ~kMarkLibrary; });
}

int writeBoard(const std::string& path, SaveMode mode, bool oldForm) {
  WaitCursor wait;
  Writing writing;
  clearLibraryMark(path);
  return oldForm ? DbSaveV70(path.c_str(), mode) : DbSave(path.c_str(), mode);
}

/// Has `write` make the file anew, unless somebody else was first.
template <class Write>
bool replaceFile(const std::string& path, Write write) {
  const platform::WritersTurn turn(path);
  if (!hasTurn(turn, path)) return false;
  if (holdsOthersWork(path)) {
    noteFileFault(path, LangStr(kWrittenMeanwhile));
    return false;
  }
  if (!write()) return false;
  if (platform::isSameFile(path, CurrentBoardName)) knowBoardFile();
  return true;
}

int saveWhole(const std::string& name, SaveMode mode, bool oldForm, int checks) {
  const std::string path = platform::nameToWrite(name);
  const bool wasModified = isBoardModified();
  if (folderOf(path) != folderOf(CurrentBoardName)) leaveNetlistBehind();
  const auto write = [&] {
    if (!writeBoard(path, mode, oldForm)) return false;
    nameBoard(path);
    return true;
  };
  if (!replaceFile(path, write)) {
    *SaveFilename = '\0';
    report(withFileFault(LangStr(kSaveFailed)));
    return 0;
  }
  if (boardHeader().flags & kBoardReadOnly) report(LangStr(kWasReadOnly));
  changeHeader([](dbView& header) { header.flags &= ~kBoardReadOnly; });
  platform::changeWorkingFolder(path.substr(0, path.rfind('/') + 1));  // backups go there
  boardIsSaved(path);
  writePath(SaveFilename, path);
  UStatusTextHold(LangStr(kSaved));
  setBoardModified(false);
  if (checks) offerBackAnnotation(wasModified);
  return 1;
}

// ---------------------------------------------------------------- libraries

/// "" when all ten names are taken.
std::string scratchName() {
  for (int i = 0; i <= 9; ++i) {
    const std::string number = std::to_string(i);
    const std::string name = "temp_" + number + "_" + number + ".zib";
    if (platform::claimFile(name, CurrentBoardName)) return name;
  }
  return {};
}

/// Whoever gives a part the board's own name has all of the board still to save.
void partIsSaved(const std::string& path) {
  if (!platform::isSameFile(path, CurrentBoardName)) return;
  knowBoardFile();
  setBoardModified(true);
}

/// Saves the board of the scratch file as a library of its footprints, in a database of its own.
/// What went wrong, or "".
std::string saveCopyAsLibrary(const std::string& scratch, const std::string& path) {
  const int board = GetActiveDatabase();
  if (!DbLoadExtended(scratch.c_str(), 0)) return messageText(kScratchNotRead, scratch);
  DbFixupLibrary();
  changeHeader([&](dbView& header) { header.marks |= kMarkLibrary; });
  const int saved = DbSave(path.c_str(), kEverything);
  DeleteActiveDatabase();
  SetActiveDatabase(board);
  return saved ? "" : withFileFault(LangStr(kSaveFailed));
}

/// `said` is what the person must know of it, if anything.
bool writeLibrary(const std::string& path, std::string& said) {
  const std::string scratch = scratchName();
  if (scratch.empty()) return said = LangStr(kNoScratch), false;
  WaitCursor wait;
  Writing writing;
  if (!DbSave(scratch.c_str(), kEverything)) {
    platform::removeFile(scratch);
    return said = messageText(kScratchNotWritten, scratch), false;
  }
  said = saveCopyAsLibrary(scratch, path);
  const bool isSaved = said.empty();
  if (!platform::removeFile(scratch) && isSaved) said = messageText(kScratchStays, scratch);
  return isSaved;
}

/// 1 when that saves all that is open: a library.
int saveLibrary(const std::string& path) {
  std::string said;
  const bool isSaved = replaceFile(path, [&] { return writeLibrary(path, said); });
  if (!isSaved && said.empty()) said = withFileFault(LangStr(kSaveFailed));
  if (!said.empty()) report(said);
  if (!isSaved) return 0;
  UStatusTextHold(LangStr(kSaved));
  if (!hasEnding(LoadFilename, ".llb")) return partIsSaved(path), 0;
  setBoardModified(false);
  return 1;
}

// ---------------------------------------------------------------- parts of the board

bool savePart(const std::string& path, SaveMode mode) {
  WaitCursor wait;
  Writing writing;
  if (!DbSave(path.c_str(), mode)) return false;
  partIsSaved(path);
  return true;
}

void saveStrategy(const std::string& path) {
  if (!isBoardLoaded()) return report(LangStr(kNoStrategy));
  if (savePart(path, kStrategies))
    writePath(StratFilename, path);
  else
    report(withFileFault(LangStr(kStrategyFailed)));
}

void savePostProcess(const std::string& path) {
  PPRowsSetLev();
  if (!savePart(path, kReports))
    report(withFileFault(messageText(texts::shared::kCannotWrite, path)));
}

void saveColours(const std::string& path) {
  if (!savePart(path, kLayersAndColours))
    report(withFileFault(messageText(texts::shared::kCannotWrite, path)));
}

void saveApertures(const std::string& path) {
  if (!GerberAppWrite(path.c_str())) return report(messageText(texts::shared::kCannotWrite, path));
  partIsSaved(path);
}

// ---------------------------------------------------------------- where to, and in which form

enum class Form { Board, OldBoard, KnownKinds, Library, Strategy, PostProcess, Colours, Apertures };

struct FileForm {
  const char* filter;
  Form form;
};

constexpr FileForm kSaveForms[] = {
    {"Board|*.zib|", Form::Board},          {"Library|*.llb|", Form::Library},
    {"Template|*.tpl;*.tch|", Form::Board}, {"Strategy|*.sf|", Form::Strategy},
    {"All files|*.*|", Form::Board},
};
constexpr FileForm kSaveAsForms[] = {
    {"Board|*.zib|", Form::Board},
    {"Vantry 7.0 Board|*.zib|", Form::OldBoard},
    {"Library|*.llb|", Form::Library},
    {"Template|*.tpl;*.tch|", Form::Board},
    {"Strategy|*.sf|", Form::Strategy},
    {"Post Process Setup|*.pps|", Form::PostProcess},
    {"Color Setup|*.col|", Form::Colours},
    {"Aperture List|*.app|", Form::Apertures},
    {"No Extension Records|*.zib|", Form::KnownKinds},
    {"All files|*.*|", Form::Board},
};

platform::Answer ask(platform::Buttons buttons, const std::string& text) {
  return platform::showBox(ApplicWindow, platform::Icon::Question, buttons, "Vantry", text);
}

/// Another editor or a merge has written the board's file. In a batch run nobody can tell which of
/// the two counts, so both are kept.
platform::Answer askToReplace(const std::string& path) {
  if (hasSwitch('b')) return keepBoard(), platform::Answer::Cancel;
  const std::string seen = platform::fileStamp(path);
  // Enter must not throw the others' work away: No saves this board elsewhere.
  const platform::Answer answer =
      ask(platform::Buttons::NoYesCancel, messageText(kChangedByOthers, path));
  if (answer == platform::Answer::Yes) knowBoardFile(seen);
  return answer;
}

/// 1 when the whole board was saved.
int saveIn(Form form, const std::string& path, int checks) {
  if (holdsOthersWork(path)) {
    const platform::Answer answer = askToReplace(path);
    if (answer != platform::Answer::Yes)
      return answer == platform::Answer::No && FileSaveAs(0, 0);  // under another name
  }
  switch (form) {
    case Form::Board:
      return saveWhole(path, kEverything, false, checks);
    case Form::OldBoard:
      return saveWhole(path, kKnownKinds, true, checks);
    case Form::KnownKinds:
      return saveWhole(path, kKnownKinds, false, checks);
    case Form::Library:
      return saveLibrary(path);
    case Form::Strategy:
      saveStrategy(path);
      return 0;
    case Form::PostProcess:
      savePostProcess(path);
      return 0;
    case Form::Colours:
      saveColours(path);
      return 0;
    case Form::Apertures:
      saveApertures(path);
      return 0;
  }
  return 0;
}

/// Where it belongs. One that has no file yet may have been offered a name.
std::string boardFile() {
  if (!boardOfOpenCopy().empty()) return boardOfOpenCopy();
  if (!isUntitled()) return CurrentBoardName;
  char path[kPathSize];
  writePath(path, LoadFilename);
  ComAddFileExt(path, DefaultBoardExt.c_str());
  return path;
}

/// The copies that the editor makes are no place for work: later ones take their names. One that is
/// called "backup-2026-12-29.zib" is somebody's own.
bool isCopy(const std::string& path) {
  constexpr std::string_view kCopy = "BACKUP", kEnding = ".ZIB";
  const std::string name = path.substr(path.rfind('/') + 1);
  if (name.size() <= kCopy.size() + kEnding.size() || !hasEnding(name, kEnding.data()))
    return false;
  return platform::sameName(name.substr(0, kCopy.size()), kCopy) && name[kCopy.size()] != '-' &&
         name.find_first_not_of("0123456789-", kCopy.size()) == name.size() - kEnding.size();
}

/// "board-2.zib" beside it, or the next number that is free.
std::string freeNameLike(const std::string& path) {
  const size_t end = std::min(path.rfind('.'), path.size());
  for (int number = 2;; ++number) {
    const std::string name = path.substr(0, end) + '-' + std::to_string(number) + path.substr(end);
    if (!platform::fileExists(name)) return name;
  }
}

/// The chosen file and its form, from 1; 0 when nothing was chosen. In a batch run that is the
/// board's own file, unless an untitled board would replace one that it never came from.
int askWhere(std::span<const FileForm> forms, std::string& path) {
  path = boardFile();
  if (hasSwitch('b')) return !isUntitled() || !platform::fileExists(path);
  if (holdsOthersWork(path)) path = freeNameLike(path);
  std::string filters;
  for (const FileForm& form : forms) filters += form.filter;
  const std::string kept = SaveFilename;
  writePath(SaveFilename, isCopy(path) ? "BACKUP.ZIB" : path);  // for which no name is offered
  int type = 1;
  const char* const own = isUntitled() || isCopy(CurrentBoardName) ? "" : CurrentBoardName;
  const int chosen =
      UAskSaveFileHooked(LangStr(kSaveTitle), filters.c_str(), DefaultBoardExt.c_str(), &type, own);
  path = SaveFilename;
  writePath(SaveFilename, kept);
  return chosen ? type : 0;
}

/// Why the board is not saved there, or "". Another board can be its netlist.
std::string objectionTo(const std::string& path) {
  if (hasSwitch('b')) return "";
  if (isCopy(path)) return messageText(kIsCopy, path);
  const bool isNetlist = platform::isSameFile(path, linkedFile(kNetlistLink)) &&
                         !platform::isSameFile(path, CurrentBoardName);
  return isNetlist ? messageText(kIsNetlist, path) : "";
}

int askAndSave(std::span<const FileForm> forms, int checks) {
  if (!isBoardLoaded()) {
    report(LangStr(kNothingToSave));
    return 0;
  }
  std::string path, objection = objectionTo(boardFile());
  int chosen = 0;
  do {
    if (!objection.empty()) report(objection);
    chosen = askWhere(forms, path);
    objection = chosen ? objectionTo(path) : "";
  } while (!objection.empty());
  return chosen && saveIn(forms[chosen - 1].form, path, checks);
}

/// Others' work in its file is told of first: Enter would only save it elsewhere.
int tellAndSave(std::span<const FileForm> forms, int checks) {
  const std::string path = boardFile();
  if (isBoardLoaded() && !isUntitled() && !isCopy(path) && holdsOthersWork(path))
    return saveIn(Form::Board, path, checks);
  return askAndSave(forms, checks);
}

/// Back into its file. For a board that has none the person is asked.
int saveInPlace(std::span<const FileForm> forms, Form form, int checks) {
  if (isUntitled() || !isBoardLoaded() || isCopy(CurrentBoardName))
    return tellAndSave(forms, checks);
  return saveIn(form, boardFile(), checks);
}

/// A batch run comes to its end all the same, and tells that it has failed.
int saveInBatch(bool isEnding) {
  const int saved = FileSaveAs(0, 0);
  if (!saved) exitStatus = EXIT_FAILURE;
  return saved || isEnding;
}

}  // namespace

int FileSave(int checks, int oldForm, int ask) {
  if (ask) return tellAndSave(kSaveForms, checks);
  return saveInPlace(kSaveForms, oldForm ? Form::OldBoard : Form::Board, checks);
}

int FileSaveAs(int, int) { return askAndSave(kSaveAsForms, 1); }

std::string keepBoard() {
  return writeRescue(CurrentBoardName,
                     [](const char* free) { return writeBoard(free, kEverything, false) == 1; });
}

bool saveUnasked(const std::string& path) {
  if (replaceFile(path, [&] { return DbSave(path.c_str(), kEverything); }))
    return forgetBackups(CurrentBoardName), true;
  if (holdsOthersWork(path)) keepBoard();
  return false;
}

void FileSaveSilent() {
  saveStrategy(*StratFilename ? StratFilename : withEnding(LoadFilename, ".SF"));
}

// Switch w comes first: it turns on switch b, too.
int FileMaybeSave(int mode) {
  if (isEditing() && !UDIsOpen()) {
    if (!storeWhatRests()) {
      if (!UAskOkCancel(LangStr(kDropsHeld))) return 0;
      UiRouteCommand(cmd::kFollowPointer);  // what follows is dropped
    }
    UEndCommand();
  }
  if (!isBoardModified() || hasSwitch('w')) return 1;
  if (hasSwitch('b')) return saveInBatch(mode != 0);
  if (hasSwitch('h')) return FileSaveAs(0, 0);
  const std::string question = std::string(CurrentBoardName) + LangStr(kOfferToSave);
  switch (ask(platform::Buttons::YesNoCancel, question)) {
    case platform::Answer::Yes:
      return saveInPlace(kSaveAsForms, Form::Board, 1);
    case platform::Answer::No:
      return 1;
    default:
      return 0;
  }
}
