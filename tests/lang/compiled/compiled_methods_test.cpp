// Methods in C, made by make_code, called from lines of the language.
#include <random>

#include "data/records/record_host.h"
#include "lang/compiled/install_compiled.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/process/method_lookup.h"
#include "lang/interp/process/plugin_commands.h"
#include "lang/interp/process/plugin_host.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/method_call.h"
#include "lang/interp/run/target_args.h"
#include "lang/tokens/command_syntax.h"
#include "lang/values/array_value.h"
#include "net/link/database_steps.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_test.h"
#include "tests/lang/interp/run/test_methods.h"
#include "tests/support/test_files.h"
#include "tests/support/test_places.h"
#include "toolbox/core/compiled_variables.h"
#include "toolbox/core/memory_pressure.h"

namespace zv {
namespace {

// Command 4 is registered for all tests, while command 3 gets a different body in each test that
// needs a failure. Both numbers must have an entry in the syntax table below.
constexpr int16_t kFailingCommand = 3, kAppendCommand = 4;
// Each name is a type of four letters, a space and a number, which Add takes apart by position.
// MPPC 1000 holds the code of AddUp, the first method that SetUp adds.
constexpr const char* kResources[] = {
    "MPPC 0",    "VART 0",    "VART 1",    "CRCM 0",    "MPPC 1000", "MPPC 1001", "MPPC 1002",
    "MPPC 1003", "MPPC 1004", "MPPC 1005", "MPPC 1006", "MPPC 1007", "MPPC 1008"};

// (array, value)
void AppendValue(CommandParams& params) {
  // Without an array as its first argument the command does nothing.
  if (TypedValue* array = ArgArray(params, 1, TargetUse::kChange))
    AppendValueToArray(*array, ArgValue(params, 2));
}

class CompiledMethodsTest : public MethodsTest {
 protected:
  static bool HasCompiler() {
    return std::system("powerpc-linux-gnu-gcc --version >/dev/null") == 0;
  }

  void SetUp() override {
    // Skipping leaves SetUp before anything is installed, yet TearDown still runs, so the close
    // steps must bear that.
    if (Stored("MPPC 0").empty())
      GTEST_SKIP() << "gcc-powerpc-linux-gnu isn't installed: see tools/test_packages.txt";
    AddSyntaxOfAppend();
    // The tokens of each method only answer -1. Any other result therefore shows that the compiled
    // code ran in their place.
    for (const char* name : {"AddUp", "JoinTexts", "DoubleAll", "Climb", "Follow", "GoWrong",
                             "Operate", "Mislead", "AskPlugin"})
      AddMethod(name, "$0:=-1");
    for (const char* resource : kResources) Add(resource, Stored(resource));
    RegisterCommand(CommandNumber{kAppendCommand}, AppendValue);
    InstallCompiledCode();
  }
  void TearDown() override { RunDatabaseCloseSteps(kReleaseCompiledCode, kCloseCompiler, false); }

  std::string Stored(const std::string& resource) { return ReadTestFile(fMade + "/" + resource); }
  static void Add(const std::string& resource, std::string_view bytes) {
    // Packs the four letters into one number, the first in the highest byte. The resource's number
    // starts at the sixth character and may be negative, as in "MPPC -3".
    const auto type = static_cast<ResType>(resource[0] << 24 | resource[1] << 16 |
                                           resource[2] << 8 | resource[3]);
    AddToStructure(type, static_cast<int16_t>(std::stoi(resource.substr(5))), bytes);
  }
  // Both have to hold: the step that starts compiled code succeeds, and the variables are those of
  // the compiled code. Tests that change resources do so before they call this.
  static bool Open() {
    return RunDatabaseOpenStep(kStartCompiledCode) && gCompiledVariables.AreUsed();
  }

