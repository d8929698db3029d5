#include "forms/model/layout/chunk_fields.h"

#include "toolbox/core/string.h"

namespace zv {

PStr<255> ReadUniText(ByteReader& chunk) {
  const uint32_t count = chunk.U32();
  if (count == 0 || !chunk.Expect(int64_t{count} + 1, sizeof(char16_t))) return {};
  std::u16string units(count, 0);
  for (char16_t& unit : units) unit = chunk.U16();
  chunk.Skip(sizeof(char16_t));
  PStr<255> text;
  VText(std::u16string_view(units)).ToPString(text);
  return text;
}

void WriteUniText(ByteWriter& chunk, PView text) {
  const UniView units(text, kMacCharSet, kUniCharSet, DefaultConverter());
  const std::u16string_view characters = units;
  chunk.U32(static_cast<uint32_t>(characters.size()));
  if (characters.empty()) return;
  for (const char16_t unit : characters) chunk.U16(unit);
  chunk.U16(0);
}

}  // namespace zv
