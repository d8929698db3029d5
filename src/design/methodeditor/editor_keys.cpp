/*
 * Turns keys and Edit commands into changes of the document, its selection and the list of names.
 * A key goes first to the open list, then to the caret moves, then to the editing keys, and at
 * last counts as typed text; what nobody uses is handed back to the caller. Typing and deleting
 * refill an open list from the word before the caret, and a pause in typing may show a single
 * completion as a tip. fGoalX carries the horizontal place from one vertical move to the next and
 * is dropped by other keys. The host is optional: without it there are no macros, no checking and
 * no history of copies.
 */
#include <algorithm>

#include "design/methodeditor/caret_moves.h"
#include "design/methodeditor/edit_commands.h"
#include "design/methodeditor/editor_view.h"
#include "design/methodeditor/macro_list.h"
#include "design/methodeditor/shared_texts.h"
#include "design/methodeditor/text_geometry.h"
#include "lang/tokens/method_styles.h"
#include "lang/tokens/plugin_help.h"
#include "lang/tokens/token_check.h"
#include "lang/tokens/token_text.h"
#include "platform/base/clock.h"
#include "platform/ui/sound.h"
#include "shell/tip_window.h"
#include "toolbox/core/text_compare.h"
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
  // The text goes through VText into the program's own characters before it reaches the document,
  // so what the user sees is what a later save can keep.
  const VText unicode(text);
  return std::string(ByteView(unicode));
}

}  // namespace

// A key can reach the host, which may close the window, so self is tested before a member is
// touched again. Scrolling waits until the key is done and the selection is final.
KeyResult ME_EditorView::HandleKey(VKeySwitch& key) {
  const FrameRef self(this);
  const KeyResult result = TakeKey(key);
  if (self && fScrollsToSelection) ScrollToSelection();
  return result;
}

KeyResult ME_EditorView::TakeKey(const VKeySwitch& key) {
  // The open list must come first, or the arrow keys, Return and Tab would act on the text beneath
  // it. A key it does not use goes on as if there were no list.
  if (fNames.IsOpen()) {
    if (const KeyResult result = HandleListKey(key); result != kKeyNotUsed) return result;
  }
  const bool isVertical = key.GetKey() == kUpKey || key.GetKey() == kDownKey;
  // Any key but up and down gives up the remembered horizontal place; the next vertical move then
  // starts from where the caret is.
  if (!isVertical) fGoalX.reset();
  if (MoveByKey(key)) {
    fNames.Close();
    return kKeyUsed;
  }
  const CaretUnit unit = key.HasCommandKey() ? CaretUnit::kWord : CaretUnit::kCharacter;
  switch (key.GetKey()) {
    case kDeleteKey:
      BeepUnless(DeleteText(fDocument, CaretWay::kBack, unit));
      // The word before the caret has become shorter, so the list is made anew and may hold more
      // names.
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
      // Return with Command acts as Enter and has the method checked.
      [[fallthrough]];
    case kEnterKey:
      if (fHost) fHost->CheckMethod();
      return kKeyUsed;
    case kTabKey:
      if (!fDocument.isEditable) return kKeyNotUsed;  // it leads on through the dialog
      // Shift-Tab asks the host to leave the text. Without a host the key is still used up and
      // types nothing.
      if (!key.HasShiftKey())
        CompleteName();
      else if (fHost)
        fHost->LeaveText();
      return kKeyUsed;
    case kF1Key: ShowCommandHelp(); return kKeyUsed;
    // An open list has taken Escape already; here it is left to whatever surrounds the text.
    case kEscapeKey: return kKeyNotUsed;
    default: return TakeTypedText(key) ? kKeyUsed : kKeyNotUsed;
  }
}

// That of the bracket or quotation mark that was typed.
void ME_EditorView::ShowOpening() {
  // The caret already stands behind the typed sign. Without an opening the match counts as off and
  // nothing flashes. With an opening at column 4 and the caret at 9, kOpening flashes columns 4 to
  // 5 and kWholeRange 4 to 9.
  const TextPlace behind = fDocument.GetCaret();
  const std::optional<TextPlace> opening = FindOpeningOf(fDocument, behind);
  const BracketMatch match = opening ? GetBracketMatch() : BracketMatch::kOff;
  if (match == BracketMatch::kOff) return;
  const TextPlace end =
      match == BracketMatch::kOpening ? TextPlace{opening->line, opening->column + 1} : behind;
  fFlash.Begin({*opening, end});
}

// --- Names that may be meant ---

