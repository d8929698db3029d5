/*
 * Tests who may connect: the first pattern that matches decides, an address that matches none is
 * refused, and an empty list admits everybody.
 */
#include "net/protocol/access_list.h"

#include <gtest/gtest.h>

namespace zv {
namespace {

TEST(AccessList, IsAskedInItsOrder) {
  const struct {
    std::vector<std::string> patterns;
    const char* address;
    bool mayConnect;
  } cases[] = {
      {{}, "10.0.3.4", true},
      {{"+10.0.*", "-*"}, "10.0.3.4", true},
      {{"+10.0.*", "-*"}, "192.168.0.1", false},
      {{"-10.0.0.1", "+*"}, "10.0.0.1", false},
      {{"-10.0.0.1", "+*"}, "10.0.0.11", true},
      {{"10.0.0.1"}, "10.0.0.1", false},
      {{"+10.?.*.4"}, "10.0.3.44.4", true},
      {{"+10.?.*.4"}, "10.10.3.4", false},
  };
  for (const auto& test : cases)
    EXPECT_EQ(MayConnect(test.patterns, test.address), test.mayConnect) << test.address;
}

// Others would never fit, and keep everybody out.
TEST(AccessList, KnowsWhatAddressesLookLike) {
  for (const char* text :
       {"10.0.0.7", "0.0.0.0", "255.255.255.255", "*", "10.0.*", "10*", "10.?.*.4", "192.168.1.1?"})
    EXPECT_TRUE(IsAddressPattern(text)) << text;
  // A star may stand for several parts, as in "10*", but after four parts another is too many.
  // Leading zeros and numbers above 255 are refused too.
  for (const char* text : {"", ".", "10.0.0", "10.0.0.", "10.0.0.7.", "10..0.7", "10.0.0.0.7",
                           "10.0.0.256", "10.0.0.07", "10.0.0.1000", "1.2.3.4.*", "::1", "host"})
    EXPECT_FALSE(IsAddressPattern(text)) << text;
}

TEST(AccessList, ComesBackAsItWasStored) {
  const std::vector<std::string> patterns = {"+10.0.*", "-*"};
  const std::string stored = WriteAccessList(patterns);
  EXPECT_EQ(ReadAccessList(stored), patterns);
  EXPECT_TRUE(ReadAccessList(stored.substr(1)).empty()) << "damaged: everybody may come";
}

}  // namespace
}  // namespace zv
