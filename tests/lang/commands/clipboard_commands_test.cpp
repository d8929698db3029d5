/*
 * Starts the user interface of the tests, runs clipboard commands as method lines, and checks the
 * sizes, contents and OK that they leave in variables.
 */
#include "platform/ui/ui_test.h"
#include "tests/lang/commands/commands_fixture.h"

namespace zv {
namespace {

class ClipboardCommandsTest : public CommandsFixture {
 protected:
  ClipboardCommandsTest() { UiTestStart(); }
};

TEST_F(ClipboardCommandsTest, MoveTextsAndBytes) {
  Run("Text to clipboard(\"abc\")\nsize:=Clipboard size(\"TEXT\")\ntext:=Text from clipboard\n"
      "Get from clipboard(\"TEXT\";bytes)\nAdd to clipboard(\"MINE\";bytes)\n"
      "mine:=Clipboard size(\"MINE\")");
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_EQ(Number("size"), 3);
  EXPECT_EQ(Text("text"), "abc");
  EXPECT_EQ(Number("mine"), 3);
  EXPECT_EQ(Number("OK"), 1);
  // The same type again takes the place of everything.
  Run("Add to clipboard(\"MINE\";bytes)\nsize:=Clipboard size(\"TEXT\")");
  // A type that is not there has a negative size, which tells that TEXT went together with the old
  // MINE.
  EXPECT_LT(Number("size"), 0);
}

TEST_F(ClipboardCommandsTest, SayWhatIsMissing) {
  Run("Get from clipboard(\"NONE\";bytes)");
  EXPECT_EQ(Number("OK"), 0);
  EXPECT_EQ(Variable("bytes").type, kZvBlob);
  // Three characters 20000 times make 60,000, and OK still has to be 1.
  Run("Text to clipboard(\"abc\"*20000)\ntext:=Text from clipboard");
  EXPECT_EQ(Number("OK"), 1);
  ExpectNumbers({{"Clipboard size(\"abc\")", 0}});
  Run("Picture from clipboard(picture)");
  EXPECT_EQ(Number("OK"), 0);
}

}  // namespace
}  // namespace zv
