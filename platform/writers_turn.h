// The turn to replace a file that somebody else may replace, too.
//
// Who takes it before looking at what the file holds, and keeps it until the new one is in place,
// replaces nothing unseen. There is one turn at a time in a folder, and it ends with its process,
// however that ends. Nobody waits for it for ever, nor at all where the system knows no locks.
#pragma once

#include <string_view>

namespace platform {

class WritersTurn {
 public:
  explicit WritersTurn(std::string_view name);  ///< of the file, or of a link to it
  ~WritersTurn();
  WritersTurn(const WritersTurn&) = delete;
  WritersTurn& operator=(const WritersTurn&) = delete;

 private:
  int folder_;
};

}  // namespace platform
