// A post-process run: all enabled jobs, the aperture list and the drill tapes. Everything is made
// in memory first, so that a refusal anywhere leaves every file as it was.
#include "editor/output/jobs/run.h"

#include <cstring>
#include <optional>
#include <set>

#include "editor/base/host.h"
#include "editor/base/no_change.h"
#include "editor/base/paths.h"
#include "editor/clearances/board_index.h"
#include "editor/clearances/board_outlines.h"
#include "editor/clearances/clearances.h"
#include "editor/output/artwork/board_walk.h"
#include "editor/output/devices/apertures.h"
#include "editor/output/devices/devices.h"
#include "editor/output/drill/drill_tape.h"
#include "editor/output/jobs/jobs.h"
#include "editor/output/jobs/parted_nets.h"
#include "editor/output/output.h"
#include "editor/pour/pour.h"
#include "messages/output.h"
#include "platform/printing.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/holes.h"
#include "zibdb/message_format.h"
#include "zibdb/pin.h"
#include "zibdb/routed_copper.h"

PostProcessScale postProcessScale;

namespace {

using namespace texts::jobs_run;

struct Print {
  art::Artwork artwork;
  PrintLook look;
};

struct Run {
  NoChange onlyOutput;
  OutputFiles files;
  std::set<std::string> ofJobs;  ///< their paths, also of those that are switched off
  Apertures apertures{prefs.retainDCodes != 0};
  bool usesApertures = false;
  std::vector<Print> prints;
  std::vector<PlaneJoint> joints;  ///< of the planes
};
std::optional<Run> run;  ///< from PPRunStart on, unless something was refused

bool showsOnlyUnusedLayers(const DbReport& job) {
  bool showsAny = false;
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
    if (!showsLayer(job, layer)) continue;
    if (!(LevGetPtr(layer)->flags & kLayerUnused)) return false;
    showsAny = true;
  }
  return showsAny;
}

void process(const DbReport& job) {
  const std::string name = NameStr(job.file), title = NameStr(job.title),
                    device = NameStr(job.device);
  const auto isDevice = [&](const char* known) {
    return compareIgnoringCase(device.c_str(), known) == 0;
  };
  if (showsOnlyUnusedLayers(job)) {  // its former film would be taken for one of the board
    if (!isDevice(kPrint)) run->files.retire(name);
    return;
  }
  const bool isGerber = isDevice(kExtendedGerber) || isDevice(kGerber);
  std::string text;
  try {
    const art::Planes planes = isGerber ? art::Planes::kAlone : art::Planes::kMingled;
    art::Artwork artwork = placed(artworkOf(rulesOf(job), planes), art::placementOf(job));
    run->joints.insert(run->joints.end(), artwork.joints.begin(), artwork.joints.end());
    if (isDevice(kPrint)) {
      run->prints.push_back({std::move(artwork), {title, (job.flags & kJobNotShifted) != 0}});
      return;
    }
    if (!isGerber && !isDevice(kDxf)) throw Refusal(messageText(kNoDevice, device));
    const GerberForm form = isDevice(kGerber) ? GerberForm::kStandard : GerberForm::kExtended;
    text = isGerber ? gerberText(artwork, title, form, run->apertures) : dxfText(artwork, title);
  } catch (const Refusal& refusal) {
    throw Refusal(messageText(kNothingWritten, besideBoard(name), refusal.what()));
  }
  run->usesApertures |= isGerber;
  run->files.add(name, std::move(text));
}

/// Makes the board's D-codes those of the run. Nobody has edited them: what was there to be undone
/// stays.
void storeApertures() {
  const std::vector<DbDcode>& made = run->apertures.all();
  for (int id = boardHeader().dcodeCount; id > int(made.size()); --id) DbDcodeDelete(id);
  while (boardHeader().dcodeCount < int(made.size())) DbDcodeCreate();
  for (int id = 1; id <= int(made.size()); ++id) {
    DbDcode stored;
    DbDcodeGet(id, &stored);
    if (std::memcmp(&stored, &made[id - 1], sizeof stored) != 0) DbDcodePut(id, &made[id - 1]);
  }
}

