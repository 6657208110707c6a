/*
 * Finds a D-code for each shape and size that a plot asks for, and makes one where none fits.
 * Lookups go by a reduced look, in which a drawing code equals a round flash of the same width,
 * and a square equals a rectangle with equal sides. The map holds indexes, because the vector may
 * move as it grows. For the same reason a reference from find holds only until the next call.
 */
#include "editor/output/devices/dcodes.h"

#include <algorithm>

#include "editor/base/preferences.h"
#include "editor/output/artwork/artwork.h"
#include "editor/output/devices/apertures.h"
#include "messages/output.h"
#include "zibdb.h"
#include "zibdb/message_format.h"
#include "zibdb/numbers.h"

using namespace texts::dcodes;

Apertures::Look Apertures::lookOf(const DbDcode& code) {
  if (code.kind == kApertureDraw || code.shape == kShapeRound)
    return {kShapeRound, code.width, code.width};
  if (code.shape == kShapeSquare) return {kShapeRectangle, code.width, code.width};
  return {code.shape == kShapeOval ? int{kShapeOblong} : code.shape, code.width, code.height};
}

Apertures::Apertures(bool keepsTheBoards) {
  if (!keepsTheBoards) return;
  for (const DbDcode& code : aperturesOfBoard()) {
    all_.push_back(code);
    // Of codes that share a number only the first can be found, but the others stay in the list
    // and keep that number taken.
    const bool isOnce = std::ranges::count(all_, code.number, &DbDcode::number) == 1;
    if (isOnce && (code.kind == kApertureDraw || code.kind == kApertureFlash))
      known_.emplace(lookOf(code), all_.size() - 1);
  }
}

const DbDcode& Apertures::find(PadShape shape, double width, double height, bool draws) {
  const auto units = [](double inches) {
    return std::max(rounded(inches / boardHeader().baseUnitInches), 1);
  };
  DbDcode code{0, draws ? kApertureDraw : kApertureFlash, shape, units(width), units(height), 0, 0};
  if (const auto known = known_.find(lookOf(code)); known != known_.end())
    return all_[known->second];

  // Turning the rectangle into a square leaves its look unchanged, so later requests still find
  // it.
  if (shape == kShapeRectangle && code.width == code.height) code.shape = kShapeSquare;
  // The limit applies to the number itself: with 999, new codes can run from 10 to 999.
  const int most = std::min(prefs.maxApertures > 0 ? prefs.maxApertures : 999, int{kMaxDcodes});
  code.number = kFirstDcode;
  while (std::ranges::count(all_, code.number, &DbDcode::number)) ++code.number;
  if (code.number > most || int(all_.size()) >= kMaxDcodes)
    throw Refusal(messageText(kTooMany, most));
  known_.emplace(lookOf(code), all_.size());
  return all_.emplace_back(code);
}
