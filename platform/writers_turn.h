// The turn to replace a file that somebody else may replace, too.
//
// Who takes it before looking at what the file holds, and keeps it until the new one is in place,
// replaces nothing unseen. There is one turn at a time in a folder. Nobody waits for it for ever:
// to whom it does not come, the file is not theirs to replace. So nothing is asked or told in a
// turn, where it would last until somebody answers.
//
// On one machine a lock of the system tells whose turn it is. That does not reach those who see the
// folder from another one, so there is a hidden file as well while a turn lasts. What a process
// leaves there that has ended counts no more; on another machine, once it is a minute old.
#pragma once

#include <string>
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
  bool take();
  bool takeFromOld();

  std::string sign_;  ///< the hidden file
  int folder_;
  bool hasSign_ = false;
  bool isOurs_ = false;
};

}  // namespace platform
