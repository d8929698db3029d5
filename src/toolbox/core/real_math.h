// Reals as the language compares and rounds them, and blocks of extended reals. For everything else
// there are the C++ library and platform/base/numbers.h.
#pragma once

#include <cstdint>

#include "platform/base/memory.h"

namespace zv {

// With the tolerance of the settings. Mind the order of the last two.
bool RealsNearlyEqual(double a, double b);
bool GreaterReal(double a, double b);   // b exceeds a
bool GreaterReal2(double a, double b);  // a exceeds b

// The whole number below a product or quotient: 29 for 0.29*100, which the computer holds a trace
// below that. Long numbers, as millions in cents, have longer traces.
double FloorWithoutNoise(double x);

// Of all roundings "in the current direction": 0 to nearest, 1 up, 2 down, 3 toward zero.
void SetRoundingMode(int32_t mode);
int16_t RoundToShort(double x);  // the low 16 bits of the rounded number

// New blocks; null, and the last error, when memory is short or there is no source.
OwnedHandle ExtendedHandleToDoubles(Handle extendeds);
OwnedHandle DoubleHandleToExtendeds(Handle doubles);

}  // namespace zv
