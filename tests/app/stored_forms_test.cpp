// Forms of a database are stored again as they were, and can be changed and taken back.

#include "design/common/stored_forms.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/tables.h"
#include "design/formeditor/edit/new_objects.h"
#include "design/formeditor/form_storage.h"
#include "forms/model/layout/form_preview.h"
#include "platform/base/text_memory.h"
#include "tests/app/program_fixture.h"
#include "tests/app/sample_server.h"

namespace zv {
namespace {

// The heights of lines that text styles have are noted anew each time.
std::string WithoutLineHeights(std::string_view stored) {
  // The length is given because the text has zero bytes in it. Without the 8 it would end behind
  // "FONT" and match in more places.
  constexpr std::string_view kFont("FONT\0\0\0\x0C", 8);
  // Two bytes, 18 behind the start of a match, are set to zero. This is done to both sides of a
  // comparison, so that a new height doesn't count as a change. The bytes must reach that far
  // behind a match.
  constexpr size_t kHeight = 18;
  std::string bytes(stored);
  for (size_t at = bytes.find(kFont); at != bytes.npos; at = bytes.find(kFont, at + 1))
    bytes.replace(at + kHeight, 2, 2, '\0');
  return bytes;
}

// A missing form gives "none", which no written form equals, so the comparison fails with a
// readable text.
std::string StoredBytes(int16_t form) {
  const Handle stored = GetPseudoResource("FOZv"_4, form);
  return stored ? WithoutLineHeights(BytesOfHandle(stored)) : "none";
}

// Checks a form in three steps: written without a change it has the same bytes, with a new button
// it has others, and after Undo the first ones again. One Undo must therefore take back the whole
// insertion. The form is left as it was found, for forms that are checked later.
void ExpectToStay(TableDefinition table, int16_t form) {
  const std::string before = StoredBytes(form);
  LayoutEditor editor(table, form, ReadDesignedForm(table, form).form);
  const OwnedHandle same = editor.GetForm().Write();
  EXPECT_EQ(WithoutLineHeights(BytesOfHandle(same.get())), before);
  InsertNewObject(editor, NewObjectOfTool(kButtonTool, editor), {10, 10, 30, 110});
  ASSERT_TRUE(StoreDesignedForm(editor));
  // Shows that storing has an effect. Otherwise the last comparison would hold even if nothing
  // were ever stored.
  EXPECT_NE(StoredBytes(form), before);
  editor.Undo();
  ASSERT_TRUE(StoreDesignedForm(editor));
  EXPECT_EQ(StoredBytes(form), before);
}

using StoredFormsTest = ProgramTest;

TEST_F(StoredFormsTest, OfTheSampleKeepTheirBytes) {
  const SampleServer server;
  RunApplication(server, [] {
    // Counted over the forms of all tables, so that the test can't pass by finding hardly any form
    // to check.
    int forms = 0;
    for (int16_t number = 1; number <= CountTables(); ++number) {
      const TableDefinition table = GetTable(number);
      for (int16_t i = 1; i <= table.FormCount(); ++i, ++forms) {
        SCOPED_TRACE(table.Form(i).name.View());
        ExpectToStay(table, table.Form(i).id);
      }
    }
    EXPECT_GT(forms, 10);
  });
}

TEST_F(StoredFormsTest, FollowTheNewNameOfTheFormThatTheyInherit) {
  const SampleServer server;
  RunApplication(server, [] {
    const TableDefinition table = GetTable(1);
    const int16_t steps = FindFormCalled("\"Steps\"");
    LayoutEditor editor(table, steps, ReadDesignedForm(table, steps).form);
    // Only the form "Steps" is edited here. "Entry" is read anew after storing, and must name
    // "Browse" as the form that it inherits though nobody opened it.
    FormEdit(editor, "Name").Entry().name = "Browse";
    ASSERT_TRUE(StoreDesignedForm(editor));
    const ReadForm entry = ReadDesignedForm(table, FindFormCalled("\"Entry\""));
    EXPECT_EQ(entry.form.layout.properties.inheritedForm, "Browse");
  });
}

// The designer would lose sight of them.
TEST_F(StoredFormsTest, ShowWhatTextsReferToWhileTheyAreDesigned) {
  const SampleServer server;
  RunApplication(server, [] {
    // The editor starts with an empty form, so the two texts are all that the preview can show.
    // Nothing is stored.
    LayoutEditor editor(GetTable(1), 1, {});
    for (const char* text : {"Dear <Name>", "<?[2]3>"}) {
      auto object = NewObjectOfTool(kTextTool, editor);
      dynamic_cast<StaticTextObject&>(*object).text = text;
      InsertNewObject(editor, std::move(object), {10, 10, 30, 210});
    }
    const OwnedHandle picture = DrawFormPreview(editor.GetForm(), {.table = editor.GetTable()});
    const std::string_view drawn = BytesOfHandle(picture.get());
    // A reference by name is drawn as it was typed. One by numbers, like "<?[2]3>", must not be
    // drawn in its stored form.
    EXPECT_NE(drawn.find("<Name>"), drawn.npos);
    EXPECT_EQ(drawn.find("<?"), drawn.npos);
  });
}

}  // namespace
}  // namespace zv
