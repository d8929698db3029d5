#include "forms/look/tracker.h"

#include <cstdlib>

#include "forms/look/bevel_info.h"
#include "forms/look/look_painter.h"
#include "platform/base/clock.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_events.h"

namespace zv {
namespace {

class VI_Tracker_PushButton : public VI_Tracker {
 public:
  using VI_Tracker::VI_Tracker;
  void Enter(Point) override { ShowState(kStatePressed); }
  void Leave(Point) override { ShowState(kStatePressedOutside); }
  void End(Point where) override {
    const bool isInside = IsInside(where);
    fObject.hit = isInside;
    fObject.clickResult = isInside ? kClickedInside : kNoClick;
    ShowState(IsHeld() ? kStatePressed : isInside ? kStateActive : kStateNormal);
  }

 protected:
  void ShowState(LookState state) {
    fObject.state = state;
    Redraw();
  }
};

// The others of a group of radio buttons are the caller's.
class VI_Tracker_RadioCheck : public VI_Tracker_PushButton {
 public:
  using VI_Tracker_PushButton::VI_Tracker_PushButton;
  void Begin(Point) override { fSavedValue = fObject.value; }
  void End(Point where) override {
    fObject.value = IsInside(where) ? NextValue() : fSavedValue;
    fObject.hit = IsInside(where);
    fObject.clickResult = fObject.hit ? kClickedInside : kNoClick;
    ShowState(fObject.hit ? kStateActive : kStateNormal);
  }

 protected:
  virtual int32_t NextValue() const {
    if (fObject.hasThreeStates) return fSavedValue >= kNeither ? 0 : fSavedValue + 1;
    return fSavedValue == 0;
  }

  static constexpr int32_t kNeither = 2;  // of three states
  int32_t fSavedValue = 0;
};

// One of two radio buttons, or a check box. Each button chooses its value; where neither needs to
// be on, a second click takes that back.
class VI_Tracker_BoolObj final : public VI_Tracker_RadioCheck {
 public:
  VI_Tracker_BoolObj(VI_Handler& painter, VIObj& object)
      : VI_Tracker_RadioCheck(painter, object), fWhole(object) {}

  void Begin(Point press) override {
    PStr<63> first, second;
    if (fObject.GetBooleanLabels(first, second)) {
      ChooseButton(press, first, second);
    } else {
      fObject.style = kStyleCheckBox;
    }
    VI_Tracker_RadioCheck::Begin(press);
  }

  void End(Point where) override {
    VI_Tracker_RadioCheck::End(where);
    const VIStruct result = fObject;
    static_cast<VIStruct&>(fObject) = fWhole;
    if (result.hit) fObject.value = fIsSecond && result.value == 1 ? 0 : result.value;
    fObject.hit = result.hit;
    fObject.clickResult = result.clickResult;
    fObject.state = kStateNormal;
    Redraw();
  }

 private:
  int32_t NextValue() const override {
    if (fObject.style != kStyleRadioButton) return VI_Tracker_RadioCheck::NextValue();
    return fObject.hasThreeStates && fSavedValue == 1 ? kNeither : 1;
  }

  void ChooseButton(Point press, const PStr<63>& first, const PStr<63>& second) {
    const Rect secondButton = GetBooleanButtonRect(fWhole.bounds, first, true);
    fIsSecond = PtInRect(press, &secondButton);
    const auto become = [&](bool isSecond) {
      fObject.style = kStyleRadioButton;
      fObject.focused = isSecond == fIsSecond;
      fObject.bounds = GetBooleanButtonRect(fWhole.bounds, first, isSecond);
      fObject.SetTitle(isSecond ? second : first);
      fObject.value = fWhole.value == (isSecond ? 0 : 1);
    };
    become(!fIsSecond);
    DrawIntoBackground();
    become(fIsSecond);
  }

  // The button that is not pressed stays as it is, whenever the other one is drawn anew.
  void DrawIntoBackground() {
    const StPort before;
    if (fObject.UseOffscreenPort()) fPainter.DrawObject(fObject, kDrawActive);
  }

  VIStruct fWhole;
  bool fIsSecond = false;
};

// False: the press belongs to the menu, and is over at once.
bool PressesButtonOfBevel(VI_Handler& painter, VIObj& object, Point press) {
  VI_BevelInfoBlock info(object.title);
  painter.LayoutBevel(object, info);
  const bool reportsMenu = object.source && object.source->WantsArrowClicks();
  if (info.menu == kNoBevelMenu || !reportsMenu || info.HitPart(press) != 2) return true;
  object.clickResult = kClickedArrow;
  object.state = kStateArrowPressed;
  return false;
}

class VI_Tracker_Bevel final : public VI_Tracker_PushButton {
 public:
  using VI_Tracker_PushButton::VI_Tracker_PushButton;
  void Begin(Point press) override {
    fDone = !PressesButtonOfBevel(fPainter, fObject, press);
    if (fDone) Redraw();
  }
};

class VI_Tracker_StickyBevel final : public VI_Tracker_RadioCheck {
 public:
  using VI_Tracker_RadioCheck::VI_Tracker_RadioCheck;
  void Begin(Point press) override {
    fDone = !PressesButtonOfBevel(fPainter, fObject, press);
    if (fDone) return Redraw();
    VI_Tracker_RadioCheck::Begin(press);
  }
};

// A frame around a picture, whose value tells whether it looks pressed.
class VI_Tracker_3DFrame final : public VI_Tracker {
 public:
  using VI_Tracker::VI_Tracker;

