// A form that shows records one below the other: those of a table's selection, or the subrecords of
// a record. Its form is cut into a header, one row that is repeated, a band below the rows and a
// footer.
//
// Rows count from 0; kNoRow: none.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <tuple>
#include <utility>

#include "data/records/earlier_changes.h"
#include "data/records/row_records.h"
#include "data/records/transaction.h"
#include "forms/model/records/standard_action.h"
#include "forms/model/runtime/form_context.h"
#include "forms/runtime/entry/entry_list.h"
#include "forms/runtime/list/row_iterator.h"

namespace zv {

enum class HighlightMode : int32_t {
  kNone = 0,     // the entered row at most
  kOne = 1,      // the record at the table's current position
  kSeveral = 2,  // the records of the table's VUserSet
};

enum class RowClick { kPlain = 0, kToggle = 1, kExtend = 2 };

class VFormListContext : public virtual VFormContext, public EntryList {
 public:
  explicit VFormListContext(TableDefinition table);
  ~VFormListContext() override;

  ListHost* AsFormListContext() override { return this; }
  VFormContext& Context() override { return *this; }

  int32_t CountRecords() const;

  // --- Bands (list_geometry.cpp) ---

  ListBands FormBands() override;
  ListBands WindowBands() override;
  int32_t GetRowHeight() const;  // 0: the form has no row band
  Rect GetRowsAreaRect() const;
  Rect GetRowBounds(int32_t row) const;  // what shows of it; empty: nothing

  Hit HitTest(Point point, bool enterableOnly) override;

  // The rows that a part of the rows area touches.
  struct Rows {
    int32_t first = 0;
    int32_t count = 0;    // that have a record
    int32_t spanned = 0;  // with the empty ones below them
  };
  Rows GetVisibleRows(const Rect& area, int32_t recordCount) const;

  Rect FormToWindowRect(const Rect& inForm, int32_t row = kNoRow) const override;
  Rect GetScrollingRect(bool horizontal, bool vertical) const override;
  Size GetContentSize() override;
  int32_t GetVerticalScrollStep() override { return GetRowHeight(); }

  // --- Following the selection, scrolling (list_scrolling.cpp) ---

  bool Refresh() override;
  void BeforeLeave() override { std::ignore = EndRowEntry(true); }
  bool BeforeScroll(bool vertical) override { return !vertical || EndRowEntry(true); }
  void ScrollRectIntoView(const Rect& inForm, int32_t row = kNoRow) override;
  void ScrollRowIntoView(int32_t row);
  void ShowHighlighted();  // brings one of them into view
  // With the next refresh. Numbers count from 1; below that: to what is highlighted.
  void SetListScrollRequest(int32_t number, bool toTop);

  // --- Drawing (list_drawing.cpp) ---

  int32_t GetDrawingRow() override { return fDrawingRow; }
  bool IsInRowEvent() override { return fIsInRowEvent; }
  bool DrawObjectHighlighted() override;
  void DrawRows(RgnHandle area) override { DrawList(area, false); }
  void DrawList(RgnHandle area, bool runHeaderEvent);
  // The same for other places than windows: each record is the current one while it is visited.
  void VisitRows(const DrawnRows& rows, const std::function<void(int32_t row)>& visit);
  bool IsDrawingDeferred(bool otherwise = false) override;

  // --- Highlighting (list_highlight.cpp) ---

  bool IsRowHighlighted(int32_t row) override;
  bool IsHighlightEmpty() override;
  int32_t CountHighlighted();
  int32_t FirstHighlightedRow() override;
  int32_t LastHighlightedRow();
  VUserSet* GetHighlightSet() override;  // null: subrecords have none
  void LoadHighlighted() override;
  bool RedrawsHighlight() const;  // in other colours; else highlighted rows are inverted
  void HighlightRow(int32_t row, RowClick how, bool runEvents);
  bool HighlightAll() override;  // false: the entered row can't be left
  void ClearHighlight(bool redraw);

  // --- Entering a row in place (row_entry.cpp). False: what was entered before can't be left, or
  // there is no such record. ---

