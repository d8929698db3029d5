/*
 * Messages about changed resources are kept for the process that registered a listener and are
 * delivered when that process asks for them. The tests play several processes by setting gRunning,
 * which the replaced gProcesses.Current returns. The listeners write to gHeard who heard what, and
 * in which process.
 */
#include "toolbox/containers/resource_listeners.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/base/types.h"

namespace zv {
namespace {

ProcessNumber gRunning;
std::string gHeard;

void Hear(const char* who, uint32_t type, int16_t id, int16_t change) {
  gHeard += who + std::to_string(gRunning) + (type == "MENU"_4 ? " menu " : " form ") +
            std::to_string(id) + "/" + std::to_string(change) + "; ";
}
void Explorer(uint32_t type, int16_t id, int16_t change) { Hear("explorer", type, id, change); }
void Editor(uint32_t type, int16_t id, int16_t change) { Hear("editor", type, id, change); }
// Takes away the values of the process while its messages are being delivered.
void EndProcess(uint32_t, int16_t, int16_t) { DestroyProcessValues(gRunning); }

class ResourceListenersTest : public testing::Test {
 protected:
  void SetUp() override {
    gHeard.clear();
    gRunning = 1;
    gProcesses.Current = [] { return gRunning; };
  }
  // The values belong to process numbers, not to the fixture, so they would reach the next test.
  void TearDown() override {
    for (ProcessNumber process : {1, 2, 3}) DestroyProcessValues(process);
    gProcesses = Processes();
  }

  // Leaves the process running, so a notification that follows comes from it.
  static void Register(ProcessNumber process, uint32_t type, ResourceListener listener) {
    gRunning = process;
    RegisterResourceListener(type, listener);
  }
  // What the process hears when it next waits for events.
  static std::string HeardBy(ProcessNumber process) {
    gRunning = process;
    gHeard.clear();
    DeliverResourceMessages();
    return gHeard;
  }
};

TEST_F(ResourceListenersTest, EachProcessHearsItsOwnMessagesWhenItWaits) {
  Register(1, "MENU"_4, Explorer);
  Register(3, "MENU"_4, Editor);
  Register(3, "FORM"_4, Editor);
  // A process without listeners sends, and nobody hears anything before its own turn. No one
  // listens for PICT.
  gRunning = 2;
  NotifyResourceListeners("MENU"_4, 128, kResourceWritten);
  NotifyResourceListeners("FORM"_4, 5, kResourceRemoved);
  NotifyResourceListeners("PICT"_4, 6, kResourceAdded);
  EXPECT_EQ(gHeard, "");
  EXPECT_EQ(HeardBy(1), "explorer1 menu 128/1; ");
  EXPECT_EQ(HeardBy(2), "");
  EXPECT_EQ(HeardBy(3), "editor3 menu 128/1; editor3 form 5/3; ");
  // Delivery has emptied the queue.
  EXPECT_EQ(HeardBy(3), "");
}

TEST_F(ResourceListenersTest, TheLastProcessToRegisterAListenerOwnsIt) {
  Register(1, "MENU"_4, Explorer);
  Register(2, "MENU"_4, Explorer);
  // The second registration has moved Explorer from process 1 to 2.
  NotifyResourceListeners("MENU"_4, 1, kResourceWritten);
  EXPECT_EQ(HeardBy(1), "");
  EXPECT_EQ(HeardBy(2), "explorer2 menu 1/1; ");
  UnregisterResourceListener("MENU"_4, Explorer);
  // Once more than registered, which changes nothing.
  UnregisterResourceListener("MENU"_4, Explorer);
  NotifyResourceListeners("MENU"_4, 1, kResourceWritten);
  EXPECT_EQ(HeardBy(2), "");
}

TEST_F(ResourceListenersTest, AProcessMayEndWhileItListens) {
  Register(1, "MENU"_4, Explorer);
  Register(1, "MENU"_4, EndProcess);
  NotifyResourceListeners("MENU"_4, 1, kResourceWritten);
  EXPECT_EQ(HeardBy(1), "") << "its other messages went with it";
  // The registrations ended with the process as well, so a new message finds no listener.
  NotifyResourceListeners("MENU"_4, 2, kResourceWritten);
  EXPECT_EQ(HeardBy(1), "");
}

}  // namespace
}  // namespace zv
