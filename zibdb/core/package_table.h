// The electrical packages of a database.
#pragma once

struct PackageTable {};
