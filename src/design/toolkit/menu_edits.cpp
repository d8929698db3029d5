/*
 * Lists the menu bars and menus of the structure file and changes them in steps. A changing
 * function opens a MenuChange, passes an OSErr from one write to the next so that the first
 * failure skips the rest, and ends in Finish, which also reloads the bars. Callers name a bar by
 * its number, its place in the list of bars; ListDesignedBars and FindBar turn that into the id
 * under which the bar is stored. Edits of existing menus and bars are merged with what is stored
 * by then, so they need the state from before the edit as well as the new one.
 */
#include "design/toolkit/menu_edits.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <string>
#include <utility>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/chooser_names.h"
#include "data/structure/module_objects.h"
#include "design/toolkit/named_objects_page.h"
#include "forms/model/records/standard_action.h"
#include "lang/interp/values/string_list_reference.h"
#include "net/link/menu_bar_load.h"
#include "net/protocol/resource_types.h"
#include "platform/base/bytes.h"
#include "resources/design/toolkit.h"
#include "shell/menu_commands.h"
#include "toolbox/containers/row_merge.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/name_list.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/core/text_compare.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

constexpr int16_t kFirstPicture = 500;  // before the number of the bar
constexpr ResType kBarComment = "BAHE"_4, kMenuComment = "MEHE"_4;

// Holds the structure file for as long as the change lives, so that StoreMenu and CopyMenus can
// read records without an StPseudoResFile of their own.
class MenuChange : public DesignChange {
 public:
  explicit MenuChange(TextId what) : DesignChange(what), fStructure(StructurePseudoResFile()) {
    constexpr int16_t kEditorsLock = 1;  // for which whoever loads menus waits
    // Number 1 is only locked; the list of bars itself is changed under number 0 by AddToList and
    // MarkDeleted.
    LockWhenFree(kMenuBarsType, kEditorsLock);
  }

 private:
  const StPseudoResFile fStructure;
};

// The result points into `bars`, so the caller must keep that vector for as long as it uses the
// bar. Null when no listed bar has the number, as with 0 or a deleted one.
const DesignedBar* FindBar(const std::vector<DesignedBar>& bars, int16_t number) {
  const auto found = std::ranges::find(bars, number, &DesignedBar::number);
  return found == bars.end() ? nullptr : &*found;
}

// A bar that can't be read looks like one without menus here. Where that difference matters, as in
// OwnMenusOf and CopyMenus, ReadMenuBar is asked directly.
StoredMenuBar MenusOf(int16_t id) {
  const StPseudoResFile structure(StructurePseudoResFile());
  return ReadMenuBar(id).value_or(StoredMenuBar());
}

bool Has(const StoredMenuBar& bar, int16_t menu) {
  return std::ranges::find(bar.menus, menu) != bar.menus.end();
}

// Those that only this bar has. None while another bar can't be read: it may have them all.
std::vector<int16_t> OwnMenusOf(const DesignedBar& bar) {
  const StPseudoResFile structure(StructurePseudoResFile());
  // Begins with all menus of the bar and strikes out what the others have: with 5, 6 and 7 here
  // and 6 in another bar, 5 and 7 are left. As this reads the stored bar, callers must ask before
  // they write or remove it.
  std::vector<int16_t> own = MenusOf(bar.id).menus;
  for (const DesignedBar& other : ListDesignedBars()) {
    if (other.number == bar.number) continue;
    const std::optional<StoredMenuBar> menus = ReadMenuBar(other.id);
    if (!menus) return {};
    std::erase_if(own, [&](int16_t menu) { return Has(*menus, menu); });
  }
  return own;
}

OSErr RemoveMenus(DesignChange& change, const std::vector<int16_t>& menus) {
  for (const int16_t menu : menus) {
    if (const OSErr error = change.Remove(kMenuType, menu)) return error;
    if (const OSErr error = change.Remove(kMenuComment, menu)) return error;
  }
  return 0;
}

