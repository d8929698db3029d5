/*
 * Checks parts of the program's start: which resource file in a folder wins, that the
 * application's own resource file doesn't become the current one, and what becomes of Apple events
 * that arrive early. The tests call these functions directly, with files that they write to the
 * test's home folder.
 */
#include "app/application_init.h"

#include <gtest/gtest.h>

#include <fstream>

#include "app/apple_events.h"
#include "lang/interp/scheduler/process_host.h"
#include "net/link/connect_flow.h"
#include "platform/ui/apple_events.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_test.h"
#include "tests/toolbox/core/test_resources.h"
#include "toolbox/system/files/folder.h"

namespace zv {
namespace {

TEST(BusinessKits, TheFirstByNameGoesBeforeAllOthers) {
  ASSERT_NE(OpenProgramResources(), -1);
  // Each file holds its own name under the same type and number, so the text found tells which one
  // won. They are written out of order; "0.txt" would come first by name but has another ending,
  // and "a.zxr" differs in case.
  for (const std::string name : {"b.Zxr", "a.zxr", "c.Zxr", "0.txt"}) {
    std::string bytes;
    ASSERT_EQ(WriteResFile({.resources = {{.type = "TEXT"_4, .id = 7, .data = name}}}, bytes), 0);
    std::ofstream(TestHomeFolder() + "/" + name, std::ios::binary) << bytes;
  }
  FSRef folder;
  ASSERT_EQ(FSPathMakeRef(TestHomeFolder(), &folder), 0);
  ScanBusinessKitFiles(VFolder(folder));
  const Handle text = GetResource("TEXT"_4, 7);
  ASSERT_TRUE(text);
  EXPECT_EQ(**text, 'a');
}

TEST(HelpFile, OpensWithoutBecomingTheCurrentOne) {
  const int16_t program = OpenProgramResources();
  EXPECT_NE(OpenApplicationResourceFile(), -1);
  EXPECT_EQ(CurResFile(), program);
}

TEST(AppleEvents, TheFirstDocumentIsKeptAndAnEarlyQuitIsPassedOn) {
  UiTestStart();
  // Static, so that the lambda can set it without a capture.
  static bool quits = false;
  gProcessHost.Quit = [] { quits = true; };
  const std::string first = TestHomeFolder() + "/first", second = TestHomeFolder() + "/second";
  for (const std::string& path : {first, second}) std::ofstream{path};
  InstallAppleEventHandlers();
  PostOpenDocuments({first, second});
  PostAppleEvent(kAECoreClass, kAEPreferences);
  PostAppleEvent(kAECoreClass, kAEQuit);
  HandleWaitingAppleEvents();
  EXPECT_TRUE(std::string_view(ByteView(gStartupConnectionFile)).ends_with(":first"));
  EXPECT_TRUE(quits);
}

}  // namespace
}  // namespace zv
