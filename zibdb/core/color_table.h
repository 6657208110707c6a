// The colour rules of a database.
#pragma once

struct ColorTable {};
