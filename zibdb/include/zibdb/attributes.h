// Attributes by what they are about. The table may change while one goes through those found.
#pragma once

#include <string>
#include <vector>

#include "zibdb/records.h"

std::vector<DbAttr> attributesOf(int key, int kind, int id, int minorId = 0);  ///< 0 matches all
void removeAttribute(DbAttr attribute);

/// What the schematic calls the part, which may have another name here.
std::string firstNameOf(int component);

/// `extra` of kAttrIdInNetlist: the board began from one whose netlists had the part.
constexpr uint8_t kOfFormerProject = 1;
