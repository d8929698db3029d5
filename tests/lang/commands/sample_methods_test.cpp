// The methods of the sample database that do a day's work, on its own data.
#include <signal.h>
#include <sys/resource.h>

#include <fstream>
#include <sstream>

#include "lang/commands/commands.h"
#include "platform/base/bytes.h"
#include "platform/draw/image_codecs.h"
#include "platform/ui/ui_test.h"
#include "tests/data/records/sample_fixture.h"
#include "tests/lang/commands/test_documents.h"
#include "tests/lang/interp/run/record_methods.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/startup.h"

namespace zv {
namespace {

// Takes methods from the sample's text files and runs them as they stand against a server with the
// sample data. UiAnswer lays down the reply to a file dialog beforehand, so it has to come before
// the method that asks.
class SampleMethodsTest : public WithRecordMethods<SampleTest> {
 protected:
  void SetUp() override {
    UiTestStart();
    SampleTest::SetUp();
    StartLanguage();
    InstallCommands();
  }

  static std::string MethodText(const std::string& name) {
    return ReadTestFile(TestSourceFolder() + "/sample/methods/" + name + ".txt");
  }
  static int ErrorOfMethod(const char* name) { return ErrorOf(MethodText(name)); }
  static OwnedValue TextValue(std::string_view text) {
    OwnedValue value;
    SetValueFromText(text, value);
    return value;
  }
  // Goes through the variable result. An error marks the test as failed but doesn't stop it, so a
  // number comes back all the same.
  static double Evaluate(const std::string& expression) {
    EXPECT_EQ(ErrorOf("result:=" + expression), 0) << expression;
    return Number("result");
  }
};

TEST_P(SampleMethodsTest, ImportTidyUpAndExportPeople) {
  const double before = Evaluate("Records in table([People])");
  UiAnswer("file", TestSourceFolder() + "/tests/support/firms/fair.txt");
  EXPECT_EQ(ErrorOfMethod("import-visitors"), 0);
  EXPECT_EQ(Evaluate("Records in table([People])"), before + 997);
  EXPECT_EQ(Evaluate("Records in table([Companies])"), 123);
  EXPECT_EQ(Evaluate("Records in selection([Companies])"), 123);
  // 0x91 and 0x9F are accented letters in the Mac's character set, while the text file is in
  // UTF-8, so the name is found only if the import has converted it.
  Run("Query([People];[People]Name;=;\"Zo\x91 M\x9Fller\")\nOrder by([People]ID;>)");
  EXPECT_EQ(Evaluate("[People]Company"), 3);
  Run("First subrecord([People]Phones)\nphone:=[People]Phones'Number");
  EXPECT_EQ(Text("phone"), "555-0100");

  EXPECT_EQ(ErrorOfMethod("tidy-up"), 0);
  const double left = Evaluate("Records in selection([People])");
  // At least 3 of the 997 new people must go as doubles, but fewer than 97.
  EXPECT_LE(left, before + 994);
  EXPECT_GT(left, before + 900);
  const std::string report = Text("vReport");
  // The first line of the report is left out and the rest compared with figures that Python works
  // out from the text itself. Visits dated February 31 don't count there, so the methods must
  // leave them out too. The added line end matches the one from print.
  EXPECT_EQ(
      report.substr(report.find('\r') + 1) + "\n",
      OutputOfPython("import statistics\n"
                     "lines = open('" +
                     TestSourceFolder() +
                     "/tests/support/firms/fair.txt', encoding='utf-8').read().split('\\n')\n"
                     "visits = [line.split('\\t') for line in lines if '\\t' in line]\n"
                     "paid = [float(visit[4]) for visit in visits if visit[3] != '02/31/2004']\n"
                     "print(f'Sum {sum(paid):.2f}, average {statistics.mean(paid):.2f}, '\n"
                     "      f'deviation {statistics.stdev(paid):.2f}')\n"));

  // The method asks twice, first for the text and then for the variables, and the answers have to
  // stand in that order.
  UiAnswer("file", TestFilePath("people.txt"));
  UiAnswer("file", TestFilePath("people.variables"));
  EXPECT_EQ(ErrorOfMethod("export-people"), 0);
  // A second program reads the export: the primary key would reject an ID that occurs twice, and
  // each line must split into exactly an ID and a name. It prints count, sum of IDs and SHA-256,
  // whose 64 hex digits are compared with the start of vSum.
  const std::string imported = OutputOfPython(
      "import hashlib, sqlite3\n"
      "text = open('" +
      TestFilePath("people.txt") +
      "', 'rb').read()\n"
      "people = sqlite3.connect(':memory:')\n"
      "people.execute('create table people(id integer primary key, name)')\n"
      "people.executemany('insert into people values(?, ?)',\n"
      "                   (line.decode('utf-8').split('\\t')\n"
      "                    for line in text.splitlines()))\n"
      "print(*people.execute('select count(*), sum(id) from people').fetchone(),\n"
      "      hashlib.sha256(text).hexdigest())\n");
  const auto sum = static_cast<int64_t>(Evaluate("Sum([People]ID)"));
  EXPECT_EQ(imported, std::to_string(static_cast<int64_t>(left)) + " " + std::to_string(sum) + " " +
                          Text("vSum").substr(0, 64) + "\n");

  // The variables hold the same people, in the same order.
  Set("variables", TextValue(ColonPathOf("people.variables")));
  // The arrays are read one behind the other, with at moving on each time, so ids, firms and names
  // must come in the order in which they were stored. The loop builds the text export again from
  // them, and iconv turns it into UTF-8. The result replaces the variables document, so that both
  // files can be compared byte by byte.
  EXPECT_EQ(ErrorOf("Load variables(variables;vRead;vReadSum;people)\nExpand BLOB(people)\nat:=0\n"
                    "BLOB to variable(people;ids;at)\nBLOB to variable(people;firms;at)\n"
                    "BLOB to variable(people;names;at)\nDeclare BLOB(text)\n"
                    "For ($i;1;vRead)\n"
                    "Text to BLOB(Number to text(ids{$i})+Character(9)+names{$i}+Character(10);"
                    "text;3;*)\nEnd for\n"
                    "Run program(\"iconv -f MACINTOSH -t UTF-8\";text;text)\n"
                    "BLOB to document(variables;text)\n"
                    "firm:=firms{vRead}\nLast record([People])"),
            0);
  EXPECT_EQ(ReadTestFile(TestFilePath("people.variables")),
            ReadTestFile(TestFilePath("people.txt")));
  EXPECT_EQ(Text("vReadSum"), Text("vSum"));
  EXPECT_EQ(Number("firm"), Evaluate("[People]Company"));
}

// A text with a line from Windows, whose last line has no end, and people whose names are patterns
// in a comparison. A spreadsheet has written one of them.
TEST_P(SampleMethodsTest, KeepEveryVisitor) {
  const std::string firm(50, 'f');
  std::ofstream(TestFilePath("visitors.txt"))
      << "Ed\tFirm@\t1\t01/02/2004\t1\n@\t" << firm << "\t1\t01/02/2004\t1\nAnna\t" << firm
      << "\t1\t01/02/2004\t1\n"
      << "anna\t" << firm
      << "\t1\t01/02/2004\t1\nAlone\t\t1\t01/31/2004\t1.50\r\n\"Lou \"\"Last\"\"\"\t" << firm
      << "\t1\t01/02/2004\t1";
  // With these settings 01/31/2004 would have no valid month and 1.50 the wrong separator, so the
  // import must not read the text by them.
  gSettings.dateOrder = kDayMonthYear;  // the user's; the text has its own
  gSettings.decimalSeparator = ',';
  const double people = Evaluate("Records in table([People])");
  const double firms = Evaluate("Records in table([Companies])");
  UiAnswer("file", TestFilePath("visitors.txt"));
  EXPECT_EQ(ErrorOfMethod("import-visitors"), 0);
  EXPECT_EQ(Evaluate("Records in table([People])"), people + 6);
  EXPECT_EQ(Evaluate("Records in table([Companies])"), firms + 2);
  Run("Query([People];[People]Name;=;\"Lou \"+Character(34)+\"Last\"+Character(34))");
  EXPECT_EQ(Evaluate("Records in selection([People])"), 1);
  // 3/2 gives 1.5 without a decimal separator in the line, which is a comma for this user.
  Run("Query([Invoices];[Invoices]Amount;=;3/2)");
  EXPECT_EQ(Evaluate("Records in selection([Invoices])"), 1);
  EXPECT_EQ(ErrorOfMethod("tidy-up"), 0);
  // Only Anna and anna are doubles, so one of the six goes. Taken as a pattern, the visitor called
  // @ would equal everyone at the same firm and be lost or take others along.
  EXPECT_EQ(Evaluate("Records in selection([People])"), people + 5);
  Run("Query([People];[People]Name;=;\"Alone\")\nRelate one([People]Company)");
  EXPECT_EQ(Evaluate("Records in selection([People])"), 1);
  Run("name:=[Companies]Name");
  EXPECT_EQ(Text("name"), "Private");
}

TEST_P(SampleMethodsTest, TidyUpLeavesDoublesThatOthersHold) {
  // Three equal people make two doubles. After the loop last holds the number of the third, and
  // Unload record lets go of it so that the other client can take it. Tidying up then deletes one
  // double and reports the other as in use.
  Run("For ($i;1;3)\nCreate record([People])\n[People]ID:=Sequence number([People])\n"
      "[People]Company:=1\n[People]Name:=\"Twin\"\nSave record([People])\n"
      "last:=Record number([People])\nEnd for\nUnload record([People])");
  const double before = Evaluate("Records in table([People])");
  OtherClient other;
  other.Do([&] { LoadRecord(static_cast<int32_t>(Number("last")), kPeople); });
  EXPECT_EQ(ErrorOfMethod("tidy-up"), 0);
  EXPECT_EQ(Evaluate("Records in table([People])"), before - 1);
  EXPECT_TRUE(Text("vReport").starts_with("1 doubles deleted")) << Text("vReport");
  EXPECT_NE(Text("vReport").find("1 doubles are in use"), std::string::npos);
}

TEST_P(SampleMethodsTest, KeepPicturesInTheLibrary) {
  // The copy is stored and listed under a name, loaded by number, deleted by name and then looked
  // for by number, so both ways must mean the same picture.
  EXPECT_EQ(
      ErrorOf("Load library picture(\"logo\";logo)\nfound:=OK\nStore library "
              "picture(logo;200;\"Copy\")\nstored:=OK\n"
              "Declare longint array(numbers;0)\nList library pictures(numbers;names)\n"
              "all:=Array size(names)\nlast:=names{all}\nLoad library picture(200;copy)\n"
              "size:=Picture size(copy)\nDelete library picture(\"Copy\")\ndeleted:=OK\n"
              "Load library picture(200;copy)\ngone:=OK\nList library pictures(numbers;names)\n"
              "left:=Array size(names)"),
      0);
  EXPECT_EQ(Number("found"), 1);
  EXPECT_EQ(Number("stored"), 1);
  EXPECT_EQ(Text("last"), "Copy");
  EXPECT_EQ(Number("size"), Evaluate("Picture size(logo)"));
  EXPECT_GT(Number("size"), 1000);
  EXPECT_EQ(Number("deleted"), 1);
  EXPECT_EQ(Number("gone"), 0);
  EXPECT_EQ(Number("left"), Number("all") - 1);

  // The name has to be kept whole, as the picture is looked up again by all of it.
  Run("Store library picture(logo;200;\"A name of more than thirty-one letters\")\n"
      "Load library picture(\"A name of more than thirty-one letters\";copy)\nfound:=OK\n"
      "Delete library picture(200)\ndeleted:=OK\nDelete library picture(200)");
  EXPECT_EQ(Number("found"), 1);
  EXPECT_EQ(Number("deleted"), 1);
  EXPECT_EQ(Number("OK"), 0) << "it was gone";
}

// The document that is there stays as it was.
TEST_P(SampleMethodsTest, ExportNothingToAFullDisk) {
  std::ofstream(TestFilePath("people.txt")) << "old";
  // Going over the file size limit raises this signal, which would end the test program. Ignored,
  // it lets the write fail with an error instead.
  signal(SIGXFSZ, SIG_IGN);
  rlimit before;
  getrlimit(RLIMIT_FSIZE, &before);
  // Only the soft limit drops to 1 byte. The hard limit stays, since a process without privileges
  // couldn't raise it again afterwards.
  const rlimit full{1, before.rlim_max};
  Run("Select all records([People])");
  UiAnswer("file", TestFilePath("people.txt"));
  setrlimit(RLIMIT_FSIZE, &full);
  EXPECT_NE(ErrorOfMethod("export-people"), 0);
  // The limit holds for whatever this process writes, so it is lifted before anything else is
  // checked.
  setrlimit(RLIMIT_FSIZE, &before);
  EXPECT_EQ(Evaluate("OK"), 0);
  EXPECT_EQ(ReadTestFile(TestFilePath("people.txt")), "old");
  EXPECT_TRUE(Text("vSum").empty());
}

// Either all visitors are there afterwards, or none.
TEST_P(SampleMethodsTest, ImportAllOrNobodyWhenTheServerIsKilled) {
  const double before = Evaluate("Records in table([People])");
  const std::string killer = TestFilePath("killer.sh"), save = "Save record([People])\n";
  std::ofstream(killer) << "kill -KILL " << fServer.Process() << "\n";
  std::string method = MethodText("import-visitors");
  // The kill goes right behind the first line that saves a person and strikes in round 500, when
  // about half of the 997 visitors have been sent.
  method.insert(method.find(save) + save.size(),
                "If ($i=500)\nRun program(\"sh " + killer + "\")\nEnd if\n");
  UiAnswer("file", TestSourceFolder() + "/tests/support/firms/fair.txt");
  EXPECT_NE(ErrorOf(method), 0);
  fServer.Kill();
  fServer.Restart();
  fServer.Stop();
  // The dump comes after a restart, so it shows what the server makes of its data after being
  // killed, and not what this client believes.
  const std::string dump = fServer.Dump();
  const size_t people = dump.find("table 2 "), end = dump.find("\ntable 3 ", people);
  std::istringstream rows(dump.substr(people, end - people));
  int count = 0;
  // Rows of people start with a digit, the lines that describe the table don't. An empty row is
  // fine too, as row[0] is then a zero character.
  for (std::string row; std::getline(rows, row);) count += isdigit(row[0]) != 0;
  EXPECT_TRUE(count == before || count == before + 997) << count;
}

// From a document into the library, a field and a document of the next format.
TEST_P(SampleMethodsTest, CarryPhotosFromFormatToFormat) {
  Set("path", TextValue(ColonPathOf("pictures:anna.png")));
  for (const char* format : {"JPEG", "TIFF", "PNGf"}) {
    SCOPED_TRACE(format);
    Set("next", TextValue(ColonPathOf(std::string("photo.") + format)));
    Set("format", TextValue(format));
    // Each round ends with path:=next, so the PNG becomes a JPEG, that one a TIFF, and the TIFF a
    // PNG again. Selecting all people before the second query moves to another record, so that the
    // photo comes from the stored one.
    EXPECT_EQ(ErrorOf("Load picture(path;photo)\nStore library picture(photo;201;\"New\")\n"
                      "Load library picture(\"New\";stored)\n"
                      "Query([People];[People]ID;=;7)\n[People]Photo:=stored\n"
                      "Save record([People])\nSelect all records([People])\n"
                      "Query([People];[People]ID;=;7)\nshown:=[People]Photo\n"
                      "Save picture(next;shown;format)\nsaved:=OK\n"
                      "Create thumbnail(shown;small;55;63;5)\n"
                      "Picture properties(small;width;height)\npath:=next"),
              0);
    EXPECT_EQ(Number("saved"), 1);
    EXPECT_EQ(Number("width"), 55);
    EXPECT_EQ(Number("height"), 63);
    const std::string bytes = ReadTestFile(TestFilePath(std::string("photo.") + format));
    PixelImage image;
    // The four letters of the format, read as one 32-bit number, are the type expected of the
    // file.
    EXPECT_EQ(ImageTypeOf(bytes), ByteReader(std::string_view(format)).U32());
    // Stops here on failure, because the pixel read below needs a loaded image.
    ASSERT_EQ(ReadImage(bytes, image), 0);
    EXPECT_EQ(image.width, 110);
    EXPECT_EQ(image.height, 126);
    // The lowest byte is blue and the one 16 bits up is red. Comparing the two instead of exact
    // values allows for the losses of JPEG.
    const uint32_t wall = image.Row(2)[2];
    EXPECT_GT(wall & 0xFF, wall >> 16 & 0xFF) << "it is blue";
  }
  // Two sources without a picture: after a failed load the photo field must keep its contents,
  // while the empty field of a new record must empty it.
  EXPECT_EQ(ErrorOf("Load picture(\"nowhere.png\";none)\nCreate thumbnail(none;[People]Photo)\n"
                    "kept:=Picture size([People]Photo)\n"
                    "Create record([Overviews])\nCreate thumbnail([Overviews]Page_;[People]Photo)\n"
                    "left:=Picture size([People]Photo)"),
            0);
  EXPECT_GT(Number("kept"), 0) << "the thumbnail, when there was no file";
  EXPECT_EQ(Number("left"), 0) << "the thumbnail of a photo that is gone";
}

// Runs each test above once, with this option as its parameter; without an instantiation they
// wouldn't run.
INSTANTIATE_TEST_SUITE_P(Servers, SampleMethodsTest, testing::Values("--push"));

}  // namespace
}  // namespace zv
