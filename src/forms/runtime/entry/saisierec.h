// The form in which a record is entered, or that runs as a dialog. It has the focus and runs the
// events of all that it shows.
//
// Whoever opens one gives it a window and its settings, sends it kFormOpened and then every event
// (entry_events.h), and looks at the outcome after each. kFormEndsCycle and kFormStartsCycle show
// another record; kFormClosed comes last.
//
// What it keeps meanwhile lies in its parts, each with the functions that change it.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>

#include "forms/model/records/standard_action.h"
#include "forms/model/runtime/entry_observer.h"
#include "forms/model/runtime/external_controls.h"
#include "forms/model/runtime/form_context.h"
#include "forms/runtime/entry/entry_child.h"
#include "forms/runtime/entry/entry_focus.h"
#include "forms/runtime/entry/entry_idle.h"
#include "forms/runtime/entry/entry_menus.h"
#include "forms/runtime/entry/entry_nesting.h"
#include "forms/runtime/entry/entry_pages.h"
#include "forms/runtime/entry/entry_record.h"
#include "forms/runtime/entry/entry_undo.h"
#include "forms/runtime/entry/entry_window.h"

namespace zv {

class ANavigator;
class ObjectDropTarget;

enum class EntryPurpose : uint8_t {
  kRecord,  // a record is entered, then maybe the next one
  kList,
  kDialog,  // it stays with its record, if it has one, and no field is mandatory
  kSearch,  // its fields hold what is searched for: no method runs
};

// Set before it opens.
struct EntrySettings {
  EntryPurpose purpose = EntryPurpose::kRecord;
  int16_t tableNumber = 1;  // of subrecords: the table that owns them
  int16_t formIndex = 0;    // in the table's list, unless a form is loaded; 0: the current one
  int32_t startPage = 1;
  int32_t recordNumber = kNoRecord;  // follows the table's current record
  bool modifyAllowed = true;         // false: records are shown only; see MayModify
  bool showScrollBars = false;
  bool childWithoutFrame = false;  // records of its list open without scroll bars
  bool userModeFlag = false;       // the list of the user environment, which no button ends
  bool isNewRecordEntry = false;
  bool isSubrecordEntry = false;
  bool startedInTransaction = false;  // which it then neither validates nor cancels
};

struct EntryOutcome {
  bool formLoaded = true;  // false: it could not open, and the user knows why
  bool entryDone = false, entryCancelled = false;
  StandardAction endReason = kNoAction;
  bool hasUserLeft = false;    // so the method that shows the entry ends, too
  RecordIdentity endedRecord;  // of the child that closed last; unknown: a new one that was dropped
  int32_t lastMenuResult = 0;  // chosen in the last event, and left to the opener; 0: none

  // What a method of the running event refuses.
  bool entryRejected = false;                 // that the entry ends
  int16_t gotoFieldTable = 0, gotoField = 0;  // the value of a field; table 0: that of the form
  // In what the user does now, methods were to store or to look up something, and couldn't.
  bool methodsFailed = false;

