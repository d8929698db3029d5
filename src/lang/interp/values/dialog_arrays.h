// Lists in the program's own dialogs: arrays by their names, in the variables of the dialog.
#pragma once

#include <cstdint>
#include <span>

#include "lang/interp/process/variable_table.h"
#include "lang/values/array_value.h"

namespace zv {

// In place of whatever has the name. `slotSize` is for arrays of strings.
void NewNamedArray(VZvVariables& variables, PView name, uint8_t arrayType, int16_t slotSize = 0);
inline void NewNamedTextArray(VZvVariables& variables, PView name) {
  NewNamedArray(variables, name, kZvTextArray);
}
inline void NewNamedLongintArray(VZvVariables& variables, PView name) {
  NewNamedArray(variables, name, kZvLongintArray);
}
inline void NewNamedRealArray(VZvVariables& variables, PView name) {
  NewNamedArray(variables, name, kZvRealArray);
}
inline void NewNamedPictureArray(VZvVariables& variables, PView name) {
  NewNamedArray(variables, name, kZvPictureArray);
}
inline void NewNamedDateArray(VZvVariables& variables, PView name) {
  NewNamedArray(variables, name, kZvDateArray);
}
inline void NewNamedBooleanArray(VZvVariables& variables, PView name) {
  NewNamedArray(variables, name, kZvBooleanArray);
}
inline void NewNamedStringArray(VZvVariables& variables, PView name, int16_t slotSize) {
  NewNamedArray(variables, name, kZvStringArray, slotSize);
}

// Stores into an element, or appends one when the index is outside the array. Nothing happens when
// there is no array of a fitting type.
void AppendToNamedTextArray(VZvVariables& variables, PView name, int32_t index, PView text);
void SetNamedTextArrayElementHandle(VZvVariables& variables, PView name, int32_t index,
                                    Handle text);
void AppendToNamedArrayByIndex(VZvVariables& variables, PView name, int32_t index, int32_t number);
// Stored in whole numbers it is truncated, appended to them it is rounded.
void SetNamedNumericElementReal(VZvVariables& variables, PView name, int32_t index, double number);
void SetNamedDateElement(VZvVariables& variables, PView name, int32_t index,
                         const DateRecord& date);
void SetNamedBooleanElement(VZvVariables& variables, PView name, int32_t index, bool boolean);
void SetNamedPictureElement(VZvVariables& variables, PView name, int32_t index, Handle picture);
void AppendPicturesFromResources(VZvVariables& variables, PView name, std::span<const int16_t> ids);

void DeleteNamedArrayElements(VZvVariables& variables, PView name, int32_t first, int32_t count);
void SortNamedArray(VZvVariables& variables, PView name, bool ascending);

// Each replaces the variable by a new array of texts.
void FillTextArrayFromStringList(VZvVariables& variables, PView name, int16_t id);
// The variable stays when there is no such resource or menu.
void FillTextArrayFromTextList(VZvVariables& variables, PView name, int16_t id);
void FillTextArrayFromMenu(VZvVariables& variables, PView name, int16_t id);

// What the process may see, by titles when asked and there are some.
enum class ListedNames { kOfStructure, kTitles };
void FillTextArrayWithTableNames(VZvVariables& variables, PView name, ListedNames names);
// `types`: of the fields wanted; none: all.
void FillTextArrayWithFieldNames(VZvVariables& variables, PView name, int16_t table,
                                 ListedNames names, std::span<const uint8_t> types = {});

enum class TextPieces : int16_t {
  kLines = 0,
  kFirstCells = 1,  // of every line, what stands before the first tab
  kColumns = 2,     // the cells of a column together, with a tab behind each
  kFirstLine = 3,   // its cells
};
void FillTextArrayFromText(VZvVariables& variables, PView name, std::string_view text,
                           TextPieces pieces);

// A plug-in area of a dialog keeps a number in the variable that its name and "#" make: the current
// element of an array, or a longint.
void SetDialogAreaNumber(VZvVariables& variables, PView area, int32_t number);
int32_t GetDialogAreaNumber(VZvVariables& variables, PView area);

}  // namespace zv
