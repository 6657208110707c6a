/*
 * Keeps the cause of the latest file fault as one text, which the next fault overwrites, so that
 * callers can add it to a message of their own.
 */
#include "zibdb/file_fault.h"

#include "messages/library.h"
#include "platform/writers_turn.h"
#include "zibdb.h"

namespace {
std::string last;
}

const std::string& lastFileFault() { return last; }

void noteFileFault(const std::string& path, const std::string& cause) {
  last = path + ": " + cause;
}

bool hasTurn(const platform::WritersTurn& turn, const std::string& path) {
  if (!turn) noteFileFault(path, LangStr(texts::file_faults::kOthersAreWriting));
  return bool(turn);
}

std::string withFileFault(const std::string& text) { return text + "\n\n" + last + "."; }
