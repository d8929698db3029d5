/*
 * Lets the user change a chart's kind to another of the same group, in a plane or in space, and
 * draws the small sample pictures of kinds. The buttons follow the order of two tables, and the
 * number in a button's name leads back to the kind. RunChartKindDialog writes to its argument only
 * if the dialog was confirmed with a different kind.
 */
#include "chart/building/kind_dialog.h"

#include <algorithm>
#include <span>
#include <string>

#include "chart/drawing/chart_record.h"
#include "chart/drawing/options/chart_dialog.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "resources/charts/building.h"
#include "shell/dialog_class.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

// In the order of the buttons, which name them from "type1" on.
constexpr uint8_t kInPlane[] = {kColumnChart, kPieChart,   kLineChart,   kAreaChart,
                                kPointChart,  kPolarChart, kPictureChart};
constexpr uint8_t kInSpace[] = {kColumnsInSpace, kAreasInSpace,     kLinesInSpace,
                                kSurfaceInSpace, kTrianglesInSpace, kSpikesInSpace};

class ChartKindDialog final : public ADialZv {
 public:
  ChartKindDialog(uint8_t kind, const Rect& chart)
      : ADialZv("ct_ChartType"),
        fChart(chart),
        fKind(kind),
        fKinds(IsChartInSpace(kind) ? std::span<const uint8_t>(kInSpace)
                                    : std::span<const uint8_t>(kInPlane)) {}

  uint8_t Kind() const { return fKind; }

 private:
  void InitObjects() override {
    constexpr int16_t kNamesInSpace = 10;
    // A plain line chart has no button here, so that of the line chart is lit. fKind keeps the
    // plain kind, and OK without a click then counts as no change.
    const uint8_t shown = fKind == kPlainLineChart ? uint8_t{kLineChart} : fKind;
    // Runs over the longer table, so that in space, with six kinds, the seventh button and its
    // picture are hidden.
    for (size_t i = 0; i < std::size(kInPlane); ++i) {
      const std::string number = std::to_string(i + 1), button = "type" + number;
      const bool isThere = i < fKinds.size();
      ShowObject(button, ObjectsBy::kVariable, isThere);
      ShowObject("vPict" + number, ObjectsBy::kVariable, isThere);
      if (!isThere) continue;
      // The names count from 1, and those in space stand ten further on: the second kind there is
      // item 12.
      const auto item = static_cast<int16_t>(i + 1 + (IsChartInSpace(fKind) ? kNamesInSpace : 0));
      SetDialogObjectLook(Context(), button, ObjectsBy::kVariable,
                          GetIndexedString(kChartKindTexts[item]));
      SetDialogPictureVariable(Context(), "vPict" + number, PictureOfChartKind(fKinds[i]));
      SetDialogNumVariable(Context(), button, fKinds[i] == shown);
    }
    MoveDialogBeside(Context(), fChart);
  }
  // Without a click nothing changes.
  int32_t HandleHit(DialogHit& hit) override {
    for (size_t i = 0; i < fKinds.size(); ++i)
      if (hit.object == PStr<31>("type" + std::to_string(i + 1))) fKind = fKinds[i];
    return 1;
  }

  const Rect fChart;
  uint8_t fKind;
  const std::span<const uint8_t> fKinds;
};

}  // namespace

bool RunChartKindDialog(uint8_t& kind, const Rect& chart) {
  ChartKindDialog dialog(kind, chart);
  if (dialog.DoModal() == 0 || dialog.Kind() == kind) return false;
  kind = dialog.Kind();
  return true;
}

OwnedHandle PictureOfChartKind(uint8_t kind) {
  constexpr Rect kFrame{0, 0, 44, 96};
  // The tiny world only provides a port to draw in. The drawing is recorded in the picture, whose
  // size comes from kFrame.
  const OwnedWorld world = MakeWorld({0, 0, 1, 1});
  if (!world) return nullptr;
  const StPort inWorld(world.get());
  const PicHandle picture = OpenPicture(&kFrame);
  if (!picture) return nullptr;
  ClipRect(&kFrame);
  ChartRecord::Sample(kind, kFrame).Draw({0, 0});
  ClosePicture();
  // ClosePicture has to end the recording first. The handle then belongs to the caller.
  return OwnedHandle(reinterpret_cast<Handle>(picture));
}

}  // namespace zv
