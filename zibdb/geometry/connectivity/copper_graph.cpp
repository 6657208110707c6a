/*
 * Joins the tracks, vias and pads of one net into a graph and finds from which pad each joint is
 * reached soonest. The constructor sorts the contacts by point, then by joint within a point, and
 * joints and ways refer to each other by index. Links are appended behind the tracks and leave the
 * trees as they are, so growTrees must run again before the trees take them into account. The
 * graph keeps a reference to the net copper, which has to outlive it.
 */
#include "zibdb/geometry/connectivity/copper_graph.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <queue>
#include <tuple>

namespace {

/// Makes every way over copper shorter than any link.
constexpr int64_t kLinkLength = int64_t{1} << 44;

bool isBefore(Point a, Point b) { return std::tie(a.x, a.y) < std::tie(b.x, b.y); }

int64_t distanceBetween(Point a, Point b) {
  return std::llround(std::hypot(double(a.x) - b.x, double(a.y) - b.y));
}

int64_t lengthOf(const CopperTrack& track) {
  // An arc counts as a quarter circle: with a radius of 1000 it is 1571 long.
  const int64_t length =
      track.arc ? std::llround(distanceBetween(track.a, track.centre) * (std::numbers::pi / 2))
                : distanceBetween(track.a, track.b);
  // With no length, two joints could both name the same track as their way home, and rootOf would
  // go round forever.
  return std::max<int64_t>(1, length);
}

}  // namespace

CopperGraph::CopperGraph(const NetCopper& netCopper) : copper(netCopper) {
  for (size_t i = 0; i < copper.pads.size(); ++i) {
    contacts_.push_back({copper.pads[i].at, copper.pads[i].layers, int(i), Contact::kPad});
  }
  for (size_t i = 0; i < copper.vias.size(); ++i) {
    contacts_.push_back({copper.vias[i].at, copper.vias[i].layers, int(i), Contact::kVia});
  }
  for (size_t i = 0; i < copper.tracks.size(); ++i) {
    const CopperTrack& track = copper.tracks[i];
    contacts_.push_back({track.a, layerBit(track.layer), int(i), Contact::kTrack});
    contacts_.push_back({track.b, layerBit(track.layer), int(i), Contact::kTrack});
    ways.push_back({{kNone, kNone}, lengthOf(track), track.width});
  }
  // Pads come in first, then vias, then tracks, and both stable sorts keep that order, so a
  // joint's pad is the one with the lowest index.
  std::stable_sort(contacts_.begin(), contacts_.end(),
                   [](const Contact& a, const Contact& b) { return isBefore(a.at, b.at); });
  makeJoints();
}

std::span<const Contact> CopperGraph::contacts(const Joint& joint) const {
  // The joint must be an element of joints itself, not a copy, since its address leads to the next
  // joint, whose first contact ends the range.
  const bool isLast = &joint == &joints.back();
  const int end = isLast ? int(contacts_.size()) : (&joint + 1)->firstContact;
  return {contacts_.data() + joint.firstContact, contacts_.data() + end};
}

/// Contacts at one point belong together when layers lead from one to the other.
void CopperGraph::makeJointsAt(std::span<Contact> contacts) {
  std::vector<LayerMask> together;
  for (const Contact& contact : contacts) {
    LayerMask layers = contact.layers;
    if (layers == 0) continue;
    // The masks in together share no layers, so one pass is enough. With masks 1 and 2 there, a
    // via with mask 3 takes in both and leaves the single mask 3.
    std::erase_if(together, [&](LayerMask other) {
      const bool touches = (other & layers) != 0;
      if (touches) layers |= other;
      return touches;
    });
    together.push_back(layers);
  }
  const int first = int(joints.size());
  const auto add = [&](LayerMask layers) {
    Joint& joint = joints.emplace_back();
    joint.at = contacts[0].at;
    joint.layers = layers;
    return int(joints.size()) - 1;
  };
  for (const LayerMask layers : together) add(layers);
  for (Contact& contact : contacts) {
    const auto holds = [&](const Joint& joint) { return (joint.layers & contact.layers) != 0; };
    const auto joint = std::find_if(joints.begin() + first, joints.end(), holds);
    // Copper without layers touches nothing.
    contact.joint = contact.layers != 0 ? int(joint - joints.begin()) : add(0);
  }
  // contacts() relies on the contacts of a joint lying side by side, in the order of the joints.
  std::stable_sort(contacts.begin(), contacts.end(),
                   [](const Contact& a, const Contact& b) { return a.joint < b.joint; });
}

