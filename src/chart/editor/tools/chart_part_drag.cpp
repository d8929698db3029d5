/*
 * Lets the mouse drag a part of a chart, once a copy of its record has shown that the part can
 * move at all. DragChartPart makes that trial and then runs a PartDrag, which writes each new
 * state of the record to the document through one ChartChange. Points are turned into the chart's
 * own port coordinates before the record gets them.
 */
#include "chart/editor/tools/chart_part_drag.h"

#include "chart/editor/chart_area.h"

namespace zv {
namespace {

Point InChart(const ChartObject& chart, DocPoint point) {
  return PagePlace{{chart.bounds.top, chart.bounds.left}}.ToPort(point);
}

class PartDrag final : public VDragger {
 public:
  PartDrag(ChartArea& area, const VClic& click, const ChartObject& chart, DocPoint from)
      : VDragger(area.GetCanvas(), click),
        fArea(area),
        fId(chart.id),
        fBefore(*chart.GetChart()),
        fFrom(InChart(chart, from)),
        fChange(area.GetDocument(), ChartUndoKind::kChart) {}

  bool HasMoved() const { return fHasMoved; }
  void GiveUp() { fChange.GiveUp(); }

 private:
  void TrackMove(int32_t, int32_t) override {
    const VPoint start = fArea.GetCanvas().ToPage(StartPoint()),
                 now = fArea.GetCanvas().ToPage(CurrentPoint());
    const Point to{ClampToPort(fFrom.v + now.GetY() - start.GetY()),
                   ClampToPort(fFrom.h + now.GetX() - start.GetX())};
    // Each step starts from the record at the press and covers the whole way since then, so that
    // steps do not add up.
    ChartRecord chart = fBefore;
    if (!chart.DragTo(fFrom, to)) return;
    fHasMoved = true;
    fChange.Begin();
    if (ChartObject* object = fChange.Edit(ObjectId(fId)))
      if (ChartRecord* record = object->EditChart()) *record = std::move(chart);
    fChange.Show();
  }

  ChartArea& fArea;
  const int32_t fId;
  const ChartRecord fBefore;
  const Point fFrom;
  ChartChange fChange;
  bool fHasMoved = false;
};

}  // namespace

ChartPart ChartPartAt(const ChartObject& chart, DocPoint point) {
  return chart.GetChart()->PartAt(InChart(chart, point));
}

bool DragChartPart(ChartArea& area, VClic& click, const ChartObject& chart, DocPoint from) {
  ChartRecord tried = *chart.GetChart();
  const Point start = InChart(chart, from);
  constexpr int16_t kFar = 20;  // pixels; a place that nothing keeps the part from
  // Two tries, since a part that is stopped one way may be free to go the other.
  const bool canMove = tried.DragTo(start, {int16_t(start.v + kFar), int16_t(start.h + kFar)}) ||
                       tried.DragTo(start, {int16_t(start.v - kFar), int16_t(start.h - kFar)});
  if (!canMove) return false;
  PartDrag drag(area, click, chart, from);
  const bool isDone = drag.Run();
  if (!isDone) drag.GiveUp();
  // A drag that was broken off counts as handled too, even without a move.
  return drag.HasMoved() || !isDone;
}

}  // namespace zv
