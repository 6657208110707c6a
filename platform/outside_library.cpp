/*
 * Opens a shared library only if the path with ".so" exists, and otherwise keeps a null handle
 * with which every later lookup gives null.
 */
#include "platform/outside_library.h"

#include <dlfcn.h>

#include "platform/files.h"

namespace platform {

OutsideLibrary::OutsideLibrary(const std::string& path)
    : handle_(fileExists(path + ".so") ? dlopen(resolved(path + ".so").c_str(), RTLD_LAZY)
                                       : nullptr) {}

OutsideLibrary::~OutsideLibrary() {
  if (handle_) dlclose(handle_);
}

void* OutsideLibrary::find(const char* name) const {
  return handle_ ? dlsym(handle_, name) : nullptr;
}

}  // namespace platform
