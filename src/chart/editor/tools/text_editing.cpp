/*
 * Runs the writing of text on a page. A TextEdit record holds the characters, styles and
 * selection, and fObject is a copy of the text object that the area shows meanwhile. Changes to
 * the text go through Edit, which saves the state, changes the record, takes the text back into
 * fObject, shows it and adds an undo step; Replace, called inside it, keeps the references in step
 * with the characters. The document gets the result from Finish, as one change, so undoing within
 * the writing does not touch it.
 */
#include "chart/editor/tools/text_editing.h"

#include <algorithm>

#include "chart/document/chart_change.h"
#include "chart/document/objects/object_geometry.h"
#include "chart/document/storage/page_clipboard.h"
#include "chart/editor/chart_area.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/sound.h"
#include "platform/ui/ui_scrap.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/keys.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

constexpr char kTypingName[] = "Typing", kCutName[] = "Cut", kPasteName[] = "Paste",
               kClearName[] = "Clear", kStyleName[] = "Text Style";
constexpr int32_t kMargin = 6 * kUnitsPerPixel;  // around the text, where it can still be pressed

// Empty as well when the clipboard has no such data or cannot be read; callers take all of these
// as nothing to paste.
std::string ClipboardText(OSType type) {
  ScrapRef scrap;
  int32_t size = 0;
  if (GetCurrentScrap(&scrap) != 0 || GetScrapFlavorSize(scrap, type, &size) != 0 || size <= 0)
    return {};
  std::string data(static_cast<size_t>(size), 0);
  return GetScrapFlavorData(scrap, type, &size, data.data()) == 0 ? data : std::string();
}

// The record draws in the window, as far as the page shows there.
class InWindow {
 public:
  InWindow(ChartArea& area, TEHandle record, const DocRect& bounds)
      : fPort(GetWindowPort(area.GetWindowRef())), fRecord(record) {
    VRegion visible;
    area.GetCanvas().GetVisibleRegion(visible);
    fClip.ClipTo(visible.ApplyOffset());
    const Rect box = area.PlaceInWindow().ToPort(bounds);
    TERec& fields = **record;
    // Left, right and top follow the bounds on the screen. The bottom is as low as a port goes, so
    // the record cuts off no lines itself and the clip sets the limit.
    fields.destRect = fields.viewRect = {box.top, box.left, INT16_MAX, box.right};
    CGrafPtr port;
    GetPort(&port);
    fields.inPort = port;
  }
  ~InWindow() { (*fRecord)->inPort = nullptr; }
  InWindow(const InWindow&) = delete;
  InWindow& operator=(const InWindow&) = delete;

 private:
  // Stands before fClip because members are made in this order: the window's port has to be
  // current before its clip is saved and changed.
  const StPort fPort;
  ClipSaver fClip;
  const TEHandle fRecord;
};

}  // namespace

class TextEditing::Step final : public UndoStep {
 public:
  Step(TextEditing& editing, State before) : fEditing(editing), fOther(std::move(before)) {}

  Outcome Exchange() override {
    // The present state takes the place of the saved one, so the same step serves for undoing and
    // then for redoing.
    State now = fEditing.GetState();
    fEditing.SetState(std::exchange(fOther, std::move(now)));
    return kDone;
  }
  size_t GetSize() const override { return fOther.text.text.size() + sizeof *this; }
  bool Join(UndoStep&) override { return true; }  // it holds the text before all of them

 private:
  TextEditing& fEditing;
  State fOther;
};

TextEditing::TextEditing(ChartArea& area, const ChartObject& object)
    : fArea(area), fBefore(object), fObject(object) {
  const auto length = static_cast<int32_t>(Text().text.size());
  MakeRecord({length, length});
  Show();
}

TextEditing::~TextEditing() {
  if (!fIsOver) fArea.ShowDrawn(nullptr);
}

// Replaces the old record, so a TEHandle taken before this call must not be used after it. The
// focus is not part of the record's making and is given to the new one here.
void TextEditing::MakeRecord(PageTextRange selection) {
  fRecord = MakeTextRecord(fObject, PagePlace{}.ToPort(fObject.bounds));
  if (!fRecord) return;
  TESetSelect(selection.start, selection.end, fRecord.get());
  if (fIsFocused) TEActivate(fRecord.get());
}

