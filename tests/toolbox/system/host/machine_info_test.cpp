/*
 * Checks the names that GetSystemInfoString gives for the system and the machine.
 */
#include "toolbox/system/host/machine_info.h"

#include <gtest/gtest.h>

namespace zv {
namespace {

TEST(MachineInfoTest, NamesTheSystem) {
  PStr<255> text = "old";
  ASSERT_TRUE(GetSystemInfoString(kSystemName, text));
  EXPECT_EQ(text, "Linux");
  EXPECT_TRUE(GetSystemInfoString(kNetworkNodeName, text));
  EXPECT_FALSE(text.IsEmpty());
  EXPECT_TRUE(GetSystemInfoString(kComputerName, text));
  EXPECT_FALSE(GetSystemInfoString(6, text));
  // An unknown selector also empties the text, which held the computer name.
  EXPECT_TRUE(text.IsEmpty());
}

}  // namespace
}  // namespace zv
