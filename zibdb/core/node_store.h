// The net nodes of a database.
#pragma once

struct NodeStore {};
