/*
 * Checks that Base64 text decodes to the bytes it was made of, that malformed text yields nothing,
 * and that the variants for handles leave their input as it was.
 */
#include "xml/soap/base64.h"

#include <gtest/gtest.h>

namespace zv {
namespace {

TEST(Base64Test, AllBytesComeBack) {
  std::string bytes;
  // Lengths from 0 to 299 meet each remainder by three, and steps of 7 pass through all 256 byte
  // values.
  for (int i = 0; i < 300; ++i) {
    EXPECT_EQ(DecodeBase64(EncodeBase64(bytes)), bytes);
    EXPECT_EQ(DecodeBase64(EncodeBase64(bytes, Base64Lines::kSeveral)), bytes);
    bytes += static_cast<char>(i * 7);
  }
  EXPECT_EQ(EncodeBase64(bytes).find('\n'), std::string::npos);
}

TEST(Base64Test, RefusesWhatIsNone) {
  EXPECT_EQ(DecodeBase64("\r\n\tQUJD\r\nQUI="), "ABCAB");
  // Blanks alone are refused, although an empty text decodes to no bytes.
  for (const std::string text : {"????", "QUI", "QUJDQ", "QQ==QQ==", "=", "\xFF\xFF\xFF\xFF", " "})
    EXPECT_EQ(DecodeBase64(text), std::nullopt) << text;
  EXPECT_EQ(DecodeBase64(std::string("QUJD\0QUJD", 9)), std::nullopt);
}

TEST(Base64Test, HandlesStayAsTheyAre) {
  const OwnedHandle text(NewHandleOf("QUJD", 4));
  const OwnedHandle bytes = DecodeBase64Handle(text.get());
  ASSERT_TRUE(bytes);
  EXPECT_EQ(std::string(*bytes, GetHandleSize(bytes.get())), "ABC");
  EXPECT_EQ(GetHandleSize(text.get()), 4);

  EXPECT_EQ(GetHandleSize(EncodeBase64Handle(nullptr).get()), 0);
  // 45 bytes fill a line of 60 characters; the 46th starts the next.
  const OwnedHandle lines = EncodeBase64Handle(OwnedHandle(NewHandleClear(46)).get());
  EXPECT_EQ(std::string(*lines, GetHandleSize(lines.get())), std::string(60, 'A') + "\nAA==");
}

}  // namespace
}  // namespace zv
