// What depends on the kind of a chart.

#include <algorithm>

#include "chart/commands/chart_commands.h"
#include "chart/dialogs/part_dialogs.h"
#include "chart/drawing/kinds/chart_kind.h"
#include "chart/editor/chart_call.h"
#include "lang/values/array_value.h"
#include "resources/lang/chart_commands.h"

namespace zv {
namespace {

// --- The kind ---

int16_t CtGetGraphKind(ChartCall& call) {
  return call.ReadChart(2, [&](const ChartRecord& chart) {
    call.Answer(chart.KindCode());
    return int16_t{0};
  });
}

int16_t CtSetGraphKind(ChartCall& call) {
  // Both returns in the function below are brought to int16_t, because a lambda without a stated
  // return type needs the same type from each.
  return call.ChangeChart(2, [&](ChartRecord& chart) {
    const int32_t kind = call.Long(3);
    // The cast there and back refuses numbers that don't fit a byte: 258 would otherwise be cut to
    // 2 and pass as that kind. KindOf is only asked once the number is known to fit.
    const bool exists = kind == static_cast<uint8_t>(kind) && KindOf(static_cast<uint8_t>(kind));
    // A flat chart can't become one in space, nor the reverse. The test for existence comes first,
    // so IsChartInSpace is asked only about kinds that there are.
    if (!exists || IsChartInSpace(static_cast<uint8_t>(kind)) != chart.IsInSpace())
      return int16_t{kWrongKind};
    return static_cast<int16_t>(chart.SetKind(static_cast<uint8_t>(kind)));
  });
}

// --- Options of the kind ---

int16_t CtGetKindOptions(ChartCall& call) {
  constexpr int16_t kNoMemory = -108;
  return call.ReadChart(2, [&](const ChartRecord& chart) {
    TypedValue& array = call.Array(3);
    // Only this error stops the command. Others are passed over because the array is resized and
    // each of its elements from 1 to count is written anew.
    if (NumberArray(array).Check() == kWrongArrays) return int16_t{kWrongArrays};
    const std::vector<int32_t> options = chart.KindOptions();
    const auto count = static_cast<int32_t>(options.size());
    // Must come before the writing, as the caller's array may be shorter than the list of options.
    if (!ResizeArrayValue(array, count)) return kNoMemory;
    for (int32_t i = 0; i < count; ++i)
      SetNumericArrayElement(array, i + 1, options[static_cast<size_t>(i)]);
    return int16_t{0};
  });
}

int16_t CtSetKindOptions(ChartCall& call) {
  return call.ChangeChart(2, [&](ChartRecord& chart) {
    const NumberArray given(call.Array(3));
    if (const int16_t error = given.Check()) return error;
    // Starts from the present options, so a short array changes only the first ones and surplus
    // elements are ignored. For a chart with four options, an array of two replaces the first two,
    // and one of six is read up to its fourth.
    std::vector<int32_t> options = chart.KindOptions();
    const int32_t count = std::min(given.Count(), static_cast<int32_t>(options.size()));
    for (int32_t i = 0; i < count; ++i) options[static_cast<size_t>(i)] = given.Long(i + 1);
    chart.SetKindOptions(options);
    return int16_t{0};
  });
}

// --- Depth ---

int16_t CtGetDepth(ChartCall& call) {
  return call.ReadChart(2, [&](const ChartRecord& chart) {
    // Charts without depth are refused before anything is put, so the caller's two parameters stay
    // as they were.
    if (!HasDepth(chart)) return kNotForThisChart;
    call.PutAll(3, {double(chart.settings.depthH), double(chart.settings.depthV)});
    return kChartOk;
  });
}

int16_t CtSetDepth(ChartCall& call) {
  constexpr ChoiceRange kOffsets{-100, 100};
  return call.ChangeChart(2, [&](ChartRecord& chart) {
    // Tested before either offset is taken, so a chart without depth keeps its settings. The two
    // offsets are taken one by one, each with the range -100 to 100.
    if (!HasDepth(chart)) return kNotForThisChart;
    call.Take(3, kOffsets, chart.settings.depthH);
    call.Take(4, kOffsets, chart.settings.depthV);
    return kChartOk;
  });
}

// --- Labels of values, and tips ---

// Those of pies stand inside, outside or on the rim.
constexpr uint8_t kPiePositions[] = {0, 4, 1, 7};

// Methods count the contents from 1.
int16_t CtGetValueLabels(ChartCall& call) {
  return call.ReadChart(2, [&](const ChartRecord& chart) {
    if (!HasValueLabels(chart)) return kNotForThisChart;
    const ValueLabels& labels = chart.settings.valueLabels;
    // For pies the place in kPiePositions is answered instead of the stored number: a stored 1
    // gives 2, a stored 7 gives 3. Other kinds, and pies with a position outside the table, give
    // the stored number itself.
    const auto ofPie = std::ranges::find(kPiePositions, labels.position);
    const double position = chart.Kind() == kPieChart && ofPie != std::end(kPiePositions)
                                ? double(ofPie - std::begin(kPiePositions))
                                : double(labels.position);
    call.PutAll(3, {position, labels.content + 1.0, double(labels.orientation)});
    call.PutText(6, labels.format.text);
    return kChartOk;
  });
}

int16_t CtSetValueLabels(ChartCall& call) {
  constexpr ChoiceRange kPositions{0, 10}, kContents{1, 5}, kDirections{0, kCounterClockwiseText};
  return call.ChangeChart(2, [&](ChartRecord& chart) {
    if (!HasValueLabels(chart)) return kNotForThisChart;
    ValueLabels& labels = chart.settings.valueLabels;
    // The reverse of the lookup in CtGetValueLabels: for pies, 3 is stored as 7, and a number
    // outside 0 to 3 leaves the position alone. Other kinds store the number itself, with the
    // range 0 to 10.
    if (const int32_t position = call.Long(3); chart.Kind() != kPieChart)
      call.Take(3, kPositions, labels.position);
    else if (position >= 0 && position < std::ssize(kPiePositions))
      labels.position = kPiePositions[position];
    // Callers' 1 to 5 are stored as 0 to 4. Without the range test a 0 would become -1 and be kept
    // as 255 in the byte.
    if (kContents.Holds(call.Long(4))) labels.content = static_cast<uint8_t>(call.Long(4) - 1);
    call.Take(5, kDirections, labels.orientation);
    labels.format = FormatFromText(call.Text(6));
    return kChartOk;
  });
}

// 0 where there is no answer.
int16_t CtGetTips(ChartCall& call) {
  // Done before the chart is looked up, so a wrong reference or a chart without tips leaves zeros
  // and not old numbers in these parameters. The three texts are only written on success.
  call.PutAll(3, {0, 0, 0, 0});
  return call.ReadChart(2, [&](const ChartRecord& chart) {
    if (!HasTips(chart)) return kNotForThisChart;
    const DataTips& tips = chart.settings.tips;
    call.PutAll(
        3, {double(tips.contents), double(tips.option), double(tips.mode), double(tips.display)});
    call.PutText(7, tips.format.text);
    call.PutText(8, tips.xFormat.text);
    call.PutText(9, tips.method);
    return kChartOk;
  });
}

int16_t CtSetTips(ChartCall& call) {
  constexpr size_t kLongestMethod = 15;
  constexpr ChoiceRange kContents{1, 7}, kOptions{0, UINT8_MAX}, kModes{0, 2}, kDisplays{0, 2};
  return call.ChangeChart(2, [&](ChartRecord& chart) {
    if (!HasTips(chart)) return kNotForThisChart;
    DataTips& tips = chart.settings.tips;
    call.Take(3, kContents, tips.contents);
    call.Take(4, kOptions, tips.option);
    call.Take(5, kModes, tips.mode);
    call.Take(6, kDisplays, tips.display);
    // The formats and the method are replaced on every call; unlike the numbers above, they have
    // no range to meet.
    tips.format = FormatFromText(call.Text(7));
    tips.xFormat = FormatFromText(call.Text(8));
    // Longer names are cut to their first 15 bytes without an error, so CtGetTips may give back
    // less than was set.
    tips.method = call.Text(9).substr(0, kLongestMethod);
    return kChartOk;
  });
}

// --- Frame, slices, selection ---

int16_t CtGetPlotRect(ChartCall& call) {
  // Written first, so that the four sides read as 0 if the chart can't be found.
  call.PutAll(3, {0, 0, 0, 0});
  return call.ReadChart(2, [&](const ChartRecord& chart) {
    const Rect& frame = chart.Frame();
    call.PutAll(3,
                {double(frame.left), double(frame.top), double(frame.right), double(frame.bottom)});
    return int16_t{0};
  });
}

int16_t CtSetPlotRect(ChartCall& call) {
  constexpr ChoiceRange kPixels{-7776, 7776};
  return call.ChangeChart(2, [&](ChartRecord& chart) {
    // A copy of the present frame, so a side that Take leaves alone keeps its value. SetFrame then
    // gets all four together and never sees a frame that is half changed.
    Rect frame = chart.Frame();
    call.Take(3, kPixels, frame.left);
    call.Take(4, kPixels, frame.top);
    call.Take(5, kPixels, frame.right);
    call.Take(6, kPixels, frame.bottom);
    chart.SetFrame(frame);
    return int16_t{0};
  });
}

int16_t CtSetPieExplosion(ChartCall& call) {
  constexpr int32_t kFarthest = 200;  // as users can drag them
  return call.ChangeChart(2, [&](ChartRecord& chart) {
    if (chart.Kind() != kPieChart) return kNotForThisChart;
    std::vector<SeriesStyle>& slices = chart.settings.styles;
    // Slices count from 1 and 0 means all of them. The distance is capped, not refused, so 350
    // becomes 200; this also makes it fit the int16_t it is stored in.
    const int32_t slice = call.Long(3), out = std::min(call.Long(4), kFarthest);
    // A slice that isn't there or a negative distance changes nothing and still counts as success.
    if (slice < 0 || slice > std::ssize(slices) || out < 0) return kChartOk;
    for (int32_t i = 1; i <= std::ssize(slices); ++i)
      if (slice == 0 || slice == i)
        slices[static_cast<size_t>(i - 1)].pulledOut = static_cast<int16_t>(out);
    return kChartOk;
  });
}

int16_t CtGetSelectedPart(ChartCall& call) {
  return call.ReadChart(2, [&](const ChartRecord& chart) {
    const ChartPart part = chart.selected;
    // With no part selected the index is given as 0, and ExternalIndexOf is not asked.
    call.PutAll(3, {double(part.code), part ? double(chart.ExternalIndexOf(part)) : 0});
    return int16_t{0};
  });
}

// The number after a method is the first parameter it puts results in. CtGetKindOptions has none,
// although it fills the array in parameter 3.
constexpr ChartCommand kCommands[] = {
    {kChartKindCommand, CtGetGraphKind},
    {kSetChartKindCommand, CtSetGraphKind},
    {kGetChartOptionsCommand, CtGetKindOptions},
    {kSetChartOptionsCommand, CtSetKindOptions},
    {kGetChartDepthCommand, CtGetDepth, 3},
    {kSetChartDepthCommand, CtSetDepth},
    {kGetChartValueLabelsCommand, CtGetValueLabels, 3},
    {kSetChartValueLabelsCommand, CtSetValueLabels},
    {kGetChartTipsCommand, CtGetTips, 3},
    {kSetChartTipsCommand, CtSetTips},
    {kGetChartFrameCommand, CtGetPlotRect, 3},
    {kSetChartFrameCommand, CtSetPlotRect},
    {kPullOutChartSlicesCommand, CtSetPieExplosion},
    {kGetSelectedChartPartCommand, CtGetSelectedPart, 3},
};

}  // namespace

std::span<const ChartCommand> ChartOptionCommands() { return kCommands; }

}  // namespace zv
