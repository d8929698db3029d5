/*
 * Runs an editable text on top of a platform TXN object, which holds the characters, styles and
 * steps of Undo, while the engine keeps the flags, focus, alignment and background. Options pass
 * through SetOption into both the flags and the object's controls. Whether the object shows itself
 * is worked out anew from flags, suspension and focus by ApplyVisibility, so a change of these has
 * to be followed by it. Typed keys, pastes and moved selections end as replaced ranges of
 * UniChars, and SetData and the style setters lift read-only for their own duration.
 */
#include "toolbox/controls/text/text_engine.h"

#include <algorithm>
#include <cstdlib>

#include "platform/base/memory.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"
#include "toolbox/system/intl/intl_manager.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

constexpr UniChar kBullet = 0x2022;

// Callers pass a negative end for the end of the text.
int32_t EndOf(int32_t end) { return end < 0 ? kTXNEnd : end; }

// What the object can be told when it is made. The first two are reversed: a missing flag is what
// sets the option.
uint32_t FrameOptionsOf(uint32_t flags) {
  uint32_t options = 0;
  if (!(flags & kTextMultiLine)) options |= kTXNSingleLine;
  if (!(flags & kTextStyled)) options |= kTXNMonostyled;
  if (flags & kTextVerticalScrollBar) options |= kTXNVerticalScrollBar;
  if (flags & kTextHorizontalScrollBar) options |= kTXNHorizontalScrollBar;
  return options;
}

// Keys reach the text through the forms and methods of its process. Any error but "not handled"
// keeps the platform from typing them itself.
OSStatus LeaveToApplication(EventHandlerCallRef, EventRef, void*) { return kUiParamErr; }

// Without an event, a key-down is made up from the character alone.
EventRecord RecordOf(const VKeySwitch& key) {
  if (const EventRecord* event = key.GetEvent()) return *event;
  return {kKeyDown, static_cast<uint8_t>(key.GetCharCode())};
}

// HandleKey gives these to the object even if they come with typed text, as they must delete and
// not be inserted.
bool IsDeletion(uint8_t character) {
  return character == kBackspaceCharacter || character == kForwardDeleteCharacter;
}

}  // namespace

// Lets the program change a text that is read-only.
class VTextEngine::Writable {
 public:
  // Changes the control but not the flag, so IsReadOnly still answers true in the destructor,
  // which then locks the text again.
  explicit Writable(VTextEngine& engine) : fEngine(engine) {
    if (engine.IsReadOnly()) engine.SetControl(kTXNReadOnly, false);
  }
  ~Writable() {
    if (fEngine.IsReadOnly()) fEngine.SetControl(kTXNReadOnly, true);
  }
  // The destructor of a copy would lock the text while the first one still needs it open.
  Writable(const Writable&) = delete;
  Writable& operator=(const Writable&) = delete;

 private:
  VTextEngine& fEngine;
};

VTextEngine::VTextEngine(const VRect& frame, WindowRef window, uint32_t flags)
    : fWindow(window), fFlags(flags) {
  Rect view;
  frame.ToQDRect(view);
  TXNNewObject(window, &view, FrameOptionsOf(flags), this, &fText, nullptr);
  // Hidden until the options are set; ApplyVisibility at the end decides whether it shows.
  SetControl(kTXNVisible, false);
  for (const TextEditFlag flag : {kTextRightToLeft, kTextPassword, kTextReadOnly,
                                  kTextSelectionWhenInactive, kTextWordWrap}) {
    SetOption(flag, flags & flag);
  }
  // Must come after the loop: setting kTextReadOnly there also sets kTextEnterable to its
  // opposite. This call reads the flags as they were passed and has the last word on both. In a
  // window, a text with neither flag ends up read-only; without a window it ends up enterable.
  SetOption(kTextEnterable, !window || flags & kTextEnterable);
  ApplyVisibility();
}

VTextEngine::~VTextEngine() {
  // Takes the key handler off the window and the focus off the object while the object still
  // exists.
  SetFocus(false);
  TXNDeleteObject(fText);
}

