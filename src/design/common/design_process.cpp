/*
 * Runs the design environment as one process and gives the other processes the means to start it,
 * hand it work and end it. They leave what they want in gWanted or gLeaving, which both sides
 * share, and post a message; the loop in Design picks it up and passes it through HandleEvent to
 * HandleMessage. When no event comes, Idle polls the server and refreshes what is on the screen.
 * InstallDesignProcess has to be called once at the start, since it enters the commands, the hooks
 * in gDesignHost and the questions about unsaved work through which other code gets here.
 */
#include "design/common/design_process.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "data/structure/tables.h"
#include "design/common/code_owners.h"
#include "design/common/design_change.h"
#include "design/common/design_commands.h"
#include "design/common/design_lists.h"
#include "design/common/name_search.h"
#include "design/common/stored_forms.h"
#include "design/common/stored_methods.h"
#include "forms/runtime/entry/idle_pause.h"
#include "forms/runtime/userenv/user_commands.h"
#include "lang/interp/process/process_start.h"
#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/front_windows.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_host.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/window_table.h"
#include "net/link/keep_alive.h"
#include "net/link/unsaved_work.h"
#include "net/protocol/resource_types.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_windows.h"
#include "resources/app/main_window.h"
#include "shell/application_menus.h"
#include "shell/clipboard_window.h"
#include "shell/common_commands.h"
#include "shell/design_host.h"
#include "shell/design_windows.h"
#include "shell/dialogs.h"
#include "shell/preferences/preferences_dialog.h"
#include "shell/session.h"
#include "toolbox/core/compiled_variables.h"
#include "toolbox/core/indexed_strings.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

// To the design process.
constexpr uint32_t kShowMessage = "DSMD"_4, kOpenObjectsMessage = "OBJS"_4,
                   kLeaveMessage = "LEAV"_4;

// What other processes want to see.
struct WantedObject {
  ResType type;
  int16_t id;
  ObjectPlace place;
  DesignOwner owner;
};
// Filled by OpenObject in the process that asks, emptied by OpenWantedObjects in the design
// process. One message takes all that waits, so a later one may find nothing left, which does no
// harm.
std::vector<WantedObject> gWanted;

// LeaveDesign sets kIsAsked and waits; the design process answers with kIsRefused or kLeaves. Only
// kLeaves ends its loop, see IsOver.
enum class Leaving : uint8_t { kNo, kIsAsked, kIsRefused, kLeaves };
Leaving gLeaving = Leaving::kNo;

// --- Events ---

WindowRef WindowOf(const EventRecord& event) { return reinterpret_cast<WindowRef>(event.message); }

void HandleMouseDown(const EventRecord& event) {
  WindowRef window = nullptr;
  const int16_t part = FindWindow(event.where, &window);
  if (part == kInMenuBar) return DesignMenuCommand(DoMenuSelect(event));
  if (!window) return;
  if (part == kInDrag) return DragWindow(window, event.where, nullptr);
  // A document is looked for only when the click is in a close box. Other parts, and close boxes
  // of windows without a document, go to the else branch.
  if (DesignDocument* document = part == kInGoAway ? FindDocumentOfWindow(window) : nullptr) {
    if (TrackGoAway(window, event.where)) std::ignore = document->Close(true);
  } else {
    GetWindowDesignKind(window) ? SendWindowEvent(window, event) : SelectWindowEntry(window);
  }
}

// Whatever window is in front.
bool IsMenuKey(const EventRecord& event) {
  // The front document may take the key before the menus see it, so an editor can have shortcuts
  // of its own. After that only keys with Command held are looked up in the menus; 0 from
  // MenuEvent means that no item has this key, and the event goes on to dialogs and windows.
  const bool isKey = event.what == kKeyDown || event.what == kAutoKey;
  DesignDocument* document = isKey ? FrontDocument() : nullptr;
  if (document && document->TakeShortcut(event)) return true;
  const int32_t command = isKey && event.modifiers & kCommandModifier ? MenuEvent(&event) : 0;
  if (command != 0) DesignMenuCommand(command);
  return command != 0;
}

