#include "toolbox/system/archive/match_finder.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <utility>

#include "platform/base/types.h"

namespace zv {
namespace {

// How many bytes are the same, `known` of which are known to be.
int32_t SameBytes(const uint8_t* a, const uint8_t* b, int32_t known, int32_t limit) {
  int32_t length = known;
  for (leu64 wordA, wordB; length + 8 <= limit; length += 8) {
    std::memcpy(&wordA, a + length, sizeof wordA);
    std::memcpy(&wordB, b + length, sizeof wordB);
    if (const uint64_t difference = wordA ^ wordB) return length + std::countr_zero(difference) / 8;
  }
  while (length < limit && a[length] == b[length]) ++length;
  return length;
}

}  // namespace

int32_t& MatchFinder::NewestLike(int32_t position) {
  const uint8_t* p = fText.data() + position;
  const uint32_t key = p[0] | uint32_t{p[1]} << 8 | uint32_t{p[2]} << 16;
  return fNewest[key * 0x9E3779B1u >> (32 - kHashBits)];
}

// Puts the position at the root of its tree. On the way down, the old tree is split into what comes
// before and what comes after the new text.
Match MatchFinder::FindNext() {
  const int32_t position = fNext++;
  const int32_t limit = std::min<int32_t>(kLongest, static_cast<int32_t>(fText.size()) - position);
  if (limit < kShortest) return {};

  const uint8_t* const text = fText.data() + position;
  int32_t candidate = std::exchange(NewestLike(position), position);
  int32_t* less = &fNodes[position % kNodes].less;
  int32_t* greater = &fNodes[position % kNodes].greater;
  int32_t sameAsLess = 0, sameAsGreater = 0;  // bytes shared with all that can still come
  Match best;
  for (int depth = 0; depth < kDeepest; ++depth) {
    const int32_t distance = position - candidate;
    if (candidate == kNone || distance > kWindow) break;
    const uint8_t* const other = fText.data() + candidate;
    const int32_t length = SameBytes(text, other, std::min(sameAsLess, sameAsGreater), limit);
    if (length > best.length) best = {length, distance};

    Node& node = fNodes[candidate % kNodes];
    if (length == limit) {  // the new position takes its place
      *less = node.less;
      *greater = node.greater;
      return best;
    }
    if (other[length] < text[length]) {
      *less = candidate;
      less = &node.greater;
      candidate = node.greater;
      sameAsLess = length;
    } else {
      *greater = candidate;
      greater = &node.less;
      candidate = node.less;
      sameAsGreater = length;
    }
  }
  *less = *greater = kNone;
  return best;
}

}  // namespace zv
