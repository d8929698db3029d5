/*
 * Writes labels for the values in a finished plan and places them at their marks. AddValueLabels
 * first collects a box, category and series for each value through ValuesOf, then gets the text
 * from the caller's function or from ValueLabelText, and chooses the place by the position in the
 * settings and the sign of the value. The marks of the data must therefore be in the plan before
 * it is called. Shares rest on totals of absolute values, whereas sums keep their signs.
 */
#include "chart/drawing/plot/value_labels.h"

#include <algorithm>
#include <cmath>

namespace zv {

// Values 30 and -10 make 40 here but 20 in CategorySum. With absolute values, opposite signs
// cannot cancel to a total of zero.
double CategoryTotal(const ChartData& data, size_t category) {
  double total = 0;
  for (size_t series = 0; series < data.SeriesCount(); ++series)
    total += std::abs(data.Value(category, series));
  return total;
}

double CategorySum(const ChartData& data, size_t category) {
  double sum = 0;
  for (size_t series = 0; series < data.SeriesCount(); ++series)
    sum += data.Value(category, series);
  return sum;
}

double ChartTotal(const ChartData& data) {
  double total = 0;
  for (size_t category = 0; category < data.CategoryCount(); ++category)
    total += CategoryTotal(data, category);
  return total;
}

std::string ValueLabelText(const ChartLayout& layout, size_t category, size_t series, bool isSum) {
  const ChartData& data = layout.data;
  const ValueLabels& labels = layout.settings.valueLabels;
  const uint8_t content = labels.content;
  std::string text;
  if (content == kValueContent || content == kValueAndPercentContent) {
    text = isSum ? NumberText(CategorySum(data, category), labels.format)
                 : ValueText(data.series[series].values, category, labels.format);
  } else if (content != kPercentContent) {
    text = ValueText(data.categories, category, labels.format);
  }
  if (content == kValueContent || content == kCategoryContent) return text;
  // A sum is measured against the whole chart, a single value against its category only.
  const std::string share =
      isSum ? PercentText(CategoryTotal(data, category), ChartTotal(data))
            : PercentText(data.Value(category, series), CategoryTotal(data, category));
  if (content == kPercentContent) return share;
  // Level text puts the share on a second line, turned text keeps it on the same one.
  return text + (labels.orientation == kHorizontalText ? "\r(" : " (") + share + ")";
}

void KeepReadable(ChartText& text, const SeriesStyle& style) {
  constexpr uint32_t kBlack = 0, kWhite = 0xFFFFFF;
  constexpr int kDark = 120;
  const FillRecord &box = style.labelFill, &fill = style.fill;
  const bool hasBox = box.IsSolid() || box.kind == kPatternStyle;
  if (hasBox || !fill.IsSolid() || text.font.colour != kBlack) return;
  const RGBColor colour = ColourOfPacked(fill.colour);
  // Dividing by 257 brings 16-bit components to 0 to 255, and green weighs most. Full red gives
  // 76, so its text turns white; full green gives 153 and keeps black.
  const int lightness = (colour.red / 257 * 3 + colour.green / 257 * 6 + colour.blue / 257) / 10;
  if (lightness < kDark) text.font.colour = kWhite;
}

namespace {

struct LabelledValue {
  ExactPoint from, to;  // the mark's box
  size_t category, series;
  ChartPart part;
  bool isInFill;
};

// Of rows every corner, of others the mark itself.
std::vector<LabelledValue> ValuesOf(const ChartPlan& plan) {
  constexpr double kDot = 4;
  std::vector<LabelledValue> values;
  for (const ChartMark& mark : plan.marks) {
    // Series count from 1 in marks, so 0 or less means that the mark stands for no value. Sides of
    // columns are passed over, or a value would be labelled more than once.
    if (mark.series <= 0 || mark.isSide) continue;
    const std::span<const ExactPoint> corners = plan.CornersOf(mark);
    const auto series = static_cast<size_t>(mark.series - 1);
    const ChartPart part{kValueLabelsPart, static_cast<int16_t>(mark.series)};
    auto category = static_cast<size_t>(std::max(mark.category, 1) - 1);
    if (!mark.hasRow) {
      values.push_back({corners.front(), corners.back(), category, series, part,
                        mark.fills && mark.shape == MarkShape::kBox});
      continue;
    }
    // Corners of a row belong to consecutive categories, beginning with that of the mark. Each
    // gets a box reaching 4 pixels to every side as the thing to label.
    for (const ExactPoint at : corners)
      values.push_back({{at.h - kDot, at.v - kDot},
                        {at.h + kDot, at.v + kDot},
                        category++,
                        series,
                        part,
                        false});
  }
  return values;
}

// Above and below change places for negative values, and so do the ends inside.
uint8_t PositionOf(uint8_t position, bool isNegative) {
  // Positions 1 and 2 change places, as do 3 and 5, while 4 and those from 6 up stay. A label
  // above a column thus goes below it when the value is negative.
  constexpr uint8_t kOpposite[] = {0, 2, 1, 5, 4, 3};
  return isNegative && position < std::size(kOpposite) ? kOpposite[position] : position;
}

// What stands out above and right of the fronts of columns.
struct Depth {
  double top = 0, right = 0;
};
Depth DepthOfBoxes(const ChartLayout& layout) {
  // Without side faces in the plan nothing stands out, whatever depth the settings hold.
  if (std::ranges::none_of(layout.plan.marks, &ChartMark::isSide)) return {};
  return {std::max<double>(layout.settings.depthV, 0),
          std::max<double>(-layout.settings.depthH, 0)};
}

}  // namespace

void AddValueLabels(ChartLayout& layout, double axis, const LabelText& textOf) {
  constexpr double kGap = 3;
  const ValueLabels& labels = layout.settings.valueLabels;
  if (labels.position == 0) return;
  const bool isHorizontal = layout.plan.isHorizontal;
  const Depth depth = DepthOfBoxes(layout);
  // The list is complete before the first label is added, so the loop does not walk over marks
  // that it is adding to.
  for (const LabelledValue& value : ValuesOf(layout.plan)) {
    if (value.series >= layout.settings.styles.size()) continue;
    ChartText text = LayText(textOf ? textOf(value.category, value.series)
                                    : ValueLabelText(layout, value.category, value.series, false),
                             layout.settings.styles[value.series].labelFont, labels.orientation);
    if (text.text.empty()) continue;
    const double width = text.Width(), height = text.Height();
    // Corners name the last pixel, so 1 is added to get the edge after it.
    const double left = value.from.h, top = value.from.v, right = value.to.h + 1,
                 bottom = value.to.v + 1;
    // Centred both ways to begin with; the cases below mostly change one direction, and position 4
    // keeps both.
    double h = (left + right - width) / 2, v = (top + bottom - height) / 2;
    const uint8_t position =
        PositionOf(labels.position, layout.data.Value(value.category, value.series) < 0);
    switch (position) {
      case 1:
        if (isHorizontal) {
          // Columns with depth show a side or top face here, and the label must clear that too.
          h = right + kGap + (value.isInFill ? depth.right : 0);
        } else {
          v = top - height - 1 - (value.isInFill ? depth.top : 0);
          h += value.isInFill ? depth.right / 2 : 0;
        }
        break;
      case 2: isHorizontal ? h = left - width - kGap : v = bottom + 1; break;
      case 3: isHorizontal ? h = right - width - kGap : v = top + 1; break;
      case 5: isHorizontal ? h = left + kGap : v = bottom - height - 1; break;
      case 6: isHorizontal ? h = axis - width / 2 : v = axis - height / 2; break;
      case 8: h = left - width; break;
      case 9: h = right; break;
      case 10: v = bottom; break;
      default: break;
    }
    text.MoveTo(h, v);
    // Text longer than its bar sticks out over the background, where white could vanish. A bar of
    // 40 with text of 50 gives -10, so the colour stays.
    const double inside = (isHorizontal ? right - left - width : bottom - top - height);
    if (value.isInFill && position >= 3 && position <= 5 && inside >= 0)
      KeepReadable(text, layout.settings.styles[value.series]);
    layout.plan.AddText(value.part, std::move(text));
  }
}

}  // namespace zv