void HandleKey(const EventRecord& event) {
  if (const WindowRef window = GetEventTargetWindow(event)) SendWindowEvent(window, event);
}

// For those who know nothing but the object.
DesignOwner FindOwner(ResType type, int16_t id) {
  if (type == kFormType) return {.table = FindTableOfForm(id), .form = id};
  const auto isProjects = [id](const MethodRecord& method) { return method.codeId == id; };
  // Methods of the project have no owner, nor do other types. Asking this first spares them the
  // search through the forms.
  if (type != kCodeType || std::ranges::any_of(ProjectMethods(), isProjects)) return {};
  const CodeOwner* owner = FindCodeOwner(id);  // looks into all forms
  return owner ? owner->AsDesignOwner() : DesignOwner();
}

void OpenWantedObjects() {
  // The list is emptied before the first object opens. What is asked for while OpenDocument runs
  // lands in the new list and has its own message.
  for (const WantedObject& wanted : std::exchange(gWanted, {})) {
    // With id 0 there is no object whose owner could be found, so the owner goes on as it was
    // given, even when it is empty.
    const bool isKnown = wanted.owner.table || wanted.owner.form != 0 || wanted.id == 0;
    OpenDocument(wanted.type, wanted.id, isKnown ? wanted.owner : FindOwner(wanted.type, wanted.id),
                 wanted.place);
  }
}

// Whoever has closed all windows finds the first one again.
void ShowDesign() {
  if (!GetFrontProcessDocumentWindow()) DesignMenuCommand(kExplorerCommand);
  BringProcessToFront(gProcesses.Current());
}

// Others may not make forms for new tables, and would see no records there. Each table is asked
// about once.
int16_t gTablesLookedAt = 0;
// The count goes up before the table is asked about, so an interrupted question isn't repeated.
// With three tables and a count of 2, only table 3 is asked about, and a second call does nothing.
// The one `answer` goes through the whole run, so what one call leaves in it reaches the next.
void LeaveNoTableWithoutForms() {
  DefaultFormsAnswer answer = DefaultFormsAnswer::kAskEachTime;
  while (gTablesLookedAt < CountTables() && !gProcesses.MustStop())
    gDesignHost.EnsureDefaultForms(GetTable(++gTablesLookedAt), &answer, {});
}

// Called in the order of entry, and still entered when the design process ends and starts again.
// Such work must not call AtDesignIdle itself: the vector could move while Idle walks through it.
std::vector<void (*)()> gIdleWork;

void HandleMessage(const EventRecord& event) {
  switch (const auto message = static_cast<uint32_t>(event.message)) {
    case kShowMessage: return ShowDesign();
    case kOpenObjectsMessage: return OpenWantedObjects();
    // Quitting is up to the application process. The loop here goes on until that process asks to
    // leave or the session ends.
    case kQuitMessage: return PostProcessMessage(kApplicationProcessNumber, kQuitMessage);
    case kLeaveMessage:
      gLeaving = LeaveUnsavedWork(WorkOf::kDesigner) ? Leaving::kLeaves : Leaving::kIsRefused;
      // Only once leaving is certain. The loop notices kLeaves after this handler returns, so the
      // process is still there for the questions about forms.
      if (gLeaving == Leaving::kLeaves) LeaveNoTableWithoutForms();
      return;
    default:
      if (!DoDesignMessage(message)) HandleCommonHICommand(event);
  }
}

void HandleEvent(const EventRecord& event) {
  if (event.what == kProcessMessage) return HandleMessage(event);
  // The order counts: a menu key never reaches a dialog, and what a dialog takes never reaches the
  // windows.
  if (IsMenuKey(event) || DispatchEventToDialogs(event)) return;
  switch (event.what) {
    case kMouseDown: return HandleMouseDown(event);
    case kKeyDown:
    case kAutoKey: return HandleKey(event);
    // The message of these events is the window, as WindowOf expects. That of a key event holds
    // the character, which is why HandleKey asks for its target instead.
    case kUpdateEvent:
    case kActivateEvent:
    case kWindowActivation: return SendWindowEvent(WindowOf(event), event);
    default: return;
  }
}

