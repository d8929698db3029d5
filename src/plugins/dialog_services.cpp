#include "plugins/dialog_services.h"

#include <algorithm>
#include <array>
#include <vector>

#include "lang/interp/scheduler/window_updates.h"
#include "lang/interp/values/dialog_arrays.h"
#include "lang/values/array_value.h"
#include "lang/values/multi_sort.h"
#include "platform/ui_windows.h"
#include "plugins/host_entry.h"
#include "shell/design_windows.h"
#include "shell/dialogs.h"
#include "toolbox/controls/dialogs/dialog.h"
#include "toolbox/controls/dialogs/dialog_call.h"
#include "toolbox/views/lists/list_model.h"

namespace zv {
namespace {

// Those that callers have made and not yet given back. A process that ends takes its own along.
std::vector<OwnedDialog> gHeldDialogs;

void ForgetEndedDialogs() {
  std::erase_if(gHeldDialogs, [](const OwnedDialog& dialog) {
    return FindDialogContext(dialog->reference) == nullptr;
  });
}

intptr_t Hold(OwnedDialog dialog) {
  ForgetEndedDialogs();
  gHeldDialogs.push_back(std::move(dialog));
  return gHeldDialogs.back()->reference;
}

void NewContext(HostCallBlock& call, int16_t selector) {
  const auto variables =
      selector == kNewOwnContext ? DialogVariables::kOwn : DialogVariables::kOfProcess;
  call.long1 = Hold(NewDialogContext(variables));
}

// --- Opening and events ---

void OpenForm(HostCallBlock& call, int16_t) {
  constexpr intptr_t kTakesHidden = "6565"_4;
  DialogContext* dialog = FindDialogContext(call.long4);
  const intptr_t reference = dialog ? call.long4 : Hold(NewDialogContext(DialogVariables::kOwn));
  dialog = FindDialogContext(reference);
  const auto* bounds = reinterpret_cast<const Rect*>(call.long2);
  const DialogOptions options{
      .mode = static_cast<DialogMode>(call.shortArg3),
      .windowType = static_cast<int16_t>(call.long3),
      .closeBox = call.flag1 != 0,
      .hidden = call.long5 == kTakesHidden && call.flag2 != 0,
      .bounds = bounds ? *bounds : Rect{},
      .title = PStr<255>(PView(call.name)),
  };
  const bool isOpen = OpenDialogByName(*dialog, reinterpret_cast<const char*>(call.text), options);
  call.long1 = isOpen ? reference : 0;
}

// The form event of a dialog as code outside takes it.
DialogFormCallback CallbackOf(int32_t reference, intptr_t routine) {
  if (!routine) return nullptr;
  return [=](PView object, int32_t event, bool) {
    const DialogContext* dialog = FindDialogContext(reference);
    if (!dialog) return;
    const PStr<255> name(object);
    reinterpret_cast<FormEventCallback>(routine)(reference, dialog->event, name, event);
  };
}

void AnswerPass(HostCallBlock& call, const DialogPass& pass) {
  PBuffer(call.name, sizeof pass.hitName.bytes).Assign(pass.hitName);
  call.flag1 = pass.cancelled;
  call.flag2 = pass.ended;
}

void RunPass(DialogContext& dialog, PView, HostCallBlock& call) {
  AnswerPass(call, RunModalDialog(dialog, CallbackOf(dialog.reference, call.long2)));
}

void HandleOneEvent(DialogContext& dialog, PView, HostCallBlock& call) {
  const auto& event = *reinterpret_cast<const EventRecord*>(call.long3);
  const DialogEventResult result =
      DialogHandleEvent(dialog, event, CallbackOf(dialog.reference, call.long2));
  AnswerPass(call, result.pass);
  call.long5 = result.isForDialog;
  call.shortArg3 = result.isHit;
}

void LinkModeless(DialogContext& dialog, PView, HostCallBlock& call) {
  const auto routine = reinterpret_cast<ModelessEventCallback>(call.long2);
  LinkDialogContext(dialog, [=](DialogContext& linked, const EventRecord& event, WindowRef) {
    return routine(linked.reference, &event);
  });
  RegisterDesignWindow(dialog.form->GetWindow(), static_cast<OSType>(call.long3),
                       static_cast<int32_t>(call.long4));
}

void CloseModeless(DialogContext& dialog, PView, HostCallBlock&) {
  SaveDialogPosition(dialog);
  CloseDialogForm(dialog);
}

void Dispose(DialogContext& dialog, PView, HostCallBlock&) {
  const int32_t reference = dialog.reference;
  const auto held = std::ranges::find_if(
      gHeldDialogs, [&](const OwnedDialog& other) { return other->reference == reference; });
  if (held == gHeldDialogs.end()) return DisposeDialogContext(dialog);
  const OwnedDialog last = std::move(*held);
  gHeldDialogs.erase(held);
}

void EndForm(HostCallBlock& call, int16_t) {
  DialogContext* dialog = FindDialogContext(call.handle);
  if (dialog && dialog->form) dialog->form->SetEnded(true, call.long1 == 0);
}

void Resize(DialogContext& dialog, PView, HostCallBlock& call) {
  const WindowRef window = dialog.form ? dialog.form->GetWindow() : nullptr;
  if (!window) return;
  SizeWindow(window, static_cast<int16_t>(call.long2), static_cast<int16_t>(call.long3), true);
  DialogFitToWindow(dialog);
}

// --- Objects ---

void GetObjectRect(DialogContext& dialog, PView name, HostCallBlock& call) {
  Rect& area = *reinterpret_cast<Rect*>(call.long2);
  if (!FindDialogObjectByVariable(dialog, name, area)) FindDialogObjectByName(dialog, name, area);
}

void RedrawObject(DialogContext& dialog, PView name, HostCallBlock&) {
  Rect area;
  if (FindDialogObjectByName(dialog, name, area) && dialog.form->GetWindow())
    InvalProcessWindowRect(dialog.form->GetWindow(), area);
}

void EnableObject(DialogContext& dialog, PView name, HostCallBlock& call) {
  if (dialog.form) dialog.form->EnableObjects(ObjectsBy::kName, name, call.flag1 != 0);
}

void SetEntryLimit(DialogContext& dialog, PView name, HostCallBlock& call,
                   DialogForm::Limit which) {
  EntryLimit limit;
  limit.type = static_cast<EntryLimit::Type>(call.long2 & 0xFF);
  limit.number = call.real;
  limit.date = {call.dateDay, call.dateMonth, call.dateYear};
  switch (limit.type) {
    case EntryLimit::kReal:
    case EntryLimit::kDate:
    case EntryLimit::kNone:
    case EntryLimit::kTime: SetDialogVariableEntryLimit(dialog, name, which, limit); break;
  }
}

// --- Arrays ---

TypedValue ValueOf(DialogContext& dialog, PView name) {
  TypedValue value;
  GetDialogVariableValue(dialog, name, value);
  return value;
}

int32_t ElementOf(const HostCallBlock& call) { return static_cast<int16_t>(call.long2); }

Handle HandleOf(const HostCallBlock& call) { return reinterpret_cast<Handle>(call.handle); }

void FillFromResource(DialogContext& dialog, PView name, HostCallBlock& call) {
  const auto id = static_cast<int16_t>(call.long3);
  switch (static_cast<ResType>(call.long2)) {
    case "STR#"_4: FillTextArrayFromStringList(*dialog.variables, name, id); break;
    case "MENU"_4: FillTextArrayFromMenu(*dialog.variables, name, id); break;
    case "TXT#"_4: FillTextArrayFromTextList(*dialog.variables, name, id); break;
  }
}

void FindText(DialogContext& dialog, PView name, HostCallBlock& call) {
  const auto start = std::max<int32_t>(static_cast<int32_t>(call.long2), 1);
  call.long2 = FindInTextArray(ValueOf(dialog, name), PView(call.text), start);
}

void FindNumber(DialogContext& dialog, PView name, HostCallBlock& call) {
  const auto start = std::max<int32_t>(static_cast<int32_t>(call.long2), 1);
  call.long2 = FindLongintInArray(ValueOf(dialog, name), static_cast<int32_t>(call.long5), start);
}

void GetElementHandle(DialogContext& dialog, PView name, HostCallBlock& call) {
  GetTextArrayElementHandle(ValueOf(dialog, name), ElementOf(call), HandleOf(call));
}

// The criteria behind the block name the arrays; the first one gives the order.
void SortNamedArrays(HostCallBlock& call, int16_t) {
  DialogContext* dialog = FindDialogContext(call.long1);
  if (!dialog) return;
  const auto& block = reinterpret_cast<const ZvCriteriaBlock&>(call);
  MultiSortRequest request;
  std::vector<VariableEntry*> entries;
  for (int16_t i = 0; i < block.count; ++i) {
    const PView name(static_cast<ConstStr255Param>(block.criteria[i].value));
    VariableEntry* entry = dialog->variables->FindVariableEntry(name);
    if (!entry || !IsArrayType(entry->value.type)) return;
    entries.push_back(entry);
    request.arrays.push_back(&entry->value);
  }
  constexpr uint8_t kDescending = 5;
  if (entries.empty()) return;
  request.keys = {{0, block.criteria[0].op != kDescending}};
  call.error = SortArrays(request);
  for (VariableEntry* entry : entries) ++entry->changeStamp;
}

void DisposeList(DialogContext& dialog, PView name, HostCallBlock&) {
  auto* list = reinterpret_cast<HList*>(static_cast<intptr_t>(GetDialogNumVariable(dialog, name)));
  SetDialogNumVariable(dialog, name, 0);
  if (HListIsValid(list)) delete list;
}

OwnedHandle TakeHandle(HostCallBlock& call) {
  return OwnedHandle(reinterpret_cast<Handle>(std::exchange(call.handle, 0)));
}

// Services about one dialog, and the variable or object with the name.
struct DialogService {
  int16_t selector;
  void (*serve)(DialogContext& dialog, PView name, HostCallBlock& call);
};
using Call = HostCallBlock;
enum : int16_t {
  kDisposeContextToo = 336,
  kSetMinimum = 252,
  kSetMaximum = 253,
  kDefineVariable = 206,
  kGetVariable = 205,
};
constexpr DialogService kDialogServices[] = {
    {kDisposeContext, Dispose},
    {kDisposeContextToo, Dispose},
    {kRunPass, RunPass},
    {kHandleEvent, HandleOneEvent},
    {kLinkModeless, LinkModeless},
    {kCloseForm, [](DialogContext& dialog, PView, Call&) { CloseDialogForm(dialog); }},
    {kSaveAndClose, CloseModeless},
    {kCloseModeless, CloseModeless},
    {kResizeDialog, Resize},
    {kSetKey, [](DialogContext& dialog, PView, Call& call) { dialog.owner = call.long2; }},
    {kGetKey, [](DialogContext& dialog, PView, Call& call) { call.long2 = dialog.owner; }},
    {kGetWindow,
     [](DialogContext& dialog, PView, Call& call) {
       call.long2 = reinterpret_cast<intptr_t>(dialog.form ? dialog.form->GetWindow() : nullptr);
     }},
    {kGetFormName,
     [](DialogContext& dialog, PView, Call& call) { PBuffer(call.text).Assign(dialog.name); }},
    {kGetPage, [](DialogContext& dialog, PView,
                  Call& call) { call.long2 = dialog.form ? dialog.form->GetPage() : 0; }},
    {kGotoPage, [](DialogContext& dialog, PView,
                   Call& call) { GotoDialogPage(dialog, static_cast<int16_t>(call.long2)); }},
    {kSetTimer,
     [](DialogContext& dialog, PView, Call& call) {
       if (dialog.form)
         dialog.form->SetTimer(static_cast<int32_t>(call.long2), static_cast<uint32_t>(call.long3));
     }},
    {kBeginUpdates, [](DialogContext& dialog, PView, Call&) { BeginDialogUpdate(dialog); }},
    {kEndUpdates, [](DialogContext& dialog, PView, Call&) { EndDialogUpdate(dialog); }},

    {kGetVariable,
     [](DialogContext& dialog, PView name, Call& call) {
       auto& value = *reinterpret_cast<TypedValue*>(call.handle);
       DuplicateValue(ValueOf(dialog, name), value);
     }},
    {kDefineVariable,
     [](DialogContext& dialog, PView name, Call& call) {
       const auto& value = *reinterpret_cast<const TypedValue*>(call.handle);
       DefineDialogVariable(dialog, name, OwnedValue::CopyOf(value), true);
     }},
    {kEnableVariable, [](DialogContext& dialog, PView name,
                         Call& call) { EnableDialogVariable(dialog, name, call.flag1 != 0); }},
    {kIsVariableEnabled, [](DialogContext& dialog, PView name,
                            Call& call) { call.flag1 = IsDialogVariableEnabled(dialog, name); }},
    {kGetLong, [](DialogContext& dialog, PView name,
                  Call& call) { call.long5 = GetDialogNumVariable(dialog, name); }},
    {kSetLong,
     [](DialogContext& dialog, PView name, Call& call) {
       SetDialogNumVariable(dialog, name, static_cast<int32_t>(call.long5));
     }},
    {kGetReal, [](DialogContext& dialog, PView name,
                  Call& call) { call.real = GetDialogRealVariable(dialog, name); }},
    {kSetReal, [](DialogContext& dialog, PView name,
                  Call& call) { SetDialogRealVariable(dialog, name, call.real); }},
    {kGetText, [](DialogContext& dialog, PView name,
                  Call& call) { PBuffer(call.text).Assign(GetDialogTextVariable(dialog, name)); }},
    {kSetText, [](DialogContext& dialog, PView name,
                  Call& call) { SetDialogTextVariable(dialog, name, PView(call.text)); }},
    {kGetTextHandle,
     [](DialogContext& dialog, PView name, Call& call) {
       call.handle = reinterpret_cast<intptr_t>(GetDialogTextHandle(dialog, name).release());
     }},
    {kSetTextHandle, [](DialogContext& dialog, PView name,
                        Call& call) { SetDialogTextHandle(dialog, name, TakeHandle(call)); }},
    {kSetPicture, [](DialogContext& dialog, PView name,
                     Call& call) { SetDialogPictureVariable(dialog, name, TakeHandle(call)); }},
    {kDisposeList, DisposeList},

    {kGetObjectRect, GetObjectRect},
    {kRedrawObject, RedrawObject},
    {kEnableObject, EnableObject},
    {kShowVariable,
     [](DialogContext& dialog, PView name, Call& call) {
       ShowDialogVariableObjects(dialog, name, (call.long2 & 0xFF) != 0);
     }},
    {kShowObject,
     [](DialogContext& dialog, PView name, Call& call) {
       ShowDialogNamedObject(dialog, name, (call.long2 & 0xFF) != 0);
     }},
    {kSetObjectTitle,
     [](DialogContext& dialog, PView name, Call& call) {
       SetDialogObjectLook(dialog, name, call.flag1 ? ObjectsBy::kVariable : ObjectsBy::kName,
                           PView(call.text));
     }},
    {kSetObjectFormat, [](DialogContext& dialog, PView name,
                          Call& call) { SetDialogObjectFormat(dialog, name, PView(call.text)); }},
    {kSetMinimum,
     [](DialogContext& dialog, PView name, Call& call) {
       SetEntryLimit(dialog, name, call, DialogForm::Limit::kMinimum);
     }},
    {kSetMaximum,
     [](DialogContext& dialog, PView name, Call& call) {
       SetEntryLimit(dialog, name, call, DialogForm::Limit::kMaximum);
     }},
    {kGotoObject, [](DialogContext& dialog, PView name, Call&) { GotoDialogObject(dialog, name); }},
    {kSelectText,
     [](DialogContext& dialog, PView, Call& call) {
       SetDialogTextSelection(dialog, static_cast<int32_t>(call.long2),
                              static_cast<int32_t>(call.long3));
     }},
    {kGetEditedText,
     [](DialogContext& dialog, PView, Call& call) {
       const bool isEditing = dialog.form && !dialog.form->GetEditedVariable().IsEmpty();
       const PStr<255> text = isEditing ? dialog.form->GetEditedText() : PStr<255>();
       call.handle = isEditing ? reinterpret_cast<intptr_t>(NewHandleOf(
                                     text.bytes + 1, static_cast<size_t>(text.Length())))
                               : 0;
     }},

    {kResetStringArray,
     [](DialogContext& dialog, PView name, Call&) {
       NewNamedArray(*dialog.variables, name, kZvStringArray, SlotSizeOfCapacity(80));
     }},
    {kResetTextArray, [](DialogContext& dialog, PView name,
                         Call&) { NewNamedArray(*dialog.variables, name, kZvTextArray); }},
    {kResetLongArray, [](DialogContext& dialog, PView name,
                         Call&) { NewNamedArray(*dialog.variables, name, kZvLongintArray); }},
    {kResetBooleanArray, [](DialogContext& dialog, PView name,
                            Call&) { NewNamedArray(*dialog.variables, name, kZvBooleanArray); }},
    {kFillFromResource, FillFromResource},
    {kGetArraySize,
     [](DialogContext& dialog, PView name, Call& call) {
       call.long2 = std::max(GetArraySize(ValueOf(dialog, name)), 0);
     }},
    {kGetElementText,
     [](DialogContext& dialog, PView name, Call& call) {
       PBuffer(call.text).Assign(
           PStr<80>(ArrayElementText(ValueOf(dialog, name), ElementOf(call))));
     }},
    {kSetElementText,
     [](DialogContext& dialog, PView name, Call& call) {
       AppendToNamedTextArray(*dialog.variables, name, ElementOf(call), PView(call.text));
     }},
    {kGetElementHandle, GetElementHandle},
    {kSetElementHandle,
     [](DialogContext& dialog, PView name, Call& call) {
       SetNamedTextArrayElementHandle(*dialog.variables, name, ElementOf(call), HandleOf(call));
     }},
    {kGetElementLong,
     [](DialogContext& dialog, PView name, Call& call) {
       call.long3 = GetArrayElementAsLong(ValueOf(dialog, name), ElementOf(call));
     }},
    {kSetElementLong,
     [](DialogContext& dialog, PView name, Call& call) {
       AppendToNamedArrayByIndex(*dialog.variables, name, ElementOf(call),
                                 static_cast<int32_t>(call.long3));
     }},
    {kGetElementBoolean,
     [](DialogContext& dialog, PView name, Call& call) {
       call.long3 = GetBooleanArrayElement(ValueOf(dialog, name), ElementOf(call));
     }},
    {kSetElementBoolean,
     [](DialogContext& dialog, PView name, Call& call) {
       SetNamedBooleanElement(*dialog.variables, name, ElementOf(call), call.flag3 != 0);
     }},
    {kDeleteElements,
     [](DialogContext& dialog, PView name, Call& call) {
       DeleteNamedArrayElements(*dialog.variables, name, ElementOf(call),
                                static_cast<int16_t>(call.long3));
     }},
    {kFindText, FindText},
    {kFindNumber, FindNumber},
};

// The same by selector: one dialog makes hundreds of calls.
std::array<decltype(DialogService::serve), kLastHostSelector + 1> gDialogServices{};

void ServeDialog(HostCallBlock& call, int16_t selector) {
  DialogContext* dialog = FindDialogContext(call.long1);
  if (!dialog) {
    call.error = kNoSuchService;
    return;
  }
  gDialogServices[selector](*dialog, reinterpret_cast<const char*>(call.name), call);
}

void ExchangeWindowKey(HostCallBlock& call, int16_t) {
  const auto key = static_cast<int32_t>(call.long1);
  call.flag1 ? RestoreWindowEntryKey(key)
             : SetWindowEntryKey(key, static_cast<int32_t>(call.long2));
}

}  // namespace

void InstallDialogServices() {
  constexpr HostService kOthers[] = {
      {kNewOwnContext, NewContext},   {kNewSharedContext, NewContext},
      {kOpenForm, OpenForm},          {kEndForm, EndForm},
      {kSortArrays, SortNamedArrays}, {kExchangeWindowKey, ExchangeWindowKey},
  };
  RegisterHostServices(kOthers);
  for (const DialogService& service : kDialogServices) {
    gDialogServices[service.selector] = service.serve;
    RegisterHostServices({{{service.selector, ServeDialog}}});
  }
}

}  // namespace zv
