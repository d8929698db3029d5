// Where the comment of what the Explorer shows is read and written.
#pragma once

#include <functional>

#include "toolbox/controls/text/styled_text_editor.h"
#include "toolbox/views/areas/area_view.h"

namespace zv {

class CommentArea final : public VPlugIn {
 public:
  // `isLeft`: the user has left the text, which he may have changed.
  CommentArea(const AreaPlace& place, std::function<void()> isLeft)
      : VPlugIn(place), fIsLeft(std::move(isLeft)), fEditor(new VTeTextEditor(this)) {
    SetContentView(fEditor);
    SetActive(true);
  }

  VTeTextEditor& GetEditor() { return *fEditor; }

 protected:
  void DeactivateArea() override {
    VPlugIn::DeactivateArea();
    fIsLeft();
  }
  void CloseArea() override { fIsLeft(); }

 private:
  const std::function<void()> fIsLeft;
  VTeTextEditor* const fEditor;
};

}  // namespace zv
