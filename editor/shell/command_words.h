// The words in which command_table.h is written, before and after its rows. Whoever includes the
// table defines some of them first; all others are empty.
#ifndef COMMAND_WORDS
#define COMMAND_WORDS

#ifdef ROW
// With ROW defined, every kind of command becomes a row of one shape. The second inclusion, after
// the table's rows, undefines ROW and all the words, so they must be defined afresh before each
// use of the table.
#define COMMAND ROW
#define TOOL ROW
#define SHEET ROW
// A window's row takes its number from the global constant of the same name.
#define WINDOW(name, ...) ROW(name, ::name, __VA_ARGS__)
#define EVENT(name, number, keys, answer) ROW(name, number, keys, always, answer)
// Fills in an empty key text and `always`, which the table does not give for a notice.
#define NOTICE(name, number, answer) ROW(name, number, "", always, answer)
#endif
#ifndef COMMAND
#define COMMAND(...)
#endif
#ifndef TOOL
#define TOOL(...)
#endif
#ifndef SHEET
#define SHEET(...)
#endif
#ifndef WINDOW
#define WINDOW(...)
#endif
#ifndef EVENT
#define EVENT(...)
#endif
#ifndef NOTICE
#define NOTICE(...)
#endif

#ifndef MENU
// Only MENU is tested, so whoever defines it must define POPUP too; ALSO likewise stands for the
// five words after it.
#define MENU(...)
#define POPUP(...)
#endif
#ifndef ALSO
#define ALSO(...)
#define MENU_OF(...)
#define POPUP_OF(...)
#define END_POPUP()
#define SEPARATOR()
#define NO_MENU()
#endif

#ifndef FRAME
#define FRAME(...)
#endif
#ifndef FILES
#define FILES(...)
#endif
#ifndef AUTO
#define AUTO(...)
#endif
#ifndef OPTIONS
#define OPTIONS(...)
#endif
#ifndef DEBUG
#define DEBUG(...)
#endif
#ifndef VIEW
#define VIEW(...)
#endif
#ifndef BOARD
#define BOARD(...)
#endif
#ifndef DESIGN
// Follows BOARD unless given its own meaning, and so is empty when BOARD is.
#define DESIGN(...) BOARD(__VA_ARGS__)
#endif
#define ACTIVE_WINDOW
#define NOBODY

#else
#undef COMMAND_WORDS
#undef ROW
#undef COMMAND
#undef TOOL
#undef SHEET
#undef WINDOW
#undef EVENT
#undef NOTICE
#undef MENU
#undef POPUP
#undef ALSO
#undef MENU_OF
#undef POPUP_OF
#undef END_POPUP
#undef SEPARATOR
#undef NO_MENU
#undef FRAME
#undef FILES
#undef AUTO
#undef OPTIONS
#undef DEBUG
#undef VIEW
#undef BOARD
#undef DESIGN
#undef ACTIVE_WINDOW
#undef NOBODY
#endif
