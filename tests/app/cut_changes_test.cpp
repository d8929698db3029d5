// A designer's connection breaks between any two requests of his work, and his client is gone then.
// Whoever comes next finds a sound structure, and nothing locked.
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>
#include <string>
#include <string_view>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/structure_builder.h"
#include "data/structure/tables.h"
#include "design/common/stored_forms.h"
#include "design/common/stored_methods.h"
#include "design/formeditor/edit/new_objects.h"
#include "design/formeditor/form_storage.h"
#include "design/toolkit/menu_edits.h"
#include "design/toolkit/pictures/picture_edits.h"
#include "design/toolkit/toolkit_changes.h"
#include "resources/design/toolkit.h"
#include "tests/app/program_fixture.h"
#include "tests/lang/interp/process/test_dialogs.h"
#include "tests/support/child_process.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// Runs a piece of design work in a client of its own against a server that breaks the connection
// at a given request, then has a second client check what is stored. This is repeated with a later
// request each time until the work gets through uncut. The Work and Store functions do the work
// and stop at their first failed ASSERT; the Expect functions describe what must hold after a
// break at any point, so they allow for work half done but not for references to nothing or for
// locks left behind.
constexpr char kNewForm[] = "Newer";

void StoreFormWithNewMethod(TableDefinition table, int16_t form) {
  LayoutEditor editor(table, form, ReadDesignedForm(table, form).form);
  int16_t code = 0;
  DesignChange change({}, nullptr);
  // The method is stored before the form whose button names it. A break in between leaves a method
  // that no object uses, not an object whose method is missing.
  ASSERT_TRUE(change.Finish(AddFormMethod(change, "Beep", code)));
  auto button = NewObjectOfTool(kButtonTool, editor);
  static_cast<VarObject&>(*button).objectMethod = code;
  InsertNewObject(editor, std::move(button), {10, 10, 30, 110});
  ASSERT_TRUE(StoreDesignedForm(editor));
}

void WorkAsDesigner() {
  int16_t code = 0, number = 0;
  ASSERT_TRUE(CreateMethodFromText("Twice", "$0:=$1*2", code));
  ASSERT_TRUE(RenameMethod(code, "Double"));
  ASSERT_TRUE(DeleteMethod(code));
  const TableDefinition table = GetTable(1);
  const int16_t form = CreateEmptyForm(table, "New");
  ASSERT_NE(form, 0);
  ASSERT_TRUE(RenameForm(table, form, kNewForm));
  StoreFormWithNewMethod(table, form);
  ASSERT_TRUE(DeleteForm(table, form));
  FieldRecord id{};
  id.name = "ID";
  id.type = kLongintField;
  ASSERT_EQ(CreateTableWithFields(std::span(&id, 1), number), 0);
}

void ExpectSoundForm(TableDefinition table, const FormRecord& entry) {
  const ReadForm read = ReadDesignedForm(table, entry.id);
  EXPECT_FALSE(read.isMissing) << entry.name.View();
  EXPECT_EQ(read.error, FormError::kNone) << entry.name.View();
  ForEachObject(read.form.layout.pages, [&](const ObjectRef& object) {
    // 0 means that the object has no method. Any other number must lead to stored code.
    for (const int16_t method : object->GetMethods())
      EXPECT_TRUE(method == 0 || GetPseudoResource("CCZv"_4, method)) << entry.name.View();
    return false;
  });
  // A change of its own tries the lock, so it fails if the client that was cut off still holds the
  // form.
  DesignChange change({}, nullptr);
  EXPECT_TRUE(change.TryLock("FOZv"_4, entry.id)) << entry.name.View();
}

void ExpectSoundStructure() {
  for (const MethodRecord& method : ProjectMethods()) {
    EXPECT_TRUE(LoadMethodCode(method.codeId).code) << method.name.View();
    DesignChange change({}, nullptr);
    EXPECT_TRUE(change.TryLock("CCZv"_4, method.codeId)) << method.name.View();
  }
  for (int16_t number = 1; number <= CountTables(); ++number) {
    const TableDefinition table = GetTable(number);
    // A table is made together with its fields, so one without any would be half made.
    EXPECT_GT(table.FieldCount(), 0) << number;
    for (int16_t i = 1; i <= table.FormCount(); ++i) ExpectSoundForm(table, table.Form(i));
  }
  DesignChange change({}, nullptr);
  EXPECT_TRUE(change.TryLock("TPZv"_4, 0));
}

