// The editor on the demo board, and a person at its dialogs.
#pragma once

#include <algorithm>
#include <set>

#include "editor/base/preferences.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/edits/commit.h"
#include "editor/edits/footprint_change.h"
#include "editor/edits/names.h"
#include "editor/sheets/sheet.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/frame/windows.h"
#include "editor/views/views.h"
#include "support/editor_run.h"
#include "zibdb/attributes.h"
#include "zibdb/drawn_copper.h"
#include "zibdb/edit_level.h"
#include "zibdb/message_format.h"
#include "zibdb/scratch.h"

namespace script = platform::script;

// Steps for one dialog are joined with a comma and a blank. Cancel is put after OK where a refused
// entry leaves the dialog open.
inline const std::string kOk = "click 31340", kCancel = "click 31342";

// Starts the editor on a copy of the demo board for each test and offers a person's actions as
// static helpers. A dialog's steps are queued before the command that opens it, and every action
// then lets the pending messages settle. Results are read straight from the database, or by
// comparing two snapshots of the whole board. Helpers that take a name expect it to exist, since
// they do not check what the search returns.
class DemoDialogs : public testing::Test {
 protected:
  void SetUp() override {
    // Tests save and edit freely, so they work on a copy in the current folder and leave the
    // installed board alone.
    std::filesystem::copy(platform::installationFolder() + "/demo.ZIB", "demo.ZIB");
    startEditor("demo");
    prefs.userClass = 1;  // a beep in place of a box that stays for a while
    script::settle();
  }

  // Every test is also held to this: each scripted step worked and no edit was left open. The
  // faults are read before the script is ended.
  void TearDown() override {
    EXPECT_EQ(script::faults(), std::vector<std::string>{});
    EXPECT_EQ(AltGetDepth(), 0);
    script::end();
  }

  static void command(int id) {
    send(id);
    script::settle();
  }

  static void open(int sheet) {
    UWindowCreate(sheet, 0, 0);
    script::settle();
  }

  /// Opening a sheet sorts its table: ids count from then on.
  static void select(int sheet, edits::Finder find, std::initializer_list<const char*> names,
                     int columns = -1) {
    // The sheet has to be open before the names are looked up, because its sorting would make
    // numbers found earlier point to other rows. An empty list of names clears the selection.
    open(sheet);
    std::vector<Row> rows;
    for (const char* name : names) rows.push_back({find(name), kWholeRecord});
    selectRows(rows, columns);
  }

  static void selectComponents(std::initializer_list<const char*> names, int columns = -1) {
    select(kComponentSheet, CompFind, names, columns);
  }

  /// The command opens a dialog, in which the person does that.
  static void run(int id, const std::string& steps) {
    // The command does not return until its dialog has closed, so steps queued after it would come
    // too late.
    script::dialog(steps);
    command(id);
  }
  static void properties(const std::string& steps) { run(cmd::kProperties, steps); }

  /// As the hook's callers do, on the selected rows.
  static int through(int (*hook)(), const std::string& steps) {
    // The hook expects an open edit, so one is begun unless there is one already. Afterwards it is
    // committed if the hook accepted, and otherwise dropped with its changes.
    if (AltGetDepth() == 0) UiRouteCommand(IDM_LOAD_ALT);
    if (!steps.empty()) script::dialog(steps);
    const int accepted = hook();
    accepted ? commitEdit() : AltPop(0);
    script::settle();
    return accepted;
  }

  /// With the mouse, in the graphic window that is in front.
  static void click(Point place) {
    // The view's scale has to be set up before board places can be turned into pixels.
    ViewDcPrepare(1);
    const platform::Point pixel{ViewPixelX(place.x), ViewPixelY(place.y)};
    script::moveMouse(activeWindow(), pixel);
    script::click(activeWindow(), pixel);
    script::settle();
  }
  static Point padOf(const char* component, int pad) {
    return placeOf(Pin{CompFind(component), pad});
  }

  // An empty text means that no box has been shown, which tests use to check for silence.
  static std::string lastBox() {
    return script::boxes().empty() ? "" : script::boxes().back().text;
  }

  static const DbComp& part(const char* name) { return *CompGetPtr(CompFind(name)); }
  static std::string footprintOf(const char* name) {
    return edits::baseNameOf(part(name).footprint);
  }
  // Mils become inches by the division by 1000, and then base units. If a base unit were 0.0001
  // inch, 1800 mils would give 18000.
  static int mils(double value) { return rounded(value / 1000 / boardHeader().baseUnitInches); }

