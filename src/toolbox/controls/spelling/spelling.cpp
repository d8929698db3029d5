/*
 * Takes the user through the misspelt words of a text, one by one. CheckSpelling lets the checker
 * find the first and opens the window if there is one. ObjectHit and OnEvent13 turn buttons and
 * list rows into calls on the checker; GoOn then has it find the next word, and ShowWord refills
 * the fields. The checker keeps the place in the text, so a word must have been found before the
 * window opens.
 */
#include "toolbox/controls/spelling/spelling.h"

#include "platform/ui/ui_windows.h"
#include "toolbox/controls/dialogs/dialog.h"
#include "toolbox/controls/spelling/spell_checker.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

constexpr int32_t kWholeText = INT16_MAX;
constexpr char kWord[] = "vWrongWord", kCorrection[] = "vCorrectWord", kList[] = "ListSuggestions";

class VNLSAPISpellingDialog final : public VDialZv {
 public:
  explicit VNLSAPISpellingDialog(VNLSAPISpellChecker& checker)
      : VDialZv(nullptr, "Spelling"), fChecker(checker) {}

  bool IsCompleted() const { return fIsCompleted; }

 private:
  bool Loaded() override {
    ShowWord();
    return true;
  }

  void ShowWord() {
    VText word;
    fChecker.GetWord(word);
    SetTextHandleByName(kWord, word);
    ResetTextArray(kList);
    for (const std::string& suggestion : fChecker.GetSuggestions()) {
      VText text;
      text.SetChars(suggestion, kMacCharSet);
      SetTextArrayElementHandle(kList, -1, text);
    }
    TakeSuggestion(1);
    LetWordBeSeen();
  }

  // A row outside the list, such as row 1 when there are no suggestions, empties the field, so
  // that the last word's correction doesn't stay.
  void TakeSuggestion(int32_t row) {
    VText text;
    if (row > 0 && row <= GetArraySize(kList)) GetTextArrayElementHandle(kList, row, text);
    SetTextHandleByName(kCorrection, text);
    SetTextSelection(kCorrection, 0, kWholeText);  // so that typing replaces it
    fProposed = text;
  }

  // The default button. Who has typed a correction wants that.
  void IgnoreOrChange(const VString& correction) {
    // With the proposal "their" untouched, a key press skips the word; once "there" is typed over
    // it, the press replaces the word. A mouse click skips in both cases.
    fIsPressedByKey && !correction.Equals(fProposed) ? void(fChecker.Replace(correction))
                                                     : fChecker.Skip();
  }

  void OnEvent4(const VString&, int16_t, const ObjectClick& click) override {
    // Has to be noted before ObjectHit comes to IgnoreOrChange, which reads it.
    fIsPressedByKey = click.isByKey;
  }

  // The window moves below or above the word that it would cover.
  void LetWordBeSeen() {
    constexpr int32_t kGap = 12, kLineHeight = 20;
    VFrameTextEdit* editor = fChecker.GetEditor();
    if (!editor || !GetWindow()) return;
    int32_t start, end, h, v;
    editor->GetSelection(start, end);
    editor->GetScreenOrigin(h, v);
    const VPoint from = editor->PointAtOffset(start), to = editor->PointAtOffset(end);
    const int32_t top = v + from.GetY(), bottom = top + kLineHeight;
    Rect frame;
    GetWindowBounds(GetWindow(), kWindowStructureRgn, &frame);
    const bool isCovered = h + from.GetX() < frame.right && h + to.GetX() > frame.left &&
                           top < frame.bottom && bottom > frame.top;
    if (!isCovered) return;
    const Rect screen = GetMainScreenBounds();
    const int32_t height = frame.bottom - frame.top;
    // With a line from 300 to 320, a window 200 high and a screen that ends at 600, 320 + 12 + 200
    // fits and the window goes to 332. With a line at 500 it goes above, to 288. If neither fits,
    // it sits at the bottom edge and may still cover the word.
    const int32_t place = bottom + kGap + height <= screen.bottom ? bottom + kGap
                          : top - kGap - height >= screen.top     ? top - kGap - height
                                                                  : screen.bottom - height;
    MoveWindowStructure(GetWindow(), frame.left, ClampToPort(place));
  }

  void GoOn() {
    if (fChecker.FindNextError()) return ShowWord();
    // Cancel closes the window here as well, so this flag is what tells a finished check from one
    // broken off.
    fIsCompleted = true;
    Cancel();
  }

  void ObjectHit(const VString& object, int16_t) override {
    if (object.EqualsCString(kList)) {
      if (const int32_t row = GetLongByName(kList); row > 0) TakeSuggestion(row);
      return;
    }
    VText correction;
    GetTextHandleByName(kCorrection, correction);
    if (object.EqualsCString("butIgnore")) {
      IgnoreOrChange(correction);
    } else if (object.EqualsCString("butIgnoreAll")) {
      fChecker.IgnoreAll();
    } else if (object.EqualsCString("butChange")) {
      fChecker.Replace(correction);
    } else if (object.EqualsCString("butChangeAll")) {
      fChecker.ReplaceAll(correction);
    } else if (object.EqualsCString("butAdd")) {
      fChecker.Learn();
    } else {
      // Other objects must not reach GoOn, which would pass over the word.
      return;
    }
    GoOn();
  }

  void OnEvent13(const VString& object, int16_t, const ObjectClick&) override {
    const int32_t row = object.EqualsCString(kList) ? GetLongByName(kList) : 0;
    if (row <= 0) return;
    VText correction;
    GetTextArrayElementHandle(kList, row, correction);
    fChecker.Replace(correction);
    GoOn();
  }

  VNLSAPISpellChecker& fChecker;
  VText fProposed;
  bool fIsCompleted = false, fIsPressedByKey = false;
};

}  // namespace

bool CheckSpelling(VFrameTextEdit& editor, int32_t dialect) {
  // Held until the end, so the session outlives a change of language while the window is open.
  const std::shared_ptr<SpellerSession> speller = GetSpellerOfDialect(dialect);
  if (!speller || editor.GetOption(kTextPassword) || editor.GetOption(kTextReadOnly)) return false;
  VNLSAPISpellChecker checker(editor, speller);
  if (!checker.FindNextError()) return true;
  VNLSAPISpellingDialog dialog(checker);
  dialog.Open();
  return dialog.IsCompleted();
}

}  // namespace zv
