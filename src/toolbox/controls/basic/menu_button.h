#pragma once

#include <functional>

#include "toolbox/controls/basic/control.h"

namespace zv {

class VTextMenu;

// A button that opens a menu, below it or, on bars at the left and right, beside it. What is chosen
// there is sent by the menu. The command of the button only says whether it can be pressed.
class VMenuButton final : public VControl {
 public:
  using Fill = std::function<void(VTextMenu&)>;  // the items, each time anew

  // As large as the title needs, unless it gets bounds.
  VMenuButton(VView* parent, int32_t command, const VString& title, Fill fill,
              const VRect* bounds = nullptr);

  void SetOpensBeside(bool on) { fOpensBeside = on; }
  // Of bars: it has a frame only under the mouse, and while the menu is open.
  void SetRollover(bool on) { fIsRollover = on; }
  void OpenMenu();

  int32_t GetKindCode() const override { return "XMBU"_4; }
  void Draw(VPainter& painter) override;
  bool HandleClick(VClic& click) override;
  KeyResult HandleKey(VKeySwitch& key) override;

 private:
  Fill fFill;
  bool fOpensBeside = false, fIsRollover = false, fIsOpen = false;
};

}  // namespace zv
