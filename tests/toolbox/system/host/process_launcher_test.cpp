/*
 * Starts real child processes with VProcessLauncher and talks to them through their pipes. A test
 * sets program, arguments, folder and environment, launches, writes and reads, and may then wait
 * for the end. Reading gives 0 while nothing is there yet and a negative number at the end, which
 * ReadAll relies on.
 */
#include "toolbox/system/host/process_launcher.h"

#include <signal.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <string>

#include "platform/files/process.h"
#include "tests/toolbox/system/files/files_fixture.h"
#include "toolbox/core/array_kinds.h"
#include "toolbox/core/processes.h"

namespace zv {
namespace {

class ProcessLauncherTest : public FilesTest {
 protected:
  void SetUp() override {
    FilesTest::SetUp();
    // The working folder belongs to the whole process. Programs written by a test lie in it, while
    // PATH names only the system's folders.
    ASSERT_EQ(chdir(fDisk.c_str()), 0);
    setenv("PATH", "/usr/bin:/bin", 1);
    OnSignal(SIGPIPE, nullptr);  // as the program does at its start
  }

  void WriteProgram(const char* name, const std::string& script) const {
    Write(name, "#!/bin/sh\n" + script + "\n");
    chmod((fDisk + "/" + name).c_str(), 0700);
  }
  static void SetScript(VProcessLauncher& launcher, const char* script) {
    // The first argument is the program's own name, as usual for argv, so "sh" appears twice.
    launcher.SetProgramPath("sh");
    for (const char* argument : {"sh", "-c", script}) launcher.AddArgument(argument);
  }

