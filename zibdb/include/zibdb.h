// The board database library.
//
// The one header that a program of the suite includes. A program begins with DllInit and ends
// with what it likes: a failed check on a call ends the program through its fatal callback.
// The library works for one thread, on one active database.
//
// Texts are UTF-8 (platform/text.h); ids are 1-based, 0 means none. Calls that return a text
// without owning it (NameStr, LangStr, BaseToStr) return one of five buffers that they share in
// turn.
#pragma once

#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/config.h"
#include "zibdb/database.h"
#include "zibdb/drawing.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/files.h"
#include "zibdb/geometry.h"
#include "zibdb/overlay.h"
#include "zibdb/records.h"
#include "zibdb/tools.h"
