#include "forms/model/runtime/control_kinds.h"

#include "forms/model/runtime/array_object.h"
#include "forms/model/runtime/combo_box.h"
#include "forms/model/runtime/list_object.h"

namespace zv {
namespace {

template <class Object>
std::unique_ptr<VFormObject> Make(VFormContext& context, FormObjectRecord& record, int32_t part) {
  return std::make_unique<Object>(context, *AsControlRecord(&record), part);
}

}  // namespace

void InstallFormControls() {
  RegisterFormObjectKind(kFieldObject, Make<VFormObject_Control>);
  RegisterFormObjectKind(kActiveObject, Make<VFormObject_Control>);
  RegisterDisplayType(kArrayDisplay, Make<VFormObject_Array>);
  RegisterDisplayType(kHierarchicalListDisplay, Make<VFormObject_List>);
  RegisterDisplayType(kComboBoxDisplay, Make<VFormObject_ComboBox>);
}

}  // namespace zv
