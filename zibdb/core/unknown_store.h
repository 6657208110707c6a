// Records of kinds that this version does not know, kept for the next save.
#pragma once

struct UnknownStore {};
