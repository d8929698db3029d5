// Elements of arrays as the language reads, writes, declares and searches them. What can't be done
// is a runtime error of the statement that is being evaluated, and changes nothing.
//
// The bytes of a BLOB can be used as the elements of an array of numbers, from 0.
#pragma once

#include "lang/values/array_value.h"

namespace zv {

enum RuntimeErrorCode : int16_t {
  kNotAnArrayError = 52,
  kIndexError = 53,
  kElementTypeError = 54,
  kDeclaredOtherwiseError = 61,
};

// The value is a copy, but a whole row of a two-dimensional array shares the memory of the row.
// ReleaseElementValue knows the difference. `second`: in the row; kNoElement: the row itself.
void GetArrayElementValue(const TypedValue& array, int32_t index, int32_t second,
                          TypedValue& value);
void ReleaseElementValue(TypedValue& value);

// Numbers convert. The array copies what it keeps; a whole row takes the array over.
bool SetArrayElementValue(TypedValue& array, int32_t index, int32_t second,
                          const TypedValue& value);

struct ArrayDeclaration {
  uint8_t type = kZvUndefined;  // of the elements, or of the array; undefined: as it is
  int32_t count = 0;
  int16_t stringLength = 0;  // 0: texts instead of strings
  bool recreate = false;     // nothing of the old elements stays
  bool quiet = false;        // failures are not reported
};
// False: there is no array of that type, or no memory for it.
bool DeclareArrayValue(TypedValue& value, const ArrayDeclaration& declaration);

// The first equal element from `start` on, -1: none. With a count, all of them are counted and the
// last one is answered.
int32_t FindInArray(const TypedValue& array, const TypedValue& value, int32_t start,
                    int32_t* count = nullptr);

}  // namespace zv
