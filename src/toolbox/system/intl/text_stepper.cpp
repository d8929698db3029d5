#include "toolbox/system/intl/text_stepper.h"

#include <utility>

#include "toolbox/system/intl/intl_manager.h"

namespace zv {

VTextBufferIterator::VTextBufferIterator(std::string_view text, CharSet charSet,
                                         Counted<VIntlMgr> converter)
    : fText(text), fCharSet(charSet), fConverter(converter ? std::move(converter) : GetIntlMgr()) {}

bool VTextBufferIterator::IsAtPair() const {
  return fByteIndex >= 0 && fByteIndex + 1 < Length() && fConverter &&
         fConverter->GetConverterData().Table(fCharSet).IsLeadByte(
             static_cast<uint8_t>(fText[fByteIndex]));
}

bool VTextBufferIterator::Next() {
  if (fByteIndex < 0) return false;
  fByteIndex += Width();
  ++fCharIndex;
  if (fByteIndex < Length()) return true;
  fByteIndex = fCharIndex = -1;
  return false;
}

std::optional<int32_t> VTextBufferIterator::ByteOffsetToCharIndex(int32_t offset) {
  if (offset < 0 || offset > Length()) return std::nullopt;
  fByteIndex = fCharIndex = 0;
  while (fByteIndex < offset) {
    if (offset == Length() && fByteIndex + Width() == offset) return fCharIndex + 1;
    if (!Next()) return std::nullopt;
  }
  if (fByteIndex > offset) return std::nullopt;
  return fCharIndex;
}

}  // namespace zv
