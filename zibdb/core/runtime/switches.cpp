// The command line of every program of the suite: switches of one letter and up to six texts.
#include <cstdlib>
#include <cstring>
#include <string>

#include "platform/process.h"
#include "zibdb/base.h"
#include "zibdb/config.h"
#include "zibdb/strange_argument.h"

// The entry for a letter is its distance from a, so -z has Flags[25]; upper and lower case share
// an entry.
uint8_t Flags[26];
char LoadFilename[kArgumentSize];
char SaveFilename[kArgumentSize];
char StratFilename[kArgumentSize];

namespace {

char furtherArguments[3][kArgumentSize];

// Plain arguments are handed out in this order: the first goes to LoadFilename, the fourth to
// furtherArguments[0].
char* const kArguments[] = {LoadFilename,        SaveFilename,        StratFilename,
                            furtherArguments[0], furtherArguments[1], furtherArguments[2]};
constexpr int kArgumentCount = 6;

// Without the cast, characters above 127 could be negative and count as blanks. The terminating
// zero is a separator, too.
bool isSeparator(char c) { return uint8_t(c) <= ' '; }

/// 0 to 25 for a letter, else -1.
int letterIndex(char c) {
  if (c >= 'a' && c <= 'z') return c - 'a';
  if (c >= 'A' && c <= 'Z') return c - 'A';
  return -1;
}

/// A '/' begins a path unless a single letter follows it.
bool startsSwitch(const char* text) {
  // "/s" before a blank or the end is a switch, "/src" is a path. text[2] is read only once
  // text[1] is known to be a letter, never past the end.
  return *text == '-' || (*text == '/' && letterIndex(text[1]) >= 0 && isSeparator(text[2]));
}

/// Reads the switch at `text` and returns what follows it.
const char* readSwitch(const char* text) {
  const int letter = letterIndex(*++text);
  if (letter >= 0) {
    Flags[letter] = 1;
    ++text;
  }
  // Once -z holds, the rest of the word is skipped. Otherwise "-ab" sets a alone, and ParseArgs
  // reads "b" as an argument.
  if (hasSwitch('z')) {
    while (!isSeparator(*text)) ++text;
  }
  return text;
}

void keepArgument(int index, const std::string& argument) {
  // Arguments beyond the sixth are dropped without a message.
  if (index >= kArgumentCount) return;
  // copy returns how many characters it took, at most kArgumentSize - 1, so the zero has a place.
  kArguments[index][argument.copy(kArguments[index], kArgumentSize - 1)] = '\0';
}

}  // namespace

void ParseArgs(const char* commandLine) {
  if (std::getenv("ZIBDEBUG")) DebugEnabled = 1;
  std::memset(Flags, 0, sizeof Flags);
  for (char* argument : kArguments) *argument = '\0';

  int count = 0;
  for (const char* text = commandLine; *text;) {
    if (isSeparator(*text)) {
      ++text;
    } else if (startsSwitch(text)) {
      text = readSwitch(text);
    } else {
      const size_t length = platform::argumentLength(text);
      keepArgument(count++, platform::argumentText({text, length}));
      text += length;
    }
  }
}

void ParseClose() {
  OutFormat("ParseClose: started");
  OutFormat("ParseClose: done");
}

const char* ArgumentText(int number) {
  return number >= 1 && number <= kArgumentCount ? kArguments[number - 1] : "";
}

std::string strangeArgument(std::string_view switches, int files) {
  for (char letter = 'a'; letter <= 'z'; ++letter)
    if (hasSwitch(letter) && switches.find(letter) == switches.npos)
      return std::string("there is no switch -") + letter;
  // With files = 2 this looks at the third argument; with 6 it gets an empty text and has nothing
  // to report.
  const std::string file = ArgumentText(files + 1);
  return file.empty() ? "" : "there is no use for a further file, " + file;
}
