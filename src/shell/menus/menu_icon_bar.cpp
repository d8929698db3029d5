/*
 * Keeps a row of picture buttons in step with the current menu bar and turns a click on one into a
 * menu choice event for the process in front. SetWindow has to come first: without a window, Idle
 * does nothing. Idle then has to be called again and again, as it alone rebuilds the button list;
 * drawing, hit testing, clicks and help all read that list and take their geometry from PlaceOf.
 * Idle draws nothing itself but invalidates the window, and HandleWindowMessage does the drawing
 * later.
 */
#include "shell/menus/menu_icon_bar.h"

#include <algorithm>

#include "forms/look/look_context.h"
#include "forms/look/look_drawing.h"
#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/front_windows.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/window_updates.h"
#include "platform/base/bytes.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/files/resources.h"
#include "platform/ui/ui_dialogs.h"
#include "platform/ui/ui_windows.h"
#include "shell/app_window.h"
#include "shell/design_windows.h"
#include "shell/menu_bar.h"
#include "shell/menu_commands.h"
#include "shell/menus/menu_cache.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

// The step is one less than the width, and PlaceOf takes that pixel off again, so buttons of one
// menu touch without overlapping: they are stored as 0 to 26 and 25 to 51, but placed at 0 to 25
// and 25 to 50.
constexpr int kButtonWidth = 26, kButtonHeight = 25, kStep = 25, kBetweenMenus = 6, kGap = 4;

struct ItemPicture {
  int16_t item, picture;
  bool isFromProgram;
};

// Of a menu of the database, else of one that the program brings along.
std::vector<ItemPicture> PicturesOf(MenuRef menu) {
  std::vector<ItemPicture> pictures;
  if (const UserMenu* own = UserMenu::Find(GetMenuID(menu))) {
    for (int16_t item = 1; item <= CountMenuItems(menu); ++item) {
      const int16_t index = own->GetMenuItemIndexFromPosition(item);
      // An item without a record has no index and so no picture. Indexes count from 1, the vector
      // from 0.
      if (index == 0) continue;
      const int32_t picture = own->Items()[static_cast<size_t>(index - 1)].picture;
      if (picture != 0) pictures.push_back({item, static_cast<int16_t>(picture), false});
    }
  } else if (const Handle list = GetResource("Micn"_4, GetMenuID(menu))) {
    // The data is a count, then pairs of item and picture number, 4 bytes a pair. The count is
    // checked before the loop; one that is negative or more than the data holds yields no pictures
    // at all.
    ByteReader reader(*list, static_cast<size_t>(GetHandleSize(list)));
    const int16_t count = reader.S16();
    if (count < 0 || !reader.Expect(count, 2 * sizeof(int16_t))) return {};
    for (int16_t i = 0; i < count; ++i) {
      const int16_t item = reader.S16();
      pictures.push_back({item, reader.S16(), true});
    }
  }
  return pictures;
}

// Items that open a submenu are no buttons, nor are numbers outside the menu. BuildButtons turns
// such entries into gaps, so a pair with item 0 in a 'Micn' acts as a spacer. An error from the
// submenu query counts as having none.
bool IsButton(MenuRef menu, int16_t item) {
  MenuRef submenu = nullptr;
  return item > 0 && item <= CountMenuItems(menu) &&
         (GetMenuItemHierarchicalMenu(menu, item, &submenu) != 0 || !submenu);
}

PicHandle PictureOf(int16_t number, bool isFromProgram) {
  const Handle data =
      isFromProgram ? GetResource("PICT"_4, number) : gStructure.GetResource("PICT"_4, number);
  return reinterpret_cast<PicHandle>(data);
}

void DrawPictureIn(const Rect& area, PicHandle picture, bool isEnabled) {
  if (!picture) return;
  Rect place;
  QDGetPictureBounds(picture, &place);
  // Half the difference between the sums of the edges centres the picture: in an area from 2 to
  // 23, one from 0 to 16 moves by (25 - 16) / 2 = 4. The clip keeps a larger one from spilling
  // over the frame.
  OffsetRect(&place, (area.left + area.right - place.left - place.right) / 2,
             (area.top + area.bottom - place.top - place.bottom) / 2);
  ClipSaver clip;
  clip.ClipTo(area);
  DrawPictureWithBitsProc(picture, place, true);
  if (!isEnabled) EraseWithFormBackground(area);
}

