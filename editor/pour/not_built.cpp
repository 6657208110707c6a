// Stands in for the pour engine until it is built: no pour is filled.
#include "editor/pour/pour.h"
#include "editor/views/views.h"

void GeoSetFillLineCb(FillSegment) {}
void GeoSetFillArcCb(FillArc) {}
// Returns 0, as for a zone that was drawn. The second argument is not written, so a caller that
// reads it must set it beforehand.
int drawfillzone(DbObs* pour, int*) { return drawWithoutFill(pour), 0; }
int drawfillarea(DbObs* area, int*) { return drawWithoutFill(area), 0; }
void GeoPlotModeOn() {}
void GeoPlotModeOff() {}
int GeoSetFillWidthAdd(int) { return 0; }
int GeoRefillAll() { return 0; }
void GeoRefillIfNeeded() {}
void GeoFillsFreeAll() {}
bool GeoFillsFreeComp(int) { return false; }
int GeoFillFree(int) { return 0; }
int GeoFillFreeIfChanged(const DbObs*) { return 0; }
// Answers without comparing, so callers treat each obstacle as changed.
bool GeoObsChanged(const DbObs*) { return true; }
int GeoLevIsNetPlane(int) { return 0; }
int GeoLevPlaneNet(int) { return 0; }
// Layers count from 1: layer 1 gives 1, layer 3 gives 4, and 0 or less gives no bit. The layer
// must not exceed 32, the width of the mask.
uint32_t GeoLevBit(int layer) { return layer > 0 ? 1u << (layer - 1) : 0; }
bool GeoLevHasZoneNet(int, int) { return false; }
bool GeoNetOnPlane(int) { return false; }
uint32_t GeoPadPlaneMask(int, int, int, int, uint32_t, int*) { return 0; }
bool GeoPinReachesPlane(int, int, int) { return false; }
bool GeoThermInit(uint32_t) { return false; }
void* GeoThermInitOneLev(int) { return nullptr; }
void GeoThermFree() {}
// Neither pointer is written; the result false has to be checked first.
bool GeoThermPin(int, int, int, int*, int*) { return false; }
bool GeoThermVia(int, int, int) { return false; }
int GeoMinconBuild() { return 0; }
void GeoConnSubnets(DbConn*) {}
int GeoSubnetsDirty() { return 0; }
void GeoSubnetsConsolidate() {}
int GeoPinSubnet(int, int) { return 0; }
int GeoPinNet(int, int) { return 0; }
bool GeoConnPlaneDone(const DbConn*) { return false; }
void GeoPadSpanInit() {}
// Any padstack but 0 counts as joining the two layers, whatever shapes it has on them.
bool GeoViaTouchesLevs(int padstack, int, int) { return padstack != 0; }
bool GeoViaMeetsPad(int, int, int) { return true; }
bool GeoPourDrc() { return false; }
void GeoPourDrcLog(const char*) {}
void GeoDumpPours() {}
void GeoMinconDump(const char*) {}
