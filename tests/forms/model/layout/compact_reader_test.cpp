/*
 * Writes forms in the compact binary layout by hand and checks the records that the reader makes
 * of them. The fixture starts the bytes with a header and a page count of 2; helpers append
 * elements, and Read hands a copy of everything so far to ReadFormFromIFF. Elements follow one
 * another without an overall length, so a list ends with a zero and a test must write these zeros
 * itself, one for each list it leaves open.
 */
#include <gtest/gtest.h>

#include "forms/look/look_manager.h"
#include "forms/model/layout/form_reader.h"
#include "forms/model/records/text_metrics.h"
#include "platform/draw/draw_port.h"
#include "tests/platform/ui/ui_fixture.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

class CompactReaderTest : public UiTest {
 protected:
  void SetUp() override {
    UiTest::SetUp();
    OpenTestResources();
    CreateLookManager();
    SetPortWindowPort(MakeWindow({100, 100, 200, 200}));
    Numbers({0x0D00, 2});
  }
  void TearDown() override { DeleteLookManager(); }

  // Cuts each number to 16 bits, so negative ones are stored in two's complement: -9 becomes
  // 0xFFF7.
  void Numbers(std::initializer_list<int> numbers) {
    for (int number : numbers) bytes.U16(static_cast<uint16_t>(number));
  }
  void Element(uint8_t kind, const Rect& bounds) {
    Numbers({kind << 8, bounds.top, bounds.left, bounds.bottom, bounds.right});
  }
  // Keeps the data at even offsets. The length byte counts too, so \"ti\" takes 1 + 2 bytes and
  // one zero, while \"###\" fills 4 bytes and needs none.
  void Padded(std::string_view text) {
    bytes.PString(text);
    bytes.Zeros(1 - text.size() % 2);
  }
  void Shape(uint8_t kind, const Rect& bounds, int pen, uint32_t pattern = 0xFFFFFFFF) {
    Element(kind, bounds);
    Numbers({pen, pen, 0x0100});
    bytes.U64(0), bytes.U32(pattern), bytes.U32(pattern);
    Numbers({0, 1000});
  }
  void Text(uint8_t kind, std::string_view text) {
    Element(kind, {1, 2, 3, 4});
    bytes.U64(0);
    Numbers({0x0100, 1, 12, 0, 0, 1000, static_cast<int>(text.size())});
    bytes.Bytes(text);
    // Here the length is a 16-bit number, so the text alone decides: \"odd\" gets one zero, \"box
    // \" none.
    bytes.Zeros(text.size() % 2);
  }
  // Stops after the title. The caller still has to write what follows it: a 0 if there is nothing
  // more, or the numbers of a help tip and entry rules.
  void Variable(std::string_view name, uint8_t type, int size = 12, int left = 0) {
    Element(kActiveObject, {10, static_cast<int16_t>(left), 50, static_cast<int16_t>(left + 50)});
    bytes.PStringSlot(name, 12);
    Numbers({1, 0, size, 0, 0, 1000, (type << 8) + 7, 0, 0x0100, 0x4100, 0});
    Padded("ti");
  }
  // Copies the bytes and leaves them in place, so a test can read, append more and read again.
  std::unique_ptr<FormPageTable> Read() {
    return ReadFormFromIFF(OwnedHandle(NewHandleOf(bytes.Data(), bytes.Size())).get(), false);
  }

  ByteWriter bytes;
};

TEST_F(CompactReaderTest, ReadsAListForEachPage) {
  // Top and bottom are swapped on purpose: 20 to 10 must come back as 10 to 20. For a line the
  // swap also carries meaning, as it tells that the line rises.
  Shape(kRectangleObject, {20, 10, 10, 30}, 1, 0x01020304);
  Shape(kLineObject, {20, 10, 10, 30}, 1);
  // An upright line has no width of its own; the pen of 2 turns h 50 to 50 into 50 to 52.
  Shape(kLineObject, {0, 50, 90, 50}, 2);
  Text(kTextObject, "odd");
  Numbers({0});
  Text(kGroupBoxObject, "box ");
  Numbers({0});
  const auto form = Read();
  ASSERT_TRUE(form);
  ASSERT_EQ(form->PageCount(), 2);
  // Part 0 holds what the pages share, so two pages make three parts and the first page is part 1.
  // This layout puts nothing into part 0 here.
  EXPECT_TRUE(form->parts[0].empty());
  const FormPart& first = form->parts[1];
  ASSERT_EQ(first.size(), 4u);

  EXPECT_EQ(first[0]->bounds, (Rect{10, 10, 20, 30}));
  EXPECT_FALSE(AsShapeRecord(first[0].get())->hasFrame);
  EXPECT_EQ(first[1]->bounds, (Rect{10, 10, 20, 30}));
  EXPECT_TRUE(AsShapeRecord(first[1].get())->IsRising());
  EXPECT_EQ(first[2]->bounds, (Rect{0, 50, 90, 52}));
  EXPECT_EQ(AsTextRecord(first[3].get())->characters, "odd");
  ASSERT_EQ(form->parts[2].size(), 1u);
  EXPECT_EQ(AsTextRecord(form->parts[2][0].get())->characters, "box ");
}

