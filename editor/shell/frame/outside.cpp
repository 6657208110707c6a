#include "editor/shell/frame/outside.h"

#include <algorithm>
#include <string>

#include "editor/shell/commands.h"
#include "editor/shell/frame/frame.h"
#include "messages/shell.h"
#include "platform/boxes.h"
#include "platform/files.h"
#include "platform/outside_library.h"
#include "platform/process.h"
#include "zibdb.h"
#include "zibdb/message_format.h"

namespace {

using namespace texts::outside;

constexpr char kCaption[] = "Vantry";

/// None of them comes with the suite; whoever installs it may add them.
struct Document {
  int command;
  int name;
  const char* file;     ///< below the installation, or
  const char* setting;  ///< the one that holds its address
};
constexpr Document kDocuments[] = {
    {cmd::kUsersGuide, kUsersGuide, "manuals/guide.pdf", nullptr},
    {cmd::kRouterGuide, kRouterGuide, "manuals/reference.pdf", nullptr},
    {cmd::kHomePage, kHomePage, nullptr, "HOME_PAGE"},
    {cmd::kSupport, kSupportPage, nullptr, "SUPPORT_PAGE"},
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
  if (!isAddress(place) && !platform::fileExists(place)) return tell(LangStr(kNoFile) + place);
  const std::string opener = platform::findProgram("xdg-open");
  if (opener.empty()) return tell(LangStr(kNoApplication) + place);
  if (!platform::startProgram(opener, {place})) tell(LangStr(kNotOpened) + place);
}

void openDocument(int command) {
  const Document& document = *std::ranges::find(kDocuments, command, &Document::command);
  const std::string missing = messageText(kHasNone, LangStr(document.name));
  if (document.file) {
    const std::string path = platform::installationFolder() + "/" + document.file;
    if (platform::fileExists(path)) return OpenWithShell(path.c_str());
    return tell(LangStr(kNoFile) + missing + " (" + path + ")." + LangStr(kSeeHelp));
  }
  char address[kPathSize] = "";
  UGetProfileString("VANTRY_GLOBALS", document.setting, address, sizeof address);
  if (isAddress(address)) return OpenWithShell(address);
  tell(missing + messageText(kNotInSettings, document.setting) + LangStr(kSeeHelp));
}

void showManuals() {
  const std::string viewer = platform::findProgram("vantdocs");
  if (!viewer.empty() && platform::startProgram(viewer, {})) return;
  tell(messageText(kNoManuals) + LangStr(kSeeHelp));
}

void startTutorial() {
  if (!platform::findProgram("vantutor").empty()) return void(IpcSpawn("vantutor", ""));
  tell(messageText(kNoTutorial) + LangStr(kSeeHelp));
}

void editDesignNotes() {
  const std::string before = platform::workingFolder();
  const std::string suite = platform::installationFolder();
  if (!platform::changeWorkingFolder(suite + "/Design")) platform::changeWorkingFolder(suite);
  const bool isOpen = startTextEditor();
  platform::changeWorkingFolder(before);
  if (!isOpen) tell(LangStr(kNoTextEditor));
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
