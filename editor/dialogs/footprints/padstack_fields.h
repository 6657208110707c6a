// What the padstack dialog and the selection of padstacks both ask: flags, shape and sizes.
#pragma once

#include "editor/dialogs/forms/form.h"

namespace dialogs {

enum PadstackField {
  kNonPlatedBox = 56906,
  kShapeGroup = 56910,
  kPadHeight = 56920,
  kPadWidth = 56924,
  kPadOffsetX = 56928,
  kPadOffsetY = 56932,
};

constexpr FlagBox kPadstackBoxes[] = {{kNonPlatedBox, kPadstackNonPlated},
                                      {56904, kPadstackTestPoint},
                                      {56908, kPadstackLargeThermal},
                                      {56909, kPadstackDirectToPlane}};
constexpr FlagBox kNotInForceBox[] = {{56948, kPadNotInForce}};

constexpr Option kShapes[] = {
    {56911, kShapeRound}, {56913, kShapeOblong},  {56912, kShapeSquare},  {56915, kShapeRectangle},
    {56914, kShapeOval},  {56916, kShapeThermal}, {56917, kShapeAnnulus}, {56918, kShapeNone}};

/// A pad as people measure it; records hold how far its edges lie from its centre.
struct PadSize {
  int width, height, x, y;
};

inline PadSize sizeOf(const DbThruLev& pad) {
  return {pad.left + pad.right, pad.bottom + pad.top, (pad.right - pad.left) / 2,
          (pad.top - pad.bottom) / 2};
}

/// What the fields say of a pad.
struct PadWish {
  std::optional<int> shape, width, height, x, y;

  explicit PadWish(const Form& form)
      : shape(form.chosen(kShapes)),
        width(form.length(kPadWidth, 56981)),
        height(form.length(kPadHeight, 56982)),
        x(form.length(kPadOffsetX, 56983)),
        y(form.length(kPadOffsetY, 56984)) {}

  bool isMetBy(const DbThruLev& pad) const {
    const PadSize size = sizeOf(pad);
    const auto agrees = [](std::optional<int> wish, int is) { return wish.value_or(is) == is; };
    return agrees(shape, pad.shape) && agrees(width, size.width) && agrees(height, size.height) &&
           agrees(x, size.x) && agrees(y, size.y);
  }
};

}  // namespace dialogs
