/*
 * Changes library files by loading one into a database of its own, editing it there and saving the
 * whole file again. storeFootprint and deleteFootprint do this through changeLibrary, which holds
 * the writer's turn from before the load until after the save. While a LibraryFile lives its
 * database is the active one, so the helpers that remove footprints work on it without being told
 * which, and those that look into another database visit it and come back. The remaining functions
 * settle which file may be written at all, making a copy where the chosen one must stay as it is.
 */
#include "editor/shell/library/footprint_library.h"

#include <algorithm>
#include <vector>

#include "editor/shell/files/board_file.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/scopes.h"
#include "messages/footprints.h"
#include "messages/library.h"
#include "platform/boxes.h"
#include "platform/dialogs.h"
#include "platform/files.h"
#include "platform/own_files.h"
#include "platform/writers_turn.h"
#include "zibdb.h"
#include "zibdb/database_visit.h"
#include "zibdb/file_fault.h"
#include "zibdb/footprint_preview.h"
#include "zibdb/message_format.h"
#include "zibdb/path_buffer.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::footprint_library;
using namespace texts::dialog_kit;

bool refuse(const std::string& text) {
  UMessage(text.c_str());
  return false;
}

/// A library's own database, active while it lives.
class LibraryFile {
 public:
  // When the load fails database_ stays 0 and the former database stays active, so callers must
  // test database() before they edit anything.
  explicit LibraryFile(const std::string& path) : path_(path) {
    if (DbLoadExtended(path.c_str(), 0) == 1) database_ = GetActiveDatabase();
  }
  // DeleteActiveDatabase takes whichever database is active, so this one is made active first.
  // Unsaved changes go with it, which is how a failed change leaves the file alone.
  ~LibraryFile() {
    if (!database_) return;
    SetActiveDatabase(database_);
    DeleteActiveDatabase();
  }
  LibraryFile(const LibraryFile&) = delete;
  LibraryFile& operator=(const LibraryFile&) = delete;

  int database() const { return database_; }
  bool save() { return saveAs(path_); }
  bool saveAs(const std::string& path) {
    // Set at every save, so a file that began as a copy of a board is marked as a library too.
    changeHeader([&](dbView& header) { header.marks |= kMarkLibrary; });
    return DbSave(path.c_str(), 0) == 1;
  }

 private:
  // As a member it is constructed before the constructor's body loads the file and destroyed after
  // the destructor's body has deleted the database, so the database that was active before comes
  // back last.
  const DatabaseVisit visit_;
  std::string path_;
  int database_ = 0;
};

/// Has `change` work on what the file holds now, which another editor may have saved a moment ago.
/// What went wrong, or "".
template <class Change>
std::string changeLibrary(const std::string& path, Change change) {
  // A file with two nets or more is taken for a design and refused before `change` runs; one with
  // a single net or none passes.
  constexpr int kNetsOfDesign = 2;
  // Taken before the load, so that nobody with a turn can save between our reading and our
  // writing. Declared before the library, it is also released after it.
  const platform::WritersTurn turn(path);
  if (!hasTurn(turn, path)) return withFileFault(messageText(kNotSaved, path));
  LibraryFile library(path);
  if (!library.database()) return withFileFault(messageText(kNotOpened, path));
  if (boardHeader().netCount >= kNetsOfDesign) return LangStr(kIsDesign);
  // `change` only says whether it succeeded. A reason it left with noteFileFault, as hasRoomFor
  // does, is for withFileFault to add to the message.
  return change(library) ? "" : withFileFault(messageText(kNotSaved, path));
}

bool isMetric(int database) {
  const DatabaseVisit visit;
  SetActiveDatabase(database);
  return boardHeader().flags & kBoardMetric;
}

bool agreeInUnits(int footprint, const std::string& path) {
  const LibraryFile library(path);
  const bool metric = isMetric(footprint);
  // A library that cannot be loaded counts as agreeing; changeLibrary loads it again and reports
  // the fault.
  if (!library.database() || metric == isMetric(library.database())) return true;
  return UAskYesNo(metric ? LangStr(kMetricIntoEnglish) : LangStr(kEnglishIntoMetric));
}

