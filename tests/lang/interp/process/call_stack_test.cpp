/*
 * Checks that entries, frame serials and local variables stay in step while methods are entered
 * and left. Call pushes a descriptor, makes the locals the current ones and then enters the frame;
 * the tests find frames again by index, serial or context. All this lives in the current task
 * user, so the constructor adopts a process before a test touches the stack.
 */
#include "lang/interp/process/call_stack.h"

#include <gtest/gtest.h>

#include "lang/interp/process/process_start.h"
#include "tests/lang/interp/process/test_texts.h"
#include "tests/lang/values/test_values.h"
#include "toolbox/core/compiled_variables.h"

namespace zv {
namespace {

class CallStackTest : public testing::Test {
 protected:
  CallStackTest() { AdoptProcess("test", kApplicationProcess); }

  static AStack& Stack() { return *CurrentTaskUser()->callStack; }
  static std::string NameAt(int32_t index) {
    return std::string(Stack().GetEntry(index)->descriptor->GetName().View());
  }
  // As the interpreter starts a method.
  static void Call(const char* method, const void* context, const Counted<VZvVariables>& locals) {
    PushNamedMethodDescriptor(method);
    CurrentTaskUser()->localVariables = locals.get();
    EnterStackFrame(context, 5);
  }
};

TEST_F(CallStackTest, KeepsTheLocalsOfEveryCall) {
  // Only the addresses of these two count, as the contexts by which frames are found.
  const char outerContext = 0, innerContext = 0;
  const auto outer = MakeCounted<VZvVariables>(), inner = MakeCounted<VZvVariables>();
  Call("outer", &outerContext, outer);
  const int32_t outerCall = GetTopFrameSerial();
  Call("inner", &innerContext, inner);

  EXPECT_NE(GetTopFrameSerial(), outerCall);
  EXPECT_EQ(GetFrameLocals(outerCall), outer.get());
  EXPECT_EQ(GetContextLocals(&outerContext), outer.get());
  EXPECT_EQ(FindStackEntryByContext(&innerContext)->call, GetTopFrameSerial());
  // This address was never given as a context, so nothing is found.
  EXPECT_EQ(FindStackEntryByContext(&inner), nullptr);
  EXPECT_EQ(GetFrameLocals(99), nullptr);

  // The innermost call has what the process has now.
  const auto replaced = MakeCounted<VZvVariables>();
  CurrentTaskUser()->localVariables = replaced.get();
  EXPECT_EQ(GetFrameLocals(GetTopFrameSerial()), replaced.get());
  EXPECT_EQ(GetContextLocals(&innerContext), replaced.get());

  // The serial picks the frame: x goes to the outer call's locals, though the inner ones are
  // current.
  SetVariableByName(kLocalScope, "x", LongValue(7), outerCall);
  EXPECT_EQ(outer->FindVariableEntry("x")->value.longint, 7);
  LeaveStackFrame();
  // Leaving the frame clears its context, but the entry stays until its descriptor is popped.
  EXPECT_EQ(Stack().GetEntry(1)->context, nullptr);
  PopCodeDescriptor();
  PopCodeDescriptor();
  // Only two descriptors were pushed, so this pop meets an empty stack and must leave the count at
  // 0.
  PopCodeDescriptor();
  EXPECT_EQ(Stack().GetCount(), 0);
  EXPECT_EQ(GetTopFrameSerial(), 0);
  EXPECT_EQ(GetFrameLocals(outerCall), nullptr);
}

TEST_F(CallStackTest, AnswersOnlyEntriesThatExist) {
  PushNamedMethodDescriptor("method");
  EXPECT_EQ(NameAt(0), "method");
  EXPECT_EQ(Stack().GetEntry(-1), nullptr);
  EXPECT_EQ(Stack().GetEntry(1), nullptr);
}

TEST_F(CallStackTest, HidesNamesInDialogsOfTheProgram) {
  CurrentTaskUser()->dialogContextEntered = true;
  PushMethodDescriptor(1);
  EXPECT_EQ(NameAt(0), "??");
}

TEST_F(CallStackTest, StaysEmptyInCompiledDatabases) {
  gCompiledVariables.AreUsed = [] { return true; };
  PushNamedMethodDescriptor("method");
  EnterStackFrame(this, 1);
  EXPECT_EQ(Stack().GetCount(), 0);
  EXPECT_EQ(GetFrameLocals(1), nullptr);
}

TEST_F(CallStackTest, KeepsTheLowestStackLevel) {
  PushNamedMethodDescriptor("method");
  // -1 must not count as a level, or it would be the lowest; 400 comes after 300 and changes
  // nothing.
  for (const int32_t level : {500, -1, 300, 400}) NoteLowStackLevel(level);
  EXPECT_EQ(Stack().LowestStackLevel(), 300);
}

}  // namespace
}  // namespace zv
