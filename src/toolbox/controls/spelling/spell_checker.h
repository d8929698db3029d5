// Walks through the words of an editor that the speller rejects, and corrects them there.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "toolbox/controls/spelling/speller.h"
#include "toolbox/controls/text/frame_text_edit.h"

namespace zv {

class VNLSAPISpellChecker {
 public:
  VNLSAPISpellChecker(VFrameTextEdit& editor, std::shared_ptr<SpellerSession> speller);
  ~VNLSAPISpellChecker();  // the editor shows its selection as before
  VNLSAPISpellChecker(const VNLSAPISpellChecker&) = delete;
  VNLSAPISpellChecker& operator=(const VNLSAPISpellChecker&) = delete;

  // The next rejected word, which is then selected. False: there is none, or the editor is gone.
  // What the user always replaces is replaced on the way.
  bool FindNextError();

  // Of the word that was found.
  VFrameTextEdit* GetEditor() const { return static_cast<VFrameTextEdit*>(fEditor.get()); }
  void GetWord(VString& word) const;
  std::vector<std::string> GetSuggestions() const;  // Mac Roman

  // Each goes on behind it.
  void Skip() { fAt += fLength; }
  void IgnoreAll();
  void Learn();
  void Replace(const VString& text);
  void ReplaceAll(const VString& text);  // until the end of this check

 private:
  bool FetchPortion();
  std::string MacWord() const { return fPortion.substr(fAt, fLength); }
  int32_t Place() const { return fStart + static_cast<int32_t>(fAt); }  // in the editor

  const FrameRef fEditor;
  const std::shared_ptr<SpellerSession> fSpeller;
  bool fShowedSelection = false;
  std::string fPortion;         // one byte for each character, "*" for what the kit lacks
  int32_t fStart = 0;           // of the portion in the editor, as if nothing had been replaced
  size_t fAt = 0, fLength = 0;  // the word, in the portion
  bool fIsFirst = true;
};

}  // namespace zv