void print() {
  if (run->prints.empty()) return;
  bool cancelled = false;
  const auto job = platform::PrintJob::begin(UMessageOwner(nullptr), LangStr(kDocument),
                                             !hasSwitch('b'), "", &cancelled);
  if (cancelled) return;
  bool good = job != nullptr, isWhole = true;
  for (const Print& page : run->prints) {
    good = good && (&page == run->prints.data() || job->nextPage());
    if (good) isWhole &= printArtwork(page.artwork, page.look, *job);
  }
  if (!good || !job->finish()) throw Refusal(LangStr(kNotPrinted));
  if (!isWhole) host::tell(LangStr(texts::paper::kCutOff));
}

/// The message with these names in it; nothing when there are none.
std::string lineOn(int message, const std::vector<std::string>& names) {
  constexpr size_t kMost = 12;
  std::string text;
  for (size_t i = 0; i < std::min(names.size(), kMost); ++i) text += (i ? ", " : "") + names[i];
  if (names.size() > kMost) text += messageText(kAndMore, names.size() - kMost);
  return names.empty() ? "" : messageText(message, text);
}

/// A line on planes that no net has. That of a template gets one only when a person chooses it.
std::string planesWithoutNet() {
  std::vector<std::string> names;
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
    if (LevGetPtr(layer)->flags & kLayerPlane && GeoLevPlaneNet(layer) == 0)
      names.push_back(NameStr(LevGetPtr(layer)->name));
  return lineOn(kWithoutNet, names);
}

/// A line on the layers that no job shows.
std::string forgottenLayers() {
  std::vector<std::string> names;
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
    if (isMadeFrom(layer) && !isShown(layer)) names.push_back(NameStr(LevGetPtr(layer)->name));
  return lineOn(kNotShown, names);
}

/// A line on padstacks that reach several layers, and have no hole for their pins.
std::string undrilledPadstacks() {
  std::set<std::string> found;
  for (int part = 1; part <= boardHeader().componentCount; ++part)
    for (int pin = padCountOf(*CompGetPtr(part)); pin >= 1; --pin) {
      const int id = CompGetPinPadstack(part, pin);
      if (isBare(id) && !holeOf(*ThruGetPtr(id))) found.insert(NameStr(ThruGetPtr(id)->name));
    }
  return lineOn(kNotDrilled, {found.begin(), found.end()});
}

/// Connectors reach over the edge, and modules around a notch: one pad on the board is enough.
bool liesOutside(const DbComp& part, const BoardOutlines& outlines) {
  int pad = padCountOf(part);
  if (pad == 0 || isFreeVia(part)) return false;
  while (pad > 0 && outlines.leaveOut(PlacedPad(part, pad).at)) --pad;
  return pad == 0;
}

/// A line on parts that are in no plot, and one on those that are, but not on the board.
std::string misplacedParts() {
  const BoardOutlines outlines;
  std::vector<std::string> notPlaced, outside;
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    const DbComp& part = *CompGetPtr(id);
    if (part.flags & kCompNotPlaced)
      notPlaced.push_back(NameStr(part.name));
    else if (liesOutside(part, outlines))
      outside.push_back(NameStr(part.name));
  }
  return lineOn(kNotPlaced, notPlaced) + lineOn(kOutside, outside);
}

/// Whose copper a marker names; 0: nobody's.
struct Owner {
  int part = 0, net = 0;
};

Owner ownerOf(const Party& party) {
  if (party.kind == kKindConnection) return {0, ConnGetPtr(party.id)->net};
  if (party.kind == kKindComponent) {
    const int part = CompFindUID(party.id);
    return {part, netOfPad(part, party.detail)};
  }
  if (party.kind != kKindObstacle) return {};
  const DbObs& obstacle = *ObsGetPtr(party.id);
  const int part = obstacle.owner > 0 ? CompSymNext(0, obstacle.owner) : -obstacle.owner;
  return {part, netOfObstacle(obstacle, part)};
}

/// New parts of a netlist lie on one heap, and in no plot.
bool isPlotted(const Owner& owner) {
  return owner.part == 0 || !(CompGetPtr(owner.part)->flags & kCompNotPlaced);
}

/// Copper of one part may join its pads: that is how its maker wants it.
bool isShort(const Violation& found) {
  const Owner a = ownerOf(found.first), b = ownerOf(found.second);
  return found.actual <= 0 && a.net > 0 && b.net > 0 && a.net != b.net &&
         (a.part == 0 || a.part != b.part) && isPlotted(a) && isPlotted(b);
}

