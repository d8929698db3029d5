#include <optional>

#include "data/records/lists_behind.h"
#include "forms/model/runtime/plugin_object.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/saisierec.h"
#include "forms/runtime/list/list_context.h"
#include "lang/interp/process/debugger_host.h"
#include "lang/interp/process/runtime_error.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/scheduler/window_updates.h"
#include "net/link/kept_ok.h"
#include "net/link/process_status.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_shapes.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

// When an object of the list is drawn.
enum DrawFlag : uint8_t {
  kInRows = 1,  // with a record that isn't highlighted
  kOnceBelowRows = 2,
  kInHighlightedRows = 4,
  kInEmptyRows = 8,
};

constexpr int32_t FilterOf(DrawFlag flag) {
  return flag << 16 | kWithDrawFlags | kHeaderArea | kRowArea | kBreakArea | kFooterArea;
}

bool Meet(const FormObjectRecord& a, const FormObjectRecord& b) {
  Rect common;
  return SectRect(&a.bounds, &b.bounds, &common);
}

// What is drawn again over an object must be drawn again itself.
void SpreadDrawFlags(const FormChain& page, int32_t from, uint8_t flags, bool withButtons) {
  for (int32_t n = from + 1; n < page.Count(); ++n) {
    VFormObject* object = ObjectOf(page.At(n));
    if (!object || !Meet(*page.At(from), *page.At(n))) continue;
    if (!withButtons && object->IsTextEntryKind() && object->IsInRowBand(false)) continue;
    const RowCondition condition = object->GetRecord().rowCondition;
    if (condition != RowCondition::kOtherRows) object->drawFlags |= flags & kInHighlightedRows;
    if (condition != RowCondition::kHighlightedRows)
      object->drawFlags |= flags & (kInRows | kInEmptyRows);
  }
}

// Texts that have no ground of their own stand in its colour, too. Nothing for other rows.
void FillHighlightedRow(const VFormListContext& list, RgnHandle row) {
  const auto [background, foreground] = SavePortColors();
  for (FormObjectRecord& record : list.CurrentChain()) {
    const VFormObject* object = ObjectOf(&record);
    RGBColor shape = foreground, ground = background;
    if (!object || !object->ComputeDrawColours(shape, ground)) continue;
    const StPortColors colours(ground, background);
    return PaintRgn(row);
  }
}

}  // namespace

bool VFormListContext::IsDrawingDeferred(bool otherwise) {
  return (fEnteredRow != kNoRow && fDrawingRow != fEnteredRow) ||
         VFormContext::IsDrawingDeferred(otherwise);
}

bool VFormListContext::DrawObjectHighlighted() {
  return RedrawsHighlight() && fDrawingRow != kNoRow && fDrawingRow != fEnteredRow &&
         fDrawingRow != fEnteringRow && IsRowHighlighted(fDrawingRow);
}

void VFormListContext::DrawList(RgnHandle area, bool runHeaderEvent) {
  if (fIsDrawing) return FormFrameInvalRgn(*this, area);  // a method of a row has a window drawn
  fIsDrawing = true;
  const ListInUse list(GetTable()->number);
  DropPendingClick();
  FormEventStopped() = false;
  // Other rows can't be loaded while one is entered: they show what they showed before.
  const bool isBusy = fEnteredRow != kNoRow || IsDrawingDeferred();
  VDBTableContext* records = GetTableContext();
  if (RecordBuffer* buffer = records && !isBusy ? records->GetRecordBuffer() : nullptr)
    ClearFormChangeBits(*buffer);
  if (runHeaderEvent && !isBusy && !fHeaderEventCancelled) RunHeaderEvent(area);

  const Rect visible = GetVisibleRect(false), rows = GetRowsAreaRect();
  DrawBand(area, {visible.top, visible.left, rows.top, visible.right}, kReachingInto | kHeaderArea);
  DrawBand(area, {rows.bottom, visible.left, visible.bottom, visible.right},
           kReachingInto | kBreakArea | kFooterArea);
  DrawRowsArea(area, isBusy);
  fIsDrawing = false;
}

