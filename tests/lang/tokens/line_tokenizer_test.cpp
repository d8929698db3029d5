/*
 * Checks the way from typed text to tokens and back. Most tests lex a line, turn its tokens into
 * words with Describe and compare these, then render the tokens as text and lex that again, which
 * must give the same tokens. Names are looked up through gNameSource and the test structure, so
 * tables and methods have to be added before a line is lexed. Other tests cover desktop notations,
 * damaged streams, command lookup and the sort language.
 */
#include "lang/tokens/line_tokenizer.h"

#include <gtest/gtest.h>

#include <random>

#include "lang/tokens/method_line.h"
#include "lang/tokens/name_source.h"
#include "lang/tokens/token_check.h"
#include "lang/tokens/token_text.h"
#include "lang/tokens/vocabulary.h"
#include "platform/files/text_utils.h"
#include "tests/lang/interp/process/test_structure.h"
#include "tests/toolbox/core/test_resources.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

// A word for each token: its kind, then what it holds.
std::string Describe(const TokenRecord& token) {
  const std::string text(token.text.View());
  switch (token.kind) {
    case kOperatorToken: return "op" + std::to_string(token.operatorCode);
    case kCommandToken: return "command" + std::to_string(token.number);
    case kParameterToken: return "parameter" + std::to_string(token.number);
    case kFieldToken: {
      std::string field =
          "field" + std::to_string(token.field.table) + "." + std::to_string(token.field.field);
      // A field below another is written with its path, so "field7.3'2" is subfield 2 of field 3
      // in table 7.
      for (int i = 0; i < token.field.depth; ++i)
        field += "'" + std::to_string(token.field.path[i]);
      return field;
    }
    case kLiteralToken:
      switch (token.literal) {
        case kZvAlpha: return "text:" + text;
        case kZvReal: return "real:" + std::to_string(token.real);
        case kZvDate:
          return "date:" + std::to_string(token.date.day) + "." + std::to_string(token.date.month) +
                 "." + std::to_string(token.date.year);
        default: return "number:" + std::to_string(token.longint);
      }
    // Other kinds appear as their bare number, followed by their text if they have one: "9:a" is a
    // variable named a, "7" an assignment.
    default: return std::to_string(token.kind) + (text.empty() ? "" : ":" + text);
  }
}

std::string Describe(Handle line) {
  std::string words;
  TokenRecord token;
  // ReadNextToken moves the offset on. It has to do so for damaged tokens too, or this loop would
  // never end.
  for (int32_t at = 0; at < std::ssize(TokensOf(line));) {
    ReadNextToken(line, token, at);
    words += (words.empty() ? "" : " ") + Describe(token);
  }
  return words;
}

// The token stream must exist before the call, since TokenizeLine fills a handle and doesn't make
// one.
OwnedHandle Tokenize(std::string_view text, TextEscapes escapes = TextEscapes::kRead) {
  OwnedHandle line = NewTokenStream();
  EXPECT_TRUE(TokenizeLine({}, line.get(), text, escapes));
  return line;
}

class LineTokenizerTest : public testing::Test {
 protected:
  LineTokenizerTest() {
    OpenTestResources();
    BuildCommandLists();
  }
};

