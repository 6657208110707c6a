// Commands whose subsystem is not there yet.
//
// Each such subsystem has a header with what others call and a not_built.cpp that names its
// commands here and does the least that keeps its callers working; the real sources take that
// file's place. Menus and toolbar show these commands greyed, whatever is asked for (UMenuSetState
// looks here), windows of such kinds do not open, and one that is sent all the same says so in the
// status line.
#pragma once

#include <initializer_list>

struct UnbuiltCommands {
  UnbuiltCommands(std::initializer_list<int> commands);
};

bool isUnbuilt(int command);
int answerUnbuilt();  ///< tells the person; 1, for the command has been dealt with
