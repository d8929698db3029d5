/*
 * Shows a whole picture as a pop-up menu and answers the number of the cell chosen in it.
 * RunPictureMenu finds the place and keeps a PictureMenu alive for one call of Run. While the menu
 * is open, its messages arrive at Define, which looks up the object in gOpenMenus and lets Answer
 * deal with size, place, drawing, hit test and steps. Items and cells have the same numbers.
 */
#include "forms/model/runtime/picture_menu.h"

#include <algorithm>
#include <map>

#include "forms/look/edges.h"
#include "platform/base/memory.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/ui/menu_steps.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/screen/colours.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

constexpr int kFrame = 5;  // around the picture

class PictureMenu;
// Of all processes: each open menu finds its own.
std::map<MenuRef, PictureMenu*> gOpenMenus;

class PictureMenu {
 public:
  PictureMenu(const VPictureButtonInfoBlock& info, int32_t current);
  ~PictureMenu() {
    // Out of the map first: a message that comes while the menu is taken down finds no object and
    // is dropped.
    gOpenMenus.erase(fMenu);
    DeleteMenu(fId);
    DisposeMenu(fMenu);
  }
  // The map holds the object's address, and the destructor disposes of the menu; a copy would
  // dispose of it a second time.
  PictureMenu(const PictureMenu&) = delete;
  PictureMenu& operator=(const PictureMenu&) = delete;

  int32_t Run(Point corner) {
    const int32_t choice =
        PopUpMenuSelect(fMenu, corner.v, corner.h, static_cast<int16_t>(fCurrent));
    // The low word is the item, the high word the id of the menu. 0: nothing was chosen.
    return choice & 0xFFFF;
  }
  int32_t Width() const { return fPicture.width + 2 * fInfo.marginH; }
  int32_t Height() const { return fPicture.height + 2 * fInfo.marginV; }

 private:
  static void Define(int16_t message, MenuRef menu, Rect* rect, Point point, void* data) {
    if (const auto found = gOpenMenus.find(menu); found != gOpenMenus.end())
      found->second->Answer(message, *rect, point, data);
  }
  void Answer(int16_t message, Rect& rect, Point point, void* data);
  void Draw(const Rect& menu, int32_t hot) const;
  void FrameCell(const Rect& menu, int32_t cell, int outset, int pen, const RGBColor& colour) const;

  const VPictureButtonInfoBlock fInfo;
  // These must stand before fPicture, whose initializer fills them: members are constructed in the
  // order of their declaration.
  OwnedHandle fPictureData, fMaskData;  // variables may change while the menu is open
  const NamedPicture fPicture;
  const int32_t fCurrent;
  int16_t fId = 2578;
  MenuRef fMenu = nullptr;
};

NamedPicture CopyOf(NamedPicture picture, OwnedHandle& data, OwnedHandle& mask) {
  const auto copy = [](PicHandle& from, OwnedHandle& to) {
    if (!from) return;
    const Handle bytes = reinterpret_cast<Handle>(from);
    to = OwnedHandle(NewHandleOf(*bytes, static_cast<size_t>(GetHandleSize(bytes))));
    from = reinterpret_cast<PicHandle>(to.get());
  };
  copy(picture.picture, data);
  copy(picture.mask, mask);
  return picture;
}

PictureMenu::PictureMenu(const VPictureButtonInfoBlock& info, int32_t current)
    : fInfo(info),
      fPicture(CopyOf(FindNamedPicture(info.picture), fPictureData, fMaskData)),
      fCurrent(current) {
  while (GetMenuHandle(fId)) ++fId;
  CreateCustomMenu(Define, fId, 0, &fMenu);
  gOpenMenus[fMenu] = this;
  // PopUpMenuSelect needs the menu in the menu list. As a hierarchical one it gets no title in the
  // menu bar.
  InsertMenu(fMenu, kHierarchicalMenu);
}

