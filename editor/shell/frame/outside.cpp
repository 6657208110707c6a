#include "editor/shell/frame/outside.h"

#include <string>

#include "editor/shell/commands.h"
#include "editor/shell/frame/frame.h"
#include "platform/boxes.h"
#include "platform/files.h"
#include "platform/outside_library.h"
#include "platform/process.h"
#include "zibdb.h"

namespace {

constexpr char kCaption[] = "Vantry";

struct Document {
  int command;
  const char* place;  ///< below the installation, or an address
};
constexpr Document kDocuments[] = {
    {cmd::kUsersGuide, "manuals/guide.pdf"},
    {cmd::kRouterGuide, "manuals/reference.pdf"},
    {cmd::kHomePage, "https://vantry.example/"},
    {cmd::kSupport, "https://vantry.example/support"},
};
constexpr const char* kTextEditors[] = {"notepad", "gnome-text-editor", "gedit", "kate",
                                        "xed",     "mousepad",          "pluma", "featherpad"};

bool isAddress(const std::string& place) { return place.find("://") != std::string::npos; }

void tell(const std::string& text) {
  if (hasSwitch('b')) return;
  platform::showBox(ApplicWindow, platform::Icon::Information, platform::Buttons::Ok, kCaption,
                    text);
}

/// A library that somebody has put beside the suite's data.
platform::OutsideLibrary library(const char* name) {
  return platform::OutsideLibrary(platform::installationFolder() + "/" + name);
}

bool startTextEditor() {
  for (const char* name : kTextEditors) {
    const std::string editor = platform::findProgram(name);
    if (!editor.empty() && platform::startProgram(editor, {})) return true;
  }
  return false;
}

}  // namespace

void OpenWithShell(const char* fileOrAddress) {
  const std::string place = fileOrAddress;
  if (!isAddress(place) && !platform::fileExists(place))
    return tell("The specified file was not found.\n\n" + place);
  const std::string opener = platform::findProgram("xdg-open");
  if (opener.empty())
    return tell("There is no application associated with \nthe given file name extension.\n\n" +
                place);
  if (!platform::startProgram(opener, {place})) tell("Unable to open file.\n\n" + place);
}

void openDocument(int command) {
  for (const Document& document : kDocuments) {
    if (document.command != command) continue;
    const std::string place = document.place;
    const std::string below = platform::installationFolder() + "/" + place;
    OpenWithShell((isAddress(place) ? place : below).c_str());
  }
}

void showManuals() {
  const std::string viewer = platform::findProgram("vantdocs");
  if (viewer.empty() || !platform::startProgram(viewer, {})) tell("Unable to display manuals");
}

void editDesignNotes() {
  const std::string before = platform::workingFolder();
  const std::string suite = platform::installationFolder();
  if (!platform::changeWorkingFolder(suite + "/Design")) platform::changeWorkingFolder(suite);
  const bool isOpen = startTextEditor();
  platform::changeWorkingFolder(before);
  if (!isOpen) tell("No text editor was found, such as gedit or kate.");
}

int hasDesignTree() { return library("sprigel").isLoaded(); }

int showDesignTree() {
  static platform::OutsideLibrary tree = library("sprigel");  // it may keep windows of its own
  if (!tree.isLoaded()) return 1;
  const auto show = tree.function<void()>("Displaytreeview");
  if (!show) return 0;
  show();
  return 1;
}

int runKest(int command) {
  static platform::OutsideLibrary kest = library("kest");
  const auto run = kest.function<void(unsigned char)>("Kest");
  if (!run) return 0;
  run(static_cast<unsigned char>(command - cmd::kAutoRefreshAll));
  return 1;
}

namespace {

using ArrayGenerator = intptr_t(int operation, const char* footprint, void* frame);

ArrayGenerator* arrayGenerator() {
  static const platform::OutsideLibrary tolvik = library("tolvik");
  return tolvik.function<ArrayGenerator>("Tolvik");
}

}  // namespace

bool hasArrayGenerator() { return arrayGenerator() != nullptr; }

void* arrayGeneratorWindow() {
  constexpr int kOpenWindow = 2;
  ArrayGenerator* const run = arrayGenerator();
  return run ? reinterpret_cast<void*>(run(kOpenWindow, nullptr, nullptr)) : nullptr;
}

int runArrayGenerator(const char* footprint) {
  constexpr int kBuild = 1;
  ArrayGenerator* const run = arrayGenerator();
  return run && run(kBuild, footprint, ApplicWindow) != 0;
}
