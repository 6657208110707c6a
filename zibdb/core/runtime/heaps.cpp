// Numbered heaps: memory for callers that give back everything at once.
//
// A heap cuts slices from its current area, which is a page or a chunk that was freed. Blocks
// of QuorbentHeapAlloc can be freed alone; what they leave is a chunk for later. Every block and
// chunk counts 20 bytes more than its length, the room of its entry in the lists. The lists lie
// beside the memory, keyed by address, so that a foreign address is recognised without reading
// there. Heap 1 is different: its slices are blocks of their own and are never given back.
#include "zibdb/core/runtime/heaps.h"

#include <algorithm>
#include <cstdarg>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <map>
#include <memory>
#include <unordered_map>
#include <vector>

#include "platform/memory.h"
#include "zibdb/base.h"
#include "zibdb/core/database/open_database.h"

namespace {

constexpr int kPermanentHeap = 1;
constexpr int kMostPages = 1060;
constexpr int kEntrySize = 20;
constexpr int kLongestBlock = kHeapPageSize - kEntrySize;
constexpr int kSmallestRest = 36;  ///< less is not worth keeping

// Blocks once began with a check word: these signs plus the number of their heap. Reports of
// bad addresses still tell the number that they give.
constexpr int32_t kActiveSign = 0x12345678;
constexpr int32_t kFreeSign = 0x11223344;

struct Reserved {
  int heap, owner;
};
constexpr Reserved kReserved[] = {{1, 37480}, {2, 37481},  {4, 37482},  {6, 37484},
                                  {9, 37486}, {10, 37487}, {11, 37488}, {13, 37490}};

struct Heap {
  int owner = 0;  ///< the error code of whom it belongs to, 0 for nobody
  char* area = nullptr;
  uint32_t remaining = 0;
  std::multimap<uint32_t, char*, std::greater<>> chunks;  ///< largest first, newest of a size first
  std::unordered_map<void*, uint32_t> blocks;

  /// Everything in the heap is void.
  void empty() {
    area = nullptr;
    remaining = 0;
    chunks.clear();
    blocks.clear();
  }