/// A line on films that no job makes, and that would go to the board house with the others.
std::string olderFilms() {
  std::vector<std::string> names;
  for (const std::string& path : filesOfBoard("*-", kGerberEnding))
    if (!run->ofJobs.contains(path)) names.push_back(path.substr(folderOf(path).size()));
  return lineOn(kOlderFilms, names);
}

/// What a board house would not miss until the boards are made.
void tellWhatIsWrong(std::string text) {
  text += undrilledPadstacks() + misplacedParts();
  if (!text.empty()) host::tell((LangStr(kNotComplete) + text).c_str());
}

void finish() {
  if (run->files.paths().empty() && run->prints.empty()) throw Refusal(LangStr(kNoJob));
  if (run->usesApertures) run->files.add("*.APP", apertureListText(run->apertures.all()));
  if (prefs.createDrillFiles) addDrillTapes(run->files);
  const std::string touching = run->usesApertures ? lineOnShorts() : "";
  if (!writeOutput(run->files)) return;
  if (run->usesApertures) {
    storeApertures();
    tellWhatIsWrong(touching + lineOnOpenConnections() + partedNets(run->joints) +
                    planesWithoutNet() + forgottenLayers() + olderFilms());
  }
  print();
}

void inRun(const std::function<void()>& step) {
  if (run && !unlessRefused(step)) run.reset();
}

}  // namespace

bool unlessRefused(const std::function<void()>& work) {
  try {
    const BusyCursor busy;
    work();
    return true;
  } catch (const Refusal& refusal) {
    LogStr(refusal.what());
    host::tell(refusal.what());
    return false;
  }
}

std::string lineOnOpenConnections() {
  const int open = countOpenConnections();
  return open == 0 ? "" : open == 1 ? LangStr(kOneOpen) : messageText(kManyOpen, open);
}

std::string lineOnShorts() {
  std::vector<Violation> found;
  const IndexedBoard board;
  CheckAllObjects({.scope = board, .mode = kCheckReport, .rules = spacingOnly(), .list = &found});
  std::set<std::pair<int, int>> places;
  for (const Violation& one : found)
    if (isShort(one)) places.insert({one.at.x, one.at.y});
  if (places.empty()) return "";
  return places.size() == 1 ? LangStr(kOneShort) : messageText(kManyShorts, places.size());
}

void refillForOutput() {
  UClearKeyStates();
  if (GeoRefillAll()) throw Refusal(LangStr(kNotPoured));
}

bool writeOutput(const OutputFiles& files) {
  const std::vector<std::string> paths = files.paths();
  if (paths.empty()) return true;
  const std::string others = paths.size() > 1 ? messageText(kMoreFiles, paths.size() - 1) : "";
  if (!prefs.overwriteExistingFiles && files.anyExists() &&
      !UAskYesNo(messageText(kWriteOver, paths[0] + others).c_str()))
    return false;
  files.write();
  for (const std::string& path : paths) LogStrStr("Wrote ", path.c_str());
  tellWritten(paths[0], others);
  return true;
}

void tellWritten(const std::string& path, const std::string& others) {
  host::status(messageText(kWrote, path + others).c_str());
}

void PPSetDefaults() {
  reportSettings.precision = 3.4;
  postProcessScale = {};
}

void PPRunStart() {
  GeoDrdUpdate();
  PPRowsReload();
  run.emplace();
  inRun(refillForOutput);
}

void PPProcessRow(int) {
  inRun([] {
    for (int id = 1; id <= boardHeader().reportCount; ++id) {
      DbReport job;
      DbReportGet(id, &job);
      run->ofJobs.insert(besideBoard(NameStr(job.file)));
      if (job.flags & kJobEnabled) process(job);
    }
  });
}

void PPRunFinish(int) {
  inRun(finish);
  run.reset();
}

void DoPlots(int) {
  PPRunStart();
  PPProcessRow(0);
  PPRunFinish(0);
}

void DrillTapeRun() {
  unlessRefused([] {
    OutputFiles files;
    addDrillTapes(files);
    if (files.paths().empty()) throw Refusal(LangStr(kNoHoles));
    if (writeOutput(files)) tellWhatIsWrong("");
  });
}
