// Where the parts of a file dialog stand, and what it draws itself.
#include <algorithm>
#include <array>
#include <cstring>

#include "platform/dialogs/nav_dialog.h"
#include "platform/draw/cg_image.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/icon_family.h"
#include "platform/files/catalog.h"
#include "platform/ui/theme_paint.h"
#include "platform/ui/ui_appearance.h"
#include "platform/ui/ui_labels.h"
#include "platform/ui/ui_lists.h"
#include "platform/ui/ui_windows.h"

namespace zv {
namespace {

constexpr int kMargin = 20, kGap = 12;
constexpr int kButtonHeight = 20, kButtonWidth = 80, kNewFolderWidth = 100;
constexpr int kFieldHeight = 22, kHeaderHeight = 17;
constexpr int kPopupWidth = 240, kUpWidth = 50;
constexpr int kPlacesWidth = 150, kPreviewWidth = 132;  // beside the list, which keeps
constexpr int kLeastListWidth = 300;
constexpr int kDateWidth = 90, kSizeWidth = 70;
constexpr int kIconSize = 16, kCellMargin = 4;

const TextStyle kLabelStyle{.font = kSystemFont, .size = 13};
const TextStyle kSmallStyle{.font = kSystemFont, .size = 11};

// Rectangles one below the other, or from the bottom upwards.
class Column {
 public:
  // Each Take call cuts a full-width row off the free space and moves that edge past the row and
  // its gap, so the order of the calls is the order of the rows, counted from the edge inwards.
  Column(int left, int top, int right, int bottom)
      : fLeft(left), fTop(top), fRight(right), fBottom(bottom) {}

  Rect TakeTop(int height, int gap = kGap) {
    const Rect row = RectOf(fLeft, fTop, fRight, fTop + height);
    fTop += height + gap;
    return row;
  }
  Rect TakeBottom(int height, int gap = kGap) {
    const Rect row = RectOf(fLeft, fBottom - height, fRight, fBottom);
    fBottom -= height + gap;
    return row;
  }
  // Keeps at least 60 in height. In a window too low for all the rows, this rectangle then reaches
  // down over those taken from the bottom instead of turning inside out.
  Rect Rest() const { return RectOf(fLeft, fTop, fRight, std::max(fTop + 60, fBottom)); }

