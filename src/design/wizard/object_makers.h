// Makes the objects of one generated form, each with the style that the recipe has for it. Names
// follow when the form is complete.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "data/structure/table_definition.h"
#include "design/wizard/build_form.h"
#include "forms/model/layout/layout_object.h"

namespace zv {

using NewObjects = std::vector<std::unique_ptr<LayoutObject>>;  // from the back to the front

// One line of text, as a style shows it, with some room for other fonts.
struct TextExtent {
  int32_t width = 0, height = 0;
};
TextExtent MeasureText(PView text, const StyleElement* style);

void AppendObjects(NewObjects& objects, NewObjects more);
void OffsetObjects(NewObjects& objects, int32_t dh, int32_t dv);
Rect BoundsOfObjects(const NewObjects& objects);  // all 0: there are none

// The five tones of all styles that have colours, and the hairlines of lists.
constexpr int32_t kLineTone = 0xC8CDD2, kBandTone = 0xDDE3EA, kGroundTone = 0xF4F6F8,
                  kRowTone = 0xFFFFFF, kStrongTone = 0x4A6A8A, kHairlineTone = 0xE6E6E6;

class FormMaker {
 public:
  FormMaker(const AFormSample& sample, TableDefinition table) : fSample(sample), fTable(table) {}
  FormMaker(const FormMaker&) = delete;
  FormMaker& operator=(const FormMaker&) = delete;

  const AFormSample& Sample() const { return fSample; }
  void HasOnePage() { fSample.Set(kSeveralPages, false); }  // nobody needs to know which one it is
  TableDefinition Table() const { return fTable; }
  const StyleElement* Style(StyleElementNumber element) const;  // that of the form's kind

  // As wide and high as the text needs, with some room for other fonts. It begins at 0, 0.
  std::unique_ptr<StaticTextObject> MakeText(PView text, const StyleElement* style) const;
  // The name of the field, which follows when that changes (kDynamicNames).
  std::unique_ptr<StaticTextObject> MakeLabel(ChosenField field, bool isHeading) const;
  std::unique_ptr<FieldObject> MakeField(ChosenField field, const Rect& bounds) const;
  // Of the fields that aren't shown, those that number the records: a new one would have 0 again.
  NewObjects MakeHiddenNumbers(std::span<const ChosenField> shown, int16_t top) const;
  // Into the rectangle, in the middle of its height; smaller when it is too low. Null without
  // kWithTitle.
  std::unique_ptr<StaticTextObject> MakeTitle(const Rect& place) const;
  std::unique_ptr<GroupBoxObj> MakeGroupBox(const Rect& bounds, PView title) const;

  // Lines have no height or no width. On paper they are as thin as it can.
  std::unique_ptr<LineObject> MakeLine(const Rect& ends, int32_t colour) const;
  // A painted area; with a line around it, if the colour isn't kNoLine.
  static constexpr int32_t kNoLine = -100;
  std::unique_ptr<RectObject> MakeRect(const Rect& bounds, int32_t colour,
                                       int32_t line = kNoLine) const;
  // An empty frame; `border`: one of the looks' own; 0: a line.
  std::unique_ptr<RectObject> MakeFrame(const Rect& bounds, int32_t colour,
                                        int16_t border = 0) const;

  // A picture of the library below 0, of the program above. Null: there is none. In its own size.
  std::unique_ptr<LibraryImageObject> MakePicture(int16_t number) const;
  // The recipe's picture behind everything; null: it has none.
  std::unique_ptr<LibraryImageObject> MakeBackground(const Rect& bounds) const;

  // One of the texts of a head (kRecordNumberText and so on) at the left or right of the place, in
  // the middle of its height. Null when the place is empty.
  std::unique_ptr<VarObject> MakeHeadText(const Rect& place, int16_t action, bool isAtRight);
  // Between two columns: users drag it. `column` counts from 1.
  std::unique_ptr<VarObject> MakeDivider(const Rect& place, int16_t column) const;

  // The action's method for this table.
  std::string MethodOf(const AButtonAction& action) const;
  // What buttons and pictures want from the database.
  std::vector<ButtonNeed>& Needs() { return fNeeds; }

 private:
  AFormSample fSample;
  const TableDefinition fTable;
  std::vector<ButtonNeed> fNeeds;
};

// What the options put into a head besides the title: at its one end, in this order, and what
// stands at the other end; 0: nothing.
std::vector<int16_t> HeadTexts(const AFormSample& sample);
int16_t DateTextOfHead(const AFormSample& sample);

}  // namespace zv
