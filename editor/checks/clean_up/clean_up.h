// The clean-up of routed tracks: a fixed sequence of rules, each tried on every connection.
//
// A rule proposes; it never changes the board itself. It takes a copy of a Track's route, moves
// corners in that, and hands it to `accept`, which installs it only if it keeps every join, every
// clearance, and the rules for pad exits and lengths. So no rule can do harm, and each is free to
// try what looks better.
#pragma once

#include <set>

#include "editor/checks/clean_up/angles.h"
#include "editor/checks/trial.h"

/// A connection that is being cleaned up. Rules may turn it round to work from its other end; it is
/// stored as it was.
class Track {
 public:
  explicit Track(int id);

  int id() const { return id_; }
  const Route& route() const { return route_; }
  void reverse();

  enum Demand {
    kAnyExits,
    kSoundExits,     ///< if it leaves its pads well, it must go on doing so
    kOwnNetSpacing,  ///< its vias keep away from the pads and vias of its own net
    kOnOwnVia,       ///< its via goes onto one of its net, and may be near others of it
  };
  /// Stores the draft without needless corners. False when a rule forbids it or nothing changes.
  bool accept(Route draft, Demand demand = kAnyExits);

 private:
  const int id_;
  Route route_;
  bool isReversed_ = false;
};

/// Whether the person or its net wants it so, or its width changes on the way. What is laid beside
/// a locked part may have another width than that.
bool isLeftAlone(const DbConn& connection);

/// Locked or latched, unless the options say that this does not count.
bool staysPut(const DbCrn& corner);

/// Whether it has an arc, or a corner that stays put.
bool dfmSkipConn(const DbConn& connection);

/// The corner may move, has no via and no part in an arc, and its segment is on the layer.
bool vertexMovable(const Route& route, int corner, int layer);

/// Whether a corner lies on the pad of the via before or after it.
bool cornerNearVia(const Route& route, int corner);

/// Shifts a segment of `draft` along its two neighbours and has the track accept that.
bool moveSegment(Track& track, Route draft, int segment, Point way, int level);

bool padExitBad(const Route& route);  ///< at either end
void forgetPadRows();                 ///< which it has worked out for components

/// The other connections of its net that may be changed and come after it.
std::vector<int> laterConnections(const Track& track);

// The rules; each answers whether it should be tried again. At level 2 they dare less.
using CleanUpPass = bool (*)(Track& track, int level);

bool sharedViasRule(Track& track, int level);
bool diagonalRule(Track& track, int level);
bool acuteRepairRule(Track& track, int level);
bool acuteJunctionRule(Track& track, int level);
bool padExitPass(Track& track, int level);
bool viaExitRule(Track& track, int level);
bool sharedTracksRule(Track& track, int level);
bool vertexPhase1Rule(Track& track, int level);
bool vertexPhase2Rule(Track& track, int level);
bool vertexPhase3Rule(Track& track, int level);
bool rightCornerRule(Track& track, int level);
bool miterRule(Track& track, int level);

/// All passes that cleanUpInForce asks for, as one edit. No other connections change than these;
/// without any, all may.
void cleanUpTracks(std::set<int> connections = {});
