/*
 * Runs methods that write and read documents, and compares the variables they set with what really
 * stands in the files. Three ways are covered: documents opened by number, variables saved in one
 * go, and the channel. Variables and open documents outlast a single run, so the steps within a
 * test depend on their order and often go on where the step before stopped reading. After each
 * step, both the runtime error and OK count.
 */
#include "platform/ui/ui_test.h"
#include "tests/lang/commands/commands_fixture.h"
#include "tests/lang/commands/test_documents.h"

namespace zv {
namespace {

using namespace std::string_literals;

class DocumentCommandsTest : public CommandsFixture {
 protected:
  // The methods know the file by its colon path in `file`, while File() reads the same one by its
  // host path.
  DocumentCommandsTest() {
    UiTestStart();
    Set("file", TextValue(ColonPathOf("a.txt")));
  }
  static std::string File() { return ReadTestFile(TestFilePath("a.txt")); }
  // OK is read after the whole method, so it tells of the last command that set it.
  static void Expect(const char* method, bool ok, int error = 0) {
    EXPECT_EQ(ErrorOf(method), error) << method;
    EXPECT_EQ(Number("OK"), ok) << method;
  }
};

TEST_F(DocumentCommandsTest, WriteAndReadLines) {
  Expect("doc:=Create document(file)\nSend text(doc;\"one\")\nSend text(doc;Character(10)+\"two\")",
         true);
  // The document is still open here: what is sent reaches the file without waiting for the close.
  EXPECT_EQ(File(), "one\ntwo");
  Expect(
      "Close document(doc)\ndoc:=Append to document(file)\nSend "
      "text(doc;\"!\"+Character(10))\nClose document(doc)",
      true);
  // Mode 2 only reads, which is why sending fails further down.
  Expect("doc:=Open document(file;2)\nReceive text(doc;line;Character(10))", true);
  EXPECT_EQ(Text("line"), "one");
  // A number as the last argument asks for that many characters, a text for all up to it. From
  // \"two!\" this takes \"tw\" and leaves \"o!\" for the next line.
  Expect("Receive text(doc;part;2)", true);
  EXPECT_EQ(Text("part"), "tw");
  Expect("Receive text(doc;line;Character(10))", true);
  EXPECT_EQ(Text("line"), "o!");
  // At the end of the document, OK is 0 and the variable is emptied, but there is no error.
  Expect("Receive text(doc;line;Character(10))", false);
  EXPECT_EQ(Text("line"), "");
  Expect("Send text(doc;\"x\")", false, -61);
  // Once closed, the number no longer stands for a document.
  Expect("Close document(doc)\nReceive text(doc;line;1)", false, -51);
}

TEST_F(DocumentCommandsTest, NobodyGoesOnWithTheDocumentFromBefore) {
  Run("Declare longint array(docs;2)\ndocs{1}:=7\ndoc:=7");
  for (const char* target : {"doc", "docs{1}", "docs{1+0}"}) {
    // A failed opening sets its target to 0, even an array element with a computed index.
    // Otherwise the 7 from before would pass for an open document.
    EXPECT_EQ(ErrorOf(std::string(target) + ":=Open document(file+\"none\")"), -43) << target;
    Run("result:=" + std::string(target));
    EXPECT_EQ(Number("result"), 0) << target;
  }
  // Adding a number to a text fails before the command is called, so here the 7 stays.
  Run("doc:=7\ndoc:=Open document(file+5)");
  EXPECT_EQ(Number("doc"), 7) << "the command didn't run";
}

// The second reader has taken \"a;\" when the start of the file is overwritten. Its next read must
// give the new \"B\", not a \"b\" that it might have read ahead.
TEST_F(DocumentCommandsTest, ReadWhatWasWrittenMeanwhile) {
  Run("doc:=Create document(file)\nSend text(doc;\"a;b;c;\")\nother:=Open document(file;2)\n"
      "Receive text(other;first;\";\")\nClose document(doc)\ndoc:=Open document(file;0)\n"
      "Send text(doc;\"A;B;\")\nReceive text(other;second;\";\")");
  EXPECT_EQ(Text("first"), "a");
  EXPECT_EQ(Text("second"), "B");
}

TEST_F(DocumentCommandsTest, KeepTextsWithinTheirLimit) {
  WriteTestFile("a.txt", std::string(40000, 'x') + "\n");
  Expect("doc:=Open document(file)\nReceive text(doc;line;Character(10))", false, -108);
  // The cut loses nothing: 31999 characters now and 8001 with the next read make up the 40000.
  EXPECT_EQ(Text("line").size(), 31999u);
  Expect("Receive text(doc;line;Character(10))", true);
  EXPECT_EQ(Text("line").size(), 8001u);
  Expect("Receive text(doc;line;0-5)", true);
  // Asking for more than a text can hold is refused before it comes to a cut.
  Expect("Receive text(doc;line;32001)", false, -108);
}

TEST_F(DocumentCommandsTest, TakeNoOtherFileForADocument) {
  PendingRuntimeError() = 0;
  // Resource files have reference numbers, too. Closing one through a document command would take
  // the resources away from the running program.
  const int16_t resources = CurResFile();
  Expect(("Close document(" + std::to_string(resources) + ")").c_str(), false, -51);
  EXPECT_EQ(CurResFile(), resources);
  // OK is set to 1 first, so the 0 must come from the failing command.
  Expect("OK:=1\nClose document(3)", false, -51);
}

TEST_F(DocumentCommandsTest, DeleteDocumentsOnly) {
  WriteTestFile("a.txt", "x");
  std::filesystem::create_directory(TestFilePath("Folder"));
  Expect("Delete document(file)", true);
  Expect("Delete document(file)", false, -43);
  Set("folder", TextValue(ColonPathOf("Folder")));
  // A folder counts as not found here, and it stays.
  Expect("Delete document(folder)", false, -43);
  EXPECT_TRUE(std::filesystem::exists(TestFilePath("Folder")));

  // Nothing is cut: a long path doesn't mean a file whose path is its beginning.
  const std::string name(200, 'n');
  WriteTestFile(name, "x");
  Set("long", TextValue(ColonPathOf(name) + std::string(200, 'n')));
  for (const char* command : {"Delete document(long)", "doc:=Open document(long)",
                              "doc:=Create document(long)", "Save variables(long;file)"})
    Expect(command, false, -37);
  EXPECT_TRUE(std::filesystem::exists(TestFilePath(name)));
}

// One variable for each type that can be saved, and an array, which can't be.
constexpr char kValues[] =
    "real:=1.5\ntext:=\"Zo\x91\"\nempty:=\"\"\ndate:=!12/24/2004!\nflag:=True\nDeclare "
    "longint(long)\n"
    "long:=0-7\ntime:=?01:02:03?\nDeclare string(9;name)\nname:=\"Lima\"\nDeclare real "
    "array(array;3)\n";
// The order matters: the tests read these back into a to h by position. The array is left out.
constexpr char kNames[] = "real;text;empty;date;flag;long;time;name";

TEST_F(DocumentCommandsTest, KeepVariables) {
  Run(kValues);
  Expect(("Save variables(file;"s + kNames + ")").c_str(), true);
  // Nine variables for eight values: the last stays undefined, and the command still succeeds.
  Expect("Load variables(file;a;b;c;d;e;f;g;h;none)", true);
  EXPECT_EQ(Number("a"), 1.5);
  EXPECT_EQ(Text("b"), "Zo\x91");
  EXPECT_EQ(Variable("c").type, kZvText);
  EXPECT_EQ(Variable("d").date.day, 24);
  EXPECT_TRUE(Variable("e").boolean);
  EXPECT_EQ(Variable("f").longint, -7);
  // 1 * 3600 + 2 * 60 + 3 seconds.
  EXPECT_EQ(Variable("g").time, 3723);
  EXPECT_EQ(Variable("h").type, kZvString);
  EXPECT_EQ(Text("h"), "Lima");
  EXPECT_EQ(Variable("none").type, kZvUndefined);

  // What had no value leaves nothing of the one before, and doesn't end the document.
  Run("gone:=1\nlast:=0\nDeclare text(word)\nword:=\"old\"\nDeclare date array(days;1)\n"
      "days{1}:=!12/24/2004!");
  Expect(
      "Save variables(file;nothing;nothing;nothing;long)\n"
      "Load variables(file;gone;word;days{1};last)",
      true);
  EXPECT_EQ(Number("gone"), 0);
  EXPECT_EQ(Variable("word").type, kZvText);
  EXPECT_EQ(Text("word"), "");
  Run("day:=days{1}");
  EXPECT_EQ(Variable("day").date, DateRecord());
  EXPECT_EQ(Number("last"), -7);
  // Nothing is written when one of them can't be.
  Expect("Save variables(file;date;array)", false, 59);
  // The failed saving has left the earlier document in place, so it still loads.
  Expect("Load variables(file;kept;last)", true);
  // The fourth value in the file is the longint -7, which doesn't fit `text`, so that keeps its
  // own.
  Expect("long:=5\nLoad variables(file;a;b;c;text)", false, 54);
  EXPECT_EQ(Text("text"), "Zo\x91");
}

TEST_F(DocumentCommandsTest, RefuseDamagedVariables) {
  Run(std::string(kValues) + "Save variables(file;" + kNames + ")");
  const std::string whole = File();
  Run("real:=7");
  // Even where the first value is complete in the shortened file, `real` must stay 7: variables
  // are set only when all of them could be read.
  for (size_t size = 0; size < whole.size(); size += 3) {
    WriteTestFile("a.txt", whole.substr(0, size));
    Run("Load variables(file;"s + kNames + ")");
    PendingRuntimeError() = 0;
    ASSERT_EQ(Number("OK"), 0) << size;
    ASSERT_EQ(Number("real"), 7) << size;
  }
  // The s suffix keeps the zero byte, at which a plain literal would end as a string.
  WriteTestFile("a.txt", "\x1E\0\xFF\xFF\xFF\xFFxx"s);
  Expect("Load variables(file;real)", false, -39);
}

TEST_F(DocumentCommandsTest, SendValuesThroughTheChannel) {
  Run(kValues);
  Expect("Open channel(12;file)", true);
  Expect(("Send values("s + kNames + ")").c_str(), true);
  // 12 writes a new document, 10 reads one and 11 closes the channel.
  Expect("Open channel(10;file)\nReceive values(a;b;c;d;e;f;g;h)", true);
  EXPECT_EQ(Number("a"), 1.5);
  EXPECT_EQ(Text("b"), "Zo\x91");
  EXPECT_EQ(Variable("d").date.year, 2004);
  EXPECT_EQ(Variable("f").longint, -7);
  EXPECT_EQ(Text("h"), "Lima");
  // All values have been read, so this is the end of the document.
  Expect("Receive values(a)", false);
  Expect(
      "Open channel(12;file)\nSend values(nothing;long)\nOpen channel(10;file)\n"
      "Receive values(b;f)",
      true);
  EXPECT_EQ(Text("b"), "") << "not that of the row before";
  Expect("Open channel(11)", true);
  Expect("Send text(\"x\")", false, -28);
  Expect("Open channel(1000)", false, 29);
}

TEST_F(DocumentCommandsTest, ChangeCharacters) {
  std::string map(256, '\0');
  // Each character stands for itself, except that 'a' becomes 'b' below.
  for (int i = 0; i < 256; ++i) map[static_cast<size_t>(i)] = static_cast<char>(i);
  map['a'] = 'b';
  WriteTestFile("map", map);
  Set("map", TextValue(ColonPathOf("map")));
  Expect("Use character map(map)\nOpen channel(12;file)\nSend text(\"cat\")", true);
  EXPECT_EQ(File(), "cbt");
  // Half a map changes nothing.
  WriteTestFile("map", map.substr(0, 100));
  Expect("Use character map(map;1)", false, -39);
  // The file holds \"cbt\" and is read unchanged, as no map for receiving was taken over.
  Expect("Open channel(10;file)\nReceive text(text;3)", true);
  EXPECT_EQ(Text("text"), "cbt");
}

}  // namespace
}  // namespace zv
