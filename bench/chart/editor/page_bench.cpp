// A page with 10,000 shapes, beside the same ones in a QGraphicsScene; and one with 30,000, written
// and read beside Protocol Buffers.

#include <benchmark/benchmark.h>

#include <QGraphicsItem>
#include <QGraphicsScene>
#include <QPainter>
#include <random>

#include "bench/support/hidden_qt.h"
#include "chart/document/chart_change.h"
#include "chart/document/objects/hit_test.h"
#include "chart/document/objects/object_drawing.h"
#include "chart/document/storage/page_stream.h"
#include "chart/editor/view/page_model.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"
#include "shapes.pb.h"

namespace zv {
namespace {

// Times four jobs on a chart page: drawing it, finding the object under a click, collecting the
// objects in a frame, and storing. MakeShapes gives the same random shapes to Page, which holds
// them in a ChartDocument, and to Scene, which holds them in a QGraphicsScene, so the paired
// functions work on equal content. For storing, MessageOf copies a document into a Protocol
// Buffers message, and both sides write and read back in memory. Positions are in pixels from the
// top left corner of the page, and Page::At turns them into document units.
constexpr int kShapes = 10'000, kStored = 30'000, kClicks = 1000;
constexpr int kWidth = 1000, kHeight = 700;
constexpr Rect kView{0, 0, kHeight, kWidth};

// Boxes, ovals, triangles and lines, in turn.
struct Shape {
  int kind, h, v, width, height;
  uint32_t colour;  // 0x00BBGGRR
};
std::vector<Shape> MakeShapes(int count) {
  // The fixed seed makes each call return the same shapes, on which the comparison with Qt rests.
  std::mt19937 random(1);
  const auto number = [&](int least, int most) {
    return std::uniform_int_distribution(least, most)(random);
  };
  std::vector<Shape> shapes;
  for (int i = 0; i < count; ++i) {
    const int width = number(5, 60), height = number(5, 40);
    // The position depends on the size, so a shape never leaves the page: one 60 wide starts at
    // 940 at most. Braces evaluate their parts from left to right, which keeps the order of the
    // random numbers defined.
    shapes.push_back({i % 4, number(0, kWidth - width), number(0, kHeight - height), width, height,
                      static_cast<uint32_t>(number(0, 0xFFFFFF))});
  }
  return shapes;
}

// --- Ours ---

class Page final : public PageModel {
 public:
  explicit Page(int count) : Page(ChartDocument::Make(), count) {}

  ChartDocument& Document() const { return *fDocument; }
  DocPoint Corner() const {
    const DocRect& page = fDocument->GetSize().extent;
    return {page.top, page.left};
  }
  // Document coordinates grow upwards while pixels grow downwards, so v is subtracted and h added.
  // At(300, 200) lies 300 pixels right of the corner and 200 below it.
  DocPoint At(int h, int v) const {
    return {Corner().v - v * kUnitsPerPixel, Corner().h + h * kUnitsPerPixel};
  }

 private:
  // The base is initialised before fDocument, so `document` is still filled when PageModel gets it
  // and is moved from only afterwards.
  Page(std::shared_ptr<ChartDocument> document, int count)
      : PageModel(*document), fDocument(std::move(document)) {
    // One change takes all the shapes, rather than one for each.
    ChartChange change(*fDocument, ChartUndoKind::kInsert);
    for (const Shape& shape : MakeShapes(count)) change.Add(Make(shape));
  }
  // The meaning of `kind` must stay the same as in Scene::Make. A triangle has its corners at the
  // top left, bottom right and bottom left of the box.
  ChartObject Make(const Shape& shape) const {
    const DocPoint from = At(shape.h, shape.v),
                   to = At(shape.h + shape.width, shape.v + shape.height);
    const DocRect bounds = RectBetween(from, to);
    ChartObject object = shape.kind == 0   ? MakeRectangle(bounds)
                         : shape.kind == 1 ? MakeArc(bounds)
                         : shape.kind == 2 ? MakePolygon({from, to, {to.v, from.h}}, true)
                                           : MakeLine(from, to);
    *LineOf(object) = LineStyle::Solid(0, kPixelWidth);
    // FillOf gives null for an object without a fill, such as a line, and its colour is then
    // unused.
    if (FillRecord* fill = FillOf(object)) *fill = FillRecord::Solid(shape.colour);
    return object;
  }
  void RefuseOffPage() override {}

