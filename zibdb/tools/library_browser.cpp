#include "zibdb/tools.h"
void* LibBrowseWindow() { return nullptr; }
