// The program's own dialogs: forms among its resources, opened by name.
//
//   OwnedDialog dialog = OpenDialogByName("doconfirm", {.mode = DialogMode::kModal});
//   if (!dialog) return false;  // there is no such form: take it as cancelled
//   SetDialogTextVariable(*dialog, "mess0", question);
//   DialogPass pass;
//   do pass = RunModalDialog(*dialog);
//   while (!pass.ended);
//   return !pass.cancelled;
//
// Variables and objects are named as the form names them. Reading a variable that doesn't exist
// gives nothing, setting one makes it. Objects that a form lacks are passed over.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "lang/interp/process/variable_table.h"
#include "platform/ui/ui_types.h"
#include "shell/dialog_form.h"
#include "toolbox/controls/dialogs/dialog_mode.h"
#include "toolbox/core/object.h"
#include "toolbox/core/processes.h"
#include "toolbox/views/frames/area_place.h"

namespace zv {

struct DimmedMenus;
struct HList;
struct HListItem;
struct TaskUser;
class FrameRef;
class VPlugIn;

// Gets the events of a modeless dialog's window. Answers whether it took them.
using ModelessDialogCallback =
    std::function<bool(DialogContext& dialog, const EventRecord& event, WindowRef window)>;

// An open dialog, or one that will open. It belongs to the process that made it and closes at the
// latest when that ends; operations on a closed one do nothing.
struct DialogContext final : IRefCountable {
  DialogContext();

  const int32_t reference;           // its number for code outside, never used again
  std::unique_ptr<DialogForm> form;  // null once it is disposed of
  Counted<VZvVariables> variables;   // its own, or those of its process
  DialogMode mode = DialogMode::kPlain;
  PStr<31> name;  // of the form
  int16_t formId = 0;
  int16_t resourceFile = 0;  // that the form is from
  ProcessNumber process = 0;
  bool isOpen = false;
  intptr_t owner = 0;                  // for whoever opened it
  WindowRef parent = nullptr;          // set before it opens: it becomes a sheet of that window
  int32_t pendingCommand = 0;          // a menu command for its next idle event; 0: none
  const EventRecord* event = nullptr;  // that is being handled, for callbacks

  // Makes the views of areas that ServeDialogArea hasn't named. None: VDialZv::NewAreaObject does.
  std::function<VPlugIn*(PView area, const AreaPlace& place)> newArea;

  // For the sources of dialogs alone.
  std::vector<std::pair<PStr<31>, AreaServer>> areaServers;
  std::vector<FrameRef> areaViews;
  ModelessDialogCallback modeless;
  bool fitsWindowLater = false;  // its window was resized while it was closed
  uint32_t openedAt = 0;         // ticks
  int16_t updateNesting = 0;
  int16_t eventNesting = 0;
  bool isDisposed = false;                   // its form goes when the event is over
  std::unique_ptr<DimmedMenus> dimmedMenus;  // while it runs modally