  static void SetNumbers() {
    OwnedValue array;
    ASSERT_TRUE(MakeEmptyArray(array, kZvRealArray));
    for (const double real : {1.5, 2.0, -3.0}) AppendRealArrayElement(array, real);
    Set("Numbers", std::move(array));
  }
  static std::vector<double> Reals(PView name) {
    const TypedValue& array = Variable(name);
    std::vector<double> reals;
    // Elements count from 1, so the size itself is the last index.
    for (int32_t i = 1; i <= GetArraySize(array); ++i)
      reals.push_back(GetArrayElementAsReal(array, i));
    return reals;
  }

 private:
  static void AddSyntaxOfAppend() {
    ByteWriter table;
    // Five offsets of four bytes come first. Commands 0 to 3 share the entry at 20, which is one
    // zero word, and the entry of command 4 starts at 24. Adding a command means one more offset,
    // and everything behind it moves.
    table.Zeros(4 * (kAppendCommand + 1));
    for (int i = 0; i < kAppendCommand; ++i)
      table.SetU32(4 * i, static_cast<uint32_t>(table.Size()));
    table.U32(0);  // they take nothing
    table.SetU32(4 * kAppendCommand, static_cast<uint32_t>(table.Size()));
    table.U16(2);
    table.U16(0);
    for (const uint8_t kind : {kVariableParameter, kDefinedParameter}) {
      table.U8(kind);
      table.U8(0);
      table.U16(UINT16_MAX);
      table.U8(0);
      table.U8(kGoOn);
      table.U8(1);
      table.U8(0);
      table.U16(kind == kVariableParameter ? 2 : UINT16_MAX);
      table.U16(UINT16_MAX);
    }
    AddResource(NewHandleOf(table.Data(), static_cast<Size>(table.Size())), "SYNT"_4, 0, nullptr);
  }

