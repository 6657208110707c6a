// The footprints of a database.
#pragma once

struct FootprintTable {};
