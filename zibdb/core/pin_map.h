// The pin map of a database.
#pragma once

struct PinMap {};
