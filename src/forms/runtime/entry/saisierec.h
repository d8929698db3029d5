// The form in which a record is entered, or that runs as a dialog. It has the focus and runs the
// events; `outcome` says whether the entry is over, which whoever drives it looks at after each
// event.
#pragma once

#include <functional>
#include <optional>
#include <utility>

#include "forms/model/runtime/form_context.h"

namespace zv {

// What buttons, menu items and keys do without a method. The numbers are stored with them.
enum StandardAction : uint8_t {
  kNoAction = 0,
  kCancelAction = 1,
  kAcceptAction = 2,
  kNextRecordAction = 3,  // these four accept first
  kPreviousRecordAction = 4,
  kFirstRecordAction = 5,
  kLastRecordAction = 6,
  kDeleteRecordAction = 7,
  kNextPageAction = 8,
  kPreviousPageAction = 9,
  kFirstPageAction = 10,
  kLastPageAction = 11,
  kTabPageAction = 15,
  kUndoAction = 17,
  kCutAction = 18,
  kCopyAction = 19,
  kPasteAction = 20,
  kClearAction = 21,
  kSelectAllAction = 22,
  kRedoAction = 31,
};

class saisierec : public virtual VFormContext, public EntryHost {
 public:
  explicit saisierec(TableDefinition table);
  explicit saisierec(DialogContext& dialog);  // outlives the form

  struct Outcome {
    bool isDone = false, isCancelled = false;
    StandardAction reason = kNoAction;  // that ended it
    bool isRejected = false;            // by the method of the last event: the entry goes on
  };
  Outcome outcome;

  struct Options {
    bool mayModify = true;        // false: the record is shown only
    bool checksMandatory = true;  // before it is accepted
    bool runsEvents = true;
    bool hasScrollBars = false;
  };
  Options options;

  EntryHost* GetInputContext() override { return this; }
  DialogContext* GetDialogContext() override { return fDialog; }
  bool IsDrawingDeferred(bool otherwise = false) override;

  // --- The window (entry_events.cpp). The form is loaded and has its window. ---

  void Open();             // shows the record, and runs the event of a form that was loaded
  void StartNextRecord();  // another one is the current record
  void Close();            // the window may stay
  void HandleEvent(const EventRecord& event);
  void FitWindow();  // which has another size
  // The form's timer event comes whenever so many ticks have gone by since then; below 0: whenever
  // it is idle; 0: never.
  void SetTimer(int32_t ticks, uint32_t since);
  int32_t GetSleepTicks() const;  // until it wants the next idle event

  // --- Focus (entry_focus.cpp) ---

  VFormObject* GetCurrentObject() override { return fFocus.get(); }
  void SetCurrentObject(VFormObject* object) override { fFocus = ObjectGuard(object); }
  bool ActivateObject(VFormObject* object, FocusReason reason) override;
  void FocusChanged() override { fFocusChanged = true; }
  void MoveFocus(bool backwards) override;
  void ForgetSavedFocus() override {}
  void ForgetObjects() override;

  bool CanLeaveFocus();               // the value that is being edited is valid, and stored
  bool ValidateFocus(bool validate);  // the same, and nothing has the focus any more
  bool ActivateFirstObject();         // false: no object takes it
  // Reached when the running event is over. `element`: of a list; kNoElement: as it is.
  static constexpr int32_t kNoElement = -1;
  void SetTargetObjectRef(Counted<VFormObjectRef> target, int32_t element = kNoElement);
  void GoToTargetObject();
  // Buttons pressed by keys. False: the key is for nobody.
  bool HandleShortcutKey(const EventRecord& event);

  // --- Events ---

  int32_t ExecuteEvent(int32_t event, VFormObject* object, VFormContext* form) override;
  bool CommitObject(VFormObject& object, int32_t event) override;
  void ResetModifiedFlags(TableDefinition definition, RecordBuffer* buffer) override;
  bool PerformStandardAction(VFormObject& object, int32_t event) override;
  bool PerformStandardAction(StandardAction action, VFormObject* object);
  void EndEntry(bool accept) override;

  // Hears of every event, also of those that no method wants. `hasChanged`: the user has pressed or
  // changed the object. An empty name: the event concerns the form.
  std::function<void(PView object, int32_t event, bool hasChanged)> eventListener;

  // Shown when the running event is over, if the focus can be left.
  void RequestPage(int32_t page) { fRequestedPage = page; }
  void GoToPage(int32_t page);  // the focus has been left
  // What events have asked for. Whoever feeds the form calls it after each one.
  void FinishEvent();

  // --- Values ---

  bool MayModify() override { return options.mayModify; }
  bool IsLocked() override;
  bool IsRejectedObject(VFormObject& object) override;
  // A method goes back to a field, whose value it refuses. Table 0: that of the form.
  void GoToField(int16_t table, int16_t field) { fRejectedTable = table, fRejectedField = field; }
  bool StoreTypedText(VFormObject& object) override;
  void LookUpRelatedRecord(VFormObject& object) override;
  bool ChooseFromList(VFormObject&) override { return false; }
  uint8_t GetTypedKey() override { return fTypedKey; }
  void SetTypedKey(uint8_t key) override { fTypedKey = key; }
  void SetPendingValue(OwnedHandle value) override { fPendingValue = std::move(value); }
  Handle GetPendingValue() override { return fPendingValue.get(); }
  void ClearPendingValue() override { fPendingValue.reset(); }
  // Tells the user about the first field that must not be empty, but is. False: there is none.
  bool IsMandatoryValueMissing();

  // --- Drawing ---

  VFormContext& Context() override { return *this; }
  WindowRef GetEntryWindow() override { return FindFormWindowRef(*this); }
  void Redraw() override;
  void DrawControls() override {}
  bool HasScrollBarFrame() override { return options.hasScrollBars; }
  ListHost* GetHighlightList() override { return AsFormListContext(); }
  void RegisterSplitterMove(VFormObject&, int16_t) override {}

 private:
  bool FollowWindowSize();
  void BeginEntry();
  void EndByKey(bool accept);
  void AttachObjects();
  void DetachObjects();
  void HandleMouseDown(const EventRecord& event);
  void HandleWheel(const EventRecord& event);
  void HandleKey(const EventRecord& event);
  void SetActive(bool active);
  void Idle();
  void FollowMouse();
  VFormObject* FindShortcutTarget(const EventRecord& event);
  bool LeaveFocusFor(VFormObject& object, bool isEnterable);
  int32_t RunEvent(int32_t event, VFormObject* object, VFormContext* inner);
  void RunMethods(int32_t event, VFormObject* object, VFormContext* inner, int32_t& answer);
  bool Accept(StandardAction reason);
  bool DeleteRecord();
  void TurnPage(int32_t page);
  void Edit(StandardAction action);
  std::optional<bool> IsActionPossible(uint8_t action);
  bool UpdateButtons();
  bool AcceptStands();

  DialogContext* const fDialog = nullptr;
  ObjectGuard fFocus;
  bool fFocusChanged = false;
  int32_t fEventNesting = 0, fFocusNesting = 0;
  Counted<VFormObjectRef> fTarget;
  int32_t fTargetElement = kNoElement;
  int32_t fRequestedPage = 0;  // 0: none
  int16_t fRejectedTable = 0, fRejectedField = 0;
  uint8_t fTypedKey = 0;
  struct Timer {
    int32_t ticks = 0;
    uint32_t last = 0;
  };
  Timer fTimer;
  ObjectGuard fHover;  // under the mouse
  Point fMouse{};
  OwnedHandle fPendingValue;
};

}  // namespace zv
