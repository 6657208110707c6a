// One drag of a held segment: which shape a pointer asks for, and the last one that was allowed.
// It knows neither window nor board; its caller judges the shapes.
#pragma once

#include <functional>

#include "editor/routing/slide/pieces.h"
#include "zibdb/extents.h"

class SegmentDrag {
 public:
  struct Step {
    Point pointer;
    SlideRules rules;
    int width = 0;           ///< of the part that splitSeg moves
    bool slideOnly = false;  ///< splitSeg, whatever the pieces could do
    std::function<bool(const DbConn&)> isAllowed;
  };

  /// `checked`: shapes are judged inside the routing window only, so no copper outside may move.
  SegmentDrag(const HeldRoute& held, Point grip, const SlideRules& rules, bool checked);

  /// Whether there is a new shape.
  bool splitFindPath(const Step& step);

  const HeldRoute& shape() const { return shape_; }

 private:
  enum Answer { kNoShape, kRefused, kNewShape };

  Answer tryPieces(SplitPieces pieces, const Step& step);
  Answer trySlide(const Step& step);
  Answer offer(const HeldRoute& shape, const Step& step);
  bool staysInWindow(const HeldRoute& shape) const;

  const HeldRoute held_;
  HeldRoute start_;  ///< with corners on the window's edge
  HeldRoute shape_;
  Point grip_;
  std::optional<Extents> window_;
  bool wasSplit_ = false;  ///< at the window
  std::optional<SplitPieces> pieces_;
};

/// Takes out doubled corners and spikes; the same copper stays held.
void simplify(HeldRoute& held);
