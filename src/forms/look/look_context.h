// The description of one object that a look draws or tracks.
//
// It lives for one drawing or one press. A form object describes itself (LookSource); dialogs,
// editors and grids fill the fields:
//
//   VIObj button;
//   button.SetKind(kKindPushButton);
//   button.SetBounds(bounds);
//   button.SetTitle("OK");
//   button.enabled = true;
//   button.Draw();
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>

#include "forms/look/look_source.h"
#include "forms/look/port_state.h"
#include "platform/base/core_foundation.h"
#include "toolbox/core/pstring.h"
#include "toolbox/system/intl/text_converter.h"

namespace zv {

class VI_Handler;
class VI_TabInfoBlock;

// How an object is drawn.
enum LookStyle : int16_t {
  kStyleHighlight = 0,  // an area in the object's colours
  kStyleLine = 1,
  kStyleFrame = 2,  // rectangles, with the 3D frames of the look
  kStyleGroupBox = 3,
  kStylePushButton = 4,
  kStyleRadioButton = 5,
  kStyleCheckBox = 6,
  kStyleBooleanField = 7,  // two radio buttons or a check box
  kStyleBorder = 8,
  kStyleOval = 9,
  kStyleRoundRect = 10,
  kStyleThermometer = 11,
  kStyleRuler = 12,
  kStyleDial = 13,
  kStylePopup = 14,
  kStyleBevelButton = 15,
  kStyleButtonGrid = 16,
  kStyleSplitter = 17,
  kStyleTabControl = 18,
  kStyleComboBox = 19,
  kStyleScrollBar = 20,
};

// What the object is: the display types of form objects.
enum LookKind : int16_t {
  kKindNone = -1,
  kKindField = 0,
  kKindText = 1,  // shown, not entered
  kKindPushButton = 2,
  kKindRadioButton = 3,
  kKindCheckBox = 4,
  kKindArray = 6,
  kKindThermometer = 12,
  kKindRuler = 13,
  kKindDial = 14,
  kKindTabControl = 16,
  kKindBevelButton = 18,
  kKindBevelCheckBox = 19,
  kKindBevelRadioButton = 20,
  kKindChoiceMenu = 21,
  kKindButtonGrid = 22,
  kKindScrollArea = 23,
  kKindPopupMenu = 24,
  kKindComboBox = 25,
  kKindDropDownList = 26,
  kKindDefaultButton = 28,
  kKindSplitter = 29,
};
LookStyle StyleOfKind(LookKind kind);

enum LookState : int16_t {
  kStateNormal = 0,
  kStatePressed = 1,
  kStatePressedOutside = 2,  // the mouse has left the object
  kStateActive = 3,          // the current object of its form
  kStateArrowPressed = 4,    // the menu part of a bevel button
};

// Of titles, as form objects store them.
enum LookJustification : int16_t {
  kJustOfSystem = 0,  // by the direction of the script
  kJustLeft = 8,
  kJustRight = 9,
  kJustDefault = 10,
  kJustCentre = 11,
};

// Colour numbers: 0xRRGGBB, or negative ones that the look answers; see VI_Handler::GetColour.
constexpr int32_t kLookForeColour = -1;
constexpr int32_t kLookBackColour = -2;

// Scale of thermometers, rulers and dials. Without one the title tells it.
struct IndicatorScale {
  double minimum = 0, maximum = 0;
  double step = 0;   // between marks
  double extra = 0;  // steps of the mouse
  int16_t options = 0;
  PStr<79> format;  // of the numbers beside the marks
};

enum ClickResult : int16_t {
  kNoClick = 0,
  kClickedInside = 1,  // or a tab was chosen
  kClickedArrow = 2,   // the menu part of a bevel button
};

// What can be copied from one context to another.
struct VIStruct {
  LookKind kind = kKindNone;
  LookStyle style = kStyleBorder;
  int16_t variant = 0;  // of borders: 0 to 5, 6 as the look likes it; of others, see the looks
  LookState state = kStateNormal;
  Rect bounds{};  // in the port that is drawn in

  bool enabled = false;
  bool focused = false;
  bool enterable = false;
  bool hasThreeStates = false;   // check boxes
  bool isDefaultButton = false;  // which the return key presses
  bool firesOnHold = false;      // frames that are pressed like buttons, after a while
  bool isContextPress = false;   // the press opens a menu; with the flag above at once