// --- A form that is open while somebody else stores another one of its table ---

constexpr int16_t kOldEnd = 20, kNewEnd = 90;

// Each form starts with one object and its footer at kOldEnd, so the object count and the footer
// tell later which version is stored.
std::string DatabaseWithForms() {
  std::ofstream(TestHomeFolder() + "/entry.form")
      << "form \"Entry\"\nmarkers header 0 detail 20 break 20 footer 20\n"
         "field Name at 10,10 100x20\n";
  std::ofstream(TestHomeFolder() + "/list.form")
      << "form \"List\"\nmarkers header 0 detail 20 break 20 footer 20\n"
         "field Name at 2,1 100x18\n";
  return std::string(ServerProcess::kSmallDatabase) +
         "form 1 \"Entry\" input from entry.form\nform 1 \"List\" output from list.form\n";
}

DesignedForm FormCalled(PView name) {
  const TableDefinition table = GetTable(1);
  for (int16_t i = 1; i <= table.FormCount(); ++i)
    if (PView(table.Form(i).name) == name) return ReadDesignedForm(table, table.Form(i).id).form;
  return {};
}

void StoreBesideOthers() {
  const TableDefinition table = GetTable(1);
  // Both forms are read before either is stored. When the entry form is stored, its editor still
  // knows the list form as it was before, and must not bring that back.
  const DesignedForm entry = FormCalled("Entry"), list = FormCalled("List");
  LayoutEditor editor(table, entry.entry.id, entry), other(table, list.entry.id, list);
  // The edit is a temporary and ends with this statement, before the form is stored.
  FormEdit(other, UndoKind::kMoveMarker).Entry().footerEnd = kNewEnd;
  ASSERT_TRUE(StoreDesignedForm(other));
  {
    // The block ends the edit before StoreDesignedForm sees the editor.
    FormEdit edit(editor, UndoKind::kMoveMarker);
    edit.Entry().footerEnd = kNewEnd;
    InsertNewObject(editor, NewObjectOfTool(kButtonTool, editor), {10, 10, 30, 110});
  }
  ASSERT_TRUE(StoreDesignedForm(editor));
}

// At worst its lines for paper are still the old ones.
void ExpectWholeForms() {
  ExpectSoundStructure();
  const DesignedForm entry = FormCalled("Entry"), list = FormCalled("List");
  const size_t objects = entry.layout.pages[1].size();
  EXPECT_TRUE(objects == 1 || objects == 2) << objects;
  // The button is the second object, so two objects mean that the new entry form has arrived. Its
  // footer may be new only then.
  const bool isStored = objects == 2;
  EXPECT_TRUE(entry.entry.footerEnd == kOldEnd || (isStored && entry.entry.footerEnd == kNewEnd));
  EXPECT_EQ(list.layout.pages[1].size(), 1u);
  // The list form was stored first. Once the entry form is there, an old footer here would mean
  // that storing the one has undone the other.
  EXPECT_TRUE(list.entry.footerEnd == kNewEnd || (!isStored && list.entry.footerEnd == kOldEnd));
}

// --- What all forms share ---

void MakeAndDelete(const NamedTable& table, ResType type) {
  int32_t id = 0;
  // Fills in the id by which the next line deletes the object again.
  ASSERT_TRUE(MakeTableObject(table, kNewTipStepText, "New", type, "content", id));
  ASSERT_TRUE(DeleteTableObject(table, kDeleteTipStepText, {id, "New"}, type));
}

void WorkInToolKit() {
  MakeAndDelete(kTipTable, "HEZv"_4);
  MakeAndDelete(kChoiceListTable, "List"_4);
  NewLibraryPicture picture{"Dot", 0, {2, 3}};
  ASSERT_TRUE(AddPictureToLibrary(picture, "a picture"));
  ASSERT_TRUE(DeletePictureFromLibrary(picture.id, picture.name));
  int16_t bar = 0;
  ASSERT_TRUE(CreateMenuBar("Office", 0, bar));
  ASSERT_TRUE(AddMenuToBar(bar, 1, {.title = "Lists", .items = {NewMenuItem("Count")}}));
  ASSERT_TRUE(StorePictureOfBar(bar, "a picture"));
  ASSERT_TRUE(DeleteMenuBar(bar));
}

