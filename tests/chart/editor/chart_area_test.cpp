/*
 * Plays a user's mouse and keys on a page in a window and checks what the page then holds, shows,
 * stores and can undo. Places are given in dots of the page and turned into places in the window
 * by the fixture. Changes made without the user go through a ChartChange, which groups them into a
 * step. Events wait in a queue, so Serve or ServeKeys has to run before a result is looked at.
 * Other tests deal with the clipboard, files, new pages and pages whose window has gone.
 */
#include "chart/editor/chart_area.h"

#include <fstream>

#include "chart/document/objects/common_looks.h"
#include "chart/document/storage/page_clipboard.h"
#include "chart/document/storage/page_picture.h"
#include "chart/document/storage/page_stream.h"
#include "chart/editor/files/page_files.h"
#include "chart/editor/files/publication_pictures.h"
#include "chart/editor/files/unsaved_pages.h"
#include "chart/editor/tools/text_editing.h"
#include "net/link/server_session.h"
#include "platform/draw/draw_picture.h"
#include "platform/ui/ui_scrap.h"
#include "tests/chart/document/random_page.h"
#include "tests/chart/editor/area_fixture.h"

namespace zv {
namespace {

TEST_F(ChartAreaTest, ToolsDrawOneObjectEach) {
  area->SetTool(kRectangleTool);
  Drag({20, 30}, {120, 90});
  ASSERT_EQ(Page().GetObjects().size(), 1u);
  // A VRect is left, top, width and height: from 20, 30 to 120, 90 makes 100 by 60.
  EXPECT_EQ(BoundsOf(*Page().GetObjects()[0]), VRect(20, 30, 100, 60));
  EXPECT_EQ(area->GetTool(), kArrowTool);
  // With true the tool stays after its object; without it the arrow comes back, as above.
  area->SetTool(kOvalTool, true);
  Drag({200, 30}, {260, 50}, kShiftModifier);
  // Shift makes both sides equal, by the longer one: 60 by 20 becomes 60 by 60.
  EXPECT_EQ(BoundsOf(*Page().GetObjects()[1]), VRect(200, 30, 60, 60));
  Click(300, 100);
  EXPECT_EQ(Page().GetObjects().size(), 2u) << "a press that doesn't move draws nothing";
  EXPECT_EQ(area->GetTool(), kOvalTool);

  area->SetTool(kPolygonTool);
  Click(300, 200), Click(360, 200), Click(330, 260);
  // Takes back the corner at 330, 260, so that with the next click there are three in all. The
  // click beside the first corner then closes the shape and adds none.
  Key("backspace");
  Click(360, 260);
  Click(301, 201);  // near the first corner
  ASSERT_EQ(Page().GetObjects().size(), 3u);
  const auto* polygon = Page().GetObjects()[2]->As<ChartObject::Polygon>();
  ASSERT_TRUE(polygon);
  EXPECT_TRUE(polygon->isClosed);
  EXPECT_EQ(polygon->points.size(), 3u);

  Click(330, 201, 0, 2);  // on its side: its corners can be dragged
  Drag({300, 200}, {280, 180});
  const auto corner = [this] {
    const auto& points = Page().GetObjects()[2]->As<ChartObject::Polygon>()->points;
    const VRect place = area->ToPage(RectBetween(points[0], points[0]));
    return std::pair(place.GetX(), place.GetY());
  };
  EXPECT_EQ(corner(), std::pair(280, 180));
  Page().GetSteps().Undo();
  EXPECT_EQ(corner(), std::pair(300, 200));
  Shot("page-tools");

  area->SetTool(kPolygonTool);
  Click(400, 200), Click(460, 200), Click(430, 260);
  area->EndDrawing();
  EXPECT_EQ(Page().GetObjects().size(), 4u) << "whoever saves or closes the page has drawn it";
}

TEST_F(ChartAreaTest, TextsAreOneStep) {
  area->SetTool(kTextTool);
  Click(50, 100);
  Type("Our partners");
  EXPECT_TRUE(Page().GetObjects().empty()) << "until the writing ends";
  Key("escape");
  ASSERT_EQ(Page().GetObjects().size(), 1u);
  const int32_t id = Page().GetObjects()[0]->id;
  Click(60, 98, 0, 2);
  ASSERT_TRUE(area->GetTextEditing());
  Key("end");
  Type("!");
  Shot("page-text");
  Click(400, 300);
  EXPECT_EQ(Page().Find(id)->As<ChartObject::Text>()->text, "Our partners!");
  // One step is one writing, from opening the text to the click beside it.
  Page().GetSteps().Undo();
  EXPECT_EQ(Page().Find(id)->As<ChartObject::Text>()->text, "Our partners");
  Click(60, 98, 0, 2);
  // The text has 12 characters. The click beside it ends the writing, and with nothing left the
  // object is removed.
  for (int i = 0; i < 12; ++i) Key("backspace");
  Click(400, 300);
  EXPECT_TRUE(Page().GetObjects().empty()) << "an empty text goes";
}

TEST_F(ChartAreaTest, ATextThatIsBeingWrittenStaysWithItsPage) {
  area->SetTool(kTextTool);
  Click(50, 100);
  Type("Our partners");
  // The unanswered question keeps the page, but the writing has ended by then, so the text is now
  // an object.
  EmptyPage(*area);  // the page is changed, and nobody answers the question
  ASSERT_EQ(Page().GetObjects().size(), 1u);
  EXPECT_TRUE(Page().IsChanged());
}

TEST_F(ChartAreaTest, KeysHoldASideWhileAShapeIsDrawn) {
  UiSetBusyProbe([] {  // or keys would be up again before anybody looks
    static int calls = 0;
    return ++calls % 16 != 0;
  });
  area->SetTool(kRectangleTool);
  const VPoint from = InWindow(20, 30), wide = InWindow(120, 60), far = InWindow(200, 90);
  const auto place = [](const VPoint& at) {
    return "@ " + std::to_string(at.GetX() + 100) + " " + std::to_string(at.GetY() + 100) + "\n";
  };
  // The h comes when the pointer is at 120, 60. From then on the width is held while the height
  // follows to 200, 90, so the shape ends at 120, 90: 100 by 60.
  UiRun("press " + place(from) + "move " + place(wide) + "idle 10\nkey h\nidle 10\nmove " +
        place(far) + "idle 10\nrelease\n");
  ServeKeys();
  ASSERT_EQ(Page().GetObjects().size(), 1u);
  EXPECT_EQ(BoundsOf(*Page().GetObjects()[0]), VRect(20, 30, 100, 60));
}

TEST_F(ChartAreaTest, EscapePutsTheToolAway) {
  area->SetTool(kOvalTool);
  Key("escape");
  EXPECT_EQ(area->GetTool(), kArrowTool);
}

TEST_F(ChartAreaTest, TabBelongsToTheText) {
  area->SetTool(kTextTool);
  Click(50, 100);
  Type("Sum");
  Key("tab");
  Type("120");
  Shot("page-tab");
  Key("escape");
  ASSERT_EQ(Page().GetObjects().size(), 1u);
  EXPECT_EQ(Page().GetObjects()[0]->As<ChartObject::Text>()->text, "Sum\t120");
}

// With Shift; back over what is selected, too, and over a value as a whole.
TEST_F(ChartAreaTest, KeysSelectInTexts) {
  area->SetTool(kTextTool);
  Click(50, 100);
  Type("one two");
  // Four steps back from 7 and one forward select 4 to 7, the word two. Typing puts 2 and a space
  // in its place, so the text is 6 long and the value then takes 6 to 9.
  for (const char* key : {"shift+left", "shift+left", "shift+left", "shift+left", "shift+right"})
    Key(key);
  Type("2 ");
  const ChartReference value{.name = "vSum"};
  area->GetTextEditing()->Insert("1.5", &value);  // "one 2 1.5"
  const auto selected = [&](std::string_view key) {
    Key(key);
    return area->GetTextEditing()->GetSelection();
  };
  // The first step takes all three characters of the value, the next a single one. The way back
  // gives up the same pieces, until 9 to 9 selects nothing.
  EXPECT_EQ(selected("shift+left"), (PageTextRange{6, 9}));
  EXPECT_EQ(selected("shift+left"), (PageTextRange{5, 9}));
  EXPECT_EQ(selected("shift+right"), (PageTextRange{6, 9}));
  EXPECT_EQ(selected("shift+right"), (PageTextRange{9, 9}));
  EXPECT_EQ(selected("shift+home"), (PageTextRange{0, 9}));
  EXPECT_EQ(selected("left"), (PageTextRange{0, 0}));
}

// A key of a kind and a name leads to what the page publishes.
TEST_F(ChartAreaTest, GivesPicturesOfWhatItPublishes) {
  constexpr uint32_t kKind = "PICT"_4;
  {
    ChartChange change(Page(), ChartUndoKind::kInsert);
    ChartObject box = MakeRectangle({0, 0, -20480, 40960});
    *FillOf(box) = FillRecord::Solid(0);
    const int32_t id = change.Add(std::move(box));
    // A publication has a kind, a name and the ids of its objects, and is asked for by the first
    // two.
    change.EditPublications() = {{kKind, "Box", {id}}};
  }
  const auto ask = [kKind](int32_t selector, void* parameter, std::string_view name) {
    // The key has the kind in its first four bytes, the length of the name in the next and the
    // name from byte 5 on. The zeroed handle leaves the rest empty.
    const OwnedHandle key(NewHandleClear(40));
    std::memcpy(*key, &kKind, sizeof kKind);
    (*key)[4] = static_cast<char>(name.size());
    std::ranges::copy(name, *key + 5);
    int32_t result = AddrToRef(*key);
    AnswerPublicationRequest(selector, parameter, result);
    return result;
  };
  const auto page = reinterpret_cast<void*>(intptr_t{area->GetReference()});
  const std::string stored = WritePage(Page());
  // The same questions go to the open area and to a stored page, which is asked without its area.
  const OwnedHandle data(NewHandleOf(stored.data(), stored.size()));
  for (const auto& [selector, parameter] :
       {std::pair(kPictureFromArea, page),
        std::pair(kPictureFromData, static_cast<void*>(data.get()))}) {
    const OwnedHandle picture(static_cast<Handle>(RefToAddr(ask(selector, parameter, "Box"))));
    Rect frame{};
    QDGetPictureBounds(reinterpret_cast<PicHandle>(picture.get()), &frame);
    EXPECT_GE(frame.right - frame.left, 40);
    // An unknown name gives -1, whereas a request without an area or data, below, gives 0.
    EXPECT_EQ(ask(selector, parameter, "Other"), -1);
  }
  EXPECT_EQ(ask(kPictureFromArea, nullptr, "Box"), 0);
  EXPECT_EQ(ask(kPictureFromData, nullptr, "Box"), 0);
}

TEST_F(ChartAreaTest, TextsOpenAtAnyZoom) {
  const DocRect& page = Page().GetSize().extent;
  const int32_t id = ChartChange(Page(), ChartUndoKind::kInsert)
                         .Add(MakeText({page.top - 40 * kUnitsPerPixel, page.left, page.top,
                                        page.left + 200 * kUnitsPerPixel},
                                       "Our partners", {}));
  area->SetZoom(2);
  Serve();
  const VRect place = area->GetCanvas().ToView(BoundsOf(*Page().Find(id)));
  int32_t h, v;
  area->GetCanvas().GetOrigin(h, v);
  UiClick(
      window->GetWindowRef(),
      {static_cast<int16_t>(v + place.GetY() + 12), static_cast<int16_t>(h + place.GetX() + 30)}, 0,
      2);
  Serve();
  ASSERT_TRUE(area->GetTextEditing());
  // Writing is done at zoom 1, so opening the text has changed it from 2.
  EXPECT_EQ(area->GetCanvas().GetZoom(), 1);
  Key("end");
  Type("!");
  area->EndText();
  EXPECT_EQ(Page().Find(id)->As<ChartObject::Text>()->text, "Our partners!");
}

// A value is one piece, and stays a value wherever it is pasted.
TEST_F(ChartAreaTest, TextsAreCopiedWithTheirValues) {
  Page().settings.showsValues = false;
  const std::string shown = "\xC7total\xC8";
  const DocRect& page = Page().GetSize().extent;
  const DocPoint corner{page.top - 20 * kUnitsPerPixel, page.left + 20 * kUnitsPerPixel};
  ChartObject text = MakeText({corner.v, corner.h, corner.v, corner.h + 300 * kUnitsPerPixel},
                              "Sum: " + shown + ".", {});
  auto& content = *text.As<ChartObject::Text>();
  // The words before the value take 0 to 5, and its name with the two marks around it is 7 long;
  // the full stop makes 13.
  content.references = {{.start = 5, .length = 7, .table = -3, .name = "total"}};
  const int32_t id = ChartChange(Page(), ChartUndoKind::kInsert).Add(std::move(text));
  const auto textOf = [&](int32_t object) { return *Page().Find(object)->As<ChartObject::Text>(); };

  area->BeginText(*Page().Find(id));
  ASSERT_TRUE(area->GetTextEditing());
  // From 4, before the value, to the end at 13: a space, the value and the full stop. Pasted at
  // 13, the space comes first, so the copied value starts at 14.
  area->GetTextEditing()->Select({4, 13});
  area->DoEditCommand(kEditCopy);
  area->GetTextEditing()->Select({13, 13});
  area->DoEditCommand(kEditPaste);
  area->GetTextEditing()->Select({4, 13});
  Serve();
  Shot("page-values");
  area->EndText();
  EXPECT_EQ(textOf(id).text, "Sum: " + shown + ". " + shown + ".");
  ASSERT_EQ(textOf(id).references.size(), 2u);
  EXPECT_EQ(textOf(id).references[1].start, 14);
  EXPECT_EQ(textOf(id).references[1].name, "total");

  Page().Select({});
  // With no text open and nothing selected, the same copy becomes an object of its own.
  area->DoEditCommand(kEditPaste);
  const ChartObjectRef pasted = Page().GetSingleSelection();
  ASSERT_TRUE(pasted && pasted->As<ChartObject::Text>());
  EXPECT_EQ(pasted->As<ChartObject::Text>()->text, " " + shown + ".");
  EXPECT_EQ(pasted->As<ChartObject::Text>()->references.size(), 1u);
}

TEST_F(ChartAreaTest, PagesShowAsTheyWereLeft) {
  area->SetZoom(2);
  area->GetScroller().ScrollBy(300, 120, Redraw::kNow);
  Serve();
  const DocRect shown = area->GetShownArea();
  // Zoom and scroll position go into the stored page. BeginAnew sets the zoom back, so what shows
  // after LoadPage is from the stored bytes.
  const std::string stored = WritePage(Page());
  area->BeginAnew();
  EXPECT_EQ(area->GetCanvas().GetZoom(), 1);
  ASSERT_EQ(LoadPage(stored, Page()), kPageIsSound);
  EXPECT_EQ(area->GetCanvas().GetZoom(), 2);
  EXPECT_NEAR(area->GetShownArea().left, shown.left, kUnitsPerPixel);
  EXPECT_NEAR(area->GetShownArea().top, shown.top, kUnitsPerPixel);
}

TEST_F(ChartAreaTest, ObjectsStayOnThePage) {
  area->SetTool(kRectangleTool);
  Drag({4, 30}, {60, 90});
  Drag({4, 60}, {-15, 60});  // a part of it lies beside the page
  const DocRect before = Page().GetObjects()[0]->bounds;
  ASSERT_LT(before.left, Page().GetSize().extent.left);
  const VRect place = BoundsOf(*Page().GetObjects()[0]);
  UiAnswer("alert", "1");
  // The object begins about 15 dots left of the page. Drawing its right side to 2 dots from its
  // left would put all of it beside the page, so the change is refused.
  Drag({place.GetRight(), 60}, {place.GetX() + 2, 60});
  EXPECT_EQ(Page().GetObjects()[0]->bounds, before);
}

// New pages begin with what methods have made of the usual one.
TEST_F(ChartAreaTest, NewPagesTakeOverTheUsualOne) {
  ChartArea& usual = ChartArea::GetDefault();
  usual.GetDocument().settings.showsTools = false;
  ChartChange(usual.GetDocument(), ChartUndoKind::kInsert)
      .Add(MakeRectangle({0, 0, -20480, 20480}));
  area->BeginAnew();
  EXPECT_EQ(Page().GetObjects().size(), 1u);
  EXPECT_FALSE(Page().settings.showsTools);
  // What is taken over from the usual page counts as the new one's beginning, not as a change.
  EXPECT_FALSE(Page().IsChanged());
  // Closes the usual area too, so the next new page is empty again.
  ChartArea::CloseHidden();
  area->BeginAnew();
  EXPECT_TRUE(Page().GetObjects().empty());
}

// As when the server was lost: its process has ended without a word.
TEST_F(ChartAreaTest, IsKeptWhenItsWindowHasGone) {
  constexpr Rect kPlace{100, 100, 400, 600};
  WindowRef gone = nullptr;
  ASSERT_EQ(CreateNewWindow(kDocumentWindow, 0, &kPlace, &gone), 0);
  auto* left = new ChartArea({gone, {0, 0, 300, 500}}, {.isWindow = true});
  const int32_t reference = left->GetReference();
  EXPECT_FALSE(HasChangedPage());
  ChartChange(left->GetDocument(), ChartUndoKind::kInsert)
      .Add(MakeRectangle({0, 0, -20480, 20480}));
  EXPECT_TRUE(HasChangedPage());
  DisposeWindow(gone);
  // The area whose window has gone counts as hidden. It is closed, and its changed page is kept
  // for the server it belongs to.
  ChartArea::CloseHidden();
  EXPECT_FALSE(ChartArea::Find(reference));
  const PStr<255> name = std::exchange(gCurrentServer.name, PStr<255>("Another"));
  EXPECT_FALSE(TakeUnsavedPage(*area)) << "it belongs to the database that was lost";
  EXPECT_TRUE(HasUnsavedPage());
  // From here the page can be taken although the server still has the other name.
  BringUnsavedPages();  // the program ends
  ASSERT_TRUE(TakeUnsavedPage(*area));
  gCurrentServer.name = name;
  EXPECT_EQ(Page().GetObjects().size(), 1u);
  EXPECT_TRUE(Page().IsChanged());
  EXPECT_FALSE(HasUnsavedPage());
}

// Pages go into letters as images when their name says so, and else as pictures with their objects.
TEST_F(ChartAreaTest, IsSavedAsAnImage) {
  ChartChange(Page(), ChartUndoKind::kInsert).Add(MakeRectangle({0, 0, -20480, 20480}));
  const auto saved = [&](const std::string& name) {
    UiAnswer("file", TestHomeFolder() + "/" + name);
    EXPECT_TRUE(ExportPage(*area, false));
    std::ifstream file(TestHomeFolder() + "/" + name, std::ios::binary);
    return std::string(std::istreambuf_iterator<char>(file), {});
  };
  EXPECT_TRUE(saved("letter.PNG").starts_with("\x89PNG"));
  EXPECT_TRUE(saved("letter.jpg").starts_with("\xFF\xD8"));
  EXPECT_TRUE(ReadPicture(saved("letter")).hasObjects);
}

// The page of a record: nobody else would ask.
TEST_F(ChartAreaTest, AnotherPageInItsPlaceIsOneStep) {
  ChartChange(Page(), ChartUndoKind::kInsert).Add(MakeRectangle({0, 0, -20480, 20480}));
  Page().settings.showsHorizontalRuler = true;
  const std::string before = WritePage(Page());
  const auto file = ChartDocument::Make();
  ChartChange(*file, ChartUndoKind::kInsert).Add(MakeRectangle({0, 0, -40960, 40960}));
  // Objects and settings are replaced in one step, so one Undo brings back the same stored bytes,
  // the ruler setting included.
  Page().ReplaceByCopy(*file);
  EXPECT_EQ(Page().GetObjects(), file->GetObjects());
  EXPECT_FALSE(Page().settings.showsHorizontalRuler);
  EXPECT_TRUE(Page().IsChanged());
  Page().GetSteps().Undo();
  EXPECT_EQ(WritePage(Page()), before);
  Page().GetSteps().Redo();
  EXPECT_EQ(Page().GetObjects(), file->GetObjects());
}

// It has its name, and takes no part in what happens to pages that show.
TEST_F(ChartAreaTest, SmallOnesAreButtons) {
  // Moves the page 100 down, out of the way of the button, which takes 20 to 60.
  area->SetPosition(0, 100, Redraw::kLater);
  const AreaPlace place{window->GetWindowRef(), {20, 20, 60, 140}};
  ChartArea button(place, {.kind = ChartAreaKind::kButton, .name = "Plan"_p});
  const uint64_t before = Shown();
  for (const uint16_t what : {kZvAreaOpened, kZvAreaUpdate, kZvAreaIdle})
    button.HandlePageEvent(place, {.what = what});
  EXPECT_NE(Shown(), before);
  Shot("page-button");
}

TEST_F(ChartAreaTest, RulersBeginWhereTheirCornerIsDragged) {
  PageSettings& settings = Page().settings;
  settings.showsHorizontalRuler = settings.showsVerticalRuler = true;
  area->LayoutPage();
  Serve();
  const VPoint corner = InWindow(0, 0);
  // Drag takes places on the page, but the corner of the rulers lies beside it, so this one takes
  // places in the window.
  const auto drag = [&](VPoint from, VPoint to) {
    UiDrag({int16_t(from.GetY() + 100), int16_t(from.GetX() + 100)},
           {int16_t(to.GetY() + 100), int16_t(to.GetX() + 100)});
    Serve();
  };
  const VPoint home(12, 38);
  drag(home, {corner.GetX() + 90, corner.GetY() + 40});
  // A DocPoint is v, then h: 40 down and 90 to the right of the page's corner.
  EXPECT_EQ(settings.rulerOrigin, (DocPoint{40 * kUnitsPerPixel, 90 * kUnitsPerPixel}));
  EXPECT_TRUE(Page().IsChanged());
  Shot("page-rulers");
  // Let go 2 dots from where it began, still on the corner, the drag sets the origin back to 0, 0.
  drag(home, {14, 40});
  EXPECT_EQ(settings.rulerOrigin, DocPoint());
}

TEST_F(ChartAreaTest, PressesGoIntoTheSelectedChart) {
  const DocRect& page = Page().GetSize().extent;
  // 300 by 200, 20 dots from the page's corner, so a place in the chart is found on the page by
  // adding 20.
  const DocRect place{page.top - 20 * kUnitsPerPixel, page.left + 20 * kUnitsPerPixel,
                      page.top - 220 * kUnitsPerPixel, page.left + 320 * kUnitsPerPixel};
  ChartRecord sample = ChartRecord::Sample(kColumnChart, {0, 0, 200, 300});
  sample.settings.legend.shown = true;
  {
    ChartChange change(Page(), ChartUndoKind::kInsert);
    change.Add(MakeChart(place, sample));
  }
  Page().GetSteps().Clear();
  Serve();
  Shot("page-chart");
  const auto chart = [this]() -> const ChartRecord& { return *Page().GetObjects()[0]->GetChart(); };
  // Where a column is.
  Point column{};
  // The search goes in steps of 4 and ends with the first row that meets a column, at the last hit
  // in that row.
  for (int16_t v = 0; v < 200 && column.v == 0; v += 4)
    for (int16_t h = 0; h < 300; h += 4)
      if (chart().PartAt({v, h}).code == kSeriesPart) column = {v, h};
  ASSERT_NE(column.v, 0);
  Click(20 + column.h, 20 + column.v);
  EXPECT_FALSE(chart().selected) << "the first press selects the chart";
  const VPoint from = InWindow(20 + column.h, 20 + column.v);
  const auto beside = [&](int by) {
    return "\"@\" " + std::to_string(from.GetX() + 100 + by) + " " +
           std::to_string(from.GetY() + 100) + "\n";
  };
  // The drag goes 40 to the right, and Escape comes before the button is released. So the chart
  // stays at 20, and the press doesn't count as one on a part either.
  UiRun("press " + beside(0) + "move " + beside(40) + "key escape\nrelease\n");
  ServeKeys();
  EXPECT_FALSE(chart().selected) << "nor does a drag that is given up";
  EXPECT_EQ(BoundsOf(*Page().GetObjects()[0]).GetX(), 20);
  Click(20 + column.h, 20 + column.v);
  EXPECT_EQ(chart().selected.code, kSeriesPart);
  Shot("page-series");
  // With a series selected, the look is given to that series and not to the object around the
  // chart. Parts count from 1 and styles from 0.
  ASSERT_TRUE(SetLook(Page(), Look::kFillColour, {.number = 0x0000FF}));
  EXPECT_EQ(chart().settings.styles[size_t(chart().selected.index - 1)].fill.colour, 0x0000FFu);
  Page().GetSteps().Undo();
  EXPECT_NE(chart().settings.styles[0].fill.colour, 0x0000FFu);
  Drag({20 + column.h, 20 + column.v}, {60 + column.h, 20 + column.v});
  EXPECT_EQ(BoundsOf(*Page().GetObjects()[0]).GetX(), 60) << "a drag moves the whole";
}

TEST_F(ChartAreaTest, ValuesAreToldWhereTheMouseRests) {
  const DocRect& page = Page().GetSize().extent;
  ChartRecord sample = ChartRecord::Sample(kColumnChart, {0, 0, 200, 300});
  const auto tell = [&](DataTips::Mode mode, bool onColumn) {
    // Each call adds another chart in the same place, on top of the earlier ones, so the newest
    // mode decides.
    sample.settings.tips.mode = mode;
    {
      ChartChange change(Page(), ChartUndoKind::kInsert);
      change.Add(MakeChart(
          {page.top, page.left, page.top - 200 * kUnitsPerPixel, page.left + 300 * kUnitsPerPixel},
          sample));
    }
    Point spot{};
    for (int16_t v = 4; v < 200 && spot.v == 0; v += 4)
      for (int16_t h = 4; h < 300 && spot.v == 0; h += 4)
        if ((sample.PartAt({v, h}).code == kSeriesPart) == onColumn) spot = {v, h};
    const VPoint place = InWindow(spot.h, spot.v);
    const Point global{int16_t(place.GetY() + 100), int16_t(place.GetX() + 100)};
    // Goes away from the chart first, so that the next move arrives anew, and then rests there
    // long enough for a tip.
    UiMove({10, 10});
    UiIdle(10);
    UiMove(global);
    UiIdle(60);
    Serve();
    // A tip would be a layer of the program just below the pointer, so the test looks 22 dots
    // further down.
    return HostPointsAtOwnLayer({int16_t(global.v + 22), int16_t(global.h)});
  };
  EXPECT_FALSE(tell(DataTips::kNever, true));
  EXPECT_TRUE(tell(DataTips::kAlways, true));
  EXPECT_FALSE(tell(DataTips::kAlways, false));
  EXPECT_FALSE(tell(DataTips::kWithCommandKey, true));
}

TEST_F(ChartAreaTest, TablesArePastedAsCharts) {
  // Tabs part the columns and returns the rows. The first row names the series and the first
  // column the categories, so Value(2, 0) is West and Sales, 60.
  const std::string_view table = "\tSales\tCosts\rNorth\t120\t80\rSouth\t90\t95\rWest\t60\t20\r";
  ScrapRef scrap;
  ASSERT_EQ(ClearCurrentScrap(), 0);
  ASSERT_EQ(GetCurrentScrap(&scrap), 0);
  ASSERT_EQ(PutScrapFlavor(scrap, "TEXT"_4, 0, static_cast<int32_t>(table.size()), table.data()),
            0);
  ASSERT_TRUE(PasteOnPage(Page()));
  Serve();
  Shot("page-table");
  const ChartRecord* chart = Page().GetObjects().at(0)->GetChart();
  ASSERT_TRUE(chart);
  EXPECT_EQ(chart->Data().Value(2, 0), 60);
  const VRect place = BoundsOf(*Page().GetObjects()[0]);
  EXPECT_TRUE(place.GetX() >= 0 && place.GetX() < 200 && place.GetY() >= 0 && place.GetY() < 200)
      << "where the user sees it";
}

// There the numbers of tables and fields mean others.
TEST_F(ChartAreaTest, WhatComesFromAnotherDatabaseStaysAsItLooks) {
  ChartRecord sample = ChartRecord::Sample(kColumnChart, {0, 0, 200, 300});
  sample.source.table = 3;
  ChartObject text = MakeText({0, 0, 0, 100 * kUnitsPerPixel}, "Ann and vName", {});
  // Ann comes from field 1 of table 3 and takes 0 to 3; vName has no table and starts at 8, after
  // the words before it.
  text.As<ChartObject::Text>()->references = {{.length = 3, .table = 3, .field = 1},
                                              {.start = 8, .length = 5, .name = "vName"}};
  {
    ChartChange change(Page(), ChartUndoKind::kInsert);
    change.Add(MakeGroup({std::make_shared<const ChartObject>(MakeChart({}, sample)),
                          std::make_shared<const ChartObject>(std::move(text))}));
  }
  Page().Select({Page().GetObjects().back()->id});
  ASSERT_TRUE(CopySelection(Page()));
  const auto paste = [&] {
    EXPECT_TRUE(PasteOnPage(Page()));
    const ChartObjectList& members = *MembersOf(*Page().GetObjects().back());
    return std::pair(members.at(0)->GetChart()->source.table,
                     members.at(1)->As<ChartObject::Text>()->references.size());
  };
  EXPECT_EQ(paste(), std::pair(int16_t{3}, size_t{2}));
  ScrapRef scrap;
  ASSERT_EQ(GetCurrentScrap(&scrap), 0);
  // Marks the same copy as coming from elsewhere and leaves the rest of the clipboard as it is.
  // The chart then loses its table, and one of the text's two references goes.
  ASSERT_EQ(PutScrapFlavor(scrap, "ZvSt"_4, 0, 5, "other"), 0);
  EXPECT_EQ(paste(), std::pair(int16_t{0}, size_t{1}));
}

// What is redrawn after a change looks like the page drawn anew.
TEST_F(ChartAreaTest, LeavesNoTraces) {
  RandomPage random(5);
  // Two hundred changes from a fixed seed, so a failure comes again at the same step. The first
  // one ends the loop.
  for (int step = 0; step < 200 && !HasFailure(); ++step) {
    // At steps 0, 50, 100 and 150 a zoom is drawn by lot; 1 is in the list twice and so is
    // likelier than the others.
    if (step % 50 == 0) area->SetZoom(random.OneOf(std::array<double, 4>{1, 0.5, 1, 2}));
    random.Act(Page());
    Serve();
    EXPECT_TRUE(LooksAsDrawnAnew("traces")) << "step " << step;
  }
  Shot("page-random");
}

TEST_F(ChartAreaTest, RulersFollowWhileLargeObjectsAreDrawn) {
  PageSettings& settings = Page().settings;
  settings.showsHorizontalRuler = settings.showsVerticalRuler = true;
  area->LayoutPage();
  area->GetScroller().ScrollBy(100, 100, Redraw::kNow);
  area->FollowInRulers();
  Serve();
  settings.rulerOrigin = {13 * kUnitsPerPixel, 13 * kUnitsPerPixel};
  area->FollowInRulers();
  const DocRect& page = Page().GetSize().extent;
  const DocRect large{page.top, page.left, page.top - 500 * kUnitsPerPixel,
                      page.left + 700 * kUnitsPerPixel};
  // Shows a shape of 700 by 500, larger than the window, as while it is being drawn, and takes it
  // away again. It doesn't become an object of the page.
  area->ShowDrawn(std::make_shared<const ChartObject>(MakeRectangle(large)));
  area->ShowDrawn(nullptr);
  Serve();
  EXPECT_TRUE(LooksAsDrawnAnew("rulers"));
}

}  // namespace
}  // namespace zv
