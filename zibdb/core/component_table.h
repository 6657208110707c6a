// The components of a database.
#pragma once

struct ComponentTable {};
