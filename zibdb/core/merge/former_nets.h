// What becomes of a board's copper when a file brings parts, tracks and drawings.
//
// The connections of both are in the table then. A pin that the file has on another net leaves its
// own with its copper. Where the file has all parts of a net, so does one that it has on none; and
// when the file has routed the net, its copper takes the place of the former.
//
// A net that the board has joined in full, and the file has not, stays as it is. So does one that
// both have joined, where the file's tracks are in the way of what stays.
//
// A net that goes on at parts which the file lacks is shared: the file can not show all of it. The
// pins and the copper of the board stay then, and the file only adds what is new.
//
// No two nets may meet after that. Tracks and vias of the board give way to what the file brings or
// moves, and those of the file to the parts and drawings that only the board has. What both have
// stands as the file has it and pushes nothing away, and a net that both have alike stays
// untouched. A pin that changes its net in its place pushes away what touches it and what is near
// of its former net: all else has always been so near.
#pragma once

#include <functional>
#include <map>
#include <set>
#include <vector>

#include "zibdb/copper_clearing.h"
#include "zibdb/core/merge/copper_there.h"
#include "zibdb/core/merge/origins.h"

class FormerNets {
 public:
  explicit FormerNets(Origins& origins);

  /// A via of the file that has a padstack of the board there.
  void noteOtherVia(Point at) { otherVias_.insert({at.x, at.y}); }
  /// Once the file's parts are in their places. False when all connections are as they were.
  bool giveWay();

 private:
  /// As the board has it.
  struct Net {
    std::vector<int> connections;
    std::set<Pin> parts;                          ///< their pins
    std::set<Pin> vias;                           ///< free ones that the file has not
    CopperClaim leavers{CopperClaim::kTouching};  ///< pins that leave it or move, where they were
    bool hasLeavers = false, keepsPins = false, isRouted = false;
  };
  struct FileNet {
    std::vector<int> connections;
    CopperThere copper, there;  ///< the file's own, and the board's before anything gives way
    bool isRouted = false;
  };

  void readNets();
  void setAlikeAside();
  bool isAsFar(int net, const Net& former, const FileNet& file) const;
  bool isFurther(int net, const Net& former, const FileNet& file) const;
  void keepFinished(const std::set<int>& dispensable);
  bool dropConnections(
      FileNet& file, const std::function<bool(int)>& which = [](int) { return true; });
  template <class Visit>
  void eachOfFile(Visit visit) const;
  template <class Visit>
  void eachDrawing(Visit visit) const;
  void claimRoom();
  void clearOtherVias();
  void clearFile();
  void clearBoard();

  Net formerNet(int net) const;
  CopperThere copperThere(const Net& former) const;
  void reportPins(int net, const Net& former) const;
  bool isReplaced(int net, const Net& former) const;
  bool clearNet(int net, const Net& former);
  bool bringsNew(int net, const Net& former);
  bool reduceToNew(int connection, const CopperThere& there);
  void cut(const Net& former);
  void traceAnew(const std::vector<int>& nets) const;
  void deleteCopperWithoutPins() const;

  Origins& origins_;
  std::set<std::pair<int, int>> otherVias_;
  std::map<int, FileNet> fileNets_;  ///< but for those that both have alike
  std::set<int> alike_;              ///< nets
  std::set<int> joined_;             ///< nets of which the file joins pins only by a swapped one
  CopperClearing stays_, comes_;
  std::vector<int> gone_;                ///< connections
  std::set<int> goneVias_, copiedVias_;  ///< free ones; the board has the copied ones otherwise
};
