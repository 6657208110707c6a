/*
 * Keeps the copper of each net as a list of pins, tracks and vias in which equal items stand once.
 * Connections are taken apart into the front of a list, and takeNewest builds connections again
 * from there. Net 0 also has its tracks and vias indexed by their ends, so that claimFor can move
 * what touches a net into the list of that net. The map of keys and the index hold iterators into
 * the lists, so they must change together with them.
 */
#include "zibdb/geometry/connectivity/segment_lists.h"

#include <algorithm>

#include "zibdb/board_tables.h"

namespace {

// Makes one overloaded call of several lambdas, so that std::visit picks the one for the type of
// the item.
template <class... Cases>
struct Match : Cases... {
  using Cases::operator()...;
};

// All but the place is zero; with layer 0 no track starts at this corner.
DbCrn withoutTrack(const DbCrn& corner) {
  DbCrn end{};
  moveTo(end, placeOf(corner));
  return end;
}

/// Where an item can touch others, and on which layers.
struct ItemEnd {
  Point at;
  LayerMask layers;
};

std::vector<ItemEnd> endsOf(const ReconnItem& item, PadReader& reader) {
  return std::visit(
      Match{
          [&](Pin pin) {
            const CopperPad pad = reader.padAt(pin);
            return std::vector<ItemEnd>{{pad.at, pad.layers}};
          },
          [&](const TrackItem& track) {
            const LayerMask layer = layerBit(track.start.layer);
            return std::vector<ItemEnd>{{placeOf(track.start), layer}, {placeOf(track.end), layer}};
          },
          [&](const ViaItem& via) {
            return std::vector<ItemEnd>{{placeOf(via.corner), reader.layersOf(via.corner.via)}};
          }},
      item);
}

bool isTrack(const ReconnItem& item) { return std::holds_alternative<TrackItem>(item); }

}  // namespace

// ---------------------------------------------------------------------------------- one list

SegmentList::Key SegmentList::keyOf(const ReconnItem& item) {
  // The first number keeps pins, tracks and vias apart. Width is not in the key of a track, so
  // tracks that differ only in width count as one.
  return std::visit(
      Match{[](Pin pin) {
              return Key{0, pin.component, pin.pad};
            },
            [](const TrackItem& track) {
              Point a = placeOf(track.start), b = placeOf(track.end);
              int16_t direction = 0;
              if (track.isArc) direction = track.centre.flags & kCornerArcCentre;
              // The lower end goes first, so a track from (5, 0) to (2, 0) has the key of one from
              // (2, 0) to (5, 0). The direction of an arc must turn with its ends.
              if (std::tie(b.x, b.y) < std::tie(a.x, a.y)) {
                std::swap(a, b);
                direction = turnedRound(direction);
              }
              return Key{
                  1,        track.start.layer, a.x, a.y, b.x, b.y, track.centre.x, track.centre.y,
                  direction};
            },
            [](const ViaItem& via) {
              return Key{2, via.corner.via, via.corner.x, via.corner.y};
            }},
      item);
}

void SegmentList::add(const ReconnItem& item) {
  const auto [known, isNew] = known_.try_emplace(keyOf(item));
  if (isNew) {
    items_.push_front(item);
    known->second = items_.begin();
  } else if (auto* track = std::get_if<TrackItem>(&*known->second)) {
    // A track that is there already keeps its position and takes the larger width: 8 and then 12
    // give 12.
    track->start.width = std::max(track->start.width, std::get<TrackItem>(item).start.width);
  }
}

void SegmentList::add(const DbConn& connection) {
  eachEnd(connection, [this](Pin pin) { add(pin); });
  // Added after all tracks, so that they do not stand between tracks that lead on to each other,
  // which takeNewest joins only while they are neighbours in the list.
  std::vector<ViaItem> vias;
  takeApart(
      connection,
      [this](const DbCrn& start, const DbCrn* centre, const DbCrn& end) {
        add(TrackItem{start, withoutTrack(end), centre ? *centre : DbCrn{}, centre != nullptr});
      },
      [&](const DbCrn& corner) { vias.push_back({corner}); });
  for (const ViaItem& via : vias) add(via);
}

// The list must not be empty.
ReconnItem SegmentList::takeFirst() {
  ReconnItem item = items_.front();
  known_.erase(keyOf(item));
  items_.pop_front();
  return item;
}

void SegmentList::takeFrom(SegmentList& other, Items::const_iterator item) {
  other.known_.erase(keyOf(*item));
  const auto [known, isNew] = known_.try_emplace(keyOf(*item));
  // Moves the item itself, so iterators to it stay valid unless it turns out to be a duplicate and
  // is dropped below.
  items_.splice(items_.end(), other.items_, item);
  if (isNew) {
    known->second = std::prev(items_.end());
  } else {
    items_.pop_back();
  }
}

void SegmentList::clear() {
  items_.clear();
  known_.clear();
}

