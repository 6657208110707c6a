// Copper pours and planes: their fills, thermals and the subnets that they connect.
// docs/pours.md tells how they are made.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "zibdb/numbers.h"

// ----------------------------------------------------------------------------------- fills

using FillSegment = int (*)(int x1, int y1, int x2, int y2, int width);
/// A quarter of a circle at most, the shorter way round.
using FillArc = int (*)(int x1, int y1, int xCentre, int yCentre, int x2, int y2, int radius,
                        int width);
void GeoSetFillLineCb(FillSegment);
void GeoSetFillArcCb(FillArc);
/// Hands every stroke of the fill to these two; the obstacle is given as placed on the board.
/// 1: there is no fill. `interrupted` becomes 1 when Escape was the reason.
int drawfillzone(DbObs* pour, int* interrupted);
int drawfillarea(DbObs* area, int* interrupted);
void GeoPlotModeOn();  ///< true widths, whatever the preferences
void GeoPlotModeOff();
int GeoSetFillWidthAdd(int width);  ///< added to every stroke that is handed over

int GeoRefillAll();  ///< 1: some fill was refused or interrupted
void GeoRefillIfNeeded();
void GeoFillsFreeAll();      ///< also builds the subnets anew
void GeoForgetComplaints();  ///< another board: what is wrong with it is told afresh
bool GeoFillsFreeNewest();   ///< those that were made since the last edit, which is undone
bool GeoFillsFreeComp(int component);
int GeoFillFree(int uid);  ///< 1 when there was a fill
int GeoFillFreeIfChanged(const DbObs* edited);
bool GeoObsChanged(const DbObs* edited);  ///< it differs from the stored one of its uid

// ---------------------------------------------------------------------------------- planes

int GeoLevIsNetPlane(int layer);  ///< also 1 for a plane without a net
int GeoLevPlaneNet(int layer);
uint32_t GeoLevBit(int layer);  ///< 0 for a layer that the board lacks
bool GeoLevHasZoneNet(int net, int layer);
bool GeoNetOnPlane(int net);
/// The layers among `layers` on which a pad at that place joins a plane of the net.
uint32_t GeoPadPlaneMask(int x, int y, int padstack, int net, uint32_t layers,
                         int* subnet = nullptr);
/// Itself, along its tracks, or through what joined it when the subnets were built.
bool GeoPinReachesPlane(int component, int pin, int net);

bool GeoThermInit(uint32_t layers);   ///< false: no net has thermals there
void* GeoThermInitOneLev(int layer);  ///< the thermals of a plane layer, null: none
void GeoThermFree();
bool GeoThermPin(int component, int pad, int layer, int* net = nullptr, int* subnet = nullptr);
bool GeoThermVia(int padstack, int x, int y);

/// A pin or via on a plane whose film is made, and in which piece of the plane it has come to lie.
struct PlaneJoint {
  int layer;
  Point at;
  int piece;
};
/// The connections that count as complete, but are not where planes are in such pieces.
std::vector<int> GeoConnsParted(std::span<const PlaneJoint> joints);

// --------------------------------------------------------------------------------- subnets

/// For whenever nobody is at work on the board. If it has changed, in whatever way, the fills of
/// changed zones go and the subnets are built anew. True: pictures of the board are out of date.
bool GeoFollowBoard();
int GeoMinconBuild();  ///< from the tracks, the planes and the fills at hand
void GeoConnSubnets(DbConn* edited);
int GeoSubnetsDirty();
void GeoSubnetsConsolidate();
int GeoPinSubnet(int component, int pin);  ///< 0 when the pin is on none
/// Those on which copper joins the pin, by layerBits. Where no plated hole joins its layers, they
/// are those on which its tracks end: nothing as long as it has none, and may be joined on any one.
std::optional<uint32_t> GeoLayersOfPin(int component, int pin);
bool GeoConnPlaneDone(const DbConn* connection);  ///< its pins are joined otherwise, or it has one
/// Those with an unrouted piece that no plane, and no pour as it is filled now, makes up for.
int countOpenConnections();
void GeoPadSpanInit();
bool GeoViaTouchesLevs(int padstack, int layer, int otherLayer);  ///< has a pad on either
bool GeoViaMeetsPad(int padstack, int otherPadstack, int layer);

// ------------------------------------------------------------------------ checks and dumps

/// Fills all pours anew and marks where they come too near other copper. True: there are such
/// places, or a pour could not be checked.
bool GeoPourDrc();
void GeoPourDrcLog(const char* board);
void GeoDumpPours();
void GeoMinconDump(const char* file);
