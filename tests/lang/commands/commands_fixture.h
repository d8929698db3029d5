// Commands in a process, as methods call them.
#pragma once

#include <string>
#include <vector>

#include "lang/commands/commands.h"
#include "lang/interp/run/dispatcher.h"
#include "tests/lang/interp/run/test_methods.h"

namespace zv {

class CommandsFixture : public MethodsTest {
 protected:
  CommandsFixture() { InstallCommands(); }

  static OwnedValue TextValue(std::string_view text) {
    OwnedValue value;
    SetValueFromText(text, value);
    return value;
  }

  struct TextCase {
    const char* expression;
    const char* text;
  };
  // Assigns each expression to result and reads it as text. The error is checked first, since a
  // line that fails could leave result as the case before set it.
  static void ExpectTexts(const std::vector<TextCase>& cases) {
    for (const TextCase& c : cases) {
      EXPECT_EQ(ErrorOf(std::string("result:=") + c.expression), 0) << c.expression;
      EXPECT_EQ(Text("result"), c.text) << c.expression;
    }
  }

  struct NumberCase {
    const char* expression;
    double number;
  };
  // Works like ExpectTexts, but compares doubles exactly, with no tolerance. An expression whose
  // result is rounded has to give the very same double as its number.
  static void ExpectNumbers(const std::vector<NumberCase>& cases) {
    for (const NumberCase& c : cases) {
      EXPECT_EQ(ErrorOf(std::string("result:=") + c.expression), 0) << c.expression;
      EXPECT_EQ(Number("result"), c.number) << c.expression;
    }
  }
};

}  // namespace zv
