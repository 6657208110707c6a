// Where the header of a board keeps the settings of the fan-out.
#include "editor/base/settings_in_force.h"

#include "zibdb.h"

namespace {

// Places in the header's fanout array. The order is that of the stored data, so a new entry in the
// middle would shift the meaning of those after it. The free vias, the distance and the via have
// fields of their own.
enum Slot {
  kPlaneOn,
  kPlaneLock,
  kPlaneDisable,
  kPlaneShare,
  kSignalOn,
  kSignalLock,
  kSignalShare,
  kInside,
  kOutside,
};

}  // namespace

FanoutSettings fanoutSettings() {
  const dbView& header = boardHeader();
  const auto on = [&](Slot slot) { return header.fanout[slot] != 0; };
  // The inner braces go by position: on, lock, shareVias, freeVias, as OfNets declares them.
  return {.plane = {on(kPlaneOn), on(kPlaneLock), on(kPlaneShare), header.planeFanoutFreeVias != 0},
          .signal = {on(kSignalOn), on(kSignalLock), on(kSignalShare),
                     header.signalFanoutFreeVias != 0},
          .disablePlaneNets = on(kPlaneDisable),
          .inside = on(kInside),
          .outside = on(kOutside),
          .distance = header.fanoutDistance,
          .via = header.fanoutVia,
          .onlyThatVia = header.fanoutOnlyThatVia != 0};
}

// The counterpart of fanoutSettings: a setting added to one must be added to the other under the
// same slot, or it is lost on the way through the header.
void storeFanoutSettings(const FanoutSettings& settings) {
  changeHeader([&](dbView& header) {
    header.fanout[kPlaneOn] = settings.plane.on;
    header.fanout[kPlaneLock] = settings.plane.lock;
    header.fanout[kPlaneShare] = settings.plane.shareVias;
    header.planeFanoutFreeVias = settings.plane.freeVias;
    header.fanout[kPlaneDisable] = settings.disablePlaneNets;
    header.fanout[kSignalOn] = settings.signal.on;
    header.fanout[kSignalLock] = settings.signal.lock;
    header.fanout[kSignalShare] = settings.signal.shareVias;
    header.signalFanoutFreeVias = settings.signal.freeVias;
    header.fanout[kInside] = settings.inside;
    header.fanout[kOutside] = settings.outside;
    header.fanoutDistance = settings.distance;
    // Only the low eight bits are kept, so the padstack number must not exceed 255.
    header.fanoutVia = uint8_t(settings.via);
    header.fanoutOnlyThatVia = settings.onlyThatVia;
  });
}