// The owner is the id of a footprint or, negated, that of a component: -5 stands for component 5.
void deleteDrawingOf(int owner) {
  const dbView header = boardHeader();
  // Counting down, so that a deletion which closes the gap with records of higher ids moves only
  // those already looked at.
  for (int id = header.obstacleCount; id > 0; --id)
    if (ObsGetPtr(id)->owner == owner) ObsDelete(id);
  for (int id = header.textCount; id > 0; --id) {
    DbText text;
    TextGet(id, &text);
    if (text.owner == owner) TextDelete(id);
  }
}

/// How many pads of the active database have each padstack.
std::vector<int> padsByPadstack() {
  // Ids count from 1, hence one entry more than there are padstacks.
  std::vector<int> pads(boardHeader().padstackCount + 1);
  const ScratchSym footprint;
  for (int id = 1; id <= boardHeader().footprintCount; ++id) {
    SymGet(id, footprint.get());
    for (int pad = 1; pad <= footprint->padCount; ++pad) ++pads[footprint->pad[pad].padstack];
  }
  return pads;
}

/// With the padstacks that it alone had. And with those that are left of its earlier versions, to
/// whose name each save once added "_1".
void deleteWithPadstacks(int footprint) {
  const std::vector<int> before = padsByPadstack();
  SymDelete(footprint);
  const std::vector<int> after = padsByPadstack();
  // A padstack with 4 pads before and 0 after belonged to this footprint alone and goes. One with
  // 0 before and after was unused already and stays, unless its name ends in "_1_1". The loop
  // stops above the via padstacks, which are kept.
  for (int id = boardHeader().padstackCount; id > boardHeader().viaPadstackCount; --id) {
    const bool isLeft = std::string_view(NameStr(ThruGetPtr(id)->name)).ends_with("_1_1");
    if (after[id] == 0 && (before[id] != 0 || isLeft)) ThruDelete(id);
  }
}

/// With the components made of it.
void removeFootprint(const std::string& name) {
  const int footprint = SymFind(name.c_str());
  // Not an error: storeFootprint removes by two names, and often one or both are not there.
  if (!footprint) return;
  const dbView header = boardHeader();
  for (int id = header.componentCount; id > 0; --id) {
    if (CompGetPtr(id)->footprint != footprint) continue;
    // The drawing goes first, while -id still stands for this component.
    deleteDrawingOf(-id);
    CompDelete(id);
  }
  deleteDrawingOf(footprint);
  deleteWithPadstacks(footprint);
}

/// For the only footprint of that database, whose padstacks may all be new here.
bool hasRoomFor(int database, const std::string& path) {
  const dbView library = boardHeader();
  const DatabaseVisit visit;
  SetActiveDatabase(database);
  const std::vector<int> pads = padsByPadstack();
  // Counts the padstacks in use: pads of {0, 5, 0, 2} give 4 - 2 = 2. Each is assumed to be new to
  // the library, so the check may refuse a footprint whose padstacks are partly there, but does
  // not let one overflow.
  const auto padstacks = std::ssize(pads) - std::ranges::count(pads, 0);
  if (library.footprintCount < kMaxFootprints &&
      library.padstackCount + padstacks <= kMaxPadstacks)
    return true;
  noteFileFault(path, LangStr(kIsFull));
  return false;
}

std::string nameOfFirst(int database) {
  const DatabaseVisit visit;
  SetActiveDatabase(database);
  const ScratchSym head;
  SymGetHeader(1, head.get());
  return NameStr(head->name);
}

void deleteNetsAndPadstacks() {
  const dbView header = boardHeader();
  for (int id = header.netCount; id > 0; --id) NetDelete(id);
  // Via padstacks stay, as part of the technology that a new library takes over.
  for (int id = header.padstackCount; id > header.viaPadstackCount; --id) ThruDelete(id);
}

// ---------------------------------------------------------------- libraries of older versions

constexpr int kOldestWritten = 7;
constexpr int kHelpOnConversion = 62206;

enum ControlId { kCancel = 2, kConvert = 1035, kHelp = 3001 };

