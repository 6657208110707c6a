// The text sources of the starter data: lines of words, '#' begins a comment.
#pragma once

#include <sstream>
#include <string>
#include <vector>

#include "zibdb/numbers.h"

/// One line; words are taken from its front. What is missing or wrong ends the program.
class Line {
 public:
  Line(std::string file, int number, std::string text);

  bool isAbout(const std::string& what) const;  ///< its first word
  std::string word();
  std::string rest();  ///< up to the end of the line
  double number();
  bool done();
  bool hasNumberNext();
  [[noreturn]] void fail(const std::string& why) const;

 private:
  std::string file_;
  int number_;
  std::istringstream words_;
};

std::vector<Line> readSource(const std::string& path);

constexpr int kUnitsPerMil = 60;  ///< on boards in inches

/// In base units of the active board.
int mils(double length);
int millimetres(double length);
