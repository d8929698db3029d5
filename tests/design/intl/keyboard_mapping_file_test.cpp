/*
 * Checks the file that maps languages to keyboards, by writing XML into the extensions folder,
 * reading it through the library and comparing the settings or the bytes. Reading makes a file
 * with the default table where there is none, and writing merges entries into the one that exists.
 * Numbers are read leniently, but XML that can't be parsed is never written over.
 */
#include "design/intl/keyboard_mapping_file.h"

#include <fstream>

#include "tests/toolbox/system/intl/intl_fixture.h"
#include "toolbox/core/extensions_folder.h"

namespace zv {
namespace {

class KeyboardMappingFileTest : public IntlTest {
 protected:
  static std::string Path() { return ExtensionsFolder() + "/KeyboardMapping.xml"; }
  // The stream is a temporary, so the file is closed before the next statement reads it. Binary
  // keeps line ends as they are.
  static void Write(std::string_view text) { std::ofstream(Path(), std::ios::binary) << text; }
  static std::string Read() {
    std::ifstream file(Path(), std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
  }
  // Stands in for the application: calls come with a negative selector, which is turned around for
  // the answering function. A call it doesn't know gets -1 as its error.
  static void Application(int16_t selector, HostCallBlock* call) {
    call->error = AnswerKeyboardCall(static_cast<int16_t>(-selector), *call) ? 0 : -1;
  }
};

TEST_F(KeyboardMappingFileTest, IsMadeByTheToolbox) {
  Start(kAmericanEnglish, Application);
  const VKeyboardSettings settings = ReadMappings();
  EXPECT_EQ(settings.version, VKeyboardSettings().version);
  const std::span<const DefaultKeyboard> table = GetDefaultKeyboardTable();
  ASSERT_EQ(settings.entries.size(), table.size());
  for (size_t i = 0; i < table.size(); ++i) {
    const VKeyboardInfo& entry = settings.entries[i];
    EXPECT_EQ(entry.dialectCode, table[i].dialectCode);
    EXPECT_TRUE(entry.dialectName.EqualsCString(table[i].dialectName));
    EXPECT_EQ(entry.mappingMode, table[i].mappingMode);
    EXPECT_EQ(entry.keyboardID, table[i].keyboardID);
    EXPECT_TRUE(entry.keyboardName.EqualsCString(table[i].keyboardName));
  }
  // Lines in the file that was made end with a carriage return and a line feed, on each platform.
  EXPECT_NE(Read().find("DC_VIETNAMESE = 1066\r\n"), std::string::npos);
}

TEST_F(KeyboardMappingFileTest, ReadsWhatUsersWrite) {
  // Written as a user might: the code " 1036fr" is read as 1036 despite the space and the letters,
  // an empty code gives 0, and an unknown mode gives no keyboard.
  Write(R"(<KeyboardMapping><Version>2</Version><KeyBoardSync>1</KeyBoardSync><Mapping>
    <Keyboard><DialectCode> 1036fr</DialectCode><MappingMode>by id</MappingMode>
      <KeyboardID>-5</KeyboardID></Keyboard>
    <Keyboard><DialectCode/><DialectName>none</DialectName><MappingMode>?</MappingMode></Keyboard>
    <Keyboard><DialectCode>7</DialectCode></Keyboard>
    </Mapping></KeyboardMapping>)");
  VKeyboardSettings settings = ReadMappings();
  EXPECT_EQ(settings.version, 2);
  // The file doesn't mention switching, so this is the default.
  EXPECT_EQ(settings.enableSwitching, 1);
  EXPECT_EQ(settings.keyboardSync, 1);
  ASSERT_EQ(settings.entries.size(), 3u);
  EXPECT_EQ(settings.entries[0].dialectCode, 1036);
  EXPECT_EQ(settings.entries[0].mappingMode, kKeyboardByID);
  EXPECT_EQ(settings.entries[0].keyboardID, -5);
  EXPECT_EQ(settings.entries[1].dialectCode, 0);
  EXPECT_EQ(settings.entries[1].mappingMode, kNoKeyboard);

  // One entry is written over the first of three, and the other two must still be in the file.
  settings.entries.resize(1);  // others that a user added stay
  settings.entries[0].mappingMode = kKeyboardByName;
  WriteMappingFile(settings);
  settings = ReadMappings();
  ASSERT_EQ(settings.entries.size(), 3u);
  EXPECT_EQ(settings.entries[0].mappingMode, kKeyboardByName);
  EXPECT_EQ(settings.entries[2].dialectCode, 7);
}

TEST_F(KeyboardMappingFileTest, CanForceALanguage) {
  // The element counts in any case of letters but only directly below the root, whatever that is
  // called. An empty one is passed over for the next, and text or broken XML gives the default.
  const struct {
    const char* file;
    int32_t dialect;
  } cases[] = {
      {"<KeyboardMapping><forcedialect>1049</forcedialect></KeyboardMapping>", 1049},
      {"<K><A><ForceDialect>1049</ForceDialect></A></K>", kDefaultDialect},
      {"<K><ForceDialect/><ForceDialect>1036</ForceDialect></K>", 1036},
      {"<K><ForceDialect>French</ForceDialect></K>", kDefaultDialect},
      {"<K>", kDefaultDialect},
      {"", kDefaultDialect},
  };
  EXPECT_EQ(LoadMappingFile(), kDefaultDialect);
  for (const auto& c : cases) {
    Write(c.file);
    EXPECT_EQ(LoadMappingFile(), c.dialect) << c.file;
  }
}

TEST_F(KeyboardMappingFileTest, ADamagedFileStaysAsItIs) {
  Write("<K>");
  // The file can't be parsed, so its entries can't be merged and it is left alone.
  WriteMappingFile({});
  EXPECT_EQ(Read(), "<K>");
}

}  // namespace
}  // namespace zv
