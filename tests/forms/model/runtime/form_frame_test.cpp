/*
 * Checks how a frame, an object made of sub-objects with methods of their own, decides which
 * methods to run and keeps their answers. The fixture loads a form with one list and gives it two
 * columns. A test pushes a script context, calls RunScriptEvent(), and then reads the order of the
 * runs from log and the answers by method number. The frame's own method comes last and gives the
 * result of the whole run.
 */
#include "forms/model/runtime/form_frame.h"

#include "forms/model/runtime/splitter_moves.h"
#include "tests/forms/model/runtime/test_context.h"

namespace zv {
namespace {

// Adds nothing of its own; it is a final type that the fixture can create.
class TestFrame final : public VFormFrame {
 public:
  using VFormFrame::VFormFrame;
};

// A list with two columns, whose methods answer their number.
class FormFrameTest : public FormTest {
 protected:
  // Kind and methods have to be there before Load(), which makes the frame, and the columns can
  // join only after it. A constructor can't use ASSERT_TRUE, as that returns.
  FormFrameTest() {
    RegisterFormObjectKind(kListBoxObject, [](VFormContext& c, FormObjectRecord& r, int32_t part) {
      return std::unique_ptr<VFormObject>(
          std::make_unique<TestFrame>(c, *AsListBoxRecord(&r), part));
    });
    WriteCode(2000, "log:=log+\"frame \"\n$0:=7");
    WriteCode(2001, "log:=log+\"one \"\n$0:=1");
    WriteCode(2002, "log:=log+\"two \"\n$0:=2");
    auto& list = Add<ListBoxRecord>(1, "list", Rect{0, 0, 100, 200});
    list.variable = "chosen";
    list.scope = kProcessScope;
    list.objectMethod = 2000;
    list.eventMask = 1u << kEventClick;
    EXPECT_TRUE(Load());
    Frame().AddSubObjectRef(fOne);
    Frame().AddSubObjectRef(fTwo);
  }
  TestFrame& Frame() { return static_cast<TestFrame&>(Object("list")); }
  // Copies the text before emptying the variable, so each call tells what has run since the last
  // one.
  std::string Log() {
    const std::string log(Text("log"));
    Set("log", OwnedValue::CopyOf({.type = kZvText}));
    return log;
  }

  static VariableRef Column(PView name) {
    VariableRef variable;
    variable.name = name;
    variable.scope = kProcessScope;
    return variable;
  }
  // Members with initialisers are ready before the constructor body runs, which passes them to the
  // frame.
  VSubObjectScriptRef fOne{"one", 2001, 1u << kEventClick, Column("c1")};
  VSubObjectScriptRef fTwo{"two", 2002, 1u << kEventClick | 1u << kEventDoubleClick, Column("c2")};
};

TEST_F(FormFrameTest, RunsTheMethodsThatTheContextNames) {
  // Makes log an empty text, to which the methods can append.
  Log();
  Frame().PushScriptContext(
      {.event = kEventClick, .mode = VFrameScriptContext::kOneSubObject, .subObject = 2002});
  EXPECT_EQ(Frame().RunScriptEvent(0), 7);
  EXPECT_EQ(Log(), "two frame ");
  EXPECT_EQ(Frame().FindSubObjectResult(2002), 2) << "until the next event";
  // A new event drops the answers of the one before, so 2002 has none after this run, in which no
  // column took part.
  Frame().PushScriptContext({.event = kEventClick, .mode = VFrameScriptContext::kFrameOnly});
  Frame().RunScriptEvent(0);
  EXPECT_EQ(Log(), "frame ");
  EXPECT_EQ(Frame().FindSubObjectResult(2002), 0);
  // Without a mode, both columns run and then the frame.
  Frame().PushScriptContext({.event = kEventDoubleClick});
  Frame().RunScriptEvent(0);
  EXPECT_EQ(Log(), "one two frame ");
  EXPECT_EQ(Frame().FindSubObjectResult(2001), 1) << "it asks for clicks alone, and gets one";
  // No context was pushed for this call, and no method runs.
  EXPECT_EQ(Frame().RunScriptEvent(3), 0) << "nothing is to be run";
  EXPECT_EQ(Log(), "");
  Frame().RemoveSubObjectRef(fTwo);
  EXPECT_FALSE(Frame().FindSubObjectResult(2002));
}

TEST_F(FormFrameTest, IsFoundByItsNameOrVariable) {
  DataDesignation data;
  data.kind = DataDesignation::kVariable;
  data.variable = Column("chosen");
  EXPECT_TRUE(Frame().MatchesReference(VFormObjectRef::OfData(data).get()));
  // The variable of a column doesn't stand for the frame that contains it.
  data.variable = Column("c1");
  EXPECT_FALSE(Frame().MatchesReference(VFormObjectRef::OfData(data).get()));
  // In a name, @ stands for any further characters, so "li@" fits "list".
  EXPECT_TRUE(Frame().MatchesReference(VFormObjectRef::OfName("li@").get()));
}

}  // namespace
}  // namespace zv