  void EndEntryBy(StandardAction reason);  // without any check
  void CancelEntry() { EndEntryBy(kCancelAction); }
  void LeaveEntry();     // the same, as the user has gone
  void GoOnWithEntry();  // that has ended, but can't be left yet
  bool MayBeAccepted() const { return !entryRejected && !methodsFailed; }
};

class saisierec : public virtual VFormContext,
                  public EntryHost,
                  public EntryObserver,
                  public EntrySettings,
                  public EntryOutcome {
 public:
  explicit saisierec(TableDefinition table);
  explicit saisierec(DialogContext& dialog);  // outlives the form
  ~saisierec() override;

  EntryWindow window{*this};
  EntryPages pages{*this};
  EntryFocus focus{*this};
  EntryRecord record{*this};
  EntryMenus menus{*this};
  EntryIdle idle{*this};
  EntryUndo undo{*this};
  EntryChild child;  // a record that is open in its place

  const uint32_t serial;  // no other entry has had it
  // It opened when the program was quitting already, which then doesn't end it.
  const bool keepOpenOnQuit;

  // Hears of every event, also of those that no method wants. `hasChanged`: the user has pressed or
  // changed the object. An empty name: the event concerns the form.
  std::function<void(PView object, int32_t event, bool hasChanged)> dialogCallback;

  int32_t CountRunningEvents() const { return fEventNesting; }
  // Its objects are in use: it is neither deleted nor loaded anew.
  bool IsBusy() const { return fEventNesting > 0 || focus.IsMoving() || IsInEvent(); }
  RecordBuffer* GetRecordBuffer() const;  // null: a dialog, or its table has no current record

  std::unique_ptr<ANavigator> navigator;  // null: the form has buttons of its own
  ExternalControls externalControls;
  std::unique_ptr<ObjectDropTarget> objectDrops;  // null: none has been dragged over it yet
  std::map<int16_t, Criterion> fieldHandles;      // what is searched for, by field

  // --- VFormContext ---

  EntryHost* GetInputContext() override { return this; }
  DialogContext* GetDialogContext() override { return fDialog; }
  void DrawInRect(const Rect* area) override;
  bool IsDrawingDeferred(bool otherwise = false) override;

  // --- EntryHost ---

  VFormContext& Context() override { return *this; }
  WindowRef GetEntryWindow() override { return FindFormWindowRef(*this); }

  VFormObject* GetCurrentObject() override { return focus.GetObject(); }
  void SetCurrentObject(VFormObject* object) override { focus.SetObject(object); }
  bool ActivateObject(VFormObject* object, FocusReason reason) override {
    return focus.ActivateObject(object, reason);
  }
  void FocusChanged() override { menus.ActionsChanged(); }
  void MoveFocus(bool backwards) override { focus.MoveFocus(!backwards); }
  void LeaveFullMask() override { focus.LeaveFullMask(); }
  void SetTargetObjectRef(Counted<VFormObjectRef> target) override { focus.SetTarget(target); }
  void SetTargetObjectRefAt(Counted<VFormObjectRef> target, int32_t element) override {
    focus.SetTarget(target, element);
  }
  void ForgetObjects() override;

  int32_t ExecuteEvent(int32_t event, VFormObject* object, VFormContext* form) override;
  bool CommitObject(VFormObject& object, int32_t event) override;
  void ResetModifiedFlags(TableDefinition definition, RecordBuffer* buffer) override;
  bool PerformStandardAction(VFormObject& object, int32_t event) override;

  bool MayModify() override { return modifyAllowed && record.MayBeChanged(); }
  bool IsLocked() override;
  bool IsRejectedObject(VFormObject& object) override;
  [[nodiscard]] bool StoreTypedText(VFormObject& object) override;
  [[nodiscard]] bool LookUpRelatedRecord(VFormObject& object) override;
  bool ChooseFromList(VFormObject& object) override;
  uint8_t GetTypedKey() override { return fTypedKey; }
  void SetTypedKey(uint8_t key) override { fTypedKey = key; }

  bool IsQueryByForm() override { return purpose == EntryPurpose::kSearch; }
  Criterion* GetCriterion(TableDefinition definition, int16_t field) override {
    return IsQueryByForm() && definition == GetTable() ? &fieldHandles[field] : nullptr;
  }

  bool DragObject(VFormObject& object, const VClic& click) override;
  DropTarget* FindDropTarget(const DataDrag& drag, Point local) override;
  void EndEntry(bool accept) override { EndEntryBy(accept ? kAcceptAction : kCancelAction); }

  void FieldWillChange(RecordBuffer& buffer, int16_t field) override {
    record.FieldWillChange(buffer, field);
  }
  void HasEntered(VFormObject_TextEntry& object, EnteredValue&& before) override {
    undo.Note(object, std::move(before));
  }
  void WillBePressed(VFormObject& object) override { undo.WillBePressed(object); }

  void Redraw() override { window.DrawNow(); }
  void DrawControls() override { externalControls.Draw(GetCurrentPage()); }
  bool HasScrollBarFrame() override { return showScrollBars; }
  ListHost* GetHighlightList() override;
  void RegisterSplitterMove(VFormObject& splitter, int16_t distance) override {
    window.RegisterSplitterMove(splitter, distance);
  }

 private:
  friend class EntryNesting;

  DialogContext* const fDialog = nullptr;
  int32_t fEventNesting = 0;
  uint8_t fTypedKey = 0;
};

// The entry that the form is, or that it shows in. Null: it is only shown.
saisierec* EntryOfForm(VFormContext& form);
// A message deactivates the window, which ends the entry of a row unless something is under way.
std::optional<EntryNesting> MessagesMayCome(VFormContext& form);

}  // namespace zv
