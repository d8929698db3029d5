/*
 * Stores scheduler settings, reconnects, lets the server refuse while they are put to use, and
 * then checks that a load still gives the values written.
 */
#include "lang/interp/scheduler/scheduler_settings.h"

#include "tests/data/pseudores/structure_fixture.h"

namespace zv {
namespace {

using SchedulerSettingsTest = StructureResourcesTest;

TEST_P(SchedulerSettingsTest, StayWhenTheyCantBeRead) {
  constexpr int16_t kOfClients = -1;
  const SchedulerSettings own{.eventInterval = 7, .busySleep = 512, .maximumSleep = 2560};
  ASSERT_EQ(WriteSchedulerPrefs(kOfClients, own), 0);
  Disconnect();
  Connect();
  server.Refuse("24 -10605");
  UseStoredSchedulerSettings();
  server.Refuse("");
  SchedulerSettings stored;
  ASSERT_EQ(LoadSchedulerSetting(kOfClients, stored), 0);
  // Had the refused call written other values back, this comparison would fail.
  EXPECT_TRUE(stored == own);
}

INSTANTIATE_TEST_SUITE_P(Server, SchedulerSettingsTest,
                         testing::Values(std::vector<std::string>{}));

}  // namespace
}  // namespace zv
