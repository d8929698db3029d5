/*
 * Checks how the arguments of a command are read, by defining eight commands whose syntaxes cover
 * the different sorts of parameter. The fixture writes a syntax table and a list of names as
 * resources, builds the command lists from them and registers handlers. These handlers turn what
 * they receive into a line of text in gCalls, which the tests compare; a refused call shows up as
 * an error number instead.
 */
#include "lang/interp/run/command_args.h"
#include "lang/tokens/command_syntax.h"
#include "lang/tokens/token_text.h"
#include "tests/lang/interp/run/test_methods.h"

namespace zv {
namespace {

std::vector<std::string> gCalls;

// Notes what it got.
void Record(CommandParams& params) {
  // Builds texts such as "4: v{3} 1 2 x 4": the command's number, then one word for each argument,
  // written according to its kind.
  std::string call = std::to_string(static_cast<int>(params.commandNumber)) + ":";
  for (const CommandArgument& argument : params.args) {
    switch (argument.kind) {
      case CommandArgument::kVariable:
        call += " " + std::string(argument.variable.name.View());
        if (argument.variable.element != kNoElement)
          call += "{" + std::to_string(argument.variable.element) + "}";
        break;
      case CommandArgument::kField:
        call += " field" + std::to_string(argument.field.table) + "." +
                std::to_string(argument.field.field);
        break;
      case CommandArgument::kParameter: call += " $" + std::to_string(argument.parameter); break;
      case CommandArgument::kMark: call += " mark" + std::to_string(argument.mark); break;
      case CommandArgument::kFormula: call += " formula"; break;
      // Texts are noted as they are; other values are converted to a longint first.
      default:
        call +=
            " " + (argument.value.type == kZvText ? TextOf(argument.value)
                                                  : std::to_string(ValueToLongint(argument.value)));
    }
  }
  gCalls.push_back(call);
}

// As queries do.
void ReadFormula(CommandParams& params) {
  // The argument holds just the place where the formula starts in the tokens. Turning the line
  // back into text with that place as the selection tells where the formula begins in the text,
  // and all that follows is noted, the closing parenthesis included.
  const LineText line =
      TokensToText({}, params.statementContext->line, params.args[0].formulaStart + 1);
  const std::string call =
      std::to_string(params.Count()) + ": " + line.text.substr(line.selectionStart);
  gCalls.push_back(call);
}

// Commands 1 to 8, with a syntax of each sort.
class CommandCallTest : public MethodsTest {
 protected:
  CommandCallTest() {
    // States are numbered from 1. In command 2, nextA = 2 leads from the number to the text; in
    // command 5, alternative = 2 names the state to try if the argument is no number. Syntax 0 is
    // a filler, so that each command finds its syntax under its own number.
    const std::vector<std::vector<ParameterState>> kSyntaxes = {
        {},                                                           // 0
        {},                                                           // 1 takes nothing
        {{.kind = kNumberParameter, .isRequired = true, .nextA = 2},  // 2 (number, [text])
         {.kind = kStringParameter, .isOptional = true, .isRequired = true}},
        {{.kind = kEndOfArguments, .isOptional = true, .nextA = 2},  // 3 ([table])
         {.kind = kTableParameter, .isOptional = true, .isRequired = true}},
        {{.kind = kVariableParameter, .isRequired = true, .nextA = 2},  // 4 (variable, value...)
         {.kind = kDefinedParameter, .isRequired = true, .nextA = 3},
         {.kind = kDefinedParameter,
          .isOptional = true,
          .transition = kRepeatState,
          .isRequired = true}},
        {{.kind = kNumberParameter, .isRequired = true, .alternative = 2},  // 5 (number | text)
         {.kind = kStringParameter, .isRequired = true}},
        {{.kind = kVariableParameter, .isRequired = true, .nextA = 2},  // 6 (variable, [< or >])
         {.kind = kDirectionParameter, .isOptional = true, .isRequired = true}},
        {{.kind = kFormulaParameter, .isRequired = true}},           // 7 (the rest of the line)
        {{.kind = kVariableOrMethodParameter, .isRequired = true}},  // 8 (variable or $n)
    };
    AddSyntax(kSyntaxes);
    AddStringList(
        8, {"Nothing", "Number text", "Table", "Values", "Either", "Sort", "Rest", "Target"});
    // Needs both the syntax table and the names, so it follows them; handlers are registered
    // afterwards.
    BuildCommandLists();
    for (int16_t i = 1; i <= 8; ++i)
      RegisterCommand(CommandNumber{i}, i == 7 ? ReadFormula : Record);
    gCalls.clear();
  }