// The number of a bar is its place here. Forms and methods name it, so that of a deleted one, which
// leaves kDeletedMenuBar, isn't given again. Only the first place is: custom menus begin there.
constexpr TableShape kBarList{.head = 2, .entry = 2, .isByPlace = true};

// The list is a two-byte count followed by two-byte ids. `number` is the place of the new id,
// counted from 1, and is set only when the change gets as far as calling `add`.
OSErr AddToList(DesignChange& change, int16_t id, int16_t& number) {
  const auto add = [&](std::string& list) {
    ByteReader reader(list);
    std::vector<int16_t> ids;
    // Stops at the end of the bytes even if the count promises more; the count is written anew
    // from what was read.
    for (int16_t left = reader.S16(); left > 0 && reader.Left() >= 2; --left)
      ids.push_back(reader.S16());
    auto place = ids.begin();
    // With a deleted bar in front, the new one takes that place and becomes number 1. Otherwise it
    // goes to the end, even past a deleted bar further back: after 129 and a deleted one it gets
    // number 3. The result of insert must be kept, since growing the vector can invalidate the
    // earlier iterator.
    if (ids.empty() || ids.front() != kDeletedMenuBar) place = ids.insert(ids.end(), id);
    *place = id;
    number = static_cast<int16_t>(place - ids.begin() + 1);
    ByteWriter bytes;
    bytes.U16(static_cast<uint16_t>(ids.size()));
    for (const int16_t each : ids) bytes.U16(static_cast<uint16_t>(each));
    list = bytes.View();
    return OSErr{0};
  };
  return change.ChangeTable(kMenuBarsType, 0, add, kBarList);
}

OSErr MarkDeleted(DesignChange& change, int16_t number) {
  const auto mark = [number](std::string& list) {
    // The count fills bytes 0 and 1, so bar 1 is at byte 2 and bar 3 at byte 6. The entry is
    // overwritten rather than cut out, because the bars behind it would otherwise change their
    // numbers.
    const size_t place = 2 * static_cast<size_t>(number);
    if (place + 2 > list.size()) return OSErr{kPseudoResNotFound};
    list.replace(place, 2, "\xFF\xFF");  // kDeletedMenuBar
    return OSErr{0};
  };
  return change.ChangeTable(kMenuBarsType, 0, mark, kBarList);
}

// What new bars begin with.
struct UsualItem {
  int16_t name;  // of kStandardActionTexts; 0: a dividing line
  int16_t action;
  char key = 0;
  bool hasShift = false;
};
struct UsualMenu {
  TextId title;
  std::vector<UsualItem> items;
};
const std::vector<UsualMenu>& UsualMenus() {
  // Empty braces leave the name 0 and so make a dividing line.
  static const std::vector<UsualMenu> menus{{kNewFileMenuText, {{30, kQuitSlot, 'Q'}}},
                                            {kNewEditMenuText,
                                             {{18, kUndoSlot, 'Z'},
                                              {19, kRedoSlot, 'Z', true},
                                              {},
                                              {20, kCutSlot, 'X'},
                                              {21, kCopySlot, 'C'},
                                              {22, kPasteSlot, 'V'},
                                              {23, kClearSlot},
                                              {24, kSelectAllSlot, 'A'},
                                              {},
                                              {26, kPreferencesSlot}}},
                                            {kNewModeMenuText,
                                             {{27, kDesignEnvironmentAction},
                                              {28, kUserEnvironmentAction},
                                              {29, kApplicationModeAction}}}};
  return menus;
}