TEST_F(LineTokenizerTest, ReadsWhatCanBeTypedAndWritesItAgain) {
  AddTestTable();
  // Without this method "Report" would be read as a variable, kind 9, instead of kind 11.
  AddMethods({{"Report", 500}});
  // Kind 27 keeps text that can't be read, so nothing typed is lost: "$65537" stays whole instead
  // of being cut to a smaller number, and in "a:=1 @ 2" the whole value "1 @ 2" is kept. Plain
  // decimals become reals and hexadecimal ones longints, so 0x1F is number 31. A time is stored in
  // seconds: ?01:02:03? is 3600 + 120 + 3 = 3723. "x<<2" holds one operator, but "x<<>y" is a "<"
  // before the interprocess variable y.
  const struct {
    const char* text;
    const char* tokens;
  } kLines[] = {
      {"", ""},
      {"a:=b", "9:a 7 9:b"},
      {"a:b", "9:a:b"},
      {"vName with blanks :=1.5+0x1F", "9:vName with blanks 7 real:1.500000 op0 number:31"},
      {"$ab:=$1*<>all", "26:ab 7 parameter1 op3 35:all"},
      {"${i}:=$0", "parameter-1 24 9:i 25 7 parameter0"},
      {"x>=1 | x<=2 & x#3",
       "9:x op12 real:1.000000 op9 9:x op11 real:2.000000 op8 9:x op7 "
       "real:3.000000"},
      {"x<<2", "9:x op21 real:2.000000"},
      {"x<<>y", "9:x op4 35:y"},
      {"x>>2//3", "9:x op20 real:2.000000 op20 real:3.000000"},
      {"x ?+ 2 ?? 3", "9:x op22 real:2.000000 op24 real:3.000000"},
      {"t[[2]]:=\"say \"", "9:t 33 real:2.000000 34 7 text:say "},
      {"!12/31/2004!", "date:31.12.2004"},
      {"?01:02:03?", "number:3723"},
      {"p->:=->q", "9:p 28 7 28 9:q"},
      {"If (Length(a)=2)  ` why", "16 4 command16 4 9:a 5 op6 real:2.000000 5 23: why"},
      {"End if", "18"},
      {":(a=1)", "20 4 9:a op6 real:1.000000 5"},
      {"For ($i;1;10)", "29 4 26:i 6 real:1.000000 6 real:10.000000 5"},
      {"Report(1;2)", "11:Report 4 real:1.000000 6 real:2.000000 5"},
      {"[Customers]", "field1.0"},
      {"[Customers]Visits", "field1.1"},
      {"[Customers]Nothing", "27:[Customers]Nothing"},
      {"[Customers]Visits'Nothing", "27:[Customers]Visits'Nothing"},
      {"$65537", "27:$65537"},
      {"Not[Customers]Visits", "27:Not[Customers]Visits"},
      {": [Customers]Visits", "20 field1.1"},
      {"1.5e+3-.5", "real:1500.000000 op1 real:0.500000"},
      {"12abc+1", "9:12abc op0 real:1.000000"},
      {"a:=1 @ 2", "9:a 7 27:1 @ 2"},
      {"a\xC9 b", "9:a 27:\xC9 9:b"},
      {"1,1", "27:1,1"},
      {"!soon!", "27:!soon!"},
      {"!31/12/2004!", "27:!31/12/2004!"},
      {"!03.02.2004!", "27:!03.02.2004!"},
      {"a:=b ? c", "9:a 7 9:b 27:? c"},
      {"?01:70:00?", "27:?01:70:00?"},
  };
  const auto readAll = [&] {
    for (const auto& line : kLines) {
      const OwnedHandle tokens = Tokenize(line.text);
      EXPECT_EQ(Describe(tokens.get()), line.tokens) << line.text;
      // The rendered text may differ from the typed one in blanks or spelling, so the tokens are
      // compared and not the texts.
      const std::string shown = TokensToText({}, tokens.get()).text;
      EXPECT_EQ(Describe(Tokenize(shown).get()), line.tokens) << line.text << " became " << shown;
    }
  };
  readAll();
  // Nor does a German desktop change any of it.
  gSettings.decimalSeparator = ',';
  gSettings.dateSeparator = '.';
  gSettings.dateOrder = kDayMonthYear;
  // The default notation ignores the desktop, so the same dates with slashes and decimal points
  // must still be read.
  readAll();
}

TEST_F(LineTokenizerTest, ReadsOddNamesOfFields) {
  AddTestTable();
  // Here a field may be named like a number or contain the apostrophe that otherwise divides a
  // field from its subfield.
  gNameSource.FindField = [](const ZvFieldReference&, PView name) {
    return NamedField{static_cast<int16_t>(name == PView("2024")    ? 1
                                           : name == PView("Kid's") ? 2
                                                                    : 0)};
  };
  // A bare 2024 stays a number, while behind a table it is looked up as a field. "Kid's" is found
  // as a whole name before the apostrophe can divide it.
  const std::pair<const char*, const char*> kLines[] = {
      {"a:=2024", "9:a 7 real:2024.000000"},
      {"[Customers]2024", "field1.1"},
      {"Kid's+[Customers]Kid's", "field0.2 op0 field1.2"},
      {"[Customers]Dad's", "27:[Customers]Dad's"},
  };
  CParser line;
  for (const auto& [text, tokens] : kLines) {
    // The line belongs to table 1, so a field may be typed without its table; its token then holds
    // table 0.
    line.Lex({.field = 0, .table = 1}, text);
    EXPECT_EQ(Describe(line.tokens.get()), tokens) << text;
  }
}

