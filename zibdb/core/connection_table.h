// The connections of a database.
#pragma once

struct ConnectionTable {};