// Designers see soon what others do.
void AskServerForNews() {
  // A tick is a sixtieth of a second, so the server is asked when more than two seconds have gone
  // by without an exchange.
  constexpr uint32_t kInterval = 120;  // ticks
  if (IsCurrentProcessFront() && TicksSinceServerExchange() > kInterval) PollServerNow();
}

void Idle() {
  AskServerForNews();
  UpdateDesignLists();
  UpdateClipboardWindow();
  DispatchEventToVisibleDialogs();
  ShowUnsavedWork(WorkOf::kDesigner);
  for (const auto work : gIdleWork) work();
}

// --- Its life ---

bool IsOver() {
  // While the question is open or has been refused, the loop goes on.
  return gLeaving == Leaving::kLeaves || gSession.quitRequested || gProcesses.MustStop();
}

void Design() {
  // The count outlives the process, so each new run looks at the tables from the first one again.
  gTablesLookedAt = 0;
  FollowDesignLists();
  FollowDocuments();
  FollowCodeOwners();
  FollowCode();
  SwitchMenuBar(kDesignBar);
  while (!IsOver()) {
    if (IsCurrentProcessFront()) UpdateDesignMenus();
    EventRecord event;
    const bool came = ProcGetNextEvent(kEveryEvent, event, SleepTicksWithoutForm());
    // Other processes ran during the wait and may have ended this one. An event that came with it
    // is dropped.
    if (IsOver()) break;
    came ? HandleEvent(event) : Idle();
    // Carried out after the handlers of the event have returned. The exchange clears it first, so
    // a command that leaves another one behind has that done in the next round.
    if (const int32_t command = std::exchange(PendingDesignCommand(), 0))
      DesignMenuCommand(command);
  }
}

// What ends without having been asked, as when the server is lost, saves nothing any more.
void GiveUpDocumentsOf(ProcessNumber process) {
  // Called at the end of every process, so the others are sorted out here.
  if (GetProcessKind(process) != kDesignProcess) return;
  gDesignHistory.Clear();
  ForgetCode();
  // A visitor that returns false goes on to the next document; true ends the walk.
  ForEachDocument([](DesignDocument& document) {
    std::ignore = document.Close(false);
    return false;
  });
  // Whoever was in the middle of an event never hears its end.
  ForEachDocument([](DesignDocument& document) {
    // Takes those that are still listed after the first walk. ForEachDocument has to bear that the
    // document it has just handed out is gone.
    delete &document;
    return false;
  });
}

// Nobody designs while compiled variables are in use, whatever his rights.
bool MayDesign() { return HasDesignAccess() && !gCompiledVariables.AreUsed(); }

// 0: it can't start, or the user may not design, which he knows.
ProcessNumber NeedDesignProcess() {
  if (!MayDesign()) {
    ShowNoAccessAlert();
    return 0;
  }
  // There is one design process at most: a running one is used again.
  if (const ProcessNumber running = GetDesignProcess()) return running;
  // A kLeaves from an earlier run would end the new loop before its first event.
  gLeaving = Leaving::kNo;
  return StartProcess({.main = Design,
                       .name = GetIndexedString(kDesignProcessText),
                       .kind = kDesignProcess,
                       .stackBytes = GetProcessStackSize(kUserStack),
                       .ownConnection = true});
}

// --- For the other processes ---

