// Copper pours and planes: their fills, thermals and the subnets that they connect.
#pragma once

#include "zibdb/records.h"

using FillSegment = int (*)(int x1, int y1, int x2, int y2, int width);
using FillArc = int (*)(int x1, int y1, int xCentre, int yCentre, int x2, int y2, int radius,
                        int width);
void GeoSetFillLineCb(FillSegment);
void GeoSetFillArcCb(FillArc);
/// Hands every piece of the fill to these two. `interrupted` becomes 1 when Escape ended the fill.
void drawfillzone(DbObs* pour, int* interrupted);
void drawfillarea(DbObs* area, int* interrupted);

void GeoRefillAll();
void GeoRefillIfNeeded();
void GeoFillsFreeAll();
void GeoFillsFreeComp(int component);

void* GeoThermInitOneLev(int layer);  ///< the thermals of a plane layer
void GeoThermFree();
int GeoLevIsNetPlane(int layer);

int GeoSubnetsDirty();
void GeoSubnetsConsolidate();
int GeoPinSubnet(int component, int pin);  ///< 0 when the pin is on none

void GeoPourDrcLog(const char* board);
void GeoDumpPours(const char* board);
void GeoMinconDump(const char* file);
bool GeoConnPlaneDone(const DbConn* connection);  ///< its pins are joined through a plane
void GeoPadSpanInit();
bool GeoViaTouchesLevs(int padstack, int layer, int otherLayer);  ///< has a pad on either
