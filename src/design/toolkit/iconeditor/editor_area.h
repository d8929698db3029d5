// The picture editor as an area of a dialog: above the picture the colours and the pattern that it
// draws with.
#pragma once

#include "design/toolkit/iconeditor/editor_view.h"
#include "toolbox/views/areas/area_view.h"

namespace zv {

class IconEditorArea final : public VPlugIn {
 public:
  IconEditorArea(const AreaPlace& place, PictureHost& host, MessageTarget* dialog = nullptr);

  PictureEditorView& GetEditor() const;
  void ShowInk();  // after it has changed

  // "pen", "fill" and "pattern" are the fields above the picture; "12,7" is one of its dots.
  bool FindPart(PView name, PView row, Rect& inWindow) override;

 private:
  class InkBar;
  class Easel;

  Easel* const fEasel;
};

}  // namespace zv
