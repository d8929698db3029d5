/*
 * Gives an entry window a strip of controls at its left edge, draws it and turns clicks into
 * standard actions. Creation picks one of two sets: two titled buttons for a query by form,
 * otherwise picture buttons and two record numbers over a background picture. Both sets are kept
 * in one list behind a common base class, which drawing, clicking and updating walk in the order
 * of adding. A click only returns an action; nothing here carries it out. An update reads the
 * entry's menus and table state into the controls and invalidates the strip if one of them looks
 * different.
 */
#include "forms/runtime/entry/navigator.h"

#include <algorithm>
#include <string>

#include "data/assets/icon_cache.h"
#include "data/records/table_state.h"
#include "forms/look/look_context.h"
#include "forms/look/look_drawing.h"
#include "forms/runtime/entry/entry_list.h"
#include "forms/runtime/entry/saisierec.h"
#include "lang/interp/scheduler/window_updates.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/fonts.h"
#include "platform/draw/quickdraw_text.h"
#include "platform/ui/ui_windows.h"
#include "resources/forms/user/palette.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/settings.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"
#include "toolbox/screen/port_help.h"

namespace zv {
namespace {

// Changes the current port's font and leaves it changed. The callers rely on a FontSaver, their
// own or the one in DrawNavigator, to put it back.
void UseNavigatorFont(int16_t face) {
  SetTextFont(gSettings.interfaceFont);
  TextSize(gSettings.interfaceFontSize);
  TextFace(face);
}

bool IsButton(const VFormObject& object) {
  constexpr DisplayType kButtons[] = {kButtonDisplay,          kInvisibleButtonDisplay,
                                      kHighlightButtonDisplay, kBevelButtonDisplay,
                                      kPictureButtonDisplay,   kDefaultButtonDisplay};
  const ActiveObjectRecord* active = AsActiveRecord(&object.GetRecord());
  return active && std::ranges::count(kButtons, active->displayType) > 0;
}

// A form that brings buttons or lists doesn't need the palette.
bool NeedsNavigator(saisierec& entry) {
  // Settled before the form's objects are searched: dialogs and list forms get no palette even if
  // they have no buttons.
  if (entry.purpose == EntryPurpose::kDialog || entry.IsListForm()) return false;
  return !entry.ForEachObject([](VFormObject& object) {
    return IsButton(object) || ListOfSubform(&object) || AsListBoxRecord(&object.GetRecord());
  });
}

}  // namespace

// The defaults describe a control that only shows something: HitTest refuses the point, so
// NavigatorClick never gets to Track, and UpdateState reports no change. Controls that react
// override them.
class ANavigatorControl {
 public:
  ANavigatorControl(int16_t left, int16_t top, StandardAction action)
      : fLeft(left), fTop(top), fAction(action) {}
  virtual ~ANavigatorControl() = default;

  StandardAction Action() const { return fAction; }
  virtual void Draw() = 0;
  virtual bool HitTest(Point) const { return false; }
  virtual bool Track(Point) { return false; }             // true: released inside
  virtual bool UpdateState(saisierec&) { return false; }  // true: it looks different now
  virtual Rect Bounds() const { return {}; }

 protected:
  const int16_t fLeft, fTop;
  const StandardAction fAction;
  // Starts as true, so the first update reports a change only for a control whose action is
  // disabled.
  bool fIsEnabled = true;
};

namespace {

// Of a query by form.
class ANvButton final : public ANavigatorControl {
 public:
  static constexpr int16_t kHeight = 20;

  ANvButton(int16_t left, int16_t top, int16_t width, StandardAction action, PView title)
      : ANavigatorControl(left, top, action), fWidth(width), fTitle(title) {}

  void Draw() override {
    // Built anew for each drawing and each press, so nothing has to be kept in step between them.
    VIObj button;
    Describe(button);
    button.Draw();
  }
  bool HitTest(Point point) const override {
    const Rect bounds = Bounds();
    return PtInRect(point, &bounds);
  }
  bool Track(Point press) override {
    VIObj button;
    Describe(button);
    return button.Track(press) && button.hit;
  }
  Rect Bounds() const override {
    // A Rect takes top, left, bottom, right: with left 10, top 40 and width 100 this is {40, 10,
    // 60, 110}.
    return {fTop, fLeft, static_cast<int16_t>(fTop + kHeight),
            static_cast<int16_t>(fLeft + fWidth)};
  }

 private:
  void Describe(VIObj& button) const {
    button.SetKind(kKindPushButton);
    button.SetBounds(Bounds());
    button.SetTitle(fTitle);
    button.enabled = true;
    button.isDefaultButton = fAction == kAcceptAction;
  }