void TextEditing::Show() { fArea.ShowDrawn(std::make_shared<const ChartObject>(fObject)); }

void TextEditing::Finish() {
  // The flag is set before anything else, so a second call, even one from within the steps below,
  // does nothing.
  if (std::exchange(fIsOver, true)) return;
  fArea.ShowDrawn(nullptr);
  ChartDocument& document = fArea.GetDocument();
  const bool isNew = fObject.id == 0, isEmpty = Text().text.empty();
  if (isNew && isEmpty) return;
  // The object may have been deleted while its text was written; then the writing is dropped.
  const bool isGone = !isNew && !document.FindIndex(fObject.id);
  if (isGone) return;
  if (!isNew) document.Select({fObject.id});
  // Unchanged text leaves no change to undo in the document, but the object is selected all the
  // same.
  if (!isNew && !isEmpty && IsSameObject(fBefore, fObject)) return;
  // An existing object whose text was emptied is removed, not kept as an empty one.
  ChartChange change(document, isNew     ? ChartUndoKind::kInsert
                               : isEmpty ? ChartUndoKind::kClear
                                         : ChartUndoKind::kTyping);
  if (isNew)
    change.Select({change.Add(fObject)});
  else if (isEmpty)
    std::erase_if(change.EditList(),
                  [this](const auto& object) { return object->id == fObject.id; });
  else
    *change.Edit(ObjectId(fObject.id)) = fObject;
}

// --- State ---

PageTextRange TextEditing::GetSelection() const {
  return {(*fRecord)->selStart, (*fRecord)->selEnd};
}

void TextEditing::Select(PageTextRange range) {
  // A selection cannot end inside a reference: it grows to take in the whole of it.
  range = WidenOverReferences(Text().references, range);
  TESetSelect(range.start, range.end, fRecord.get());
  Show();
}

TextEditing::State TextEditing::GetState() { return {Text(), GetSelection()}; }

void TextEditing::SetState(State state) {
  // Text and bounds come first, since the record is built from both.
  Text() = std::move(state.text);
  UpdateBounds(fObject);
  MakeRecord(state.selection);
  Show();
}

void TextEditing::TextChanged() {
  TakeTextOf(fRecord.get(), Text());
  // Vertical units grow upwards, so the bottom is the top minus the height: text 40 pixels high
  // ends 40 pixels' worth of units below the top. A fixed height stays, however long the text is.
  if (!Text().hasFixedHeight)
    fObject.bounds.bottom =
        AddUnits(fObject.bounds.top, -int64_t{UnitsOfPixels(HeightOfText(fRecord.get()))});
  Show();
}

// The change works on the record, and TextChanged then copies the characters back; references are
// the part that a change alters in Text() itself. The state is taken first, as that is what
// undoing brings back.
template <class Change>
void TextEditing::Edit(const char* name, UndoSeries series, const Change& change) {
  State before = GetState();
  change();
  TextChanged();
  fSteps.Add(name, std::make_unique<Step>(*this, std::move(before)), series);
}

// References that the range touches go with it.
void TextEditing::Replace(PageTextRange range, const std::function<void()>& insert, int32_t count) {
  const auto length = static_cast<int32_t>(Text().text.size());
  const PageTextRange wide = WidenOverReferences(Text().references, range);
  // Asked before anything is altered, so a refusal leaves text and references alone. With 100
  // characters, 10 of them selected and 25 to come, the new length would be 115.
  if (length - wide.Length() + count > kLongestPageText) return SysBeep(2);
  ReplaceInReferences(Text().references, range, count);
  // The insertion works on the record's selection, so this decides what it replaces; count must be
  // the number of characters it puts in.
  TESetSelect(wide.start, wide.end, fRecord.get());
  insert();
}

void TextEditing::Insert(std::string_view text, const ChartReference* reference) {
  ChartObject::Text piece{.text = std::string(text)};
  if (reference) {
    piece.references = {*reference};
    // The reference covers the whole inserted text, wherever it stood before.
    piece.references[0].start = 0;
    piece.references[0].length = static_cast<int32_t>(text.size());
  }
  Insert(piece);
}

