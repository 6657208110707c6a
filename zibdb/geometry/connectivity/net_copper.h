// The copper of one net, taken out of its connections to be traced anew.
//
// Everything here is in an order that depends on the board alone and not on how the connections
// were divided or numbered, so that tracing the same copper twice gives the same connections.
#pragma once

#include <compare>
#include <cstdint>
#include <utility>
#include <vector>

#include "zibdb/corners.h"
#include "zibdb/numbers.h"
#include "zibdb/pin.h"
#include "zibdb/records.h"

using LayerMask = uint32_t;  ///< bit L - 1: layer L

constexpr LayerMask layerBit(int layer) { return layer > 0 ? 1u << (layer - 1) : 0; }
int lowestLayer(LayerMask layers);  ///< 0 without any

using PinPair = std::pair<Pin, Pin>;

struct CopperPad {
  Pin pin;
  Point at;
  LayerMask layers;
  bool isFreeVia;
  int padstack;
  int turn;         ///< of its component
  bool isOfJumper;  ///< whose wire joins its two pads
};

struct CopperVia {
  Point at;
  int padstack;
  LayerMask layers;
  int16_t flags;  ///< CornerFlag
};

/// A piece of track on one layer, from its lower end (by x, then y) to the other.
struct CopperTrack {
  Point a, b;
  Point centre;       ///< of an arc
  int16_t arc = 0;    ///< flags of the centre on the way from a to b, 0: straight
  int16_t flags = 0;  ///< kCornerLocked, kCornerLatched
  int width = 0;
  int layer = 0;

  /// Sets the ends. `arc` must hold for the way from one to the other and is turned if need be.
  void setEnds(Point from, Point to);
};

struct NetCopper {
  DbNet net;
  int netId = 0;
  std::vector<CopperPad> pads;  ///< by pin
  std::vector<CopperVia> vias;
  std::vector<CopperTrack> tracks;
  std::vector<PinPair> planes;           ///< pins that are joined through a plane
  std::vector<PinPair> kept;             ///< pins that connections join which stay as they are
  std::vector<PinPair> wires;            ///< those of `kept` whose connection has been lost
  std::vector<PinPair> joinedElsewhere;  ///< by connections that are not being traced

  int padOf(Pin pin) const;  ///< -1: none
  /// Width of what has none of its own.
  int defaultWidth() const {
    return net.connWidth != 0 ? net.connWidth : net.minWidth != 0 ? net.minWidth : net.maxWidth;
  }
  /// Whether pins are joined one after the other, from terminators to sources. The routed
  /// connections of such a net are not taken apart.
  bool isChained() const {
    return (net.reconnection & kReconnectEcl) && !(net.reconnection & kReconnectNone);
  }
};

/// Shows the tracks of a connection by the corners where they begin, turn and end, and each
/// corner with a via.
template <class Track, class Via>
void takeApart(const DbConn& connection, Track&& track, Via&& via) {
  const DbCrn* corner = connection.corner;
  const int last = connection.cornerCount - 1;
  if (last >= 0 && corner[0].via != 0) via(corner[0]);
  for (int i = 1; i <= last; ++i) {
    const DbCrn& start = corner[i - 1];
    const DbCrn* centre = i < last && isArc(corner[i]) ? &corner[i++] : nullptr;
    if (start.layer != 0) track(start, centre, corner[i]);
    if (corner[i].via != 0) via(corner[i]);
  }
}

/// Finds pads on the board, and the layers that padstacks have copper on.
class PadReader {
 public:
  PadReader();
  CopperPad padAt(Pin pin);
  LayerMask layersOf(int padstack);

 private:
  std::vector<int64_t> layersOf_;  ///< by padstack, with kKnown once they were looked up
  static constexpr int64_t kKnown = int64_t{1} << 32;
};

/// Fills a NetCopper.
class CopperCollector {
 public:
  explicit CopperCollector(NetCopper& copper) : copper_(copper) {}

  void addPin(Pin pin) { pins_.push_back(pin); }
  void addVia(const DbCrn& corner);
  void addTrack(const DbCrn& from, const DbCrn* centre, const DbCrn& to);
  /// Reads the pads of all pins and brings everything into order.
  void finish();

  PadReader reader;

 private:
  NetCopper& copper_;
  std::vector<Pin> pins_;
};

/// Takes the connections of a net apart. Those that must stay as they are, are marked in `stays`.
NetCopper collectCopper(int net, const std::vector<const DbConn*>& connections,
                        std::vector<bool>& stays);

/// The layers for tracks on which a padstack has a shape, and half its size.
LayerMask ThruRoutingExtent(int padstack, int* halfSize);

/// Brings tracks and vias into order; of what is there twice one stays, as wide as both.
void mergeEqualCopper(NetCopper& copper);

/// Cuts straight tracks where other copper of their layer lies on them or crosses them, and
/// merges vias whose holes overlap. What touches then meets in common ends.
void cutAtJunctions(NetCopper& copper);

/// Moves the copper of vias whose holes overlap another's to the via that stays; false: none did.
bool mergeOverlappingVias(NetCopper& copper);