 private:
  int fLeft, fTop, fRight, fBottom;
};

Rect Centered(const Rect& row, int width) {
  const int left = row.left + (WidthOf(row) - width) / 2;
  return RectOf(left, row.top, left + width, row.bottom);
}

// The columns of a row, which ends where the list's scroll bar begins. Places have the first alone.
struct Columns {
  Rect name, date, size;
};
// The width alone tells the two lists apart: a places row is kPlacesWidth less the scroll bar, so
// it falls under the limit. A file row of 485 splits into 325 for the name, 90 for the date and 70
// for the size.
Columns ColumnsOf(const Rect& row) {
  if (WidthOf(row) < kPlacesWidth) return {row, {}, {}};
  const int size = row.right - kSizeWidth, date = size - kDateWidth;
  return {RectOf(row.left, row.top, date, row.bottom), RectOf(date, row.top, size, row.bottom),
          RectOf(size, row.top, row.right, row.bottom)};
}
Rect Inset(const Rect& column, int left) {
  return RectOf(column.left + left, column.top, column.right - kCellMargin, column.bottom);
}

void DrawHeader(const Rect& box, const char16_t* title) {
  const ThemeButtonDrawInfo info;
  DrawThemeButton(&box, kThemeListHeader, &info, nullptr, nullptr, nullptr, 0);
  DrawLabel(DrawCurrentPort(), title, kSmallStyle, Inset(box, kCellMargin));
}

// All documents share an icon, and all folders.
void DrawItemIcon(const NavItem& item, const Rect& box) {
  // Filled by the first document and the first folder that get drawn, indexed by isFolder, and
  // kept for the life of the program, so later rows skip the catalog lookup.
  static std::array<SysIconRef, 2> icons;
  SysIconRef& icon = icons[item.isFolder];
  FSSpec file;
  if (!icon && (FSGetCatalogInfo(item.ref, kCatNone, nullptr, nullptr, &file) != 0 ||
                GetIconRefFromFile(file, &icon) != 0))
    return;
  const CGrafPtr port = DrawCurrentPort();
  CGContextRef context;
  if (CreateCGContextForPort(port, &context) != 0) return;
  // Core Graphics counts upwards from the bottom of the port, QuickDraw downwards from its top.
  // With a port bottom of 400, a box ending at 117 has its lower edge at 283.
  const double fromBottom = port->bounds.bottom - box.bottom;
  PlotIconRefInContext(context,
                       {static_cast<double>(box.left - port->bounds.left), fromBottom,
                        static_cast<double>(WidthOf(box)), static_cast<double>(HeightOf(box))},
                       icon);
  CGContextRelease(context);
}

}  // namespace

// Works everything out afresh from the window's present size, the options and fCustomSize.
// PlaceControls and Draw each call it, so controls and drawn parts agree only while these stay the
// same between the two; after a change, PlaceControls has to run again.
NavLayout NavDialogObject::LayOut() const {
  Rect window;
  GetWindowPortBounds(fWindow, &window);
  Column column(window.left + kMargin, window.top + 16, window.right - kMargin,
                window.bottom - kMargin);
  NavLayout layout{};
  if (!fOptions.message.empty())
    layout.message =
        column.TakeTop(WrappedHeight(fOptions.message, kLabelStyle, WidthOf(window) - 2 * kMargin));
  // Label and field share one row: in a row starting at 20 the label has 20 to 90 and the field
  // begins at 98. The label copies the rectangle before the field's left edge moves.
  if (fRules.kind == NavKind::kSave) {
    layout.name = column.TakeTop(kFieldHeight);
    layout.nameLabel = layout.name;
    layout.nameLabel.right = static_cast<int16_t>(layout.name.left + 70);
    layout.name.left = static_cast<int16_t>(layout.nameLabel.right + 8);
  }

  const Rect buttons = column.TakeBottom(kButtonHeight, 16);
  // Takes the distance from the row's right end to the button's left edge. With the row ending at
  // 580, accept stands at 500 to 580 and cancel at 408 to 488, which leaves kGap between them.
  const auto button = [&buttons](int fromRight) {
    return RectOf(buttons.right - fromRight, buttons.top, buttons.right - fromRight + kButtonWidth,
                  buttons.bottom);
  };
  layout.accept = button(kButtonWidth);
  layout.cancel = button(2 * kButtonWidth + kGap);
  layout.newFolder =
      RectOf(buttons.left, buttons.top, buttons.left + kNewFolderWidth, buttons.bottom);
  // The callback's area is at least as wide as the button row, but a larger fCustomSize.h makes it
  // run past the right margin.
  if (fCustomSize.v > 0) {
    layout.custom = column.TakeBottom(fCustomSize.v);
    layout.custom.right =
        static_cast<int16_t>(layout.custom.left + std::max<int>(fCustomSize.h, WidthOf(buttons)));
  }
  // A single format leaves nothing to choose, so the popup needs two or more, and the option flag
  // can still suppress it.
  if (fFormats.size() > 1 && !(fOptions.optionFlags & kNavNoTypePopup)) {
    const Rect row = column.TakeBottom(kButtonHeight);
    layout.format = Centered(row, kPopupWidth);
    layout.formatLabel = RectOf(row.left, row.top, layout.format.left - 8, row.bottom);
  }

  Rect rest = column.Rest();
  // Sees rest as it is at the time of the call, so the places, asked first, win over the preview.
  // The places need 150 + 12 + 300 = 462; both together need 606. In a narrower window they are
  // left out, and the list may then itself be narrower than kLeastListWidth.
  const auto hasRoom = [&rest](int width) {
    return WidthOf(rest) >= width + kGap + kLeastListWidth;
  };
  if (hasRoom(kPlacesWidth)) {
    layout.places = RectOf(rest.left, rest.top, rest.left + kPlacesWidth, rest.bottom);
    rest.left = static_cast<int16_t>(layout.places.right + kGap);
  }
  // Placed before the preview is cut off, so the path row spans both the list and the preview.
  layout.up = RectOf(rest.right - kUpWidth, rest.top, rest.right, rest.top + kButtonHeight);
  layout.path = RectOf(rest.left, rest.top, layout.up.left - kGap, layout.up.bottom);
  rest.top = static_cast<int16_t>(layout.path.bottom + kGap);
  if (fRules.kind == NavKind::kOpen && (fOptions.optionFlags & kNavAllowPreviews) &&
      hasRoom(kPreviewWidth)) {
    layout.preview = RectOf(rest.right - kPreviewWidth, rest.top, rest.right, rest.bottom);
    rest.right = static_cast<int16_t>(layout.preview.left - kGap);
  }
  // Covers the scroll bar's width too; Draw takes that off again when it lines up the titles with
  // the rows.
  layout.header = RectOf(rest.left, rest.top, rest.right, rest.top + kHeaderHeight);
  layout.list = RectOf(rest.left, layout.header.bottom, rest.right, rest.bottom);
  return layout;
}

// Has to run whenever something LayOut depends on has changed. An empty rectangle hides its
// control, which is how the places, or the new folder button's neighbours in the table, drop out
// without a case of their own.
void NavDialogObject::PlaceControls() {
  const NavLayout layout = LayOut();
  const std::pair<ControlRef, const Rect*> places[] = {
      {fPlacesBox, &layout.places},    {fPathPopup, &layout.path},
      {fUpButton, &layout.up},         {fFormatPopup, &layout.format},
      {fListBox, &layout.list},        {fNewFolderButton, &layout.newFolder},
      {fCancelButton, &layout.cancel}, {fAcceptButton, &layout.accept},
  };
  for (const auto& [control, place] : places) {
    SetControlBounds(control, place);
    SetControlVisibility(control, WidthOf(*place) > 0, false);
  }
  if (fName) fName->Place(layout.name);
  // The height of 18 gives DrawRow's 16 pixel icon one pixel above and one below.
  LCellSize({kNavRowHeight, 0}, GetListBoxList(fListBox));
  // Comes after the loop, so the callback finds the dialog's own controls in their new places when
  // it adjusts its own.
  if (fCustomSize.v > 0) Call(kNavCBAdjustRect);
  Rect window;
  // The visibility calls above are told not to draw, so the whole window is marked for redrawing
  // here.
  InvalWindowRect(fWindow, GetWindowPortBounds(fWindow, &window));
}

// Paints only what isn't a control of the window. The background must come first, since erasing
// covers the whole window.
void NavDialogObject::Draw() const {
  const NavLayout layout = LayOut();
  const CGrafPtr port = DrawCurrentPort();
  Rect window;
  SetThemeBackground(1, 32, true);
  EraseRect(GetWindowPortBounds(fWindow, &window));
  DrawWrapped(port, fOptions.message, kLabelStyle, layout.message);
  if (fName) {
    DrawLabel(port, u"Save As:", kLabelStyle, layout.nameLabel, TextAlign::kRight);
    fName->Draw();
  }
  if (fFormatPopup) DrawLabel(port, u"Format:", kLabelStyle, layout.formatLabel, TextAlign::kRight);

  int32_t barWidth = 0;
  GetThemeMetric(kMetricSmallScrollBarWidth, &barWidth);
  // The rows stop at the scroll bar, so the columns are computed without it. For a header from 20
  // to 520 and a bar of 15, the size column is 435 to 505, while its title is drawn on to 520 to
  // cover the space above the bar.
  Rect header = layout.header;
  header.right = static_cast<int16_t>(header.right - barWidth);
  const Columns columns = ColumnsOf(header);
  DrawHeader(columns.name, u"Name");
  DrawHeader(columns.date, u"Modified");
  DrawHeader(RectOf(columns.size.left, header.top, layout.header.right, header.bottom), u"Size");
  if (WidthOf(layout.preview) > 0) DrawThemePrimaryGroup(&layout.preview, kThemeStateActive);
  if (!fPreview) return;
  Rect picture;
  QDGetPictureBounds(fPreview, &picture);
  const Rect room = Outset(layout.preview, -kGap / 2);
  // The smaller ratio fits both sides and keeps the proportions; the 1.0 keeps small pictures from
  // being enlarged. A picture of 240 by 90 in a room of 120 by 200 is scaled by 0.5 to 120 by 45.
  // The lower bound of 1 avoids dividing by zero for an empty picture.
  const double scale = std::min({1.0, 1.0 * WidthOf(room) / std::max(1, WidthOf(picture)),
                                 1.0 * HeightOf(room) / std::max(1, HeightOf(picture))});
  // Centred across the room but kept at its top; Centered leaves the full height, so the bottom is
  // set separately.
  Rect box = Centered(room, static_cast<int>(WidthOf(picture) * scale));
  box.bottom = static_cast<int16_t>(box.top + static_cast<int>(HeightOf(picture) * scale));
  DrawPicture(fPreview, &box);
}

// A cell holds a pointer to a NavItem, not the item itself, so the items must stay where they are
// in memory as long as the list has cells for them. A cell with data of another size, such as an
// empty one, draws nothing.
void NavDialogObject::DrawRow(int16_t, Boolean selected, const Rect* cell, ListCell,
                              const void* data, int16_t size, ListRef) {
  const NavItem* item = nullptr;
  if (size != sizeof item) return;
  // Copied bytewise because the list's data needn't be aligned for a pointer.
  std::memcpy(&item, data, sizeof item);

  const bool isPlace = WidthOf(*cell) < kPlacesWidth;  // marked in grey: the files have the keys
  RGBColor background{0xFFFF, 0xFFFF, 0xFFFF};
  if (selected) GetThemeBrushAsColor(isPlace ? -4 : -5, 32, true, &background);
  RGBBackColor(&background);
  EraseRect(cell);
  TextStyle style = kSmallStyle;
  // White on the highlight of a selected file; otherwise black for what can be chosen or entered
  // and grey for the rest. A selected place takes the second branch too, as its grey mark needs
  // dark text.
  const uint16_t grey = selected && !isPlace                ? 0xFFFF
                        : item->canChoose || item->canEnter ? 0
                                                            : 0x9999;
  style.color = {grey, grey, grey};
  const Columns columns = ColumnsOf(*cell);
  const CGrafPtr port = DrawCurrentPort();
  const int iconLeft = cell->left + kCellMargin, iconTop = cell->top + 1;
  DrawItemIcon(*item, RectOf(iconLeft, iconTop, iconLeft + kIconSize, iconTop + kIconSize));
  // The name starts at 4 + 16 + 4 = 24 from the cell's left edge, clear of the icon.
  DrawLabel(port, item->name, style, Inset(columns.name, kIconSize + 2 * kCellMargin));
  DrawLabel(port, item->date, style, Inset(columns.date, kCellMargin));
  DrawLabel(port, item->size, style, Inset(columns.size, kCellMargin), TextAlign::kRight);
}

}  // namespace zv
