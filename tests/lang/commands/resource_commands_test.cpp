/*
 * Drives the language's resource commands on a resource file made afresh for each test, and checks
 * both what they report and what ends up in the file. The variable file holds the reference that
 * later lines pass on, and OK tells after a command whether it worked. Stored reads the file from
 * disk by another way than the commands, so a mistake made alike in writing and reading back would
 * still show. Several tests aim at writes that have to fail without touching anything else.
 */
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/files/resources.h"
#include "tests/lang/commands/commands_fixture.h"
#include "tests/lang/commands/test_documents.h"

namespace zv {
namespace {

class ResourceCommandsTest : public CommandsFixture {
 protected:
  ResourceCommandsTest() {
    Set("path", TextValue(ColonPathOf("own.rsrc")));
    Run("file:=Create resource file(path;\"res \";*)");
    EXPECT_EQ(Number("OK"), 1);
  }

  // What another program reads in the file.
  static std::string Stored(ResType type, int16_t id) {
    // Works while the commands still have the file open, so their changes must already be on disk.
    // The data is copied into the returned string, because resource points into file, which ends
    // with this function.
    ResFile file;
    EXPECT_EQ(ReadResFile(ReadTestFile(TestFilePath("own.rsrc")), file), 0);
    const Resource* resource = file.Find(type, id);
    return resource ? resource->data : "none";
  }
};

TEST_F(ResourceCommandsTest, StoreTextsAndGiveThemBack) {
  Run("Write text resource(200;\"long text\";file)\nWrite string resource(201;\"short\";file)\n"
      "Declare text array(names;3)\nnames{1}:=\"one\"\nnames{3}:=\"three\"\n"
      "Array to string list(names;202;file)");
  EXPECT_EQ(Number("OK"), 1);
  EXPECT_EQ(Stored("TEXT"_4, 200), "long text");
  EXPECT_EQ(Stored("STR "_4, 201), "\5short");
  // A list starts with a two-byte count, here 3, and each string has a length byte before it. The
  // second name was not set and stays as a zero length. That makes 2 + 4 + 1 + 6 = 13 bytes, given
  // explicitly because the literal contains zeros.
  EXPECT_EQ(Stored("STR#"_4, 202), std::string("\0\3\3one\0\5three", 13));
  // Strings in a list count from 1, so 0 and 4 lie outside the three and give an empty text, as a
  // missing resource does.
  ExpectTexts({{"Read text resource(200;file)", "long text"},
               {"Read string resource(201;file)", "short"},
               {"Read string of list(202;3)", "three"},
               {"Read string of list(202;4;file)", ""},
               {"Read string of list(202;0;file)", ""},
               {"Read text resource(999;file)", ""}});
  Run("String list to array(202;again;file)\nn:=Array size(again)\nlast:=again{3}");
  EXPECT_EQ(Number("n"), 3);
  EXPECT_EQ(Text("last"), "three");
}

TEST_F(ResourceCommandsTest, ListChangeAndDeleteThem) {
  Run("Declare BLOB(bytes)\nText to BLOB(\"abc\";bytes;3)\n"
      "BLOB to resource(\"Abcd\";5;bytes;file)\nBLOB to resource(\"Abcd\";9;bytes;file)\n"
      "Set resource name(\"Abcd\";9;\"Nine\";file)\nname:=Resource name(\"Abcd\";9;file)\n"
      "Set resource attributes(\"Abcd\";9;32;file)\n"
      "attributes:=Resource attributes(\"Abcd\";9;file)\n"
      "List resource types(types;file)\nfirst:=types{1}\n"
      "Declare longint array(numbers;0)\nList resources(\"Abcd\";numbers;names;file)\n"
      "n:=Array size(numbers)\nsecond:=names{2}\n"
      "Resource to BLOB(\"Abcd\";9;copy;file)\nsize:=BLOB size(copy)\n"
      "Delete resource(\"Abcd\";5;file)\ndeleted:=OK\nClose resource file(file)");
  EXPECT_EQ(Text("name"), "Nine");
  EXPECT_EQ(Number("attributes"), 32);
  EXPECT_EQ(Text("first"), "Abcd");
  EXPECT_EQ(Number("n"), 2);
  EXPECT_EQ(Text("second"), "Nine");
  EXPECT_EQ(Number("size"), 3);
  EXPECT_EQ(Number("deleted"), 1);
  EXPECT_EQ(Stored("Abcd"_4, 5), "none");
  EXPECT_EQ(Stored("Abcd"_4, 9), "abc");
}

// Without a file of one's own, and with that of somebody else.
TEST_F(ResourceCommandsTest, LeaveTheResourcesOfOthersAlone) {
  // The bytes are copied, since a change through the handle would otherwise alter both sides of
  // the later comparison. The length is given because the data begins with a binary count.
  const std::string before(*GetResource("STR#"_4, 91), 40);
  Run("Close resource file(file)\nWrite text resource(91;\"x\")");
  EXPECT_EQ(Number("OK"), 0);
  Run("Delete resource(\"STR#\";91)");
  EXPECT_EQ(Number("OK"), 0);
  Run("Set resource name(\"STR#\";91;\"x\")");
  EXPECT_EQ(Number("OK"), 0);
  EXPECT_EQ(std::string(*GetResource("STR#"_4, 91), 40), before);
  Run("text:=Read string of list(91;98)");
  EXPECT_EQ(Text("text"), "The picture can't be loaded.");
  Run("file:=Open resource file(path+\"none\")");
  EXPECT_EQ(Number("OK"), 0);
}

TEST_F(ResourceCommandsTest, WriteIntoNoOtherFileThanTheNamedOne) {
  Run("other:=Open resource file(path)\nClose resource file(other)\n"
      "Write text resource(200;\"kept\";file)");
  EXPECT_EQ(Number("OK"), 1) << "who opened it first still has it open";
  // From here on file refers to a closed file while second is open, so a write that fell back to
  // another open file would land in second.
  Run("second:=Create resource file(path+\"2\";\"res \";*)\nClose resource file(file)\n"
      "Write text resource(200;\"second\";second)\nText to BLOB(\"x\";bytes;3)");
  for (const char* statement :
       {"Write text resource(200;\"x\";file)", "Set resource name(\"TEXT\";200;\"x\";file)",
        "Set resource attributes(\"TEXT\";200;32;file)", "Delete resource(\"TEXT\";200;file)",
        "BLOB to resource(\"TEXT\";200;bytes;file)"}) {
    Run(statement);
    EXPECT_EQ(Number("OK"), 0) << statement;
  }
  // Reading differs from writing: with the closed reference it still finds the text in second. The
  // empty name shows that Set resource name didn't reach that file.
  ExpectTexts({{"Read text resource(200;second)", "second"},
               {"Resource name(\"TEXT\";200;second)", ""},
               {"Read text resource(200;file)", "second"}});
  EXPECT_EQ(Stored("TEXT"_4, 200), "kept");
}

TEST_F(ResourceCommandsTest, TellWhatTheyCouldNotWrite) {
  Run("Write text resource(200;\"abc\";file)\nClose resource file(file)\n"
      "document:=Open document(path)\nfile:=Open resource file(path)");
  EXPECT_EQ(Number("OK"), 1) << "for reading, since it is open elsewhere";
  for (const char* statement :
       {"Write text resource(200;\"x\";file)", "Set resource name(\"TEXT\";200;\"x\";file)",
        "Set resource attributes(\"TEXT\";200;32;file)", "Delete resource(\"TEXT\";200;file)"}) {
    Run(statement);
    EXPECT_EQ(Number("OK"), 0) << statement;
  }
  ExpectNumbers({{"Resource attributes(\"TEXT\";200;file)", 0}});
  Run("Close document(document)");
}

TEST_F(ResourceCommandsTest, RefuseWhatIsTooLargeAndNothingElse) {
  Run("Write text resource(200;\"abc\";file)\nSet BLOB size(bytes;17000000)");
  // 200 exists and 201 doesn't, so both replacing and adding are refused. The small text written
  // afterwards shows that a refusal doesn't spoil later writes.
  for (const char* number : {"200", "201"}) {
    Run("BLOB to resource(\"TEXT\";" + std::string(number) + ";bytes;file)");
    EXPECT_EQ(Number("OK"), 0) << number;
  }
  Run("Write text resource(202;\"small\";file)");
  EXPECT_EQ(Number("OK"), 1);
  EXPECT_EQ(Stored("TEXT"_4, 200), "abc");
}

TEST_F(ResourceCommandsTest, RefuseNumbersThatNoResourceCanHave) {
  // Resource numbers are signed 16-bit values, so 32767 is the highest. Cut to 16 bits, 70000
  // would become 70000 - 65536 = 4464, and the commands would change or delete that resource
  // instead.
  Run("Write text resource(32767;\"last\";file)\nWrite text resource(4464;\"other\";file)");
  for (const char* statement :
       {"Write text resource(70000;\"x\";file)", "Delete resource(\"TEXT\";70000;file)",
        "Text to BLOB(\"abc\";bytes;3)\nBLOB to resource(\"TEXT\";70000;bytes;file)"}) {
    Run(statement);
    EXPECT_EQ(Number("OK"), 0) << statement;
  }
  EXPECT_EQ(Stored("TEXT"_4, 32767), "last");
  EXPECT_EQ(Stored("TEXT"_4, 4464), "other");
  ExpectTexts({{"Read text resource(70000;file)", ""}});
}

TEST_F(ResourceCommandsTest, KeepPicturesAndIcons) {
  const Rect frame{0, 0, 20, 30};
  const OwnedWorld world = MakeWorld(frame, 32);
  // Declared after world, so it is destroyed first, while the world still exists.
  const StPort inWorld(world.get());
  const PicHandle drawn = OpenPicture(&frame);
  PaintRect(&frame);
  ClosePicture();
  const auto bytes = reinterpret_cast<Handle>(drawn);
  OwnedValue picture;
  picture.type = kZvPicture;
  // A picture value is 6 bytes longer than the bare picture. The handle has to grow before its
  // size is put into the value, and the stored resource must be without these 6 bytes again.
  SetHandleSize(bytes, GetHandleSize(bytes) + 6);
  picture.bytes = {GetHandleSize(bytes), bytes};
  Set("picture", std::move(picture));
  Run("Write picture resource(300;picture;file)\nRead picture resource(300;again;file)\n"
      "ok1:=OK\nbefore:=Picture size(picture)\nsize:=Picture size(again)\n"
      "Picture properties(again;width;height;x)\n"
      "Read icon resource(128;icon)\nok2:=OK\nPicture properties(icon;side;side2)");
  EXPECT_EQ(Number("ok1"), 1);
  EXPECT_EQ(Number("size"), Number("before"));
  EXPECT_EQ(Number("width"), 30);
  EXPECT_EQ(Number("height"), 20);
  EXPECT_EQ(Stored("PICT"_4, 300).size(), Number("before") - 6);
}

TEST_F(ResourceCommandsTest, TextsForOtherPlatforms) {
  std::string all;
  // 0xC9 is the ellipsis, which becomes three dots for Windows and so can't come back as one
  // character. The others must survive the way there and back.
  for (int character = 128; character < 256; ++character)
    if (character != 0xC9) all += static_cast<char>(character);
  Set("mac", TextValue(all));
  Run("windows:=Mac to Windows(mac)\nback:=Windows to Mac(windows)\n"
      "lines:=Mac to Windows(\"a\"+Character(13)+Character(201))\n"
      "iso:=Mac to ISO(Character(138))\nmac2:=ISO to Mac(iso)");
  EXPECT_EQ(Text("back"), all);
  EXPECT_NE(Text("windows"), all);
  // The return gains a line feed. Below, 138 is an a with two dots, 0x8A on the Mac and 0xE4 in
  // ISO.
  EXPECT_EQ(Text("lines"), "a\r\n...");
  EXPECT_EQ(Text("iso"), "\xE4");
  EXPECT_EQ(Text("mac2"), "\x8A");
  // Converted in full, 32767 ellipses would give 98301 dots; the result stops at 32000 characters,
  // in the other direction too.
  Set("long", TextValue(std::string(32767, '\xC9')));
  ExpectNumbers({{"Length(Mac to Windows(long))", 32000}, {"Length(Windows to Mac(long))", 32000}});
  Run("List fonts(fonts)\nfont:=Font name(Font number(fonts{1}))\nfirst:=fonts{1}");
  EXPECT_EQ(Text("font"), Text("first"));
  ExpectTexts({{"Command name(12)", "Subtext"}, {"Command name(0)", ""}});
}

}  // namespace
}  // namespace zv
