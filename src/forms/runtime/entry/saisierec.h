// The form in which a record is entered, or that runs as a dialog. It has the focus and runs the
// events of all that it shows.
//
// Whoever opens one gives it a window and its settings, sends it kFormOpened and then every event
// (entry_events.h), and looks at the outcome after each. kFormEndsCycle and kFormStartsCycle show
// another record; kFormClosed comes last. The other headers of this folder have its operations.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "forms/model/records/standard_action.h"
#include "forms/model/runtime/external_controls.h"
#include "forms/model/runtime/form_context.h"
#include "lang/interp/scheduler/window_table.h"
#include "net/protocol/table_set.h"

namespace zv {

class ANavigator;
class ObjectDropTarget;
class saisierec;

// Set before it opens.
struct EntrySettings {
  int16_t tableNumber = 1;  // of subrecords: the table that owns them
  int16_t formIndex = 0;    // in the table's list, unless a form is loaded; 0: the current one
  int32_t startPage = 1;
  int32_t recordNumber = kNoRecord;  // follows the table's current record
  bool modifyAllowed = true;         // false: the record is shown only
  bool showScrollBars = false;
  bool noNavigator = false;       // it stays with its record, and no field is mandatory
  bool eventsSuppressed = false;  // its fields hold no record: no method runs
  bool userModeFlag = false;      // the list of the user environment, which no button ends
  bool isNewRecordEntry = false;
  bool isSubrecordEntry = false;
  bool startedInTransaction = false;  // which it then neither validates nor cancels
};

struct EntryOutcome {
  bool formLoaded = true;  // false: it could not open, and the user knows why
  bool entryDone = false, entryCancelled = false;
  StandardAction endReason = kNoAction;
  RecordIdentity endedRecord;  // of the child that closed last; unknown: a new one that was dropped
  bool entryRejected = false;  // by a method of the last event: the entry goes on
  int32_t lastMenuResult = 0;  // chosen in the last event, and left to the opener; 0: none
};

// A record of its list, or of one of its subforms, is open in its window and gets the events.
struct EntryChild {
  std::unique_ptr<saisierec> childEntry;
  bool childForList = false;
  VFormObject* parentSubformObject = nullptr;
  bool opening = false;            // the child is being made or reloaded: events stay here
  bool childWithoutFrame = false;  // those of its list get no scroll bars

  bool IsCoveredByChild() const { return childForList || parentSubformObject; }
};

struct EntryFocus {
  ObjectGuard currentObject;
  ObjectGuard focusAtEventStart;
  int32_t activationNesting = 0;  // moves that are under way
  bool focusChanged = false;      // buttons are enabled anew after the event
  bool needsRedraw = true;        // and menus before the next one
  // A method goes back to this field, whose value it refuses. Table 0: that of the form.
  int16_t gotoFieldTable = 0, gotoField = 0;
};

// What methods ask for. It happens when their event is over.
struct EntryRequests {
  struct TextRange {
    int32_t selStart, selEnd;
  };
  struct SplitterMove {
    ObjectGuard splitter;
    int16_t distance;
  };

  int32_t requestedPage = 0;  // 0: none
  Counted<VFormObjectRef> targetObjectRef;
  std::optional<int32_t> targetIndex;  // an element of the target
  std::optional<TextRange> requestedSelection;
  std::vector<SplitterMove> splitterMoves;
  int32_t noSplitterMoves = 0;  // above 0: one is being dragged
  bool fullRedrawPending = false;
  bool pendingActivateEvent = false;  // kEventResize is due
};

struct EntryIdleState {
  int32_t timerTicks = 0;  // between two kEventTimer; below 0: whenever it is idle; 0: none
  uint32_t lastTimerTick = 0;
  ObjectGuard hoverObject;  // under the mouse
  Point lastMouse{};
  uint16_t lastModifiers = 0;
  uint32_t lastMoveTick = 0;
};

struct EntryValues {
  TableSet tableMask;          // related tables whose fields it shows
  PStr<31> lockedBy;           // another user; empty: the record is free
  uint32_t changesBefore = 0;  // of the record's fields, when its input began
  uint8_t typedKey = 0;
};

// What it takes over while it is open, and gives back.
struct EntryWindowLink {
  struct Callbacks {
    WindowEventCallback events;
    WindowUpdateCallback update;
  };

