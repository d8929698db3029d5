/*
 * Checks that a login method that is missing lets visitors in, while one that can't be read keeps
 * them out.
 */
#include "web/pages/web_login.h"

#include "tests/lang/interp/run/test_methods.h"
#include "toolbox/core/structure_calls.h"
#include "web/server/web_process.h"
#include "web/server/web_settings.h"

namespace zv {
namespace {

using WebLoginTest = MethodsTest;

// The database may have a method that refuses them.
TEST_F(WebLoginTest, LetsNobodyInWhileItsMethodsCantBeRead) {
  gWebSettings = {};
  const Structure before = gStructure;
  gStructure.GetResource = [](ResType, int16_t) -> Handle { return nullptr; };
  EXPECT_TRUE(WebAuthenticate());
  // The first answer is remembered here and would otherwise be given again.
  gWebProcess->isAccepted.reset();
  gStructure.ReadingError = []() -> OSErr { return -10605; };
  EXPECT_FALSE(WebAuthenticate());
  gStructure = before;
}

}  // namespace
}  // namespace zv
