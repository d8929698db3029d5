/*
 * Builds pop-up menus from 'XMNU' resources or item by item, and turns a choice into a message to
 * the owning frame. Plain items are known by their place in fItems, counted across all submenus;
 * colours, patterns and fonts have menus of their own in fValues and are known by menu ID. The
 * menu is filled first. PopUp then shows it, its state and its choices come back through
 * GetCommandState and DoCommand, and a choice that takes effect ends in Send, which sets the
 * fChosen that PopUp answers.
 */
#include "toolbox/controls/menus/text_menu.h"

#include <algorithm>
#include <string>

#include "platform/base/bytes.h"
#include "toolbox/controls/menus/grid_menu.h"
#include "toolbox/core/string.h"
#include "toolbox/system/files/resource_file.h"
#include "toolbox/views/frames/command.h"
#include "toolbox/views/frames/context_menus.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

constexpr int16_t kMenuId = 20000;  // further ones belong to its submenus
// The ranges keep the IDs apart: value menus have 19000 to 19499, those of AddSubmenu 19500 to
// 19999, and loaded ones 20000 plus the number of their resource.
constexpr int16_t kFirstValueMenuId = 19000, kFirstSubmenuId = 19500;
// A Pascal string of two characters that AppendMenu reads as instructions: '(' disables the item,
// '-' makes it a dividing line.
constexpr uint8_t kLine[] = {2, '(', '-'};
constexpr size_t kTitleSlot = 32;

// One item of an 'XMNU'.
struct StoredItem {
  PView title;  // of a submenu: its number
  int16_t icon, parameter;
  int32_t command;
  OSType kind;
  bool isSwitch;
};

// Behind the slot of the title come 16 bytes. The unused ones must be skipped too, or the next
// item would be read from the wrong place.
StoredItem ReadItem(ByteReader& reader) {
  constexpr uint8_t kSwitchFlag = 0x80;
  StoredItem item{};
  item.title = reader.PStringSlot(kTitleSlot);
  item.icon = reader.S16();
  reader.Skip(2);
  item.command = reader.S32();
  item.kind = reader.U32();
  item.isSwitch = reader.U8() & kSwitchFlag;
  reader.Skip(1);
  item.parameter = reader.S16();
  return item;
}

// AppendMenuItemText takes a title literally, where AppendMenu would read '(' or '/' as
// instructions. The new item is the last, so the count is its place.
int16_t AppendItem(MenuRef menu, PView title) {
  AppendMenuItemText(menu, PStr<255>(title));
  return static_cast<int16_t>(CountMenuItems(menu));
}

// A source that is no resource file can't look references up, so there the stored text itself is
// the title.
PStr<255> TextOfReference(ResourceSource& source, PView reference) {
  VStr<255> text;
  auto* file = dynamic_cast<VResourceFile*>(&source);
  if (!file) return reference;
  file->GetStringByRef(text, reference);
  PStr<255> result;
  text.ToPString(result);
  return result;
}

// The mark is set once, while the menu is built, because GetCommandState treats the items of fonts
// as those of others.
void ShowFont(MenuRef fonts, const VCommand& command) {
  VStr<255> current;
  command.GetValueInto(current);
  for (int16_t item = 1; item <= CountMenuItems(fonts); ++item) {
    Str255 name;
    GetMenuItemText(fonts, item, name);
    if (current.EqualsPString(PView(name))) SetItemMark(fonts, item, kCheckMark);
    if (!command.IsEnabled()) DisableMenuItem(fonts, item);
  }
}

void ShowKey(MenuRef menu, int16_t item, const VShortcut& key) {
  constexpr uint8_t kShift = 1, kOption = 2, kNoCommand = 8;
  constexpr int16_t kLastCharacter = 126;
  if (key.GetKey() <= kSpaceKey || key.GetKey() > kLastCharacter) return;
  SetItemCmd(menu, item, key.GetKey());
  // The platform takes the command key for granted, so its absence is what sets a bit: Shift with
  // Command gives 1, Option alone 2 | 8 = 10.
  SetMenuItemModifiers(
      menu, item,
      static_cast<uint8_t>((key.HasShiftKey() ? kShift : 0) | (key.HasOptionKey() ? kOption : 0) |
                           (key.HasCommandKey() ? 0 : kNoCommand)));
}

}  // namespace

VTextMenu::VTextMenu(VFrame& owner) : fOwner(&owner), fMenu(NewMenu(kMenuId, PStr<1>())) {}
// Stands here because the header only declares VCustomMenu, and a unique_ptr can't destroy an
// incomplete type.
VTextMenu::~VTextMenu() = default;

// A missing resource leaves the menu as it was. One that is found replaces it, so items added
// earlier no longer show: load first, then add.
void VTextMenu::Load(ResourceSource& file, int16_t id) {
  std::vector<int16_t> above;
  if (OwnedMenu menu = LoadMenu(file, id, above)) fMenu = std::move(menu);
}

