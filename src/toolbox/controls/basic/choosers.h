// Controls that show a colour, a pattern or the width of a line, and open a menu of them.
#pragma once

#include <memory>
#include <vector>

#include "toolbox/controls/basic/control.h"

namespace zv {

class VIcon;

// A click, the space bar and the down arrow open the menu below the control. What is chosen there
// goes into the command, whose number is sent.
class VMenuChooser : public VControl {
 public:
  using VControl::VControl;

  void SetIcon(std::shared_ptr<const VIcon> icon);  // before the value, says what it is of

  VValue* GetValue() override { return GetValueOfKind(kLongValue); }
  void Draw(VPainter& painter) override;
  bool HandleClick(VClic& click) override;
  KeyResult HandleKey(VKeySwitch& key) override;

 protected:
  // The control is where it stands on the screen. False: nothing was chosen. It may be gone then.
  virtual bool ChooseFromMenu(const Rect& control, int32_t& value) = 0;
  virtual void DrawValue(VPainter& painter, const VRect& place, int32_t value) = 0;
  void DrawTextOf(VPainter& painter, const VRect& place, const VString& text);

 private:
  void OpenMenu();

  std::shared_ptr<const VIcon> fIcon;
};

// 0x00BBGGRR, or VColorMenu::kNamedColour and the number of one of the command's choices.
class VColorChooser final : public VMenuChooser {
 public:
  using VMenuChooser::VMenuChooser;

 private:
  bool ChooseFromMenu(const Rect& control, int32_t& value) override;
  void DrawValue(VPainter& painter, const VRect& place, int32_t value) override;
};

// By number, see VPatternMenu.
class VPatternChooser final : public VMenuChooser {
 public:
  using VMenuChooser::VMenuChooser;

 private:
  bool ChooseFromMenu(const Rect& control, int32_t& value) override;
  void DrawValue(VPainter& painter, const VRect& place, int32_t value) override;
};

// In pixels; 0: no line.
class VLineWidthChooser final : public VMenuChooser {
 public:
  using VMenuChooser::VMenuChooser;

 private:
  bool ChooseFromMenu(const Rect& control, int32_t& value) override;
  void DrawValue(VPainter& painter, const VRect& place, int32_t value) override;
};

}  // namespace zv
