// Values of the language as people read and type them: in the debugger, in tips and in lists of
// watched expressions.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "lang/values/value_ops.h"

namespace zv {

// What of a value is meant. Others have no elements.
struct ElementOf {
  enum : int32_t { kWhole = -1, kCurrent = -2 };
  int32_t index = kWhole;   // of an array or of bytes; kCurrent: the number of the current one
  int32_t second = kWhole;  // in that row of a two-dimensional array
  bool operator==(const ElementOf&) const = default;
};

struct DisplayFlags {
  bool quotesTexts = false;
  bool isHexadecimal = false;
  bool showsKind = false;
  bool showsCurrent = false;  // the number of an array's current element
};

// Of any length: the caller cuts it.
std::string FormatValueKindForDisplay(const TypedValue& value, ElementOf element = {},
                                      DisplayFlags how = {});
// Into the type that the value or the element has. False: the text is none, and nothing changed.
bool ParseValueText(std::string_view text, TypedValue& value, ElementOf element = {});

// "Text", or "String(20)" with a length.
std::string GetValueKindName(uint8_t type, int32_t length = 0);
std::string FormatPointerValue(const PointerRecord* pointer);  // null: points at nothing
std::string FormatByteSize(int64_t bytes);

// The type of what an element of the value holds; undefined: there are none.
uint8_t ElementTypeOf(uint8_t arrayType);

}  // namespace zv
