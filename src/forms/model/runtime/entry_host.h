// What running objects ask of the window that they are in, and of the list that repeats them row by
// row. Both are built above this room.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "data/records/record_buffer.h"
#include "data/structure/table_definition.h"
#include "forms/model/runtime/form_object_ref.h"
#include "platform/draw/draw_types.h"
#include "platform/ui/ui_types.h"

namespace zv {

class DataDrag;
class DropTarget;
class ListHost;
class VClic;
class VFormContext;
class VFormObject;

// An event beside those of keys: an input method has put text into the editor by itself.
constexpr uint16_t kTextInputEvent = 44;

// How the focus came.
enum class FocusReason : int32_t {
  kProgram = 0,
  kClick = 1,
  kKeyboard = 2,
  kPassedOn = 3,  // by the subform around the object, or to reach a target
  kRestored = 4,
};

// Some objects have the keys only when the user goes there with keys: they don't take them from
// others by a click, nor are they the first in a window.
constexpr bool IsMeantForKeys(FocusReason reason) {
  return reason != FocusReason::kClick && reason != FocusReason::kProgram;
}

// The window in which a record is entered, or a dialog runs. One object has its focus.
class EntryHost {
 public:
  virtual VFormContext& Context() = 0;
  virtual WindowRef GetEntryWindow() = 0;  // null: none

  // --- Focus ---

  virtual VFormObject* GetCurrentObject() = 0;  // null: none has the focus
  virtual void SetCurrentObject(VFormObject* object) = 0;
  // Takes the focus from the current object, if that lets it go. Null: nobody gets it. False: the
  // focus stays.
  virtual bool ActivateObject(VFormObject* object, FocusReason reason) = 0;
  // Menus and buttons are enabled anew after the event.
  virtual void FocusChanged() = 0;
  virtual void MoveFocus(bool backwards) = 0;  // as the tab key does
  virtual void LeaveFullMask() = 0;            // forwards; see EntryFocus
  // The object gets the focus when the running event is over. None: no object is to get it.
  virtual void SetTargetObjectRef(Counted<VFormObjectRef> target) = 0;
  virtual void SetTargetObjectRefAt(Counted<VFormObjectRef> target, int32_t element) = 0;
  virtual void ForgetObjects() = 0;  // the form is loaded anew: all its objects go

  // --- Events ---

  // Runs the methods that ask for the event, then draws what they changed. The object may be gone
  // afterwards, see ObjectGuard. Answers the result of the object's method.
  virtual int32_t ExecuteEvent(int32_t event, VFormObject* object, VFormContext* form) = 0;
  // The same for a value that the user has given: stores it, follows relations, then the event.
  virtual bool CommitObject(VFormObject& object, int32_t event) = 0;
  virtual void ResetModifiedFlags(TableDefinition definition, RecordBuffer* buffer) = 0;
  virtual bool PerformStandardAction(VFormObject& object, int32_t event) = 0;  // false: it failed

  // --- Entry ---

  virtual bool MayModify() = 0;  // false: the record is shown only
  virtual bool IsLocked() = 0;   // by another process
  // A method has refused the value that the object was given, by going back to its field.
  virtual bool IsRejectedObject(VFormObject& object) = 0;
  // False: it is no valid value.
  [[nodiscard]] virtual bool StoreTypedText(VFormObject& object) = 0;
  // False: it names no record.
  [[nodiscard]] virtual bool LookUpRelatedRecord(VFormObject& object) = 0;
  virtual bool ChooseFromList(VFormObject& object) = 0;  // the choice list of the object

  // The character that is being typed, while its events run: their methods may give another one, or
  // 0 for none.
  virtual uint8_t GetTypedKey() = 0;
  virtual void SetTypedKey(uint8_t key) = 0;

  // Fields hold what is searched for, not records. A boolean field: its choice, 0 to 2.
  struct Criterion {
    OwnedHandle text;
    int16_t choice = 0;
  };
  virtual bool IsQueryByForm() { return false; }
  virtual Criterion* GetCriterion(TableDefinition, int16_t /*field*/) { return nullptr; }

  // --- Drags of whole objects ---

  // False: the object isn't dragged, or the mouse didn't move. It may be gone afterwards.
  virtual bool DragObject(VFormObject&, const VClic&) { return false; }
  // Null: nothing at that place of the window takes what is dragged.
  virtual DropTarget* FindDropTarget(const DataDrag&, Point) { return nullptr; }

  // A method ends the entry, or the dialog, once its event is over.
  virtual void EndEntry(bool accept) = 0;

  // --- Drawing ---

  virtual void Redraw() = 0;                 // what has changed, at once
  virtual void DrawControls() = 0;           // what other rooms put on the form
  virtual bool HasScrollBarFrame() = 0;      // its window has scroll bars, though none are made yet
  virtual ListHost* GetHighlightList() = 0;  // null: none
  virtual void RegisterSplitterMove(VFormObject& splitter, int16_t distance) = 0;

 protected:
  ~EntryHost() = default;
};

// The form of a list is cut into bands: a header, the rows, what stands below them, and a footer.
struct ListBands {
  int32_t headerEnd = 0, rowsEnd = 0, breakEnd = 0, footerEnd = 0;
};

class ListHost {
 public:
  virtual VFormContext& Context() = 0;

  virtual ListBands FormBands() = 0;    // in form coordinates; one row
  virtual ListBands WindowBands() = 0;  // as they show; all rows

  virtual int32_t GetDrawingRow() = 0;  // that objects are placed in; -1: none
  virtual int32_t GetEnteredRow() = 0;  // in which objects take the focus; -1: none
  virtual bool IsRowHighlighted(int32_t row) = 0;
  // The row being drawn shows its objects in the colours of highlighted rows.
  virtual bool DrawObjectHighlighted() = 0;
  // The methods of the rows run before these are drawn: changes need no redrawing.
  virtual bool IsInRowEvent() = 0;

  virtual void DrawRows(RgnHandle area) = 0;
  virtual bool Refresh() = 0;  // follows the selection. True: it redrew
  // Stores what was entered and leaves the row. False: it can't be left.
  [[nodiscard]] virtual bool EndRowEntry(bool save) = 0;

 protected:
  ~ListHost() = default;
};

}  // namespace zv
