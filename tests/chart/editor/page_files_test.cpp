// Pages as files, also when the program ends while it writes one.
#include "chart/editor/files/page_files.h"

#include "chart/document/chart_change.h"
#include "chart/document/storage/page_picture.h"
#include "chart/document/storage/page_stream.h"
#include "tests/chart/document/random_page.h"
#include "tests/support/killed_calls.h"
#include "tests/toolbox/core/test_resources.h"
#include "tests/toolbox/system/files/files_fixture.h"
#include "toolbox/graphics/pictures/image_transfer.h"
#include "toolbox/system/files/document_path.h"

namespace zv {
namespace {

// Stores random chart pages in files and reads them back, and also ends the storing before each of
// its writes to see what is left on disk. SetUp fills a page with fifteen objects, the tests write
// it under a name, and Stored turns a file back into the stream of a page, so whole pages are
// compared as strings. That string is empty when the file can't be read, so a damaged file matches
// neither the old page nor the new one.
class PageFilesTest : public FilesTest {
 protected:
  void SetUp() override {
    FilesTest::SetUp();
    OpenTestResources();
    page = ChartDocument::Make();
    ChartChange change(*page, ChartUndoKind::kInsert);
    for (int i = 0; i < 15; ++i) change.Add(random.Object(*page));
  }

  ChosenDocument FileNamed(const char* name) const {
    ChosenDocument file;
    file.path = PView(Utf8(Path(name)));
    // The result is dropped because a test may name a file that has yet to be written.
    FSSpecToFSRef(0, 0, file.path, file.file);
    return file;
  }
  // Of the page in the file; empty: it can't be read.
  static std::string Stored(const ChosenDocument& file) {
    const auto read = ChartDocument::Make();
    return ReadPageFile(*read, file) == 0 ? WritePage(*read) : std::string();
  }

  RandomPage random{3};
  std::shared_ptr<ChartDocument> page;
};

TEST_F(PageFilesTest, AreTheSameWhenTheyAreSavedAgain) {
  ASSERT_EQ(WritePageFile(*page, FileNamed("plan.zct")), 0);
  const auto read = ChartDocument::Make();
  ASSERT_EQ(ReadPageFile(*read, FileNamed("plan.zct")), 0);
  ASSERT_EQ(WritePageFile(*read, FileNamed("again.zct")), 0);
  EXPECT_EQ(Read("plan.zct"), Read("again.zct"));
  // Two empty files would be the same as well, so the size shows that something was stored.
  EXPECT_GT(Read("plan.zct").size(), 1000u);
}

TEST_F(PageFilesTest, TakeImagesOfOtherPrograms) {
  ChartChange(*page, ChartUndoKind::kInsert)
      .Add(MakeRectangle({0, 0, -200 * kUnitsPerPixel, 2000 * kUnitsPerPixel}));
  const OwnedHandle drawn = DrawPagePicture(page->GetObjects());
  const OwnedHandle image =
      ExportPictureToFormat(reinterpret_cast<PicHandle>(drawn.get()), "PNGf"_4);
  ASSERT_TRUE(image);
  // The length is passed along because PNG data has zero bytes in it, where a plain C string would
  // end.
  Write("photo.png", {*image, static_cast<size_t>(GetHandleSize(image.get()))});
  const auto album = ChartDocument::Make();
  ASSERT_EQ(InsertPageFile(*album, FileNamed("photo.png")), 0);
  const ChartObject& photo = *album->GetObjects().at(0);
  EXPECT_EQ(photo.Kind(), ChartObjectKind::kPicture);
  EXPECT_EQ(photo.bounds.Width(), album->GetSize().width) << "no larger than a sheet";
  // With 45 characters and 600 dots the file has 645 bytes, so it isn't refused merely for being
  // short.
  Write("letter.txt", "no picture, and longer than the header of one" + std::string(600, '.'));
  EXPECT_NE(InsertPageFile(*album, FileNamed("letter.txt")), 0);
}

// As when the only text is emptied while it is written.
TEST_F(PageFilesTest, EmptyOnesAreNoPictures) {
  const ChosenDocument file = FileNamed("empty.png");
  for (const int16_t error : {WritePictureFile({}, file), WriteImageFile({}, file)})
    EXPECT_EQ(TextOfPageError(error).View(), "The page is empty.");
  EXPECT_FALSE(IsOnDisk("empty.png"));
}

TEST_F(PageFilesTest, AreWholeWheneverTheProgramEnds) {
  ASSERT_EQ(WritePageFile(*page, FileNamed("plan.zct")), 0);
  const ChosenDocument file = FileNamed("plan.zct");
  const std::string before = Stored(file);
  page->SelectAll();
  page->DuplicateSelection();
  const std::string after = WritePage(*page);
  ASSERT_NE(before, after);
  int old = 0, whole = 0;
  const int killed = KillBeforeEachWrite([&] { WritePageFile(*page, file); },
                                         [&] {
                                           const std::string now = Stored(file);
                                           old += now == before;
                                           whole += now == before || now == after;
                                         });
  if (killed < 0) GTEST_SKIP() << "processes can't be followed here";
  EXPECT_GT(old, 2);
  // The look is taken after each kill and once more after the run that ends by itself: 5 kills
  // give 6 looks, and each must find the old page or the new one.
  EXPECT_EQ(whole, killed + 1);
  EXPECT_EQ(Stored(file), after);
}

// A new one is there as a whole, or not at all.
TEST_F(PageFilesTest, AppearWhenTheyAreWhole) {
  const std::string after = WritePage(*page);
  int damaged = 0;
  const auto look = [&] {
    damaged += IsOnDisk("new.zct") && Stored(FileNamed("new.zct")) != after;
    // The next run must start without the file, or a leftover could pass for what that run wrote.
    std::filesystem::remove(fDisk + "/new.zct");
  };
  const int killed = KillBeforeEachWrite([&] { WritePageFile(*page, FileNamed("new.zct")); }, look);
  if (killed < 0) GTEST_SKIP() << "processes can't be followed here";
  // Without kills in the middle of the writing, a count of no damage would prove nothing.
  EXPECT_GT(killed, 2);
  EXPECT_EQ(damaged, 0);
}

}  // namespace
}  // namespace zv
