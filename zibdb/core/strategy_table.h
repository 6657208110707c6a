// The routing and placement strategies of a database.
#pragma once

struct StrategyTable {};
