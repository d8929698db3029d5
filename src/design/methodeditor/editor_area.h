// The text of a method as an area of a form, a dialog or a window.
#pragma once

#include "design/methodeditor/method_panes.h"
#include "toolbox/views/areas/area_view.h"

namespace zv {

class ME_PlugIn final : public VPlugIn {
 public:
  // The document outlives the area.
  ME_PlugIn(const AreaPlace& place, ME_Document& document, MessageTarget* dialog = nullptr,
            EditorHost* host = nullptr)
      : VPlugIn(place, dialog), fPanes(new MethodPanes(document, this, host)) {
    SetContentView(fPanes);
    SetActive(true);
  }

  ME_EditorView& GetEditor() { return fPanes->GetEditor(); }  // that the user works in
  MethodPanes& GetPanes() { return *fPanes; }

 private:
  MethodPanes* const fPanes;
};

}  // namespace zv
