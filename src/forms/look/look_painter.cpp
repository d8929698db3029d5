/*
 * Turns a described object into pixels and clicks for one look. DrawObject prepares the context,
 * sets font and colours, and lets DrawContent pick the method for the object's style; TrackObject
 * leads a tracker through a press with the same context. Colour numbers pass through
 * GetObjectColours and GetColour, where the derived look may answer first. The free functions work
 * on the current port: they set its colours by way of a temporary context, measure labels in its
 * font or draw the marks of a scale.
 */
#include "forms/look/look_painter.h"

#include <algorithm>
#include <cmath>

#include "forms/look/edges.h"
#include "forms/look/indicator.h"
#include "forms/look/look_manager.h"
#include "forms/look/tab_info.h"
#include "forms/look/tracker.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/quickdraw_text.h"
#include "platform/files/script_manager.h"
#include "platform/ui/ui_appearance.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/controls/look/look_roles.h"
#include "toolbox/controls/look/row_colours.h"
#include "toolbox/controls/text/shared_text.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/look_handler.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/string.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"
#include "toolbox/screen/port_help.h"

namespace zv {
namespace {

// Where the toolbox has no handler for the look, fields are white and other roles black.
RGBColor ColourOfRole(int32_t look, int32_t role) {
  VLookHandler* handler = GetLookHandler(look);
  return RGBFromLong(handler ? handler->GetColor(role) : role == kFieldRole ? 0xFFFFFF : 0);
}

void ApplyFont(const VIObj& object) {
  if (!object.hasFont) return;
  SetTextFont(object.font);
  TextSize(object.size);
  TextFace(object.face);
}

int32_t AlignmentOf(int16_t just) {
  if (just == kJustRight || (just == kJustOfSystem && GetSysDirection() == -1)) return kAlignEnd;
  return just == kJustCentre ? kAlignCenter : kAlignStart;
}

void CopySavedBackground(VIObj& object) {
  const GWorldPtr background = object.Background();
  if (!background) return;
  // CopyBits tints what it copies with the port's two colours, so the state is neutral for this
  // copy.
  const StNormalizeDrawingState normal;
  CGrafPtr port;
  GetPort(&port);
  // One rectangle is both source and destination: the captured world has the port's coordinates.
  const Rect& area = object.BackgroundRect();
  CopyBits(GetPortBitMapForCopyBits(background), GetPortBitMapForCopyBits(port), &area, &area,
           kSrcCopy, nullptr);
}

// A port that belongs to no window, such as an offscreen world, has nothing to invalidate.
void InvalidateInPort(const Rect& rect) {
  CGrafPtr port;
  GetPort(&port);
  if (const WindowRef window = GetWindowFromPort(port)) InvalWindowRect(window, &rect);
}

void DrawText(const VIObj& object, std::string_view text, const Rect& box, const TextInRect& how) {
  if (text.empty()) return;
  const StringConverter& converter = object.IntlMgr() ? *object.IntlMgr() : DefaultConverter();
  const UniView unicode(text, kMacCharSet, kUniCharSet, converter);
  ClipSaver clip;
  clip.ClipTo(box);
  DrawTextValueInRect(nullptr, VText(std::u16string_view(unicode)),
                      VRect({box.top, box.left}, {box.bottom, box.right}), how);
}

// Until the button comes up or the tracker has seen enough. Answers where that was.
Point FollowMouse(VI_Tracker& tracker, const Rect& bounds, Point press) {
  CGrafPtr port;
  GetPort(&port);
  const WindowRef window = GetWindowFromPort(port);
  bool wasInside = PtInRect(press, &bounds);
  if (wasInside) tracker.Enter(press);
  // If the button is up already, the press itself is the answer; a press inside has had its Enter
  // by then.
  if (!Button()) return press;
  Point last = press, where = press;
  while (!tracker.IsDone() && TrackMouseInWindow(window, where)) {
    const bool isInside = PtInRect(where, &bounds);
    const bool moved = where.h != last.h || where.v != last.v;
    if (isInside && !wasInside) tracker.Enter(where);
    if (!isInside && wasInside) tracker.Leave(where);
    // CheckHold comes before `moved`, because a press can become a long one while the mouse rests.
    // When it answers true, Track is skipped for that round.
    if (isInside && wasInside && !tracker.CheckHold(where) && moved) tracker.Track(where);
    wasInside = isInside;
    last = where;
  }
  return where;
}

}  // namespace

void VI_Handler::DrawObject(VIObj& object, LookActivity activity, bool restoreBackground,
                            bool forceOffscreen) {
  object.Prepare(nullptr, activity);
  ApplyFont(object);
  // A captured background sets the offscreen area, since all of it is put back. With nothing
  // captured, only forceOffscreen leads to an offscreen area, that of the painted bounds.
  if (restoreBackground && object.Background()) {
    object.Port().BeginOffscreen(object.BackgroundRect(), nullptr);
  } else if (forceOffscreen) {
    object.Port().BeginOffscreen(GetBounds(object), nullptr);
  }
  // This must come before the content, which is painted over it.
  if (restoreBackground) CopySavedBackground(object);
  SetColours(object);
  DrawContent(object);
  object.Port().EndOffscreen();
  object.Port().Restore(true);
}

void VI_Handler::DrawBackground(VIObj& object, LookActivity activity) {
  object.Prepare(nullptr, activity);
  SetColours(object);
  // False here, where DrawObject passes true: the colours just set have to stay for the caller's
  // own drawing.
  object.Port().Restore(false);
}

// True when the tracker has left a click result in the object. Without a tracker the answer is
// false and clickResult keeps its old value.
bool VI_Handler::TrackObject(VIObj& object, Point press) {
  const std::unique_ptr<VI_Tracker> tracker = CreateTracker(*this, object);
  if (!tracker) return false;
  object.clickResult = kNoClick;

  const FontSaver font;
  ApplyFont(object);
  // Must precede Begin: once the tracker has painted the pressed object, what lay under it can't
  // be captured any more.
  if (RedrawsWhileTracking(object)) object.CaptureBackground(GetBounds(object));
  tracker->WatchHold(press);
  tracker->Begin(press);
  // A tracker that is done after Begin has dealt with the press by itself and gets neither
  // FollowMouse nor End.
  if (!tracker->IsDone()) tracker->End(FollowMouse(*tracker, object.bounds, press));
  object.isLongClick = tracker->IsHeld();
  // Asks whether anything was captured, so it stays before DisposeOffscreen. A context filled by
  // hand may have no source to notify.
  if (object.Background() && object.source) object.source->InvalidateVisible();
  object.DisposeOffscreen();
  return object.clickResult != kNoClick;
}

void VI_Handler::GetColour(int32_t colour, RGBColor& out) const {
  constexpr int32_t kRoles[] = {30, 28, 34, 32, 60, 61, 62, 59, 65};  // of -7 to -15
  constexpr int32_t kHighlightWeights[] = {75, 130, 45};              // of -50 to -52
  constexpr int32_t kFirstRole = -7, kLastRole = -15, kFirstShade = -50, kLastShade = -52;
  // The order matters: paper overrides the look's background, then the look may answer any number,
  // and only what it declines reaches the shared ranges.
  if (colour == kLookBackColour && IsDrawingOnPaper()) {
    out = kWhiteRGB;
  } else if (GetLookColour(colour, out)) {
    return;
  } else if (colour <= kFirstShade && colour >= kLastShade) {
    constexpr int16_t kDialogBrush = 1, kDepth = 32;
    RGBColor highlight, brush;
    LMGetHiliteRGB(&highlight);
    GetThemeBrushAsColor(kDialogBrush, kDepth, true, &brush);
    // -51 is index 1 and mixes with weight 130; -50 and -52 take 75 and 45.
    out = BlendColours(highlight, brush, kHighlightWeights[kFirstShade - colour]);
  } else if (colour <= kFirstRole && colour >= kLastRole) {
    constexpr int32_t kThemeColoursLook = 5;
    // -9 is index 2, so role 34. The roles are those of look 5, whichever look this painter has.
    out = ColourOfRole(kThemeColoursLook, kRoles[kFirstRole - colour]);
  } else if (colour >= 0 || colour < kFirstRole) {
    // Takes 0 and up, and also what lies below -15 outside the shades: -16 gives 0xFFFFF0. Numbers
    // from -1 to -6 that the look declined match no branch, so `out` needs a colour on entry.
    out = LongToRGB(colour & 0xFFFFFF);
  }
}

void VI_Handler::GetObjectColours(const VIObj& object, RGBColor& fore, RGBColor& back) const {
  if (object.foreColour == kLookForeColour) {
    const bool isButton = object.style == kStylePushButton || object.style == kStyleHighlight;
    fore = ColourOfRole(fLook, isButton ? kButtonTextRole : kTextRole);
  } else {
    GetColour(object.foreColour, fore);
  }
  if (object.backColour == kLookBackColour) {
    // With a border these kinds get the field role, others the face role. A combo box gets it in
    // its own style too, but only if its kind agrees.
    constexpr LookKind kFields[] = {kKindNone,  kKindField,      kKindText,
                                    kKindArray, kKindScrollArea, kKindComboBox};
    const bool isField =
        (object.style == kStyleBorder && std::ranges::count(kFields, object.kind)) ||
        (object.style == kStyleComboBox && object.kind == kKindComboBox);
    back = ColourOfRole(fLook, isField ? kFieldRole : kFaceRole);
  } else {
    GetColour(object.backColour, back);
  }
}

void VI_Handler::SetColours(VIObj& object) {
  // The port's present colours are the starting values, because GetColour leaves its output alone
  // for a number that nothing answers.
  const PortColors before = SavePortColors();
  RGBColor fore = before.foreground, back = before.background;
  GetObjectColours(object, fore, back);
  RGBForeColor(&fore);
  RGBBackColor(&back);
}

void VI_Handler::DrawContent(VIObj& object) {
  using Draw = void (VI_Handler::*)(VIObj&);
  // Indexed by the number of the LookStyle, so a style that is added or moved there needs the same
  // change here.
  static constexpr Draw kByStyle[] = {
      &VI_Handler::DrawHighlight,   &VI_Handler::DrawLine,           &VI_Handler::Draw3DFrame,
      &VI_Handler::DrawGroupBox,    &VI_Handler::DrawPushButton,     &VI_Handler::DrawRadioCheck,
      &VI_Handler::DrawRadioCheck,  &VI_Handler::DrawBooleanField,   &VI_Handler::DrawBorder,
      &VI_Handler::DrawOvalFrame,   &VI_Handler::DrawRoundRectFrame, &VI_Handler::DrawThermometer,
      &VI_Handler::DrawRuler,       &VI_Handler::DrawDial,           &VI_Handler::DrawPopup,
      &VI_Handler::DrawBevelButton, &VI_Handler::DrawButtonGrid,     &VI_Handler::DrawSplitter,
      &VI_Handler::DrawTabControl,  &VI_Handler::DrawComboBox,       &VI_Handler::DrawScrollBar,
  };
  // A negative style turns into a huge index, so one comparison rejects numbers at both ends, and
  // nothing is drawn.
  const auto style = static_cast<size_t>(object.style);
  if (style < std::size(kByStyle)) (this->*kByStyle[style])(object);
}

// One check box, or a radio button for each of the two labels side by side.
void VI_Handler::DrawBooleanField(VIObj& object) {
  // The object is rewritten below to draw its buttons; this copy of its base part puts it back, so
  // that later calls find a Boolean field again.
  const VIStruct whole = object;
  PStr<63> labels[2];
  if (!object.GetBooleanLabels(labels[0], labels[1])) {
    object.style = kStyleCheckBox;
    DrawRadioCheck(object);
  } else {
    object.style = kStyleRadioButton;
    for (const bool isSecond : {false, true}) {
      object.bounds = GetBooleanButtonRect(whole.bounds, labels[0], isSecond);
      object.SetTitle(labels[isSecond]);
      // Only the button that is on shows the focus. Value 1 draws the first as on and then becomes
      // 0 for the second; value 0 becomes 1, so the second is on.
      object.focused = whole.focused && (object.value & 1);
      DrawRadioCheck(object);
      object.value = object.value == 0;
    }
  }
  static_cast<VIStruct&>(object) = whole;
}

void VI_Handler::DrawTextInRect(const VIObj& object, std::string_view text, const Rect& box,
                                int16_t just, bool wrap) {
  DrawText(object, text, box, {.horizontal = AlignmentOf(just), .singleLine = !wrap});
}

// Measures in the port's font, which must therefore be set before.
void VI_Handler::DrawTitleInRect(const VIObj& object, const Rect& box, int16_t just) {
  FontInfo font;
  GetFontInfo(&font);
  const int lineHeight = font.ascent + font.descent + font.leading;
  const bool isLong = StringWidth(object.title) > box.right - box.left ||
                      object.title.View().find('\r') != std::string_view::npos;
  // Wrapping needs two full lines: at a line height of 15, a long title wraps in a box 30 high and
  // is cut short in one 29 high.
  const bool wraps = isLong && box.bottom - box.top >= 2 * lineHeight;
  DrawText(object, object.title.View(), box,
           {.horizontal = AlignmentOf(just),
            .vertical = kAlignCenter,
            .truncates = !wraps,
            .singleLine = !wraps});
}

// chosenTab stays -1 for arrows, disabled tabs, the current tab and clicks beside them; only a
// change of tab sets it.
void VI_Handler::ClickTab(VIObj& object, Point where) {
  VI_TabInfoBlock* tabs = object.Tabs();
  object.chosenTab = -1;
  if (!tabs || tabs->Count() == 0) return;
  // The hit tests below use the rectangles and the visible range of this layout, so it has to be
  // fresh.
  LayoutTabs(object);
  const auto redrawRow = [&] { InvalidateInPort(InsetBy(tabs->rowRect, -1)); };
  // Arrows are tested before tabs, and a click on one ends here even if the row can't move.
  if (tabs->scrolled && PtInRect(where, &tabs->backArrowRect)) {
    if (tabs->ScrollBack()) redrawRow();
    return;
  }
  if (tabs->scrolled && PtInRect(where, &tabs->forwardArrowRect)) {
    // The last tab may still be hidden in part.
    const Rect &arrow = tabs->backArrowRect, &last = tabs->items.back().rect;
    const bool isRow = tabs->side == kTabAbove || tabs->side == kTabBelow;
    // Tabs have room up to the back arrow: if that starts at 200 and the last tab ends at 210, 10
    // pixels are hidden.
    const bool isCut = isRow ? last.right > arrow.left : last.bottom > arrow.top;
    if (tabs->ScrollForward()) {
      redrawRow();
    } else if (isCut && tabs->firstVisible < tabs->Count() - 1) {
      // The test above stops this at the last tab, so firstVisible still names an existing one.
      ++tabs->firstVisible;
      redrawRow();
    }
    return;
  }
  for (int32_t i = tabs->firstVisible; i <= tabs->lastVisible; ++i) {
    const TabItem& tab = tabs->items[i];
    if (!PtInRect(where, &tab.rect)) continue;
    if (!tab.enabled || i == tabs->current) return;
    tabs->current = object.chosenTab = i;
    redrawRow();
    return;
  }
}

void VI_Handler::DrawScrollBarInRect(const Rect& box) {
  VIObj bar;
  bar.style = kStyleScrollBar;
  bar.bounds = box;
  bar.enterable = true;
  bar.scale = IndicatorScale{.maximum = 100};
  DrawObject(bar, kActivityOfWindow);
}

Rect GetBooleanButtonRect(const Rect& field, const PStr<63>& firstLabel, bool isSecond) {
  constexpr int kButtonRoom = 40;  // for the mark, and between the buttons
  // Where the two buttons meet. In a field from 10 to 210 with a label 30 wide, the first button
  // is 70 wide and ends at 80, where the second begins. Mirrored, the first stands at the right,
  // from 140 to 210, and the second takes 10 to 140.
  const int first = StringWidth(firstLabel) + kButtonRoom;
  const bool isMirrored = GetSysDirection() == -1;
  Rect button = field;
  (isSecond != isMirrored ? button.left : button.right) =
      static_cast<int16_t>(isMirrored ? field.right - first : field.left + first);
  return button;
}

void SetObjectColours(int32_t fore, int32_t back, VI_Handler* painter, bool forceActive) {
  // Two plain RGB numbers need no look and go straight to the port, the background first in the
  // pair.
  if (fore >= 0 && back >= 0) return SetPortColors({LongToRGB(back), LongToRGB(fore)});
  VIObj object;
  // With this style GetObjectColours takes the button text role for the look's foreground and the
  // face role for its background.
  object.style = kStyleHighlight;
  object.foreColour = fore;
  object.backColour = back;
  object.forceActive = forceActive;
  object.DrawBackground(kActivityOfWindow, painter);
}

void SetObjectColoursForKind(int32_t fore, int32_t back, LookKind kind, int32_t value,
                             bool forceActive) {
  if (fore >= 0 && back >= 0) return SetObjectColours(fore, back);
  const LookStyle style = kind == kKindChoiceMenu ? kStylePopup : StyleOfKind(kind);
  VIObj object;
  object.kind = kind;
  // Relies on the order of LookStyle: styles up to kStyleCheckBox stay, and so do pop-ups and
  // splitters. The rest count as borders, under which fields can get the field role.
  object.style = style <= kStyleCheckBox || style == kStylePopup || style == kStyleSplitter
                     ? style
                     : kStyleBorder;
  object.value = value;
  object.foreColour = fore;
  object.backColour = back;
  object.forceActive = forceActive;
  object.DrawBackground();
}

namespace {

PStr<255> LabelOfStep(const IndicatorScale& scale, int32_t step) {
  PStr<255> label;
  // With minimum 10 and step 5, step 3 reads 25.
  FormatReal(scale.minimum + step * scale.step, label);
  if (!scale.format.IsEmpty()) FormatWithPattern(label, scale.format);
  return label;
}

// Every so many steps have a label, so that none touches the next one.
int32_t StepsBetweenLabels(const VI_ThermoRulerInfo& info, const FontInfo& font) {
  constexpr int kGap = 4;
  constexpr int32_t kRound[] = {1, 2, 5};
  // Labels above each other need their height; side by side, the widest of them decides, so each
  // is measured.
  int room = font.ascent + font.descent;
  if (!info.vertical) {
    room = 0;
    for (int32_t i = 0; i <= info.stepCount; ++i)
      room = std::max<int>(room, StringWidth(LabelOfStep(info.scale, i)));
    room += kGap;
  }
  // Tries 1, 2, 5, 10, 20, 50 and so on. With 3 pixels a step and 28 needed, 5 gives 15 and 10
  // gives 30, so every tenth step has a label.
  for (int32_t power = 1; power <= info.stepCount; power *= 10) {
    for (const int32_t round : kRound)
      if (round * power * info.pixelsPerStep >= room) return round * power;
  }
  // No distance was enough, so only the first and the last step are labelled.
  return info.stepCount;
}

}  // namespace

void DrawGraduation(const VI_ThermoRulerInfo& info, bool centred) {
  constexpr int kTick = 4, kGap = 5, kVerticalGap = 3;
  if (!info.HasScale() || !info.graduationOK) return;
  const FontSaver font;
  FontInfo metrics;
  GetFontInfo(&metrics);
  PenNormal();
  // Paints the letters alone and leaves what is behind them.
  TextMode(kSrcOr);
  const Rect& track = info.track;
  const int right = track.right - 1, bottom = track.bottom - 1;
  const int32_t labelled = info.labels ? StepsBetweenLabels(info, metrics) : 1;
  for (int32_t i = 0; i <= info.stepCount; ++i) {
    // Worked out from the step number, not added up, so rounding can't accumulate: at 2.4 pixels a
    // step, step 5 is at 12, where five rounded steps would reach 10.
    const int way = static_cast<int>(std::lround(i * info.pixelsPerStep));
    const bool hasLabel = info.labels && i % labelled == 0;
    const PStr<255> label = hasLabel ? LabelOfStep(info.scale, i) : PStr<255>();
    const int width = StringWidth(label);
    if (info.vertical) {
      // Values grow upwards, so the way is subtracted from the lowest pixel row.
      const int y = bottom - way - (centred ? info.thumbHeight / 2 : 0);
      const int x = info.leading ? track.left : right;
      if (info.ticks) StrokeLines({{x, y}, {info.leading ? x - kTick : x + kTick, y}});
      // MoveTo sets the baseline. With ascent 9 and descent 3 it lies 3 below the mark, so the
      // text reaches 6 pixels up and 6 down from it.
      MoveTo(info.leading ? x - kGap - width : x + kGap,
             y + (metrics.ascent + metrics.descent) / 2 - metrics.descent);
    } else {
      const int x = track.left + way + (centred ? info.thumbWidth / 2 : 0);
      const int y = info.leading ? track.top : bottom;
      if (info.ticks) StrokeLines({{x, y}, {x, info.leading ? y - kTick : y + kTick}});
      MoveTo(x - width / 2, info.leading ? y - metrics.descent - kVerticalGap
                                         : y + metrics.leading + metrics.ascent + kVerticalGap);
    }
    if (hasLabel) DrawString(label);
  }
}

}  // namespace zv