MenuItemRecord MakeItem(const UsualItem& usual) {
  constexpr uint8_t kLine = 0x02, kHasKey = 0x04, kShift = 0x20, kChecked = 0x80;
  // Begins as a dividing line, so that name 0 needs nothing but its flags. Those are assigned, not
  // added, which also takes away the enabled bit that NewMenuItem sets. The item for undo keeps
  // that bit and gains the one for its key: 0x01 | 0x04 = 0x05.
  MenuItemRecord item = NewMenuItem("(-");
  if (usual.name == 0) {
    item.flags = kLine;
    return item;
  }
  item.text = GetIndexedString(kStandardActionTexts[usual.name]).View();
  item.action = usual.action;
  item.key = static_cast<uint8_t>(usual.key);
  if (usual.key != 0) item.flags |= kHasKey;
  if (usual.hasShift) item.moreFlags |= kShift;
  // MenuItemDetails::Take keeps the same rule: this bit goes with the action for application mode.
  if (usual.action == kApplicationModeAction) item.moreFlags |= kChecked;
  return item;
}

// One with this title serves all bars.
OSErr FindOrAddMenu(DesignChange& change, const UsualMenu& usual, int16_t& id) {
  StoredMenu menu{.title = PStr<15>(TextOf(usual.title)), .items = {}};
  // Titles are compared after references to string lists are resolved, so a menu whose title is
  // stored as a reference is found too. A menu that is found is used as it stands, whatever its
  // items are.
  for (const DesignedMenu& known : ListDesignedMenus()) {
    if (!AreTextsEqual(ResolveStringListReference(known.title).View(), menu.title.View())) continue;
    id = known.id;
    return 0;
  }
  for (const UsualItem& item : usual.items) menu.items.push_back(MakeItem(item));
  return change.Add(kMenuType, PackMenu(menu), id);
}

OSErr AddUsualMenus(DesignChange& change, StoredMenuBar& bar) {
  // Each menu gets a new place at the end of the bar, and FindOrAddMenu writes the id straight
  // into it. After an error the last place may still hold 0, but CreateMenuBar then doesn't store
  // the bar.
  bar.hasEditMenu = true;
  for (const UsualMenu& menu : UsualMenus())
    if (const OSErr error = FindOrAddMenu(change, menu, bar.menus.emplace_back())) return error;
  return 0;
}

// A bar of its own: what changes there stays there.
OSErr CopyMenus(DesignChange& change, const DesignedBar& source, StoredMenuBar& bar) {
  // Starts from the source's whole record, so that whatever it holds besides menus is taken over
  // too.
  const std::optional<StoredMenuBar> stored = ReadMenuBar(source.id);
  OSErr error = stored ? OSErr{0} : gStructure.ReadingError();
  bar = stored.value_or(StoredMenuBar());
  // `id` refers into the new bar: it names the source's menu when that is read, and Add then puts
  // the id of the copy in its place.
  for (int16_t& id : bar.menus) {
    if (error != 0) break;
    const auto menu = ReadMenu(id);
    error = menu ? change.Add(kMenuType, PackMenu(*menu), id) : gStructure.ReadingError();
  }
  return error;
}

OSErr StoreMenu(DesignChange& change, const EditedMenu& menu) {
  // The lock comes before the reading, so that what is merged below is still what is stored when
  // the menu is written.
  if (!change.Lock(kMenuType, menu.id)) return kErrBusy;  // or deleted by somebody, as will show
  StoredMenu merged = menu.now;
  // Three states meet here: as the designer read it, as the designer left it, and as it is stored
  // now. Another's title is taken only if the designer hasn't touched it: with "File" before and
  // now, a stored "Archive" stays, but a "Files" typed here replaces it.
  if (const auto theirs = ReadMenu(menu.id)) {
    merged.items = MergeRows(menu.before.items, menu.now.items, theirs->items, AreItemsSame);
    if (merged.title == menu.before.title) merged.title = theirs->title;
  }
  return change.Write(kMenuType, menu.id, PackMenu(merged));
}

// Reloads after a failure too, so that gMenuBars follows what is stored however the step ended.
bool Finish(DesignChange& change, OSErr error) {
  const bool isDone = change.Finish(error);
  LoadMenuBars();
  return isDone;
}

}  // namespace

