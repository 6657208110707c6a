// Start-up, fatal errors, the log, memory, numbered heaps, messages and the stroke font.
//
// A program begins with DllInit. A failed check on a call ends the program: the reporters build
// a text and hand it to UFatalError, which logs it, lets the program save what it can through
// the callback given to DllInit, and exits with status 6.
#pragma once

#include <cstdint>

#include "records.h"

/// Lets the compiler compare a printf-like call with its format.
#define ZIBDB_FORMAT(text, first) __attribute__((format(printf, text, first)))

// ---------------------------------------------------------------- start-up and fatal errors

constexpr int kLibraryVersion = 9200;

using FatalCallback = void (*)(int status);

/// 1 when the library is ready, 0 when another window holds it or the heaps cannot start.
int DllInit(int version, void* instance, void* ownerWindow, FatalCallback fatal,
            const char* caption);
void UDllReset();
[[noreturn]] void UFatalError(int code, const char* text);
void Chain();  ///< starts the suite's main program
/// For a program that saves what it can after a fault: whatever the library was doing is over, and
/// that database is active, if it still exists.
void abandonWork(int database);

// ---------------------------------------------------------------- error reports and the log

[[noreturn]] void ComErrVoid(int code);
[[noreturn]] void ComErrInt(int code, int value);  ///< reports the low 16 bits of the value
[[noreturn]] void ComErrLong(int code, int value);
[[noreturn]] void ComErrRam(int code);  ///< out of memory
int ComErrExpect(int code);             ///< fatal only while debugging; else returns 0
void ComErrExpectAlt(int code, int value);
[[noreturn]] void SwError(const char* format, ...) ZIBDB_FORMAT(1, 2);

void LogStr(const char* text);
void LogStrStr(const char* text, const char* data);
void LogReset();
int LogTest();  ///< 1 while the log is below its size limit

// ---------------------------------------------------------------- debug output

extern uint8_t DebugMode;     ///< trace lines are written
extern uint8_t DebugEnabled;  ///< debug support is on

/// Where debug lines go; modes 3 and 4 write "debug.lis".
enum DebugOutput { kOutputOff = 0, kOutputDebugger = 2, kOutputKeptFile = 3, kOutputFile = 4 };

void OutStr(const char* text);
void OutFormat(const char* format, ...) ZIBDB_FORMAT(1, 2);
void OutReset();
int OutMode(int mode);  ///< 1, or 0 for a mode that does not exist
void DebugSync(int mode, int enabled);
void FlashFormat(const char* format, ...) ZIBDB_FORMAT(1, 2);
void UFlashWait(const char* text);  ///< while debugging, waits for F2 or F3
inline void UDebugStep(const char* text) { UFlashWait(text); }

/// Lines 1 to 100 of text that lies over the owner window.
void UDebugText(int line, const char* text);
void UDebugTextF(int line, const char* format, ...) ZIBDB_FORMAT(2, 3);
void UDebugTextPaint(void* context);

// ---------------------------------------------------------------- memory

void* MemAllocPtr(int length);  ///< zero-filled; null when refused, as all of these
void* MemReallocPtr(void* block, int length);
void MemFreePtr(void* block);
void* MemAlloc(int length);  ///< a handle: lock it to get the address
void* MemRealloc(void* handle, int length);
void MemFree(void* handle);
void* MemLock(void* handle);
void* MemWire(void* handle);
void MemUnlock(void* handle);
void MemUnwire(void* handle);
int64_t ComMemGetPhysical();

/// Scratch buffers that hold a record of any kind. They are given back in the reverse order of
/// taking, at most 40 are held at once, and their content is whatever the last user left.
void* MemAllocUnion();
void MemFreeUnion(void* buffer);
void* MemAllocConn();
void MemFreeConn(void* buffer);
void MemUnionCheck(int code);  ///< while debugging, fatal when a buffer is held

/// The next of five text buffers of 513 bytes.
char* MemStr();

// ---------------------------------------------------------------- numbered heaps
// Slices live until their whole heap is released. `code` is the caller's own error code; with
// 0 the allocators return null when memory runs out instead of ending the program.

constexpr int kHeapCount = 240;
constexpr int kHeapPageSize = 131056;

int HeapInit();
void HeapClose();
int HeapAssign(int code);
int HeapAssignAny(int code);
void HeapDeassign(int heap);
void HeapRelease(int heap);
void* HeapSlice(int length, int heap, int code);
void* QuorbentHeapAlloc(int length, int heap, int code);  ///< can be freed alone
void QuorbentHeapFree(void* block);
void* HeapRealloc(void* block, int length, int heap, int code);
int64_t HeapUsed();
int64_t HeapAvail();
void HeapReport();

// ---------------------------------------------------------------- messages

int LangInit(const char* path);
void LangClose();
int LangTest(int id, int maximum, char* text);   ///< 0 when there is no such message
void LangLoad(int id, int maximum, char* text);  ///< `text` holds `maximum` + 1 characters
char* LangStr(int id);
char* LangCache(int id);  ///< at most 20 characters, for texts that are drawn often
void GetVersionStr(char* text, int fromProgram);

// ---------------------------------------------------------------- stroke font

struct TextStroke {
  int32_t x1, y1, x2, y2;
};

constexpr int kMaxTextStrokes = 4004;

struct TextStrokes {
  int16_t count;
  TextStroke stroke[kMaxTextStrokes];
};
static_assert(sizeof(TextStrokes) <= kMaxRecordSize);

int FontInit(const char* path);
void FontReset();
void TextGetSegments(DbText* text, TextStrokes* out);  ///< also writes the text's extents
void TextCalcMinMax(DbText* text);
void GetRawCharSegs(int character, TextStrokes* out);  ///< in font units
