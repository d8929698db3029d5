/*
 * Edits a copy of a method's record in a dialog and then stores what differs from the record read
 * before it opened. OpenMethodProperties works in a fixed order: it saves an open editor if the
 * method is given away, renames, merges the other changes into the stored record and publishes the
 * arguments of a service. A failed save or rename ends it before the record is changed.
 */
#include "design/methodeditor/method_properties.h"

#include "design/common/design_document.h"
#include "design/common/stored_methods.h"
#include "lang/interp/run/method_code.h"
#include "net/protocol/resource_types.h"
#include "resources/design/method_editor.h"
#include "resources/design/texts.h"
#include "shell/dialog_class.h"
#include "shell/preferences/setting_choice.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/alerts.h"
#include "users/access/access_tests.h"
#include "users/access/owner_choice.h"
#include "xml/dom/element_path.h"

namespace zv {
namespace {

constexpr char kName[] = "vName101", kGroup[] = "tPrivileges102", kOwner[] = "tOwner103",
               kHidden[] = "cbInvisible104", kService[] = "cbWebService105",
               kInWsdl[] = "cbWDSDL106", kForWeb[] = "cbZvACTION107";

// Changes its own copy alone. HandleHit answers 1 after Take has filled that copy from the dialog,
// and the caller reads it through Method.
class ME_MethodPrefsDialog final : public ADialZv {
 public:
  explicit ME_MethodPrefsDialog(const MethodRecord& method)
      : ADialZv("Proc_Info"), fMethod(method) {}

  const MethodRecord& Method() const { return fMethod; }

 private:
  void BeforeOpen() override {
    SetDialogTextVariable(Context(), kName, PView(fMethod.name));
    fGroup.Show(Context(), MakeOwnerChoice(fMethod.ownerGroup));
    fOwner.Show(Context(), MakeOwnerChoice(fMethod.owner));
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
    // A service needs a name that is valid in XML as well. This is tested after the usual rules,
    // so their fault is the one shown if both are broken.
    if (fault.IsEmpty() && IsOn(kService) && !IsXmlNameString(name.View()))
      fault = GetIndexedString(kServiceNameMisspeltText);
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
    // Sets or clears one bit and leaves the others, also those that have no box here.
    const auto set = [this](uint8_t flag, bool isOn) {
      fMethod.flags = static_cast<uint8_t>(isOn ? fMethod.flags | flag : fMethod.flags & ~flag);
    };
    // The WSDL bit needs the service too, because its box may still be on when it is disabled. The
    // web bit is stored the other way round: a box that is on clears it.
    fMethod.name = name;
    set(MethodRecord::kHidden, IsOn(kHidden));
    set(MethodRecord::kService, IsOn(kService));
    set(MethodRecord::kInWsdl, IsOn(kService) && IsOn(kInWsdl));
    set(MethodRecord::kNotForWeb, !IsOn(kForWeb));
    fMethod.ownerGroup = fGroup.Changed(Context()).value_or(fMethod.ownerGroup);
    fMethod.owner = fOwner.Changed(Context()).value_or(fMethod.owner);
  }

  MethodRecord fMethod;
  SettingChoice fGroup{kGroup}, fOwner{kOwner};
};

// Somebody else may have changed the rest since the window opened.
void StoreChanges(const MethodRecord& shown, const MethodRecord& changed, MethodRecord& stored) {
  // Bits that differ are those the user touched. Shown 0011 and changed 0110 give 0101; a stored
  // 1011 then becomes 1110, so the highest bit, set by somebody else, survives.
  const int touched = shown.flags ^ changed.flags;
  stored.flags = static_cast<uint8_t>((stored.flags & ~touched) | (changed.flags & touched));
  if (changed.ownerGroup != shown.ownerGroup) stored.ownerGroup = changed.ownerGroup;
  if (changed.owner != shown.owner) stored.owner = changed.owner;
}

}  // namespace

bool OpenMethodProperties(int16_t code) {
  const std::optional<MethodRecord> method = FindMethodRecord(code);
  if (!method) return false;
  ME_MethodPrefsDialog dialog(*method);
  if (dialog.DoModal() == 0) return false;
  const MethodRecord& changed = dialog.Method();
  // Who gives it away can't store later what he has written.
  const bool isGivenAway = changed.owner != method->owner && !UserBelongsToGroup(changed.owner);
  DesignDocument* open = FindDocument(kCodeType, code);
  if (isGivenAway && open && !open->Save()) return false;
  // AskForCalls is reached when the names differ, so the user isn't asked about calls for other
  // changes.
  if (PView(changed.name) != PView(method->name) &&
      !RenameMethod(code, PView(changed.name), AskForCalls(PView(method->name))))
    return false;
  DesignChange change(GetIndexedString(kMethodPropertiesStepText));
  // The record is merged as it is stored now. StoreChanges leaves out the name, which RenameMethod
  // has dealt with.
  OSErr error = ChangeMethodRecord(
      change, code, [&](MethodRecord& stored) { StoreChanges(*method, changed, stored); });
  // Arguments are published for a service whose code can be read. If it can't, the error stays 0
  // and the other changes are still finished.
  const LoadedMethod loaded = LoadMethodCode(code);
  if (error == 0 && changed.IsService() && loaded.code)
    error = PublishArguments(change, code, loaded.code->lines);
  return change.Finish(error);
}

}  // namespace zv
