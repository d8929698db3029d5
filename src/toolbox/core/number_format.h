// Reals as text and back, and display patterns laid over texts.
//
// A pattern holds placeholders, which take the digits from the decimal point outwards, among other
// characters, which are shown: 1234 with "### ##0" is "1 234". Those that get no digit: "#" goes
// with what stands between it and the number, "^" becomes a blank, "*" fills up to the number, "0"
// stays. ";" separates patterns for positive, negative and zero numbers. "&" begins a special form:
// "&$" and "&x" hexadecimal, "&/2" a time, "&3" scientific with three digits. "|name" is a pattern
// that the structure keeps.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "platform/base/numbers.h"
#include "toolbox/core/pstring.h"

namespace zv {

// What longer numbers and patterns are cut to.
constexpr int32_t kFormattedLength = 80;

// All digits that a real has, but for the noise of its conversion. Empty for what is no number.
// The decimal separator is the user's, or "." when asked.
void FormatReal(double value, PBuffer text, bool useFullStop = false);
// The number that people see: 0.1 for what is left of 1 - 0.9. Records with this number belong
// together in groups, for the server and every client alike.
double MeantNumber(double value);
// Any text gives a number: what can't belong to one is skipped.
double ParseReal(PView text, bool useFullStop = false);

// A number that somebody wrote into a form on another desktop, for ParseReal: "1,000.5" and
// "1.000,5" are the same. "1.500" is 1500 only where numbers are whole.
PStr<80> StoredNumberForUser(PView stored, bool isWhole = false);

// Rewrites the text of a number, as FormatReal makes it. All "<": the pattern has too few places.
// Patterns may have "." or "," as the point, and the other one between thousands; the user sees his
// own separators.
// Scientific patterns show the value where the caller has it; else what the text says.
void FormatWithPattern(PBuffer text, PView pattern, std::optional<double> value = {});
// Rewrites any text. Its last characters go into the placeholders.
void ApplyTextFormat(PBuffer text, PView pattern);
// The pattern that "|name" stands for; empty when there is none.
PStr<81> ResolveNamedFormat(PView reference);

std::string DoubleToDecimalText(double value, decform form);
// Whether the text from the position on is a number or the start of one. Moves the position behind
// what was read.
bool TestNumericPrefix(PView text, int16_t& position);
double DecimalTextToDouble(PView text);

}  // namespace zv
