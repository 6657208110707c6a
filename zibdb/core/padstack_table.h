// The padstacks of a database.
#pragma once

struct PadstackTable {};