  int32_t GetEnteredRow() override { return fEnteredRow; }
  bool EnterRow(int32_t row);
  bool EnterRowWithFocus(int32_t row) override;
  int32_t FindRowBesideEntered(bool next) override;
  VFormObject* FirstEnterableInRow(int32_t row);             // null: none
  void EnterRowOrFirstHighlighted(int32_t number) override;  // from 1
  [[nodiscard]] bool EndRowEntry(bool save) override;
  [[nodiscard]] bool SaveCurrentRecord() override;  // false: it failed, and the record stays loaded
  bool AddRowInPlace() override;
  bool IsOnlyShown() const override {
    return !enterRowsInPlace && !deleteKeyAllowed && doubleClickAction != kOpenRecordAction;
  }
  bool LeaveOldRows() override;
  void GiveUpRow() override;
  [[nodiscard]] bool DeleteRecord(const RecordIdentity& record);
  bool DeleteHighlighted(bool ask) override;
  bool RefDesignatesTable(const VFormObjectRef& reference) const override;

  // --- Input (list_input.cpp) ---

  void HandleClick(VClic& click, bool fromPending = false) override;
  void HandleKey(const EventRecord& event) override;
  bool OpenHighlightedRow() override;
  void CheckPendingClick() override;  // when idle
  void HandleDoubleClick(const RecordIdentity& record);
  void DropPendingClick() { fPendingClick.reset(); }
  VFormObject* OpenClickedCell();  // where a click is pending

  // --- Showing a record in its input form, in the window of the list (list_records.cpp). `page`
  // shows first. False: what was entered before can't be left, or there is no such record. ---

  bool OpenRecord(int32_t row, bool modify, int32_t page) override;
  bool OpenNewRecord(int32_t page) override;
  // When the event ends the record, the list saves or drops that and shows another one, or itself.
  bool ForwardToRecord(saisierec& entry, const EventRecord& event) override;
  void FollowEndedRecord(saisierec& entry) override;
  void TakeFocusBack(saisierec& entry, bool hasAdded);
  void BringBackFormsOwn() override { fFormsOwn.reset(); }
  void KeepChangesOfRow();  // in the records of the form around: the row is stored

  // The current record was changed to belong to the record of another form. Once it is saved, it
  // has no row here any more; that goes with the next refresh after its entry.
  bool IsRecordMoved() const;
  void DropMovedRecord(int32_t record) { fMovedRecords.push_back(record); }
  // The current record is new and stored. When the form around is given up, it may have to go, too.
  void NoteAddedRecord();
  void NoteStoredRow();  // or a deleted one

  HighlightMode highlightMode = HighlightMode::kOne;
  uint8_t doubleClickAction = kOpenRecordAction;
  uint8_t doubleClickBelowAction = 0;
  bool ownTransaction = false;  // before a row is entered or deleted

 protected:
  virtual std::unique_ptr<VDrawListFormIterator> MakeDrawIterator(bool runRowEvent,
                                                                  const DrawnRows& rows);
  void DrawContent(RgnHandle area) override { DrawList(area, true); }
  void Scrolled(int32_t dh, int32_t dv, ScrollDrawing drawing) override;
  // Make it the current record, to be opened.
  [[nodiscard]] virtual bool LoadRowRecord(int32_t /*row*/, bool /*modify*/) { return false; }
  [[nodiscard]] virtual bool LoadNewRecord() { return false; }
  void SetFormsOwnAside();  // before a record gets related ones of its own

 private:
  // Places the objects of the row band in a row, while it lives.
  class PlacedIn {
   public:
    PlacedIn(VFormListContext& list, int32_t row)
        : fList(list), fBefore(std::exchange(list.fDrawingRow, row)) {}
    ~PlacedIn() { fList.fDrawingRow = fBefore; }
    PlacedIn(const PlacedIn&) = delete;
    PlacedIn& operator=(const PlacedIn&) = delete;

   private:
    VFormListContext& fList;
    const int32_t fBefore;
  };

  int32_t RowStep() const { return std::max(GetRowHeight(), 1); }  // to divide by
  int64_t TopOfRow(int32_t row) const;

  struct ScrollRequest {
    enum Kind { kNone, kShowHighlighted, kShowRow, kRowToTop } kind = kNone;
    int32_t row = kNoRow;
  };
  bool FollowSelection(ScrollRequest& scroll);
  bool FollowStamp();
  void FollowHighlightedRecord();
  bool FollowOtherSelection();
  void PerformScroll(const ScrollRequest& scroll);
  void ScrollRowToTop(int32_t row);
  bool CanBlitScroll(Rect& rows);
  bool MoveRows(int32_t dv);

