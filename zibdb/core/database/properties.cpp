#include "zibdb/properties.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <string>

#include "zibdb/base.h"
#include "zibdb/config.h"
#include "zibdb/database.h"
#include "zibdb/lengths.h"

namespace {

constexpr int kValueProperty = 3, kHeightProperty = 121;
constexpr int kMaxProperty = 500;

int usualNumber(std::string_view property) {
  return property == "VALUE" ? kValueProperty : property == "COMPHEIGHT" ? kHeightProperty : 0;
}

}  // namespace

int SymAttrInt(const char* property) {
  const auto section = std::make_unique<ProfileSection>();
  ComIniGetProfileSection("SYMATTR", section.get());
  int number = usualNumber(property);
  for (int i = 0; i < section->count; i++) {
    if (compareIgnoringCase(section->entry[i].key, property) != 0) continue;
    const char* value = section->entry[i].value;
    const size_t digits = std::strspn(value, "0123456789");
    if (value[digits]) LogStrStr("Property value must be an integer: ", value);
    const long given = std::strtol(std::string(value, digits).c_str(), nullptr, 10);
    if (given <= kMaxProperty)
      number = int(given);
    else
      LogStrStr("Property value out-of-range: ", value);
    break;
  }
  ComIniFreeProfileSection(section.get());
  return number;
}

double heightUnit() {
  constexpr int kLinkId = 100, kLastInchLink = 100;
  DbAttr link;
  const bool isMetric = AttrGet(kAttrSchematicLink, kDesign, kLinkId, 0, &link)
                            ? link.value > kLastInchLink
                            : boardHeader().flags & kBoardMetric;
  return isMetric ? 1 / 25.4 : 0.001;
}

std::string heightText(int height) {
  char text[32];
  const double inches = isHeight(height) ? height * boardHeader().baseUnitInches : 0;
  std::snprintf(text, sizeof text, "%.3f", inches / heightUnit());
  return text;
}

bool isHeight(int size) { return size > lengthOfInches(0.001); }
