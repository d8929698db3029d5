// Pictures of records on a page.
#include "chart/document/chart_change.h"
#include "chart/document/storage/page_stream.h"
#include "chart/document/text/reference_values.h"
#include "platform/draw/draw_picture.h"
#include "tests/data/records/records_fixture.h"

namespace zv {
namespace {

// Both must agree with the numbers of the table and the field in the description below.
constexpr int16_t kLogos = 1, kLogo = 2;

class FieldPicturesTest : public RecordsTest {
 protected:
  FieldPicturesTest()
      : RecordsTest(R"(
database "Logos"
table 1 "Logos"
  field 1 "Name" alpha 20
  field 2 "Logo" picture
user 1 "Designer"
)") {}

  // Opens and closes a picture without drawing, since only its frame matters here, and stores it
  // in the current record of the table. A record must be loaded first.
  static void SetLogo(int16_t width, int16_t height) {
    constexpr Size kTrailer = 6;
    const Rect frame{0, 0, height, width};
    const OwnedHandle picture(reinterpret_cast<Handle>(OpenPicture(&frame)));
    ClosePicture();
    SetHandleSize(picture.get(), GetHandleSize(picture.get()) + kTrailer);
    TypedValue value{};
    value.type = kZvPicture;
    // The size is taken after the handle has grown, so it counts the trailer too.
    value.bytes = {GetHandleSize(picture.get()), picture.get()};
    SetRecordFieldValue(GetTable(kLogos), *State(kLogos).buffer, kLogo, value);
  }
  // In pixels, as the page shows it now.
  std::pair<int32_t, int32_t> Shown() {
    // Bounds follow the record only when references are refreshed, so this comes before they are
    // read.
    RefreshReferences(*page);
    const DocRect& bounds = page->GetObjects()[0]->bounds;
    return {PixelsOfUnits(bounds.Width()), PixelsOfUnits(bounds.Height())};
  }

  const std::shared_ptr<ChartDocument> page = ChartDocument::Make();
};

TEST_F(FieldPicturesTest, KeepTheirShapeAndTheScaleOfTheUser) {
  LoadRecord(kNewRecord, kLogos);
  const DocRect& extent = page->GetSize().extent;
  ChartObject object = MakePicture(
      {extent.top, extent.left, extent.top - UnitsOfPixels(72), extent.left + UnitsOfPixels(72)},
      nullptr);
  object.As<ChartObject::Picture>()->table = kLogos;
  object.As<ChartObject::Picture>()->field = kLogo;
  // The change is a temporary and ends with this line, so MarkSaved finds the insertion finished.
  const int32_t id = ChartChange(*page, ChartUndoKind::kInsert).Add(std::move(object));
  page->MarkSaved();
  EXPECT_EQ(Shown(), std::pair(72, 72)) << "it waits for one";
  SetLogo(100, 40);
  EXPECT_EQ(Shown(), std::pair(100, 40));
  EXPECT_FALSE(page->IsChanged()) << "who only looks stores nothing";
  {
    ChartChange change(*page, ChartUndoKind::kResize);
    DocRect& bounds = change.Edit(ObjectId(id))->bounds;
    // Twice the 100 by 40 of the logo. This factor, not the size, is what later pictures take
    // over: 30 by 60 is then shown as 60 by 120.
    bounds.right = bounds.left + UnitsOfPixels(200);
    bounds.bottom = bounds.top - UnitsOfPixels(80);
  }
  SetLogo(30, 60);
  EXPECT_EQ(Shown(), std::pair(60, 120));
  LoadRecord(kNewRecord, kLogos);
  EXPECT_EQ(Shown(), std::pair(60, 120)) << "this one has none";
  // The page is read back while the record has no logo, so the factor of two must come from the
  // stored page for 100 by 40 to give 200 by 80.
  ASSERT_EQ(LoadPage(WritePage(*page), *page), kPageIsSound);
  SetLogo(100, 40);
  EXPECT_EQ(Shown(), std::pair(200, 80));
}

}  // namespace
}  // namespace zv
