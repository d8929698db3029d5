/*
 * Holds styled text, its selection and its scroll position for one rectangle of a window, and
 * draws them. Edits go through Replace, Undo or Redo into Apply, which changes the content and
 * moves the caret; ShowEdit then calls Refresh to drop the cached layout, place the scroll bars,
 * clamp the scroll and redraw. The layout is rebuilt when Layout is next asked for, so a change to
 * content or settings needs a Refresh before anything is measured. Selection changes end in
 * SelectionChanged, which also ends the typing series. Objects with the focus stand in gFocused
 * and blink by a timer.
 */
#include "platform/ui/text_object_view.h"

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/ui/ui_caret.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_host.h"
#include "platform/ui/ui_windows.h"

namespace zv {
namespace {

constexpr int32_t kScrollStep = 16;  // pixels, while the mouse is held outside

// In the order in which they got the focus, the latest last. The pointers aren't owned; the
// destructor takes its object out through Focus(false).
std::vector<TextObject*> gFocused;

ContentStyle DefaultStyle() {
  Str255 name;
  GetFontName(kSystemFont, name);
  return {TextStyle{}, std::string(TextOf(name)), GetApplicationTextEncoding()};
}

TextAlign AlignOfJustification(int32_t justification) {
  switch (justification) {
    case kTXNJustifyLeft: return TextAlign::kLeft;
    case kTXNJustifyRight: return TextAlign::kRight;
    case kTXNJustifyCenter: return TextAlign::kCenter;
    default: return TextAlign::kDefault;
  }
}

// How far to scroll until `first` to `last` lies between the edges; the start counts more.
int32_t WayInto(int32_t first, int32_t last, int32_t low, int32_t high) {
  // With edges 0 and 100, a line from 95 to 111 gives 11, and one from -30 to -14 gives -30. One
  // from 90 to 210 is too tall: 110 would push its start to -20, so the answer is 90, which puts
  // the start on the edge.
  const int32_t way = std::max(0, last - high);
  return first - way < low ? first - low : way;
}

}  // namespace

TextObject::TextObject(WindowRef window, const Rect& frame, uint32_t options)
    : fWindow(window), fOptions(options), fContent({}, DefaultStyle()) {
  settings.view = frame;
  settings.destination = {frame.top, frame.left, frame.bottom, frame.right};
  settings.noWrap = IsSingleLine();
  // Without a window there are no scroll bars and nothing is drawn, but the text can still be
  // edited and laid out.
  if (!window) return;
  if (options & kTXNVerticalScrollBar) fVerticalBar.emplace(window, FollowScrollBar, this);
  if (options & kTXNHorizontalScrollBar) fHorizontalBar.emplace(window, FollowScrollBar, this);
  // Only now do the bars exist that TextArea subtracts, so the text wraps before the vertical bar
  // and not beneath it.
  settings.destination.right = TextArea().right;
  Refresh();
}

TextObject::~TextObject() {
  // Focus(false) ends in Draw, which does nothing while this is false. The call is still needed:
  // it stops the timer, whose function holds `this`.
  fVisible = false;  // what it drew stays
  Focus(false);
}

void TextObject::GetCharacters(int32_t start, int32_t end, char16_t* out) const {
  std::copy(fContent.characters.begin() + start, fContent.characters.begin() + end, out);
}

TextStyle TextObject::StyleAt(int32_t offset, int32_t& runEnd) const {
  return fContent.styles.At(offset, &runEnd).text;
}

// Without a chosen style this takes the one at the end of the text, wherever the caret is;
// StyleOfInsertion goes by the selection.
TextStyle TextObject::TypingStyle() const {
  return fTyping ? fTyping->text : fContent.styles.At(Length()).text;
}

const TextLayout& TextObject::Layout() const {
  if (!fLaidOut) {
    const int32_t width = settings.destination.right - settings.destination.left;
    // A destination whose right lies before its left wraps at 0, while boxWidth gets the negative
    // width as it is.
    fLayout.Build(*this, {.wrapWidth = settings.noWrap ? LayoutParams::kNoWrap : std::max(width, 0),
                          .boxWidth = width,
                          .align = AlignOfJustification(settings.justification),
                          .rightToLeft = settings.rightToLeft,
                          .echo = settings.echo});
    fLaidOut = true;
  }
  return fLayout;
}

LayoutPoint TextObject::Origin() const {
  return {settings.destination.left - fScrollH, settings.destination.top - fScrollV};
}

void TextObject::Refresh(bool draw) {
  // Has to come first, because KeepScrollInside measures the text through Layout and would
  // otherwise clamp to the old extent.
  fLaidOut = false;
  if (!fWindow) return;
  PlaceScrollBars();
  KeepScrollInside();
  if (draw) Draw(WindowPort());
}

const ContentStyle& TextObject::StyleOfInsertion() const {
  if (fTyping) return *fTyping;
  // A range gives the style of its first character, a caret that of the character before it: at
  // offset 5 that is character 4, at offset 0 the first one.
  return fContent.styles.At(fCore.HasRange() ? fCore.Start() : std::max(0, fCore.Start() - 1));
}

// One step serves undo and redo by swapping its two texts. If "cat" at 4 became "horse", the first
// Exchange puts "cat" over 4 to 9 and swaps, so that the next puts "horse" over 4 to 7.
class TextObject::Edit final : public UndoStep {
 public:
  Edit(TextObject& text, TextChange change) : fText(text), fChange(std::move(change)) {}

