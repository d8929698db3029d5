/*
 * Tests a compiler that turns form descriptions written as text into the binary chunks of stored
 * forms, and the way back from a stored form to text. The first tests mostly parse text held in
 * memory and compare bytes, dumps, warnings and error texts exactly, while the two fixtures write
 * sets of source files into the test folder and compile them from there. Several tests go round:
 * parse, write, dump, parse again, and expect the same bytes. The later database tests also hand
 * the result of one build to the next, after changing it as a designer would, so the order of
 * build, change and rebuild matters in them. Tests that compile method code of their own first
 * open the program's resources and load the language.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "data/structure/method_list.h"
#include "lang/tokens/vocabulary.h"
#include "net/protocol/definition_numbers.h"
#include "net/protocol/structure_records.h"
#include "net/protocol/user_form_records.h"
#include "net/protocol/user_records.h"
#include "platform/base/bytes.h"
#include "platform/files/resources.h"
#include "tests/support/test_files.h"
#include "tests/support/test_places.h"
#include "tools/formcomp/compact_form.h"
#include "tools/formcomp/database_forms.h"
#include "tools/formcomp/dialogs.h"
#include "tools/formcomp/form_checks.h"
#include "tools/formcomp/form_dump.h"
#include "tools/formcomp/form_measures.h"
#include "tools/formcomp/form_parser.h"
#include "tools/formcomp/form_writer.h"
#include "tools/formcomp/method_compiler.h"
#include "tools/formcomp/stored_form.h"
#include "tools/formcomp/stored_parts.h"

namespace zv {
namespace {

using namespace std::string_literals;

// The styles that the sources below may name. The login form and the list box columns use
// style=password, so that name must stay defined here.
const FormSettings kSettings{
    .styles = ParseFontStyles("styles.def", "dialog font=0 size=13\npassword font=102 size=13\n")};

// The tests expect exact sizes, bytes and messages of this form. A changed title or coordinate
// alters the 1218 bytes and the chunk sizes in the first test, and a renamed object breaks the
// contract test. The last line matters most: bOK must stay the last object, because LastOf picks
// it by its position.
constexpr char kLogin[] = R"(form "PassBootNoList" id 3140
opens modal 1
size auto 20 20
page 1
text - "User name:" at 20,23 110x17 align=right
text - "Password:"  at 20,55 110x17 align=right
entry username      at 138,20 222x22 type=text
entry password      at 138,52 222x22 type=text style=password
button bChange "Change Password..." at 20,92 150x20
button bSave   "Save Connection..." at 180,92 180x20
button bCancel "Cancel" at 202,130 74x20 action=cancel key=esc
default bOK    "OK"     at 286,130 74x20 action=accept
)";

// The file name a.form is what the expected messages begin with; the line number follows it.
FormDescription Parse(const std::string& text) { return ParseForm("a.form", text, kSettings); }
FormDescription ParsePage(const std::string& items) {
  return Parse("form \"F\" id 1\nopens modal 1\nsize 300 x 200\n" + items);
}

// Turns the outcome of an action into text, so that one comparison covers both success and
// failure. Only exceptions derived from std::runtime_error are caught; any other leaves this
// function and fails the test.
template <class Action>
std::string ErrorOf(const Action& action) {
  try {
    action();
  } catch (const std::runtime_error& error) {
    return error.what();
  }
  // Tests compare with these very words when they expect success.
  return "no error";
}

// One chunk as read: its four characters, with trailing spaces as in "VAR ", and its data without
// length or padding.
struct StoredChunk {
  std::string id, data;
};

// Groups inside the form are single chunks here.
std::vector<StoredChunk> ChunksOf(const std::string& form) {
  // Checks the frame while it walks: "FORM", a length that leaves out these first 8 bytes, then
  // "LAYO". In the login form 22 chunks follow, with 8 bytes of head each and 1030 bytes of padded
  // data, so 12 + 176 + 1030 = 1218.
  ByteReader bytes(form);
  EXPECT_EQ(bytes.Bytes(4), "FORM");
  EXPECT_EQ(bytes.U32(), form.size() - 8);
  EXPECT_EQ(bytes.Bytes(4), "LAYO");
  std::vector<StoredChunk> chunks;
  // Ok() ends the loop when a read has failed, and the check after the loop then reports it.
  while (bytes.Left() && bytes.Ok()) {
    StoredChunk chunk{.id = std::string(bytes.Bytes(4))};
    // The length comes first in the bytes, so the inner call has to read it before the outer one
    // takes that many bytes.
    chunk.data = bytes.Bytes(bytes.U32());
    // Data of odd length is followed by one padding byte that the length doesn't count: 101 bytes
    // of a VAR chunk take 102. Without the skip the next id would be read one byte too early.
    bytes.Skip(chunk.data.size() % 2);
    chunks.push_back(chunk);
  }
  EXPECT_TRUE(bytes.Ok());
  return chunks;
}

// Returns the data of the last chunk with this id at the top level of the form; chunks inside a
// group's FORM aren't seen. If there is none, the word "missing" comes back, so that a comparison
// fails with a readable text.
std::string LastOf(const std::string& form, const std::string& id) {
  std::string data = "missing";
  for (const StoredChunk& chunk : ChunksOf(form))
    if (chunk.id == id) data = chunk.data;
  return data;
}

std::string Hex(std::string_view bytes) {
  std::string text;
  for (const char byte : bytes) {
    char digits[3];
    // The cast keeps bytes from 0x80 up from being extended with their sign where char is signed:
    // 0xff would otherwise become ffffffff and be cut to fit the three characters.
    std::snprintf(digits, sizeof digits, "%02x", static_cast<unsigned char>(byte));
    text += digits;
  }
  return text;
}

TEST(Formcomp, WritesTheLoginFormAsReadersExpectIt) {
  const std::string form = WriteForm(Parse(kLogin));
  // The total also counts the padding bytes, which the chunk sizes below leave out.
  EXPECT_EQ(form.size(), 1218u);
  std::string chunks;
  for (const StoredChunk& chunk : ChunksOf(form))
    chunks += chunk.id + std::to_string(chunk.data.size()) + " ";
  EXPECT_EQ(chunks,
            "Vers6 KhPr12 Layr33 Nam#84 DRAW32 FONT12 FLAG42 PAG#2 PAGE2 FONT12 TEXT56 TEXT55 "
            "FONT12 VAR 101 FONT12 VAR 101 FONT12 VAR 117 VAR 115 VAR 105 VAR 97 PAGE2 ");
  // Spaces only group the digits and are erased before the comparison. The first four words are
  // top, left, bottom and right: 0082 011e 0096 0168 is 130, 286, 150, 360, which comes from "at
  // 286,130 74x20" with 286 + 74 = 360 and 130 + 20 = 150.
  std::string button =
      "0082011e00960168 0001000000000000 024f4b00 08 03624f4b00000000"
      "0000001c 00000002 00000000 0000 00000000  00000006 0000  03624f4b"
      "009801f0 00 00 00 00000000 00 00000000 00 01 00 00"
      "00000008 009801f000000000 00 00 00 00 00 00 09 00";
  std::erase(button, ' ');
  EXPECT_EQ(Hex(LastOf(form, "VAR ")), button);
}

TEST(Formcomp, StoresAttributes) {
  // Each case compiles one item and compares the bytes from offset "at" in the last chunk of the
  // given id. Only as many bytes are compared as the case lists. Some of them can be read
  // directly: the text "Café" has length 4, since é is one byte 8e in Mac Roman though two in
  // UTF-8; the popup's values are a STR# list with count 2 and Pascal strings; and
  // 3fff8000000000000000 is max=1 as an 80-bit extended number.
  const struct {
    const char* item;
    const char* chunk;
    size_t at;
    const char* bytes;
  } cases[] = {
      {"button a \"A\" at 1,2 3x4 key=cmd+shift+esc", "VAR ", 41, "1b350300"},
      {"button a \"A\" at 1,2 3x4 action=nextpage", "VAR ", 31, "00000008"},
      {"rect - at 1,2 3x4 color=FF8000 fill=3 pen=2", "DRAW", 16, "0002000200ff8000fffffffe0301"},
      {"text - \"Caf\xC3\xA9\" at 1,2 3x4", "TEXT", 17,
       "00000004436166"
       "8e"},
      {"popup a at 1,2 3x4 values \"x|yz\"", "DfSt", 0,
       "53545223000201780279"
       "7a"},
      {"entry a at 1,2 3x4 readonly default=\"b\" filter=\"&9\" max=1", "SATT", 0,
       "ffff0000ffff0000ffff"
       "0100"
       "3fff8000000000000000"
       "0500"
       "00000000000000000000"
       "0000"
       "0162"
       "022639"
       "0002"},
      {"hlist a at 1,2 3x4 multiselect", "SATT", 36, "00000100"},
  };
  for (const auto& example : cases) {
    const std::string data = LastOf(WriteForm(ParsePage(example.item)), example.chunk);
    // The offset is held to the size of the data because substr throws beyond the end. A missing
    // or short chunk then fails as a comparison that names the item.
    const std::string bytes = Hex(data.substr(std::min(example.at, data.size())));
    EXPECT_EQ(bytes.substr(0, std::string(example.bytes).size()), example.bytes) << example.item;
  }
}

TEST(Formcomp, KeepsMembersInTheirGroup) {
  // The two spaces before "array" make a and b members of g; the entry c stands at the margin
  // again and so ends the group.
  const auto chunks =
      ChunksOf(WriteForm(ParsePage("group g at 0,0 20x10\n  array a at 0,0 10x10\n  array b at "
                                   "10,0 10x10\nentry c at 0,20 9x9")));
  std::string order;
  for (const StoredChunk& chunk : chunks) order += chunk.id + " ";
  // "VAR " brings its own trailing space, hence the two blanks before PAGE. The one VAR here is
  // the entry c: the arrays would show up before it if they had been written outside the nested
  // FORM.
  EXPECT_NE(order.find("GRUP FORM VAR  PAGE"), order.npos) << order;
  const auto group = std::ranges::find(chunks, "FORM", &StoredChunk::id);
  ASSERT_NE(group, chunks.end());
  // A group's data begins with its own type OBJG, where the form has LAYO, and its members follow
  // at once as chunks.
  EXPECT_EQ(group->data.substr(0, 8), "OBJGVAR ");
}

TEST(Formcomp, StoresAListBoxColumnByColumn) {
  const std::string form =
      WriteForm(ParsePage("listbox l at 1,2 30x40 vscroll\n  column a \"A\" width=80 type=date "
                          "color=102030 sheet=3\n"));
  std::string order;
  for (const StoredChunk& chunk : ChunksOf(form)) order += chunk.id + " ";
  // Readers depend on the order of chunks, and the column's chunks come after those of the list
  // box. Since LastOf takes the last of each id, the GFON compared below is the column's, with its
  // own colour.
  EXPECT_NE(order.find("GDTL GRID GFON GCLR GFON GHDR GFON GFOR GCLR GVDT GCLM PAGE"), order.npos);
  // In GDTL the box is again top, left, bottom, right: 2, 1, 42, 31 for "at 1,2 30x40". The
  // column's width=80 is the 0050 in GCLM. Its color=102030 is stored in GFON as 00302010, with
  // blue first, whereas the rectangle in StoresAttributes keeps FF8000 in the order of the source.
  const std::pair<const char*, std::string> chunks[] = {
      {"GDTL",
       "00020001002a001f 016c 0006 0006 00 00 00000001006c0000 01 00 00 00"
       "00000008 009801f0 00000000 0000 00 00000000"},
      {"GRID",
       "00000001 0011 0011 01 00 01 00 01 0001 01 01 ffffffff ffffffff 00"
       "00000000 00000000 00000000 00000000 01"},
      {"GFON", "0003 0000 000d 00 00 00302010"},
      {"GVDT", "0000000100610000 01 04"},
      {"GCLM",
       "0000000100610000 01 0050 ffff ffff 01 01 00000000 ffff ffff ffff"
       "00000008 009801f0 00000000 0000 01"},
  };
  for (auto [id, bytes] : chunks) {
    std::erase(bytes, ' ');
    EXPECT_EQ(Hex(LastOf(form, id)), bytes) << id;
  }
}

// Builds by hand a form in the compact layout, so that the reader is tested against bytes that
// WriteCompactForm didn't make. The first word of an object tells its kind, and its top, left,
// bottom and right follow: 0, 0, 50, 90 for the group is dumped as "at 0,0 90x50".
std::string CompactExample() {
  // Two 16-bit numbers in one value. Objects that carry it are dumped without any colour, as the
  // expected source shows.
  constexpr uint32_t kColoursOfLook = 1000 << 16 | 1001;
  ByteWriter out;
  const auto words = [&](std::initializer_list<uint16_t> all) {
    for (const uint16_t word : all) out.U16(word);
  };
  // The page comes before its objects, and the dump shows it as "page 1".
  words({0x0D00, 1});
  words({0x1200, 0, 0, 50, 90});  // a group
  words({0x0500, 2, 1, 22, 41, 0, 0, 0, 0, 0x0100, 0, 13, 9});
  out.U32(kColoursOfLook);
  out.U16(3), out.Bytes("Sum"), out.U8(0);
  // Top is 20 and bottom is 10, so the line rises. The dump puts the edges in order again and
  // gives "at 10,10 20x10".
  words({0x0600, 20, 10, 10, 30, 2, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0});  // a line that rises
  out.U32(kColoursOfLook);
  words({0});
  words({0x0900, 60, 10, 80, 84});
  // The name takes a slot of fixed size, unlike the title "OK" below, which takes only its own
  // length.
  out.PStringSlot("bOK", 12);
  words({0, 0, 0xFFF3, 0});
  out.U32(kColoursOfLook);
  words({0x0202, 0, 0x0100, 0, 0});
  out.PString("OK"), out.U8(0);
  words({0xFFFE, 7, 0});  // a tip, no rules
  words({0});
  return std::string(out.View());
}

TEST(Formcomp, DumpsTheFormsOfOldDatabases) {
  const std::string form = CompactExample();
  // The name and the id in the dump come from the resource, since the compact bytes built above
  // hold neither.
  const ResFile file{.resources = {{.type = "FOZv"_4, .id = 7, .name = "Old", .data = form}}};
  const std::string source = DumpForms(file, "");
  // Objects without a name get one from their kind and a number, such as Group1 and Text1. The
  // text is indented because it lies within the group, from 1,2 to 41,22 inside 0,0 to 90,50.
  EXPECT_EQ(source,
            "form \"Old\" id 7\nsize auto 20 20\npage 1\n"
            "group Group1 at 0,0 90x50\n"
            "  text Text1 \"Sum\" at 1,2 40x20 align=right font=0,13,1\n"
            "  line Line1 at 10,10 20x10 pen=2\n"
            "button bOK \"OK\" at 10,60 74x20 action=accept global\n");
  EXPECT_NO_THROW(Parse(source));
  // Each shorter beginning of the form, from one byte up to all but the last, must be refused with
  // an exception instead of being read as a smaller form.
  for (size_t length = 1; length < form.size(); ++length)
    EXPECT_THROW(ReadStoredForm(form.substr(0, length)), std::runtime_error) << length;
}

TEST(Formcomp, WritesFormsAsOldDatabasesKeepThem) {
  const std::string form = WriteCompactForm(Parse(kLogin));
  const ResFile file{.resources = {{.type = "FOZv"_4, .id = 7, .name = "Old", .data = form}}};
  const std::string source = DumpForms(file, "");
  EXPECT_NE(source.find("default bOK \"OK\" at 286,130 74x20 action=accept"), source.npos)
      << source;
  // The dump says id 7 and "Old", while the first source said id 3140 and "PassBootNoList", yet
  // the bytes must be equal. So neither id nor name may enter the compact form.
  EXPECT_EQ(WriteCompactForm(Parse(source)), form);
  const std::string list = "page 1\nlistbox l at 0,0 90x90\n  column c \"C\" width=90\n";
  // The compact layout can't hold a list box. Writing one must fail, so that it isn't dropped
  // without notice.
  EXPECT_THROW(WriteCompactForm(ParsePage(list)), SourceError);
}

// What is stored can be read and compiled again, with the same result.
void ExpectStable(const Resource& form, const ResFile& file) {
  // The dump looks the form up in the file by name, so the form has to be in it, along with any
  // methods that the dump is to show.
  const std::string source = DumpForms(file, form.name);
  const FormDescription again = ParseForm("dump", source, kSettings);
  EXPECT_EQ(again.id, form.id);
  // EXPECT_TRUE with the source as its message prints readable text when it fails, where EXPECT_EQ
  // would print two long binary strings.
  EXPECT_TRUE(WriteForm(again) == form.data) << source;
}

TEST(Formcomp, DumpsWhatItBuilds) {
  // Builds the dialogs in the resources folder of the source tree, so a dialog that gives a
  // warning or doesn't survive the round trip fails here as well.
  const CompiledForms forms = CompileDialogs(TestSourceFolder() + "/resources/forms");
  EXPECT_EQ(forms.warnings, std::vector<std::string>());
  const ResFile& file = forms.resources;
  for (const Resource& resource : file.resources)
    if (resource.type == "FOZv"_4) ExpectStable(resource, file);

  // Covers many kinds of objects and attributes in one form. An attribute that the dump loses or
  // writes differently changes the bytes of the second build. What the writer drops from the start
  // would be missing from both builds and pass, which is why other tests compare bytes with
  // expected ones.
  const std::string items =
      "group g at 0,0 90x90\n"
      "  array a at 0,0 40x90 values \"x|y \\\"z\\\"\" on=+17,-20 notab\n"
      "  bevel b \"B\" at 40,0 50x90 key=cmd+opt+left tip=12,3 var=other\n"
      "button t \"T\" at 0,0 9x9 tab\n"
      "hlist h at 0,0 9x9 multiselect\n"
      "button f \"F\" at 0,0 9x9 focus\n"
      "button n \"N\" at 0,0 9x9 tab nofocus\n"
      "rect r at 0,0 9x9 pen=0 fill=4 color=102030 h=move v=grow\n"
      "listbox l at 5,5 200x90 vscroll multiselect rowheight=20 back=EEEEFF drop on=+45 "
      "back2=DDDDEE lines=rows linecolor=102030 rowstyles=s rowcolors=c rowbacks=\"◊b\" "
      "locked=1 movablerows\n"
      "  column names \"Name\" width=120 readonly style=password color=102030\n"
      "  column sums \"Sum\" width=60 type=real format=\"##0\" sheet=3 align=right global var=all\n"
      "  column dates \"Since\" width=60 type=date builtin=3 minwidth=40 maxwidth=90\n"
      "  column marks \"Mark\" width=60 type=boolean true=yes false=no\n"
      "entry e at 1,1 9x9 look=paper on=+36 default=\"d\" filter=\"&9 #\" min=-1.5 max=2 type=real "
      "autodrag "
      "hidden\n";
  Resource form{.type = "FOZv"_4, .id = 7, .name = "F"};
  form.data =
      WriteForm(ParsePage(items + "look 3\non +24,-3\nlimits 1..2 x 3..4\ntitle \"T\"\npage 3\n"));
  ExpectStable(form, {.resources = {form}});
}

TEST(Formcomp, RefusesDamagedForms) {
  const std::string form = WriteForm(Parse(kLogin));
  // Steps of 7 keep the test short: the 1218 bytes give 174 lengths, from 0 to 1211.
  for (size_t length = 0; length < form.size(); length += 7)
    EXPECT_THROW(ReadStoredForm(form.substr(0, length)), std::runtime_error) << length;
}

TEST(Formcomp, SaysWhereASourceIsWrong) {
  const struct {
    const char* items;
    const char* error;
  } cases[] = {
      {"buton a at 1,2 3x4", "a.form:4: unknown word: buton"},
      {"entry a at 1,2 3x4 big", "a.form:4: unknown attribute: big"},
      {"entry a at 1 3x4", "a.form:4: \"1\" should be two numbers with \",\" between them"},
      {"entry a \"A\" at 1,2 3x4", "a.form:4: a entry has no title"},
      {"entry a12345678901234567890123456789012 at 1,2 3x4",
       "a.form:4: a name has 1 to 31 characters"},
      {"text - \"\xE4\xB8\xAD\" at 1,2 3x4",
       "a.form:4: a character of \"\xE4\xB8\xAD\" has no Mac Roman code"},
      {"text - \"a at 1,2 3x4", "a.form:4: the text doesn't end on its line"},
      {"entry a at 1,2 3x4\n  entry b at 1,2 3x4",
       "a.form:5: only the members of a group are indented"},
      {"entry a at 1,2 3x4 var=b12345678901234567890123456789012",
       "a.form:4: var: the text is longer than 31"},
      {"column a width=5", "a.form:4: a list box has columns, and nothing else has"},
      {"listbox l at 1,2 3x4\n  column a", "a.form:5: a column needs its width"},
      {"listbox l at 1,2 3x4 autodrag",
       "a.form:4: list boxes and their columns have no tip, autodrag or autodrop"},
      {"method <<\nALERT", "a.form:4: the block doesn't end with >>"},
      {"page 0\nentry a at 1,2 3x4\npage 1\nentry A at 1,9 3x4",
       "a.form:7: the page has another object named A"},
      {"default a \"A\" at 1,2 3x4\ndefault b \"B\" at 1,9 3x4",
       "a.form:5: the page has another default button"},
  };
  for (const auto& example : cases)
    EXPECT_EQ(ErrorOf([&] { CheckForm(ParsePage(example.items)); }), example.error)
        << example.items;
}

TEST(Formcomp, WarnsOfWhatLooksWrong) {
  // The numbers lie just where the checks bite: a covers 40 to 60 across and 20 to 30 down of b,
  // and c ends at 280 + 40 = 320 in a window of 300. Entry d has the very place of a, but being
  // hidden it isn't reported as an overlap.
  const auto warnings =
      CheckForm(ParsePage("entry a at 10,10 50x20\nbutton b \"A long title\" at 40,20 40x20\n"
                          "check c \"C\" at 280,100 40x20\nentry d at 10,10 50x20 hidden"));
  const std::vector<std::string> expected = {
      "a.form:4: a has no label", "a.form:5: b is too small for its text",
      "a.form:5: b overlaps a",   "a.form:6: c lies outside the window",
      "a.form:7: d has no label", "a.form:1: nothing closes this modal form"};
  EXPECT_EQ(warnings, expected);
  // The box reaches from 10 to 70 downwards and holds r1 and r2, while R3 starts at 80. All three
  // are one set in spite of the capital letter, so R3 is reported once for each of the two others.
  // The button with action=accept keeps the warning about closing the form away.
  EXPECT_EQ(CheckForm(ParsePage("box - \"Size\" at 10,10 90x60\nradio r1 \"A\" at 20,20 60x18\n"
                                "radio r2 \"B\" at 20,40 60x18\nradio R3 \"C\" at 10,80 60x18\n"
                                "button b \"B\" at 10,120 60x20 action=accept")),
            (std::vector<std::string>{"a.form:7: R3 is in one set with r1, which lies elsewhere",
                                      "a.form:7: R3 is in one set with r2, which lies elsewhere"}));
  EXPECT_TRUE(CheckForm(Parse(kLogin)).empty());
}

TEST(Formcomp, HoldsDialogsToTheirMeasures) {
  // Keeps all measures, so that each case below can spoil one. The label ends at 20 + 80 = 100, 8
  // points before the entry at 108. Cancel ends at 188, 12 points before OK at 200, and OK ends at
  // 280 and 180, 20 points from both edges of 300 x 200.
  const std::string dialog = R"(form "F" id 1
opens modal 5
size 300 x 200
text - "Name:" at 20,23 80x17 align=right
entry a at 108,20 100x22
button c "Cancel" at 108,160 80x20 action=cancel
default o "OK" at 200,160 80x20 action=accept
)";
  // Each case replaces the first occurrence of part, so part must fit the intended place first.
  // Moving Cancel to 122 with a width of 66 still ends it at 188, which leaves the width as the
  // only thing to warn of. The cases with nullptr are exceptions from the rules: a size that
  // adjusts itself, a reason given after "measures", and a form that isn't modal.
  const struct {
    std::string_view part, instead;
    const char* warning;
  } cases[] = {
      {"100x22", "100x20", "a.form:5: a should be 22 high"},
      {" align=right", "", "a.form:4: Text1 should stand at the right, beside a"},
      {"80x17", "66x17", "a.form:4: Text1 should stand at the right, beside a"},
      {"108,160", "110,160", "a.form:7: o should stand 12 points behind c"},
      {"108,160 80x20", "122,160 66x20", "a.form:6: c should be 80 wide"},
      {"size 300", "size 310", "a.form:7: o should stand 20 points from both edges"},
      {"200\n", "190\n", "a.form:7: o should stand 20 points from both edges"},
      {"size 300 x 200", "size auto 20 20", nullptr},
      {"size 300", "measures \"It has no room.\"\nsize 310", nullptr},
      {"modal 5\nsize 300", "modeless 8\nsize 310", nullptr},
  };
  EXPECT_TRUE(CheckMeasures(Parse(dialog)).empty());
  for (const auto& [part, instead, warning] : cases) {
    std::string changed = dialog;
    // A part that isn't in the dialog gives npos, for which replace throws; a case can't pass by
    // changing nothing.
    changed.replace(changed.find(part), part.size(), instead);
    // Makes a list of one warning or an empty one from the count.
    const std::vector<std::string> expected(warning ? 1 : 0, warning ? warning : "");
    EXPECT_EQ(CheckMeasures(Parse(changed)), expected) << instead;
  }
}

TEST(Formcomp, HoldsFormsToTheirContracts) {
  const auto check = [](const char* demands) {
    FormContracts contracts;
    contracts.Add("a.contract", std::string("form PassBootNoList\n") + demands);
    return ErrorOf([&] { contracts.Check(Parse(kLogin)); });
  };
  // In a contract "bCh@" stands for names that begin so, here bChange, and "button" also accepts
  // the default button bOK.
  EXPECT_EQ(check("entry username password\nbutton bOK bCh@\naccept\ncancel\nany bSave"),
            "no error");
  EXPECT_EQ(check("hlist username"), "a.form:1: the form lacks hlist username, see a.contract:2");
  // A range asks for each name in it, and the first one lacking is reported: b1 of b1..2.
  EXPECT_EQ(check("button b1..2"), "a.form:1: the form lacks button b1, see a.contract:2");
  // A form without a contract is an error too, so a new form can't be left out of the contracts
  // unnoticed.
  EXPECT_EQ(ErrorOf([] { FormContracts().Check(Parse(kLogin)); }),
            "a.form:1: no contract says what the program expects of this form");
}

// Gives each test a folder with what CompileDialogs needs besides the forms: styles, the range of
// ids for the folder "alerts", and contracts for the forms One and Two. A test adds the forms to
// alerts/ and may overwrite any of the other files.
class DialogFolderTest : public testing::Test {
 protected:
  DialogFolderTest() {
    Write("styles.def", "dialog font=0 size=13\n");
    Write("ids.def", "alerts 3000..3039\n");
    Write("contract/alerts.contract", "form One\nform Two\n");
  }
  void Write(const std::string& name, std::string_view text) const {
    // The name may contain a folder, such as alerts/One.form, so the folder above the file is
    // created first.
    const std::filesystem::path path = fFolder + "/" + name;
    std::filesystem::create_directories(path.parent_path());
    std::ofstream(path, std::ios::binary) << text;
  }
  std::string Error() const {
    const std::string error = ErrorOf([&] { CompileDialogs(fFolder); });
    // Cuts off the path of the folder, which differs from machine to machine. Without a slash
    // rfind gives npos, and npos + 1 is 0, so "no error" comes back whole.
    return error.substr(error.rfind('/') + 1);
  }

  // The folder has the name of the running test, which keeps the files of one test from turning up
  // in another. It is set before the constructor's body runs, and the calls of Write there depend
  // on that.
  const std::string fFolder =
      TestHomeFolder() + "/" + testing::UnitTest::GetInstance()->current_test_info()->name();
};

TEST(Formcomp, RefusesMethodsWhoseBlocksAreOpen) {
  // The commands and keywords come from the program's resources, so these two calls must precede
  // the compiling.
  ASSERT_NE(OpenProgramResources(), -1);
  BuildCommandLists();
  const auto compile = [](std::vector<std::string> lines) {
    // The 0 is the line before the method, so its first line is reported as m.txt:1.
    return ErrorOf([&] { CompileMethod({"", std::move(lines), {"m.txt", 0}}); });
  };
  EXPECT_EQ(compile({"If ($a)", "For ($i;1;3)", "End if"}), "m.txt:3: \"End for\" is missing.");
  EXPECT_EQ(compile({"$a:=1", "While ($a<3)", "$a:=2"}), "m.txt:2: \"End while\" is missing.");
  EXPECT_EQ(compile({"Case of", ": ($a)", "Else", "End case"}), "no error");
}

TEST(Formcomp, NamesAllLinesOfAMethodThatCantWork) {
  ASSERT_NE(OpenProgramResources(), -1);
  BuildCommandLists();
  const FormMethod method{
      .lines = {"Alert(\"x\"", "Alret", "$a=5", "$a:=$b{3", "$a:=(5+3))", "$a:=!31/01/24!",
                "$a:=!12/31/24!+1 ` fine", "$a:=!00/00/00!", "Alert(\"x)"},
      .place = {"m.txt", 0}};
  // The compiler goes on after an error and puts all messages into one exception, one to a line,
  // so that an author sees them at once.
  EXPECT_EQ(ErrorOf([&] { CompileMethod(method); }),
            "m.txt:1: \")\" is missing.\n"
            "m.txt:2: \"Alret\" means nothing.\n"
            "m.txt:3: \":=\" is missing.\n"
            "m.txt:4: \"}\" is missing.\n"
            "m.txt:5: \"(\" is missing before \")\".\n"
            "m.txt:6: !31/01/24! is no date: the month comes first, then day and year.\n"
            "m.txt:9: The quotation mark at the end of the text is missing.");
}

TEST(Formcomp, KeepsLongTextsAndCommentsWhole) {
  ASSERT_NE(OpenProgramResources(), -1);
  BuildCommandLists();
  const std::vector lines{"$a:=\"" + std::string(200, 'x') + "\"", "`" + std::string(200, 'y')};
  // Compiles and turns the result back into lines. Neither the text of 200 characters nor the
  // comment of the same length may be cut or split on the way.
  EXPECT_EQ(MethodText(CompileMethod({"", lines, {"m.txt", 0}})), lines);
}

TEST_F(DialogFolderTest, MakesTheResourcesOfAllForms) {
  ASSERT_NE(OpenProgramResources(), -1);
  BuildCommandLists();
  // The form has an object method and an empty method of its own. The form's method takes the id
  // of the form, 3000, and the button's takes the next, 3001.
  Write("alerts/One.form",
        "form \"One\" id 3000\nbutton go \"Go\" at 1,1 60x20\nmethod go <<\n$a:=2\n"
        "$i:=1\n>>\nmethod <<\n>>\n");
  Write("alerts/Two.form", "form \"Two\" id 3020\n");
  const ResFile file = CompileDialogs(fFolder).resources;

  const Resource* form = file.Find("FOZv"_4, 3000);
  ASSERT_TRUE(form);
  EXPECT_EQ(form->name, "One");
  // The bytes 14 and 15 of an object hold the id of its method: 0bb9 is 3001. The login button has
  // zeros there, as it has no method.
  EXPECT_EQ(Hex(LastOf(form->data, "VAR ").substr(14, 2)), "0bb9");
  const Resource* method = file.Find("CCZv"_4, 3001);
  ASSERT_TRUE(method);
  EXPECT_NE(DumpForms(file, "One").find("method go <<\n$a:=2\n$i:=1\n>>\n"), std::string::npos);
  EXPECT_EQ(method->name, "go");
  EXPECT_EQ(Hex(method->data.substr(0, 10)), "0000000000000000fffe");
  EXPECT_TRUE(file.Find("CCZv"_4, 3000));
  EXPECT_TRUE(file.Find("FOZv"_4, 3020));
  EXPECT_TRUE(file.Find("Stlx"_4, 3000));
  EXPECT_TRUE(file.Find("TPZv"_4, 0));
}

TEST_F(DialogFolderTest, RefusesWhatWouldCollide) {
  Write("alerts/a.form", "form \"One\" id 3000\n");
  // The files are read in the order of their names, so b.form is the one blamed for a clash with
  // a.form. Each step below rewrites it, and 3040 lies just behind the last allowed id, 3039.
  Write("alerts/b.form", "form \"One\" id 3020\n");
  EXPECT_EQ(Error(), "b.form:1: there is another form of this name");
  Write("alerts/b.form", "form \"Two\" id 3040\n");
  EXPECT_EQ(Error(), "b.form:1: the ids lie outside those of alerts");
  Write("alerts/b.form", "form \"Two\" id 3020\nmethod gone <<\n>>\n");
  EXPECT_EQ(Error(), "b.form:2: the form has no object gone");
}

TEST_F(DialogFolderTest, CountsWhatAFormInherits) {
  // The contract asks Two for a button that only One has. Inheriting One has to satisfy it.
  Write("contract/alerts.contract", "form One\nform Two\n  button close\n");
  Write("alerts/a.form", "form \"One\" id 3000\nbutton close \"X\" at 1,1 60x20\n");
  Write("alerts/b.form", "form \"Two\" id 3020\ninherits \"One\"\n");
  EXPECT_EQ(Error(), "no error");
  // Inherited objects also count when names are compared: Two can't have another object named
  // close.
  Write("alerts/b.form", "form \"Two\" id 3020\ninherits \"One\"\nshow close at 1,30 9x9\n");
  EXPECT_EQ(Error(), "b.form:3: the page has another object named close");
  Write("alerts/b.form", "form \"Two\" id 3020\ninherits \"Three\"\n");
  EXPECT_EQ(Error(), "b.form:1: there is no form Three");
  Write("alerts/b.form", "form \"Two\" id 3020\ninherits \"Two\"\n");
  EXPECT_EQ(Error(), "b.form:1: a form inherits itself");
}

// Writes a small database text with one table, two forms and a method, together with the files it
// names. The files go straight into the test home folder and are written again before each test,
// so a test may overwrite them, but it must restore nothing itself.
class DatabaseFormsTest : public testing::Test {
 protected:
  DatabaseFormsTest() {
    // Needed before any method is compiled: go.txt uses the command Length, which the compiler
    // knows only from the program's language.
    OpenProgramResources();
    ReadLanguage();
    Write("a.zvt",
          "database \"A\"\ntable 1 \"Firms\"\n  field 1 \"ID\" longint\n  field 2 \"Notes\" text\n"
          "form 1 \"Entry\" input from entry.form\nform 1 \"List\" output from list.form\n"
          "method \"Go\" from go.txt\n");
    Write("entry.form",
          "form \"Entry\"\nfield notes at 1,1 60x60\nbutton b \"B\" at 1,70 60x20\n"
          "subform s at 70,1 60x60 table=Firms list=\"List\" prints=again\n"
          "method b <<\nGo\n[Firms]ID:=1\n>>\nmethod <<\n$a:=1\n>>\n");
    Write("list.form",
          "form \"List\"\nmarkers header 20 detail 38 break 40 footer 60\nfield [Firms]ID at 1,22 "
          "9x14\n");
    Write("go.txt", "$i:=Length(\"abc\")\n");
  }
  void Write(const std::string& name, std::string_view text) const {
    std::ofstream(TestHomeFolder() + "/" + name, std::ios::binary) << text;
  }
  // Being static, it can be called from lambdas that capture nothing, as the error tests do.
  static CompiledForms Compile() { return CompileDatabase(TestHomeFolder() + "/a.zvt"); }
};

TEST_F(DatabaseFormsTest, MakesFormsMethodsAndTheirLists) {
  const ResFile file = Compile().resources;
  // The id of the list is the number of the table. Its 6 bytes of header are three words: the
  // number of forms, 2, then the form used for output, 2, and the one for input, 1. A record of
  // 270 bytes for each form follows.
  const Resource* list = file.Find("TFZv"_4, 1);
  ASSERT_TRUE(list);
  EXPECT_EQ(Hex(list->data.substr(0, 6)), "000200020001");
  ASSERT_EQ(list->data.size(), 6 + 2 * 270u);
  const std::string entry = list->data.substr(6, 270), output = list->data.substr(276);
  EXPECT_EQ(entry.substr(0, 6), "\5Entry");
  EXPECT_EQ(Hex(entry.substr(32, 12)),
            "0001000000000000"
            "0002ffff");
  EXPECT_EQ(Hex(entry.substr(196, 2)), "0001");
  EXPECT_EQ(Hex(output.substr(196, 2)), "0002");
  // The markers are stored as footer, header, detail, break: 003c, 0014, 0026, 0028 are 60, 20,
  // 38, 40.
  EXPECT_EQ(Hex(output.substr(218, 12)),
            "00010000"
            "003c001400260028");

  const std::string form = file.Find("FOZv"_4, 1)->data;
  // The last two words are the field and its table: field 2, Notes, of table 1.
  EXPECT_EQ(Hex(LastOf(form, "FILD").substr(8, 14)),
            "0001000000000000"
            "0000"
            "00020001");
  EXPECT_EQ(Hex(LastOf(form, "VAR ").substr(14, 2)), "0001") << "the method of the button";
  // The suffix s is needed because the bytes contain a zero, at which a plain literal would end.
  // FFFF stands where a subform of a subtable has the number of its field, as
  // MakesFormsOfSubtables shows.
  EXPECT_NE(LastOf(form, "MULT").find("\xFF\xFF\0\4List"s), std::string::npos);

  // The dump puts the form's own method first, although entry.form has it behind that of the
  // button.
  EXPECT_NE(DumpForms(file, "Entry").find("method <<\n$a:=1\n>>\nmethod b <<\n"),
            std::string::npos);
  EXPECT_NE(DumpForms(file, "List").find("\nmarkers header 20 detail 38 break 40 footer 60\n"),
            std::string::npos);

  const Resource* methods = file.Find("TPZv"_4, 0);
  ASSERT_TRUE(methods);
  EXPECT_EQ(Hex(methods->data.substr(0, 3)), "02476f");
  // The code of Go has the number 3, since the methods of the button and the form have taken 1 and
  // 2. Other tests count on this numbering.
  EXPECT_EQ(Hex(methods->data.substr(32, 2)), "0003");
}

TEST_F(DatabaseFormsTest, WarnOfNamesThatNothingHas) {
  Write("a.zvt", ReadTestFile(TestHomeFolder() + "/a.zvt") +
                     "format \"Money\" \"0.00\"\nchoices \"Kinds\" \"shop\"\n");
  // First a form whose names all exist, some of them written in other capitals: "list", "id" and
  // "|money" must be found without a warning.
  Write("entry.form",
        "form \"Entry\"\ninherits \"list\"\nsize by \"id\"\n"
        "field ID at 1,1 60x20 format=\"|money\" choices=1\n"
        "subform s at 1,30 60x60 table=Firms list=\"List\" detail=\"Entry\"\n");
  EXPECT_EQ(Compile().warnings, std::vector<std::string>());
  Write("entry.form",
        "form \"Entry\"\nfield ID at 1,1 60x20 format=\"|Mony\"\n"
        "subform s at 1,30 60x60 table=Firms list=\"Lits\"\nsubform t at 1,99 60x60\n"
        "libpict - at 70,1 9x9 lib=128\nfield Notes at 70,30 60x20 choices=2\n"
        "size by \"bOK\"\nmethod s <<\n>>\nmethod s <<\n>>\n");
  std::string warnings;
  for (const std::string& warning : Compile().warnings)
    warnings += warning.substr(warning.find(".form:") + 6) + "\n";
  EXPECT_EQ(warnings,
            "10: this takes the place of another method of s\n1: size by: there is no object bOK\n"
            "2: there is no format \"Mony\"\n3: its table has no form \"Lits\"\n"
            "4: table= or subtable= is missing\n5: the library has no picture 128\n"
            "6: there is no choice list 2\n");
}

TEST_F(DatabaseFormsTest, ShowRecordsForReadingAlone) {
  // Picks the bytes of the subform's settings: one at offset 16 and the two that begin five bytes
  // before the end. The word is added to the last line of the source, so it becomes an attribute
  // of the subform.
  const auto settingsOf = [&](const std::string& word) {
    Write("entry.form", "form \"Entry\"\nsubform s at 1,1 60x60 table=Firms list=\"List\"" + word);
    const std::string rows = LastOf(Compile().resources.Find("FOZv"_4, 1)->data, "MULT");
    return Hex(rows.substr(16, 1)) + " " + Hex(rows.substr(rows.size() - 5, 2));
  };
  EXPECT_EQ(settingsOf(""), "5f 0c0e");
  EXPECT_EQ(settingsOf(" readonly"), "4e 1e00") << "a double click only shows a record";
}

// It was made in the program, or the text doesn't name it any more.
TEST_F(DatabaseFormsTest, KeepWhatOnlyTheDatabaseHas) {
  const std::string text = ReadTestFile(TestHomeFolder() + "/a.zvt");
  std::string more = text;
  // The additions stand before the forms of the text, so that "Own" is built first and takes FOZv
  // 1. Once it is gone from the text, Entry and List must not take that number.
  more.insert(text.find("form 1"),
              "form 1 \"Own\" input from own.form\ncomment \"Of the designer\"\n"
              "method 1 from go.txt\nmethod \"Mine\" from go.txt\n");
  Write("own.form", "form \"Own\"\nbutton b \"B\" at 1,1 60x20\nmethod b <<\nMine\n>>\n");
  Write("a.zvt", more);
  const ResFile before = Compile().resources;
  Write("a.zvt", text);
  // Go now calls a method that the text no longer has. This compiles only if the names of the
  // earlier database are known as well.
  Write("go.txt", "Mine\n");
  const ResFile file = CompileDatabase(TestHomeFolder() + "/a.zvt", before).resources;

  const Resource *forms = file.Find("TFZv"_4, 1), *methods = file.Find("TPZv"_4, 0);
  ASSERT_TRUE(forms && methods);
  // The list still counts three forms. Those of the text come first and Own is last, at 6 + 2 *
  // 270; Mine likewise follows Go at 44, the size of one record.
  EXPECT_EQ(Hex(forms->data.substr(0, 6)), "000300020001");
  EXPECT_EQ(forms->data.substr(6 + 2 * 270, 4), "\3Own");
  EXPECT_EQ(methods->data.substr(0, 3), "\2Go");
  EXPECT_EQ(methods->data.substr(44, 5), "\4Mine");
  for (const auto& [type, id] : {std::pair("FOZv"_4, 1), {"FOHE"_4, 1}, {"DBPR"_4, 0}}) {
    const Resource* kept = file.Find(type, int16_t(id));
    EXPECT_TRUE(kept && kept->data == before.Find(type, int16_t(id))->data) << type;
  }
  EXPECT_NE(DumpForms(file, "Own").find("method b <<\nMine\n"), std::string::npos);
  EXPECT_NE(DumpForms(file, "Entry").find("method b <<\nGo\n"), std::string::npos);
}

// What the text says as before, and who may use its forms and methods.
TEST_F(DatabaseFormsTest, LeaveToDesignersWhatTheTextSaysAsBefore) {
  const std::string text = ReadTestFile(TestHomeFolder() + "/a.zvt");
  const std::string start = "method 1 from go.txt\ncomment \"Greets\"\n";
  Write("a.zvt", text + start + "method \"Ask\" service wsdl from go.txt\ncomment \"For shops\"\n");
  ResFile database = Compile().resources;
  // Looks the data up anew at each call, because update replaces the whole database and would
  // leave an older reference dangling. The resource has to exist.
  const auto find = [&](ResType type, int16_t id) -> std::string& {
    return std::ranges::find_if(
               database.resources,
               [=](const Resource& resource) { return resource.type == type && resource.id == id; })
        ->data;
  };
  const auto form = [&](size_t place) -> FormRecord& {
    char* const list = find("TFZv"_4, 1).data() + sizeof(FormListRecord);
    return reinterpret_cast<FormRecord*>(list)[place];
  };
  const auto method = [&](size_t place) -> MethodRecord& {
    return reinterpret_cast<MethodRecord*>(find("TPZv"_4, 0).data())[place];
  };
  // Rebuilds on top of the current database, so each call sees what the calls and changes before
  // it have left.
  const auto update = [&](const std::string& more) {
    Write("a.zvt", text + more);
    database = CompileDatabase(TestHomeFolder() + "/a.zvt", database).resources;
  };
  EXPECT_EQ(method(1).flags, MethodRecord::kService | MethodRecord::kInWsdl);

  constexpr uint8_t kClosed = MethodRecord::kHidden | MethodRecord::kNotForWeb;
  // From here on the database is changed as a designer would do it: owners, groups, flags, a menu
  // bar and comments now differ from what the text gave. The code comment of Ask and that of the
  // starting method are overwritten too.
  form(1).owner = method(1).owner = 2;
  form(1).accessGroup = method(1).ownerGroup = 3;
  form(1).flags |= 1;
  form(1).menuBar = 2;
  find("TFZv"_4, 1)[3] = 1;  // lists show the first form
  method(0).flags = MethodRecord::kService;
  method(1).flags = kClosed;
  find("CCHE"_4, method(1).codeId) = "typed";
  database.resources.push_back({"FOHE"_4, form(1).id, 0, "", "typed, too"});
  database.resources.push_back({"PSZv"_4, form(1).id, 0, "", "A3"});
  const int16_t startCode = ByteReader(find("DBPR"_4, 0)).S16();
  EXPECT_NE(find("CCHE"_4, startCode).find("Greets"), std::string::npos);
  find("CCHE"_4, startCode) = "greets";
  const std::string forms = find("TFZv"_4, 1), methods = find("TPZv"_4, 0);
  const std::string ask = "method \"Ask\" service wsdl from go.txt\n";
  // This is word for word what the first build had, so nothing in the text has changed and all of
  // the designer's changes must stay.
  update(start + ask + "comment \"For shops\"\n");
  EXPECT_EQ(find("TFZv"_4, 1), forms);
  EXPECT_EQ(find("TPZv"_4, 0), methods);
  EXPECT_EQ(find("CCHE"_4, method(1).codeId), "typed");
  EXPECT_EQ(find("CCHE"_4, startCode), "greets");
  EXPECT_EQ(find("FOHE"_4, form(1).id), "typed, too");
  EXPECT_EQ(find("PSZv"_4, form(1).id), "A3");
  EXPECT_TRUE(database.Find("PrTo"_4, method(0).codeId));

  // The text drops the service and the comment. The designer had taken the service flags away
  // already, so the flags stay as he set them.
  update("method \"Ask\" from go.txt\n");
  EXPECT_EQ(method(1).flags, kClosed);
  // Now the text asks for the service anew, and this is a change. Its two flags are added to the
  // closed ones without opening the method, and the new comment replaces the typed one.
  update(ask + "comment \"For all\"\n");
  EXPECT_EQ(method(1).flags, kClosed | MethodRecord::kService | MethodRecord::kInWsdl);
  EXPECT_NE(find("CCHE"_4, method(1).codeId).find("For all"), std::string::npos);

  // Cuts the list down to its first record, Go. The text still says what it said before, so Ask
  // returns without its service.
  find("TPZv"_4, 0).resize(sizeof(MethodRecord));  // it is deleted
  update(ask);
  EXPECT_EQ(method(1).flags, MethodRecord::kNotForWeb) << "it is back, but closed";

  update("");  // nor does the text have it for a while
  find("TPZv"_4, 0).resize(sizeof(MethodRecord));
  update(ask);
  EXPECT_EQ(method(1).flags, MethodRecord::kNotForWeb);
  EXPECT_EQ(method(1).ownerGroup, kChiefsGroup);

  // An older database doesn't tell what its text said.
  std::erase_if(database.resources,
                [](const Resource& resource) { return resource.type == "SAID"_4; });
  method(0).flags = 0;
  update(ask + "method \"New\" service from go.txt\n");
  EXPECT_EQ(method(0).flags, 0);
  EXPECT_EQ(method(1).flags, MethodRecord::kNotForWeb);
  EXPECT_EQ(method(2).flags, MethodRecord::kService);
}

// As long as the text says the same, and what users may change also afterwards.
TEST_F(DatabaseFormsTest, StayAsDesignersHaveChangedThem) {
  ResFile database = Compile().resources;
  const auto data = [&](ResType type, std::string_view name) -> std::string& {
    const auto found = std::ranges::find_if(database.resources, [&](const Resource& resource) {
      return resource.type == type && resource.name == name;
    });
    return found->data;
  };
  const auto update = [&] {
    database = CompileDatabase(TestHomeFolder() + "/a.zvt", database).resources;
  };
  // Changes what the text also describes, the title, and what it doesn't: the stamp, the mark for
  // users and the themes.
  FormDescription form = ReadStoredForm(data("FOZv"_4, "Entry"));
  form.title = "Mine";
  form.userStamp = 7;
  FormItem& field = form.pages[1].front();
  // The length 8 is given because the bytes begin with a zero, which would otherwise make the
  // string empty.
  const std::string themes("\0\0\0\1\0\0\1\xD8", 8);
  ASSERT_EQ(field.name, "notes");
  field.isForUsers = true;
  field.themes = themes;
  data("FOZv"_4, "Entry") = WriteForm(form);
  // These aren't compiled methods. A rebuild that compiled the unchanged sources again would
  // overwrite them, and the comparison below would show it.
  data("CCZv"_4, "b") = "method of the button";
  data("CCZv"_4, "Go") = "method";
  // A copy, since update replaces the database. The sizes are compared afterwards to catch
  // resources that a rebuild would add.
  const std::vector<Resource> before = database.resources;
  update();
  for (const Resource& resource : before) {
    const Resource* after = database.Find(resource.type, resource.id);
    EXPECT_TRUE(after && after->data == resource.data) << resource.type << ' ' << resource.id;
  }
  EXPECT_EQ(database.resources.size(), before.size());

  // Now both sources differ. The form is built anew and loses the title that came from the
  // designer, but keeps the stamp, and the object named notes keeps its mark and themes although
  // it has moved to second place.
  Write("entry.form",
        "form \"Entry\"\nfield ID at 1,1 60x60\nfield Notes at 1,80 60x60 name=notes\n");
  Write("go.txt", "$i:=2\n");
  update();
  const std::string& changed = data("FOZv"_4, "Entry");
  form = ReadStoredForm(changed);
  EXPECT_EQ(form.title, "");
  EXPECT_EQ(UserStampOf(changed), 7);
  ASSERT_EQ(form.pages[1].size(), 2u);
  EXPECT_FALSE(form.pages[1][0].isForUsers);
  EXPECT_TRUE(form.pages[1][1].isForUsers);
  EXPECT_EQ(form.pages[1][1].themes, themes);
  EXPECT_NE(data("CCZv"_4, "Go"), "method");
}

// A designer has a form open while the database gets a new text. His form names its methods by
// their numbers, and none of those that he has just written is in a stored form yet.
TEST_F(DatabaseFormsTest, KeepMethodsUnderTheNumbersThatOpenFormsKnow) {
  ResFile database = Compile().resources;
  // Searches the stored form, groups included, for the object. The result is 0 if there is no such
  // object or it has no method.
  const auto methodOf = [&](std::string_view object) {
    int16_t method = 0;
    const auto form = std::ranges::find_if(database.resources, [](const Resource& resource) {
      return resource.type == "FOZv"_4 && resource.name == "Entry";
    });
    for (const auto& page : ReadStoredForm(form->data).pages)
      ForEachItem(page, [&](const FormItem& item) {
        if (item.name == object) method = item.methodId;
      });
    return method;
  };
  const auto update = [&](const std::string& entry) {
    Write("entry.form", "form \"Entry\"\n" + entry);
    database = CompileDatabase(TestHomeFolder() + "/a.zvt", database).resources;
  };
  const int16_t ofButton = methodOf("b");
  // The first build uses the numbers 1 to 3, which the assertion below confirms for 4. A resource
  // is put there that no form mentions, as when a designer has just written a method in an open
  // form.
  constexpr int16_t kWritten = 4;  // the next one
  ASSERT_FALSE(database.Find("CCZv"_4, kWritten));
  database.resources.push_back({"CCZv"_4, kWritten, 0, "", "just written"});
  // The new method of the text needs a number as well and must not take 4 either.
  Write("a.zvt", ReadTestFile(TestHomeFolder() + "/a.zvt") + "method \"Wipe\" from go.txt\n");
  update(
      "button a \"A\" at 1,1 9x9\nbutton b \"B\" at 1,70 60x20\n"
      "method a <<\n$a:=1\n>>\nmethod b <<\n$b:=2\n>>\n");
  EXPECT_EQ(database.Find("CCZv"_4, kWritten)->data, "just written");
  EXPECT_EQ(methodOf("b"), ofButton);
  EXPECT_GT(methodOf("a"), kWritten);
  EXPECT_NE(DumpForms(database, "Entry").find("method b <<\n$b:=2\n"), std::string::npos);

  const std::string code = database.Find("CCZv"_4, ofButton)->data;
  // The button b is gone from the text. Its code must stay under its number, and c must get
  // another one.
  update("button c \"C\" at 1,1 9x9\nmethod c <<\n$c:=1\n>>\n");
  EXPECT_EQ(database.Find("CCZv"_4, ofButton)->data, code) << "his form still has the button";
  EXPECT_NE(methodOf("c"), ofButton);

  // Someone has given an object the method of the project.
  const int16_t go = ByteReader(database.Find("TPZv"_4, 0)->data).Get<MethodRecord>().codeId;
  for (Resource& resource : database.resources) {
    if (resource.type != "FOZv"_4 || resource.name != "Entry") continue;
    FormDescription form = ReadStoredForm(resource.data);
    ASSERT_TRUE(GiveMethod(form, "c", go));
    resource.data = WriteForm(form);
  }
  update("button c \"C\" at 1,1 9x9\nmethod c <<\n$c:=2\n>>\n");
  EXPECT_NE(methodOf("c"), go);
}

// Matrices, and radio buttons with pictures.
TEST_F(DatabaseFormsTest, KeepObjectsThatNoSourceDescribes) {
  ResFile database = Compile().resources;
  const auto resource = std::ranges::find(database.resources, "FOZv"_4, &Resource::type);
  FormDescription form = ReadStoredForm(resource->data);
  FormItem& button = form.pages[1].emplace_back();
  // A kind that the form source has no word for. The assertion makes sure that it is known to the
  // stored form at least.
  button.kind = FindItemKind("VAR "_4, 9);
  ASSERT_TRUE(button.kind);
  button.name = button.variable = "Red";
  ByteWriter matrix;
  PutChunk(matrix, "GRID"_4, [](ByteWriter& out) {
    out.Zeros(8);
    out.PString("Cells");
    out.Zeros(6);
    out.U8(0);
    out.U16(3), out.U16(4);
    out.U16(0), out.U8(1), out.U8(1);
  });
  std::string data = WriteForm(form);
  // Puts the matrix before the last PAGE chunk, that is, among the objects of the last page.
  data.insert(data.rfind("PAGE"), matrix.View());
  ByteWriter head;
  // The form has grown, so its head is written again: the length leaves out the 8 bytes of "FORM"
  // and the length itself.
  head.U32("FORM"_4), head.U32(static_cast<uint32_t>(data.size() - 8));
  resource->data = data.replace(0, 8, head.View());

  const ResFile after = CompileDatabase(TestHomeFolder() + "/a.zvt", database).resources;
  // The source hasn't changed, so the form must come through the rebuild byte for byte, matrix
  // included.
  EXPECT_EQ(after.Find("FOZv"_4, resource->id)->data, data);
  const std::string dump = DumpForms(after, "");
  // The dump mentions such objects in lines that begin with #, which the source treats as
  // comments, so that they aren't lost without a word.
  EXPECT_NE(dump.find("\n# Red at 0,0"), dump.npos) << dump;
  EXPECT_NE(dump.find("\n# Cells at 0,0 0x0 hidden\n"), dump.npos) << dump;
}

TEST_F(DatabaseFormsTest, MayBeWrittenWithTabsAndOnWindows) {
  const ResFile plain = Compile().resources;
  for (const char* name : {"a.zvt", "entry.form", "list.form", "go.txt"}) {
    std::istringstream lines(ReadTestFile(TestHomeFolder() + "/" + name));
    const bool isDatabase = name == "a.zvt"s;
    // The comment ends with a backslash, which must not join the next line to it.
    std::string text = isDatabase ? "# Is in C:\\\n" : "";
    for (std::string line; std::getline(lines, line);)
      text += (isDatabase ? "\t" : "") + line + "\r\n";
    // A line with nothing but a tab must be ignored at the end of the database and of forms.
    // Method text gets none, since its lines are the method itself.
    Write(name, text + (name == "go.txt"s ? "" : "\t\r\n"));
  }
  const ResFile file = Compile().resources;
  ASSERT_EQ(file.resources.size(), plain.resources.size());
  for (const Resource& resource : plain.resources)
    EXPECT_EQ(file.Find(resource.type, resource.id)->data, resource.data) << resource.name;
}

// They were renamed or deleted in the program, where others may have got their names.
TEST_F(DatabaseFormsTest, ComeBackForWhoMightUseThem) {
  constexpr int16_t kOffice = 3, kSales = 4;
  const ResFile built = Compile().resources;
  // The three cases: renamed, so it keeps its group; deleted, so only the chiefs get it back;
  // renamed while another object got the name, so the group of that other one counts.
  struct Case {
    bool isDeleted;
    int16_t groupOfOther;  // 0: there is none by this name
    int16_t group;
  };
  const auto add = [](Resource& list, const auto& record) {
    ByteWriter bytes;
    bytes.Put(record);
    list.data += bytes.View();
  };
  for (const auto& [isDeleted, groupOfOther, group] :
       {Case{false, 0, kOffice}, Case{true, 0, kChiefsGroup}, Case{false, kSales, kSales}}) {
    ResFile database = built;
    for (Resource& resource : database.resources) {
      if (resource.type == "TPZv"_4) {
        auto& method = *reinterpret_cast<MethodRecord*>(resource.data.data());
        method.name = "Went";
        method.ownerGroup = kOffice;
        if (isDeleted) resource.data.clear();
        if (groupOfOther) {
          // A copy, because add makes the data longer and may move it, which would leave the
          // reference invalid. No case combines isDeleted with groupOfOther, so the record copied
          // here is still there.
          MethodRecord other = method;
          other.name = "Go";
          other.codeId = 9;
          other.ownerGroup = groupOfOther;
          add(resource, other);
        }
      }
      if (resource.type == "TFZv"_4) {
        auto& form = *reinterpret_cast<FormRecord*>(resource.data.data() + sizeof(FormListRecord));
        form.name = "Old";
        form.accessGroup = kOffice;
        if (isDeleted) resource.data.erase(sizeof(FormListRecord), sizeof(FormRecord));
        if (groupOfOther) {
          FormRecord other = form;
          other.name = "Entry";
          other.id = 9;
          other.accessGroup = groupOfOther;
          add(resource, other);
        }
      }
    }
    const ResFile after = CompileDatabase(TestHomeFolder() + "/a.zvt", database).resources;
    ByteReader methods(after.Find("TPZv"_4, 0)->data), forms(after.Find("TFZv"_4, 1)->data);
    const auto method = methods.Get<MethodRecord>();
    EXPECT_EQ(method.name.View(), "Go");
    EXPECT_EQ(method.ownerGroup, group);
    forms.Skip(sizeof(FormListRecord));
    const auto form = forms.Get<FormRecord>();
    EXPECT_EQ(form.name.View(), "Entry");
    EXPECT_EQ(form.accessGroup, group);
  }
}

TEST_F(DatabaseFormsTest, CommentsDescribeWhatStandsBeforeThem) {
  const std::string text = ReadTestFile(TestHomeFolder() + "/a.zvt");
  Write("a.zvt", text + "comment \"Starts it\"\ntable 2 \"More\"\n  comment \"Of firms\"\n");
  const ResFile file = Compile().resources;
  // The comment behind Go is kept under the number of its code, 3; the one behind the table under
  // the number of the table, 2.
  const Resource *method = file.Find("CCHE"_4, 3), *table = file.Find("FIHE"_4, 2);
  ASSERT_TRUE(method && table);
  EXPECT_NE(method->data.find("Starts it"), std::string::npos);
  EXPECT_NE(table->data.find("Of firms"), std::string::npos);
  Write("a.zvt", "comment \"Nothing\"\n" + text);
  EXPECT_NE(ErrorOf([] { Compile(); }).find("a comment follows"), std::string::npos);
}

// What is a table's own number elsewhere is 0 in them.
TEST_F(DatabaseFormsTest, MakesFormsOfSubtables) {
  // The subtables are written in both ways, on one line with semicolons and over several lines,
  // and Phones lies within People. The form numbers follow the fields: 1.2.2 is field 2 of the
  // subtable that is field 2 of table 1.
  Write("a.zvt",
        "table 1 \"Firms\"\n  field 1 \"Old\" subtable { field 1 \"A\" longint; field 2 \"B\" date "
        "}\n"
        "  field 2 \"People\" subtable {\n    field 1 \"Name\" alpha 20\n"
        "    field 2 \"Phones\" subtable { field 1 \"Number\" alpha 20 indexed }\n  }\n"
        "  field 3 \"Notes\" text\n"
        "form 1 \"Entry\" input from entry.form\nform 1.2 \"List\" output from list.form\n"
        "form 1.2.2 \"Phones\" output from phones.form\n");
  Write("entry.form",
        "form \"Entry\"\nfield Notes at 1,1 60x60\n"
        "subform s at 70,1 60x60 subtable=People list=\"List\"\n"
        "method <<\n[Firms]People'Name:=\"Anna\"\n[Firms]People'Phones'Number:=\"1\"\n>>\n");
  Write("list.form", "form \"List\"\nfield Name at 1,2 9x14\n");
  Write("phones.form",
        "form \"Phones\"\nfield Number at 1,2 9x14\nfield [Firms]Notes at 9,2 9x14\n");

  const ResFile file = Compile().resources;
  const auto fieldOf = [&](int16_t form) {
    // Reads the field and its table from the last field of a form. In phones.form that is Notes of
    // Firms, so its table is given as 1 although the form belongs to a subtable.
    return Hex(LastOf(file.Find("FOZv"_4, form)->data, "FILD").substr(18, 4));
  };
  EXPECT_EQ(fieldOf(1), "00030001");
  EXPECT_EQ(fieldOf(2), "00010000");
  EXPECT_EQ(fieldOf(3), "00030001");
  EXPECT_NE(LastOf(file.Find("FOZv"_4, 1)->data, "MULT").find("\0\2\0\4List"s), std::string::npos);
  // Old is the first subtable but has no form, so the lists looked for are those of People and
  // Phones, the second and third.
  EXPECT_TRUE(file.Find("TFZv"_4, kFirstSubtable + 1));
  EXPECT_TRUE(file.Find("TFZv"_4, kFirstSubtable + 2));

  Write("phones.form", "form \"Phones\"\nsubform s at 70,1 60x60 subtable=Number\n");
  EXPECT_NE(ErrorOf([] { Compile(); }).find("this field is no subtable"), std::string::npos);
}

TEST_F(DatabaseFormsTest, ShowFieldsSeveralTimesAndPicturesByWords) {
  Write("a.zvt",
        "table 1 \"Firms\"\n  field 1 \"Name\" alpha 20\n  field 2 \"Photo\" picture\n"
        "form 1 \"Entry\" input from entry.form\n");
  // The field Name is shown twice. The second one has a name of its own, so that its method can be
  // told from the first.
  Write("entry.form",
        "form \"Entry\"\nfield Name at 1,1 60x20\nfield Photo at 1,30 60x60 format=proportional\n"
        "field Name at 70,1 60x20 name=Again readonly\nmethod Again <<\n$a:=1\n>>\n"
        "entry vLogo at 70,30 60x60 format=tiled type=picture\n");
  const ResFile file = Compile().resources;
  const std::string form = file.Find("FOZv"_4, 1)->data;
  EXPECT_NE(form.find("\5Again"), form.npos);
  EXPECT_NE(form.find("\1\6"), form.npos);
  EXPECT_NE(DumpForms(file, "Entry").find("format=tiled "), form.npos);
}

TEST_F(DatabaseFormsTest, FindFieldsAndObjectsWithUmlauts) {
  Write("a.zvt",
        "table 1 \"Straßen\"\n  field 1 \"Länge\" real\nform 1 \"Entry\" input from entry.form\n");
  Write("entry.form",
        "form \"Entry\"\nfield Länge at 1,1 60x20\nfield [Straßen]Länge at 1,30 60x20 name=Größe\n"
        "method Größe <<\n$a:=1\n>>\n");
  EXPECT_EQ(ErrorOf([] { Compile(); }), "no error");
  Write("entry.form", "form \"Entry\"\nfield Höhe at 1,1 60x20\n");
  EXPECT_NE(ErrorOf([] { Compile(); }).find("there is no field Höhe"), std::string::npos);
  Write("entry.form", "form \"Entry\"\nentry Höhe at 1,1 60x20\nentry Höhe at 1,30 60x20\n");
  EXPECT_NE(ErrorOf([] { Compile(); }).find("object named Höhe"), std::string::npos);
}

TEST_F(DatabaseFormsTest, CompilesTheSampleDatabase) {
  // The sample that comes with the sources has to build without a warning, and table 2 has to have
  // forms.
  const CompiledForms sample = CompileDatabase(TestSourceFolder() + "/sample/contacts.zvt");
  EXPECT_EQ(sample.warnings, std::vector<std::string>());
  EXPECT_TRUE(sample.resources.Find("TFZv"_4, 2));
}

TEST_F(DatabaseFormsTest, TakesTextsWithAByteOrderMark) {
  for (const char* name : {"a.zvt", "entry.form", "go.txt"})
    Write(name, "\xEF\xBB\xBF" + ReadTestFile(TestHomeFolder() + "/" + name));
  EXPECT_EQ(ErrorOf([] { Compile(); }), "no error");
}

TEST_F(DatabaseFormsTest, RefusesUnknownNames) {
  const auto error = [] {
    const std::string text = ErrorOf([] { Compile(); });
    return text.substr(text.rfind('/') + 1);
  };
  Write("go.txt", "$a:=1\nPrnt(1)\n");
  EXPECT_EQ(error(), "go.txt:2: \"Prnt\" means nothing.");
  // Removes the error in the method, so that the next one to be reported is in the form.
  Write("go.txt", "");
  Write("list.form", "form \"List\"\nfield Name at 1,22 9x14\n");
  EXPECT_EQ(error(), "list.form:2: there is no field Name");
  Write("list.form", "form \"Rows\"\n");
  EXPECT_EQ(error(), "list.form:1: the database calls this form List");
  Write("a.zvt",
        "menubar 1\n  menu \"M\"\n    item \"A\" method \"go\" key A\n    item -\n"
        "    item \"method\" method \"Gone\" process\nmethod \"Go\" from go.txt\n");
  EXPECT_EQ(error(), "a.zvt:5: there is no method Gone");
}

}  // namespace
}  // namespace zv
