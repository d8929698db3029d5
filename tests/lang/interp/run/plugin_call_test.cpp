/*
 * Commands written as lambdas stand in for a plug-in: the fixture routes the host's calls to them,
 * and AddCommands declares them so that method lines can name them. Each test then runs methods
 * and checks both sides, the cells that a command receives and the variables after it returns.
 * Much of this is about memory: who owns a handle that a command returns, replaces, copies into
 * another cell or merely lends, and what is given back to the variables.
 */
#include "lang/interp/run/plugin_call.h"

#include "lang/interp/process/plugin_commands.h"
#include "lang/interp/process/plugin_host.h"
#include "lang/interp/run/interpreter_errors.h"
#include "tests/lang/interp/run/test_methods.h"

namespace zv {
namespace {

// A plug-in whose commands are made up here.
class PluginCallTest : public MethodsTest {
 protected:
  using Routine = std::function<void(void** cells, void* result)>;

  PluginCallTest() {
    // The lambda captures nothing and reaches the routines through the static list.
    gPluginHost.CallCommand = [](int16_t command, void** cells, void* result) {
      gRoutines[size_t(command - 1)](cells, result);
    };
  }

  // Before the lines that call them are written.
  static void AddCommands(const std::vector<std::pair<const char*, Routine>>& commands) {
    PluginDefinition plugin{.id = 15900, .name = "Made up"};
    for (const auto& [declaration, routine] : commands) {
      plugin.commands.push_back(ParsePluginCommand(declaration, plugin.faults));
      gRoutines.push_back(routine);
    }
    // A declaration that can't be parsed fails the test here, before a method calls it.
    EXPECT_TRUE(plugin.faults.empty());
    AddPluginNames(plugin, 1);
  }

  template <class T>
  static T& At(void* cell) {
    return *static_cast<T*>(cell);
  }