  Outcome Exchange() override {
    fText.Apply(fChange.start, fChange.start + fChange.added.Length(), fChange.removed);
    // Apply left the caret after the text it put in, so this selects exactly that text.
    fText.fCore.Select(fChange.start, fText.fCore.End());
    std::swap(fChange.added, fChange.removed);
    return kDone;
  }
  size_t GetSize() const override { return fChange.added.GetSize() + fChange.removed.GetSize(); }
  // The cast relies on each step that is joined here being an Edit.
  bool Join(UndoStep& next) override { return fChange.Join(static_cast<Edit&>(next).fChange); }

 private:
  TextObject& fText;
  TextChange fChange;
};

// True for a blank typed right after a non-blank: the first space after "ab" counts, a second one
// doesn't, nor does one at the start of the text. Tabs and returns are blanks, too.
bool TextObject::EndsWord(int32_t start, std::u16string_view text) const {
  const auto isBlank = [](char16_t character) { return character <= u' '; };
  return start > 0 && !text.empty() && isBlank(text[0]) &&
         !isBlank(fContent.characters[static_cast<size_t>(start) - 1]);
}

void TextObject::Replace(int32_t start, int32_t end, std::u16string_view text, bool typed) {
  // A style chosen for typing holds only for text that takes the place of the selection; elsewhere
  // the neighbouring text is the model.
  const bool atSelection = start == fCore.Start() && end == fCore.End();
  const int32_t model = start < end ? start : std::max(0, start - 1);
  const StyledText added(text, atSelection ? StyleOfInsertion() : fContent.styles.At(model));
  // The old text has to be copied before Apply overwrites it, or there would be nothing to undo
  // to.
  const TextChange change{start, fContent.Copy(start, end), added};
  if (typed && EndsWord(start, text)) fChanges.EndSeries();  // each word is a step
  fChanges.Add({}, std::make_unique<Edit>(*this, change), typed ? kTyping : kNoSeries);
  Apply(start, end, added);
  ShowEdit();
}

void TextObject::ReplaceAll(std::u16string_view text) {
  // The steps hold offsets into the old text and would change the wrong places in the new one.
  fChanges.Clear();
  Apply(0, Length(), StyledText(text, fContent.styles.At(0)));
  Refresh();
}

void TextObject::Undo() {
  if (fChanges.Undo()) ShowEdit();
}

void TextObject::Redo() {
  if (!fChanges.Redo()) return;
  // Exchange leaves the text selected, which is how an undo ends. After a redo the caret stands
  // behind the text, as it did after the edit itself.
  fCore.Select(fCore.End(), fCore.End());
  ShowEdit();
}

void TextObject::Apply(int32_t start, int32_t end, const StyledText& with) {
  // Read before the content changes. In a monostyled object the text keeps its first style, unless
  // all of it is replaced: of 10 characters, replacing 0 to 4 keeps the old style, replacing 0 to
  // 10 takes that of the new text.
  const ContentStyle first = Length() > end - start ? fContent.styles.At(0) : with.styles.At(0);
  fContent.Replace(start, end, with);
  if (fOptions & kTXNMonostyled) fContent.styles = StyleRuns<ContentStyle>(first, Length());
  fTyping.reset();
  fCore.Select(start + with.Length(), start + with.Length());
  fCore.RestartBlink(fFocused);
}

void TextObject::ShowEdit() {
  Refresh();
  // Only after Refresh, since the place of the caret comes from the new layout. An object without
  // the focus isn't scrolled by edits.
  if (fFocused) ShowOffset(fCore.Caret());
}

void TextObject::Select(int32_t start, int32_t end) {
  const int32_t startBefore = fCore.Start(), endBefore = fCore.End();
  fCore.Select(start, end);
  SelectionChanged(startBefore, endBefore);
}

// Callers note both offsets before they touch fCore. If neither differs, the chosen typing style
// and the undo series live on.
void TextObject::SelectionChanged(int32_t startBefore, int32_t endBefore) {
  if (startBefore == fCore.Start() && endBefore == fCore.End()) return;
  fTyping.reset();
  fChanges.EndSeries();
  fCore.RestartBlink(fFocused);
  if (fFocused || settings.marksWhenInactive) Draw(WindowPort());
}

void TextObject::Move(CaretMove move, bool extend) {
  const int32_t startBefore = fCore.Start(), endBefore = fCore.End();
  fCore.Move(Layout(), move, extend);
  SelectionChanged(startBefore, endBefore);
  // Runs even when the caret couldn't move, so a key at the end of the text still brings a caret
  // that was scrolled away back into view.
  ShowOffset(fCore.Caret());
}

void TextObject::MoveByPage(bool down, bool extend) {
  const Rect area = TextArea();
  const TextLayout& layout = Layout();
  const LayoutPoint caret = layout.PointOfOffset(fCore.Caret());
  const TextLine& line = layout.Lines()[static_cast<size_t>(layout.LineOfOffset(fCore.Caret()))];
  // One line of the old page stays in view: an area 100 high with lines of 16 moves by 84. An area
  // lower than two lines still moves by a whole line.
  const int32_t page = std::max(area.bottom - area.top - line.Height(), line.Height());
  const int32_t way = down ? page : -page;
  // Points of the layout don't depend on the scroll, so the target stays right although ScrollBy
  // follows and may be cut short at the ends of the text.
  const int32_t target = layout.OffsetAtPoint({caret.h, caret.v + way});
  ScrollBy(0, way);
  const int32_t startBefore = fCore.Start(), endBefore = fCore.End();
  fCore.Select(extend ? fCore.Anchor() : target, target);
  SelectionChanged(startBefore, endBefore);
  ShowOffset(target);
}

void TextObject::FollowMouse(Point local, bool extend) {
  // The bars come before the test of `selectable`, so text that can't be selected can still be
  // scrolled.
  if (fVerticalBar && fVerticalBar->Track(local)) return;
  if (fHorizontalBar && fHorizontalBar->Track(local)) return;
  if (!settings.selectable) return;
  CGrafPtr before;
  GetPort(&before);
  SetPort(WindowPort());
  fCore.FollowMouse(*this, local, extend);
  SetPort(before);
}

// Each call scrolls one step in each direction in which the mouse is outside: with an area from 0
// to 100, a mouse at 130 gives 16, one at -5 gives -16, and one on an edge 0.
bool TextObject::ContinueAt(Point mouse) {
  const Rect area = TextArea();
  auto step = [](int mousePlace, int low, int high) {
    return mousePlace < low ? -kScrollStep : mousePlace > high ? kScrollStep : 0;
  };
  ScrollBy(step(mouse.h, area.left, area.right), step(mouse.v, area.top, area.bottom));
  return true;
}

void TextObject::SetVisible(bool visible) {
  if (fVisible == visible) return;
  fVisible = visible;
  if (fVerticalBar) fVerticalBar->Show(visible);
  if (fHorizontalBar) fHorizontalBar->Show(visible);
  const CGrafPtr port = WindowPort();
  if (visible) return Draw(port);
  // Draw does nothing for a hidden object, so the place is erased here, over the whole view with
  // the room of the bars.
  if (const EditPort drawing(port, settings.view, kSrcOr); drawing) Erase(settings.view);
}

CGrafPtr TextObject::WindowPort() const {
  return fWindow && IsValidWindowPtr(fWindow) ? GetWindowPort(fWindow) : nullptr;
}

// A port other than the window's gets the text alone, without scroll bars, selection or caret.
void TextObject::Draw(CGrafPtr port) {
  if (!port || !fVisible) return;
  if (port == WindowPort()) {
    const EditPort drawing(port, settings.view, kSrcOr);
    if (fVerticalBar) fVerticalBar->Draw();
    if (fHorizontalBar) fHorizontalBar->Draw();
  }
  const Rect area = TextArea();
  const EditPort drawing(port, area, kSrcOr);
  Erase(area);
  const bool live = port == WindowPort();
  const bool marks = live && settings.selectable && (fFocused || settings.marksWhenInactive);
  DrawEditedText(Layout(), Origin(), area, marks ? fCore.Start() : 0, marks ? fCore.End() : 0);
  // The area has just been erased, so one inversion shows the caret. It comes after the text,
  // which would otherwise cover it.
  if (live && ShowsCaret() && fCore.CaretIsOn()) InvertCaret();
  // What shows beside the caret has a place there, too, while something is selected.
  if (live && fFocused && fCore.Start() != fCore.End())
    UiNoteCaret(EditCore::CaretBox(Layout(), fCore.End(), Origin(), area));
}

void TextObject::Erase(const Rect& area) const {
  RGBColor before;
  GetBackColor(&before);
  if (settings.background) RGBBackColor(&*settings.background);
  EraseRect(&area);
  RGBBackColor(&before);
}

// A second call at the same place takes the caret away again, so between two calls the layout and
// the scroll may change only with a full Draw.
void TextObject::InvertCaret() const {
  const Rect box = EditCore::CaretBox(Layout(), fCore.Caret(), Origin(), TextArea());
  UiNoteCaret(box);
  InvertRect(&box);
}

TXNLongRect TextObject::Extent() const {
  const TextLayout& layout = Layout();
  const LayoutPoint origin = Origin();
  // The layout needs at least one line; these start values are no usable edges by themselves.
  int32_t left = INT32_MAX, right = INT32_MIN;
  for (const TextLine& line : layout.Lines()) {
    // Blanks at the end of a line that can't wrap are still to be reached.
    const int32_t width = settings.noWrap ? layout.WidthOf(line.start, line.end) : line.width;
    left = std::min(left, line.left);
    right = std::max(right, line.left + width);
  }
  return {origin.v, origin.h + left, origin.v + layout.Height(), origin.h + right};
}

Rect TextObject::TextArea() const {
  Rect area = settings.view;
  if (fVerticalBar) area.right -= TextScrollBar::Width();
  if (fHorizontalBar) area.bottom -= TextScrollBar::Width();
  return area;
}

// Each bar ends where the other begins, so with both of them the corner at the bottom right stays
// free. A single bar runs along the whole view.
void TextObject::PlaceScrollBars() {
  const Rect &view = settings.view, area = TextArea();
  if (fVerticalBar) fVerticalBar->PlaceIn({view.top, area.right, area.bottom, view.right});
  if (fHorizontalBar) fHorizontalBar->PlaceIn({area.bottom, view.left, view.bottom, area.right});
}

void TextObject::FollowScrollBar(ControlRef control, int16_t part) {
  auto& object = *reinterpret_cast<TextObject*>(GetControlReference(control));
  const bool vertical = object.fVerticalBar && object.fVerticalBar->Is(control);
  const Rect area = object.TextArea();
  const int32_t line = object.Layout().Lines()[0].Height();
  const int32_t shown = vertical ? area.bottom - area.top : area.right - area.left;
  // While the thumb is dragged the control already has its new value, so the way is the
  // difference: 120 against a scroll of 90 gives 30. The other parts leave the value to us;
  // ScrollBy sets it through KeepScrollInside.
  const int32_t way = part == kThumbPart ? GetControl32BitValue(control) -
                                               (vertical ? object.fScrollV : object.fScrollH)
                                         : ScrollStepOf(part, line, std::max(line, shown - line));
  object.ScrollBy(vertical ? 0 : way, vertical ? way : 0);
}

void TextObject::ScrollBy(int32_t dh, int32_t dv) {
  const int32_t hBefore = fScrollH, vBefore = fScrollV;
  fScrollH += dh;
  fScrollV += dv;
  KeepScrollInside();
  // Compared after clamping, so pressing on at the end of the text doesn't redraw.
  if (fScrollH != hBefore || fScrollV != vBefore) Draw(WindowPort());
}

void TextObject::KeepScrollInside() {
  const Rect area = TextArea();
  const TXNLongRect text = Extent();
  // Extent has the scroll taken off, and adding it back gives limits that don't depend on where
  // the text is now. Text 250 high in an area of 100, both starting at 0, scrolls from 0 to 150;
  // text 60 high stays at 0. The zeros also keep the lower limit from passing the upper one, which
  // std::clamp requires.
  const int32_t left = std::min(0, text.left + fScrollH - area.left);
  const int32_t right = std::max(0, text.right + fScrollH - area.right);
  const int32_t top = std::min(0, text.top + fScrollV - area.top);
  const int32_t bottom = std::max(0, text.bottom + fScrollV - area.bottom);
  fScrollH = std::clamp(fScrollH, left, right);
  fScrollV = std::clamp(fScrollV, top, bottom);
  if (fVerticalBar) fVerticalBar->Set(fScrollV, top, bottom, area.bottom - area.top);
  if (fHorizontalBar) fHorizontalBar->Set(fScrollH, left, right, area.right - area.left);
}

void TextObject::ShowOffset(int32_t offset) {
  const Rect area = TextArea();
  const LayoutPoint origin = Origin(), place = Layout().PointOfOffset(offset);
  const TextLine& line = Layout().Lines()[static_cast<size_t>(Layout().LineOfOffset(offset))];
  int32_t caret = origin.h + place.h - 1;
  // The caret is taken one pixel left of its offset. At the start of a line that would be just
  // outside the area and scroll the text by a pixel, so it counts as on the edge.
  if (caret == area.left - 1) caret = area.left;
  ScrollBy(WayInto(caret, caret + 1, area.left, area.right),
           WayInto(origin.v + line.top, origin.v + line.Bottom(), area.top, area.bottom));
}

void TextObject::Focus(bool on) {
  if (fFocused == on) return;
  fFocused = on;
  fChanges.EndSeries();
  fCore.RestartBlink(on);
  if (on) {
    gFocused.push_back(this);
    fBlinkTimer = HostStartTimer(static_cast<int32_t>(GetCaretTime()), [this] {
      Blink();
      // At least 1, so that a blink already due doesn't ask for a wait of 0.
      return static_cast<int32_t>(std::max(1u, fCore.TicksToBlink()));
    });
  } else {
    std::erase(gFocused, this);
    HostStopTimer(fBlinkTimer);
  }
  Draw(WindowPort());
}

void TextObject::Blink() {
  if (!fFocused || !fCore.BlinkIsDue() || !fVisible || !ShowsCaret()) return;
  if (const EditPort drawing(WindowPort(), TextArea(), kSrcOr); drawing) InvertCaret();
}

TextObject* TextObject::FocusedIn(WindowRef window) {
  // Searched from the back: if several objects of a window have the focus, the latest wins, and
  // the one before it is found again once that one loses it.
  const auto found = std::find_if(gFocused.rbegin(), gFocused.rend(), [window](TextObject* object) {
    return object->fWindow == window;
  });
  return found == gFocused.rend() ? nullptr : *found;
}

}  // namespace zv