  bool hasTitle = false;
  PStr<255> title;
  std::string_view text;  // of group boxes, null: none; the caller's
  int16_t justification = kJustOfSystem;
  bool hasFont = false;  // else that of the port
  int16_t font = 0;      // 0 and 1: the application's and the system's
  int16_t size = 0;
  uint8_t face = 0;

  int32_t foreColour = kLookForeColour;
  int32_t backColour = kLookBackColour;
  int8_t linePattern = 0;

  // 0 and 1; 2 neither, with three states; a number from 1 of menus, tabs and grids of buttons.
  int32_t value = 0;
  double real = 0;                      // of indicators; counts when they are enterable
  std::optional<IndicatorScale> scale;  // of indicators

  bool forceActive = false;  // whatever the window is

  VI_Handler* painter = nullptr;  // null: the caller's, or that of the database
  LookSource* source = nullptr;   // the form object; null: none

  // Set by the looks.
  bool notDrawn = false;  // the look has no such border: the caller draws it
  // Results of Track.
  bool hit = false;        // released inside; for grids of buttons: the value changed
  int32_t chosenTab = -1;  // from 0; -1: none
  ClickResult clickResult = kNoClick;
  bool isLongClick = false;
};

class VIObj : public VObject, public VIStruct {
 public:
  VIObj();
  explicit VIObj(LookSource& object);
  ~VIObj() override;
  VIObj(const VIObj&) = delete;
  VIObj& operator=(const VIObj&) = delete;

  void Clear();
  void SetFromFormObject(LookSource& object);
  void SetKind(LookKind newKind);  // and the style that belongs to it
  void SetBounds(const Rect& newBounds) { bounds = newBounds; }
  void SetTitle(PView newTitle);
  void SetIntlMgr(Counted<VIntlMgr> converter) { fIntlMgr = std::move(converter); }
  void SetTabs(std::unique_ptr<VI_TabInfoBlock> tabs);

  int16_t Width() const { return bounds.right - bounds.left; }
  int16_t Height() const { return bounds.bottom - bounds.top; }
  VI_TabInfoBlock* Tabs() const { return fTabs.get(); }  // null: not a tab control
  VIntlMgr* IntlMgr() const { return fIntlMgr.get(); }

  // `otherwise` paints objects that have no painter of their own; null: the current look.
  void Draw(LookActivity activity = kActivityOfWindow, VI_Handler* otherwise = nullptr);
  // While the mouse is down from `press` on, in the port's coordinates. True: there was a click,
  // and the results tell which.
  bool Track(Point press, VI_Handler* otherwise = nullptr);
  // Sets the object's colours in the port, for the caller's own drawing.
  void DrawBackground(LookActivity activity = kActivityOfWindow, VI_Handler* otherwise = nullptr);

  void GetColours(RGBColor& fore, RGBColor& back, VI_Handler* otherwise = nullptr);
  bool QueryBestRect(VI_Handler* otherwise = nullptr);  // whether the look knows a best size
  void GetBestRect(VI_Handler* otherwise = nullptr);    // the bounds get it, at the same place
  Rect GetPopupTextRect(VI_Handler* otherwise = nullptr);
  void AdoptBounds(VI_Handler* otherwise = nullptr);  // the bounds become all that is painted

  CFOwned<CFString> CopyTitleCFString() const;
  CFOwned<CFString> CopyCFString(std::string_view characters) const;  // of the object's script
  int16_t GetScript() const;
  // False: one check box, and no labels.
  bool GetBooleanLabels(PStr<63>& first, PStr<63>& second) const;
  void GetGridSize(int32_t& columns, int32_t& rows) const;  // as the title tells it, 0 to 1000

  // --- For the looks ---

  VI_Handler& PainterOr(VI_Handler* otherwise) const;
  VIObj_DrawingContext& Port() { return fPort; }
  void Prepare(CGrafPtr port, LookActivity activity);  // begins the drawing

  // What lies under the object, taken before it is tracked.
  void CaptureBackground(const Rect& area);
  GWorldPtr Background() const { return fBackground.get(); }  // null: none
  const Rect& BackgroundRect() const { return fBackgroundRect; }
  // Makes that picture the current port. False: there is none.
  bool UseOffscreenPort();
  void DisposeOffscreen() { fBackground.reset(); }

 private:
  Counted<VIntlMgr> fIntlMgr;
  std::unique_ptr<VI_TabInfoBlock> fTabs;
  VIObj_DrawingContext fPort;
  OwnedWorld fBackground;
  Rect fBackgroundRect{};
};

}  // namespace zv