// A menu that leads to itself gives no item there.
OwnedMenu VTextMenu::LoadMenu(ResourceSource& file, int16_t id, std::vector<int16_t>& above) {
  const Handle resource = file.GetResource("XMNU"_4, id);
  // Only menus on the way down to this one are barred; the same submenu may stand twice side by
  // side.
  if (!resource || std::ranges::find(above, id) != above.end()) return nullptr;
  // The reader works on a copy, so the resource can be released before submenus are loaded.
  const std::string bytes(*resource, static_cast<size_t>(GetHandleSize(resource)));
  file.ReleaseResource(resource);
  above.push_back(id);
  ByteReader reader(bytes);
  const PStr<255> menuTitle = TextOfReference(file, reader.PStringSlot(kTitleSlot));
  OwnedMenu menu(NewMenu(static_cast<int16_t>(kMenuId + id), menuTitle));
  reader.Skip(4);  // the menu's own command
  for (int count = reader.S16(); count > 0; --count) {
    const StoredItem item = ReadItem(reader);
    // A resource that is cut short ends the menu here; the items before it stay.
    if (!reader.Ok()) break;
    const PStr<255> title = TextOfReference(file, item.title);
    const Item made{.command = item.command,
                    .title = item.kind == "NAME"_4 ? PStr<255>() : title,
                    .isSwitch = item.isSwitch,
                    .icon = item.icon,
                    .parameter = item.parameter};
    if (item.kind == "LINE"_4) {
      AppendMenu(menu.get(), kLine);
    } else if (item.kind == "HIER"_4) {
      // The title is the number of another 'XMNU' as text: "601" loads resource 601. Its items
      // enter fItems before those that follow here.
      VStr<31> number;
      number.FromPString(title);
      if (const OwnedMenu submenu = LoadMenu(file, static_cast<int16_t>(number.GetLong()), above)) {
        Str255 name;
        AddSubmenuTo(menu.get(), GetMenuTitle(submenu.get(), name), submenu.get());
      }
    } else if (item.kind == "TEXT"_4 || item.kind == "NAME"_4) {
      AddItemTo(menu.get(), made);
    } else if (item.kind == "HCOL"_4) {
      AddValuesTo(menu.get(), Values::kColours, made);
    } else if (item.kind == "HPAT"_4) {
      AddValuesTo(menu.get(), Values::kPatterns, made);
    } else if (item.kind == "FONT"_4 || item.kind == "FNTT"_4) {
      AddValuesTo(menu.get(), Values::kFonts, made);
    }
  }
  above.pop_back();
  return menu;
}

void VTextMenu::AddItemTo(MenuRef menu, const Item& item) {
  constexpr int16_t kFirstIcon = 256;
  const int16_t place = AppendItem(menu, TitleOf(item));
  // The Menu Manager adds 256 to an icon's number to find its 'cicn', so 300 is passed as 44.
  if (item.icon >= kFirstIcon)
    SetItemIcon(menu, place, static_cast<int16_t>(item.icon - kFirstIcon));
  if (const VShortcut* key = fOwner->GetShortcut(item.command)) ShowKey(menu, place, *key);
  fItems.push_back(item);
  // The item is already in fItems, so the size is its place counted from 1, which GetCommandState
  // and DoCommand get back.
  SetCommandOfItem(menu, place, static_cast<int32_t>(fItems.size()));
}

void VTextMenu::AddLine() { AppendMenu(fMenu.get(), kLine); }

void VTextMenu::AddSubmenuTo(MenuRef menu, PView title, MenuRef submenu) {
  SetMenuItemHierarchicalMenu(menu, AppendItem(menu, title), submenu);
}

void VTextMenu::AddSubmenu(PView title, std::span<const Item> items) {
  const OwnedMenu submenu(NewMenu(static_cast<int16_t>(kFirstSubmenuId + fSubmenus++), PStr<1>()));
  for (const Item& item : items) AddItemTo(submenu.get(), item);
  AddSubmenuTo(fMenu.get(), title, submenu.get());
}

void VTextMenu::AddValuesTo(MenuRef menu, Values kind, const Item& item) {
  const VCommand* command = CommandOf(item);
  if (!command) return;
  ValueMenu values{.item = item};
  if (kind == Values::kFonts) {
    values.menu.reset(NewMenu(0, PStr<1>()));
    AppendResMenu(values.menu.get(), "FONT"_4);
    ShowFont(values.menu.get(), *command);
  } else {
    if (kind == Values::kColours)
      values.grid = std::make_unique<VColorMenu>(*command);
    else
      values.grid = std::make_unique<VPatternMenu>(command->GetLong());
    values.menu.reset(values.grid->GetMenu());
    // values.menu is a second owner beside the grid and needs a reference of its own.
    RetainMenu(values.menu.get());
  }
  // Taken before the push: the first value menu gets 19000, the second 19001. DoCommand finds them
  // by this ID.
  SetMenuID(values.menu.get(), static_cast<int16_t>(kFirstValueMenuId + std::ssize(fValues)));
  AddSubmenuTo(menu, TitleOf(item), values.menu.get());
  fValues.push_back(std::move(values));
}

PStr<255> VTextMenu::TitleOf(const Item& item) const {
  PStr<255> title = item.title;
  const VCommand* command = CommandOf(item);
  if (title.IsEmpty() && command) command->GetNameString().ToPString(title);
  return title;
}

