// The converter of a language: its code pages, its letters' other case, where its lines may break.
#pragma once

#include <cstdint>

#include "platform/base/text_encodings.h"
#include "toolbox/core/pstring.h"
#include "toolbox/core/string_converter.h"
#include "toolbox/system/intl/converter_data.h"
#include "toolbox/system/intl/range_table.h"

namespace zv {

class VIntlManagerRoot;

constexpr int32_t kNoTextResources = -8232;

// Got from GetIntlMgr. Converts with ToUnicode, FromUnicode, MacToAnsi and AnsiToMac, compares and
// changes case as all string converters do.
class VIntlMgr final : public StringConverter {
 public:
  // Dialects that have no code pages of their own take those of Western Europe.
  // kNoTextResources: there are no tables of letters for it; nothing but these is missing then.
  int32_t SetDialect(int32_t dialect, VIntlManagerRoot& root);
  // 0 and below: the dialect of the user's language.
  static int32_t ResolveDialect(int32_t dialect);

  int32_t GetDialect() const { return fDialect; }
  int16_t GetScript() const { return fScript; }
  TextEncoding GetTextEncoding() const { return fTextEncoding; }
  bool IsRightToLeft() const { return fIsRightToLeft; }
  bool IsComplexScript() const { return fIsComplexScript; }  // letters join or change places
  const VIntlConverterData& GetConverterData() const { return *fData; }

  Conversion ToUnicode(CharSet from, std::string_view source,
                       std::span<UniChar> target) const override;
  Conversion FromUnicode(CharSet to, std::u16string_view source,
                         std::span<char> target) const override;
  Conversion MacToAnsi(std::string_view source, std::span<char> target) const override;
  Conversion AnsiToMac(std::string_view source, std::span<char> target) const override;
  UniChar CharToUnicode(uint8_t macByte) const;

  void ToUpperChars(std::span<UniChar> text) const override;
  void ToLowerChars(std::span<UniChar> text) const override;
  bool IsBreakChar(UniChar character) const;  // a line may break behind it

  // Cuts without splitting a character of two bytes.
  void TrimToCharBoundary(PBuffer text, int32_t maxLength) const;

 private:
  Conversion BetweenSets(CharSet from, std::string_view source, CharSet to,
                         std::span<char> target) const;

  int32_t fDialect = -2;
  int16_t fScript = 0;
  TextEncoding fTextEncoding = 0;
  bool fIsRightToLeft = false, fIsComplexScript = false;
  Counted<VIntlConverterData> fData;
  RangeTable fUpper, fLower, fBreaks;
};

}  // namespace zv
