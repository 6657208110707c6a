/*
 * Lets a dialog name a footprint by typing or by a pick in the library browser. The callback finds
 * the pick on the board or copies it in from the browser's database, and leaves its id in the
 * shared `pick`; there is one for the whole program, so two fields cannot be in use at once. On OK
 * the dialog asks UcSymBrowseResult first and named() if that gives 0, then changes its components
 * and calls refreshCopies. finish() comes last, because it resets the pick that the others read.
 */
#include "editor/dialogs/components/footprint_field.h"

#include <utility>

#include "editor/dialogs/forms/record_edit.h"
#include "messages/dialogs.h"
#include "zibdb.h"
#include "zibdb/busy_cursor.h"
#include "zibdb/database_visit.h"
#include "zibdb/message_format.h"
#include "zibdb/scratch.h"

namespace dialogs {

namespace {

using namespace texts::footprint_field;

constexpr int kShownFootprint = 1;  ///< of the browser's database

/// What a pick in the library browser has done to the board.
enum FootprintPick {
  // Also the state without a pick; `chosen` is 0 then.
  kPickOnBoard,
  kPickReplaces,  ///< a level stays open with the new content
  // The library's version comes in under a new name, and the board's own stays as it is.
  kPickRevision,
  kPickAdded,
};

/// The browser's callback has no argument of ours.
struct Pick {
  // The database that was active when the field was made; the callback activates it before
  // anything is copied.
  int board = 0;
  bool isForEdit = true;
  FootprintPick result = kPickOnBoard;
  int chosen = 0;
  int level = 0;  ///< that holds a replacement, 0 none
} pick;

// Assigns the whole struct, so result, chosen and level fall back to their defaults too.
void UcSymBrowseSetDb(int board, bool isForEdit) { pick = {board, isForEdit}; }

void closePick(bool keep) {
  // Pops only while the pick's level is the topmost; otherwise it would take away a level of
  // somebody else. The reset that follows makes a second call harmless, as when the destructor
  // runs after finish().
  if (pick.level != 0 && AltGetDepth() == pick.level) AltPopKeepingUndo(keep);
  UcSymBrowseSetDb(pick.board, pick.isForEdit);
}

/// What the browser shows.
struct Shown {
  int database;
  std::string name = {};
  dbView header = {};

  // Name and header are copied out while the browser's database is active, because boardHeader and
  // NameStr answer for the active one. The name stays empty if the database has no footprint.
  explicit Shown(int browser) : database(browser) {
    const DatabaseVisit visit;
    SetActiveDatabase(browser);
    header = boardHeader();
    if (header.footprintCount >= kShownFootprint) name = NameStr(headOf(kShownFootprint).name);
  }
};

/// With its padstacks and its drawing, into the tables of the board.
int symCopyFromLibrary(const Shown& shown, const std::string& name) {
  const dbView& board = boardHeader();
  requireRoomFor(0, 1);
  // Everything is counted before the copy begins. Via padstacks of the library are not counted:
  // with 100 padstacks on the board and 12 in the library, 4 of them for vias, 108 have to fit.
  if (board.obstacleCount + shown.header.obstacleCount > kMaxObstacles ||
      board.textCount + shown.header.textCount > kMaxTexts ||
      board.padstackCount + shown.header.padstackCount - shown.header.viaPadstackCount >
          kMaxPadstacks)
    refuse(0, kNoRoom);
  const int id = DbCopyFootprint(shown.database, kShownFootprint, GetActiveDatabase(), 0);
  const ScratchSym head;
  SymGetHeader(id, head.get());
  head->name = createName(name);
  SymPutHeader(id, head.get());
  return id;
}

/// A footprint that was copied in for a pick, and goes again unless it is kept.
class Import {
 public:
  Import(const Shown& shown, const std::string& name) : id_(symCopyFromLibrary(shown, name)) {}
  // Takes the copy off the board again when a check refuses, and also when it served only as the
  // model of a replacement.
  ~Import() {
    if (id_ != 0) SymDelete(id_);
  }
  Import(const Import&) = delete;
  Import& operator=(const Import&) = delete;

  int id() const { return id_; }
  // Gives the id away and leaves 0, which the destructor passes over.
  int keep() { return std::exchange(id_, 0); }

