/*
 * Evaluates calls of the text commands and compares their answers with the expected texts and
 * numbers. Most cases are pairs of an expression and its value, while Set supplies the bytes of
 * accented letters through variables. Positions count from 1, and those outside the text are
 * clipped or leave it unchanged instead of raising errors.
 */
#include "tests/lang/commands/commands_fixture.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

using TextCommandsTest = CommandsFixture;

TEST_F(TextCommandsTest, TakeTextsApart) {
  // Overwriting never lengthens a text: from position 5 of six characters only X and Y fit.
  ExpectTexts({
      {"Subtext(\"Hello\";2;3)", "ell"},
      {"Subtext(\"Hello\";0;2)", "He"},
      {"Subtext(\"Hello\";9)", ""},
      {"Subtext(\"Hello\";4)", "lo"},
      {"Subtext(\"Hello\";4;-1)", ""},
      {"Insert text(\"abc\";\"XY\";2)", "aXYbc"},
      {"Insert text(\"abc\";\"XY\";0)", "XYabc"},
      {"Insert text(\"abc\";\"XY\";10)", "abcXY"},
      {"Delete text(\"abcdef\";3;2)", "abef"},
      {"Delete text(\"abcdef\";7;1)", "abcdef"},
      {"Delete text(\"abcdef\";5;100)", "abcd"},
      {"Delete text(\"abcdef\";5;-1)", "abcdef"},
      {"Overwrite text(\"abcdef\";\"XYZ\";5)", "abcdXY"},
      {"Overwrite text(\"abcdef\";\"XYZ\";0)", "abcdef"},
      {"Character(65)", "A"},
  });
}

TEST_F(TextCommandsTest, FindAsTextsCompare) {
  ExpectNumbers({
      {"Position(\"LO\";\"hello\")", 4},
      {"Position(\"\";\"hello\")", 0},
      {"Position(\"hello\";\"hello\")", 1},
      {"Character code(\"\")", 0},
      {"Character code(\"A\")", 65},
      {"Length(\"Hello\"*3)", 15},
  });
  // Inserted text isn't searched again, or replacing a by bb could not be told from a loop. The @
  // counts as a plain character here, so lima.com survives.
  ExpectTexts({
      {"Replace text(\"banana\";\"a\";\"bb\")", "bbbnbbnbb"},
      {"Replace text(\"banana\";\"a\";\"bb\";2)", "bbbnbbna"},
      {"Replace text(\"banana\";\"\";\"x\")", "banana"},
      {"Replace text(\"aAa\";\"A\";\"\")", ""},
      {"Replace text(\"ann@lima.com\";\"ann@\";\"bob@\")", "bob@lima.com"},
  });
}

TEST_F(TextCommandsTest, ChangeTheCase) {
  // An accent goes with the small letter; a capital A with tilde has no small one in the database.
  Set("accented", TextValue("\x8Et\x8E \xCC\x83"));
  ExpectTexts({{"Upper case(accented)", "ETE AE"}, {"Lower case(accented)", "\x8Et\x8E \xCC\x8E"}});
  gSettings.sortMode = kSortGerman;
  // The literal is split because the e would otherwise belong to the hexadecimal escape.
  Set("street", TextValue("Stra\xA7"
                          "e"));
  ExpectTexts({{"Upper case(street)", "STRASSE"}});
}

TEST_F(TextCommandsTest, TurnNumbersIntoTextsAndBack) {
  ExpectTexts({
      {"Number to text(12.5)", "12.5"},
      {"Number to text(1234.5;\"###,##0.00\")", "1,234.50"},
      {"Number to text(?10:05:00?;2)", "10:05"},
      {"Number to text(!12/24/2004!;7)", "12/24/2004"},
  });
  ExpectNumbers({{"Text to number(\"12.5abc\")", 12.5}, {"Text to number(5=5)", 1}});
  // Eighteen digits are more than a double can hold exactly, so the value must not pass through
  // one.
  ExpectTexts({{"Number to text(Text to number(\"123456789012345678\"))", "123456789012345678"}});
}

}  // namespace
}  // namespace zv
