/*
 * Compares reals within the tolerance of the settings, rounds them, and converts blocks of them
 * through one template that sizes the new block from the old.
 */
#include "toolbox/core/real_math.h"

#include <algorithm>
#include <cfenv>
#include <cmath>

#include "platform/base/numbers.h"
#include "toolbox/core/byte_order.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

template <class From, class To>
OwnedHandle Converted(Handle source, void (*convert)(const From*, To*, int64_t)) {
  if (!source) return nullptr;
  const int64_t count = GetHandleSize(source) / static_cast<int64_t>(sizeof(From));
  const int64_t size = count * static_cast<int64_t>(sizeof(To));
  // A size beyond 32 bits goes as -1, so that the cast can't shrink it to less than convert would
  // write.
  OwnedHandle made = NewHandleErr(size > INT32_MAX ? -1 : static_cast<Size>(size));
  if (made) convert(HPtr<From>(source), HPtr<To>(made.get()), count);
  return made;
}

}  // namespace

bool RealsNearlyEqual(double a, double b) { return std::fabs(b - a) <= gSettings.realTolerance; }
bool GreaterReal(double a, double b) { return b - a > gSettings.realTolerance; }
bool GreaterReal2(double a, double b) { return GreaterReal(b, a); }

double FloorWithoutNoise(double x) {
  constexpr double kLeast = 9e-9, kMost = 0.01, kOfSize = 7e-16;
  // The product 0.29*100 is held as 28.999999999999996; adding kLeast lifts it past 29. From about
  // 1.3e7 on, the share by size exceeds kLeast, and kMost caps it.
  return std::floor(x + std::clamp(std::abs(x) * kOfSize, kLeast, kMost));
}

void SetRoundingMode(int32_t mode) {
  static constexpr int kDirections[] = {FE_TONEAREST, FE_UPWARD, FE_DOWNWARD, FE_TOWARDZERO};
  // Any other mode leaves the current direction as it is.
  if (mode >= 0 && mode < 4) std::fesetround(kDirections[mode]);
}

int16_t RoundToShort(double x) { return static_cast<int16_t>(rinttol(x)); }

OwnedHandle ExtendedHandleToDoubles(Handle extendeds) {
  return Converted(extendeds, ExtendedsToDoubles);
}

OwnedHandle DoubleHandleToExtendeds(Handle doubles) {
  return Converted(doubles, DoublesToExtendeds);
}

}  // namespace zv
