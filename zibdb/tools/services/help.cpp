// Help: topics of the file "vantry.hlp", found by number.
//
// A line "@ 38010 38014" begins the topic of these numbers, written in Markdown. The first topic
// is the contents; a link's target is a topic's number.
#include <algorithm>
#include <cstdlib>
#include <sstream>
#include <string>

#include "messages/library.h"
#include "platform/files.h"
#include "platform/reader.h"
#include "platform/windows.h"
#include "zibdb/base.h"
#include "zibdb/config.h"
#include "zibdb/tools.h"

namespace {

using namespace texts::services;

/// The help file's text. A person who is told that it is missing may put it in its place.
bool readHelp(std::string& text) {
  char path[kPathSize];
  for (int attempt = 0; attempt < 2; ++attempt) {
    if (SwFindFile("VANTRY.HLP", path) && platform::readFile(path, text)) return true;
    UMessage(LangStr(kNoHelpFile));
  }
  return false;
}

bool hasNumber(const std::string& line, int number) {
  std::istringstream numbers(line.substr(1));
  for (int candidate; numbers >> candidate;) {
    if (candidate == number) return true;
  }
  return false;
}

/// What menus and status line say of a command; empty when the number is none.
std::string commandTopic(int command) {
  constexpr int kFirst = 29600, kLast = 44099;  // other texts have no help behind them
  if (command < kFirst || command > kLast) return {};
  constexpr int kLongest = 255;
  char name[kLongest + 1], help[kLongest + 1];
  if (!LangTest(command, kLongest, name) || !LangTest(command + 1, kLongest, help)) return {};
  std::string title = name;
  title.erase(std::min(title.find_first_of("|."), title.size()));
  std::erase(title, '&');
  return "# " + title + "\n\n" + help + ".\n\n[Contents](0)\n";
}

/// The topic of that number, else what is known of such a command, else the contents.
std::string topicOf(const std::string& help, int number) {
  std::istringstream lines(help);
  std::string contents, topic;
  int topics = 0;
  bool isWanted = false;
  for (std::string line; std::getline(lines, line);) {
    if (line.starts_with('@')) {
      if (isWanted) break;
      isWanted = hasNumber(line, number);
      ++topics;
    } else if (isWanted) {
      topic += line + "\n";
    } else if (topics == 1) {
      contents += line + "\n";
    }
  }
  if (!isWanted) topic = commandTopic(number);
  return topic.empty() ? contents : topic;
}

struct ObjectTopic {
  int first, last;  ///< platform::FrameArea
  int topic;
};
constexpr ObjectTopic kObjectTopics[] = {
    {platform::kCaption, platform::kCaption, 38010},
    {platform::kSystemMenu, platform::kSystemMenu, 38014},
    {platform::kSizeBox, platform::kSizeBox, 38011},
    {platform::kMinimiseBox, platform::kMinimiseBox, 38016},
    {platform::kMaximiseBox, platform::kMaximiseBox, 38017},
    {platform::kHorizontalBar, platform::kHorizontalBar, 38012},
    {platform::kVerticalBar, platform::kVerticalBar, 38013},
    {platform::kFirstBorder, platform::kLastBorder, 38015},
};

}  // namespace

void UHelp(int command, int data) {
  if (command == kHelpQuit) return platform::closeReader(LangStr(kHelpTitle));
  std::string help;
  if (!readHelp(help)) return;
  platform::showPage(LangStr(kHelpTitle), topicOf(help, command == kHelpContext ? data : 0),
                     [](const std::string& target) { UHelpContext(std::atoi(target.c_str())); });
}

void UHelpContext(int id) { UHelp(kHelpContext, id); }

int UHelpObjectKind(int kind) {
  for (const ObjectTopic& object : kObjectTopics) {
    if (kind < object.first || kind > object.last) continue;
    UHelpContext(object.topic);
    return 1;
  }
  return 0;
}

void UHelpQuit() { UHelp(kHelpQuit, 0); }
