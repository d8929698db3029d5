// Values of the language, in the form that plug-ins get too: a type, flags and the datum.
#pragma once

#include <cstdint>

#include "toolbox/core/pstring.h"
#include "zvvalue.h"

namespace zv {

using TypedValue = ZvValue;
using PointerRecord = ZvPointer;  // what a pointer points at

enum VariableScope : uint8_t {
  kLocalScope = 0,
  kProcessScope = 1,
  kInterprocessScope = 2,
};

constexpr int32_t kNoElement = -1;

// Compiled variables have no names. In place of one stands a length byte of 5, a tag and a number.
enum CompiledReferenceTag : uint8_t {
  kInterprocessOffset = 1,
  kCompiledAddress = 3,  // a number from AddrToRef
  kProcessOffset = 7,
};

// A variable, or an element of an array.
struct VariableRef {
  PStr<31> name;
  int32_t element = kNoElement;
  int32_t secondElement = kNoElement;  // in the row `element` of a two-dimensional array
  uint8_t scope = kLocalScope;
  int32_t call = 0;  // the method call that a local variable belongs to; 0: the running one
};

}  // namespace zv
