/*
 * Drags selected text within and between the fields of one window and checks what both ends hold
 * afterwards. Drag queues the mouse events, takes out the press and hands it to the source editor,
 * whose Click carries the drag through. The window names the editor under the pointer as the drop
 * target, and the field, as that editor's drop owner, passes the text on to TakeDrop. A drop
 * inside the same text moves it, while one into another field copies it.
 */
#include "toolbox/controls/text/text_drag.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <deque>
#include <random>
#include <string>
#include <utility>
#include <vector>

#include "tests/toolbox/views/frames/window_fixture.h"
#include "toolbox/controls/text/filtered_text_edit.h"
#include "toolbox/core/processes.h"

namespace zv {
namespace {

struct TextWindow final : VWindow {
  TextWindow() : VWindow(nullptr, ToolboxWindow::kDocument) {}
  DropTarget* FindDropTarget(const DataDrag& drag, Point local) override {
    // Where no text editor lies at the point the cast gives null, and there is no target.
    auto* editor = dynamic_cast<VFrameTextEdit*>(FindTarget({local.h, local.v}, false));
    return editor ? editor->GetDropTarget(drag) : nullptr;
  }
};

class TextDragTest : public ServedWindowTest {
 protected:
  // Takes drops at once, as a form does a little later.
  struct Field final : TextDropOwner {
    VFilteredTextEdit* editor = nullptr;
    bool takes = true;
    bool TakesDroppedText() override { return takes; }
    void TextDropped(const TextDrop& drop) override { editor->TakeDrop(drop); }
  };

  void SetUp() override {
    ServedWindowTest::SetUp();
    window = std::make_unique<TextWindow>();
    window->SetPosition(100, 100, Redraw::kLater);
    window->SetSize(300, 200, Redraw::kLater);
    window->SetVisible(true);
    // The static's initializer runs once in the process, so the drags aren't installed again for
    // later tests.
    static const bool installed = (InstallDataDrags(), true);
    EXPECT_TRUE(installed);
  }

  // Fields share their left edge and are 20 high, so v has to differ by at least that much where
  // the pointer must tell them apart. Further option bits come in through more.
  Field& Add(int32_t v, const char* text, uint32_t more = 0) {
    Field& field = fields.emplace_back();
    const VRect place(10, v, 250, 20);
    field.editor = new VFilteredTextEdit(
        window.get(),
        kTextEnterable | kTextDragAndDrop | kTextVisible | kTextHorizontalAutoScroll | more,
        &place);
    VText value;
    value.FromCString(text);
    field.editor->SetText(value);
    field.editor->SetDropOwner(field);
    return field;
  }
  static std::string TextOf(const Field& field) {
    VText text;
    field.editor->GetText(text);
    return std::string(ByteView(text).operator std::string_view());
  }
  Point Global(const Field& field, int32_t offset) const {
    // PointAtOffset counts from the editor's own origin, and the screen origin is added to it. The
    // extra pixel puts the point just right of the gap between two characters, and 8 down is well
    // inside the height of 20.
    const VPoint place = field.editor->PointAtOffset(offset);
    int32_t h, v;
    field.editor->GetScreenOrigin(h, v);
    return {static_cast<int16_t>(v + 8), static_cast<int16_t>(h + place.GetX() + 1)};
  }
  static EventRecord NextPress() {
    EventRecord event{};
    // Other events are dropped on the way to the press. After 20 tries the loop gives up, so a
    // missing press fails the check instead of hanging the test.
    for (int i = 0; i < 20 && event.what != kMouseDown; ++i)
      WaitNextEvent(kEveryEvent, &event, 10, nullptr);
    EXPECT_EQ(event.what, kMouseDown);
    return event;
  }
  // From the middle of the selection to an offset.
  void Drag(Field& from, int32_t start, int32_t end, Field& to, int32_t offset,
            uint16_t modifiers = 0) {
    from.editor->SetFocusState(true);
    from.editor->SetSelection(start, end);
    const Point press = Global(from, start);
    // With the pixel from Global the press lies three to the right of the start, just inside the
    // selection. The events must be queued before NextPress looks for the first of them.
    UiDrag({press.v, static_cast<int16_t>(press.h + 2)}, Global(to, offset), modifiers);
    from.editor->Click(VClic(NextPress(), window->GetWindowRef()));
    EXPECT_EQ(UiFinish(), "");
    // Events left over would otherwise be taken for part of the next drag.
    FlushEvents(kEveryEvent, 0);
  }

