/*
 * Decides from a column's settings and the type of its array what its cells are, and turns array
 * elements into values, formats, texts and choices. KindOfCells makes the choice between text,
 * list, check box and picture. CellValue reads an element, and WriteCellText turns such a value
 * into what the user sees, with the format that FormatOfCells picks for its type. ChoicesOfCells
 * looks for its list in the same order as KindOfCells, so the two have to change together.
 */
#include "forms/grid/cell_kind.h"

#include "data/lists/choice_lists.h"
#include "forms/look/look_context.h"
#include "forms/model/runtime/value_text.h"
#include "lang/interp/process/variable_table.h"
#include "lang/interp/values/string_list_reference.h"
#include "lang/values/array_value.h"
#include "toolbox/core/typed_values.h"

namespace zv {
namespace {

// Time arrays are not among them, so the setting that shows numbers as check boxes leaves them
// alone.
bool HoldsNumbers(const TypedValue& array) {
  return array.type == kZvRealArray || array.type == kZvIntegerArray ||
         array.type == kZvLongintArray || array.type == kZvInteger64Array;
}

PStr<255> TextOfCode(uint8_t code) {
  // The code becomes the character itself: 4 gives a string with the one character 0x04, not the
  // digit "4".
  return std::string_view(reinterpret_cast<const char*>(&code), 1);
}

}  // namespace

CellKind KindOfCells(const GridColumn& column, const TypedValue* array) {
  if (!array) return CellKind::kNothing;
  // The type of the array goes before the settings: booleans and pictures return here, so lists
  // set for their columns have no effect on the kind.
  switch (array->type) {
    case kZvBooleanArray:
      if (column.format.booleans == GridBooleans::kCheckBox) return CellKind::kCheckBox;
      return column.format.booleans == GridBooleans::kTexts ? CellKind::kList : CellKind::kNothing;
    case kZvPictureArray: return CellKind::kPicture;
    case kZvArray2D:
    case kZvPointerArray:
    case kZvBlobArray: return CellKind::kNothing;
    default: break;
  }
  if (column.showsNumbersAsCheckBoxes && HoldsNumbers(*array)) return CellKind::kCheckBox;
  // A column with both lists counts as one with a required list, so its cells can't be typed into.
  if (column.requiredList > 0) return CellKind::kList;
  return column.choiceList > 0 ? CellKind::kTextWithList : CellKind::kText;
}

TypedValue CellValue(const GridColumn& column, const TypedValue& array, int32_t row) {
  TypedValue value;
  MakeUndefined(value);
  // Row 0 passes, as arrays have an element 0 before their first row; the last valid row is count
  // itself.
  if (!array.array.elements || row < 0 || row > array.array.count) return value;
  value.type = GetArrayType(array.type)->element;
  switch (array.type) {
    case kZvRealArray: value.real = ElementAt<double>(array, row); break;
    case kZvIntegerArray: value.integer = ElementAt<int16_t>(array, row); break;
    case kZvTimeArray:
    case kZvLongintArray:
      value.longint = ElementAt<int32_t>(array, row);
      // A longint array may stand for times. The bits stay as they are, and only the type changes,
      // so that the value gets the time format and is set to the right.
      if (column.kind == GridArrayKind::kTime) value.type = kZvTime;
      break;
    case kZvInteger64Array: value.integer64 = ElementAt<int64_t>(array, row); break;
    case kZvDateArray: value.date = ElementAt<ZvDate>(array, row); break;
    case kZvTextArray: value.text = ElementAt<ZvText>(array, row); break;
    case kZvStringArray:
      value.type = kZvAlpha;
      PBuffer(value.alpha).Assign(ArrayElementText(array, row));
      break;
    case kZvPictureArray:
      value.bytes.data = ElementAt<ZvHandle>(array, row);
      value.bytes.size = value.bytes.data ? GetHandleSize(value.bytes.data) : 0;
      break;
    case kZvBooleanArray: value.boolean = GetArrayBit(array, row); break;
    // Takes back the type that was set before the switch, so that no value claims a type without
    // having its data.
    default: MakeUndefined(value);
  }
  return value;
}

bool IsText(const TypedValue& cell) {
  return cell.type == kZvAlpha || cell.type == kZvText || cell.type == kZvString;
}

bool IsSame(const TypedValue& a, const TypedValue& b) {
  // Two texts are compared by their characters even if one is alpha and the other text; any other
  // pair is left to ValuesDiffer.
  return IsText(a) && IsText(b) ? ValueText(a) == ValueText(b) : !ValuesDiffer(a, b);
}

// --- Formats ---

uint8_t StoredPictureFormat(uint8_t code) {
  // Code 4 and all unknown codes are stored as 1. LanguagePictureFormat is the way back for 1, 2,
  // 4, 5, 6 and 7, so a change here needs its counterpart there.
  switch (code) {
    case 1: return 2;
    case 2: return 5;
    case 5: return 4;
    case 6: return 6;
    case 7: return 3;
    default: return 1;
  }
}

uint8_t LanguagePictureFormat(uint8_t stored) {
  switch (stored) {
    case 1: return 4;
    case 3: return 7;
    case 4: return 5;
    case 5: return 2;
    case 6: return 6;
    // Stored 2 is the command's 1. Any other value without a case, such as 0, reads as 2.
    default: return stored == 2 ? 1 : 2;
  }
}

PStr<255> FormatOfCells(const GridColumn& column, uint8_t valueType) {
  const GridFormat& format = column.format;
  switch (valueType) {
    case kZvReal:
    case kZvInteger:
    case kZvLongint:
    case kZvInteger64: return format.number;
    case kZvTime: return TextOfCode(format.time);
    case kZvDate: return TextOfCode(format.date);
    case kZvPicture: return TextOfCode(LanguagePictureFormat(format.picture));
    case kZvAlpha:
    case kZvText: return format.text;
    case kZvBoolean: {
      if (format.booleans != GridBooleans::kTexts) return format.checkBoxTitle;
      PStr<255> both;
      // Both texts go into one format, the one for true first: "Yes" and "No" give "Yes;No".
      ConcatPascalStrings(both, {format.trueText.View(), ";", format.falseText.View()});
      return both;
    }
    default: return {};
  }
}

void WriteCellText(const GridColumn& column, const TypedValue& value, const VIntlMgr& converter,
                   VString& text, int16_t* justification) {
  if (justification) *justification = kJustOfSystem;
  if (value.type == kZvBoolean) {
    // Booleans never reach FormatOfCells here. Their text may be a reference into a string list,
    // which is resolved before it shows, and they keep the default justification.
    const PView chosen = value.boolean ? column.format.trueText : column.format.falseText;
    text.SetChars(ResolveStringListReference(chosen).View(), kMacCharSet, &converter);
    return;
  }
  const bool isDate = value.type == kZvDate;
  // A date with a zero in any part is treated as empty and shows nothing, but is still justified
  // like other dates below.
  if (isDate && (value.date.day == 0 || value.date.month == 0 || value.date.year == 0)) {
    text.Empty();
  } else {
    WriteFormattedValue(value, FormatOfCells(column, value.type), converter, text, justification);
  }
  // This comes after WriteFormattedValue, which is handed the same pointer, so dates and times end
  // up on the right whatever it wrote there.
  if (justification && (isDate || value.type == kZvTime)) *justification = kJustRight;
}

std::vector<PStr<255>> ChoicesOfCells(const GridColumn& column, const TypedValue* array) {
  // The text for true is always the first choice and the one for false the second; lists set for
  // the column are not looked at.
  if (array && array->type == kZvBooleanArray)
    return {ResolveStringListReference(column.format.trueText),
            ResolveStringListReference(column.format.falseText)};
  ChoiceList list;
  std::vector<PStr<255>> choices;
  const int16_t id = column.requiredList > 0 ? column.requiredList : column.choiceList;
  // Without a list, or when it can't be loaded, the choices stay empty and the caller gets no
  // error.
  if (id > 0 && LoadChoiceList(id, list) == 0) {
    const bool areNumbers = array && HoldsNumbers(*array);
    for (const ChoiceItem& item : list.items)
      choices.push_back(areNumbers ? ChoiceAsTypedNumber(item.text) : PStr<255>(item.text));
  }
  return choices;
}

}  // namespace zv
