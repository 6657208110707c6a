// What the router tells and does differently while it is being debugged.
#pragma once

struct RouterDebug {
  int option[4] = {};
  int search = 0;  ///< bits, as the next
  int work = 0;
};
extern RouterDebug routerDebug;
