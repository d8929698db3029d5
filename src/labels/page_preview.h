// The sheet of a label with all of its labels, where the user says which one is printed first.
#pragma once

#include "labels/label_area.h"

namespace zv {

class PagePreview final : public LabelArea {
 public:
  PagePreview(const AreaPlace& place, LabelDesign& design);

  void LabelChanged();
  bool FindPart(PView number, PView, Rect& inWindow) override;  // a label, from 1

 private:
  class Sheet;

  Sheet* const fSheet;
};

}  // namespace zv
