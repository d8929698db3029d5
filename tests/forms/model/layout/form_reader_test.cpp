/*
 * Builds forms chunk by chunk with TestFormWriter and checks the page table that ReadFormFromIFF
 * makes of them. The first page ended in a form is the shared one, which is why most tests call
 * EndPage before they add their first object. Font and drawing chunks hold for the objects after
 * them, so the order of the calls on the writer decides what an object looks like. The reader
 * needs the look manager, the resources and a current port, all of which SetUp provides.
 */
#include "forms/model/layout/form_reader.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "forms/look/look_manager.h"
#include "forms/model/records/form_lookup.h"
#include "platform/draw/draw_port.h"
#include "tests/forms/model/test_forms.h"
#include "tests/platform/ui/ui_fixture.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

class FormReaderTest : public UiTest {
 protected:
  void SetUp() override {
    UiTest::SetUp();
    OpenTestResources();
    CreateLookManager();
    SetPortWindowPort(MakeWindow({100, 100, 200, 200}));
  }
  void TearDown() override { DeleteLookManager(); }

  // The handle from Finish lives until the reader has returned, so the page table must not point
  // into it.
  static std::unique_ptr<FormPageTable> Read(TestFormWriter& writer) {
    return ReadFormFromIFF(writer.Finish().get(), true);
  }
  // Gives a reference without a check, so the name must belong to an active object of the form.
  static ActiveObjectRecord& Active(const FormPageTable& form, PView name) {
    return *AsActiveRecord(FormFindObjectByName(form, name));
  }
};

// Spaces may stand anywhere, as they are taken out before the digits are paired. A single digit
// left at the end is dropped.
std::string FromHex(std::string digits) {
  std::erase(digits, ' ');
  std::string bytes;
  for (size_t n = 0; n + 1 < digits.size(); n += 2)
    bytes += static_cast<char>(std::stoi(digits.substr(n, 2), nullptr, 16));
  return bytes;
}

TEST_F(FormReaderTest, ReadsTheDefaultButtonOfADialog) {
  const std::string chunk = FromHex(
      "0082011e00960168 0001000000000000 024f4b00 08 03624f4b00000000"
      "0000001c 00000002 00000000 0000 00000000  00000006 0000  03624f4b"
      "009801f0 00 00 00 00000000 00 00000000 00 01 00 00"
      "00000008 009801f000000000 00 00 00 00 00 00 09 00");
  // Guards the digits above against a slip: one byte too few would shift the fields after it and
  // make the other checks hard to understand.
  ASSERT_EQ(chunk.size(), 97u);
  TestFormWriter writer;
  writer.EndPage();
  writer.Font(0, 13, 11);
  writer.Chunk("VAR "_4, [&](ByteWriter& w) { w.Bytes(chunk); });
  writer.EndPage();
  const auto form = Read(writer);
  ASSERT_TRUE(form);

  // Asked for in capitals although the variable reads bOK, so finding it doesn't depend on case.
  const ActiveObjectRecord& ok = Active(*form, "BOK");
  EXPECT_EQ(ok.bounds, (Rect{130, 286, 150, 360}));
  EXPECT_EQ(ok.displayType, kDefaultButtonDisplay);
  EXPECT_EQ(ok.standardAction, 2);
  EXPECT_EQ(ok.format, "OK");
  EXPECT_EQ(ok.variable, "bOK");
  EXPECT_EQ(ok.eventMask, 0x009801F0u);
  EXPECT_EQ(ok.text.justification, kJustCentre);
  EXPECT_EQ(ok.text.foreColour, kLookForeColour);
  EXPECT_FALSE(ok.takesFocus || ok.isTabStop || ok.isHidden || ok.entry);
  EXPECT_NE(ok.look, nullptr);
}

