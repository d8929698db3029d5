#include "design/methodeditor/caret_moves.h"
#include "design/methodeditor/edit_commands.h"
#include "design/methodeditor/editor_view.h"
#include "design/methodeditor/text_geometry.h"
#include "lang/tokens/method_styles.h"
#include "platform/ui/sound.h"
#include "toolbox/system/files/clipboard.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

constexpr OSType kUnicodeText = "utxt"_4, kMacText = "TEXT"_4;

void BeepUnless(bool done) {
  if (!done) SysBeep(1);
}

// What the program's characters lack shows as what will be stored.
std::string ProgramText(std::u16string_view text) {
  const VText unicode(text);
  return std::string(ByteView(unicode));
}

}  // namespace

KeyResult ME_EditorView::HandleKey(VKeySwitch& key) {
  const FrameRef self(this);
  const KeyResult result = TakeKey(key);
  if (self && fScrollsToSelection) ScrollToSelection();
  return result;
}

KeyResult ME_EditorView::TakeKey(const VKeySwitch& key) {
  if (fNames.IsOpen()) {
    if (const KeyResult result = HandleListKey(key); result != kKeyNotUsed) return result;
  }
  const bool isVertical = key.GetKey() == kUpKey || key.GetKey() == kDownKey;
  if (!isVertical) fGoalX.reset();
  if (MoveByKey(key)) {
    fNames.Close();
    return kKeyUsed;
  }
  const CaretUnit unit = key.HasCommandKey() ? CaretUnit::kWord : CaretUnit::kCharacter;
  switch (key.GetKey()) {
    case kDeleteKey:
      BeepUnless(DeleteText(fDocument, CaretWay::kBack, unit));
      if (fNames.IsOpen()) ListNames();
      return kKeyUsed;
    case kForwardDeleteKey:
      BeepUnless(DeleteText(fDocument, CaretWay::kForward, unit));
      return kKeyUsed;
    case kReturnKey:
      // Many keyboards have no Enter.
      if (!key.HasCommandKey()) {
        BeepUnless(TypeText(fDocument, "\r"));
        return kKeyUsed;
      }
      [[fallthrough]];
    case kEnterKey:
      if (fHost) fHost->CheckMethod();
      return kKeyUsed;
    case kTabKey: CompleteName(); return kKeyUsed;
    case kEscapeKey: return kKeyNotUsed;
    default: return TakeTypedText(key) ? kKeyUsed : kKeyNotUsed;
  }
}

// That of the bracket or quotation mark that was typed.
void ME_EditorView::ShowOpening() {
  const TextPlace behind = fDocument.GetCaret();
  const std::optional<TextPlace> opening = FindOpeningOf(fDocument, behind);
  const BracketMatch match = opening ? GetBracketMatch() : BracketMatch::kOff;
  if (match == BracketMatch::kOff) return;
  const TextPlace end =
      match == BracketMatch::kOpening ? TextPlace{opening->line, opening->column + 1} : behind;
  fFlash.Begin({*opening, end});
}

// --- Names that may be meant ---

void ME_EditorView::ListNames() {
  const TextPlace caret = fDocument.GetCaret();
  const std::string_view line = fDocument.TextOf(caret.line);
  const int32_t start = StartOfPartialName(line, caret.column);
  fNames.Open(FindCompletions(
      line.substr(static_cast<size_t>(start), static_cast<size_t>(caret.column - start)),
      fDocument.Home()));
}

void ME_EditorView::CompleteName() {
  if (!fDocument.isEditable || !GetMethodEditorSettings().completesNames) return SysBeep(1);
  ListNames();
  if (fNames.HasOne()) TakeSelectedName();
  Refresh(Redraw::kLater);
}

KeyResult ME_EditorView::HandleListKey(const VKeySwitch& key) {
  constexpr int32_t kPage = 9;
  switch (key.GetKey()) {
    case kUpKey: fNames.Move(-1); break;
    case kDownKey: fNames.Move(1); break;
    case kPageUpKey: fNames.Move(-kPage); break;
    case kPageDownKey: fNames.Move(kPage); break;
    case kReturnKey:
    case kEnterKey:
    case kTabKey: TakeSelectedName(); break;
    case kEscapeKey: fNames.Close(); break;
    default:
      // The first sign behind a name takes it.
      if (const UniChar c = key.GetCharacter(); c == '(' || c == ')' || c == ':' || c == ';')
        TakeSelectedName();
      return kKeyNotUsed;
  }
  Refresh(Redraw::kLater);
  return kKeyUsed;
}

void ME_EditorView::TakeSelectedName() {
  const CTipInfo tip = fNames.Selected();
  fNames.Close();
  const TextPlace caret = fDocument.GetCaret();
  const int32_t start = StartOfPartialName(fDocument.TextOf(caret.line), caret.column);
  TextEdit edit(fDocument, "Completion");
  if (edit) edit.Replace({{caret.line, start}, caret}, tip.text);
}

bool ME_EditorView::TakeTypedText(const VKeySwitch& key) {
  if (key.HasCommandKey() || key.GetCharacter() < u' ') return false;
  BeepUnless(TypeText(fDocument, ProgramText(key.GetTypedText())));
  if (fNames.IsOpen()) ListNames();
  ShowOpening();
  return true;
}

