#pragma once

#include "toolbox/controls/basic/edit_box.h"

namespace zv {

// A field with a list of the values that its command offers (VCommand::SetChoices). With
// `takesText` other values may be typed, too.
class VTextDropDown : public VEditBox {
 public:
  VTextDropDown(VView* parent, int32_t command, bool takesText, const VRect* bounds = nullptr);

  void SetVisibleRows(int32_t rows) { fVisibleRows = rows; }  // the most that show at once
  void SetShowsFonts(bool on) { fShowsFonts = on; }           // the choices are names of fonts

  void Draw(VPainter& painter) override;
  bool HandleClick(VClic& click) override;
  bool HandleContextClick(VClic& click) override;
  KeyResult HandleKey(VKeySwitch& key) override;
  void TakeFocus() override;

 protected:
  VRect TextRect() const override;

 private:
  int32_t CountChoices() const;
  bool GetChoice(int32_t row, VString& text) const;
  void OpenList(char typed = 0);
  int32_t FindTyped() const;  // the choice that begins like the text in the field; 0: none
  void Choose(int32_t row);

  bool fTakesText, fShowsFonts = false;
  int32_t fVisibleRows = 5;
  int32_t fShownRow = 0;  // while the list is open; 0: what the command has
};

}  // namespace zv