// Whoever asks goes on drawing his windows: there may be something to answer first.
bool LeaveDesign() {
  constexpr int32_t kSleepTicks = 5;
  const ProcessNumber process = GetDesignProcess();
  // Work can be unsaved even without the process, so the question is put right here.
  if (process == 0) return LeaveUnsavedWork(WorkOf::kDesigner);
  // Set before the message goes out, or it could overwrite the answer.
  gLeaving = Leaving::kIsAsked;
  PostProcessMessage(process, kLeaveMessage);
  // kLeaves alone doesn't end the wait: the process must be gone, so that its documents are closed
  // when the caller goes on.
  while (GetDesignProcess() != 0 && gLeaving != Leaving::kIsRefused && !gProcesses.MustStop()) {
    EventRecord event;
    if (ProcGetNextEvent(EventMaskOf(kUpdateEvent), event, kSleepTicks))
      SendWindowEvent(WindowOf(event), event);
  }
  // The user sees what kept him from leaving.
  if (gLeaving == Leaving::kIsRefused) BringProcessToFront(process);
  // True also when the process ended by itself or the caller has to stop. The state goes back to
  // kNo for the next question.
  return std::exchange(gLeaving, Leaving::kNo) != Leaving::kIsRefused;
}

std::string TextOfOpenObjects() {
  std::string texts;
  ForEachDocument([&](DesignDocument& document) {
    texts += document.GetUnsavedText();
    return false;
  });
  return texts;
}

// But for those that hand over their text.
bool HasUnsavedObjects() {
  bool isThere = false;
  ForEachDocument([&](DesignDocument& document) {
    // The assignment is meant: it keeps the answer and ends the walk at the first such document.
    // Changed ones that have a text are left to TextOfOpenObjects.
    return isThere = document.IsChanged() && document.GetUnsavedText().empty();
  });
  return isThere;
}

// The user environment does what isn't about the design.
template <uint32_t message>
void AskUserEnvironment() {
  // The message is a template argument so that each one makes a plain function without parameters,
  // which can stand in the table of commands.
  PostProcessMessage(kApplicationProcessNumber, message);
}

// Its methods work on the records that the user sees.
void ExecuteMethod() {
  gProcessHost.ShowUserEnvironment();
  AskUserEnvironment<"EXND"_4>();
}

// A dialog goes at once: with the next event it would take a key for the one that ends it.
void CloseFrontWindow() {
  if (DesignDocument* document = FrontDocument())
    std::ignore = document->Close(true);
  else if (DialogContext* dialog = FrontDialog(); dialog && dialog->form) {
    dialog->form->SetEnded(true, true);
    DispatchEventToVisibleDialogs();
  }
}

// Those of the editor in front come first.
void ShowPreferences() {
  const DesignDocument* document = FrontDocument();
  // 0 stands for no document and gets the general preferences, as do editors of other types.
  switch (document ? document->type : 0) {
    case kCodeType: RunPreferencesDialog(kMethodPreferences); break;
    case kFormType: RunPreferencesDialog(kFormPreferences); break;
    default: RunPreferencesDialog();
  }
}