bool ME_EditorView::MoveByKey(const VKeySwitch& key) {
  const bool extends = key.HasShiftKey(), isFar = key.HasCommandKey();
  const CaretUnit unit = isFar ? CaretUnit::kWord : CaretUnit::kCharacter;
  const int32_t page = std::max(GetHeight() / fLineHeight - 1, 1);
  switch (key.GetKey()) {
    case kLeftKey: BeepUnless(MoveCaret(fDocument, CaretWay::kBack, unit, extends)); return true;
    case kRightKey:
      BeepUnless(MoveCaret(fDocument, CaretWay::kForward, unit, extends));
      return true;
    case kUpKey: BeepUnless(MoveVertically(-1, extends)); return true;
    case kDownKey: BeepUnless(MoveVertically(1, extends)); return true;
    case kPageUpKey: MoveVertically(-page, extends); return true;
    case kPageDownKey: MoveVertically(page, extends); return true;
    case kHomeKey: MoveToEdge(fDocument, CaretWay::kBack, isFar, extends); return true;
    case kEndKey: MoveToEdge(fDocument, CaretWay::kForward, isFar, extends); return true;
    default: return false;
  }
}

// The caret keeps to its column, also past shorter lines.
bool ME_EditorView::MoveVertically(int32_t rows, bool extends) {
  if (!GetWindowRef()) return true;
  TextMeasure painter(GetWindowRef());
  const TextPlace caret = fDocument.GetCaret();
  if (!fGoalX) fGoalX = CaretRect(*painter, caret).GetX() + static_cast<int32_t>(GetScrollH());
  const LineRows& shown = fDocument.Rows();
  const int32_t row = std::clamp(shown.RowOf(caret.line) + rows, 0, shown.Count() - 1);
  const int32_t line = shown.LineAt(row);
  const int32_t x = *fGoalX - static_cast<int32_t>(GetScrollH()) - TextLeft(line);
  return MoveTo(fDocument, {line, ColumnAt(*painter, *fDocument.Line(line).content, x)}, extends);
}

// --- The Edit menu ---

void ME_EditorView::CopyToClipboard() {
  const VText text{PView(CopySelection(fDocument))};
  const UniView unicode(text);
  const ByteView mac(text);
  const std::u16string_view characters = unicode;
  const std::string_view bytes = mac;
  ClearClipboard();
  PutClipboardData(static_cast<int32_t>(characters.size() * sizeof(UniChar)), kUnicodeText,
                   characters.data());
  PutClipboardData(static_cast<int32_t>(bytes.size()), kMacText, bytes.data());
}

void ME_EditorView::PasteFromClipboard() {
  const OwnedHandle data(NewHandleOf("", 0));
  if (!data) return;
  if (const int32_t size = GetClipboardData(data.get(), kUnicodeText); size > 0) {
    const std::u16string text(reinterpret_cast<const UniChar*>(*data),
                              size_t(size) / sizeof(UniChar));
    BeepUnless(PasteText(fDocument, ProgramText(text)));
  } else if (const int32_t bytes = GetClipboardData(data.get(), kMacText); bytes > 0) {
    BeepUnless(PasteText(fDocument, {*data, static_cast<size_t>(bytes)}));
  }
}

intptr_t ME_EditorView::HandleMessage(VObject* sender, int32_t message, intptr_t parameter) {
  switch (message) {
    case kEditUndo: fDocument.Undo(); return 1;
    case kEditRedo: fDocument.Redo(); return 1;
    case kEditCut:
      CopyToClipboard();
      ClearSelection(fDocument, "Cut");
      return 1;
    case kEditCopy: CopyToClipboard(); return 1;
    case kEditPaste: PasteFromClipboard(); return 1;
    case kEditClear: ClearSelection(fDocument); return 1;
    case kEditSelectAll: fDocument.Select({}, fDocument.End()); return 1;
    default: return VScrolledView::HandleMessage(sender, message, parameter);
  }
}

int32_t ME_EditorView::GetEditState() {
  const bool mayChange = fDocument.isEditable, hasSelection = !fDocument.GetSelection().IsEmpty();
  int32_t state = 0;
  const auto allow = [&](EditCommand command, bool isPossible) {
    if (isPossible) state |= EditBit(command);
  };
  allow(kEditUndo, mayChange && fDocument.Steps().CanUndo());
  allow(kEditRedo, mayChange && fDocument.Steps().CanRedo());
  allow(kEditCut, mayChange && hasSelection);
  allow(kEditCopy, hasSelection);
  allow(kEditPaste,
        mayChange && (ClipboardHasFlavor(kMacText) || ClipboardHasFlavor(kUnicodeText)));
  allow(kEditClear, mayChange && hasSelection);
  allow(kEditSelectAll, fDocument.End() != TextPlace{});
  return state;
}

void ME_EditorView::GetUndoText(VString& text) const {
  text = VText(PView(fDocument.Steps().GetUndoName()));
}
void ME_EditorView::GetRedoText(VString& text) const {
  text = VText(PView(fDocument.Steps().GetRedoName()));
}

}  // namespace zv
