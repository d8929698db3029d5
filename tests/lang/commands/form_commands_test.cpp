/*
 * Runs commands as the method of the object "entry" and checks what they leave in the form's host,
 * in method variables or in the flag that passes an event on. RunInForm supplies form, object and
 * event, while Run goes without the form.
 */
#include "tests/lang/commands/form_commands_fixture.h"

namespace zv {
namespace {

class FormCommandsTest : public FormCommandsFixture {
 protected:
  void SetUp() override { ASSERT_TRUE(Load()); }
};

TEST_F(FormCommandsTest, EndTheEntry) {
  RunInForm("Accept");
  EXPECT_EQ(context->host.end, true);
  RunInForm("Cancel");
  EXPECT_EQ(context->host.end, false);
  Run("Accept");  // for no form
  // The false is still the one that Cancel left.
  EXPECT_EQ(context->host.end, false);
}

TEST_F(FormCommandsTest, ReplaceTheTypedCharacter) {
  context->host.typedKey = 'a';
  RunInForm("was:=Keystroke\nSet keystroke(Upper case(was))");
  EXPECT_EQ(Text("was"), "a");
  EXPECT_EQ(context->host.typedKey, 'A');
  RunInForm("Set keystroke(\"\")");
  EXPECT_EQ(context->host.typedKey, 0);
}

TEST_F(FormCommandsTest, TellWhatHappens) {
  FormEventPassesOn() = true;
  RunInForm("a:=Form event\nb:=In validation event\nc:=In during event\nFilter event", 3);
  EXPECT_EQ(Number("a"), 3);
  EXPECT_TRUE(Variable("b").boolean);
  EXPECT_FALSE(Variable("c").boolean);
  EXPECT_FALSE(FormEventPassesOn());
}

TEST_F(FormCommandsTest, PointAtWhatTheObjectShows) {
  AddMethod("Called", "c:=Is nil pointer(Pointer to current object)");
  // The assignment goes through the pointer into the variable entry. The method Called, run from
  // the object's method, gets nil from the same command.
  RunInForm("p:=Pointer to current object\np->:=7\nCalled");
  EXPECT_EQ(Number("entry"), 7);
  EXPECT_TRUE(Variable("c").boolean);
}

}  // namespace
}  // namespace zv
