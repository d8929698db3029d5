// What one designer has open, another one can't rename under him.
#include <gtest/gtest.h>

#include "tests/app/client_process.h"
#include "tests/app/sample_server.h"

namespace zv {
namespace {

constexpr char kMethods[] = R"(
  wait "Companies: 120 of 120"
  menu 1702 1
  wait "Explorer"
  click obj "explo_pages" "Methods"
)";
// The question whether calls follow, and the alert if there is one.
constexpr char kRename[] = R"(
  click obj "explo_lh_list" "ProductIsFree"
  key f2
  idle 5
  key cmd+a
  type "IsFree"
  key return
  idle 20
  key return
  idle 30
  png renamed.png
)";

TEST(TwoDesigners, AMethodIsRenamedWhenNobodyElseEditsIt) {
  SampleServer server;
  const std::string open =
      std::string(kMethods) +
      "click obj \"explo_lh_list\" \"ProductIsFree\" x2\nwait \"Method: ProductIsFree\"\n";
  ExpectCleanRun(RunClientWithPause(server, open + "pause\nkey cmd+q\n", [&](pid_t) {
    ExpectCleanRun(server, std::string(kMethods) + kRename + "key return\nidle 5\nkey cmd+q\n");
  }));
  server.Stop();
  EXPECT_NE(server.Dump().find("method \"ProductIsFree\""), std::string::npos);
  server.Restart();
  ExpectCleanRun(server, std::string(kMethods) + kRename + "key cmd+q\n");
  server.Stop();
  EXPECT_NE(server.Dump().find("method \"IsFree\""), std::string::npos);
  const std::string form = server.DumpForm("Products");
  EXPECT_NE(form.find("IsFree"), std::string::npos) << form;
  EXPECT_EQ(form.find("ProductIsFree"), std::string::npos) << form;
}

}  // namespace
}  // namespace zv