namespace {

// Gives a view into the line, not a copy, so it must be used before the text changes. With a start
// of 4 and the caret at 7 it holds the three characters from column 4.
std::string_view WordBefore(const ME_Document& document, TextPlace caret) {
  const std::string_view line = document.TextOf(caret.line);
  const int32_t start = StartOfPartialName(line, caret.column);
  return line.substr(static_cast<size_t>(start), static_cast<size_t>(caret.column - start));
}

// With the macros whose abbreviations begin so.
CTipInfoArray CompletionsOf(const ME_Document& document, bool withMacros) {
  const std::string_view word = WordBefore(document, document.GetCaret());
  CTipInfoArray tips = FindCompletions(word, document.Home()), macros;
  constexpr size_t kFewest = 2;
  // Macros join from two typed characters on, as one letter would match too many. The index i is
  // stored in the entry and later tells TakeSelectedName which macro to insert.
  for (int32_t i = 0; withMacros && word.size() >= kFewest && i < std::ssize(Macros()); ++i) {
    const ME_Macro& macro = Macros()[static_cast<size_t>(i)];
    if (macro.isOffered && BeginsWithText(macro.abbreviation, word))
      macros.push_back({.text = "<" + macro.name + ">", .macro = i});
  }
  AddGroup(tips, std::move(macros));
  return tips;
}

}  // namespace

// Macros are listed only when there is a host, because only the host can insert them.
void ME_EditorView::ListNames() { fNames.Open(CompletionsOf(fDocument, fHost != nullptr)); }

// Beside the caret, when there is only one and the user stops typing.
void ME_EditorView::ShowCompletionTip() {
  // The time is cleared first, so one pause leads to at most one attempt, whatever the tests below
  // decide.
  fTipTime.reset();
  const TextPlace caret = fDocument.GetCaret();
  if (fDocument.GetTypedLine() != caret.line || !fDocument.GetSelection().IsEmpty()) return;
  const CTipInfoArray tips = CompletionsOf(fDocument, fHost != nullptr);
  // Nothing shows when several names fit or when the only one is already typed in full.
  if (tips.size() != 1 || AreTextsEqual(tips[0].text, WordBefore(fDocument, caret))) return;
  const VRect place = CaretRect(*TextMeasure(GetWindowRef()), caret);
  int32_t h, v;
  GetScreenOrigin(h, v);
  Rect beside;
  VRect(h + place.GetX(), v + place.GetY(), 1, fLineHeight).ToQDRect(beside);
  ShowTip(PStr<255>(tips[0].text), beside, TipOf::kCaret);
}

// On the command at the caret, or the first one that is selected.
void ME_EditorView::ShowCommandHelp() {
  const auto [start, end] = fDocument.GetSelection();
  CParser parser;
  parser.Lex(fDocument.Home(), fDocument.TextOf(start.line));
  const std::vector<TokenRecord> tokens =
      parser.tokens ? ReadTokens(parser.tokens.get()) : std::vector<TokenRecord>();
  // Tokens and runs are walked in parallel, so the shorter of the two sets the end. A run that
  // ends exactly at the caret still counts: with a command in columns 0 to 5, the caret at 5 finds
  // it and at 6 does not.
  for (size_t i = 0; i < std::min(tokens.size(), parser.runs.size()); ++i) {
    const bool isBehind = parser.runs[i].end < start.column;
    const int16_t command = tokens[i].kind == kCommandToken ? tokens[i].number
                            : tokens[i].kind == kPluginCommandToken
                                ? GetHelpNumber(FindStoredPluginCommand(tokens[i].text))
                                : int16_t{0};
    if (command == 0 || isBehind) continue;
    if (parser.runs[i].start > (start == end ? start.column : end.column)) break;
    if (fHost) fHost->ShowHelpOn(command);
    return;
  }
  SysBeep(1);
}

void ME_EditorView::CompleteName() {
  if (!fDocument.isEditable || !GetMethodEditorSettings().completesNames) return SysBeep(1);
  ListNames();
  // A single match is inserted at once; with several the list stays open for the user to choose.
  if (fNames.HasOne()) TakeSelectedName();
  Refresh(Redraw::kLater);
}

// Returns kKeyNotUsed for keys that must still act on the text, even where they have just taken a
// name.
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
      // The first sign behind a name takes it, and so does a command.
      if (const UniChar c = key.GetCharacter();
          key.HasCommandKey() || c == '(' || c == ')' || c == ':' || c == ';')
        TakeSelectedName();
      // The sign itself is not part of the name. TakeKey goes on with it, so "(" is typed behind
      // the completed name.
      return kKeyNotUsed;
  }
  Refresh(Redraw::kLater);
  return kKeyUsed;
}

void ME_EditorView::TakeSelectedName() {
  // Copied before the list closes, since the entry is needed after that.
  const CTipInfo tip = fNames.Selected();
  fNames.Close();
  const TextPlace caret = fDocument.GetCaret();
  const int32_t start = StartOfPartialName(fDocument.TextOf(caret.line), caret.column);
  const TextRange word{{caret.line, start}, caret};
  // No test of fHost is needed: entries with a macro get into the list only when there is a host.
  if (tip.macro >= 0) return fHost->InsertMacro(word, tip.macro);
  TextEdit edit(fDocument, "Completion");
  if (edit) edit.Replace(word, tip.text);
}

