/*
 * Checks that label documents are read, written and refused correctly, and that changes to a
 * design can be undone. Labels go through WriteLabelDocument to bytes and through
 * ReadLabelDocument back, and most comparisons are made on those bytes. The Document class builds
 * files by hand, in either byte order and in older layouts, to test the reader apart from the
 * writer. The random tests use fixed seeds, so a failure can be repeated.
 */
#include "labels/label_document.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "labels/label_design.h"
#include "labels/label_elements.h"
#include "platform/base/bytes.h"
#include "tests/support/damage.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

class LabelDocument : public testing::Test {
 protected:
  LabelDocument() { OpenTestResources(); }
};

LabelPicture SomePicture() {
  constexpr char kPicture[] = {0, 12, 0, 0, 0, 0, 0, 20, 0, 30, 0x11, 1};
  return LabelPicture(NewHandleOf(kPicture, sizeof kPicture), HandleDisposer());
}

// Sets many values and adds one element of each of four kinds. Tests rely on the order: the text
// is element 0 and the element with two fields is element 3.
Label FullLabel() {
  Label label;
  label.width = 281;
  label.across = 3;
  label.margins.left = 13;
  label.firstLabel = 5;
  label.unit = LabelUnit::kMillimetres;
  label.methodName = "PrintBadge";
  const LabelLook look;
  AddTextElement(label, look, "Visitor", Point{20, 10});
  AddShapeElement(label, look, LabelKind::kLine, {5, 5, 9, 100}, kRisingLine);
  AddPictureElement(label, look, SomePicture());
  AddFieldElement(label, look, {1, 2}, 0, Point{40, 10});
  AddFieldToElement(label.elements.back(), {2, 3, true}, 0);
  label.elements.back().format = "###0";
  DeselectAllLabelElements(label);
  return label;
}

// What others write, in either byte order.
class Document {
 public:
  // The count is written as given, whatever is added later, so a test can declare 501 or -1
  // elements.
  explicit Document(std::endian order, int16_t version, int16_t count) : fOrder(order) {
    ByteWriter head(order);
    head.U16(static_cast<uint16_t>(version));
    head.U16(static_cast<uint16_t>(count));
    Add("Desc"_4, head.View());
  }

  void Add(uint32_t id, std::string_view data) {
    ByteWriter chunk(fOrder);
    chunk.U32(id);
    chunk.U32(static_cast<uint32_t>(data.size()));
    chunk.Bytes(data);
    // The pad byte is not part of the size written above: "abc" has size 3 but takes 12 bytes with
    // its header.
    if (data.size() % 2) chunk.U8(0);
    fChunks += chunk.View();
  }
  // The label has its corner there in the window of its editor.
  void AddSheet(int16_t top, int16_t left) {
    ByteWriter sheet(fOrder);
    sheet.Zeros(40);
    // Adding 0 turns top and left into int, as the list needs one type for its four sides.
    for (const int side : {top + 0, left + 0, top + 113, left + 255})
      sheet.U16(static_cast<uint16_t>(side));
    sheet.Zeros(8 + 4 + 6);
    for (const int number : {255, 113, 3, 7, 2}) sheet.U16(static_cast<uint16_t>(number));
    // Fills up to a fixed offset, so the number after it stays in place whatever is written
    // before.
    sheet.Zeros(230 - sheet.Size());
    sheet.U32(5);
    sheet.Zeros(256);
    Add("Bloc"_4, sheet.View());
  }

  std::string Bytes() const {
    ByteWriter form(fOrder);
    form.U32("FORM"_4);
    // Counts the type that follows but not FORM and the size itself.
    form.U32(static_cast<uint32_t>(fChunks.size() + 4));
    form.U32("ETIZ"_4);
    form.Bytes(fChunks);
    return std::string(form.View());
  }

  const std::endian fOrder;

 private:
  std::string fChunks;
};

void WriteRect(ByteWriter& out, const Rect& rect) {
  for (const int16_t side : {rect.top, rect.left, rect.bottom, rect.right})
    out.U16(static_cast<uint16_t>(side));
}

