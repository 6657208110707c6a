// Drawing a board into a view.
#pragma once

#include "records.h"
