// Objects that show one cell of a picture: buttons that step through the cells, and menus that open
// the whole picture to choose one.
#pragma once

#include "forms/model/runtime/control.h"
#include "forms/model/runtime/picture_grid.h"

namespace zv {

class VFormObject_PictureMenuButtonBase : public VFormObject_Control {
 public:
  using VFormObject_Control::VFormObject_Control;

 protected:
  bool HasStandardAction() const override { return true; }
};

// Its value is the number of the cell, from 0.
class VFormObject_PictureButton final : public VFormObject_PictureMenuButtonBase {
 public:
  VFormObject_PictureButton(VFormContext& context, ControlRecord& record, int32_t part)
      : VFormObject_PictureMenuButtonBase(context, record, part) {
    wantsIdle = true;
  }

  bool IsMomentary() const override;
  bool CanSplit() const override { return true; }
  void Idle() override;

 protected:
  void ResetValue(bool forRecord) override { ResetNumber(forRecord, false); }
  void DrawValue(VPainter* painter, bool withValue) override;
  bool Track(VClic& click) override;
  bool Press() override;

 private:
  VPictureButtonInfoBlock Info() const { return {Settings().format, false}; }
  void DrawCell(const VPictureButtonInfoBlock& info, int32_t cell);
  // While the mouse is down, or once. True: the value changed, and the object is there.
  bool Step(const VClic* click);
  int32_t NextCell(const VPictureButtonInfoBlock& info, int32_t shown, int32_t first, int32_t step);

  bool fIsMouseOver = false;
  uint32_t fLastStep = 0;  // that it took by itself; ticks
};

// Its value is the number of the cell, from 1.
class VFormObject_PictureMenu final : public VFormObject_PictureMenuButtonBase {
 public:
  using VFormObject_PictureMenuButtonBase::VFormObject_PictureMenuButtonBase;

 protected:
  void DrawValue(VPainter* painter, bool withValue) override;
  bool Track(VClic& click) override;
};

}  // namespace zv