// Writing the label again must give the same bytes, which also covers values that are not checked
// one by one. A label without elements has to come back too.
TEST_F(LabelDocument, ComesBackAsItWas) {
  const std::string stored = WriteLabelDocument(FullLabel());
  Label label;
  ASSERT_EQ(ReadLabelDocument(stored, label), 0);
  EXPECT_EQ(WriteLabelDocument(label), stored);
  ASSERT_EQ(label.elements.size(), 4u);
  EXPECT_EQ(label.elements[0].text, "Visitor");
  EXPECT_EQ(label.elements[0].bounds.top, 20);
  EXPECT_EQ(label.elements[3].fields, (std::vector<LabelFieldRef>{{1, 2}, {2, 3, true}}));
  EXPECT_EQ(label.firstLabel, 5);
  EXPECT_EQ(label.unit, LabelUnit::kMillimetres);

  label.elements.clear();
  label.width = 99;
  Label empty;
  ASSERT_EQ(ReadLabelDocument(WriteLabelDocument(label), empty), 0);
  EXPECT_EQ(empty.width, 99);
}

TEST_F(LabelDocument, OthersOfEitherByteOrder) {
  for (const std::endian order : {std::endian::big, std::endian::little}) {
    Document document(order, 67, 1);
    document.AddSheet(60, 100);
    document.Add("TEXT"_4, "abc");
    ByteWriter element(order);
    WriteRect(element, {52, 40, 62, 90});  // in the window: 70, 110
    element.Zeros(16);
    element.U8(1);
    element.U16(3);
    element.Zeros(42 + 42 + 5 * 2);
    element.U16(14);
    element.U16(1);
    element.U16(1);
    // The element must have its full 151 bytes; as that is odd, Add appends a pad byte.
    element.Zeros(151 - element.Size());
    document.Add("Elem"_4, element.View());
    Label label;
    ASSERT_EQ(ReadLabelDocument(document.Bytes(), label), 0);
    EXPECT_EQ(label.width, 255);
    EXPECT_EQ(label.firstLabel, 3);
    EXPECT_EQ(label.down, 7);
    EXPECT_EQ(label.unit, LabelUnit::kMillimetres);
    ASSERT_EQ(label.elements.size(), 1u);
    const LabelElement& read = label.elements.front();
    EXPECT_EQ(read.text, "abc");
    EXPECT_EQ(read.fontSize, 14);
    EXPECT_EQ(read.justification, 1);
    // The sheet has its corner at 60, 100 in the window, so the element at 70, 110 lies at 10, 10
    // on the label. Its right side is 90 + 70 - 100 = 60.
    EXPECT_EQ(read.bounds.top, 10);
    EXPECT_EQ(read.bounds.left, 10);
    EXPECT_EQ(read.bounds.right, 60);
  }
}

TEST_F(LabelDocument, TheFirstVersionHasFieldsInsideItsElements) {
  Document document(std::endian::big, 6, 1);
  document.AddSheet(18, 70);
  ByteWriter element;
  WriteRect(element, {28, 35, 38, 85});
  element.Zeros(17);
  element.PStringSlot("", 256);
  element.Zeros(84);
  for (const int16_t number : {0, 0, 0, 0, 0, 12, 0, 7, 0, 0, 0})
    element.U16(static_cast<uint16_t>(number));
  // Five pairs of table and field. Pairs of zeros are empty places and are left out, and a
  // negative field is its number with the flag set: 4, -1 is read as {4, 1, true}.
  for (const int16_t number : {0, 0, 3, 2, 0, 0, 4, -1, 0, 0})
    element.U16(static_cast<uint16_t>(number));
  element.Zeros(16);
  document.Add("Elem"_4, element.View());
  Label label;
  ASSERT_EQ(ReadLabelDocument(document.Bytes(), label), 0);
  ASSERT_EQ(label.elements.size(), 1u);
  EXPECT_EQ(label.elements[0].fields, (std::vector<LabelFieldRef>{{3, 2}, {4, 1, true}}));
  // The stored left side is 35 and the sheet's is 70, so 45 is added across in this version; down,
  // 28 - 18 gives 10 directly.
  EXPECT_EQ(label.elements[0].bounds.left, 10);
  EXPECT_EQ(label.elements[0].bounds.top, 10);
}