// Sets a control only if its value differs. If the present value can't be read, nothing is set.
void VTextEngine::SetControl(uint32_t control, int32_t value) {
  int32_t now = 0;
  if (TXNGetTXNObjectControls(fText, control, &now) == 0 && now != value) {
    TXNSetTXNObjectControls(fText, control, value);
  }
}

void VTextEngine::SetOption(TextEditFlag flag, bool on) {
  constexpr uint32_t kFixed =
      kTextMultiLine | kTextVerticalScrollBar | kTextHorizontalScrollBar | kTextStyled;
  // The object got these when it was made. Leaving the flag alone too keeps the flags true to the
  // object.
  if (flag & kFixed) return;
  SetFlag(flag, on);
  switch (flag) {
    case kTextRightToLeft: SetControl(kTXNRightToLeft, on); break;
    case kTextPassword: TXNEchoMode(fText, kBullet, on); break;
    case kTextReadOnly:
      // Read-only and enterable are kept as opposites. The other flag is set with SetFlag, because
      // SetOption would call back and forth without end. kTextEnterable also decides whether the
      // text can be selected; kTextReadOnly leaves that as it is.
      SetFlag(kTextEnterable, !on);
      SetControl(kTXNReadOnly, on);
      break;
    case kTextEnterable:
      SetFlag(kTextReadOnly, !on);
      SetControl(kTXNSelectable, on);
      SetControl(kTXNReadOnly, !on);
      break;
    case kTextSelectionWhenInactive: SetControl(kTXNSelectionWhenInactive, on); break;
    // The control means the reverse of the flag.
    case kTextWordWrap: SetControl(kTXNNoWrap, !on); break;
    case kTextTransparent:
    case kTextVisible:
    case kTextNoDrawing: ApplyVisibility(); break;
    default: break;
  }
}

// The flags stay untouched, so the end of the suspension brings back the visibility they ask for.
void VTextEngine::SetSuspended(bool suspended) {
  fSuspended = suspended;
  ApplyVisibility();
}

// If true, the object stays hidden and GetTextBox describes how the text looks. A transparent text
// without scroll bars shows its object only while it has the focus; a text without a window has
// nowhere to show it.
bool VTextEngine::DrawsAsBox() const {
  constexpr uint32_t kBars = kTextVerticalScrollBar | kTextHorizontalScrollBar;
  return !fWindow || (GetOption(kTextTransparent) && !(fFlags & kBars) && !fFocused);
}

// Hiding the object must not erase what lies there: whoever hides it draws the place anew.
void VTextEngine::ApplyVisibility() {
  const bool visible =
      GetOption(kTextVisible) && !GetOption(kTextNoDrawing) && !fSuspended && !DrawsAsBox();
  if (visible || !IsValidWindowPtr(fWindow)) return SetControl(kTXNVisible, visible);
  const StPort port(GetWindowPort(fWindow));
  ClipSaver clip;
  // Through an empty clip the object can't erase anything while it hides.
  clip.ClipTo(Rect{});
  SetControl(kTXNVisible, false);
}

// Each edge of the destination moves as far as the same edge of the view, so the text stays
// scrolled as it was. If the left of the view goes from 10 to 30, a destination at -40 goes to
// -20.
void VTextEngine::SetViewRect(const VRect& rect) {
  Rect before, view;
  TXNLongRect destination;
  rect.ToQDRect(view);
  TXNGetRectBounds(fText, &before, &destination, nullptr);
  if (view == before) return;
  destination.left += view.left - before.left;
  destination.right += view.right - before.right;
  destination.top += view.top - before.top;
  destination.bottom += view.bottom - before.bottom;
  TXNSetRectBounds(fText, &view, &destination, true);
}

