// Texts that are checked when their field is left, and dragged to other places.
#include <gtest/gtest.h>

#include "tests/app/client_process.h"
#include "tests/app/sample_server.h"

namespace zv {
namespace {

// Both runs use one server, since the second depends on what the first has stored. In the first,
// "butAdd" teaches the word "Zorblatt". The second types it into another record and goes on to
// "bOK" without dealing with a window "Spelling", which would be in its way if the word were still
// unknown.
TEST(TextsTest, AreCheckedAndDragged) {
  SampleServer server;
  ExpectCleanRun(server, R"(
    wait "Companies"
    click obj "Name" 2 x2
    click obj "Notes"
    type "teh"
    key tab
    wait "Spelling"
    quit                                   # ends the check, and asks about the record
    gone "Spelling"
    wait ""
    key escape
    click obj "Notes"
    key cmd+a
    type "We recieve teh goods from Zorblatt."
    key tab
    wait "Spelling"
    png texts_01.png
    click obj "butChange"
    click obj "ListSuggestions" "the" x2   # a double click changes at once
    move obj "butAdd"
    idle 90
    png texts_02.png
    click obj "butAdd"
    gone "Spelling"
    png texts_03.png
    click obj "Notes"
    key cmd+a
    type "Harbor is new."
    click "Entry for" 440 28 x2            # the first word
    idle 35                                # or the next press would be a third click
    drag "Entry for" 440 28 600 28         # behind the text
    png texts_04.png
    idle 35
    drag "Entry for" 490 28 300 63         # behind the name
    idle 10
    png texts_05.png
    drag "Entry for" 190 63 150 127        # into the masked phone
    png texts_06.png
    key cmd+z
    click obj "Phone"
    key cmd+a                              # empties the mask
    key backspace
    click obj "bOK"
    key cmd+q
  )");
  // What was learned holds for good.
  ExpectCleanRun(server, R"(
    wait "Companies"
    click obj "Name" 3 x2
    click obj "Notes"
    type "Zorblatt."
    key tab
    idle 10
    click obj "bOK"
    key cmd+q
  )");
  server.Stop();
  const std::string dump = server.Dump();
  // "Harbor is new." has become " is new.Harbor" by dragging the first word behind the text. The
  // name must still be "Firm 002" in spite of the later drags, and the phone is empty because the
  // script clears it before "bOK".
  EXPECT_NE(
      dump.find(R"((2, "Firm 002", 1987-03-03, "", 11900, no, "customer", " is new.Harbor", )"),
      std::string::npos);
}

}  // namespace
}  // namespace zv
