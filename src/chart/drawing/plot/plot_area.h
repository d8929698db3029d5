// The plot of a chart in a plane: its background, grid, axes, labels and titles.
//
// With a depth, the plot is the plane behind; all data stand in front of it, moved by the depth.
#pragma once

#include <vector>

#include "chart/drawing/kinds/chart_kind.h"
#include "chart/drawing/plot/axis_scale.h"
#include "chart/drawing/plot/label_row.h"

namespace zv {

struct PlotAxis {
  ChartAxisNumber number = kValueAxis;
  bool isVertical = false;
  bool isReversed = false;
  double length = 0;
  const ChartAxisScale* scale = nullptr;  // null: categories
  size_t categories = 0;
  bool isOnTicks = false;
  bool beginsAtStart = false;  // stands where the other one begins

  // A distance from the beginning of the axis as a place in the plot.
  double At(double distance) const {
    return isReversed != isVertical ? length - distance : distance;
  }
  double DistanceOf(double value) const;  // just outside the axis at most
  double PlaceOf(double value) const { return At(DistanceOf(value)); }

  double Band() const;                              // of a category
  double MiddleOf(size_t category) const;           // its place
  std::vector<double> Borders(size_t parts) const;  // between categories, each divided so
};

class PlotArea {
 public:
  PlotArea(ChartLayout& layout, int depthH, int depthV);

  int DepthH() const { return fDepthH; }
  int DepthV() const { return fDepthV; }

  // In the order of drawing.
  void AddPlane();
  void AddGrid(const PlotAxis& axis);  // minor lines, then major ones
  void AddFrame();
  // Where the axis stands on the other one.
  void AddLine(const PlotAxis& axis, const PlotAxis& other);
  void AddLabels(const PlotAxis& axis);
  void AddTitle(const PlotAxis& axis);

  // Fits the scale of a value axis to its length and its labels.
  void Scale(ChartAxisScale& scale, const PlotAxis& axis) const;

 private:
  struct Wall {
    bool isSeen;
    double at;  // the edge of the plane that it stands on
  };
  Wall SideWall() const;   // left or right
  Wall LevelWall() const;  // floor or ceiling
  void AddWalls(bool fills, bool frames);
  void AddGridLine(const PlotAxis& axis, double place, ChartPart part);
  std::vector<double> LinesOf(const PlotAxis& axis, TickSet set) const;
  double Crossing(const PlotAxis& axis, const PlotAxis& other) const;
  ExactPoint OnEdge(const PlotAxis& axis, bool isFar) const;  // how far the depth moves that edge
  Rect Around(ChartPart labels) const;                        // plane, axes and these labels
  LabelRow RowOf(const PlotAxis& axis, const std::vector<ScaleTick>& ticks) const;

  ChartLayout& fLayout;
  ChartPlan& fPlan;
  const int fDepthH, fDepthV;
  const double fRight, fBottom;
};

}  // namespace zv
