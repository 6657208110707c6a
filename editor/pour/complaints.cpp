/*
 * Passes complaints about fills on to the person and remembers which were made, by text and
 * obstacle, until they are forgotten.
 */
#include "editor/pour/complaints.h"

#include <set>

#include "editor/base/host.h"
#include "editor/pour/pour.h"

namespace {

std::set<std::pair<std::string, size_t>> made;

}  // namespace

void pour::GeoMessage(const std::string& text, const DbObs* about) {
  // Hashes the whole record with its corners, so a changed obstacle can complain again.
  const std::string_view record(reinterpret_cast<const char*>(about),
                                about ? obstacleSize(about->cornerCount) : 0);
  if (made.emplace(text, std::hash<std::string_view>{}(record)).second) host::tell(text.c_str());
}

void GeoForgetComplaints() { made.clear(); }