  const int16_t fWidth;
  // A copy of its own, since the strings in AddTextButtons end with that method.
  const PStr<63> fTitle;
};

// Three icons lie behind each other: as it is, pressed and disabled.
class ANvPictureButton final : public ANavigatorControl {
 public:
  // The icon's number stands for three in a row: 689 is the normal one, 690 the pressed and 691
  // the disabled one. An icon added to the table needs its two followers.
  ANvPictureButton(int16_t left, int16_t top, StandardAction action, int16_t icon)
      : ANavigatorControl(left, top, action),
        fNormal(icon),
        fPressed(static_cast<int16_t>(icon + 1)),
        fDisabled(static_cast<int16_t>(icon + 2)) {}

  void Draw() override { (fIsEnabled ? fNormal : fDisabled).Draw(Bounds(), false, false); }
  bool HitTest(Point point) const override {
    // Asks the icon itself rather than the rectangle. A picture without an action takes no clicks,
    // nor does a disabled button.
    return fAction != kNoAction && fIsEnabled && fNormal.HitTest(point, {fTop, fLeft});
  }
  bool Track(Point) override {
    WindowRef window = nullptr;
    CGrafPtr port;
    // The window to follow the mouse in is found through the current port, so the caller must have
    // set the port to the entry window.
    GetPort(&port);
    window = GetWindowFromPort(port);
    bool isInside = true;
    fPressed.Draw(Bounds(), false, false);
    for (Point mouse; TrackMouseInWindow(window, mouse);) {
      if (std::exchange(isInside, fNormal.HitTest(mouse, {fTop, fLeft})) != isInside)
        (isInside ? fPressed : fNormal).Draw(Bounds(), false, false);
    }
    // The normal icon comes back wherever the mouse was released; the answer is the last place
    // seen inside or outside.
    fNormal.Draw(Bounds(), false, false);
    return isInside;
  }
  bool UpdateState(saisierec& entry) override {
    // Keeps the index within the run of actions looked up in the map. Others, such as the picture
    // without an action, stay enabled.
    if (fAction < kAcceptAction || fAction > kPreviousPageAction) return false;
    const bool isEnabled = entry.menus.BuildEnableMap()[fAction] != kSlotDisabled;
    return std::exchange(fIsEnabled, isEnabled) != isEnabled;
  }
  Rect Bounds() const override {
    int16_t width, height;
    fNormal.GetSize(width, height);
    return {fTop, fLeft, static_cast<int16_t>(fTop + height), static_cast<int16_t>(fLeft + width)};
  }

 private:
  const AIcon fNormal, fPressed, fDisabled;
};

class ANvRecordNumber final : public ANavigatorControl {
 public:
  enum What { kPosition, kCount };
  ANvRecordNumber(int16_t top, What what) : ANavigatorControl(kLeft, top, kNoAction), fWhat(what) {}

  void Draw() override {
    if (fNumber < 0) return;
    UseNavigatorFont(kFacePlain);
    FontInfo font;
    GetFontInfo(&font);
    const PStr<15> text(std::to_string(fNumber));
    // The stored top is really the lower edge of the text: with 122 and a descent of 3, the
    // baseline lies at 119 and descenders end at 122.
    MoveTo(fLeft, static_cast<int16_t>(fTop - font.descent));
    DrawString(text);
  }
  bool UpdateState(saisierec& entry) override {
    const TableState* state = StateOfTable(entry.tableNumber);
    int32_t number = -1;
    if (state && !entry.isSubrecordEntry) {
      const bool isNew = entry.recordNumber == kNewRecord;
      // Positions count from 0 but show from 1, so position 0 reads "1". A new record has no
      // position yet and shows none, while the count stays visible.
      number = fWhat == kCount ? state->selectionCount : isNew ? -1 : state->position + 1;
    }
    return std::exchange(fNumber, number) != number;
  }

