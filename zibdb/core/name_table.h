// The interned texts of a database.
#pragma once

struct NameTable {};