  const std::shared_ptr<ChartDocument> fDocument;
};

class World {
 public:
  World() {
    NewGWorld(&fPort, 32, &kView, nullptr, nullptr, 0);
    SetGWorld(fPort, nullptr);
  }
  ~World() { DisposeGWorld(fPort); }
  World(const World&) = delete;
  World& operator=(const World&) = delete;

 private:
  GWorldPtr fPort = nullptr;
};

void DrawChartPage(benchmark::State& state, int width, int height) {
  const World world;
  const Page page(kShapes);
  const DocPoint corner = page.At(300, 200);
  // The width alone tells the two cases apart, so a piece must be narrower or wider than kWidth.
  const bool isWhole = width == kWidth;
  const DocRect area = isWhole ? RectBetween(page.Corner(), page.At(width, height))
                               : RectBetween(corner, page.At(300 + width, 200 + height));
  // The page corner maps to the port's origin in both cases, so a piece is drawn at its own place
  // on the page and not at the top left. For 100 by 100 the clip below is therefore top 200, left
  // 300, bottom 300, right 400.
  const ObjectDrawing drawing{{page.Corner(), {0, 0}}, true};
  const Rect clip = isWhole ? kView : Rect{200, 300, int16_t(200 + height), int16_t(300 + width)};
  // Objects that reach over the edge of the piece would otherwise be painted in full. The clip
  // belongs to the current port, so World has to exist by now.
  ClipRect(&clip);
  for (auto _ : state) DrawObjects(page.Document().GetObjects(), drawing, area);
}

void FindOnChartPage(benchmark::State& state) {
  const Page page(kShapes);
  // The primes scatter the clicks: click 1 falls on 919, 429. The larger product stays within an
  // int while i is at most 20,505, which limits kClicks.
  for (auto _ : state)
    for (int i = 0; i < kClicks; ++i)
      benchmark::DoNotOptimize(
          ObjectAt(page.Document().GetObjects(), page.At(i * 7919 % kWidth, i * 104729 % kHeight)));
}

// What the canvas does with a frame that the user has drawn.
void FrameOnChartPage(benchmark::State& state) {
  Page page(kShapes);
  // The upper left quarter of the page, 500 by 350 pixels, as in the Qt version.
  const VRect band(0, 0, kWidth / 2, kHeight / 2);
  for (auto _ : state) {
    std::vector<CanvasKey> keys;
    // Every object is visited and only its bounds are compared, which corresponds to Qt's
    // IntersectsItemBoundingRect.
    for (const CanvasObject& object : page.GetObjects())
      if (object.bounds.Overlaps(band)) keys.push_back(object.key);
    benchmark::DoNotOptimize(keys);
  }
}

void StoreChartPage(benchmark::State& state) {
  const Page page(kStored);
  const auto read = ChartDocument::Make();
  for (auto _ : state)
    if (LoadPage(WritePage(page.Document()), *read) != kPageIsSound)
      state.SkipWithError("the page is damaged");
}

// --- Qt ---

class Scene {
 public:
  Scene() {
    for (const Shape& shape : MakeShapes(kShapes)) fScene.addItem(Make(shape));
    // Qt puts off indexing until the first lookup, which would otherwise fall into the timed loop.
    fScene.itemAt(0, 0, {});  // makes its index
  }
  QGraphicsScene& Get() { return fScene; }

 private:
  static QGraphicsItem* Make(const Shape& shape) {
    const QRectF box(shape.h, shape.v, shape.width, shape.height);
    // Red is the lowest byte: 0x00FF8040 gives red 64, green 128 and blue 255.
    const QColor colour(shape.colour & 0xFF, shape.colour >> 8 & 0xFF, shape.colour >> 16 & 0xFF);
    const auto filled = [&](auto* item) {
      item->setBrush(colour);
      return item;
    };
    switch (shape.kind) {
      case 0: return filled(new QGraphicsRectItem(box));
      case 1: return filled(new QGraphicsEllipseItem(box));
      case 2:
        return filled(new QGraphicsPolygonItem(
            QPolygonF({box.topLeft(), box.bottomRight(), box.bottomLeft()})));
      default: return new QGraphicsLineItem(QLineF(box.topLeft(), box.bottomRight()));
    }
  }