 private:
  static constexpr int16_t kLeft = 32;
  const What fWhat;
  int32_t fNumber = -1;  // below 0: none shows
};

}  // namespace

ANavigator::ANavigator(saisierec& entry) : fEntry(entry) {}
ANavigator::~ANavigator() = default;

std::unique_ptr<ANavigator> ANavigator::CreateNavigator(saisierec& entry) {
  if (!NeedsNavigator(entry)) return nullptr;
  // The constructor is private, which std::make_unique couldn't reach.
  std::unique_ptr<ANavigator> navigator(new ANavigator(entry));
  entry.IsQueryByForm() ? navigator->AddTextButtons() : navigator->AddPageControls();
  // Comes after the controls are added: it reads their first states, and the area it may
  // invalidate depends on the width set along with them.
  navigator->UpdateNavigator();
  return navigator;
}

void ANavigator::AddTextButtons() {
  constexpr int16_t kLeft = 10, kFirst = 10, kSecond = 40, kMargins = 20;
  const PStr<255> query = GetIndexedString(kStartSearchText),
                  cancel = GetIndexedString(kCancelSearchText);
  // StringWidth measures in the port's current font, so the bold face must be set before the
  // titles are measured, and the port's own font must return afterwards.
  const FontSaver font;
  UseNavigatorFont(kFaceBold);
  // Both buttons get the width of the longer title: titles of 80 and 60 give 100. The strip is
  // then 120 wide, which leaves 10 on either side of the buttons.
  const auto width =
      static_cast<int16_t>(std::max(StringWidth(query), StringWidth(cancel)) + kMargins);
  fControls.push_back(std::make_unique<ANvButton>(kLeft, kFirst, width, kAcceptAction, query));
  fControls.push_back(std::make_unique<ANvButton>(kLeft, kSecond, width, kCancelAction, cancel));
  fWidth = static_cast<int16_t>(width + kMargins);
}

void ANavigator::AddPageControls() {
  // Icon numbers are three apart because each button uses three. The entry with kNoAction is only
  // a picture: it is drawn but can't be clicked.
  constexpr struct {
    int16_t left, top;
    StandardAction action;
    int16_t icon;
  } kButtons[] = {
      {18, 12, kPreviousRecordAction, 689},
      {40, 12, kNextRecordAction, 686},
      {18, 36, kFirstRecordAction, 668},
      {40, 36, kLastRecordAction, 665},
      {32, 82, kNoAction, 692},
      {38, 151, kNextPageAction, 671},
      {11, 151, kPreviousPageAction, 674},
      {24, 200, kAcceptAction, 683},
      {24, 235, kCancelAction, 680},
      {24, 272, kDeleteRecordAction, 677},
  };
  constexpr int16_t kPositionTop = 122, kCountTop = 134, kPalettePicture = 651;
  for (const auto& button : kButtons)
    fControls.push_back(
        std::make_unique<ANvPictureButton>(button.left, button.top, button.action, button.icon));
  // Added after the buttons, so the numbers are also drawn after them and after the background.
  fControls.push_back(std::make_unique<ANvRecordNumber>(kPositionTop, ANvRecordNumber::kPosition));
  fControls.push_back(std::make_unique<ANvRecordNumber>(kCountTop, ANvRecordNumber::kCount));
  fWidth = 78;
  fBackground = kPalettePicture;
}

// The height is read from the window at each call and so follows its size; only the width was
// fixed at creation.
Rect ANavigator::Bounds() const {
  Rect port;
  GetWindowPortBounds(fEntry.GetEntryWindow(), &port);
  return {port.top, port.left, port.bottom, static_cast<int16_t>(port.left + fWidth)};
}

void ANavigator::DrawNavigator() {
  const StPortColors colours;
  const FontSaver font;
  const Rect bounds = Bounds();
  ClipSaver clip;
  // Keeps the picture and the controls from drawing into the form beside the strip.
  clip.ClipTo(bounds);
  DrawLookObject(bounds);
  if (const PicHandle picture = fBackground ? GetPicture(fBackground) : nullptr) {
    Rect frame;
    QDGetPictureBounds(picture, &frame);
    // Moves the picture's frame to the port's origin without scaling it: a frame from 10 to 88
    // becomes 0 to 78.
    OffsetRect(&frame, static_cast<int16_t>(-frame.left), static_cast<int16_t>(-frame.top));
    DrawPicture(picture, &frame);
  }
  ResetPenAndColors();
  // The dividing line lies on the last pixel inside the strip: at 77 for a width of 78 and a port
  // that starts at 0.
  MoveTo(static_cast<int16_t>(bounds.right - 1), bounds.top);
  LineTo(static_cast<int16_t>(bounds.right - 1), bounds.bottom);
  for (const auto& control : fControls) control->Draw();
}

// The first control that is hit decides. If the mouse is released outside it, the result is
// kNoAction, and the controls after it aren't asked.
StandardAction ANavigator::NavigatorClick(Point point) {
  for (const auto& control : fControls) {
    if (!control->HitTest(point)) continue;
    return control->Track(point) ? control->Action() : kNoAction;
  }
  return kNoAction;
}

void ANavigator::UpdateNavigator() {
  bool hasChanged = false;
  // With |= each control is updated; a short-circuiting || would leave those after the first
  // change with old states.
  for (const auto& control : fControls) hasChanged |= control->UpdateState(fEntry);
  if (hasChanged) InvalProcessWindowRect(fEntry.GetEntryWindow(), Bounds());
}

// Finds disabled buttons too, and leaves the bounds alone when there is no match.
bool ANavigator::FindButton(StandardAction action, Rect& bounds) const {
  const auto found = std::ranges::find(fControls, action, &ANavigatorControl::Action);
  if (found == fControls.end()) return false;
  bounds = (*found)->Bounds();
  return true;
}

}  // namespace zv
