// What the user changes in the preferences, and what comes of it, in the whole program.

#include <gtest/gtest.h>

#include "data/structure/structure_prefs.h"
#include "tests/app/client_process.h"
#include "tests/app/program_fixture.h"
#include "tests/app/sample_server.h"

namespace zv {
namespace {

// Scripts drive the whole client against a sample server, and the checks show what a changed
// preference leads to. New keys are tried in the entry of a record, and the start in the design by
// a second client on the same server. The fixture at the end turns the roles round: its user
// changes the setting first, then the test's own process opens the structure and reads what was
// stored.
TEST(Preferences, AnotherKeyThatTypesNothingAcceptsEntriesAtOnce) {
  SampleServer server;
  ExpectCleanRun(server, R"(
    wait "Companies: 120 of 120"
    key "cmd+,"
    wait "Preferences"
    click obj "ftab" "Keys"
    click obj "Btnaccept"
    key a
    click obj "bOK"
    png letter.png
    key enter
    click obj "Btnaccept"
    key escape
    click obj "bOK"
    png taken.png
    key enter
    click obj "Btnaccept"
    key cmd+c
    click obj "bOK"
    png menu.png
    key enter
    click obj "Btnaccept"
    key f5
    png keys.png
    click obj "ftab" "Processes"
    png processes.png
    click obj "ftab" "Temporary Files"
    png files.png
    click obj "ftab" "Database"
    click obj "ftab" "Comparison"
    png comparison.png
    click obj "ftab" "Server"
    png server.png
    click obj "bOK"
    click obj "Name" "Firm 001" x2
    wait "Entry for Companies"
    type "Changed"
    key f5
    wait "Companies: 120 of 120"
    key cmd+q
  )");
  server.Stop();
  // F5, the last key chosen, must have accepted the entry, for nothing else in the script saves
  // the typed name.
  EXPECT_NE(server.Dump().find("Changed"), std::string::npos);
}

TEST(Preferences, AnotherMeaningOfTheWildcardIsConfirmedFirst) {
  SampleServer server;
  ExpectCleanRun(server, R"(
    wait "Companies: 120 of 120"
    key "cmd+,"
    wait "Preferences"
    click obj "ftab" "Database"
    click obj "ftab" "Comparison"
    click obj "bstrcomp"
    click obj "bOK"
    png question.png
    click obj "bCancel"
    wait "Preferences"
    click obj "bOK"
    click obj "bOK"
    wait "Companies: 120 of 120"
    key cmd+q
  )");
}

TEST(Preferences, TheDatabaseMayStartWithItsDesign) {
  SampleServer server;
  ExpectCleanRun(server, R"(
    wait "Companies: 120 of 120"
    key "cmd+,"
    wait "Preferences"
    click obj "vStartup"
    popup "Design"
    png start.png
    click obj "bOK"
    wait "Companies: 120 of 120"
    key cmd+q
  )");
  // The second client waits for the Explorer instead of the list of firms, so the choice has
  // outlived the first program.
  ExpectCleanRun(server, R"(
    wait "Explorer"
    key cmd+q
  )");
}

// First the user in a program of his own; then this one looks at what was stored.
class StoredPreferences : public ProgramTest {
 protected:
  void SetUp() override {
    ExpectCleanRun(fServer, R"(
      wait "Tables"
      key "cmd+,"
      wait "Preferences"
      click obj "ftab" "Entry"
      click obj "pasdetrig"
      click obj "bOK"
      gone "Preferences"
      key cmd+q
    )");
    // Must come after the client's run, else this process could open the structure before the
    // setting is stored.
    ProgramTest::SetUp();
  }
  const ServerProcess fServer;
};

TEST_F(StoredPreferences, BelongToTheStructure) {
  RunApplication(fServer, [] { EXPECT_TRUE(GetStructurePrefs()->runsTableMethods); });
  EXPECT_TRUE(gOpened);
}

}  // namespace
}  // namespace zv