bool ME_EditorView::TakeTypedText(const VKeySwitch& key) {
  // Control characters and keys with Command are no text. False hands them back unused.
  if (key.HasCommandKey() || key.GetCharacter() < u' ') return false;
  const bool isDigit = key.GetCharacter() >= u'0' && key.GetCharacter() <= u'9';
  // Used up without typing anything, so that the digit does not also land in the text.
  if (isDigit && key.HasOptionKey() && !key.HasShiftKey()) return true;  // of the clipboards
  BeepUnless(TypeText(fDocument, ProgramText(key.GetTypedText())));
  if (fNames.IsOpen()) ListNames();
  ShowOpening();
  constexpr uint32_t kRest = 90;
  // Each typed character moves the time on by 90 ticks, about a second and a half, so the tip
  // waits for a real pause.
  if (GetMethodEditorSettings().completesNames) fTipTime = TickCount() + kRest;
  return true;
}

bool ME_EditorView::MoveByKey(const VKeySwitch& key) {
  const bool extends = key.HasShiftKey(), isFar = key.HasCommandKey();
  const CaretUnit unit = isFar ? CaretUnit::kWord : CaretUnit::kCharacter;
  // A page keeps one line of the old view: a height of 300 with lines of 15 scrolls by 285. In a
  // view of 20 it still scrolls one whole line, 15.
  const int32_t page = std::max(GetHeight() - fLineHeight, fLineHeight);
  switch (key.GetKey()) {
    case kLeftKey: BeepUnless(MoveCaret(fDocument, CaretWay::kBack, unit, extends)); return true;
    case kRightKey:
      BeepUnless(MoveCaret(fDocument, CaretWay::kForward, unit, extends));
      return true;
    case kUpKey: BeepUnless(MoveVertically(-1, extends)); return true;
    case kDownKey: BeepUnless(MoveVertically(1, extends)); return true;
    // The page keys scroll the view and leave the caret where it is.
    case kPageUpKey: HandleMessage(this, kScrollV, -page); return true;
    case kPageDownKey: HandleMessage(this, kScrollV, page); return true;
    case kHomeKey: MoveToEdge(fDocument, CaretWay::kBack, isFar, extends); return true;
    case kEndKey: MoveToEdge(fDocument, CaretWay::kForward, isFar, extends); return true;
    default: return false;
  }
}

// The caret keeps to its column, also past shorter lines.
bool ME_EditorView::MoveVertically(int32_t rows, bool extends) {
  // Without a window nothing can be measured; true keeps the caller from beeping.
  if (!GetWindowRef()) return true;
  TextMeasure painter(GetWindowRef());
  const TextPlace caret =
      StartOfMove(fDocument, rows < 0 ? CaretWay::kBack : CaretWay::kForward, extends);
  // The goal is kept with the scrolled distance added, so it stays valid when the view scrolls
  // between two keys. A caret at 120 in a view scrolled by 40 gives 160; the distance comes off
  // again below, with the left edge of the new line.
  if (!fGoalX) fGoalX = CaretRect(*painter, caret).GetX() + static_cast<int32_t>(GetScrollH());
  const LineRows& shown = fDocument.Rows();
  // Counts in shown rows, not lines, so folded blocks are stepped over. On the first or last row
  // the clamp keeps the caret in its row.
  const int32_t row = std::clamp(shown.RowOf(caret.line) + rows, 0, shown.Count() - 1);
  const int32_t line = shown.LineAt(row);
  const int32_t x = *fGoalX - static_cast<int32_t>(GetScrollH()) - TextLeft(line);
  return MoveTo(fDocument, {line, ColumnAt(*painter, *fDocument.Line(line).content, x)}, extends);
}

// --- The Edit menu ---

void ME_EditorView::CopyToClipboard() {
  // The selection is copied twice: as code for other methods and as plain text for other programs.
  const CopiedCode code = CopySelection(fDocument);
  if (fHost) PushCopyHistory(code);
  PutCodeOnClipboard(code, VText(PView(CopyForOtherPrograms(fDocument))));
}

void ME_EditorView::PasteFromClipboard() {
  const std::string text = GetCodeOfClipboard(fDocument.Home());
  if (!text.empty()) BeepUnless(PasteText(fDocument, text));
}

intptr_t ME_EditorView::HandleMessage(VObject* sender, int32_t message, intptr_t parameter) {
  switch (message) {
    case kEditUndo: fDocument.Undo(); return 1;
    case kEditRedo: fDocument.Redo(); return 1;
    case kEditCut:
      // The copy must come first, as clearing removes the selection it reads.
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

// Builds one bit for each Edit command that can run now. Menu state and execution both test these
// bits, so a new condition belongs here.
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
  allow(kEditPaste, mayChange && MayPaste({kMacText, kUnicodeText}));
  allow(kEditClear, mayChange && hasSelection);
  // In an empty text the end is also the start, and there is nothing to select.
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
