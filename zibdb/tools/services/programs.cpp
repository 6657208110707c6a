// The other programs of the suite: starting them, and telling them about files and objects.
#include <string>

#include "messages/library.h"
#include "platform/files.h"
#include "platform/ipc.h"
#include "platform/process.h"
#include "platform/reader.h"
#include "zibdb/base.h"
#include "zibdb/config.h"
#include "zibdb/message_format.h"
#include "zibdb/tools.h"

namespace {

using namespace texts::services;

constexpr int kSelectObject = 4;  ///< the probe's text names what to select

void report(int message, const char* program) { UMessage(messageText(message, program).c_str()); }

}  // namespace

void BroadcastAtom(int type, const char* file) {
  if (!*file) ComErrVoid(31724);
  platform::tellPrograms({kFileMessage, type, file});
}

void ProbeSchematic(const char* probe) {
  if (!platform::listensToPrograms()) ComErrVoid(31752);  // nobody could answer
  if (!*probe) ComErrVoid(31756);
  platform::tellPrograms({kSelectInSchematic, kSelectObject, probe});
}

int IpcSpawn(const char* program, const char* arguments) {
  const std::string path = platform::findProgram(program);
  if (path.empty()) {
    report(kProgramNotFound, program);
    return 0;
  }
  if (DebugMode) OutFormat("IpcSpawn: Issuing command \"%s %s\"", path.c_str(), arguments);
  if (!platform::startProgram(path, platform::splitArguments(arguments))) {
    report(kProgramNotStarted, program);
    return 0;
  }
  if (DebugMode) OutFormat("IpcSpawn: Done");
  return 1;
}

void RunNotepad(const char* file) {
  std::string text;
  if (platform::readFile(file, text)) platform::showText(file, text);
}

int UFileTimestamp(const char* path) { return FileGetTimestamp(path); }

int UFileChecksum(const char* path) {
  std::string content;
  if (!platform::fileExists(path) || !platform::readFile(path, content)) return 0;  // no pipe
  uint32_t sum = 2166136261u;  // FNV-1a
  for (const char byte : content) sum = (sum ^ uint8_t(byte)) * 16777619u;
  return sum == 0 ? 1 : int(sum);
}
