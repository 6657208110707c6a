// Lines of records that people can read: `Menu(30304) ; Zoom out`.
#include <string>
#include <utility>

#include "platform/files.h"
#include "zibdb/files.h"

namespace {

platform::File file;
bool isFirstValue = true;

void emit(const std::string& text) {
  if (file) std::fputs(text.c_str(), file.get());
}

/// Each line is on the disk before what it tells of happens.
void endLine() {
  emit("\n");
  if (file) std::fflush(file.get());
}

}  // namespace

int EmitOpenFile(const char* path, int) {
  file = platform::openFile(path, "w");
  return file != nullptr;
}

void EmitOpen(const char* record) {
  emit(std::string(record) + "(");
  isFirstValue = true;
}

void EmitLong(int value) {
  emit((std::exchange(isFirstValue, false) ? "" : ", ") + std::to_string(value));
}

void EmitClose(int) { emit(")"); }

void EmitComment(const char* text) {
  std::string line = text;
  for (char& c : line)
    if (static_cast<unsigned char>(c) < ' ') c = ' ';
  emit(" ; " + line);
  endLine();
}

void EmitEOL() { endLine(); }

void EmitCloseFile() { file.reset(); }
