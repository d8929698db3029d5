#include "forms/model/records/form_lookup.h"
#include "forms/runtime/list/subform_object.h"
#include "platform/draw_test.h"
#include "tests/forms/runtime/records_form.h"

namespace zv {
namespace {

// A form with the people in a subform.
class SubformTest : public RecordsFormTest {
 protected:
  void SetUp() override {
    RecordsFormTest::SetUp();
    InstallSubforms();
    GivePeopleAForm();
    SelectAllRecords(kPeople);
  }
  void TearDown() override {
    context.reset();
    GetTable(kPeople)->forms = nullptr;
    RecordsFormTest::TearDown();
  }

  void GivePeopleAForm() {
    fForms.reset(NewHandleClear(sizeof(FormListRecord) + sizeof(FormRecord)));
    HPtr<FormListRecord>(fForms.get())->count = 1;
    auto& entry = reinterpret_cast<FormRecord&>(HPtr<FormListRecord>(fForms.get())[1]);
    entry.name = "Rows";
    entry.id = kRowsForm;
    entry.detailEnd = entry.breakEnd = entry.footerEnd = 20;
    GetTable(kPeople)->forms = fForms.get();
    gResources[{"FOZv"_4, kRowsForm}].reset(NewHandle(4));
  }
  void Show(int16_t source) {
    auto subform = std::make_unique<SubformRecord>();
    subform->name = "people";
    subform->bounds = {40, 20, 120, 300};
    subform->source = source;
    subform->listForm = "Rows";
    subform->options = SubformRecord::kVerticalScrollBar | SubformRecord::kTakesFocus |
                       SubformRecord::kEnterable | SubformRecord::kMayDelete;
    subform->selection = SubformRecord::kOneRow;
    subform->rowAction = kEnterRowAction;
    subform->lookVariant = 6;
    form->parts[1].push_back(std::move(subform));
    OfferForm();
    context = std::make_unique<TestContext>();
    context->forcedActive = true;
    OSErr error;
    ASSERT_TRUE(context->LoadDialogForm(kForm, 0, error));
    context->SetWindow(std::make_unique<VFormWindow>(window));

    form = std::make_unique<FormPageTable>();
    form->parts.resize(2);
    AddField("ID", kPeople, 1, {1, 2, 19, 50});
    AddField("Name", kPeople, 3, {1, 52, 19, 250});
    auto inside = std::make_unique<SubformRecord>();
    inside->source = -kPeople;
    form->parts[0].push_back(std::move(inside));
    OfferForm();
    Subform().Attach(0);
    Draw();
  }
  void Draw() {
    context->RefreshObjects();
    DrawFormFrameNow(*context);
  }
  VFormObject_Subform& Subform() {
    return static_cast<VFormObject_Subform&>(
        *ObjectOf(FormFindObjectByName(*context->GetForm(), "people")));
  }

  static constexpr int16_t kRowsForm = 300;
  std::unique_ptr<TestContext> context;

 private:
  OwnedHandle fForms;
};

TEST_F(SubformTest, StaysEmptyWithoutASource) {
  Show(0);
  EXPECT_EQ(Subform().GetList(), nullptr);
  EXPECT_FALSE(Subform().HitTest({60, 100}));
  EXPECT_TRUE(Subform().LeaveFocus(true, false));
  EXPECT_FALSE(Subform().GetEditStatus().selectAll);
}

}  // namespace
}  // namespace zv
