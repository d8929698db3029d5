// What an entry asks of the lists that it shows: its own one, or those of its subforms. They are
// built above this room. Rows count from 0; kNoRow: none.
#pragma once

#include <cstdint>

#include "forms/model/runtime/entry_host.h"
#include "forms/model/runtime/form_context.h"
#include "toolbox/views/frames/click.h"

namespace zv {

class saisierec;

class EntryList : public ListHost {
 public:
  // --- Input ---

  enum class Area { kOutside, kRow, kBelowRows };
  struct Hit {
    Area area = Area::kOutside;
    int32_t row = kNoRow;
    VFormObject* object = nullptr;  // the foremost one
  };
  virtual Hit HitTest(Point point, bool enterableOnly) = 0;
  virtual void HandleClick(VClic& click, bool fromPending = false) = 0;
  virtual void HandleKey(const EventRecord& event) = 0;
  // As a double click on it does. False: none is highlighted, or several are.
  virtual bool OpenHighlightedRow() = 0;
  virtual void CheckPendingClick() = 0;  // when idle

  // --- What is highlighted ---

  virtual bool IsHighlightEmpty() = 0;
  virtual int32_t FirstHighlightedRow() = 0;
  virtual VUserSet* GetHighlightSet() = 0;  // null: subrecords have none
  // Where one row at most is highlighted, methods find its record.
  virtual void LoadHighlighted() = 0;
  virtual bool HighlightAll() = 0;  // false: the entered row can't be left
  virtual bool DeleteHighlighted(bool ask) = 0;

  // --- Rows that are entered in place. False: what was entered before can't be left, or there is
  // no such record. ---

  virtual bool EnterRowWithFocus(int32_t row) = 0;
  virtual int32_t FindRowBesideEntered(bool next) = 0;          // it may lie behind the last one
  virtual void EnterRowOrFirstHighlighted(int32_t number) = 0;  // from 1
  // False: it failed, and the record stays loaded.
  [[nodiscard]] virtual bool SaveCurrentRecord() = 0;
  virtual bool AddRowInPlace() = 0;
  // Neither the list nor the forms of its rows take anything: the user adds none by himself. A
  // button may.
  virtual bool IsOnlyShown() const = 0;
  // Others may have been selected since, but the rows around it show what they showed before. True:
  // so it was, and the user sees them now, unless the row can't be left.
  virtual bool LeaveOldRows() = 0;
  // The entered row has its stored values again; one that was added and never left is deleted.
  virtual void GiveUpRow() = 0;
  virtual bool RefDesignatesTable(const VFormObjectRef& reference) const = 0;

  bool enterRowsInPlace = false;
  bool deleteKeyAllowed = false;

  // --- Records that open in their input form, in the window of the entry. `page` shows first ---

  virtual bool OpenRecord(int32_t row, bool modify, int32_t page) = 0;
  virtual bool OpenNewRecord(int32_t page) = 0;
  // One that is open gets this event. Answers as RecordEntryHandleEvent.
  virtual bool ForwardToRecord(saisierec& entry, const EventRecord& event) = 0;
  // The entry of the one that is open has ended: it is saved or dropped, and closes, or shows
  // another one.
  virtual void FollowEndedRecord(saisierec& entry) = 0;
  // It has closed: the form around a subform goes on with the related records that it had.
  virtual void BringBackFormsOwn() = 0;

 protected:
  ~EntryList() = default;
};

// An object that shows such a list.
class SubformHost {
 public:
  virtual EntryList* GetEntryList() = 0;  // null: nothing is shown

 protected:
  ~SubformHost() = default;
};

EntryList* ListOfForm(VFormContext& form);      // the form itself, when it is a list
EntryList* ListOfSubform(VFormObject* object);  // null for every other object
// Its methods may have brought records before it, or taken them away, while the rows still show as
// before.
int32_t PlaceOfEnteredRow(EntryList& list);

}  // namespace zv