VCommand* VTextMenu::CommandOf(const Item& item) const {
  return fOwner ? fOwner->GetCommand(item.command) : nullptr;
}

// Values in submenus count as well, and a line or an item beside the values makes this an ordinary
// menu.
const VTextMenu::ValueMenu* VTextMenu::OnlyValues() const {
  return fValues.size() == 1 && CountMenuItems(fMenu.get()) == 1 ? &fValues.front() : nullptr;
}

bool VTextMenu::IsPossible(const ValueMenu& values) const {
  const VCommand* command = CommandOf(values.item);
  return command && command->IsEnabled();
}

int32_t VTextMenu::PopUp(Point place) {
  // Stays 0 unless Send is reached, so picking the colour or pattern that is already set answers 0
  // too.
  fChosen = 0;
  if (const ValueMenu* values = OnlyValues()) {
    if (!IsPossible(*values)) return 0;
    const int32_t choice = PopUpMenuSelect(values->menu.get(), place.v, place.h, 0);
    if (choice != 0) Choose(*values, ItemOfCommand(choice));
  } else {
    PopUpCommandMenu(fMenu.get(), place, *this);
  }
  return fChosen;
}

int32_t VTextMenu::PopUpAt(const Rect& control, MenuSide side) {
  UpdateCommandMenu(fMenu.get(), *this);  // what shows decides how large it is
  // Has to be the menu that PopUp will open, or the place would be worked out for the wrong size.
  const ValueMenu* values = OnlyValues();
  return PopUp(PlaceMenuAt(values ? values->menu.get() : fMenu.get(), control, side));
}

std::optional<CommandState> VTextMenu::GetCommandState(int32_t place) {
  for (const ValueMenu& values : fValues)
    if (values.grid && GetMenuID(values.menu.get()) == MenuOfCommand(place))
      return CommandState{.isPossible = IsPossible(values)};
  if (place < 1 || place > std::ssize(fItems)) return CommandState{.isOthers = true};
  const Item& item = fItems[static_cast<size_t>(place - 1)];
  const VCommand* command = CommandOf(item);
  // With neither command nor title there is no state at all; with a title alone the item counts as
  // not possible.
  if (!command && item.title.IsEmpty()) return {};
  if (!command) return CommandState{.isPossible = false};
  CommandState state{.isPossible = command->IsEnabled()};
  if (item.isSwitch || command->GetGroupLeader()) {
    state.mark = command->GetLong() == VCommand::kSelected ? CommandState::kMarked
                 : command->GetLong() == VCommand::kMixed  ? CommandState::kMixed
                                                           : CommandState::kUnmarked;
  }
  return state;
}

bool VTextMenu::DoCommand(int32_t place) {
  for (const ValueMenu& values : fValues) {
    if (GetMenuID(values.menu.get()) != MenuOfCommand(place)) continue;
    Choose(values, ItemOfCommand(place));
    return true;
  }
  if (place < 1 || place > std::ssize(fItems)) return false;
  // A copy, which no change to fItems can touch while the value is set and the message handled.
  const Item item = fItems[static_cast<size_t>(place - 1)];
  VCommand* command = CommandOf(item);
  if (!command) return false;
  const VCommand* leader = command->GetGroupLeader();
  // The frame hears the number of the group's leader, while fChosen gets that of the member.
  const int32_t message = leader ? leader->GetID() : item.command;
  // The value is set before the message goes out, so the frame finds the new one. A switch goes
  // from 1 to 0, and from anything else to 1.
  if (leader)
    command->SetLong(nullptr, VCommand::kSelected, Redraw::kLater);
  else if (item.isSwitch)
    command->SetLong(nullptr, command->GetLong() == 1 ? 0 : 1, Redraw::kLater);
  Send(message, item);
  return true;
}

void VTextMenu::Choose(const ValueMenu& values, int16_t item) {
  VCommand* command = CommandOf(values.item);
  if (!command) return;
  if (values.grid) {
    const auto* colours = dynamic_cast<const VColorMenu*>(values.grid.get());
    // Named colours have the top bit set and become negative here: 0xFF000002 is stored as
    // -16777214. For patterns the item is the value.
    const int32_t value = colours ? static_cast<int32_t>(colours->ValueOf(item)) : item;
    if (!ChooseValue(*command, value)) return;
  } else {
    Str255 name;
    GetMenuItemText(values.menu.get(), item, name);
    VStr<255> font;
    font.FromPString(name);
    command->SetValue(font, Redraw::kLater);
  }
  Send(values.item.command, values.item);
}

void VTextMenu::Send(int32_t message, const Item& item) {
  fChosen = item.command;
  // Checked again, as setting the value may have closed the frame.
  if (fOwner) fOwner->HandleMessage(fOwner.get(), message, item.parameter);
}

void InstallTextMenus() {
  gContextMenus.PopUp = [](VFrame& owner, ResourceSource& file, int16_t id, Point place) {
    // Lives for one choice, so no items or IDs carry over to the next opening.
    VTextMenu menu(owner);
    menu.Load(file, id);
    return menu.PopUp(place);
  };
}

}  // namespace zv