// Takes a place relative to the corner of the view. The sum is made in 64 bits, so a far-off mouse
// can't overflow it before it is clamped. The result is -1 if the object finds no offset.
int32_t VTextEngine::OffsetAtPoint(int32_t h, int32_t v) const {
  Rect view;
  TXNGetViewRect(fText, &view);
  const Point point{ClampToPort(int64_t{view.top} + v), ClampToPort(int64_t{view.left} + h)};
  int32_t offset;
  return TXNPointToOffset(fText, point, &offset) == 0 ? offset : -1;
}

VPoint VTextEngine::PointAtOffset(int32_t offset) const {
  Rect view;
  Point point{};
  TXNGetViewRect(fText, &view);
  TXNOffsetToPoint(fText, offset, &point);
  return {point.h - view.left, point.v - view.top};
}

int32_t VTextEngine::GetLineCount() const {
  uint32_t count = 0;
  TXNGetLineCount(fText, &count);
  return static_cast<int32_t>(count);
}

VPoint VTextEngine::GetTextSize() const {
  TXNLongRect text;
  TXNGetRectBounds(fText, nullptr, nullptr, &text);
  return {text.right - text.left, text.bottom - text.top};
}

// An average over the lines: a text 60 high with 4 lines gives 15. Lines of different sizes are
// not told apart. The 1 avoids a division by zero.
int32_t VTextEngine::GetLineHeight() const {
  return GetTextSize().GetY() / std::max(GetLineCount(), 1);
}

void VTextEngine::ScrollLines(int32_t count) { TXNScroll(fText, count * GetLineHeight(), 0); }

// The place is relative to the corner of the view, so scrolling by it brings the chosen end of the
// selection towards that corner. A direction that isn't wanted scrolls by 0.
void VTextEngine::ScrollToSelection(bool useEnd, bool horizontally, bool vertically) {
  int32_t start, end;
  GetSelection(start, end);
  const VPoint place = PointAtOffset(useEnd ? end : start);
  TXNScroll(fText, vertically ? place.GetY() : 0, horizontally ? place.GetX() : 0);
}

std::u16string VTextEngine::GetData(int32_t start, int32_t end) const {
  Handle data = nullptr;
  if (TXNGetData(fText, start, EndOf(end), &data) != 0) return {};
  // The object hands over the handle; it has to live until the characters are copied into the
  // result.
  const OwnedHandle owned(data);
  return {HPtr<UniChar>(data), GetHandleSize(data) / sizeof(UniChar)};
}

// The object counts bytes, everything else here UniChars: 10 bytes are a length of 5.
int32_t VTextEngine::GetLength() const {
  return TXNDataSize(fText) / static_cast<int32_t>(sizeof(UniChar));
}

// For the whole text the end is the constant kTXNEnd, not a length. Whoever calculates with it
// must clamp it first, as SetFace does.
VTextEngine::Range VTextEngine::RangeOf(TextPart part) const {
  Range range{0, kTXNEnd};
  if (part == TextPart::kSelection) GetSelection(range.start, range.end);
  return range;
}

// A new text shows its start; one with as many lines stays scrolled as it was.
void VTextEngine::SetData(std::u16string_view text, TextPart part) {
  const Writable writable(*this);
  const Range range = RangeOf(part);
  // Has to be counted before the text is replaced, for the comparison below.
  const int32_t linesBefore = GetLineCount();
  TXNSetData(fText, text.data(), static_cast<int32_t>(text.size() * sizeof(UniChar)), range.start,
             range.end);
  if (part == TextPart::kSelection || !fWindow) return;
  TXNSetSelection(fText, 0, 0);
  // A single line goes back to its start each time. A text of several lines does so only if their
  // number changed: from 12 lines to 12 it isn't scrolled.
  if (!GetOption(kTextMultiLine) || GetLineCount() != linesBefore) TXNShowSelection(fText, false);
}

void VTextEngine::GetSelection(int32_t& start, int32_t& end) const {
  TXNGetSelection(fText, &start, &end);
}

void VTextEngine::SetSelection(int32_t start, int32_t end) {
  TXNSetSelection(fText, start, EndOf(end));
}

void VTextEngine::SelectAll() { TXNSelectAll(fText); }

