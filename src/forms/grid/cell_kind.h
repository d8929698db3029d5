// What the cells of a column are. Drawing, clicks, keys and measuring go by it.
#pragma once

#include "forms/model/records/list_box_settings.h"
#include "toolbox/core/string.h"
#include "toolbox/system/intl/text_converter.h"

namespace zv {

enum class CellKind : uint8_t {
  kNothing,
  kText,          // is edited in place
  kTextWithList,  // the same, with choices
  kList,          // one of these texts, and nothing else
  kCheckBox,
  kPicture,
};

CellKind KindOfCells(const GridColumn& column, const TypedValue* array);  // null: there is none

constexpr bool HasEditor(CellKind kind) {
  return kind == CellKind::kText || kind == CellKind::kTextWithList;
}
constexpr bool HasList(CellKind kind) {
  return kind == CellKind::kTextWithList || kind == CellKind::kList;
}

// An element as a value, which shares its memory: read it before anything else runs, never clear
// it. Undefined where there is none.
TypedValue CellValue(const GridColumn& column, const TypedValue& array, int32_t row);
bool IsText(const TypedValue& cell);
bool IsSame(const TypedValue& a, const TypedValue& b);  // of two cells

// Where pictures stand in their cells: commands have other numbers for it.
uint8_t StoredPictureFormat(uint8_t ofCommand);
uint8_t LanguagePictureFormat(uint8_t stored);

// For values of a type, as commands write it.
PStr<255> FormatOfCells(const GridColumn& column, uint8_t valueType);
// As it shows. `justification` follows the type of the value, unless the column has its own.
void WriteCellText(const GridColumn& column, const TypedValue& value, const VIntlMgr& converter,
                   VString& text, int16_t* justification = nullptr);

// The choices of a column, in their order: those of its list, or the two texts of booleans.
std::vector<PStr<255>> ChoicesOfCells(const GridColumn& column, const TypedValue* array);

}  // namespace zv
