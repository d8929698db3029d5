// The painter of one look: draws and tracks whatever a context describes.
//
// Forms go through the context (VIObj::Draw, VIObj::Track), which finds the painter.
#pragma once

#include <cstdint>
#include <string_view>

#include "forms/look/look_context.h"

namespace zv {

struct VI_BevelInfoBlock;
struct VI_ThermoRulerInfo;

class VI_Handler : public VObject {
 public:
  int16_t GetLook() const { return fLook; }

  // The port is afterwards as it was. `restoreBackground` first puts back what lies under the
  // object, as far as it was captured; `forceOffscreen` shows everything at once.
  void DrawObject(VIObj& object, LookActivity activity, bool restoreBackground = false,
                  bool forceOffscreen = false);
  // Leaves the object's colours in the port.
  void DrawBackground(VIObj& object, LookActivity activity);
  bool TrackObject(VIObj& object, Point press);  // see VIObj::Track

  // 0 and up: 0xRRGGBB. -1 to -6 the look's own; -7 to -15 roles of the toolbox's looks; -50 to -52
  // shades of the highlight; numbers that nothing answers leave the colour as it was. Paper is
  // white.
  void GetColour(int32_t colour, RGBColor& out) const;
  virtual void GetObjectColours(const VIObj& object, RGBColor& fore, RGBColor& back) const;

  void DrawScrollBarInRect(const Rect& box);  // of 0 to 100, at 0

  // In the port's font and colours, clipped to the rectangle. `just` is a LookJustification.
  static void DrawTextInRect(const VIObj& object, std::string_view text, const Rect& box,
                             int16_t just, bool wrap);
  // On several lines where these have room, else with "..." at its end.
  static void DrawTitleInRect(const VIObj& object, const Rect& box, int16_t just);

  // --- What the looks decide ---

  virtual Rect GetPopupTextRect(const VIObj& object) const = 0;  // of pop-ups and combo boxes
  virtual bool HasBestRect(const VIObj& object) const = 0;
  virtual void GetBestRect(VIObj& object) = 0;
  virtual Rect GetBounds(VIObj& object) = 0;  // all that is painted
  // Whether pressing draws over what lies under the object, so that it must be captured before.
  virtual bool RedrawsWhileTracking(const VIObj& object) const = 0;

  virtual void LayoutTabs(VIObj& object) = 0;
  void ClickTab(VIObj& object, Point where);  // leaves the choice in the object

  // Grids of buttons; cells count from 1, row by row.
  virtual bool GetGridCellRect(const Rect& bounds, int32_t cell, int32_t columns, int32_t rows,
                               Rect& out) const = 0;
  // `otherwise` when the point is outside.
  virtual int32_t FindGridCell(const Rect& bounds, int32_t columns, int32_t rows, int32_t otherwise,
                               Point where) const = 0;
  virtual void DrawGridCell(const Rect& bounds, int32_t cell, int32_t columns, int32_t rows,
                            bool pressed) const = 0;

  // Moves what a pressed frame shows back to where it stands when the frame is up.
  virtual void ShiftGridContent(const VIObj& object) const = 0;

  // Where the parts of a bevel button stand: its bounds, its content and the arrow of its menu.
  virtual void LayoutBevel(VIObj& object, VI_BevelInfoBlock& info);

  virtual void DrawHighlight(VIObj& object) = 0;
  virtual void DrawRadioCheck(VIObj& object) = 0;

 protected:
  explicit VI_Handler(int16_t look) : fLook(look) {}

  virtual void SetColours(VIObj& object);
  virtual bool GetLookColour(int32_t colour, RGBColor& out) const = 0;  // false: not one of its own

  virtual void DrawPushButton(VIObj& object) = 0;
  virtual void DrawBorder(VIObj& object) = 0;
  virtual void Draw3DFrame(VIObj& object) = 0;
  virtual void DrawRoundRectFrame(VIObj& object) = 0;
  virtual void DrawThermometer(VIObj& object) = 0;
  virtual void DrawRuler(VIObj& object) = 0;
  virtual void DrawTabControl(VIObj& object) = 0;
  virtual void DrawButtonGrid(VIObj& object) = 0;
  virtual void DrawComboBox(VIObj& object) = 0;
  virtual void DrawPopup(VIObj& object) = 0;
  virtual void DrawGroupBox(VIObj& object) = 0;
  virtual void DrawBevelPlain(VIObj& object) = 0;
  virtual void DrawBevelFace(VIObj& object, const VI_BevelInfoBlock& info);
  virtual void DrawBevelArrow(VIObj&, const VI_BevelInfoBlock&) {}
  // False: the title has the object's colour, or that of disabled ones.
  virtual bool SetBevelTextColour(VIObj&, const VI_BevelInfoBlock&) { return false; }
  virtual void DrawDial(VIObj& object) = 0;
  virtual void DrawLine(VIObj& object) = 0;
  virtual void DrawOvalFrame(VIObj& object) = 0;
  virtual void DrawSplitter(VIObj& object) = 0;
  virtual void DrawScrollBar(VIObj& object) = 0;

 private:
  void DrawContent(VIObj& object);
  void DrawBooleanField(VIObj& object);
  void DrawBevelButton(VIObj& object);

  int16_t fLook;
};

// The port's colours from now on, for colour numbers of an object; null: the current look.
void SetObjectColours(int32_t fore, int32_t back, VI_Handler* painter = nullptr,
                      bool forceActive = false);
void SetObjectColoursForKind(int32_t fore, int32_t back, LookKind kind, int32_t value,
                             bool forceActive);

// Of a Boolean field with two radio buttons side by side.
Rect GetBooleanButtonRect(const Rect& field, const PStr<63>& firstLabel, bool isSecond);

// Five pixels wide, in the middle.
void DrawDownArrow(const Rect& area, const RGBColor& colour);

// The marks and numbers beside thermometers and rulers. `centred`: they stand at the middle of the
// thumb.
void DrawGraduation(const VI_ThermoRulerInfo& info, bool centred);

}  // namespace zv