  static void AddSyntax(const std::vector<std::vector<ParameterState>>& syntaxes) {
    ByteWriter table;
    // Reserves one 4-byte offset for each syntax, to be filled in when its place is known. With
    // nine syntaxes the first starts at 36. Each has a header of 4 bytes and 12 bytes for each
    // state, so syntax 1 starts at 40, syntax 2 at 44 and syntax 3 at 72.
    table.Zeros(4 * syntaxes.size());
    for (size_t i = 0; i < syntaxes.size(); ++i) {
      table.SetU32(4 * i, static_cast<uint32_t>(table.Size()));
      table.U16(static_cast<uint16_t>(syntaxes[i].size()));
      table.U16(0);
      for (const ParameterState& state : syntaxes[i]) {
        table.U8(state.kind);
        table.U8(0);
        table.U16(static_cast<uint16_t>(state.alternative));
        table.U8(state.isOptional);
        table.U8(state.transition);
        table.U8(state.isRequired);
        table.U8(0);
        table.U16(static_cast<uint16_t>(state.nextA));
        table.U16(static_cast<uint16_t>(state.nextB));
      }
    }
    AddResource(NewHandleOf(table.Data(), static_cast<Size>(table.Size())), "SYNT"_4, 0, nullptr);
  }

  // Returns the last call noted, or the error instead if there was one. An empty result means that
  // no command ran.
  static std::string Call(const char* line) {
    gCalls.clear();
    const int error = ErrorOf(line);
    if (error != 0) return "error " + std::to_string(error);
    return gCalls.empty() ? "" : gCalls.back();
  }
};

TEST_F(CommandCallTest, ReadsArgumentsAsTheSyntaxSays) {
  // Needed for the case with [Customers], which arrives as table 1 with field 0.
  AddTestTable();
  const struct {
    const char* line;
    const char* call;
  } kCases[] = {
      {"Nothing", "1:"},
      {"Number text(1+2)", "2: 3"},
      {"Number text(1;\"a\"+\"b\")", "2: 1 ab"},
      {"Number text", "error 1"},
      {"Number text()", "error 59"},
      {"Number text(\"a\")", "error 59"},
      {"Number text(1;2)", "error 59"},
      {"Number text(1", "error 24"},
      {"Number text(1;\"a\"", "error 58"},
      {"Table", "3:"},
      {"Table()", "3:"},
      {"Table([Customers])", "3: field1.0"},
      {"Values(v;1)", "4: v 1"},
      {"Values(v{3};1;2;\"x\";4)", "4: v{3} 1 2 x 4"},
      {"Values(1;1)", "error 59"},
      {"Either(1)", "5: 1"},
      {"Either(\"one\")", "5: one"},
      {"Either(!01/01/04!)", "error 59"},
      {"Sort(v)", "6: v"},
      {"Sort(v;>)", "6: v mark5"},
      {"Sort(v;<)", "6: v mark4"},
      {"Target(v)", "8: v"},
      {"Target($2)", "8: $2"},
      {"Target(1)", "error 59"},
  };
  for (const auto& it : kCases) EXPECT_EQ(Call(it.line), it.call) << it.line;
}

TEST_F(CommandCallTest, EvaluatesEachArgumentOnce) {
  AddMethod("Count", "n:=n+1\n$0:=\"text\"");
  // "Either" tries a number first and then a text. The method must not run again for the second
  // try, so `n` ends at 1.
  Run("n:=0\nEither(Count)");
  EXPECT_EQ(gCalls, (std::vector<std::string>{"5: text"}));
  EXPECT_EQ(Number("n"), 1);
}

TEST_F(CommandCallTest, LooksAtTheTypesOfEveryCall) {
  AddMethod("Next", "n:=n+1\n$0:=n");
  AddMethod("Call with", "Number text(Next;$1)");
  // Literal arguments differ from call to call, so a check made for "a" must not stand for 3.
  // `Next` has already run when the 3 is refused, which is why the log goes from 2 to 4.
  EXPECT_EQ(ErrorOf("n:=0\nCall with(\"a\")\nCall with(\"b\")\nCall with(3)"), 59);
  EXPECT_EQ(ErrorOf("Call with(\"c\")"), 0);
  EXPECT_EQ(gCalls, (std::vector<std::string>{"2: 1 a", "2: 2 b", "2: 4 c"}));
}

TEST_F(CommandCallTest, KeepsValuesThatLaterArgumentsChange) {
  AddMethod("Change", "t:=\"changed\"\n$0:=1");
  RegisterFunction(CommandNumber{4}, Record);
  // `Change` runs between the two uses of `t`. The first argument must keep "first", although the
  // variable holds "changed" by the time the command is called.
  EXPECT_EQ(Call("t:=\"first\"\nValues(v;t;Change;t)"), "4: v first 1 changed");
}

TEST_F(CommandCallTest, LetsCommandsReadTheRestOfTheLine) {
  // Nothing after the opening parenthesis is evaluated or checked beforehand, so the ";4" is no
  // error and reaches the command as text.
  EXPECT_EQ(Call("Rest(1+2;4)"), "3: 1+2;4)");
}

}  // namespace
}  // namespace zv
