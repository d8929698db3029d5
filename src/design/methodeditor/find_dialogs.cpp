/*
 * Asks what to find or replace and carries out single searches in a document. One dialog class
 * serves two forms and writes the user's choices to gFindState only when he confirms. FindNext,
 * FindSelection and ReplaceNext read that state, so a search can be repeated without asking.
 * Replacing everything is only reported as an answer and left to the caller.
 */
#include "design/methodeditor/find_dialogs.h"

#include <algorithm>
#include <vector>

#include "design/common/search_history.h"
#include "lang/values/array_value.h"
#include "shell/dialog_class.h"

namespace zv {
namespace {

std::vector<PStr<255>> gReplacements;  // the newest first

constexpr char kFind[] = "cFind", kReplace[] = "cReplace", kWhole[] = "bWhole", kCase[] = "bCase",
               kUp[] = "dUp", kDown[] = "dDown", kOK[] = "bOK", kReplaceAll[] = "bReplaceAll";

// BeforeOpen fills the variables, InitObjects sets the focus and the buttons, and HandleHit takes
// the result. A proposal replaces the last text in the dialog alone; gFindState keeps the old one
// if the user cancels.
class ME_FindReplaceDialog final : public ADialZv {
 public:
  ME_FindReplaceDialog(const char* form, bool replaces, std::string_view proposal)
      : ADialZv(form), fReplaces(replaces), fFind(proposal.empty() ? gFindState.find : proposal) {}

  FindAnswer Answer() const { return fAnswer; }

 private:
  void BeforeOpen() override {
    DefineDialogVariable(Context(), kFind, ChoiceOfTexts(fFind, FindHistory()), true);
    if (fReplaces)
      DefineDialogVariable(Context(), kReplace, ChoiceOfTexts(gFindState.replace, gReplacements),
                           true);
    SetDialogNumVariable(Context(), kWhole, gFindState.isWholeWord);
    SetDialogNumVariable(Context(), kCase, gFindState.matchesCase);
    // The way is shown by two opposite variables; HandleHit needs to read only one of them.
    SetDialogNumVariable(Context(), kDown, gFindState.way == CaretWay::kForward);
    SetDialogNumVariable(Context(), kUp, gFindState.way == CaretWay::kBack);
  }
  void InitObjects() override {
    GotoDialogObject(Context(), kFind);
    UpdateButtons();
  }
  // Any event may have changed the text, so the buttons are checked after each.
  void HandleDialogEvent(PView, int32_t) override { UpdateButtons(); }

  int32_t HandleHit(DialogHit& hit) override {
    // Nothing has been stored yet at this point, so a cancelled dialog leaves both gFindState and
    // the answer kCancelled as they were.
    if (!hit.ended || hit.cancelled) return 0;
    // The text to find is stored before KeepReplacement, which looks at it to decide whether
    // replacing can be repeated.
    gFindState.find = TextOf(kFind);
    AddToFindHistory(gFindState.find);
    if (fReplaces) KeepReplacement(TextOf(kReplace));
    gFindState.isWholeWord = GetDialogNumVariable(Context(), kWhole) != 0;
    gFindState.matchesCase = GetDialogNumVariable(Context(), kCase) != 0;
    gFindState.way = GetDialogNumVariable(Context(), kUp) ? CaretWay::kBack : CaretWay::kForward;
    fAnswer = IsHitObject(kReplaceAll) ? FindAnswer::kReplaceAll : FindAnswer::kFind;
    return 1;
  }

  static void KeepReplacement(const std::string& text) {
    constexpr size_t kMost = 15;
    gFindState.replace = text;
    gFindState.canReplaceAgain = !gFindState.find.empty();
    const bool isKnown = std::ranges::any_of(
        gReplacements, [&text](const PStr<255>& known) { return known.View() == text; });
    // An empty replacement is valid, as it deletes what is found, but it is no use in the list. A
    // known text keeps its old position; a sixteenth one pushes out the oldest.
    if (text.empty() || isKnown) return;
    gReplacements.insert(gReplacements.begin(), PStr<255>(text));
    if (gReplacements.size() > kMost) gReplacements.pop_back();
  }

  std::string TextOf(const char* name) {
    PStr<255> text;
    GetEditedText(name, text);
    return std::string(text.View());
  }
  void UpdateButtons() {
    const bool hasText = !TextOf(kFind).empty();
    // A form need not have both buttons, so each is looked for before it is switched.
    for (const char* button : {kOK, kReplaceAll})
      if (DialogVariableExists(Context(), button)) EnableVariable(button, hasText);
  }

  const bool fReplaces;
  const std::string fFind;
  FindAnswer fAnswer = FindAnswer::kCancelled;
};

FindAnswer Ask(const char* form, bool replaces, std::string_view proposal) {
  ME_FindReplaceDialog dialog(form, replaces, proposal);
  dialog.DoModal();
  return dialog.Answer();
}

}  // namespace

OwnedValue ChoiceOfTexts(std::string_view text, std::span<const PStr<255>> history) {
  OwnedValue texts;
  InitTextArrayValue(texts);
  // The history goes behind element 0: text "abc" with history "x", "y" gives "abc", "x", "y".
  for (const PStr<255>& known : history) AppendTextArrayElement(texts, known.View());
  SetTextArrayElement(texts, 0, text);
  return texts;
}

FindAnswer AskWhatToFind(std::string_view proposal) { return Ask("ME_Find", false, proposal); }
FindAnswer AskWhatToReplace(std::string_view proposal) {
  return Ask("ME_FindReplace", true, proposal);
}

bool FindNext(ME_Document& document, CaretWay way) {
  const bool isForward = way == CaretWay::kForward;
  const auto [start, end] = document.GetSelection();
  const SearchPattern pattern = gFindState.Pattern();
  // Starting behind the selection, or before it when going back, keeps the search from meeting the
  // selected text again.
  auto found = FindText(document, pattern, isForward ? end : start, way);
  // The second search starts at the far end and may come back to the selection itself, so a sole
  // match that is already selected still counts as found. With no match the selection stays.
  if (!found) found = FindText(document, pattern, isForward ? TextPlace{} : document.End(), way);
  if (found) document.Select(found->start, found->end);
  return found.has_value();
}

bool FindSelection(ME_Document& document, CaretWay way) {
  const TextRange range = document.GetSelection();
  // A selection that is empty or runs over several lines is refused before gFindState is touched.
  if (range.IsEmpty() || range.start.line != range.end.line) return false;
  gFindState.find = document.GetSelectedText();
  // These settings stay for later searches too, and the dialog will show them. The way is only
  // passed on, not kept.
  gFindState.isWholeWord = gFindState.matchesCase = false;
  AddToFindHistory(gFindState.find);
  return FindNext(document, way);
}

// Not again from the other end, where it would meet what it has written.
bool ReplaceNext(ME_Document& document, CaretWay way) {
  const bool isForward = way == CaretWay::kForward;
  const auto [start, end] = document.GetSelection();
  // The search starts beyond the selection, so selected text is not itself replaced; the next
  // match is.
  const auto found = FindText(document, gFindState.Pattern(), isForward ? end : start, way);
  if (!document.isEditable || !found) return false;
  document.Select(found->start, found->end);
  TextEdit edit(document, "Replace");
  edit.Replace(*found, gFindState.replace);
  // Going back, the caret must stand before the new text. If "a" becomes "aa", the next search
  // would otherwise find an "a" in what was just written.
  if (!isForward) edit.selection.SetCaret(found->start);
  return true;
}

}  // namespace zv