void PictureMenu::Answer(int16_t message, Rect& rect, Point point, void* data) {
  switch (message) {
    case kMenuSize:
      SetMenuWidth(fMenu, static_cast<int16_t>(Width()));
      SetMenuHeight(fMenu, static_cast<int16_t>(Height()));
      break;
    case kMenuPopUp: SetRect(&rect, point.h, point.v, point.h + Width(), point.v + Height()); break;
    case kMenuDraw: Draw(rect, 0); break;
    case kMenuFindItem: {
      auto& found = *static_cast<MenuTrackingData*>(data);
      const auto cell =
          static_cast<uint16_t>(FindPictureCell(rect, fInfo.columns, fInfo.rows, 0, point));
      found.itemSelected = cell;
      break;
    }
    case kMenuStep: {
      auto& step = *static_cast<MenuStep*>(data);
      const int cells = fInfo.columns * fInfo.rows;
      step.item = static_cast<uint16_t>(StepInGrid(step, step.item, fInfo.columns, cells));
      break;
    }
    // Draw starts by erasing the whole menu, so the frame of the previous item goes too. With
    // newItem 0 just the current cell keeps a frame.
    case kMenuHiliteItem: Draw(rect, static_cast<MenuHiliteData*>(data)->newItem); break;
    default: break;
  }
}

void PictureMenu::FrameCell(const Rect& menu, int32_t cell, int outset, int pen,
                            const RGBColor& colour) const {
  Rect picture = menu, box;
  InsetRect(&picture, fInfo.marginH, fInfo.marginV);
  if (!GetPictureCellRect(picture, cell, fInfo.columns, fInfo.rows, box)) return;
  // FrameRect draws inwards from its rectangle, so outset 1 with pen 2 covers one pixel outside
  // the cell and one inside.
  box = InsetBy(box, -outset);
  const StPortColors colours(colour, kWhiteRGB);
  PenSize(pen, pen);
  FrameRect(&box);
  PenNormal();
}

void PictureMenu::Draw(const Rect& menu, int32_t hot) const {
  constexpr RGBColor kGrey{0x8000, 0x8000, 0x8000};
  const StPortColors colours(kBlackRGB, kWhiteRGB);
  EraseRect(&menu);
  Rect place = menu;
  InsetRect(&place, fInfo.marginH, fInfo.marginV);
  const Rect whole{0, 0, static_cast<int16_t>(fPicture.height),
                   static_cast<int16_t>(fPicture.width)};
  DrawPicturePart(fPicture, whole, place, fInfo.Has(VPictureButtonInfoBlock::kTransparent));
  FrameCell(menu, fCurrent, 1, 2, kGrey);
  if (hot == 0) return;
  // White covers two pixels outside the cell and one inside, which hides the grey frame when this
  // is the current cell. The black line runs around it, in the third pixel outside.
  FrameCell(menu, hot, 2, 3, kWhiteRGB);
  FrameCell(menu, hot, 3, 1, kBlackRGB);
}

}  // namespace

int32_t RunPictureMenu(const VPictureButtonInfoBlock& info, int32_t current, WindowRef window,
                       Point where) {
  if (!FindNamedPicture(info.picture) || info.CellCount() == 0) return 0;
  PictureMenu menu(info, current);
  const int32_t width = menu.Width() + kFrame, height = menu.Height() + kFrame;
  const Rect screen = GetMainScreenBounds();
  {
    // LocalToGlobal works on the current port, so the window's has to be set.
    const StPort port(GetWindowPort(window));
    LocalToGlobal(&where);
  }
  // At 1000 with a width of 105 and a screen that ends at 1080, 1105 is too far: the menu goes to
  // the left of the point, to 895.
  if (where.h + width > screen.right) where.h = static_cast<int16_t>(where.h - width);
  if (where.v + height > screen.bottom) where.v = static_cast<int16_t>(where.v - height);
  return menu.Run({static_cast<int16_t>(where.v + 2), static_cast<int16_t>(where.h + 2)});
}

}  // namespace zv
