// What a form makes of objects of the structure that are dropped into it.

#include "data/assets/picture_library.h"
#include "data/structure/tables.h"
#include "design/common/design_change.h"
#include "design/common/picture_grid.h"
#include "design/formeditor/edit/drops.h"
#include "design/formeditor/edit/kind_templates.h"
#include "design/formeditor/edit/new_objects.h"
#include "design/formeditor/edit/object_copier.h"
#include "design/formeditor/edit/paste.h"
#include "design/formeditor/form_storage.h"
#include "forms/model/layout/object_places.h"
#include "lang/interp/run/method_code.h"
#include "lang/tokens/line_tokenizer.h"
#include "lang/tokens/method_line.h"
#include "net/protocol/resource_types.h"
#include "platform/base/text_memory.h"
#include "tests/app/program_fixture.h"
#include "tests/app/sample_server.h"

namespace zv {
namespace {

// Starts a sample server for each test and runs the test's body as an application connected to it.
// The bodies are lambdas that capture nothing, so the place and the helpers that they share have
// to be static.
class FormDropsTest : public ProgramTest {
 protected:
  // The vertical coordinate comes first: 100 from the top and 50 from the left.
  static constexpr Point kPlace{100, 50};

  static std::string FormatOf(const LayoutObject& object) {
    return std::string(dynamic_cast<const VarObject&>(object).format.View());
  }
  // Takes the last object of the page, which is the one dropped last. If it is no subform, the
  // cast throws and the test fails.
  static const SubFormObject& Subform(const LayoutEditor& editor) {
    return dynamic_cast<const SubFormObject&>(*editor.GetPageObjects().back());
  }
  static DesignItem FormOf(int16_t table, PView name) {
    return {.kind = DesignKind::kForm, .table = GetTable(table), .name = name};
  }

