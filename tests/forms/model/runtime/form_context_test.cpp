/*
 * Builds small forms in memory and checks the runtime context that loads them: pages, scrolling,
 * window size, events, keys and drawing. A test adds records and method code first, then calls
 * Load(), and from there on reaches the loaded objects through context and Object(). Methods
 * written in the form language append to the variable log, so its text shows which of them ran and
 * in what order. Rectangles read top, left, bottom, right, and points vertical before horizontal.
 */
#include "forms/model/runtime/form_context.h"

#include "platform/draw/draw_test.h"
#include "tests/forms/model/runtime/test_context.h"

namespace zv {
namespace {

using Drawing = VFormContext::ScrollDrawing;

TEST_F(FormTest, ShowsThePagesOfItsForm) {
  // Page 0 holds what shows on every page. A page's chain begins with these shared objects, which
  // is why "second" is found at position 1 below.
  AddVariable("shared", {}, kEntryDisplay, 0);
  AddVariable("first");
  AddVariable("second", {}, kEntryDisplay, 2);
  ASSERT_TRUE(Load());
  EXPECT_EQ(context->GetCurrentPage(), 1);
  context->SetCurrentPage(2);
  // There is no page 3, so the context stays on page 2.
  context->SetCurrentPage(3);
  const FormChain page = context->CurrentChain();
  ASSERT_EQ(page.Count(), 2);
  EXPECT_EQ(ObjectOf(page.At(1)), &Object("second"));
  int32_t count = 0;
  // Visits the objects of all pages, not just the two that show now: shared, first and second make
  // 3. The callback would answer true at a fifth object, which never comes.
  context->ForEachObject([&](VFormObject&) { return ++count == 5; });
  EXPECT_EQ(count, 3);

  // The shared part and page 1 both exist here, so it is the lack of objects, not of pages, that
  // makes loading fail.
  form->parts.resize(2);
  EXPECT_FALSE(Load()) << "an empty form";
}

TEST_F(FormTest, ScrollsWithinItsContent) {
  AddVariable("wide", {0, 0, 30, 600});
  AddVariable("low", {900, 10, 980, 50});
  // A negative size is a margin beyond the furthest object. The content is 600 + 20 = 620 wide and
  // 980 + 20 = 1000 high; less a view of 400 by 300, that leaves 220 and 700 to scroll.
  form->size.horizontal = form->size.vertical = -20;
  ASSERT_TRUE(Load());
  context->SetVisibleWidth(400);
  context->SetVisibleHeight(300);
  context->UpdateScrollBars(true);
  EXPECT_EQ(context->GetMaxScrollH(), 220);
  EXPECT_EQ(context->GetMaxScrollV(), 700);
  context->ScrollToV(-5, false, Drawing::kLater);
  EXPECT_EQ(context->GetScrollV(), 0);
  context->ScrollToV(5000, false, Drawing::kLater);
  EXPECT_EQ(context->GetScrollV(), 700);
  // A place in the window is the place in the form less the scroll position: 900 - 700 = 200 for
  // the top edge.
  EXPECT_EQ(Object("low").GetWindowRect(), (Rect{200, 10, 280, 50}));

  // What is brought into view gets a margin, unless there is no room for one.
  context->ScrollToV(100, false, Drawing::kLater);
  // The view begins at 100 and the rectangle at 95, so it scrolls back to 95 - 10 = 85, with a
  // margin of 10.
  context->ScrollRectIntoView({95, 10, 115, 50});
  EXPECT_EQ(context->GetScrollV(), 85);
  context->ScrollRectIntoView({0, 0, 900, 50});
  EXPECT_EQ(context->GetScrollV(), 85) << "it covers all of the view";
  // At 600 wide it can't fit into the 400 of the view, so its left edge decides and nothing moves.
  context->ScrollRectIntoView({90, 0, 110, 600});
  EXPECT_EQ(context->GetScrollH(), 0) << "its left edge stays";
  // The right edge with its margin has to fit: 500 + 10 - 400 = 110.
  context->ScrollRectIntoView({90, 450, 110, 500});
  EXPECT_EQ(context->GetScrollH(), 110);
}

TEST_F(FormTest, HasScrollBarsBesideWhatShows) {
  AddVariable("low", {900, 10, 980, 50});
  ASSERT_TRUE(Load());
  context->SetVisibleWidth(380);
  context->SetVisibleHeight(280);
  auto scroller = MakeCounted<VFormScroller>(*context, true, false, true);
  context->AddScroller(scroller);
  context->UpdateScrollBars(true);
  scroller->ScrollByCommand(kScrollToEnd);
  EXPECT_EQ(context->GetScrollV(), context->GetMaxScrollV());
  // A page is the full visible height, 280.
  scroller->ScrollByCommand(kScrollPageUp);
  EXPECT_EQ(context->GetScrollV(), context->GetMaxScrollV() - 280);
  // A positive wheel message scrolls towards the beginning. Here 2 moves by 60, so 280 + 60 = 340
  // above the end.
  scroller->ScrollByWheel({.what = 39, .message = 2});
  EXPECT_EQ(context->GetScrollV(), context->GetMaxScrollV() - 340);
  scroller->ScrollByCommand(kScrollRight);
  EXPECT_EQ(context->GetScrollH(), 0) << "no such bar";
  bool vertical = false;
  // The view ends at 380, so 385 lies just right of it, in the vertical bar. HitTest takes global
  // coordinates, hence the conversion.
  Point inBar{100, 385};
  LocalToGlobal(&inBar);
  EXPECT_TRUE(scroller->HitTest(inBar, &vertical));
  EXPECT_TRUE(vertical);
}

TEST_F(FormTest, SizesItsWindowByItsObjects) {
  AddVariable("object", {10, 10, 110, 210});
  AddVariable("corner", {40, 40, 50, 60});
  const auto sizeWith = [&](const FormSizeRule& rule) {
    form->size = rule;
    const auto size = ComputeFormWindowSize(*form, FormRootGetPart(form.get(), 1));
    return std::pair(size.width, size.height);
  };
  // A negative width is measured from the objects, 210 + 20 = 230, while a positive height without
  // a size object is taken as it is.
  EXPECT_EQ(sizeWith({.horizontal = -20, .vertical = 300}), std::pair(230, 300));
  // With a size object both values are distances from its edges, whatever their sign: 60 + 20 = 80
  // and 50 + 5 = 55. Its name is matched without regard to case.
  EXPECT_EQ(sizeWith({.horizontal = -20, .vertical = 5, .sizeObject = "CORNER"}),
            std::pair(80, 55));
  // When the named object isn't there, all objects count again, but the window ends 25 beyond
  // them: 210 + 25 and 110 + 25.
  EXPECT_EQ(sizeWith({.horizontal = -20, .vertical = -20, .sizeObject = "gone"}),
            std::pair(235, 135));
  // The measured width of 230 is raised to the minimum of 400. The height is fixed, so it stays at
  // 110 + 20 = 130 in spite of the maximum of 50.
  EXPECT_EQ(sizeWith({.isResizable = true,
                      .horizontal = -20,
                      .vertical = -20,
                      .hasFixedHeight = true,
                      .minimumWidth = 400,
                      .maximumWidth = 500,
                      .maximumHeight = 50}),
            std::pair(400, 130));
}

TEST_F(FormTest, RunsTheMethodsThatAskForAnEvent) {
  WriteCode(2000, "log:=log+\"object \"\n$0:=7");
  WriteCode(2001, "log:=log+\"form \"");
  AddVariable("asks").objectMethod = 2000;
  AddVariable("other").objectMethod = 2000;
  // Asks for every event but has no method, so it must add nothing to the log.
  AddVariable("without").eventMask = ~uint64_t{0};
  auto& asks = static_cast<ActiveObjectRecord&>(*form->parts[1][0]);
  asks.eventMask = 1u << kEventClick | 1u << kEventLoad;
  form->eventMask = 1u << kEventClick;
  // The methods append to log, so it has to be a text before the first of them runs. Load() itself
  // sends no event: "asks" wants kEventLoad too, yet it appears once below.
  Set("log", OwnedValue::CopyOf({.type = kZvText}));
  ASSERT_TRUE(Load(2001));

  EXPECT_TRUE(context->DispatchFormEvent(kEventDoubleClick)) << "as a click";
  EXPECT_EQ(Text("log"), "object form ");
  EXPECT_FALSE(context->DispatchFormEvent(kEventResize));
  Set("log", OwnedValue::CopyOf({.type = kZvText}));
  // This event ignores the masks: "other", which didn't answer the click, runs as well. Objects
  // come before the form.
  EXPECT_TRUE(context->DispatchFormEvent(kEventAlways));
  EXPECT_EQ(Text("log"), "object object form ");

  EXPECT_EQ(Object("asks").RunObjectMethod(kEventClick), 7);
  EXPECT_EQ(Object("asks").RunObjectMethod(kEventLoad), 0) << "nobody asks for its answer";
  EXPECT_EQ(Object("other").RunObjectMethod(kEventClick), 0);
  EXPECT_EQ(Object("without").RunObjectMethod(kEventClick), 0);
}

TEST_F(FormTest, TellsThatTheMethodOfAnObjectCantBeRead) {
  // Stores bytes that are no method code under the number that the object names.
  AddToStructure("CCZv"_4, 2000, "damaged");
  auto& asks = AddVariable("asks");
  asks.objectMethod = 2000;
  asks.eventMask = 1u << kEventClick;
  ASSERT_TRUE(Load());
  EXPECT_EQ(Object("asks").RunObjectMethod(kEventClick), 0);
  // The error of the loader is passed on unchanged, while the caller just sees the answer 0.
  EXPECT_EQ(PendingRuntimeError(), LoadMethodCode(2000).error);
  EXPECT_NE(PendingRuntimeError(), 0);

  WriteCode(2000, "$0:=7");
  // The pending error stays until it is cleared. The failure itself isn't remembered: the next run
  // reads the code again.
  PendingRuntimeError() = 0;
  EXPECT_EQ(Object("asks").RunObjectMethod(kEventClick), 7) << "once it can be";
}

// An object whose method does what a test wants.
struct Acting : VFormObject {
  using VFormObject::VFormObject;
  // Counts before it acts, so the count is right even if the action stops the event or reloads the
  // form.
  int32_t RunObjectMethod(int32_t) override {
    ++gRuns;
    gAct();
    return 0;
  }
  // Shared by all objects of the type and kept between loads, so a test sets it to 0 before it
  // counts anew.
  static inline int gRuns = 0;
  static inline std::function<void()> gAct = [] {};
};

TEST_F(FormTest, KeepsItsObjectsUntilTheEventIsOver) {
  // Has to be registered before Load(), which makes the objects through it.
  RegisterDisplayType(kButtonDisplay, [](VFormContext& c, FormObjectRecord& r, int32_t part) {
    return std::unique_ptr<VFormObject>(std::make_unique<Acting>(c, r, part));
  });
  AddVariable("first", {}, kButtonDisplay);
  AddVariable("second", {}, kButtonDisplay);
  ASSERT_TRUE(Load());
  const ObjectGuard first(&Object("first"));
  // Reloading in the middle of an event must not destroy the object whose method is running. Both
  // old objects still get the event, and the guard turns false only after it is over.
  Acting::gAct = [&] {
    EXPECT_TRUE(context->ReloadForm());
    EXPECT_TRUE(first);
  };
  context->DispatchFormEvent(kEventAlways);
  EXPECT_EQ(Acting::gRuns, 2);
  EXPECT_FALSE(first) << "loaded anew";

  ASSERT_FALSE(context->IsFormLoaded()) << "nothing is stored any more";
  AddVariable("first", {}, kButtonDisplay);
  AddVariable("second", {}, kButtonDisplay);
  ASSERT_TRUE(Load());
  Acting::gRuns = 0;
  // Stopping in the first object keeps the event from the second, so one run is counted. This also
  // replaces the action that refers to locals.
  Acting::gAct = [] { FormEventStopped() = true; };
  context->DispatchFormEvent(kEventAlways);
  EXPECT_EQ(Acting::gRuns, 1);
}

TEST_F(FormTest, OrdersObjectsForEntry) {
  AddVariable("d", {40, 0, 60, 100});
  AddVariable("b", {1, 200, 21, 300});
  Add<ShapeRecord>(1, "rising line", {35, 0, 25, 50}, kLineObject);
  AddVariable("a", {0, 0, 20, 100});
  Add<ShapeRecord>(1, "another", {34, 60, 24, 90}, kLineObject);
  ASSERT_TRUE(Load());
  // Tops that differ by a pixel count as one row, in which the left edge decides. So "rising line"
  // at left 0 precedes "another" at left 60, though the latter lies a pixel higher.
  context->SortPageEntryOrder();
  std::string order;
  for (const FormObjectRecord& record : context->CurrentChain())
    order += std::string(record.name.View()) + " ";
  EXPECT_EQ(order, "a b rising line another d ");

  // With no object given the search begins at the front. Lines take no entry and are passed over,
  // and the last argument tells whether it goes round at the end.
  EXPECT_EQ(context->NextEnterableObject(nullptr, false), &Object("a"));
  EXPECT_EQ(context->NextEnterableObject(&Object("b"), false), &Object("d"));
  EXPECT_EQ(context->NextEnterableObject(&Object("d"), false), nullptr);
  EXPECT_EQ(context->NextEnterableObject(&Object("d"), true), &Object("a"));
  EXPECT_EQ(context->PreviousEnterableObject(&Object("a"), true), &Object("d"));
  EXPECT_EQ(context->FindObjectAt({10, 210}, true), &Object("b"));
}

TEST_F(FormTest, FindsButtonsByTheirKeys) {
  AddVariable("plain", {}, kButtonDisplay).shortcut = {'s', 0, kCommandModifier};
  // An @ is a plain character here: Command-X below doesn't find this button.
  AddVariable("any", {}, kButtonDisplay).shortcut = {'@', 0, kCommandModifier};
  AddVariable("default", {}, kDefaultButtonDisplay);
  // Function keys share one character, so the key code has to tell them apart. The other shortcuts
  // leave the code at 0 and match by character alone.
  AddVariable("f5", {}, kButtonDisplay).shortcut = {kFunctionKeyCharacter, 0x60, 0};
  ASSERT_TRUE(Load());
  const auto press = [&](int character, int keyCode, int modifiers, bool defaultFirst = false) {
    const VFormObject* found =
        context->FindObjectForKey({.what = kKeyDown,
                                   .message = keyCode << 8 | character,
                                   .modifiers = static_cast<uint16_t>(modifiers)},
                                  defaultFirst);
    return found ? std::string(found->GetRecord().name.View()) : "";
  };
  // Neither the case of the letter nor Caps Lock matters, but Command does.
  EXPECT_EQ(press('S', 1, kCommandModifier | kCapsLockModifier), "plain");
  EXPECT_EQ(press('s', 1, 0), "");
  EXPECT_EQ(press('x', 7, kCommandModifier), "");
  EXPECT_EQ(press(kReturnCharacter, 36, 0, true), "default");
  EXPECT_EQ(press(kFunctionKeyCharacter, 0x60, 0), "f5");
  EXPECT_EQ(press(kFunctionKeyCharacter, 0x61, 0), "");
  Object("plain").SetDisabled(true);
  EXPECT_EQ(press('s', 1, kCommandModifier), "");
}

TEST_F(FormTest, DrawsShapesAndTexts) {
  auto& box = Add<ShapeRecord>(1, "box", {10, 10, 60, 110}, kRectangleObject);
  box.penWidth = box.penHeight = 2;
  box.isFilled = true;
  box.fillPattern = box.penPattern = {{255, 255, 255, 255, 255, 255, 255, 255}};
  box.foreColour = 0x0000CC;
  auto& line = Add<ShapeRecord>(1, "line", {80, 10, 120, 110}, kLineObject);
  line.penWidth = line.penHeight = 1;
  line.runsUp = true;
  line.penPattern = box.penPattern;
  auto& matrix = Add<MatrixRecord>(1, "matrix", {10, 130, 60, 230});
  matrix.penWidth = matrix.penHeight = 1;
  matrix.penPattern = box.penPattern;
  matrix.rows = 2;
  matrix.columns = 4;
  auto& text = Add<TextRecord>(1, "text", {80, 130, 120, 230}, kTextObject);
  text.characters = "Number <count>";
  text.text = {.size = 13, .justification = kJustCentre};
  text.isPainted = false;
  auto& group = Add<TextRecord>(1, "group", {130, 10, 200, 230}, kGroupBoxObject);
  group.characters = "Group";
  group.text = {.size = 13, .foreColour = kLookForeColour, .backColour = kLookBackColour};
  Set("count", OwnedValue::CopyOf({.type = kZvLongint, .longint = 12}));
  ASSERT_TRUE(Load());
  context->DrawInRect(nullptr);

  const CGrafPtr port = GetWindowPort(window);
  EXPECT_EQ(DrawTestPixel(port, 50, 30), 0x0000CCu);
  // Four columns share a width of 100, so the first inner line is at 130 + 25 = 155.
  EXPECT_EQ(DrawTestPixel(port, 155, 11), 0u) << "between the first two cells";
  // The line runs up, so it ends at the top right corner of its bounds.
  EXPECT_EQ(DrawTestPixel(port, 109, 80), 0u) << "where the line ends";
  EXPECT_EQ(AsTextRecord(&Object("text").GetRecord())->characters, "Number 12");
  // Tells whether the text has changed since it was last worked out, so it is false until count
  // gets another value.
  EXPECT_FALSE(Object("text").RefreshValue(false));
  Set("count", OwnedValue::CopyOf({.type = kZvLongint, .longint = 13}));
  EXPECT_TRUE(Object("text").RefreshValue(false));
  if (const char* folder = getenv("ZV_TEST_PICTURES"))
    DrawTestPNG(port, std::string(folder) + "/shapes.png");
}

}  // namespace
}  // namespace zv
