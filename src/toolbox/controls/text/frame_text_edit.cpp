/*
 * Presents a text engine as a frame: passes edits, styles and keys on to it, and tells it whenever
 * place, visibility or focus change. fModified gathers what the user's edits report, while SetText
 * alone leaves it untouched. The engine is thrown away and made anew when the text changes between
 * one line and several, so nobody may keep a pointer to it across SetOption. It draws straight
 * into its window, and other ports get a copy of those pixels; an engine that draws as a box is
 * drawn by the frame instead.
 */
#include "toolbox/controls/text/frame_text_edit.h"

#include <algorithm>

#include "platform/draw/cg_image.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/controls/text/shared_text.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"
#include "toolbox/views/frames/key_switch.h"
#include "toolbox/views/frames/view.h"

namespace zv {

VFrameTextEdit::VFrameTextEdit(VView* parent, uint32_t flags, const VRect* bounds)
    : VFrame(parent, bounds), fWindow(VFrame::GetWindowRef()), fConverter(gConverterOfScript(0)) {
  // Has to come before the engine is made, which takes its rectangle from the frame's place.
  if (!parent && !bounds) fWidth = fHeight = 0;
  fEngine = std::make_unique<VTextEngine>(PlaceInWindow(), fWindow, flags);
}

VFrameTextEdit::~VFrameTextEdit() = default;

VRect VFrameTextEdit::PlaceInWindow() const {
  const FramePlace place = GetPlace();
  return GetParent() ? VRect(place.originH, place.originV, place.width, place.height)
                     : VRect(place.x, place.y, place.width, place.height);
}

void VFrameTextEdit::SetOption(TextEditFlag flag, bool on) {
  // Switching between one line and several costs a new engine, which takes over the text and its
  // overall style only. So it is done just when the value really changes.
  if (flag != kTextMultiLine) {
    fEngine->SetOption(flag, on);
  } else if (GetOption(kTextMultiLine) != on) {
    RebuildEngine(on);
  }
}

void VFrameTextEdit::SetOptions(uint32_t flags) {
  // Goes first because a rebuild switches scrolling and wrapping by itself; the loop then sets
  // them as the caller asked. The loop also has to reach the new engine, not the old one.
  SetOption(kTextMultiLine, flags & kTextMultiLine);
  for (const TextEditFlag flag :
       {kTextPassword, kTextTransparent, kTextRightToLeft, kTextReadOnly, kTextEnterable,
        kTextSelectionWhenInactive, kTextVerticalAutoScroll, kTextHorizontalAutoScroll,
        kTextVisible, kTextWordWrap, kTextDragAndDrop, kTextNoDrawing}) {
    fEngine->SetOption(flag, flags & flag);
  }
}

// Whether a text has several lines can only be decided when it is made.
void VFrameTextEdit::RebuildEngine(bool multiLine) {
  constexpr uint32_t kOfSeveralLines = kTextMultiLine | kTextVerticalAutoScroll | kTextWordWrap;
  // The old engine lives until the end of the method, as the source of all that is copied.
  const std::unique_ptr<VTextEngine> old = std::move(fEngine);
  // Read before the focus is taken away below, or the new engine would never get it back.
  const bool hadFocus = old->HasFocus();
  int32_t start, end;
  old->GetSelection(start, end);
  old->SetFocus(false);
  old->SetSuspended(true);

  uint32_t flags = old->GetFlags();
  // For one line, wrapping and vertical scrolling go and horizontal scrolling comes. For several
  // lines the three flags are added and the others stay.
  flags =
      multiLine ? flags | kOfSeveralLines : (flags & ~kOfSeveralLines) | kTextHorizontalAutoScroll;
  // Kept from drawing while it is half set up; the old engine's own setting is restored further
  // down.
  fEngine = std::make_unique<VTextEngine>(PlaceInWindow(), fWindow, flags | kTextNoDrawing);
  VStr<255> font;
  old->GetFontName(font, TextPart::kWhole);
  fEngine->SetFontName(font, TextPart::kWhole);
  // The getter leaves this alone when the text has several sizes, so a mixed text comes out in 12.
  // In the same way a face that only part of the text has is switched off.
  int32_t size = 12;
  old->GetFontSize(size, TextPart::kWhole);
  fEngine->SetFontSize(size, TextPart::kWhole);
  for (const FontFace face : {kFaceBold, kFaceItalic, kFaceUnderline}) {
    bool on = false;
    old->GetFace(face, on, TextPart::kWhole);
    fEngine->SetFace(face, on, TextPart::kWhole);
  }
  fEngine->SetBackgroundColor(old->GetBackgroundColor());
  fEngine->SetColor(old->GetColor(), TextPart::kWhole);
  fEngine->SetAlignment(old->GetAlignment());
  fEngine->SetData(old->GetData(), TextPart::kWhole);
  fEngine->SetSuspended(!IsVisible());
  fEngine->SetOption(kTextNoDrawing, old->GetOption(kTextNoDrawing));
  fEngine->SetFocus(hadFocus);
  // Only now, as the offsets mean nothing before the text is in.
  fEngine->SetSelection(start, end);
}

void VFrameTextEdit::SetText(const VString& text, TextPart part) {
  fEngine->SetData(UniView(text), part);
  // An engine that draws as a box relies on Draw of this frame, so the change has to be announced.
  if (fEngine->DrawsAsBox()) Refresh(Redraw::kLater);
}

void VFrameTextEdit::SetTextFromBytes(std::string_view macText, TextPart part) {
  VText text;
  text.SetChars(macText, kMacCharSet, fConverter.get());
  // Goes through the virtual SetText, so an editor with a mask still filters or fills in what
  // arrives as bytes.
  SetText(text, part);
}

int32_t VFrameTextEdit::GetText(VString& text, int32_t start, int32_t end) const {
  const std::u16string characters = fEngine->GetData(start, end);
  text.SetUniChars(characters, fConverter.get());
  return static_cast<int32_t>(characters.size());
}

// Concerns later conversions and HasCode only; the engine holds its text in Unicode, which stays
// as it is.
void VFrameTextEdit::SetCharSet(int16_t script) { fConverter = gConverterOfScript(script); }

// Converts there and back. If the converter writes a substitute such as "?", that comes back as
// "?" and not as the character asked for, so the answer is false. It is false as well when nothing
// was written.
bool VFrameTextEdit::HasCode(UniChar character) const {
  char bytes[4];
  const size_t length = fConverter->FromUnicode(kMacCharSet, {&character, 1}, bytes).written;
  UniChar back = 0;
  fConverter->ToUnicode(kMacCharSet, {bytes, length}, {&back, 1});
  return length > 0 && back == character;
}

void VFrameTextEdit::SetFont(int16_t number, TextPart part) {
  const bool isPassword = number == kPasswordFont;
  // The password option follows the font: any other font number shows the text again.
  if (GetOption(kTextPassword) != isPassword) SetOption(kTextPassword, isPassword);
  Str255 name;
  zv::GetFontName(number, name);
  VStr<255> font;
  font.FromPString(name);
  // A number without a font gives no name, and the present font stays.
  if (!font.IsEmpty()) fEngine->SetFontName(font, part);
}

void VFrameTextEdit::SetFontSize(int32_t size, TextPart part) {
  constexpr int32_t kUsualSize = 12;
  fEngine->SetFontSize(size ? size : kUsualSize, part);
}

void VFrameTextEdit::SetTextColor(const RGBColor& color, TextPart part) {
  SetTextColorRGB(LongFromRGB(color), part);
}

void VFrameTextEdit::SetBackgroundRGB(const RGBColor& color) {
  SetBackgroundColor(LongFromRGB(color));
}

bool VFrameTextEdit::GetFontNumber(int16_t& number, TextPart part) const {
  VStr<255> name;
  if (!GetFontName(name, part)) return false;
  PStr<255> bytes;
  name.ToPString(bytes);
  GetFNum(bytes, &number);
  return true;
}

void VFrameTextEdit::MeasureText(int32_t& width, int32_t& height, const VString* text) const {
  if (!text) {
    const VPoint size = fEngine->GetTextSize();
    width = size.GetX();
    height = size.GetY();
    return;
  }
  Rect place;
  PlaceInWindow().ToQDRect(place);
  // Another text is laid out in this frame's rectangle and in the engine's style, without touching
  // the editor's own text.
  fEngine->GetTextBox().Measure(std::u16string(UniView(*text)), place, width, height);
}

// `rect` counts from the painter's origin: with an origin of 100, 50, a rectangle at 10, 5 is
// drawn at 110, 55. Without a painter it is taken as coordinates of the current port.
void VFrameTextEdit::DrawTextInRect(VPainter* painter, const VRect& rect,
                                    const VString* text) const {
  int32_t h = 0, v = 0;
  if (painter) {
    painter->PrepareText();
    painter->GetPortOrigin(h, v);
  }
  Rect place;
  VRect(rect.GetX() + h, rect.GetY() + v, rect.GetWidth(), rect.GetHeight()).ToQDRect(place);
  fEngine->GetTextBox().Draw(text ? std::u16string(UniView(*text)) : fEngine->GetData(), place);
}

// A live text draws itself in its window. A painter that draws in memory gets a copy of that.
void VFrameTextEdit::Draw(VPainter& painter) {
  if (fEngine->DrawsAsBox()) {
    DrawTextInRect(&painter, VRect(0, 0, fWidth, fHeight));
    return;
  }
  fEngine->DrawInWindow();
  const CGrafPtr windowPort = GetWindowPort(fWindow);
  // In the window's own port the text is already where it belongs, and copying it onto itself
  // would be wasted.
  if (painter.GetPort() == windowPort) return;
  int32_t h, v;
  painter.GetPortOrigin(h, v);
  Rect from, to;
  PlaceInWindow().ToQDRect(from);
  VRect(h, v, fWidth, fHeight).ToQDRect(to);
  const StPort port(painter.GetPort());
  // CopyBits tints what it copies with the port's colours, so they must be black on white. They
  // are set after the port, as they belong to the current one.
  const StPortColors plain(kBlackRGB, kWhiteRGB);
  CopyBits(GetPortBitMapForCopyBits(windowPort), GetPortBitMapForCopyBits(painter.GetPort()), &from,
           &to, kSrcCopy, nullptr);
}

void VFrameTextEdit::Click(const VClic& click) {
  EventRecord event{kMouseDown};
  click.GetEventRecord(event);
  int32_t h, v;
  GetScreenOrigin(h, v);
  const bool mayDrag = GetOption(kTextDragAndDrop) && !GetOption(kTextPassword) &&
                       !click.HasShiftKey() && !click.IsSecondary();
  // The frame may be gone when the drag returns, so `self` is asked before fEngine is touched
  // again.
  const FrameRef self(this);
  // The engine wants the point relative to the frame: a mouse at 120, 80 over an origin of 100, 50
  // is at 20, 30. If no drag comes about, the press goes on as an ordinary click.
  if (mayDrag && fEngine->IsOverSelection({event.where.h - h, event.where.v - v}) &&
      DragSelectedText(*this, click))
    return;
  if (self) fEngine->Click(event);
}

void VFrameTextEdit::SetDropOwner(TextDropOwner& owner) {
  fDropTarget = std::make_unique<TextDropTarget>(*this, owner);
}

DropTarget* VFrameTextEdit::GetDropTarget(const DataDrag& drag) {
  // Without SetDropOwner there is no target, and the editor takes no drops.
  return fDropTarget && fDropTarget->Takes(drag) ? fDropTarget.get() : nullptr;
}

void VFrameTextEdit::TakeDrop(const TextDrop& drop) {
  int32_t h, v;
  GetScreenOrigin(h, v);
  const int32_t there = fEngine->OffsetAtPoint(drop.mouse.h - h, drop.mouse.v - v);
  // A point that hits no text puts the drop at the end.
  const int32_t offset = there < 0 ? GetLength() : there;
  if (drop.moves) {
    fEngine->MoveSelection(offset);
    fModified = true;
    return;
  }
  // What gets in may be less than what was dropped, as InsertAsPaste can be overridden to filter.
  // The growth of the text tells how much to select: from 10 to 13 characters with a drop at 4, it
  // is 4 to 7.
  const int32_t before = GetLength();
  SetSelection(offset, offset);
  InsertAsPaste(VText(std::u16string_view(fEngine->AsPasted(std::u16string(UniView(drop.text))))));
  SetSelection(offset, offset + GetLength() - before);
}

void VFrameTextEdit::ReplaceText(const VString& text, int32_t start, int32_t end) {
  SetSelection(start, end);
  // Virtual, so a mask applies here as it does to a paste.
  InsertAsPaste(text);
}

void VFrameTextEdit::InsertAsPaste(const VString& text) {
  SetText(text, TextPart::kSelection);
  fModified = true;
}

CGImage* VFrameTextEdit::MakeDragImage() const {
  Rect bounds;
  VRect(0, 0, fWidth, fHeight).ToQDRect(bounds);
  const OwnedWorld world = MakeWorld(bounds, 32);
  if (!world) return nullptr;
  const StPort port(world.get());
  const StPortColors plain(kBlackRGB, kWhiteRGB);
  EraseRect(&bounds);
  const ClipSaver clip;
  // The whole text is drawn below, but the clip lets only the selected part into the picture.
  SetClip(fEngine->SelectedArea().get());
  // The start of the text may lie above or left of the frame when it is scrolled; drawing from
  // there puts the letters where the user sees them.
  const VPoint start = fEngine->PointAtOffset(0), size = fEngine->GetTextSize();
  Rect text;
  VRect(start.GetX(), start.GetY(), std::max(size.GetX(), fWidth), std::max(size.GetY(), fHeight))
      .ToQDRect(text);
  StyledTextBox box = fEngine->GetTextBox();
  // Without its paper the box leaves the ground around the letters as erased above.
  box.paper.reset();
  // Lines must break where they do in the editor, so a wrapped text gets exactly the frame's
  // width. The sum is made in 64 bits and clamped, because a Rect holds only 16.
  if (box.wraps) text.right = ClampToPort(int64_t{text.left} + fWidth);
  box.Draw(fEngine->GetData(), text);
  const PixMapHandle pixels = GetGWorldPixMap(world.get());
  CGImageRef image = nullptr;
  CreateCGImageFromPixMaps(pixels, pixels, &image);
  return image;
}

// The right side of |= runs even when fModified is already set, and an edit that changes nothing
// doesn't clear the mark.
void VFrameTextEdit::Cut() { fModified |= fEngine->Cut(); }
void VFrameTextEdit::Paste() { fModified |= fEngine->Paste(); }
void VFrameTextEdit::Clear(bool all) { fModified |= fEngine->Clear(all); }
void VFrameTextEdit::Undo() { fModified |= fEngine->Undo(); }
void VFrameTextEdit::Redo() { fModified |= fEngine->Redo(); }

void VFrameTextEdit::SetPosition(int32_t h, int32_t v, Redraw redraw) {
  VFrame::SetPosition(h, v, redraw);
  // After the base class, since PlaceInWindow reads the place it has just set.
  fEngine->SetViewRect(PlaceInWindow());
}

void VFrameTextEdit::SetSize(int32_t width, int32_t height, Redraw redraw) {
  VFrame::SetSize(width, height, redraw);
  fEngine->SetViewRect(PlaceInWindow());
}

void VFrameTextEdit::UpdateOrigin(bool parentScrolls) {
  VFrame::UpdateOrigin(parentScrolls);
  fEngine->SetViewRect(PlaceInWindow());
}

void VFrameTextEdit::SetVisible(bool visible) {
  VFrame::SetVisible(visible);
  // Asks IsVisible() once the base class has taken the change, and not the argument, so that this
  // and SetSuspended come to the same answer.
  fEngine->SetSuspended(!IsVisible());
}

void VFrameTextEdit::SetSuspended(bool suspended) {
  VFrame::SetSuspended(suspended);
  fEngine->SetSuspended(!IsVisible());
}

KeyResult VFrameTextEdit::HandleKey(VKeySwitch& key) {
  fModified |= fEngine->HandleKey(key);
  // Counts as used even if the engine changed nothing. An editor that refuses keys has to do so
  // before it calls this.
  return kKeyUsed;
}

void VFrameTextEdit::TakeFocus() {
  VFrame::TakeFocus();
  fEngine->SetFocus(true);
}

void VFrameTextEdit::LoseFocus(VFrame* next) {
  VFrame::LoseFocus(next);
  fEngine->SetFocus(false);
  // A box shows the change of focus only when the frame draws it again.
  if (fEngine->DrawsAsBox()) Refresh(Redraw::kLater);
}

// Keeps the former setting, so that these can be nested: an inner one finds drawing off and leaves
// it off, and the outermost restores it. The editor must outlive this object. A rebuild of the
// engine in between does no harm, as it carries the option over.
VNoDrawFrameTextEdit::VNoDrawFrameTextEdit(VFrameTextEdit* editor)
    : fEditor(editor), fBefore(editor && editor->GetOption(kTextNoDrawing)) {
  if (editor) editor->SetOption(kTextNoDrawing, true);
}

VNoDrawFrameTextEdit::~VNoDrawFrameTextEdit() {
  if (fEditor) fEditor->SetOption(kTextNoDrawing, fBefore);
}

}  // namespace zv
