/*
 * Calculates with the numbers of the language and installs these functions under their command
 * numbers. The functions read their arguments, mostly as reals, and leave a number in the result.
 * Binary reals often lie a hair beside the decimal number that is meant, so whole and fractional
 * parts may go through the number's text, and rounding accepts a little less than a half. Rounding
 * and truncating share one way of scaling to decimal places.
 */
#include "lang/commands/number_commands.h"

#include <cmath>
#include <optional>

#include "lang/interp/run/command_args.h"
#include "lang/interp/scheduler/process_globals.h"
#include "platform/base/numbers.h"
#include "resources/lang/number_commands.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/real_math.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

// Whole parts. 2.9999999999999996 is meant to be 3, and its text says so: a real whose fraction is
// almost 1 goes through it. Texts show longer numbers in another form.
constexpr double kLargestThroughText = 1e13;

// Formats the number and reads back what stands before the point, so that a rounding up in the
// text carries over into the digits.
double WholePartOfText(double value) {
  PStr<80> text;
  FormatReal(value, text, true);
  const std::string_view digits = text.View();
  return ParseReal(digits.substr(0, digits.find('.')), true);
}

// Of a number that isn't negative.
double WholePart(double value) {
  const double whole = std::floor(value);
  // For infinity this is not a number. Both tests for a plain fraction then fail, and the size
  // limit in the return keeps it away from the text.
  const double fraction = value - whole;
  // The fewer digits stand before the point, the more nines behind it are needed.
  const bool isPlain = fraction < 0.9 || (value < 1e7 && fraction < 0.999999);
  return isPlain || !(value < kLargestThroughText) ? whole : WholePartOfText(value);
}

void IntegerPart(CommandParams& params) {
  const double value = ArgReal(params, 1);
  // Negative numbers go down: -2.5 gives -3.
  SetResultNumber(params, value > 0 ? WholePart(value) : std::floor(value));
}

void FractionalPart(CommandParams& params) {
  // The sign is dropped, so -2.25 gives 0.25.
  const double value = std::abs(ArgReal(params, 1));
  if (value == std::floor(value) || !std::isfinite(value)) return SetResultNumber(params, 0);
  PStr<80> text;
  FormatReal(value, text, true);
  const std::string_view digits = text.View();
  // Without a point the text was rounded to a whole number, and with an "e" the digits behind the
  // point are no plain fraction. Both give 0.
  const size_t point = digits.find('.');
  SetResultNumber(params, point == std::string_view::npos || digits.find('e') != digits.npos
                              ? 0
                              : ParseReal("0" + std::string(digits.substr(point)), true));
}

// --- Rounding ---

double RoundedToWhole(double value) {
  constexpr double kAlmostHalf = 0.4999999;
  // 1.005 to two places is scaled to about 100.49999999999999. Its fraction counts as a half, so
  // it becomes 101 and in the end 1.01. Working on the size and copying the sign back turns -2.5
  // into -3.
  const double size = std::abs(value), whole = std::floor(size);
  return std::copysign(size - whole >= kAlmostHalf ? whole + 1 : whole, value);
}

// What can't be scaled has no digits at those places.
template <class Change>
double Scaled(double value, int32_t places, Change change) {
  // With -2 places the scale is 0.01: 1250 becomes 12.5, is rounded to 13 and divided back to
  // 1300.
  const double scale = std::pow(10, places), scaled = value * scale;
  if (!std::isfinite(scaled)) return value;
  // Far below zero places the power itself becomes 0, and dividing by it would give no number.
  return scale == 0 ? 0 : change(scaled) / scale;
}

void Round(CommandParams& params) {
  SetResultNumber(params, RoundToPlaces(ArgReal(params, 1), ArgLongint(params, 2)));
}

void Truncate(CommandParams& params) {
  SetResultNumber(params, Scaled(ArgReal(params, 1), ArgLongint(params, 2), FloorWithoutNoise));
}

// --- Remainders ---

std::optional<int64_t> WholeNumber(const TypedValue& value) {
  if (value.type == kZvInteger64) return value.integer64;
  if (value.type == kZvLongint || value.type == kZvTime) return value.longint;
  return std::nullopt;
}

double Remainder(double dividend, double divisor) {
  dividend = std::rint(dividend);
  // Both are made whole before the zero test: a divisor of 0.4 counts as 0 and returns the rounded
  // dividend.
  divisor = std::rint(divisor);
  return divisor == 0 ? dividend : std::fmod(dividend, divisor);
}

void Modulo(CommandParams& params) {
  const TypedValue &dividend = ArgValue(params, 1), &divisor = ArgValue(params, 2);
  const auto a = WholeNumber(dividend), b = WholeNumber(divisor);
  if (!a || !b) return SetResultNumber(params, Remainder(ArgReal(params, 1), ArgReal(params, 2)));
  // Dividing by 0 is undefined, and so is the lowest 64-bit number by -1, whose quotient doesn't
  // fit. Both are answered without dividing. Otherwise the remainder has the sign of the dividend.
  const int64_t remainder = *b == 0 ? *a : *b == -1 ? 0 : *a % *b;
  SetResultNumber(params, static_cast<double>(remainder));
}

void AbsoluteValue(CommandParams& params) { SetResultNumber(params, std::abs(ArgReal(params, 1))); }

// Functions of reals, which are reals even where a longint is expected.
template <double (*kFunction)(double)>
void OfReal(CommandParams& params) {
  const double result = kFunction(ArgReal(params, 1));
  params.result.type = kZvReal;
  params.result.real = result;
}

// The mask leaves 0 to 32767.
void RandomNumber(CommandParams& params) { SetResultNumber(params, Random() & 0x7FFF); }

void SetRealTolerance(CommandParams& params) {
  const double tolerance = ArgReal(params, 1);
  // Other values are ignored, and the old tolerance stays.
  if (tolerance >= 0 && tolerance <= 0.001) ChangeSettingsOfMethods().realTolerance = tolerance;
}

}  // namespace

double RoundToPlaces(double value, int32_t places) { return Scaled(value, places, RoundedToWhole); }

void InstallNumberCommands() {
  RegisterFunction(kIntegerPartCommand, IntegerPart);
  RegisterFunction(kFractionalPartCommand, FractionalPart);
  RegisterFunction(kRoundCommand, Round);
  RegisterFunction(kTruncateCommand, Truncate);
  RegisterFunction(kModuloCommand, Modulo);
  RegisterFunction(kAbsoluteValueCommand, AbsoluteValue);
  RegisterFunction(kSineCommand, OfReal<std::sin>);
  RegisterFunction(kCosineCommand, OfReal<std::cos>);
  RegisterFunction(kTangentCommand, OfReal<std::tan>);
  RegisterFunction(kArctangentCommand, OfReal<std::atan>);
  RegisterFunction(kExponentialCommand, OfReal<std::exp>);
  RegisterFunction(kNaturalLogarithmCommand, OfReal<std::log>);
  RegisterFunction(kRandomCommand, RandomNumber);
  RegisterCommand(kSetRealToleranceCommand, SetRealTolerance);
}

}  // namespace zv