std::vector<DesignedBar> ListDesignedBars() {
  const StPseudoResFile structure(StructurePseudoResFile());
  LoadMenuBars();
  std::vector<DesignedBar> bars;
  // Numbers come from the places, and skipped places still count: if the second of three bars is
  // deleted, the others are listed as 1 and 3. Callers therefore can't use a number as an index
  // into the result and go through FindBar.
  for (int16_t number = 1; number <= std::ssize(gMenuBars); ++number) {
    const int16_t id = gMenuBars[static_cast<size_t>(number) - 1];
    if (id != kDeletedMenuBar && IsModuleObjectVisible(kMenuBarType, id))
      bars.push_back({number, id, MenuBarName(number, id)});
  }
  return bars;
}

std::vector<DesignedMenu> ListDesignedMenus() {
  const StPseudoResFile structure(StructurePseudoResFile());
  std::vector<DesignedMenu> menus;
  for (const DesignedBar& bar : ListDesignedBars()) {
    // Bars with the menus 5, 6 and 6, 7 give 5, 6, 7, where 6 carries the name of the first bar. A
    // menu that can't be read is left out.
    for (const int16_t id : MenusOf(bar.id).menus) {
      if (std::ranges::find(menus, id, &DesignedMenu::id) != menus.end()) continue;
      if (const auto menu = ReadMenu(id)) menus.push_back({id, menu->title, bar.name});
    }
  }
  return menus;
}

std::string OtherBarsWithMenu(int16_t number, int16_t menu) {
  std::string names;
  for (const DesignedBar& bar : ListDesignedBars())
    if (bar.number != number && Has(MenusOf(bar.id), menu)) AddName(names, bar.name);
  return names;
}

bool CreateMenuBar(PView name, int16_t like, int16_t& number) {
  const std::vector<DesignedBar> bars = ListDesignedBars();
  const DesignedBar* source = FindBar(bars, like);
  MenuChange change(kNewMenuBarStepText);
  StoredMenuBar bar;
  // Any number without a listed bar, not just 0, leads to the usual menus. The order of the steps
  // follows the ids: the bar's record needs those of its menus, and the name and the list need
  // that of the bar.
  OSErr error = source ? CopyMenus(change, *source, bar) : AddUsualMenus(change, bar);
  int16_t id = 0;
  if (error == 0) error = change.Add(kMenuBarType, PackMenuBar(bar), id);
  if (error == 0) error = change.SetName(kMenuBarType, id, name);
  if (error == 0) error = AddToList(change, id, number);
  return Finish(change, error);
}

bool RenameMenuBar(int16_t number, PView name) {
  const std::vector<DesignedBar> bars = ListDesignedBars();
  const DesignedBar* bar = FindBar(bars, number);
  MenuChange change(kRenameMenuBarStepText);
  // A missing bar goes through Finish as an error, unlike in DeleteMenuBar, where it means that
  // nothing is left to do.
  return Finish(change,
                bar ? change.SetName(kMenuBarType, bar->id, name) : OSErr{kPseudoResNotFound});
}

bool DeleteMenuBar(int16_t number) {
  const std::vector<DesignedBar> bars = ListDesignedBars();
  const DesignedBar* bar = FindBar(bars, number);
  if (!bar) return true;
  MenuChange change(kDeleteMenuBarStepText);
  const std::vector<int16_t> own = OwnMenusOf(*bar);  // now that nobody else changes them
  // The bar's own menus had to be collected before this: once its record is removed, MenusOf would
  // find none, and they would stay behind without a bar.
  OSErr error = MarkDeleted(change, number);
  if (error == 0) error = change.SetName(kMenuBarType, bar->id, {});
  if (error == 0) error = change.Remove(kMenuBarType, bar->id);
  if (error == 0) error = RemoveMenus(change, own);
  if (error == 0) error = change.Remove(kBarComment, bar->id);
  // The picture goes by the number of the bar, not by its id: bar 3 has 503. Number 1 can be given
  // again, and a picture left behind would then belong to the new bar.
  if (error == 0)
    error = change.Remove(kMenuBarPictureType, static_cast<int16_t>(kFirstPicture + number));
  return Finish(change, error);
}

