// The only way to change the objects of a page.
//
//   {
//     ChartChange change(document, ChartUndoKind::kLooks);
//     for (const int32_t id : document.GetSelection())
//       if (FillRecord* fill = FillOf(*change.Edit(ObjectId(id)))) fill->colour = red;
//   }  // draws what differs, and is one step of undo
//
// Objects that were edited and are as before don't count. A dialog that shows what it will do keeps
// one change open, and begins it anew at each step:
//
//   change.Begin();  // the page is as it was before the dialog
//   *change.Edit(ObjectId(id))->EditChart() = chart;
//   change.Show();
//
// Others may change the page meanwhile: then what was done so far is taken back first, and Begin
// starts from the page as they left it. Changes inside others belong to the outermost one.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "chart/document/chart_document.h"

namespace zv {

// So that ids aren't taken for places in the list.
struct ObjectId {
  int32_t number;
};

class ChartChange {
 public:
  // `isKept` false: for methods, whose changes end what can be taken back.
  ChartChange(ChartDocument& document, ChartUndoKind kind, UndoSeries series = kNoSeries,
              bool isKept = true);
  ~ChartChange();
  ChartChange(const ChartChange&) = delete;
  ChartChange& operator=(const ChartChange&) = delete;

  // A copy of the object, made when it is first asked for, and good until the next call of Begin or
  // EditList. Members of groups: see ChangeObject.
  ChartObject& Edit(size_t index);
  ChartObject* Edit(ObjectId id);  // null: there is none
  // For another order, and for objects that come or go.
  ChartObjectList& EditList() { return EditContents().objects; }
  int32_t Add(ChartObject object);  // in front; answers its id
  PageFormat& EditSize() { return EditContents().size; }
  std::vector<ChartPublication>& EditPublications() { return EditContents().publications; }

  void Select(std::vector<int32_t> ids) { fSelection = std::move(ids); }  // when it is done

  void Show();    // what has changed so far
  void Begin();   // all is as it was before the change
  void GiveUp();  // the same, and the change is over

 private:
  void Open();
  void TakeBack();
  PageContents& EditContents();
  void FitBounds();
  void FitPublications(const PageContents& before);
  void KeepEqual(PageContents& before);
  void KeepEqualEdits();
  void Keep();
  void ShowEdits();
  void SelectWanted();

  const std::shared_ptr<ChartDocument> fDocument;
  const ChartUndoKind fKind;
  const UndoSeries fSeries;
  const bool fIsKept;
  const std::vector<int32_t> fSelectionBefore;
  std::shared_ptr<ChartDocument::OpenChange> fChange;
  bool fIsOver = false, fIsInner = false;
  std::optional<std::vector<int32_t>> fSelection;
};

}  // namespace zv
