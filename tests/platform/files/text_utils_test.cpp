#include "platform/files/text_utils.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <string>

#include "platform/base/memory.h"
#include "platform/files/script_manager.h"

namespace zv {
namespace {

int Compared(const std::string& a, const std::string& b) {
  return CompareText(a.data(), b.data(), static_cast<int32_t>(a.size()),
                     static_cast<int32_t>(b.size()));
}

TEST(TextUtils, LettersComeBeforeAccentsAndCase) {
  // e acute = 8E, e grave = 8F, C cedilla = 82
  const char* sorted[] = {"",
                          "3",
                          "a",
                          "A",
                          "ab",
                          "\x82"
                          "a",
                          "cote",
                          "cot\x8E",
                          "c\x99te",
                          "c\x99t\x8E",
                          "Zebra"};
  for (size_t i = 0; i < std::size(sorted); ++i) {
    for (size_t j = 0; j < std::size(sorted); ++j) {
      const int order = i < j ? -1 : i > j;
      EXPECT_EQ(Compared(sorted[i], sorted[j]), order) << sorted[i] << " | " << sorted[j];
    }
  }
  EXPECT_NE(Compared("a-b", "ab"), 0);  // punctuation counts
  EXPECT_EQ(CompareString("\x8Et\x8E"_p, "Ete"_p), 1);
  EXPECT_EQ(CompareLetters("\x8E", "F", 1, 1), -1);
}

TEST(TextUtils, CaseChangesInPlace) {
  const std::string all =
      "a\x8E\xD8\xA7\xB5\xAD 1z";  // e acute, y diaeresis, sharp s, micro, unequal
  const struct {
    void (*change)(void*, int32_t, int16_t);
    const char* expected;
  } cases[] = {{UppercaseText, "A\x83\xD9\xA7\xB5\xAD 1Z"},
               {UppercaseStripDiacritics, "AEY\xA7\xB5\xAD 1Z"},
               {LowercaseText, "a\x8E\xD8\xA7\xB5\xAD 1z"}};
  for (const auto& c : cases) {
    std::string text = all;
    c.change(text.data(), static_cast<int32_t>(text.size()), kScriptOfSystem);
    EXPECT_EQ(text, c.expected);
  }

  std::string kanji = "a\x83\x61z";  // the second byte of a character is no letter
  UppercaseText(kanji.data(), 4, kScriptJapanese);
  EXPECT_EQ(kanji, "A\x83\x61Z");

  Str255 name = {3, 0x8E, 't', 0x8E};
  UpperString(name, true);
  EXPECT_EQ(name[1], 0x83);
  UpperString(name, false);
  EXPECT_EQ(name[1], 'E');
}

}  // namespace
}  // namespace zv