bool StoreMenusOfBar(int16_t number, const StoredMenuBar& before, StoredMenuBar now) {
  MenuChange change(kChangeMenuStepText);
  // Read after the change has its lock, so that the list can't be altered by another editor
  // between the lookup and the writing.
  const std::vector<DesignedBar> bars = ListDesignedBars();
  const DesignedBar* stored = FindBar(bars, number);
  if (!stored || !change.Lock(kMenuBarType, stored->id)) return false;
  // As in StoreMenu, `theirs` is the stored state, read under the lock. If menu 9 was added both
  // here and by somebody else, it is struck from `theirs`, so that only the place chosen here
  // counts.
  StoredMenuBar theirs = MenusOf(stored->id);
  // Both may have added the same one, at different places.
  std::erase_if(theirs.menus, [&](int16_t menu) { return !Has(before, menu) && Has(now, menu); });
  now.menus = MergeRows(before.menus, std::move(now.menus), theirs.menus);
  if (now.hasEditMenu == before.hasEditMenu) now.hasEditMenu = theirs.hasEditMenu;
  // Taken from the stored bar, hence before the Write. With 5 and 6 stored, 6 also in another bar,
  // and both gone from `now`, only 5 is removed.
  std::vector<int16_t> gone = OwnMenusOf(*stored);
  std::erase_if(gone, [&](int16_t menu) { return Has(now, menu); });
  OSErr error = change.Write(kMenuBarType, stored->id, PackMenuBar(now));
  if (error == 0) error = RemoveMenus(change, gone);
  return Finish(change, error);
}

bool StoreDesignedMenus(const std::vector<EditedMenu>& menus) {
  MenuChange change(kChangeMenuStepText);
  OSErr error = 0;
  // All menus share one change, so an item that moved from one menu to another is taken back in
  // both at once. After the first error the remaining menus are passed over.
  for (const EditedMenu& menu : menus)
    if (error == 0) error = StoreMenu(change, menu);
  return Finish(change, error);
}

bool AddMenuToBar(int16_t number, size_t place, const StoredMenu& stored) {
  const std::vector<DesignedBar> bars = ListDesignedBars();
  const DesignedBar* bar = FindBar(bars, number);
  if (!bar) return false;
  MenuChange change(kChangeMenuStepText);
  if (!change.Lock(kMenuBarType, bar->id)) return false;
  int16_t id = 0;
  OSErr error = change.Add(kMenuType, PackMenu(stored), id);
  StoredMenuBar menus = MenusOf(bar->id);
  // A place past the end means the end: in a bar of three menus, 7 becomes 3. If Add has failed,
  // the id is not valid, but then only this local copy holds it, as the Write is skipped.
  menus.menus.insert(menus.menus.begin() + std::min(std::ssize(menus.menus), ptrdiff_t(place)), id);
  if (error == 0) error = change.Write(kMenuBarType, bar->id, PackMenuBar(menus));
  return Finish(change, error);
}

MenuItemRecord NewMenuItem(PView text) {
  MenuItemRecord item{};
  item.text = text;
  item.flags = 1;  // enabled
  item.mark = kUsualMark;
  item.owner = GetCurrentUserDefaultOwner();
  return item;
}

// Compares the records byte for byte, so a difference in any field makes an item count as changed
// when StoreMenu merges.
bool AreItemsSame(const MenuItemRecord& one, const MenuItemRecord& other) {
  return std::memcmp(&one, &other, sizeof one) == 0;
}

bool StorePictureOfBar(int16_t number, std::string_view picture) {
  // The same sum as in DeleteMenuBar, which must find the picture again.
  const auto id = static_cast<int16_t>(kFirstPicture + number);
  MenuChange change(kChangeMenuStepText);
  return Finish(change, picture.empty() ? change.Remove(kMenuBarPictureType, id)
                                        : change.Write(kMenuBarPictureType, id, picture));
}

}  // namespace zv
