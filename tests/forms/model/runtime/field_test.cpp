/*
 * Checks controls bound to fields of records rather than to variables. A test adds its fields
 * first and then calls ShowFirstFirm, which loads the first firm, offers the form and attaches the
 * objects. Input goes straight to an object, and the results are read from the field, the state of
 * the record or the events of the test host.
 */
#include "forms/model/runtime/control.h"
#include "platform/ui/ui_events.h"
#include "tests/forms/runtime/records_form.h"

namespace zv {
namespace {

constexpr int16_t kName = 2, kTurnover = 4, kNotes = 5, kActive = 6;

class FieldTest : public RecordsFormTest {
 protected:
  void TearDown() override {
    // The context goes first, because its objects work with the records and the window that the
    // base class takes down.
    context.reset();
    RecordsFormTest::TearDown();
  }

  // Loads the record before the objects are attached, so that they start with its values. Fields
  // must have been added by then.
  void ShowFirstFirm() {
    LoadRecord(0, kFirms);
    OfferForm();
    context = std::make_unique<TestContext>();
    OSErr error;
    ASSERT_TRUE(context->LoadDialogForm(kForm, 0, error));
    context->SetWindow(std::make_unique<VFormWindow>(window));
    context->forcedActive = true;
    context->ForEachObject([](VFormObject& object) { return object.Attach(0), false; });
  }
  VFormObject& Object(int32_t index) { return *ObjectOf(context->CurrentChain().At(index)); }
  // Sends key events without the event queue or the focus.
  void Type(VFormObject& object, std::string_view keys) {
    for (const char key : keys) object.HandleKeyDown({.what = kKeyDown, .message = key});
  }

  std::unique_ptr<TestContext> context;
};

TEST_F(FieldTest, ABooleanIsChosenByKeysAndClicks) {
  // The format names the button for true and then the one for false, and their first letters
  // choose them.
  AddField("Active", 0, kActive).format = "Open;Shut";
  ShowFirstFirm();
  VFormObject& active = Object(0);
  ASSERT_TRUE(active.GetBoolValue());
  // "o" chooses what is already on and "z" fits neither name, so the record stays unmodified and
  // no click is reported.
  Type(active, "oz");
  EXPECT_FALSE(State(kFirms).isModified);
  EXPECT_TRUE(context->host.events.empty());
  Type(active, "s");
  EXPECT_FALSE(active.GetBoolValue());
  EXPECT_TRUE(State(kFirms).isModified);
  Type(active, " ");
  // The repeat of a held space is ignored, or it would turn the value back to false. Hence just
  // two clicks below: the "s" and the first space.
  active.HandleKeyDown({.what = kAutoKey, .message = ' '});
  EXPECT_TRUE(active.GetBoolValue());
  EXPECT_EQ(context->host.events, (std::vector<int32_t>{kEventClick, kEventClick}));

  VClic click({.what = kMouseDown, .where = {119, 118}}, window);
  active.MouseDown(click);
  EXPECT_TRUE(active.GetBoolValue()) << "the button that was on stays on";
  // Chooses the other button first, so that the same click now has something to change.
  Type(active, "s");
  active.MouseDown(click);
  EXPECT_TRUE(active.GetBoolValue());
}

TEST_F(FieldTest, AnAlphaTakesWhatItHasRoomForAndOnlyATextTakesReturns) {
  AddField("Name", 0, kName);
  AddField("Turnover", 0, kTurnover, {40, 10, 100, 200});
  AddField("Notes", 0, kNotes, {110, 10, 170, 200});
  ShowFirstFirm();
  context->host.ActivateObject(&Object(0), FocusReason::kKeyboard);
  Type(Object(0), std::string(50, 'n'));
  context->host.ActivateObject(nullptr, FocusReason::kProgram);
  // Of the 50 letters typed, the field has room for 20.
  EXPECT_EQ(Text(kFirms, kName), std::string(20, 'n'));
  // Both fields are 60 high, so here the kind of field, not its height, decides who gets the
  // Return key.
  EXPECT_TRUE(Object(1).GetKeySet().test(kReturnCharacter));
  EXPECT_FALSE(Object(2).GetKeySet().test(kReturnCharacter));
}

TEST_F(FieldTest, FieldsOfALockedRelatedRecordAreShownOnly) {
  constexpr int16_t kPersonName = 3;
  AddField("Person", kPeople, kPersonName);
  ShowFirstFirm();
  LoadRecord(0, kPeople);
  EXPECT_TRUE(Object(0).CanTakeFocus(FocusReason::kClick));
  State(kPeople).lockedByOther = true;
  EXPECT_FALSE(Object(0).CanTakeFocus(FocusReason::kClick));
  State(kPeople).lockedByOther = false;
  // A record that is read-only and held without a lock is refused just like one locked by another.
  State(kPeople).isReadOnly = State(kPeople).withoutLock = true;
  EXPECT_FALSE(Object(0).CanTakeFocus(FocusReason::kClick)) << "nobody would store it";
}

}  // namespace
}  // namespace zv
