// Whatever a document holds, methods read it, or leave everything as it was.
#include "tests/lang/commands/record_commands_fixture.h"
#include "tests/lang/commands/test_documents.h"
#include "tests/support/damage.h"

namespace zv {
namespace {

// One way to read a document, as pieces of method source that share their variables from one run
// to the next.
struct Reader {
  const char* write;  // into the document `file`
  // Runs before each damaged document, so that what an earlier round did manage to load doesn't
  // count as a change.
  const char* prepare;
  const char* read;
  const char* note;  // sets `seen` to what may not change unless OK is 1
};

// Closing the channel sets OK as well, so those readers keep the result of the reading in `ok` and
// put it back. The list reader sets OK itself from the 0 that stands for no list. The record
// reader saves and counts, so a record received halfway would show up as one more. The last one
// notes how far the size is from the one loaded, which must stay 0 if expanding fails.
constexpr Reader kReaders[] = {
    {"t:=\"Rio\"\nd:=!12/24/2004!\nSave variables(file;t;d)", "x:=\"kept\"",
     "Load variables(file;x;y)", "seen:=x"},
    {"Open channel(12;file)\nt:=\"Rio\"\nSend values(t)\nOpen channel(11)", "x:=\"kept\"",
     "Open channel(10;file)\nReceive values(x)\nok:=OK\nOpen channel(11)\nOK:=ok", "seen:=x"},
    {"Select all records\nOpen channel(12;file)\nSend record to channel\nOpen channel(11)",
     "Select all records\nLast record",
     "Open channel(10;file)\nReceive record from channel\nok:=OK\nOpen channel(11)\nOK:=ok",
     "Save record\nseen:=Number to text(Records in table)"},
    {"Select all records\nCreate set(\"s\")\nSave set(\"s\";file)", "Create empty set(\"s\")",
     "Load set(\"s\";file)", "seen:=Number to text(Records in set(\"s\"))"},
    {"Declare text array(a;2)\na{2}:=\"Lima\"\nDeclare BLOB(b)\nVariable to BLOB(a;b)\n"
     "BLOB to document(file;b)",
     "x:=\"kept\"", "Document to BLOB(file;b)\nBLOB to variable(b;x)", "seen:=x"},
    {"l:=New list\nAppend to list(l;\"apples\";1;New list;True)\nDeclare BLOB(b)\n"
     "List to BLOB(l;b)\nBLOB to document(file;b)",
     "x:=0",
     "Document to BLOB(file;b)\nx:=BLOB to list(b)\nIf (x=0)\nOK:=0\nElse\nOK:=1\nClear "
     "list(x)\nEnd if",
     "seen:=Number to text(x)"},
    {"Declare BLOB(b)\nText to BLOB(\""
     "aaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaa"
     "\";b;3)\nCompress BLOB(b)\nBLOB to document(file;b)",
     "Set BLOB size(b;0)\nsize:=0", "Document to BLOB(file;b)\nsize:=BLOB size(b)\nExpand BLOB(b)",
     "seen:=Number to text(BLOB size(b)-size)"},
};

using DamagedDocumentsTest = RecordCommandsFixture;

TEST_F(DamagedDocumentsTest, ChangeNothingUnlessTheyCanBeRead) {
  // The fixed seed makes a failing round come back in the next run.
  std::mt19937 random(7);
  Run("file:=\"" + ColonPathOf("a.bin") + "\"");
  for (const Reader& reader : kReaders) {
    SCOPED_TRACE(reader.read);
    EXPECT_EQ(ErrorOf(reader.write), 0);
    const std::string whole = ReadTestFile(TestFilePath("a.bin"));
    ASSERT_FALSE(whole.empty());
    for (int round = 0; round < 200; ++round) {
      // Damage is done to the whole document again each time, so it doesn't add up over the 200
      // rounds.
      WriteTestFile("a.bin", Damaged(whole, random));
      Run(std::string(reader.prepare) + "\n" + reader.note);
      const std::string before = Text("seen");
      Run(reader.read);
      // Errors are expected here, and one left pending would reach into the next run.
      PendingRuntimeError() = 0;
      if (Number("OK") != 0) continue;  // it may still make sense
      Run(reader.note);
      ASSERT_EQ(Text("seen"), before) << round;
    }
  }
}

}  // namespace
}  // namespace zv
