// Asks for one line of text.
#include "messages/library.h"
#include "zibdb/tools.h"

namespace {

using namespace texts::ask_string;

constexpr int kAnswerSize = 256;

char* answer = nullptr;  ///< the caller's buffer while the dialog runs

int takeAnswer(int reason) {
  if (reason != ud::kOk) return 0;
  UDGetText(kEditLabel, answer, kAnswerSize);
  return 1;
}

}  // namespace

int UAskString(const char* prompt, const char* initial, char* text) {
  if (!UDCreate(takeAnswer, kTitle, nullptr)) return 0;
  UDAddSpace(ud::kNewRow);
  UDAddItem(ud::kLeftText, -1, prompt, ud::kNewRow, 1);
  UDAddEdit(0, kEditLabel, ud::kNewRow, 35, initial, ud::kNoValue, 1);
  UDAddSpace(ud::kNewRow);
  answer = text;
  return UDRun() && *text;
}
