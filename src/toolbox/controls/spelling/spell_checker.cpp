/*
 * Takes the editor's text in portions, turns each into Mac Roman bytes and lets the speller search
 * it word by word. FindNextError stops at a rejected word and selects it; the caller then skips,
 * ignores, learns or replaces it, which moves fAt behind it, and calls again. fStart and fAt
 * together give the place in the editor, so each change of the text must correct fStart.
 */
#include "toolbox/controls/spelling/spell_checker.h"

#include <algorithm>
#include <array>
#include <utility>

namespace zv {
namespace {

// Mac Roman, character by character, so that places stay those of the editor.
class KitCharacters {
 public:
  // Inverts the character set by decoding all 256 bytes; what none of them yields keeps the '*'.
  KitCharacters() {
    fBytes.fill('*');
    VStr<1> character;
    for (int byte = 0; byte < 256; ++byte) {
      character.FromChar(static_cast<char>(byte));
      fBytes[character.GetCharAt(1)] = static_cast<char>(byte);
    }
  }
  char operator[](UniChar character) const { return fBytes[character]; }

 private:
  std::array<char, 0x10000> fBytes;
};

// Behind the last sentence, or else the last word. The rest comes with the next portion.
size_t EndOfPortion(std::string_view text) {
  // "One. Tw" is cut behind the full stop, at 4, and " Tw" opens the next portion. Text without
  // any of these characters stays whole.
  for (const char* ends : {"\r.?!*", " "}) {
    const size_t last = text.find_last_of(ends);
    if (last != std::string_view::npos) return last + 1;
  }
  return text.size();
}

}  // namespace

VNLSAPISpellChecker::VNLSAPISpellChecker(VFrameTextEdit& editor,
                                         std::shared_ptr<SpellerSession> speller)
    : fEditor(&editor),
      fSpeller(std::move(speller)),
      fShowedSelection(editor.GetOption(kTextSelectionWhenInactive)) {
  editor.SetOption(kTextSelectionWhenInactive, true);
}

VNLSAPISpellChecker::~VNLSAPISpellChecker() {
  fSpeller->ForgetReplacements();
  if (fEditor) GetEditor()->SetOption(kTextSelectionWhenInactive, fShowedSelection);
}

bool VNLSAPISpellChecker::FetchPortion() {
  constexpr int32_t kLongest = 32000;
  static const KitCharacters kCharacters;
  const int32_t length = GetEditor()->GetLength();
  // Place() needs the old fAt, so this comes before fAt is cleared.
  fStart = Place();
  fAt = 0;
  VText text;
  if (fStart < length) GetEditor()->GetText(text, fStart, std::min(length, fStart + kLongest));
  const UniView characters(text);
  fPortion.clear();
  for (const UniChar character : std::u16string_view(characters))
    fPortion += kCharacters[character];
  // Only text that goes on behind the portion is cut; the end of the editor's text is checked as
  // it stands.
  if (fStart + static_cast<int32_t>(fPortion.size()) < length)
    fPortion.resize(EndOfPortion(fPortion));
  return !fPortion.empty();
}

bool VNLSAPISpellChecker::FindNextError() {
  while (fEditor) {
    if (fAt >= fPortion.size() && !FetchPortion()) return false;
    const std::string_view rest = std::string_view(fPortion).substr(fAt);
    const auto found = fSpeller->FindWord(rest, std::exchange(fIsFirst, false));
    if (!found) {
      // Marks the portion as done, so the next turn fetches another.
      fAt = fPortion.size();
      continue;
    }
    fAt += found->offset;
    fLength = found->length;
    if (!found->replacement) {
      GetEditor()->SetSelection(Place(), Place() + static_cast<int32_t>(fLength));
      GetEditor()->ScrollToSelection(false, true, true);
      return true;
    }
    VText replacement;
    replacement.SetChars(*found->replacement, kMacCharSet);
    Replace(replacement);
  }
  return false;
}

void VNLSAPISpellChecker::GetWord(VString& word) const {
  word.Empty();
  if (fEditor) GetEditor()->GetText(word, Place(), Place() + static_cast<int32_t>(fLength));
}

std::vector<std::string> VNLSAPISpellChecker::GetSuggestions() const {
  return fSpeller->Suggest(MacWord());
}

void VNLSAPISpellChecker::IgnoreAll() {
  // The word is read through fAt, so it must be passed on before Skip moves away.
  fSpeller->Ignore(MacWord());
  Skip();
}

void VNLSAPISpellChecker::Learn() {
  fSpeller->Learn(MacWord());
  Skip();
}

void VNLSAPISpellChecker::ReplaceAll(const VString& text) {
  fSpeller->ReplaceAlways(MacWord(), std::string(ByteView(text).operator std::string_view()));
  Replace(text);
}

void VNLSAPISpellChecker::Replace(const VString& text) {
  if (!fEditor) return;
  const int32_t before = GetEditor()->GetLength();
  GetEditor()->ReplaceText(text, Place(), Place() + static_cast<int32_t>(fLength));
  // fPortion keeps the old word, so the difference goes into fStart. When "wich" at 0 becomes
  // "which", fStart is 1 and Skip sets fAt to 4: the place is 5, behind the new word.
  fStart += GetEditor()->GetLength() - before;
  Skip();
}

}  // namespace zv
