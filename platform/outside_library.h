// Libraries that others may install and that the suite can do without.
#pragma once

#include <string>

namespace platform {

class OutsideLibrary {
 public:
  /// The path without an ending, in any case.
  explicit OutsideLibrary(const std::string& path);
  ~OutsideLibrary();
  OutsideLibrary(OutsideLibrary&& other) noexcept : handle_(other.handle_) {
    other.handle_ = nullptr;
  }
  OutsideLibrary& operator=(OutsideLibrary&&) = delete;

  bool isLoaded() const { return handle_ != nullptr; }

  /// Null when the library has no such function.
  template <typename Signature>
  Signature* function(const char* name) const {
    return reinterpret_cast<Signature*>(find(name));
  }

 private:
  void* find(const char* name) const;
  void* handle_;
};

}  // namespace platform
