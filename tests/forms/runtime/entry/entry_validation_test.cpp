#include "forms/runtime/entry/entry_validation.h"

#include "forms/model/records/form_lookup.h"
#include "forms/model/runtime/control_kinds.h"
#include "tests/data/records/records_fixture.h"
#include "tests/forms/model/runtime/test_context.h"
#include "tests/support/program_place.h"
#include "toolbox/controls/look/mac_look.h"
#include "toolbox/core/startup.h"
#include "toolbox/system/intl/intl_manager.h"

namespace zv {
namespace {

// A form with fields of the current records.
class EntryValidationTest : public RecordsTest {
 protected:
  void SetUp() override {
    UiTestStart();
    OpenTestResources();
    MoveTestProgram();
    InstallLooks();
    InstallLanguages();
    ToolboxInit(nullptr, kAmericanEnglish);
    CreateLookManager();
    InstallFormControls();
    RecordsTest::SetUp();
    const Rect content{100, 100, 400, 500};
    ASSERT_EQ(CreateNewWindow(kDocumentWindow, 0, &content, &window), 0);
    ShowWindow(window);
    SetPortWindowPort(window);
  }
  void TearDown() override {
    context.reset();
    RecordsTest::TearDown();
    DeleteLookManager();
    ToolboxShutdown();
  }

  FieldObjectRecord& AddField(PView name, int16_t table, int16_t field) {
    auto record = std::make_unique<FieldObjectRecord>();
    const auto top = static_cast<int16_t>(10 + 24 * form->parts[1].size());
    record->name = name;
    record->bounds = {top, 10, static_cast<int16_t>(top + 18), 210};
    record->table = table;
    record->field = field;
    record->lookVariant = 6;
    record->text = {.font = 0, .size = 13, .foreColour = -1, .backColour = -2};
    form->parts[1].push_back(std::move(record));
    return static_cast<FieldObjectRecord&>(*form->parts[1].back());
  }
  void Show() {
    static std::unique_ptr<FormPageTable> next;
    next = std::move(form);
    AddResource(NewHandle(4), "FOZv"_4, 128, nullptr);
    gFormReader = [](Handle, bool) { return std::move(next); };
    context = std::make_unique<TestContext>();
    context->forcedActive = true;
    OSErr error;
    ASSERT_TRUE(context->LoadDialogForm(128, 0, error));
    context->SetWindow(std::make_unique<VFormWindow>(window));
    context->ForEachObject([](VFormObject& object) {
      object.Attach(0);
      return false;
    });
    context->RefreshObjects();
    context->DrawInRect(nullptr);
  }

  VFormObject& Object(PView name) {
    return *ObjectOf(FormFindObjectByName(*context->GetForm(), name));
  }
  bool Enter(PView name, const char* typed) {
    VFormObject& object = Object(name);
    context->host.ActivateObject(&object, FocusReason::kKeyboard);
    VText text;
    text.FromCString(typed);
    object.SetEditText(text);
    return CommitEntryText(object, EntryMessages::kShown);
  }

  std::unique_ptr<FormPageTable> form = [] {
    auto empty = std::make_unique<FormPageTable>();
    empty->parts.resize(2);
    return empty;
  }();
  std::unique_ptr<TestContext> context;
  WindowRef window = nullptr;
};

TEST_F(EntryValidationTest, FieldsShowAndTakeTheValuesOfTheRecord) {
  GotoRecordNumber(0, kFirms, true);
  AddField("Name", kFirms, 2);
  AddField("Since", kFirms, 3);
  AddField("Turnover", kFirms, 4).format = "###,##0.00";
  AddField("Active", kFirms, 6).format = "Active";
  AddField("Size", kFirms, 7);
  Show();
  if (const char* folder = getenv("ZV_SHOTS")) UiShot(std::string(folder) + "/fields.png");

  EXPECT_TRUE(Enter("Name", "Lima"));
  EXPECT_EQ(Text(kFirms, 2), "Lima");
  EXPECT_FALSE(Enter("Size", "40000"));
  EXPECT_EQ(Object("Size").GetLongValue(), 7);
  EXPECT_TRUE(State(kFirms).isModified);
}

TEST_F(EntryValidationTest, RefusesTheKeyOfAnotherRecord) {
  GotoRecordNumber(0, kFirms, true);
  AddField("ID", kFirms, 1);
  Show();
  EXPECT_FALSE(Enter("ID", "2"));
  EXPECT_TRUE(Enter("ID", "1"));
  EXPECT_TRUE(Enter("ID", "77"));
}

TEST_F(EntryValidationTest, LoadsTheRecordThatAFieldNames) {
  GotoRecordNumber(0, kPeople, true);
  AddField("Firm", kPeople, 2);
  Show();
  ASSERT_TRUE(Enter("Firm", "3"));
  EXPECT_TRUE(FollowRelationAfterEntry(Object("Firm")));
  EXPECT_EQ(Text(kFirms, 2), "Oslo");
  ASSERT_TRUE(Enter("Firm", "99"));
  EXPECT_FALSE(FollowRelationAfterEntry(Object("Firm")));
}

}  // namespace
}  // namespace zv
