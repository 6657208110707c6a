/*
 * Checks how files are found, read and replaced, and how folders of ended processes are cleared
 * away. A writer takes a WritersTurn on the path, writes through a SafeWriter and commits; until
 * then the old content has to stay. The fixture makes a folder for each test, which compares
 * contents and often the number of entries, so that leftovers of a write show up. Other processes
 * are played by forked children and by hand-made signs.
 */
#include "platform/files.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <future>

#include "platform/process_mark.h"
#include "platform/writers_turn.h"

namespace fs = std::filesystem;

namespace {

/// A folder with DATA/Vantry.Ini in it.
class Files : public testing::Test {
 protected:
  Files() : folder(platform::privateFolder() + "/files") {
    fs::create_directories(folder + "/DATA");
    put("/DATA/Vantry.Ini", "old");
  }
  ~Files() override { fs::remove_all(folder); }

  // Writes past the platform's functions, with the name exactly as given, so a test can set up
  // names that differ only in case; text() reads through them.
  void put(const std::string& name, const std::string& text) const {
    std::ofstream(folder + name) << text;
  }
  std::string text(const std::string& name) const {
    std::string content;
    EXPECT_TRUE(platform::readFile(folder + name, content));
    return content;
  }
  size_t entries(const std::string& name) const {
    return std::distance(fs::directory_iterator(folder + name), fs::directory_iterator());
  }

