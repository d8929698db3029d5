// Menus, dialogs and alerts.

#include <algorithm>

#include "platform/base/bytes.h"
#include "tools/rescomp/bodies.h"

namespace zv {
namespace {

// One item as the source tells it, gathered before any bytes are written because the three layouts
// need different parts. MenuData stores text, icon, key, mark, style and the disabled state;
// MenuCommandData stores command and modifiers; AreaMenuData picks its own mix, with values,
// submenu and isSwitch.
struct MenuItem {
  std::string text;
  uint8_t icon = 0, key = 0, mark = 0, style = 0;
  bool disabled = false;
  uint32_t command = 0;
  uint8_t modifiers = 0;
  std::string constant;
  std::string standsFor;  // the constant of another menu's item
  bool isSwitch = false;
  uint32_t values = 0;  // that its submenu offers
  uint16_t submenu = 0;
};

constexpr uint8_t kSubmenuKey = 0x1B;  // the mark is then the submenu's id

// Counts bytes, not characters. A quoted é is one Mac Roman byte by now and passes, but the same
// letter without quotes is still two bytes of UTF-8 and fails.
char TakeCharacter(Source& source) {
  const Token token = source.Take();
  if (token.text.size() != 1) source.Fail("expected one character, not " + token.text);
  return token.text[0];
}

// The case numbers are positions in the word list, so a new word goes at the end or all cases
// behind it must be renumbered. An unknown word fails in TakeWordOf, which is why there is no
// default.
void TakeItemOption(Source& source, MenuItem& item) {
  switch (source.TakeWordOf({"key", "mark", "icon", "submenu", "command", "disabled", "shift",
                             "option", "control", "no-command", "bold", "italic", "underline", "as",
                             "switch", "fonts", "colours", "patterns", "for"})) {
    case 0: item.key = uint8_t(TakeCharacter(source)); break;
    case 1: item.mark = uint8_t(TakeCharacter(source)); break;
    case 2: item.icon = uint8_t(source.TakeInteger(1, 255)); break;
    case 3:
      item.key = kSubmenuKey;
      item.submenu = uint16_t(source.TakeInteger(1, INT16_MAX));
      item.mark = uint8_t(item.submenu);
      // The mark has one byte. Submenu 5 fits and leaves the command alone; submenu 300 leaves 44
      // in the mark, so the full id goes into the command as well.
      if (item.submenu != item.mark) item.command = item.submenu;
      break;
    case 4: item.command = uint32_t(source.TakeInteger(0, UINT32_MAX)); break;
    case 5: item.disabled = true; break;
    // Modifier bits add up: shift and control together give 5.
    case 6: item.modifiers |= 1; break;
    case 7: item.modifiers |= 2; break;
    case 8: item.modifiers |= 4; break;
    case 9: item.modifiers |= 8; break;
    case 10: item.style |= 1; break;
    case 11: item.style |= 2; break;
    case 12: item.style |= 4; break;
    case 13: item.constant = source.TakeName(); break;
    case 14: item.isSwitch = true; break;
    case 15: item.values = "FONT"_4; break;
    case 16: item.values = "HCOL"_4; break;
    case 17: item.values = "HPAT"_4; break;
    case 18: item.standsFor = source.TakeName(); break;
  }
}

MenuItem TakeMenuItem(Source& source) {
  MenuItem item;
  // Only a bare - is a dividing line here, as TakeIf doesn't match quoted texts. It is disabled
  // from the start.
  if (source.TakeIf("-")) {
    item.text = "-";
    item.disabled = true;
  } else {
    item.text = source.TakeText(255);
  }
  while (!source.TakeIf(";")) TakeItemOption(source, item);
  return item;
}

std::string MenuData(int16_t id, const std::string& title, const std::vector<MenuItem>& items) {
  uint32_t enabled = UINT32_MAX;
  // Bit 0 belongs to the menu itself and bit 1 to the first item, so disabling the third item
  // clears bit 3 and leaves 0xFFFFFFF7. Items after the 31st have no bit, and the limit also keeps
  // the shift within 32 bits.
  for (size_t i = 0; i < items.size() && i < 31; ++i)
    if (items[i].disabled) enabled &= ~(2u << i);
  ByteWriter data;
  data.U16(uint16_t(id));
  data.Zeros(8);
  data.U32(enabled);
  data.PString(title);
  for (const MenuItem& item : items) {
    data.PString(item.text);
    for (const uint8_t part : {item.icon, item.key, item.mark, item.style}) data.U8(part);
  }
  // The items have no count; a zero where the next length byte would stand ends them.
  data.U8(0);
  return std::string(data.View());
}

// Entries match the menu's items by position alone, so items without a command get one too. After
// the count each takes six bytes: three items make 20.
std::string MenuCommandData(const std::vector<MenuItem>& items) {
  ByteWriter data;
  data.U16(uint16_t(items.size()));
  for (const MenuItem& item : items) {
    data.U32(item.command);
    data.U8(item.modifiers);
    data.U8(0);
  }
  return std::string(data.View());
}

// 'XMNU': the menus of areas, whose items show numbered commands.
std::string AreaMenuData(const std::string& title, const std::vector<MenuItem>& items) {
  constexpr size_t kTitleSlot = 32;
  constexpr uint8_t kSwitchFlag = 0x80;
  ByteWriter data;
  data.PStringSlot(title, kTitleSlot);
  data.U32(0);
  data.U16(uint16_t(items.size()));
  for (const MenuItem& item : items) {
    const bool isLine = item.text == "-";
    // An item with a submenu carries the submenu's id as its text, "130" for 130, and below gets
    // no command and the type HIER.
    const std::string text = item.submenu ? std::to_string(item.submenu) : item.text;
    data.PStringSlot(isLine ? "" : text, kTitleSlot);
    // Icon numbers are stored with 256 added, so 3 becomes 259, while 0 stays 0 for no icon.
    data.U16(item.icon ? uint16_t(256 + item.icon) : 0);
    data.U16(0);
    data.U32(item.submenu ? 0 : item.command);
    // The first match wins: a list of values comes before a line, a line before a submenu. An item
    // with empty text becomes NAME.
    data.U32(item.values    ? item.values
             : isLine       ? "LINE"_4
             : item.submenu ? "HIER"_4
             : text.empty() ? "NAME"_4
                            : "TEXT"_4);
    data.U8(item.isSwitch ? kSwitchFlag : 0);
    data.Zeros(3);
  }
  return std::string(data.View());
}

// The types exclude each other; only kDisabledItem is a flag that is added to one of them, as in
// 0x88 for disabled text.
enum DialogItemType : uint8_t {
  kUserItem = 0,
  kButtonItem = 4,
  kCheckBoxItem = 5,
  kRadioButtonItem = 6,
  kTextItem = 8,
  kEditItem = 16,
  kIconItem = 32,
  kPictureItem = 64,
  kDisabledItem = 0x80,
};

void TakeRect(Source& source, ByteWriter& data) {
  source.Expect("rect");
  for (int side = 0; side < 4; ++side) data.U16(uint16_t(source.TakeInt16()));
}

void TakeDialogItem(Source& source, ByteWriter& data) {
  constexpr uint8_t kTypes[] = {kUserItem, kButtonItem, kCheckBoxItem, kRadioButtonItem,
                                kTextItem, kEditItem,   kIconItem,     kPictureItem};
  uint8_t type = kTypes[source.TakeWordOf(
      {"user", "button", "check", "radio", "text", "edit", "icon", "picture"})];
  // The source names the content before the rectangle, but the resource stores it last, so it
  // waits here.
  ByteWriter content;
  // Icons and pictures hold a two-byte resource id in place of text; the length byte in front is
  // then 2.
  if (type == kIconItem || type == kPictureItem)
    content.U16(uint16_t(source.TakeInt16()));
  else if (source.AtText())
    content.Bytes(source.TakeText(255));
  data.Zeros(4);
  TakeRect(source, data);
  if (source.TakeIf("disabled")) type |= kDisabledItem;
  source.Expect(";");
  data.U8(type);
  data.PString(content.View());
  // Each item must begin at an even offset. With the text "OK" it takes 16 bytes and needs
  // nothing, with "Yes" 17 and one zero.
  data.Zeros(data.Size() % 2);
}

std::string TakeItemList(Source& source) {
  ByteWriter data;
  data.U16(0);
  uint16_t count = 0;
  source.Expect("{");
  for (; !source.TakeIf("}"); ++count) TakeDialogItem(source, data);
  // The count is known only now and is stored less one: three items give 2, an empty list 0xFFFF.
  data.SetU16(0, uint16_t(count - 1));
  return std::string(data.View());
}

constexpr ResType kItemList = "DITL"_4;

}  // namespace

void CompileMenu(Source& source, const Entry& entry, Collection& collection) {
  const std::string title = source.TakeText(255);
  std::vector<MenuItem> items;
  source.Expect("{");
  while (!source.TakeIf("}")) items.push_back(TakeMenuItem(source));
  if (entry.type == "XMNU"_4) return entry.AddTo(collection, AreaMenuData(title, items));
  const int16_t id = entry.id.value_or(0);
  entry.AddTo(collection, MenuData(id, title, items));
  for (size_t i = 0; i < items.size(); ++i) {
    const std::string& name = items[i].constant;
    // The menu's id fills the upper half and the item's number, from 1, the lower: item 3 of menu
    // 129 is 8454147. The constant's text below must spell out the same value.
    const int32_t command = id << 16 | int32_t(i + 1);
    if (!items[i].standsFor.empty())
      collection.AddStandIn(command, items[i].standsFor, entry.place);
    if (name.empty()) continue;
    collection.AddConstant("int32_t", "k" + name + "Command",
                           " = " + std::to_string(id) + " << 16 | " + std::to_string(i + 1),
                           entry.place);
    collection.AddMenuCommand(name, command);
  }
  // The 'xmnu' is only written when an item needs it. A submenu id above 255 counts as well, since
  // TakeItemOption puts it into the command.
  const bool hasCommands = std::any_of(items.begin(), items.end(), [](const MenuItem& item) {
    return item.command != 0 || item.modifiers != 0;
  });
  if (hasCommands) entry.AddCompanionTo(collection, "xmnu"_4, MenuCommandData(items));
}

void CompileDialog(Source& source, const Entry& entry, Collection& collection) {
  // In the order of the words given to TakeWordOf below; both lists must change together.
  constexpr uint16_t kDefinitions[] = {1, 5, 4, 2};
  ByteWriter data;
  TakeRect(source, data);
  data.U16(kDefinitions[source.TakeWordOf({"modal", "movable-modal", "document", "plain"})]);
  const bool hidden = source.TakeIf("hidden"), closeBox = source.TakeIf("close-box");
  // Each of the two flags is followed by a zero byte. Both words are optional, but hidden must
  // come before close-box.
  for (const bool flag : {!hidden, false, closeBox, false}) data.U8(flag);
  data.U32(0);
  // The dialog refers to its item list by its own id; the list itself follows as a companion once
  // the dialog is added.
  data.U16(uint16_t(entry.id.value_or(0)));
  data.PString(source.TakeText(255));
  entry.AddTo(collection, std::string(data.View()));
  entry.AddCompanionTo(collection, kItemList, TakeItemList(source));
}

void CompileAlert(Source& source, const Entry& entry, Collection& collection) {
  constexpr uint16_t kAllStagesShown = 0x5555;
  ByteWriter data;
  // Bytes are written as the source is read, so the rectangle comes first in both. Unlike a
  // dialog, an alert has no title or flags.
  TakeRect(source, data);
  data.U16(uint16_t(entry.id.value_or(0)));
  data.U16(kAllStagesShown);
  entry.AddTo(collection, std::string(data.View()));
  entry.AddCompanionTo(collection, kItemList, TakeItemList(source));
}

}  // namespace zv
