#include "zibdb/file_fault.h"

namespace {
std::string last;
}

const std::string& lastFileFault() { return last; }

void noteFileFault(const std::string& path, const std::string& cause) {
  last = path + ": " + cause;
}

std::string withFileFault(const std::string& text) { return text + "\n\n" + last + "."; }