  using Reading = int32_t (VProcessLauncher::*)(void*, int32_t);
  // Keeps asking until the pipe ends, so it returns only once the child has closed its side. The
  // member pointer chooses between output and errors.
  static std::string ReadAll(VProcessLauncher& launcher,
                             Reading read = &VProcessLauncher::ReadFromChild) {
    std::string all;
    char bytes[1023];
    int32_t count;
    while ((count = (launcher.*read)(bytes, sizeof bytes)) >= 0) all.append(bytes, count);
    return all;
  }
  static std::string OutputOf(const char* program) {
    VProcessLauncher launcher;
    launcher.SetProgramPath(program);
    EXPECT_EQ(launcher.Launch(), 0);
    return ReadAll(launcher);
  }
};

TEST_F(ProcessLauncherTest, FindsInstalledProgramsFirst) {
  WriteProgram("whoami", "echo planted");
  WriteProgram("ours", "echo ours");
  // The installed program wins over the one in the working folder, which has to be named with
  // "./". That folder is still searched last, so "ours" is found.
  EXPECT_NE(OutputOf("whoami"), "planted\n");
  EXPECT_EQ(OutputOf("./whoami"), "planted\n");
  EXPECT_EQ(OutputOf("ours"), "ours\n");
  WriteProgram("caf\xC3\xA9", "echo accent");
  // The launcher takes names in the Mac set, where 8E is é; on disk the name is in UTF-8.
  EXPECT_EQ(OutputOf("caf\x8E"), "accent\n");
}

TEST_F(ProcessLauncherTest, TalksToAChildThatWritesALotToBothPipes) {
  VProcessLauncher launcher;
  SetScript(launcher, "tee /dev/stderr; exit 3");
  ASSERT_EQ(launcher.Launch(), 0);
  std::string text;
  // Far more than a pipe holds. tee sends everything back twice, so writing can finish only if
  // both pipes are emptied meanwhile.
  for (int i = 0; text.size() < 3'000'000; ++i) text += std::to_string(i) + ' ';
  EXPECT_EQ(launcher.WriteToChild(text.data(), static_cast<int32_t>(text.size())),
            std::ssize(text));
  // tee ends when its input ends; without this ReadAll would wait forever.
  launcher.CloseChildInput();
  EXPECT_EQ(launcher.WriteToChild("x", 1), -1);
  EXPECT_EQ(ReadAll(launcher), text);
  EXPECT_EQ(ReadAll(launcher, &VProcessLauncher::ReadErrorsFromChild), text);
  // The script's exit code 3 is reported as -1; a child that ends with 0 gives 0.
  EXPECT_EQ(launcher.Wait(), -1);
  EXPECT_EQ(launcher.ReadFromChild(text.data(), 1), -1);
}

TEST_F(ProcessLauncherTest, ReadsFromAChildThatNeverStopsWriting) {
  VProcessLauncher launcher;
  SetScript(launcher, "yes");
  ASSERT_EQ(launcher.Launch(), 0);
  char bytes[1024];
  for (int reads = 0; reads < 10'000;) {
    const int32_t count = launcher.ReadFromChild(bytes, sizeof bytes);
    ASSERT_GE(count, 0);
    if (count > 0) ++reads;  // a busy machine may take its time
  }
  // yes doesn't end by itself.
  launcher.KillChild();
}

TEST_F(ProcessLauncherTest, StopsWritingWhenTheChildTakesNoMore) {
  VProcessLauncher launcher;
  SetScript(launcher, "head -c 4");
  ASSERT_EQ(launcher.Launch(), 0);
  const std::string text(1'000'000, 'x');
  // head leaves after 4 bytes and the rest doesn't fit into the pipe, so the call must come back
  // with a smaller count.
  EXPECT_LT(launcher.WriteToChild(text.data(), 1'000'000), 1'000'000);
  EXPECT_EQ(ReadAll(launcher), "xxxx");
  EXPECT_EQ(launcher.Wait(), 0);
}

TEST_F(ProcessLauncherTest, SetsFolderAndEnvironment) {
  std::filesystem::create_directory(fDisk + "/Sub \xC3\xA9");
  setenv("OURS", "here", 1);
  VArrayString names, values;
  // The entry without a name can't be a variable and has to be skipped along with its value
  // "none".
  for (const char* name : {"A", "", "B"}) names.AppendString(VStr<31>(name));
  for (const char* value : {"caf\x8E", "none", ""}) values.AppendString(VStr<31>(value));
  const auto run = [&](const VArrayString* some) {
    VProcessLauncher launcher;
    // ${B-unset} tells an empty B from a missing one.
    SetScript(launcher, "pwd; echo \"$A,$OURS,${B-unset}\"");
    launcher.SetDirectory(Path("Sub \xC3\xA9:"));
    launcher.SetEnvironment(&names, &values);
    // The second call replaces the first; null goes back to the inherited environment, where OURS
    // is "here".
    launcher.SetEnvironment(&names, some);
    EXPECT_EQ(launcher.Launch(), 0);
    return ReadAll(launcher);
  };
  const std::string folder = fDisk + "/Sub \xC3\xA9\n";
  // The lists take the place of the inherited environment, so OURS is empty here.
  EXPECT_EQ(run(&values), folder + "caf\xE9,,\n");  // in the Windows set, as web forms send it
  EXPECT_EQ(run(nullptr), folder + ",here,unset\n");
}

TEST_F(ProcessLauncherTest, ReportsWhatCantBeStarted) {
  for (const bool inMissingFolder : {false, true}) {
    VProcessLauncher launcher;
    launcher.SetProgramPath(inMissingFolder ? "ls" : "/no/such/program");
    if (inMissingFolder) launcher.SetDirectory(Path("Missing:Folder:"));
    // Launch itself succeeds. What went wrong arrives as text on the error pipe, and Wait gives
    // -1.
    ASSERT_EQ(launcher.Launch(), 0);
    const std::string errors = ReadAll(launcher, &VProcessLauncher::ReadErrorsFromChild);
    EXPECT_TRUE(errors.starts_with("Error: [")) << errors;
    EXPECT_EQ(ReadAll(launcher), "");
    EXPECT_EQ(launcher.Wait(), -1);
  }
}

TEST_F(ProcessLauncherTest, LetsGoOfAChildWhenItsProcessEnds) {
  VProcessLauncher launcher;
  // Opening a named pipe waits for the other side, so the test needs no polling: Read blocks until
  // the script writes to it.
  ASSERT_EQ(mkfifo((fDisk + "/end").c_str(), 0600), 0);
  SetScript(launcher, "cat > /dev/null; echo reached > end");
  ASSERT_EQ(launcher.Launch(), 0);
  ReleaseProcessClaims(gProcesses.Current());
  EXPECT_EQ(Read("end"), "reached\n");  // only when its input was closed
  // The child was let go, so its result is no longer available, although the script ran to its
  // end.
  EXPECT_EQ(launcher.Wait(), -1);
}

}  // namespace
}  // namespace zv
