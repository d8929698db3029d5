/*
 * Checks the mask that decides which characters a field takes and where they go. A format may hold
 * a character set and a template: each # is a place to type, and the characters between are fixed.
 * Typist plays the editor: it gives the mask a key and the caret, writes what the step says and
 * moves the caret along. Without places the mask only sifts free text.
 */
#include "toolbox/controls/text/entry_mask.h"

#include <gtest/gtest.h>

#include "platform/ui/ui_types.h"

namespace zv {
namespace {

// Types into a template as an editor does; "<" and ">" are arrows, "{" and "}" deletions.
class Typist {
 public:
  explicit Typist(const char* format) : mask(format), text(mask.GetTemplate()) {
    // Filling with nothing still answers where typing begins, which is 1 for "(###) ##" because of
    // the bracket.
    caret = mask.Fill(text, "");
  }
  std::string Type(std::string_view keys) {
    std::string answers;
    for (char key : keys) {
      switch (key) {
        case '<': key = kLeftArrowCharacter; break;
        case '>': key = kRightArrowCharacter; break;
        case '{': key = kBackspaceCharacter; break;
        case '}': key = kForwardDeleteCharacter; break;
      }
      const EntryMask::Step step = mask.TypeKey(key, caret, static_cast<int32_t>(text.size()));
      // The character belongs at the old caret, so it is written before the caret moves.
      if (step.write) text.at(caret) = *step.write;
      caret = step.caret;
      // A dot stands for a key that was taken, a question mark for a refused one. Leaving comes
      // first, so a key that would go past the end shows as "!" whether it was written or not.
      answers += step.leaves ? '!' : step.isTaken ? '.' : '?';
    }
    return answers + " " + text + " " + std::to_string(caret);
  }

  EntryMask mask;
  std::string text;
  int32_t caret;
};

TEST(EntryMaskTest, TypesIntoTheTemplate) {
  // Backspace clears the place at the caret and then steps back. After "1234" the caret is on the
  // open place 5, so three of them clear 5, 4 and 2 and end on 1, leaving 12_-__. Behind a full
  // text, as in "12{", it only steps back onto the last place.
  const struct {
    const char *format, *keys, *result;
  } cases[] = {
      {"!*###-##", "12345", "....! 123-45 6"},
      {"&9###-##", "1x2", ".?. 12_-__ 2"},
      {"&9###-##", "1234{{{", "....... 12_-__ 1"},
      {"&9(###) ##", "{", ". (___) __ 1"},
      {"&9###-##", "123>>", "....! 123-__ 6"},
      {"&9##", "1}}", "... 1_ 1"},
      {"&9###", "123<<<}4", "..!..... 423 1"},
      {"&9##", "12", ".! 12 2"},
      {"&9##", "12{", ".!. 12 1"},
      {"&9##", "123", ".!! 12 2"},
      {"&9##", "12<3", ".!.! 13 2"},
      {"~A###", "ab1", "..? AB_ 2"},
      {"&\"a-c;x\"####", "abxd-", "...?? abx_ 3"},
      {"&\"-;0\"##", "-0", ".! -0 2"},
  };
  for (const auto& [format, keys, result] : cases) {
    EXPECT_EQ(Typist(format).Type(keys), result) << format << " " << keys;
  }
}

TEST(EntryMaskTest, FillsAndReadsThePlaces) {
  const EntryMask phone("&9###-####");
  EXPECT_EQ(phone.CountPlaces(), 7);
  std::string text = phone.GetTemplate();
  // The x fits no place and is passed over, and the 999 finds no place left.
  EXPECT_EQ(phone.Fill(text, "55x51234999"), 0);
  EXPECT_EQ(text, "555-1234");
  EXPECT_EQ(phone.ReadFilledPlaces(text), "5551234");
  EXPECT_EQ(phone.ReadFilledPlaces("55_-1___"), "551");
  EXPECT_EQ(phone.ReadFilledPlaces("___-____"), "");
  // The blank between the letters is kept, the one at the end is not.
  EXPECT_EQ(EntryMask("! ##-##").ReadFilledPlaces("a -b "), "a b") << "it may be typed";

  EXPECT_EQ(phone.PlaceNear(1, text), 1);
  // Position 3 is the hyphen, so the place after it is taken. Past the end it is the last place,
  // and in an unfinished text the first open one.
  EXPECT_EQ(phone.PlaceNear(3, text), 4);
  EXPECT_EQ(phone.PlaceNear(8, text), 7);
  EXPECT_EQ(phone.PlaceNear(8, phone.GetTemplate()), 0) << "typing begins at the first place";
  EXPECT_EQ(phone.PlaceNear(7, "55_-____"), 2);
  // No place follows the bracket, so it goes back to the 3.
  EXPECT_EQ(EntryMask("###)").PlaceNear(3, "123)"), 2);
  // The end isn't included: places 2, 4 and 5 are cleared and the hyphen between them stays.
  phone.ClearPlaces(text, 2, 6);
  EXPECT_EQ(text, "55_-__34");

  std::string literals = "none";
  // A format without a place has nowhere to put a caret, which is -1.
  EXPECT_EQ(EntryMask("none").Fill(literals, "x"), -1);
}

TEST(EntryMaskTest, FreeTextHasOnlyASet) {
  // These have no #, so there is no template and -1 places. What remains is the set, and a change
  // of case.
  const EntryMask digits("&9"), none(""), capitals("~a");
  EXPECT_TRUE(digits.IsFree());
  EXPECT_EQ(digits.CountPlaces(), -1);
  EXPECT_EQ(digits.Sift("a1b2"), "12");
  EXPECT_FALSE(digits.Accept('x'));
  // Answers the character to store, here a capital, or zero for one that is refused.
  EXPECT_EQ(capitals.Accept('x'), 'X');
  EXPECT_EQ(EntryMask("~A").Sift("Berlin 5"), "BERLIN");
  EXPECT_TRUE(none.IsEmpty());
  EXPECT_EQ(none.Accept('x'), 'x');
}

}  // namespace
}  // namespace zv
