// What the user stops in a method isn't there for its next line: he is asked whether the method
// stops, too, and else nothing is selected.
#include <gtest/gtest.h>

#include <fstream>

#include "tests/app/client_process.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// The methods and the data come from files that Serve writes, so these names must match the ones
// there. Startup starts Main as a process of its own, and Main runs what the test wants to try.
constexpr char kDatabase[] = R"(
database "Stopping"
start user
table 1 "Things"
  field 1 "ID" longint unique
  field 2 "Name" alpha 30 indexed
table 2 "Notes"
  field 1 "Text" alpha 60
method "Startup" from startup.txt
method "Main" from main.txt
method "Note" from note.txt
method "Slow" from slow.txt
method "SlowName" from slowname.txt
method "Hear" from hear.txt
user 1 "Designer" window 24 72 560 400
user 2 "Administrator"
data 1 from things.csv
)";

class StoppingTest : public testing::Test {
 protected:
  // Writes the files that kDatabase names and then starts the server, which needs them. The tested
  // lines follow the opening of the window "First", so a script can tell by this title that Main
  // is still running.
  static ServerProcess Serve(const std::string& method) {
    const auto write = [](const char* name, const std::string& text) {
      std::ofstream(TestHomeFolder() + "/" + name) << text;
    };
    write("startup.txt", "$p:=New process(\"Main\";0;\"Main\")\n");
    write("main.txt", "Open window(300;150;760;400;8;\"First\")\n" + method);
    // Stores a record with its text, OK and the number of selected things. That keeps what a
    // method sees right behind a command, to be read in the dump: "Query 0 0" stands for OK = 0
    // and nothing selected.
    write("note.txt",
          "$seen:=$1+Number to text(OK)+\" \"+Number to text(Records in selection([Things]))\n"
          "Create record([Notes])\n[Notes]Text:=$seen\nSave record([Notes])\n");
    // Each call waits, so a formula over 60 things takes long enough for the button "bStop" to
    // appear and be clicked.
    write("slow.txt", "Delay process(Current process;10)\n$0:=True\n");
    write("slowname.txt", "Delay process(Current process;10)\n$0:=\"Changed\"\n");
    write("hear.txt", "Note(\"heard \"+Number to text(Error)+\" \")\n");
    std::string things = "ID,Name\n";
    // Of the numbers 1 to 60 a search for less than 5 would find four, so a count of 0 can't be
    // its normal result.
    for (int i = 1; i <= 60; ++i) things += std::to_string(i) + ",Thing\n";
    write("things.csv", things);
    return ServerProcess(kDatabase);
  }
  // The server is stopped first, as the dump is of what it has stored. The part from "Notes" on
  // holds the records that Note made.
  static std::string Notes(ServerProcess& server) {
    server.Stop();
    const std::string dump = server.Dump();
    return dump.substr(dump.find("\"Notes\""));
  }
};

constexpr char kStopsASearch[] = "35 -9994\n36 -9994";  // as it comes when the user does it

// Three commands are stopped by the server's answer and one by a click on "bStop". Each time "bOK"
// lets the method go on. The titles "Second" and "Third" are set between them, so the script knows
// which question it is answering.
TEST_F(StoppingTest, AMethodThatGoesOnFindsNothingSelected) {
  ServerProcess server = Serve(
      "Select all records([Things])\nQuery([Things];[Things]ID;<;5)\nNote(\"Query \")\n"
      "Set window title(\"Second\")\n"
      "Select all records([Things])\nOrder by([Things]Name;>)\nNote(\"Sort \")\n"
      "Set window title(\"Third\")\n"
      "Set query destination(3;vCount)\nvCount:=7\n"
      "Query([Things];[Things]ID;<;5)\nNote(\"Count \"+Number to text(vCount)+\" \")\n"
      "Set query destination(0)\n"
      "Select all records([Things])\nQuery by formula([Things];Slow)\nNote(\"Formula \")\n");
  server.Refuse(kStopsASearch);
  ExpectCleanRun(server, R"steps(
    wait "First"
    wait obj "bOK"
    png stopped.png
    click obj "bOK"
    wait "Second"
    click obj "bOK"
    wait "Third"
    click obj "bOK"
    wait obj "bStop"
    click obj "bStop"
    gone obj "bStop"
    click obj "bOK"
    gone "Third"
    quit
  )steps");
  const std::string notes = Notes(server);
  // vCount was 7 before its query, so the -1 was put there by the stopped query. The number behind
  // "Count -1 0 " is left open, because that query wasn't to change the selection.
  for (const char* note : {"\"Query 0 0\"", "\"Sort 0 0\"", "\"Count -1 0 ", "\"Formula 0 0\""})
    EXPECT_NE(notes.find(note), std::string::npos) << note << " in " << notes;
}

TEST_F(StoppingTest, EscapeEndsTheMethod) {
  // Each line gets a database of its own, so a note of one round can't show up in the next.
  for (const std::string line :
       {"Query([Things];[Things]ID;<;5)", "Query by formula([Things];Slow)",
        "Apply formula([Things];[Things]Name:=SlowName)"}) {
    SCOPED_TRACE(line);
    ServerProcess server = Serve("Select all records([Things])\n" + line + "\nNote(\"went on\")\n");
    server.Refuse(kStopsASearch);
    // A plain query is stopped by the server's answer at once. The two formulas run record by
    // record and have to be stopped by "bStop" first. "Query by formula(" doesn't begin with
    // "Query(", so it counts with them.
    const bool isSearched = line.starts_with("Query(");
    ExpectCleanRun(server,
                   std::string(isSearched ? "" : "wait obj \"bStop\"\nclick obj \"bStop\"\n") +
                       "wait obj \"bOK\"\npng asked.png\nkey escape\ngone \"First\"\nquit\n");
    // The note stands right behind the stopped line. If it is missing, Escape has ended the method
    // there.
    EXPECT_EQ(Notes(server).find("went on"), std::string::npos);
  }
}

// With an error method the user isn't asked: Hear finds -9994 in Error, and the method goes on
// with its next line. The one "bOK" that is clicked belongs to the Alert at the end, which comes
// after both notes are stored.
TEST_F(StoppingTest, AnErrorMethodHearsOfIt) {
  ServerProcess server = Serve(
      "Set error method(\"Hear\")\nSelect all records([Things])\n"
      "Query([Things];[Things]ID;<;5)\nNote(\"then \")\nAlert(\"That is all.\")\n");
  server.Refuse(kStopsASearch);
  ExpectCleanRun(server, "wait obj \"bOK\"\nclick obj \"bOK\"\ngone \"First\"\nquit\n");
  const std::string notes = Notes(server);
  EXPECT_NE(notes.find("heard -9994 0 0"), std::string::npos) << notes;
  EXPECT_NE(notes.find("then "), std::string::npos) << notes;
}

}  // namespace
}  // namespace zv