const platform::DialogSpec& conversionLayout() {
  using enum platform::ControlKind;
  constexpr unsigned kStop = platform::kTabStop;
  static const platform::DialogSpec spec = {
      .title = LangStr(kConversionTitle),
      .place = {0, 0, 240, 70},
      .font = platform::DialogFont::Small,
      .centred = true,
      .controls = {
          {Static, 0, {10, 10, 230, 20}, -1, LangStr(kIsOlder)},
          {Button,
           platform::kDefaultButton | kStop,
           {10, 25, 230, 41},
           kConvert,
           LangStr(kConvertButton)},
          {Button,
           platform::kPushButton | kStop,
           {65, 48, 115, 64},
           kCancel,
           LangStr(kCancelButton)},
          {Button, platform::kPushButton | kStop, {125, 48, 175, 64}, kHelp, LangStr(kHelpButton)},
      }};
  return spec;
}

/// The path of the copy; empty when there is none.
std::string copyInNewForm(const std::string& library) {
  const std::string path = askNewLibrary(withEnding(library, ".llb"));
  if (path.empty() || isOpenElsewhere(path)) return "";
  const WaitCursor wait;
  // The original is only loaded; saveAs writes to the new path, so the older file keeps its form.
  LibraryFile old(library);
  if (!old.database()) {
    refuse(messageText(kOriginalNotLoaded, library));
    return "";
  }
  if (old.saveAs(path)) return path;
  refuse(messageText(kNotCreated, path));
  return "";
}

bool hasFootprint(const std::string& name, const std::string& path) {
  const LibraryFile library(path);
  // Also false when the file cannot be loaded, in which case mayReplace asks nothing.
  return library.database() && SymFind(name.c_str());
}

/// Unless another editor has made it a moment ago, and may have saved there already.
bool makeCopy(const std::string& own, const std::string& content) {
  platform::makeFolder(platform::personalFolder());
  const platform::WritersTurn turn(own);
  // Looked at after waiting for the turn, since the editor that had it before may have made the
  // file. One that exists is left as it is and counts as success.
  if (platform::fileExists(own)) return true;
  platform::SafeWriter copy(own);
  return hasTurn(turn, own) && copy.write(content) && copy.commit();
}

/// The library itself unless it came with the suite. Its next version would replace that.
std::string copyForPerson(const std::string& library) {
  const std::string own = ownLibrary(library);
  std::string content;
  // Only a library of the suite that can be read and has no personal copy yet goes on to be
  // copied. An existing copy is used with whatever the person has changed in it.
  if (own == library || platform::fileExists(own) || !platform::readFile(library, content))
    return own;
  if (makeCopy(own, content)) return own;
  return refuse(messageText(kNotSaved, own)), "";
}

/// Enter must not throw a colleague's footprint away.
bool agreesToReplace(const std::string& name, const std::string& path) {
  return platform::showBox(ApplicWindow, platform::Icon::Question, platform::Buttons::NoYes,
                           "Vantry", messageText(kWrittenByOthers, path, name, name)) ==
         platform::Answer::Yes;
}

}  // namespace

bool storeFootprint(int database, const std::string& former, const std::string& path,
                    std::string& known) {
  const WaitCursor wait;
  if (isOpenElsewhere(path) || !agreeInUnits(database, path)) return false;
  // The question is asked without holding the turn, so the file may change while the person
  // thinks. Say `known` is A and the file is at B: the person agrees, but inside the turn the
  // stamp is C. Nothing is saved, and the next round asks again about C.
  for (;;) {
    const std::string seen = platform::fileStamp(path);
    if (!seen.empty() && seen != known && !agreesToReplace(former, path)) return false;
    bool isAsSeen = true;
    const std::string fault = changeLibrary(path, [&](LibraryFile& library) {
      isAsSeen = platform::fileStamp(path) == seen;
      if (!isAsSeen) return false;
      // Both names go, so a footprint renamed from X to Y replaces the old X and any Y. This
      // precedes hasRoomFor so that the places they held count as free. It all happens in memory
      // until save.
      removeFootprint(former);
      removeFootprint(nameOfFirst(database));
      if (!hasRoomFor(database, path)) return false;
      if (!DbCopyFootprint(database, 1, library.database(), 0) || !library.save()) return false;
      // Read while the turn is still held, so the stamp is that of our own file and not of a later
      // writer's.
      known = platform::fileStamp(path);
      return true;
    });
    // When the stamp had changed the fault text is dropped, since it stems from the deliberate
    // false above. Other failures leave isAsSeen true and are told.
    if (isAsSeen) return fault.empty() || refuse(fault);
  }
}

