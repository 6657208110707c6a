/*
 * Reads a text whole, cuts each line at its '#', drops the blank ones and keeps file name and line
 * number with the rest for messages. Words and numbers are used up as they are taken, so callers
 * have to ask for them in the order of the source.
 */
#include "source.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstdlib>

#include "platform/files.h"
#include "zibdb/lengths.h"

Line::Line(std::string file, int number, std::string text)
    : file_(std::move(file)), number_(number), words_(std::move(text)) {}

// Reads a copy of the whole line, so it takes no word away and does not depend on those already
// taken.
bool Line::isAbout(const std::string& what) const {
  std::string first;
  std::istringstream(words_.str()) >> first;
  return first == what;
}

std::string Line::word() {
  std::string word;
  if (!(words_ >> word)) fail("something is missing");
  return word;
}

std::string Line::rest() {
  std::string text;
  std::getline(words_ >> std::ws, text);
  return text;
}

double Line::number() {
  const std::string text = word();
  char* end;
  const double value = std::strtod(text.c_str(), &end);
  // strtod stops at the first character it cannot use, so "12x" ends here.
  if (*end) fail("'" + text + "' is no number");
  return value;
}

bool Line::done() { return (words_ >> std::ws).eof(); }

// Only a digit counts: "-5" and ".5" are not seen as numbers here, though number() reads them.
bool Line::hasNumberNext() { return !done() && std::isdigit(words_.peek()); }

void Line::fail(const std::string& why) const {
  std::fprintf(stderr, "%s:%d: %s\n", file_.c_str(), number_, why.c_str());
  std::exit(1);
}

std::vector<Line> readSource(const std::string& path) {
  std::string content;
  if (!platform::readFile(path, content)) {
    std::fprintf(stderr, "%s cannot be read\n", path.c_str());
    std::exit(1);
  }
  std::vector<Line> lines;
  std::istringstream text(content);
  std::string line;
  for (int number = 1; std::getline(text, line); number++) {
    // Without a '#', find() gives npos, the largest size, and the line stays whole.
    line.resize(std::min(line.size(), line.find('#')));
    if (line.find_first_not_of(" \t\r") != std::string::npos)
      lines.emplace_back(path, number, line);
  }
  return lines;
}

int mils(double length) { return lengthOfInches(length / 1000); }

int millimetres(double length) { return lengthOfInches(length / 25.4); }
