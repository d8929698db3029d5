/*
 * Loads a stored method into a document that can't be edited and shows it in panes built on that
 * document, clearing it first, so a failed load leaves it empty.
 */
#include "design/methodeditor/method_preview.h"

#include <algorithm>

#include "lang/interp/run/method_code.h"

namespace zv {

MethodPreview::MethodPreview(const AreaPlace& place)
    : VPlugIn(place), fPanes(new MethodPanes(document, this)) {
  document.isEditable = false;
  SetContentView(fPanes);
  SetActive(true);
}

bool MethodPreview::ShowMethod(int16_t code, const ZvFieldReference& home, int32_t line) {
  const LoadedMethod loaded = LoadMethodCode(code);
  Clear();
  if (!loaded.code) return false;
  document.SetHome(home);
  document.SetCode(*loaded.code);
  if (line > 0)
    document.SelectLine(std::min(line, document.CountLines()) - 1);
  else
    document.SetCaret({});
  fPanes->GetEditor().ScrollToSelection();
  return true;
}

}  // namespace zv
