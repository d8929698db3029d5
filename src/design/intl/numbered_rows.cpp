/*
 * Turns codes into text and back, and fills list boxes whose rows carry a number as their item id,
 * so that a row is found by its number and not by its position. After Clear and Add the form gets
 * nothing new until Show rebuilds the rows and hands over a reference to fList.
 */
#include "design/intl/numbered_rows.h"

#include <charconv>
#include <iterator>

#include "toolbox/views/lists/list_rows.h"

namespace zv {

std::string ToHex(uint32_t number) {
  char digits[8];
  // A uint32_t has at most eight hex digits. They come in lower case, so 255 is "ff" here and
  // "0xFF" in the end.
  const auto end = std::to_chars(digits, std::end(digits), number, 16).ptr;
  std::string text = "0x";
  for (const char* digit = digits; digit != end; ++digit)
    text += static_cast<char>(*digit >= 'a' ? *digit - 'a' + 'A' : *digit);
  return text;
}

uint32_t NumberOf(std::string_view text) {
  const bool isHex = text.size() >= 2 && text[0] == '0' && (text[1] == 'x' || text[1] == 'X');
  if (isHex) text.remove_prefix(2);
  // Stays 0 if the text is empty, unreadable or too large.
  uint32_t number = 0;
  std::from_chars(text.data(), text.data() + text.size(), number, isHex ? 16 : 10);
  return number;
}

std::string InProgramSet(UniChar character) {
  VText text;
  text.FromUniChar(character);
  PStr<255> shown;
  text.ToPString(shown);
  return std::string(shown.View());
}

void NumberedRows::Clear() { HListClear(fList); }

void NumberedRows::Add(int32_t number, const std::string& text) {
  if (HListItem* item = HListAppendNewItem(fList, {.text = text})) item->id = number;
}

void NumberedRows::Show() {
  HListRebuildRows(fList);
  SetDialogNumVariable(fDialog, fVariable, AddrToRef(&fList));
}

std::optional<int32_t> NumberedRows::Selected() const {
  const HListItem* item = HListGetSelectedItem(fList);
  return item ? std::optional(item->id) : std::nullopt;
}

void NumberedRows::Select(int32_t number) {
  HListRebuildRows(fList);
  if (HListItem* item = HListFindItemByID(fList, number)) HListSelectItem(fList, *item);
}

}  // namespace zv