  // The tests keep references to fields, and the editors were given them as owners. A deque leaves
  // its elements in place when one is added at the end, which a vector wouldn't.
  std::deque<Field> fields;
};

TEST_F(TextDragTest, MovesInsideOneTextAndCopiesIntoOthers) {
  Field& notes = Add(10, "Harbor is new.");
  Field& name = Add(50, "Firm 002");
  Drag(notes, 0, 6, notes, 14);
  EXPECT_EQ(TextOf(notes), " is new.Harbor");
  EXPECT_TRUE(notes.editor->IsModified());
  // After the move the word stands at 8 to 14. It goes into another field this time, so the source
  // keeps it.
  Drag(notes, 8, 14, name, 8);
  EXPECT_EQ(TextOf(name), "Firm 002Harbor");
  EXPECT_EQ(TextOf(notes), " is new.Harbor");
  int32_t start, end;
  name.editor->GetSelection(start, end);
  // The dropped text is left selected.
  EXPECT_EQ(start, 8);
  EXPECT_EQ(end, 14);
  name.editor->Undo();
  EXPECT_EQ(TextOf(name), "Firm 002");
  // Removing and inserting were one step, so a single Undo reverses the whole move.
  notes.editor->Undo();
  EXPECT_EQ(TextOf(notes), "Harbor is new.");
  // With the option key it is copied.
  Drag(notes, 0, 6, notes, 14, kOptionModifier);
  EXPECT_EQ(TextOf(notes), "Harbor is new.Harbor");
}

TEST_F(TextDragTest, DropsNothingWhereNothingMayBeTyped) {
  Field& from = Add(10, "one two");
  Field& locked = Add(40, "locked");
  locked.editor->SetOption(kTextReadOnly, true);
  Field& secret = Add(70, "secret", kTextPassword);
  Field& short_ = Add(100, "12345678");
  short_.editor->SetMaxLength(10);
  Field& refuses = Add(130, "refuses");
  refuses.takes = false;
  Drag(from, 0, 3, locked, 2);
  Drag(from, 0, 3, secret, 2);
  Drag(from, 0, 3, refuses, 2);
  // The offset lies within the selection being dragged, so the text stays as it is.
  Drag(from, 0, 3, from, 2);
  // Nothing can be dragged out of a password field either.
  Drag(secret, 0, 3, from, 7);
  EXPECT_EQ(TextOf(locked) + TextOf(secret) + TextOf(refuses) + TextOf(from),
            "lockedsecretrefusesone two");
  Drag(from, 0, 3, short_, 0);
  // Eight of ten characters are taken, so only the first two of "one" go in.
  EXPECT_EQ(TextOf(short_), "on12345678");
  EXPECT_EQ(DataDrag::Running(), nullptr);
}

TEST_F(TextDragTest, ADroppedTextGoesInAsAPastedOne) {
  // A return between words becomes a space and one at the end is dropped. A letter with a
  // combining accent becomes the single Mac character, and a control character is left out.
  const std::pair<std::u16string, std::string> cases[] = {{u"one\rtwo", "one two"},
                                                          {u"one\r", "one"},
                                                          {u"Mu\u0308ller", "M\x9Fller"},
                                                          {u"a\u0001b", "ab"}};
  for (const auto& [dropped, expected] : cases) {
    Field& field = Add(10, "");
    // Called directly, so it doesn't matter that these fields lie on top of each other.
    field.editor->TakeDrop({.text = VText(std::u16string_view(dropped))});
    EXPECT_EQ(TextOf(field), expected);
  }
}

TEST_F(TextDragTest, ATemplateGivesWayToWhatItCantHold) {
  Field& phone = Add(10, "");
  phone.editor->SetFilterFormat("&9###-####");
  const auto show = [&](const char* text) {
    VText value;
    value.FromCString(text);
    phone.editor->ShowStoredText(value);
    return TextOf(phone);
  };
  // Seven digits fill the template, and the dash is put in between. Places without a digit show an
  // underscore, and ten digits don't fit, so they are shown without the template.
  EXPECT_EQ(show("5550114"), "555-0114");
  EXPECT_EQ(show("777"), "777-____") << "nothing of the one before";
  EXPECT_EQ(show("2025550114"), "2025550114");
}

TEST_F(TextDragTest, APressOnTheSelectionStillPlacesTheCaret) {
  Field& text = Add(10, "one two");
  text.editor->SetFocusState(true);
  text.editor->SelectAll();
  // Press and release come at the same point, so no drag begins and the selection shrinks to a
  // caret there.
  UiClick(Global(text, 4));
  text.editor->Click(VClic(NextPress(), window->GetWindowRef()));
  int32_t start, end;
  text.editor->GetSelection(start, end);
  EXPECT_EQ(start, 4);
  EXPECT_EQ(end, 4);
}

TEST_F(TextDragTest, EndsWithItsProcessAndTheNextOneWorks) {
  Field& notes = Add(10, "Harbor is new.");
  // Static, so that the lambda can count without a capture. It is set to zero apart from that,
  // because it outlives a run of the test.
  static int turns;
  turns = 0;
  // Answers false six times and true from the seventh call on, which falls in the middle of the
  // drag.
  const auto before = std::exchange(gProcesses.MustStop, [] { return ++turns > 6; });
  Drag(notes, 0, 6, notes, 14);
  // Put back before the second drag, which has to run to its end.
  gProcesses.MustStop = before;
  EXPECT_EQ(TextOf(notes), "Harbor is new.");
  EXPECT_EQ(DataDrag::Running(), nullptr);
  Drag(notes, 0, 6, notes, 14);
  EXPECT_EQ(TextOf(notes), " is new.Harbor");
}

// No character is lost or doubled, and undoing brings all back.
TEST_F(TextDragTest, RandomDragsKeepEveryCharacter) {
  std::vector<std::string> before{"abcdefgh", "123456", "XYZ"};
  for (int i = 0; i < 3; ++i) Add(10 + 30 * i, before[i].c_str());
  std::mt19937 random(7);
  const auto below = [&](int32_t limit) { return static_cast<int32_t>(random() % limit); };
  for (int round = 0; round < 25; ++round) {
    Field &from = fields[below(3)], &to = fields[below(3)];
    const std::string source = TextOf(from), target = TextOf(to);
    // An empty text has nothing to select, and below(0) would divide by zero.
    if (source.empty()) continue;
    const int32_t start = below(static_cast<int32_t>(source.size()));
    // At least one character is selected, and the end is at most the size.
    const int32_t end = start + 1 + below(static_cast<int32_t>(source.size()) - start);
    const int32_t offset = below(static_cast<int32_t>(target.size()) + 1);
    Drag(from, start, end, to, offset);
    std::string expected = target;
    if (&from != &to) {
      // A different field receives a copy at the offset.
      expected.insert(offset, source, start, end - start);
    } else if (offset < start || offset > end) {
      const std::string moved = source.substr(start, end - start);
      expected.erase(start, end - start);
      // The offset counts in the text before the removal. With 2 to 4 of "abcdefgh" dropped at 6,
      // "abefgh" is left and "cd" goes in at 6 - 2 = 4, which gives "abefcdgh". A drop from start
      // to end inclusive changes nothing.
      expected.insert(offset > end ? offset - (end - start) : offset, moved);
    }
    ASSERT_EQ(TextOf(to), expected) << round;
    ASSERT_EQ(TextOf(from), &from == &to ? expected : source) << round;
    // Without a change, Undo would take back a step of an earlier round. Even rounds keep their
    // result, so the texts go on changing.
    if (expected != target && round % 2) {
      to.editor->Undo();
      ASSERT_EQ(TextOf(to), target) << round;
    }
  }
}

}  // namespace
}  // namespace zv