void TextEditing::Insert(const ChartObject::Text& piece) {
  const auto count = static_cast<int32_t>(piece.text.size());
  const std::string stored = piece.styles.empty() ? std::string() : StoredStyles(piece);
  const OwnedHandle styles(stored.empty() ? nullptr : NewHandleOf(stored.data(), stored.size()));
  Edit(kPasteName, kNoSeries, [&] {
    // Widened here as Replace does it, because the start is needed below to place the references.
    const PageTextRange range = WidenOverReferences(Text().references, GetSelection());
    const size_t before = Text().text.size();
    Replace(
        range,
        [&] {
          // TEInsert and TEStyleInsert put text in front of the selection and do not replace it,
          // so it is deleted first.
          TEDelete(fRecord.get());
          if (styles)
            TEStyleInsert(piece.text.data(), count,
                          reinterpret_cast<StyleScrapHandle>(styles.get()), fRecord.get());
          else
            TEInsert(piece.text.data(), count, fRecord.get());
        },
        count);
    // Replace may have refused, and then no references may be added. If 4 characters take the
    // place of 10 in a text of 100, the record must now hold 94.
    const bool isDone = static_cast<size_t>((*fRecord)->teLength) ==
                        before - static_cast<size_t>(range.Length()) + piece.text.size();
    if (!isDone) return;
    for (ChartReference placed : piece.references) {
      // Places in the piece count from its own start: 5 in a piece inserted at 20 becomes 25.
      placed.start += range.start;
      InsertReference(Text().references, std::move(placed));
    }
  });
}

// --- What the user does ---

bool TextEditing::Contains(DocPoint point) const {
  DocRect around = fObject.bounds;
  around.Grow(kMargin);
  return around.Contains(point);
}

void TextEditing::Click(VClic& click, DocPoint point) {
  const FrameRef area(&fArea);
  // After a click no end is fixed for Shift with the arrows, and what is typed next is a new step
  // for undo.
  fFixedEnd = -1;
  fSteps.EndSeries();
  {
    const InWindow port(fArea, fRecord.get(), fObject.bounds);
    TEClick(fArea.PlaceInWindow().ToPort(point), click.HasShiftKey(), fRecord.get());
  }
  // The area may have gone while TEClick tracked the mouse. Selecting again widens what was
  // clicked over references.
  if (area) Select(GetSelection());
}

// With Shift, the end that moves takes the selection along; values are passed as a whole.
void TextEditing::MoveCaret(bool selects, const std::function<void()>& move) {
  const PageTextRange before = GetSelection();
  // If 3 to 8 is selected and 8 is the fixed end, the start moves; otherwise the start stays and
  // the end moves.
  const bool movesStart = before.end == fFixedEnd;
  const int32_t fixed = movesStart ? before.end : before.start,
                moving = movesStart ? before.start : before.end;
  fSteps.EndSeries();
  // Leaves a bare caret at the moving end, since an arrow key would otherwise just collapse the
  // selection.
  if (selects) TESetSelect(moving, moving, fRecord.get());
  move();
  if (!selects) return Select(GetSelection());
  const int32_t place = GetSelection().start;
  // With a reference from 10 to 15, a fixed end at 7 and the other at 10, the right arrow gives
  // place 11, inside the reference; the selection then becomes 7 to 15.
  const PageTextRange passed = WidenOverReferences(Text().references, {place, place});
  const int32_t moved = place < moving ? passed.start : passed.end;
  fFixedEnd = fixed;
  Select({std::min(fixed, moved), std::max(fixed, moved)});
}

