// Commands on records, against a server with the tables "Firms" and "People".
#pragma once

#include <string>

#include "lang/commands/commands.h"
#include "tests/data/records/records_fixture.h"
#include "tests/lang/interp/run/record_methods.h"

namespace zv {

class RecordCommandsFixture : public WithRecordMethods<RecordsTest> {
 protected:
  // Commands that name no table mean Firms from here on. The language and its commands must be
  // there before Run can set that.
  void SetUp() override {
    RecordsTest::SetUp();
    StartLanguage();
    InstallCommands();
    Run("Default table([Firms])");
  }

  // Goes through the variable "result", so each call overwrites the last value. Booleans come back
  // as 1 or 0, and an error fails the test.
  static double Evaluate(const std::string& expression) {
    EXPECT_EQ(ErrorOf("result:=" + expression), 0) << expression;
    const TypedValue& result = Variable("result");
    return result.type == kZvBoolean ? result.boolean : ValueToReal(result);
  }
  static std::string Name() {
    Run("name:=[Firms]Name");
    return Text("name");
  }
};

}  // namespace zv
