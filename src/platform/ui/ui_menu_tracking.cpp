// The menu bar on the screen, and the way of the user through open menus.
#include <algorithm>
#include <cwctype>
#include <memory>

#include "platform/draw/draw_core.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/key_codes.h"
#include "platform/ui/menu_row.h"
#include "platform/ui/ui_appearance.h"
#include "platform/ui/ui_labels.h"
#include "platform/ui/ui_menu_list.h"
#include "platform/ui/ui_menu_panel.h"

namespace zv {
namespace {

constexpr int16_t kBarHeight = 22;
constexpr int16_t kAppleMenuID = 1;
constexpr int kTitleMargin = 10, kFirstTitle = 8;
// In ticks of a sixtieth of a second, as TickCount counts: 8 are about 133 milliseconds.
constexpr uint32_t kSubmenuDelay = 8;
constexpr int32_t kRestlessStep = 33, kCalmStep = 130;  // milliseconds
constexpr int kStillDistance = 3, kPageRows = 10;
const std::u16string kProgramName = u"ZvClient";

// `left` belongs to the title and `right` to the next one, so neighbours share an edge without
// overlapping. The menu is borrowed; LayOutBar builds the list anew.
struct Title {
  MenuObject* menu;
  int left, right;
};

// The state of the one bar, shared by drawing, tracking and the public calls. ShowBar makes the
// port and the layer together, so a port implies a layer.
struct MenuBar {
  std::unique_ptr<HostLayer> layer;
  CGrafPtr port = nullptr;
  std::vector<Title> titles;
  bool hidden = false;
  int16_t hilited = 0;
  bool hilitedOwn = false;  // the application menu, whatever its id
  int32_t redraw = 0;       // timer
  bool opensByKey = false;
};
MenuBar gBar;

// The application's menu as it opens: the program's items of menu 1, then our own.
class OwnMenu {
 public:
  OwnMenu() : fPrograms(GetMenuHandle(kAppleMenuID)) {
    CreateNewMenu(kAppleMenuID, 0, &fMenu);
    if (fPrograms)
      for (const MenuItem& item : fPrograms->items) Add(item);
    fProgramItems = static_cast<int>(fMenu->items.size());
    if (fProgramItems && !fMenu->items.back().IsSeparator()) AddSeparator();
    // Three program items that don't end in a separator get one as item 4, so our own begin at 5.
    // Without program items they begin at 1.
    fFirstOwn = static_cast<int>(fMenu->items.size()) + 1;
    for (const MenuItem& item : UiApplicationMenu()->items) Add(item);
  }
  ~OwnMenu() { ReleaseMenu(fMenu); }
  OwnMenu(const OwnMenu&) = delete;
  OwnMenu& operator=(const OwnMenu&) = delete;

  MenuObject* Menu() const { return fMenu; }
  // What an item of this menu stands for.
  void Resolve(MenuObject*& menu, int& item) const {
    if (menu != fMenu) return;
    const bool own = item >= fFirstOwn;
    menu = own ? UiApplicationMenu() : fPrograms;
    // With our own beginning at 5, item 6 becomes item 2 of the application menu. Program items
    // keep their number, since they were copied first and in order.
    if (own) item -= fFirstOwn - 1;
  }

 private:
  void Add(const MenuItem& item) {
    // The menu's destructor releases the submenu of each item, so the copy needs a reference of
    // its own; otherwise the release would take the one that the source menu holds.
    if (item.submenu) RetainMenu(item.submenu);
    fMenu->items.push_back(item);
  }
  void AddSeparator() {
    MenuItem separator;
    separator.attributes |= kItemSeparator | kItemDisabled;
    fMenu->items.push_back(separator);
  }

