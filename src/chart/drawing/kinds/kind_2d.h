// Charts in a plane with values over categories: columns, pictures, lines, areas.
#pragma once

#include "chart/drawing/kinds/chart_kind.h"
#include "chart/drawing/plot/plot_area.h"

namespace zv {

// What the marks of such a chart go by.
struct CategoryPlot {
  ChartLayout& layout;
  PlotAxis categories, values;
  Stacking stacking = Stacking::kNone;
  int depthH = 0, depthV = 0;  // of one series
  double base = 0;             // where the axis of the categories stands: what columns stand on

  bool IsHorizontal() const { return categories.isVertical; }
  // From places along both axes.
  ExactPoint Point(double category, double value) const {
    return IsHorizontal() ? ExactPoint{value, category} : ExactPoint{category, value};
  }
};

// How the values of one category pile up: positive ones and negative ones apart, each on the one
// before. Answers both ends of a value on the scale.
class ValueStack {
 public:
  ValueStack(const CategoryPlot& plot, size_t category);
  struct Ends {
    double from, to;
  };
  Ends Add(double value);

 private:
  double OnScale(double sum) const;

  const CategoryPlot& fPlot;
  double fAbove = 0, fBelow = 0, fPercent = 1;
};

class CategoryChart : public ChartKind {
 public:
  void Build(ChartLayout& layout) const override;
  void Begin(ChartSettings& settings, const ChartData& data) const override;
  bool HasCategoryAxis() const override { return true; }
  bool IsHorizontal(const ChartSettings& settings) const override {
    return !settings.options.empty() && settings.options[0] != 0;
  }

 protected:
  // The options of all these kinds begin with: horizontal, stacking.
  virtual Stacking StackingOf(const ChartLayout& layout) const;
  virtual bool StandsOnBase() const { return true; }
  virtual bool IsOnTicks() const { return false; }
  // How many series stand one behind the other.
  virtual int Slices(const ChartLayout&, Stacking) const { return 1; }
  virtual void AddMarks(const CategoryPlot& plot) const = 0;
  virtual void AddSample(const ChartLayout& layout, ChartPlan& plan, size_t entry,
                         const Rect& square) const;
};

}  // namespace zv
