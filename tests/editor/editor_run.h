// The whole editor on a board, with the answers that a person gives, and programs that it starts.
#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <string>
#include <thread>

#include "editor/shell/commands.h"
#include "editor/shell/frame.h"
#include "platform/files.h"
#include "platform/script.h"
#include "support/board.h"
#include "zibdb.h"

inline void startEditor(const std::string& commandLine) {
  UDllReset();
  ParseArgs(commandLine.c_str());
  platform::script::begin();
  ASSERT_EQ(InitFrame(1), 1);
}

inline void send(int command) {
  platform::sendMessage(ApplicWindow, platform::WM_COMMAND, command);
}

/// The full path of a file in the test's own folder.
inline std::string here(const std::string& name) { return std::filesystem::current_path() / name; }

/// A program of this name on the search path that writes its arguments down.
class OtherProgram {
 public:
  explicit OtherProgram(const std::string& name) : notes_(here(name + ".arguments")) {
    const std::string folder = here("programs");
    std::filesystem::create_directory(folder);
    std::ofstream(folder + "/" + name) << "#!/bin/sh\nprintf '%s|' \"$@\" > '" << notes_
                                       << ".new'\nmv '" << notes_ << ".new' '" << notes_ << "'\n";
    std::filesystem::permissions(folder + "/" + name, std::filesystem::perms::owner_all);
    setenv("PATH", (folder + ":" + std::getenv("PATH")).c_str(), 1);
  }

  /// The arguments of its last start, each with a bar behind it; empty when nobody starts it.
  std::string takeArguments(std::chrono::milliseconds patience = std::chrono::seconds(5)) {
    constexpr std::chrono::milliseconds kPause{20};
    std::string arguments;
    for (auto waited = kPause; waited < patience; waited += kPause) {
      if (platform::readFile(notes_, arguments)) break;
      std::this_thread::sleep_for(kPause);
    }
    platform::removeFile(notes_);
    return arguments;
  }

 private:
  std::string notes_;
};