  const std::string fMade = TestModuleFolder() + "/../compiled/lang_compiled";  // by make_code
};

TEST_F(CompiledMethodsTest, TakePlaceOfTokens) {
  // Before the database is opened the tokens run and answer -1.
  Run("a:=AddUp(1;2;3.5)");
  EXPECT_EQ(-1, Number("a")) << "the database isn't open";
  ASSERT_TRUE(Open());
  // Total gains 0.5 with each call and so is 1 after two. Setting it to 10 from a line makes the
  // third call end at 10.5, which needs the code and the lines to share one variable.
  Run("a:=AddUp(1;2;3.5)\nb:=AddUp(4)\nc:=Total\nTotal:=10\nd:=AddUp(1)\ne:=Total");
  EXPECT_EQ(6.5, Number("a"));
  EXPECT_EQ(4, Number("b"));
  EXPECT_EQ(1, Number("c")) << "each call adds a half";
  EXPECT_EQ(10.5, Number("e")) << "code sees what others assign";
  // An empty value removes what Total held, so the next call starts from 0 and leaves 0.5.
  Set("Total", {});
  Run("a:=AddUp(1)\nb:=Total");
  EXPECT_EQ(0.5, Number("b")) << "others have cleared it";
  Run("a:=Climb(100)");
  // The sum of 1 to 100.
  EXPECT_EQ(5050, Number("a"));
  OwnedValue large;
  large.type = kZvInteger64;
  // A power of two, which a double holds exactly, so the comparison allows no rounding.
  large.integer64 = int64_t{1} << 60;
  Set("Large", std::move(large));
  Run("a:=AddUp(Large)");
  EXPECT_EQ(0x1p60, Number("a"));
}

// Who stores what was typed or sent goes by the type that he finds.
TEST_F(CompiledMethodsTest, HaveTheirVariablesBeforeTheyRun) {
  ASSERT_TRUE(Open());
  for (const auto& [name, type] :
       {std::pair{"Total", kZvReal}, {"Count", kZvLongint}, {"Short", kZvString}})
    EXPECT_EQ(Variable(name).type, type) << name;
}

TEST_F(CompiledMethodsTest, CutAndJoinTexts) {
  ASSERT_TRUE(Open());
  Run("a:=JoinTexts(\"Zoë & \";\"twelve letters\")");
  EXPECT_EQ("Zoë & twelve lete", Text("a")) << "a string of ten";
  EXPECT_EQ(Text("a"), Text("Note"));
  // Short has room for five characters, and longer texts are cut to fit.
  EXPECT_EQ(5, ValueText(Variable("Short")).size());
}

TEST_F(CompiledMethodsTest, ShareArraysWithCommands) {
  ASSERT_TRUE(Open());
  SetNumbers();
  EXPECT_EQ(0, ErrorOf("a:=DoubleAll"));
  EXPECT_EQ(4, Number("a"));
  // The three numbers are doubled and 99 is appended, which makes four. The second run doubles
  // this 99 too, to 198, before it appends its own, so the code works on the array as the first
  // run left it.
  EXPECT_EQ((std::vector<double>{3, 4, -6, 99}), Reals("Numbers"));
  Run("a:=DoubleAll");
  EXPECT_EQ((std::vector<double>{6, 8, -12, 198, 99}), Reals("Numbers"));
}

TEST_F(CompiledMethodsTest, GoByTheRowThatAListHasChosen) {
  ASSERT_TRUE(Open());
  SetNumbers();
  Run("a:=DoubleAll");
  for (const int16_t row : {2, 3}) {
    // Sets the row directly in the entry, as a list would. The code may change elements and add
    // some, but must leave this row alone.
    CurrentTaskUser()->processVariables->FindVariableEntry("Numbers")->value.array.current = row;
    Run("a:=DoubleAll");
    EXPECT_EQ(Variable("Numbers").array.current, row);
  }
}

// A combo box in which somebody types would show its stored text again.
TEST_F(CompiledMethodsTest, LeaveAnArrayUnchangedThatTheyOnlyRead) {
  ASSERT_TRUE(Open());
  SetNumbers();
  Run("Total:=4\na:=Follow(->Total)");  // makes Target lead into the array
  // The stamp tells whoever shows the array that it has changed.
  const auto stamp = [] {
    return CurrentTaskUser()->processVariables->FindVariableEntry("Numbers")->changeStamp;
  };
  const uint32_t before = stamp();
  Run("a:=Follow(->Total)");
  EXPECT_EQ(stamp(), before);
  // The counterpart: a method that does write must move the stamp, or the check before would prove
  // nothing.
  Run("a:=DoubleAll");
  EXPECT_NE(stamp(), before);
}

TEST_F(CompiledMethodsTest, FollowPointers) {
  ASSERT_TRUE(Open());
  SetNumbers();
  // Follow answers the value that it finds and then adds one to it: 4 comes back, and Total is 5.
  Run("Total:=4\na:=Follow(->Total)\nb:=Total");
  EXPECT_EQ(4, Number("a"));
  EXPECT_EQ(5, Number("b"));
  const TypedValue& target = Variable("Target");
  ASSERT_EQ(kZvPointer, target.type);
  // The pointer must be one that lines can use, so it names Numbers and element 2 instead of
  // giving an address within the compiled code's memory.
  ASSERT_NE(nullptr, target.pointer);
  EXPECT_TRUE(IsSameVariable("Numbers", PView(HPtr<ZvPointer>(target.pointer)->name)))
      << "others know names only";
  EXPECT_EQ(2, HPtr<ZvPointer>(target.pointer)->element);
}

TEST_F(CompiledMethodsTest, BeginWithStoredValues) {
  std::string first(76, '\0');
  first.back() = 41;  // the only variable that is shared
  Add("MPPC -3", first);
  // The stored values must be in the structure before this, as the variables get them when
  // compiled code starts. Visits begins at 41, which Follow answers, and is 42 afterwards.
  ASSERT_TRUE(Open());
  SetNumbers();
  EXPECT_EQ(0, ErrorOf("a:=Follow(-><>Visits)\nb:=<>Visits"));
  EXPECT_EQ(42, Number("b"));
  EXPECT_EQ(41, Number("a"));
}

TEST_F(CompiledMethodsTest, LeaveOperationsToTheProgram) {
  ASSERT_TRUE(Open());
  // Operate leaves a number in Count and answers a text in a. Each case expects at most one of
  // them to be filled, and the other to be 0 or empty. The numbers 20040229 and 20040101 are dates
  // written as year, month and day.
  const struct {
    const char* call;
    double number;
    size_t length;
  } kCases[] = {
      {"2051;\"b\";\"a\"", 1, 0},
      {"2051;\"a\";\"\"", 1, 0},
      {"2052;!12/31/2003!;!01/01/2004!", -1, 0},
      {"2055;\"\";\"\"", 0, 0},
      {"2056;\"abc\";20000", 0, 32766},
      {"2056;3;\"abc\"", 0, 9},
      {"2056;\"abc\";-1", 0, 0},
      {"2057;!03/01/2004!;!02/28/2004!", 2, 0},
      {"2058;!03/01/2004!;1", 20040229, 0},
      {"2059;!12/31/2003!;1", 20040101, 0},
  };
  // The cases are chosen for their edges. Three letters 20000 times would be 60000 characters, but
  // the text ends at 32766. A count of -1 gives nothing, and from February 28 to March 1 there are
  // two days, since 2004 is a leap year.
  for (const auto& it : kCases) {
    // Count is reset each time, so that an answer from the case before can't pass for this one.
    EXPECT_EQ(0, ErrorOf("Count:=0\na:=Operate(" + std::string(it.call) + ")")) << it.call;
    EXPECT_EQ(it.number, Number("Count")) << it.call;
    EXPECT_EQ(it.length, ValueText(Variable("a")).size()) << it.call;
  }
}

// Strings are longer than other values, so nobody may get one who hasn't asked for it.
TEST_F(CompiledMethodsTest, GetTextsInPlaceOfStrings) {
  ASSERT_TRUE(Open());
  // The first call leaves "twelv" in Short, which the second then gets twice as an argument.
  Run("a:=JoinTexts(\"twelve \";\"letters\")\nb:=Operate(2060;Short;Short)");
  EXPECT_EQ("twelvtwelv", Text("b"));
}

// Such as 0 for a document that could not be opened, in place of the one from before.
TEST_F(CompiledMethodsTest, GoOnWithWhatAFailedCommandAnswers) {
  // The command answers 7 and fails at once. An error in PendingRuntimeError alone doesn't end the
  // method, so the 7 still reaches Count.
  RegisterCommand(CommandNumber{kFailingCommand}, [](CommandParams& params) {
    params.result.type = kZvReal;
    params.result.real = 7;
    PendingRuntimeError() = -43;
  });
  ASSERT_TRUE(Open());
  // With an error method installed the error is handed to it and then cleared, which is why
  // ErrorOf gives 0 and ERROR keeps the -43.
  CurrentTaskUser()->errorMethod = "AddUp";
  CurrentTaskUser()->hasErrorMethod = true;
  EXPECT_EQ(0, ErrorOf("Count:=5\na:=Operate(" + std::to_string(kFailingCommand) + ";0;0)"));
  EXPECT_EQ(7, Number("Count"));
  EXPECT_EQ(-43, Number("ERROR"));
  // A plain 0 isn't a variable that could hold an array, so command 4 never runs, and OK tells of
  // the refusal.
  EXPECT_EQ(0, ErrorOf("OK:=1\na:=Operate(" + std::to_string(kAppendCommand) + ";0;0)\nb:=OK"));
  EXPECT_EQ(0, Number("b")) << "its arguments are refused";
}

// A record would be stored with the 0 in its place.
TEST_F(CompiledMethodsTest, EndWhereTheServerRefusesANumber) {
  RegisterCommand(CommandNumber{kFailingCommand}, [](CommandParams&) {
    // Setting requestError as well makes the difference to the test before: now the method ends at
    // this command, and Count keeps its 5.
    PendingRuntimeError() = gProcessStatus->requestError = -10605;
  });
  ASSERT_TRUE(Open());
  CurrentTaskUser()->errorMethod = "AddUp";
  CurrentTaskUser()->hasErrorMethod = true;
  EXPECT_EQ(0, ErrorOf("Count:=5\na:=Operate(" + std::to_string(kFailingCommand) + ";0;0)\nb:=1"));
  EXPECT_EQ(5, Number("Count")) << "the method has gone on";
  EXPECT_EQ(-10605, Number("ERROR"));
  EXPECT_EQ(1, Number("b")) << "its caller goes on behind the error method";
}

// Else what the user saves next would be in it, and go with it.
TEST_F(CompiledMethodsTest, GiveTheirTransactionBackToTheFormWhenTheyEnd) {
  RegisterCommand(CommandNumber{kFailingCommand}, [](CommandParams&) {
    // Marks the transaction as the method's own, so that there is something to give back when the
    // method breaks off.
    gRecordHost.Current().isMethodTransaction = true;
    PendingRuntimeError() = gProcessStatus->requestError = -10605;
  });
  ASSERT_TRUE(Open());
  CurrentTaskUser()->errorMethod = "AddUp";
  CurrentTaskUser()->hasErrorMethod = true;
  MethodParameters parameters;
  // The first parameter is slots[1], so four slots carry three parameters. The second and third
  // stay 0.
  parameters.slots.resize(4);
  for (size_t i = 1; i < 4; ++i) parameters.slots[i].type = kZvReal;
  parameters.slots[1].real = kFailingCommand;
  // The form's transaction is open before the method starts, and only the mark of the method has
  // to go.
  gRecordHost.Current().inTransaction = true;
  int form = 0;  // nobody looks into it
  RunProjectMethod(
      FindProjectMethodByName("Operate", MethodsFound::kAll),
      {.form = reinterpret_cast<VFormContext*>(&form), .parameters = parameters.slots});
  EXPECT_FALSE(gRecordHost.Current().isMethodTransaction);
  EXPECT_EQ(-10605, Number("ERROR"));
  EXPECT_EQ(0, PendingRuntimeError());
}

// The user has stopped a sum, and wants the method to go on.
TEST_F(CompiledMethodsTest, EndWhereANumberWasStopped) {
  // Only requestError is set here, and no error method is installed, so the stop itself comes back
  // as the error of the line.
  RegisterCommand(CommandNumber{kFailingCommand},
                  [](CommandParams&) { gProcessStatus->requestError = kStoppedByUser; });
  ASSERT_TRUE(Open());
  EXPECT_EQ(kStoppedByUser,
            ErrorOf("Count:=5\na:=Operate(" + std::to_string(kFailingCommand) + ";0;0)"));
  EXPECT_EQ(5, Number("Count")) << "the method has gone on";
}

TEST_F(CompiledMethodsTest, StopWithAMessageWhenTheyGoWrong) {
  ASSERT_TRUE(Open());
  // Each fault makes GoWrong fail in another way. The last case, 0, goes well and shows that the
  // program still runs compiled code after six failures.
  const struct {
    int fault, error;
  } kCases[] = {{1, -20013}, {2, -20015}, {3, -20014}, {4, -20011},
                {5, -20001}, {7, -20013}, {0, 0}};
  for (const auto& it : kCases) {
    Run("Note:=\"kept\"\na:=0\na:=GoWrong(" + std::to_string(it.fault) + ")");
    // Takes the error and clears it in one step, as a pending one would disturb the next round.
    EXPECT_EQ(it.error, std::exchange(PendingRuntimeError(), int16_t{0})) << it.fault;
    // The answer 1 arrives only without a fault. Otherwise the assignment doesn't happen, and a
    // keeps its 0.
    EXPECT_EQ(it.error == 0, Number("a") == 1) << it.fault;
  }
  // A text where the code has declared a number is refused as well.
  EXPECT_EQ(-20008, ErrorOf("a:=AddUp(\"no number\")"));
}

// Started by a menu or as a process, where no line goes on behind them.
TEST_F(CompiledMethodsTest, TellTheErrorMethodWhatHasEndedThem) {
  ASSERT_TRUE(Open());
  CurrentTaskUser()->errorMethod = "AddUp";
  CurrentTaskUser()->hasErrorMethod = true;
  Run("ERROR:=0");
  constexpr int kBadIndex = 5;
  MethodParameters parameters;
  // The parameters begin with one slot, so this one becomes slots[1], the first parameter.
  parameters.slots.emplace_back();
  parameters.slots[1].type = kZvReal;
  parameters.slots[1].real = kBadIndex;
  const int16_t method = FindProjectMethodByName("GoWrong", MethodsFound::kAll);
  // Calls the method directly and not through Run, so that no line is there to pick up the error.
  RunProjectMethod(method, {.parameters = parameters.slots});
  EXPECT_EQ(-20001, Number("ERROR"));
  EXPECT_EQ(0, PendingRuntimeError());
}

TEST_F(CompiledMethodsTest, KeepTheirVariablesFromOtherLines) {
  const std::vector<std::string> lines{"a:=$x+1", "$x:=1", "$x{1}:=1", "a:=->$x", "a:=$1", "$0:=1"};
  // The same lines run without error as long as the database isn't open. That proves that the
  // later refusals come from the compiled code and not from a mistake in the lines.
  for (const std::string& line : lines) EXPECT_EQ(0, ErrorOf("$x:=1\n" + line)) << line;
  ASSERT_TRUE(Open());
  constexpr int kRefused = 60;
  for (const std::string& line : lines) EXPECT_EQ(kRefused, ErrorOf(line)) << line;
}

TEST_F(CompiledMethodsTest, CallPlugins) {
  PluginDefinition plugin{.id = 15900, .name = "Made up"};
  plugin.commands.push_back(ParsePluginCommand("Double(&L;&T):L", plugin.faults));
  AddPluginNames(plugin, 1);
  // The argument is read as 32 bits, but the result is written as 64.
  gPluginHost.CallCommand = [](int16_t, void** cells, void* result) {
    *static_cast<int64_t*>(result) = 2 * *static_cast<int32_t*>(cells[0]);
    auto& text = *static_cast<ZvText*>(cells[1]);
    // The handle must have its new size before the bytes go in. Resizing may move the block, so it
    // is dereferenced only afterwards, and the length is kept separately.
    SetHandleSize(text.characters, 4);
    std::memcpy(*text.characters, "word", 4);
    text.length = 4;
  };
  ASSERT_TRUE(Open());
  Run("Note:=\"\"\na:=AskPlugin(21)");
  EXPECT_EQ(42, Number("a"));
  EXPECT_EQ("word", Text("Note"));
}

TEST_F(CompiledMethodsTest, CannotMisleadTheProgram) {
  ASSERT_TRUE(Open());
  Set("Names", TextArray({"one", "two"}));
  OwnedValue slots;
  // The slots are two bytes wide, which leaves room for a text of one character.
  ASSERT_TRUE(MakeEmptyArray(slots, kZvStringArray, 2));
  ASSERT_TRUE(ResizeArrayValue(slots, 3));
  Set("Slots", std::move(slots));
  Run("Note:=\"a text that is none of the fields\"");
  for (const char* call : {"a:=Mislead(1)", "a:=Mislead(2)", "a:=Mislead(3)"}) {
    // The answer 1 shows that the method came to its end and wasn't stopped on the way.
    Run(call);
    EXPECT_EQ(1, Number("a")) << call;
  }
  EXPECT_EQ(1, ArrayElementText(Variable("Slots"), 3).size()) << "it ends with its slot";
}

// What can't be trusted isn't used: the tokens run.
TEST_F(CompiledMethodsTest, LeaveDamagedDatabasesToTheInterpreter) {
  for (const char* resource : {"MPPC 0", "VART 0", "VART 1", "CRCM 0"}) {
    const std::string whole = Stored(resource);
    // Nothing at all, the first half, and everything but the last byte: a table that lacks even
    // one byte must be refused.
    for (const size_t length : {size_t{0}, whole.size() / 2, whole.size() - 1}) {
      Add(resource, whole.substr(0, length));
      EXPECT_FALSE(Open()) << resource << " " << length;
    }
    // Made whole again, so that the next round has one damaged resource and not two.
    Add(resource, whole);
  }
  std::string table = Stored("VART 1");
  table[35] = static_cast<char>(200);  // a variable on top of another
  Add("VART 1", table);
  EXPECT_FALSE(Open());
  table = Stored("VART 1");
  table[35] = 8;  // on what the process keeps there
  Add("VART 1", table);
  EXPECT_FALSE(Open());
  Add("VART 1", Stored("VART 1"));
  // Having refused before doesn't keep the program from using tables that are right again.
  EXPECT_TRUE(Open());
  const std::string method = Stored("MPPC 1000");
  // Instructions are four bytes long, so steps of seven cut both within them, as at 7, and between
  // them, as at 28. No answer is expected, only that the program survives and goes on.
  for (size_t length = 0; length < method.size(); length += 7) {
    Add("MPPC 1000", method.substr(0, length));
    Run("a:=AddUp(1)");
    PendingRuntimeError() = 0;
  }
}

// Whatever a server may send. Escape ends what would run for ever.
TEST_F(CompiledMethodsTest, StandDamagedCode) {
  // The fixed seed repeats the same damage in each run, so that a failure can be found again by
  // its round.
  std::minstd_rand random(2026);
  const auto below = [&](size_t end) { return random() % end; };
  for (int i = 0; i < 40; ++i) {
    const char* const resource = kResources[below(std::size(kResources))];
    std::string damaged = Stored(resource);
    // Flips one to three bits, each in a byte chosen anew.
    for (size_t flips = 1 + below(3); flips > 0; --flips)
      damaged[below(damaged.size())] ^= static_cast<char>(1 << below(8));
    Add(resource, damaged);
    SCOPED_TRACE(std::to_string(i) + resource);
    // Refusing the damaged database is as good an outcome as running it, so nothing is expected
    // here.
    if (Open()) {
      SetNumbers();
      for (const char* call :
           {"a:=AddUp(1;2)", "a:=JoinTexts(\"a\";\"b\")", "a:=DoubleAll", "a:=Climb(9)",
            "a:=Follow(->Total)", "a:=GoWrong(0)", "a:=Operate(2056;\"ab\";3)", "a:=Mislead(0)"}) {
        // The key is pressed before the call, because nobody could press it while a loop runs. If
        // the method ends by itself, the flush below removes the key before the next call.
        UiKey("escape");
        Run(call);
        FlushEvents(kEveryEvent, 0);
      }
    }
    // Gives up the code of this round before the resource is restored, so that the next Open
    // begins anew.
    RunDatabaseCloseSteps(kReleaseCompiledCode, kCloseCompiler, false);
    Add(resource, Stored(resource));
  }
  PendingRuntimeError() = 0;
}

// Calls of all routines with whatever arguments: the sanitizers tell what the program minds.
class RandomCalls {
 public:
  explicit RandomCalls(uint32_t seed) : fRandom(seed) {}

