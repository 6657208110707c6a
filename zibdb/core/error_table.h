// The error markers of a database.
#pragma once

struct ErrorTable {};