  static inline std::vector<Routine> gRoutines;
};

TEST_F(PluginCallTest, GivesEachKindItsCell) {
  AddCommands({{"Take(&I;&L;&R;&8;&S;&T;&D;&H;&B)",
                [](void** cells, void*) {
                  EXPECT_EQ(At<int16_t>(cells[0]), 4464);  // 70000 without its upper half
                  // The argument is 2.6, so a real is rounded for a whole number, not cut off.
                  EXPECT_EQ(At<int32_t>(cells[1]), 3);
                  EXPECT_EQ(ZvRealFromExtended(&At<uint8_t>(cells[2])), 2.5);
                  EXPECT_EQ(At<double>(cells[3]), 2.5);
                  // The S cell begins with its length in one byte, 3 for "abc", while a T cell
                  // holds a handle and a length.
                  EXPECT_EQ(At<uint8_t>(cells[4]), 3);
                  const auto& text = At<ZvText>(cells[5]);
                  EXPECT_EQ(std::string(*text.characters, size_t(text.length)), "longer");
                  EXPECT_EQ(At<ZvDate>(cells[6]).year, 2026);
                  EXPECT_EQ(At<int32_t>(cells[7]), 0);  // not a time
                  EXPECT_EQ(At<int16_t>(cells[8]), 1);
                }},
               {"Miss(&L;&T;&Z;&X;&P)", [](void** cells, void*) {
                  // Arguments that were left out still get cells. The text among them has a handle
                  // even so, whereas the P cell holds null.
                  EXPECT_EQ(At<int32_t>(cells[0]), 0);
                  EXPECT_NE(At<ZvText>(cells[1]).characters, nullptr);
                  EXPECT_EQ(At<ZvPointer>(cells[2]).element, -1);
                  EXPECT_EQ(At<ZvValue>(cells[3]).type, kZvUndefined);
                  EXPECT_EQ(At<ZvHandle>(cells[4]), nullptr);
                }}});
  Set("vBig", RealValue(70000));
  Set("vDate", DateValue(27, 12, 2026));
  Run("Take(vBig;2.6;2.5;2.5;\"abc\";\"longer\";vDate;5;(1=1))");
  // Had the narrowed cell been given back, this would be 4464.
  EXPECT_EQ(Number("vBig"), 70000);  // the plug-in has left it alone
  Run("Miss");
  // One argument is given and four are missing, and the same checks must hold.
  Run("Miss(0)");
}

TEST_F(PluginCallTest, TakesResultsAndWhatHasChanged) {
  AddCommands({{"Add(&L;&L):L",
                [](void** cells, void* result) {
                  // The routine fills 64 bits though the result is declared as L, so the result
                  // cell must have room for them.
                  At<int64_t>(result) = At<int32_t>(cells[0]) + At<int32_t>(cells[1]);
                }},
               {"Text:T",
                [](void**, void* result) {
                  // The length claims 300 characters while the handle holds three, and the text
                  // must end with the handle.
                  At<ZvText>(result) = {300, NewHandleOf("abc", 3)};  // more than there is
                }},
               {"NoBlob:O", [](void**, void*) {}},
               {"Change(&L;&T;&O;&X)", [](void** cells, void*) {
                  // Four ways of changing an argument: overwriting a number, shrinking the handle
                  // that was passed, putting a new handle in the cell, and writing inside a whole
                  // value.
                  At<int32_t>(cells[0]) = 9;
                  SetHandleSize(At<ZvText>(cells[1]).characters, 1);
                  At<ZvText>(cells[1]).length = 1;
                  At<ZvHandle>(cells[2]) = NewHandleOf("new", 3);
                  At<ZvValue>(cells[3]).real = 7;
                }}});
  Run("vSum:=Add(40;2)\nvText:=Text\nvSize:=Add(1;1)*2\n");
  EXPECT_EQ(Number("vSum"), 42);
  EXPECT_EQ(Text("vText"), "abc");
  EXPECT_EQ(Number("vSize"), 4);
  Run("vBlob:=NoBlob");
  // The routine has written no result, yet the variable takes the declared type.
  EXPECT_EQ(Variable("vBlob").type, kZvBlob);

  Set("vNumber", RealValue(1));
  Set("vWord", TextValue("word"));
  Set("vReference", RealValue(1));
  Run("Change(vNumber;vWord;vBlob;vReference)");
  EXPECT_EQ(Number("vNumber"), 9);
  EXPECT_EQ(Text("vWord"), "w");
  EXPECT_EQ(Variable("vBlob").bytes.size, 3);
  EXPECT_EQ(Number("vReference"), 7);
  Run("Change(vNumber+0;vWord+\"\";vBlob;5)");  // nothing to give them back to
  EXPECT_EQ(Number("vNumber"), 9);
}

TEST_F(PluginCallTest, GivesVariablesWithoutValueAlsoEmptyAnswers) {
  AddCommands({{"Answer(&L;&S)", [](void**, void*) {}}});
  // The command writes nothing, but both variables come back with the declared types and empty
  // values. That is why 0+1 and ""+"!" work in the next lines.
  Run("Answer(vCount;vWhy)\nvCount:=vCount+1\nvWhy:=vWhy+\"!\"");
  EXPECT_EQ(Number("vCount"), 1);
  EXPECT_EQ(Text("vWhy"), "!");
  Set("vCount", OwnedValue());
  Run("Answer(vCount;vWhy)");
  EXPECT_EQ(Variable("vCount").type, kZvLongint);
}

// Copied cells lead to the same memory.
TEST_F(PluginCallTest, MayFindOneHandleInSeveralCells) {
  AddCommands(
      {{"Echo(&T):T",
        [](void** cells, void* result) { At<ZvText>(result) = At<ZvText>(cells[0]); }},
       {"Make:O", [](void**, void* result) { At<ZvHandle>(result) = NewHandleOf("abc", 3); }},
       {"EchoBlob(&O):O",
        [](void** cells, void* result) { At<ZvHandle>(result) = At<ZvHandle>(cells[0]); }},
       {"SameText(&T;&T)",
        [](void** cells, void*) { At<ZvText>(cells[0]) = At<ZvText>(cells[1]); }},
       {"Same(&X;&X)", [](void** cells, void*) { At<ZvValue>(cells[0]) = At<ZvValue>(cells[1]); }},
       {"Spoil(&X)", [](void** cells, void*) {
          // Nine elements are claimed over a block of two bytes; such a value is dropped and the
          // variable becomes undefined.
          At<ZvValue>(cells[0]).type = kZvTextArray;
          At<ZvValue>(cells[0]).array = {.count = 9, .elements = NewHandleOf("ab", 2)};
        }}});
  // After SameText both cells hold one handle. Each variable must still end up with a text of its
  // own, and the handle may be freed just once.
  Run("vEcho:=Echo(\"first\")\nvWord:=\"word\"\nvOther:=\"other\"\nSameText(vWord;vOther)");
  EXPECT_EQ(Text("vEcho"), "first");
  EXPECT_EQ(Text("vWord"), "other");
  EXPECT_EQ(Text("vOther"), "other");
  Run("vBlob:=Make\nvCopy:=EchoBlob(vBlob)");
  EXPECT_EQ(Variable("vCopy").bytes.size, 3);
  EXPECT_EQ(Variable("vBlob").bytes.size, 3);

  Set("vList", TextArray({"one", "two"}));
  Set("vTwin", TextArray({}));
  // The list is changed after the copy, so a shared array would give "changedchanged".
  Run("Same(vTwin;vList)\nvList{2}:=\"changed\"\nvFound:=vTwin{2}+vList{2}");
  EXPECT_EQ(Text("vFound"), "twochanged");
  Run("Spoil(vWord)");
  EXPECT_EQ(Variable("vWord").type, kZvUndefined);
}

TEST_F(PluginCallTest, MayAnswerWithWhatItWasLent) {
  // Static, so that the lambdas can use it without a capture.
  static Handle lent;
  lent = NewHandleOf("field", 5);
  gPluginHost.IsLent = [](Handle handle) { return handle == lent; };
  AddCommands({{"Field:T", [](void**, void* result) { At<ZvText>(result) = {5, lent}; }}});
  // The second line replaces the text, which would dispose of the lent handle if the variable had
  // taken it over instead of a copy.
  Run("vText:=Field\nvText:=\"\"");
  ASSERT_TRUE(IsHandleValid(lent));
  EXPECT_EQ(std::string(*lent, 5), "field");
  DisposeHandle(lent);
}

TEST_F(PluginCallTest, RefusesWhatIsNotDeclared) {
  // Stays at zero, as each refusal must come before the routine is called.
  int calls = 0;
  AddCommands(
      {{"Give:L", [&](void**, void*) { ++calls; }}, {"Do(&L)", [&](void**, void*) { ++calls; }}});
  EXPECT_EQ(ErrorOf("Give"), kUnusedPluginResultError);
  EXPECT_EQ(ErrorOf("v:=Do(1)"), kNoPluginResultError);
  EXPECT_NE(ErrorOf("Do(->5)"), 0);  // an argument that fails
  EXPECT_EQ(calls, 0);
}

// The command changes the variables that it was given, by way of a method.
TEST_F(PluginCallTest, MayRunMethodsThatCallItAgain) {
  AddCommands({{"Deeper(&L;&X)", [](void** cells, void*) {
                  const int32_t level = At<int32_t>(cells[0]);
                  // Each level clears the variable while the cells of the levels above are in use,
                  // from 3 down to 0. The write after the inner call needs a cell that has
                  // outlived the clearing, and the outermost call gives "kept" back last.
                  if (level > 0)
                    Run("Clear variable(vList)\nDeeper(" + std::to_string(level - 1) + ";vList)");
                  At<ZvValue>(cells[1]).flags = 0;
                }}});
  Set("vList", TextValue("kept"));
  Run("Deeper(3;vList)\nvDone:=1");
  EXPECT_EQ(Number("vDone"), 1);
  EXPECT_EQ(Text("vList"), "kept");
}

}  // namespace
}  // namespace zv