// The same formula as people write it on their desktops, and what they must not be taken for.
TEST_F(LineTokenizerTest, ReadsValuesOfUsersAsTheirDesktopWritesThem) {
  // Each desktop has formulas that all mean the same and others it must refuse. Groups need three
  // digits, so "5,0" is no number where the comma divides thousands. A typed blank or straight
  // apostrophe also passes for the Mac Roman characters \xCA and \xD5. Years of two digits are
  // read as 2024, and a date in the wrong order, such as 31 as a month, is refused.
  const struct {
    char point, thousands;
    DateOrder order;
    char dateSeparator;
    std::vector<std::string> formulas, refused;
  } kDesktops[] = {
      {'.',
       ',',
       kMonthDayYear,
       '/',
       {"a>5,000.5 & b=!06/05/2024!", "a>5000.5 & b=!6/5/24!"},
       {"5,0", "5.000,5", "1 2", "!31/12/2024!", "5 000"}},
      {',',
       '.',
       kDayMonthYear,
       '.',
       {"a>5.000,5 & b=!05.06.2024!", "a>5000,5 & b=!5.6.24!"},
       {"5.5", "5,000.5", "!12/31/2024!"}},
      {',',
       '\xCA',
       kYearMonthDay,
       '-',
       {"a>5 000,5 & b=!2024-06-05!", "a>5000,5 & b=!24-6-5!"},
       {"5.5", "1 2", "!05-06-2024!"}},
      {'.',
       '\xD5',
       kDayMonthYear,
       '.',
       {"a>5'000.5 & b=!05.06.2024!",
        "a>5\xD5"
        "000.5 & b=!5/6/24!"},
       {"5,5", "!12.31.2024!"}},
  };
  // All readings share this handle, so each call must replace the tokens of the one before.
  const OwnedHandle line = NewTokenStream();
  const auto read = [&](std::string_view text) {
    EXPECT_TRUE(TokenizeLine({}, line.get(), text, TextEscapes::kRead, Notation::kOfDesktop));
    return Describe(line.get());
  };
  // The date is described as day, month, year: the fifth of June, which the first desktop writes
  // as 06/05/2024.
  const std::string meant = "9:a op5 real:5000.500000 op8 9:b op6 date:5.6.2024";
  for (const auto& desktop : kDesktops) {
    gSettings.decimalSeparator = desktop.point;
    gSettings.thousandsSeparator = desktop.thousands;
    gSettings.dateOrder = desktop.order;
    gSettings.dateSeparator = desktop.dateSeparator;
    for (const std::string& formula : desktop.formulas) {
      EXPECT_EQ(read(formula), meant) << formula;
      const std::string shown = TokensToText({}, line.get(), -1, Notation::kOfDesktop).text;
      EXPECT_EQ(read(shown), meant) << formula << " became " << shown;
      // Without the desktop notation the same tokens are written with a decimal point, no
      // thousands and the month first, whatever the settings are.
      EXPECT_EQ(TokensToText({}, line.get()).text,
                "a>5000.5\xCA&\xCA"
                "b=!06/05/2024!");
    }
    // A refused value stays one token with exactly the text that was typed.
    for (const std::string& text : desktop.refused) EXPECT_EQ(read(text), "27:" + text);
  }
}

TEST_F(LineTokenizerTest, WritesWhatItReadsAsTheSameTokens) {
  AddTestTable();
  AddMethods({{"Report", 500}});
  const std::vector<std::string_view> kPieces = {
      "a",    "Report", "If",   "[Customers]", "Visits",     "Alert",      "12",    "1.5e+3",
      "0x1F", ".",      ",",    "\"",          "`",          "!",          "?",     "$",
      "<>",   "{",      "}",    "[[",          "]]",         ":=",         ":",     ";",
      "(",    ")",      "+",    "-",           ">",          "<",          "@",     "'",
      "\\",   " ",      " ",    "\t",          "\xA5",       "\xC9",       "\xCA",  "~",
      "^",    "|",      "&",    "%",           "!1/2/2004!", "?01:02:03?", "\"x\"", "\x8E",
      "k8;3", "\xD4",   "\xA4", "_",           "e",          "*"};
  // The fixed seed gives the same lines in each run, so a failure can be repeated.
  std::minstd_rand random(7);
  // The parsers and the renderer serve all rounds, so anything left over from an earlier line
  // would show as a difference.
  CParser parser, again;
  CTokens2Text renderer;
  for (int i = 0; i < 20000; ++i) {
    std::string typed;
    // Joins one to nine pieces without blanks between them, so that signs, quotes and names run
    // into each other.
    for (int left = 1 + random() % 9; left > 0; --left) typed += kPieces[random() % kPieces.size()];
    parser.Lex({}, typed);
    const std::string shown = renderer.ConvertAll({}, parser.tokens.get());
    again.Lex({}, shown);
    ASSERT_EQ(Describe(again.tokens.get()), Describe(parser.tokens.get()))
        << typed << " became " << shown;
    // Rendering must settle after one pass: the text read back is written again without a change.
    ASSERT_EQ(renderer.ConvertAll({}, again.tokens.get()), shown) << typed;
  }
}

