/*
 * Feeds random answers to the two functions that read a spelling kit's results, and checks that a
 * finding lies within the text and that the suggestions come to an end.
 */
#include "toolbox/controls/spelling/spell_answers.h"

#include <gtest/gtest.h>

#include <random>

namespace zv {
namespace {

// A kit may answer anything: words lie in the text, and asking for suggestions ends.
TEST(SpellAnswersTest, WildOnesDoNoHarm) {
  // The fixed seed gives the same answers on every run, so a failure can be repeated.
  std::mt19937 random(7);
  const std::string text = "We recieve teh goods";
  for (int round = 0; round < 20000; ++round) {
    std::string area(random() % 64, '\0');
    for (char& byte : area) byte = random() % 4 ? static_cast<char>(random()) : '\0';
    const auto number = [&] {
      // Half of the numbers are below 24, around the text's length of 20, to hit its end closely.
      // The others go up to 65535, and so the stated size often exceeds the real area.
      return static_cast<uint16_t>(random() % 2 ? random() : random() % 24);
    };
    const SRS answer{.offset = number(),
                     .length = number(),
                     .code = static_cast<uint16_t>(random() % 16),
                     .count = number(),
                     .areaSize = number()};
    if (const auto found = ReadSpellFinding(text, answer, area)) {
      ASSERT_GE(found->length, 1u);
      ASSERT_LE(found->offset + found->length, text.size());
    }
    std::vector<std::string> suggestions;
    int asked = 0;
    while (ReadSuggestions(answer, area, suggestions)) ASSERT_LT(++asked, 200);
  }
}

}  // namespace
}  // namespace zv
