// Makes the message file from its sources, and for each of them a header with the names of its
// texts: compile_messages OUTPUT HEADER_FOLDER SOURCE...
//
// A line of a source is a number, one blank, the text's name with a colon and a blank if it has
// one, and the text. A line "[net_dialog]" begins the names that a program finds in the namespace
// texts::net_dialog. An empty line or one that begins with '#' says nothing. In a text, \n, \t and
// \\ stand for a line feed, a tab and a backslash, and \s for a blank at the end.
#include <cctype>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <map>
#include <set>
#include <stdexcept>
#include <string>
#include <vector>

#include "editor/shell/commands.h"
#include "editor/shell/menus/key_names.h"
#include "platform/text.h"
#include "zibdb/message_file.h"

namespace {

constexpr size_t kLongestText = 255;

struct Message {
  std::string text;
  std::string place;  ///< file and line, for complaints
};
using Messages = std::map<int, Message>;

std::string unescaped(const std::string& text) {
  std::string result;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] != '\\') {
      result += text[i];
      continue;
    }
    switch (++i < text.size() ? text[i] : '\0') {
      case 'n':
        result += '\n';
        break;
      case 't':
        result += '\t';
        break;
      case 's':
        result += ' ';
        break;
      case '\\':
        result += '\\';
        break;
      default:
        throw std::runtime_error("an unknown escape");
    }
  }
  return result;
}

/// The names of one source: texts::SECTION::NAME.
class Header {
 public:
  void begin(const std::string& section) {
    end();
    content_ += "\nnamespace texts::" + section + " {\n";
    isInSection_ = true;
  }

  void add(const std::string& name, int id) {
    if (!isInSection_) throw std::runtime_error("a name before the first [section]");
    content_ += "constexpr int " + name + " = " + std::to_string(id) + ";\n";
  }

  /// Leaves a file alone that says the same already, so that a new wording compiles nothing anew.
  void write(const std::filesystem::path& path) {
    end();
    std::ifstream old(path);
    if (std::string(std::istreambuf_iterator<char>(old), {}) == content_) return;
    if (!(std::ofstream(path) << content_).flush())
      throw std::runtime_error(path.string() + ": cannot be written");
  }

 private:
  void end() {
    if (isInSection_) content_ += "}\n";
    isInSection_ = false;
  }

  std::string content_ = "// Made from data/messages/.\n#pragma once\n";
  bool isInSection_ = false;
};

/// Takes the name off the front of "kNoWidth: The width is not a length.", if there is one.
std::string takeName(std::string& text) {
  const size_t end = text.find(": ");
  if (end == std::string::npos || text[0] != 'k' || !std::isupper(text[1])) return {};
  const std::string name = text.substr(0, end);
  text.erase(0, end + 2);
  return name;
}

void addLine(const std::string& line, const std::string& place, Messages& messages,
             Header& header) {
  if (line.empty() || line[0] == '#') return;
  if (line.front() == '[' && line.back() == ']')
    return header.begin(line.substr(1, line.size() - 2));
  size_t digits = 0;
  const int id = std::stoi(line, &digits);
  if (id < 1 || id > 0xFFFF) throw std::runtime_error("a number outside 1 to 65535");
  if (digits >= line.size() || line[digits] != ' ') throw std::runtime_error("no text");
  std::string text = line.substr(digits + 1);
  if (const std::string name = takeName(text); !name.empty()) header.add(name, id);
  text = unescaped(text);
  if (text.size() > kLongestText) throw std::runtime_error("a text of more than 255 characters");
  const auto [entry, isNew] = messages.try_emplace(id, Message{text, place});
  if (!isNew) throw std::runtime_error("number also given in " + entry->second.place);
}

void readSource(const std::filesystem::path& path, Messages& messages, Header& header) {
  std::ifstream file(path);
  if (!file) throw std::runtime_error(path.string() + ": cannot be read");
  std::string line;
  for (int number = 1; std::getline(file, line); ++number) {
    const std::string place = path.string() + ":" + std::to_string(number);
    try {
      addLine(line, place, messages, header);
    } catch (const std::exception& fault) {
      throw std::runtime_error(place + ": " + fault.what());
    }
  }
}

// ---------------------------------------------------------------- commands

struct Command {
  int number;
  std::string_view keys;
  int texts;  ///< its name in menus, and its line of help
};
constexpr Command kCommands[] = {
#define MENU(name, number, enabled) {number, "", 1},
#define POPUP MENU
#define COMMAND(name, number, keys, ...) {number, keys, 2},
#define TOOL COMMAND
#define SHEET COMMAND
#define WINDOW(name, keys, ...) {name, keys, 2},
#define EVENT(name, number, keys, answer) {number, keys, 0},
#define NOTICE(name, number, answer) {number, "", 0},
#include "editor/shell/command_table.h"
};

