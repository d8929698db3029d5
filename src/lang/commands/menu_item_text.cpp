/*
 * Turns one text into items at the end of a menu. The text is split at its separators, each piece
 * is decoded into an ItemDescription by walking over its characters, and the item is then appended
 * and given its attributes. A literal text skips the decoding. Nothing is kept between calls, and
 * a menu that takes no item is passed over in silence.
 */
#include "lang/commands/menu_item_text.h"

#include <string>

#include "platform/draw/fonts.h"
#include "toolbox/core/pstring.h"

namespace zv {
namespace {

constexpr size_t kLongestItem = 255;

struct ItemDescription {
  std::string text;
  char mark = 0, key = 0;
  uint8_t style = 0;
  int16_t icon = 0;
  bool isDisabled = false, isSeparator = false;
};

uint8_t StyleOfLetter(char letter) {  // 0: it names none
  switch (letter) {
    case 'B': return kFaceBold;
    case 'I': return kFaceItalic;
    case 'U': return kFaceUnderline;
    case 'O': return kFaceOutline;
    case 'S': return kFaceShadow;
    default: return 0;
  }
}

// False: the two characters are plain text.
bool TakePair(char sign, char next, ItemDescription& item) {
  switch (sign) {
    case '!': item.mark = next; return true;
    case '/': item.key = next; return true;
    // Styles add up, so "<B<I" gives bold italic. Before another letter the "<" stays as text and
    // that letter is looked at anew: in "</K" the key K is still found.
    case '<': item.style |= StyleOfLetter(next); return StyleOfLetter(next) != 0;
    case '^':
      if (next >= '0' && next <= '9') item.icon = static_cast<int16_t>(next - '0');
      return true;
    default: return false;
  }
}

ItemDescription Describe(std::string_view text) {
  ItemDescription item;
  if (text.size() < 2) return {.text = std::string(text)};
  for (size_t i = 0; i < text.size(); ++i) {
    const bool hasNext = i + 1 < text.size();
    if (text[i] == '(') {
      item.isDisabled = true;
      // The ++i skips the "-" and is at least 1, so it sets the flag as well.
      if (hasNext && text[i + 1] == '-') item.isSeparator = ++i;
    } else if (hasNext && TakePair(text[i], text[i + 1], item)) {
      ++i;
    } else {
      item.text += text[i];
    }
  }
  return item;
}

void AppendMenuItem(MenuRef menu, const ItemDescription& item) {
  constexpr char kNoKey = 27, kEncodingFollows = 28;
  // Without a new item the count below would name an older one, which would then get these
  // attributes.
  if (AppendMenuItemText(menu, PStr<255>(item.text)) != 0) return;
  const auto position = static_cast<int16_t>(CountMenuItems(menu));
  SetItemStyle(menu, position, item.style);
  if (item.isSeparator) ChangeMenuItemAttributes(menu, position, kItemSeparator, 0);
  if (item.isDisabled) DisableMenuItem(menu, position);
  if (item.mark) SetItemMark(menu, position, static_cast<uint8_t>(item.mark));
  // The icon's number is an encoding here, so neither an icon nor a command key is set.
  if (item.key == kEncodingFollows) {
    SetMenuItemTextEncoding(menu, position, static_cast<uint32_t>(item.icon));
  } else {
    if (item.icon) SetItemIcon(menu, position, item.icon);
    if (item.key && item.key != kNoKey) SetItemCmd(menu, position, item.key);
  }
}

}  // namespace

void AppendMenuItemsFromText(MenuRef menu, std::string_view items) {
  const bool isLiteral = items.starts_with('\1');
  if (isLiteral) items.remove_prefix(1);
  const std::string_view separators = isLiteral ? std::string_view("\1") : std::string_view(";\r");
  while (!items.empty()) {
    const size_t end = items.find_first_of(separators);
    std::string_view rest = items.substr(0, end);
    do {  // an empty one counts, too: methods take the chosen number for an element of their array
      // A piece of 300 characters becomes two items, of 255 and 45.
      const std::string_view text = rest.substr(0, kLongestItem);
      rest.remove_prefix(text.size());
      AppendMenuItem(menu, isLiteral ? ItemDescription{.text = std::string(text)} : Describe(text));
    } while (!rest.empty());
    // At the end npos + 1 would be 0, nothing would be removed and the loop would go on forever.
    // "A;" gives one item, "A;;B" three.
    items.remove_prefix(end == items.npos ? items.size() : end + 1);
  }
}

}  // namespace zv
