/*
 * Stores a form with a list box between two texts, reads it back and compares the records with
 * what was written. Read does both steps and leaves the bytes in stored and the records in form,
 * so that a test can look at either after the call; the next call replaces both. The tests go from
 * a complete list box through chunks cut at one length after another to single bytes that are
 * altered.
 */
#include "forms/grid/install_grids.h"
#include "forms/model/layout/form_reader.h"
#include "forms/model/records/list_box_settings.h"
#include "tests/forms/grid/stored_list_box.h"
#include "tests/forms/model/runtime/test_context.h"

namespace zv {
namespace {

class GridChunksTest : public FormTest {
 protected:
  GridChunksTest() { InstallGrids(); }

  // Between two texts. Null: the form was refused.
  template <class Write>
  ListBoxRecord* Read(Write write) {
    TestFormWriter writer;
    // The page that ends at once is number 0, so the three parts are found in parts[1].
    writer.EndPage();
    writer.Text("before", {0, 0, 10, 10});
    StoredListBox box(writer);
    write(box);
    writer.Text("after", {0, 0, 10, 10});
    writer.EndPage();
    stored = writer.Finish();
    form = ReadFormFromIFF(stored.get(), false);
    if (!form) return nullptr;
    // A reader that took too much or too little for the list box would lose its place, and the
    // text behind it would be missing.
    EXPECT_EQ(form->parts[1].size(), 3u);
    return AsListBoxRecord(form->parts[1][1].get());
  }

  OwnedHandle stored;
};

TEST_F(GridChunksTest, ReadAllThatIsStored) {
  const ListBoxRecord* list = Read([](StoredListBox& box) {
    box.Head(), box.Settings(2), box.Column("one"), box.Column("two");
  });
  ASSERT_TRUE(list);
  EXPECT_EQ(list->bounds, (Rect{10, 20, 110, 320}));
  EXPECT_EQ(list->variable, "chosen");
  EXPECT_EQ(list->scope, kInterprocessScope);
  // Bits 34 and 4 are set, so a mask cut to 32 bits would come out as 0x10.
  EXPECT_EQ(list->eventMask, 0x400000010u);
  EXPECT_TRUE(list->isHidden && list->drag.draggable && !list->drag.droppable);

  const ListBoxSettings& settings = *list->settings;
  EXPECT_EQ(settings.rowHeight, 20);
  EXPECT_TRUE(settings.showsHeaders && settings.verticalScrollBar && settings.hasMovableRows);
  EXPECT_FALSE(settings.horizontalScrollBar || settings.selectsSeveralRows);
  EXPECT_EQ(settings.rowArrays[kRowBackColours].name, "backs");
  EXPECT_EQ(settings.rowArrays[kRowBackColours].scope, kInterprocessScope);
  EXPECT_TRUE(settings.rowArrays[kRowTextColours].name.IsEmpty());
  EXPECT_EQ(settings.font.size, 10);
  EXPECT_EQ(settings.colours.odd, 2);

  ASSERT_EQ(settings.columns.size(), 2u);
  const GridColumn& column = settings.columns[1];
  EXPECT_EQ(column.variable.name, "two");
  EXPECT_EQ(column.kind, GridArrayKind::kReal);
  // The sizes 14, 12 and 10 of header, column and list box differ, so a font read from the wrong
  // place shows.
  EXPECT_EQ(column.header.font.size, 14);
  EXPECT_EQ(column.font.size, 12);
  EXPECT_EQ(column.header.title, "Title");
  EXPECT_EQ(column.header.pictureVariable.name, "picture");
  EXPECT_EQ(column.header.helpTip.stringItem, 9);
  EXPECT_EQ(column.format.number, "##0");
  EXPECT_EQ(column.format.falseText, "no");
  EXPECT_EQ(column.colours.even, 3);
  EXPECT_EQ(column.excludedList, 7);
  EXPECT_EQ(column.objectMethod, 1001);
  EXPECT_TRUE(column.showsNumbersAsCheckBoxes && !column.isEnterable);
}

// Chunks of older versions end where a group of fields does; elsewhere the form is damaged.
TEST_F(GridChunksTest, ReadOlderOnes) {
  std::vector<size_t> heads, settings, columns;
  for (size_t length = 1; length < 120; ++length) {
    if (Read([&](StoredListBox& box) { box.Head(length), box.Settings(0); }))
      heads.push_back(length);
    if (Read([&](StoredListBox& box) { box.Head(), box.Settings(1, length), box.Column("c"); }))
      settings.push_back(length);
    if (Read([&](StoredListBox& box) { box.Head(), box.Settings(1), box.Column("c", length); }))
      columns.push_back(length);
  }
  const auto begin = [](const std::vector<size_t>& lengths) {
    // Only the four shortest lengths count: for heads 40 and 41 are read, 42 to 54 refused, 55 and
    // 56 read again.
    return std::vector<size_t>(lengths.begin(), lengths.begin() + 4);
  };
  EXPECT_EQ(begin(heads), (std::vector<size_t>{40, 41, 55, 56}));
  EXPECT_EQ(begin(settings), (std::vector<size_t>{25, 26, 66, 70}));
  EXPECT_EQ(begin(columns), (std::vector<size_t>{17, 33, 47, 48}));
}

TEST_F(GridChunksTest, RefuseWhatIsWrong) {
  const auto isRefused = [&](auto write) { return !Read(write); };
  EXPECT_TRUE(isRefused([](StoredListBox& box) { box.Head(); })) << "no settings";
  EXPECT_TRUE(isRefused([](StoredListBox& box) { box.Head(), box.Settings(-1); }));
  EXPECT_TRUE(isRefused([](StoredListBox& box) {
    box.Head(), box.Settings(INT32_MAX), box.Column("c");
  })) << "columns are missing";

  ASSERT_TRUE(Read([](StoredListBox& box) { box.Head(), box.Settings(1), box.Column("c"); }));
  const std::string whole(*stored, static_cast<size_t>(GetHandleSize(stored.get())));
  for (size_t place = 0; place < whole.size(); ++place) {
    for (const int change : {0xFF, 0x80, 1}) {
      std::string changed = whole;
      // Flips all bits, the highest or the lowest: 0x02 becomes 0xFD, 0x82 or 0x03.
      changed[place] = static_cast<char>(changed[place] ^ change);
      // The handle is freed at the end of this statement, before the loop looks at the form, so
      // the records must not depend on the stored bytes.
      const auto form =
          ReadFormFromIFF(OwnedHandle(NewHandleOf(changed.data(), changed.size())).get(), false);
      for (int32_t n = 0; form && n < FormRootGetPart(form.get(), 1).Count(); ++n) {
        const ListBoxRecord* list = AsListBoxRecord(FormRootGetPart(form.get(), 1).At(n));
        // Refused forms pass, and so do parts that are no list box; one that was read must have
        // rows at least 1 high.
        EXPECT_GE(list ? list->settings->rowHeight : 1, 1);
      }
    }
  }
}

}  // namespace
}  // namespace zv
