// What the kinds of charts differ in.
//
// A kind says what data it needs, which options it has, and draws: it fills the plan of a plot of
// given size. Everything else reads that plan.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <string>

#include "chart/drawing/chart_record.h"
#include "chart/drawing/plot/chart_text.h"
#include "chart/drawing/plot/marks.h"

namespace zv {

struct KindOption {
  const char* variable;  // in the dialog of the kind; empty: it isn't there
  uint8_t place, size;   // in the stored block of the kind
  int16_t initial, least, most;
};

struct ChartLayout {
  const ChartData& data;
  ChartSettings& settings;  // limits and steps of scales are worked out
  ChartPlan& plan;
  int width, height;            // of the plot
  int frameWidth, frameHeight;  // of all; 0: the chart takes the room that it needs

  int32_t Option(size_t place) const {
    return place < settings.options.size() ? settings.options[place] : 0;
  }
  // Beside an axis: so much that most of the frame is left for the plot, however long the title.
  TitleRoom RoomOfTitle(bool isVertical) const {
    if (frameWidth <= 0 || frameHeight <= 0) return {};
    return isVertical ? TitleRoom{frameWidth / 3, std::max(height, frameHeight * 3 / 4)}
                      : TitleRoom{std::max(width, frameWidth * 3 / 4), frameHeight / 3};
  }
};

class ChartKind {
 public:
  virtual ~ChartKind() = default;

  virtual std::span<const KindOption> Options() const = 0;
  virtual size_t StoredSize() const = 0;  // of its block, without what pies and pictures add

  virtual ChartError Check(const ChartData& data, uint8_t scaleKind) const;
  virtual uint8_t ScaleOf(const ChartData& data) const;  // of its values: numbers or dates
  virtual size_t StyleCount(const ChartData& data) const { return data.SeriesCount(); }
  virtual size_t LegendCount(const ChartData& data) const { return data.SeriesCount(); }
  virtual std::string LegendName(const ChartData& data, size_t entry) const;

  // Settings that a new chart of the kind has, beside its options.
  virtual void Begin(ChartSettings&, const ChartData&) const {}
  virtual void BeginStyle(SeriesStyle&) const {}  // its fill has its colour already
  virtual bool IsHorizontal(const ChartSettings&) const { return false; }
  virtual bool HasDepth() const { return false; }
  virtual bool HasCategoryAxis() const { return false; }

  virtual void Build(ChartLayout& layout) const = 0;

  // How language and pages name the faces of a series in space, by group; empty: there is one.
  virtual std::span<const int8_t> FaceCodes() const { return {}; }
  // Some faces have a second number: the code that means the same.
  virtual int32_t FaceNamedBy(int32_t number) const { return number; }
};

// Null: there is no such kind.
const ChartKind* KindOf(uint8_t kind);

}  // namespace zv