void VFormListContext::VisitRows(const DrawnRows& rows,
                                 const std::function<void(int32_t row)>& visit) {
  const ListInUse list(GetTable()->number);
  const std::unique_ptr<VDrawListFormIterator> loader = MakeDrawIterator(true, rows);
  for (int32_t row = rows.first; row < rows.first + rows.count && !gProcesses.MustStop(); ++row) {
    const PlacedIn placed(*this, row);
    RunWhileDrawing([&] {
      loader->LoadRow(row);
      TellPluginAreasOfRow(*this);
    });
    if (!GetTableContext()->GetRecordBuffer()) continue;  // others have deleted it
    if (loader->runRowEvent) RunRowEvent(*loader);
    visit(row);
  }
}

// The user is told of the first error alone: else each row would tell of it, and again as soon as
// it is drawn. The other rows run their methods all the same: they would show its values otherwise.
bool VFormListContext::RunWhileDrawing(const std::function<void()>& methods) {
  const int32_t shownBefore = CountShownErrors();
  const int16_t earlierError = std::exchange(PendingRuntimeError(), int16_t{0});
  KeptOK ok;  // a method may be waiting
  {
    const StQuietErrors quiet(
        fIsErrorTold, fGoesOnAfterErrors ? QuietLineError::kIsPassed : QuietLineError::kEndsMethod);
    methods();
  }
  ok.BringBack();
  const int16_t error = PendingRuntimeError();
  if (earlierError != 0 || fIsErrorTold) PendingRuntimeError() = earlierError;
  const bool isShown = CountShownErrors() != shownBefore;
  fIsErrorTold |= error != 0 || isShown;
  fGoesOnAfterErrors |= error == 0 && isShown;
  return !std::exchange(FormEventStopped(), false) && !EndsAllMethods(error);
}

void VFormListContext::RunHeaderEvent(RgnHandle area) {
  fIsInRowEvent = true;
  fHeaderEventCancelled = !RunWhileDrawing([this] {
    ExecuteObjectsEvent(kEventHeader, kHeaderArea);
    if (!FormEventStopped() && FormHasEventEnabled(GetForm(), kEventHeader))
      ExecuteFormMethod(kEventHeader);
  });
  fIsInRowEvent = false;
  gDebugger.CloseTraceWindow();
  ForEachObject([](VFormObject& object) {
    if (object.IsOnCurrentPage() && !object.IsInRowBand(true)) object.RefreshIfNeeded();
    return false;
  });
  // It is drawn now.
  if (const WindowRef window = FindFormWindowRef(*this)) ForgetPendingUpdateInside(window, area);
}

void VFormListContext::DrawBand(RgnHandle area, const Rect& band, int32_t filter) {
  const OwnedRegion shown = MakeRegion(band);
  SectRgn(area, shown.get(), shown.get());
  if (!EmptyRgn(shown.get())) DrawObjectsInRegion(shown.get(), true, filter);
}

void VFormListContext::DrawRowsArea(RgnHandle area, bool isBusy) {
  const OwnedRegion shown = MakeRegion(GetRowsAreaRect());
  SectRgn(area, shown.get(), shown.get());
  if (EmptyRgn(shown.get())) return;
  Rect bounds;
  GetRegionBounds(shown.get(), &bounds);
  if (!isBusy) fShownEnd = CountRecords();
  const Rows rows = GetVisibleRows(bounds, fShownEnd);

  ComputeDrawFlags();
  {
    const PlacedIn noRow(*this, kNoRow);
    DrawObjectsInRegion(shown.get(), true, FilterOf(kOnceBelowRows));
  }
  // The record that is being entered stays where it is.
  if (fEnteredRow != kNoRow) DrawRowIn(shown.get(), fEnteredRow, rows, nullptr);
  const std::unique_ptr<VDrawListFormIterator> loader = MakeRowLoader(isBusy, rows);
  for (int32_t row = rows.first; row < rows.first + rows.spanned; ++row) {
    if (gProcesses.MustStop()) break;
    if (row != fEnteredRow) DrawRowIn(shown.get(), row, rows, loader.get());
  }
  if (loader && !isBusy) fHeaderEventCancelled = !loader->runRowEvent;
}

