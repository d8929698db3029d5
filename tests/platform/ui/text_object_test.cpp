/*
 * Drives the text object through its TXN calls and compares what comes back. Make fills fText, so
 * it has to run before the other helpers; Set then replaces text, and State renders the text with
 * its selection as one string. The first tests work without a window. Those of the second fixture
 * open one, post scripted input that Play pumps through the event loop, and look at pixels,
 * scrolling and the clipboard. The last test opens a window of its own.
 */
#include "platform/ui/text_object.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>
#include <vector>

#include "platform/base/memory.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_test.h"
#include "platform/ui/ui_controls.h"
#include "platform/ui/ui_display.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_host.h"
#include "platform/ui/ui_scrap.h"
#include "platform/ui/ui_test.h"
#include "platform/ui/ui_windows.h"

namespace zv {
namespace {

class TextObjectTest : public testing::Test {
 protected:
  // GoogleTest runs this after TearDown, so the object is still alive while TearDown makes its
  // checks.
  ~TextObjectTest() override { TXNDeleteObject(fText); }

  void Make(WindowRef window, const Rect& frame, uint32_t options = 0) {
    // A failing ASSERT in a helper leaves only the helper; the test itself goes on.
    ASSERT_EQ(TXNNewObject(window, &frame, options, nullptr, &fText, nullptr), 0);
  }
  OSStatus Set(std::u16string_view text, int32_t start = 0, int32_t end = kTXNEnd) {
    // The size is counted in bytes, two for each UTF-16 unit: u"text" passes 8.
    return TXNSetData(fText, text.data(), static_cast<int32_t>(text.size() * 2), start, end);
  }
  // The text with its selection in brackets, or the caret. ASCII only.
  std::string State() const {
    Handle handle;
    EXPECT_EQ(TXNGetData(fText, 0, kTXNEnd, &handle), 0);
    std::u16string unicode(static_cast<size_t>(GetHandleSize(handle)) / 2, 0);
    std::memcpy(unicode.data(), *handle, unicode.size() * 2);
    DisposeHandle(handle);
    std::string text(unicode.begin(), unicode.end());
    int32_t start, end;
    TXNGetSelection(fText, &start, &end);
    if (start == end) return text.insert(static_cast<size_t>(start), "|");
    // The closing bracket goes in first, because an insertion at start would shift end by one: 1
    // to 3 in "text" gives "tex]t", then "t[ex]t".
    return text.insert(static_cast<size_t>(end), "]").insert(static_cast<size_t>(start), "[");
  }
  int32_t Control(uint32_t control) const {
    int32_t value = -1;
    EXPECT_EQ(TXNGetTXNObjectControls(fText, control, &value), 0);
    return value;
  }
  void SetStyle(uint32_t which, const TXNTypeAttributes& attributes, int32_t start = 0,
                int32_t end = kTXNEnd) {
    EXPECT_EQ(TXNSetTypeAttributes(fText, which, attributes, start, end), 0);
  }
  Point PlaceOf(int32_t offset) const {
    Point place;
    TXNOffsetToPoint(fText, offset, &place);
    return place;
  }

