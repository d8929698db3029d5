/*
 * Checks the messages for faulty lines and the syntax tips for the command at the caret. Typed
 * text is lexed into tokens first, and CCurrentCommand::Locate then judges the tokens, or takes a
 * caret offset and returns a tip. BlockCheck remembers open blocks from line to line, so End has
 * to follow the last line to find those never closed.
 */
#include "lang/tokens/line_check.h"

#include <gtest/gtest.h>

#include "lang/tokens/command_syntax.h"
#include "lang/tokens/vocabulary.h"
#include "tests/lang/interp/process/test_structure.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

class LineCheckTest : public testing::Test {
 protected:
  LineCheckTest() {
    OpenTestResources();
    BuildCommandLists();
    AddTestTable();
  }
  static CParser Lex(std::string_view typed) {
    CParser line;
    line.Lex({}, typed);
    return line;
  }
  static std::string FaultOf(std::string_view typed) {
    // The parser dies at the end of this statement, so a LineFault must hold whatever Text needs
    // without its tokens.
    const LineFault fault = CCurrentCommand::Locate(Lex(typed).tokens.get());
    return fault ? fault.Text() : std::string();
  }
};

TEST_F(LineCheckTest, SaysWhatALineLacks) {
  // Counting brackets is not enough: "a)+(b" has one of each, yet the closing one comes first.
  // Comments don't count as values, so "x:=1+  `more" still ends in a bare sign. "For" takes three
  // arguments and accepts a fourth, and "Alert()" is judged like "Alert" with none.
  const std::pair<const char*, const char*> kLines[] = {
      {"", ""},
      {"`anything", ""},
      {"a:=[Customers]Visits+1  `why", ""},
      {"Alret", "\"Alret\" means nothing."},
      {"Alret(1)", "\"Alret\" means nothing."},
      {"a:=[Customers]Nothing", "\"[Customers]Nothing\" means nothing."},
      {"a:=!31/12/2004!", "!31/12/2004! is no date: the month comes first, then day and year."},
      {"Else (a)", "\"Else\" must stand alone in its line."},
      {"a:=1 ;If", "\"If\" must stand at the beginning of its line."},
      {"Alert(\"x\"", "\")\" is missing."},
      {"a)+(b", "\"(\" is missing before \")\"."},
      {"a{1:=2", "\"}\" is missing."},
      {"a[[1:=2", "\"]]\" is missing."},
      {"a=5", "\":=\" is missing."},
      {"x:=", "A value is missing behind a sign."},
      {"x:=1+  `more", "A value is missing behind a sign."},
      {"If", "\"If\" lacks an argument."},
      {"For ($i;1)", "\"For\" lacks an argument."},
      {"For ($i;1;10;2)", ""},
      {"Alert", "\"Alert\" lacks an argument."},
      {"Alert()", "\"Alert\" lacks an argument."},
      {"Alert(\"a\";\"b\";\"c\";\"d\")", "\"Alert\" can't take these arguments."},
      {"Query([Customers];[Customers]Visits=\"x\")", "\"Query\" can't take these arguments."},
      {"Query([Customers];[Customers]Visits;=;\"x\")", ""},
  };
  for (const auto& [line, fault] : kLines) EXPECT_EQ(FaultOf(line), fault) << line;
}

TEST_F(LineCheckTest, TellsOfFieldsThatAreGone) {
  TokenWriter line;
  TokenRecord token;
  token.kind = kFieldToken;
  // Field 99 of table 1 doesn't exist. The token is built by hand because typing an unknown field
  // yields a token of plain text, not a field token.
  token.field = {99, 1, 0, {}};
  line.Append(token);
  token = {};
  token.kind = kAssignment;
  line.Append(token);
  const OwnedHandle tokens = NewTokenStream();
  ASSERT_TRUE(line.Store(tokens.get()));
  EXPECT_EQ(CTokens2Text().ConvertAll({}, tokens.get()), "[Customers]:=");
  EXPECT_EQ(CCurrentCommand::Locate(tokens.get()).Text(), "This field of [Customers] is gone.");
}

TEST_F(LineCheckTest, FollowsBlocks) {
  const auto check = [](const std::vector<const char*>& lines) {
    // Lines count from 0, and the first fault ends the check.
    BlockCheck blocks;
    for (const char* line : lines)
      if (const LineFault fault = blocks.Take(Lex(line).tokens.get()))
        return std::to_string(fault.line) + " " + fault.Text();
    const LineFault fault = blocks.End();
    return fault ? std::to_string(fault.line) + " " + fault.Text() : std::string();
  };
  EXPECT_EQ(check({"Case of", ": (a)", "Else", "If (b)", "Else", "End if", "End case"}), "");
  EXPECT_EQ(check({"a:=1", "End while"}), "1 \"While\" is missing.");
  // While a block is open, a wrong end is reported as the missing end of that block, here "End
  // if". With nothing open, as in the case above, the missing beginning is named.
  EXPECT_EQ(check({"If (a)", "End while"}), "1 \"End if\" is missing.");
  EXPECT_EQ(check({"While (a)", "Else"}), "1 This belongs to no \"If\" and to no \"Case of\".");
  EXPECT_EQ(check({": (a)"}), "0 \"Case of\" is missing.");
  // Of two open blocks the inner one is named.
  EXPECT_EQ(check({"If (a)", "For ($i;1;2)"}), "1 \"End for\" is missing.");
}

TEST_F(LineCheckTest, TellsTheSyntaxOfTheCommandAtTheCaret) {
  gCommandTips = CurResFile();
  for (const char* name : {"Alert", "Length"}) {
    // A tip ends at the return, so "more" must not show up below.
    const std::string tip = std::string(name) + " (text)\rmore";
    AddResource(NewHandleOf(tip.data(), tip.size()), "TEXT"_4, FindCommandByName(name), nullptr);
  }
  const std::string line = "Alert(Length(\"x\");\"y\") `z";
  // The caret stands just before the text searched for. Before "Length" it is at offset 6, already
  // within the parentheses of Alert; before "x" it is at 13, within those of Length. At offset 0
  // and behind the last parenthesis no command surrounds it.
  const auto tipBefore = [&](std::string_view text) {
    return CCurrentCommand::Locate(Lex(line), static_cast<int32_t>(line.find(text)));
  };
  EXPECT_EQ(tipBefore("Alert"), "");
  EXPECT_EQ(tipBefore("Length"), "Alert (text)");
  EXPECT_EQ(tipBefore("\"x"), "Length (text)");
  EXPECT_EQ(tipBefore("\"y"), "Alert (text)");
  EXPECT_EQ(tipBefore("`z"), "");
}

}  // namespace
}  // namespace zv