// Two lines that look like a groove.
void DrawSeparator(const Rect& window, int middle) {
  const auto drawLine = [&](int h, const RGBColor& colour) {
    const StPortColors colours(colour, kWhiteRGB);
    MoveTo(static_cast<int16_t>(h), static_cast<int16_t>(window.top + 3));
    LineTo(static_cast<int16_t>(h), static_cast<int16_t>(window.bottom - 5));
  };
  drawLine(middle - 1, InterfaceColors().shade);
  drawLine(middle, kWhiteRGB);
}

}  // namespace

void OldZvToolBar::SetWindow(WindowRef window) {
  fWindow = window;
  fButtons.clear();
  fHovered = kNone;
  if (!window) return;
  // The window carries a pointer to this object, from which the static help callback finds its
  // buttons. The object must therefore stay where it is while the window can ask for help.
  SetWRefCon(window, reinterpret_cast<intptr_t>(this));
  HMInstallWindowContentCallback(window, GetHelpContent);
}

std::vector<OldZvToolBar::Button> OldZvToolBar::BuildButtons() {
  std::vector<Button> buttons;
  const VZvMenuBar bar(VZvMenuBar::kCurrent);
  int left = 0;
  for (int16_t position = 1; const MenuRef menu = bar.GetSubmenu(position); ++position) {
    bool isFirst = true;
    for (const ItemPicture& shown : PicturesOf(menu)) {
      if (!IsButton(menu, shown.item)) {
        left += kGap;
        continue;
      }
      // Only the first button of a menu gets the wider space, and the very first of the bar none.
      // With one button in each of two menus, they start at 0 and at 25 + 6 = 31.
      if (std::exchange(isFirst, false) && !buttons.empty()) left += kBetweenMenus;
      buttons.push_back({.left = static_cast<int16_t>(left),
                         .right = static_cast<int16_t>(left + kButtonWidth),
                         .menu = GetMenuID(menu),
                         .item = shown.item,
                         .picture = shown.picture,
                         .isFromProgram = shown.isFromProgram,
                         .isEnabled = static_cast<bool>(IsMenuItemEnabled(menu, shown.item))});
      left += kStep;
    }
  }
  return buttons;
}

void OldZvToolBar::Idle() {
  if (!fWindow) return;
  std::vector<Button> buttons = BuildButtons();
  const bool areNew = buttons != fButtons;
  // The new list must be in place before the hit test, whose result is an index into it.
  fButtons = std::move(buttons);
  Point mouse;
  GetGlobalMouse(&mouse);
  const int hovered = HitTest(mouse);
  // The exchange stands first in the condition, so that the hovered index is updated even when the
  // list alone would call for a redraw.
  if (std::exchange(fHovered, hovered) != hovered || areNew) InvalWindowBounds(fWindow);
}

void OldZvToolBar::HandleWindowMessage(int16_t message, const EventRecord* event) {
  if (message == kWindowDraws || (event && event->what == kUpdateEvent)) {
    const StPort port(GetWindowPort(fWindow));
    BeginWindowUpdate(fWindow);
    Draw();
    EndWindowUpdate(fWindow);
  } else if (event && event->what == kMouseDown) {
    TrackClick(*event);
  }
}

Rect OldZvToolBar::PlaceOf(const Button& button) const {
  Rect window;
  GetWindowPortBounds(fWindow, &window);
  // Centred in the height of the window: at 31 pixels the top is 15 - 12 = 3 and the bottom 28.
  const int top = (window.top + window.bottom) / 2 - kButtonHeight / 2;
  return {static_cast<int16_t>(top), button.left, static_cast<int16_t>(top + kButtonHeight),
          static_cast<int16_t>(button.right - 1)};
}