  void Begin(Point) override {
    fFiresOnHold = fObject.firesOnHold;
    if (!fFiresOnHold || !fObject.isContextPress) return;
    ShowPressed(true);
    fObject.hit = fDone = true;
  }
  void Enter(Point) override { ShowPressed(true); }
  void Track(Point where) override {
    if (!IsNearPress(where)) fFiresOnHold = false;
    if (fFiresOnHold && HasPressLasted()) fDone = true;
  }
  void Leave(Point) override {
    fFiresOnHold = false;
    ShowPressed(false);
  }
  void End(Point where) override {
    fObject.hit = IsInside(where);
    fObject.clickResult = fObject.hit ? kClickedInside : kNoClick;
    ShowPressed(false);
  }

 private:
  // The frame moves the picture in it: nothing that was captured may cover that.
  void ShowPressed(bool pressed) {
    if (pressed == (fObject.value != 0)) return;
    if (!pressed) fPainter.ShiftGridContent(fObject);
    fObject.value = pressed;
    fPainter.DrawObject(fObject, kActivityOfWindow);
  }

  bool fFiresOnHold = false;
};

class VI_Tracker_TabControl final : public VI_Tracker {
 public:
  using VI_Tracker::VI_Tracker;
  void Begin(Point press) override {
    fPainter.ClickTab(fObject, press);
    fObject.clickResult = kClickedInside;
    fDone = true;
  }
};

class VI_Tracker_ButtonGrid final : public VI_Tracker {
 public:
  using VI_Tracker::VI_Tracker;
  void Begin(Point) override {
    fObject.GetGridSize(fColumns, fRows);
    fCell = fOriginalCell = fObject.value;
  }
  void Enter(Point where) override { Track(where); }
  void Track(Point where) override {
    Press(fPainter.FindGridCell(fObject.bounds, fColumns, fRows, fOriginalCell, where));
  }
  void Leave(Point) override { Press(fOriginalCell); }
  void End(Point where) override {
    fObject.value = fCell;
    fObject.hit = fCell != fOriginalCell;
    fObject.clickResult = IsInside(where) ? kClickedInside : kNoClick;
  }

 private:
  void Press(int32_t cell) {
    if (cell == fCell) return;
    fPainter.DrawGridCell(fObject.bounds, fCell, fColumns, fRows, false);
    fPainter.DrawGridCell(fObject.bounds, cell, fColumns, fRows, true);
    fCell = cell;
  }

  int32_t fColumns = 0, fRows = 0, fCell = 0, fOriginalCell = 0;
};

std::unique_ptr<VI_Tracker> TrackerOfBevel(VI_Handler& painter, VIObj& object) {
  const VI_BevelInfoBlock info(object.title);
  if (!info.IsUsable()) return nullptr;
  if (!info.isComplete || info.kind == kPlainBevel)
    return std::make_unique<VI_Tracker_3DFrame>(painter, object);
  if (object.kind == kKindBevelButton) return std::make_unique<VI_Tracker_Bevel>(painter, object);
  return std::make_unique<VI_Tracker_StickyBevel>(painter, object);
}

}  // namespace

bool VI_Tracker::IsInside(Point where) const { return PtInRect(where, &fObject.bounds); }

void VI_Tracker::Redraw() { fPainter.DrawObject(fObject, kActivityOfWindow, true); }

void VI_Tracker::WatchHold(Point press) {
  fPress = press;
  fPressTicks = TickCount();
  fHoldEnabled = fObject.source && fObject.source->WantsLongClicks();
}

bool VI_Tracker::IsNearPress(Point where) const {
  constexpr int kTremble = 2;
  return std::abs(where.h - fPress.h) <= kTremble && std::abs(where.v - fPress.v) <= kTremble;
}

bool VI_Tracker::HasPressLasted() const { return TickCount() - fPressTicks > GetDblTime(); }

bool VI_Tracker::CheckHold(Point where) {
  if (!IsNearPress(where)) fHoldEnabled = false;
  if (fHoldEnabled && HasPressLasted()) fDone = fHeld = true;
  return fHeld;
}

std::unique_ptr<VI_Tracker> CreateTracker(VI_Handler& painter, VIObj& object) {
  switch (object.style) {
    case kStylePushButton:
    case kStyleThermometer:
    case kStylePopup:
    case kStyleComboBox: return std::make_unique<VI_Tracker_PushButton>(painter, object);
    case kStyleRadioButton:
    case kStyleCheckBox: return std::make_unique<VI_Tracker_RadioCheck>(painter, object);
    case kStyleBooleanField: return std::make_unique<VI_Tracker_BoolObj>(painter, object);
    case kStyleBevelButton: return TrackerOfBevel(painter, object);
    case kStyleButtonGrid: return std::make_unique<VI_Tracker_ButtonGrid>(painter, object);
    case kStyleTabControl: return std::make_unique<VI_Tracker_TabControl>(painter, object);
    default: return nullptr;
  }
}

}  // namespace zv