  void addChunk(char* start, uint32_t length) {
    if (length == 0) ComErrInt(37462, 394);
    chunks.emplace_hint(chunks.lower_bound(length), length, start);
  }
};

struct FreeMemory {
  void operator()(void* memory) const { std::free(memory); }
};
using Memory = std::unique_ptr<char, FreeMemory>;

Memory zeroedMemory(int length) { return Memory(static_cast<char*>(std::calloc(1, length))); }

struct Page {
  int heap = 0;  ///< 0: free for any heap
  Memory memory;
};

struct Heaps {
  bool running = false;
  Heap heap[kHeapCount + 1];
  std::vector<Page> pages;
  std::map<const char*, int, std::greater<>> pageAt;  ///< index by address, to find a block's page
  std::vector<Memory> permanent;
};
Heaps heaps;

bool isHeap(int number) { return number >= 1 && number <= kHeapCount; }

void startLazily(int code) {
  if (!heaps.running && HeapInit() != 1) ComErrInt(code, 999);
}

/// A page for a heap, a used one before a new one; null when there is none.
char* takePage(int number) {
  if (!heaps.running) ComErrInt(37417, 658);
  for (Page& page : heaps.pages) {
    if (page.heap != 0) continue;
    page.heap = number;
    return page.memory.get();
  }
  if (heaps.pages.size() == kMostPages) return nullptr;
  Memory memory = zeroedMemory(kHeapPageSize);
  if (!memory) return nullptr;
  char* start = memory.get();
  heaps.pageAt[start] = static_cast<int>(heaps.pages.size());
  heaps.pages.push_back({number, std::move(memory)});
  return start;
}

void* permanentSlice(int length, int code) {
  Memory memory = zeroedMemory(length);
  if (!memory) {
    if (code == 0) return nullptr;
    ComErrRam(code);
  }
  heaps.permanent.push_back(std::move(memory));
  return heaps.permanent.back().get();
}

/// Gives the heap an area of at least `length` bytes; false when memory has run out.
bool renewArea(Heap& heap, int number, uint32_t length) {
  if (heap.remaining > kSmallestRest) heap.addChunk(heap.area, heap.remaining - kEntrySize);
  heap.remaining = 0;
  if (!heap.chunks.empty() && heap.chunks.begin()->first + kEntrySize >= length) {
    heap.area = heap.chunks.begin()->second;
    heap.remaining = heap.chunks.begin()->first + kEntrySize;
    heap.chunks.erase(heap.chunks.begin());
    return true;
  }
  heap.area = takePage(number);
  if (heap.area) heap.remaining = kHeapPageSize;
  return heap.area != nullptr;
}

void* blockIn(int number, int length, int code) {
  void* block = HeapSlice(length + kEntrySize, number, code);
  if (block) heaps.heap[number].blocks[block] = length;
  return block;
}

/// The heap that holds a block; 0 or a negative number for what is no active block.
int heapOfBlock(void* block) {
  if (heaps.heap[kPermanentHeap].blocks.contains(block)) return kPermanentHeap;
  const auto page = heaps.pageAt.lower_bound(static_cast<char*>(block));
  if (page == heaps.pageAt.end()) return 0;
  const int number = heaps.pages[page->second].heap;
  const Heap& heap = heaps.heap[number];
  if (heap.blocks.contains(block)) return number;
  for (const auto& [length, start] : heap.chunks)
    if (start == block) return static_cast<int16_t>(kFreeSign + number - kActiveSign);
  return 0;
}

void freeBlock(Heap& heap, void* block) {
  const auto entry = heap.blocks.find(block);
  heap.addChunk(static_cast<char*>(block), entry->second);
  heap.blocks.erase(entry);
}

int64_t pagesOf(int number) {  // 0: the free ones
  return std::count_if(heaps.pages.begin(), heaps.pages.end(),
                       [&](const Page& page) { return page.heap == number; });
}

}  // namespace

bool heapsRunning() { return heaps.running; }

int HeapInit() {
  if (heaps.running) ComErrInt(37401, 127);
  for (Heap& heap : heaps.heap) {
    heap.empty();
    heap.owner = 0;
  }
  heaps.running = true;
  for (const Reserved& reserved : kReserved) heaps.heap[reserved.heap].owner = reserved.owner;
  if (DebugMode) OutStr("HeapInit: completed");
  return 1;
}

void HeapClose() {
  if (!heaps.running) return;
  heaps.running = false;
  LangClose();
  for (Heap& heap : heaps.heap) heap.empty();
  heaps.pageAt.clear();
  heaps.pages.clear();
}

int HeapAssign(int code) {
  startLazily(code);
  for (const Heap& heap : heaps.heap)
    if (&heap != heaps.heap && heap.owner == code) ComErrInt(code, 1);
  return HeapAssignAny(code);
}

int HeapAssignAny(int code) {
  startLazily(code);
  for (int number = kHeapCount; number >= 1; --number) {
    if (heaps.heap[number].owner != 0) continue;
    heaps.heap[number].owner = code;
    return number;
  }
  if (DebugEnabled) HeapReport();
  ComErrInt(code, 2);
}

void HeapDeassign(int number) {
  if (!heaps.running) ComErrInt(37413, 341);
  if (!isHeap(number)) ComErrInt(37463, number);
  if (heaps.heap[number].owner == 0) ComErrInt(37464, 343);
  HeapRelease(number);
  heaps.heap[number].owner = 0;
}

void HeapRelease(int number) {
  if (!heaps.running) ComErrInt(37418, 727);
  if (!isHeap(number)) ComErrInt(37425, number);
  if (number == kPermanentHeap) return;
  for (Page& page : heaps.pages)
    if (page.heap == number) page.heap = 0;
  heaps.heap[number].empty();
}

