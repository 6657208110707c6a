// Asks for one line of text.
#include "zibdb/base.h"
#include "zibdb/tools.h"

namespace {

// Title and label are message ids; kEditLabel also serves to read the answer back.
constexpr int kTitle = 32831;
constexpr int kEditLabel = 32833;
constexpr int kLeftAligned = 0x40;
constexpr int kAnswerSize = 256;

char* answer = nullptr;  ///< the caller's buffer while the dialog runs

// On any reason but OK the caller's buffer stays as it was.
int takeAnswer(int reason) {
  constexpr int kOk = 1;
  if (reason != kOk) return 0;
  UDGetText(kEditLabel, answer, kAnswerSize);
  return 1;
}

}  // namespace

// text must hold 256 characters. An empty answer returns 0, just as a cancelled dialog does.
int UAskString(const char* prompt, const char* initial, char* text) {
  if (!UDCreate(takeAnswer, kTitle, nullptr)) return 0;
  constexpr int kNewRow = 0;
  constexpr int kNoNumber = -32011;
  UDAddSpace(kNewRow);
  UDAddItem(kLeftAligned, -1, prompt, kNewRow, 1);
  UDAddEdit(0, kEditLabel, kNewRow, 35, initial, kNoNumber, 1);
  UDAddSpace(kNewRow);
  answer = text;
  return UDRun() && *text;
}