// `continuous` gets a bit for each attribute that is the same throughout the range; the getters
// test it before they trust the value.
TXNTypeAttributes VTextEngine::GetAttributes(Range range, uint32_t& continuous) const {
  TXNTypeAttributes attributes;
  TXNGetContinuousTypeAttributes(fText, &continuous, &attributes, range.start, range.end);
  return attributes;
}

void VTextEngine::SetAttributes(uint32_t which, const TXNTypeAttributes& attributes, Range range) {
  const Writable writable(*this);
  TXNSetTypeAttributes(fText, which, attributes, range.start, range.end);
}

void VTextEngine::SetFontName(const VString& name, TextPart part) {
  TXNTypeAttributes attributes;
  name.ToPString(attributes.fontName);
  SetAttributes(kTXNFontName, attributes, RangeOf(part));
}

bool VTextEngine::GetFontName(VString& name, TextPart part) const {
  uint32_t continuous;
  const TXNTypeAttributes attributes = GetAttributes(RangeOf(part), continuous);
  if (!(continuous & kTXNFontName)) return false;
  name.FromPString(attributes.fontName);
  return true;
}

void VTextEngine::SetFontSize(int32_t size, TextPart part) {
  TXNTypeAttributes attributes;
  // The object takes sizes as 16.16 fixed point: 12 becomes 0xC0000. GetFontSize shifts back and
  // drops any fraction.
  attributes.size = size * 0x10000;
  SetAttributes(kTXNFontSize, attributes, RangeOf(part));
}

bool VTextEngine::GetFontSize(int32_t& size, TextPart part) const {
  uint32_t continuous;
  const TXNTypeAttributes attributes = GetAttributes(RangeOf(part), continuous);
  // Mixed sizes: `size` keeps what the caller had in it.
  if (!(continuous & kTXNFontSize)) return false;
  size = attributes.size >> 16;
  return true;
}

// The other faces stay as they are, run by run.
void VTextEngine::SetFace(FontFace face, bool on, TextPart part) {
  Range range = RangeOf(part);
  // The halving below needs a real end instead of kTXNEnd.
  range.end = std::min(range.end, GetLength());
  uint32_t continuous;
  // Runs at least once, so that an empty selection gets the face too.
  do {
    Range run{range.start, range.end};
    TXNTypeAttributes attributes = GetAttributes(run, continuous);
    // Halves the run until it has one face, changes it, and goes on behind it. With bold on 0 to 3
    // of 8 characters, the tries are 0-8, 0-4 and 0-2, which is uniform; then 2-8, 2-5 and 2-3;
    // then 3-8 in one go.
    while (!(continuous & kTXNFace)) {
      run.end = run.start + (run.end - run.start) / 2;
      attributes = GetAttributes(run, continuous);
    }
    attributes.face = static_cast<uint8_t>(on ? attributes.face | face : attributes.face & ~face);
    SetAttributes(kTXNFace, attributes, run);
    range.start = run.end;
  } while (range.start < range.end);
}

bool VTextEngine::GetFace(FontFace face, bool& on, TextPart part) const {
  uint32_t continuous;
  const TXNTypeAttributes attributes = GetAttributes(RangeOf(part), continuous);
  // Only the face asked for must be uniform: a text that is partly italic still has an answer for
  // bold.
  if (attributes.mixedFace & face) return false;
  on = (attributes.face & face) != 0;
  return true;
}

void VTextEngine::SetColor(int32_t color, TextPart part) {
  TXNTypeAttributes attributes;
  attributes.color = RGBFromLong(color);
  SetAttributes(kTXNColor, attributes, RangeOf(part));
}

int32_t VTextEngine::GetColor() const {
  uint32_t continuous;
  // The colour at the start of the text, even if others follow.
  return LongFromRGB(GetAttributes({0, 0}, continuous).color);
}

void VTextEngine::SetBackgroundColor(int32_t color) {
  // Kept as well for GetTextBox, which gives it as the paper.
  fBackground = color;
  TXNSetBackground(fText, RGBFromLong(color));
}

