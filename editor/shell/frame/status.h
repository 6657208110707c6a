// The line along the bottom of the frame, and the fields of the toolbar that follow the pointer.
#pragma once

#include <string>

#include "platform/surface.h"

int StatusInit();                        ///< makes the line, or puts it where it belongs
void UStatusText(const char* text);      ///< after the window's prefix, unless a text is being held
void UStatusRest(const char* text);      ///< how things stand: waits until what is held was read
void UStatusTextHold(const char* text);  ///< stays for 1.5 seconds after the work
void UStatusAnnounce(const char* text);  ///< what begins now; whatever is said next takes its place
void UStatusBeep(const char* text);      ///< the same, with a beep or a small box
void UStatusPrompt(int messageId);
void UStatusSetPrefix(const char* text);
/// When the editor has nothing to do: shows a prompt or a prefix that has changed since the last
/// text.
void showChangedPrompt();
void UStatusFollowWindow(void* window);
void UStatusMenuHelp(int command);
void UStatusClearMenuHelp();

/// What is said in the line while one lives tells of passing work: the former text comes back.
class StatusKept {
 public:
  StatusKept();
  ~StatusKept();
  StatusKept(const StatusKept&) = delete;
  StatusKept& operator=(const StatusKept&) = delete;

 private:
  const std::string text_;
  const bool wasBehind_;
};

/// A progress bar: one at a time, from 0 to `total`.
void UStatusSetRange(int total);
void UStatusSetPos(int position);
void UStatusEndRange();

/// `width` frames of one pixel, each inside the one before.
void UDrawBevel(int raised, platform::Surface& surface, int width, const platform::Rect& around);

void UiUpdateStatus();
void UiUpdateCoords(std::string& line);  ///< appends to the line, as the next
void UiUpdatePlaceStats(std::string& line);
double UiConnLengthSum();
