// A method in an area of any dialog, to be read: it shows as in its editor, and nobody is kept from
// changing it meanwhile.
#pragma once

#include "design/methodeditor/method_panes.h"
#include "toolbox/views/areas/area_view.h"

namespace zv {

// In front of the views that show it, which it has to outlive.
struct PreviewedMethod {
  ME_Document document;
};

class MethodPreview final : private PreviewedMethod, public VPlugIn {
 public:
  explicit MethodPreview(const AreaPlace& place);

  // `home`: the table whose fields need no brackets. `line`: to be seen, from 1; 0: the beginning.
  // False: it can't be read, and the area is empty.
  bool ShowMethod(int16_t code, const ZvFieldReference& home, int32_t line = 0);
  void Clear() { document.Clear(); }

 private:
  MethodPanes* const fPanes;
};

}  // namespace zv
