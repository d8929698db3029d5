// Tables for which nobody has made forms.

#include <gtest/gtest.h>

#include <regex>

#include "tests/app/client_process.h"
#include "tests/app/sample_server.h"

namespace zv {
namespace {

// Each match takes the line break before a form line but not the one after it. Form lines that
// follow one another are therefore all found, and the remaining lines stay apart.
std::string SampleWithoutForms() {
  return std::regex_replace(PrepareSample(), std::regex("\nform [^\n]*"), "");
}

// What a dump says of a table's forms.
std::string FormsOf(const std::string& dump, int table) {
  // The blank behind the number keeps table 1 from matching table 11. What follows on each such
  // line is collected, with a semicolon after each form.
  const std::regex line("form " + std::to_string(table) + " ([^\n]*)\n");
  std::string forms;
  for (std::sregex_iterator found(dump.begin(), dump.end(), line), end; found != end; ++found)
    forms += (*found)[1].str() + "; ";
  return forms;
}

TEST(DefaultForms, ShowAndEnterTheRecordsOfEachTable) {
  ServerProcess server(SampleWithoutForms());
  ExpectCleanRun(server, R"(
    wait "Companies: 120 of 120"
    png list.png
    click obj "Name" 2 x2
    wait "Entry for Companies"
    png entry.png
    click obj "Name"
    key cmd+a
    type "Nordwind"
    click obj "bOK"
    wait "Companies: 120 of 120"
    click "Tables" 90 40
    wait "People: 240 of 240"
    click obj "Name" 1 x2
    wait "Entry for People"
    png person.png
    key escape
    wait "People: 240 of 240"
    key cmd+q
  )");
  server.Stop();
  const std::string dump = server.Dump();
  EXPECT_EQ(FormsOf(dump, 1), "\"List\" output; \"Entry\" input; ");
  EXPECT_EQ(FormsOf(dump, 2), "\"List\" output; \"Entry\" input; ");
  // Tables 1 and 2 got their forms when their lists were shown. Nobody has opened table 3, so
  // nothing may have been stored for it.
  EXPECT_EQ(FormsOf(dump, 3), "");
  EXPECT_NE(dump.find("\"Nordwind\""), std::string::npos);
}

// The list of tables has room for some ten letters.
TEST(DefaultForms, BelongToTablesWhoseNamesTellThemApart) {
  const auto listOf = [](const std::string& table) {
    ExpectCleanRun(
        ServerProcess("database \"Firm\"\ntable 1 \"Firms\"\nfield 1 \"ID\" longint\ntable 2 \"" +
                      table + "\"\nfield 1 \"ID\" longint\n"),
        "wait \"Firms\"\nidle 10\npng tables.png \"Tables\"\nkey cmd+q\n");
    return ReadScriptFile("tables.png");
  };
  // The first comparison shows that the same names give the same picture; without it, a difference
  // in the second would prove nothing. The two names share their first nine letters, so one that
  // was simply cut off could look like the other.
  const std::string customers = listOf("Customers");
  EXPECT_TRUE(customers == listOf("Customers"));  // pictures say nothing in a report
  EXPECT_TRUE(customers != listOf("Customers closed"));
}

// Who may not design would see no records.
TEST(DefaultForms, AreOfferedWhenADesignerLeaves) {
  ServerProcess server(SampleWithoutForms());
  // Leaving the design asks about each table that has no forms yet. Companies has got its own by
  // being shown, so People comes first and is refused; the next answer then holds for all that are
  // left.
  ExpectCleanRun(server, R"(
    wait "Companies: 120 of 120"
    menu 1702 1
    wait "Explorer"
    menu 1501 2
    idle 10
    click obj "bCancel"           # People
    idle 10
    click obj "bYesForAll"
    wait "Companies: 120 of 120"
    key cmd+q
  )");
  server.Stop();
  const std::string dump = server.Dump();
  EXPECT_EQ(FormsOf(dump, 2), "");
  // The message names the table, as the same check runs for three of them.
  for (const int table : {3, 4, 5})
    EXPECT_EQ(FormsOf(dump, table), "\"List\" output; \"Entry\" input; ") << table;
}

}  // namespace
}  // namespace zv
