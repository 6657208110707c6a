// The attributes of a database.
#pragma once

struct AttributeTable {};
