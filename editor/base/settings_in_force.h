// What the setup dialogs have set, for the engines that go by it. No windows here.
#pragma once

#include <cstdint>
#include <string>

enum CleanUpRule : int {
  kCleanMultiPass = 0x001,  ///< instead of the others
  kCleanRightAngles = 0x002,
  kCleanVertices = 0x004,
  kCleanSharedTracks = 0x008,
  kCleanAcuteAngles = 0x010,
  kCleanExits = 0x020,
  kCleanHeldCorners = 0x100,  ///< locked and latched corners may change too
  kCleanSharedVias = 0x200,
  kUsualCleanUp = 0x23E,
};
inline int cleanUpInForce = kUsualCleanUp;  ///< CleanUpRule

inline std::string jumperPrefix = "W";  ///< of the references of jumpers; never empty

/// How pins are fanned out; it travels in the board's header.
struct FanoutSettings {
  struct OfNets {
    bool on, lock, shareVias, freeVias;
    bool operator==(const OfNets&) const = default;
  };
  OfNets plane, signal;
  bool disablePlaneNets;  ///< after the whole board: they are not routed any further
  bool inside, outside;   ///< of the component
  int distance;           ///< from pad to via, at most
  int via;                ///< padstack that is tried first
  bool onlyThatVia;

  bool operator==(const FanoutSettings&) const = default;
};
FanoutSettings fanoutSettings();  ///< of the active board
void storeFanoutSettings(const FanoutSettings&);