void VTextEngine::SetAlignment(TextAlignment alignment) {
  fAlignment = alignment;
  ApplyAlignment();
}

// A centred line is edited from the left.
void VTextEngine::ApplyAlignment() {
  constexpr int32_t kJustifications[] = {kTXNJustifyDefault, kTXNJustifyLeft, kTXNJustifyRight,
                                         kTXNJustifyCenter};
  const bool isCentredLine = fAlignment == TextAlignment::kCenter && !GetOption(kTextMultiLine);
  // Only what the object is told changes; fAlignment stays centred, so the line is centred again
  // when the focus goes.
  const auto alignment = isCentredLine && fFocused ? TextAlignment::kDefault : fAlignment;
  // The table is indexed by TextAlignment and must keep its order. The mask holds the index within
  // its four entries.
  SetControl(kTXNJustification, kJustifications[static_cast<int32_t>(alignment) & 3]);
}

// The style at the start of the text stands for all of it. The paper stays unset for a transparent
// text, and a single line doesn't wrap even if the option is on.
StyledTextBox VTextEngine::GetTextBox() const {
  uint32_t continuous;
  const TXNTypeAttributes attributes = GetAttributes({0, 0}, continuous);
  StyledTextBox box;
  GetFNum(attributes.fontName, &box.style.font);
  box.style.size = static_cast<int16_t>(attributes.size >> 16);
  box.style.face = attributes.face;
  box.style.color = attributes.color;
  box.alignment = fAlignment;
  box.wraps = GetOption(kTextWordWrap) && GetOption(kTextMultiLine);
  box.hidesText = GetOption(kTextPassword);
  if (!GetOption(kTextTransparent)) box.paper = RGBFromLong(fBackground);
  return box;
}

void VTextEngine::DrawInWindow() { TXNDraw(fText, nullptr); }

void VTextEngine::SetFocus(bool on) {
  if (on == fFocused || !fWindow) return;
  constexpr EventTypeSpec kTypedText[] = {{kTextEvents, kTextEventUnicodeForKey}};
  if (on) {
    InstallEventHandler(GetWindowEventTarget(fWindow), LeaveToApplication, kTypedText, nullptr,
                        &fKeyHandler);
  } else {
    RemoveEventHandler(std::exchange(fKeyHandler, nullptr));
  }
  // Set before the calls below, since both alignment and visibility depend on it.
  fFocused = on;
  ApplyAlignment();
  // A transparent text changes between box and object here. The object is shown before it gets the
  // focus, and hidden only after it has given it up.
  if (on) ApplyVisibility();
  TXNFocus(fText, on);
  if (!on) ApplyVisibility();
}

void VTextEngine::Click(const EventRecord& event) { TXNClick(fText, &event); }
void VTextEngine::AdjustCursor() { TXNAdjustCursor(fText, nullptr); }
void VTextEngine::Idle() { TXNIdle(fText); }

// True if the key was used by the text. Typed text is inserted as it comes; deletions and keys
// without text, such as arrows, go to the object.
bool VTextEngine::HandleKey(const VKeySwitch& key) {
  const std::u16string& typed = key.GetTypedText();
  const EventRecord event = RecordOf(key);
  const auto character = static_cast<uint8_t>(event.message);
  if (typed.empty() || IsDeletion(character)) {
    const int32_t length = GetLength();
    TXNKeyDown(fText, &event);
    const bool types = character == kReturnCharacter || character == kTabCharacter;
    // The object doesn't say whether it used the key, so the length has to tell. Return or Tab
    // typed over one selected character leaves the length the same, so in a writable text of
    // several lines they count in any case. A Backspace at the very start changes nothing and
    // gives false.
    return GetLength() != length || (types && GetOption(kTextMultiLine) && !IsReadOnly());
  }
  if (IsReadOnly() || key.HasCommandKey()) return false;
  ReplaceSelection(typed);
  return true;
}

