// Finds the longest earlier occurrence of what stands at a position.
#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace zv {

struct Match {
  int32_t length = 0;    // 0: none
  int32_t distance = 0;  // 1: it begins at the byte before
};

// Sees every position in turn. Of equally long matches it takes the nearest.
class MatchFinder {
 public:
  static constexpr int32_t kWindow = 8192, kShortest = 3, kLongest = 256;

  explicit MatchFinder(std::span<const uint8_t> text) : fText(text) { fNewest.fill(kNone); }

  Match FindNext();
  void SkipNext() { FindNext(); }

 private:
  // Positions that begin with the same bytes form a binary tree, ordered by what follows there. The
  // newest one is the root, and nothing below a position is newer than it.
  struct Node {
    int32_t less, greater;
  };
  static constexpr int32_t kNone = -1;
  static constexpr int32_t kNodes = 2 * kWindow;  // by position
  // Repetitive texts make trees that are mere lists. What lies deeper is given up.
  static constexpr int kDeepest = 256;
  static constexpr int kHashBits = 14;

  int32_t& NewestLike(int32_t position);

  std::span<const uint8_t> fText;
  int32_t fNext = 0;
  std::array<int32_t, 1 << kHashBits> fNewest;
  std::array<Node, kNodes> fNodes;
};

}  // namespace zv