  // Builds a method of machine code: it fills sixteen values on its stack, makes forty calls with
  // arbitrary arguments, and returns as any function would. Each call of Make goes on with the
  // same random numbers, so no two rounds are meant to be alike.
  std::string Make() {
    fCode.clear();
    Add(0x7C0802A6);  // the link goes to the stack, below which lie values of all types
    // Makes a frame of 4096 bytes. The link is stored at 4100, four bytes into the caller's frame,
    // and is fetched from there at the end.
    Add(0x9421F000);
    Add(0x90011004);
    // The values start every 256 bytes, from 64 to 3904. Only their first sixteen bytes are
    // filled, and the rest is whatever the stack held.
    for (int32_t cell = kCells; cell < kCells + 16 * kCellSize; cell += kCellSize) {
      // The first word has the type in its highest byte and small arbitrary numbers below it, and
      // the three words behind it can be anything. Register 9 carries each word to the stack.
      Load(9, Any(kTypes) << 24 | Below(4) << 16 | Below(300));
      Add(0x91210000 | static_cast<uint32_t>(cell));
      for (int32_t word = 4; word < 16; word += 4) {
        Argument(9);
        Add(0x91210000 | static_cast<uint32_t>(cell + word));
      }
    }
    for (int call = 0; call < 40; ++call) {
      // Registers 3 to 8 are the first six that carry arguments, so a routine that takes fewer
      // ignores the rest.
      for (uint32_t target = 3; target <= 8; ++target) Argument(target);
      uint32_t routine = Below(47);
      if (routine == 31) routine = 30;  // which ends the run
      Add(0x818E0000 | 4 * routine);    // lwz r12,routine(r14); mtctr r12; bctrl
      Add(0x7D8903A6);
      Add(0x4E800421);
    }
    // Undoes the beginning in reverse: the link is fetched and set, the frame is given up, and the
    // method returns. The offset and the size must match those above.
    Add(0x80011004);
    Add(0x7C0803A6);
    Add(0x38211000);
    Add(0x4E800020);
    // The length is given because the bytes contain zeros, at which the text would otherwise end.
    return fCode + std::string("\0\0\5\0\5\0\0\6", 8);  // no parameters
  }

