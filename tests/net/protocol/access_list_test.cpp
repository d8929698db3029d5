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

TEST(AccessList, ComesBackAsItWasStored) {
  const std::vector<std::string> patterns = {"+10.0.*", "-*"};
  const std::string stored = WriteAccessList(patterns);
  EXPECT_EQ(ReadAccessList(stored), patterns);
  EXPECT_TRUE(ReadAccessList(stored.substr(1)).empty()) << "damaged: everybody may come";
}

}  // namespace
}  // namespace zv
