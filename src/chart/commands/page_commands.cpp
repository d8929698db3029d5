// Pages as wholes: pages without a window, what a page holds, its size, and who hears of it.

#include "chart/commands/chart_commands.h"
#include "chart/document/page_extent.h"
#include "chart/editor/chart_call.h"
#include "chart/editor/chart_methods.h"
#include "resources/lang/chart_commands.h"

namespace zv {
namespace {

// --- Pages without a window ---

int16_t CtNewOffscreenArea(ChartCall& call) {
  // Nothing here holds on to the pointer. The caller gets the reference as the answer, and
  // CtCloseOffscreenArea deletes the page by it. The new page also becomes the current one.
  ChartArea* area = ChartArea::MakeHidden();
  area->BeginAs(ChartArea::GetDefault());
  ChartArea::SetCurrent(area);
  call.Answer(area->GetReference());
  return 0;
}

// Those that somebody sees stay open.
int16_t CtCloseOffscreenArea(ChartCall& call) {
  const ChartArea* area = ChartArea::Find(call.Long(1));
  if (!area) return kNoSuchArea;
  // For an area of another kind this is a quiet success: nothing is closed and the caller's
  // reference is kept.
  if (area->GetKind() != ChartAreaKind::kHidden) return 0;
  delete area;
  // The caller's variable is cleared, so it no longer names the deleted area.
  call.Put(1, 0);
  return 0;
}

// --- What is on them ---

int16_t CtResetArea(ChartCall& call) {
  // Writing ends while the page still has its old contents, so no editing session outlasts the
  // text it belongs to.
  call.Area().EndText();
  call.Area().BeginAnew();
  call.Page().MarkChanged();
  return 0;
}

int16_t CtCopyArea(ChartCall& call) {
  // The values work as bits: 3 is 1 and 2 together, so the tests with & below find both halves in
  // kBoth. The range check has to keep other numbers out.
  enum Content : int32_t { kSettings = 1, kObjects = 2, kBoth = 3 };
  constexpr int16_t kTooManyObjects = 26;
  const ChartArea *from = ChartArea::Find(call.Long(1)), *to = ChartArea::Find(call.Long(2));
  const int32_t content = call.Long(3);
  if (!from || !to || content < kSettings || content > kBoth) return kNoSuchArea;
  // Shared ownership keeps both documents alive until the end, whatever happens to their areas
  // meanwhile.
  const std::shared_ptr<ChartDocument> source = from->ShareDocument(), target = to->ShareDocument();
  // A list of its own, not a view of the source. A page copied onto itself therefore gets each
  // object once more, and the loop doesn't run on over what it adds.
  const ChartObjectList objects = content & kObjects ? source->GetObjects() : ChartObjectList();
  // Counts both pages together and comes before any change, so a copy that would pass the limit
  // leaves the target as it was.
  if (objects.size() + target->GetObjects().size() > kMostChartObjects) return kTooManyObjects;
  if (content & kSettings) target->settings = source->settings;
  {
    // The block ends the change before the page is marked and laid out. Size and objects go
    // through it, while the settings were assigned directly above.
    ChartChange change(*target, ChartUndoKind::kInsert, kNoSeries, false);
    if (content & kSettings) change.EditSize() = source->GetSize();
    for (const ChartObjectRef& object : objects) {
      ChartObject copy = *object;
      // The copy starts with no part of its chart selected; the chart on the source page keeps its
      // selection.
      if (ChartRecord* chart = copy.EditChart()) chart->selected = {};
      change.Add(std::move(copy));
    }
  }
  target->MarkChanged();
  // Looked up again by its reference, so nothing relies on the earlier pointer after the change.
  if (ChartArea* area = ChartArea::Find(call.Long(2))) area->LayoutPage();
  return 0;
}

// --- Its size ---

int16_t CtGetAreaRect(ChartCall& call) {
  DocRect rect = call.Long(2) == 0 ? DocRect{} : call.Area().GetShownArea();
  // Two cases end here: parameter 2 is 0, which leaves an empty rectangle, or the shown area has
  // no width. Both get the extent of the whole page.
  if (rect.Width() <= 0) rect = call.Page().GetSize().extent;
  call.PutRect(3, rect);
  return 0;
}

int16_t CtGetPageSize(ChartCall& call) {
  const DocRect& page = call.Page().GetSize().extent;
  call.PutAll(2, {double(page.Width()) / kUnitsPerPixel, double(page.Height()) / kUnitsPerPixel});
  return 0;
}

int16_t CtSetPageSize(ChartCall& call) {
  const int32_t width = call.Units(2), height = call.Units(3);
  // Both sides are checked before the change begins, so one bad side leaves the other unset too.
  // The caller gets 0 in that case as well.
  for (const int32_t side : {width, height})
    if (side < kLeastExtent || side > kMostExtent) return 0;
  ChartChange change(call.Page(), ChartUndoKind::kPageSize, kNoSeries, false);
  SetExtent(change.EditSize(), width, height, call.Page().GetObjects());
  return 0;
}

// --- Who hears of it ---

int16_t CtSetErrorMethod(ChartCall& call) {
  // This method and the one for events are kept once for the whole program, while the menu method
  // and the event mask belong to one area.
  gChartMethods.onError = call.Text(1);
  return 0;
}
int16_t CtSetEventMethod(ChartCall& call) {
  gChartMethods.onEvent = call.Text(1);
  return 0;
}
int16_t CtSetMenuMethod(ChartCall& call) {
  call.Area().menuMethod = call.Text(2);
  return 0;
}
int16_t CtSetEventMask(ChartCall& call) {
  // The cast keeps the bits, so -1 sets all 32.
  call.Area().eventMask = static_cast<uint32_t>(call.Long(2));
  return 0;
}

// As a bit, like those of the mask.
int16_t CtGetPendingEvent(ChartCall& call) {
  const auto event = static_cast<int>(call.Page().GetEvent());
  // Event number 3 becomes 1 << 2, which is 4. No event is handled apart, since it would mean a
  // shift by -1.
  call.Answer(event == 0 ? 0 : 1 << (event - 1));
  return 0;
}

int16_t CtSetEnterable(ChartCall& call) {
  // Writing must end before the page may stop being enterable, and the layout comes last because
  // it follows from the new setting.
  call.Area().EndText();
  call.Page().settings.isEnterable = call.Long(2) != 0;
  call.Area().LayoutPage();
  return 0;
}

// --- Where its file lies ---

bool& StorageOption(ChartCall& call) { return call.Area().usesServerFiles[call.Long(2) != 0]; }

int16_t CtSetAreaOption(ChartCall& call) {
  // StorageOption gives a reference into the area, so the same function serves for setting and for
  // reading. Parameter 2 picks one of two options: 0 the first, anything else the second.
  StorageOption(call) = call.Long(3) != 0;
  return 0;
}
int16_t CtGetAreaOption(ChartCall& call) {
  call.Put(3, StorageOption(call));
  return 0;
}

// The methods marked false use neither call.Page() nor call.Area(): they find areas by their own
// parameters or need none. A method that uses either must not be marked so.
constexpr ChartCommand kCommands[] = {
    {kNewChartPageCommand, CtNewOffscreenArea, 0, false},
    {kCloseChartPageCommand, CtCloseOffscreenArea, 0, false},
    {kClearChartPageCommand, CtResetArea},
    {kCopyChartPageCommand, CtCopyArea, 0, false},
    {kGetChartPageRectangleCommand, CtGetAreaRect, 3},
    {kGetChartPageSizeCommand, CtGetPageSize, 2},
    {kSetChartPageSizeCommand, CtSetPageSize},
    {kSetChartErrorMethodCommand, CtSetErrorMethod, 0, false},
    {kSetChartEventMethodCommand, CtSetEventMethod, 0, false},
    {kSetChartMenuMethodCommand, CtSetMenuMethod},
    {kSetChartEventsCommand, CtSetEventMask},
    {kChartEventCommand, CtGetPendingEvent},
    {kSetChartPageEnterableCommand, CtSetEnterable},
    {kSetChartPageStorageCommand, CtSetAreaOption},
    {kGetChartPageStorageCommand, CtGetAreaOption, 3},
};

}  // namespace

std::span<const ChartCommand> WholePageCommands() { return kCommands; }

}  // namespace zv