TEST_F(FormReaderTest, ShowsSharedObjectsOnEveryPage) {
  TestFormWriter writer(2, "Title");
  writer.Variable({.name = "all"});
  writer.EndPage();
  writer.Variable({.name = "first"});
  writer.EndPage();
  // The text refers to a string list: the second entry of list 9000 is \"two\". The list has to
  // exist by the time the form is read, not when the text is written.
  writer.Text(":9000,2", {0, 0, 10, 10});
  writer.EndPage();
  AddStringList(9000, {"one", "two"});
  const auto form = Read(writer);
  ASSERT_TRUE(form);
  EXPECT_EQ(form->windowTitle, "Title");
  EXPECT_EQ(form->PageCount(), 2);
  // Part 0 gives the shared object alone, and part 3 lies beyond the two pages and gives an empty
  // chain.
  EXPECT_EQ(FormRootGetPart(form.get(), 0).Count(), 1);
  EXPECT_EQ(FormRootGetPart(form.get(), 3).Count(), 0);
  const FormChain page = FormRootGetPart(form.get(), 2);
  // The chain of a page starts with the shared objects, so the page's own text comes second.
  ASSERT_EQ(page.Count(), 2);
  EXPECT_EQ(page.At(0)->name, "all");
  EXPECT_EQ(AsTextRecord(page.At(1))->characters, "two");
}

TEST_F(FormReaderTest, LinksTheMembersOfAGroup) {
  TestFormWriter writer;
  writer.EndPage();
  writer.Group("columns", {0, 0, 100, 300});
  writer.Variable({.name = "left", .bounds = {0, 0, 50, 100}, .displayType = kArrayDisplay});
  // Affects the variables after it, so the two lists have fonts of different size and the shared
  // row height is decided by the right one.
  writer.Font(0, 24);
  writer.Variable({.name = "right", .bounds = {0, 100, 90, 300}, .displayType = kArrayDisplay});
  writer.Variable({.name = "radio", .displayType = kRadioButtonDisplay});
  writer.EndGroup();
  writer.Variable({.name = "alone", .displayType = kRadioButtonDisplay});
  writer.EndPage();
  const auto form = Read(writer);
  ASSERT_TRUE(form);
  EXPECT_EQ(form->parts[1].size(), 5u) << "the group and its members stand in one row";

  const ActiveObjectRecord &left = Active(*form, "left"), &right = Active(*form, "right");
  // The link runs from the right list to the left one, which ends the chain. The last list has the
  // scroll bar.
  EXPECT_EQ(right.nextArea, &left);
  EXPECT_EQ(left.nextArea, nullptr);
  EXPECT_TRUE(right.showsScrollBar && !left.showsScrollBar);
  EXPECT_EQ(left.rowHeight, right.rowHeight);
  EXPECT_GE(left.rowHeight, 24);
  // Linked lists end at the same height: the left one grows from 50 to the 90 of its neighbour.
  EXPECT_EQ(left.bounds.bottom, 90);
  // Radio buttons in a group get a number that joins them; outside a group it is 0.
  EXPECT_NE(Active(*form, "radio").radioGroup, 0);
  EXPECT_EQ(Active(*form, "alone").radioGroup, 0);
}

TEST_F(FormReaderTest, GivesEntryRulesToTheNextObjectAlone) {
  TestFormWriter writer;
  writer.EndPage();
  writer.Chunk("SATT"_4, [](ByteWriter& w) {
    w.U16(7), w.U8(1), w.U8(0), w.U16(0xFFFF), w.U8(1), w.U8(1), w.U16(0xFFFF);
    // The greater limit is stored before the lesser one. The number is an 80-bit extended:
    // exponent 0x4000 - 0x3FFF = 1 and mantissa 0xC8 / 0x80 = 1.5625 make 1.5625 * 2 = 3.125.
    w.U8(EntryLimit::kReal), w.U8(0), w.Bytes(FromHex("4000C800000000000000"));  // 3.125
    w.U8(EntryLimit::kDate), w.U8(0), w.U16(1), w.U16(2), w.U16(2003), w.U32(0);
    w.U8(1), w.U8(0), w.PString("#D"), w.PString("&9##"), w.U8(1), w.U8(4);
  });
  // Stands between the rules and their object on purpose: a text can't take entry rules and must
  // not use them up.
  writer.Text("between", {0, 0, 10, 10});
  writer.Variable({.name = "ruled"});
  // Works the other way round from the rules: the choices belong to the variable before them, so
  // \"ruled\" gets both strings and \"free\" gets none.
  writer.Chunk("DfSt"_4,
               [](ByteWriter& w) { w.U32("STR#"_4), w.U16(2), w.PString("a"), w.PString("b"); });
  writer.Variable({.name = "free"});
  writer.EndPage();
  const auto form = Read(writer);
  ASSERT_TRUE(form);
  const ActiveObjectRecord& ruled = Active(*form, "ruled");
  ASSERT_TRUE(ruled.entry && ruled.choices);
  EXPECT_EQ(*ruled.entry, (DisplayAttributes{.choiceList = 7,
                                             .minimum = {EntryLimit::kDate, 0, {1, 2, 2003}},
                                             .maximum = {EntryLimit::kReal, 3.125, {}},
                                             .isMandatory = true,
                                             .selectsSeveralRows = true,
                                             .verticalScrollBar = true,
                                             .defaultValue = "#D",
                                             .filter = "&9##"}));
  EXPECT_EQ(ruled.choices->size(), 2u);
  EXPECT_EQ(ruled.choices->back(), "b");
  EXPECT_FALSE(Active(*form, "free").entry || Active(*form, "free").choices);
}

