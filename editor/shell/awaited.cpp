// Until their own files are there, these calls do next to nothing, so that the frame opens. A real
// definition takes the place of a weak one when the library is linked; this file goes with the
// last of them.
#include "editor/shell/frame.h"
#include "editor/shell/library_manager.h"
#include "editor/shell/options.h"
#include "editor/shell/preferences.h"
#include "editor/views/views.h"
#include "zibdb.h"

#define AWAITED __attribute__((weak))

AWAITED int UrObjValidate(int) { return 1; }
AWAITED void UrObjInvalidate() {}
AWAITED void HighlightLastClear() {}
AWAITED void HighlightForgetEdited() {}
AWAITED void UiDoProbe() {}
AWAITED int UiProbeString(const char*, int, int) { return 0; }
AWAITED void UHighlightObject(int, int, int) {}
AWAITED int QueryViewProc(int) { return 0; }