// Does not lift read-only as SetData does, so HandleKey tests for it first.
void VTextEngine::ReplaceSelection(std::u16string_view text) {
  const Range selection = RangeOf(TextPart::kSelection);
  TXNSetData(fText, text.data(), static_cast<int32_t>(text.size() * sizeof(UniChar)),
             selection.start, selection.end);
}

bool VTextEngine::Cut() { return !IsReadOnly() && TXNCut(fText) == 0; }
void VTextEngine::Copy() { TXNCopy(fText); }

bool VTextEngine::Paste() {
  if (IsReadOnly()) return false;
  // Noted before the paste, because afterwards the selection no longer tells where the new text
  // began.
  const int32_t start = RangeOf(TextPart::kSelection).start;
  if (TXNPaste(fText) != 0) return false;
  ComposeFrom(start);
  return true;
}

std::u16string VTextEngine::GetTextToPaste() const { return AsPasted(TXNTextToPaste(fText)); }

// Gives a text the form it would have after Paste: first as the object would take it, then
// composed. Composing works in place and can shorten the text, hence the resize.
std::u16string VTextEngine::AsPasted(std::u16string text) const {
  text = TXNAsPasted(fText, std::move(text));
  text.resize(PrecomposeUnicode(text));
  return text;
}

// Letters and accents that came apart become one character, also with the letter before them.
void VTextEngine::ComposeFrom(int32_t start) {
  // Starts one character early: an accent pasted at 5 behind an "e" at 4 joins it, and the two
  // become one "é". At the start of the text there is none before. The end of the selection is
  // where the pasted text ends.
  const int32_t first = std::max(start - 1, 0), end = RangeOf(TextPart::kSelection).end;
  std::u16string text = GetData(first, end);
  const size_t length = PrecomposeUnicode(text);
  // The same length means that nothing was joined, and the text is not set a second time.
  if (length == text.size()) return;
  text.resize(length);
  TXNSetData(fText, text.data(), static_cast<int32_t>(length * sizeof(UniChar)), first, end);
}

bool VTextEngine::Clear(bool all) {
  if (IsReadOnly()) return false;
  if (all) SelectAll();
  return TXNClear(fText) == 0;
}

// --- Dragged texts ---

// Where the end of a line is, a press beside it is not on the selection.
bool VTextEngine::IsOverSelection(const VPoint& place) const {
  int32_t start, end;
  GetSelection(start, end);
  if (start == end || !fWindow) return false;
  const OwnedRegion area = SelectedArea();
  return PtInRgn({ClampToPort(place.GetY()), ClampToPort(place.GetX())}, area.get());
}

// Builds the area letter by letter, in coordinates of the view, from the distance between each
// offset's place and the next.
OwnedRegion VTextEngine::SelectedArea() const {
  Rect view;
  TXNGetViewRect(fText, &view);
  const int32_t width = view.right - view.left, height = view.bottom - view.top;
  int32_t start, end;
  GetSelection(start, end);
  // Skips what is scrolled off above, so a long selection isn't walked from its start. If no
  // offset is found, the -1 loses against the start.
  start = std::max(start, OffsetAtPoint(0, 0));
  OwnedRegion area = MakeRegion();
  const int32_t lineHeight = GetLineHeight();
  VPoint from = PointAtOffset(start);
  for (int32_t offset = start; offset < end && from.GetY() < height; ++offset) {
    const VPoint to = PointAtOffset(offset + 1);
    // The last letter before a line break has its next place on another line, and gets no box: the
    // distance would say nothing about its width.
    if (to.GetY() == from.GetY() && to.GetX() != from.GetX()) {
      Rect letter;
      // In text that runs from right to left the next place lies to the left, hence the smaller
      // edge and the absolute width.
      VRect(std::min(from.GetX(), to.GetX()), from.GetY(), std::abs(to.GetX() - from.GetX()),
            lineHeight)
          .Intersect({0, 0, width, height})
          .ToQDRect(letter);
      UnionRgn(area.get(), MakeRegion(letter).get(), area.get());
    }
    from = to;
  }
  return area;
}

