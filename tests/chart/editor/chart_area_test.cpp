#include "chart/editor/chart_area.h"

#include <gtest/gtest.h>

#include "chart/document/chart_change.h"
#include "chart/document/objects/common_looks.h"
#include "chart/document/storage/page_clipboard.h"
#include "chart/editor/chart_parts.h"
#include "chart/editor/looks/page_menu.h"
#include "platform/draw/draw_test.h"
#include "platform/draw/fonts.h"
#include "platform/ui/ui_host.h"
#include "platform/ui/ui_scrap.h"
#include "tests/chart/document/random_page.h"
#include "tests/support/test_places.h"
#include "tests/toolbox/core/test_resources.h"
#include "tests/toolbox/views/frames/window_fixture.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/controls/look/mac_look.h"
#include "toolbox/core/startup.h"

namespace zv {
namespace {

class ChartAreaTest : public ServedWindowTest {
 protected:
  void SetUp() override {
    InstallBridge();
    InstallLooks();
    ToolboxInit(nullptr);
    ServedWindowTest::SetUp();
    OpenTestResources();
    window->SetSize(660, 440, Redraw::kLater);
    area = new ChartArea({window->GetWindowRef(), {0, 0, 440, 660}}, {.isWindow = true});
    Serve();
  }
  void TearDown() override {
    ServedWindowTest::TearDown();
    ToolboxShutdown();
  }

  // As the program hands them to areas.
  void ServeKeys() {
    EventRecord event;
    for (int quiet = 0; quiet < 3;) {
      quiet = WaitNextEvent(kEveryEvent, &event, 10, nullptr) ? 0 : quiet + 1;
      if (event.what == kKeyDown && quiet == 0)
        area->HandlePageEvent(
            {window->GetWindowRef(), {0, 0, 440, 660}},
            {event.what, static_cast<intptr_t>(event.message), event.when, {}, event.modifiers});
      else
        events.Handle({window.get()}, event);
    }
    EXPECT_EQ(UiFailure(), "");
  }
  void Key(std::string_view key) {
    UiKey(key);
    ServeKeys();
  }
  void Type(std::string_view text) {
    UiType(text);
    ServeKeys();
  }

  ChartDocument& Page() { return area->GetDocument(); }
  // Of a point of the page, in the window.
  VPoint InWindow(int h, int v) {
    const Point place =
        area->PlaceInWindow().ToPort(DocPoint{Page().GetSize().extent.top - v * kUnitsPerPixel,
                                              Page().GetSize().extent.left + h * kUnitsPerPixel});
    return {place.h, place.v};
  }
  void Click(int h, int v, uint16_t modifiers = 0, int clicks = 1) {
    const VPoint place = InWindow(h, v);
    UiClick(window->GetWindowRef(),
            {static_cast<int16_t>(place.GetY()), static_cast<int16_t>(place.GetX())}, modifiers,
            clicks);
    Serve();
  }
  void Drag(VPoint from, VPoint to, uint16_t modifiers = 0) {
    const auto global = [&](const VPoint& at) {
      const VPoint place = InWindow(at.GetX(), at.GetY());
      return Point{static_cast<int16_t>(place.GetY() + 100),
                   static_cast<int16_t>(place.GetX() + 100)};
    };
    UiDrag(global(from), global(to), modifiers);
    Serve();
  }
  VRect BoundsOf(const ChartObject& object) { return area->ToPage(object.bounds); }
  uint64_t Shown() { return DrawTestHash(GetWindowPort(window->GetWindowRef()), {0, 0, 440, 660}); }
  void Shot(const std::string& name) {
    const char* folder = std::getenv("ZV_SHOTS");
    if (folder) UiShot(std::string(folder) + "/" + name + ".png", window->GetWindowRef());
  }