bool deleteFootprint(const std::string& name, const std::string& path) {
  const WaitCursor wait;
  if (isOpenElsewhere(path)) return false;
  // A name that is not in the library still leads to a save and counts as deleted.
  const std::string fault = changeLibrary(
      path, [&](LibraryFile& library) { return removeFootprint(name), library.save(); });
  return fault.empty() || refuse(fault);
}

bool createLibrary(int database, const std::string& path) {
  const WaitCursor wait;
  {
    // The whole database is written to the new path first and emptied only after being loaded from
    // there, so the caller's own database keeps its contents. The inner block ends the visit
    // before the load.
    const DatabaseVisit visit;
    SetActiveDatabase(database);
    if (DbSave(path.c_str(), 0) != 1)
      return refuse(withFileFault(messageText(kFileNotSaved, path)));
  }
  LibraryFile library(path);
  if (library.database()) {
    emptyActiveDatabase();
    deleteNetsAndPadstacks();
    if (library.save()) return true;
  }
  platform::removeFile(path);
  return refuse(messageText(kFileNotSaved, path) + "\n");
}

bool mayReplace(const std::string& name, const std::string& library) {
  const std::string question = messageText(kReplace, name, library);
  return !hasFootprint(name, library) || UAskYesNo(question.c_str());
}

std::string ownLibrary(const std::string& library) {
  // The slash keeps a neighbour out: with the suite in /opt/suite, /opt/suite2/a.llb is not one of
  // its libraries.
  if (!library.starts_with(platform::installationFolder() + "/")) return library;
  // Keeps the last slash and the file name, so subfolders are dropped: /opt/suite/lib/a.llb
  // becomes a.llb directly in the personal folder.
  return platform::personalFolder() + library.substr(library.rfind('/'));
}

std::string changeableLibrary(void* owner, const std::string& library) {
  int major = 0, minor = 0;
  // Versions from 7 on, and files whose version cannot be read, need no conversion; a file of
  // version 6 gets the dialog.
  if (!DbLoadVersion(library.c_str(), &major, &minor) || major >= kOldestWritten)
    return copyForPerson(library);
  std::string copy;
  platform::runDialog(owner, conversionLayout(),
                      [&](void* dialog, int message, intptr_t wParam, intptr_t) -> intptr_t {
                        const int id =
                            message == platform::WM_COMMAND ? platform::controlOf(wParam) : 0;
                        if (id == kHelp) UHelpContext(kHelpOnConversion);
                        if (id == kConvert) copy = copyInNewForm(library);
                        const bool ends = id == kCancel || message == platform::WM_CLOSE;
                        // A conversion that failed or was given up leaves `copy` empty and the
                        // dialog open for another try.
                        if (ends || !copy.empty()) platform::endDialog(dialog, !ends);
                        return 0;
                      });
  return copy;
}

std::string askNewLibrary(const std::string& offered) {
  // UAskSaveFile takes its proposal from the global SaveFilename and leaves its answer there. The
  // former content is put back, so that asking for a library does not change what the editor's own
  // saving uses.
  const std::string kept = SaveFilename;
  writePath(SaveFilename, offered);
  const bool isChosen = UAskSaveFile(LangStr(kCreateTitle), "Library|*.llb", ".llb") == 1;
  const std::string path = isChosen ? SaveFilename : "";
  writePath(SaveFilename, kept);
  return path;
}

bool isOpenElsewhere(const std::string& path) {
  if (!FindDatabaseName(path.c_str())) return false;
  UMessage(LangStr(kOpenElsewhere));
  return true;
}
