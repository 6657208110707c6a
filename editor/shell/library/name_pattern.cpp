// Names that belong together: by a pattern that a person types, or by their last letter.
#include <cstring>
#include <string>

#include "editor/dialogs/forms/form.h"
#include "editor/edits/names.h"
#include "editor/shell/settings/options.h"
#include "messages/shell.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::name_pattern;

// Holds one pattern for the session, which NamePatternAsk sets and NamePatternMatch compares names
// with. TouchSuffixSiblings works apart from it and puts the relatives of a named record into the
// running edit.
constexpr int kExplanation = 50303;
std::string pattern;  ///< the one that was asked for last

// Puts the record back unchanged, just to make it part of the edit.
template <class Record>
void touch(int kind, int id) {
  const Scratch<Record> record;
  AltGet(kind, id, record.get());
  putInEdit(kind, id, record.get(), 0);
}

}  // namespace

int NamePatternAsk() {
  constexpr int kWidth = 16, kLongest = 31;
  dialogs::Form form(kTitle);
  form.label(kExplanation, LangStr(kExplanationText));
  form.edit(kPattern, kWidth, pattern);
  return form.run([&] {
    const std::string typed = form.wholeText(kPattern);
    // Refused before the assignment, so the former pattern stays.
    if (typed.empty()) throw dialogs::Refusal{kPattern};
    pattern = edits::cutText(typed, kLongest);
  });
}

int NamePatternMatch(const char* name, int strict) {
  if (!strict) return LstrWildMatch(name, pattern.c_str());
  std::string_view rest = name, wanted = pattern;
  while (!rest.empty()) {
    if (wanted.empty()) return 0;
    const char32_t letter = platform::takeLetter(rest), sign = platform::takeLetter(wanted);
    if (sign != '?' && sign != letter) return 0;
  }
  return wanted.find_first_not_of('?') == wanted.npos;
}

int TouchSuffixSiblings(int kind, const void* record) {
  if (kind != kKindObstacle && kind != kKindText) return 0;
  const int nameId = kind == kKindObstacle ? static_cast<const DbObs*>(record)->name
                                           : static_cast<const DbText*>(record)->name;
  std::string name = NameStr(nameId);
  if (name.empty()) return 1;
  // DATA_3 leads to DATA_A up to DATA_Z, each sought among obstacles and texts alike.
  for (name.back() = 'A'; name.back() <= 'Z'; ++name.back()) {
    if (const int id = ObsFind(name.c_str())) touch<DbObs>(kKindObstacle, id);
    if (const int id = TextFind(name.c_str())) touch<DbText>(kKindText, id);
  }
  return 1;
}
