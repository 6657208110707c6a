// Memory blocks, scratch buffers and the ring of text buffers.
//
// Scratch buffers form a stack that all callers of the process share: whoever takes one gives it
// back before anything below it. They are made on first need and live as long as the process.
#include "platform/memory.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <memory>

#include "zibdb/base.h"

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/asan_interface.h>
#else
#define ASAN_POISON_MEMORY_REGION(address, length)
#define ASAN_UNPOISON_MEMORY_REGION(address, length)
#endif

namespace {

/// Stands before each block and remembers what growing has to clear.
struct alignas(16) BlockHead {
  int length;
};

BlockHead* headOf(void* block) { return static_cast<BlockHead*>(block) - 1; }

struct FreeMemory {
  void operator()(void* memory) const { std::free(memory); }
};

constexpr int kScratchBuffers = 40;

struct ScratchStack {
  std::unique_ptr<char, FreeMemory> buffer[kScratchBuffers + 1];  // counted from 1
  int16_t top = 0;
  int16_t created = 0;
};
ScratchStack scratch;

constexpr int kTextBuffers = 5;
constexpr int kTextBufferSize = 513;
char textRing[kTextBuffers][kTextBufferSize];
int textIndex = 0;

}  // namespace

void* MemAllocPtr(int length) { return MemReallocPtr(nullptr, length); }

void* MemReallocPtr(void* block, int length) {
  if (length < 0) return nullptr;
  const int before = block ? headOf(block)->length : 0;
  void* memory = std::realloc(block ? headOf(block) : nullptr, sizeof(BlockHead) + length);
  if (!memory) return nullptr;
  auto* head = static_cast<BlockHead*>(memory);
  head->length = length;
  char* bytes = reinterpret_cast<char*>(head + 1);
  if (length > before) std::memset(bytes + before, 0, length - before);
  return bytes;
}

void MemFreePtr(void* block) {
  if (block) std::free(headOf(block));
}

// A handle points to the address of its block, which may move when the block grows.

void* MemAlloc(int length) {
  void* block = MemAllocPtr(length);
  return block ? new void*(block) : nullptr;
}

void* MemRealloc(void* handle, int length) {
  if (!handle) return MemAlloc(length);
  void* block = MemReallocPtr(MemLock(handle), length);
  if (!block) return nullptr;
  *static_cast<void**>(handle) = block;
  return handle;
}

void MemFree(void* handle) {
  if (!handle) return;
  MemFreePtr(MemLock(handle));
  delete static_cast<void**>(handle);
}

void* MemLock(void* handle) { return handle ? *static_cast<void**>(handle) : nullptr; }
void* MemWire(void* handle) { return MemLock(handle); }
void MemUnlock(void*) {}
void MemUnwire(void*) {}

int64_t ComMemGetPhysical() {
  const int64_t installed = platform::installedMemory();
  if (DebugMode)
    OutFormat("ComMemGetPhysical: %ldK memory installed", static_cast<long>(installed / 1000));
  return installed;
}

void* MemAllocUnion() {
  if (scratch.top < 0 || scratch.top > scratch.created) ComErrInt(37380, scratch.top);
  if (scratch.top == scratch.created) {
    if (scratch.created == kScratchBuffers) ComErrInt(37381, 648);
    auto* memory = static_cast<char*>(std::calloc(1, kMaxRecordSize));
    if (!memory) ComErrRam(37383);
    scratch.buffer[++scratch.created].reset(memory);
  }
  char* buffer = scratch.buffer[++scratch.top].get();
  ASAN_UNPOISON_MEMORY_REGION(buffer, kMaxRecordSize);
  return buffer;
}

void MemFreeUnion(void* buffer) {
  if (scratch.top == 0 || buffer != scratch.buffer[scratch.top].get()) ComErrInt(37386, 716);
  ASAN_POISON_MEMORY_REGION(buffer, kMaxRecordSize);  // a use after this is a fault of its user
  --scratch.top;
}

void* MemAllocConn() { return MemAllocUnion(); }
void MemFreeConn(void* buffer) { MemFreeUnion(buffer); }

void MemUnionCheck(int code) {
  if (scratch.top > 0 && DebugEnabled) ComErrVoid(code);
}

char* MemStr() {
  textIndex = (textIndex + 1) % kTextBuffers;
  return textRing[textIndex];
}
