// Makes the buttons of a generated form and puts them into their place.
#pragma once

#include <optional>
#include <vector>

#include "design/wizard/object_makers.h"
#include "design/wizard/styles/form_decorator.h"

namespace zv {

class BarBuilder {
 public:
  // Buttons that turn pages are left out of forms that have only one.
  BarBuilder(FormMaker& maker, bool hasSeveralPages)
      : BarBuilder(maker, maker.Sample().buttons, hasSeveralPages) {}
  BarBuilder(FormMaker& maker, const ButtonBar& bar, bool hasSeveralPages);

  bool IsEmpty() const { return fParts.empty(); }
  // As small as it can be.
  const BarExtent& Extent() const { return fExtent; }

  // The buttons that have room, and ornaments over the whole band. They follow the edges of the
  // window that they stand at.
  NewObjects Place(const Rect& area, const Rect& band, int16_t& missing);

 private:
  struct Part {
    NewObjects objects;
    Rect bounds{};
    int32_t titleWidth = 0;  // of a button that is as wide as its neighbours in a column
    bool isGap = false, isOrnament = false;
  };

  Part MakePart(const AButtonFamily& family, const ButtonBar::Button& button);
  void AddTitled(Part& part, PView label, const AButtonAction& action);
  void AddPicture(Part& part, const AButtonFamily::Entry& entry, PView label,
                  const AButtonAction& action);
  // A button that shows a picture itself.
  void AddPictured(Part& part, const AButtonFamily::Entry& entry, PView label,
                   const AButtonAction& action);
  void NeedPicture(const LayoutObject& object, const AButtonFamily::Entry& entry,
                   const AButtonAction& action, int8_t formatPart = 0);
  void AddName(Part& part, PView label, const Rect& button);
  std::unique_ptr<VarObject> NewButton(DisplayType type, const AButtonAction& action);
  void MakeColumn();
  void Measure();
  int32_t Length(const Part& part) const;
  uint8_t ResizeFlags(bool isBehindGap, bool hasGap) const;

  FormMaker& fMaker;
  const ButtonBar fBar;
  std::optional<AButtonFamily> fFamily;
  std::vector<Part> fParts;
  BarExtent fExtent;
};

}  // namespace zv
