// The texts that name ids stand for.
//
// An id says by itself what it means: 0 nothing; 30001 + n the number n; up to four characters
// are packed into it, the first one on top; any other text is stored in a page, and the id is
// where. Texts are never removed, so a stored one keeps its place as long as its database.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "zibdb/database.h"

class NameTable {
 public:
  void clear();

  int find(std::string_view text) const;  ///< 0 when it is empty or not stored
  int create(std::string_view text);      ///< 0 when there is no room left
  std::string text(int id) const;

 private:
  static constexpr int kPageSize = 8000;
  static constexpr int kChains = 203;
  static constexpr int kMaxPages = 0x1FFF;  ///< above, ids would look like packed texts

  struct Page {
    std::unique_ptr<char[]> text;  ///< texts with their zeros, and a last zero
    int used = 0;
  };

  int store(std::string_view text);

  std::vector<Page> pages_;                        ///< the first 203 begin the chains
  std::array<int, kChains> lastPage_{};            ///< of each chain: the one being filled
  std::unordered_map<std::string_view, int> ids_;  ///< into the pages
};
