// An editor for entry fields, which takes only what an entry mask allows.
#pragma once

#include <string>
#include <string_view>

#include "toolbox/controls/text/entry_mask.h"
#include "toolbox/controls/text/frame_text_edit.h"

namespace zv {

// Of the characters of keys: those that only move the caret.
constexpr bool IsNavigationKey(uint8_t key) {
  return key == kHomeCharacter || key == kEndCharacter || key == kPageUpCharacter ||
         key == kPageDownCharacter || (key >= kLeftArrowCharacter && key <= kDownArrowCharacter);
}

class VFilteredTextEdit : public VFrameTextEdit {
 public:
  using VFrameTextEdit::VFrameTextEdit;

  // See EntryMask. A template becomes the text; an empty format takes everything.
  void SetFilterFormat(PView format) { SetMask(EntryMask(format)); }
  void SetMask(EntryMask mask);
  const EntryMask& GetMask() const { return fMask; }
  void SetMaxLength(int32_t length) { fMask.SetLimit(length); }  // see EntryMask::SetLimit

  // Into the places of a template, with the caret on the first one.
  void SetText(const VString& text, TextPart part = TextPart::kWhole) override;
  // That of a record. One that the places can't hold whole, or a number that would lose its point
  // there, is edited without the template: who corrects a letter loses nothing of the rest.
  void ShowStoredText(const VString& text);
  void ShowStoredNumber(const VString& text);
  // What was typed, without the fixed characters and open places of a template. Answers its length.
  int32_t GetFilledCharacters(VString& text) const;
  void InsertText(const VString& text, int32_t start);  // only what the mask lets through
  // Something that can't be stored here was left out of a pasted or dropped text, also the borders
  // of its cells, and nothing typed since.
  bool LacksCharacters() const { return fLacksCharacters; }

  // kKeyLeavesForward: the last place of the template has been filled. kKeyNotUsed: refused.
  KeyResult HandleKey(VKeySwitch& key) override;
  void Click(const VClic& click) override;
  void Cut() override;  // out of a template: its places become empty
  void Clear(bool all) override;
  void Undo() override;
  void Redo() override;
  void Paste() override;

 protected:
  void InsertAsPaste(const VString& text) override;

 private:
  void SetTextWithoutTemplate(const VString& text);
  // With what is written in place of letters and signs that can't be stored. The user is told of
  // those that are left out.
  std::u16string AsStored(std::u16string_view text, std::u16string& lost) const;
  KeyResult TypeInTemplate(VKeySwitch& key);
  std::string TextWithout(int32_t start, int32_t end) const;      // with those places open
  bool MayReplace(char typed, int32_t start, int32_t end) const;  // else the key changes nothing
  void ClearSelectedPlaces();
  std::string MacText() const;
  bool HasRoomFor(char key) const;
  void SelectPlace(int32_t place) { SetSelection(place, place + 1); }
  // In the place of the selection: what the mask lets through, as far as there is room.
  void InsertFiltered(const VString& text);

  EntryMask fMask;
  bool fLacksCharacters = false, fLackedBeforeUndo = false;
};

}  // namespace zv
