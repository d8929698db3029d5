// The look of the system: what every program dialog has, and databases unless they choose another.
#pragma once

#include <cstdint>
#include <optional>

#include "forms/look/platinum/platinum_look.h"
#include "forms/look/tab_info.h"
#include "platform/draw/draw_region.h"
#include "platform/ui/ui_appearance.h"

namespace zv {

// What the tabs of all looks share.
void LayoutTabRow(VIObj& object);
OwnedRegion GetTabRowRegion(const VI_TabInfoBlock& tabs);  // without what makes room for arrows
void StrokeTabCut(const VI_TabInfoBlock& tabs, int line);  // the ragged edge there, of two lines
// At the start of the place, in the middle of the row. Answers what is left for the title.
Rect DrawTabIcon(const VI_TabInfoBlock& tabs, const TabItem& tab, const Rect& place);

class VI_Handler_MacTheme final : public VI_Handler_Platinum {
 public:
  explicit VI_Handler_MacTheme(int16_t look) : VI_Handler_Platinum(look) {}

  Rect GetPopupTextRect(const VIObj& object) const override;
  bool HasBestRect(const VIObj& object) const override;
  void GetBestRect(VIObj& object) override;
  Rect GetBounds(VIObj& object) override;
  bool RedrawsWhileTracking(const VIObj& object) const override;
  void LayoutTabs(VIObj& object) override { LayoutTabRow(object); }
  void LayoutBevel(VIObj& object, VI_BevelInfoBlock& info) override;
  void DrawHighlight(VIObj& object) override;
  void DrawRadioCheck(VIObj& object) override { DrawPushButton(object); }

 protected:
  void SetColours(VIObj& object) override;
  void DrawPushButton(VIObj& object) override;
  void DrawBorder(VIObj& object) override;
  void Draw3DFrame(VIObj& object) override;
  void DrawThermometer(VIObj& object) override;
  void DrawRuler(VIObj& object) override { DrawThermometer(object); }
  void DrawTabControl(VIObj& object) override;
  void DrawComboBox(VIObj& object) override;
  void DrawPopup(VIObj& object) override { DrawPushButton(object); }
  void DrawGroupBox(VIObj& object) override;
  void DrawLine(VIObj& object) override;
  void DrawScrollBar(VIObj& object) override;
  void DrawBevelFace(VIObj& object, const VI_BevelInfoBlock& info) override;
  void DrawBevelArrow(VIObj& object, const VI_BevelInfoBlock& info) override;

 private:
  static void DrawSunkenBorder(VIObj& object);
  static void DrawEditTextFrame(VIObj& object);
};

// What the parts of the theme look share.

uint32_t GetThemeDrawState(VIObj& object);
bool IsDrawnActive(VIObj& object);
int16_t GetWindowBrush(VIObj& object);  // of the background of the object's window

// Of titles that the theme colours otherwise. False: the object leaves that to the theme.
bool UseChosenTextColour(const VIObj& object);

struct ThemeButton {
  uint16_t kind;
  ThemeButtonDrawInfo info;
  ThemeButtonDrawUPP drawLabel;  // null: the button has no title
};
// None: objects of this style are no buttons.
std::optional<ThemeButton> GetThemeButtonInfo(VIObj& object);

// Titles of buttons. The user data is the address of the context.
void DrawButtonLabel(const Rect* content, uint16_t kind, const ThemeButtonDrawInfo* info,
                     intptr_t object, int16_t depth, Boolean isColorDevice);
void DrawRadioCheckLabel(const Rect* content, uint16_t kind, const ThemeButtonDrawInfo* info,
                         intptr_t object, int16_t depth, Boolean isColorDevice);

}  // namespace zv
