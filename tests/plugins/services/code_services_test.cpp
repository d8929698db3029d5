/*
 * Runs code on behalf of a plug-in: lines of text, the same lines as tokens, and whole methods.
 * Each test fills a HostCallBlock, sends it through Ask and looks at the error and the members
 * that come back, or at the variables that the code has set. Failures must end in the block's
 * error, leaving no runtime error pending for the program.
 */
#include <gtest/gtest.h>

#include "lang/commands/commands.h"
#include "tests/lang/interp/run/test_methods.h"
#include "tests/plugins/services/services_fixture.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

class CodeServices : public MethodsTest {
 protected:
  CodeServices() {
    InstallCommands();
    InstallAllServices();
    gSettings.applicationVersion = 0x0700;
  }

  static HostCallBlock WithText(std::string_view text) { return {.handle = HandleWith(text)}; }

  // The value of an expression, as a number.
  static double Value(int16_t selector, HostCallBlock call) {
    TypedValue value;
    // The service writes its result through this address, so the value has to outlive the call. An
    // error gives -1, which a test can't tell from an expression that yields -1.
    call.long1 = reinterpret_cast<intptr_t>(&value);
    call = Ask(selector, call);
    return call.error ? -1 : ValueToReal(value);
  }
};

TEST_F(CodeServices, RunLinesOfText) {
  EXPECT_EQ(Ask(kZvExecuteText, WithText("total:=2+3")).error, 0);
  EXPECT_EQ(Number("total"), 5);
  EXPECT_EQ(Value(kZvEvaluateText, WithText("total*2")), 10);
  EXPECT_NE(Ask(kZvExecuteText, WithText("NoSuchMethod(1)+")).error, 0);
  EXPECT_EQ(PendingRuntimeError(), 0);
  // 4711 is no handle, and it has to be refused rather than followed.
  EXPECT_NE(Ask(kZvExecuteText, {.handle = 4711}).error, 0);
}

TEST_F(CodeServices, DontSeeTheLocalVariablesOfTheirCaller) {
  RegisterHostServices({{{kZvNoteInterest, [](HostCallBlock&, int16_t) {
                            Ask(kZvExecuteText, WithText("$inner:=7"));
                          }}}});
  // Each piece of text has local variables of its own: the 1 set here is gone in the next call,
  // where $inner counts as 0.
  Ask(kZvExecuteText, WithText("$inner:=1"));
  EXPECT_EQ(Value(kZvEvaluateText, WithText("$inner")), 0);
}

TEST_F(CodeServices, KeepCodeInEitherByteOrder) {
  const HostCallBlock made = Ask(kZvTextToTokens, WithText("total:=40+Absolute value(-2)"));
  const auto tokens = reinterpret_cast<Handle>(made.long1);
  ASSERT_TRUE(tokens);
  EXPECT_EQ(std::string_view(*tokens, 4), "TOKN");
  const std::string before(*tokens, size_t(GetHandleSize(tokens)));
  const HostCallBlock code{.handle = made.long1};
  EXPECT_EQ(Ask(kZvSwapTokens, code).error, 0);
  // The mark at the start is read as one 32-bit number, so swapping turns TOKN into NKOT. The code
  // must run in this order too, giving 40 + 2 = 42, and a second swap must restore each byte.
  EXPECT_EQ(std::string_view(*tokens, 4), "NKOT");
  EXPECT_EQ(Ask(kZvExecuteTokens, code).error, 0);
  EXPECT_EQ(Number("total"), 42);
  EXPECT_EQ(Ask(kZvSwapTokens, code).error, 0);
  EXPECT_EQ(std::string(*tokens, size_t(GetHandleSize(tokens))), before);
  EXPECT_EQ(TakeBytes(Ask(kZvTokensToText, {.long1 = made.long1}).handle).c_str(),
            std::string("total:=40+Absolute value(-2)"));

  // Whatever the bytes are, nothing runs that isn't sound.
  for (size_t i = 0; i < before.size(); ++i) {
    // Starting from the good bytes each time leaves exactly one inverted byte per round. The
    // results aren't compared, since some changes may still leave code that runs; what counts is
    // getting through.
    std::copy(before.begin(), before.end(), *tokens);
    (*tokens)[i] = static_cast<char>(~(*tokens)[i]);
    Ask(kZvExecuteTokens, code);
    TakeBytes(Ask(kZvTokensToText, {.long1 = made.long1}).handle);
  }
  // The version lies at offset 6 with its high byte first: 0x064F is 1615. Such code is refused
  // with -50.
  std::copy(before.begin(), before.end(), *tokens);
  (*tokens)[6] = 6, (*tokens)[7] = 0x4F;  // version 1615
  EXPECT_EQ(Ask(kZvExecuteTokens, code).error, -50);
  TakeBytes(made.long1);
}

TEST_F(CodeServices, CallMethodsThatCallThemAgain) {
  AddMethod("Twice", "$0:=$1*2\n$1:=0");
  AddMethod("Fail", "x:=Absolute value(\"a\"->)");
  const HostCallBlock found = Ask(kZvFindMethod, Named("Twice"));
  EXPECT_EQ(found.long1, 1);
  EXPECT_EQ(Ask(kZvMethodId, Named("twice")).long1, kFirstMethod);
  EXPECT_EQ(TextIn(Ask(kZvMethodName, {.shortArg3 = kFirstMethod}).name), "Twice");

  // Slot 0 takes the result and slot 1 the first argument, so one argument needs two slots. Twice
  // makes 42 of the 21 and then clears its $1, but the caller's slot must keep the 21.
  const Handle values = NewHandleClear(2 * sizeof(TypedValue));
  TypedValue* const slots = HPtr<TypedValue>(values);
  slots[1].type = kZvLongint;
  slots[1].longint = 21;
  HostCallBlock call{.handle = reinterpret_cast<intptr_t>(values), .long1 = 1, .long2 = 1000};
  EXPECT_EQ(Ask(kZvCallMethod, call).error, 0);
  EXPECT_EQ(ValueToReal(slots[0]), 42);
  EXPECT_EQ(slots[1].longint, 21);

  // Method 2 is Fail, which breaks while it runs, and there is no method 3. Both must come back as
  // an error in the block.
  call.long1 = 2;
  EXPECT_NE(Ask(kZvCallMethod, call).error, 0);
  EXPECT_EQ(PendingRuntimeError(), 0);
  call.long1 = 3;
  EXPECT_NE(Ask(kZvCallMethod, call).error, 0);
  DisposeHandle(values);

  const HostCallBlock list = Ask(kZvMethodList);
  EXPECT_EQ(list.long2, 2);
  // Two methods give three entries in either list: 3 * 32 bytes of names behind two bytes, and 3 *
  // 2 bytes of numbers.
  EXPECT_EQ(TakeBytes(list.handle).size(), 2u + 3 * 32);
  EXPECT_EQ(TakeBytes(list.long1).size(), 3u * 2);
}

}  // namespace
}  // namespace zv
