/*
 * Answers the standard patterns by copying a constant into the caller's record, so whoever changes
 * the copy leaves later answers as they were. Give returns the pointer that it was handed, which
 * lets a call stand directly as an argument where a pattern pointer is wanted.
 */
#include "platform/draw/draw_port.h"

namespace zv {
namespace {

constexpr Pattern kBlackPattern{{0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF}};
constexpr Pattern kDarkGrayPattern{{0x77, 0xDD, 0x77, 0xDD, 0x77, 0xDD, 0x77, 0xDD}};
constexpr Pattern kGrayPattern{{0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55}};
constexpr Pattern kLightGrayPattern{{0x88, 0x22, 0x88, 0x22, 0x88, 0x22, 0x88, 0x22}};
constexpr Pattern kWhitePattern{};

Pattern* Give(const Pattern& pattern, Pattern* out) {
  *out = pattern;
  return out;
}

}  // namespace

Pattern* GetQDGlobalsBlack(Pattern* out) { return Give(kBlackPattern, out); }
Pattern* GetQDGlobalsWhite(Pattern* out) { return Give(kWhitePattern, out); }
Pattern* GetQDGlobalsGray(Pattern* out) { return Give(kGrayPattern, out); }
Pattern* GetQDGlobalsLightGray(Pattern* out) { return Give(kLightGrayPattern, out); }
Pattern* GetQDGlobalsDarkGray(Pattern* out) { return Give(kDarkGrayPattern, out); }

}  // namespace zv
