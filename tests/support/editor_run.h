// The whole editor on a board, with the answers that a person gives, and programs that it starts.
#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <memory>
#include <string>
#include <thread>

#include "editor/shell/commands.h"
#include "editor/shell/frame/frame.h"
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

/// A board with so many components, in a file.
inline void saveBoard(const std::string& path, int components = 1) {
  Board board;
  for (int i = 1; i <= components; ++i)
    board.component(("U" + std::to_string(i)).c_str(), {i * 3000, 2000}).pad({100, 0});
  ASSERT_EQ(DbSave(path.c_str(), 0), 1);
}

/// As some tool marks a board.
inline void markReadOnly(const std::string& path) {
  std::filesystem::rename(path, "unmarked");
  const auto record = std::make_unique<char[]>(kMaxRecordSize);
  ASSERT_EQ(DbFileOpen("unmarked", 'r'), 1);
  ASSERT_EQ(DbFileOpen(path.c_str(), 'w'), 1);
  for (int kind = 0; kind != kKindFileEnd;) {
    DbRead(&kind, record.get());
    if (kind == kKindHeader) reinterpret_cast<dbView*>(record.get())->flags |= kBoardReadOnly;
    ASSERT_EQ(DbWrite(kind, record.get()), 1);
  }
  DbFileClose('r');
  ASSERT_EQ(DbFileClose('w'), 1);
}

inline std::string contentOf(const std::string& path) {
  std::string bytes;
  EXPECT_TRUE(platform::readFile(path, bytes)) << path;
  return bytes;
}

/// A program of this name on the search path that writes its arguments down.
class OtherProgram {
 public:
  explicit OtherProgram(const std::string& name) : notes_(here(name + ".arguments")) {
    const std::string folder = here("programs");
    path_ = folder + "/" + name;
    std::filesystem::create_directory(folder);
    std::ofstream(path_) << "#!/bin/sh\nprintf '%s|' \"$@\" > '" << notes_ << ".new'\nmv '"
                         << notes_ << ".new' '" << notes_ << "'\n";
    std::filesystem::permissions(path_, std::filesystem::perms::owner_all);
    setenv("PATH", (folder + ":" + std::getenv("PATH")).c_str(), 1);
  }

  const std::string& path() const { return path_; }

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
  std::string notes_, path_;
};
