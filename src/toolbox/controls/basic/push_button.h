// Buttons with a title, an icon, or both.
#pragma once

#include <memory>

#include "toolbox/controls/basic/control.h"

namespace zv {

class VIcon;

// What the button shows in its states. Where one is missing the normal one is drawn, marked as
// the painter does it. Shared by the copies of a button.
struct ButtonIcons {
  std::shared_ptr<const VIcon> normal, on, mixed, disabled;
};

class VPushButton : public VControl {
 public:
  enum class Kind : uint8_t {
    kPlain,
    kRepeats,  // sends its command again and again while it is held
    kToggles,  // between 0 and 1
  };

  // As large as its title and icon need, unless it gets bounds.
  VPushButton(VView* parent, int32_t command, const VString& title, ButtonIcons icons = {},
              const VRect* bounds = nullptr);
  ~VPushButton() override;

  void SetKind(Kind kind) { fKind = kind; }
  // Of tool bars: the frame shows only under the mouse, and while the button is on or pressed.
  void SetRollover(bool on);
  void SetSmallTitle(bool on);
  void SetIconOnly(bool on);  // no frame at all

  // The buttons of one parent with the same group command exclude each other: its value is the
  // command of the chosen one. It is sent, with that value, in place of their own. 0: no group.
  void SetGroupCommand(int32_t number);
  bool IsGrouped() const { return fGroup.command != nullptr; }

  // The least size that shows all.
  VPoint Measure() const;

  VValue* GetValue() override { return GetValueOfKind(kLongValue); }
  void Draw(VPainter& painter) override;
  bool HandleClick(VClic& click) override;
  KeyResult HandleKey(VKeySwitch& key) override;  // arrows step through the group

 protected:
  void Perform() override;
  void Hold() override;
  int32_t GetShownValue() const override;

 private:
  // Follows the group's command, beside the button's own.
  struct Group final : CommandControl {
    explicit Group(VPushButton& owner) : button(owner) {}
    void ValueChanged(Redraw redraw) override { button.ValueChanged(redraw); }
    void SetEnabled(bool, Redraw) override {}
    void ForgetCommand() override { command = nullptr; }
    VPushButton& button;
    VCommand* command = nullptr;
  };

  void TrackGroup();  // the mouse may go on to another button
  void ChooseInGroup();
  std::vector<VPushButton*> GroupMembers() const;
  const VIcon* IconFor(int32_t state, int32_t& look) const;

  ButtonIcons fIcons;
  Group fGroup{*this};
  Kind fKind = Kind::kPlain;
  bool fIsRollover = false, fHasSmallTitle = false, fIsIconOnly = false;
  uint32_t fRepeatsFrom = 0;  // ticks; 0: the button isn't held
};

}  // namespace zv
