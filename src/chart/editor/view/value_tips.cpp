#include "chart/editor/view/value_tips.h"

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
    fIsDone = false;
  }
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
  const bool isWanted = tips.mode == DataTips::kAlways ||
                        (tips.mode == DataTips::kWithCommandKey && IsCommandKeyDown());
  if (!isWanted) return;
  fIsDone = true;
  const VRect place = fArea.ToPage(object->bounds);
  const std::optional<ChartPoint> point = chart->PointAt(
      {ClampToPort(onPage.GetY() - place.GetY()), ClampToPort(onPage.GetX() - place.GetX())});
  if (!point) return;

  // Below the mouse, until that leaves the place.
  constexpr int16_t kNear = 12;
  Point mouse;
  GetGlobalMouse(&mouse);
  ShowTip(PView(chart->TipText(*point)).substr(0, 255),
          {int16_t(mouse.v - kNear), int16_t(mouse.h - kNear), int16_t(mouse.v + kNear),
           int16_t(mouse.h + kNear)});
  CallTipMethod(tips, fArea.GetReference(), object->id, *point);
}

}  // namespace zv
