// A text to enter with a list to choose it from. Element 0 of its array holds what was entered.
#pragma once

#include <functional>

#include "forms/model/runtime/control.h"
#include "forms/model/runtime/type_ahead.h"

namespace zv {

class VFormObject_ComboBox final : public VFormObject_Control {
 public:
  using VFormObject_Control::VFormObject_Control;

  void Draw(VPainter* painter, bool withValue) override;
  bool RefreshValue(bool force) override;
  void Click(VClic& click) override;
  void KeyDown(const EventRecord& event) override;
  bool Validate(bool commit) override;
  void AttachToWindow(int32_t reason) override;
  void OnHiddenChanged(bool hidden) override;
  void OnMoved(const Rect& before, const Rect& now) override;
  std::bitset<256> GetKeySet() override { return VFormObject::GetKeySet(); }

 protected:
  void LoadEditor(bool forEntry) override;

 private:
  Rect TextRect();  // beside the arrow
  void TakeChoice();
  bool StoreEntry(const std::function<void(TypedValue& array)>& change);
};

}  // namespace zv
