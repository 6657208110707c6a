// The turn to replace a file that somebody else may replace, too.
//
// Who takes it before looking at what the file holds, and keeps it until the new one is in place,
// replaces nothing unseen. There is one turn at a time in a folder, and it ends with its process,
// however that ends. Nobody waits for it for ever: to whom it does not come, the file is not theirs
// to replace. So nothing is asked or told in a turn, where it would last until somebody answers.
// Where the system knows no locks, everybody has it at once.
#pragma once

#include <string_view>

namespace platform {

class WritersTurn {
 public:
  explicit WritersTurn(std::string_view name);  ///< of the file, or of a link to it
  ~WritersTurn();
  WritersTurn(const WritersTurn&) = delete;
  WritersTurn& operator=(const WritersTurn&) = delete;

  explicit operator bool() const { return isOurs_; }  ///< false: others are still writing

 private:
  int folder_;
  bool isOurs_ = false;
};

}  // namespace platform
