// Character sets of strings, and the converter that takes text from one to the other and orders it.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "platform/base/types.h"
#include "toolbox/core/object.h"

namespace zv {

// Stored with strings.
enum CharSet : int32_t {
  kOwnCharSet = -1,  // that of the string at hand
  kMacCharSet = 0,   // 8 bits, after the converter's script
  kAnsiCharSet = 1,  // the Windows set of the same script
  kUniCharSet = 2,   // UTF-16
  kUtf8CharSet = 3,
};

// How far a conversion came.
struct Conversion {
  size_t used = 0;     // units of the source
  size_t written = 0;  // units of the target
  bool done = false;   // false: the target is full, or a text in UTF-8 holds an impossible code
};

// Works for the Roman script. The language services put converters of other scripts in its place.
class StringConverter : public VObject, public IRefCountable {
 public:
  // Between 16-bit characters and one of the other sets. What a set lacks becomes "?" or, with some
  // languages' tables, nothing; line and paragraph separators become ends of line.
  virtual Conversion ToUnicode(CharSet from, std::string_view source,
                               std::span<UniChar> target) const;
  virtual Conversion FromUnicode(CharSet to, std::u16string_view source,
                                 std::span<char> target) const;
  // Between the Mac and the Windows set, byte by byte.
  virtual Conversion MacToAnsi(std::string_view source, std::span<char> target) const;
  virtual Conversion AnsiToMac(std::string_view source, std::span<char> target) const;

  // -1, 0 or 1. Without `diacritical`, case and accents don't count.
  int32_t CompareChars(UniChar a, UniChar b, bool diacritical) const;
  // A pattern that ends with the wildcard stands for all texts that begin like it.
  int32_t CompareUniStrings(std::u16string_view text, std::u16string_view pattern,
                            bool diacritical) const;
  virtual void ToUpperChars(std::span<UniChar> text) const;
  virtual void ToLowerChars(std::span<UniChar> text) const;

  UniChar Wildcard() const { return fWildcard; }
  bool WildcardEnabled() const { return fWildcardEnabled; }
  void EnableWildcard(bool on) { fWildcardEnabled = on; }

 protected:
  ~StringConverter() override = default;

 private:
  UniChar fWildcard = u'@';
  bool fWildcardEnabled = true;
};

// Used by strings that have none of their own. Never missing.
StringConverter& DefaultConverter();
void SetDefaultConverter(Counted<StringConverter> converter);  // none: back to the Roman one

// The converter of a script. The language services fill it; until then it is the default one.
using ConverterOfScript = Counted<StringConverter> (*)(int16_t script);
inline constinit ConverterOfScript gConverterOfScript = [](int16_t) {
  return Counted<StringConverter>::Share(&DefaultConverter());
};

}  // namespace zv
