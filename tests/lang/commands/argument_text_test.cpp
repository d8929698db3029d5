/*
 * Checks how values turn into text and text back into values. Copy runs a script that sets up
 * "from" and "to", reads the first as text and writes that text to the second, as a command would
 * do with its arguments. The type "to" has before the copy decides how the text is read. That is
 * why many scripts clear it and give it a new type before they go on.
 */
#include "lang/commands/argument_text.h"

#include "lang/values/array_value.h"
#include "tests/lang/commands/commands_fixture.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

class ArgumentTextTest : public CommandsFixture {
 protected:
  // As a command does that is given the variables "from" and "to", or an element of "to".
  static void Copy(const std::string& before, int32_t element = kNoElement) {
    Run(before);
    CommandArgument arguments[2];
    arguments[0].kind = arguments[1].kind = Designation::kVariable;
    arguments[0].variable = {.name = "from", .scope = kProcessScope};
    arguments[1].variable = {.name = "to", .element = element, .scope = kProcessScope};
    OwnedValue result;
    const CommandParams params{.result = result, .args = arguments};
    SetArgumentFromText(params, 2, GetArgumentText(params, 1));
  }
};

TEST_F(ArgumentTextTest, EveryTypeBecomesText) {
  // The texts follow the types: a date gets midnight as its time, a time gets a date of zeros, and
  // the byte 0x91 passes through unchanged.
  const std::initializer_list<std::pair<const char*, const char*>> cases = {
      {"\"Zo\x91\"", "Zo\x91"},
      {"12.5", "12.5"},
      {"!03/15/2004!", "2004-03-15T00:00:00"},
      {"?01:02:05?", "0000-00-00T01:02:05"},
      {"Character(65)", "A"},
  };
  for (const auto& [value, text] : cases) {
    Copy(std::string("to:=\"\"\nfrom:=") + value);
    EXPECT_EQ(Text("to"), text) << value;
  }
  // A variable without a value gives an empty text, which still replaces the "x".
  Copy("Clear variable(from)\nto:=\"x\"");
  EXPECT_EQ(Text("to"), "");
}

TEST_F(ArgumentTextTest, TextsBecomeWhatTheVariableHolds) {
  Copy("from:=\"12.5\"\nDeclare real(to)");
  EXPECT_EQ(Variable("to").real, 12.5);
  Copy("from:=\"12\"\nClear variable(to)\nDeclare longint(to)");
  EXPECT_EQ(Variable("to").type, kZvLongint);
  EXPECT_EQ(Number("to"), 12);
  // Fractions are cut, and 3000000000 lies above the largest longint, 2147483647, and ends there.
  for (const auto& [number, whole] : {std::pair{"3.0", 3}, {"2.5", 2}, {"3000000000", INT32_MAX}}) {
    Copy(std::string("from:=\"") + number + "\"\nClear variable(to)\nDeclare longint(to)");
    EXPECT_EQ(Number("to"), whole) << number;
  }
  // The comparison makes "to" a boolean that is false, so true can only come from the text.
  Copy("from:=\"1\"\nClear variable(to)\nto:=(1=2)");
  EXPECT_TRUE(Variable("to").boolean);
  // Just the day is taken: neither a time nor a zone may move it. The other date in "to" would
  // show a copy that did nothing.
  for (const char* date : {"2004-03-15", "2004-03-15T10:00:00", "2004-03-15+01:00", "03/15/2004"}) {
    Copy(std::string("from:=\"") + date + "\"\nClear variable(to)\nto:=!01/02/2003!");
    EXPECT_EQ(Variable("to").date, (DateRecord{15, 3, 2004})) << date;
  }
  Copy("from:=\"01:02:05\"\nClear variable(to)\nto:=?00:00:00?");
  // 1 * 3600 + 2 * 60 + 5 seconds.
  EXPECT_EQ(Variable("to").time, 3725);
  Copy("from:=\"abc\"\nClear variable(to)\nDeclare BLOB(to)");
  EXPECT_EQ(Variable("to").type, kZvBlob);
  EXPECT_EQ(ValueToText(Variable("to")), "abc");

  // Without a type of its own, "to" takes the text as it is, at the full length of 32000.
  Copy("from:=\"x\"*32000\nfrom:=from\nClear variable(to)");
  EXPECT_EQ(Text("to"), std::string(32000, 'x'));
}

TEST_F(ArgumentTextTest, NumbersHaveAPointOnEveryDesktop) {
  // Under these settings the point separates thousands, so reading "1234.5" by them would give
  // 12345. Text from values always has a decimal point, and both ways of writing are read back.
  gSettings.decimalSeparator = ',';
  gSettings.thousandsSeparator = '.';
  Copy("to:=\"\"\nfrom:=1234.5");
  EXPECT_EQ(Text("to"), "1234.5");
  for (const char* text : {"1234.5", "1234,5"}) {
    Copy(std::string("from:=\"") + text + "\"\nDeclare real(to)");
    EXPECT_EQ(Variable("to").real, 1234.5) << "also as desktops with a comma wrote it";
  }
}

TEST_F(ArgumentTextTest, ElementsKeepTheirType) {
  // The element stays a longint, so the text "7" has to become a number.
  Copy("from:=\"7\"\nDeclare longint array(to;2)", 2);
  EXPECT_EQ(GetArrayElementAsLong(Variable("to"), 2), 7);
}

}  // namespace
}  // namespace zv
