/*
 * Drags objects of a record's form onto each other with a played mouse, and checks which methods
 * ran, what they could learn about the drop and which values moved. The lines of the form decide
 * who may be dragged and who takes a drop. While a drag is over an object its method is called
 * with 21, and with 16 when something is dropped there. Objects with an automatic drop take the
 * value as well.
 */
#include "forms/runtime/entry/object_drag.h"

#include "forms/grid/install_grids.h"
#include "lang/values/array_value.h"
#include "platform/ui/ui_test.h"
#include "tests/forms/runtime/entry/entry_fixture.h"

namespace zv {
namespace {

constexpr char kForm[] = R"(
field Name at 10,10 200x20 drag autodrag
entry vTaker at 10,40 200x20 drop autodrop on=+16,+21
entry vAsker at 10,70 200x20 drop on=+16,+21
entry vDeaf at 10,100 200x20
field Paid at 220,10 100x20 autodrag
field Checked at 220,40 100x20 autodrop
entry vFrom at 220,70 100x20 drag autodrag
entry vTo at 220,100 100x20 autodrop filter="&9##/##/##"
listbox vRows at 10,130 200x80 drag drop noheaders rowheight=20 on=+16,+21
  column aCodes "" width=40 type=real
  column aTexts "" width=100
method vRows <<
Alert("rows")
>>
method vTaker <<
Alert("taker")
>>
method vAsker <<
Alert("asker")
>>
)";

class ObjectDragTest : public RecordEntryTest {
 protected:
  void SetUp() override {
    InstallDataDrags();
    InstallGrids();
    ServeFirms(kForm);
    Open(0);
    // Opening the form may have run methods, which don't belong to the drags.
    gLog.clear();
  }
};

TEST_F(ObjectDragTest, AnObjectTakesTheValueOfAnother) {
  // The hook captures nothing, so it has to leave its result in a static variable.
  static std::string source;
  gInMethod = [](PView, int32_t) {
    // The drop can be asked for only while the method runs; the next test finds none after its
    // drags.
    const ObjectDrop* drop = CurrentObjectDrop();
    source = drop && drop->source ? std::string(drop->source->GetRecord().name.View()) : "none";
  };
  Drag("Name", "vTaker");
  EXPECT_EQ(gLog, "taker21 taker16");
  EXPECT_EQ(source, "Name");
  EXPECT_EQ(Focus(), "vTaker");
  EXPECT_EQ(EditedText(), "Rio");
}

TEST_F(ObjectDragTest, OnlyObjectsThatAllowItAreDraggedOrTakeOthers) {
  Drag("Name", "vAsker");
  // On its way down the mouse crosses vTaker, whose method may be called, too. Only the end of the
  // log is certain.
  EXPECT_TRUE(gLog.ends_with("asker21 asker16")) << "its method does what it wants";
  gLog.clear();
  // vTaker takes drops but can't be dragged itself, so not even the method of the target runs.
  Drag("vTaker", "vAsker");
  EXPECT_EQ(gLog, "");
  Drag("Name", "vDeaf");
  EXPECT_EQ(gLog.find("16"), gLog.npos) << "the others were only passed";
  EXPECT_EQ(CurrentObjectDrop(), nullptr);
}

// Neither takes the focus.
TEST_F(ObjectDragTest, ValuesStayOutOfWhatTheUserMayNotChange) {
  constexpr int16_t kPaid = 5, kChecked = 6;
  const auto set = [](int16_t field, bool value) {
    TypedValue boolean{kZvBoolean};
    boolean.boolean = value;
    SetRecordFieldValue(GetTable(kFirms), *State(kFirms).buffer, field, boolean);
  };
  const auto isChecked = [] {
    TypedValue value;
    GetRecordFieldValue(GetTable(kFirms), State(kFirms).buffer.get(), kChecked, value);
    return value.boolean != 0;
  };
  set(kPaid, true);
  Object("Checked").SetEnterable(false);
  Drag("Paid", "Checked");
  EXPECT_FALSE(isChecked());
  Object("Checked").SetEnterable(true);
  // The record now counts as locked by somebody else, which must stop the drop even though the
  // field itself is enterable.
  State(kFirms).lockedByOther = State(kFirms).withoutLock = true;
  Drag("Paid", "Checked");
  EXPECT_FALSE(isChecked());
  State(kFirms).lockedByOther = State(kFirms).withoutLock = false;
  // With both obstacles gone the same drag works, so it was they that stopped the earlier ones.
  Drag("Paid", "Checked");
  EXPECT_TRUE(isChecked());
}

TEST_F(ObjectDragTest, ADateComesWithItsCentury) {
  const auto set = [](PView name, int16_t year) {
    OwnedValue day;
    day.type = kZvDate;
    day.date = {5, 3, year};
    Set(name, std::move(day));
  };
  set("vFrom", 1905);
  set("vTo", 2020);
  entry->window.DrawNow();
  // The target shows two digits of the year and held a date in 2020. Were only the text carried
  // over, 05 could become 2005.
  Drag("vFrom", "vTo");
  // Moving the focus commits what was dropped, and only then does the variable have it.
  EXPECT_TRUE(entry->ActivateObject(&Object("vDeaf"), FocusReason::kKeyboard));
  EXPECT_EQ(Variable("vTo").date, (DateRecord{5, 3, 1905}));
}

TEST_F(ObjectDragTest, RowsOfListBoxesAreDraggedAndTakeOthers) {
  static ObjectDrop last;
  gInMethod = [](PView, int32_t) {
    if (CurrentObjectDrop()) last = *CurrentObjectDrop();
  };
  for (PView column : {"aCodes", "aTexts"}) {
    OwnedValue array;
    InitRealArrayValue(array);
    // Without elements the list would have no row to drag or to drop on.
    ResizeArrayValue(array, 3);
    Set(column, std::move(array));
  }
  entry->window.DrawNow();
  Drag("vRows", "vAsker");
  EXPECT_EQ(last.sourceElement, 1);
  Drag("Name", "vRows");
  EXPECT_TRUE(gLog.ends_with("rows21 rows16")) << gLog;
  // The mouse is let go 60 to the right and 9 below the corner of the list. With rows of 20 and no
  // headers that is row 1, and past the first column's width of 40 it is column 2.
  EXPECT_EQ(last.targetElement, 1);
  EXPECT_EQ(last.targetColumn, 2);
  // The static copy still points to an object of the form that is about to close.
  last = {};
}

}  // namespace
}  // namespace zv
