// Charts in space: categories across, values up, series into the depth.
#pragma once

#include "chart/drawing/kinds/box_3d.h"
#include "chart/drawing/kinds/chart_kind.h"
#include "chart/drawing/plot/axis_scale.h"

namespace zv {

// What the marks of such a chart go by.
struct SpacePlot {
  ChartLayout& layout;
  SpaceBox box;
  size_t categories, series;

  double HeightOf(size_t category, size_t one) const;  // of a value, inside the box
  double Base() const;                                 // that of 0
  double Band() const { return box.Width() / static_cast<double>(categories); }
  double Slot() const { return box.Depth() / static_cast<double>(series); }
  // Where a category or series stands that sits on the grid lines.
  double AcrossOf(size_t category) const;
  double DeepOf(size_t one) const;

  // From far to near.
  std::vector<size_t> Categories() const;
  std::vector<size_t> Series() const;

  // `face`: the group of the series' faces that it belongs to; 0 the main one.
  ChartMark& AddFace(std::initializer_list<SpacePoint> corners, size_t category, size_t one,
                     size_t face, int8_t shade) const;
  // Where the values of a series are found, one after the other; shows nothing.
  void AddValueRow(size_t one, const std::vector<ExactPoint>& places) const;

  // Whether outlines would cover faces of this width.
  bool IsThin(double across) const;
  void HideFrames(size_t first) const;  // from this mark on
};

// The room that a row has in its slot: the gap as a part of the row, or the row as a part of the
// slot.
struct SlotPart {
  double start, size;
};
SlotPart PartOfSlot(double slot, bool isGap, int32_t percent);

class SpaceChart : public ChartKind {
 public:
  ChartError Check(const ChartData& data, uint8_t scaleKind) const override;
  size_t StyleCount(const ChartData& data) const override;
  void Begin(ChartSettings& settings, const ChartData& data) const override;
  void Build(ChartLayout& layout) const override;

 protected:
  virtual bool StandsOnBase() const { return true; }
  virtual bool IsOnTicks() const { return false; }  // the categories
  virtual bool HasSeriesOnTicks() const { return false; }
  virtual size_t LeastCategories() const { return 1; }
  virtual size_t LeastSeries() const { return 1; }
  virtual void AddMarks(const SpacePlot& plot) const = 0;
};

}  // namespace zv
