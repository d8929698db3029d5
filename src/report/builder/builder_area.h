// The designer as an area of a form: a bar, and the grid of the report below it.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "iff/document_history.h"
#include "report/builder/builder_commands.h"
#include "report/builder/builder_view.h"
#include "report/builder/report_bar.h"
#include "report/report_area.h"
#include "toolbox/views/areas/area_view.h"

namespace zv {

class CQR_BuilderPlugin final : public VPlugIn, public QRArea {
 public:
  CQR_BuilderPlugin(const AreaPlace& place, MessageTarget* dialog, int16_t table);

  // Another report, with which the steps of Undo begin.
  void Begin(CQR_Document begun);
  DocumentHistory& GetHistory() { return fHistory; }
  // What stands beside the area in a dialog follows the report.
  void SetListener(std::function<void()> changed) { fListener = std::move(changed); }
  // What a dropped object of the form means, at a column from 1. None: fields of tables.
  using TakesObject = std::function<bool(const ZvDragged& object, int32_t column, bool isDropped)>;
  void SetObjectTaker(TakesObject takes) { fTakesObject = std::move(takes); }
  bool Run(int32_t command, const QRCommandValue& value);  // as a control of the area
  void FocusCells();

  // The area of a report
  void Changed(std::string_view name = {}) override;
  void EndEditing() override;
  void SelectionChanged() override;
  int32_t TakeDropTarget() override { return std::exchange(fDropTarget, 0); }
  int32_t IsBarVisible(int32_t bar) const override;
  void ShowBar(int32_t bar, bool shows) override;

  // The view
  int32_t GetEditState() override;
  void GetUndoText(VString& text) const override;
  void GetRedoText(VString& text) const override;
  bool IsEditTarget() const override { return true; }
  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override;

 protected:
  bool HandleCommand(VObject* sender, int32_t command, intptr_t parameter) override;
  bool TakeObject(const ZvDragged& object, const VPoint& place, bool isDropped) override;

 private:
  void Show();
  void UpdateCommands();
  bool CallCommandMethod(int32_t command);

  DocumentHistory fHistory;
  std::unique_ptr<ReportBars> fBars;
  QRGridScroller* fScroller;
  std::function<void()> fListener;
  TakesObject fTakesObject;
  int32_t fDropTarget = 0;
};

}  // namespace zv
