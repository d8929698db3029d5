#pragma once

// What the records of bars and their controls hold, for both ways.

#include <cstdint>
#include <span>
#include <string>

#include "platform/base/bytes.h"

namespace zv {

// --- Bars ---

constexpr size_t kNameSlot = 32;
constexpr uint8_t kBarShown = 0x80;
// "wide" and "close" are of different bars.
struct BarFlag {
  std::string_view word;
  uint8_t bit;
};
constexpr BarFlag kBarFlags[] = {
    {"hidden", kBarShown}, {"grip", 0x20}, {"wide", 0x10}, {"close", 0x10}};
constexpr std::string_view kBarSides[] = {"floating", "left", "top", "right", "bottom"};

struct BarHead {
  static constexpr int32_t kNoPlace = -10000;

  uint8_t side = 2, flags = 0;
  int32_t along = kNoPlace, across = kNoPlace;
  std::string name;

  void Write(ByteWriter& bar, bool hasMenus) const;
  static BarHead Read(ByteReader& bar, bool hasMenus);
};

// Without a record of their own.
struct PlainItem {
  std::string_view word;
  uint32_t kind;
};
constexpr PlainItem kPlainItems[] = {{"gap", "XTSP"_4}, {"rule", "XSPC"_4}, {"right", "XTAB"_4}};

// --- Keys ---

constexpr uint8_t kAllModifiersCount = 0x0E, kKeyToggles = 0x10;
constexpr int kFirstFunctionKey = 158, kFunctionKeys = 12;
struct BarModifier {
  std::string_view word;
  uint8_t bit;
};
constexpr BarModifier kBarModifiers[] = {{"cmd", 0x80}, {"option", 0x40}, {"shift", 0x20}};
struct BarKey {
  uint8_t key = 0, flags = 0;
};

// --- Controls ---

constexpr uint8_t kWidthAt = 12, kHeightAt = 16, kButtonFlagsAt = 56, kMenuKindAt = 56;
constexpr uint8_t kButtonToggles = 0x40;
constexpr int32_t kCapsLock = -900;
constexpr size_t kChoiceSlot = 66;

struct ControlOption {
  enum How : uint8_t { kNumber, kWord, kText };

  std::string_view word;
  How how;
  uint8_t at, size = 0;
  int64_t value = 0;  // of a word: its bits
};

enum class Entries : uint8_t { kNone, kTexts, kPairs };

struct ControlForm {
  std::string_view word;
  uint32_t kind, type;  // in the bar, and of its record
  uint8_t size, titleAt, height;
  std::span<const ControlOption> options;
  Entries entries = Entries::kNone;
  uint8_t countAt = 0;
  bool isLight = false;
};
extern const std::span<const ControlForm> kControls;  // buttons first

void SetNumber(std::string& data, size_t at, size_t size, int64_t value);
int64_t GetNumber(std::string_view data, size_t at, size_t size);  // 0: beyond the end
void SetText(std::string& data, size_t at, std::string_view text);
std::string_view GetText(std::string_view data, size_t at);

}  // namespace zv
