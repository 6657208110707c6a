// Makes the other two states of a button's picture from the one that is drawn by hand:
// button_states PICTURE FOLDER writes PICTUREg (greyed) and PICTUREs (pressed) into the folder.
//
// Only the colours of the picture change; pressed, its edge and what is transparent get some, too.
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <stdexcept>
#include <string>
#include <vector>

namespace {

// The only colour line that read() accepts as the first one. Its letter is the blank, so pressed()
// can colour what is transparent by changing this line alone.
constexpr char kTransparent[] = "\"  c None\",";
constexpr char kEdge = '@';  ///< a letter that no picture uses

struct XPicture {
  int width = 0, height = 0, colours = 0;
  std::vector<std::string> lines;  ///< of the whole file

  int firstColour() const { return 3; }
  int firstRow() const { return firstColour() + colours; }
  // The 1 at the end is the number of letters for a pixel, the only one that read() lets through.
  std::string header() const {
    return "\"" + std::to_string(width) + " " + std::to_string(height) + " " +
           std::to_string(colours) + " 1\",";
  }
};

XPicture read(const std::string& path) {
  XPicture picture;
  std::ifstream file(path);
  for (std::string line; std::getline(file, line);) picture.lines.push_back(line);
  int letters = 0;
  const bool isWhole =
      picture.lines.size() > 3 &&
      std::sscanf(picture.lines[2].c_str(), "\"%d %d %d %d\"", &picture.width, &picture.height,
                  &picture.colours, &letters) == 4 &&
      letters == 1 &&
      picture.lines.size() == static_cast<size_t>(picture.firstRow() + picture.height) &&
      picture.lines[picture.firstColour()] == kTransparent;
  if (!isWhole) throw std::runtime_error(path + ": not a button's picture");
  return picture;
}

/// Pale and without colour, on the toolbar's grey.
std::string greyed(const std::string& line) {
  constexpr int kFace = 192, kStrength = 40;  ///< percent
  unsigned red, green, blue;
  const size_t colour = line.find('#');
  // A line without a colour in this form, such as the transparent one, goes back unchanged.
  if (colour == std::string::npos ||
      std::sscanf(line.c_str() + colour, "#%2x%2x%2x", &red, &green, &blue) != 3)
    return line;
  const int brightness = static_cast<int>(red * 299 + green * 587 + blue * 114) / 1000;
  // Draws the brightness towards kFace. Pure red has brightness 76, which gives 192 - 46 = 146, so
  // #ff0000 becomes #929292. The results run from 116 to 217, always two hexadecimal digits.
  const int grey = kFace + (brightness - kFace) * kStrength / 100;
  char text[8];
  std::snprintf(text, sizeof text, "#%02x%02x%02x", grey, grey, grey);
  return line.substr(0, colour) + text + line.substr(colour + 7);
}

XPicture greyed(XPicture picture) {
  for (int i = 0; i < picture.colours; ++i) {
    std::string& line = picture.lines[picture.firstColour() + i];
    line = greyed(line);
  }
  return picture;
}

// The edge is drawn first, while firstRow() still fits the lines. The new colour then goes in
// front of the rows, and only after that may the count grow and the header be written from it.
XPicture pressed(XPicture picture) {
  for (int y = 0; y < picture.height; ++y) {
    std::string& row = picture.lines[picture.firstRow() + y];
    const bool isEdge = y == 0 || y == picture.height - 1;
    // The 1 steps over the quotation mark that opens the row.
    for (int x = 0; x < picture.width; ++x)
      if (isEdge || x == 0 || x == picture.width - 1) row[1 + x] = kEdge;
  }
  picture.lines[picture.firstColour()] = "\"  c #dce8f6\",";
  picture.lines.insert(picture.lines.begin() + picture.firstRow(),
                       std::string("\"") + kEdge + " c #4a7ab5\",");
  ++picture.colours;
  picture.lines[2] = picture.header();
  return picture;
}

void write(const XPicture& picture, const std::filesystem::path& path) {
  std::ofstream file(path);
  for (const std::string& line : picture.lines) file << line << '\n';
  // The flush brings out errors that would otherwise show only when the file is closed; a file
  // that could not be opened fails here too.
  if (!file.flush()) throw std::runtime_error(path.string() + ": cannot be written");
}

}  // namespace

int main(int count, char** arguments) try {
  if (count != 3) throw std::runtime_error("usage: button_states PICTURE FOLDER");
  const XPicture picture = read(arguments[1]);
  const std::filesystem::path folder = arguments[2];
  const std::string name = std::filesystem::path(arguments[1]).stem();
  write(greyed(picture), folder / (name + "g.xpm"));
  write(pressed(picture), folder / (name + "s.xpm"));
} catch (const std::exception& fault) {
  std::cerr << fault.what() << '\n';
  return 1;
}
