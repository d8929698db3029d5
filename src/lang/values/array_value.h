// Arrays of the language as values: making, appending, reading, searching. Nothing is reported; for
// elements with the errors of the language see lang/interp/process/array_element.h.
//
// Elements are numbered from 1. Element 0 exists too, and only the language uses it.
#pragma once

#include <span>

#include "lang/values/array_type.h"
#include "lang/values/value_ops.h"
#include "toolbox/core/value.h"

namespace zv {

// Each makes an empty array. What the value held is not released. Without memory it is undefined.
void InitRealArrayValue(TypedValue& value);
void InitIntegerArrayValue(TypedValue& value);
void InitLongintArrayValue(TypedValue& value);
void InitDateArrayValue(TypedValue& value);
void InitTextArrayValue(TypedValue& value);
void InitPictureArrayValue(TypedValue& value);
void InitPointerArrayValue(TypedValue& value);
void InitStringArrayValue(TypedValue& value, int16_t slotSize);
void InitBooleanArrayValue(TypedValue& value);
// Any of them by its type; other types leave the value undefined.
void NewArrayOfType(TypedValue& value, uint8_t arrayType, int16_t slotSize = 0);

// Of all types of arrays. False: there is no memory for it.
bool MakeEmptyArray(TypedValue& value, uint8_t arrayType, int16_t slotSize = 0);

// Makes an empty array of texts, or of numbers, of whatever the value is. An array of that kind
// keeps its type. Compiled code fixes the types of its variables: others stay as they are there.
void EmptyArrayValue(TypedValue& value);
void EmptyNumericArrayValue(TypedValue& value);
// An array that compiled code has declared becomes one. False: the value isn't one of those.
bool MaterializeCompiledArray(TypedValue& value);

// New elements are empty. Fewer release what the last ones own. False: there is no memory for them,
// or the value is no array.
bool ResizeArrayValue(TypedValue& array, int32_t count);

// Each answers false when the array is of another kind or memory is short; nothing changed then.
// Numbers convert into any numeric array.
bool AppendRealArrayElement(TypedValue& array, double number);
bool AppendIntegerArrayElement(TypedValue& array, int16_t number);
bool AppendArrayElement(TypedValue& array, int32_t number);
bool AppendBooleanArrayElement(TypedValue& array, bool boolean);
bool AppendDateArrayElement(TypedValue& array, const DateRecord& date);
bool AppendTextArrayElement(TypedValue& array, PView text);
bool AppendTextArrayElementHandle(TypedValue& array, Handle text);  // copied; null: empty
bool AppendValueToArray(TypedValue& array, const TypedValue& value);

// Where there is no such element, or the array is of another kind, the answer is empty.
bool GetBooleanArrayElement(const TypedValue& array, int32_t index);
void GetDateArrayElement(const TypedValue& array, int32_t index, DateRecord& date);  // or unchanged
int16_t GetIntegerArrayElement(const TypedValue& array, int32_t index);
int32_t GetArrayElementAsLong(const TypedValue& array, int32_t index);  // reals are truncated
double GetArrayElementAsReal(const TypedValue& array, int32_t index);
void GetTextArrayElement(const TypedValue& array, int32_t index, PBuffer text);
void GetStringArrayElement(const TypedValue& array, int32_t index, PBuffer text);  // no texts
void GetTextArrayElementHandle(const TypedValue& array, int32_t index, Handle text);
// The characters themselves, of texts and strings. Good until the array changes.
std::string_view ArrayElementText(const TypedValue& array, int32_t index);

// Nothing happens where there is no such element or the array is of another kind.
void SetTextArrayElement(TypedValue& array, int32_t index, PView text);
void SetTextArrayElementHandle(TypedValue& array, int32_t index, Handle text);  // copied
void SetNumericArrayElement(TypedValue& array, int32_t index, int32_t number);

// -1 for what is no array.
int32_t GetArraySize(const TypedValue& value);

// The first equal element from `start` on; -1: none. The value converts to the array's type, reals
// by truncating.
int32_t FindLongintInArray(const TypedValue& array, int32_t value, int32_t start);
int32_t FindRealInArray(const TypedValue& array, double value, int32_t start);
int32_t FindIntegerInArray(const TypedValue& array, int16_t value, int32_t start);
int32_t FindInTextArray(const TypedValue& array, PView text, int32_t start);

// Empty ones before an element, or behind the last. New rows are like row 0. False: there is no
// memory for them, or the value is no array.
bool InsertArrayElements(TypedValue& array, int32_t before, int32_t count);
// What lies outside the array is ignored. Answers the error of the memory.
OSErr DeleteArrayElements(TypedValue& array, int32_t first, int32_t count);

// Texts longer than 255 characters are cut.
void ZeroTerminatedToLengthPrefixed(const char* text, unsigned char* result);
int32_t LengthPrefixedToZeroTerminated(const unsigned char* text, char* result);

}  // namespace zv