 private:
  ~DialogContext() override;
};

void DisposeDialogContext(DialogContext& dialog);  // closes it first
struct DialogDisposer {
  void operator()(DialogContext* dialog) const {
    DisposeDialogContext(*dialog);
    dialog->Release();
  }
};
using OwnedDialog = std::unique_ptr<DialogContext, DialogDisposer>;
DialogContext* FindDialogContext(intptr_t reference);  // null: it is disposed of
DialogContext* FindDialogOfWindow(WindowRef window);   // null: of none

// --- Opening and closing ---

struct DialogOptions {
  DialogMode mode = DialogMode::kPlain;
  int16_t windowType = 0;  // as methods number them
  bool closeBox = false;
  bool hidden = false;  // until the caller shows the window
  Rect bounds{};        // of the content, global. Empty: where the user left it
  // Of forms without their own. None: the name of the form, or nothing for modal dialogs.
  std::optional<PStr<255>> title;
};

enum class DialogVariables : bool { kOwn, kOfProcess };

// Null when there is no such form, or when it can't be read.
OwnedDialog OpenDialogByName(PView formName, const DialogOptions& options = {});
// In two steps, for those who set variables or an owner first.
OwnedDialog NewDialogContext(DialogVariables variables);
bool OpenDialogByName(DialogContext& dialog, PView formName, const DialogOptions& options = {});
// By the ids of its resources; method 0: none.
bool OpenDialogFromForm(DialogContext& dialog, PView formName, int16_t formId, int16_t methodId,
                        const DialogOptions& options = {});

void CloseDialogWindow(DialogContext& dialog);  // the form has ended, its window stays
void CloseDialogForm(DialogContext& dialog);    // closes the window too; the variables stay

// Where windows of its form open next time. Modal ones have no place of their own.
Rect SaveDialogPosition(DialogContext& dialog);
void CopyDialogPosition(DialogContext& dialog, const Rect& content);

// --- Running ---

struct DialogPass {
  PStr<31> hitName;  // the object that ended the pass, or kDialogResized
  bool ended = false, cancelled = false;
};
constexpr char kDialogResized[] = "+++";  // the window has a new size

// Until an object is hit, the window changes its size, or the dialog ends.
DialogPass RunModalDialog(DialogContext& dialog, const DialogFormCallback& callback = nullptr);

struct DialogEventResult {
  bool isForDialog = false;
  bool isHit = false;  // an object was hit, or the dialog was cancelled
  DialogPass pass;
};
DialogEventResult DialogHandleEvent(DialogContext& dialog, const EventRecord& event,
                                    const DialogFormCallback& callback = nullptr);

void DialogExecuteMenuCommand(DialogContext& dialog, int32_t command);  // see menu_commands.h
void UpdateDialogMenus(DialogContext& dialog);
void DialogFitToWindow(DialogContext& dialog);  // after its window has changed its size
bool CommitDialogEntry(DialogContext& dialog);  // false: what was typed is not valid
PStr<31> GetDialogEditedText(DialogContext& dialog);
void SetDialogTextSelection(DialogContext& dialog, int32_t start, int32_t end);
void GotoDialogObject(DialogContext& dialog, PView objectName);
void GotoDialogPage(DialogContext& dialog, int16_t page);

// Changes show at the end. They nest; EndDialogUpdateOuter draws only at the outermost one.
void BeginDialogUpdate(DialogContext& dialog);
void EndDialogUpdate(DialogContext& dialog);
void EndDialogUpdateOuter(DialogContext& dialog);

// --- Variables ---

int32_t GetDialogNumVariable(DialogContext& dialog, PView name);  // of an array the current element
void SetDialogNumVariable(DialogContext& dialog, PView name, int32_t value);
double GetDialogRealVariable(DialogContext& dialog, PView name);
void SetDialogRealVariable(DialogContext& dialog, PView name, double value);
DateRecord GetDialogDateVariable(DialogContext& dialog, PView name);
void SetDialogDateVariable(DialogContext& dialog, PView name, const DateRecord& date);
int32_t GetDialogTimeVariable(DialogContext& dialog, PView name);  // in seconds
void SetDialogTimeVariable(DialogContext& dialog, PView name, int32_t seconds);

// Of an array the text of its current element.
PStr<255> GetDialogTextVariable(DialogContext& dialog, PView name);
void SetDialogTextVariable(DialogContext& dialog, PView name, PView text);
OwnedHandle GetDialogTextHandle(DialogContext& dialog, PView name);  // null: empty, or no text
void SetDialogTextHandle(DialogContext& dialog, PView name, OwnedHandle text);  // null: empty
void SetDialogPictureVariable(DialogContext& dialog, PView name, OwnedHandle picture);

// `replace` false: an existing variable keeps its value.
void DefineDialogVariable(DialogContext& dialog, PView name, OwnedValue value, bool replace);
bool DialogVariableExists(DialogContext& dialog, PView name);
// Shares its memory with the variable, as FindVariable does.
bool GetDialogVariableValue(DialogContext& dialog, PView name, TypedValue& value);
// Disables the objects that show it. Answers whether that changed.
bool EnableDialogVariable(DialogContext& dialog, PView name, bool enable);
bool IsDialogVariableEnabled(DialogContext& dialog, PView name);

// --- Hierarchical lists, by the variable that holds one ---

std::vector<HListItem*> GetDialogListSelections(DialogContext& dialog, PView name);
HListItem* GetDialogListSelection(DialogContext& dialog, PView name);  // the first one; null: none
int32_t CountDialogListSelection(DialogContext& dialog, PView name);
void EditDialogListItem(DialogContext& dialog, PView name);
void EndDialogListEditing(DialogContext& dialog, HList& list);

// --- Objects, on all pages ---

// The rectangle in the window. False: there is no such object.
bool FindDialogObjectByName(DialogContext& dialog, PView name, Rect& bounds);
bool FindDialogObjectByVariable(DialogContext& dialog, PView name, Rect& bounds);
// Each object that shows the variable takes its name.
void SetDialogObjectNameFromVariable(DialogContext& dialog, PView variable);
void EnableDialogVariableObjects(DialogContext& dialog, PView variable, bool enable);
void DisableDialogPage(DialogContext& dialog, int16_t page);  // all that takes input there
void ShowDialogVariableObjects(DialogContext& dialog, PView variable, bool show);
void ShowDialogNamedObject(DialogContext& dialog, PView name, bool show);
void SetDialogVariableEntryLimit(DialogContext& dialog, PView variable, DialogForm::Limit which,
                                 const EntryLimit& limit);
void SetDialogObjectFormat(DialogContext& dialog, PView variable, PView format);
// The text of a static text, the title of a button, the format of any other.
void SetDialogObjectLook(DialogContext& dialog, PView name, ObjectsBy by, PView text);

// As the language compares names: "bOK" is "bok".
bool DialogNameEquals(PView a, PView b);

// --- Areas ---

// Before the dialog opens: for previews, and other areas without a view of the toolbox. They are
// named by their variables.
void ServeDialogArea(DialogContext& dialog, PView area, AreaServer server);
// What serves an area that no plug-in does: the function above, or a view that the dialog makes.
AreaServer FindDialogAreaServer(DialogContext& dialog, PView area);
// While the dialog's own class is whole. Else its areas end with the form.
void EndDialogAreas(DialogContext& dialog);

// --- Modeless dialogs ---

// From then on the callback gets the events of its window.
void LinkDialogContext(DialogContext& dialog, ModelessDialogCallback callback);
void UnlinkDialogContext(DialogContext& dialog);
DialogContext* FindDialogContextOfWindow(WindowRef window);  // null: of no modeless dialog
// Whether one took the event. `menuClicks`: those in the menu bar are for the front dialog.
bool DispatchEventToDialogs(const EventRecord& event, bool menuClicks = false);
void DispatchEventToVisibleDialogs();  // idle time

// --- Whose variables and resources code sees ---

// Whether those of a dialog are current.
bool InProgramDialog();

// What a process sees. Kept by the scopes below.
struct DialogState {
  Counted<VZvVariables> variables, ownVariables;
  bool methodsOfProgram = false, isCurrent = false, isSuspended = false;
  int16_t resourceFile = 0;
};

// Inside, the process's variables are the dialog's, and names lead to resources of its file.
class StDialogContext {
 public:
  explicit StDialogContext(DialogContext& dialog);
  ~StDialogContext();
  StDialogContext(const StDialogContext&) = delete;
  StDialogContext& operator=(const StDialogContext&) = delete;

 private:
  const TaskUser* const fUser;
  DialogState fBefore;
};

// Inside, they are those of the process itself, whatever dialog is current.
class StProcessVariables {
 public:
  StProcessVariables();
  ~StProcessVariables();
  StProcessVariables(const StProcessVariables&) = delete;
  StProcessVariables& operator=(const StProcessVariables&) = delete;

 private:
  DialogState fBefore;
};

// For scripts that play the user, see UiResolver: objects in the front window. False: that is no
// dialog, or has no such object.
bool FindObjectOfFrontDialog(std::string_view name, std::string_view row, Rect* global);

// Fills DialogHost, and lets modeless dialogs have events.
void InstallDialogs();

}  // namespace zv
