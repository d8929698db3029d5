// What bars show of a state.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "toolbox/controls/basic/control.h"

namespace zv {

class VIcon;

// An icon that says which value its command has. A click sends the command.
class VIconControl final : public VControl {
 public:
  struct ValueIcon {
    int32_t value;
    std::shared_ptr<const VIcon> icon;
  };
  // As large as the largest icon needs, beside the title, unless it gets bounds.
  VIconControl(VView* parent, int32_t command, std::vector<ValueIcon> icons, const VString& title,
               const VRect* bounds = nullptr);

  VValue* GetValue() override { return GetValueOfKind(kLongValue); }
  void Draw(VPainter& painter) override;

 private:
  const VIcon* GetIcon();  // of a value without one the last that was shown stays; null: none

  const std::vector<ValueIcon> fIcons;
  const VIcon* fShown = nullptr;
};

// A text that is dimmed unless a key is on.
class VKeyListener final : public VControl {
 public:
  enum class Key : uint8_t { kNone, kCapsLock, kClear };  // none: nothing shows

  VKeyListener(VView* parent, Key key, const VString& title, const VRect* bounds = nullptr);

  void Draw(VPainter& painter) override;
  bool HandleClick(VClic&) override { return false; }
  void PropagateState(bool busy) override;

 private:
  bool IsOn() const;

  const Key fKey;
  bool fShown = false;
};

}  // namespace zv