TEST_F(CompactReaderTest, ReadsControlsWithTipsAndRules) {
  // The negative size comes back as 9. Of the numbers after the title, 33 is the tip.
  Variable("vName", 15, -9);
  Numbers({-2, 33, 1});
  Numbers({5, 0x0100, 0, 0x0100, 0});  // choice list 5, mandatory
  bytes.Zeros(24);
  Numbers({0x0100});
  bytes.PStringSlot("#D", 32);
  Padded("&9");
  // The name begins with the byte 1, which marks an address instead of a name, so the variable
  // must come out empty. The escape ends before the x, as that is no hex digit.
  Variable("\x01xy", kButtonDisplay);
  Numbers({0});
  Element(kFieldObject, {});
  Numbers({0, 1, 12, 3, 0, 0, 0, 0, 1000, 77});
  Padded("###");
  // The first zero ends the field, the other two end the lists of both pages.
  Numbers({0, 0, 0});
  const auto form = Read();
  ASSERT_TRUE(form);
  ASSERT_EQ(form->parts[1].size(), 3u);

  const ActiveObjectRecord& entry = *AsActiveRecord(form->parts[1][0].get());
  EXPECT_EQ(entry.variable, "vName");
  EXPECT_TRUE(entry.isInterprocess);
  EXPECT_EQ(entry.text.size, 9);
  EXPECT_EQ(entry.displayType, kEntryDisplay);
  EXPECT_EQ(entry.format, "ti");
  EXPECT_EQ(entry.shortcut.character, 'A');
  EXPECT_EQ(entry.helpTip.tip, 33);
  ASSERT_TRUE(entry.entry);
  EXPECT_EQ(entry.entry->choiceList, 5);
  EXPECT_TRUE(entry.entry->isMandatory && entry.entry->isEnterable);
  EXPECT_EQ(entry.entry->defaultValue, "#D");
  EXPECT_EQ(entry.entry->filter, "&9");

  EXPECT_EQ(AsActiveRecord(form->parts[1][1].get())->variable, "") << "an address";
  const FieldObjectRecord& field = *AsFieldRecord(form->parts[1][2].get());
  EXPECT_EQ(field.field, 3);
  EXPECT_EQ(field.objectMethod, 77);
  EXPECT_EQ(field.format, "###");
  EXPECT_TRUE(field.takesFocus && field.isTabStop);
}

TEST_F(CompactReaderTest, PutsTheMembersOfGroupsIntoThePage) {
  // The second group lies inside the first, which still has a member before it. Both members and
  // the text land in one row, but the inner group adds no record: one group, two members and a
  // text make 4.
  Element(kGroupObject, {});
  Variable("low", kArrayDisplay, 9);
  Numbers({0});
  Element(kGroupObject, {});
  Variable("tall", kArrayDisplay, 24, 60);
  Numbers({0, 0, 0});
  Text(kTextObject, "behind");
  Numbers({0, 0});
  const auto form = Read();
  ASSERT_TRUE(form);
  ASSERT_EQ(form->parts[1].size(), 4u) << "a group, what is in it, and the text";
  const ActiveObjectRecord& low = *AsActiveRecord(form->parts[1][1].get());
  ActiveObjectRecord& tall = *AsActiveRecord(form->parts[1][2].get());
  // Lists side by side in groups are linked from the later one to the earlier. They share the row
  // height of the larger font, 24 against 9, and the scroll bar goes to the last one.
  EXPECT_EQ(tall.nextArea, &low);
  EXPECT_EQ(low.rowHeight, LineHeight(tall.text));
  EXPECT_TRUE(tall.showsScrollBar);
  EXPECT_FALSE(low.showsScrollBar);
}

TEST_F(CompactReaderTest, EndsWhereItKnowsNoElement) {
  Text(kTextObject, "known");
  // An unknown kind has an unknown length, so nothing after it can be found. What was read before
  // it is kept and the form isn't refused.
  Numbers({7 << 8});
  Text(kTextObject, "of nowhere");
  Numbers({0, 0});
  const auto form = Read();
  ASSERT_TRUE(form);
  EXPECT_EQ(form->parts[1].size(), 1u);
  EXPECT_TRUE(form->parts[2].empty());
}

TEST_F(CompactReaderTest, RefusesDamagedForms) {
  Text(kTextObject, "text");
  EXPECT_FALSE(Read()) << "the list has no end";
  Numbers({kTextObject << 8});
  // Stands for the bounds, 8 bytes, the 8 zeros and the six numbers that precede the length of a
  // text, 12 bytes. The 0xFFFF after it is then read as that length.
  bytes.Zeros(28);
  Numbers({0xFFFF, 0});
  EXPECT_FALSE(Read()) << "a text longer than the form";
  bytes = ByteWriter();
  Numbers({0x0D00, 32767});
  EXPECT_FALSE(Read());
  bytes = ByteWriter();
  Numbers({0x0D00, 1});
  // Each element opens a group that isn't closed, which asks the reader to go 5000 levels deep.
  for (int n = 0; n < 5000; ++n) Element(kGroupObject, {});
  EXPECT_FALSE(Read()) << "groups without end";
}

}  // namespace
}  // namespace zv