  MenuRef fMenu = nullptr, fPrograms;
  int fProgramItems = 0, fFirstOwn = 1;
};

TextStyle TitleStyle(const MenuObject* menu) {
  TextStyle style = MenuTextStyle(*UiRootMenu(), kThemeMenuTitleFont);
  if (menu == UiApplicationMenu()) style.face |= kFaceBold;
  return style;
}

const std::u16string& TitleOf(const MenuObject* menu) {
  return menu == UiApplicationMenu() ? kProgramName : menu->title;
}

bool IsHilited(const MenuObject* menu) {
  if (menu == UiApplicationMenu()) return gBar.hilitedOwn;
  return gBar.hilited && menu->id == gBar.hilited;
}

void LayOutBar() {
  gBar.titles.clear();
  int left = kFirstTitle;
  for (MenuObject* menu : UiShownMenus()) {
    // With a label 40 wide the first title runs from 8 to 68, and the next starts at 68. DrawBar
    // uses the same TitleStyle, so the text fits the measured width.
    const int width = LabelWidth(TitleOf(menu), TitleStyle(menu)) + 2 * kTitleMargin;
    gBar.titles.push_back({menu, left, left + width});
    left += width;
  }
}

void DrawBar() {
  const Rect bar{0, 0, kBarHeight, HostScreenBounds().right};
  DrawThemeMenuBarBackground(&bar, 0, 0);
  for (const Title& title : gBar.titles) {
    const Rect box{0, static_cast<int16_t>(title.left), kBarHeight,
                   static_cast<int16_t>(title.right)};
    const bool enabled = title.menu->enabled, hilited = IsHilited(title.menu);
    const uint16_t state = !enabled ? kMenuDisabled : hilited ? kMenuSelected : kMenuNormal;
    DrawThemeMenuTitle(&bar, &box, state, 0, nullptr, 0);
    TextStyle style = TitleStyle(title.menu);
    GetThemeTextColor(!enabled  ? kTextColorMenuTitleDisabled
                      : hilited ? kTextColorMenuTitleSelected
                                : kTextColorMenuTitle,
                      32, true, &style.color);
    DrawLabel(gBar.port, TitleOf(title.menu), style, box, TextAlign::kCenter);
  }
}

void ShowBar() {
  const int width = HostScreenBounds().right;
  if (!width) return;
  if (gBar.hidden) {
    if (gBar.layer) gBar.layer->Show(false);
    return;
  }
  if (!gBar.port) {
    gBar.port = DrawMakeWindowPort(width, kBarHeight);
    gBar.layer = std::make_unique<HostLayer>(kMenuBarBand);
  } else {
    DrawResizeWindowPort(gBar.port, width, kBarHeight);
  }
  DrawSetPortVisible(gBar.port, nullptr);
  CGrafPtr before;
  GetPort(&before);
  SetPort(gBar.port);
  LayOutBar();
  DrawBar();
  SetPort(before);
  gBar.layer->SetPieces({{gBar.port, {0, 0}}});
  gBar.layer->Show(true);
}

void RedrawBarLater() {
  // Several changes in a row share one timer and so one redraw.
  if (gBar.redraw) return;
  gBar.redraw = HostStartTimer(0, [] {
    // Cleared before the drawing, so that a change made from then on can ask for a new redraw.
    gBar.redraw = 0;
    ShowBar();
    return 0;
  });
}

// Follows the user through a bar's menus or a pop-up until something is chosen or given up.
class MenuTracker {
 public:
  // `row`: the titles beside that of a pop-up.
  explicit MenuTracker(Point start, MenuRow* row = nullptr) : fRow(row), fStart(start) {}

  int32_t TrackBar();
  int32_t TrackPopUp(MenuObject& menu, Point at, int item);

 private:
  void Loop();
  void Handle(const HostInput& input);
  void HandleKey(const HostInput& input);
  void HandleLetter(const HostInput& input, MenuPanel& panel);
  void OpenTitleByLetter(char16_t letter);
  void HandleRelease(Point at);
  void FollowMouse(Point at);
  void FollowSubmenu(Point at);
  void OpenTitle(MenuObject* menu);
  void StepTitle(int direction);
  bool IsOnRow(Point at) const;
  void FollowRow(Point at);
  void OpenSubmenu(size_t level, bool byKey);
  // The minimum keeps resize from growing the list, which would add null panels.
  void CloseFrom(size_t level) { fPanels.resize(std::min(level, fPanels.size())); }
  void Choose();
  int32_t Finish();
  MenuObject* TitleAt(Point at) const;
  MenuPanel* PanelAt(Point at);
  void NoteMove(Point at);

