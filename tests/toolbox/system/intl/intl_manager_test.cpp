/*
 * Tests the manager that keeps a converter for each dialect, its use by strings, the tables it
 * lends out and the composing of accented letters.
 */
#include "toolbox/system/intl/intl_manager.h"

#include "platform/files/script_manager.h"
#include "tests/toolbox/system/intl/intl_fixture.h"
#include "toolbox/core/string.h"

namespace zv {
namespace {

using IntlManagerTest = IntlTest;

TEST_F(IntlManagerTest, KeepsOneConverterForEachDialect) {
  const auto russian = GetIntlMgr(1049);
  EXPECT_EQ(russian.get(), GetIntlMgr(1049).get());
  EXPECT_EQ(russian->GetDialect(), 1049);
  // Both -1 and 0 ask for the current language and give the same converter.
  EXPECT_EQ(GetIntlMgr(-1).get(), GetIntlMgr(0).get());
  VIntlManagerRoot& root = *VIntlManagerRoot::Get();
  EXPECT_FALSE(root.FindIntlMgr(1032));
  // Returns false, yet makes the Greek converter and makes it current, which the next line shows.
  EXPECT_FALSE(root.SetCurrentScript(1032));
  EXPECT_EQ(root.GetCurrentIntlMgr().get(), root.FindIntlMgr(1032).get());

  ToolboxShutdown();
  // After the shutdown questions are still answered, with nothing or false.
  EXPECT_FALSE(GetIntlMgr());
  EXPECT_FALSE(IsTwoByteScript(1041));
}

TEST_F(IntlManagerTest, StringsConvertInTheForcedLanguage) {
  Start(1049);
  VText text;
  // Bytes of the Mac set are read as Cyrillic because the toolbox was started in Russian. A
  // converter set on a single string, as below, goes before that.
  text.SetChars("\x8C\xE8\xF0", kMacCharSet);
  EXPECT_EQ(std::u16string_view(UniView(text)), u"\u041C\u0438\u0440");
  EXPECT_EQ(GetScriptManagerVariable(kKeyboardScript), kScriptCyrillic);

  VMacText greek;
  greek.SetConverter(1032);
  greek.SetChars("\xCE\xB1", kUtf8CharSet);
  EXPECT_EQ(greek.GetView(), "\xE1");
}

TEST_F(IntlManagerTest, LendsItsTables) {
  VIntlManagerRoot& root = *VIntlManagerRoot::Get();
  ConverterTables tables{};
  ASSERT_TRUE(root.CopyConverterTables(8, tables));
  EXPECT_EQ(tables.macToUnicode[0x80], u'\u0410');
  EXPECT_EQ(tables.unicodeToWin[u'\u0410'], 0xC0);
  // Families outside the table are refused.
  for (const int32_t family : {-2, -1, 17}) EXPECT_FALSE(root.CopyConverterTables(family, tables));
}

TEST_F(IntlManagerTest, ComposesLettersInPlace) {
  std::u16string text = u"e\u0301a";
  // The new length is returned: "e" and its accent become one character, so three units shrink to
  // two.
  text.resize(PrecomposeUnicode(text));
  EXPECT_EQ(text, u"\u00E9a");
}

}  // namespace
}  // namespace zv
