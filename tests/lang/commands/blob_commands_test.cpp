/*
 * Runs the BLOB commands in scripts and compares the bytes they leave. Expect runs a method and
 * checks two results: the error raised, and the variable OK, which can be 0 without an error. Many
 * commands take a place as a variable that they move past what they read or wrote, so calls can
 * follow one another, or a star to append. After a failure the BLOB has to be as it was, which
 * several tests check by comparing it again.
 */
#include "tests/lang/commands/commands_fixture.h"
#include "tests/lang/commands/test_documents.h"

namespace zv {
namespace {

using namespace std::string_literals;

class BlobCommandsTest : public CommandsFixture {
 protected:
  static std::string Blob(PView name = "blob") {
    const TypedValue& value = Variable(name);
    if (value.type != kZvBlob || !value.bytes.data) return {};
    // The size is kept in the value and in the handle, and both have to agree after every command.
    EXPECT_EQ(value.bytes.size, GetHandleSize(value.bytes.data));
    return {*value.bytes.data, static_cast<size_t>(value.bytes.size)};
  }
  static void SetBlob(std::string_view bytes) {
    OwnedValue value;
    value.type = kZvBlob;
    value.bytes = {static_cast<int32_t>(bytes.size()), NewHandleOf(bytes.data(), bytes.size())};
    Set("blob", std::move(value));
  }
  static void Expect(const std::string& method, bool ok, int error = 0) {
    EXPECT_EQ(ErrorOf(method), error) << method;
    EXPECT_EQ(Number("OK"), ok) << method;
  }
};

TEST_F(BlobCommandsTest, WriteNumbersWhereTheyAreAsked) {
  // 258 is 0x0102. Format 2 writes the lowest byte first, format 0 below the highest.
  Expect("at:=0\nLongint to BLOB(258;blob;2;at)", true);
  EXPECT_EQ(Blob(), "\2\1\0\0"s);
  EXPECT_EQ(Number("at"), 4);
  Expect("Integer to BLOB(258;blob;0;*)", true);
  EXPECT_EQ(Blob(), "\2\1\0\0\1\2"s);
  // The BLOB has 6 bytes, so writing at 8 fills the gap of two with zeros.
  Expect("at:=8\nInteger to BLOB(1;blob;0;at)", true);
  EXPECT_EQ(Blob(), "\2\1\0\0\1\2\0\0\0\1"s);
  // Without a place the number replaces the whole content.
  Expect("Integer to BLOB(7;blob)", true);
  EXPECT_EQ(Blob(), "\0\7"s);
  // A place before the start and one whose end exceeds the largest BLOB size raise different
  // errors, and neither may change the bytes.
  for (const char* at : {"0-1", "2147483647"}) {
    const int error = at[0] == '0' ? -111 : -108;
    Expect("at:="s + at + "\nInteger to BLOB(7;blob;0;at)", false, error);
    EXPECT_EQ(Blob(), "\0\7"s);
  }
}

TEST_F(BlobCommandsTest, ReadNumbersBack) {
  SetBlob("\xFF\xFE\2\1\0\0"s);
  // The first two bytes are read as signed, highest first, giving -2. Reading then goes on at 2,
  // where the lowest byte comes first.
  Expect("at:=0\na:=BLOB to integer(blob;0;at)\nb:=BLOB to longint(blob;2;at)", true);
  EXPECT_EQ(Number("a"), -2);
  EXPECT_EQ(Number("b"), 258);
  EXPECT_EQ(Number("at"), 6);
  // From 4 on there are two bytes left, fewer than the four of a longint.
  Expect("at:=4\nb:=BLOB to longint(blob;0;at)", false, -111);
  for (const char* format : {"0", "1", "3"}) {
    Expect("Real to BLOB(0-1.25;blob;"s + format + ")\nb:=BLOB to real(blob;" + format + ")", true);
    EXPECT_EQ(Number("b"), -1.25) << format;
  }
}

TEST_F(BlobCommandsTest, WriteNumbersThatOtherProgramsRead) {
  // The numbers lie one after the other at 0, 2, 4, 8, 12, 20 and 28, which are the slices that
  // Python takes apart below.
  Expect(
      "Integer to BLOB(0-2;blob)\nInteger to BLOB(0-2;blob;2;*)\nLongint to BLOB(70000;blob;0;*)\n"
      "Longint to BLOB(70000;blob;2;*)\nReal to BLOB(0-1.25;blob;0;*)\n"
      "Real to BLOB(0-1.25;blob;3;*)\nReal to BLOB(0-1.25;blob;1;*)",
      true);
  WriteTestFile("numbers", Blob());
  EXPECT_EQ(
      OutputOfPython("from struct import unpack\n"
                     "bytes = open('" +
                     TestFilePath("numbers") +
                     "', 'rb').read()\n"
                     "print(*unpack('>h', bytes[:2]), *unpack('<h', bytes[2:4]),\n"
                     "      *unpack('>i', bytes[4:8]), *unpack('<i', bytes[8:12]),\n"
                     "      *unpack('>d', bytes[12:20]), *unpack('<d', bytes[20:28]), end=' ')\n"
                     "head, fraction = unpack('>HQ', bytes[28:])\n"
                     "print((-1) ** (head >> 15) * fraction * 2.0 ** ((head & 0x7FFF) - 16446))\n"),
      "-2 -2 70000 70000 -1.25 -1.25 -1.25\n");
}

TEST_F(BlobCommandsTest, KnowTheFormsOfTexts) {
  // The forms are text closed by a zero, text after a length of one byte, text after a length of
  // two bytes, and bare text.
  const struct {
    const char* format;
    std::string bytes;
  } forms[] = {{"0", "abc\0"s}, {"1", "\3abc"}, {"2", "\0\3abc"s}, {"3", "abc"}};
  for (const auto& form : forms) {
    Expect("Text to BLOB(\"abc\";blob;"s + form.format + ")\nText to BLOB(\"d\";blob;"s +
               form.format + ";*)\nat:=0\nfirst:=BLOB to text(blob;" + form.format + ";at)",
           true);
    EXPECT_EQ(Blob().substr(0, form.bytes.size()), form.bytes) << form.format;
    // Bare text has no mark at its end, so reading takes both texts as one and stops at 4.
    EXPECT_EQ(Text("first"), form.format == "3"s ? "abcd" : "abc") << form.format;
    EXPECT_EQ(Number("at"), form.format == "3"s ? 4 : static_cast<double>(form.bytes.size()));
  }
  // Where the closing zero is missing, the text ends with the BLOB.
  SetBlob("ab");
  Expect("at:=0\ntext:=BLOB to text(blob;0;at)", true);
  EXPECT_EQ(Number("at"), 2);
  // The length says 255, but one byte follows, and no more than that may be read.
  SetBlob("\xFFx");
  Expect("text:=BLOB to text(blob;1)", true);
  EXPECT_EQ(Text("text"), "x");
  SetBlob(std::string(40000, 'x'));
  Expect("text:=BLOB to text(blob;3)", true);
  EXPECT_EQ(Text("text").size(), 32000u);
}

TEST_F(BlobCommandsTest, MoveBytes) {
  SetBlob("0123456789");
  // Deleting 234 leaves 0156789, then two bytes of 65 (A) go in after the 0.
  Expect("Delete bytes(blob;2;3)\nInsert bytes(blob;1;2;65)", true);
  EXPECT_EQ(Blob(), "0AA156789");
  // Source and target are the same BLOB. The copy overwrites the last two bytes and makes it two
  // longer.
  Expect("Copy bytes(blob;blob;0;7;4)", true);
  EXPECT_EQ(Blob(), "0AA15670AA1");
  // Deleting stops at the end and leaves 0A. Inserting at 5 fills the gap from 2 to 4 with the
  // same byte, which gives four B.
  Expect("Delete bytes(blob;2;100)\nInsert bytes(blob;5;1;66)", true);
  EXPECT_EQ(Blob(), "0ABBBB");
  Expect("Set BLOB size(blob;8)\nsize:=BLOB size(blob)", true);
  EXPECT_EQ(Blob(), "0ABBBB\0\0"s);
  EXPECT_EQ(Number("size"), 8);
  Expect("Copy bytes(blob;other;0;2;3)", true);
  EXPECT_EQ(Blob("other"), "\0\0"s + "0AB");
  // Both sizes are too large, but copying just sets OK to 0, while inserting also raises an error.
  Expect("Copy bytes(blob;other;6;0;2147483647)", false);
  Expect("Insert bytes(blob;0;2147483647)", false, -108);
  EXPECT_EQ(Blob(), "0ABBBB\0\0"s);
}

TEST_F(BlobCommandsTest, HoldVariables) {
  Run("Declare text array(names;2)\nnames{2}:=\"Lima\"");
  // Two variables go in one behind the other. The place then leads from the first to the second
  // and ends behind it, so a third read fails.
  Expect(
      "at:=0\nVariable to BLOB(names;blob;at)\nn:=5\nVariable to BLOB(n;blob;*)\n"
      "at:=0\nBLOB to variable(blob;list;at)\nBLOB to variable(blob;number;at)",
      true);
  Run("second:=list{2}");
  EXPECT_EQ(Text("second"), "Lima");
  EXPECT_EQ(Number("number"), 5);
  Expect("BLOB to variable(blob;number;at)", false);

  // What it can't hold is no reason to lose the others.
  const std::string held = Blob();
  Expect("Declare text array(grid;2;3)\nVariable to BLOB(grid;blob;*)", false, 59);
  Expect("place:=->n\nVariable to BLOB(place;blob;*)", false, 59);
  EXPECT_EQ(Blob(), held);

  // A variable of another type refuses the value, and the place stays where it was for another
  // try. Once cleared, the variable takes the type of what is read.
  Expect("Declare date(day)\nat:=0\nBLOB to variable(blob;day;at)", false, 61);
  EXPECT_EQ(Number("at"), 0);
  Expect("Clear variable(day)\nBLOB to variable(blob;day)", true);

  // No damage is read as a value, or past the end.
  const std::string whole = Blob();
  // Tries every byte damaged and every shorter length. The results aren't compared: the point is
  // that reading comes to an end. An error left pending is dropped before the next round.
  for (size_t i = 0; i < whole.size(); ++i) {
    std::string damaged = whole;
    damaged[i] = '\xFF';
    SetBlob(damaged);
    Run("at:=0\nBLOB to variable(blob;list;at)");
    SetBlob(whole.substr(0, i));
    Run("BLOB to variable(blob;list)");
    PendingRuntimeError() = 0;
  }
}

TEST_F(BlobCommandsTest, FailAlsoWhenTheErrorMethodUsesOthers) {
  // This method uses a BLOB command itself, which sets OK again. The failed command's 0 must still
  // be there when the script goes on.
  AddMethod("Note it", "noted:=ERROR\nVariable to BLOB(noted;notes;*)");
  Run("Set error method(\"Note it\")\nnoted:=0\nBLOB to document(\"/nowhere/a.bin\";blob)");
  EXPECT_NE(Number("noted"), 0);
  EXPECT_EQ(Number("OK"), 0);

  AddMethod("Do without", "OK:=1");  // by which it tells the next line to go on
  Run("Set error method(\"Do without\")\nBLOB to document(\"/nowhere/a.bin\";blob)");
  EXPECT_EQ(Number("OK"), 1);
}

TEST_F(BlobCommandsTest, ShrinkAndLieInDocuments) {
  Set("file", TextValue(ColonPathOf("a.bin")));
  SetBlob(std::string(5000, 'x'));
  // The state names the method, the full size of 5000 and the size now.
  Expect("Compress BLOB(blob)\nCompression state(blob;method;full;now)", true);
  EXPECT_EQ(Number("method"), 1);
  EXPECT_EQ(Number("full"), 5000);
  EXPECT_EQ(Number("now"), static_cast<double>(Blob().size()));
  // What is compressed already isn't compressed again, and this raises no error. Expanding
  // something that isn't compressed does raise one.
  Expect("Compress BLOB(blob)", false);
  Expect("BLOB to document(file;blob)\nDocument to BLOB(file;copy)\nExpand BLOB(copy)", true);
  EXPECT_EQ(Blob("copy"), std::string(5000, 'x'));
  Expect("Expand BLOB(copy)", false, -10600);
  // The star writes to the resources of the document. Its data must still be the compressed bytes
  // from before.
  Expect("BLOB to document(file;copy;*)\nDocument to BLOB(file;resources;*)", true);
  EXPECT_EQ(Blob("resources").size(), 5000u);
  EXPECT_EQ(ReadTestFile(TestFilePath("a.bin")), Blob());
  Expect("Document to BLOB(\"nobody\";copy)", false, -43);
  EXPECT_EQ(Blob("copy"), "") << "not the document before";
}

}  // namespace
}  // namespace zv
