// Footprints, components, nets and connections.
#pragma once

#include "records.h"