void CopperGraph::makeJoints() {
  for (auto first = contacts_.begin(); first != contacts_.end();) {
    const auto last =
        std::find_if(first, contacts_.end(), [&](const Contact& c) { return c.at != first->at; });
    makeJointsAt({first, last});
    first = last;
  }
  for (size_t i = 0; i < contacts_.size(); ++i) {
    const Contact& contact = contacts_[i];
    Joint& joint = joints[contact.joint];
    if (i == 0 || contacts_[i - 1].joint != contact.joint) joint.firstContact = int(i);
    if (contact.kind == Contact::kPad && joint.pad == kNone) joint.pad = contact.index;
    if (contact.kind == Contact::kVia) joint.hasVia = true;
    if (contact.kind != Contact::kTrack) continue;
    ++joint.wayCount;
    // Joints are visited in rising order, so start gets the lower one. A track with both ends in
    // one joint gets it twice and counts as two ways there.
    auto& [start, end] = ways[contact.index].joint;
    (start == kNone ? start : end) = contact.joint;
  }
}

int CopperGraph::rootOf(int joint) const {
  while (joints[joint].way != kNone) joint = otherEnd(joints[joint].way, joint);
  return joint;
}

void CopperGraph::link(int from, int to) {
  const auto widthAt = [&](const Joint& joint) {
    int width = 0;
    // Past this test the joint has only tracks, so the indexes below are those of tracks.
    if (joint.pad != kNone || joint.hasVia) return width;
    for (const Contact& contact : contacts(joint)) {
      width = std::max(width, copper.tracks[contact.index].width);
    }
    return width;
  };
  const int width = widthAt(joints[to]);
  const int way = int(ways.size());
  ways.push_back({{from, to},
                  kLinkLength + distanceBetween(joints[from].at, joints[to].at),
                  width > 0 ? width : copper.defaultWidth(),
                  {joints[from].firstLink, joints[to].firstLink}});
  joints[from].firstLink = joints[to].firstLink = way;
  ++joints[from].wayCount;
  ++joints[to].wayCount;
}

// Runs Dijkstra's algorithm from all pads at once. Joints that no way connects to a pad keep root
// kNone.
void CopperGraph::growTrees() {
  using Reached = std::tuple<int64_t, int, int>;  // distance, pad, joint
  std::priority_queue<Reached, std::vector<Reached>, std::greater<>> fronts;
  for (size_t i = 0; i < joints.size(); ++i) {
    Joint& joint = joints[i];
    joint.root = joint.pad;
    joint.way = kNone;
    joint.distance = 0;
    if (joint.pad != kNone) fronts.emplace(0, joint.pad, int(i));
  }
  while (!fronts.empty()) {
    const auto [distance, pad, at] = fronts.top();
    fronts.pop();
    if (joints[at].distance != distance || joints[at].root != pad) continue;  // reached sooner
    forWaysAt(at, [&, distance = distance, pad = pad, at = at](int way) {
      const int end = otherEnd(way, at);
      Joint& joint = joints[end];
      const int64_t length = distance + ways[way].length;
      const auto now = std::tuple(length, pad, way);
      if (joint.pad != kNone) return;
      // On equal length the lower pad wins, then the lower way, so the trees do not depend on the
      // order of visits.
      if (joint.root != kNone && std::tuple(joint.distance, joint.root, joint.way) <= now) return;
      // Another way of equal length from the same pad changes nothing for the joints beyond, so no
      // new entry is needed.
      const bool isNew = joint.root != pad || joint.distance != length;
      joint.root = pad;
      joint.way = way;
      joint.distance = length;
      if (isNew) fronts.emplace(length, pad, end);
    });
  }
}