TEST_F(LineTokenizerTest, ReadsEscapesWhereTextsHaveThem) {
  using namespace std::literals;
  // Both \x and \X are read, but only the codes of control characters here: \x20 stays as typed,
  // and so does the unknown \y. On the way back their backslashes are doubled, so that a second
  // reading gives the same text.
  const std::string_view typed = R"("\"a\"\\\n\t\r\x1b\X00\y\x20")";
  // The suffix s keeps the zero byte; a plain literal would end there.
  const std::string meant = "text:\"a\"\\\n\t\r\x1b\0\\y\\x20"s;
  const OwnedHandle line = Tokenize(typed);
  EXPECT_EQ(Describe(line.get()), meant);
  const std::string shown = TokensToText({}, line.get()).text;
  EXPECT_EQ(shown, R"("\"a\"\\\n\t\r\x1b\x00\\y\\x20")");
  EXPECT_EQ(Describe(Tokenize(shown).get()), meant);
  // A text without its closing quote is accepted, and the backslash at its very end stands for
  // itself.
  EXPECT_EQ(Describe(Tokenize("\"a\\").get()), "text:a\\");
  // Without escapes a backslash doesn't protect the quote behind it, so the text ends there.
  EXPECT_EQ(Describe(Tokenize(R"("a\n\")", TextEscapes::kNone).get()), R"(text:a\n\)");
}

TEST_F(LineTokenizerTest, CutsNamesAndDividesTexts) {
  const std::string longName(40, 'n');
  // Only a local name is cut, to 31 characters; without the "$" a name of 40 is kept as unreadable
  // text.
  EXPECT_EQ(Describe(Tokenize(longName).get()), "27:" + longName);
  EXPECT_EQ(Describe(Tokenize("$" + longName).get()), "26:" + longName.substr(0, 31));
  // A text token holds 80 characters here, so 100 are split into 80 and 20 joined by a plus. The
  // parentheses keep the sum one value beside other operators.
  EXPECT_EQ(Describe(Tokenize('"' + std::string(100, 't') + '"').get()),
            "4 text:" + std::string(80, 't') + " op0 text:" + std::string(20, 't') + " 5");

  // A line that can't be stored whole stays what it was.
  const OwnedHandle line = Tokenize("a");
  // Each "a" and each "+" is a token, so 70000 of them need more bytes than a 16-bit usedLength
  // can count.
  std::string tooLong;
  while (tooLong.size() < 70000) tooLong += "a+";
  EXPECT_FALSE(TokenizeLine({}, line.get(), tooLong));
  EXPECT_EQ(Describe(line.get()), "9:a");
}

TEST_F(LineTokenizerTest, WorksWithoutADatabase) {
  gNameSource.FindTable = [](PView name) -> int16_t { return name == "Firms" ? 7 : 0; };
  gNameSource.FindField = [](const ZvFieldReference& place, PView name) {
    // The lookup goes step by step: with no field in the place yet, the name is that of a field in
    // the table, and afterwards that of a subfield.
    if (place.field == 0) return NamedField{name == "Parts" ? int16_t{3} : int16_t{0}, true};
    return NamedField{name == "Price" ? int16_t{2} : int16_t{0}, false};
  };
  gNameSource.FindMethod = [](PView, PStr<31>&) { return false; };
  EXPECT_EQ(Describe(Tokenize("[Firms]Parts'Price*2").get()), "field7.3'2 op3 real:2.000000");
}

TEST_F(LineTokenizerTest, ShowsRealsThatCanBeReadBack) {
  for (const double real : {1e16, 123456789012345678.0, 1e-17, 0.1, 1e40, -2.5}) {
    TokenRecord token;
    token.kind = kLiteralToken;
    token.literal = kZvReal;
    token.real = real;
    const std::string text = FormatValueForDisplay({}, token).text;
    const OwnedHandle line = Tokenize(text);
    int32_t at = 0;
    // The minus of -2.5 is an operator token of its own, so it is skipped to reach the number.
    do ReadNextToken(line.get(), token, at);
    while (token.kind == kOperatorToken);
    // Dividing by the size makes the tolerance relative, so 1e40 and 1e-17 are held to the same
    // number of digits.
    EXPECT_NEAR(token.real / std::abs(real), 1, 1e-10) << text;
  }
}

