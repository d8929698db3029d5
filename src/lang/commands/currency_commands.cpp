/*
 * Converts an amount by way of the euro, using rates kept as named resources, and rounds it to the
 * places usual for the target currency. An unknown currency on either side gives 0.
 */
#include "lang/commands/currency_commands.h"

#include <algorithm>
#include <cmath>

#include "lang/commands/number_commands.h"
#include "lang/interp/run/command_args.h"
#include "platform/base/bytes.h"
#include "platform/files/resources.h"
#include "resources/lang/currency_commands.h"

namespace zv {
namespace {

bool IsEuro(PView currency) { return currency.starts_with("EUR"); }

int32_t PlacesOf(PView currency) {
  constexpr std::string_view kWithoutCents[] = {"LUF", "ITL", "BEF", "ESP"};
  // Only the first three letters count; currencies not listed get two places.
  return std::ranges::count(kWithoutCents, currency.substr(0, 3)) ? 0 : 2;
}

// How much of the currency one euro is worth; 0: nobody knows.
double RateOf(const PStr<255>& currency) {
  const Handle rate = GetNamedResource("euro"_4, currency);
  return rate ? ByteReader(*rate, GetHandleSize(rate)).F64() : 0;
}

double Converted(double amount, const PStr<255>& from, const PStr<255>& to) {
  if (IsEuro(from) && IsEuro(to)) return amount;
  const double worth = IsEuro(from) ? 1 : RateOf(from);
  const double euros = worth == 0 ? 0 : amount / worth;
  // With rates of 2 and 4, an amount of 10 becomes 5 euros and then 20. Euro to euro has returned
  // above, unrounded.
  return RoundToPlaces(IsEuro(to) ? euros : euros * RateOf(to), PlacesOf(to));
}

void ConvertCurrency(CommandParams& params) {
  const double amount = Converted(ArgReal(params, 1), ArgText(params, 2), ArgText(params, 3));
  // Whole-number results lose their fraction towards zero: -12.9 becomes -12.
  SetResultNumber(params, params.result.type == kZvLongint ? std::trunc(amount) : amount);
}

}  // namespace

void InstallCurrencyCommands() { RegisterFunction(kConvertCurrencyCommand, ConvertCurrency); }

}  // namespace zv
