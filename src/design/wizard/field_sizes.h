// How large fields are in generated forms.
#pragma once

#include "design/wizard/object_makers.h"

namespace zv {

// With its label, in a form that shows one record.
struct FieldSize {
  TextExtent label;  // width 0: there is none
  TextExtent field;
  int32_t lineHeight = 0;  // of a field with one line
  int32_t inset = 0;       // above a text without a frame, which stands as those with one
  bool isLong = false;     // it uses all the width that it gets
};
FieldSize SizeOfField(const FormMaker& maker, ChosenField field);
// Check boxes bear the name of their field, unless it has to follow when that changes.
bool HasTitledBoxes(const AFormSample& sample);

// A column of a list. None is narrower than its heading.
struct ColumnSize {
  int32_t preferred = 0, minimum = 0, maximum = 0;
  int32_t height = 0;         // of the values
  int32_t headingHeight = 0;  // 0: there is none
};
ColumnSize SizeOfColumn(const FormMaker& maker, ChosenField field);

}  // namespace zv
