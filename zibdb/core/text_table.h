// The texts of a database.
#pragma once

struct TextTable {};
