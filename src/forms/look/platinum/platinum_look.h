// Shapes of the grey look, which the theme has too: the system has no element for them.
#pragma once

#include "forms/look/look_painter.h"

namespace zv {

// How the border of an object is drawn.
enum BorderStyle : int16_t {
  kNoBorder = 0,
  kPlainBorder = 1,
  kDottedBorder = 2,
  kRaisedBorder = 3,
  kSunkenBorder = 4,
  kDoubleBorder = 5,
  kSystemBorder = 6,
};

class VI_Handler_Platinum : public VI_Handler {
 public:
  bool GetGridCellRect(const Rect& bounds, int32_t cell, int32_t columns, int32_t rows,
                       Rect& out) const override;
  int32_t FindGridCell(const Rect& bounds, int32_t columns, int32_t rows, int32_t otherwise,
                       Point where) const override;
  void DrawGridCell(const Rect& bounds, int32_t cell, int32_t columns, int32_t rows,
                    bool pressed) const override;
  void ShiftGridContent(const VIObj& object) const override;

 protected:
  using VI_Handler::VI_Handler;

  bool GetLookColour(int32_t colour, RGBColor& out) const override;
  void DrawRoundRectFrame(VIObj& object) override;
  void DrawOvalFrame(VIObj& object) override;
  void DrawButtonGrid(VIObj& object) override;
  void DrawBevelPlain(VIObj& object) override;
  void DrawDial(VIObj& object) override;
  void DrawSplitter(VIObj& object) override;

  // -1: the system gives objects of this kind no border.
  static int16_t GetBorderStyle(const VIObj& object);
  static void DrawPenLine(const VIObj& object);  // plain or dotted, with the port's pen
  static void DrawPlatinumFrame(const Rect& rect, int16_t borderStyle);
  // In the port's colours, which belong to the plain and the dotted border.
  static void DrawPlatinumBorder(const VIObj& object);
};

}  // namespace zv
