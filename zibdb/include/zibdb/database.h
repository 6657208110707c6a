// Open databases, their headers, record kinds, names, attributes and strategies.
#pragma once

#include "records.h"
