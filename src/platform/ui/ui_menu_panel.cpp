/*
 * Shows one open menu on the screen and follows the choice in it. The constructor measures the
 * rows, places the panel, draws into a port of its own and shows that as a layer. Later the mouse
 * comes in through Follow, keys through Step, StepSideways and Leap, scrolling through Roll and
 * held modifiers through ShowAlternates. They share the selected item, the scroll offset and the
 * rows, whose positions count from the top of the unscrolled menu. A menu with a definition
 * function has no rows: that function measures, places, draws and finds items instead.
 */
#include "platform/ui/ui_menu_panel.h"

#include <algorithm>
#include <cwctype>
#include <functional>
#include <utility>

#include "platform/base/text_encodings.h"
#include "platform/draw/draw_core.h"
#include "platform/draw/draw_icon.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/text_glyphs.h"
#include "platform/ui/menu_steps.h"
#include "platform/ui/ui_appearance.h"
#include "platform/ui/ui_labels.h"

namespace zv {
namespace {

// CalcMenuSize adds these up to the width and DrawContent lays the row out by them, so the two
// must change together.
constexpr int kMarkColumn = 20, kTrailing = 14, kKeyGap = 20, kLeastWidth = 60;
constexpr int kEndMargin = 4;  // above the first and below the last item
constexpr int kLineMargin = 4;
constexpr int kScreenMargin = 4;
constexpr int kIconSize = 16, kFirstIconID = 256;
constexpr int kScrollStrip = 16, kScrollStep = 12;
constexpr UniChar kCheckGlyph = 0x2713;

// Translates an event's modifiers into the bits that items use: Shift 1, Option 2, Control 4.
// Shift with Option gives 3, which Measure compares with the item's own.
uint16_t ItemModifiers(uint16_t eventModifiers) {
  return static_cast<uint16_t>((eventModifiers & kShiftModifier ? 1 : 0) |
                               (eventModifiers & kOptionModifier ? 2 : 0) |
                               (eventModifiers & kControlModifier ? 4 : 0));
}

// The text for the item's key, or none if it has no key, a key code or a key that stands for a
// submenu. The key 's' with modifiers 3 gives "Ctrl+Alt+Shift+S" when the keys aren't swapped.
std::u16string KeyText(const MenuItem& item) {
  if (!item.key || item.key == kSubmenuKey || item.virtualKey) return {};
  const bool swapped = HostCurrentConfig().swapCommandAndControl;
  std::u16string text;
  // This bit works the other way round: set, it means that the command key is not part of the
  // combination.
  if (!(item.modifiers & 8)) text += swapped ? u"Super+" : u"Ctrl+";
  if (item.modifiers & 4) text += swapped ? u"Ctrl+" : u"Super+";
  if (item.modifiers & 2) text += u"Alt+";
  if (item.modifiers & 1) text += u"Shift+";
  std::u16string key;
  TextToUnicode(std::string(1, static_cast<char>(std::toupper(item.key & 0xFF))),
                CFStringGetSystemEncoding(), key);
  return text + key;
}

// With kSubmenuKey the mark isn't something to show beside the text, so nothing is drawn for it.
std::u16string MarkText(const MenuItem& item) {
  if (!item.mark || item.key == kSubmenuKey) return {};
  if (item.mark == kCheckMark) return {kCheckGlyph};
  std::u16string mark;
  // Below 256 the mark is a byte in the system's encoding, above that a UTF-16 unit. The unit is
  // also used when the conversion gives nothing.
  if (item.mark < 256)
    TextToUnicode(std::string(1, static_cast<char>(item.mark)), CFStringGetSystemEncoding(), mark);
  return mark.empty() ? std::u16string{item.mark} : mark;
}

TextStyle StyleOf(const MenuObject& menu, const MenuItem& item) {
  TextStyle style = MenuTextStyle(menu, kThemeMenuItemFont);
  style.face |= item.style;
  return style;
}

// Between lines that follow each other there may be hidden items, or places that are kept free.
bool IsSecondLine(const MenuObject& menu, int item) {
  // Points at the item just before this one: for item 4 it is three steps from the reverse end,
  // which is item 3. For item 1 it is the end itself, so the first line is never a second one.
  const auto before = menu.items.rend() - (item - 1);
  const auto shown = std::find_if_not(before, menu.items.rend(), std::mem_fn(&MenuItem::IsHidden));
  return menu.items[static_cast<size_t>(item - 1)].IsSeparator() && shown != menu.items.rend() &&
         shown->IsSeparator();
}

// A menu that was moved under the mouse would take the release of the press that has opened it for
// a choice. It goes above the mouse, or beside it.
void LeaveMouseFree(Rect& menu, int highest) {
  const Point mouse = HostNow().mouse;
  if (!PtInRect(mouse, &menu)) return;
  const int width = menu.right - menu.left;
  // Above comes first, then right, then left, and if none has room the menu stays. With the mouse
  // at 300, a height of 200 and `highest` at 24, the menu goes from 100 to 300. A rectangle
  // doesn't contain its bottom edge, so the mouse is just outside.
  if (mouse.v - (menu.bottom - menu.top) >= highest)
    OffsetRect(&menu, 0, mouse.v - menu.bottom);
  else if (mouse.h + 1 + width <= HostScreenBounds().right - kScreenMargin)
    OffsetRect(&menu, mouse.h + 1 - menu.left, 0);
  else if (mouse.h - width >= kScreenMargin)
    OffsetRect(&menu, mouse.h - menu.right, 0);
}

}  // namespace

TextStyle MenuTextStyle(const MenuObject& menu, uint16_t themeFont) {
  TextStyle style;
  Str255 name;
  GetThemeFont(themeFont, 0, name, &style.size, &style.face);
  // A menu's own font replaces font and size; the face still comes from the theme.
  if (menu.fontSize) {
    style.font = menu.font;
    style.size = static_cast<int16_t>(menu.fontSize);
  }
  return style;
}

// The order matters: CalcMenuSize sets the width and height and Measure the rows, Place turns them
// into the bounds, and the port is made in the size of those.
MenuPanel::MenuPanel(MenuObject& menu, Point at, int item) : fMenu(menu), fLayer(kMenuBand) {
  RetainMenu(&menu);
  CalcMenuSize(&menu);
  Measure();
  Place(at, item);
  fPort = DrawMakeWindowPort(fBounds.right - fBounds.left, fBounds.bottom - fBounds.top);
  // Without a port the layer isn't shown, and Select, Follow and Roll return at once.
  if (!fPort) return;
  DrawSetPortGlobal(fPort, {fBounds.top, fBounds.left});
  DrawSetPortVisible(fPort, nullptr);
  StPort port(fPort);
  SetOrigin(fBounds.left, fBounds.top);  // the menu draws in global coordinates
  Draw();
  fLayer.SetShadow(true);
  fLayer.SetPieces({{fPort, {fBounds.top, fBounds.left}}});
  fLayer.Show(true);
}

// The layer lets go of the port before that is disposed of. The menu comes last, as this may be
// its last reference.
MenuPanel::~MenuPanel() {
  fLayer.SetPieces({});
  if (fPort) DisposePort(fPort);
  ReleaseMenu(&fMenu);
}

// Lists the rows that are shown under the present modifiers. Hidden items and repeated lines get
// none, so a row's index and its item number can differ.
void MenuPanel::Measure() {
  fRows.clear();
  fHeight = 0;
  if (fMenu.definition) return;
  int16_t separatorHeight;
  GetThemeMenuSeparatorHeight(&separatorHeight);
  int top = kEndMargin;
  for (int i = 1; i <= static_cast<int>(fMenu.items.size()); ++i) {
    const MenuItem& item = *fMenu.Item(i);
    if (item.IsHidden() || IsSecondLine(fMenu, i)) continue;
    const bool alternate =
        (item.attributes & kItemDynamic) && !(item.attributes & kItemNotPreviousAlternate);
    // An alternate appears only while exactly its modifiers are held.
    if (alternate && item.modifiers != ItemModifiers(fModifiers)) continue;
    if (alternate && !fRows.empty()) {  // takes the place of the item before it
      // If the row before starts at 24, the alternate starts at 24 too, and the next row follows
      // on the alternate's own height.
      top = fRows.back().top;
      fRows.pop_back();
    }
    const int height =
        item.IsSeparator()
            ? separatorHeight
            : std::max(LabelHeight(StyleOf(fMenu, item)), item.icon ? kIconSize : 0) + kLineMargin;
    fRows.push_back({i, top, height});
    top += height;
  }
  // Three rows of 20 make 4 + 60 + 4 = 68.
  fHeight = top + kEndMargin;
}

// Finds the bounds, and for a menu higher than the screen the first scroll offset. In a pop-up the
// row of `item` is laid on the given point.
void MenuPanel::Place(Point at, int item) {
  const Rect screen = HostScreenBounds();
  Rect r{at.v, at.h, ClampToShort(at.v + fMenu.height), ClampToShort(at.h + fMenu.width)};
  int top = at.v, height = fHeight;  // thousands of items are higher than a rectangle can be
  if (fMenu.definition) {
    if (item != kNotPopUp) fMenu.definition(kMenuPopUp, &fMenu, &r, at, &item);
    top = r.top;
    height = r.bottom - r.top;
  } else if (const Row* row = RowOf(item)) {
    // With the point at 200 and the item's row 44 down, the menu starts at 156.
    top -= row->top;
  }
  const int wantedTop = top, wantedLeft = r.left;
  OffsetRect(&r, std::min(0, screen.right - kScreenMargin - r.right), 0);
  // Comes after the right edge, so that a menu too wide for the screen keeps its left side in
  // view.
  OffsetRect(&r, std::max(0, kScreenMargin - r.left), 0);
  const int highest = GetMBarHeight() + (item != kNotPopUp ? kScreenMargin : 0);
  const int room = screen.bottom - kScreenMargin - highest;
  if (height <= room) {
    top = std::clamp(top, highest, highest + room - height);
  } else {
    // The part that would lie above `highest` is scrolled away, which keeps the wanted row in
    // place as far as it can. A top of -100 with `highest` 24 gives 124, but never more than what
    // exceeds the room. With a definition fHeight is 0, and so is the offset.
    fScrolled = std::clamp(highest - top, 0, std::max(0, fHeight - room));
    top = highest;
    height = room;
  }
  r.top = static_cast<int16_t>(top);
  r.bottom = static_cast<int16_t>(top + height);
  // Only a menu that had to be moved from its wanted place can have come under the mouse by that.
  if (item == 0 && (top != wantedTop || r.left != wantedLeft)) LeaveMouseFree(r, highest);
  fBounds = r;
}

// Null for 0 and for items without a row. The pointer goes into fRows and is good until the next
// Measure.
const MenuPanel::Row* MenuPanel::RowOf(int item) const {
  const auto at =
      std::find_if(fRows.begin(), fRows.end(), [item](const Row& row) { return row.item == item; });
  return at == fRows.end() ? nullptr : &*at;
}

// From menu to screen: with the panel at 24, a row 300 down and 120 scrolled away, the row starts
// at 204. Rows of very long menus can lie beyond a short, hence the clamping.
Rect MenuPanel::BoundsOf(const Row& row) const {
  const int top = fBounds.top + row.top - fScrolled;
  return {ClampToShort(top), fBounds.left, ClampToShort(top + row.height), fBounds.right};
}

Rect MenuPanel::ItemBounds(int item) const {
  // The definition reported this rectangle for the selected item; `item` plays no part here.
  if (fMenu.definition) return fSelectedBounds;
  const Row* row = RowOf(item);
  return row ? BoundsOf(*row) : Rect{};
}

// Needs the panel's port to be current. The arrows come after the rows because their strips cover
// what lies under them.
void MenuPanel::Draw() {
  if (fMenu.definition) {
    fMenu.definition(kMenuDraw, &fMenu, &fBounds, {fBounds.top, fBounds.left}, nullptr);
    return;
  }
  DrawThemeMenuBackground(&fBounds, 0);
  for (const Row& row : fRows) DrawRow(row);
  const auto arrow = [this](int top, uint16_t orientation) {
    const Rect strip{static_cast<int16_t>(top), fBounds.left,
                     static_cast<int16_t>(top + kScrollStrip), fBounds.right};
    DrawThemeMenuItem(&fBounds, &strip, fBounds.top, fBounds.bottom, kMenuNormal, kThemeItemPlain,
                      nullptr, 0);
    DrawThemePopupArrow(&strip, orientation, 3, kThemeStateActive, nullptr, 0);
  };
  if (fScrolled > 0) arrow(fBounds.top, kArrowUp);
  // With 120 scrolled away and 700 in view of 1000, 820 is less than 1000 and the lower arrow is
  // drawn.
  if (fScrolled + (fBounds.bottom - fBounds.top) < fHeight)
    arrow(fBounds.bottom - kScrollStrip, kArrowDown);
}

void MenuPanel::DrawRow(const Row& row) {
  const Rect box = BoundsOf(row);
  // Rows wholly outside the panel are skipped; those cut by its edge are still drawn.
  if (box.bottom <= fBounds.top || box.top >= fBounds.bottom) return;
  const MenuItem& item = *fMenu.Item(row.item);
  if (item.IsSeparator()) {
    DrawThemeMenuSeparator(&box);
    return;
  }
  const bool selected = row.item == fSelected;
  // Disabled goes before selected, so an item that can't be chosen never looks selected.
  const uint16_t state = !UiCanChoose(fMenu, item) ? kMenuDisabled
                         : selected                ? kMenuSelected
                                                   : kMenuNormal;
  const uint16_t type = UiSubmenuOf(item) ? kThemeItemHierarchical : kThemeItemPlain;
  DrawThemeMenuItem(&fBounds, &box, fBounds.top, fBounds.bottom, state, type, nullptr, 0);
  DrawContent(item, box, selected);
}

void MenuPanel::DrawContent(const MenuItem& item, const Rect& box, bool selected) {
  TextStyle style = StyleOf(fMenu, item);
  const int16_t color = !UiCanChoose(fMenu, item) ? kTextColorMenuItemDisabled
                        : selected                ? kTextColorMenuItemSelected
                                                  : kTextColorMenuItem;
  GetThemeTextColor(color, 32, true, &style.color);
  Rect text = box;
  text.left = static_cast<int16_t>(box.left + 6);
  DrawLabel(fPort, MarkText(item), style, text);
  text.left = static_cast<int16_t>(box.left + kMarkColumn);
  text.right = static_cast<int16_t>(box.right - kTrailing);
  if (item.icon) {
    const auto top = static_cast<int16_t>((box.top + box.bottom - kIconSize) / 2);
    const Rect place{top, text.left, static_cast<int16_t>(top + kIconSize),
                     static_cast<int16_t>(text.left + kIconSize)};
    // The icon 1 is the resource 257. If it can't be had, its space stays empty and the text still
    // moves over, as CalcMenuSize has reckoned.
    if (const CIconHandle icon = GetCIcon(static_cast<int16_t>(kFirstIconID + item.icon))) {
      PlotCIcon(&place, icon);
      DisposeCIcon(icon);
    }
    text.left = static_cast<int16_t>(text.left + kIconSize + 4);
  }
  DrawLabel(fPort, item.text, style, text);
  // The key is drawn without the item's bold or other face, so this has to follow the drawing of
  // the text.
  style.face = 0;
  DrawLabel(fPort, KeyText(item), style, text, TextAlign::kRight);
}

// The item 0 selects none. fSelected is changed before the drawing, because DrawRow reads it to
// tell the old row from the new.
void MenuPanel::Select(int item) {
  if (item == fSelected || !fPort) return;
  const int before = std::exchange(fSelected, item);
  StPort port(fPort);
  if (fMenu.definition) {
    MenuHiliteData change{static_cast<uint16_t>(before), static_cast<uint16_t>(item)};
    fMenu.definition(kMenuHiliteItem, &fMenu, &fBounds, {fBounds.top, fBounds.left}, &change);
    return;
  }
  if (IsCut()) return Draw();  // arrows may lie over them
  for (int changed : {before, item})
    if (const Row* row = RowOf(changed)) DrawRow(*row);
}

void MenuPanel::FollowDefinition(Point mouse) {
  // After a step by key the mouse may still rest on another item. Until it moves, it must not take
  // the selection back.
  if (fIsStepped && mouse == fMouse) return;
  fIsStepped = false;
  fMouse = mouse;
  MenuTrackingData data{&fMenu, static_cast<uint16_t>(fSelected), 0, {}};
  {
    StPort port(fPort);
    fMenu.definition(kMenuFindItem, &fMenu, &fBounds, mouse, &data);
  }
  fSelectedBounds = data.itemRect;
  Select(data.itemSelected);
}

// Hands the definition the present item with its rectangle and takes the new ones back. The port
// is restored before Select sets it again for its own drawing.
void MenuPanel::StepDefinition(int right, int down) {
  if (!fPort) return;
  MenuStep step{static_cast<int16_t>(right), static_cast<int16_t>(down),
                static_cast<uint16_t>(fSelected), fSelectedBounds};
  {
    StPort port(fPort);
    fMenu.definition(kMenuStep, &fMenu, &fBounds, {fBounds.top, fBounds.left}, &step);
  }
  fIsStepped = true;
  fSelectedBounds = step.itemRect;
  Select(step.item);
}

// True means that the definition has taken the key; a menu of rows has no use for it.
bool MenuPanel::StepSideways(int direction) {
  if (fMenu.definition) StepDefinition(direction, 0);
  return fMenu.definition != nullptr;
}

void MenuPanel::Scroll(Point mouse) {
  const int room = fBounds.bottom - fBounds.top;
  const bool up = fScrolled > 0 && mouse.v < fBounds.top + kScrollStrip;
  const bool down = fScrolled + room < fHeight && mouse.v >= fBounds.bottom - kScrollStrip;
  fScrolling = up || down;
  if (!fScrolling) return;
  // Set directly rather than by Select, as the whole panel is drawn again below.
  fSelected = 0;
  // Each call moves by 12 and stops at the ends: from 295 with 300 as the limit it goes to 300.
  fScrolled = std::clamp(fScrolled + (up ? -kScrollStep : kScrollStep), 0, fHeight - room);
  StPort port(fPort);
  Draw();
}

// Positive lines go towards the top: 2 lines take an offset of 200 to 104.
void MenuPanel::Roll(int lines) {
  constexpr int kPixelsOfLine = 48;
  if (!fPort || fMenu.definition || !IsCut()) return;
  const int last = fHeight - (fBounds.bottom - fBounds.top);
  fSelected = 0;
  fScrolled = std::clamp(fScrolled - lines * kPixelsOfLine, 0, last);
  StPort port(fPort);
  Draw();
}

// Between the arrows.
void MenuPanel::ScrollTo(const Row& row) {
  const int room = fBounds.bottom - fBounds.top;
  // The least and the greatest offset at which the row is clear of both strips. For a row at 500,
  // 20 high, in a room of 400, they are 136 and 484; from 0 it scrolls to 136, where the row ends
  // at 384, right above the lower strip.
  const int highest = row.top + row.height + kScrollStrip - room, lowest = row.top - kScrollStrip;
  // The min keeps the inner range valid for a row higher than the space between the strips. The
  // outer clamp stops at the ends of the menu, where one arrow is gone.
  fScrolled = std::clamp(std::clamp(fScrolled, std::min(highest, lowest), lowest), 0,
                         std::max(fHeight - room, 0));
}

void MenuPanel::Follow(Point mouse) {
  if (!fPort) return;
  if (fMenu.definition) return FollowDefinition(mouse);
  fScrolling = false;
  if (!PtInRect(mouse, &fBounds)) return Select(0);
  // Comes before the search: over an arrow the rows move and none is selected.
  Scroll(mouse);
  if (fScrolling) return;
  int under = 0;
  for (const Row& row : fRows) {
    const Rect box = BoundsOf(row);
    // A row that can't be chosen leaves `under` at 0, so moving onto it clears the selection.
    if (PtInRect(mouse, &box) && UiCanChoose(fMenu, *fMenu.Item(row.item))) under = row.item;
  }
  Select(under);
}

// Goes to the next item that can be chosen, round the ends if need be; with a letter, to the next
// one that begins with it. Pressing the letter again walks through these.
void MenuPanel::Step(int direction, char16_t letter) {
  if (fMenu.definition) return letter ? void() : StepDefinition(0, direction);
  if (fRows.empty()) return;
  const int count = static_cast<int>(fRows.size());
  const Row* row = RowOf(fSelected);
  // Without a selection it starts just outside the rows, so that the first step lands on the first
  // or the last one.
  int at = row ? static_cast<int>(row - fRows.data()) : direction > 0 ? -1 : count;
  for (int tries = 0; tries < count; ++tries) {
    // Adding the count keeps the remainder from being negative: from row 0 of 5 a step back gives
    // 4.
    at = (at + direction + count) % count;
    const int item = fRows[static_cast<size_t>(at)].item;
    const std::u16string& text = fMenu.Item(item)->text;
    const bool isWanted =
        !letter || (!text.empty() && std::towupper(text[0]) == std::towupper(letter));
    if (!isWanted || !UiCanChoose(fMenu, *fMenu.Item(item))) continue;
    // Select draws with the offset, so scrolling has to come first.
    ScrollTo(fRows[static_cast<size_t>(at)]);
    return Select(item);
  }
}

// Stops at the ends instead of going round: from index 8 of 10 rows, a leap of 5 lands on 9. If
// that row can't be chosen, it goes back towards where it came from. A definition gets a single
// step, whatever the distance.
void MenuPanel::Leap(int rows) {
  if (fMenu.definition) return StepDefinition(0, rows < 0 ? -1 : 1);
  const int last = static_cast<int>(fRows.size()) - 1;
  const Row* row = RowOf(fSelected);
  int at =
      std::clamp((row ? static_cast<int>(row - fRows.data()) : 0) + rows, 0, std::max(last, 0));
  const auto canChoose = [&] {
    return UiCanChoose(fMenu, *fMenu.Item(fRows[static_cast<size_t>(at)].item));
  };
  while (at >= 0 && at <= last && !canChoose()) at += rows < 0 ? 1 : -1;
  // Also ends the call for a menu without rows, where `last` is -1.
  if (at < 0 || at > last) return;
  ScrollTo(fRows[static_cast<size_t>(at)]);
  Select(fRows[static_cast<size_t>(at)].item);
}

void MenuPanel::ShowAlternates(uint16_t modifiers) {
  if (modifiers == fModifiers || fMenu.definition || !fPort) return;
  fModifiers = modifiers;
  Measure();
  // The selected item may just have lost its row to an alternate, or been one itself.
  if (!RowOf(fSelected)) fSelected = 0;
  StPort port(fPort);
  Draw();
}

// Sets the width and height that Place uses; a definition is asked to do this for its own menu.
void CalcMenuSize(MenuRef menu) {
  if (!IsValidMenu(menu)) return;
  if (menu->definition) {
    Rect none{};
    menu->definition(kMenuSize, menu, &none, {}, nullptr);
    return;
  }
  int text = 0, keys = 0, height = 2 * kEndMargin;
  int16_t separatorHeight;
  GetThemeMenuSeparatorHeight(&separatorHeight);
  for (int i = 1; i <= static_cast<int>(menu->items.size()); ++i) {
    const MenuItem& item = *menu->Item(i);
    if (item.IsHidden() || IsSecondLine(*menu, i)) continue;
    const TextStyle style = StyleOf(*menu, item);
    const bool alternate =
        (item.attributes & kItemDynamic) && !(item.attributes & kItemNotPreviousAlternate);
    // An alternate takes the place of another row and adds no height. Its width still counts
    // below, because ShowAlternates doesn't resize the panel.
    if (!alternate)
      height += item.IsSeparator()
                    ? separatorHeight
                    : std::max(LabelHeight(style), item.icon ? kIconSize : 0) + kLineMargin;
    if (item.IsSeparator()) continue;
    text = std::max(text, LabelWidth(item.text, style) + (item.icon ? kIconSize + 4 : 0));
    const std::u16string key = KeyText(item);
    if (!key.empty()) keys = std::max(keys, LabelWidth(key, style) + kKeyGap);
    // Leaves room for the sign of a submenu even if no item has a key.
    if (UiSubmenuOf(item)) keys = std::max(keys, kKeyGap);
  }
  // Texts and keys are measured apart, so the longest of each fit side by side: 100 and 50 give 20
  // + 100 + 50 + 14 = 184.
  const int width = std::max(kMarkColumn + text + keys + kTrailing, kLeastWidth);
  menu->width = static_cast<int16_t>(std::min(width, HostScreenBounds().right - 2 * kScreenMargin));
  // Keeps the value within a short; Measure holds the full height in fHeight, by which long menus
  // scroll.
  menu->height = static_cast<int16_t>(std::min(height, 32000));
}

}  // namespace zv