  // Declared before the scene, so it is constructed first and destroyed last.
  HiddenQt fQt;
  QGraphicsScene fScene{0, 0, kWidth, kHeight};
};

void DrawChartPage_Qt(benchmark::State& state, int width, int height) {
  Scene scene;
  QImage image(width, height, QImage::Format_RGB32);
  const QRectF target(0, 0, width, height);
  // The same piece as in DrawChartPage. Source and target are equally large, so nothing is scaled.
  const QRectF source = width == kWidth ? target : target.translated(300, 200);
  for (auto _ : state) {
    // The painter ends with each pass, before the next one starts on the same image, so the hint
    // has to be set anew.
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    scene.Get().render(&painter, target, source);
  }
}

void FindOnChartPage_Qt(benchmark::State& state) {
  Scene scene;
  for (auto _ : state)
    for (int i = 0; i < kClicks; ++i)
      benchmark::DoNotOptimize(
          scene.Get().itemAt(i * 7919 % kWidth, i * 104729 % kHeight, QTransform()));
}

void FrameOnChartPage_Qt(benchmark::State& state) {
  Scene scene;
  for (auto _ : state)
    benchmark::DoNotOptimize(
        scene.Get().items(QRectF(0, 0, kWidth / 2, kHeight / 2), Qt::IntersectsItemBoundingRect));
}

// --- Protocol Buffers ---

bench::Page MessageOf(const ChartDocument& document) {
  bench::Page page;
  // Generic because lines and fills are different types that both have a colour and an Ink().
  const auto fill = [](const auto& style, bench::Look& look) {
    const Pattern ink = style.Ink();
    look.set_colour(style.colour);
    look.set_pattern(ink.pat, sizeof ink.pat);
  };
  for (const ChartObjectRef& object : document.GetObjects()) {
    bench::Shape& shape = *page.add_shapes();
    shape.set_id(object->id);
    shape.set_kind(static_cast<int>(object->Kind()));
    shape.set_top(object->bounds.top);
    shape.set_left(object->bounds.left);
    shape.set_bottom(object->bounds.bottom);
    shape.set_right(object->bounds.right);
    shape.set_rotation(object->rotation);
    fill(*LineOf(*object), *shape.mutable_line());
    shape.mutable_line()->set_width(LineOf(*object)->width);
    // Without a fill the field stays unset and takes no room in the message.
    if (const FillRecord* ground = FillOf(*object)) fill(*ground, *shape.mutable_fill());
    const auto* polygon = object->As<ChartObject::Polygon>();
    // `polygon` is null for the other kinds, and the loop then doesn't run. Corners are stored
    // flat as v, h, v, h, so a reader must take them in pairs.
    for (size_t i = 0; polygon && i < polygon->points.size(); ++i) {
      shape.add_corners(polygon->points[i].v);
      shape.add_corners(polygon->points[i].h);
    }
  }
  return page;
}

void StoreChartPage_Protobuf(benchmark::State& state) {
  // The message holds copies, so the temporary Page may go at the end of this line.
  const bench::Page page = MessageOf(Page(kStored).Document());
  for (auto _ : state) {
    bench::Page read;
    if (!read.ParseFromString(page.SerializeAsString())) state.SkipWithError("it can't be read");
  }
}

BENCHMARK_CAPTURE(DrawChartPage, All, kWidth, kHeight)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DrawChartPage_Qt, All, kWidth, kHeight)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DrawChartPage, Piece, 100, 100)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DrawChartPage_Qt, Piece, 100, 100)->Unit(benchmark::kMillisecond);
BENCHMARK(FindOnChartPage)->Unit(benchmark::kMillisecond);
BENCHMARK(FindOnChartPage_Qt)->Unit(benchmark::kMillisecond);
BENCHMARK(FrameOnChartPage)->Unit(benchmark::kMillisecond);
BENCHMARK(FrameOnChartPage_Qt)->Unit(benchmark::kMillisecond);
BENCHMARK(StoreChartPage)->Unit(benchmark::kMillisecond);
BENCHMARK(StoreChartPage_Protobuf)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zv
