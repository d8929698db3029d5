/*
 * Keeps editable text fields: a record whose fields the program may read and write is paired with
 * a TextEditState that holds the layout, the selection and, for styled records, the runs of
 * styles. Calls that work on the selection enter through StateOf, which first adopts the selection
 * found in the record. An edit changes the bytes and runs first, then lays out, then writes the
 * selection back, and draws last, because boxes and lines can be found only in a current layout.
 * Plain records copy and paste through one private scrap shared by them all, styled ones through
 * the system's clipboard.
 */
#include "platform/text_edit.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <string>
#include <utility>

#include "platform/draw_core.h"
#include "platform/draw_port.h"
#include "platform/draw_region.h"
#include "platform/draw_shapes.h"
#include "platform/text_editing.h"
#include "platform/ui_scrap.h"

namespace zv {

namespace {

// The largest int16_t. Lengths, selection ends and line starts are cast to 16 bits on their way
// into the record, so a longer text could not be described there.
constexpr int32_t kMaxLength = 32767;
constexpr int16_t kLeftInset = 1;  // room for the caret before the first character

using Styles = StyleRuns<TextStyle>;

}  // namespace

// The half of a record that the program does not see: the layout reads characters and styles from
// it as a TextSource, and the core reaches it as an EditView. It refers back to the record that
// owns it, so the two must live and die together.
struct TextEditState : TextSource, EditView {
  explicit TextEditState(TERec& owner) : te(owner) {}

  int32_t Length() const override { return te.teLength; }
  void GetCharacters(int32_t start, int32_t end, char16_t* out) const override;
  TextStyle StyleAt(int32_t offset, int32_t& runEnd) const override;
  TextStyle TypingStyle() const override;
  bool IsEightBit() const override { return true; }

  const TextLayout& Layout() const override { return layout; }
  // Worked out from destRect at each call, so scrolling needs to move only that rectangle and the
  // layout stays good. A left edge of 10 gives 11.
  LayoutPoint Origin() const override { return {te.destRect.left + kLeftInset, te.destRect.top}; }
  void SelectionChanged(int32_t startBefore, int32_t endBefore) override;
  bool ContinueAt(Point mouse) override;

  // Fields of the record that the program may have changed.
  void TakeSelection();
  void GiveSelection();
  void TakeText();

  TextStyle PlainStyle() const;
  TextStyle StyleOfInsertion() const;
  void LayOut();
  void Replace(int32_t start, int32_t end, const void* text, int32_t length, const Styles& with);
  void Insert(const void* text, int32_t length);
  void Select(int32_t start, int32_t end);
  void ChangeStyles(int32_t start, int32_t end, int16_t mode, const TextStyle& style, bool redraw);

  void Redraw(const Rect& area);
  void RedrawText(int32_t start, int32_t end);
  void InvertCaret();
  void ShowSelection();
  void Scroll(int32_t dh, int32_t dv);

