#include "forms/model/runtime/control_kinds.h"

#include "data/assets/help_tips.h"
#include "forms/model/runtime/array_object.h"
#include "forms/model/runtime/bevel_button.h"
#include "forms/model/runtime/button_object.h"
#include "forms/model/runtime/combo_box.h"
#include "forms/model/runtime/drop_list.h"
#include "forms/model/runtime/indicator_object.h"
#include "forms/model/runtime/list_object.h"
#include "forms/model/runtime/picture_button.h"
#include "forms/model/runtime/plugin_object.h"
#include "forms/model/runtime/popup_object.h"
#include "forms/model/runtime/splitter_object.h"
#include "forms/model/runtime/switch_object.h"
#include "forms/model/runtime/tab_control.h"
#include "forms/model/runtime/value_object.h"
#include "shell/design_host.h"

namespace zv {
namespace {

template <class Object>
std::unique_ptr<VFormObject> Make(VFormContext& context, FormObjectRecord& record, int32_t part) {
  return std::make_unique<Object>(context, *AsControlRecord(&record), part);
}

template <class Object>
void Register(std::initializer_list<DisplayType> types) {
  for (DisplayType type : types) RegisterDisplayType(type, Make<Object>);
}

}  // namespace

void InstallFormControls() {
  InstallDropLists();
  gDesignHost.GetHelpTipText = [](VFormObject& object) {
    const ControlRecord* control = AsControlRecord(&object.GetRecord());
    return control ? GetHelpTipText(control->helpTip.tip) : PStr<255>();
  };
  RegisterFormObjectKind(kFieldObject, Make<VFormObject_Value>);
  RegisterFormObjectKind(kActiveObject, Make<VFormObject_Control>);
  Register<VFormObject_Value>({kEntryDisplay, kShownTextDisplay});
  Register<VFormObject_Button>({kButtonDisplay, kDefaultButtonDisplay});
  Register<VFormObject_InvisibleButton>({kInvisibleButtonDisplay});
  Register<VFormObject_HighlightButton>({kHighlightButtonDisplay});
  Register<VFormObject_ButtonGrid>({kButtonGridDisplay});
  Register<VFormObject_BevelButton>(
      {kBevelButtonDisplay, kBevelCheckBoxDisplay, kBevelRadioButtonDisplay});
  Register<VFormObject_PictureButton>({kPictureButtonDisplay});
  Register<VFormObject_PictureMenu>({kPictureMenuDisplay});
  Register<VFormObject_CheckBox>({kCheckBoxDisplay});
  Register<VFormObject_RadioButton>({kRadioButtonDisplay});
  Register<VFormObject_RadioPicture>({kRadioPictureDisplay});
  Register<VFormObject_PopupMenu>({kPopupDisplay5});
  Register<VFormObject_DropDownList>({kPopupListDisplay, kDropDownListDisplay});
  Register<VFormObject_HierarchicalPopup>({kHierarchicalPopupDisplay});
  Register<VFormObject_ComboBox>({kComboBoxDisplay});
  Register<VFormObject_Array>({kArrayDisplay});
  Register<VFormObject_List>({kHierarchicalListDisplay});
  Register<VFormObject_TabControl>({kTabControlDisplay});
  Register<VFormObject_Indicator>({kThermometerDisplay, kRulerDisplay, kDialDisplay});
  Register<VFormObject_Splitter>({kSplitterDisplay});
  Register<VFormObject_Plugin>({kPluginAreaDisplay, kAreaDisplay});
}

}  // namespace zv