// Swaps the selection with the text between it and the offset, in one replacement. In "abcdef"
// with "bc" selected (1 to 3) and offset 5, the range 1 to 5 becomes "de" and "bc", which gives
// "adebcf". Places inside the selection or at its ends change nothing.
void VTextEngine::MoveSelection(int32_t offset) {
  const Range from = RangeOf(TextPart::kSelection);
  if (IsReadOnly() || (offset >= from.start && offset <= from.end)) return;
  const std::u16string moved = GetData(from.start, from.end);
  const bool movesOn = offset > from.end;
  const Range changed = movesOn ? Range{from.start, offset} : Range{offset, from.end};
  const std::u16string text =
      movesOn ? GetData(from.end, offset) + moved : moved + GetData(offset, from.start);
  TXNSetData(fText, text.data(), static_cast<int32_t>(text.size() * sizeof(UniChar)), changed.start,
             changed.end);
  const int32_t length = from.end - from.start;
  // Moving on, the offset was counted with the selection still in front of it, so its length comes
  // off: 5 - 2 = 3, and "bc" is selected again at 3 to 5.
  const int32_t start = movesOn ? offset - length : offset;
  SetSelection(start, start + length);
}

void VTextEngine::ScrollForDrag(const VPoint& mouse) {
  constexpr int32_t kEdge = 10;
  Rect view;
  TXNGetViewRect(fText, &view);
  // How far to scroll grows with how far the mouse is into the edge or past it. In a length of
  // 200, 4 gives -6, 195 gives 5, and 100 gives 0.
  const auto wayAt = [](int32_t at, int32_t length) {
    return at < kEdge ? at - kEdge : at > length - kEdge ? at - length + kEdge : 0;
  };
  const int32_t dh =
      GetOption(kTextHorizontalAutoScroll) ? wayAt(mouse.GetX(), view.right - view.left) : 0;
  const int32_t dv =
      GetOption(kTextVerticalAutoScroll) ? wayAt(mouse.GetY(), view.bottom - view.top) : 0;
  if (dh == 0 && dv == 0) return;
  // The caret is painted over the text, so it has to go before the pixels move. DragOver shows it
  // again at its new place.
  ShowDropCaret(-1);
  TXNScroll(fText, dv, dh);
}

// An offset of -1 takes the caret away. The same offset again does nothing, so the caret doesn't
// flicker while the mouse rests.
void VTextEngine::ShowDropCaret(int32_t offset) {
  if (offset == fDropCaret || !fWindow) return;
  if (fDropCaret >= 0) {
    // The old caret is removed by drawing over it. Behind a transparent text lies something the
    // engine can't draw, so that part of the window is invalidated instead.
    if (GetOption(kTextTransparent)) {
      Rect view;
      TXNGetViewRect(fText, &view);
      InvalWindowRect(fWindow, &view);
    } else {
      DrawInWindow();
    }
  }
  fDropCaret = offset;
  if (offset < 0) return;
  Rect view;
  TXNGetViewRect(fText, &view);
  const VPoint place = PointAtOffset(offset);
  const StPort port(GetWindowPort(fWindow));
  ClipSaver clip;
  // Keeps the line from being painted outside the view if the offset is scrolled out of sight.
  clip.ClipTo(view);
  const StNormalizeDrawingState normal;
  Rect line;
  VRect(view.left + place.GetX(), view.top + place.GetY(), 1, GetLineHeight()).ToQDRect(line);
  PaintRect(&line);
}

// --- Undo ---

bool VTextEngine::Undo() {
  if (!CanUndo()) return false;
  TXNUndo(fText);
  return true;
}

bool VTextEngine::Redo() {
  if (!CanRedo()) return false;
  TXNRedo(fText);
  return true;
}

// A read-only text offers no Undo or Redo, even if the object still has steps.
bool VTextEngine::CanUndo() const { return !IsReadOnly() && TXNCanUndo(fText); }
bool VTextEngine::CanRedo() const { return !IsReadOnly() && TXNCanRedo(fText); }

}  // namespace zv