TEST_F(LabelDocument, WhatIsNoLabelLeavesTheOpenOne) {
  Label label = FullLabel();
  const std::string before = WriteLabelDocument(label);
  std::string other = before;
  // Bytes 8 to 11 are the type of the group, behind FORM and its size.
  other.replace(8, 4, "REPT");
  for (const std::string& bytes :
       {std::string(), std::string("FORM"), other, Document(std::endian::big, 66, 1).Bytes(),
        Document(std::endian::big, 67, 501).Bytes(), Document(std::endian::big, 67, -1).Bytes()}) {
    // A failed read must not have touched the label, not even in part, so it still writes the same
    // bytes.
    EXPECT_NE(ReadLabelDocument(bytes, label), 0);
    EXPECT_EQ(WriteLabelDocument(label), before);
  }
  for (size_t length = 0; length < before.size(); length += 7) {
    if (length == 978 || length == 986) continue;
    EXPECT_NE(ReadLabelDocument(before.substr(0, length), label), 0) << length;
  }
  EXPECT_EQ(WriteLabelDocument(label), before);
  std::mt19937 random(5);
  for (int i = 0; i < 300; ++i) {
    // Damaged bytes may be read or refused, so the result is not looked at. Either way the label
    // must keep at least one column and one unit of width, and its first label must be on the
    // page.
    Label damaged = label;
    ReadLabelDocument(Damaged(before, random), damaged);
    EXPECT_GE(damaged.across, 1);
    EXPECT_GE(damaged.width, 1);
    EXPECT_LE(damaged.firstLabel, damaged.CountPerPage());
  }
}

// Two lines: a name, and two fields beside each other.
TEST_F(LabelDocument, LabelsOfLongAgo) {
  // Such a record has no chunks, just fixed places: 138 bytes in front and 20 lines of 42, each a
  // count, ten fields and ten tables, 978 in all.
  ByteWriter record;
  record.U16(2);
  record.Zeros(4 + 120 + 8);
  record.U16(8);
  record.U16(3);
  for (int line = 0; line < 20; ++line) {
    const int count = line < 2 ? line + 1 : 0;
    record.U16(static_cast<uint16_t>(count));
    for (int i = 0; i < 10; ++i) record.U16(static_cast<uint16_t>(i < count ? line + i + 1 : 0));
    for (int i = 0; i < 10; ++i) record.U16(1);
  }
  ASSERT_EQ(record.Size(), 978u);
  Label label;
  ASSERT_EQ(ReadLabelDocument(record.View(), label), 0);
  EXPECT_EQ(label.down, 8);
  EXPECT_EQ(label.across, 3);
  EXPECT_EQ(label.labelsPerRecord, 1);
  ASSERT_EQ(label.elements.size(), 2u);
  EXPECT_EQ(label.elements[1].fields, (std::vector<LabelFieldRef>{{1, 2}, {1, 3}}));
  // The lines become elements below each other that do not overlap and end within the label.
  EXPECT_LE(label.elements[0].bounds.bottom, label.elements[1].bounds.top);
  EXPECT_LE(label.elements[1].bounds.bottom, label.height);
}

TEST_F(LabelDocument, AnyChangesCanBeTakenBackAndDoneAgain) {
  LabelDesign design(1, FullLabel());
  std::vector<std::string> states{WriteLabelDocument(design.label)};
  std::mt19937 random(7);
  for (int i = 0; i < 200; ++i) {
    SelectAllLabelElements(design.label, false);
    for (LabelElement& element : design.label.elements) element.isSelected = random() % 2;
    const auto tool = static_cast<int16_t>(kAlignRight + random() % 11);
    // Deletes only while more than three elements are left, so the tools keep something to work
    // on.
    if (random() % 4 == 0 && design.label.elements.size() > 3)
      design.Delete();
    else if (random() % 4 == 0)
      AddTextElement(design.label, design.look, std::to_string(i)),
          design.Changed(LabelChange::kAdd);
    else
      design.UseTool(tool);
    const std::string now = WriteLabelDocument(design.label);
    // A tool that moves nothing makes no step to undo, so it may add no state here either; the two
    // must match one to one.
    if (now != states.back()) states.push_back(now);
  }
  ASSERT_GT(states.size(), 50u);
  // Starts at the state before the last one and ends at 0, the label as it was opened.
  for (size_t i = states.size() - 1; i-- > 0;) {
    design.Undo();
    ASSERT_EQ(WriteLabelDocument(design.label), states[i]) << i;
  }
  EXPECT_FALSE(design.History().CanUndo());
  while (design.History().CanRedo()) design.Redo();
  EXPECT_EQ(WriteLabelDocument(design.label), states.back());
}

}  // namespace
}  // namespace zv
