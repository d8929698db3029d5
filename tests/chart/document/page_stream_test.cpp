/*
 * Writes pages to bytes, reads them back and checks that sound ones return unchanged and damaged
 * ones give an error. The fixture fills a document with 40 random objects from a fixed seed, and
 * the tests cut, overwrite or extend what WritePage makes of it. One page is instead put together
 * by hand in little-endian order. The last test takes the way through a picture that carries the
 * page's objects along with the drawing.
 */
#include "chart/document/storage/page_stream.h"

#include <gtest/gtest.h>

#include "chart/document/chart_change.h"
#include "chart/document/storage/page_picture.h"
#include "platform/draw/draw_picture.h"
#include "tests/chart/document/random_page.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

class PageStreamTest : public testing::Test {
 protected:
  PageStreamTest() {
    OpenTestResources();
    RandomPage random(7);
    document = ChartDocument::Make();
    ChartChange change(*document, ChartUndoKind::kInsert);
    for (int i = 0; i < 40; ++i) change.Add(random.Object(*document));
  }

  std::shared_ptr<ChartDocument> document;
};

// No shortened page may count as sound. Longer ones are cut in wider steps, 497 bytes instead of
// 7, to keep the number of reads down.
TEST_F(PageStreamTest, DamagedPagesAreErrors) {
  const std::string page = WritePage(*document);
  StoredPage read;
  for (size_t length = 0; length < page.size(); length += length < 1000 ? 7 : 497)
    EXPECT_NE(ReadPage(page.substr(0, length), read), kPageIsSound) << length;
  std::mt19937 random(3);
  for (int i = 0; i < 3000; ++i) {
    std::string damaged = page;
    // Four bytes are overwritten, so the place has to lie at least that far from the end.
    const size_t place = random() % (damaged.size() - 4);
    const uint32_t value = i % 3 == 0 ? 0x80000000 : i % 3 == 1 ? 0x7FFFFFFF : random();
    std::memcpy(damaged.data() + place, &value, sizeof value);
    // Damage can hit a field where the new value is allowed, and the page is still sound. Of
    // those, every round divisible by 50 goes on to be loaded and drawn, which must work whatever
    // the values are.
    if (ReadPage(damaged, read) != kPageIsSound || i % 50 != 0) continue;
    const auto copy = ChartDocument::Make();
    ASSERT_EQ(LoadPage(damaged, *copy), kPageIsSound);
    DrawPagePicture(copy->GetObjects());
  }
}

TEST_F(PageStreamTest, SaysWhyAPageCantBeRead) {
  std::string page = WritePage(*document);
  StoredPage read;
  // The version is a big-endian number in bytes 4 to 7, so this changes its lowest byte.
  page[7] = 6;
  EXPECT_EQ(ReadPage(page, read), kPageTooOld);
  page[7] = 10;
  EXPECT_EQ(ReadPage(page, read), kPageTooNew);
  // The version is still 10 here, so the answer shows that the signature is checked first.
  page[0] = 'X';
  EXPECT_EQ(ReadPage(page, read), kNoPage);
}

// A page of another machine, with one line, written field by field.
TEST_F(PageStreamTest, ReadsTheOtherByteOrder) {
  ByteWriter out(std::endian::little);
  // Written as a number, the signature has its bytes swapped like the rest. ReadPage isn't told
  // the order and has to find it from the data.
  out.U32("CTDC"_4);
  out.U32(9);
  for (const uint16_t word : {1, 0, 0}) out.U16(word);
  out.U32(69);
  out.Zeros(61);
  out.U32(500 * 1024);
  out.U32(700 * 1024);
  out.U16(0);  // no print record
  out.U16(1);
  out.U32(64);
  out.U8(8);
  out.Zeros(3);
  out.U32(77);
  out.Zeros(4);
  for (const int32_t side : {2048, 1024, -1024, 9216}) out.U32(static_cast<uint32_t>(side));
  out.U16(0);
  out.U8(1);  // a plain pen
  out.U8(0);
  // The length is given because the text starts with a zero byte, which would end it. The bytes 10
  // 20 30 must be read as 0x102030, without a swap.
  out.Bytes("\0\x10\x20\x30", 4);  // colours keep their order
  out.U16(10000);
  out.Zeros(6);
  out.U16(2048);
  out.U8(1);
  out.U8(3);
  for (const int32_t place : {2048, 1024, -1024, 9216}) out.U32(static_cast<uint32_t>(place));
  out.U16(0);

  StoredPage page;
  ASSERT_EQ(ReadPage(out.View(), page), kPageIsSound);
  EXPECT_EQ(page.contents.size.width, 500 * 1024);
  ASSERT_EQ(page.contents.objects.size(), 1u);
  const ChartObject& object = *page.contents.objects[0];
  const auto* line = object.As<ChartObject::Line>();
  ASSERT_TRUE(line);
  EXPECT_EQ(object.id, 77);
  EXPECT_EQ(line->line.colour, 0x102030u);
  EXPECT_TRUE(line->line.IsSolid());
  EXPECT_EQ(line->line.width, 2048);
  EXPECT_EQ(line->to, (DocPoint{-1024, 9216}));
  EXPECT_EQ(line->ends, 3);
}

TEST_F(PageStreamTest, KeepsObjectsThatItDoesntKnow) {
  std::string record(40, 'x');
  record[0] = 25;
  ChartObject strange;
  strange.content = ChartObject::Unknown{record};
  // The object goes straight into the list and not through Add, so it is the last one, where the
  // copy is searched for it.
  ChartChange(*document, ChartUndoKind::kInsert)
      .EditList()
      .push_back(std::make_shared<ChartObject>(strange));
  const auto read = ChartDocument::Make();
  ASSERT_EQ(LoadPage(WritePage(*document), *read), kPageIsSound);
  const auto* kept = read->GetObjects().back()->As<ChartObject::Unknown>();
  ASSERT_TRUE(kept);
  EXPECT_EQ(kept->record, record);
}

TEST_F(PageStreamTest, PicturesBringTheirObjects) {
  const OwnedHandle picture = MakePagePicture(*document);
  ASSERT_TRUE(picture);
  const std::string data(*picture, static_cast<size_t>(GetHandleSize(picture.get())));
  PictureContents read = ReadPicture(data);
  EXPECT_EQ(read.error, kPageIsSound);
  EXPECT_TRUE(read.isWholePage);
  const auto copy = ChartDocument::Make();
  copy->Replace(std::move(read.page.contents), std::move(read.page.settings), read.page.lastId);
  EXPECT_EQ(WritePage(*copy), WritePage(*document));

  const OwnedHandle alone = DrawPagePicture(document->GetObjects());
  // Stripped of its objects, the picture must be as long as one that was only drawn.
  EXPECT_EQ(StripPicture(data).size(), static_cast<size_t>(GetHandleSize(alone.get())));
  EXPECT_FALSE(ReadPicture(StripPicture(data)).hasObjects);
  // Other programs refuse a picture whose first clip is larger than its frame.
  constexpr size_t kFrame = 2, kFirstClip = 44, kRectSize = 8;
  const std::string_view drawn(*alone, kFirstClip + kRectSize);
  EXPECT_EQ(drawn.substr(kFirstClip), drawn.substr(kFrame, kRectSize));
  // The same letters inside the picture are no page.
  EXPECT_TRUE(ReadPicture("some CTDC here" + data).hasObjects);
}

}  // namespace
}  // namespace zv
