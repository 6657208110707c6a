// How an edit says no.
//
// Whoever finds a fault throws a Refusal; the levels that are open on the way out discard
// themselves. It is caught by the form whose OK began the edit, or by `attempt`, and never leaves
// the dialogs.
#pragma once

#include <string>

#include "zibdb/message_format.h"
#include "zibdb/tools.h"

namespace edits {

struct Refusal {
  int focus = 0;          ///< the field at fault, 0 none
  std::string text = {};  ///< empty: the person knows already
};

[[noreturn]] inline void refuse(int focus, const std::string& text) { throw Refusal{focus, text}; }

template <class... Arguments>
[[noreturn]] void refuse(int focus, int message, const Arguments&... arguments) {
  refuse(focus, messageText(message, arguments...));
}

/// Asks whether to go on; Cancel refuses.
inline void confirm(int focus, const std::string& question) {
  if (!UAskOkCancel(question.c_str())) throw Refusal{focus};
}

/// For work outside a form. False after telling the person why it was refused.
template <class Work>
bool attempt(Work work) {
  try {
    work();
    return true;
  } catch (const Refusal& refusal) {
    if (!refusal.text.empty()) UMessage(refusal.text.c_str());
    return false;
  }
}

}  // namespace edits
