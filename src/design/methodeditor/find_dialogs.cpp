#include "design/methodeditor/find_dialogs.h"

#include "shell/dialog_class.h"

namespace zv {
namespace {

constexpr char kFind[] = "cFind", kReplace[] = "cReplace", kWhole[] = "bWhole", kCase[] = "bCase",
               kUp[] = "dUp", kDown[] = "dDown", kOK[] = "bOK", kReplaceAll[] = "bReplaceAll";

class ME_FindReplaceDialog final : public ADialZv {
 public:
  ME_FindReplaceDialog(const char* form, bool replaces, std::string_view proposal)
      : ADialZv(form), fReplaces(replaces), fFind(proposal.empty() ? gFindState.find : proposal) {}

  FindAnswer Answer() const { return fAnswer; }

 private:
  void BeforeOpen() override {
    SetDialogTextVariable(Context(), kFind, PStr<255>(fFind));
    if (fReplaces) SetDialogTextVariable(Context(), kReplace, PStr<255>(gFindState.replace));
    SetDialogNumVariable(Context(), kWhole, gFindState.isWholeWord);
    SetDialogNumVariable(Context(), kCase, gFindState.matchesCase);
    SetDialogNumVariable(Context(), kDown, gFindState.way == CaretWay::kForward);
    SetDialogNumVariable(Context(), kUp, gFindState.way == CaretWay::kBack);
  }
  void InitObjects() override {
    GotoDialogObject(Context(), kFind);
    UpdateButtons();
  }
  void HandleDialogEvent(PView, int32_t) override { UpdateButtons(); }

  int32_t HandleHit(DialogHit& hit) override {
    if (!hit.ended || hit.cancelled) return 0;
    gFindState.find = TextOf(kFind);
    if (fReplaces) gFindState.replace = TextOf(kReplace);
    gFindState.isWholeWord = GetDialogNumVariable(Context(), kWhole) != 0;
    gFindState.matchesCase = GetDialogNumVariable(Context(), kCase) != 0;
    gFindState.way = GetDialogNumVariable(Context(), kUp) ? CaretWay::kBack : CaretWay::kForward;
    fAnswer = IsHitObject(kReplaceAll) ? FindAnswer::kReplaceAll : FindAnswer::kFind;
    return 1;
  }

  std::string TextOf(const char* name) {
    PStr<255> text;
    GetEditedText(name, text);
    return std::string(text.View());
  }
  void UpdateButtons() {
    const bool hasText = !TextOf(kFind).empty();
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

FindAnswer AskWhatToFind(std::string_view proposal) { return Ask("ME_Find", false, proposal); }
FindAnswer AskWhatToReplace(std::string_view proposal) {
  return Ask("ME_FindReplace", true, proposal);
}

bool FindNext(ME_Document& document, CaretWay way) {
  const bool isForward = way == CaretWay::kForward;
  const auto [start, end] = document.GetSelection();
  const SearchPattern pattern = gFindState.Pattern();
  auto found = FindText(document, pattern, isForward ? end : start, way);
  if (!found) found = FindText(document, pattern, isForward ? TextPlace{} : document.End(), way);
  if (found) document.Select(found->start, found->end);
  return found.has_value();
}

bool FindSelection(ME_Document& document, CaretWay way) {
  const TextRange range = document.GetSelection();
  if (range.IsEmpty() || range.start.line != range.end.line) return false;
  gFindState = {.find = document.GetSelectedText(), .replace = gFindState.replace};
  return FindNext(document, way);
}

bool ReplaceNext(ME_Document& document, CaretWay way) {
  if (!document.isEditable || !FindNext(document, way)) return false;
  TextEdit edit(document, "Replace");
  edit.Replace(document.GetSelection(), gFindState.replace);
  return true;
}

}  // namespace zv