KeyResult TextEditing::HandleKey(VKeySwitch& key) {
  constexpr char16_t kBackspace = 8, kLeftArrow = 28, kForwardDelete = 127;
  const TEHandle record = fRecord.get();
  const int16_t code = key.GetKey();
  const bool isArrow = code >= kLeftKey && code <= kDownKey;
  if (key.HasCommandKey() && !isArrow) return kKeyNotUsed;
  if (isArrow) {
    constexpr char16_t kArrows[] = {kLeftArrow, kLeftArrow + 1, kLeftArrow + 2, kLeftArrow + 3};
    MoveCaret(key.HasShiftKey(),
              [&] { TEKey(static_cast<int16_t>(kArrows[code - kLeftKey]), record); });
    return kKeyUsed;
  }
  if (code == kHomeKey || code == kEndKey) {
    const int32_t place = code == kHomeKey ? 0 : (*record)->teLength;
    MoveCaret(key.HasShiftKey(), [&] { TESetSelect(place, place, record); });
    return kKeyUsed;
  }
  if (code == kDeleteKey || code == kForwardDeleteKey) {
    PageTextRange range = GetSelection();
    // A bare caret takes one neighbour: at 5, Backspace removes 4 to 5 and the other key 5 to 6.
    // At the ends of the text the range falls outside, and the key is used up without effect.
    if (range.Length() == 0)
      (code == kDeleteKey ? range.start : range.end) += code == kDeleteKey ? -1 : 1;
    if (range.start < 0 || range.end > (*record)->teLength) return kKeyUsed;
    // Deleting a selection is a step of its own, while single deletions join the series of typing.
    const bool wasRange = GetSelection().Length() > 0;
    const auto character = code == kDeleteKey ? kBackspace : kForwardDelete;
    Edit(kTypingName, wasRange ? kNoSeries : kTyping, [&] {
      Replace(
          range, [&] { TEKey(static_cast<int16_t>(character), record); }, 0);
    });
    return kKeyUsed;
  }
  // With Shift, Tab leaves the page.
  const bool isTab = code == kTabKey && !key.HasShiftKey();
  const char typed = code == kReturnKey ? '\r' : isTab ? '\t' : key.GetCharCode();
  // Compared as unsigned, because characters above 127 can be negative as char and would be taken
  // for control characters.
  const bool isText = code == kReturnKey || isTab || static_cast<unsigned char>(typed) >= ' ';
  if (!isText) return kKeyNotUsed;
  Edit(kTypingName, kTyping, [&] {
    Replace(
        GetSelection(), [&] { TEKey(static_cast<uint8_t>(typed), record); }, 1);
  });
  return kKeyUsed;
}

void TextEditing::SetFocused(bool focused) {
  fIsFocused = focused;
  if (focused)
    TEActivate(fRecord.get());
  else
    TEDeactivate(fRecord.get());
  Show();
}

void TextEditing::Idle() {
  if (!fIsFocused) return;
  // TEIdle makes the caret blink by drawing, so it needs the window's port and clip.
  const InWindow port(fArea, fRecord.get(), fObject.bounds);
  TEIdle(fRecord.get());
}

void TextEditing::Draw(const PagePlace& place) {
  DrawTextRecord(fRecord.get(), place.ToPort(fObject.bounds));
}

// --- Edit menu ---

int32_t TextEditing::GetEditState() const {
  const bool hasRange = GetSelection().Length() > 0;
  int32_t state = EditBit(kEditSelectAll);
  if (fSteps.CanUndo()) state |= EditBit(kEditUndo);
  if (fSteps.CanRedo()) state |= EditBit(kEditRedo);
  if (hasRange) state |= EditBit(kEditCut) | EditBit(kEditCopy) | EditBit(kEditClear);
  if (!ClipboardText("TEXT"_4).empty()) state |= EditBit(kEditPaste);
  return state;
}

void TextEditing::Copy() const {
  const PageTextRange range = GetSelection();
  ChartObject::Text piece;
  piece.text =
      Text().text.substr(static_cast<size_t>(range.start), static_cast<size_t>(range.Length()));
  piece.references = CopyReferences(Text().references, range);
  if (const OwnedHandle styles(reinterpret_cast<Handle>(TEGetStyleScrapHandle(fRecord.get())));
      styles)
    piece.styles = StylesFromStored({*styles, static_cast<size_t>(GetHandleSize(styles.get()))},
                                    std::endian::big);
  // TECopy puts new contents on the clipboard, so the values have to be added after it.
  TECopy(fRecord.get());
  AddValuesToClipboard(piece);
}