  TXNObject fText = nullptr;
};

TEST_F(TextObjectTest, ReadOnlyRefusesEveryChange) {
  Make(nullptr, {0, 0, 20, 100});
  Set(u"text");
  TXNSetTXNObjectControls(fText, kTXNReadOnly, 1);
  EXPECT_EQ(Set(u"other"), kTXNRefused);
  EXPECT_EQ(TXNSetTypeAttributes(fText, kTXNFace, {.face = kFaceBold}, 0, kTXNEnd), kTXNRefused);
  EXPECT_EQ(TXNClear(fText), kTXNRefused);
  EventRecord key{.what = kKeyDown, .message = kBackspaceCharacter};
  TXNKeyDown(fText, &key);
  key.message = 'x';
  TXNKeyDown(fText, &key);
  EXPECT_EQ(State(), "text|");
  TXNSetTXNObjectControls(fText, kTXNReadOnly, 0);
  // The x that was ignored above now goes in, so the refusal came from the control and not from
  // the event.
  TXNKeyDown(fText, &key);
  EXPECT_EQ(State(), "textx|");
}

TEST_F(TextObjectTest, TellsWhichAttributesAllOfARangeHas) {
  Make(nullptr, {0, 0, 20, 100});
  Set(u"one two");
  TXNTypeAttributes wanted{.size = 18 << 16, .face = kFaceBold};
  SetStyle(kTXNFontSize | kTXNFace, wanted, 0, 3);

  uint32_t continuous;
  TXNTypeAttributes style;
  TXNGetContinuousTypeAttributes(fText, &continuous, &style, 0, 3);
  EXPECT_EQ(continuous, 31u);
  EXPECT_EQ(style.size, 18 << 16);
  EXPECT_EQ(style.face, kFaceBold);
  TXNGetContinuousTypeAttributes(fText, &continuous, &style, 0, kTXNEnd);
  // 31 above has the bits of all five attributes. Size and face differ between "one" and the rest,
  // so their bits drop out here, and mixedFace names the face bits that aren't shared.
  EXPECT_EQ(continuous, static_cast<uint32_t>(kTXNFontName | kTXNColor | kTXNEncoding));
  EXPECT_EQ(style.mixedFace, kFaceBold);

  Set(u"2", 1, 2);
  TXNGetContinuousTypeAttributes(fText, &continuous, &style, 1, 2);
  EXPECT_EQ(style.size, 18 << 16) << "new text takes the style at its start";
}

TEST_F(TextObjectTest, MonostyledTextHasOneStyleWhateverIsStyled) {
  Make(nullptr, {0, 0, 20, 100}, kTXNSingleLine | kTXNMonostyled);
  Set(u"one two");
  // Only 2 to 4 is named, yet the whole text has to turn red.
  SetStyle(kTXNColor, {.color = {0xFFFF, 0, 0}}, 2, 4);
  uint32_t continuous;
  TXNTypeAttributes style;
  TXNGetContinuousTypeAttributes(fText, &continuous, &style, 0, kTXNEnd);
  EXPECT_EQ(continuous, 31u);
  EXPECT_EQ(style.color.red, 0xFFFF);
}

TEST_F(TextObjectTest, ReportsTheFontThatWasAskedForAndKeepsItWithoutAName) {
  Make(nullptr, {0, 0, 20, 100}, kTXNMonostyled);
  // A Pascal string: the length byte 0x0C counts the 12 characters of the name.
  TXNTypeAttributes wanted{.fontName = "\x0CNo Such Font"};
  SetStyle(kTXNFontName, wanted);
  // Attributes that name no font leave the earlier request in place. It also has to outlast the
  // empty text, as the characters arrive only afterwards.
  SetStyle(kTXNFontName, {});
  Set(u"text");
  TXNTypeAttributes style;
  TXNGetContinuousTypeAttributes(fText, nullptr, &style, 0, kTXNEnd);
  EXPECT_STREQ(reinterpret_cast<char*>(style.fontName), "\x0CNo Such Font");
}

TEST_F(TextObjectTest, WrapsAtTheDestinationUnlessToldNotTo) {
  Make(nullptr, {0, 0, 100, 40});
  Set(u"one two three");
  uint32_t lines;
  TXNGetLineCount(fText, &lines);
  EXPECT_EQ(lines, 3u);
  TXNLongRect text;
  TXNGetRectBounds(fText, nullptr, nullptr, &text);
  EXPECT_LE(text.right, 40);
  TXNSetTXNObjectControls(fText, kTXNNoWrap, 1);
  TXNGetLineCount(fText, &lines);
  EXPECT_EQ(lines, 1u);
}

TEST_F(TextObjectTest, EchoIsMeasuredAndCannotBeCopied) {
  Make(nullptr, {0, 0, 20, 300});
  Set(u"iiii");
  const int plain = PlaceOf(4).h;
  // From here a bullet is measured for each character, so four narrow letters grow wider and four
  // wide ones end at the same place.
  TXNEchoMode(fText, 0x2022, true);
  const int hidden = PlaceOf(4).h;
  EXPECT_GT(hidden, plain);
  Set(u"WWWW");
  EXPECT_EQ(PlaceOf(4).h, hidden);
  TXNSelectAll(fText);
  // Cutting would put the hidden text on the clipboard. State still shows the real letters, as the
  // echo changes only what is displayed.
  EXPECT_EQ(TXNCut(fText), kTXNRefused);
  EXPECT_EQ(State(), "[WWWW]");
}

TEST_F(TextObjectTest, UndoesTypingWordByWord) {
  Make(nullptr, {0, 0, 20, 300});
  Set(u"start");
  EXPECT_FALSE(TXNCanUndo(fText)) << "a new text starts a new log";
  auto type = [this](const char* keys) {
    for (; *keys; ++keys) {
      const EventRecord key{.what = kKeyDown, .message = *keys};
      TXNKeyDown(fText, &key);
    }
  };
  // Eight keys form one step: the backspace takes the m back, and the typing goes on as the same
  // word.
  type(" agaim\bn");
  EXPECT_EQ(State(), "start again|");
  TXNSetSelection(fText, 0, 5);
  // Backspace removes the selected "start" and forward delete the space after it. The two join
  // into one step, so a single undo brings back and selects six characters.
  type("\b\x7F");
  EXPECT_EQ(State(), "|again");

  TXNUndo(fText);
  EXPECT_EQ(State(), "[start ]again");
  TXNUndo(fText);
  EXPECT_EQ(State(), "start|");
  EXPECT_FALSE(TXNCanUndo(fText));
  TXNRedo(fText);
  EXPECT_EQ(State(), "start again|");
  // Three steps, " and", " so" and " on", of which the first undo takes the last.
  type(" and so on");
  TXNUndo(fText);
  EXPECT_EQ(State(), "start again and so|");
  TXNUndo(fText);
  TXNUndo(fText);
  type("!");
  EXPECT_FALSE(TXNCanRedo(fText)) << "what was undone is gone once something else is done";
  TXNUndo(fText);
  EXPECT_EQ(State(), "start again|");
}

// Adds a visible document window whose content is 200 high and 300 wide; the frames given to Make
// are in its local coordinates. Tests post input first and then call Play to have it handled.
class TextObjectInWindow : public TextObjectTest {
 protected:
  void SetUp() override {
    UiTestStart();
    const Rect content{100, 100, 300, 400};
    ASSERT_EQ(CreateNewWindow(kDocumentWindow, 0, &content, &fWindow), 0);
    ShowWindow(fWindow);
    SetPort(GetWindowPort(fWindow));
  }
  void TearDown() override { EXPECT_EQ(UiFailure(), ""); }

