#include "design/methodeditor/method_properties.h"

#include "design/common/stored_methods.h"
#include "shell/dialog_class.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/alerts.h"
#include "users/access/owner_choice.h"
#include "xml/soap/soap_types.h"

namespace zv {
namespace {

constexpr char kName[] = "vName101", kGroup[] = "tPrivileges102", kHidden[] = "cbInvisible104",
               kService[] = "cbWebService105", kInWsdl[] = "cbWDSDL106",
               kForWeb[] = "cbZvACTION107";

class ME_MethodPrefsDialog final : public ADialZv {
 public:
  explicit ME_MethodPrefsDialog(const MethodRecord& method)
      : ADialZv("Proc_Info"), fMethod(method), fGroups(MakeOwnerChoice(method.ownerGroup)) {}

  const MethodRecord& Method() const { return fMethod; }

 private:
  void BeforeOpen() override {
    SetDialogTextVariable(Context(), kName, PView(fMethod.name));
    OwnedValue names;
    DuplicateValue(fGroups.names, names);
    DefineDialogVariable(Context(), kGroup, std::move(names), true);
    SetDialogNumVariable(Context(), kHidden, fMethod.IsHidden());
    SetDialogNumVariable(Context(), kService, fMethod.IsService());
    SetDialogNumVariable(Context(), kInWsdl, fMethod.IsInWsdl());
    SetDialogNumVariable(Context(), kForWeb, fMethod.IsForWeb());
  }
  void InitObjects() override { EnableVariable(kInWsdl, fMethod.IsService()); }

  // A name that can't be used keeps the dialog open.
  int32_t HandleHit(DialogHit& hit) override {
    if (!hit.ended) EnableVariable(kInWsdl, IsOn(kService));
    if (!hit.ended || hit.cancelled) return 0;
    PStr<255> name;
    GetEditedText(kName, name);
    PStr<255> fault = FaultOfMethodName(name, fMethod.codeId);
    constexpr int16_t kTexts = 189, kNoServiceName = 5;
    if (fault.IsEmpty() && IsOn(kService) && !IsValidXmlName(name.View()))
      fault = GetIndexedString(kTexts, kNoServiceName);
    if (!fault.IsEmpty()) {
      Alert(fault);
      hit.ended = false;
      return 0;
    }
    Take(name);
    return 1;
  }

  bool IsOn(const char* name) { return GetDialogNumVariable(Context(), name) != 0; }
  void Take(PView name) {
    const auto set = [this](uint8_t flag, bool isOn) {
      fMethod.flags = static_cast<uint8_t>(isOn ? fMethod.flags | flag : fMethod.flags & ~flag);
    };
    fMethod.name = name;
    set(MethodRecord::kHidden, IsOn(kHidden));
    set(MethodRecord::kService, IsOn(kService));
    set(MethodRecord::kInWsdl, IsOn(kService) && IsOn(kInWsdl));
    set(MethodRecord::kNotForWeb, !IsOn(kForWeb));
    const int32_t group = GetDialogNumVariable(Context(), kGroup);
    if (group >= 1 && group <= std::ssize(fGroups.numbers))
      fMethod.ownerGroup = fGroups.numbers[static_cast<size_t>(group - 1)];
  }

  MethodRecord fMethod;
  const NameChoice fGroups;
};

}  // namespace

bool OpenMethodProperties(int16_t code) {
  const std::optional<MethodRecord> method = FindMethodRecord(code);
  if (!method) return false;
  ME_MethodPrefsDialog dialog(*method);
  if (dialog.DoModal() == 0) return false;
  const MethodRecord& changed = dialog.Method();
  if (PView(changed.name) != PView(method->name) && !RenameMethod(code, PView(changed.name)))
    return false;
  DesignChange change("Method Properties");
  return change.Finish(ChangeMethodRecord(change, code, [&](MethodRecord& stored) {
    stored.flags = changed.flags;
    stored.ownerGroup = changed.ownerGroup;
  }));
}

}  // namespace zv
