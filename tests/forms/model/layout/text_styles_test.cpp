#include "forms/model/layout/text_styles.h"

#include "data/assets/style_sheets.h"
#include "forms/model/layout/form_layout.h"
#include "forms/model/layout/object_properties.h"
#include "platform/draw/fonts.h"
#include "tests/data/pseudores/structure_fixture.h"

namespace zv {
namespace {

constexpr int16_t kHeading = 7;

class TextStylesTest : public StructureResourcesTest {
 protected:
  static void StoreStyle(uint8_t size, uint8_t face) {
    StyleSheetEntry style{};
    style.id = kHeading;
    style.mark = kStyleSheetMark;
    for (StoredStyleFont& font : style.fonts) {
      font.name[0] = kSystemFontMark;
      font.size = size;
      font.face = face;
    }
    const std::string table = std::string("\0\1\0\0", 4) +
                              std::string(reinterpret_cast<const char*>(&style), sizeof style);
    const StPseudoResFile structure(StructurePseudoResFile());
    ASSERT_TRUE(PutPseudoResource(table, "Stlx"_4, 128));
  }

  static ObjectRef MakeText() {
    auto text = std::make_unique<StaticTextObject>();
    text->styleSheet = kHeading;
    text->textLook = {.font = 22, .size = 9, .face = kFaceItalic};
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
  EXPECT_EQ(look({}).face, kFaceBold | kFaceItalic);
  EXPECT_EQ(look({.isProgramForm = true}).size, 9);  // the program has styles of its own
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
  StoreStyle(20, 0);
  const auto& now = dynamic_cast<const StaticTextObject&>(*changed);
  EXPECT_EQ(now.styleSheet, kNoStyleSheet);
  EXPECT_EQ(now.textLook.size, 14);
  EXPECT_EQ(now.textLook.font, kSystemFont);
  EXPECT_EQ(now.textLook.face, kFaceBold | kFaceItalic);
}

INSTANTIATE_TEST_SUITE_P(Server, TextStylesTest, testing::Values(std::vector<std::string>{}));

}  // namespace
}  // namespace zv