void* HeapSlice(int length, int number, int code) {
  if (length < 1 || length > kHeapPageSize) ComErrInt(37430, length);
  if (!isHeap(number)) ComErrInt(37426, number);
  if (number == kPermanentHeap) return permanentSlice(length, code);

  Heap& heap = heaps.heap[number];
  const uint32_t rounded = (length + 7u) & ~7u;
  if (heap.remaining < rounded && !renewArea(heap, number, rounded)) {
    if (code == 0) return nullptr;
    ComErrRam(code);
  }
  char* slice = heap.area;
  heap.area += rounded;
  heap.remaining -= rounded;
  std::memset(slice, 0, rounded);
  return slice;
}

void* QuorbentHeapAlloc(int length, int number, int code) {
  if (length < 1 || length > kLongestBlock) ComErrInt(37470, length);
  return blockIn(number, length, code);
}

void QuorbentHeapFree(void* block) {
  const int number = heapOfBlock(block);
  if (number <= kPermanentHeap) ComErrInt(37475, number);
  freeBlock(heaps.heap[number], block);
}

void* HeapRealloc(void* block, int length, int number, int code) {
  if (length < 1 || length > kLongestBlock) ComErrInt(37471, length);
  if (!isHeap(number) || !heaps.heap[number].blocks.contains(block)) ComErrInt(37451, 1056);
  void* moved = blockIn(number, length, code);
  if (!moved) return nullptr;
  Heap& heap = heaps.heap[number];
  std::memcpy(moved, block, std::min<uint32_t>(length, heap.blocks[block]));
  if (number == kPermanentHeap) {
    heap.blocks.erase(block);
  } else {
    freeBlock(heap, block);
  }
  return moved;
}

int64_t HeapUsed() {
  if (!heaps.running) return 0;
  const int64_t tablePages = (tableBytes() + kHeapPageSize - 1) / kHeapPageSize;
  return (int64_t(heaps.pages.size()) - pagesOf(0) + tablePages) * kHeapPageSize;
}

int64_t HeapAvail() {
  return heaps.running ? pagesOf(0) * kHeapPageSize + platform::availableMemory() : 0;
}

namespace {

void logFigures(const char* format, ...) ZIBDB_FORMAT(1, 2);
void logFigures(const char* format, ...) {
  char line[256];
  va_list figures;
  va_start(figures, format);
  std::vsnprintf(line, sizeof line, format, figures);
  va_end(figures);
  LogStr(line);
}

void reportHeap(int number, int64_t pages) {
  const Heap& heap = heaps.heap[number];
  int64_t active = 0, free = 0;
  for (const auto& [block, length] : heap.blocks) active += length;
  for (const auto& [length, start] : heap.chunks) free += length;

  logFigures("Heap %2d: pages=%d, owner=%07ld", number, int(pages), long(heap.owner));
  if (active > 0)
    logFigures("\t%ldK active (in %d chunks)", long(active / 1024), int(heap.blocks.size()));
  if (free > 0)
    logFigures("\t%ldK free (%dK in largest of %d chunks)", long(free / 1024),
               int(heap.chunks.begin()->first / 1024), int(heap.chunks.size()));
  logFigures("\t%ldK sliced", long((pages * kHeapPageSize - free - active) / 1024));
}

}  // namespace

void HeapReport() {
  LogStr("Heap Report");
  if (!heaps.running) {
    LogStr("Heap not in use");
    return;
  }
  logFigures("Total of %ld bytes used", long(HeapUsed()));
  for (int number = 1; number <= kHeapCount; ++number)
    if (const int64_t pages = pagesOf(number)) reportHeap(number, pages);
  const int64_t freePages = pagesOf(0);
  if (freePages > 0)
    logFigures("Free pages %d (%ldK)", int(freePages), long(freePages * kHeapPageSize / 1024));
  const auto allPages = int64_t(heaps.pages.size());
  logFigures("Total of %d pages allocated (%ldK)", int(allPages),
             long(allPages * kHeapPageSize / 1024));
  LogStr("End of Heap Report");
}
