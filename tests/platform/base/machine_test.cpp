/*
 * Checks the fixed version numbers that Gestalt reports, and host values only by a plausible
 * range, since they differ between machines.
 */
#include "platform/base/machine.h"

#include <gtest/gtest.h>

namespace zv {
namespace {

TEST(Machine, SystemCallsItself10_4_11) {
  int32_t version = 0;
  for (OSType part : {"sys1"_4, "sys2"_4, "sys3"_4}) {
    int32_t number = 0;
    EXPECT_EQ(Gestalt(part, &number), 0);
    // 10, 4 and 11 give 10, then 1004, then 100411.
    version = version * 100 + number;
  }
  EXPECT_EQ(version, 100411);
}

TEST(Machine, UnknownSelectorsGetAnswersFromTheirOwners) {
  int32_t answer = 77;
  EXPECT_EQ(Gestalt("\xFFzz "_4, &answer), kUnknownSelector);
  // A failed call leaves the answer as it was.
  EXPECT_EQ(answer, 77);
}

TEST(Machine, KnowsItself) {
  EXPECT_GT(HostPhysicalMemory(), HostFreeMemory() / 2);
  EXPECT_GT(HostWiredMemory(), 0);
  EXPECT_GT(HostFreeMemory(), 0);
  EXPECT_FALSE(MachineName().empty());
  EXPECT_NE(LoginName(), nullptr);
}

}  // namespace
}  // namespace zv