// Methods that are under way may have changed the selection, which the list follows afterwards: its
// rows then show what they showed before. None runs inside another.
std::unique_ptr<VDrawListFormIterator> VFormListContext::MakeRowLoader(bool isBusy,
                                                                       const Rows& rows) {
  VDBTableContext* records = GetTableContext();
  if (!records || (isBusy && records->GetSelectionStamp() != fSelectionStamp)) return nullptr;
  // Rows that are shown again have remembered their values.
  return MakeDrawIterator(!isBusy && !fHeaderEventCancelled, {rows.first, isBusy ? 0 : rows.count});
}

void VFormListContext::DrawRowIn(RgnHandle area, int32_t row, const Rows& rows,
                                 VDrawListFormIterator* loader) {
  const Rect place = GetRowBounds(row);
  if (EmptyRect(&place) || !RectInRgn(&place, area)) return;
  const PlacedIn placed(*this, row);
  // A message that this row can't be read leaves the other one entered.
  const bool isBesideEntered = fEnteredRow != kNoRow && row != fEnteredRow;
  const auto nesting = isBesideEntered ? MessagesMayCome(*this) : std::optional<EntryNesting>();
  bool hasRecord = row < rows.first + rows.count;
  if (loader && hasRecord) {
    RunWhileDrawing([&] {
      loader->LoadRow(row);
      TellPluginAreasOfRow(*this);
    });
    hasRecord = GetTableContext()->GetRecordBuffer();  // others may have deleted it
    if (hasRecord && loader->runRowEvent) RunRowEvent(*loader);
  }
  RunWhileDrawing([&] { DrawRow(area, row, hasRecord); });  // chart pages have formulas
}

void VFormListContext::RunRowEvent(VDrawListFormIterator& rows) {
  fIsInRowEvent = true;
  rows.runRowEvent = RunWhileDrawing([&rows] { rows.RunRowEvent(); });
  gDebugger.CloseTraceWindow();
  fIsInRowEvent = false;
}

void VFormListContext::DrawRow(RgnHandle area, int32_t row, bool hasRecord) {
  const OwnedRegion shown = MakeRegion(GetRowBounds(row));
  SectRgn(area, shown.get(), shown.get());
  const bool isHighlighted = hasRecord && IsRowHighlighted(row);
  const DrawFlag flag = !hasRecord ? kInEmptyRows : isHighlighted ? kInHighlightedRows : kInRows;
  if (isHighlighted) FillHighlightedRow(*this, shown.get());
  DrawObjectsInRegion(shown.get(), hasRecord, FilterOf(flag));
  if (isHighlighted && !RedrawsHighlight() && row != fEnteredRow && row != fEnteringRow)
    InvertListFormRow(*this, row);
}

void VFormListContext::ComputeDrawFlags() {
  const FormChain page = CurrentChain();
  for (FormObjectRecord& record : page) {
    if (VFormObject* object = ObjectOf(&record)) object->drawFlags = 0;
  }
  for (int32_t n = 0; n < page.Count(); ++n) {
    VFormObject* object = ObjectOf(page.At(n));
    if (!object) continue;
    const bool isInBand = object->IsInRowBand(false), isButton = object->IsTextEntryKind();
    object->drawFlags |= DrawFlagsOf(*object, isInBand, isButton);
    if (!isInBand && !(object->IsOpaqueKind() && object->IsInRowBand(true))) continue;
    const bool hidesHighlighted =
        isInBand && object->GetRecord().rowCondition == RowCondition::kOtherRows;
    if ((enterRowsInPlace || !isButton || !isInBand) && !hidesHighlighted)
      object->drawFlags |= kInHighlightedRows;
    SpreadDrawFlags(page, n, object->drawFlags, enterRowsInPlace);
  }
}

// But for highlighted rows. Buttons show only where they can be pressed.
uint8_t VFormListContext::DrawFlagsOf(const VFormObject& object, bool isInBand,
                                      bool isButton) const {
  if (!isInBand) return kOnceBelowRows;
  if (object.GetRecord().rowCondition == RowCondition::kHighlightedRows) return 0;
  if (isButton) return enterRowsInPlace ? kInRows : 0;
  return kInRows | kInEmptyRows;
}

std::unique_ptr<VDrawListFormIterator> VFormListContext::MakeDrawIterator(bool runRowEvent,
                                                                          const DrawnRows& rows) {
  return std::make_unique<VDrawListFormIterator_Table>(*this, runRowEvent, rows);
}

}  // namespace zv