  TERec& te;
  TextLayout layout;
  // Holds the selection that the code works with. The ends in the record are a copy, read by
  // TakeSelection and written by GiveSelection.
  EditCore core;
  // When present, its length must equal te.teLength. Replace keeps the two in step, and TakeText
  // mends them after the program has changed the handle itself.
  std::optional<Styles> styles;     // of a styled record
  // Dropped by Replace, which has then used it, and by SelectionChanged, since it belongs to one
  // caret position.
  std::optional<TextStyle> typing;  // chosen for what is typed next at the caret
  // Storage behind the pointer that TEGetStyleHandle returns; the next call for the same record
  // overwrites it.
  TEStyleRec described;
  TEClickLoopUPP clickLoop = nullptr;
  bool active = false;
  // One bit for each feature number, as set by TEFeatureFlag.
  uint32_t features = 0;
};

namespace {

// The program may have written new selection ends since the last call, so they are taken in before
// anything uses the core. The handle must not be null.
TextEditState& StateOf(TEHandle te) {
  TextEditState& state = *(*te)->state;
  state.TakeSelection();
  return state;
}

// Made at the first use and kept until the program ends. The reference lets callers resize the one
// handle that they all share.
Handle& OwnScrap() {
  static Handle scrap = NewHandle(0);
  return scrap;
}

void SetScrapText(const void* text, int32_t length) {
  SetHandleSize(OwnScrap(), length);
  // A resize that failed leaves the sizes unequal; skipping the copy then keeps it from running
  // past the block.
  if (GetHandleSize(OwnScrap()) == length)
    std::memcpy(*OwnScrap(), text, static_cast<size_t>(length));
}

// An empty string stands for every kind of failure as well as for a flavor without data, so
// callers test just for that.
std::string ClipboardData(uint32_t type) {
  ScrapRef scrap;
  int32_t size = 0;
  if (GetCurrentScrap(&scrap) != 0 || GetScrapFlavorSize(scrap, type, &size) != 0 || size <= 0)
    return {};
  std::string data(static_cast<size_t>(size), 0);
  if (GetScrapFlavorData(scrap, type, &size, data.data()) != 0) return {};
  // The second call may report another size than the first. Clamping it lets the string shrink to
  // what arrived but never grow past what was allocated.
  data.resize(static_cast<size_t>(std::clamp(size, 0, static_cast<int32_t>(data.size()))));
  return data;
}

TextStyle StyleOf(const StyleScrapElement& element) {
  return {element.font, element.size, element.face, {element.red, element.green, element.blue}};
}

// The count is part of the data, so it is held to the number of whole elements that fit behind it.
// With room for 3 elements, a count of 5 gives 3 and a negative one gives 0.
int32_t ElementCount(const void* scrap, size_t size) {
  if (size < sizeof(be16)) return 0;
  const auto room = static_cast<int32_t>((size - sizeof(be16)) / sizeof(StyleScrapElement));
  return std::clamp<int32_t>(static_cast<const StyleScrap*>(scrap)->count, 0, room);
}

// The styles that a scrap gives to so many characters; those before its first start keep `before`.
Styles StylesFromScrap(const void* scrap, size_t size, int32_t length, const TextStyle& before) {
  Styles styles(before, length);
  const auto* elements = static_cast<const StyleScrap*>(scrap)->elements;
  for (int32_t i = 0, count = ElementCount(scrap, size); i < count; ++i) {
    const int32_t start = std::clamp<int32_t>(elements[i].start, 0, length);
    const TextStyle style = StyleOf(elements[i]);
    // Each element styles everything from its start to the end, and the next one overwrites the
    // tail. For 10 characters and starts 0 and 5, the first style covers 0 to 10 and the second
    // then takes 5 to 10. A start past the text becomes an empty range.
    styles.Change(start, length, [&](TextStyle& changed) { changed = style; });
  }
  return styles;
}

// Writes one element for each run. Height and ascent come from the font's metrics; StyleOf does
// not read them when a scrap comes back.
std::string ScrapOfStyles(const Styles& styles) {
  std::string scrap(sizeof(be16) + styles.All().size() * sizeof(StyleScrapElement), 0);
  // The string has its full size before this cast, so the pointer stays good while the elements
  // are filled in.
  auto* out = reinterpret_cast<StyleScrap*>(scrap.data());
  out->count = static_cast<int16_t>(styles.All().size());
  for (size_t i = 0; i < styles.All().size(); ++i) {
    const auto& [start, style] = styles.All()[i];
    const FontMetrics& metrics = GlyphFont::Of(style.font, style.size, style.face).Metrics();
    StyleScrapElement& element = out->elements[i];
    element.start = start;
    element.height = static_cast<int16_t>(metrics.LineHeight());
    element.ascent = metrics.ascent;
    element.font = style.font;
    element.face = style.face;
    element.size = style.size;
    element.red = style.color.red;
    element.green = style.color.green;
    element.blue = style.color.blue;
  }
  return scrap;
}

// Builds a record in the style of the current port. Both callers must still run TakeText, since
// the layout, the line starts and the selection rectangle do not exist before it.
TEHandle MakeRecord(const Rect* dest, const Rect* view) {
  CGrafPtr port;
  GetPort(&port);
  auto* slot = static_cast<TEHandle>(LowNew(sizeof(TEPtr)));
  Handle text = NewHandle(0);
  // Either allocation can fail alone, so both are released and the one that succeeded is not lost.
  if (!slot || !text) {
    LowFree(slot);
    DisposeHandle(text);
    return nullptr;
  }
  auto* te = new TERec;
  *slot = te;
  te->destRect = *dest;
  te->viewRect = *view;
  te->hText = text;
  te->inPort = port;
  // Without a current port the record starts from a default text state.
  const TextState state = port ? port->text : TextState{};
  te->txFont = state.font;
  te->txFace = state.face;
  te->txMode = state.mode;
  te->txSize = state.size;
  const FontMetrics& metrics = GlyphFont::Of(state.font, state.size, state.face).Metrics();
  te->lineHeight = static_cast<int16_t>(metrics.LineHeight());
  te->fontAscent = metrics.ascent;
  // The state keeps a reference to the record, which therefore has to exist first and must stay at
  // its address.
  te->state = std::make_unique<TextEditState>(*te);
  return slot;
}

}  // namespace

// Works run by run, because the font of a run decides how its bytes are read. For 3 to 10 with a
// run that ends at 6, it converts 3 to 6 and then 6 to 10. The output moves on by one unit per
// byte.
void TextEditState::GetCharacters(int32_t start, int32_t end, char16_t* out) const {
  const auto* text = reinterpret_cast<const uint8_t*>(*te.hText);
  for (int32_t next; start < end; start = next) {
    const TextStyle style = StyleAt(start, next);
    // At least one byte is taken, so the loop moves on whatever run end comes back, and none
    // beyond the range asked for.
    next = std::clamp(next, start + 1, end);
    CharactersOfText(text + start, next - start, style.font, out);
    out += next - start;
  }
}

// Read afresh from the record at each call, so a change by the program to these fields counts from
// the next layout on.
TextStyle TextEditState::PlainStyle() const {
  return {te.txFont, te.txSize, te.txFace, te.inPort ? te.inPort->fore : RGBColor{}};
}

TextStyle TextEditState::StyleAt(int32_t offset, int32_t& runEnd) const {
  // A plain record is one run, so its end is the end of the text; styled ones replace this value.
  runEnd = te.teLength;
  return styles ? styles->At(offset, &runEnd) : PlainStyle();
}

// Looks at the end of the text, while StyleOfInsertion looks at the selection.
TextStyle TextEditState::TypingStyle() const {
  return typing ? *typing : styles ? styles->At(te.teLength) : PlainStyle();
}

TextStyle TextEditState::StyleOfInsertion() const {
  if (typing) return *typing;
  if (!styles) return PlainStyle();
  // A range passes on the style of its first character, a caret that of the character before it:
  // at 5 it asks for offset 4, and at 0 it stays at 0.
  return styles->At(core.HasRange() ? core.Start() : std::max(0, core.Start() - 1));
}

// Start is clamped first and then bounds the end from below: 8 and 3 in a text of 10 become a
// caret at 8. The core is touched only if something differs, so an unchanged record leaves it as
// it is.
void TextEditState::TakeSelection() {
  const int32_t start = std::clamp<int32_t>(te.selStart, 0, te.teLength);
  const int32_t end = std::clamp<int32_t>(te.selEnd, start, te.teLength);
  if (start != core.Start() || end != core.End()) core.Select(start, end);
}

// Needs a layout that matches the text, so it comes after LayOut wherever both run. For a range
// over several lines, selRect receives the first box.
void TextEditState::GiveSelection() {
  te.selStart = static_cast<int16_t>(core.Start());
  te.selEnd = static_cast<int16_t>(core.End());
  const LayoutPoint origin = Origin();
  te.selRect = core.HasRange()
                   ? layout.SelectionBoxes(core.Start(), core.End(), origin, te.viewRect.right)[0]
                   : EditCore::CaretBox(layout, core.Start(), origin, te.viewRect);
}

// Adopts text that was changed through the handle. The handle's size is the truth, up to
// kMaxLength. Runs must be fitted before LayOut, which asks for styles up to the new length, and
// the selection is clamped after that.
void TextEditState::TakeText() {
  te.teLength = static_cast<int16_t>(std::min(GetHandleSize(te.hText), kMaxLength));
  if (styles && styles->Length() != te.teLength) {
    const int32_t known = styles->Length();
    if (known > te.teLength) {
      styles->Replace(te.teLength, known, Styles(styles->At(te.teLength)));
    } else {
      // New characters at the end continue the last style: if the runs cover 10 and the text now
      // has 14, four more get the style found at 10.
      styles->Replace(known, known, Styles(styles->At(known), te.teLength - known));
    }
  }
  LayOut();
  TakeSelection();
  GiveSelection();
}

// Rebuilds the lines and the record's copy of their starts. A negative crOnly turns wrapping off.
// A styled record starts with a line height of -1, which reaches the layout as 0.
void TextEditState::LayOut() {
  const int32_t width = te.destRect.right - te.destRect.left - kLeftInset;
  layout.Build(*this, {.wrapWidth = te.crOnly < 0 ? LayoutParams::kNoWrap : std::max(width, 0),
                       .boxWidth = width,
                       .align = AlignOf(te.just),
                       .lineHeight = std::max<int16_t>(te.lineHeight, 0),
                       .ascent = te.fontAscent});
  te.lineStarts.clear();
  // A line that begins at the very end of the text is not listed or counted. The length then
  // closes the list, so line i runs from entry i to entry i + 1. If a text of 3 has layout lines
  // at 0 and 3, nLines is 1 and the list holds 0 and 3.
  for (const TextLine& line : layout.Lines())
    if (line.start < te.teLength) te.lineStarts.push_back(static_cast<int16_t>(line.start));
  te.nLines = static_cast<int16_t>(te.lineStarts.size());
  te.lineStarts.push_back(te.teLength);
}

// Changes bytes, length and runs together or, if the result is too long or memory is short, none
// of them. There is no error result: callers compare teLength. Layout and selection are left to
// them.
void TextEditState::Replace(int32_t start, int32_t end, const void* text, int32_t length,
                            const Styles& with) {
  const int32_t before = te.teLength, after = before - (end - start) + length;
  if (after > kMaxLength || length < 0) return;
  // The text may lie in the block that is about to be resized and moved, so it is copied first.
  const std::string inserted(static_cast<const char*>(text), static_cast<size_t>(length));
  const int8_t state = HGetState(te.hText);
  // A locked block cannot move and so might not grow. The old state is put back at the end.
  HUnlock(te.hText);
  if (after > before) SetHandleSize(te.hText, after);
  if (GetHandleSize(te.hText) >= after) {
    // The block grows before this move and shrinks after it, so the tail is inside it both times.
    // Replacing 1 to 3 of "abcdef" by one character moves "def" from 3 to 2 and leaves 5 bytes.
    // The areas can overlap, hence memmove.
    std::memmove(*te.hText + start + length, *te.hText + end, static_cast<size_t>(before - end));
    std::memcpy(*te.hText + start, inserted.data(), inserted.size());
    SetHandleSize(te.hText, after);
    te.teLength = static_cast<int16_t>(after);
    if (styles) styles->Replace(start, end, with);
    typing.reset();
  }
  HSetState(te.hText, state);
}

void TextEditState::Insert(const void* text, int32_t length) {
  // The old height is kept because lines that vanish must be erased too.
  const int32_t bottom = layout.Height(), lengthBefore = te.teLength;
  const int32_t start = core.Start(), end = core.End();
  // The style is found before Replace runs, since that call clears the typing style.
  Replace(start, end, text, length, Styles(StyleOfInsertion(), length));
  // Tells whether Replace did its work. With 10 characters and 2 to 5 replaced by one, 8 are
  // expected and the caret goes to 3; otherwise the selection stays.
  if (te.teLength == lengthBefore - (end - start) + length)
    core.Select(start + length, start + length);
  LayOut();
  GiveSelection();
  core.RestartBlink(active);
  // A word may have moved back into the line before.
  const int32_t line = std::max(0, layout.LineOfOffset(start) - 1);
  const int32_t top = Origin().v + layout.Lines()[static_cast<size_t>(line)].top;
  // Lines below the edit can move up or down, so the area reaches to the lower of the old and the
  // new end of the text.
  Redraw({ClampToShort(top), te.viewRect.left,
          ClampToShort(Origin().v + std::max(bottom, layout.Height())), te.viewRect.right});
  if (te.state->features & 1u << kTEAutoScroll) ShowSelection();
}

void TextEditState::Select(int32_t start, int32_t end) {
  const int32_t startBefore = core.Start(), endBefore = core.End();
  core.Select(start, end);
  SelectionChanged(startBefore, endBefore);
}

// Follows a move that the core has already made; the caller hands in the ends from before it.
void TextEditState::SelectionChanged(int32_t startBefore, int32_t endBefore) {
  // Leaving here for an unmoved selection also keeps the typing style chosen at that caret.
  if (startBefore == core.Start() && endBefore == core.End()) return;
  typing.reset();
  GiveSelection();
  core.RestartBlink(active);
  if (!active) return;
  // The lines of the old range lose their marks and those of the new one gain them. An inactive
  // record shows neither marks nor caret, so it has returned above.
  RedrawText(startBefore, endBefore);
  RedrawText(core.Start(), core.End());
}

// Called while the mouse is held down. A click loop of the program takes the place of the
// scrolling here, and its answer is passed on.
bool TextEditState::ContinueAt(Point mouse) {
  if (clickLoop) return clickLoop(&te);
  if (!(features & 1u << kTEAutoScroll)) return true;
  const int32_t step = std::max<int32_t>(te.lineHeight, 1);
  // Scrolls by one step, and just while text is hidden on the side where the mouse has left the
  // view.
  if (mouse.v < te.viewRect.top && te.destRect.top < te.viewRect.top) Scroll(0, step);
  if (mouse.v > te.viewRect.bottom && Origin().v + layout.Height() > te.viewRect.bottom)
    Scroll(0, -step);
  return true;
}

// Draws the part of the area that lies within the view: erases it, draws the text with its marks,
// then the caret. An empty range stands for no marks.
void TextEditState::Redraw(const Rect& area) {
  Rect shown;
  if (!SectRect(&area, &te.viewRect, &shown)) return;
  const EditPort port(te.inPort, shown, te.txMode);
  if (!port) return;
  EraseRect(&shown);
  const bool marks = active && core.HasRange();
  DrawEditedText(layout, Origin(), te.viewRect, marks ? core.Start() : 0, marks ? core.End() : 0);
  // The erasing has removed the caret, so inverting once brings it back. Without the erasing, the
  // same call would take it away.
  if (core.CaretIsOn()) InvertCaret();
}

// Redraws whole lines across the width of the view. Offsets past the text are pulled back to its
// end so that the line lookup stays in range.
void TextEditState::RedrawText(int32_t start, int32_t end) {
  const auto& lines = layout.Lines();
  const TextLine& first =
      lines[static_cast<size_t>(layout.LineOfOffset(std::min<int32_t>(start, te.teLength)))];
  const TextLine& last =
      lines[static_cast<size_t>(layout.LineOfOffset(std::min<int32_t>(end, te.teLength)))];
  Redraw({ClampToShort(Origin().v + first.top), te.viewRect.left,
          ClampToShort(Origin().v + last.Bottom()), te.viewRect.right});
}

// Showing and hiding are the same act. The caller must have set up the port, as Redraw and TEIdle
// do.
void TextEditState::InvertCaret() {
  if (!active || core.HasRange()) return;
  const Rect box = EditCore::CaretBox(layout, core.Start(), Origin(), te.viewRect);
  InvertRect(&box);
}

// Positive amounts move the text right and down. The lines stay as they are, but selRect is in
// port coordinates and has to follow.
void TextEditState::Scroll(int32_t dh, int32_t dv) {
  if (dh == 0 && dv == 0) return;
  OffsetRect(&te.destRect, dh, dv);
  GiveSelection();
  Redraw(te.viewRect);
}

// By whole lines, as scroll bars count them.
void TextEditState::ShowSelection() {
  const Rect& view = te.viewRect;
  const Rect caret = EditCore::CaretBox(layout, core.End(), Origin(), view);
  const int32_t step = std::max<int32_t>(te.lineHeight, 1);
  int32_t dh = 0, dv = 0;
  // Rounds up to whole steps: with a caret 5 below the view and a step of 12, (5 + 11) / 12 * 12
  // moves the text up by 12.
  if (caret.bottom > view.bottom) dv = -(caret.bottom - view.bottom + step - 1) / step * step;
  // Tested last and with the first move counted in, so in a view too low for the caret its top
  // wins. Left wins over right in the same way.
  if (caret.top + dv < view.top) dv = view.top - caret.top;
  if (caret.right > view.right) dh = view.right - caret.right;
  if (caret.left < view.left) dh = view.left - caret.left;
  Scroll(dh, dv);
}

void TextEditState::ChangeStyles(int32_t start, int32_t end, int16_t mode, const TextStyle& style,
                                 bool redraw) {
  uint8_t common = 0xFF;  // faces that all of the range has
  // A first pass that changes nothing in the runs and collects the face bits they share, which the
  // toggling below needs before any run is altered.
  styles->Change(start, end, [&](TextStyle& run) { common &= run.face; });
  auto change = [&](TextStyle& run) {
    if (mode & kTEFont) run.font = style.font;
    if (mode & kTESize) run.size = style.size;
    if (mode & kTEColor) run.color = style.color;
    if (mode & kTEToggleFaces) {
      // Turns the given faces off if the whole range has them, and on otherwise. Toggling 1 over
      // faces 1 and 3 gives 0 and 2; over faces 1 and 0 it gives 1 and 1.
      run.face = static_cast<uint8_t>((run.face | style.face) & ~(common & style.face));
    } else if (mode & kTEFace) {
      run.face = style.face;
    }
  };
  // An empty range has no run to change, so the style is kept for the next insertion, and the
  // shared faces are those at the caret.
  if (start == end) {
    TextStyle next = StyleOfInsertion();
    common = next.face;
    change(next);
    typing = next;
    // In an empty text the runs take the style as well, so it outlasts the typing style.
    if (te.teLength == 0) styles = Styles(next);
    return;
  }
  styles->Change(start, end, change);
  LayOut();
  GiveSelection();
  if (redraw) Redraw(te.viewRect);
}

TEHandle TENew(const Rect* dest, const Rect* view) {
  TEHandle te = MakeRecord(dest, view);
  if (te) (*te)->state->TakeText();
  return te;
}

TEHandle TEStyleNew(const Rect* dest, const Rect* view) {
  TEHandle te = MakeRecord(dest, view);
  if (!te) return te;
  TERec& record = **te;
  // Must come before the next line, because PlainStyle reads txSize.
  record.state->styles = Styles(record.state->PlainStyle());
  record.txSize = record.lineHeight = record.fontAscent = -1;
  record.state->TakeText();
  return te;
}

void TEDispose(TEHandle te) {
  if (!te) return;
  // The text is reached through the record, so it goes first. Deleting the record takes its state
  // along, and the slot that pointed to it goes last.
  DisposeHandle((*te)->hText);
  delete *te;
  LowFree(te);
}

// The new text takes the style that offset 0 had, and the caret goes to its end. Nothing is drawn;
// the program has to do that, for instance with TEUpdate.
void TESetText(const void* text, int32_t length, TEHandle te) {
  TextEditState& state = StateOf(te);
  length = std::clamp(length, 0, kMaxLength);
  const TextStyle style = state.styles ? state.styles->At(0) : TextStyle{};
  state.Replace(0, state.te.teLength, text, length, Styles(style, length));
  state.core.Select(state.te.teLength, state.te.teLength);
  state.LayOut();
  state.GiveSelection();
}

// Gives out the record's own handle, which TEDispose frees. After changing its contents the
// program has to call TECalText.
Handle TEGetText(TEHandle te) { return (*te)->hText; }

void TEInsert(const void* text, int32_t length, TEHandle te) {
  TEStyleInsert(text, length, nullptr, te);
}

void TEDelete(TEHandle te) {
  TextEditState& state = StateOf(te);
  if (state.core.HasRange()) state.Insert("", 0);
}

void TEKey(int16_t character, TEHandle te) {
  // The arrow codes follow each other from 28, and CaretMove must list its values in the same
  // order: kUp is 30 and becomes 2.
  enum : uint8_t { kBackspace = 8, kLeft = 28, kRight, kUp, kDown, kForwardDelete = 127 };
  TextEditState& state = StateOf(te);
  const int32_t startBefore = state.core.Start(), endBefore = state.core.End();
  const auto key = static_cast<uint8_t>(character);
  switch (key) {
    case kLeft:
    case kRight:
    case kUp:
    case kDown:
      state.core.Move(state.layout, static_cast<CaretMove>(key - kLeft), false);
      state.SelectionChanged(startBefore, endBefore);
      if (state.features & 1u << kTEAutoScroll) state.ShowSelection();
      return;
    case kBackspace:
    case kForwardDelete:
      if (!state.core.HasRange()) {
        const int32_t other = key == kBackspace ? state.layout.PreviousCharacter(startBefore)
                                                : state.layout.NextCharacter(startBefore);
        // Deleting at a caret first selects the neighboring character and then works as for a
        // range. If the layout offers no other offset, nothing is deleted.
        state.core.Select(startBefore, other);
      }
      if (state.core.HasRange()) state.Insert("", 0);
      return;
    default: state.Insert(&key, 1);
  }
}

void TESetSelect(int32_t start, int32_t end, TEHandle te) {
  TextEditState& state = StateOf(te);
  start = std::clamp<int32_t>(start, 0, state.te.teLength);
  // An end before the start gives a caret at the start: 7 and 3 select 7 to 7.
  state.Select(start, std::clamp<int32_t>(end, start, state.te.teLength));
}

void TEClick(Point local, Boolean extend, TEHandle te) {
  TextEditState& state = StateOf(te);
  state.core.FollowMouse(state, local, extend);
}

void TESetClickLoop(TEClickLoopUPP loop, TEHandle te) { (*te)->state->clickLoop = loop; }

void TEActivate(TEHandle te) {
  TextEditState& state = StateOf(te);
  // A repeated call changes nothing and so draws nothing.
  if (std::exchange(state.active, true)) return;
  state.core.RestartBlink(true);
  state.RedrawText(state.core.Start(), state.core.End());
}

void TEDeactivate(TEHandle te) {
  TextEditState& state = StateOf(te);
  if (!std::exchange(state.active, false)) return;
  state.core.RestartBlink(false);
  // The record is already inactive here, so its lines are drawn without marks or caret.
  state.RedrawText(state.core.Start(), state.core.End());
}

void TEIdle(TEHandle te) {
  TextEditState& state = StateOf(te);
  if (!state.active || !state.core.BlinkIsDue()) return;
  const EditPort port(state.te.inPort, state.te.viewRect, state.te.txMode);
  if (port) state.InvertCaret();
}

// Goes straight to TakeText, which reads the selection itself once the new length is known.
void TECalText(TEHandle te) { (*te)->state->TakeText(); }

void TEUpdate(const Rect* area, TEHandle te) { StateOf(te).Redraw(*area); }

void TEScroll(int16_t dh, int16_t dv, TEHandle te) { StateOf(te).Scroll(dh, dv); }

void TEAutoView(Boolean on, TEHandle te) { TEFeatureFlag(kTEAutoScroll, on ? 1 : 0, te); }

void TESelView(TEHandle te) {
  TextEditState& state = StateOf(te);
  if (state.features & 1u << kTEAutoScroll) state.ShowSelection();
}

void TESetAlignment(int16_t just, TEHandle te) {
  TextEditState& state = StateOf(te);
  state.te.just = just;
  state.LayOut();
  state.GiveSelection();
  state.Redraw(state.te.viewRect);
}

int32_t TEGetHeight(int32_t lastLine, int32_t firstLine, TEHandle te) {
  const TERec& record = **te;
  const auto& lines = record.state->layout.Lines();
  firstLine = std::max(firstLine, 1);
  lastLine = std::min<int32_t>(lastLine, record.nLines);
  if (lastLine < firstLine) return 0;
  return lines[static_cast<size_t>(lastLine) - 1].Bottom() -
         lines[static_cast<size_t>(firstLine) - 1].top;
}

Point TEGetPoint(int16_t offset, TEHandle te) {
  const TextEditState& state = *(*te)->state;
  const int32_t at = std::clamp<int32_t>(offset, 0, state.te.teLength);
  const TextLine& line = state.layout.Lines()[static_cast<size_t>(state.layout.LineOfOffset(at))];
  // The point is at the bottom of the line, not on its baseline. The sums are made in 64 bits and
  // then clamped to the range of a Point.
  return {ClampToShort(int64_t{state.Origin().v} + line.Bottom()),
          ClampToShort(int64_t{state.Origin().h} + state.layout.PointOfOffset(at).h)};
}

void TECut(TEHandle te) {
  TECopy(te);
  TEDelete(te);
}

void TECopy(TEHandle te) {
  TextEditState& state = StateOf(te);
  const int32_t start = state.core.Start(), length = state.core.End() - start;
  if (!state.styles) return SetScrapText(*state.te.hText + start, length);
  ScrapRef scrap;
  // The empty selection is tested before the clearing, so copying nothing leaves the clipboard as
  // it was.
  if (length == 0 || ClearCurrentScrap() != 0 || GetCurrentScrap(&scrap) != 0) return;
  PutScrapFlavor(scrap, "TEXT"_4, 0, length, *state.te.hText + start);
  const std::string styles = ScrapOfStyles(state.styles->Copy(start, start + length));
  PutScrapFlavor(scrap, "styl"_4, 0, static_cast<int32_t>(styles.size()), styles.data());
}

// The inserted text takes the style at the selection, also in a styled record; TEStylePaste adds
// the styles of the scrap.
void TEPaste(TEHandle te) {
  TextEditState& state = StateOf(te);
  if (state.styles) {
    const std::string text = ClipboardData("TEXT"_4);
    if (!text.empty()) state.Insert(text.data(), static_cast<int32_t>(text.size()));
  } else if (GetHandleSize(OwnScrap()) > 0) {
    state.Insert(*OwnScrap(), GetHandleSize(OwnScrap()));
  }
}

void TEStylePaste(TEHandle te) {
  TextEditState& state = StateOf(te);
  // The length without the selected text, from which the pasted length follows: with 20
  // characters, 5 of them selected, it is 15, and 23 after the paste means 8 were pasted.
  const int32_t start = state.core.Start(), before = state.te.teLength - (state.core.End() - start);
  TEPaste(te);
  const int32_t length = state.te.teLength - before;
  const std::string scrap = state.styles ? ClipboardData("styl"_4) : std::string();
  if (length <= 0 || ElementCount(scrap.data(), scrap.size()) == 0) return;
  const Styles pasted =
      StylesFromScrap(scrap.data(), scrap.size(), length, state.styles->At(start));
  state.styles->Replace(start, start + length, pasted);
  state.LayOut();
  state.GiveSelection();
  state.Redraw(state.te.viewRect);
}

OSErr TEFromScrap() {
  const std::string text = ClipboardData("TEXT"_4);
  SetScrapText(text.data(), static_cast<int32_t>(std::min<size_t>(text.size(), kMaxLength)));
  return text.empty() ? OSErr{kNoScrapFlavorErr} : MemError();
}

OSErr TEToScrap() {
  ScrapRef scrap;
  const OSStatus error = GetCurrentScrap(&scrap);
  return static_cast<OSErr>(
      error ? error : PutScrapFlavor(scrap, "TEXT"_4, 0, GetHandleSize(OwnScrap()), *OwnScrap()));
}

Handle TEScrapHandle() { return OwnScrap(); }
int32_t TEGetScrapLength() { return GetHandleSize(OwnScrap()); }
void TESetScrapLength(int32_t length) {
  SetHandleSize(OwnScrap(), std::clamp(length, 0, kMaxLength));
}

void TETextBox(const void* text, int32_t length, const Rect* box, int16_t just) {
  CGrafPtr port;
  GetPort(&port);
  if (!port) return;
  EraseRect(box);
  const TextState& state = port->text;
  const ByteText source(text, std::max(length, 0),
                        {state.font, state.size, state.face, port->fore});
  const int32_t width = std::max(0, box->right - box->left - kLeftInset);
  TextLayout layout;
  layout.Build(source,
               {.wrapWidth = width, .align = AlignOf(just), .extraSpace = state.spaceExtra});
  // Narrows the port's clip to the part shared with the box, so long text is cut off but nothing
  // appears where the port did not allow it. The old clip is put back after drawing.
  OwnedRegion clip = MakeRegion(), inside = MakeRegion(*box);
  GetClip(clip.get());
  SectRgn(clip.get(), inside.get(), inside.get());
  SetClip(inside.get());
  layout.Draw(port, {box->left + kLeftInset, box->top}, box->top, box->bottom);
  SetClip(clip.get());
}

// Action 0 clears the bit and 1 sets it; other values just ask. The result is the state before the
// call.
int16_t TEFeatureFlag(int16_t feature, int16_t action, TEHandle te) {
  uint32_t& features = (*te)->state->features;
  const uint32_t bit = 1u << (feature & 31);
  const int16_t before = features & bit ? 1 : 0;
  if (action == 0) features &= ~bit;
  if (action == 1) features |= bit;
  return before;
}

void TESetStyle(int16_t mode, const TextStyle* style, Boolean redraw, TEHandle te) {
  TextEditState& state = StateOf(te);
  if (state.styles) state.ChangeStyles(state.core.Start(), state.core.End(), mode, *style, redraw);
}

Boolean TEContinuousStyle(int16_t* mode, TextStyle* style, TEHandle te) {
  TextEditState& state = StateOf(te);
  const int32_t start = state.core.Start();
  // Without a range, the style that an insertion would get is the answer, and the mode stays as
  // asked.
  if (!state.core.HasRange() || !state.styles) {
    *style = state.StyleOfInsertion();
    return true;
  }
  const Styles selected = state.styles->Copy(start, state.core.End());
  const TextStyle first = selected.At(0);
  uint8_t common = first.face, any = first.face;
  int16_t uniform = kTEAll;
  for (const auto& run : selected.All()) {
    if (run.style.font != first.font) uniform &= ~kTEFont;
    if (run.style.size != first.size) uniform &= ~kTESize;
    if (run.style.color != first.color) uniform &= ~kTEColor;
    common &= run.style.face;
    any |= run.style.face;
  }
  // Faces count as continuous if the runs share at least one bit or have none at all. Faces 1 and
  // 3 share 1, which is reported; 1 and 2 share nothing, so kTEFace is dropped.
  if (common == 0 && any != 0) uniform &= ~kTEFace;
  const int16_t asked = *mode;
  *mode &= uniform;
  *style = first;
  style->face = common;
  return *mode == asked;
}

void TEGetStyle(int16_t offset, TextStyle* style, int16_t* lineHeight, int16_t* ascent,
                TEHandle te) {
  const TextEditState& state = *(*te)->state;
  int32_t runEnd;
  *style = state.StyleAt(std::clamp<int32_t>(offset, 0, state.te.teLength), runEnd);
  const FontMetrics& metrics = GlyphFont::Of(style->font, style->size, style->face).Metrics();
  *lineHeight = static_cast<int16_t>(metrics.LineHeight());
  *ascent = metrics.ascent;
}

StyleScrapHandle TEGetStyleScrapHandle(TEHandle te) {
  TextEditState& state = StateOf(te);
  if (!state.styles || !state.core.HasRange()) return nullptr;
  const std::string scrap = ScrapOfStyles(state.styles->Copy(state.core.Start(), state.core.End()));
  return reinterpret_cast<StyleScrapHandle>(NewHandleOf(scrap.data(), scrap.size()));
}

void TEUseStyleScrap(int32_t start, int32_t end, StyleScrapHandle scrap, Boolean redraw,
                     TEHandle te) {
  TextEditState& state = StateOf(te);
  start = std::clamp<int32_t>(start, 0, state.te.teLength);
  end = std::clamp<int32_t>(end, start, state.te.teLength);
  if (!state.styles || !scrap || start == end) return;
  const auto size = static_cast<size_t>(GetHandleSize(reinterpret_cast<Handle>(scrap)));
  // Replaces runs for the same number of characters, so text and runs keep equal lengths.
  // Characters before the scrap's first start get the style found at the start.
  state.styles->Replace(start, end,
                        StylesFromScrap(*scrap, size, end - start, state.styles->At(start)));
  state.LayOut();
  state.GiveSelection();
  if (redraw) state.Redraw(state.te.viewRect);
}

void TEStyleInsert(const void* text, int32_t length, StyleScrapHandle scrap, TEHandle te) {
  TextEditState& state = StateOf(te);
  const int32_t start = state.core.Start(), end = state.core.End(), before = state.te.teLength;
  if (length <= 0) return;
  // Insert would replace a range, so the selection is first reduced to its start. The new text
  // then goes in front of what was selected.
  state.core.Select(start, start);
  state.Insert(text, length);
  const int32_t inserted = state.te.teLength - before;
  // Selects the same characters again: inserting 3 before 2 to 5 gives 5 to 8. After a refused
  // insertion the shift is 0.
  state.Select(start + inserted, end + inserted);
  if (scrap && inserted > 0) TEUseStyleScrap(start, start + inserted, scrap, true, te);
}

const TEStyleRec* TEGetStyleHandle(TEHandle te) {
  TextEditState& state = *(*te)->state;
  if (!state.styles) return nullptr;
  TEStyleRec& out = state.described = {};
  std::vector<TextStyle> distinct;
  for (const auto& [start, style] : state.styles->All()) {
    const auto found = std::find(distinct.begin(), distinct.end(), style);
    // Taken before the push below, which makes the iterator invalid. For a new style it is already
    // the place that the style will get. Runs in styles A, B, A give indexes 0, 1, 0 and counts 2
    // and 1.
    const auto index = static_cast<int16_t>(found - distinct.begin());
    if (found == distinct.end()) {
      const FontMetrics& metrics = GlyphFont::Of(style.font, style.size, style.face).Metrics();
      distinct.push_back(style);
      out.styles.push_back({0, static_cast<int16_t>(metrics.LineHeight()), metrics.ascent,
                            style.font, style.face, style.size, style.color});
    }
    ++out.styles[static_cast<size_t>(index)].count;
    out.runs.push_back({static_cast<int16_t>(start), index});
  }
  out.nRuns = static_cast<int16_t>(out.runs.size());
  out.nStyles = static_cast<int16_t>(out.styles.size());
  // A closing entry past the end of the text, added after nRuns was set so that it is not counted.
  out.runs.push_back({ClampToShort(int64_t{state.te.teLength} + 1), -1});
  for (const TextLine& line : state.layout.Lines())
    out.lineHeights.push_back({static_cast<int16_t>(line.Height()), line.ascent});
  return &out;
}

}  // namespace zv
