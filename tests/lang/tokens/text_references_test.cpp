/*
 * Checks that references in angle brackets are replaced by the values of variables, and that a "#"
 * code in a default value is turned into a stamp. The fixture adopts the test as a process before
 * it sets variables, some for the process and one for all processes.
 */
#include "lang/tokens/text_references.h"

#include <gtest/gtest.h>

#include "lang/interp/process/process_start.h"
#include "lang/interp/process/task_user.h"
#include "tests/lang/values/test_values.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

class TextReferencesTest : public testing::Test {
 protected:
  TextReferencesTest() {
    OpenTestResources();
    InstallTaskUsers();
    AdoptProcess("test", kInternalProcess);
    Set("name", TextValue("Anna"));
    Set("sum", RealValue(1234.5));
    // This value holds references itself; they must come out untouched, as inserted text isn't
    // searched again.
    Set("mail", TextValue("Ann <ann@web.de>, <<>all> <sum> <"));
    SetVariableByName(kInterprocessScope, "all", LongValue(7));
  }
  static void Set(PView name, OwnedValue value) {
    SetVariableByName(kProcessScope, name, std::move(value));
  }
  static std::string Substitute(std::string_view text) {
    return SubstituteTextReferences(text, {}, nullptr);
  }
};

TEST_F(TextReferencesTest, PutsValuesInPlaceOfNames) {
  // An undefined variable leaves nothing, a "<" that opens no reference stays, and a format may
  // follow the name behind a semicolon.
  const struct {
    const char* text;
    const char* result;
  } kCases[] = {
      {"plain", "plain"},
      {"a < b", "a < b"},
      {"Dear <name>!", "Dear Anna!"},
      {"<sum;###,##0.00>", "1,234.50"},
      {"<<>all> of <name>", "7 of Anna"},
      {"<>x<nobody>y", "xy"},
      {"1 < 2 <name>", "1 < 2 Anna"},
      {"To <mail> b> <name>", "To Ann <ann@web.de>, <<>all> <sum> < b> Anna"},
  };
  for (const auto& it : kCases) EXPECT_EQ(Substitute(it.text), it.result) << it.text;
}

TEST_F(TextReferencesTest, StampsDefaultValues) {
  // A code changes the type of the whole value, so "at #H" becomes a time; an unknown "#x" is
  // dropped.
  EXPECT_EQ(InsertDefaultValueStamp("No. #", {}).text, "No. #");
  EXPECT_EQ(InsertDefaultValueStamp("#d", {}).type, kZvDate);
  EXPECT_EQ(InsertDefaultValueStamp("at #H", {}).type, kZvTime);
  EXPECT_EQ(InsertDefaultValueStamp("a#xb", {}).text, "ab");
}

}  // namespace
}  // namespace zv