  const std::string folder;
};

TEST_F(Files, AreFoundWhateverTheirCaseAndSeparators) {
  const std::string ini = folder + "/DATA/Vantry.Ini";
  EXPECT_EQ(platform::resolved(folder + "\\data\\VANTRY.INI"), ini);
  // Existing folders take their real spelling and a missing last name stays as given; where a
  // folder is missing too, its name is kept as well.
  EXPECT_EQ(platform::resolved(folder + "/data/New.txt"), folder + "/DATA/New.txt");
  EXPECT_EQ(platform::resolved(folder + "/none/New.txt"), folder + "/none/New.txt");
  EXPECT_TRUE(platform::fileExists(folder + "/Data/vantry.ini"));
  EXPECT_FALSE(platform::fileExists(folder + "/Data"));
  EXPECT_FALSE(platform::openFile(folder + "/Data", "rb"));

  put("/DATA/vantry.ini", "exact");
  EXPECT_EQ(text("/data/vantry.ini"), "exact") << "the exact name comes first";
  // Now data and DATA both fit the name Data, but data is a file and cannot hold Vantry.Ini.
  put("/data", "a file beside the folder");
  EXPECT_EQ(text("/Data/Vantry.Ini"), "old") << "only a folder leads further";
}

TEST_F(Files, AreReplacedWholeOrNotAtAll) {
  const std::string ini = folder + "/data/vantry.ini";
  {
    platform::SafeWriter dropped(ini);
    dropped.write("half of");
  }
  EXPECT_EQ(text("/DATA/Vantry.Ini"), "old");

  // A new file simply renamed over the old name would lose this mode and take the place of the
  // link, so both are checked after the commit.
  chmod((folder + "/DATA/Vantry.Ini").c_str(), 0640);
  fs::create_symlink("DATA/Vantry.Ini", folder + "/link");
  platform::SafeWriter writer(folder + "/link");
  writer.write("new");
  EXPECT_TRUE(writer.commit());
  EXPECT_EQ(text("/DATA/Vantry.Ini"), "new");
  EXPECT_TRUE(fs::is_symlink(folder + "/link"));
  EXPECT_EQ(fs::status(folder + "/link").permissions(), fs::perms(0640));
  EXPECT_EQ(entries("/DATA"), 1u);
}

TEST_F(Files, SurviveAFullDisk) {
  // Unless ignored, this signal would end the process at the first write past the limit instead of
  // letting the write fail.
  signal(SIGXFSZ, SIG_IGN);
  rlimit before;
  getrlimit(RLIMIT_FSIZE, &before);
  const std::string large(100000, 'x');
  for (const size_t length : {size_t{2000}, large.size()}) {  // noticed by the flush, by a write
    const rlimit small = {1000, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    bool committed;
    {
      platform::SafeWriter writer(folder + "/DATA/Vantry.Ini");
      writer.write(large.data(), length);
      committed = writer.commit();
    }
    // Put back before the checks, whose own output could otherwise hit the limit. Only the soft
    // limit was lowered, so raising it again is allowed.
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_FALSE(committed);
    EXPECT_EQ(text("/DATA/Vantry.Ini"), "old");
    EXPECT_EQ(entries("/DATA"), 1u);
  }

  platform::SafeWriter device("/dev/full");
  device.write("x");
  EXPECT_FALSE(device.commit());
  EXPECT_TRUE(fs::is_character_file("/dev/full"));
}

TEST_F(Files, ThatMayNotBeWrittenStayAsTheyAre) {
  chmod((folder + "/DATA/Vantry.Ini").c_str(), 0444);
  const uid_t user = geteuid();
  if (user == 0) {  // the superuser may write everything
    // Giving the folder to the other user lets him create and rename there, so only the mode of
    // the file itself stands against the write.
    ASSERT_EQ(chown((folder + "/DATA").c_str(), 65534, -1), 0);
    chmod(platform::privateFolder().c_str(), 0755);
    ASSERT_EQ(seteuid(65534), 0);
  }
  bool committed;
  {
    platform::SafeWriter writer(folder + "/DATA/Vantry.Ini");
    writer.write("new");
    committed = writer.commit();
  }
  ASSERT_EQ(seteuid(user), 0);
  EXPECT_FALSE(committed);
  EXPECT_EQ(text("/DATA/Vantry.Ini"), "old");
  EXPECT_EQ(entries("/DATA"), 1u);
}

TEST_F(Files, AreReplacedInTurnsThatEndWithTheirProcess) {
  fs::create_symlink(folder + "/DATA/Vantry.Ini", folder + "/link");
  int lines[2];
  ASSERT_EQ(pipe(lines), 0);
  const pid_t other = fork();
  if (other == 0) {
    const platform::WritersTurn turn(folder + "/DATA/Vantry.Ini");
    (void)!write(lines[1], "x", 1);
    pause();
  }
  char begun;
  ASSERT_EQ(read(lines[0], &begun, 1), 1);
  auto own = std::async(std::launch::async, [&] {
    const platform::WritersTurn turn(folder + "/link");
    return text("/DATA/Vantry.Ini");
  });
  EXPECT_EQ(own.wait_for(std::chrono::milliseconds(200)), std::future_status::timeout);
  // Written while the turn is still the child's; reading this and not "old" shows that the thread
  // got in only after the kill.
  put("/DATA/Vantry.Ini", "the other's");
  kill(other, SIGKILL);
  EXPECT_EQ(own.get(), "the other's");
  waitpid(other, nullptr, 0);
}

TEST_F(Files, LieInFoldersWithABackslashToo) {
  // Elsewhere a backslash parts folders, as in \data\VANTRY.INI above; here it belongs to an
  // existing name. The first round creates the file and the second replaces it.
  const std::string board = folder + "/a\\b/board";
  fs::create_directory(folder + "/a\\b");
  for (const char* content : {"first", "second"}) {
    const platform::WritersTurn turn(board);
    EXPECT_TRUE(bool(turn));
    platform::SafeWriter writer(board);
    writer.write(content);
    EXPECT_TRUE(writer.commit());
  }
  EXPECT_EQ(text("/a\\b/board"), "second");
  EXPECT_EQ(entries("/a\\b"), 1u);
}

TEST(ProcessMark, OfAnOlderProgramIsTheBareNumber) {
  const pid_t child = fork();
  if (child == 0) _exit(0);
  // Until it is waited for, an ended child still holds its number.
  waitpid(child, nullptr, 0);
  EXPECT_EQ(platform::lifeOf(std::to_string(child)), platform::Life::Ended);
  EXPECT_NE(platform::lifeOf(std::to_string(getpid())), platform::Life::Ended);
  EXPECT_EQ(platform::lifeOf(""), platform::Life::Unknown);
}

/// No lock of the system tells of somebody who sees the folder from elsewhere.
TEST_F(Files, AreNotReplacedWhileAnotherMachineWrites) {
  // Plants a sign as its owner would have left it and asks for the turn in a thread, so that
  // several requests can wait side by side. The pair tells whether the turn was given and whether
  // a sign lay there at that time.
  const auto turnAgainst = [&](const std::string& owner, std::chrono::minutes age) {
    const std::string place = folder + "/" + owner + std::to_string(age.count());
    const std::string sign = place + "/.vantry.writing";
    fs::create_directory(place);
    std::ofstream(sign) << owner;
    fs::last_write_time(sign, fs::file_time_type::clock::now() - age);
    return std::async(std::launch::async, [place, sign] {
      const platform::WritersTurn turn(place + "/board");
      return std::pair(bool(turn), fs::exists(sign));
    });
  };
  const std::string alive = platform::processMark();
  std::string dead = alive;
  dead.back() = dead.back() == '0' ? '1' : '0';  // the number has gone to another process
  auto works = turnAgainst("elsewhere-1-1", std::chrono::minutes(0));
  auto hasGone = turnAgainst("elsewhere-1-1", std::chrono::minutes(10));
  auto isUnsigned = turnAgainst("", std::chrono::minutes(0));  // killed before it could
  EXPECT_EQ(turnAgainst(dead, std::chrono::minutes(0)).get(), std::pair(true, true));
  EXPECT_EQ(hasGone.wait_for(std::chrono::seconds(5)), std::future_status::ready);
  // A fresh sign from elsewhere holds the turn back until the request gives up; one of 10 minutes,
  // an empty one and that of an ended process here do not.
  EXPECT_EQ(works.get(), std::pair(false, true));
  EXPECT_EQ(hasGone.get(), std::pair(true, true));
  EXPECT_EQ(isUnsigned.get(), std::pair(true, true));
  // The name is the owner with the age put behind it, elsewhere-1-1 and 10. The finished turn has
  // removed its sign.
  EXPECT_EQ(entries("/elsewhere-1-110"), 0u);
  EXPECT_EQ(entries("/" + dead + "0"), 0u);
}

TEST_F(Files, AreReplacedWhereOnlyItsOwnerCanRemoveAnOldSign) {
  const std::string sign = folder + "/.vantry.writing";
  std::ofstream(sign) << "elsewhere-1-1";
  fs::last_write_time(sign, fs::file_time_type::clock::now() - std::chrono::minutes(10));
  chmod(platform::privateFolder().c_str(), 0755);
  // The sticky bit keeps a user who owns neither folder nor file from removing the old sign, so
  // the colleague has to get his turn without deleting it.
  chmod(folder.c_str(), 01777);
  const pid_t colleague = fork();
  if (colleague == 0) {
    const bool isOther = geteuid() != 0 || seteuid(65534) == 0;
    _exit(isOther && platform::WritersTurn(folder + "/board") ? 0 : 1);
  }
  int status;
  waitpid(colleague, &status, 0);
  EXPECT_EQ(status, 0);
}

TEST(Folders, OfKilledProcessesAreSweptAndNothingElse) {
  const std::string here = fs::current_path();
  setenv("TMPDIR", (here + "/").c_str(), 1);  // as some desks have it
  const auto start = [](const std::string& note) {
    const pid_t child = fork();
    if (child != 0) return child;
    platform::removePrivateFolder();  // the one that it has of this process
    std::ofstream(platform::privateFolder() + "/work") << "work";
    // Written under another name and renamed, so folderIn() cannot read a half-written path.
    std::ofstream(note + ".new") << platform::privateFolder();
    fs::rename(note + ".new", note);
    for (;;) pause();
  };
  const auto folderIn = [](const std::string& note) {
    std::string folder;
    while (!platform::readFile(note, folder)) usleep(1000);
    return folder;
  };
  const pid_t killed = start("killed"), alive = start("alive");
  const std::string left = folderIn("killed"), used = folderIn("alive");
  ASSERT_EQ(fs::path(left).parent_path(), here);
  fs::create_directories("vantry-others");
  // The sweep has to remove this link together with the killed process's folder and leave what it
  // leads to; the file is looked up through vantry-link at the end.
  fs::create_directory("precious"), fs::create_directory_symlink("../precious", left + "/link");
  std::ofstream("precious/owned") << "mine";
  fs::create_directory_symlink("precious", "vantry-link");
  kill(killed, SIGKILL), waitpid(killed, nullptr, 0);

  platform::removeAbandonedFolders();
  EXPECT_FALSE(fs::exists(left));
  EXPECT_TRUE(fs::exists(used + "/work"));
  EXPECT_TRUE(fs::exists("vantry-others"));
  EXPECT_TRUE(fs::exists("vantry-link/owned"));
  kill(alive, SIGKILL), waitpid(alive, nullptr, 0);
}

TEST(Folders, AreFoundFromWhereTheLibraryLies) {
  // With the variable out of the way the place follows from the program's: a program in /opt/x/bin
  // gives /opt/x/share/vantry.
  unsetenv("VANTRY_DATA");
  EXPECT_EQ(platform::installationFolder(),
            fs::path(platform::programFolder()).parent_path().string() + "/share/vantry");
}

}  // namespace
