/*
 * Checks the process list, work deferred to the event wait, child processes, the program search
 * and the translation of error numbers. Signals, deferred jobs and volume flushes are only noted
 * when they occur. They take effect in RunDeferredWork, and a descriptor becomes readable while
 * something is pending. Children are started from a ChildSpec, talked to through pipes and then
 * polled until they end.
 */
#include "platform/files/process.h"

#include <gtest/gtest.h>
#include <poll.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <thread>

#include "platform/files/catalog.h"
#include "platform/files/volumes.h"

namespace zv {
namespace {

// A closed far end also counts as readable, since poll reports the hang-up. With 0 milliseconds
// this only looks and doesn't wait.
bool IsReadable(int file, int milliseconds) {
  pollfd wait = {file, POLLIN, 0};
  return poll(&wait, 1, milliseconds) > 0;
}

// Stops at the end of the pipe, at an error or after ten seconds of silence. It closes the
// descriptor, so callers must not use it again.
std::string ReadToEnd(int file) {
  std::string text;
  char buffer[256];
  while (IsReadable(file, 10000)) {
    const ssize_t count = read(file, buffer, sizeof buffer);
    if (count <= 0) break;
    text.append(buffer, count);
  }
  close(file);
  return text;
}

// Returns the raw wait status, which needs WEXITSTATUS. The empty poll sleeps for a millisecond
// between tries.
int WaitFor(int32_t child) {
  int status;
  while (!ChildEnded(child, &status)) poll(nullptr, 0, 1);
  return status;
}

TEST(Processes, ListHoldsThisProgramAndTheFileManager) {
  ProcessSerialNumber own, process;
  ProcessInfo info;
  GetCurrentProcess(&own);
  ASSERT_EQ(GetNextProcess(&process), 0);
  EXPECT_EQ(process, own);
  ASSERT_EQ(GetProcessInformation(own, &info), 0);
  FSRef ref;
  std::string path;
  ASSERT_EQ(FSpMakeFSRef(info.file, &ref), 0);
  EXPECT_EQ(FSRefMakePath(ref, &path), 0);
  EXPECT_TRUE(path.ends_with("/ZvClient.app/Contents/Linux/test_platform_files")) << path;
  ASSERT_EQ(GetNextProcess(&process), 0);
  ASSERT_EQ(GetProcessInformation(process, &info), 0);
  EXPECT_EQ(info.signature, kFileManagerSignature);
  EXPECT_EQ(GetNextProcess(&process), kErrNoSuchProcess);
}

// Records the order of the calls. It is global because the callbacks capture nothing.
std::string gDone;

TEST(Processes, DeferredWorkRunsAtTheWait) {
  gDone.clear();
  OnSignal(SIGUSR1, [](int) { gDone += "signal "; });
  EXPECT_FALSE(IsReadable(DeferredWorkDescriptor(), 0));
  DeferToWait([] {
    gDone += "work ";
    DeferToWait([] { gDone += "later "; });
  });
  raise(SIGUSR1);
  // The handler has not run inside raise, which is why it may append to a string.
  EXPECT_EQ(gDone, "");
  EXPECT_TRUE(IsReadable(DeferredWorkDescriptor(), 0));
  RunDeferredWork();
  EXPECT_EQ(gDone, "signal work ");
  // Work deferred during a run waits for the next one. The second call here shows that a finished
  // job isn't repeated.
  RunDeferredWork();
  RunDeferredWork();
  EXPECT_EQ(gDone, "signal work later ");
  EXPECT_FALSE(IsReadable(DeferredWorkDescriptor(), 0));

  // Without a handler the signal is ignored. Its default action would end the test program.
  OnSignal(SIGUSR1, nullptr);
  raise(SIGUSR1);
  EXPECT_FALSE(IsReadable(DeferredWorkDescriptor(), 0));
}

TEST(Processes, VolumesAreFlushedAtTheWait) {
  // The flush is completed after the call returns, through this pointer, so the record must
  // outlive the call. Its result is 1 while pending, and the 99 proves that the callback ran.
  static VolumeFlush flush = {kStartUpVolume, 0, [](VolumeFlush* done) { done->volume = 99; }};
  EXPECT_EQ(PBFlushVolAsync(&flush), 0);
  EXPECT_EQ(flush.result, 1);
  RunDeferredWork();
  EXPECT_EQ(flush.result, 0);
  EXPECT_EQ(flush.volume, 99);
}

TEST(Children, GetTheirPipesArgumentsAndPlace) {
  ChildSpec spec;
  spec.path = "/bin/sh";
  // The shell takes the argument after the script as $0. "a b;c" comes back whole only if nothing
  // splits or interprets it on the way.
  spec.arguments = {"sh", "-c", "read line; echo \"$line $0 $NAME\"; pwd; echo wrong >&2; exit 3",
                    "a b;c"};
  spec.environment = {{"NAME=value"}};
  spec.directory = "/usr/bin/..";
  spec.pipeInput = spec.pipeOutput = true;
  ChildPipes pipes;
  const int32_t child = ChildStart(spec, &pipes);
  ASSERT_GT(child, 0);
  ASSERT_EQ(write(pipes.input, "typed\n", 6), 6);
  close(pipes.input);
  EXPECT_EQ(ReadToEnd(pipes.output), "typed a b;c value\n/usr\n");
  // The error pipe is there although only input and output were asked for.
  EXPECT_EQ(ReadToEnd(pipes.errors), "wrong\n");
  EXPECT_EQ(WEXITSTATUS(WaitFor(child)), 3);
  EXPECT_EQ(WaitFor(child), 0);  // no such child any more
}

TEST(Children, ThatCannotStartSayWhy) {
  ChildSpec spec;
  ChildPipes pipes;
  spec.pipeOutput = true;
  spec.path = "/no/such/program";
  // The start itself isn't refused here: the child reports the failed exec on its error pipe and
  // exits with 1.
  int32_t child = ChildStart(spec, &pipes);
  close(pipes.output);
  EXPECT_EQ(ReadToEnd(pipes.errors),
            "Error: [/no/such/program] execv failed (No such file or directory)\n");
  EXPECT_EQ(WEXITSTATUS(WaitFor(child)), 1);

  // A program must not run elsewhere than it was told to.
  spec.path = "/bin/echo";
  spec.directory = "/no/such/folder";
  child = ChildStart(spec, &pipes);
  // echo without arguments would print a newline and exit with 0.
  EXPECT_EQ(ReadToEnd(pipes.output), "");
  close(pipes.errors);
  EXPECT_EQ(WEXITSTATUS(WaitFor(child)), 1);
}

TEST(Children, AreFoundOnTheSearchPath) {
  // The list has a missing folder and an empty entry ahead of the match, and the search must get
  // past both.
  setenv("PATH", "/no/such/folder::/usr/bin:/bin", 1);
  EXPECT_EQ(FindOnSearchPath("env"), "/usr/bin/env");
  EXPECT_EQ(FindOnSearchPath("no such program"), "");
}

TEST(OldErrors, KeepTheirNumbers) {
  EXPECT_EQ(OldErrno(ENOENT), 2);
  // Linux has 11 for EAGAIN and 111 for ECONNREFUSED; the expected values are the Mac's.
  EXPECT_EQ(OldErrno(EAGAIN), 35);
  EXPECT_EQ(OldErrno(ECONNREFUSED), 61);
}

}  // namespace
}  // namespace zv
