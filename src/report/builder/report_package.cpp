// The designer as a plug-in of the program: any form can have an area "Quick report", whose
// variable then holds the number by which methods know the report.

#include <algorithm>
#include <memory>
#include <vector>

#include "platform/draw/draw_port.h"
#include "platform/ui/ui_windows.h"
#include "plugins/built_in_plugins.h"
#include "plugins/designed_area.h"
#include "report/builder/builder_area.h"
#include "report/builder/report_dialog.h"
#include "resources/lang/errors.h"
#include "resources/report/reports.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

constexpr int16_t kPluginId = 14900;
constexpr int32_t kAreaCommand = 1;

// Owns the areas. The pointers that AreaOf gives stay valid when the vector grows, but not once
// ServeArea has erased their area.
std::vector<std::unique_ptr<CQR_BuilderPlugin>> gAreas;  // of forms, in all processes

CQR_BuilderPlugin* AreaOf(int32_t reference) {
  const auto found =
      std::ranges::find(gAreas, reference, [](const auto& area) { return area->Reference(); });
  return found == gAreas.end() ? nullptr : found->get();
}

// The window is taken from the current port, so this holds only while the port of the form is set.
AreaPlace PlaceOf(const ZvAreaBlock& block) {
  CGrafPtr port = nullptr;
  GetPort(&port);
  const ZvRect& rect = *block.rect;
  return {GetWindowFromPort(port), {rect.top, rect.left, rect.bottom, rect.right}};
}

void DrawDesigned(const ZvAreaBlock& block) {
  DrawAreaNote(block, {.title = TextOf(kReportText), .text = std::string(PView(block.name))});
}

// Drawing in design mode needs no area and leaves at once. Otherwise the area is found by the
// number in the form's variable, and an unknown number ends the call without an answer.
void ServeArea(const ZvAreaBlock& block) {
  if (block.event->what == kZvDesignDraw) return DrawDesigned(block);
  const AreaPlace place = PlaceOf(block);
  if (block.event->what == kZvAreaInitialise && place.window) {
    // On initialising, `when` carries the number of the table. 0 becomes 1 here, and what doesn't
    // fit becomes 1 below: 40000 turns into -25536 in the cast, which isn't above 0.
    const auto table = static_cast<int16_t>(std::max<uint32_t>(block.event->when, 1));
    auto area = std::make_unique<CQR_BuilderPlugin>(place, nullptr, table > 0 ? table : int16_t{1});
    area->SetNameFromPString(PView(block.name));
    *block.reference = area->Reference();
    // The new area is found again just below and gets this same event as its first one.
    gAreas.push_back(std::move(area));
  }
  CQR_BuilderPlugin* area = AreaOf(*block.reference);
  if (!area) return;
  const int32_t reference = *block.reference;
  // Noted before the call, because the area's answer is written over the event.
  const bool ends = block.event->what == kZvAreaEnd;
  *block.event = area->HandleAreaEvent(place, *block.event);
  // An area may answer that it stays open; then it keeps its place in gAreas and its number in the
  // variable.
  if (!ends || block.event->message == kZvStaysOpen) return;
  std::erase_if(gAreas, [=](const auto& one) { return one->Reference() == reference; });
  *block.reference = 0;
}

// Reports left open are asked for only at the end of the program, since the selector is tested
// first.
void QuickReportPackageEntry(int32_t selector, void* params, intptr_t*, void* result) {
  if (selector == kZvEnd && TakeReportsLeftOpen())
    StandardAlertMessage(GetIndexedString(kReportLeftOpenText));
  if (selector == kAreaCommand)
    ServeArea(*static_cast<const ZvAreaBlock*>(params));
  else if (selector == kZvInitialise || selector == kZvEnd)
    *static_cast<int32_t*>(result) = 0;
}

}  // namespace

void InstallReportAreas() {
  RegisterBuiltInPlugin({.name = "Quick reports",
                         .id = kPluginId,
                         .commandList = kReportPluginTexts.list,
                         .entry = QuickReportPackageEntry});
}

}  // namespace zv
