#include "platform/ui/dropped_text.h"

#include <gtest/gtest.h>

#include <random>
#include <string>

namespace zv {
namespace {

TEST(DroppedTextTest, ReadsWhatProgramsMakeOfAnAccent) {
  const struct {
    const char* bytes;
    const char16_t* text;
  } kCases[] = {{"Zo\xC3\xAB & Nordwind", u"Zo\u00EB & Nordwind"},
                {"Zo\xEB & Nordwind", u"Zo\u00EB & Nordwind"},
                {"Zo\\u00eb & Nordwind", u"Zo\u00EB & Nordwind"},
                {"C:\\users\\u00", u"C:\\users\\u00"},
                {"\xC3\xAB \\u00eb", u"\u00EB \\u00eb"},
                {"", u""}};
  for (const auto& [bytes, text] : kCases) EXPECT_TRUE(ReadDroppedText(bytes) == text) << bytes;
}

TEST(DroppedTextTest, TakesAnyBytes) {
  std::mt19937 random(3);
  const std::string pieces[] = {"\\u", "\\u00e", "\xC3", "\xEB", "a", "\\", std::string(1, '\0')};
  for (int round = 0; round < 5000; ++round) {
    std::string bytes;
    for (size_t n = random() % 8; n > 0; --n) bytes += pieces[random() % std::size(pieces)];
    EXPECT_LE(ReadDroppedText(bytes).size(), bytes.size());
  }
}

}  // namespace
}  // namespace zv