TEST_F(LineTokenizerTest, FindsTokensByTheirPlaceInTheText) {
  const OwnedHandle line = Tokenize("total:=\"abc\"+x");
  int32_t at = 0;
  TokenRecord token;
  // After three tokens the offset lies just behind "abc", and TokensToText selects the token that
  // ends there.
  for (int i = 0; i < 3; ++i) ReadNextToken(line.get(), token, at);
  const LineText text = TokensToText({}, line.get(), at);
  EXPECT_EQ(text.text.substr(text.selectionStart, text.selectionLength), "\"abc\"");
  // "total:=" takes offsets 0 to 6 and the quote 7, so 9 lies within "abc", which is token 3
  // counted from 1.
  EXPECT_EQ(TokenIndexAtTextOffset({}, line.get(), 9, &token), 3);
  EXPECT_EQ(token.text, "abc");
}

TEST_F(LineTokenizerTest, RefusesDamagedCodeAndNeverReadsBeyondIt) {
  const auto check = [](std::string_view tokens) {
    OwnedHandle line = NewTokenStream();
    // Takes the header of a fresh stream and puts the given bytes behind it, so that only the
    // tokens are damaged.
    const OwnedHandle stream(NewHandleOf(*line, sizeof(TokenStreamHeader)));
    SetHandleSize(stream.get(), static_cast<Size>(sizeof(TokenStreamHeader) + tokens.size()));
    // Resizing may move the block, so the handle is dereferenced only afterwards.
    std::memcpy(*stream + sizeof(TokenStreamHeader), tokens.data(), tokens.size());
    HPtr<TokenStreamHeader>(stream.get())->usedLength = static_cast<int16_t>(tokens.size());
    // The words don't matter here; reading must merely come to an end and stay within the bytes.
    Describe(stream.get());
    return ValidateTokenStream({}, stream.get());
  };
  using namespace std::literals;
  // A token starts with its kind and a zero byte. The suffix sv is needed because a plain literal
  // would end at the first zero.
  EXPECT_EQ(check("\0\0\x19\0"sv), kUnknownOperator);
  EXPECT_EQ(check("\x01\0\x7F\xFF"sv), kUnknownCommand);
  EXPECT_EQ(check("\x25\0"sv), kUnknownToken);
  EXPECT_EQ(check("\x02\0\x05\0"sv), kUnknownLiteral);
  // Parameter -1 is sound, as it stands for the indirect form "${i}", but -2 is not.
  EXPECT_EQ(check("\x0D\0\xFF\xFF"sv), kSoundTokens);
  EXPECT_EQ(check("\x0D\0\xFF\xFE"sv), kBadParameterNumber);
  // The name claims 0x50 = 80 characters, though only two follow.
  EXPECT_EQ(check("\x09\0\x50"
                  "ab"sv),
            kDamagedToken);
  EXPECT_EQ(check("\x03\0\0\x01\0\x01\x7F\xFF"sv), kDamagedToken);

  std::minstd_rand random(1);
  for (int i = 0; i < 20000; ++i) {
    std::string bytes(random() % 40, '\0');
    // Two bytes in three stay below 40, near the range of real token kinds, so that the reader
    // often gets past the first byte.
    for (char& byte : bytes) byte = static_cast<char>(random() % 3 ? random() % 40 : random());
    check(bytes);
  }
}

TEST_F(LineTokenizerTest, FindsCommandsByTheirNames) {
  EXPECT_EQ(FindCommandByName("length"), 16);
  // The "@" stands for any characters. Other commands may begin the same way, so only the first
  // four letters are compared.
  EXPECT_EQ(CommandName(FindCommandByName("Leng@")).substr(0, 4), "Leng");
  EXPECT_EQ(FindCommandByName("L@ngth"), 16);
  EXPECT_EQ(FindCommandByName(""), 0);
  EXPECT_EQ(FindCommandByName("No such command"), 0);
}

TEST_F(LineTokenizerTest, TextsCompareAsTheDatabaseSays) {
  // The two zero bytes need their length given, since a literal alone would give an empty view.
  const std::pair<std::string_view, const char*> settings[] = {
      {"SV", "sv"}, {"DD", ""}, {std::string_view("\0\0", 2), ""}};
  gStructure.IsOpen = [] { return true; };
  for (const auto& [stored, language] : settings) {
    AddToStructure("TRI2"_4, -3, stored);
    UpdateSortOrder(true);
    EXPECT_EQ(TextLanguage(), language) << stored;
  }
}

}  // namespace
}  // namespace zv
