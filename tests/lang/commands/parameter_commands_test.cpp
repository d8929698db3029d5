/*
 * Sets parameters of the database through the language and reads back what is really held. Plain
 * ones go through After, those of a table are set and read with the table named. The scheduler's
 * packed times are decoded directly, without a command. Commands for processes on the server are
 * tried where the server runs none.
 */
#include "lang/interp/scheduler/scheduler_settings.h"
#include "net/link/database_parameters.h"
#include "tests/lang/commands/record_commands_fixture.h"
#include "toolbox/core/preferences.h"
#include "web/server/web_parameters.h"

namespace zv {
namespace {

class ParameterCommandsTest : public RecordCommandsFixture {
 protected:
  void SetUp() override {
    RecordCommandsFixture::SetUp();
    InstallDatabaseParameters();
    InstallWebParameters();
    ASSERT_TRUE(OpenPreferencesFile());
  }

  // Gives the value held afterwards, which differs from the one sent if that was out of range.
  static int32_t After(int32_t selector, int32_t value) {
    const std::string number = std::to_string(selector);
    Run("Set database parameter(" + number + ";" + std::to_string(value) + ")");
    return static_cast<int32_t>(Evaluate("Database parameter(" + number + ")"));
  }
};

TEST_F(ParameterCommandsTest, AreHeldWithinTheirLimits) {
  // The order matters: -1 is refused, so the 5 of the line before is still there. Port 0 becomes
  // 80, and 5000 is raised to 100000.
  EXPECT_EQ(After(kNetworkTimeoutParameter, 5), 5);
  EXPECT_EQ(After(kNetworkTimeoutParameter, -1), 5);
  EXPECT_EQ(After(kWebPortParameter, 8080), 8080);
  EXPECT_EQ(After(kWebPortParameter, 0), 80);
  EXPECT_EQ(After(kLargestWebRequestParameter, 5000), 100000);
  EXPECT_EQ(After(kWebAddressParameter, 0x0100007F), 0x0100007F);
  EXPECT_EQ(After(kRealDigitsParameter, 3), 3);
  EXPECT_EQ(After(kClientWebLogParameter, 2), 0);
}

// For each table, and still there for the next client.
TEST_F(ParameterCommandsTest, AreTheServersOtherwise) {
  Run("Set database parameter([People];31;7)");
  EXPECT_EQ(Evaluate("Database parameter([People];31)"), 7);
  EXPECT_EQ(Evaluate("Database parameter(31)"), 0);
}

TEST_F(ParameterCommandsTest, PackTheSchedulersTimes) {
  const auto expect = [](int32_t code, SchedulerSettings settings) {
    EXPECT_EQ(DecodeSchedulerSetting(code), settings) << std::hex << code;
  };
  // The lowest byte is taken as it is, and the other two count in units of 256. In the next case
  // 0x7F would exceed the 2 beside it and is lowered to 2.
  expect(0x00050A03, {3, 5 * 256, 10 * 256});
  expect(0x007F0203, {3, 2 * 256, 2 * 256});
  expect(-1, {5, 0, 256});
  expect(-3, {0, 256, 4096});
}

// This server runs no processes of the language.
TEST_F(ParameterCommandsTest, ProcessesOfTheServerHaveNoVariables) {
  EXPECT_EQ(ErrorOf("Set process variables(-3;vA;1;vB)"), 54);
  EXPECT_NE(ErrorOf("Set process variables(-3;vA;1)"), 0);
  // A failed call must leave vB as it was, which the next line checks.
  EXPECT_NE(ErrorOf("vB:=2\nGet process variables(-3;vA;vB)"), 0);
  EXPECT_EQ(Number("vB"), 2);
  EXPECT_EQ(Evaluate("Execute on server(\"Method\";0)"), 0);
  EXPECT_EQ(Evaluate("Process number(\"Nobody\";*)"), 0);
  EXPECT_GE(Evaluate("User count"), 1);
}

}  // namespace
}  // namespace zv
