/*
 * Drives the spelling kit's bundle through its exported functions, using dictionary files written
 * below the test home. SetUp writes a word list and the small file that names it, starts a session
 * and opens that file as the main dictionary; TearDown ends the session and removes the folder.
 * Tests then pass texts to Check, which steps through the rejected words, or add words of the user
 * with Add. Texts go in as Mac Roman, while the word list is Latin-1 and the user's file UTF-8, so
 * accented words exercise the conversions too.
 */
#include <filesystem>
#include <fstream>

#include "platform/files/catalog.h"
#include "spellkit.h"
#include "tests/modules/module_fixture.h"
#include "tests/support/damage.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

namespace fs = std::filesystem;

// The kit with a small dictionary of its own. "\x8E" is an e with an acute accent.
class Speller : public testing::Test {
 protected:
  void SetUp() override {
    fs::create_directories(fFolder);
    // These streams are temporaries, so a file is closed and complete when its statement ends,
    // before Open needs it.
    std::ofstream(fFolder + "/words.aff") << "SET ISO8859-1\nTRY eo\n";
    std::ofstream(fFolder + "/words.dic") << "20\nthe\nquick\nbrown\nfox\njumps\nover\nlazy\ndog\n"
                                             "and\ncat\nsat\non\nmat\ncaf\xE9\ndon't\nParis\nin\n"
                                             "a\nred\nhat\n";
    // The length is given because the string contains zero bytes: 24 for the padded mark, 4 more,
    // and 5 for "words", the name that the .aff and .dic files share.
    std::ofstream(fFolder + "/English.dic", std::ios::binary)
        << std::string("ZvSpell1                \0\1\0\0words", 33);
    ASSERT_EQ(Good(Initialize(&fSession, 0)), true);
    ASSERT_TRUE(Open("English.dic"));
  }
  void TearDown() override {
    EXPECT_TRUE(Good(Terminate(fSession)));
    fs::remove_all(fFolder);
  }

  // Looks at the low 16 bits alone, so 0x10000 would count as success.
  static bool Good(unsigned long result) { return (result & 0xFFFF) == 0; }

  ::FSRef RefOf(const std::string& name) const {
    zv::FSRef ref;
    ::FSRef file;
    EXPECT_EQ(FSPathMakeRef(fFolder + "/" + name, &ref), 0);
    static_assert(sizeof file == sizeof ref);
    // The kit and the platform layer have separate FSRef types, so the bytes are copied; the
    // assertion stops the build if the sizes differ.
    std::memcpy(&file, &ref, sizeof file);
    return file;
  }

  bool Open(const std::string& name) {
    ::FSRef file = RefOf(name);
    unsigned short dictionary, spare;
    unsigned char answer[256];
    return Good(OpenMain(fSession, 0x10000, &file, &dictionary, &spare, answer, sizeof answer));
  }

  bool Add(unsigned short dictionary, const char* word, const char* replacement = nullptr) {
    return Good(AddUser(fSession, dictionary, reinterpret_cast<const unsigned char*>(word),
                        reinterpret_cast<const unsigned char*>(replacement)));
  }

  // The words that are rejected one after the other, each with what replaces it.
  std::string Check(std::string text) {
    // Offsets count from the start of the text that is left. "Teh qiuck fox" gives Teh at 0; then
    // " qiuck fox" gives qiuck at 1, and the answer is "Teh qiuck " with its final space.
    std::string found;
    SIS input = {0, nullptr, 2};
    for (;;) {
      // Set again for each call, since erasing changes the length and may invalidate the pointer.
      input.length = static_cast<uint16_t>(text.size());
      input.text = reinterpret_cast<const uint8_t*>(text.data());
      SRS result = {};
      result.areaSize = sizeof fArea;
      result.area = fArea;
      EXPECT_TRUE(Good(Run(fSession, kSpellFind, &input, &result)));
      if (result.code == kSpellNothing) return found;
      found += text.substr(result.offset, result.length);
      if (result.code == kSpellReplace) found += std::string("=") + reinterpret_cast<char*>(fArea);
      found += ' ';
      text.erase(0, result.offset + result.length);
      input.state = 1;
    }
  }

  const std::string fFolder = TestHomeFolder() + "/Spelling";
  // Must stand before the function pointers: members are initialised in order, and these are
  // looked up in it.
  const LoadedBundle fBundle{TestExtensionsFolder() + "/Spelling/ZvSpeller.bundle"};
  // The mangled names spell out the parameter types, here Pmm for a pointer to unsigned long and
  // an unsigned long, so a changed signature needs a changed string.
  decltype(Spell_Initialize)* Initialize =
      fBundle.Find<decltype(Spell_Initialize)>("_Z16Spell_InitializePmm");
  decltype(Spell_Open_Main_Dictionary)* OpenMain =
      fBundle.Find<decltype(Spell_Open_Main_Dictionary)>(
          "_Z26Spell_Open_Main_DictionarymmP5FSRefPtS1_Phm");
  decltype(Spell_Open_User_Dictionary)* OpenUser =
      fBundle.Find<decltype(Spell_Open_User_Dictionary)>(
          "_Z26Spell_Open_User_DictionarymmP5FSRefttPt");
  decltype(Spell_Add_User_Dictionary)* AddUser =
      fBundle.Find<decltype(Spell_Add_User_Dictionary)>("_Z25Spell_Add_User_DictionarymtPKhS0_");
  decltype(Spell_Check)* Run = fBundle.Find<decltype(Spell_Check)>("_Z11Spell_CheckmmP3SISP3SRS");
  decltype(Spell_Terminate)* Terminate =
      fBundle.Find<decltype(Spell_Terminate)>("_Z15Spell_Terminatem");
  unsigned long fSession = 0;
  uint8_t fArea[3600];
};

