// Where debug lines go: nowhere, to the terminal, or into "debug.lis" in the working directory.
#include <cstdio>
#include <string>

#include "platform/files.h"
#include "platform/own_files.h"
#include "zibdb/base.h"
#include "zibdb/tools/libraries/library_state.h"

namespace {

constexpr char kDebugFile[] = "debug.lis";

struct DebugTarget {
  int mode = kOutputOff;
  platform::File kept;  ///< kOutputKeptFile
};
DebugTarget target;

/// A fatal error writes debug lines too: what cannot be written then is dropped, so that it gets
/// as far as being logged and shown.
void reportUnlessEnding(int code) {
  if (!library.handlingFatal) ComErrVoid(code);
}

}  // namespace

void OutStr(const char* text) {
  switch (target.mode) {
    case kOutputOff:
      return;
    case kOutputDebugger:
      std::fprintf(stderr, "%s\n", text);
      return;
    case kOutputKeptFile:
      if (!target.kept) return reportUnlessEnding(5214012);
      std::fprintf(target.kept.get(), "%s\n", text);
      return;
    case kOutputFile:
      if (const platform::File file = platform::openOwnFile(kDebugFile, "a")) {
        std::fprintf(file.get(), "%s\n", text);
        return;
      }
      return reportUnlessEnding(5214010);
    default:
      return reportUnlessEnding(5214020);
  }
}

void OutReset() {
  switch (target.mode) {
    case kOutputOff:
      return;
    case kOutputDebugger:
      std::fputs("\nReset\n", stderr);
      return;
    case kOutputKeptFile:
      if (!target.kept) ComErrVoid(5214014);
      target.kept = platform::openOwnFile(kDebugFile, "w");
      if (!target.kept) ComErrVoid(5214015);
      return;
    case kOutputFile:
      if (!platform::openOwnFile(kDebugFile, "w")) ComErrVoid(5214013);
      return;
    default:
      ComErrVoid(5214030);
  }
}

int OutMode(int mode) {
  target.kept.reset();
  target.mode = kOutputOff;
  switch (mode) {
    case kOutputOff:
    case kOutputDebugger:
      target.mode = mode;
      return 1;
    case kOutputKeptFile:
      target.kept = platform::openOwnFile(kDebugFile, "w");
      if (!target.kept) ComErrVoid(5214017);
      target.mode = mode;
      return 1;
    case kOutputFile:
      target.mode = mode;
      OutReset();
      return 1;
    default:
      return 0;
  }
}
