// Texts that other programs drop on the fields of a record.
#include <fstream>

#include "forms/model/runtime/picture_value.h"
#include "lang/interp/process/variable_table.h"
#include "platform/draw/image_codecs.h"
#include "platform/ui/ui_host.h"
#include "platform/ui/ui_test.h"
#include "tests/forms/runtime/entry/entry_fixture.h"
#include "tests/support/test_places.h"
#include "toolbox/views/drag/data_drag.h"

namespace zv {
namespace {

constexpr char kForm[] = R"(
field Name at 10,10 200x20
entry vNote at 10,70 200x20 on=+14
entry vPhoto at 10,100 90x60 type=picture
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
  // The point lies near the right end of the field, behind its text, so what is dropped is added
  // at the end. The host wants global coordinates, and LocalToGlobal converts from the current
  // port, which is why the port is set to the window first.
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
  // The field holds 20 characters: 8 are there already, so 12 of the 200,000 get in and the rest
  // is cut off.
  Drop("Name", std::u16string(200'000, u'x'));
  EXPECT_EQ(EditedText(), "Rio & Co" + std::string(12, 'x'));
}

TEST_F(TextDropTest, NothingIsDroppedWhenAMethodEndsTheEntry) {
  // Dropping on "Name" takes the focus from vNote, whose method runs on the way and cancels the
  // entry. The drop must notice this before it changes the field.
  gInMethod = [this](PView, int32_t) { entry->CancelEntry(); };
  ClickOn("vNote");
  Drop("Name", u" & Co");
  EXPECT_TRUE(entry->entryDone);
  EXPECT_EQ(FieldText(kFirms, kName), "Rio");
}

TEST_F(TextDropTest, APictureTakesImageFiles) {
  const std::string image = TestHomeFolder() + "/dot.png", text = TestHomeFolder() + "/dot.txt";
  // The stream is a temporary that closes at the end of the statement, so the file is complete
  // before it is dropped.
  std::ofstream(image, std::ios::binary) << WritePng({2, 2, {kOpaque, kOpaque, kOpaque, kOpaque}});
  std::ofstream(text) << "no picture";
  const auto drop = [this](PView name, const std::string& path) {
    HostPostInput({.kind = HostInputKind::kDroppedFiles, .where = MiddleOf(name), .files = {path}});
    Feed(*entry);
    RecordEntrySendMessage(*entry, kFormIdle);
  };
  // Counts the bytes of the picture; a value of another type counts as 0.
  const auto size = [this] {
    TypedValue value;
    Object("vPhoto").GetValue(value);
    return value.type == kZvPicture ? value.bytes.size : 0;
  };
  Close();
  // The variable gets an empty picture while no form is open, so the entry that opens next finds a
  // value of the right type and `empty` is a size to compare with.
  SetVariableByName(kProcessScope, "vPhoto", PictureValueOf(nullptr));
  Open(0);
  const int32_t empty = size();
  // The answer is laid ready beforehand, as an alert would otherwise wait for one in the middle of
  // the drop.
  UiAnswer("alert", "1");
  drop("vPhoto", text);
  EXPECT_EQ(size(), empty);
  drop("vPhoto", image);
  const int32_t dropped = size();
  EXPECT_GT(dropped, empty + 20);
  // A drop is a single step for undo: one Undo brings the empty picture back, and one Redo the
  // whole image.
  entry->undo.Undo();
  EXPECT_EQ(size(), empty);
  entry->undo.Redo();
  EXPECT_EQ(size(), dropped);
}

}  // namespace
}  // namespace zv
