// A small board with one of everything, and damage to its file, told in words:
//
//   "Obs2.width=-1 Net.maxWidth=0 Comp3.gone"
//
// is the width of the second obstacle, the largest width of all nets, and a file that lacks the
// third component.
#pragma once

#include <random>
#include <string>

/// As the bytes of its file.
std::string soundBoard();

std::string damaged(const std::string& file, const std::string& damage);

/// One word of it: an extreme value in some field of the file.
std::string anyDamage(const std::string& file, std::mt19937& dice);