void TextEditing::DoEditCommand(EditCommand command) {
  const TEHandle record = fRecord.get();
  switch (command) {
    case kEditUndo: fSteps.Undo(); break;
    case kEditRedo: fSteps.Redo(); break;
    case kEditCopy: Copy(); break;
    case kEditCut:
    case kEditClear:
      // Copying has to come before the deletion, while the selection still holds the text.
      if (command == kEditCut) Copy();
      Edit(command == kEditCut ? kCutName : kClearName, kNoSeries, [&] {
        Replace(
            GetSelection(), [&] { TEDelete(record); }, 0);
      });
      break;
    case kEditPaste: {
      ChartArea& owner = fArea;
      const FrameRef area(&owner);
      // Text with values is preferred, as it brings its references along; plain text is the second
      // choice.
      const auto copied = TextWithValuesOnClipboard(owner.GetDocument().settings.showsValues);
      if (!area || owner.GetTextEditing() != this) break;  // its formulas have ended the writing
      if (copied) {
        Insert(*copied);
        break;
      }
      // Replace needs the length before the paste. TEStylePaste replaces the selection by itself,
      // so no deletion is needed as in Insert.
      const auto count = static_cast<int32_t>(ClipboardText("TEXT"_4).size());
      if (count == 0) break;
      Edit(kPasteName, kNoSeries, [&] {
        Replace(
            GetSelection(), [&] { TEStylePaste(record); }, count);
      });
      break;
    }
    case kEditSelectAll: Select({0, (*record)->teLength}); break;
  }
}

// --- Looks ---

void TextEditing::SetLook(Look look, const LookValue& value) {
  const TEHandle record = fRecord.get();
  // These looks belong to the object as a whole, not to characters. They go straight into fObject
  // without a step for undo here, and reach the document with Finish.
  if (look < Look::kFont) {
    SetLookOf(fObject, look, value);
    return Show();
  }
  if (look == Look::kJustification) {
    const int64_t side = value.number == 0 ? int64_t{kJustifyLeft} : value.number;
    return Edit(kStyleName, kNoSeries, [&] { TESetAlignment(static_cast<int16_t>(side), record); });
  }
  constexpr int16_t kModes[] = {kTEFont, kTESize, kTEFace, kTEColor};
  constexpr int64_t kFaceChange = kAddsFaces | kTakesFaces;
  const bool isFaceChange = look == Look::kFontFace && (value.number & kFaceChange) != 0;
  // A text object made for the moment turns the value into a TextStyle, so that SetLookOf does the
  // conversion here too. The flags for adding or taking faces are removed first; they become a
  // mode below.
  ChartObject one = MakeText({}, "", {});
  SetLookOf(one, look, isFaceChange ? LookValue{.number = value.number & ~kFaceChange} : value);
  const TextStyle& style = one.As<ChartObject::Text>()->styles[0].style;
  // The table relies on the order of the looks for characters, which starts with kFont.
  const int mode = kModes[static_cast<int>(look) - static_cast<int>(Look::kFont)] |
                   (isFaceChange ? kTEToggleFaces : 0);
  const auto change = [&] { TESetStyle(static_cast<int16_t>(mode), &style, false, record); };
  // Without a selection it is for what is typed next, and changes nothing yet.
  if (GetSelection().Length() == 0 && !Text().text.empty()) return change();
  Edit(kStyleName, kNoSeries, change);
}

CommonLook TextEditing::GetLook(Look look) const {
  if (look < Look::kFont || look == Look::kJustification)
    return GetCommonLook({std::make_shared<const ChartObject>(fObject)}, look);
  constexpr int16_t kModes[] = {kTEFont, kTESize, kTEFace, kTEColor};
  const int16_t mode = kModes[static_cast<int>(look) - static_cast<int>(Look::kFont)];
  // Goes in as the question and comes back as the answer: TEContinuousStyle clears the bit if the
  // attribute varies within the selection, so an unchanged mode means one common look.
  int16_t common = mode;
  TextStyle style;
  TEContinuousStyle(&common, &style, fRecord.get());
  ChartObject one = MakeText({}, "", style);
  return {common == mode ? CommonLook::kOne : CommonLook::kMixed, *zv::GetLook(one, look)};
}

}  // namespace zv
