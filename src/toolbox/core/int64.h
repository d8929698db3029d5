// 8-byte integers of the language: the only place that knows their rules. Sums, differences and
// products wrap.
#pragma once

#include <cstdint>

#include "platform/base/types.h"
#include "toolbox/core/pstring.h"

namespace zv::int64 {

int64_t FromReal(double value);           // rounded; out of range: the nearest limit
int64_t FromText(PView text);             // decimal, "-" in front
double ToReal(int64_t value);             // the nearest one
bool FitsReal(int64_t value);             // as all do up to 2^53
be80 ToExtended(int64_t value);           // which holds all of them
int64_t FromExtended(const be80& value);  // cut; out of range: the nearest limit
int32_t ToLong(int64_t value);            // the low 32 bits
PStr<20> ToText(int64_t value);

int64_t Add(int64_t a, int64_t b);
int64_t Subtract(int64_t a, int64_t b);
int64_t Multiply(int64_t a, int64_t b);
int64_t Divide(int64_t a, int64_t b);   // toward zero; by 0: 0
int64_t Modulo(int64_t a, int64_t b);   // by 0: 0
int32_t Compare(int64_t a, int64_t b);  // -1, 0, 1

}  // namespace zv::int64
