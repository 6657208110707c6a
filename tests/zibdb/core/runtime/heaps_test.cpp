/*
 * Checks the two memory stores: scratch buffers, which are taken and returned like a stack, and
 * numbered heaps, whose slices are released together. A heap is assigned first, then sliced,
 * released and finally deassigned, which frees its number for the next caller. Blocks from
 * QuorbentHeapAlloc can also be resized and freed singly. HeapUsed shows whether a request needed
 * new memory.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <vector>

#include "support/child.h"
#include "zibdb.h"

TEST(ScratchBuffers, AreGivenBackInReverseOrder) {
  std::vector<void*> taken;
  for (int i = 0; i < 40; ++i) taken.push_back(MemAllocUnion());
  EXPECT_EQ(fatalError([] { MemAllocUnion(); }), "Error code 0037.381 (648)");
  // Buffer 39 was taken last, so giving back 38 before it is fatal.
  EXPECT_EQ(fatalError([&] { MemFreeUnion(taken[38]); }), "Error code 0037.386 (716)");
  std::memset(taken[39], 7, kMaxRecordSize);
  for (; !taken.empty(); taken.pop_back()) MemFreeUnion(taken.back());
}

TEST(Heaps, GiveBackEverythingAtOnce) {
  const int heap = HeapAssignAny(5299001);
  EXPECT_EQ(heap, 240);
  EXPECT_EQ(fatalError([] { HeapAssign(5299001); }), "Error code 5299.001 (1)");

  const int64_t before = HeapUsed();
  for (int page = 0; page < 3; ++page) HeapSlice(kHeapPageSize, heap, 5299002);
  EXPECT_EQ(HeapUsed(), before + 3 * kHeapPageSize);
  // Releasing empties the heap but keeps its number taken; only HeapDeassign makes 240 available
  // again.
  HeapRelease(heap);
  EXPECT_EQ(HeapUsed(), before);
  HeapDeassign(heap);
  EXPECT_EQ(HeapAssignAny(5299003), heap);
}

TEST(Heaps, UseAgainWhatIsLeftOfAnArea) {
  const int heap = HeapAssignAny(5299001);
  HeapSlice(kHeapPageSize - 104, heap, 5299002);
  HeapSlice(112, heap, 5299002);  // does not fit: 84 bytes of the rest can serve later
  const int64_t used = HeapUsed();
  // With the 112 bytes above this makes exactly one page, so no new memory is needed.
  auto* rest = static_cast<char*>(HeapSlice(kHeapPageSize - 112, heap, 5299002));
  EXPECT_EQ(HeapUsed(), used);
  rest = static_cast<char*>(HeapSlice(104, heap, 5299002));
  EXPECT_EQ(HeapUsed(), used);
  EXPECT_EQ(reinterpret_cast<uintptr_t>(rest) % 8, 0u);
}

TEST(Heaps, KnowTheirBlocks) {
  auto* block = static_cast<char*>(QuorbentHeapAlloc(21, 13, 5299002));
  std::memset(block, 'x', 21);
  auto* grown = static_cast<char*>(HeapRealloc(block, 1000, 13, 5299002));
  // No terminator was written after the 21 characters, so the string ends there only if the next
  // byte of the grown block is zero.
  EXPECT_EQ(std::string(grown), std::string(21, 'x'));
  // The old address no longer counts as a block once it has been resized. The two numbers are one
  // 16-bit value: 56537 - 65536 = -8999.
  EXPECT_EQ(fatalError([&] { QuorbentHeapFree(block); }), "Error code 0037.475 (-8999, 56537)");
  EXPECT_EQ(fatalError([&] { QuorbentHeapFree(grown + 8); }), "Error code 0037.475 (0)");
  EXPECT_EQ(fatalError([] { QuorbentHeapFree(QuorbentHeapAlloc(8, 1, 5299002)); }),
            "Error code 0037.475 (1)");
  QuorbentHeapFree(grown);
  HeapReport();
}
