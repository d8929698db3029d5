// Texts that other programs drop on the fields of a record.
#include "platform/ui/ui_host.h"
#include "platform/ui/ui_test.h"
#include "tests/forms/runtime/entry/entry_fixture.h"
#include "toolbox/views/drag/data_drag.h"

namespace zv {
namespace {

constexpr char kForm[] = R"(
field Name at 10,10 200x20
entry vNote at 10,70 200x20 on=+14
method vNote <<
Alert("note")
>>
)";

class TextDropTest : public RecordEntryTest {
 protected:
  void SetUp() override {
    InstallDataDrags();
    ServeFirms(kForm);
    Open(0);
  }
  void Drop(PView name, std::u16string text) {
    const Rect area = Object(name).GetWindowRect();
    Point end{static_cast<int16_t>(area.top + 9), static_cast<int16_t>(area.right - 9)};
    {
      const StPort port(GetWindowPort(window));
      LocalToGlobal(&end);
    }
    HostPostInput({.kind = HostInputKind::kDroppedText, .where = end, .text = std::move(text)});
    Feed(*entry);
    RecordEntrySendMessage(*entry, kFormIdle);
  }
};

TEST_F(TextDropTest, AFieldTakesAsMuchAsFits) {
  ClickOn("vNote");
  Drop("Name", u" & Co");
  EXPECT_EQ(Focus(), "Name");
  EXPECT_EQ(EditedText(), "Rio & Co");
  Drop("Name", std::u16string(200'000, u'x'));
  EXPECT_EQ(EditedText(), "Rio & Co" + std::string(12, 'x'));
}

TEST_F(TextDropTest, NothingIsDroppedWhenAMethodEndsTheEntry) {
  gInMethod = [this](PView, int32_t) { entry->CancelEntry(); };
  ClickOn("vNote");
  Drop("Name", u" & Co");
  EXPECT_TRUE(entry->entryDone);
  EXPECT_EQ(FieldText(kFirms, kName), "Rio");
}

}  // namespace
}  // namespace zv
