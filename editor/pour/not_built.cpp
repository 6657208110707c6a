// Stands in for the pour engine until it is built: no pour is filled.
#include "editor/pour/pour.h"
#include "editor/views/views.h"

void GeoSetFillLineCb(FillSegment) {}
void GeoSetFillArcCb(FillArc) {}
void drawfillzone(DbObs* pour, int* interrupted) {
  *interrupted = 0;
  drawWithoutFill(pour);
}
void drawfillarea(DbObs* area, int* interrupted) {
  *interrupted = 0;
  drawWithoutFill(area);
}
void GeoRefillAll() {}
void GeoRefillIfNeeded() {}
void GeoFillsFreeAll() {}
void GeoFillsFreeComp(int) {}
void* GeoThermInitOneLev(int) { return nullptr; }
void GeoThermFree() {}
int GeoLevIsNetPlane(int) { return 0; }
int GeoSubnetsDirty() { return 0; }
void GeoSubnetsConsolidate() {}
int GeoPinSubnet(int, int) { return 0; }
void GeoPourDrcLog(const char*) {}
void GeoDumpPours(const char*) {}
void GeoMinconDump(const char*) {}
bool GeoConnPlaneDone(const DbConn*) { return false; }
void GeoPadSpanInit() {}
bool GeoViaTouchesLevs(int padstack, int, int) { return padstack != 0; }
