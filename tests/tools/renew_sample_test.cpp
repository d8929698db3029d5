/*
 * Runs two command-line tools as child processes and checks what they do with a copy of a sample
 * database in the home folder of the tests. The copy is the shared state: the tests write it and
 * the files beside it, "-wal", ".lock" and ".port", and the outcome depends on them. Steps within
 * a test build on one another, so their order matters.
 */
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>

#include "tests/net/tcp/scripted_server.h"
#include "tests/support/test_files.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

class RenewSample : public testing::Test {
 protected:
  // Expects success even where the tool leaves the copy alone, so callers tell the cases apart by
  // the text that comes back.
  std::string CopyAfter(std::string_view newSample) const {
    Write(fNew, newSample);
    const std::string command =
        "'" + TestSourceFolder() + "/tools/renew_sample' " + fNew + " " + fCopy;
    EXPECT_EQ(std::system((command + " 2>/dev/null").c_str()), 0);
    return ReadTestFile(fCopy);
  }
  static void Write(const std::string& path, std::string_view text) { std::ofstream(path) << text; }

  const std::string fNew = TestHomeFolder() + "/new.zvdb", fCopy = TestHomeFolder() + "/copy.zvdb";
};

TEST_F(RenewSample, NeverTakesTheRecordsOfAUser) {
  EXPECT_EQ(CopyAfter("first"), "first");
  EXPECT_EQ(CopyAfter("second"), "second") << "nobody has worked on it";
  Write(fCopy + "-wal", "a record that the database takes over later");
  EXPECT_EQ(CopyAfter("third"), "second");
  // With the log empty again, only the changed text of the copy can keep "third" out.
  Write(fCopy + "-wal", "");
  Write(fCopy, "work");
  EXPECT_EQ(CopyAfter("third"), "work");
}

// Runs tools/serve_sample with a server that is a script. Answers what the user reads.
std::string Serve(std::string_view server) {
  const std::string home = TestHomeFolder(), program = home + "/server", output = home + "/output";
  // The script finds its port in the third argument and reports the one it took on descriptor 3.
  std::ofstream(program) << "#!/bin/sh\nport=$3\n" << server;
  EXPECT_EQ(chmod(program.c_str(), 0700), 0);
  const std::string command = "'" + TestSourceFolder() + "/tools/serve_sample' " + program + " " +
                              home + "/copy.zvdb >" + output + " 2>&1";
  const bool isServed = std::system(command.c_str()) == 0;
  return (isServed ? "served at " : "") + ReadTestFile(output);
}

TEST_F(RenewSample, ServesItAtAPortOfItsOwn) {
  const char* const kWorks = "[ $port = 0 ] && port=4711\necho $port >&3\nsleep 3\n";
  EXPECT_EQ(Serve(kWorks), "served at 4711\n");
  EXPECT_EQ(Serve(kWorks), "served at 4711\n") << "and keeps it";
  // This server fails at any port but 0, so the remembered 4711 has to be given up before 4712 can
  // come back.
  EXPECT_EQ(Serve("[ $port = 0 ] || exit 1\necho 4712 >&3\nsleep 3\n"), "served at 4712\n")
      << "another program has taken it";
  const std::string refusal = Serve("echo The file is damaged.\nexit 1\n");
  EXPECT_NE(refusal.find("The file is damaged.\n"), std::string::npos) << refusal;
  EXPECT_NE(refusal.find("rm " + fCopy), std::string::npos) << refusal;

  EXPECT_EQ(CopyAfter("in use"), "in use");
  const int lock = open((fCopy + ".lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
  ASSERT_EQ(flock(lock, LOCK_EX), 0);
  // The script passed below only fails, so "served at" can come only from this server, found
  // through the port file while the lock is held.
  const ScriptedServer running;
  Write(fCopy + ".port", std::to_string(running.Port()));
  EXPECT_EQ(Serve("exit 1\n"), "served at " + std::to_string(running.Port()) + "\n");
  EXPECT_EQ(CopyAfter("newer"), "in use");
  close(lock);
}

}  // namespace
}  // namespace zv
