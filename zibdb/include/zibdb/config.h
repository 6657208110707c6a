// Configuration files, file search, paths and text helpers.
#pragma once

#include "records.h"
