// How often texts are converted and how long that takes, for developers. Nothing is counted unless
// somebody looks.
#pragma once

#include <array>
#include <cstdint>
#include <map>

namespace zv {

class VIntlMgr;

struct ConversionFigures {
  int64_t conversions = 0, characters = 0, microseconds = 0;
};
enum ConversionKind : uint8_t {
  kMacToUnicode,
  kUnicodeToMac,
  kWindowsToUnicode,
  kUnicodeToWindows
};
constexpr size_t kConversionKinds = 4;

using FiguresOfConverters =
    std::map<const VIntlMgr*, std::array<ConversionFigures, kConversionKinds>>;
// Null: nobody looks. Whoever does lends it.
inline constinit FiguresOfConverters* gConversionFigures = nullptr;

}  // namespace zv
