/*
 * Runs the commands for files, folders, programs and the system, and checks their effect on the
 * disk as well as OK and the error. Before each test, a.txt and an empty Folder are laid out, and
 * the methods know them by colon paths in variables. Each test then lists, copies, moves or
 * changes them, often over several runs that build on one another. Host paths, which begin with a
 * slash, are used to look at the same files from outside. A few tests start real programs or use a
 * second disk, so they depend on the machine.
 */
#include "platform/ui/ui_test.h"
#include "tests/lang/commands/commands_fixture.h"
#include "tests/lang/commands/test_documents.h"

namespace zv {
namespace {

using namespace std::string_literals;

class FileCommandsTest : public CommandsFixture {
 protected:
  FileCommandsTest() {
    Set("a", TextValue(ColonPathOf("a.txt")));
    // Nothing stands at this path yet: b is where copies and aliases go.
    Set("b", TextValue(ColonPathOf("b.txt")));
    Set("folder", TextValue(ColonPathOf("Folder")));
    std::filesystem::create_directory(TestFilePath("Folder"));
    WriteTestFile("a.txt", "first");
  }
  static std::string Read(const std::string& name) { return ReadTestFile(TestFilePath(name)); }
  static void Expect(const std::string& method, bool ok, int error = 0) {
    EXPECT_EQ(ErrorOf(method), error) << method;
    EXPECT_EQ(Number("OK"), ok) << method;
  }
};

TEST_F(FileCommandsTest, ListFolders) {
  // Longer than the 31 characters that names on old Mac disks could have.
  WriteTestFile("Folder/"s + std::string(40, 'n'), "");
  std::filesystem::create_directory(TestFilePath("Folder/Sub"));
  // Sub isn't among the documents, and the document isn't among the folders below.
  Expect("List documents(folder;names)\nname:=names{1}", true);
  EXPECT_EQ(Text("name"), std::string(40, 'n'));
  Expect("List folders(folder;names)\nname:=names{1}\nsize:=Array size(names)", true);
  EXPECT_EQ(Text("name"), "Sub");
  EXPECT_EQ(Number("size"), 1);
  Expect("List folders(\"Nowhere:\";names)", false, -35);
  Run("size:=Array size(names)");
  EXPECT_EQ(Number("size"), 0) << "of the folder before";
  // The name of a volume works as a path even without a colon.
  Run("List volumes(names)\nname:=names{1}\nList folders(name;roots)");
  EXPECT_EQ(Number("OK"), 1);
  Run("Volume space(name;size;used;free)");
  EXPECT_GT(Number("size"), 0);
  EXPECT_EQ(Number("size"), Number("used") + Number("free"));
}

TEST_F(FileCommandsTest, PrintedDocumentsHaveTheSamePaths) {
  // The colon path comes from the real folder, so links in the home folder's path are resolved
  // first.
  const std::string home = std::filesystem::canonical(TestHomeFolder());
  Run("List volumes(names)\nvolume:=names{1}");
  const std::string onVolume = Text("volume") + ":new.pdf";
  // A host path comes back as a colon path, and a colon path as it was given.
  const std::pair<std::string, std::string> cases[] = {
      {home + "/new.pdf", ColonPathOf("new.pdf")},
      {ColonPathOf("new.pdf"), ColonPathOf("new.pdf")},
      {onVolume, onVolume}};
  for (const auto& [given, told] : cases) {
    Set("path", TextValue(given));
    Expect("Set print option(9;3;path)", true);
    // Both variables are reset first, so what they hold afterwards comes from the command.
    Expect("kind:=0\npath:=\"\"\nGet print option(9;kind;path)", true);
    EXPECT_EQ(Text("path"), told) << given;
  }
  Expect("Set print option(9;3;\"Nowhere:new.pdf\")", false);
  Expect("Set print option(9;3;\"new.pdf\")", true);  // beside the program
}

TEST_F(FileCommandsTest, NamesMeanTheItemThatWasListed) {
  // One name has its ë written as two code points, and two have letters that Mac Roman lacks or
  // nearly share a spelling. Each listed name must still lead back to its own file.
  for (const char* name : {"Zoe\u0308.txt", "\u0142\u00F3d\u017A.txt", "l\u00F3dz.txt"})
    WriteTestFile("Folder/"s + name, name);
  Expect("List documents(folder;names)\nsize:=Array size(names)", true);
  ASSERT_EQ(Number("size"), 3);
  std::string listed;
  for (const char* index : {"1", "2", "3"}) {
    // The array is from one listing, so deleting a document doesn't shift the numbers of the
    // others.
    Expect("path:=folder+\":\"+names{"s + index + "}\nDocument to BLOB(path;bytes)\n" +
               "text:=BLOB to text(bytes;3)\nname:=names{" + index + "}\nDelete document(path)",
           true);
    listed += Text("name") + " ";
    EXPECT_EQ(Number("OK"), 1);
  }
  // The e and its separate dots are listed as the single character ë.
  EXPECT_NE(listed.find("Zo\x91.txt "), listed.npos) << listed;
  // The literal is split because the d would otherwise count as a digit of the escape.
  EXPECT_NE(listed.find("l\x97"
                        "dz.txt "),
            listed.npos)
      << listed;
  // Three successful deletions and an empty folder: no name led to the file of another.
  EXPECT_TRUE(std::filesystem::is_empty(TestFilePath("Folder")));
}

TEST_F(FileCommandsTest, PathsOfTheHostBeginWithASlash) {
  Set("host", TextValue(TestFilePath("host.txt")));
  Expect("doc:=Create document(host)\nSend text(doc;\"x\")\nClose document(doc)", true);
  EXPECT_EQ(Read("host.txt"), "x");
  ExpectNumbers({{"Test path(host)", 1}, {"Document size(host)", 1}});

  Set("moved", TextValue(TestFilePath("Folder/moved.txt")));
  Set("blob", TextValue(TestFilePath("Folder/blob")));
  // Both ends of a move, and reading and writing BLOBs, take such paths, too.
  Expect("Move document(host;moved)\nDocument to BLOB(moved;bytes)\nBLOB to document(blob;bytes)",
         true);
  EXPECT_EQ(Read("Folder/moved.txt"), "x");
  EXPECT_EQ(Read("Folder/blob"), "x");
}

// A memory disk, as /tmp is on some machines.
TEST_F(FileCommandsTest, MoveBetweenDisks) {
  // The process number keeps test runs at the same time apart.
  const std::string disk = "/dev/shm/zvtest-" + std::to_string(getpid());
  if (!std::filesystem::create_directory(disk)) GTEST_SKIP() << "there is no other disk";
  Set("other", TextValue(disk + "/a.txt"));
  Set("others", TextValue(disk + "/Folder"));
  // A move to another disk has to copy the document, so the dates could get lost. These are old
  // enough to tell from the time of the copy.
  Run("Set document properties(a;False;False;!01/02/2003!;?01:02:03?;!02/03/2004!;?04:05:06?)");
  Expect("Move document(a;other)", true);
  EXPECT_FALSE(std::filesystem::exists(TestFilePath("a.txt")));
  EXPECT_EQ(ReadTestFile(disk + "/a.txt"), "first");
  Run("Get document properties(other;locked;invisible;day;time;changed;at)");
  EXPECT_EQ(Variable("changed").date, (DateRecord{3, 2, 2004}));
  WriteTestFile("a.txt", "second");
  // Between disks, too, a move doesn't replace what is there.
  Expect("Move document(a;other)", false, -48);
  // Only documents move to another disk. A folder is refused.
  Expect("Move document(folder;others)", false, -1303);
  std::filesystem::remove_all(disk);
}

TEST_F(FileCommandsTest, TellWhatStandsAtAPath) {
  // 1 is a document, 0 a folder, and a negative number the error.
  ExpectNumbers({{"Test path(a)", 1},
                 {"Test path(folder)", 0},
                 {"Test path(b)", -43},
                 {"Document size(a)", 5}});
  Expect("Create folder(folder+\":New\")", true);
  Expect("Create folder(folder+\":New\")", false, -48);
  // The folder still holds New. The next line deletes from the inside out.
  Expect("Delete folder(folder)", false, -47);
  Expect("Delete folder(folder+\":New\")\nDelete folder(folder)", true);
  // A document isn't a folder, so none is found here.
  Expect("Delete folder(a)", false, -43);
}

TEST_F(FileCommandsTest, ChangeProperties) {
  Expect(
      "Set document type(a;\"AB\")\nSet document "
      "properties(a;True;False;!01/02/2003!;?01:02:03?;!02/03/2004!;?04:05:06?)",
      true);
  Run("type:=Document type(a)\nGet document properties(a;locked;invisible;day;time;changed;at)");
  // Types have four characters, and a shorter one is filled up with blanks.
  EXPECT_EQ(Text("type"), "AB  ");
  EXPECT_TRUE(Variable("locked").boolean);
  EXPECT_FALSE(Variable("invisible").boolean);
  EXPECT_EQ(Variable("changed").date.year, 2004);
  EXPECT_EQ(Variable("at").time, 4 * 3600 + 5 * 60 + 6);
  // What is declared as something else is empty: the value from before would pass for it.
  Run("Declare text(when)\nwhen:=\"yesterday\"");
  Expect("Get document properties(a;locked;invisible;day;time;when)", true);
  EXPECT_EQ(Text("when"), "");
  // Unlocks the document, and leaves out the dates altogether.
  Expect("Set document properties(a;False)", true);
  // An empty date means that this one isn't to change.
  Expect("Set document properties(a;False;False;!00/00/00!;?00:00:00?;!00/00/00!;?00:00:00?)",
         true);
  Run("Get document properties(a;locked;invisible;day;time;changed;at)");
  EXPECT_EQ(Variable("day").date, (DateRecord{2, 1, 2003})) << "as it was";
  // A date that a file can't have is refused as a whole.
  Expect("Set document properties(a;False;False;!01/01/1850!;?00:00:00?;!01/01/1850!;?00:00:00?)",
         false, -50);
}

TEST_F(FileCommandsTest, TellWhichDocumentsWereChosen) {
  UiAnswer("file", TestFilePath("a.txt"));
  // The result is only the name. The full path is in the array and in the variable DOCUMENT.
  Run("name:=Select document(0;\"\";\"\";0;paths)\npath:=paths{1}");
  EXPECT_EQ(Text("name"), "a.txt");
  EXPECT_EQ(Text("path"), ColonPathOf("a.txt"));
  EXPECT_EQ(Text("DOCUMENT"), ColonPathOf("a.txt"));
}

TEST_F(FileCommandsTest, CopyAndMove) {
  // Copying a document onto itself succeeds without the star.
  Expect("Copy document(a;b)\nCopy document(a;a)", true);
  EXPECT_EQ(Read("b.txt"), "first");
  WriteTestFile("a.txt", "second");
  // The star allows a copy to replace what is there. A move has no such choice and fails below.
  Expect("Copy document(a;b;*)", true);
  EXPECT_EQ(Read("b.txt"), "second");
  Expect("Move document(a;b)", false, -48);
  EXPECT_EQ(Read("b.txt"), "second");
  // For the target of a move, a name alone means the folder of the document that moves.
  Expect("Move document(a;folder+\":c.txt\")\nMove document(b;\"d.txt\")", true);
  EXPECT_EQ(Read("Folder/c.txt"), "second");
  EXPECT_EQ(Read("d.txt"), "second");
  Expect("Copy document(a;b)", false, -43);

  // A document under another spelling is itself.
  Expect("Copy document(folder+\":c.txt\";folder+\":C.TXT\";*)", true);
  EXPECT_EQ(Read("Folder/c.txt"), "second");
  // Where the file system tells the two spellings apart, a second file would show up here.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(TestFilePath("Folder")), {}), 1);

  // A name alone is one of the database's folder.
  Expect("Copy document(\"d.txt\";b)", false, -43);
  // A folder isn't replaced by a document.
  Expect("Copy document(folder+\":c.txt\";folder)", false, -48);
  EXPECT_EQ(Read("Folder/c.txt"), "second");
  Expect("Create folder(folder+\":New\")\ndoc:=Create document(folder+\":New\")", false, -48);
  EXPECT_TRUE(std::filesystem::is_directory(TestFilePath("Folder/New")));
}

TEST_F(FileCommandsTest, MoveInOpenDocuments) {
  // The document has five characters. Two before its end is 3, so \"st\" is left to read. A
  // position before the beginning becomes 0.
  Run("doc:=Open document(a;0)\nSet document position(doc;0-2;2)\nat:=Document position(doc)\n"
      "Receive text(doc;rest;9)\nSet document position(doc;0-100)\nSet document size(doc;3)");
  EXPECT_EQ(Number("at"), 3);
  EXPECT_EQ(Text("rest"), "st");
  EXPECT_EQ(Read("a.txt"), "fir");
  // 3 isn't the number of an open document.
  ExpectNumbers(
      {{"Document position(doc)", 0}, {"Document size(doc)", 3}, {"Document position(3)", -1}});
  // Large ones, too.
  Run("Set document size(doc;3000000000)\nSet document position(doc;2999999999)\n"
      "at:=Document position(doc)\nSet document size(doc;Document size(doc))");
  // More than a signed 32-bit number can hold, so positions and sizes must pass through the
  // language unharmed.
  EXPECT_EQ(Number("at"), 2999999999);
  ExpectNumbers({{"Document size(doc)", 3000000000}});
  Run("Set document position(doc;0)\nSet document size(doc;3)");
  // What was cut off isn't read any more.
  Run("Receive text(doc;head;\"i\")\nSet document size(doc;2)\nReceive text(doc;rest;\"r\")");
  // Reading up to the \"i\" has gone past \"fi\". The \"r\" may have been read ahead by then, but
  // the document was cut to two characters in between.
  EXPECT_EQ(Text("head"), "f");
  EXPECT_EQ(Text("rest"), "");
}

TEST_F(FileCommandsTest, FollowAliases) {
  Expect("Create alias(a;b)\nResolve alias(b;target)", true);
  EXPECT_EQ(Text("target"), ColonPathOf("a.txt"));
  // A plain document is no alias, so there is nothing to resolve.
  Expect("Resolve alias(a;target)", false);
}

TEST_F(FileCommandsTest, RunPrograms) {
  // The input goes to the program, and its output and errors come back in separate variables.
  Expect("Run program(\"sh -c 'cat; echo oops >&2'\";\"hello\";out;errors)", true);
  EXPECT_EQ(Text("out"), "hello");
  EXPECT_EQ(Text("errors"), "oops\n");
  // Blanks separate arguments unless escaped or quoted, and '' is an empty one. printf repeats its
  // format for each argument, so the bars show where they end.
  Set("line", TextValue(R"(printf %s| a\ b '' "c d")"));
  Expect("Run program(line;\"\";out)", true);
  EXPECT_EQ(Text("out"), "a b||c d|");
  Expect(
      "Set environment variable(\"FRUIT\";\"plum\")\n"
      "Set environment variable(\"_Zv_OPTION_CURRENT_DIRECTORY\";folder)\n"
      "Run program(\"/bin/sh -c 'echo $FRUIT; pwd'\";\"\";out)",
      true);
  // The second variable isn't passed on for its own sake: it chooses the folder in which the
  // program runs.
  EXPECT_EQ(Text("out").substr(0, 5), "plum\n");
  EXPECT_NE(Text("out").find("/Folder"), std::string::npos);
  // What was set holds for one program only. Here FRUIT is empty again.
  Expect("Run program(\"/bin/sh -c 'echo $FRUIT'\";\"\";out)", true);
  EXPECT_EQ(Text("out"), "\n");
  // Mac Roman on the way in and out: the input, the environment and both outputs are converted,
  // and the word comes back as it was.
  const std::string umlauts = "M\x9Fller\x8E";
  Set("word", TextValue(umlauts));
  Expect(
      "Set environment variable(\"NAME\";word)\n"
      "Run program(\"/bin/sh -c 'cat; printf %s $NAME >&2'\";word;out;errors)",
      true);
  EXPECT_EQ(Text("out"), umlauts);
  EXPECT_EQ(Text("errors"), umlauts);
  Run("out:=2.5\nDeclare real(rate)");
  // `out` was a number but never declared, so it may become a text. `rate` is declared as a real
  // and can't.
  Expect("Run program(\"echo new\";\"\";out)", true);
  EXPECT_EQ(Text("out"), "new\n") << "whatever it was before";
  EXPECT_EQ(ErrorOf("Run program(\"echo 3\";\"\";rate)"), 54) << "declared as a number";
  // A program that reports failure and one that doesn't exist both set OK to 0.
  Expect("Run program(\"false\")", false);
  Expect("Run program(\"no-such-program\";\"\";out;errors)", false);
}

TEST_F(FileCommandsTest, KnowTheSystem) {
  Run("path:=Temporary folder path\nnone:=System folder path(12)\nerror:=System value(\"ab\")\n"
      "short:=Program version\nlong:=Program version(*)");
  // With the colon at the end, a file name can be added directly.
  EXPECT_TRUE(Text("path").ends_with(":"));
  Run("again:=Temporary folder path\nBLOB to document(again+\"own.txt\";bytes)");
  // The folder stays the same while the program runs, so files put there can be found again.
  EXPECT_EQ(Text("again"), Text("path"));
  EXPECT_FALSE(std::filesystem::exists(TestFilePath("own.txt"))) << "it isn't everybody's folder";
  // An unknown folder gives an empty path, and an unknown system value -1 below.
  EXPECT_EQ(Text("none"), "");
  EXPECT_EQ(Number("error"), -1);
  EXPECT_EQ(Text("short").size(), 4u);
  EXPECT_EQ(Text("long").size(), 8u);
  ExpectNumbers({{"Square root(6.25)", 2.5}});
}

}  // namespace
}  // namespace zv
