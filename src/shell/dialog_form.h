// What a dialog needs of the form that it shows. Dialogs reach their forms in no other way.
//
// One form serves one dialog: it is loaded, gets a window, is told kFormOpened, then every event of
// the dialog, and kFormClosed at last. All but callbacks runs with the variables of the dialog.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "platform/base/types.h"
#include "platform/ui/ui_types.h"
#include "toolbox/core/display_attributes.h"
#include "toolbox/core/pstring.h"

namespace zv {

struct DialogContext;

// Messages to a form, beside the events of the platform: `what` of the event record.
enum FormMessage : uint16_t {
  kFormOpened = 16,  // it has its window and is to begin
  kFormClosed = 17,
  kFormIdle = 18,
  kFormMayBeLeft = 19,    // asks whether its record is complete, which takes the focus away
  kFormStartsCycle = 21,  // with another record
  kFormEndsCycle = 22,
  kFormResetMarks = 31,   // no field counts as just modified
  kFormRedraw = 32,       // draw what changed meanwhile
  kFormCommitEntry = 33,  // the object being edited gives its value to its variable
  kFormGetText = 34,      // the same for the text alone, without a check
  kFormFitWindow = 35,    // the window has a new size
  kFormMenu = 36,         // message: the menu in the high half, its item in the low one
  kFormGoTo = 37,         // move the focus to the target, or show the page that was set
  kFormEntryEnds = 70,    // its record is about to be saved or dropped
};

// After each event of an object, see FormEvent in forms/model/runtime/form_events.h. `object`: its
// name; empty: the event concerns the form. `result`: what the object's method answered.
using DialogFormCallback = std::function<void(PView object, int32_t event, bool result)>;

struct DialogWindowSize {
  int16_t width = 0, height = 0;  // of the content
  bool hasFixedWidth = false, hasFixedHeight = false;
};

// Between which the user may resize the content.
struct DialogSizeLimits {
  Point minimum, maximum;
};

// How objects are named: several can answer, on any page.
enum class ObjectsBy : uint8_t {
  kName,
  kVariable,  // that active objects show
};

// While the event runs that something is dropped on an object.
struct DialogDrop {
  PStr<31> source;  // the variable of what was dragged; empty: none of this dialog
  int32_t row = 0;  // of a list, under the mouse; 0: below the last one
};

class DialogForm {
 public:
  virtual ~DialogForm() = default;

  // From the resources of the program. False: there is no such form, or it can't be read.
  virtual bool Load(int16_t formId, int16_t methodId) = 0;  // method 0: none

  // --- Window ---

  virtual DialogWindowSize GetWindowSize() = 0;  // that the form wants
  virtual DialogSizeLimits GetSizeLimits() = 0;
  virtual PStr<255> GetWindowTitle() = 0;  // empty: the dialog's own
  // The window stays the dialog's. Null: the form has none any more.
  virtual void SetWindow(WindowRef window) = 0;
  virtual WindowRef GetWindow() = 0;

  // --- Events ---

  virtual void SetCallback(DialogFormCallback callback) = 0;  // null: none
  // The port is the window's. Answers what the message asks for, such as whether the entry is
  // valid. The form can have closed its dialog when this returns.
  virtual bool HandleEvent(const EventRecord& event) = 0;
  virtual int32_t GetSleepTicks() = 0;  // until it wants the next kFormIdle
  // Its timer event comes whenever so many ticks have gone by, counted from `since`; below 0: with
  // every kFormIdle; 0: no longer.
  virtual void SetTimer(int32_t ticks, uint32_t since) = 0;

  // The last object that was hit since the name was cleared. Empty: none.
  virtual PStr<31> GetHitName() = 0;
  virtual void ClearHitName() = 0;
  // A button, a method or the dialog itself has ended the form.
  virtual bool HasEnded() = 0;
  virtual bool WasCancelled() = 0;
  virtual void SetEnded(bool ended, bool cancelled) = 0;

  // --- Pages and focus. Changes show with the next kFormGoTo. ---

  virtual int16_t GetPage() = 0;
  virtual void SetPage(int16_t page) = 0;  // before kFormOpened: the first one
  virtual void SetTarget(PView objectName) = 0;
  virtual bool MayMoveFocus() = 0;  // false: an event of the form is under way

  // The object being edited; when there is none, all do nothing and answer an empty text or false.
  virtual PStr<31> GetEditedVariable() = 0;
  virtual std::string GetEditedText() = 0;
  virtual void SetTextSelection(int32_t start, int32_t end) = 0;
  virtual bool InsertText(std::string_view text) = 0;  // in place of the selection

  virtual DialogDrop GetDrop() { return {}; }

  virtual void UpdateMenus() = 0;  // enables the commands that the form can do now
  // In place of what the buttons "bOK" and "bCancel" bear; empty: as in the form.
  virtual void SetButtonTitles(PView ok, PView cancel) = 0;

  // --- Objects. Each change shows with the next update. ---

  // The rectangle of the first one, in form coordinates. False: there is none.
  virtual bool FindObject(ObjectsBy by, PView name, Rect& bounds) = 0;
  // The same for one of the rows that it shows, by its text or its number.
  virtual bool FindRow(ObjectsBy by, PView name, PView row, Rect& bounds) = 0;
  virtual void EnableObjects(ObjectsBy by, PView name, bool enable) = 0;
  virtual void DisablePage(int16_t page) = 0;  // all that takes input there
  virtual void ShowObjects(ObjectsBy by, PView name, bool show) = 0;
  // The text of a static text, the title of a button, the format of any other.
  virtual void SetObjectText(ObjectsBy by, PView name, PView text) = 0;
  virtual void SetObjectName(PView variable, PView objectName) = 0;

  // Of entries that show the variable.
  virtual void SetEntryFormat(PView variable, PView format) = 0;
  virtual void SetEntryFilter(PView variable, PView filter) = 0;
  enum class Limit : uint8_t { kMinimum = 0, kMaximum = 1 };
  virtual void SetEntryLimit(PView variable, Limit which, const EntryLimit& limit) = 0;
};

// Filled by the room that runs forms. The dialog owns its form and outlives it. Null: there are no
// forms, so dialogs can't open.
struct DialogForms {
  std::unique_ptr<DialogForm> (*Make)(DialogContext& dialog) =
      [](DialogContext&) -> std::unique_ptr<DialogForm> { return nullptr; };

  // Whether the dialogs of the running process show in a browser, and what then takes the place of
  // waiting for events: it returns when an object was hit, or the dialog has ended.
  bool (*ShowElsewhere)() = [] { return false; };
  void (*RunElsewhere)(DialogContext& dialog) = [](DialogContext&) {};
};
inline constinit DialogForms gDialogForms;

}  // namespace zv