// Builds the corners backwards, as the last track of a connection stands in front. With (10, 0) to
// (10, 5) before (0, 0) to (10, 0), the corners gathered are (10, 5), (10, 0), (0, 0), and they
// are copied in reverse. Fields that are not set here, such as the net and the far pin, stay as
// the caller had them.
void SegmentList::takeNewest(DbConn& connection) {
  std::vector<DbCrn> corners;  // from the last one
  const auto leadsOn = [&](const ReconnItem& item) {
    const auto* track = std::get_if<TrackItem>(&item);
    return track && placeOf(track->end) == placeOf(corners.back()) &&
           track->start.layer == corners.back().layer && track->start.width == corners.back().width;
  };
  const auto putInFront = [&](const TrackItem& track) {
    if (track.isArc) corners.push_back(track.centre);
    corners.push_back(track.start);
    // Vias are items of their own and would otherwise come out twice.
    corners.back().via = 0;
  };
  const ReconnItem item = takeFirst();
  if (const Pin* pin = std::get_if<Pin>(&item)) {
    connection.fromComp = pin->component;
    connection.fromPin = pin->pad;
  } else if (const auto* via = std::get_if<ViaItem>(&item)) {
    corners.push_back(withoutTrack(via->corner));
    corners.back().via = via->corner.via;
  } else {
    corners.push_back(std::get<TrackItem>(item).end);
    putInFront(std::get<TrackItem>(item));
    // The centre of an arc and the start. Room for both is checked before a track is taken off the
    // list.
    constexpr int kMostForOneTrack = 2;
    while (!items_.empty() && corners.size() + kMostForOneTrack <= kMaxCorners &&
           leadsOn(items_.front())) {
      putInFront(std::get<TrackItem>(takeFirst()));
    }
  }
  connection.cornerCount = int16_t(corners.size());
  std::copy(corners.rbegin(), corners.rend(), connection.corner);
  for (const DbCrn& corner : corners) {
    // The flag is only ever set, so the record must come without it.
    if (isArc(corner)) connection.flags |= kConnArc;
  }
}

NetCopper SegmentList::copper(int net) const {
  NetCopper copper;
  copper.netId = net;
  NetGet(net, &copper.net);
  CopperCollector collector(copper);
  for (const ReconnItem& item : items_) {
    std::visit(Match{[&](Pin pin) { collector.addPin(pin); },
                     [&](const TrackItem& track) {
                       collector.addTrack(track.start, track.isArc ? &track.centre : nullptr,
                                          track.end);
                     },
                     [&](const ViaItem& via) { collector.addVia(via.corner); }},
               item);
  }
  // Pads are read here, so all pins must have been added.
  collector.finish();
  return copper;
}

// --------------------------------------------------------------------------------- all lists

void SegmentLists::add(const DbConn& connection) {
  if (!has(connection.net)) lists_.resize(connection.net + 1);
  SegmentList& list = lists_[connection.net];
  const size_t known = list.items().size();
  list.add(connection);
  if (connection.net != 0) return;
  // New items stand in front: with 10 items known and 13 now, the first three are new. Those known
  // before are in the index already.
  PadReader reader;
  auto item = list.items().begin();
  for (size_t i = known; i < list.items().size(); ++i, ++item) {
    if (std::holds_alternative<Pin>(*item)) continue;  // a net does not get more pins
    for (const ItemEnd& end : endsOf(*item, reader)) {
      freeEnds_.emplace(std::pair(end.at.x, end.at.y), item);
    }
  }
}

void SegmentLists::claimFor(int net) {
  // Otherwise the net must have a list already.
  if (freeEnds_.empty()) return;
  SegmentList& list = lists_[net];
  PadReader reader;
  const auto touches = [&](const ReconnItem& own, const ItemEnd& end, const ReconnItem& other) {
    // One of the two must be a track: a pin and a via at the same place do not claim each other.
    if (!isTrack(own) && !isTrack(other)) return false;
    for (const ItemEnd& otherEnd : endsOf(other, reader)) {
      if (otherEnd.at == end.at && (otherEnd.layers & end.layers)) return true;
    }
    return false;
  };
  // Takes out the entries of one item at this end and leaves those of others that end there too.
  const auto release = [this](FreeItem item, const ItemEnd& end) {
    auto [first, last] = freeEnds_.equal_range({end.at.x, end.at.y});
    while (first != last) first = first->second == item ? freeEnds_.erase(first) : std::next(first);
  };
  // What has been claimed stands at the end of the list and claims in its turn.
  for (auto own = list.items().begin(); own != list.items().end(); ++own) {
    for (const ItemEnd& end : endsOf(*own, reader)) {
      // Gathered first, because releasing an item erases entries from the range that is being
      // walked.
      std::vector<FreeItem> claimed;
      const auto [first, last] = freeEnds_.equal_range({end.at.x, end.at.y});
      for (auto free = first; free != last; ++free) {
        if (touches(*own, end, *free->second)) claimed.push_back(free->second);
      }
      for (const FreeItem item : claimed) {
        // Must come before takeFrom, which may drop the item and leave the index pointing at
        // nothing.
        for (const ItemEnd& freeEnd : endsOf(*item, reader)) release(item, freeEnd);
        list.takeFrom(lists_[0], item);
      }
    }
  }
}
