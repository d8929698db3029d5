/*
 * Checks how texts take their look from a numbered style sheet that can change after the text was
 * made. StoreStyle writes the style into the structure's resources, and MakeText builds a text
 * that refers to it but also has a look of its own. The tests then change the style and look
 * again, through records, through a layout written and read back, and through the font size
 * property. The last one gives dialogs in a resource file their own style tables.
 */
#include "forms/model/layout/text_styles.h"

#include <fstream>

#include "data/assets/dialog_styles.h"
#include "data/assets/style_sheets.h"
#include "forms/look/look_manager.h"
#include "forms/model/layout/form_layout.h"
#include "forms/model/layout/form_reader.h"
#include "forms/model/layout/object_properties.h"
#include "forms/model/runtime/form_loader.h"
#include "platform/draw/fonts.h"
#include "platform/files/catalog.h"
#include "tests/data/pseudores/structure_fixture.h"
#include "tests/support/test_places.h"
#include "toolbox/core/scopes.h"
#include "toolbox/system/files/mac_resource_file.h"

namespace zv {
namespace {

// Used for the style in the database and in the dialogs' tables alike, so only the contents tell
// which one was applied.
constexpr int16_t kHeading = 7;

class TextStylesTest : public StructureResourcesTest {
 protected:
  static void StoreStyle(uint8_t size, uint8_t face) {
    StyleSheetEntry style{};
    style.id = kHeading;
    style.mark = kStyleSheetMark;
    // All fonts of the entry get the same values, so it doesn't matter which of them is used.
    for (StoredStyleFont& font : style.fonts) {
      font.name[0] = kSystemFontMark;
      font.size = size;
      font.face = face;
    }
    // The length is given because the header contains zeros, at which a plain C string would end.
    const std::string table = std::string("\0\1\0\0", 4) +
                              std::string(reinterpret_cast<const char*>(&style), sizeof style);
    const StPseudoResFile structure(StructurePseudoResFile());
    ASSERT_TRUE(PutPseudoResource(table, "Stlx"_4, 128));
  }

