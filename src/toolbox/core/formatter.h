#pragma once

// Texts built from a pattern with "%" conversions, which often comes from a resource. Arguments
// carry their type, so a wrong pattern shows itself in the text and does no harm.

#include <concepts>
#include <span>
#include <string>
#include <string_view>
#include <variant>

#include "platform/base/types.h"
#include "toolbox/core/pstring.h"

namespace zv {

class VString;

class FormatArgument {
 public:
  template <std::integral Integer>
  FormatArgument(Integer value)
      : fValue(static_cast<int64_t>(value)),
        fUnsigned(static_cast<uint64_t>(value) & (UINT64_MAX >> (64 - 8 * sizeof value))) {}
  FormatArgument(double value) : fValue(value) {}
  FormatArgument(std::u16string_view text) : fValue(std::u16string(text)) {}
  FormatArgument(const std::u16string& text) : fValue(text) {}
  FormatArgument(const UniChar* text);
  FormatArgument(PView text);  // in the system's encoding
  FormatArgument(const char* text) : FormatArgument(PView(text ? text : "")) {}
  FormatArgument(const VString& text);

  const int64_t* Integer() const { return std::get_if<int64_t>(&fValue); }
  uint64_t Unsigned() const { return fUnsigned; }  // an integer's bits, in its own width
  const double* Real() const { return std::get_if<double>(&fValue); }
  const std::u16string* Text() const { return std::get_if<std::u16string>(&fValue); }

 private:
  std::variant<int64_t, double, std::u16string> fValue;
  uint64_t fUnsigned = 0;
};

// The conversions of printf with their flags, widths and precisions: d i u o x X p for integers, c
// for a character's number, s for texts, e f g for reals; lengths (h, l ...) are skipped. Letters
// of either case mean the same, but for X, E and G. "%n" takes its argument and writes nothing. A
// conversion without a fitting argument stays as it stands.
std::u16string FormatText(std::u16string_view pattern, std::span<const FormatArgument> arguments);

}  // namespace zv
