#include "forms/runtime/entry/object_drag.h"

#include "platform/ui/ui_test.h"
#include "tests/forms/runtime/entry/entry_fixture.h"

namespace zv {
namespace {

constexpr char kForm[] = R"(
field Name at 10,10 200x20 drag autodrag
entry vTaker at 10,40 200x20 drop autodrop on=+16,+21
entry vAsker at 10,70 200x20 drop on=+16,+21
entry vDeaf at 10,100 200x20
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
    ServeFirms(kForm);
    Open(0);
    gLog.clear();
  }
  Point MiddleOf(PView name) {
    const Rect area = Object(name).GetWindowRect();
    Point middle{static_cast<int16_t>(area.top + 9), static_cast<int16_t>(area.left + 60)};
    const StPort port(GetWindowPort(window));
    LocalToGlobal(&middle);
    return middle;
  }
  void Drag(PView from, PView to) {
    constexpr uint16_t kOptionKey = 0x800;
    UiDrag(MiddleOf(from), MiddleOf(to), kOptionKey);
    Feed(*entry);
    RecordEntrySendMessage(*entry, kFormIdle);
  }
};

TEST_F(ObjectDragTest, AnObjectTakesTheValueOfAnother) {
  static std::string source;
  gInMethod = [](PView, int32_t) {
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
  EXPECT_TRUE(gLog.ends_with("asker21 asker16")) << "its method does what it wants";
  gLog.clear();
  Drag("vTaker", "vAsker");
  EXPECT_EQ(gLog, "");
  Drag("Name", "vDeaf");
  EXPECT_EQ(gLog.find("16"), gLog.npos) << "the others were only passed";
  EXPECT_EQ(CurrentObjectDrop(), nullptr);
}

}  // namespace
}  // namespace zv