void OldZvToolBar::Draw() const {
  Rect window;
  DrawLookObject(*GetWindowPortBounds(fWindow, &window));
  int16_t lastRight = 0;
  for (const Button& button : fButtons) {
    // Between menus the distance is at least 31 - 26 = 5, which gets a separator with its lines at
    // 28 and 29. A single gap within a menu leaves 29 - 26 = 3 and stays blank.
    if (lastRight > 0 && button.left - lastRight > kGap) {
      DrawSeparator(window, (button.left + lastRight + 2) / 2);
    }
    lastRight = button.right;
    // The index comes from the element's address, so the loop must go by reference and not by
    // copy.
    DrawButton(button, &button - fButtons.data() == fHovered ? kStateActive : kStateNormal);
  }
}

// While the mouse is over it, it has a frame.
void OldZvToolBar::DrawButton(const Button& button, LookState state) const {
  const Rect place = PlaceOf(button);
  // The background goes first, as it wipes the frame of an earlier state when TrackClick redraws
  // the button directly.
  DrawLookObject(place);
  if (state != kStateNormal) {
    VIObj frame;
    frame.SetKind(kKindBevelButton);
    frame.SetTitle(";;;0;0;0;8;0;0;0;0;0");  // kThemeBevel, without a title or a picture
    frame.SetBounds(place);
    frame.state = state;
    frame.enabled = true;
    frame.Draw();
  }
  Rect inside = place;
  InsetRect(&inside, 2, 2);
  DrawPictureIn(inside, PictureOf(button.picture, button.isFromProgram), button.isEnabled);
}

int OldZvToolBar::HitTest(Point global) const {
  const Rect window = GetWindowGlobalBounds(fWindow);
  const Point local{static_cast<int16_t>(global.v - window.top),
                    static_cast<int16_t>(global.h - window.left)};
  const auto hit = std::ranges::find_if(fButtons, [&](const Button& button) {
    const Rect place = PlaceOf(button);
    // Disabled buttons are never hit, so they neither light up nor take clicks.
    return button.isEnabled && PtInRect(local, &place);
  });
  return hit == fButtons.end() ? kNone : static_cast<int>(hit - fButtons.begin());
}

// Released inside, it is a choice in the menus of the process in front.
void OldZvToolBar::TrackClick(const EventRecord& event) {
  const int index = HitTest(event.where);
  if (index == kNone) return;
  const Button button = fButtons[static_cast<size_t>(index)];  // the menus may change meanwhile
  const Rect place = PlaceOf(button);
  const StPort port(GetWindowPort(fWindow));
  bool isInside = true;
  DrawButton(button, kStatePressed);
  for (Point mouse; TrackMouseInWindowOld(fWindow, mouse);) {
    // Redraws only when the mouse crosses the edge of the button, not at each movement.
    if (static_cast<bool>(PtInRect(mouse, &place)) == isInside) continue;
    isInside = !isInside;
    DrawButton(button, isInside ? kStatePressed : kStatePressedOutside);
  }
  DrawButton(button, isInside ? kStateActive : kStateNormal);
  // Without a process for the front document window, the choice is dropped.
  const ProcessNumber front = GetProcessOfWindow(GetFrontDocumentWindow());
  if (isInside && front != 0)
    PostProcessEvent(MenuChoiceEvent(MenuCommand(button.menu, button.item)), front);
}

OSStatus OldZvToolBar::GetHelpContent(WindowRef window, Point global, int16_t request,
                                      int16_t* answer, HMHelpContentRec* content) {
  if (request != kHelpContent) return 0;
  *answer = kHelpNoneStop;
  const auto* bar = reinterpret_cast<const OldZvToolBar*>(GetWRefCon(window));
  const Rect own = GetWindowGlobalBounds(window);
  // HitTest isn't used here, since disabled buttons have help as well. The place is moved to
  // global coordinates, both for the test and for the hot rectangle.
  for (const Button& button : bar->fButtons) {
    Rect place = bar->PlaceOf(button);
    OffsetRect(&place, own.left, own.top);
    const MenuRef menu = PtInRect(global, &place) ? ProcGetMenuHandle(button.menu) : nullptr;
    if (!menu) continue;
    content->absHotRect = place;
    content->minimum.contentType = content->maximum.contentType = "pstr"_4;
    GetMenuItemText(menu, button.item, content->minimum.text);
    GetMenuItemText(menu, button.item, content->maximum.text);
    *answer = kHelpGiven;
  }
  return 0;
}

}  // namespace zv
