// The padstacks that a pad can be given: the board's own, then those of the padstack libraries.
#pragma once

#include <string>
#include <vector>

namespace dialogs {

class PadstackChoices {
 public:
  PadstackChoices();

  int count() const { return int(choices_.size()); }
  std::string text(int index) const;            ///< "name [library]"
  std::string textOfLocal(int padstack) const;  ///< a via, which is not listed, by its name

  // The padstack on the board, loaded from its library if need be; 0 when that fails.
  int take(int index) const;
  int takeTyped(const std::string& text) const;

 private:
  struct Choice {
    std::string name;
    std::string library;  ///< empty: the board
  };

  std::string shownLibrary(const Choice& choice) const;

  std::vector<Choice> choices_;
  size_t longestName_ = 0;
};

}  // namespace dialogs
