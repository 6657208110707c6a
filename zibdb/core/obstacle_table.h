// The obstacles of a database.
#pragma once

struct ObstacleTable {};
