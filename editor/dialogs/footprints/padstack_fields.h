// What the padstack dialog and the selection of padstacks both ask: flags, shape and sizes.
#pragma once

#include "editor/dialogs/forms/form.h"
#include "messages/dialogs.h"

namespace dialogs {

namespace padstack = texts::padstack_fields;

constexpr FlagBox kPadstackBoxes[] = {{padstack::kNonPlatedBox, kPadstackNonPlated},
                                      {padstack::kIsTestPoint, kPadstackTestPoint},
                                      {padstack::kLargeThermal, kPadstackLargeThermal},
                                      {padstack::kDirectToPlanes, kPadstackDirectToPlane}};
constexpr FlagBox kNotInForceBox[] = {{padstack::kNotConnected, kPadNotInForce}};

constexpr Option kShapes[] = {
    {padstack::kRound, kShapeRound},     {padstack::kOblong, kShapeOblong},
    {padstack::kSquare, kShapeSquare},   {padstack::kRectangle, kShapeRectangle},
    {padstack::kOval, kShapeOval},       {padstack::kThermal, kShapeThermal},
    {padstack::kAnnulus, kShapeAnnulus}, {padstack::kNoShape, kShapeNone}};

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
        width(form.length(padstack::kPadWidth, padstack::kNoWidth)),
        height(form.length(padstack::kPadHeight, padstack::kNoHeight)),
        x(form.length(padstack::kPadOffsetX, padstack::kNoOffsetX)),
        y(form.length(padstack::kPadOffsetY, padstack::kNoOffsetY)) {}

  bool isMetBy(const DbThruLev& pad) const {
    const PadSize size = sizeOf(pad);
    const auto agrees = [](std::optional<int> wish, int is) { return wish.value_or(is) == is; };
    return agrees(shape, pad.shape) && agrees(width, size.width) && agrees(height, size.height) &&
           agrees(x, size.x) && agrees(y, size.y);
  }
};

}  // namespace dialogs
