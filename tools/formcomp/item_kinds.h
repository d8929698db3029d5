#pragma once

// What can stand in a form, by the words of its source.

#include <cstdint>
#include <string_view>

#include "platform/base/types.h"

namespace zv {

enum ItemFocus : uint8_t {
  kTakesFocusByClick = 1,
  kTakesFocusByTab = 2,
  kTakesFocus = kTakesFocusByClick | kTakesFocusByTab,
  kIsDragged = 4,
  kTakesDrops = 8
};

enum class ItemText : uint8_t {
  kNone,
  kStatic,  // stored as text of its own
  kTitle,   // is the beginning of the format
};

constexpr uint32_t kListBoxChunk = "GDTL"_4, kColumnChunk = "GCLM"_4;

struct ItemKind {
  std::string_view word;
  uint32_t chunk;  // of the stored object
  uint8_t displayType = 0;
  uint8_t valueType = 0;
  ItemText text = ItemText::kNone;
  std::string_view format = {};  // follows the title
  int16_t border = 0;
  uint8_t focus = 0;
  uint8_t action = 0;
  int16_t alignment = 0;
  bool isTransparent = false;
  std::string_view unnamed = {};  // items without a name are called so, and numbered

  bool IsActive() const;  // shows a variable
  bool IsColumn() const { return chunk == kColumnChunk; }
  bool IsContainer() const;  // stands behind others
};

// Null: there is none.
const ItemKind* FindItemKind(std::string_view word);
const ItemKind* FindItemKind(uint32_t chunk, uint8_t displayType);

}  // namespace zv
