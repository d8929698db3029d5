// Codes of a code page that several characters share: a list of them, one of the selected code's
// characters, and one of the pairs that were thrown away.
#pragma once

#include "design/intl/numbered_rows.h"
#include "design/intl/unicode_project.h"

namespace zv {

class DoubleCodes {
 public:
  struct Objects {
    const char *codes, *characters, *trash, *throwButton, *takeButton, *firstButton;
  };
  DoubleCodes(DialogContext& dialog, const Objects& objects);

  void Show(CodePageModel* model);  // null: there is none
  // The user has clicked an object. True: the model has changed, and wants to be shown anew.
  [[nodiscard]] bool TakeHit(PView object);
  void SelectionChanged(PView list);

 private:
  void ShowTrash();
  void ShowCharacters();

  DialogContext& fDialog;
  const Objects fObjects;
  NumberedRows fCodes, fCharacters, fTrash;
  CodePageModel* fModel = nullptr;
  std::optional<int32_t> fChanged;  // a code, which stays selected while it is in the list
};

}  // namespace zv