  ChartArea* area = nullptr;
};

TEST_F(ChartAreaTest, ToolsDrawOneObjectEach) {
  area->SetTool(kRectangleTool);
  Drag({20, 30}, {120, 90});
  ASSERT_EQ(Page().GetObjects().size(), 1u);
  EXPECT_EQ(BoundsOf(*Page().GetObjects()[0]), VRect(20, 30, 100, 60));
  EXPECT_EQ(area->GetTool(), kArrowTool);
  area->SetTool(kOvalTool, true);
  Drag({200, 30}, {260, 50}, kShiftModifier);
  EXPECT_EQ(BoundsOf(*Page().GetObjects()[1]), VRect(200, 30, 60, 60));
  Click(300, 100);
  EXPECT_EQ(Page().GetObjects().size(), 2u) << "a press that doesn't move draws nothing";
  EXPECT_EQ(area->GetTool(), kOvalTool);

  area->SetTool(kPolygonTool);
  Click(300, 200), Click(360, 200), Click(330, 260);
  Key("backspace");
  Click(360, 260);
  Click(301, 201);  // near the first corner
  ASSERT_EQ(Page().GetObjects().size(), 3u);
  const auto* polygon = Page().GetObjects()[2]->As<ChartObject::Polygon>();
  ASSERT_TRUE(polygon);
  EXPECT_TRUE(polygon->isClosed);
  EXPECT_EQ(polygon->points.size(), 3u);
  Shot("page-tools");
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
  Page().GetSteps().Undo();
  EXPECT_EQ(Page().Find(id)->As<ChartObject::Text>()->text, "Our partners");
  Click(60, 98, 0, 2);
  for (int i = 0; i < 12; ++i) Key("backspace");
  Click(400, 300);
  EXPECT_TRUE(Page().GetObjects().empty()) << "an empty text goes";
}

TEST_F(ChartAreaTest, PressesGoIntoTheSelectedChart) {
  const DocRect& page = Page().GetSize().extent;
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
  for (int16_t v = 0; v < 200 && column.v == 0; v += 4)
    for (int16_t h = 0; h < 300; h += 4)
      if (chart().PartAt({v, h}).code == kSeriesPart) column = {v, h};
  ASSERT_NE(column.v, 0);
  Click(20 + column.h, 20 + column.v);
  EXPECT_FALSE(chart().selected) << "the first press selects the chart";
  Click(20 + column.h, 20 + column.v);
  EXPECT_EQ(chart().selected.code, kSeriesPart);
  Shot("page-series");
  ASSERT_TRUE(SetLook(Page(), Look::kFillColour, {.number = 0x0000FF}));
  EXPECT_EQ(chart().settings.styles[size_t(chart().selected.index - 1)].fill.colour, 0x0000FFu);
  Page().GetSteps().Undo();
  EXPECT_NE(chart().settings.styles[0].fill.colour, 0x0000FFu);
  Drag({20 + column.h, 20 + column.v}, {60 + column.h, 20 + column.v});
  EXPECT_EQ(BoundsOf(*Page().GetObjects()[0]).GetX(), 60) << "a drag moves the whole";
}

TEST_F(ChartAreaTest, TheMenuUnderTheMouseChangesWhatIsSelected) {
  gChartMenus.showContextMenu = PopUpPageMenu;
  for (const int left : {20, 60}) {
    area->SetTool(kRectangleTool);
    Drag({left, 30}, {left + 100, 90});
  }
  const int32_t back = Page().GetObjects()[0]->id;
  Page().Select({back});
  const auto choose = [&](int h, int v, std::string_view item) {
    UiPopup(item);
    Click(h, v, kControlModifier);
  };
  const auto line = [&] { return Page().Find(back)->As<ChartObject::Rectangle>()->line; };
  SetLook(Page(), Look::kLineWidth, {.number = 4 * kPixelWidth});
  choose(30, 31, "Hairline");
  EXPECT_EQ(line().width, kHairline);
  Shot("page-menu");
  choose(30, 31, "Bring to Front");
  EXPECT_EQ(Page().GetObjects().back()->id, back);
  choose(30, 31, "Duplicate");
  EXPECT_EQ(Page().GetObjects().size(), 3u);
  choose(500, 300, "Select All");
  choose(30, 31, "Group");
  ASSERT_EQ(Page().GetObjects().size(), 1u);
  choose(30, 31, "Ungroup");
  EXPECT_EQ(Page().GetObjects().size(), 3u);

  area->SetTool(kTextTool);
  Click(50, 200);
  Type("Our partners");
  Key("escape");
  const int32_t text = Page().GetObjects().back()->id;
  const auto face = [&] {
    return Page().Find(text)->As<ChartObject::Text>()->styles.at(0).style.face;
  };
  choose(60, 198, "Bold");
  choose(60, 198, "Italic");
  EXPECT_EQ(face(), kFaceBold | kFaceItalic);
  choose(60, 198, "Bold");
  EXPECT_EQ(face(), kFaceItalic);
}

TEST_F(ChartAreaTest, ValuesAreToldWhereTheMouseRests) {
  const DocRect& page = Page().GetSize().extent;
  ChartRecord sample = ChartRecord::Sample(kColumnChart, {0, 0, 200, 300});
  const auto tell = [&](DataTips::Mode mode, bool onColumn) {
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
    UiMove({10, 10});
    UiIdle(10);
    UiMove(global);
    UiIdle(60);
    Serve();
    return HostPointsAtOwnLayer({int16_t(global.v + 22), int16_t(global.h)});
  };
  EXPECT_FALSE(tell(DataTips::kNever, true));
  EXPECT_TRUE(tell(DataTips::kAlways, true));
  EXPECT_FALSE(tell(DataTips::kAlways, false));
  EXPECT_FALSE(tell(DataTips::kWithCommandKey, true));
}

TEST_F(ChartAreaTest, TablesArePastedAsCharts) {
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

  gChartMenus.showContextMenu = PopUpPageMenu;
  UiPopup("Pie");
  Click(place.GetX() + 200, place.GetY() + 100, kControlModifier);
  const auto kind = [this] { return Page().GetObjects().at(0)->GetChart()->Kind(); };
  EXPECT_EQ(kind(), kPieChart);
  Shot("page-pie");
  Page().GetSteps().Undo();
  EXPECT_EQ(kind(), kColumnChart);
}

// What is redrawn after a change looks like the page drawn anew.
TEST_F(ChartAreaTest, LeavesNoTraces) {
  RandomPage random(5);
  for (int step = 0; step < 200 && !HasFailure(); ++step) {
    if (step % 50 == 0) area->SetZoom(random.OneOf(std::array<double, 4>{1, 0.5, 1, 2}));
    random.Act(Page());
    Serve();
    const uint64_t shown = Shown();
    constexpr Rect kAll{0, 0, 440, 660};
    InvalWindowRect(window->GetWindowRef(), &kAll);
    Serve();
    EXPECT_EQ(Shown(), shown) << "step " << step;
    if (HasFailure()) Shot("page-traces");
  }
  Shot("page-random");
}

}  // namespace
}  // namespace zv