  // Plays what the user does; presses in the window go to the text.
  void Play() {
    EventRecord event;
    // Ends once the input has dried up. At the start that takes four waits without an event; after
    // an event nulls goes to 0 and the loop's increment makes it 1, so three more are enough.
    for (int nulls = 0; nulls < 4; ++nulls) {
      if (!WaitNextEvent(kEveryEvent, &event, 10, nullptr)) continue;
      nulls = 0;
      // Keys aren't passed on here: they reach the focused object through event handlers while
      // WaitNextEvent runs.
      if (event.what == kMouseDown) TXNClick(fText, &event);
      if (event.what != kUpdateEvent) continue;
      // Nothing is drawn between the two, but they clear the update region. Otherwise the same
      // update would be reported again and nulls would never reach 4.
      BeginUpdate(fWindow);
      EndUpdate(fWindow);
    }
  }
  uint64_t Pixels() const { return DrawTestHash(GetWindowPort(fWindow), {0, 0, 200, 300}); }

  WindowRef fWindow = nullptr;
};

TEST_F(TextObjectInWindow, TypedTextReachesTheFocusedObjectAfterAllHandlers) {
  Make(fWindow, {10, 10, 30, 200}, kTXNSingleLine);
  // Static, so that the lambda can count without a capture and still convert to a plain function
  // pointer.
  static int seen;
  seen = 0;
  const EventTypeSpec type{kTextEvents, kTextEventUnicodeForKey};
  auto swallowX = [](EventHandlerCallRef, EventRef event, void*) -> OSStatus {
    ++seen;
    // Returning 0 ends the handling, so x never reaches the text; other input is passed on to the
    // object.
    return GetEventText(event, kParamText) == u"x" ? 0 : int32_t{kEventNotHandledErr};
  };
  InstallEventHandler(GetWindowEventTarget(fWindow), swallowX, {&type, 1}, nullptr);

  UiType("lost");
  Play();
  EXPECT_EQ(State(), "|");
  TXNFocus(fText, true);
  seen = 0;
  UiType("axbc");
  UiKey("left");
  UiKey("backspace");
  UiKey("return");
  UiType("é");
  Play();
  // Four letters, three named keys and é make 8. The text goes from "abc|" to "ab|c" after left
  // and "a|c" after backspace; return adds nothing in a single line, and é lands at the caret.
  EXPECT_EQ(seen, 8);
  EXPECT_EQ(State(), "a\xE9|c");
}

TEST_F(TextObjectInWindow, WhatAnInputMethodComposesShowsAtTheCaret) {
  Make(fWindow, {10, 10, 30, 200}, kTXNSingleLine);
  const auto screen = [] {
    std::vector<uint32_t> pixels;
    // Global coordinates: the content begins at 100, 100 and the frame 10 further in, so this area
    // covers the start of the text.
    for (int16_t v = 110; v < 130; ++v) {
      for (int16_t h = 110; h < 170; ++h) {
        const Rect pixel{v, h, static_cast<int16_t>(v + 1), static_cast<int16_t>(h + 1)};
        pixels.push_back(*reinterpret_cast<const uint32_t*>(HostScreenPixels(&pixel).baseAddr));
      }
    }
    return pixels;
  };
  const auto compose = [&] {
    const std::vector<uint32_t> before = screen();
    HostPostInput({.kind = HostInputKind::kComposing, .text = u"kyo"});
    EXPECT_NE(screen(), before);
    HostPostInput({.kind = HostInputKind::kComposed});
    EXPECT_EQ(screen(), before);
  };
  Set(u"all");
  TXNSetSelection(fText, 0, kTXNEnd);
  TXNFocus(fText, true);
  Play();
  compose();  // where there is no caret yet
  // Replaces the selected text and leaves a caret, so the second round starts from one.
  UiType("to ");
  Play();
  compose();
}

TEST_F(TextObjectInWindow, DeletesWordByWordWithTheCommandKey) {
  Make(fWindow, {10, 10, 30, 200}, kTXNSingleLine);
  TXNFocus(fText, true);
  UiType("three plain words");
  // Takes the word before the caret but keeps the space in front of it; cmd+delete below likewise
  // leaves the space after its word.
  UiKey("cmd+backspace");
  Play();
  EXPECT_EQ(State(), "three plain |");
  UiKey("home");
  UiKey("cmd+delete");
  Play();
  EXPECT_EQ(State(), "| plain ");
}

TEST_F(TextObjectInWindow, MouseSelectsCharactersAndWords) {
  Make(fWindow, {10, 10, 60, 200});
  Set(u"some plain words");
  TXNFocus(fText, true);
  auto at = [this](int32_t offset) {
    const Point place = PlaceOf(offset);
    // PlaceOf gives the top of the line; 5 points further down lies inside it.
    return Point{static_cast<int16_t>(place.v + 5), place.h};
  };
  UiClick(fWindow, at(7));
  Play();
  EXPECT_EQ(State(), "some pl|ain words");
  UiClick(fWindow, at(9), kShiftModifier);
  Play();
  EXPECT_EQ(State(), "some pl[ai]n words");
  UiClick(fWindow, at(7), 0, 2);
  Play();
  EXPECT_EQ(State(), "some [plain] words");
}

TEST_F(TextObjectInWindow, LongTextScrollsWithTheCaretAndNoFurther) {
  Make(fWindow, {10, 10, 50, 100}, kTXNSingleLine);
  Set(u"a text that is much wider than its place");
  EXPECT_EQ(PlaceOf(0).h, 10);
  TXNFocus(fText, true);
  const EventRecord end{.what = kKeyDown, .message = kEndCharacter};
  TXNKeyDown(fText, &end);
  // The text has 40 characters, so this is its end, which has scrolled to the right edge of the
  // frame.
  EXPECT_EQ(PlaceOf(40).h, 100);
  TXNScroll(fText, 50, 50);
  EXPECT_EQ(PlaceOf(40), (Point{10, 100}));

  int32_t offset;
  // One point inside the right edge hits the last character, on either side of it; one point
  // outside is reported as out of view.
  EXPECT_EQ(TXNPointToOffset(fText, {15, 99}, &offset), 0);
  EXPECT_GE(offset, 39);
  EXPECT_EQ(TXNPointToOffset(fText, {15, 101}, &offset), kTXNOutsideOfView);
  TXNScroll(fText, 0, -1000);
  EXPECT_EQ(PlaceOf(0).h, 10);
  Set(u"short");
  EXPECT_EQ(PlaceOf(0).h, 10);
}

TEST_F(TextObjectInWindow, ScrollBarFollowsAndLeadsTheText) {
  Make(fWindow, {10, 10, 110, 200}, kTXNVerticalScrollBar);
  TXNLongRect destination;
  TXNGetRectBounds(fText, nullptr, &destination, nullptr);
  EXPECT_LT(destination.right, 200) << "lines wrap before the scroll bar";
  Set(u"1\r2\r3\r4\r5\r6\r7\r8\r9\r10\r11\r12\r13\r14\r15\r16");
  ControlRef bar;
  ASSERT_EQ(FindControl({75, 190}, fWindow, &bar), kPageDownPart);

  UiClick(fWindow, {75, 190});
  Play();
  // How far the first line has moved up from the frame's top at 10. A page is more than half of
  // the frame's 100 points but less than the whole, and the bar's value counts the same points.
  const int scrolled = 10 - PlaceOf(0).v;
  EXPECT_GT(scrolled, 50);
  EXPECT_LT(scrolled, 100);
  EXPECT_EQ(GetControl32BitValue(bar), scrolled);
  TXNScroll(fText, 1000, 0);
  EXPECT_EQ(GetControl32BitValue(bar), GetControl32BitMaximum(bar));
  Set(u"short");
  EXPECT_EQ(GetControl32BitMaximum(bar), 0);
  EXPECT_EQ(PlaceOf(0).v, 10);
}

TEST_F(TextObjectInWindow, DrawsAtOnceInsideTheClip) {
  const uint64_t blank = Pixels();
  Make(fWindow, {10, 10, 60, 200});
  Set(u"text");
  // Taken without an event loop in between, so the object must have drawn by itself.
  const uint64_t shown = Pixels();
  EXPECT_NE(shown, blank);
  TXNSetTXNObjectControls(fText, kTXNVisible, 0);
  EXPECT_EQ(Pixels(), blank);
  EXPECT_EQ(Control(kTXNVisible), 0);

  // With an empty clip, showing the object may change no pixel; it takes TXNDraw under the wider
  // clip to bring the picture back.
  const Rect nowhere{};
  ClipRect(&nowhere);
  TXNSetTXNObjectControls(fText, kTXNVisible, 1);
  EXPECT_EQ(Pixels(), blank);
  const Rect everywhere{0, 0, 200, 300};
  ClipRect(&everywhere);
  TXNDraw(fText, nullptr);
  EXPECT_EQ(Pixels(), shown);
}

TEST_F(TextObjectInWindow, CaretBlinksOnlyWithTheFocus) {
  Make(fWindow, {10, 10, 60, 200});
  const uint64_t without = Pixels();
  TXNFocus(fText, true);
  const uint64_t with = Pixels();
  EXPECT_NE(with, without);
  EventRecord event;
  // A mask of 0 takes no events and only lets time pass. The extra tick carries the wait beyond
  // the first blink; the next wait, one caret time long, reaches the following one.
  WaitNextEvent(0, &event, GetCaretTime() + 1, nullptr);
  EXPECT_EQ(Pixels(), without);
  WaitNextEvent(0, &event, GetCaretTime(), nullptr);
  EXPECT_EQ(Pixels(), with);
  TXNFocus(fText, false);
  EXPECT_EQ(Pixels(), without);
}

TEST_F(TextObjectInWindow, CopiesAndPastesPlainText) {
  Make(fWindow, {10, 10, 60, 200}, kTXNSingleLine);
  Set(u"one\rtwo");
  TXNSelectAll(fText);
  EXPECT_EQ(TXNCut(fText), 0);
  EXPECT_EQ(State(), "|");
  ScrapRef scrap;
  GetCurrentScrap(&scrap);
  char text[8] = "";
  // Seven bytes for "one\rtwo"; the eighth stays zero and ends the string.
  int32_t size = 7;
  EXPECT_EQ(GetScrapFlavorData(scrap, "TEXT"_4, &size, text), 0);
  EXPECT_STREQ(text, "one\rtwo");
  Set(u"[]");
  TXNSetSelection(fText, 1, 1);
  // The return that Set and Cut kept turns into a space on pasting into a single line.
  EXPECT_EQ(TXNPaste(fText), 0);
  EXPECT_EQ(State(), "[one two|]") << "in one line";
  Set(u"");
  HostSetClipboardText(u"\n a cell\r\n");
  HostClipboardChanged();
  // The line breaks at both ends are dropped, while the leading space stays.
  EXPECT_EQ(TXNPaste(fText), 0);
  EXPECT_EQ(State(), " a cell|");
}

// Its end lies further down than a coordinate can tell.
TEST_F(TextObjectTest, KeysReachTheEndOfTextsOfThousandsOfLines) {
  UiTestStart();
  const Rect content{100, 100, 300, 400}, frame{10, 10, 110, 210};
  WindowRef window;
  ASSERT_EQ(CreateNewWindow(kDocumentWindow, 0, &content, &window), 0);
  ShowWindow(window);
  Make(window, frame);
  std::u16string lines;
  // 6000 lines of five characters make 30000. At six points or more a line, the end lies beyond
  // 32767, the largest value of a 16-bit coordinate.
  for (int i = 0; i < 6000; ++i) lines += u"line\r";
  Set(lines);
  TXNSetSelection(fText, 0, 0);
  TXNFocus(fText, true);
  for (const auto& [key, offset] :
       {std::pair(kDownArrowCharacter, 30000), {kUpArrowCharacter, 0}}) {
    const EventRecord press{.what = kKeyDown, .message = key, .modifiers = kCommandModifier};
    TXNKeyDown(fText, &press);
    int32_t start, end;
    TXNGetSelection(fText, &start, &end);
    EXPECT_EQ(start, offset);
    // The caret has to be scrolled into the frame after each jump, and its place worked out
    // relative to the scrolling before it is narrowed to 16 bits.
    const Point caret = PlaceOf(offset);
    EXPECT_TRUE(PtInRect(caret, &frame)) << caret.v;
  }
}

}  // namespace
}  // namespace zv