TEST_F(Speller, FindsWordsThatNobodyKnows) {
  // \xD5 is the curly apostrophe of Mac Roman and \x8F an e with a grave accent, which makes the
  // last word wrong. Words with digits or an asterisk are not reported.
  const std::pair<std::string, std::string> cases[] = {
      {"", ""},
      {"The quick brown fox, and a caf\x8E in Paris.", ""},
      {"Teh qiuck fox", "Teh qiuck "},
      {"don't don\xD5t 'the' the' dont", "dont "},
      {"fox2 3rd w*rd a1b2 caf\x8F", "caf\x8F "},
  };
  for (const auto& [text, rejected] : cases) EXPECT_EQ(Check(text), rejected) << text;
}

TEST_F(Speller, SuggestsWholeWordsOnly) {
  SIS input = {4, reinterpret_cast<const uint8_t*>("quik"), 1};
  SRS result = {};
  result.area = fArea;
  result.areaSize = sizeof fArea;
  ASSERT_TRUE(Good(Run(fSession, kSpellSuggest, &input, &result)));
  EXPECT_GE(result.count, 1);
  EXPECT_STREQ(reinterpret_cast<char*>(fArea), "quick");
  EXPECT_EQ(result.code, kSpellNoMore);
  // "quick" needs six bytes with its final zero, so it is left out rather than cut. The count of
  // the first call is still in result, so the 0 has to be written by the kit.
  result.areaSize = 5;
  ASSERT_TRUE(Good(Run(fSession, kSpellSuggest, &input, &result)));
  EXPECT_EQ(result.count, 0);
}

TEST_F(Speller, KeepsWhatTheUserDecides) {
  EXPECT_TRUE(Add(kSpellIgnored, "zebra"));
  EXPECT_TRUE(Add(kSpellReplacements, "teh", "the"));
  EXPECT_EQ(Check("teh zebra Zebra teh gnu"), "teh=the teh=the gnu ");

  std::ofstream(fFolder + "/perso65536.dic") << "hte\tthe\n";
  ::FSRef file = RefOf("perso65536.dic");
  unsigned short dictionary;
  ASSERT_TRUE(Good(OpenUser(fSession, 0x10000, &file, 1, 0xFFFE, &dictionary)));
  EXPECT_TRUE(Add(dictionary, "cr\x8Fme"));
  EXPECT_FALSE(Add(dictionary, "two\nlines"));
  EXPECT_FALSE(Add(static_cast<unsigned short>(dictionary + 1), "word"));
  EXPECT_EQ(Check("hte cr\x8Fme gnu"), "hte=the gnu ");
  // Another running program has learned a word meanwhile.
  std::ofstream(fFolder + "/perso65536.dic", std::ios::app) << "gnu\n";
  // Adding yak must take in the gnu appended to the file, both for checking and in what is written
  // back: sorted lines, with \x8F turned into the UTF-8 bytes C3 A8.
  EXPECT_TRUE(Add(dictionary, "yak"));
  EXPECT_EQ(Check("gnu yak"), "");
  std::ifstream written(fFolder + "/perso65536.dic");
  EXPECT_EQ(std::string(std::istreambuf_iterator<char>(written), {}),
            "cr\xC3\xA8me\ngnu\nhte\tthe\nyak\n");
}

TEST_F(Speller, RefusesOtherFilesAsDictionaries) {
  // words.dic lacks the ZvSpell1 mark; Lost.dic has it but names a word list that does not exist.
  EXPECT_FALSE(Open("words.dic"));
  std::ofstream(fFolder + "/Lost.dic", std::ios::binary)
      << std::string("ZvSpell1                \0\1\0\0nowhere", 35);
  EXPECT_FALSE(Open("Lost.dic"));

  // The fixed seed makes a failing round repeatable.
  std::mt19937 random(5);
  const std::string whole("ZvSpell1                \0\1\0\0words", 33);
  for (int round = 0; round < 300; ++round) {
    std::ofstream(fFolder + "/Damaged.dic", std::ios::binary) << Damaged(whole, random);
    Open("Damaged.dic");  // some still describe the dictionary
  }
  EXPECT_EQ(Check("the qiuck fox"), "qiuck ");
}

TEST(NorwegianSpeller, HasPlainNames) {
  // Unlike the names looked up by the fixture above, these carry no C++ mangling.
  const LoadedBundle bundle(TestExtensionsFolder() + "/Spelling/nlsapinb.bundle");
  for (const char* name : {"Spell_Check", "Spell_Initialize", "Spell_List_User_Dictionary"})
    bundle.Find<void()>(name);
}

}  // namespace
}  // namespace zv
