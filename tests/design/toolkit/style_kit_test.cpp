/*
 * Writes a kit of styles into a document beside the program and checks what TakeStyleKit makes of
 * it in the database. TableWith builds the bytes of a table with one style, WriteKit stores them
 * as a resource, and Names lists the styles the database has afterwards.
 */
#include "design/toolkit/style_kit.h"

#include "data/assets/style_sheets.h"
#include "design/common/named_tables.h"
#include "shell/base/locations.h"
#include "tests/data/pseudores/structure_fixture.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/spec_files.h"

namespace zv {
namespace {

class StyleKitTest : public StructureResourcesTest {
 protected:
  // Beside the program.
  static void WriteKit(std::string_view styles) {
    const std::unique_ptr<VFolder> folder = GetSpecialLocation(kApplicationFolder, false);
    ASSERT_TRUE(folder);
    FSSpec document;
    VFile(*folder, VText("Zv Marketry.Zxr")).GetFSSpec(document);
    ASSERT_EQ(CreateFileFromSpec(document, "ZvIN"_4, "ZvRS"_4), 0);
    FSRef item;
    // An FSRef needs an existing file, so the document is created first, and its resource fork is
    // added before it is opened.
    ASSERT_EQ(FSpMakeFSRef(document, &item), 0);
    ASSERT_EQ(FSCreateResourceFork(item, GetForkName(true)), 0);
    const int16_t file = FSpOpenResFile(document, kPermReadWrite);
    ASSERT_NE(file, -1);
    // AddResource writes to the current resource file, which is the one just opened. Closing that
    // file stores the resource on disk.
    AddResource(NewHandleOf(styles.data(), styles.size()), "Stlx"_4, 128, nullptr);
    CloseResFile(file);
  }
  static std::string TableWith(PView name) {
    StyleSheetEntry style{};
    style.id = int16_t{7};
    style.mark = kStyleSheetMark;
    std::string entry(reinterpret_cast<const char*>(&style), sizeof style);
    SetNameOfEntry(kStyleTable, entry, name);
    // The length is given because the bytes contain zeros, at which a plain C string would end.
    return std::string("\0\1\0\0", 4) + entry;
  }
  static std::string Names() {
    std::string names;
    for (const NamedEntry& style : ListNamedEntries(kStyleTable))
      names += std::string(style.name.View()) + " ";
    return names;
  }
};

TEST_P(StyleKitTest, DatabasesTakeTheStylesOfTheHouse) {
  const std::string before = Names();
  // Without a kit document the styles stay as they are.
  TakeStyleKit();
  EXPECT_EQ(Names(), before);
  WriteKit(TableWith("House"));
  TakeStyleKit();
  EXPECT_EQ(Names(), "House ");
}

TEST_P(StyleKitTest, ADamagedDocumentTakesNoStylesAway) {
  const std::string before = Names();
  // Only the first 100 bytes of the table are written. The kit must be left out as a whole, and
  // the styles that are there must stay.
  WriteKit(TableWith("House").substr(0, 100));
  TakeStyleKit();
  EXPECT_EQ(Names(), before);
}

INSTANTIATE_TEST_SUITE_P(Server, StyleKitTest, testing::Values(std::vector<std::string>{}));

}  // namespace
}  // namespace zv
