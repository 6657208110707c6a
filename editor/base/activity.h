// What an engine is busy with, for the status line. The shell answers it, as it does host.h.
#pragma once

namespace host {

/// Covers the status line for as long as it lives; then what stood there is back.
class Activity {
 public:
  explicit Activity(const char* text);
  ~Activity();
  Activity(const Activity&) = delete;
  Activity& operator=(const Activity&) = delete;
};

}  // namespace host
