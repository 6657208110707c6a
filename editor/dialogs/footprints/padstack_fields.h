// What the padstack dialog and the selection of padstacks both ask: flags, shape and sizes.
#pragma once

#include "editor/dialogs/forms/form.h"
#include "messages/dialogs.h"

namespace dialogs {

constexpr FlagBox kPadstackBoxes[] = {
    {texts::padstack_fields::kNonPlatedBox, kPadstackNonPlated},
    {texts::padstack_fields::kIsTestPoint, kPadstackTestPoint},
    {texts::padstack_fields::kLargeThermal, kPadstackLargeThermal},
    {texts::padstack_fields::kDirectToPlanes, kPadstackDirectToPlane}};
constexpr FlagBox kNotInForceBox[] = {{texts::padstack_fields::kNotConnected, kPadNotInForce}};

constexpr Option kShapes[] = {{texts::padstack_fields::kRound, kShapeRound},
                              {texts::padstack_fields::kOblong, kShapeOblong},
                              {texts::padstack_fields::kSquare, kShapeSquare},
                              {texts::padstack_fields::kRectangle, kShapeRectangle},
                              {texts::padstack_fields::kOval, kShapeOval},
                              {texts::padstack_fields::kThermal, kShapeThermal},
                              {texts::padstack_fields::kAnnulus, kShapeAnnulus},
                              {texts::padstack_fields::kNoShape, kShapeNone}};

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
        width(form.length(texts::padstack_fields::kPadWidth, texts::padstack_fields::kNoWidth)),
        height(form.length(texts::padstack_fields::kPadHeight, texts::padstack_fields::kNoHeight)),
        x(form.length(texts::padstack_fields::kPadOffsetX, texts::padstack_fields::kNoOffsetX)),
        y(form.length(texts::padstack_fields::kPadOffsetY, texts::padstack_fields::kNoOffsetY)) {}

  bool isMetBy(const DbThruLev& pad) const {
    const PadSize size = sizeOf(pad);
    const auto agrees = [](std::optional<int> wish, int is) { return wish.value_or(is) == is; };
    return agrees(shape, pad.shape) && agrees(width, size.width) && agrees(height, size.height) &&
           agrees(x, size.x) && agrees(y, size.y);
  }
};

}  // namespace dialogs
