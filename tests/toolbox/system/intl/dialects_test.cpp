/*
 * Tests the tables that tie a dialect to its family, language, script, keyboard and font character
 * set, and the search back from a script or language to a dialect. A dialect is a number with the
 * language in its low ten bits and the region above them. The records come from two resources,
 * "XDLC" with the properties and "XDLN" with the names, which some tests replace with cut or
 * damaged ones. The last test covers how the system's own language is found.
 */
#include "toolbox/system/intl/dialects.h"

#include <map>

#include "platform/base/core_foundation.h"
#include "platform/files/script_manager.h"
#include "tests/support/damage.h"
#include "tests/toolbox/system/intl/intl_fixture.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/system/intl/keyboard_manager.h"

namespace zv {
namespace {

using DialectsTest = IntlTest;

TEST_F(DialectsTest, HaveFamiliesLanguagesAndScripts) {
  const struct {
    // For example 3084 is 3 * 1024 + 12, the third region of language 12. It shares the family of
    // 1033, but its language code is 1 instead of 0.
    int32_t dialect, family;
    int16_t language, script;
  } cases[] = {
      {1033, 0, 0, kScriptRoman},   {3084, 0, 1, kScriptRoman},
      {2055, 0, 2, kScriptRoman},  // Swiss German is German
      {1046, 0, -1, kScriptRoman},  {1041, 1, 11, kScriptJapanese},
      {1065, 5, 31, kScriptArabic}, {1045, 9, 25, kScriptCentralEuropean},
      {20490, 0, 6, kScriptRoman},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(DialectToFamily(c.dialect), c.family) << c.dialect;
    EXPECT_EQ(DialectToLanguage(c.dialect), c.language) << c.dialect;
    EXPECT_EQ(DialectToScript(c.dialect), c.script) << c.dialect;
  }
  EXPECT_EQ(GetFamilyInfo(1049)->windows, 0x502u);
  EXPECT_EQ(GetFamilyInfo(1064), nullptr);

  // A region without a record still gets the script of its language, but no keyboard. 1000 has
  // neither a known region nor a known language, so it has no script.
  constexpr int32_t kUnknownFrench = 31 * 1024 + 12;
  EXPECT_EQ(DialectToScript(kUnknownFrench), kScriptRoman);
  EXPECT_EQ(DialectToScript(1000), std::nullopt);
  EXPECT_EQ(DialectToKeyboardID(1036), 1);
  EXPECT_EQ(DialectToKeyboardID(kUnknownFrench), std::nullopt);
  EXPECT_EQ(ScriptToDialect(kScriptRoman), 1033);
  EXPECT_EQ(ScriptToDialect(kScriptGreek), 1032);
  // Searches back always yield a dialect here: an unknown script or language gives the default
  // instead of nothing.
  EXPECT_EQ(ScriptToDialect(99), kDefaultDialect);

  EXPECT_EQ(LanguageToDialect(6), 3082);
  EXPECT_EQ(LanguageToDialect(42), 2074);
  EXPECT_EQ(LanguageToDialect(5000), 1033);
  EXPECT_EQ(LanguageToDialect(kLanguageUnknown), 1033);

  EXPECT_EQ(DialectToFontCharset(31), 163);
  EXPECT_EQ(DialectToFontCharset(0), 0);  // of English
  EXPECT_EQ(DialectToFontCharset(102), 1);
}

TEST_F(DialectsTest, AreOfferedByName) {
  VArrayLong codes;
  VArrayString names;
  GetDialectNames(&codes, &names);
  ASSERT_EQ(codes.GetCount(), names.GetCount());
  EXPECT_GT(codes.GetCount(), 100);
  // Find counts from 1 and gives 0 for a missing value, and the name stands at the same position
  // in the other array.
  const int32_t french = codes.Find(3084);
  ASSERT_GT(french, 0);
  EXPECT_TRUE(names.GetAt(french)->EqualsCString("French (Canada)"));
}

TEST_F(DialectsTest, RecordsThatAreCutOffDontExist) {
  // The count promises 30000 records, but one complete name follows, then one whose length of 200
  // runs past the end. Reading has to go by the bytes present.
  ByteWriter stored;
  stored.U16(30000);
  stored.U32(1036);
  stored.PString("French");
  stored.U32(1031);
  stored.U8(200);
  AddResource(NewHandleOf(stored.Data(), stored.Size()), "XDLN"_4, 128, nullptr);
  // Twelve bytes are the count and part of the first record, so not even 1036 has a script.
  AddResource(NewHandleOf(stored.Data(), 12), "XDLC"_4, 128, nullptr);
  VArrayLong codes;
  GetDialectNames(&codes, nullptr);
  EXPECT_EQ(codes.GetCount(), 1);
  EXPECT_EQ(DialectToScript(1036), std::nullopt);
}

// Owns the handles that the replaced GetResource gives out. It is global because that function
// captures nothing.
std::map<ResType, OwnedHandle> gInStructure;

TEST_F(DialectsTest, DamagedRecordsDoNoHarm) {
  std::mt19937 random(1);
  const auto bytesOf = [](ResType type) {
    const Handle resource = GetResource(type, 128);
    return std::string(*resource, GetHandleSize(resource));
  };
  // Copied before the call is replaced, so that each round starts from whole records.
  const std::string records = bytesOf("XDLC"_4), names = bytesOf("XDLN"_4);
  const auto getResource = gStructure.GetResource;
  gStructure.GetResource = [](ResType type, int16_t) { return gInStructure[type].get(); };
  for (int round = 0; round < 200; ++round) {
    for (const auto& [type, whole] : {std::pair("XDLC"_4, records), {"XDLN"_4, names}}) {
      // Near the front, where most of the damage is, lie few records.
      const std::string bytes = Damaged(whole.substr(0, random() % 2 ? 100 : whole.size()), random);
      gInStructure[type] = OwnedHandle(NewHandleOf(bytes.data(), bytes.size()));
    }
    VArrayLong codes;
    VArrayString offered;
    GetDialectNames(&codes, &offered);
    EXPECT_EQ(codes.GetCount(), offered.GetCount());
    // A name record takes at least five bytes, four for the code and one for the length, which
    // limits how many can be found.
    EXPECT_LE(codes.GetCount() * 5, GetHandleSize(gInStructure["XDLN"_4].get()));
    for (const int32_t dialect : {1025, 1033, 1036, 1041}) {
      Start(dialect);  // with the script that the records name
      // ASCII has to survive whatever script the damaged records name.
      EXPECT_EQ(From(kMacCharSet, "abc"), u"abc");
      VKeyboardManager::SelectScriptOf(dialect);
    }
    for (int16_t script = -2; script < 40; ++script) ScriptToDialect(script);
  }
  // The original call must be back before the handles are disposed of, as the toolbox still has to
  // shut down.
  gStructure.GetResource = getResource;
  gInStructure.clear();
}

TEST_F(DialectsTest, TheSystemNamesItsLanguageInManyWays) {
  // Sets the first preferred language and asks for the result. Codes with a region and English
  // names are both understood.
  const auto prefer = [](const char* language) {
    CFOwned<CFArray> languages(new CFArray);
    languages->values.push_back(CFStringCreateWithCString(language, kTextEncodingASCII));
    CFPreferencesSetAppValue(CFSTR("AppleLanguages"), languages.get(), CFSTR(""));
    return GetSystemLanguage();
  };
  EXPECT_EQ(prefer("fr_CA"), 1);
  EXPECT_EQ(prefer("german"), 2);
  EXPECT_EQ(prefer("Klingon"), kLanguageUnknown);

  const auto italian = CFStringCreateWithCString("it", kTextEncodingASCII);
  // This setting takes precedence over the preferred languages, so Italian (3) wins over French.
  // It stays set, hence its place at the end.
  CFPreferencesSetAppValue(CFSTR("loc"), italian.get(), CFSTR("com.apple.dock"));
  EXPECT_EQ(prefer("French"), 3);
  // Dialect 0 stands for the system's language, now Italian.
  EXPECT_EQ(VIntlMgr::ResolveDialect(0), 1040);
}

}  // namespace
}  // namespace zv
