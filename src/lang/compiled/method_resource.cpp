/*
 * Takes a stored method apart from its end, since each part is found by the one behind it: an
 * optional table of pairs, the distance back over the parameters, the parameters, and the code in
 * front. ReadMethodResource checks all bounds, and Relocate then relies on them when it patches
 * the addresses into the code.
 */
#include "lang/compiled/method_resource.h"

#include <cstring>

namespace zv {
namespace {

constexpr uint16_t kNotRelocated = 0xFDFE;

template <class Number>
Number NumberAt(std::string_view bytes, size_t offset) {
  Number number;
  std::memcpy(&number, bytes.data() + offset, sizeof number);
  return number;
}

// False: the table is cut. Without one nothing is taken off.
bool TakePairs(std::string_view& stored, std::vector<uint32_t>& pairs) {
  // The mark stands in the last word but one, the count behind it; three pairs take 12 bytes
  // before the mark.
  if (stored.size() < 4 || NumberAt<beu16>(stored, stored.size() - 4) != kNotRelocated) return true;
  const size_t count = NumberAt<beu16>(stored, stored.size() - 2);
  stored.remove_suffix(4);
  if (count * 4 > stored.size()) return false;
  const size_t first = stored.size() - count * 4;
  for (size_t i = 0; i < count; ++i) pairs.push_back(NumberAt<beu32>(stored, first + 4 * i));
  stored.remove_suffix(count * 4);
  return true;
}

// Three words come first: the count, the result and a further type. Then one word follows for each
// parameter; surplus words are ignored.
bool ReadParameters(std::string_view bytes, ParameterDescriptor& parameters) {
  constexpr size_t kFixedWords = 3;
  const size_t words = bytes.size() / 2;
  const auto type = [&](size_t word) {
    const uint16_t both = NumberAt<beu16>(bytes, 2 * word);
    return ParameterDescriptor::Type{static_cast<uint8_t>(both >> 8), static_cast<uint8_t>(both)};
  };
  if (words < kFixedWords) return false;
  const int16_t count = NumberAt<be16>(bytes, 0);
  if (count < 0 || kFixedWords + static_cast<size_t>(count) > words) return false;
  parameters.result = type(1);
  parameters.further = type(2);
  for (size_t i = 0; i < static_cast<size_t>(count); ++i)
    parameters.parameters.push_back(type(kFixedWords + i));
  return true;
}

}  // namespace

std::optional<MethodResource> ReadMethodResource(std::string_view stored) {
  MethodResource method;
  if (!TakePairs(stored, method.pairs) || stored.size() < 2) return std::nullopt;
  const size_t place = stored.size() - 2;
  const size_t distance = NumberAt<beu16>(stored, place);
  if (distance > place ||
      !ReadParameters(stored.substr(place - distance, distance), method.parameters))
    return std::nullopt;
  // Only whole instructions count, so 103 bytes before the parameters give 100 bytes of code.
  method.code = stored.substr(0, (place - distance) / 4 * 4);
  // A pair is two instructions, hence the 8 bytes that must lie within the code.
  for (const uint32_t pair : method.pairs)
    if (pair % 4 != 0 || uint64_t{pair} + 8 > method.code.size()) return std::nullopt;
  return method;
}

// Works on freshly read code and only once, as a second run would add the address again. The low
// half is added with its sign, so the high half is rounded up: 0x00128000 becomes 0x0013 and
// 0x8000, which is 0x130000 - 0x8000.
void Relocate(std::span<char> code, std::span<const uint32_t> pairs, WindowAddress address) {
  for (const uint32_t pair : pairs) {
    auto* const halves = reinterpret_cast<beu16*>(code.data() + pair);  // the second of each word
    const uint32_t relative =
        (uint32_t{halves[1]} << 16) + static_cast<uint32_t>(static_cast<int16_t>(halves[3]));
    const uint32_t absolute = relative + address + pair - 4;
    halves[3] = static_cast<uint16_t>(absolute);
    halves[1] = static_cast<uint16_t>((absolute + 0x8000) >> 16);
  }
}

}  // namespace zv
