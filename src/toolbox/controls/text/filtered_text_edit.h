// An editor for entry fields, which takes only what an entry mask allows.
#pragma once

#include "toolbox/controls/text/entry_mask.h"
#include "toolbox/controls/text/frame_text_edit.h"

namespace zv {

class VFilteredTextEdit : public VFrameTextEdit {
 public:
  // A mask given here goes before that of SetFilterFormat, and must outlive the editor.
  VFilteredTextEdit(VView* parent, uint32_t flags, const VRect* bounds = nullptr,
                    EntryMask* mask = nullptr)
      : VFrameTextEdit(parent, flags, bounds), fGivenMask(mask) {}

  // See EntryMask. A template becomes the text; an empty format takes everything.
  void SetFilterFormat(PView format);
  void SetMask(EntryMask mask);  // the same, already parsed
  const EntryMask& GetMask() const { return fGivenMask ? *fGivenMask : fMask; }
  void SetMaxLength(int32_t length);  // of texts without a template; 0: the usual limit

  // Into the places of a template, with the caret on the first one. Answers whether there is one.
  bool SetInputCharacters(const VString& text, TextPart part = TextPart::kWhole);
  void SetTextRange(const VString& text, TextPart part) override { SetInputCharacters(text, part); }
  // What was typed, without the fixed characters of a template. Answers its length.
  int32_t GetInputCharacters(VString& text) const;
  void InsertText(const VString& text, int32_t start);  // only what the mask lets through

  // kKeyLeavesForward: the last place of the template has been filled.
  KeyResult HandleKey(VKeySwitch& key) override;
  void Click(const VClic& click) override;
  void Paste() override;

 private:
  EntryMask& Mask() { return fGivenMask ? *fGivenMask : fMask; }
  KeyResult TypeInTemplate(VKeySwitch& key);
  void InsertSifted(std::string_view characters);

  EntryMask fMask;
  EntryMask* fGivenMask;
};

}  // namespace zv
