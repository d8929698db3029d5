// The black and white look of older systems. The looks that imitate other systems of that time
// share most of it, and so does paper.
#pragma once

#include <initializer_list>

#include "forms/look/edges.h"
#include "forms/look/platinum/platinum_look.h"

namespace zv {

constexpr RGBColor GreyOf(uint16_t part) { return {part, part, part}; }
constexpr RGBColor kLookHighlight = GreyOf(0xFFFF), kLookFace = GreyOf(0xC000),
                   kLookShadow = GreyOf(0xAAAA), kLookDarkShadow = GreyOf(0x4000),
                   kLookInk = GreyOf(0), kLookNavy{0, 0, 0x8000};

// Colours that the application may replace, by their index.
enum InterfaceColour : int32_t {
  kInkEntry = 0,
  kDarkEntry = 1,
  kFaceEntry = 2,
  kGreyEntry = 5,
  kLightEntry = 6,
};
RGBColor InterfaceColour(int32_t entry);

// The title of a group box lies on its top edge, which leaves room for it.
struct GroupTitle {
  explicit GroupTitle(const VIObj& group);  // in the port's font

  Rect place;
  int line;              // of the top edge
  int gapStart, gapEnd;  // the same: there is none
};

class VI_Handler_MacOS : public VI_Handler_Platinum {
 public:
  explicit VI_Handler_MacOS(int16_t look = 1) : VI_Handler_Platinum(look) {}

  void GetObjectColours(const VIObj& object, RGBColor& fore, RGBColor& back) const override;
  Rect GetPopupTextRect(const VIObj& object) const override;
  bool HasBestRect(const VIObj&) const override { return false; }
  void GetBestRect(VIObj&) override {}
  Rect GetBounds(VIObj& object) override;
  bool RedrawsWhileTracking(const VIObj& object) const override;
  void LayoutTabs(VIObj& object) override;
  void DrawHighlight(VIObj& object) override;
  void DrawRadioCheck(VIObj& object) override;

 protected:
  enum Role : int32_t {  // of the toolbox's looks
    kFieldRole = 0,
    kInkRole = 10,
    kFaceRole = 17,
    kLightEdge = 20,
    kDarkEdge = 21,
    kOuterEdge = 22,
    kTitleRole = 26,
    kDimTitleRole = 29,
  };
  void Stroke(Role role, std::initializer_list<LinePoint> points) const;
  void EraseIn(Role role, const Rect& rect) const;
  void DrawArrowButton(const Rect& box, int16_t direction, bool enabled) const;

  // Where paper differs.
  virtual void EraseBehind(const Rect& button) const;
  virtual void DrawGroupFrame(const Rect& box, const GroupTitle& title) const;
  virtual void DrawPaneEdges(const Rect& pane) const;
  virtual void DrawTabEdges(const Rect& tab) const;

  virtual int16_t GetSystemBorder() const { return kPlainBorder; }
  int16_t ResolveBorder(const VIObj& object) const;  // what the system's border is here

  bool GetLookColour(int32_t colour, RGBColor& out) const override;
  void DrawPushButton(VIObj& object) override;
  void DrawBorder(VIObj& object) override;
  void Draw3DFrame(VIObj& object) override;
  void DrawRoundRectFrame(VIObj& object) override;
  void DrawThermometer(VIObj& object) override;
  void DrawRuler(VIObj& object) override { DrawThermometer(object); }
  void DrawTabControl(VIObj& object) override;
  void DrawComboBox(VIObj& object) override;
  void DrawPopup(VIObj& object) override;
  void DrawGroupBox(VIObj& object) override;
  void DrawBevelPlain(VIObj& object) override;
  void DrawDial(VIObj& object) override;
  void DrawLine(VIObj& object) override;
  void DrawOvalFrame(VIObj& object) override;
  void DrawScrollBar(VIObj&) override {}
};

// What the imitations of other systems share.

// As the title of a disabled object: light, and a pixel up and left of it dark.
template <class Draw>
void DrawEngraved(Rect place, const Draw& draw) {
  const StPortColors colours;
  OffsetRect(&place, 1, 1);
  const RGBColor light = InterfaceColour(kLightEntry), dark = InterfaceColour(kGreyEntry);
  RGBForeColor(&light);
  draw(place);
  OffsetRect(&place, -1, -1);
  RGBForeColor(&dark);
  draw(place);
}
void DimOnPaper(const Rect& rect);                                      // every other pixel goes
void FrameFocus(const Rect& rect);                                      // dotted
void DrawBlocks(const Rect& inside, bool isVertical, double fraction);  // of a thermometer
void DrawSlider(const VIObj& ruler);                                    // a thumb in a groove
void DrawFaceEdges(const Rect& rect, bool isPressed);                   // of a thick button

}  // namespace zv
