// Board files and libraries: loading, merging, saving; shifting, scaling, mirroring.
#pragma once

#include "records.h"