void EnterCommands() {
  const auto toUser = [] {
    LeaveNoTableWithoutForms();
    gProcessHost.ShowUserEnvironment();
  };
  const auto hasDocuments = [] {
    bool hasAny = false;
    ForEachDocument([&](DesignDocument&) { return hasAny = true; });
    return hasAny;
  };
  // An entry holds the command, what it runs, when it is available and the message that stands for
  // it. kOpenDatabaseDesignCommand has a test that says yes only to reach the fourth place.
  // kSaveCommand uses the front document without asking for null, so it counts on its test.
  // kSaveAllCommand stops at the first document that can't be saved.
  const DesignCommand commands[] = {
      {kCloseCommand, CloseFrontWindow, [] { return FrontDocument() || FrontDialog(); }},
      {kCloseAllCommand, [] { std::ignore = CloseDocuments(); }, hasDocuments},
      {kSaveCommand, [] { std::ignore = FrontDocument()->Save(); },
       [] { return FrontDocument() && FrontDocument()->IsChanged(); }},
      {kSaveAllCommand, [] { ForEachDocument([](DesignDocument& each) { return !each.Save(); }); },
       hasDocuments},
      {kQuitDesignCommand, [] { PostProcessMessage(kApplicationProcessNumber, kQuitMessage); }},
      {kUndoDesignCommand, [] { gDesignHistory.Undo(); }, [] { return gDesignHistory.CanUndo(); },
       "UNDO"_4},
      {kRedoDesignCommand, [] { gDesignHistory.Redo(); }, [] { return gDesignHistory.CanRedo(); },
       "REDO"_4},
      {kClipboardDesignCommand, OpenClipboardWindow},
      {.command = kPreferencesDesignCommand,
       .run = ShowPreferences,
       .message = kPreferencesMessage},
      {kStayInDesignCommand, ShowDesign},
      {.command = kLeaveForUserCommand, .run = toUser, .message = "USMD"_4},
      {kLeaveForMenusCommand, [] { PostProcessMessage(kApplicationProcessNumber, "MCMD"_4); },
       HasUsableMenuBar, "MCMD"_4},
      {kNewDatabaseDesignCommand, AskUserEnvironment<"NWDB"_4>},
      {kOpenDatabaseDesignCommand, AskUserEnvironment<"OPEN"_4>, [] { return true; }, "OPEN"_4},
      {kExecuteMethodDesignCommand, ExecuteMethod},
      {kWebServerDesignCommand, AskUserEnvironment<"WEBS"_4>},
      {kTestWebServerDesignCommand, AskUserEnvironment<"WEBT"_4>},
  };
  for (const DesignCommand& command : commands) RegisterDesignCommand(command);
  for (const int32_t command :
       {kRevertCommand, kPrintDesignCommand, kCutDesignCommand, kCopyDesignCommand,
        kPasteDesignCommand, kClearDesignCommand, kSelectAllDesignCommand})
    RegisterDesignCommand({command});
}

}  // namespace

void OpenDesign() {
  if (const ProcessNumber process = NeedDesignProcess()) PostProcessMessage(process, kShowMessage);
}

void OpenObject(ResType type, int16_t id, const ObjectPlace& place, const DesignOwner& owner) {
  const ProcessNumber process = NeedDesignProcess();
  if (process == 0) return;
  // The entry goes in before the message, so the handler finds it, and after the process is known,
  // so a user without access leaves nothing behind.
  gWanted.push_back({type, id, place, owner});
  PostProcessMessage(process, kOpenObjectsMessage);
}

void PostDesignMessage(uint32_t message) {
  if (const ProcessNumber process = NeedDesignProcess()) PostProcessMessage(process, message);
}

void AtDesignIdle(void (*work)()) { gIdleWork.push_back(work); }

ProcessNumber GetDesignProcess() {
  // Process numbers begin at 1, which leaves 0 for "none". The table is searched with each call,
  // so a process that has ended isn't found any more.
  for (ProcessNumber process = 1; process <= LastProcessNumber(); ++process)
    if (const TaskUser* user = GetTaskUser(process); user && user->kind == kDesignProcess)
      return process;
  return 0;
}

void InstallDesignProcess() {
  EnterCommands();
  RegisterUserCommand(kDesignModeCommand, [](int16_t) { OpenDesign(); });
  AtProcessEnd(kCloseDocumentsStep, GiveUpDocumentsOf);
  gDesignHost.OpenDesign = OpenDesign;
  gDesignHost.OpenMethod = [](int16_t code, int32_t line, PView error) {
    OpenObject(kCodeType, code, {.line = line, .error = error});
  };
  gDesignHost.LeaveDesign = LeaveDesign;
  // LeaveUnsavedWork and ShowUnsavedWork reach the documents by way of this entry.
  RegisterUnsavedWork({.whose = WorkOf::kDesigner,
                       .isThere = HasUnsavedObjects,
                       .text = TextOfOpenObjects,
                       .mayLeave = CloseDocuments,
                       .keep = [](ProcessNumber) { KeepUnsavedDocuments(); }});
}

}  // namespace zv
