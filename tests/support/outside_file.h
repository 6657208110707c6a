// A board file written record by record, as a program outside the suite would.
#pragma once

#include <initializer_list>
#include <string>

#include "zibdb.h"

class OutsideFile {
 public:
  explicit OutsideFile(const std::string& path);
  ~OutsideFile();  ///< ends the file
  OutsideFile(const OutsideFile&) = delete;
  OutsideFile& operator=(const OutsideFile&) = delete;

  OutsideFile& add(int kind, const void* record, std::initializer_list<const char*> names = {});

  /// Default header for such a file: nothing but what every record needs.
  static dbView header(int layers = 2, int viaPadstacks = 1);

  /// Header, a TOP and a BOT layer and a round via padstack "VIA" of all layers.
  OutsideFile& ground(int viaPadstacks = 1, int flags = 0);
  OutsideFile& footprint(const char* name, std::initializer_list<DbSymPad> pads);
  OutsideFile& component(const char* name, int footprint, int x, int y, int flags = 0);
  OutsideFile& net(const char* name);
  OutsideFile& connection(int from, int fromPin, int to, int toPin, int net);
};

/// U1 and U2 of two pads each, joined by net "N1" through a connection whose corners lie at 0, 0.
void writeTwoParts(const std::string& path, int flags = 0);
