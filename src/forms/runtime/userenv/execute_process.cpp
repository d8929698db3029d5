#include "forms/runtime/userenv/execute_process.h"

#include <memory>
#include <string>
#include <vector>

#include "data/structure/chooser_names.h"
#include "data/structure/method_list.h"
#include "data/structure/module_objects.h"
#include "forms/model/runtime/form_events.h"
#include "lang/interp/process/debugger_host.h"
#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/front_windows.h"
#include "lang/interp/scheduler/window_table.h"
#include "net/link/language_host.h"
#include "net/link/remote_methods.h"
#include "net/protocol/resource_types.h"
#include "resources/forms/records/formulas.h"
#include "shell/app_window.h"
#include "shell/dialog_class.h"
#include "shell/handler_processes.h"
#include "shell/session.h"
#include "toolbox/core/compiled_variables.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/preferences.h"
#include "toolbox/views/lists/list_rows.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

constexpr OSType kPlaceOfDialog = "rex1"_4;

constexpr char kMethods[] = "listeProc", kPlaces[] = "vClientsLists",
               kNewProcess[] = "cbnewprocess", kDebug[] = "bDebug", kExecute[] = "bex";

class ExecuteDialog final : public ADialZv {
 public:
  ExecuteDialog()
      : ADialZv("ExecProc"),
        fClients(GetRegisteredClients().value_or(std::vector<RegisteredClient>())) {}

  const MethodChoice& Choice() const { return fChoice; }
  const std::string& Method() const { return fMethod; }

 private:
  void BeforeOpen() override {
    for (const MethodRecord& method : ProjectMethods())
      if (!method.IsHidden() && IsModuleObjectVisible(kCodeType, method.codeId))
        HListAppendNewItem(*fMethods, {.text = method.name.View()});
    HListSort(*fMethods);
    HListRebuildRows(*fMethods);
    SetDialogNumVariable(Context(), kMethods, AddrToRef(fMethods.get()));

    NameChoice places;
    places.Add(GetIndexedString(kRunsHereText), 1);
    places.Add(GetIndexedString(kRunsOnServerText), 2);
    const std::string prefix = TextOf(kRunsOnClientText);
    for (const RegisteredClient& client : fClients)
      places.Add(PStr<255>(prefix + std::string(client.name.View())), 3);
    places.Select(1);
    DefineDialogVariable(Context(), kPlaces, std::move(places.names), true);
  }

  Rect GetDefaultRect() override {
    Rect place{};
    return GetPrefRect(kPlaceOfDialog, place) == 0 ? place : Rect{};
  }

  void InitObjects() override { UpdateButtons(); }

  int32_t HandleHit(DialogHit& hit) override {
    UpdateButtons();
    if (!hit.ended || hit.cancelled) return 0;
    const HListItem* item = HListGetSelectedItem(*fMethods);
    const int32_t place = Place();
    if (item) fMethod = item->text;
    fChoice.isTraced = IsHitObject(kDebug);
    if (place > 2) {
      fChoice.place = MethodChoice::kOtherClient;
      fChoice.client = fClients[place - 3].name;
    } else if (place == 2) {
      fChoice.place = MethodChoice::kServer;
    } else if (GetDialogNumVariable(Context(), kNewProcess) != 0) {
      fChoice.place = MethodChoice::kNewProcess;
    }
    SetPrefRect(kPlaceOfDialog, Context().form->GetWindow());
    return 1;
  }

  void HandleDialogEvent(PView object, int32_t event) override {
    if (!DialogNameEquals(object, kMethods)) return;
    UpdateButtons();
    if (event == kEventDoubleClick && HListGetSelectedItem(*fMethods))
      Context().form->SetEnded(true, false);
  }

  int32_t Place() { return GetDialogNumVariable(Context(), kPlaces); }

  void UpdateButtons() {
    const bool isHere = Place() <= 1, hasMethod = HListGetSelectedItem(*fMethods);
    if (!isHere) SetDialogNumVariable(Context(), kNewProcess, 0);
    EnableVariable(kNewProcess, isHere);
    EnableVariable(kDebug, isHere && hasMethod && gDebugger.isInstalled && HasDesignAccess() &&
                               !gCompiledVariables.AreUsed());
    EnableVariable(kExecute, hasMethod);
  }

  const std::unique_ptr<HList> fMethods = std::make_unique<HList>();
  const std::vector<RegisteredClient> fClients;
  MethodChoice fChoice;
  std::string fMethod;
};

void RunOnServer(PView method) {
  const bool runs = ExecuteOnServer({.method = PStr<31>(method), .process = PStr<31>(method)}) != 0;
  if (!runs) gDialogHost.Note(GetIndexedString(kServerRunsNoMethodsText));
}

}  // namespace

void ExecuteMethodChoice(const MethodChoice& choice) {
  if (choice.method == 0 || !MayUserRunMethod(choice.method)) return;
  const PStr<31> name = gLanguageHost.MethodName(choice.method);
  switch (choice.place) {
    case MethodChoice::kServer: return RunOnServer(name);
    case MethodChoice::kOtherClient:
      if (ExecuteOnClient(choice.client, name) != 0)
        gDialogHost.Note(GetIndexedString(kClientIsGoneText));
      return;
    case MethodChoice::kNewProcess:
      StartMethodProcess({.method = choice.method,
                          .name = NextProcessName("P_"),
                          .kind = kExecutedProcess,
                          .isTraced = choice.isTraced});
      return;
    case MethodChoice::kHere: break;
  }
  SelectWindowEntry(gMainWindow);
  RunMethodHere(choice.method, nullptr, choice.isTraced);
  InvalWindowBounds(gMainWindow);
}

void RunExecuteProcessDialog() {
  MethodChoice choice;
  std::string method;
  {
    ExecuteDialog dialog;
    if (dialog.DoModal() == 0) return;
    choice = dialog.Choice();
    method = dialog.Method();
  }
  choice.method = FindChosenMethod(method);
  ExecuteMethodChoice(choice);
}

bool IsExecuteMessage(const EventRecord& message) {
  const auto code = static_cast<OSType>(message.message);
  return code == "EXND"_4 || code == "EXEM"_4 || code == "EXEN"_4 || code == "EXDN"_4;
}

void HandleExecuteMessage(const EventRecord& message) {
  const auto code = static_cast<OSType>(message.message);
  const bool isInNewProcess = code == "EXEN"_4 || code == "EXDN"_4;
  const MethodChoice choice{
      .method = static_cast<int16_t>(message.modifiers),
      .place = isInNewProcess ? MethodChoice::kNewProcess : MethodChoice::kHere,
      .isTraced = code == "EXEM"_4 || code == "EXDN"_4,
  };
  if (choice.method == 0) return RunExecuteProcessDialog();
  // That of the method, where its author goes on. The others come back in front, too.
  const WindowRef asking = GetFrontDocumentWindow();
  WindowRef last = asking;
  while (last && GetNextWindow(last) != gMainWindow) last = GetNextWindow(last);
  ExecuteMethodChoice(choice);
  const bool isOver =
      !isInNewProcess && GetProcessOfWindow(GetFrontDocumentWindow()) == gProcesses.Current();
  if (!isOver || !FindWindowEntry(asking)) return;
  SelectWindowEntry(asking);
  if (last && FindWindowEntry(last)) SendBehind(gMainWindow, last);
}

}  // namespace zv