 private:
  int id_;
};

FootprintPick symReplaceAsk(const std::string& name, bool mayReplace) {
  Form form(kReplaceDialog, messageText(kReplaceTitle, name));
  form.group(kReplaceGroup, [&] {
    form.radio(kReplace, true, mayReplace);
    form.radio(kRevise, !mayReplace);
  });
  bool replaces = false;
  // Cancel in this question ends the pick with a refusal that names no field.
  if (!form.run([&] { replaces = form.isChecked(kReplace); })) throw Refusal{};
  return replaces ? kPickReplaces : kPickRevision;
}

// Takes the first number that is free: with SO8_REV1 on the board, SO8 gives SO8_REV2.
std::string revisionName(const std::string& name) {
  for (int revision = 1;; ++revision) {
    const std::string revised = name + "_REV" + std::to_string(revision);
    if (SymFind(revised.c_str()) == 0) return revised;
  }
}

/// Those of the edit, and all that use `replaced`.
void altCompsFitSym(int footprint, int replaced) {
  // Used for its checks alone; no component is changed here.
  FootprintChange change;
  DbComp component;
  for (const AltView& entry : selectedEntries(kKindComponent)) {
    AltGet(kKindComponent, entry.id, &component);
    if (pick.isForEdit && !isNew(entry)) change.symPinsFit(component, entry.id, footprint);
  }
  for (int id = 1; replaced != 0 && id <= recordCount(kKindComponent); ++id) {
    AltGet(kKindComponent, id, &component);
    // Components have their own copies, which point to the replaced footprint through `original`.
    // With `replaced` 0 the loop does not run.
    if (headOf(component.footprint).original == replaced)
      change.symPinsFit(component, id, footprint);
  }
}

/// Its drawing is copied, not handed over: it goes with the footprint that owns it.
void putReplacement(int replaced, int model) {
  OwnedDrawing drawing;
  drawing.remove(replaced);
  drawing.copy(model, replaced);
  const ScratchSym before, after;
  AltGet(kKindFootprint, replaced, before.get());
  SymGet(model, after.get());
  // Name and uid stay those of the board, and the record keeps its id, so whatever refers to the
  // footprint still finds it.
  after->name = before->name;
  after->uid = before->uid;
  putInEdit(kKindFootprint, replaced, after.get(), 0);
}

void takeFromLibrary(const Shown& shown) {
  const int onBoard = SymFind(shown.name.c_str());
  const FootprintHead head = headOf(onBoard);
  const FootprintPick result =
      onBoard == 0 ? kPickAdded : symReplaceAsk(shown.name, !head.isVia() && head.original == 0);
  // Only after the question, so that Cancel there leaves an earlier pick in force.
  closePick(false);
  const BusyCursor busy;
  // A replacement needs a free name as well, since the old footprint still holds its own while
  // both are on the board.
  Import import(shown, result == kPickAdded ? shown.name : revisionName(shown.name));
  altCompsFitSym(import.id(), result == kPickReplaces ? onBoard : 0);
  if (result == kPickReplaces) {
    // Asked before the level is opened, so a refusal leaves no level behind.
    OwnedDrawing().requireRoom(import.id(), 1);
    pick.level = AltPush();
    putReplacement(onBoard, import.id());
  }
  // For a replacement the import is not kept: its content has been copied to the old id, and it is
  // deleted on return.
  pick.chosen = result == kPickReplaces ? onBoard : import.keep();
  pick.result = result;
}

void takeFromBoard(const Shown& shown) {
  closePick(false);
  const int footprint = SymFind(shown.name.c_str());
  if (footprint == 0) refuse(0, kNotOnBoard, shown.name);
  // No footprint is replaced here, so only the components of the edit need checking.
  altCompsFitSym(footprint, 0);
  pick.chosen = footprint;
}

int UcSymBrowseCallback(int browserDatabase, int fromBoard, int reason) {
  if (reason != ud::kOk) return 0;
  activateIfOpen(pick.board);
  const Shown shown(browserDatabase);
  if (shown.name.empty()) return 0;
  return attempt([&] { fromBoard ? takeFromBoard(shown) : takeFromLibrary(shown); });
}

}  // namespace

FootprintField::FootprintField(Form& form, int field, bool isForEdit) : form_(form), field_(field) {
  UcSymBrowseSetDb(GetActiveDatabase(), isForEdit);
}

FootprintField::~FootprintField() { closePick(false); }

void FootprintField::browse(const std::string& start) {
  if (RunLibraryBrowser(start.c_str(), LangStr(kBrowserTitle), UcSymBrowseCallback) &&
      pick.chosen != 0)
    form_.type(field_, NameStr(headOf(pick.chosen).name));
  UDSetFocus(field_);  // else Enter would browse again
}

int FootprintField::UcSymBrowseResult() {
  const std::string text = form_.text(field_);
  // Typing the same name in other letter case still counts as the pick.
  if (pick.chosen != 0 && compareIgnoringCase(text.c_str(), NameStr(headOf(pick.chosen).name)) != 0)
    closePick(false);
  return pick.chosen;
}

int FootprintField::named(int whenMissing) const {
  const std::string name = form_.text(field_);
  // A text that begins with "-" means none, unless the board has a footprint of just that name.
  if (name.empty() || (name.starts_with('-') && SymFind(name.c_str()) == 0))
    refuse(field_, whenMissing);
  const int footprint = findOrLoadFootprint(name);
  if (footprint == 0) refuse(field_, kNotFound, name);
  return footprint;
}

bool FootprintField::refreshCopies(FootprintChange& change) const {
  if (pick.result != kPickReplaces) return false;
  change.UcCompSymRefresh(pick.chosen, pick.chosen);
  return true;
}

bool FootprintField::finish(bool accepted) {
  closePick(accepted);
  return accepted;
}

int findOrLoadFootprint(const std::string& name) {
  if (const int footprint = SymFind(name.c_str())) return footprint;
  // Room is needed only if the footprint has to be loaded; one on the board is returned before
  // this.
  requireRoomFor(0, 1);
  const BusyCursor busy;
  return DbLoadSym(name.c_str(), "");
}

}  // namespace dialogs
