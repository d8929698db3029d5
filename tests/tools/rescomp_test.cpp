/*
 * Compiles short resource sources and compares the resulting bytes, generated headers and error
 * messages with literal values. Sources go in one by one through AddSource, and FinishProgram,
 * FinishHelp and the headers then give what they add up to. Some faults, such as a name used
 * twice, therefore show in AddSource, others, such as a reserved number, only in FinishProgram.
 * Numbers in the expected data are big-endian, and the suffix s on a literal keeps its zero bytes,
 * at which a plain C string would end. The dump is tested by a round trip: its text must compile
 * to the same bytes again.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "platform/base/bytes.h"
#include "tests/support/test_places.h"
#include "tools/rescomp/bodies.h"
#include "tools/rescomp/compiler.h"
#include "tools/rescomp/dump.h"

namespace zv {
namespace {

using namespace std::string_literals;

// Names the sources file1.rtx, file2.rtx and so on in their order; the expected error messages
// rely on these names.
ResFile Compiled(std::initializer_list<const char*> sources) {
  Compiler compiler;
  int number = 0;
  for (const char* source : sources)
    compiler.AddSource("file" + std::to_string(++number) + ".rtx", source);
  return compiler.FinishProgram();
}

// A resource that isn't there yields the text "missing", so a comparison fails with a readable
// value instead of following a null pointer.
std::string Data(const ResFile& file, ResType type, int16_t id) {
  const Resource* resource = file.Find(type, id);
  return resource ? resource->data : "missing";
}

std::string Only(const char* source) {
  const ResFile file = Compiled({source});
  return file.resources.empty() ? "none" : file.resources[0].data;
}

// Catches only SourceError; any other exception leaves the function and fails the test.
std::string ErrorOf(std::initializer_list<const char*> sources) {
  try {
    Compiled(sources);
  } catch (const SourceError& error) {
    return error.what();
  }
  return "no error";
}

TEST(Rescomp, CompilesRecords) {
  // Some literals are split because a hex escape takes all hex digits that follow: \xFE directly
  // before ABCD would swallow the letters. In the third case p"ab" takes three bytes, so "even"
  // adds a zero, and p4"c" fills four bytes, its length byte included. In the fourth, n16 writes
  // the number of groups, 2, and not that of the bytes within them.
  const struct {
    const char* source;
    std::string data;
  } cases[] = {
      {"'DATA' 1 { i8 1 -1  i16 258  i32 -2  'ABCD' }",
       "\1\xFF\1\2\xFF\xFF\xFF\xFE"
       "ABCD"s},
      {"'DATA' 1 { f64 1.5  rect 1 2 3 4 }", "\x3F\xF8\0\0\0\0\0\0\0\1\0\2\0\3\0\4"s},
      {"'DATA' 1 { p\"ab\"  even  p4\"c\"  c\"d\"  t\"e\" \"f\"  x\"0A ff\" }",
       "\2ab\0\1c\0\0d\0ef\x0A\xFF"s},
      {"'DATA' 1 { n16 { (i8 7) (i8 8 9) } fill 2 }", "\0\2\7\x8\x9\0\0"s},
      {"'STR ' 1 \"None\"", "\4None"},
      {"'TEXT' 1 text \"Caf\xC3\xA9\\n\" \"\\x07\" // comment", "Caf\x8E\r\7"},
  };
  for (const auto& example : cases) EXPECT_EQ(Only(example.source), example.data) << example.source;
}

TEST(Rescomp, ListsGrowFromSeveralFiles) {
  // The list is put together by item number, not by order of appearance. Item 1 may come twice
  // because its text is the same, and item 2, which nobody gives, becomes an empty text: count 3,
  // "a", "", "c".
  const ResFile file = Compiled({"'STR#' 90 \"Alerts\" { 3 \"c\" 1 \"a\" } 'STR ' 5 \"x\"",
                                 "'STR#' 90 { 1 \"a\" }  'STR ' + \"Free\" \"y\""});
  EXPECT_EQ(Data(file, "STR#"_4, 90), "\0\3\1a\0\1c"s);
  EXPECT_EQ(file.resources[0].name, "Alerts");
  EXPECT_EQ(file.resources[2].id, 128);
  EXPECT_EQ(file.resources[2].name, "Free");
}

TEST(Rescomp, FindsFilesBesideTheSource) {
  // The sources have relative names and exist only in memory, so the folder in the name alone
  // decides which part.txt is read. The current folder belongs to the whole process and stays
  // changed after this test.
  std::filesystem::current_path(TestHomeFolder());
  std::filesystem::create_directory("folder");
  std::ofstream("part.txt") << "here";
  std::ofstream("folder/part.txt") << "there";
  for (const auto& [source, data] :
       {std::pair("a.rtx", "here"), std::pair("folder/a.rtx", "there")}) {
    Compiler compiler;
    compiler.AddSource(source, "'TEXT' 1 file \"part.txt\"");
    EXPECT_EQ(Data(compiler.FinishProgram(), "TEXT"_4, 1), data);
  }
}

TEST(Rescomp, ReportsFaultsWithTheirPlaces) {
  const struct {
    std::initializer_list<const char*> sources;
    const char* message;
  } cases[] = {
      {{"'STR#' 90 { 1 \"a\" }", "\n'STR#' 90 { 1 \"b\" }"},
       "file2.rtx:2: item 1 of list 90 has another text (also at file1.rtx:1)"},
      {{"'STR ' 1 \"a\"\n'STR ' 1 \"a\""},
       "file1.rtx:2: this resource exists already (also at file1.rtx:1)"},
      {{"'STR#' 90 dense { 2 \"b\" }"}, "file1.rtx:1: a list without gaps lacks items before 2"},
      {{"'STR ' 1 \"\xE2\x82\xB9\""},
       "file1.rtx:1: the character \"\xE2\x82\xB9\" has no Mac Roman code"},
      {{"'STR ' 1 \"open"}, "file1.rtx:1: the text doesn't end on its line"},
      {{"'DATA' 1 { i8 300 }"}, "file1.rtx:1: the number must lie between -128 and 255"},
      {{"'DATA' 1 { i8 1"}, "file1.rtx:1: the file ends too early"},
      {{"command 8 \"Abs\" theme \"Sums\" ()"}, "file1.rtx:1: no theme is called Sums"},
      {{"command 8 \"Abs\" ()", "command 8 \"Abs\" ()"},
       "file2.rtx:1: this resource exists already (also at file1.rtx:1)"},
  };
  for (const auto& example : cases) EXPECT_EQ(ErrorOf(example.sources), example.message);
}

TEST(Rescomp, MenusAndDialogs) {
  const ResFile file =
      Compiled({"'MENU' 15 menu \"Edit\" { \"Undo\" key Z; -; \"More\" submenu 12; \"Redo\" key Z "
                "shift command 'redo'; }"
                "'DLOG' 900 dialog rect 1 2 3 4 movable-modal \"T\" { button \"OK\" rect 5 6 7 8; "
                "icon 1 rect 0 0 9 9 disabled; }"});
  // The flags FFFFFFFB have only bit 2 clear, which disables item 2, the line; bit 0 belongs to
  // the menu itself. "More" has 0x1B in place of a key, and its mark 0x0C is the submenu 12.
  EXPECT_EQ(Data(file, "MENU"_4, 15),
            "\0\x0F\0\0\0\0\0\0\0\0\xFF\xFF\xFF\xFB\4Edit"
            "\4Undo\0Z\0\0\1-\0\0\0\0\4More\0\x1B\x0C\0\4Redo\0Z\0\0\0"s);
  // Holds what a 'MENU' has no room for: six bytes for each of the four items. The first three are
  // 18 zeros; the last has the command 'redo' and a 1 for shift.
  EXPECT_EQ(Data(file, "xmnu"_4, 15), "\0\4"s + std::string(18, '\0') + "redo\1\0"s);
  // 0x0384 near the end is 900, the number of the item list that is made along with the dialog.
  EXPECT_EQ(Data(file, "DLOG"_4, 900), "\0\1\0\2\0\3\0\4\0\5\1\0\0\0\0\0\0\0\3\x84\1T"s);
  // The count is one less than the number of items, so two items give 1. The type 0xA0 is an icon,
  // 0x20, with the bit 0x80 for disabled.
  EXPECT_EQ(Data(file, "DITL"_4, 900),
            "\0\1\0\0\0\0\0\5\0\6\0\7\0\x8\4\2OK\0\0\0\0\0\0\0\0\0\x9\0\x9\xA0\2\0\1"s);
}

// Writes each state as one short text, so that a whole syntax can be compared in a single line.
std::string States(const char* parameters) {
  Source source("test", parameters);
  std::string text;
  for (const SyntaxState& state : CompileParameters(source)) {
    text += std::to_string(state.kind) + (state.optional ? "?" : "") + (state.required ? "" : "-");
    for (const int link :
         {int(state.alternative), int(state.transition), int(state.nextA), int(state.nextB)})
      text += " " + std::to_string(link);
    text += "; ";
  }
  return text;
}

// Kind, "?" optional, "-" not required; alternative, transition, next A, next B.
TEST(Rescomp, ParametersBecomeStates) {
  // Alternative and next count the states from 1, and -1 means none. In "(field | text, star)" the
  // first state has the alternative 2, the text, and both go on to 3, the star. A repeated
  // parameter gets a second state of the same kind, and a syntax that begins with an optional one
  // gets a state of kind 0 in front.
  EXPECT_EQ(States("()"), "");
  EXPECT_EQ(States("(number, date)"), "1 -1 0 2 -1; 5 -1 0 -1 -1; ");
  EXPECT_EQ(States("(field, [star])"), "12 -1 0 2 -1; 20? -1 0 -1 -1; ");
  EXPECT_EQ(States("([table])"), "0?- -1 0 2 -1; 15? -1 0 -1 -1; ");
  EXPECT_EQ(States("(field | text, star)"), "12 2 0 3 -1; 4 -1 0 3 -1; 20 -1 0 -1 -1; ");
  EXPECT_EQ(States("(number…)"), "1 -1 0 2 -1; 1? -1 1 -1 -1; ");
  EXPECT_EQ(States("(number…, star)"), "1 -1 0 2 -1; 1 -1 1 -1 3; 20 -1 0 -1 -1; ");
  EXPECT_EQ(States("({field, direction}…, [star])"),
            "12 -1 0 2 -1; 30 -1 0 3 -1; 12 -1 3 -1 2; 20? -1 0 -1 -1; ");
}

TEST(Rescomp, CommandTables) {
  Compiler compiler;
  compiler.AddSource("a.rtx",
                     "command 3 \"Round off\" theme \"Numbers\" (number) \"(number)\"  "
                     "command 1 \"Beep\" ()");
  compiler.AddSource("b.rtx", "'STR#' 4 { 7 \"Numbers\" }");
  const ResFile program = compiler.FinishProgram(), help = compiler.FinishHelp();
  // The command number is the place in the list, so the unused number 2 leaves an empty text
  // between "Beep" and "Round off".
  EXPECT_EQ(Data(program, "STR#"_4, 8), "\0\3\4Beep\0\x9Round off"s);
  // One byte for each number from 1 to 3: command 3 has theme 7, the item "Numbers" of list 4.
  // That list comes in a later source than the command that uses it.
  EXPECT_EQ(Data(program, "FON#"_4, 4), "\0\0\7"s);
  // Starts with four offsets, for the numbers 0 to 3. The first three share the empty syntax at
  // 0x10; that of command 3 follows at 0x14 with a count of 1.
  EXPECT_EQ(Data(program, "SYNT"_4, 0),
            "\0\0\0\x10\0\0\0\x10\0\0\0\x10\0\0\0\x14\0\0\0\0\0\1\0\0"
            "\1\0\xFF\xFF\0\0\1\0\xFF\xFF\xFF\xFF"s);
  EXPECT_EQ(Data(help, "TEXT"_4, 3), "Round off (number)");
  EXPECT_EQ(Data(help, "TEXT"_4, 1), "Beep");
  EXPECT_NE(compiler.NumbersHeader().find(" kRoundOffCommand{3};"), std::string::npos);
  EXPECT_NE(compiler.LastCommandHeader().find(" kLastCommand = 3;"), std::string::npos);
}

TEST(Rescomp, CommandsOfPluginsInTheProgram) {
  Compiler compiler;
  compiler.AddSource(
      "a.rtx",
      "plugin 900 command 4 \"Get depth\" theme \"Charts\" \"&L;&L:R\" \"(h; v) -> d\" "
      "plugin 900 command 1 \"_Page\" \"\" "
      "plugin 900 command 2 \"New page\" theme \"Pages\" \":L\"");
  const ResFile program = compiler.FinishProgram(), help = compiler.FinishHelp();
  // The parameters before the colon get brackets, so "&L;&L:R" becomes "(&L;&L):R", while ":L" has
  // none and gets no brackets. Number 3 is unused and stays as an empty text.
  EXPECT_EQ(Data(program, "STR#"_4, 900), "\0\4\5_Page\xANew page:L\0\x12Get depth(&L;&L):R"s);
  // Themes are numbered by their first command, not by the source: "Pages" belongs to command 2
  // and so precedes "Charts" of command 4.
  EXPECT_EQ(Data(program, "THM#"_4, 900), "\0\2\5Pages\6Charts"s);
  // Unlike the list of names, this one skips the unused number 3: its bytes are for the commands
  // 1, 2 and 4, and 0 means no theme.
  EXPECT_EQ(Data(program, "FON#"_4, 900), "\0\1\2"s) << "of the three that there are";
  // The help of a plugin's command has the sum of both numbers, 900 + 4.
  EXPECT_EQ(Data(help, "TEXT"_4, 904), "Get depth (h; v) -> d");
  EXPECT_NE(compiler.NumbersHeader().find(" kGetDepthCommand = 4;"), std::string::npos);
}

TEST(Rescomp, NamesMenuItems) {
  Compiler compiler;
  compiler.AddSource(
      "a.rtx", "'MENU' 1800 menu \"Records\" { \"All\" key G as ShowAll; -; \"One\" as One; }");
  const std::string header = compiler.NumbersHeader();
  EXPECT_NE(header.find(" kShowAllCommand = 1800 << 16 | 1;"), std::string::npos) << header;
  // The line between the items counts too, so "One" is item 3.
  EXPECT_NE(header.find(" kOneCommand = 1800 << 16 | 3;"), std::string::npos);
  // A name may stand for one item only, across all sources; the second use fails at once in
  // AddSource.
  EXPECT_THROW(compiler.AddSource("b.rtx", "'MENU' 1801 menu \"T\" { \"Me\" as One; }"),
               SourceError);
}

TEST(Rescomp, ItemsStandForThoseOfOtherMenus) {
  const char* popup = "'MENU' 601 menu \"Picture\" { \"Own\"; \"Cut\" for CutDesign; }";
  const char* edit = "'MENU' 2 menu \"Edit\" { -; -; \"Cut\" key X as CutDesign; }";
  // Four numbers of 16 bits: menu 601 (0x0259), item 2 stands for menu 2, item 3. The popup comes
  // first in the sources, so the name is looked up only when all of them are there.
  EXPECT_EQ(Data(Compiled({popup, edit}), "mcmd"_4, 1), "\2\x59\0\2\0\2\0\3"s);
  Compiler compiler;
  compiler.AddSource("a.rtx", popup);
  EXPECT_THROW(compiler.FinishProgram(), SourceError);
}

TEST(Rescomp, NamesTexts) {
  Compiler compiler;
  compiler.AddSource("a.rtx",
                     "'STR#' 90 \"Questions\" { 2 \"Delete?\" as AskDelete  3 \"c\" }"
                     "'STR#' 91 dense as Page \"Pages\" { 1 \"Tables\" }");
  const std::string header = compiler.NumbersHeader();
  EXPECT_NE(header.find(" TextId kAskDeleteText{90, 2};"), std::string::npos) << header;
  EXPECT_NE(header.find(" TextList kPageTexts{91};"), std::string::npos);
  EXPECT_EQ(Data(compiler.FinishProgram(), "STR#"_4, 90), "\0\3\0\7Delete?\1c"s);
  // Names of texts are unique across lists as well: 92 can't use the one from list 90.
  EXPECT_THROW(compiler.AddSource("b.rtx", "'STR#' 92 { 1 \"d\" as AskDelete }"), SourceError);
}

TEST(Rescomp, MenusOfAreas) {
  const std::string menu =
      Data(Compiled({"'XMNU' 600 menu \"Text\" { \"Bold\" command 501 switch icon 2; -; \"More\" "
                     "submenu 700; \"\" command 3; }"}),
           "XMNU"_4, 600);
  // A head of 38 bytes, then 48 for each of the four items. The size is asserted first because
  // substr throws when it starts beyond the end.
  ASSERT_EQ(menu.size(), 38u + 4 * 48);
  const auto item = [&](size_t index) { return menu.substr(38 + 48 * index, 48); };
  const std::string gap(27, '\0');
  EXPECT_EQ(menu.substr(0, 5) + menu.substr(36, 2), "\4Text\0\4"s);
  // The name fills 32 bytes with its length byte, 5 + 27 here. The command 501 (0x01F5) lies at 36
  // and the type at 40.
  EXPECT_EQ(item(0), "\4Bold"s + gap + "\1\2\0\0\0\0\1\xF5TEXT\x80\0\0\0"s);
  EXPECT_EQ(item(1).substr(40, 4), "LINE");
  // A submenu is given by its number as text in place of the name. The escape needs all three
  // octal digits: "\3700" would be read as \370 and "0".
  EXPECT_EQ(item(2).substr(0, 5) + item(2).substr(40, 4), "\003700\0HIER"s);
  EXPECT_EQ(item(3).substr(36, 8), "\0\0\0\3NAME"s);
}

TEST(Rescomp, RefusesReservedNumbers) {
  Compiler compiler;
  compiler.AddSource("a.rtx", "reserved 2, 5 to 7;  command 4 \"Round\" ()\ncommand 7 \"Beep\" ()");
  try {
    compiler.FinishProgram();
    FAIL();
  } catch (const SourceError& error) {
    EXPECT_STREQ(error.what(), "a.rtx:2: the number 7 is reserved");
  }
}

TEST(Rescomp, Palettes) {
  const std::string palette = Data(Compiled({"'pltt' 1 palette"}), "pltt"_4, 1);
  // A head of 16 bytes and 256 entries of 16, so entry i starts at 16 * (i + 1) and the last, 255,
  // at 16 * 256.
  ASSERT_EQ(palette.size(), 16u * 257);
  EXPECT_EQ(palette.substr(0, 2), "\1\0"s);
  EXPECT_EQ(palette.substr(16, 6), "\xFF\xFF\xFF\xFF\xFF\xFF") << "white is the first";
  EXPECT_EQ(palette.substr(16 * 256, 6), "\0\0\0\0\0\0"s) << "black the last";
}

TEST(Rescomp, CodePages) {
  const ResFile file =
      Compiled({"'macu' 0 codepage 0  'umac' 0 codepage 0  'ISO ' 0 bytemap 0 0x201",
                "'ISO ' 1 bytemap 0x201 0"});
  const std::string toUnicode = Data(file, "macu"_4, 0), fromUnicode = Data(file, "umac"_4, 0);
  // Two bytes in front, then a 16-bit character for each of the 256 codes.
  ASSERT_EQ(toUnicode.size(), 514u);
  EXPECT_EQ(toUnicode.substr(2 + 2 * 0x8E, 2), "\0\xE9"s);
  ByteReader ranges(fromUnicode);
  EXPECT_EQ(ranges.S16(), 1);
  int codes = 0;
  // Each range has its first and last character, then two bytes for every character between them.
  // A code of one byte stands in the first of the two. Skipping exactly that many bytes leads to
  // the next range, so nothing may be left at the end.
  for (int left = ranges.S16(); left > 0; --left) {
    const int first = ranges.U16(), last = ranges.U16();
    if (first <= 0xE9 && last >= 0xE9) {
      EXPECT_EQ(fromUnicode[ranges.Position() + 2 * size_t(0xE9 - first)], '\x8E');
    }
    ranges.Skip(2 * size_t(last - first + 1));
    codes += last - first + 1;
  }
  EXPECT_TRUE(ranges.Ok());
  EXPECT_EQ(ranges.Left(), 0u);
  EXPECT_EQ(codes, 256);
  const std::string there = Data(file, "ISO "_4, 0), back = Data(file, "ISO "_4, 1);
  EXPECT_EQ(there[0x8E], '\xE9');
  // The two tables must undo each other for every byte, also for those without a counterpart in
  // the other code. The cast matters where char is signed: 0xE9 would otherwise become a huge
  // index.
  for (int byte = 0; byte < 256; ++byte)
    EXPECT_EQ(back[static_cast<uint8_t>(there[size_t(byte)])], char(byte)) << byte;
}

TEST(Rescomp, CodePagesOfTwoBytes) {
  const ResFile file = Compiled({"'macu' 1 codepage 1  'umac' 1 codepage 1"});
  const std::string toUnicode = Data(file, "macu"_4, 1);
  EXPECT_EQ(toUnicode.substr(0, 2), "\0\2"s);
  // Two bytes, the number of pairs, then four bytes for each pair of character and code.
  EXPECT_EQ(toUnicode.size(), 4 + 4 * size_t(ByteReader(toUnicode.substr(2)).U16()));
  // The letter A has a code of one byte, which is stored in the upper half as 0x4100.
  EXPECT_NE(toUnicode.find("\0A\x41\0"s), std::string::npos);
  EXPECT_NE(toUnicode.find("\x65\xE5\x93\xFA"), std::string::npos);  // 日
  EXPECT_NE(Data(file, "umac"_4, 1).find("\x93\xFA"), std::string::npos);
}

TEST(Rescomp, LetterCases) {
  const ResFile file = Compiled({"'upra' 0 letters upper  'uprn' 0 letters plainupper"});
  // Looks a character up as a reader of the table would: it stays as it is when it lies before,
  // between or after the ranges. Stopping at the first range beyond it relies on their ascending
  // order.
  auto changed = [&file](ResType type, int character) {
    const std::string table = Data(file, type, 0);
    ByteReader ranges(table);
    for (int left = ranges.S16(); left > 0; --left) {
      const int first = ranges.U16(), last = ranges.U16();
      if (character < first) return character;
      // Reads every entry, also the ones that don't match, because the next range starts right
      // after them.
      for (int c = first; c <= last; ++c)
        if (const int other = ranges.U16(); c == character) return other;
    }
    return character;
  };
  EXPECT_EQ(changed("upra"_4, 'a'), 'A');
  EXPECT_EQ(changed("upra"_4, '{'), '{');
  // "upra" keeps the accent, é to É, while "uprn" drops it and gives a plain E.
  EXPECT_EQ(changed("upra"_4, 0xE9), 0xC9);
  EXPECT_EQ(changed("uprn"_4, 0xE9), 'E');
  EXPECT_EQ(changed("upra"_4, 0x044F), 0x042F);
}

constexpr char kDock[] = R"(dock 300 {
  menus 301 "Menus" top grip close { menu 9 title "File" opens 310  menu 10 title "Ink" colours }
  bar 302 "Text" left at 40 0 hidden grip {
    list 1000 "Font" width 112 fonts  list 1001 width 50 numbers rows 2 typed { "9" "12" }  gap
    button 500 "Bold" icon 256 toggles key cmd+shift+B
    group 520 { button 503 "Left" icon 257  button 504 "Centre" icon 258 key F5 }
    rule  colour 1002 "Colour" width 44  field 7 width 60 positive  check 8 title "On" mixed
    custom 'MINE' 3
  }
  status 303 { text 11 width 200  right  state 500 { 0 256 1 259 }  light "Caps Lock" }
  command 12 "Save" key cmd+S
}
)";

TEST(Rescomp, BarsOfATool) {
  const ResFile file = Compiled({kDock});
  // The menus 301 and the status bar 303 come first, then the number of other bars, 1, and the bar
  // 302.
  EXPECT_EQ(Data(file, "XDOK"_4, 300), "\x01\x2D\x01\x2F\0\1\x01\x2E"s);
  const std::string bar = Data(file, "XBAR"_4, 302);
  EXPECT_EQ(bar.substr(0, 15), "\1\x20\0\0\0\x28\0\0\0\0\4Text"s);
  // The 12 elements include the group and its two buttons, which are stored one after another. The
  // two lists get resources of their own, numbered from that of the bar: 302 and 303.
  EXPECT_EQ(bar.substr(42, 14), "\0\xCXDRP\1\x2EXDRP\1\x2F"s);
  EXPECT_NE(bar.find("XGRP\2\x08XBUT"s), bar.npos);
  // Three keys of six bytes each, for the commands 12, 500 and 504.
  EXPECT_EQ(Data(file, "XKEY"_4, 300),
            "\0\3\0\0\0\xCS\x8E\0\0\1\xF4"
            "B\xBE\0\0\1\xF8\xA2\x0E"s);
  const std::string commands = Data(file, "XCOM"_4, 300);
  ASSERT_EQ(commands.size(), 2u + 6 * 36);
  EXPECT_EQ(commands.substr(2, 9), "\0\0\0\xC\4Save"s);

  const std::string dump = DumpAsSource(file);
  EXPECT_NE(dump.find("button 500 \"Bold\" icon 256 toggles key cmd+shift+B"), dump.npos) << dump;
  // No part may fall back to hex bytes, which would survive the round trip too but could hardly be
  // edited.
  EXPECT_EQ(dump.find("x\""), dump.npos) << dump;
  std::string bytes, again;
  ASSERT_EQ(WriteResFile(file, bytes), 0);
  ASSERT_EQ(WriteResFile(Compiled({dump.c_str()}), again), 0);
  EXPECT_EQ(again, bytes) << dump;

  EXPECT_EQ(ErrorOf({"dock 1 { bar 2 top { } }"}),
            "file1.rtx:1: a bar needs a name, by which users find it");
  // A group's buttons simply follow it in the bar's list, so without something between them button
  // 3 would count as one of them.
  EXPECT_EQ(ErrorOf({"dock 1 { bar 2 \"A\" top {\ngroup 1 { button 2 }\nbutton 3 } }"}),
            "file1.rtx:3: this button would join the group: put a gap before it");
}

TEST(Rescomp, DumpCompilesToTheSameBytes) {
  // Cases that a plain notation can't express or easily loses: an empty last item, a list whose
  // bytes are no list, bytes after the end of a text, a control character, the lowest number, a
  // type outside ASCII, and the attributes of file and resources.
  ResFile file{0x80,
               {{"STR#"_4, 90, 0x20, "Caf\x8E", "\0\3\1a\0\3\"\\\r"s},
                {"STR#"_4, 91, 0, "", "\0\2\1a\0"s},
                {"STR#"_4, 92, 0, "", "broken"},
                {"STR#"_4, 93, 0, "", ""},
                {"STR "_4, -32768, 0, "Name", "\2Hi"},
                {"STR "_4, 7, 0, "", "\2Hi and more"},
                {"TEXT"_4, 1, 0, "", "one\rtwo\r\r\1"},
                {0x8B5896BF, 2, 4, "", std::string(70, '\x9C')},
                {"DATA"_4, 0, 0, "", ""}}};
  std::string bytes, again;
  ASSERT_EQ(WriteResFile(file, bytes), 0);
  const std::string source = DumpAsSource(file);
  Compiler compiler;
  ASSERT_NO_THROW(compiler.AddSource("dump", source)) << source;
  ASSERT_EQ(WriteResFile(compiler.FinishProgram(), again), 0);
  EXPECT_EQ(again, bytes) << source;
}

TEST(Rescomp, NamesWhatIsMissing) {
  Compiler compiler;
  compiler.AddSource("a.rtx", "'STR#' 90 { 2 \"b\" }  'PICT' 7 { x\"00\" }");
  // Item 1 counts as missing because it is only the empty text before item 2. The list itself, its
  // item 2 and the picture 7 are there.
  EXPECT_EQ(compiler.Missing("w", "'STR#' 90 'STR#' 90 1 'STR#' 90 2 'PICT' 7 'PICT' 8"),
            "'STR#' 90 1\n'PICT' 8\n");
}

// 16 x 16 pixels, red but for the first two: clear, black.
constexpr char kRedPng[] =
    "89504E470D0A1A0A0000000D4948445200000010000000100203000000629D17F200000009504C54"
    "45000000000000FF00003DFBDD2D0000000174524E530040E6D866000000114944415478DA63905A"
    "B56A15C32AAA1100783A29F142C76E7C0000000049454E44AE426082";

TEST(Rescomp, PicturesFromPng) {
  const std::string path = TestHomeFolder() + "/red.png";
  // The compiler's own hex notation turns the text into bytes. The stream is a temporary, so the
  // file is closed before the next statement needs it.
  std::ofstream(path) << Only(("'DATA' 1 { x\"" + std::string(kRedPng) + "\" }").c_str());
  Compiler compiler;
  compiler.AddSource(path + ".rtx",
                     "'PICT' 9 png \"red.png\"  'SICN' 9 png \"red.png\"  'cicn' 9 png \"red.png\" "
                     "'CURS' 9 png \"red.png\" hot 7 8  'icns' 9 png \"red.png\"");
  const ResFile file = compiler.FinishProgram();

  const std::string picture = Data(file, "PICT"_4, 9);
  EXPECT_EQ(picture.substr(2, 14), "\0\0\0\0\0\x10\0\x10\0\x11\2\xFF\x0C\0"s);
  EXPECT_EQ(picture.substr(40, 12), "\0\1\0\x0A\0\0\0\0\0\x10\0\x10"s);
  // 0x8040 is the length of a row, 16 pixels of four bytes, with the top bit that marks a pixel
  // map.
  EXPECT_EQ(picture.substr(52, 8), "\0\x9A\0\0\0\xFF\x80\x40"s);
  // The first row: red 0, 0, then 14 times 255; green and blue are 0 throughout.
  EXPECT_EQ(picture.substr(122, 9), "\7\1\0\0\xF3\xFF\xE1\0\4"s);
  EXPECT_EQ(picture.substr(picture.size() - 2), "\0\xFF"s);
  EXPECT_NE(file.Find("MASK"_4, 9), nullptr);
  // Databases have no masks, so the clear pixel is white: 255, 0, 14 times 255, and twice 255, 0.
  EXPECT_EQ(PictureOfImageFile(path).substr(122, 12), "\x0B\1\xFF\0\xF2\xFF\xF2\0\0\xFF\xF2\0"s);

  // One bit for each pixel: only the clear one at the left is 0, so the row is 0x7FFF.
  EXPECT_EQ(Data(file, "SICN"_4, 9).substr(0, 2), "\x7F\xFF"s);
  // Image and mask take 32 bytes each; the hot spot follows in the order in which the source gives
  // it.
  EXPECT_EQ(Data(file, "CURS"_4, 9).substr(64), "\0\7\0\x8"s);
  // Records, 32 bytes each of mask and icon bits, three colours, 16 x 16 bytes.
  EXPECT_EQ(Data(file, "cicn"_4, 9).size(), 82u + 64 + 8 + 3 * 8 + 256);
  EXPECT_EQ(Data(file, "icns"_4, 9).substr(8, 4), "is32");
}

}  // namespace
}  // namespace zv