  // False: the user has stopped the methods, or one of them has; none is to run any more.
  bool RunWhileDrawing(const std::function<void()>& methods);
  void RunHeaderEvent(RgnHandle area);
  void ComputeDrawFlags();
  void DrawBand(RgnHandle area, const Rect& band, int32_t filter);
  void DrawRowsArea(RgnHandle area, bool isBusy);
  std::unique_ptr<VDrawListFormIterator> MakeRowLoader(bool isBusy, const Rows& rows);
  void DrawRowIn(RgnHandle area, int32_t row, const Rows& rows, VDrawListFormIterator* loader);
  void DrawRow(RgnHandle area, int32_t row, bool hasRecord);
  void RunRowEvent(VDrawListFormIterator& rows);
  uint8_t DrawFlagsOf(const VFormObject& object, bool isInBand, bool isButton) const;

  int32_t RecordAt(int32_t row) const;
  int32_t FindHighlighted(int32_t from, int32_t step);
  void HighlightInSet(VUserSet& set, int32_t row, RowClick how, bool& changed);
  void HighlightOne(int32_t row, RowClick how, bool& changed);
  void InvalidateRow(int32_t row);
  void DrawRowLast(int32_t row);
  void ToggleRowLook(int32_t row);
  void ToggleHighlightedRowsLook();
  void ExecuteEvent(int32_t event);

  TableDefinition TableOfFormAround() const;  // of a subform
  ListsOfForm ListsAround() const;            // of that form
  bool LoadRowForMethods(int32_t row);
  void UnloadRelatedToNone();
  bool LeaveFocusedObject(bool validate);
  void AttachRowObjects(bool attach);
  bool NeedsFormForNewRow();
  [[nodiscard]] bool StoreNewRow(RecordIdentity& added);
  [[nodiscard]] bool DeleteRecords(const RecordIdentity& record);
  void AfterDelete();
  [[nodiscard]] bool StartOwnTransaction();
  void RemoveMovedRows();
  bool OpenRecordFromList(bool isNew, int32_t row, bool modify, int32_t page);

  void HandleRowClick(VClic& click, bool fromPending);
  bool HidesObjectAt(const VClic& click, int32_t row);
  void EnterClickedRow(VClic& click, int32_t row);
  void HandleClickBelowRows(VClic& click);
  bool DoubleClickPassesOn(int32_t row);
  void MoveHighlight(int32_t step, RowClick how);

  int32_t fDrawingRow = kNoRow;  // the objects of the row band are placed in it
  int32_t fEnteredRow = kNoRow;
  int32_t fEnteringRow = kNoRow;
  int32_t fHighlightedRow = kNoRow;   // with HighlightMode::kOne
  uint32_t fHighlightedChanges = 0;   // of its record, when it was drawn last
  uint32_t fEnteredRecordSerial = 0;  // of its record
  bool fShowsOldRows = false;         // around it: others have been selected since
  RecordIdentity fBefore, fBehind;    // those around it, as they show
  RecordIdentity fAddedRecord;        // of the entered row, until it is saved
  EarlierChanges fEarlierChanges;     // when its entry began
  // Of the form around, while a row is entered or its record is open.
  std::unique_ptr<RelatedRecordsAside> fFormsOwn;
  std::vector<int32_t> fMovedRecords;
  int32_t fSelectionStamp = 0, fUserSetStamp = 0;  // of what was drawn last
  int32_t fOtherSelections = 0;                    // their number then
  uint32_t fTransactionsTakenBack = CountTransactionsTakenBack();
  int32_t fShownEnd = 0;  // the row behind the last one that was drawn
  bool fIsDrawing = false, fIsInRowEvent = false;
  bool fHeaderEventCancelled = false;  // by a method; no row runs one any more
  bool fIsErrorTold = false;           // of the header's and the rows' methods
  bool fGoesOnAfterErrors = false;     // the user's answer to it
  ScrollRequest fScrollRequest;
  std::unique_ptr<VClic> fPendingClick;  // that may still become a double click
};

// In the current port. Twice leaves it as it was.
void InvertListFormRow(const VFormListContext& list, int32_t row);
void InvertSelectedListFormRows(VFormListContext& list);  // those of the highlight set that show

}  // namespace zv
