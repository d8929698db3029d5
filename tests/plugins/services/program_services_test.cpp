/*
 * Asks for the services that concern the program around a plug-in: files and data kept on the
 * server, users, memory, compression, hooks for long work and digests of files. Each test fills a
 * HostCallBlock, whose numbered members mean something different for each selector, and checks the
 * returned copy. Addresses passed in the members point to locals of the test, which must live
 * until the call is over.
 */
#include "lang/interp/scheduler/scheduler.h"
#include "lang/interp/scheduler/semaphores.h"
#include "platform/base/bytes.h"
#include "shell/work_hook.h"
#include "tests/lang/commands/test_documents.h"
#include "tests/plugins/services/services_fixture.h"
#include "users/access/user_tables.h"

namespace zv {
namespace {

using ProgramServices = ServicesTest;

TEST_F(ProgramServices, KeepFilesAndDataOnTheServer) {
  // The 9 counts the zero in the middle. Without it the string would end after "some", and the
  // test couldn't show that lengths are kept rather than guessed from a zero.
  const std::string bytes("some\0data", 9);
  HostCallBlock file = Named("Settings.txt");
  // These two numbers identify the file together with its name: with 9 in long4 the same name
  // finds nothing.
  file.long3 = 7;
  file.long4 = 8;
  EXPECT_EQ(Ask(kZvServerFileExists, file).long1, 0);
  HostCallBlock writing = file;
  writing.handle = reinterpret_cast<intptr_t>(bytes.data());
  writing.long2 = std::ssize(bytes);
  EXPECT_EQ(Ask(kZvWriteServerFile, writing).error, 0);
  EXPECT_EQ(Ask(kZvServerFileExists, file).long1, 1);
  EXPECT_EQ(TakeBytes(Ask(kZvReadServerFile, file).handle), bytes);
  file.long4 = 9;
  EXPECT_NE(Ask(kZvReadServerFile, file).error, 0);

  writing.long1 = 3;
  EXPECT_EQ(Ask(kZvWriteServerData, writing).error, 0);
  EXPECT_EQ(TakeBytes(Ask(kZvReadServerData, writing).handle), bytes);
}

TEST_F(ProgramServices, TellAboutUsersAndTheProgram) {
  ASSERT_TRUE(ReloadPasswordTable());
  const HostCallBlock users = Ask(kZvUserNames);
  // The names come in slots of 32 bytes, one for each of the entries counted in long1 and long2.
  EXPECT_EQ(TakeBytes(users.handle).size(), size_t(32 * (users.long1 + users.long2)));
  EXPECT_GE(users.long1, 1);
  EXPECT_EQ(Ask(kZvValueSize, {.long5 = "real"_4}).shortArg3, 8);
  EXPECT_EQ(Ask(kZvValueSize, {.long5 = "pass"_4}).error, -9941);

  constexpr intptr_t kWantsMessages = 1 << 28;
  EXPECT_TRUE(Ask(kZvHostInformation).long1 & kWantsMessages);
  // Noting an interest of 0 withdraws it, and bit 28 of the host's information has to follow.
  Ask(kZvNoteInterest, {.long1 = 0});
  EXPECT_FALSE(Ask(kZvHostInformation).long1 & kWantsMessages);
}

TEST_F(ProgramServices, WorkOnMemory) {
  const HostCallBlock made = Ask(kZvHandleWork, {.long1 = 1, .long2 = 5});
  // The code picks the work: 1 makes a handle, 2 disposes of it, 3 sets its size, 4 asks for the
  // size and 5 for the address of its bytes.
  const auto work = [&](intptr_t code, intptr_t value = 0) {
    return Ask(kZvHandleWork, {.handle = made.handle, .long1 = code, .long2 = value});
  };
  EXPECT_EQ(work(3, 12).error, 0);
  EXPECT_EQ(work(4).long2, 12);
  EXPECT_EQ(work(5).long3, reinterpret_cast<intptr_t>(*reinterpret_cast<Handle>(made.handle)));
  work(2);
  // Asking for the size of a disposed handle leaves long2 as it was passed, hence the 77.
  EXPECT_EQ(work(4, 77).long2, 77);  // it is gone

  const std::string text(2000, 'a');
  for (const intptr_t method : {1, 2}) {
    std::string packed(3000, 0), back(2000, 0);
    // With flag1 set the call packs, without it the same selector unpacks. Long5 returns the
    // length produced, and when unpacking long4 gives the room at the target.
    HostCallBlock call{.flag1 = 1,
                       .handle = method,
                       .long1 = reinterpret_cast<intptr_t>(text.data()),
                       .long2 = 2000,
                       .long3 = reinterpret_cast<intptr_t>(packed.data())};
    const HostCallBlock done = Ask(kZvCompress, call);
    ASSERT_GT(done.long5, 0);
    ASSERT_LT(done.long5, 1000);
    call = {.handle = method,
            .long1 = reinterpret_cast<intptr_t>(packed.data()),
            .long2 = done.long5,
            .long3 = reinterpret_cast<intptr_t>(back.data()),
            .long4 = 2000};
    EXPECT_EQ(Ask(kZvCompress, call).long5, 2000);
    EXPECT_EQ(back, text);
  }
}

TEST_F(ProgramServices, TakeHooksForLongWork) {
  const ZvProgressHook hook = [](ZvEvent* event, void**, const uint8_t* title, int32_t* value,
                                 int32_t*, intptr_t* own) {
    *own += *value + title[0];
    if (*own > 10) event->what = 0;
  };
  HostCallBlock call{.long1 = kZvHookOfProgress, .long2 = reinterpret_cast<intptr_t>(hook)};
  EXPECT_EQ(Ask(kZvSetWorkHook, call).error, 0);
  ASSERT_TRUE(gProgressHook.Call);
  HookedWork work{.title = "x", .value = 7};
  // The title begins with its length, 1, so each call adds 7 + 1. The sum is 8 after the first
  // call and the work goes on; after the second it is 16, above 10, and the hook clears the event.
  // This works only if the hook's own value is kept between calls.
  for (const uint16_t left : {kZvWorkGoesOn, ZvWorkEvent()}) {
    EventRecord event{.what = kZvWorkGoesOn};
    gProgressHook.Call(work, event);
    EXPECT_EQ(event.what, left);
  }
  // While a hook is running it can't be replaced, even by itself. Afterwards an address of 0
  // removes it.
  gProgressHook.running = 1;
  EXPECT_EQ(Ask(kZvSetWorkHook, call).error, -3);
  gProgressHook.running = 0;
  call.long2 = 0;
  EXPECT_EQ(Ask(kZvSetWorkHook, call).error, 0);
  EXPECT_FALSE(gProgressHook.Call);
  EXPECT_EQ(Ask(kZvSetWorkHook, {.long1 = 3}).error, -2);
}

TEST_F(ProgramServices, DigestFiles) {
  WriteTestFile("data", std::string(40000, 'x'));
  const std::string path = ColonPathOf("data");
  const HostCallBlock digest =
      Ask(kZvFileDigest, {.long1 = reinterpret_cast<intptr_t>(path.c_str())});
  EXPECT_EQ(digest.error, 0);
  // The digest comes back as hexadecimal text with a closing zero. A file that doesn't exist gives
  // -43, the Mac error for a file not found.
  EXPECT_STREQ(reinterpret_cast<const char*>(digest.text), "33766cd480de06a6b2e053eb8f67583e");
  const std::string missing = path + "x";
  EXPECT_EQ(Ask(kZvFileDigest, {.long1 = reinterpret_cast<intptr_t>(missing.c_str())}).error, -43);
}

}  // namespace
}  // namespace zv