  const SampleServer server;
};

TEST_F(FormDropsTest, PicturesWithCellsBecomeButtonsAndGoToThose) {
  RunApplication(server, [] {
    const std::vector<LibraryPicture> known = ListLibraryPictures();
    ASSERT_FALSE(known.empty());
    const std::string picture(BytesOfHandle(GetLibraryPicture(known.front().id)));
    // Both get the same picture, but only the first gets a grid, so the two drops differ in
    // nothing else.
    const int16_t ids[] = {3001, 3002};
    for (const int16_t id : ids)
      ASSERT_EQ(StoreLibraryPicture({std::to_string(id), id}, picture), 0);
    DesignChange change({}, nullptr);
    ASSERT_TRUE(change.Finish(change.Write(kPictureSettingsType, ids[0], PackGrid({4, 2}))));

    LayoutEditor editor(GetTable(1), 1, {});
    const auto drop = [&](int16_t id, Point place) {
      InsertItem({.kind = DesignKind::kPicture, .id = id, .name = std::to_string(id)}, editor,
                 place);
    };
    drop(3002, {0, 0});
    ASSERT_EQ(editor.GetPageObjects().size(), 1u);
    // The picture without a grid was dropped at the origin, so its right and bottom edges are also
    // its width and height. The cell is measured against them below.
    const Rect whole = NormalisedBounds(*editor.GetPageObjects()[0]);
    editor.Undo();
    drop(3001, kPlace);
    ASSERT_EQ(editor.GetPageObjects().size(), 1u);
    const Rect cell = NormalisedBounds(*editor.GetPageObjects()[0]);
    EXPECT_EQ(cell.top, kPlace.v);
    // Four cells across and two down: the button is a quarter of the picture wide and half of it
    // high.
    EXPECT_EQ(cell.right - cell.left, whole.right / 4);
    EXPECT_EQ(cell.bottom - cell.top, whole.bottom / 2);
    EXPECT_EQ(FormatOf(*editor.GetPageObjects()[0]), "4;2;?3001;1");

    // Three units inside the button, so the drop exchanges its picture instead of adding an
    // object. The left edge stays at 50 and doesn't move to 53.
    drop(3002, {kPlace.v + 3, kPlace.h + 3});
    ASSERT_EQ(editor.GetPageObjects().size(), 1u);
    EXPECT_NE(FormatOf(*editor.GetPageObjects()[0]).find("3002"), std::string::npos);
    EXPECT_EQ(NormalisedBounds(*editor.GetPageObjects()[0]).left, kPlace.h);
  });
}

TEST_F(FormDropsTest, FieldsKeepTheirOwnTitleWhateverTheirTemplateIs) {
  RunApplication(server, [] {
    const TableDefinition table = GetTable(1);
    // The search has no end of its own, so table 1 must have a field of each type asked for.
    const auto find = [&](int type) {
      int16_t field = 1;
      while (table.Field(field).type != type) ++field;
      return field;
    };
    LayoutEditor editor(table, 1, {});
    const auto formatOf = [&](int16_t field) {
      InsertItem({.kind = DesignKind::kField, .table = table, .field = field}, editor, kPlace);
      return std::string(
          dynamic_cast<const FieldObject&>(*editor.GetPageObjects().back()).format.View());
    };
    const int16_t box = find(kBooleanField);
    const std::string title = formatOf(box);
    EXPECT_EQ(title, PView(table.Field(box).name));
    FieldObject model;
    model.tableNumber = 1;
    model.fieldNumber = find(kRealField);
    model.format = "##0.00";
    // A template for real fields changes the format of those that are dropped from now on. The
    // Boolean field has its title in the same member, where a template could overwrite it, so it
    // is dropped once more to compare.
    StoreAsKindTemplate(model);
    EXPECT_EQ(formatOf(box), title);
    EXPECT_EQ(formatOf(find(kRealField)), "##0.00");
    EXPECT_EQ(formatOf(find(kAlphaField)), "");
  });
}

TEST_F(FormDropsTest, FormsAreShownBySubforms) {
  RunApplication(server, [] {
    LayoutEditor editor(GetTable(1), 1, {});
    InsertItem(FormOf(1, "Entry"), editor, kPlace);
    EXPECT_TRUE(editor.GetPageObjects().empty()) << "of the form's own table";

    InsertItem(FormOf(2, "Entry"), editor, kPlace);
    ASSERT_EQ(editor.GetPageObjects().size(), 1u);
    // A subform names its table by the negative number: -2 is table 2.
    EXPECT_EQ(Subform(editor).source, -2);
    EXPECT_EQ(Subform(editor).detailForm.View(), "Entry");
    const Rect bounds = NormalisedBounds(Subform(editor));

    // This falls inside the subform that is already there, so that one changes its form and keeps
    // its place.
    InsertItem(FormOf(2, "Card"), editor, {kPlace.v + 9, kPlace.h + 9});
    EXPECT_EQ(editor.GetPageObjects().size(), 1u);
    EXPECT_EQ(Subform(editor).detailForm.View(), "Card");
    EXPECT_EQ(NormalisedBounds(Subform(editor)).left, bounds.left);

    InsertItem(FormOf(3, "List"), editor, {kPlace.v + 9, kPlace.h + 9});
    EXPECT_EQ(Subform(editor).source, -3);
    EXPECT_EQ(Subform(editor).detailForm.View(), "List");
    // Table and form were changed by one drop, and a single Undo brings back both.
    editor.Undo();
    EXPECT_EQ(Subform(editor).detailForm.View(), "Card");
  });
}

TEST_F(FormDropsTest, CopiedSubformsFindTheirTableByItsName) {
  RunApplication(server, [] {
    LayoutEditor editor(GetTable(1), 1, {});
    InsertItem(FormOf(2, "Output"), editor, kPlace);
    editor.Select({editor.GetPageObjects().back()->key});
    const auto parcel = PackSelection(editor);
    ASSERT_TRUE(parcel);
    auto copied = Unpack(*parcel);
    ASSERT_TRUE(copied && copied->fieldNames.size() == 1);
    const struct {
      std::string name;
      int16_t source;
    } cases[] = {{copied->fieldNames.front().bytes, -2},
                 {"[" + std::string(GetTableName(3).View()) + "]", -3},
                 {"[Nowhere]", 0},
                 {"", -2}};  // copied by an older program
    for (const auto& [name, source] : cases) {
      // Just the name that travels with the object is changed, while the object itself still says
      // -2. So -3 can come only from looking up the name, and 0 from not finding it.
      copied->fieldNames.front().bytes = name;
      const auto copy = ObjectCopier(editor, *copied).Copy(copied->objects.front(), 0, 0);
      EXPECT_EQ(dynamic_cast<const SubFormObject&>(*copy).source, source) << name;
    }
  });
}

// What a method says of the form's own fields, without their table, it goes on saying of them.
TEST_F(FormDropsTest, MethodsKeepTheirFieldsInFormsOfOtherTables) {
  RunApplication(server, [] {
    LayoutEditor home(GetTable(1), 1, {}), other(GetTable(2), 2, {});
    MethodCode code;
    code.lines.push_back(NewTokenStream());
    // The line is read as one of table 1, so Name and Kind without a table mean its fields.
    ASSERT_TRUE(TokenizeLine(GetTable(1), code.lines[0].get(), "Name:=[People]Name+Kind"));
    // Saving gives the method its number, which the button needs in the next lines.
    ASSERT_EQ(SaveMethodCode(code), 0);
    auto button = std::make_shared<VarObject>();
    button->SetMethods({code.id});
    {
      // The edit lasts to the end of this block, so it is over before the selection is packed.
      FormEdit edit(home, UndoKind::kPaste);
      // The key has to be read before the button is moved away in the next line, which leaves the
      // pointer empty.
      edit.Select({button->key});
      edit.Insert(std::move(button), {.page = home.GetPageNumber()});
    }
    const auto parcel = PackSelection(home);
    ASSERT_TRUE(parcel);
    PutOnClipboard(*parcel, nullptr);
    const auto lastLine = [](const LayoutEditor& editor) {
      // Writes the line as the editor's own form would show it: fields of its table appear without
      // the table's name, others with it. So the same method reads "Name" in a form of table 1 and
      // "[Companies]Name" in one of table 2.
      const LoadedMethod method =
          LoadMethodCode(editor.GetPageObjects().back()->GetMethods().front());
      return method.code ? CTokens2Text().ConvertAll(MakeFieldReference(editor.GetTable(), 0),
                                                     method.code->lines.back().get())
                         : std::string();
    };
    PasteObjects(other, kPlace);
    EXPECT_EQ(lastLine(other), "[Companies]Name:=[People]Name+[Companies]Kind");
    PasteObjects(home, kPlace);
    EXPECT_EQ(home.GetPageObjects().size(), 2u);
    EXPECT_EQ(lastLine(home), "Name:=[People]Name+Kind");

    // Without its origin the parcel counts as coming from another database. The result must be the
    // same on that way too.
    ObjectParcel foreign = *parcel;
    foreign.assets.origin = 0;
    DropObjects(other, foreign, kPlace);
    EXPECT_EQ(lastLine(other), "[Companies]Name:=[People]Name+[Companies]Kind");
  });
}

// In the database that they come from, the number of the field may belong to another one.
TEST_F(FormDropsTest, MethodsOfForeignObjectsNameFieldsByTheirNames) {
  RunApplication(server, [] {
    const TableDefinition table = GetTable(1);
    const int16_t form = table.Form(table.Forms()->inputForm).id;
    LayoutEditor editor(table, form, ReadDesignedForm(table, form).form);
    for (const ObjectRef& object : editor.GetPageObjects())
      if (object->name.View() == "vKind") editor.Select({object->key});
    auto parcel = PackSelection(editor);
    ASSERT_TRUE(parcel);
    parcel->assets.origin = 0;
    const size_t field = parcel->methods.find("]Kind");
    ASSERT_NE(field, std::string::npos);
    // Only the text of the method is changed, as if the field had another name where the object
    // comes from. If the drop went by the number, Kind would still be found below.
    parcel->methods.replace(field, 5, "]Name");
    DropObjects(editor, *parcel, kPlace);
    const std::vector<int16_t> methods = editor.GetPageObjects().back()->GetMethods();
    ASSERT_FALSE(methods.empty());
    const LoadedMethod dropped = LoadMethodCode(methods.front());
    ASSERT_TRUE(dropped.code && dropped.code->lines.size() > 1);
    EXPECT_EQ(CTokens2Text().ConvertAll({}, dropped.code->lines[1].get()),
              "[Companies]Name:=vKind{vKind}");
  });
}

}  // namespace
}  // namespace zv
