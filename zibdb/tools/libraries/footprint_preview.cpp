#include "zibdb/footprint_preview.h"

#include <algorithm>
#include <utility>

#include "messages/library.h"
#include "platform/windows.h"
#include "zibdb.h"
#include "zibdb/database_visit.h"

namespace {

void deleteDatabase(int id) {
  const DatabaseVisit visit;
  SetActiveDatabase(id);
  DeleteActiveDatabase();
}

void extend(BoardArea& area, int xMin, int yMin, int xMax, int yMax) {
  area.xMin = std::min(area.xMin, xMin);
  area.yMin = std::min(area.yMin, yMin);
  area.xMax = std::max(area.xMax, xMax);
  area.yMax = std::max(area.yMax, yMax);
}

int drawingsIn(int database) {
  const DatabaseVisit visit;
  SetActiveDatabase(database);
  return boardHeader().obstacleCount + boardHeader().textCount;
}

/// Of the pads and of what else the colours show. The component lies as its footprint does.
BoardArea extentsOf(const DbComp& component, ColorSet& colors) {
  BoardArea area{component.xMin, component.xMax, component.yMin, component.yMax};
  for (int id = ObsSymFirst(component.footprint); id != 0; id = ObsNext(id)) {
    const DbObs& obstacle = *ObsGetPtr(id);
    if (colors.obstacle(obstacle.kind)[obstacle.layer].shown)
      extend(area, obstacle.xMin, obstacle.yMin, obstacle.xMax, obstacle.yMax);
  }
  for (int id = TextSymFirst(component.footprint); id != 0; id = TextNext(id)) {
    DbText text;
    TextGet(id, &text);
    if (!colors.text(text.type)[text.layer].shown) continue;
    TextExpand(&text, &component, 1);
    TextCalcMinMax(&text);
    extend(area, text.xMin, text.yMin, text.xMax, text.yMax);
  }
  return area;
}

/// Maps the area, and a tenth more on every side, to the whole surface.
void fit(ViewRecord& view, const BoardArea& area) {
  const int width = view.surface->width(), height = view.surface->height();
  const int64_t areaWidth = std::max<int64_t>(int64_t{area.xMax} - area.xMin, 0);
  const int64_t areaHeight = std::max<int64_t>(int64_t{area.yMax} - area.yMin, 0);
  const int64_t scale =
      std::max({areaWidth * 6 / 5 / width, areaHeight * 6 / 5 / height, int64_t{1}});
  view.scaleX = view.scaleY = static_cast<int>(scale);
  view.originX = static_cast<int>((int64_t{area.xMin} + area.xMax) / 2 - width * scale / 2);
  view.originY = static_cast<int>((int64_t{area.yMin} + area.yMax) / 2 - height * scale / 2);
  view.clientHeight = height;
}

}  // namespace

void emptyActiveDatabase() {
  const dbView header = boardHeader();
  for (int id = header.obstacleCount; id > 0; --id) ObsDelete(id);
  for (int id = header.textCount; id > 0; --id) TextDelete(id);
  for (int id = header.componentCount; id > 0; --id) CompDelete(id);
  for (int id = header.footprintCount; id > 0; --id) SymDelete(id);
}

void forgetChanges() {
  changeHeader([&](dbView& header) { header.modified = 0; });
}

void addComponent(const char* name, int footprint) {
  const int id = CompCreate();
  DbComp component;
  DbDefault(kKindComponent, &component, id);
  component.name = NameCreate(name);
  component.footprint = static_cast<int16_t>(footprint);
  component.x = component.y = 0;
  CompPut(id, &component);
}

FootprintPreview::~FootprintPreview() { close(); }

void FootprintPreview::close() {
  if (database_) deleteDatabase(std::exchange(database_, 0));
}

bool FootprintPreview::loadTemplate(const char* name) {
  const DatabaseVisit visit;
  char path[kPathSize];
  if (SwFindFile(name, path)) {
    close();
    if (!DbLoadExtended(path, 0)) return false;
    database_ = GetActiveDatabase();
  } else {
    UMessage(LangStr(texts::footprint_preview::kNoTemplate));
    if (!database_) return false;
    SetActiveDatabase(database_);
  }
  emptyActiveDatabase();  // a template may come with drawing and parts of its own
  // Or a repair would add the footprints of free vias, and one of them would be the first.
  changeHeader([](dbView& header) { header.marks |= kMarkLibrary; });
  forgetChanges();
  return true;
}

bool FootprintPreview::loadFrom(const char* library, const char* footprint) {
  const int source = DbLoadSymToNewDatabase(footprint, library);
  const bool taken = source && take(source, footprint);
  isWhole_ = !taken || drawingsIn(database_) >= drawingsIn(source);
  if (source) deleteDatabase(source);
  if (!taken) close();
  return taken;
}

bool FootprintPreview::copyFrom(int board, const char* footprint) {
  const bool taken = take(board, footprint);
  if (!taken) close();
  return taken;
}

bool FootprintPreview::take(int source, const char* footprint) {
  const DatabaseVisit visit;
  SetActiveDatabase(source);
  const int found = SymFind(footprint);
  if (!found || !loadTemplate(boardHeader().flags & kBoardMetric ? "template.met" : "template.imp"))
    return false;
  const int copy = DbCopyFootprint(source, found, database_, 0);
  if (!copy) return false;
  SetActiveDatabase(database_);
  addComponent(footprint, copy);
  forgetChanges();
  return true;
}

void FootprintPreview::draw(void* canvas) const {
  platform::Surface& surface = platform::surfaceOf(canvas);
  if (!database_) return surface.fill(surface.area(), platform::rgb(255, 255, 255));
  const DatabaseVisit visit;
  SetActiveDatabase(database_);

  WinBlock window;
  if (Ui) static_cast<CursorState&>(window.record) = *Ui;
  window.record.graphic = true;
  window.record.kind = kLibraryWindow;
  window.view.surface = &surface;
  const ScopedWindow turn(&window);
  constexpr int kNoComponent = 0;  // the texts are still the footprint's own
  PaletteInit();
  ColorTablesLoad();
  PadUnderlayBuild();
  surface.fill(surface.area(), window.view.colors.background.color);
  DbComp component;
  CompGet(1, &component);
  fit(window.view, extentsOf(component, window.view.colors));
  DrawCompPads(1, &component, kDrawNormal, 1);
  DrawCompObs(kNoComponent, &component, kDrawNormal, 1);
}
