// How the copper of a net hangs together.
//
// A joint is a point where copper of common layers meets: ends of tracks, vias and pads. Ways
// lead from joint to joint: the tracks, and the links that are still to be routed. From every
// pad a tree grows along the shortest ways until all joints are reached. Each way that is in no
// tree then leads from one tree to another, or closes a ring, and becomes a connection: from a
// pad along its tree, over that way and along the other tree to a pad. No copper is left out,
// since no tree has an end that such a way does not start from.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "zibdb/disjoint_sets.h"
#include "zibdb/geometry/connectivity/net_copper.h"

constexpr int kNone = -1;

struct Contact {
  enum Kind : uint8_t { kPad, kVia, kTrack };
  Point at;
  LayerMask layers;
  int index;  ///< among the net's copper of this kind
  Kind kind;
  int joint = kNone;
};

struct Joint {
  Point at;
  LayerMask layers = 0;
  int firstContact = 0;
  int pad = kNone;  ///< the first one here
  bool hasVia = false;
  int firstLink = kNone;
  int wayCount = 0;
  // From the last growth:
  int root = kNone;  ///< pad whose tree reaches here
  int way = kNone;   ///< the last one from there
  int64_t distance = 0;
};

struct Way {
  std::array<int, 2> joint;  ///< of a track first the lower end
  int64_t length;
  int width;
  std::array<int, 2> nextLink = {kNone, kNone};  ///< of a link, at either joint
};

class CopperGraph {
 public:
  explicit CopperGraph(const NetCopper& copper);

  const NetCopper& copper;
  std::vector<Joint> joints;  ///< by place
  std::vector<Way> ways;      ///< the tracks as they are numbered, then the links

  bool isLink(int way) const { return way >= int(copper.tracks.size()); }
  int otherEnd(int way, int joint) const {
    const auto& [a, b] = ways[way].joint;
    return a == joint ? b : a;
  }
  std::span<const Contact> contacts(const Joint& joint) const;
  /// An end of copper that leads nowhere.
  bool isLoose(const Joint& joint) const { return joint.wayCount < 2 && joint.pad == kNone; }

  /// The joint of the pad whose tree reaches here.
  int rootOf(int joint) const;

  void link(int from, int to);
  void growTrees();

  template <class Visit>
  void forWaysAt(int joint, Visit&& visit) const {
    for (const Contact& contact : contacts(joints[joint])) {
      if (contact.kind == Contact::kTrack) visit(contact.index);
    }
    for (int way = joints[joint].firstLink; way != kNone;) {
      visit(way);
      way = ways[way].nextLink[ways[way].joint[0] == joint ? 0 : 1];
    }
  }

 private:
  void makeJoints();
  void makeJointsAt(std::span<Contact> contacts);

  std::vector<Contact> contacts_;  ///< by joint
};

/// Adds links until all copper hangs together, and from every loose end to the nearest landing.
void linkCopper(CopperGraph& graph);