  // Each panel after the first shows a submenu opened from the one before.
  std::vector<std::unique_ptr<MenuPanel>> fPanels;  // the first opened first
  // Destroyed before fPanels, whose first panel may refer to its menu; Finish therefore closes the
  // panels while this still stands.
  OwnMenu fOwn;
  bool fBar = false;
  MenuObject* fTitle = nullptr;  // whose title is open in the bar
  MenuRow* const fRow;
  const Point fStart;
  bool fHasMoved = false;  // the mouse, since then
  bool fSticky = false;    // opened by a click: stays open while the button is up
  bool fByKey = false;     // keys have moved the choice: a mouse that rests doesn't take it back
  bool fDone = false;
  MenuObject* fChosen = nullptr;
  int fItem = 0;
  int fPending = 0;  // item whose submenu is about to open
  uint32_t fPendingSince = 0;
};

MenuObject* MenuTracker::TitleAt(Point at) const {
  if (!fBar || at.v >= kBarHeight) return nullptr;
  for (const Title& title : gBar.titles)
    if (at.h >= title.left && at.h < title.right) return title.menu;
  return nullptr;
}

MenuPanel* MenuTracker::PanelAt(Point at) {
  for (auto panel = fPanels.rbegin(); panel != fPanels.rend(); ++panel)
    if (PtInRect(at, &(*panel)->Bounds())) return panel->get();
  return nullptr;
}

void MenuTracker::NoteMove(Point at) {
  fHasMoved |=
      std::abs(at.h - fStart.h) > kStillDistance || std::abs(at.v - fStart.v) > kStillDistance;
}

void MenuTracker::OpenTitle(MenuObject* menu) {
  // While the mouse moves along the open title this is called again and again; going on would
  // throw away the open panel each time.
  if (menu == fTitle) return;
  CloseFrom(0);
  fTitle = menu;
  gBar.hilitedOwn = menu == UiApplicationMenu();
  gBar.hilited = gBar.hilitedOwn ? int16_t{0} : menu->id;
  ShowBar();
  MenuObject* opened = gBar.hilitedOwn ? fOwn.Menu() : menu;
  // The title is hilited but no panel opens, so callers have to test whether fPanels is empty.
  if (opened->items.empty() && !opened->definition) return;
  const Point at{kBarHeight, UiTitleOfMenu(menu).left};
  fPanels.push_back(std::make_unique<MenuPanel>(*opened, at));
}

bool MenuTracker::IsOnRow(Point at) const {
  return fRow && std::ranges::any_of(fRow->titles, [&](const Rect& r) { return PtInRect(at, &r); });
}

// The menu of another title opens when this one has closed.
void MenuTracker::FollowRow(Point at) {
  for (size_t i = 0; fRow && i < fRow->titles.size(); ++i)
    if (i != fRow->open && PtInRect(at, &fRow->titles[i])) {
      // Tracking ends without a choice and returns 0; `open` tells the caller of PopUpMenuOfRow
      // which menu comes next.
      fRow->open = i;
      fDone = true;
      return;
    }
}

void MenuTracker::StepTitle(int direction) {
  if (fRow) {
    const size_t count = fRow->titles.size();
    // Adding `count` keeps the sum from falling below 0: from title 0 of 3, a step of -1 gives (0
    // + 3 - 1) % 3 = 2.
    fRow->open = (fRow->open + count + static_cast<size_t>(direction)) % count;
    fDone = true;
  }
  if (!fBar) return;
  const std::vector<MenuObject*> menus = UiShownMenus();
  const auto at = std::find(menus.begin(), menus.end(), fTitle) - menus.begin();
  const auto count = static_cast<std::ptrdiff_t>(menus.size());
  OpenTitle(menus[static_cast<size_t>((at + direction + count) % count)]);
  if (!fPanels.empty()) fPanels.back()->Step(1);  // so that Return chooses
}

void MenuTracker::OpenSubmenu(size_t level, bool byKey) {
  MenuPanel& panel = *fPanels[level];
  const MenuItem* item = panel.Menu().Item(panel.Selected());
  MenuObject* submenu = item ? UiSubmenuOf(*item) : nullptr;
  // Only the last panel may open one. HandleKey compares the number of panels before and after to
  // learn whether anything opened.
  if (!submenu || fPanels.size() > level + 1) return;
  const auto opened = [submenu](const auto& other) { return &other->Menu() == submenu; };
  // A menu may contain itself; without this test the keys could open it inside itself without end.
  if (std::any_of(fPanels.begin(), fPanels.end(), opened)) return;
  const Rect box = panel.ItemBounds(panel.Selected());
  const Point at{static_cast<int16_t>(box.top - 4), static_cast<int16_t>(panel.Bounds().right - 2)};
  auto next = std::make_unique<MenuPanel>(*submenu, at);
  // The panel moves itself to fit the screen, so a left edge short of the wanted one gives the
  // lack of room away. For a parent at 300 and a submenu 120 wide the second try starts at 300 -
  // 120 + 2 = 182.
  if (next->Bounds().left < at.h) {  // no room at the right
    const auto left = static_cast<int16_t>(panel.Bounds().left - submenu->width + 2);
    next = std::make_unique<MenuPanel>(*submenu, Point{at.v, left});
  }
  fPanels.push_back(std::move(next));
  if (byKey) fPanels.back()->Step(1);
}

void MenuTracker::FollowSubmenu(Point at) {
  MenuPanel* panel = PanelAt(at);
  if (!panel) return;
  const auto level = static_cast<size_t>(
      std::find_if(fPanels.begin(), fPanels.end(), [panel](auto& p) { return p.get() == panel; }) -
      fPanels.begin());
  const int selected = panel->Selected();
  const MenuItem* item = panel->Menu().Item(selected);
  MenuObject* submenu = item ? UiSubmenuOf(*item) : nullptr;
  // The deeper panels stay as long as the next one belongs to the selected item; with another item
  // selected they close.
  if (fPanels.size() > level + 1 && &fPanels[level + 1]->Menu() != submenu) CloseFrom(level + 1);
  // A new item starts the wait afresh. While fPending isn't 0, Loop comes back here even if the
  // mouse rests, so the submenu opens once 8 ticks have passed.
  if (selected != fPending) {
    fPending = selected;
    fPendingSince = TickCount();
  }
  if (submenu && TickCount() - fPendingSince >= kSubmenuDelay) OpenSubmenu(level, false);
}

void MenuTracker::FollowMouse(Point at) {
  fByKey = false;
  if (MenuObject* title = TitleAt(at)) return OpenTitle(title);
  MenuPanel* under = PanelAt(at);
  if (!under) {
    FollowRow(at);
    // Only the last panel follows the mouse outside; those before keep the item whose submenu is
    // open.
    if (!fPanels.empty()) fPanels.back()->Follow(at);
    return;
  }
  under->Follow(at);
  FollowSubmenu(at);
}

// Takes the last panel, so deeper ones must be closed before. With nothing selected fItem is 0,
// and Finish treats that as no choice.
void MenuTracker::Choose() {
  const MenuPanel& panel = *fPanels.back();
  fChosen = &panel.Menu();
  fItem = panel.Selected();
  fDone = true;
}

// A release can end the click that opens the menu, a drag to an item, or a later click that
// chooses; fSticky and fHasMoved tell them apart.
void MenuTracker::HandleRelease(Point at) {
  // However long the button was down: another item than the marked one may lie here by chance.
  if (!fSticky && !fHasMoved) {
    fSticky = true;
    fDone = fBar && !fTitle;  // a click beside the titles
    return;
  }
  MenuPanel* panel = PanelAt(at);
  // After a drag that ends on a title the menu stays open from now on. Once sticky, a release on a
  // title goes on to the last line and ends tracking.
  if ((TitleAt(at) || IsOnRow(at)) && !fSticky) {
    fSticky = true;
    return;
  }
  if (panel && panel->Selected()) {
    // An item with a submenu isn't a choice, so the menus stay open for it. Menus that draw
    // themselves are exempt.
    const MenuItem* item = panel->Menu().Item(panel->Selected());
    if (item && UiSubmenuOf(*item) && panel->Menu().definition == nullptr) {
      fSticky = true;
      return;
    }
    while (fPanels.back().get() != panel) fPanels.pop_back();
    return Choose();
  }
  // In a panel but on nothing that can be chosen, such as a separator, only a drag ends; sticky
  // menus stay open.
  if (!panel || !fSticky) fDone = true;
}

// Along the bar, to the next menu with this letter.
void MenuTracker::OpenTitleByLetter(char16_t letter) {
  const std::vector<MenuObject*> menus = UiShownMenus();
  const auto open = std::ranges::find(menus, fTitle) - menus.begin();
  // The open menu comes last: with 5 menus and index 3 open, the order is 4, 0, 1, 2, 3.
  for (size_t step = 1; step <= menus.size(); ++step) {
    MenuObject* menu = menus[(static_cast<size_t>(open) + step) % menus.size()];
    const std::u16string& title = TitleOf(menu);
    if (title.empty() || std::towupper(title[0]) != std::towupper(letter)) continue;
    OpenTitle(menu);
    if (!fPanels.empty() && !fPanels.back()->Selected()) fPanels.back()->Step(1);
    return;
  }
}

void MenuTracker::HandleLetter(const HostInput& input, MenuPanel& panel) {
  if (input.text.empty() || input.text[0] <= u' ') return;
  if (!(input.modifiers & kOptionModifier)) return panel.Step(1, input.text[0]);
  if (fBar) OpenTitleByLetter(input.text[0]);
}

void MenuTracker::HandleKey(const HostInput& input) {
  // Below, the last panel is taken without a test; an open title with an empty menu has none.
  if (fPanels.empty()) {
    fDone = true;
    return;
  }
  MenuPanel& panel = *fPanels.back();
  switch (CharacterOfKey(input.keyCode)) {
    case kEscapeCharacter: fDone = true; break;
    case kFunctionKeyCharacter: fDone = fDone || input.keyCode == kKeyF10; break;
    case kDownArrowCharacter: panel.Step(1); break;
    case kUpArrowCharacter: panel.Step(-1); break;
    case kPageDownCharacter: panel.Leap(kPageRows); break;
    case kPageUpCharacter: panel.Leap(-kPageRows); break;
    case kHomeCharacter: panel.Leap(-INT16_MAX); break;
    case kEndCharacter: panel.Leap(INT16_MAX); break;
    case kRightArrowCharacter: {
      if (panel.StepSideways(1)) break;
      const size_t open = fPanels.size();
      OpenSubmenu(open - 1, true);
      // No panel was added, so the key goes on to the next title instead.
      if (fPanels.size() == open) StepTitle(1);
      break;
    }
    case kLeftArrowCharacter:
      if (panel.StepSideways(-1)) break;
      if (fPanels.size() > 1)
        CloseFrom(fPanels.size() - 1);
      else
        StepTitle(-1);
      break;
    case kReturnCharacter:
    case kEnterCharacter: {
      const size_t open = fPanels.size();
      OpenSubmenu(open - 1, true);
      if (fPanels.size() == open) Choose();
      break;
    }
    default: HandleLetter(input, panel); break;
  }
  fSticky = fByKey = true;
}

void MenuTracker::Handle(const HostInput& input) {
  if (input.kind == HostInputKind::kButtonUp || input.kind == HostInputKind::kMouseMoved)
    NoteMove(input.where);
  switch (input.kind) {
    case HostInputKind::kButtonDown:
      if (!PanelAt(input.where) && !TitleAt(input.where)) fDone = true;
      // Runs even when tracking is done, so that a press on another title of the row still records
      // it in `open`.
      FollowMouse(input.where);
      break;
    case HostInputKind::kButtonUp:
      // First selects what lies under the released button, as HandleRelease acts on the selection.
      FollowMouse(input.where);
      HandleRelease(input.where);
      break;
    case HostInputKind::kKeyDown:
    case HostInputKind::kKeyRepeat: HandleKey(input); break;
    case HostInputKind::kModifiers:
      for (auto& panel : fPanels) panel->ShowAlternates(input.modifiers);
      break;
    case HostInputKind::kMouseMoved: FollowMouse(input.where); break;
    case HostInputKind::kWheel: {
      MenuPanel* under = PanelAt(input.where);
      if (!under || input.horizontal) break;
      under->Roll(input.delta);
      FollowMouse(input.where);
      break;
    }
    default: break;
  }
}

void MenuTracker::Loop() {
  MenuObject* popup = fBar ? nullptr : &fPanels.front()->Menu();
  while (!fDone) {
    const bool restless = !fPanels.empty() && fPanels.back()->IsRestless();
    const HostInput input = HostTrackStep(restless ? kRestlessStep : kCalmStep, true);
    if (UiTakeMenuAnswer(popup, &fChosen, &fItem)) break;
    // A step without input still moves things on: panels scroll and submenus reach their delay.
    // After a key it doesn't, or the resting mouse would take the selection back.
    if (input.kind != HostInputKind::kNothing)
      Handle(input);
    else if (!fByKey && (restless || fPending))
      FollowMouse(HostNow().mouse);
  }
}

int32_t MenuTracker::Finish() {
  MenuObject* top = fBar ? nullptr : &fPanels.front()->Menu();
  MenuObject* menu = fChosen;
  int item = fItem;
  if (!menu || !item) return CloseFrom(0), 0;
  // From here on the program sees its own menu 1 or the application menu, not the joined one.
  fOwn.Resolve(menu, item);
  // The panels go before a handler runs, which may take long or dispose the menus they refer to.
  CloseFrom(0);
  const int32_t choice = UiMenuChoice(*menu, item);  // a handler may dispose the menu
  return UiSendMenuCommand(top, *menu, item) ? 0 : choice;
}

int32_t MenuTracker::TrackBar() {
  fBar = true;
  if (!UiTakeMenuAnswer(nullptr, &fChosen, &fItem)) {
    if (MenuObject* title = TitleAt(fStart)) OpenTitle(title);
    if (gBar.opensByKey) {
      fSticky = fByKey = true;
      if (!fPanels.empty()) fPanels.back()->Step(1);
    }
    Loop();
  }
  const int32_t choice = Finish();
  // With a choice from an open title the title stays hilited. Otherwise the high word decides: 0
  // clears the bar, and an answer taken without a title hilites its menu.
  if (!choice || !fTitle) HiliteMenu(static_cast<int16_t>(choice >> 16));
  return choice;
}

int32_t MenuTracker::TrackPopUp(MenuObject& menu, Point at, int item) {
  fPanels.push_back(std::make_unique<MenuPanel>(menu, at, item));
  Loop();
  return Finish();
}

}  // namespace

std::vector<MenuObject*> UiShownMenus() {
  // First and without condition, so the list isn't empty and its size can be used for the modulo
  // in StepTitle.
  std::vector<MenuObject*> menus{UiApplicationMenu()};
  for (const MenuItem& item : UiRootMenu()->items)
    if (item.submenu && item.submenu->id != kAppleMenuID && !item.IsHidden())
      menus.push_back(item.submenu);
  if (!UiHelpMenu()->items.empty()) menus.push_back(UiHelpMenu());
  return menus;
}

Rect UiTitleOfMenu(const MenuObject* menu) {
  // Builds gBar.titles anew, so a loop over that list mustn't call this. A menu that isn't in the
  // bar gives an empty rectangle.
  LayOutBar();
  for (const Title& title : gBar.titles)
    if (title.menu == menu)
      return {0, static_cast<int16_t>(title.left), kBarHeight, static_cast<int16_t>(title.right)};
  return {};
}

MenuObject* UiMenuOfKey(const HostInput& input) {
  constexpr uint16_t kModifiers =
      kCommandModifier | kShiftModifier | kOptionModifier | kControlModifier;
  // Other bits don't count. A letter needs Option as the only one of these four, F10 needs none of
  // them.
  const uint16_t modifiers = input.modifiers & kModifiers;
  const bool isLetter = modifiers == kOptionModifier && !input.text.empty();
  const bool isF10 = modifiers == 0 && input.keyCode == kKeyF10;
  if (gBar.hidden || (!isLetter && !isF10)) return nullptr;
  const std::vector<MenuObject*> menus = UiShownMenus();
  const auto found = std::ranges::find_if(menus, [&](const MenuObject* menu) {
    const std::u16string& title = TitleOf(menu);
    if (!menu->enabled) return false;  // the window in front may have one of its own
    return isF10 || (!title.empty() && std::towupper(title[0]) == std::towupper(input.text[0]));
  });
  return found == menus.end() ? nullptr : *found;
}

void UiNoteMenuKey(bool isKey) { gBar.opensByKey = isKey; }
bool IsMenuBarPressedByKey() { return gBar.opensByKey; }

void UiMenuBarChanged() { RedrawBarLater(); }

void DrawMenuBar() { RedrawBarLater(); }
void InvalMenuBar() { RedrawBarLater(); }

void HiliteMenu(int16_t id) {
  gBar.hilited = id;
  gBar.hilitedOwn = id == kAppleMenuID;
  RedrawBarLater();
}

void HideMenuBar() {
  gBar.hidden = true;
  RedrawBarLater();
}

void ShowMenuBar() {
  gBar.hidden = false;
  RedrawBarLater();
}

int16_t GetMBarHeight() { return gBar.hidden ? int16_t{0} : kBarHeight; }

int32_t MenuSelect(Point global) {
  // Brings the titles that TrackBar looks up to date at once, without waiting for a delayed
  // redraw.
  ShowBar();
  return MenuTracker(global).TrackBar();
}

int32_t PopUpMenuSelect(MenuRef menu, int16_t top, int16_t left, int16_t item) {
  if (!IsValidMenu(menu)) return 0;
  return MenuTracker(HostNow().mouse).TrackPopUp(*menu, {top, left}, item);
}

int32_t PopUpMenuOfRow(MenuRef menu, MenuRow& row) {
  if (!IsValidMenu(menu) || row.open >= row.titles.size()) return 0;
  const Rect title = row.titles[row.open];
  // The menu hangs from the lower left corner of its title. `row` may come back with another
  // `open`, which asks for another call.
  return MenuTracker(HostNow().mouse, &row).TrackPopUp(*menu, {title.bottom, title.left}, 0);
}

}  // namespace zv
