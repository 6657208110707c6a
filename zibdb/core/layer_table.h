// The layers of a database.
#pragma once

struct LayerTable {};
