/*
 * Waits until the mouse has rested for the tip delay, then shows the value under it and calls the
 * chart's method. Idle keeps the time and starts afresh when the mouse moves; TellValue does the
 * rest and sets fIsDone once this place needs no further look.
 */
#include "chart/editor/view/value_tips.h"

#include <string>
#include <utility>

#include "chart/document/objects/hit_test.h"
#include "chart/drawing/data/tip_method.h"
#include "chart/editor/chart_area.h"
#include "shell/tip_window.h"
#include "toolbox/system/host/input_state.h"

namespace zv {

void ValueTips::Idle() {
  VCanvas& canvas = fArea.GetCanvas();
  int32_t h, v;
  canvas.GetMouseLocal(h, v);
  if (h != fMouse.GetX() || v != fMouse.GetY()) {
    fMouse.Set(h, v);
    fMouseCame = TickCount();
    fIsDone = fHasCalledMethod = false;
  }
  // The unsigned difference stays right when the tick count wraps: from 0xFFFFFFF0 to 0x10 it is
  // 32.
  if (fIsDone || TickCount() - fMouseCame < uint32_t(VSystem::GetTipDelay()) ||
      !canvas.IsWindowHilited() || !canvas.ContainsLocalPoint(fMouse))
    return;
  if (fArea.GetTool() == kArrowTool && !fArea.GetTextEditing()) TellValue();
}

void ValueTips::TellValue() {
  const VPoint onPage = fArea.GetCanvas().ToPage(fMouse);
  const ChartObjectRef object =
      ObjectAt(fArea.GetDocument().GetObjects(), fArea.ToDocument(onPage));
  const ChartRecord* chart = object ? object->GetChart() : nullptr;
  if (!chart) return;
  const DataTips& tips = chart->settings.tips;
  const bool waitsForKey = tips.mode == DataTips::kWithCommandKey && !IsCommandKeyDown();
  // While the key is awaited there is still the method to call, once; after that this returns
  // early until the key is down.
  if (waitsForKey && (fHasCalledMethod || tips.method.empty())) return;
  fIsDone = !waitsForKey;
  const VRect place = fArea.ToPage(object->bounds);
  const Point inChart{ClampToPort(onPage.GetY() - place.GetY()),
                      ClampToPort(onPage.GetX() - place.GetX())};
  const std::optional<ChartPoint> point = chart->PointAt(inChart);
  const bool isShown = tips.mode != DataTips::kNever && !waitsForKey;
  std::string text;
  if (isShown && point) text = chart->TipText(*point);
  // Beside the points the text is worked out even without Shift: an empty one ends the waiting,
  // another leaves fIsDone false so that a later Idle sees the key.
  if (isShown && !point && tips.contents & DataTips::kValue) {
    text = chart->PlaceText(inChart);
    fIsDone = text.empty() || IsShiftKeyDown();  // he may press it later
    if (!IsShiftKeyDown()) text.clear();
  }

  if (!text.empty()) {
    // Below the mouse, until that leaves the place.
    constexpr int16_t kNear = 12;
    Point mouse;
    GetGlobalMouse(&mouse);
    ShowTip(PView(text).substr(0, 255), {int16_t(mouse.v - kNear), int16_t(mouse.h - kNear),
                                         int16_t(mouse.v + kNear), int16_t(mouse.h + kNear)});
  }
  // Also without a tip: who shows values in his own way has switched it off.
  if (point && !std::exchange(fHasCalledMethod, true))
    CallTipMethod(tips, fArea.GetReference(), object->id, *point);
}

}  // namespace zv