 private:
  static constexpr int32_t kCells = 64, kCellSize = 264 - 8;
  static constexpr uint32_t kTypes[] = {0,  1,  2,  3,  4,  5,  6,  7,  8,  9,  10, 11, 13,
                                        14, 15, 17, 18, 19, 20, 21, 22, 23, 24, 25, 30, 31};

  uint32_t Below(uint32_t end) { return fRandom() % end; }
  template <size_t kCount>
  uint32_t Any(const uint32_t (&choices)[kCount]) {
    return choices[Below(kCount)];
  }
  void Add(uint32_t instruction) {
    // The code is for a processor that reads the highest byte first, whatever the machine that
    // runs the test does.
    const beu32 word(instruction);
    fCode.append(reinterpret_cast<const char*>(&word), 4);
  }
  void Load(uint32_t target, uint32_t number) {
    // An instruction has room for only 16 bits of a number, so the upper half is set first and the
    // lower half is merged in. Load(9, 0x01020304) gives 0x3D200102 and 0x61290304. Merging with
    // "or" keeps a lower half above 0x7FFF from changing the upper one.
    Add(0x3C000000 | target << 21 | number >> 16);
    Add(0x60000000 | target << 21 | target << 16 | (number & 0xFFFF));
  }
  void Argument(uint32_t target) {
    constexpr uint32_t kNumbers[] = {0, 1, 2, 3, 255, 32767, 0x7FFFFFFF, 0x80000000, UINT32_MAX};
    // Of eight draws, five give numbers, places near variables, their contents or places in the
    // table. The other three give the address of a value on the stack, so that many calls get past
    // the first look at their arguments.
    switch (Below(8)) {
      case 0: return Load(target, Any(kNumbers));
      // The generator stays below 2 to the 31st, so only doubling lets the highest bit be set.
      case 1: return Load(target, fRandom() * 2);
      // Register 16 leads to the variables, and offsets go up to 318 in steps of two, so some
      // addresses fall within a value.
      case 2: return Add(0x38100000 | target << 21 | Below(160) * 2);         // near a variable
      case 3: return Add(0x80100000 | target << 21 | Below(80) * 4);          // what one holds
      // Register 14 leads to the table from which the routines are called. Odd offsets are
      // possible here.
      case 4: return Add(0x38000000 | target << 21 | 14 << 16 | Below(200));  // a table
      default:
        return Add(0x38010000 | target << 21 |
                   static_cast<uint32_t>(kCells + kCellSize * int32_t(Below(16))));
    }
  }

  std::minstd_rand fRandom;
  std::string fCode;
};

TEST_F(CompiledMethodsTest, CanHandAnythingToRoutines) {
  SetNumbers();
  RandomCalls calls(2026);
  for (int i = 0; i < 40; ++i) {
    // Takes the place of AddUp's code, while the tables stay as they were. That is why Open must
    // succeed in each round.
    Add("MPPC 1000", calls.Make());
    ASSERT_TRUE(Open());
    SCOPED_TRACE(i);
    // Note is set again each time, since the calls may have changed it. What AddUp answers doesn't
    // matter.
    Run("Note:=\"some text\"\na:=AddUp");
    PendingRuntimeError() = 0;
  }
}

}  // namespace
}  // namespace zv
