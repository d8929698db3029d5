#include "lang/commands/commands.h"

#include "lang/interp/run/dispatcher.h"
#include "tests/lang/interp/run/test_methods.h"

namespace zv {
namespace {

class CommandsTest : public MethodsTest {
 protected:
  CommandsTest() { InstallCommands(); }
};

// What can be typed can be run, and the other way round.
TEST_F(CommandsTest, HaveARoutineAndANameEach) {
  for (int16_t i = 1; i <= kLastCommand; ++i) {
    const std::string_view name = CommandName(i);
    EXPECT_EQ(IsCommandRegistered(i), !name.empty()) << i << " " << name;
    EXPECT_EQ(FindCommandByName(name), name.empty() ? 0 : i) << name;
  }
}

TEST_F(CommandsTest, MeasureTexts) {
  Run("a:=Length(\"Hello\"*3)\nb:=Length(\"\")");
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_EQ(Number("a"), 15);
  EXPECT_EQ(Number("b"), 0);
}

}  // namespace
}  // namespace zv
