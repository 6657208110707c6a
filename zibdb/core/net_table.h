// The nets of a database.
#pragma once

struct NetTable {};
