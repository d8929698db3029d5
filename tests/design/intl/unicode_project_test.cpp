/*
 * Checks how competing pairs of characters and codes are sorted out for a code page, and how the
 * outcome travels through project files and finished table files. A pair put in the trash drops
 * out of the tables built afterwards, and the trash is kept as decimal text of character and code.
 * Projects and table files are written into the fixture's folder and read back from there.
 */
#include "design/intl/unicode_project.h"

#include "tests/toolbox/core/test_resources.h"
#include "tests/toolbox/system/files/files_fixture.h"
#include "toolbox/system/files/mac_resource_file.h"

namespace zv {
namespace {

class UnicodeProjectTest : public FilesTest {
 protected:
  void SetUp() override {
    FilesTest::SetUp();
    OpenTestResources();
  }
};

// Two characters compete for code 0x80, while 0x0192 is 402 and 0x83 is 131, the pair that the
// trash text below names.
ConversionTables SomeTables() {
  ConversionTables tables;
  tables.Store(0, 0, true);
  tables.Store(0x20AC, 0x80, true);
  tables.Store(0x00A4, 0x80, false);
  tables.Store(0x0192, 0x83, true);
  return tables;
}

TEST_F(UnicodeProjectTest, TrashIsLeftOut) {
  CodePageModel model(SomeTables(), VText("402;131"));
  EXPECT_EQ(model.GetValues(0x80), (std::vector<UniChar>{0x20AC, 0x00A4}));
  EXPECT_EQ(model.GetValues(0), std::vector<UniChar>{0});
  EXPECT_TRUE(model.GetValues(0x83).empty());
  EXPECT_EQ(model.GetNonUniqueCodes(), std::vector<uint16_t>{0x80});

  model.Trash(0x20AC, 0x80);
  EXPECT_EQ(model.CountNonUnique(), 0);
  EXPECT_TRUE(model.GetTrashText().EqualsCString("402;131;8364;128"));
  const ConversionTables tables = model.GetTables();
  EXPECT_EQ(tables.characters[0x80], 0x00A4);
  EXPECT_EQ(tables.codes[0x20AC], 0);
  EXPECT_EQ(tables.characters[0x83], 0);

  model.Restore(0x20AC, 0x80);
  EXPECT_EQ(model.GetValues(0x80), (std::vector<UniChar>{0x00A4, 0x20AC}));
  // The euro sign now comes last in the list but is again what 0x80 stands for; only PutFirst
  // below changes that.
  EXPECT_EQ(model.GetTables().characters[0x80], 0x20AC);

  model.PutFirst(0x20AC, 0x80);
  model.PutFirst(0x00A4, 0x80);
  EXPECT_EQ(model.GetValues(0x80), (std::vector<UniChar>{0x00A4, 0x20AC}));
  EXPECT_EQ(model.GetTables().characters[0x80], 0x00A4);
  EXPECT_EQ(model.GetTables().codes[0x20AC], 0x80);
}

TEST_F(UnicodeProjectTest, SettingsAreKept) {
  DialectTables french(1036, "DC_FRENCH"), unknown(1064, "");
  french.SetTables(SomeTables(), std::nullopt);
  french.mac->Trash(0x20AC, 0x80);
  french.windowsTrash = VText("1;2");
  french.dropIrreversible = true;
  Write("unicode.xml", "an older project");
  VFile file(Path("unicode.xml"), "TEXT"_4);
  ASSERT_TRUE(SaveProject(file, {&french, &unknown}));

  const std::vector<DialectTables> read = OpenProject(file);
  ASSERT_EQ(read.size(), 2u);
  EXPECT_EQ(read[0].dialectCode, 1036);
  EXPECT_TRUE(read[0].dialectName.EqualsCString("DC_FRENCH"));
  EXPECT_EQ(read[0].windowsEncoding, 0x500u);
  EXPECT_TRUE(read[0].macTrash.EqualsCString("8364;128"));
  EXPECT_TRUE(read[0].windowsTrash.EqualsCString("1;2"));
  EXPECT_TRUE(read[0].dropIrreversible && !read[0].fixEuro && read[1].fixEuro);

  // An element that is not closed yields no dialects at all, not a partial list.
  Write("unicode.xml", "<Converter>");
  EXPECT_TRUE(OpenProject(file).empty());
}

TEST_F(UnicodeProjectTest, EachFamilyHasOneFile) {
  DialectTables french(1036, ""), english(1033, ""), russian(1049, ""), unknown(1064, "");
  std::string log;
  french.Build(log);
  unknown.Build(log);
  english.SetTables(SomeTables(), SomeTables());
  EXPECT_EQ(SaveTableFiles(*fFolder, {&french, &english, &russian, &unknown}), 1);
  const auto file = ReadConversionFile(Read("us-european.uni"));
  ASSERT_TRUE(file);
  // SomeTables has no 0x00E9, so these codes come from french, whose tables Build filled; both
  // dialects share one file.
  EXPECT_EQ(file->mac.codes[0x00E9], 0x8E);
  EXPECT_EQ(file->windows.codes[0x00E9], 0xE9);
}

}  // namespace
}  // namespace zv