// As far as somebody has stored it.
void ExpectFree(ResType type, int16_t id) {
  DesignChange change({}, nullptr);
  // What was never stored, or is deleted already, can't be held, so its absence counts as free.
  EXPECT_TRUE(!GetPseudoResource(type, id) || change.TryLock(type, id)) << "somebody holds it";
}

// Goes from the names to the objects: a name without its object is an error, while an object that
// no name leads to isn't looked for.
void ExpectContents(const NamedTable& table, ResType type) {
  for (const NamedEntry& entry : ListNamedEntries(table))
    EXPECT_TRUE(GetPseudoResource(type, entry.id)) << entry.name.View();
  ExpectFree(table.type, table.id);
}

void ExpectSoundToolKit() {
  const StPseudoResFile structure(StructurePseudoResFile());
  ExpectContents(kTipTable, "HEZv"_4);
  ExpectContents(kChoiceListTable, "List"_4);
  ExpectContents(kPictureTable, "PICT"_4);
  for (const DesignedBar& bar : ListDesignedBars()) {
    const std::optional<StoredMenuBar> stored = ReadMenuBar(bar.id);
    ASSERT_TRUE(stored) << bar.name.View();
    for (const int16_t menu : stored->menus) EXPECT_TRUE(ReadMenu(menu)) << bar.name.View();
  }
  ExpectFree("LIBA"_4, 1);
}

// Each parameter is a share of the requests at which the connection is cut. Cut starts a new
// server for each of them, and Run sends first the work and then the check to it, each in a forked
// client.
class CutChangesTest : public ProgramTest, public testing::WithParamInterface<int> {
 protected:
  // In a program of its own. False: its connection broke.
  static bool Run(const ServerProcess& server, void (*work)()) {
    enum { kDone, kFailed, kCutOff };
    const pid_t client = ForkChild();
    if (client == 0) {
      gDialogHost.Open = [](const char* form, WindowRef) -> std::unique_ptr<Dialog> {
        // A broken connection shows itself by this dialog. The client ends on the spot, like one
        // that is gone, and the exit code tells the parent why.
        if (form == std::string_view("alertrequest")) _exit(kCutOff);
        return std::make_unique<TestDialog>(form);
      };
      RunApplication(server, work);
      // Failures noted in the child don't reach the parent, so the exit code carries them. _exit
      // also leaves alone what the child has inherited, such as the parent's server object.
      _exit(HasFailure() ? kFailed : kDone);
    }
    int status = 0;
    waitpid(client, &status, 0);
    // A client that was ended by a signal gives -1, which is neither of the two accepted ends.
    const int end = WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    EXPECT_TRUE(end == kDone || end == kCutOff) << end;
    return end != kCutOff;
  }

  // At every request that is this test's, until the work needs no more of them.
  static void Cut(const std::string& database, void (*work)(), void (*expect)(), int least) {
    constexpr int kMostRequests = 100;
    int request = GetParam();
    // Share 2 cuts at requests 2, 8, 14 and so on. The round in which the work isn't cut any more
    // is the last.
    for (bool isDone = false; !isDone && !HasFailure(); request += kShares) {
      SCOPED_TRACE(request);
      ASSERT_LT(request, kMostRequests);
      const ServerProcess server(database, {"--cut-design", std::to_string(request)});
      isDone = Run(server, work);
      // Right behind the work's last request, it breaks while somebody looks.
      EXPECT_TRUE(Run(server, expect) || isDone);
    }
    // The loop has added 6 once more after the last round. With a least of 12, a share whose first
    // round already got through ends at 12 or below and fails: it would have cut nothing.
    EXPECT_GT(request, least);
  }

  // Side by side, each with every sixth request.
  static constexpr int kShares = 6;
};

// Range leaves out its end, so the shares are 1 to 6, as many as kShares; together they meet each
// request once.
INSTANTIATE_TEST_SUITE_P(Share, CutChangesTest, testing::Range(1, 7));

TEST_P(CutChangesTest, LeaveASoundStructure) {
  Cut(ServerProcess::kSmallDatabase, WorkAsDesigner, ExpectSoundStructure, 12);
}

TEST_P(CutChangesTest, LeaveFormsWholeAndThoseOfOthersAlone) {
  Cut(DatabaseWithForms(), StoreBesideOthers, ExpectWholeForms, 4);
}

TEST_P(CutChangesTest, LeaveNoNameWithoutItsObject) {
  Cut(ServerProcess::kSmallDatabase, WorkInToolKit, ExpectSoundToolKit, 12);
}

}  // namespace
}  // namespace zv
