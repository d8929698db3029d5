/*
 * Works out how much room a field needs, in a form for one record (SizeOfField) or as a column of
 * a list (SizeOfColumn). Both look up the field's definition and its style element, and estimate
 * the width from the type and the declared length, not from stored values. Labels and headings are
 * made by the FormMaker and measured from their bounds. A field that is no longer in its table
 * gets a size of zeros.
 */
#include "design/wizard/field_sizes.h"

#include <algorithm>

#include "forms/model/layout/text_styles.h"
#include "forms/model/records/text_metrics.h"
#include "platform/draw/quickdraw_text.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"

namespace zv {
namespace {

struct Characters {
  int32_t letter = 0, digit = 0;
};
// CharWidth measures in the font that is set in the port, so UseFontOf has to come first. Without
// a style the font in use counts.
Characters MeasureCharacters(const StyleElement* style) {
  const FontSaver saver;
  if (style)
    UseFontOf(LookWithStyle(TextLookOf(*style), style->styleSheet ? style->styleSheet : -1));
  return {CharWidth('A'), CharWidth('8')};
}

// In characters of the usual size.
constexpr int32_t kUsualSize = 12, kLetter = 8;
constexpr int32_t kShort = 10, kCapital = 11;  // short texts are often keys in capitals

// A height of 0 stands for one line, which SizeOfField fills in. Widths hold for the usual font
// size: a length of 2 gives 40 instead of 22, 10 gives 110, 30 gives 240, and 80 is held at 320.
TextExtent SizeOfValue(const FieldRecord& field) {
  constexpr int32_t kNarrowest = 40, kWidest = 320, kTextHeight = 68, kPicture = 128;
  switch (field.type) {
    case kAlphaField:
      if (field.length <= kShort) return {std::max(field.length * kCapital, kNarrowest), 0};
      return {std::clamp(field.length * kLetter, kNarrowest, kWidest), 0};
    case kTextField: return {kWidest, kTextHeight};
    case kPictureField: return {kPicture, kPicture};
    case kDateField:
    case kLongintField:
    case kRealField: return {100, 0};
    case kInteger64Field: return {160, 0};
    case kBooleanField: return {18, 0};
    default: return {80, 0};
  }
}

}  // namespace

FieldSize SizeOfField(const FormMaker& maker, ChosenField field) {
  constexpr int32_t kAroundText = 5, kBesideBox = 24, kLinesOnPaper = 8;
  const FieldPlace place = PlaceOfChosenField(maker.Table(), field);
  if (!place) return {};
  const FieldRecord& record = place.definition.Field(place.field);
  const int16_t element = ElementOfField(maker.Sample(), maker.Table(), field);
  const StyleElement* style = maker.Sample().styles.Find(element);
  const TextExtent line = MeasureText("0", style);

  FieldSize size;
  const bool hasFrame = style && style->border != 0;
  size.lineHeight = line.height + (maker.Sample().IsOnPaper() ? 0 : kAroundText);
  // Comes to 3. It is set only on the screen, where lineHeight has the extra 5 as well.
  if (!hasFrame && !maker.Sample().IsOnPaper()) size.inset = (kAroundText + 1) / 2;
  size.isLong = record.type == kTextField;
  if (record.type == kBooleanField) size.inset = 0;
  // The name is part of the box here. Returning early leaves the label's width at 0, by which the
  // layout knows that there is no label. The width is measured in the field's own style and so
  // needs no scaling.
  if (record.type == kBooleanField && HasTitledBoxes(maker.Sample())) {
    size.field = {MeasureText(record.name, style).width + kBesideBox, size.lineHeight};
    return size;
  }
  size.field = SizeOfValue(record);
  const int32_t fontSize = style && !style->styleSheet ? style->size : kUsualSize;
  // A length of 10 in size 18 gives 110 * 18 / 12 = 165. With a style sheet the element's own size
  // isn't used, and the usual one stands in.
  if (record.type != kPictureField) size.field.width = size.field.width * fontSize / kUsualSize;
  if (size.field.height == 0) size.field.height = size.lineHeight;
  if (size.isLong && maker.Sample().IsOnPaper()) size.field.height = kLinesOnPaper * line.height;
  if (maker.Sample().HasLabels()) {
    const auto label = maker.MakeLabel(field, false);
    // Right and bottom serve as width and height, which holds for a label that begins at 0, 0.
    size.label = {label->bounds.right, label->bounds.bottom};
  }
  return size;
}

// Without labels the boxes bear names even if kDynamicNames is set, since nothing else would tell
// what they are.
bool HasTitledBoxes(const AFormSample& sample) {
  return !sample.IsList() && !(sample.HasLabels() && sample.Has(kDynamicNames));
}

ColumnSize SizeOfColumn(const FormMaker& maker, ChosenField field) {
  constexpr int32_t kPicture = 50, kBox = 18;
  const FieldPlace place = PlaceOfChosenField(maker.Table(), field);
  if (!place) return {};
  const FieldRecord& record = place.definition.Field(place.field);
  const StyleElement* style =
      maker.Sample().styles.Find(ElementOfField(maker.Sample(), maker.Table(), field));
  const auto [letter, digit] = MeasureCharacters(style);

  constexpr int32_t kAccents = 1;  // on capitals, which reach above the line in some fonts
  ColumnSize size{.height = MeasureText("0", style).height + kAccents};
  const auto digits = [&](int32_t preferred, int32_t minimum, int32_t maximum) {
    size.preferred = preferred * digit;
    size.minimum = minimum * digit;
    size.maximum = maximum * digit;
  };
  switch (record.type) {
    case kAlphaField:
      // With letters of 8, a length of 30 gives 168 preferred, 64 at least and 240 at most.
      size.preferred = letter * std::max<int32_t>(record.length * 7 / 10, 1);
      size.maximum = letter * std::max<int32_t>(record.length, 1);
      size.minimum = std::min(size.maximum / 2, 8 * letter);
      size.preferred = std::max(size.preferred, size.minimum);
      // Short texts get one fixed width with half a letter to spare: a length of 5 with letters of
      // 8 gives 44 for all three.
      if (record.length <= kShort) size.preferred = size.minimum = size.maximum += letter / 2;
      break;
    case kTextField:
      size.preferred = 30 * letter;
      size.minimum = 10 * letter;
      size.maximum = 80 * letter;
      break;
    case kRealField: digits(9, 6, 12); break;
    case kInteger64Field: digits(20, 12, 20); break;
    case kIntegerField: digits(7, 4, 8); break;
    case kLongintField: digits(11, 7, 11); break;
    case kDateField: digits(10, 10, 10); break;
    case kTimeField: digits(8, 8, 8); break;
    case kPictureField:
      size.preferred = size.minimum = size.maximum = size.height = kPicture;
      break;
    default: size.preferred = size.minimum = size.maximum = kBox; break;
  }
  if (!maker.Sample().HasLabels()) return size;
  const auto heading = maker.MakeLabel(field, true);
  size.headingHeight = heading->bounds.bottom;
  // Raising all three by the same rule keeps their order: a heading of 100 turns 168, 64 and 240
  // into 168, 100 and 240.
  for (int32_t* width : {&size.preferred, &size.minimum, &size.maximum})
    *width = std::max<int32_t>(*width, heading->bounds.right);
  return size;
}

}  // namespace zv