  static ObjectRef MakeText() {
    auto text = std::make_unique<StaticTextObject>();
    text->styleSheet = kHeading;
    text->textLook = {.font = 22, .size = 9, .face = kFaceItalic};
    // Two lines high in the style as it is now, so StoreStyle has to come before MakeText.
    text->bounds = {0, 0, static_cast<int16_t>(2 * GetStyleSheetFontInfo(kHeading)), 100};
    return text;
  }
};

TEST_P(TextStylesTest, TextsOfFormsFollowTheirStyle) {
  StoreStyle(10, kFaceBold);
  const ObjectRef text = MakeText();
  const auto look = [&](const FormTraits& form) {
    const auto record = text->MakeRecord(form);
    return static_cast<const TextRecord&>(*record).text;
  };
  EXPECT_EQ(look({}).font, kSystemFont);
  EXPECT_EQ(look({}).size, 10);
  // The faces add up, bold from the style and italic from the text, while font and size come from
  // the style alone.
  EXPECT_EQ(look({}).face, kFaceBold | kFaceItalic);
  EXPECT_EQ(look({.isProgramForm = true}).size, 9);  // the program has styles of its own
  // The text itself isn't touched; a new record picks up the changed style.
  StoreStyle(20, 0);
  EXPECT_EQ(look({}).size, 20);
  EXPECT_EQ(look({}).face, kFaceItalic);
}

TEST_P(TextStylesTest, TextsKeepTheirLinesWhenTheStyleGrows) {
  StoreStyle(10, 0);
  FormLayout form;
  form.pages[1].push_back(MakeText());
  const OwnedHandle stored = form.Write();
  ASSERT_TRUE(stored);
  const auto height = [&] {
    FormLayout read;
    EXPECT_EQ(FormLayout::Read(stored.get(), read), FormError::kNone);
    return int{read.pages[1].front()->bounds.bottom};
  };
  // Each call reads the same stored bytes again. The bounds were written with style size 10, and
  // after the change to 24 the text must still have room for two lines.
  EXPECT_EQ(height(), 2 * GetStyleSheetFontInfo(kHeading));
  StoreStyle(24, 0);
  EXPECT_EQ(height(), 2 * GetStyleSheetFontInfo(kHeading));
}

TEST_P(TextStylesTest, WhoSetsTheSizeHimselfKeepsTheRestOfTheLook) {
  StoreStyle(10, kFaceBold);
  const ObjectRef text = MakeText();
  const ObjectProperty* size = FindObjectProperty(kFontSizeProperty);
  EXPECT_EQ(size->get(*text, {}), PropertyValue(10));
  auto changed = text->Clone();
  EXPECT_EQ(size->set(*changed, 14, {}), PropertyFault::kNone);
  // Setting the size cut the link to the style. Its font and bold face were copied into the text,
  // so this change no longer reaches it.
  StoreStyle(20, 0);
  const auto& now = dynamic_cast<const StaticTextObject&>(*changed);
  EXPECT_EQ(now.styleSheet, kNoStyleSheet);
  EXPECT_EQ(now.textLook.size, 14);
  EXPECT_EQ(now.textLook.font, kSystemFont);
  EXPECT_EQ(now.textLook.face, kFaceBold | kFaceItalic);
}

// Of a resource file with dialogs. The database has a style of the same number.
TEST_P(TextStylesTest, DialogsFollowTheStylesThatComeWithThem) {
  constexpr int16_t kDialog = 3005, kWithUsualTable = 6005, kWithoutTable = 9005;
  InstallFormReader();
  CreateLookManager();
  const std::string path = TestHomeFolder() + "/dialogs.rsrc";
  // Creates an empty file, since a reference can only be made to one that exists.
  std::ofstream{path};
  FSRef ref;
  ASSERT_EQ(FSPathMakeRef(path, &ref), 0);
  const VMacResFile file(ref, kResourcesInDataFork);
  const StResFile current(file.GetFileReference());
  FormLayout form;
  form.pages[1].push_back(MakeText());
  // The resource file takes over the released handles.
  for (const int16_t id : {kDialog, kWithUsualTable, kWithoutTable})
    AddResource(form.Write().release(), "FOZv"_4, id, nullptr);
  // Saving twice under one number must replace the table: the dialogs are expected to show 20, not
  // 30.
  for (const uint8_t size : {30, 20}) {
    StoreStyle(size, kFaceBold);
    ASSERT_EQ(SaveStyleSheetTable(3000), 0);
  }
  const std::string table = Text(GetResource("Stlx"_4, 3000));
  // The same table under another type, for the second dialog: 3005 finds number 3000, 6005 finds
  // 6000, and 9005 has none.
  AddResource(NewHandleOf(table.data(), table.size()), "Stl#"_4, 6000, nullptr);
  // The database now differs from both tables, so a look of size 10 would reveal the wrong source.
  StoreStyle(10, 0);

  const auto look = [](int16_t id) {
    const LoadedForm loaded = LoadFormDefinition(id, FormSource::kProgram);
    // A form that didn't load gives an empty look, which fails the comparison instead of crashing.
    return loaded.form ? static_cast<const TextRecord&>(*loaded.form->parts[1].front()).text
                       : TextLook();
  };
  for (const int16_t id : {kDialog, kWithUsualTable}) {
    EXPECT_EQ(look(id).size, 20) << id;
    EXPECT_EQ(look(id).face, kFaceBold | kFaceItalic) << id;
  }
  EXPECT_EQ(look(kWithoutTable).size, 9);  // as it is stored
  // Loading the dialogs must not leave their style behind in place of the database's.
  EXPECT_EQ(GetStyleSheet(kHeading).size, 10);
  DeleteLookManager();
}

INSTANTIATE_TEST_SUITE_P(Server, TextStylesTest, testing::Values(std::vector<std::string>{}));

}  // namespace
}  // namespace zv