void checkTexts(const Messages& messages) {
  std::set<int> numbers;
  for (const auto& [number, keys, texts] : kCommands) {
    const std::string command = "command " + std::to_string(number);
    if (!numbers.insert(number).second) throw std::runtime_error(command + " has two rows");
    const int wanted[] = {number, UMenuHelpId(number)};
    for (int i = 0; i < texts && number != kNoTool; ++i)
      if (!messages.contains(wanted[i]))
        throw std::runtime_error(command + " has no text " + std::to_string(wanted[i]));
  }
}

/// The letter after '&' in the text of a command, 0 without a text.
int markedLetter(const Messages& messages, int command) {
  const auto message = messages.find(command);
  if (message == messages.end()) return 0;
  const std::string& text = message->second.text;
  const size_t mark = text.find('&');
  if (mark == std::string::npos || mark + 1 == text.size())
    throw std::runtime_error("command " + std::to_string(command) + " marks no letter for its key");
  return platform::upperCase(text[mark + 1]);
}

/// The key that a text itself gives its command: "Zoom in|I", "Save|^S" (Ctrl), "Find|+F" (Alt).
std::vector<Key> keysInText(const std::string& text) {
  const std::string key = text.substr(std::min(text.find('|'), text.size()));
  if (key.size() == 2) return {keyNamed(key.substr(1))};
  if (key.size() != 3 || (key[1] != '^' && key[1] != '+')) return {};
  return {keyNamed((key[1] == '^' ? "Ctrl+" : "Alt+") + key.substr(2))};
}

/// A key must not mean two commands.
void checkKeys(const Messages& messages) {
  std::map<std::pair<int, int>, int> commandOf;
  const auto take = [&](const Key& key, int command) {
    const auto [owner, isNew] = commandOf.try_emplace({key.key, key.modifiers}, command);
    if (!isNew && owner->second != command)
      throw std::runtime_error("commands " + std::to_string(owner->second) + " and " +
                               std::to_string(command) + " have the same key");
  };
  for (const Command& command : kCommands)
    for (Key key : keysNamed(command.keys)) {
      if (key.key == kMarkedLetter) key.key = markedLetter(messages, command.number);
      if (key.key != 0) take(key, command.number);
    }
  for (const auto& [id, message] : messages)
    for (const Key& key : keysInText(message.text)) take(key, id);
}

// ---------------------------------------------------------------- the file

template <class Value>
void put(std::string& block, size_t offset, const Value& value) {
  block.replace(offset, sizeof value, reinterpret_cast<const char*>(&value), sizeof value);
}

/// One block with as many messages from `next` on as it holds; moves `next` behind them.
std::string textBlock(Messages::const_iterator& next, Messages::const_iterator end) {
  std::string block(kMessageBlockSize, '\0');
  size_t entries = sizeof(MessageBlockHead);
  size_t texts = block.size();
  int16_t count = 0;
  for (; next != end; ++next) {
    const std::string& text = next->second.text;
    if (entries + sizeof(MessageEntry) + text.size() > texts) break;
    texts -= text.size();
    for (size_t i = 0; i < text.size(); ++i)
      block[texts + i] = static_cast<char>(scrambled(text[i], i));
    put(block, entries, MessageEntry{uint16_t(next->first), uint16_t(texts), int16_t(text.size())});
    entries += sizeof(MessageEntry);
    ++count;
  }
  put(block, 0, MessageBlockHead{kMessageMagic, int16_t(count - 1)});
  return block;
}

std::string messageFile(const Messages& messages) {
  std::string index(kMessageBlockSize, '\0');
  std::string blocks;
  int16_t count = 0;
  for (auto next = messages.begin(); next != messages.end();) {
    if (count == kMostMessageBlocks) throw std::runtime_error("more texts than the file can hold");
    blocks += textBlock(next, messages.end());
    put(index, sizeof(MessageBlockHead) + 2 * count++, uint16_t(std::prev(next)->first));
  }
  put(index, 0, MessageBlockHead{kMessageMagic, count});
  return index + blocks;
}

}  // namespace

int main(int count, char** arguments) try {
  if (count < 4) throw std::runtime_error("usage: compile_messages OUTPUT HEADER_FOLDER SOURCE...");
  const std::filesystem::path headers = arguments[2];
  Messages messages;
  for (int i = 3; i < count; ++i) {
    const std::filesystem::path source = arguments[i];
    Header header;
    readSource(source, messages, header);
    header.write(headers / source.filename().replace_extension(".h"));
  }
  if (messages.contains(cmd::kFilePopup)) checkTexts(messages);  // tests have no menus
  checkKeys(messages);
  const std::string content = messageFile(messages);
  std::ofstream output(arguments[1], std::ios::binary);
  if (!output.write(content.data(), std::streamsize(content.size())).flush())
    throw std::runtime_error(std::string(arguments[1]) + ": cannot be written");
} catch (const std::exception& fault) {
  std::cerr << "error: " << fault.what() << '\n';
  return 1;
}