TEST_F(FormReaderTest, MakesRecordsOfShapes) {
  TestFormWriter writer;
  writer.EndPage();
  writer.Drawing(0x123456, 0xFFFF00FF, 1, 0);
  writer.Chunk("RECT"_4, [](ByteWriter& w) { TestFormWriter::Bounds(w, {1, 2, 3, 4}); });
  writer.Drawing(0, 0);
  // Top 50 lies below bottom 10, so the line rises. The record keeps this as a flag and puts the
  // bounds in order, 10 to 50.
  writer.Chunk("LINE"_4, [](ByteWriter& w) { TestFormWriter::Bounds(w, {50, 0, 10, 40}); });
  // A level line has no height; its bottom moves from 7 to 8 so that there is something to draw.
  writer.Chunk("LINE"_4, [](ByteWriter& w) { TestFormWriter::Bounds(w, {7, 0, 7, 40}); });
  writer.EndPage();
  const auto form = Read(writer);
  ASSERT_TRUE(form);
  const FormChain page = FormRootGetPart(form.get(), 1);
  const ShapeRecord &rect = *AsShapeRecord(page.At(0)), &rising = *AsShapeRecord(page.At(1));
  EXPECT_TRUE(rect.isFilled && !rect.hasFrame);
  EXPECT_EQ(rect.foreColour, 0x123456);
  EXPECT_EQ(rect.backColour, 0xFFFFFF);
  EXPECT_TRUE(rising.IsRising() && rising.hasFrame);
  EXPECT_EQ(rising.bounds, (Rect{10, 0, 50, 40}));
  EXPECT_EQ(page.At(2)->bounds, (Rect{7, 0, 8, 40})) << "as thick as its pen";
}

TEST_F(FormReaderTest, RefusesDamagedForms) {
  // One page is announced but none is ended. The next form does the reverse and ends three pages
  // where the header says 0; both must be refused.
  TestFormWriter noPages(1);
  EXPECT_FALSE(Read(noPages));
  TestFormWriter tooMany(0);
  for (int page = 0; page < 3; ++page) tooMany.EndPage();
  EXPECT_FALSE(Read(tooMany));
  TestFormWriter onlyShared(0);
  onlyShared.EndPage();
  const auto form = Read(onlyShared);
  ASSERT_TRUE(form);
  // A form with nothing but the shared page still has one page to show.
  EXPECT_EQ(form->PageCount(), 1);

  TestFormWriter writer;
  writer.Variable({.name = "object", .title = "title"});
  writer.EndPage();
  writer.Group("group", {0, 0, 1, 1});
  writer.Text("text", {0, 0, 10, 10});
  writer.EndGroup();
  writer.EndPage();
  const OwnedHandle whole = writer.Finish();
  const std::string bytes(*whole, static_cast<size_t>(GetHandleSize(whole.get())));
  // Cutting the form anywhere must make it unreadable, in contrast to a reader that keeps what it
  // has read so far.
  for (size_t size = 0; size < bytes.size(); ++size) {
    const OwnedHandle cut(NewHandleOf(bytes.data(), size));
    EXPECT_FALSE(ReadFormFromIFF(cut.get(), true)) << size;
    std::string changed = bytes;
    // Turns over the eight bits of one byte at a time. The result isn't checked, since a changed
    // colour or letter still gives a readable form; the reader just has to return.
    changed[size] = static_cast<char>(~changed[size]);
    ReadFormFromIFF(OwnedHandle(NewHandleOf(changed.data(), changed.size())).get(), true);
  }
}

}  // namespace
}  // namespace zv
