// What becomes of a board's copper when a file brings parts, tracks and drawings.
//
// The connections of both are in the table then. A pin that the file has on another net leaves its
// own with its copper. Where the file has all parts of a net, so does one that it has on none.
//
// A copy and the board have both gone on. What only one of them has is new there, or has been taken
// up by the other (copper_history.h), and then it goes. All that is new stays, of both. But no pins
// get open that either side has joined, unless something new lies in the way; and then the board
// keeps its own. Of a board from elsewhere nothing is known: where it has routed a net, its copper
// takes the place of the former.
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
#include <optional>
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
  /// The file is a copy: what the board and the copy have taken up, in the places of the board.
  void noteTakenUp(const CopperHistory& onBoard, const CopperHistory& inFile) {
    since_ = {CopperTakenUp(takenUpSince(onBoard, inFile)),
              CopperTakenUp(takenUpSince(inFile, onBoard))};
  }
  /// Once the file's parts are in their places. False when all connections are as they were.
  bool giveWay();

 private:
  using Corners = std::vector<DbCrn>;

  /// As the board has it.
  struct Net {
    std::vector<int> connections;
    std::set<Pin> parts;                          ///< their pins
    std::set<Pin> vias;                           ///< free ones that the file has not
    CopperClaim leavers{CopperClaim::kTouching};  ///< pins that leave it or move, where they were
    bool hasLeavers = false, keepsPins = false, isRouted = false;
  };
  /// Of one side, what the other has taken up of a net.
  struct Outdated {
    std::map<int, Corners> routes;  ///< as they were
    std::vector<int> vias;
  };
  struct FileNet {
    std::vector<int> connections;
    CopperThere copper, there;  ///< the file's own, and the board's before anything gives way
    bool isRouted = false;
    Outdated outdated;
  };

  /// Only by one side, since they parted.
  struct Since {
    CopperTakenUp here, there;
  };

  // What both have laid and taken up (joined_ways.cpp).
  void settleNets();
  void takeUpHere(int net, const Net& former, const FileNet& file);
  void giveBack(int net);
  std::set<Pin> comingBack(const FileNet& file) const;
  void takeUpInFile(FileNet& file);
  bool isNewVia(Pin pad) const;
  bool bringsPin(int connection) const;
  bool hasNews(const FileNet& file) const;
  bool giveWayIn(DbConn& route, const Net& former, const RouteParts& inFile) const;
  void dropDoubles(int net, const Net& former, FileNet& file);
  CopperClaim keepFinished();
  void dropConnections(
      FileNet& file, const std::function<bool(int)>& which = [](int) { return true; });
  void dropFormerWays(int net, Net& former);

  // Without which pins would be open (kept_joins.cpp).
  void keepJoins(CopperClaim onBoard);
  void keepOnBoard(int net, const FileNet& file, const CopperClaim& ofFile, CopperClaim& onBoard);
  void bringBackWhereCleared(const std::set<int>& nets);
  void bringBack(int net, FileNet& file, const CopperClaim& onBoard, CopperClaim& ofFile);

  void readNets();
  template <class Visit>
  void eachOfFile(Visit visit) const {  ///< connections that the board has not alike
    for (const auto& [net, file] : fileNets_)
      for (const int id : file.connections) visit(id, file);
  }
  template <class Visit>
  void eachDrawing(Visit visit) const;
  void claimRoom();
  void clearOtherVias();
  void clearFile();
  void clearBoard();

  Net formerNet(int net) const;
  CopperThere copperThere(const Net& former) const;
  void reportPins(int net, const Net& former) const;
  void reportNets() const;
  bool isReplaced(int net, const Net& former) const;
  bool clearNet(int net, const Net& former);
  bool bringsNew(int net, const Net& former);
  bool reduceToNew(int connection, const CopperThere& there);
  void cut(const Net& former);
  void traceAnew(const std::vector<int>& nets) const;
  void deleteCopperWithoutPins() const;

  Origins& origins_;
  std::optional<Since> since_;
  std::set<std::pair<int, int>> otherVias_;
  std::map<int, FileNet> fileNets_;    ///< but for those that both have alike
  std::set<int> alike_;                ///< nets
  std::map<int, Outdated> reduced_;    ///< nets of the board
  std::set<int> joined_;               ///< nets of which the file joins pins only by a swapped one
  std::map<int, std::set<int>> told_;  ///< nets, by the message that the report has of them
  CopperClearing stays_, comes_;
  std::set<int> cleared_;                ///< connections of the board that have given way
  std::vector<int> gone_;                ///< connections
  std::set<int> goneVias_, copiedVias_;  ///< free ones; the board has the copied ones otherwise
};
