#include "platform/ui/dropped_text.h"

#include <gtest/gtest.h>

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

}  // namespace
}  // namespace zv