  /// "U1.3"
  static std::set<std::string> pinsOf(const char* net) {
    // A pin with several connections appears once. Ends that are not on a component have the
    // number 0 and are passed over.
    std::set<std::string> pins;
    for (int id = ConnNetFirst(NetFind(net)); id != 0; id = ConnNetNext(id))
      for (const Pin pin : {fromPin(*ConnGetPtr(id)), toPin(*ConnGetPtr(id))})
        if (pin.component != 0)
          pins.insert(edits::componentName(pin.component) + "." +
                      edits::compPadPinName(pin.component, pin.pad));
    return pins;
  }

  // The first corner belongs to the "from" pin and the last to the "to" pin. An end without a
  // component has no pad to lie on and is not checked.
  static bool allEndOnTheirPads() {
    for (int id = 1; id <= recordCount(kKindConnection); ++id) {
      const DbConn& one = *ConnGetPtr(id);
      if (one.fromComp && placeOf(one.corner[0]) != placeOf(fromPin(one))) return false;
      if (one.toComp && placeOf(one.corner[one.cornerCount - 1]) != placeOf(toPin(one)))
        return false;
    }
    return true;
  }

  /// All that a person would miss, whatever the order of the tables.
  static std::multiset<std::string> board() {
    // Each record becomes a line of text, and equal lines are kept as often as they occur, so the
    // loss of one of two like records still shows.
    std::multiset<std::string> lines;
    const auto add = [&](const auto&... parts) {
      std::ostringstream line;
      ((line << parts << ' '), ...);
      lines.insert(line.str());
    };
    // Owners are written by name and not by number, because sorting a table changes the numbers. A
    // negative number is a component, any other a footprint.
    const auto owner = [](int id) {
      return id < 0 ? edits::componentName(-id) : edits::baseNameOf(id);
    };
    const ScratchSym footprint;
    for (int id = 1; id <= recordCount(kKindComponent); ++id) {
      const DbComp& c = *CompGetPtr(id);
      // The mark is masked out, so that selecting a part does not count as a change. The unary
      // plus further down makes one-byte fields print as numbers and not as characters.
      add(c.name, c.x, c.y, c.rotation, c.flags & ~kCompMarked, c.value, c.partType,
          owner(c.footprint));
      SymGet(c.footprint, footprint.get());
      // Pad 0 is not used, so the span begins at the second element.
      for (const DbSymPad& pad : std::span(footprint->pad + 1, footprint->padCount))
        add(c.name, pad.pinName, pad.x, pad.y, pad.padstack, pad.flags);
    }
    for (int id = 1; id <= recordCount(kKindConnection); ++id)
      for (const DbCrn& corner : cornersOf(*ConnGetPtr(id)))
        add(edits::netName(ConnGetPtr(id)->net), corner.x, corner.y, +corner.layer, +corner.via);
    for (int id = 1; id <= recordCount(kKindNet); ++id) {
      const DbNet& n = *NetGetPtr(id);
      add(n.name, n.flags, n.minWidth, n.connWidth, n.maxWidth, n.routeLayers, +n.weight);
    }
    for (int id = 1; id <= recordCount(kKindObstacle); ++id) {
      const DbObs& o = *ObsGetPtr(id);
      add(owner(o.owner), +o.kind, +o.layer, o.width, o.flags, o.xMin, o.yMax, tiedPinOf(o));
    }
    DbText text;
    for (int id = 1; id <= recordCount(kKindText); ++id) {
      TextGet(id, &text);
      add(text.text, owner(text.owner), text.x, text.y, text.rotation, text.height, +text.type);
    }
    for (int id = 1; id <= recordCount(kKindLayer); ++id)
      add(LevGetPtr(id)->name, LevGetPtr(id)->flags, +LevGetPtr(id)->pairedLayer);
    for (int id = 1; id <= recordCount(kKindPadstack); ++id)
      add(ThruGetPtr(id)->name, ThruGetPtr(id)->flags);
    for (const DbAttr& a : attributesOf(0, 0, 0)) add(+a.key, a.minorId, a.name, a.value);
    return lines;
  }

  static std::string changesSince(const std::multiset<std::string>& before) {
    std::vector<std::string> lines;
    // This needs both sides sorted, which a multiset is. Lines from the earlier snapshot get a
    // minus and new ones a plus; a part that has moved gives one of each. An empty result means
    // that nothing differs.
    std::ranges::set_symmetric_difference(before, board(), std::back_inserter(lines));
    std::string all;
    for (const std::string& line : lines) all += (before.contains(line) ? "-" : "+") + line;
    return all;
  }
};
