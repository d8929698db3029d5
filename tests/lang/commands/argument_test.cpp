/*
 * Calls the helpers through which commands read and write their arguments, without running a
 * command. The fixture holds one argument, which Given points at a variable or array element and
 * GivenResultSlot at a parameter slot. Scripts prepare the variables, then the helpers are called,
 * and errors are taken from the pending runtime error. Since both functions return the same
 * parameters, a call replaces what the one before had set.
 */
#include "lang/interp/run/bytes_args.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "lang/values/array_value.h"
#include "tests/lang/commands/commands_fixture.h"

namespace zv {
namespace {

// One argument, as a command gets it.
class ArgumentTest : public CommandsFixture {
 protected:
  CommandParams& Given(PView variable, int32_t element = kNoElement) {
    fArgument.kind = CommandArgument::kVariable;
    fArgument.variable = {.name = variable, .element = element, .scope = kProcessScope};
    return fParams;
  }
  CommandParams& GivenResultSlot() {
    fArgument.kind = CommandArgument::kParameter;
    return fParams;
  }

  static OwnedHandle Bytes(std::string_view text) {
    return OwnedHandle(NewHandleOf(text.data(), text.size()));
  }
  // A missing handle reads as "none", to tell it from a handle without bytes.
  static std::string TextIn(Handle bytes) {
    return bytes ? std::string(*bytes, GetHandleSize(bytes)) : "none";
  }
  // Also resets the error, so that the next check doesn't see an old one.
  static int TakeError() { return std::exchange(PendingRuntimeError(), int16_t{0}); }

  MethodParameters fParameters;
  const StatementContext fStatement{.parameters = fParameters.slots};
  CommandArgument fArgument;
  OwnedValue fResult;
  // Refers to the members above, so it has to be declared after them.
  CommandParams fParams{CommandNumber{1}, fResult, &fStatement, {&fArgument, 1}};
};

TEST_F(ArgumentTest, GivesBytesToWhatMayHaveThem) {
  // "free" got its type just by assignment and may become a BLOB. "declared" is bound to text and
  // has to refuse one.
  Run("free:=\"text\"\nDeclare text(declared)\nDeclare picture array(pictures;3)");
  EXPECT_EQ(TextIn(GetArgumentBlob(Given("free"), 1)), "none");
  AssignBlobToArgument(Given("free"), 1, Bytes("ab"));
  EXPECT_EQ(TextIn(GetArgumentBlob(Given("free"), 1)), "ab");
  AssignToArgument(Given("pictures", 0), 1, Bytes("cd"), kZvPicture);
  EXPECT_EQ(TextIn(GetArgumentTargetValue(Given("pictures", 0), 1, kZvPicture)), "cd");
  EXPECT_EQ(TakeError(), 0);

  AssignBlobToArgument(Given("declared"), 1, Bytes("ab"));
  EXPECT_EQ(TakeError(), 64);
  const int32_t handles = TestLiveHandles();  // with what the first error has left to the next ones
  // A refused assignment has to release the bytes it was given, or the count of handles below
  // would grow.
  AssignBlobToArgument(Given("declared"), 1, Bytes("ab"));
  EXPECT_EQ(TakeError(), 64);
  // The array has three elements, so element 5 is out of range.
  AssignToArgument(Given("pictures", 5), 1, Bytes("cd"), kZvPicture);
  EXPECT_EQ(TakeError(), 53);
  EXPECT_EQ(TestLiveHandles(), handles);
}

TEST_F(ArgumentTest, TakesBackBytesThatWereChangedInPlace) {
  AssignBlobToArgument(GivenResultSlot(), 1, Bytes("abc"));
  // Shortens the handle from 3 bytes to 2 behind the value's back. Storing it again must bring the
  // recorded size into line.
  SetHandleSize(GetArgumentBlob(GivenResultSlot(), 1), 2);
  EXPECT_TRUE(StoreBlobInArgument(GivenResultSlot(), 1));
  EXPECT_EQ(fParameters.slots[0].bytes.size, 2);
}

TEST_F(ArgumentTest, SetsSingleValuesInTheTypeThatIsThere) {
  // The declared types decide what is kept: three characters of "abcdef", and a longint for 5. The
  // result slot has no type yet, so the same 5 becomes a real there.
  Run("Declare string(3;short)\nDeclare longint(long)\nreal:=2.9");
  SetArgumentTextHandle(Given("short"), 1, Bytes("abcdef").get());
  EXPECT_EQ(Text("short"), "abc");
  // A text holds at most 32000 characters, and the rest is cut off.
  SetVariableArgumentString(Given("new"), 1, std::string(32500, 'x'));
  EXPECT_EQ(Text("new").size(), 32000u);
  SetArgumentLongint(Given("long"), 1, 5);
  EXPECT_EQ(GetArgumentType(Given("long"), 1), kZvLongint);
  SetArgumentLongint(GivenResultSlot(), 1, 5);
  EXPECT_EQ(GetArgumentType(GivenResultSlot(), 1), kZvReal);
  // Reals are cut, not rounded, so 2.9 gives 2. A text gives no number at all, rather than 0.
  EXPECT_EQ(GetVariableArgumentLongint(Given("real"), 1), 2);
  EXPECT_EQ(GetVariableArgumentLongint(Given("short"), 1), std::nullopt);

  // Both calls return null, and the error tells them apart: an argument that wasn't given is no
  // error, one of the wrong kind is.
  EXPECT_EQ(GetCommandArgument(GivenResultSlot(), 2), nullptr);
  EXPECT_EQ(TakeError(), 0);
  EXPECT_EQ(GetCommandArgument(GivenResultSlot(), 1), nullptr);
  EXPECT_EQ(TakeError(), 30);
}

TEST_F(ArgumentTest, MakesArraysForResults) {
  Run("Declare string array(3;names;9)\nDeclare integer array(integers;1)\nintegers{1}:=4");
  // The nine old elements are gone and the element width of 3 stays, so "Anna" is stored as "Ann".
  TypedValue* names = BeginResultTextArray(Given("names"), 1);
  ASSERT_TRUE(names && AppendResultArrayElement(*names, "Anna"));
  EXPECT_EQ(TextsOf(Variable("names")), std::vector<std::string>{"Ann"});

  // An array that is numeric keeps its type but not its values, so the 4 becomes 0. The string
  // array below can't hold numbers and is replaced by a real array.
  ASSERT_TRUE(PrepareNumericArrayArgument(Given("integers"), 1, 2));
  EXPECT_EQ(Variable("integers").type, kZvIntegerArray);
  EXPECT_EQ(NumbersOf(Variable("integers")), (std::vector<int32_t>{0, 0}));
  ASSERT_TRUE(PrepareNumericArrayArgument(Given("names"), 1, 1));
  EXPECT_EQ(Variable("names").type, kZvRealArray);
}

}  // namespace
}  // namespace zv
