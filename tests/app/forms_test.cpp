// Stars, arrows, splitter and slider of the sample's forms, and a firm that is made on the way.
#include <gtest/gtest.h>

#include "tests/app/client_process.h"
#include "tests/app/sample_server.h"

namespace zv {
namespace {

// Scripts are played in entry forms, and the records are then looked up in the dump of the stopped
// server. The first test changes a firm and makes another while a person is entered. The other two
// use a changed sample whose user may not add firms, and follow a person's firm number until it is
// one that exists. In each of those the number 7 must be stored in the end.
TEST(Forms, AnAfternoonWithTheSample) {
  SampleServer server({"--trace"});
  ExpectCleanRun(server, R"(
    wait "Companies"
    click obj "Name" 2 x2
    png 01.png
    click obj "vRating"
    popup 5                            # its fifth cell
    click obj "Active"
    drag "Entry for" 500 110 500 70    # the splitter
    png 02.png
    click obj "bNext"
    png 03.png
    click obj "bPrevious"
    png 04.png
    click obj "bCancel"
    click "Tables" 90 40
    wait "People"
    menu 1800 2                        # new person
    click obj "Name"
    type "Dora"
    click obj "Company"
    type "999"
    key tab
    png 05.png
    click obj "no"                     # the number stays, to be corrected
    key tab
    click obj "yes"
    click obj "Name"
    type "Ostwind"
    png 06.png
    click obj "bOK"
    drag "Entry for" 135 123 231 123   # the slider
    png 07.png
    click obj "bOK"
    click obj "bCancel"
    key cmd+q
  )");
  server.Stop();
  const std::string dump = server.Dump();
  // The fifth cell of vRating is stored as 4, since the form shows the rating plus one. Firm 999
  // was made from within the person's form, and the person keeps that number. The person's record
  // is looked for from its second value on, so its own number doesn't matter.
  for (const char* record :
       {R"((2, "Firm 002", 1987-03-03, "5550002", 11900, yes, "customer", "", 4))",
        R"((999, "Ostwind",)", R"(, 999, "Dora", 0 bytes, 20, { }))"})
    EXPECT_NE(dump.find(record), dump.npos) << record;
}

// The user is Ann, who can't make firms. Each person has one.
std::string SampleForAnn() {
  std::string text = PrepareSample();
  // The place must occur in the sample's text, and the first match counts. Without a match, npos
  // plus the length would wrap round to a small index and the text would land somewhere near the
  // beginning.
  const auto putBehind = [&](std::string_view place, std::string_view added) {
    text.insert(text.find(place) + place.size(), added);
  };
  putBehind("user 1 \"Designer\"", " password \"secret\"");
  // Adding firms is left to group 1, which is appended below without members, so Ann isn't in it.
  putBehind("table 1 \"Companies\"\n", "access add 1\n");
  putBehind("field 2 \"Company\" longint -> 1.1 auto-one auto-many copy", " mandatory");
  return text + "user 3 \"Ann\"\ngroup \"Office\"\nresource 'dusr' -1 hex 00000003\n";
}

// OK doesn't take the person away from his firm.
TEST(Forms, AWrongNumberStaysToBeCorrectedWhereNoFirmCanBeMade) {
  ServerProcess server(SampleForAnn());
  ExpectCleanRun(server, R"(
    wait "Companies"
    click "Tables" 90 40
    wait "People"
    menu 1800 2                        # new person
    click obj "Name"
    type "Dora"
    click obj "Company"
    type "999"
    click obj "bOK"
    idle 10
    key return                         # there is no such firm
    idle 10
    png refused.png
    click obj "Company"
    key cmd+a
    type "7"
    click obj "bOK"
    click obj "bCancel"
    key cmd+q
  )");
  server.Stop();
  // The record has 7 and not 999: OK was refused the first time, and the form stayed open with the
  // person's name still in it.
  EXPECT_NE(server.Dump().find(", 7, \"Dora\""), std::string::npos);
}

// He may look for it while he enters the rest.
TEST(Forms, AnEmptiedNumberMayWaitUntilOKWhereNoFirmCanBeMade) {
  // The 9 is deleted again, so the number is empty when the user goes on to the name. That must
  // not be held up. Because the relation is mandatory, OK is where the missing firm is reported.
  ServerProcess server(SampleForAnn());
  ExpectCleanRun(server, R"(
    wait "Companies"
    click "Tables" 90 40
    wait "People"
    menu 1800 2                        # new person
    click obj "Company"
    type "9"
    key backspace
    click obj "Name"
    type "Dora"
    click obj "bOK"
    idle 10
    key return                         # the firm is missing
    idle 10
    click obj "Company"
    key cmd+a
    type "7"
    click obj "bOK"
    click obj "bCancel"
    key cmd+q
  )");
  server.Stop();
  EXPECT_NE(server.Dump().find(", 7, \"Dora\""), std::string::npos);
}

}  // namespace
}  // namespace zv
