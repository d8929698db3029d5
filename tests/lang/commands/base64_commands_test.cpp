/*
 * Encodes and decodes variables in place: text becomes a BLOB, and decoding restores its bytes.
 */
#include "lang/commands/argument_text.h"
#include "tests/lang/commands/commands_fixture.h"

namespace zv {
namespace {

using Base64CommandsTest = CommandsFixture;

TEST_F(Base64CommandsTest, TurnTextsIntoBlobsAndBack) {
  Run("a:=\"Zo\x91\"\nEncode Base64(a)\nb:=a\nDecode Base64(b)");
  EXPECT_EQ(Variable("a").type, kZvBlob);
  EXPECT_EQ(ValueToText(Variable("a")), "Wm+R");
  EXPECT_EQ(ValueToText(Variable("b")), "Zo\x91");

  // Text that isn't valid Base64 and a number stay as they are, and an empty BLOB stays empty.
  Run("a:=\"no Base64!\"\nDecode Base64(a)\nDeclare BLOB(none)\nEncode Base64(none)\nn:=5\n"
      "Encode Base64(n)");
  EXPECT_EQ(Text("a"), "no Base64!");
  EXPECT_EQ(ValueToText(Variable("none")), "");
  EXPECT_EQ(Number("n"), 5);
}

}  // namespace
}  // namespace zv
