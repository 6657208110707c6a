// What the library itself needs to know of the numbered heaps.
#pragma once

/// Between HeapInit and HeapClose.
bool heapsRunning();
