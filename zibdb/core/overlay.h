// The undo overlay of a database.
#pragma once

struct Overlay {};
