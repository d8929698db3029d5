// The text of a method as an area of a form, a dialog or a window.
#pragma once

#include "design/methodeditor/editor_view.h"
#include "toolbox/views/areas/area_view.h"

namespace zv {

class ME_PlugIn final : public VPlugIn {
 public:
  // The document outlives the area.
  ME_PlugIn(const AreaPlace& place, ME_Document& document, MessageTarget* dialog = nullptr,
            EditorHost* host = nullptr)
      : VPlugIn(place, dialog), fPane(new MethodPane(document, this, host)) {
    SetContentView(fPane);
    SetActive(true);
  }

  ME_EditorView& GetEditor() { return fPane->GetEditor(); }

 private:
  MethodPane* const fPane;
};

}  // namespace zv