  bool isOpen = false, isClosing = false;
  Callbacks savedWindowCallbacks;
  VObject* savedStackContext = nullptr;  // that served the window before
  bool holdsStackedWindow = false;       // methods can't close it
  int32_t windowLevel = 0;     // of the windows that methods had opened; later ones are closed
  bool tableWasMarked = true;  // as one whose records no relation loads
  bool detached = false;       // another entry shows in the window
};

class saisierec : public virtual VFormContext,
                  public EntryHost,
                  public EntrySettings,
                  public EntryOutcome,
                  public EntryChild,
                  public EntryFocus,
                  public EntryRequests,
                  public EntryIdleState,
                  public EntryValues,
                  public EntryWindowLink {
 public:
  explicit saisierec(TableDefinition table);
  explicit saisierec(DialogContext& dialog);  // outlives the form
  ~saisierec() override;

  const uint32_t serial;     // no other entry has had it
  int32_t eventNesting = 0;  // events that are under way; see EntryNesting
  // It opened when the program was quitting already, which then doesn't end it.
  const bool keepOpenOnQuit;
  const bool keepPrintJob;  // its process was printing when it opened

  // Hears of every event, also of those that no method wants. `hasChanged`: the user has pressed or
  // changed the object. An empty name: the event concerns the form.
  std::function<void(PView object, int32_t event, bool hasChanged)> dialogCallback;

  // Its objects are in use: it is neither deleted nor loaded anew.
  bool IsBusy() const { return eventNesting > 0 || activationNesting > 0 || IsInEvent(); }
  // Null: it is a dialog, or its table has no current record.
  RecordBuffer* GetRecordBuffer();

  // --- VFormContext ---

  EntryHost* GetInputContext() override { return this; }
  DialogContext* GetDialogContext() override { return fDialog; }
  void DrawInRect(const Rect* area) override;
  bool IsDrawingDeferred(bool otherwise = false) override;

  // --- EntryHost: its objects reach the operations of this folder through these ---

  VFormContext& Context() override { return *this; }
  WindowRef GetEntryWindow() override { return FindFormWindowRef(*this); }

  VFormObject* GetCurrentObject() override { return currentObject.get(); }
  void SetCurrentObject(VFormObject* object) override { currentObject = ObjectGuard(object); }
  bool ActivateObject(VFormObject* object, FocusReason reason) override;
  void FocusChanged() override { focusChanged = needsRedraw = true; }
  void MoveFocus(bool backwards) override;
  void ForgetSavedFocus() override { focusAtEventStart = {}; }
  void SetTargetObjectRef(Counted<VFormObjectRef> target) override;
  void SetTargetObjectRefAt(Counted<VFormObjectRef> target, int32_t element) override;
  void ForgetObjects() override;

  int32_t ExecuteEvent(int32_t event, VFormObject* object, VFormContext* form) override;
  bool CommitObject(VFormObject& object, int32_t event) override;
  void ResetModifiedFlags(TableDefinition definition, RecordBuffer* buffer) override;
  bool PerformStandardAction(VFormObject& object, int32_t event) override;

  bool IsQueryByForm() override { return eventsSuppressed; }
  Criterion* GetCriterion(TableDefinition definition, int16_t field) override {
    return eventsSuppressed && definition == GetTable() ? &fieldHandles[field] : nullptr;
  }
  std::map<int16_t, Criterion> fieldHandles;  // what is searched for, by field

  bool MayModify() override { return modifyAllowed; }
  bool IsLocked() override;
  bool IsRejectedObject(VFormObject& object) override;
  bool StoreTypedText(VFormObject& object) override;
  bool LookUpRelatedRecord(VFormObject& object) override;
  bool ChooseFromList(VFormObject& object) override;
  uint8_t GetTypedKey() override { return typedKey; }
  void SetTypedKey(uint8_t key) override { typedKey = key; }
  bool DragObject(VFormObject& object, const VClic& click) override;
  DropTarget* FindDropTarget(const DataDrag& drag, Point local) override;
  std::unique_ptr<ObjectDropTarget> objectDrops;  // null: none has been dragged over it yet
  void EndEntry(bool accept) override;

  void Redraw() override;
  void DrawControls() override;
  bool HasScrollBarFrame() override { return showScrollBars; }
  ListHost* GetHighlightList() override;
  void RegisterSplitterMove(VFormObject& splitter, int16_t distance) override;

  ExternalControls externalControls;
  std::unique_ptr<ANavigator> navigator;  // null: the form has buttons of its own

 private:
  DialogContext* const fDialog = nullptr;
};

// The entry that the form is, or that it shows in. Null: it is only shown.
saisierec* EntryOfForm(VFormContext& form);

}  // namespace zv
