// Lines, fills, texts and pictures of the parts of a chart, its legend and the names in it.

#include <algorithm>

#include "chart/commands/chart_commands.h"
#include "chart/commands/look_codes.h"
#include "chart/editor/chart_call.h"
#include "resources/lang/chart_commands.h"

namespace zv {
namespace {

// Reads and changes the look of chart parts, the legend and the names of series. Part handlers go
// through ReadPart, which answers from the first part named, or ChangePart, which applies one set
// of wanted values to all of them; both take the parts from PartsOf. Parameter 2 selects the
// chart, 3 and 4 the part, and the values start at 5. Setters turn the parameters into optional
// values before the chart is opened, so a value that wasn't given keeps what each part has.
std::vector<ChartPart> PartsOf(const ChartCall& call, const ChartRecord& chart) {
  const int32_t code = call.Long(3);
  // The code must survive the trip to 16 bits. Without this test 70000 would wrap to 4464 and
  // could name an unrelated part; now it names none.
  return code == static_cast<int16_t>(code)
             ? chart.PartsFromExternal(static_cast<int16_t>(code), call.Long(4))
             : std::vector<ChartPart>();
}

// Of the first part that the command names. None of them: the answers stay empty.
template <auto kStyleOf, class Put>
int16_t ReadPart(ChartCall& call, const Put& put) {
  return call.ReadChart(2, [&](const ChartRecord& chart) {
    // The style accessors are called on a copy because the chart is const here. The style may
    // point into that copy, so `put` has to use it before the lambda returns.
    ChartRecord copy = chart;
    const std::vector<ChartPart> parts = PartsOf(call, chart);
    // Null covers both no part found and a part without this kind of style. Either way the command
    // returns 0.
    const auto* style = parts.empty() ? nullptr : (copy.*kStyleOf)(parts.front());
    if (style) put(*style);
    return int16_t{0};
  });
}

template <auto kStyleOf, class Wanted, class Set>
int16_t ChangePart(ChartCall& call, const Wanted& wanted, const Set& set) {
  return call.ChangeChart(2, [&](ChartRecord& chart) {
    // With no value wanted, the command ends with kNothingToChange before a part is looked up.
    if (wanted.IsNothing()) return int16_t{kNothingToChange};
    // Parts without this kind of style are passed over, and the result is 0 even if that was all
    // of them.
    for (const ChartPart part : PartsOf(call, chart))
      if (auto* style = (chart.*kStyleOf)(part)) set(*style);
    return int16_t{0};
  });
}

// --- Lines and fills ---

int16_t CtGetPartPen(ChartCall& call) {
  // The stored style is turned back into a pattern number through the page's own pattern table,
  // the one CtSetPartPen uses. Width is divided by kPixelWidth, so the answer is in pixels.
  return ReadPart<&ChartRecord::LineOf>(call, [&](const LineStyle& line) {
    call.PutAll(
        5, {double(PatternOfStyle(LookValue::OfStyle(line), call.Page().settings.linePatterns)),
            double(line.colour), double(line.width) / kPixelWidth});
  });
}

// Shared by lines and fills, since a LineStyle can be passed as a FillRecord. Width isn't handled
// here; CtSetPartPen sets it itself.
void SetWanted(FillRecord& fill, const WantedLine& wanted) {
  if (wanted.style) SetStyleOf(fill, *wanted.style);
  fill.colour = wanted.colour.value_or(fill.colour);
}

int16_t CtSetPartPen(ChartCall& call) {
  // Worked out once, outside the change, so that all parts get the same values from the same
  // pattern table.
  const WantedLine wanted =
      WantedLineOf(call.Long(5), call.Long(6), call.Real(7), call.Page().settings.linePatterns);
  return ChangePart<&ChartRecord::LineOf>(call, wanted, [&](LineStyle& line) {
    SetWanted(line, wanted);
    line.width = wanted.width.value_or(line.width);
  });
}

int16_t CtGetPartFill(ChartCall& call) {
  return ReadPart<&ChartRecord::FillOf>(call, [&](const FillRecord& fill) {
    call.PutAll(
        5, {double(PatternOfStyle(LookValue::OfStyle(fill), call.Page().settings.fillPatterns)),
            double(fill.colour)});
  });
}

int16_t CtSetPartFill(ChartCall& call) {
  // Fills use the same type of wanted values as lines, but with the fill patterns, and no width is
  // applied.
  const WantedLine wanted =
      WantedFillOf(call.Long(5), call.Long(6), call.Page().settings.fillPatterns);
  return ChangePart<&ChartRecord::FillOf>(call, wanted,
                                          [&](FillRecord& fill) { SetWanted(fill, wanted); });
}

// --- Texts ---

int16_t CtGetPartText(ChartCall& call) {
  return ReadPart<&ChartRecord::FontOf>(call, [&](const FontRecord& font) {
    call.PutAll(5, {double(font.font), double(font.size), double(font.face), double(font.colour)});
  });
}

int16_t CtSetPartText(ChartCall& call) {
  const WantedText wanted = WantedTextOf(call, 5);
  return ChangePart<&ChartRecord::FontOf>(call, wanted, [&](FontRecord& font) {
    // Each property is replaced on its own: giving only a size keeps the font, face and colour of
    // every part.
    font.font = wanted.font.value_or(font.font);
    font.size = wanted.size.value_or(font.size);
    font.face = wanted.face.value_or(font.face);
    font.colour = wanted.colour.value_or(font.colour);
  });
}

// --- Pictures ---

int16_t CtGetPartPicture(ChartCall& call) {
  return call.ReadChart(2, [&](const ChartRecord& chart) {
    ChartRecord copy = chart;
    const std::vector<ChartPart> parts = PartsOf(call, chart);
    const auto* picture = parts.empty() ? nullptr : copy.PictureOf(parts.front());
    // Two different cases: a null pointer means that the part has no place for a picture, while an
    // empty place means that none has been set.
    if (!picture) return int16_t{kNotForThisChart};
    if (!*picture) return int16_t{kNoPicture};  // the usual one
    return call.AnswerPicture(OwnedHandle(NewHandleOf((*picture)->data(), (*picture)->size())));
  });
}

int16_t CtSetPartPicture(ChartCall& call) {
  return call.ChangeChart(2, [&](ChartRecord& chart) {
    const OwnedHandle given = call.Picture(5);
    if (!given) return int16_t{kNoPicture};
    // The length is passed explicitly because picture data can hold zero bytes, which would end a
    // plain C string. The parts share this one constant copy.
    const auto picture = std::make_shared<const std::string>(
        *given, static_cast<size_t>(GetHandleSize(given.get())));
    bool isDone = false;
    // Parts without a place for a picture are skipped. The command succeeds if at least one part
    // took it.
    for (const ChartPart part : PartsOf(call, chart))
      if (auto* place = chart.PictureOf(part)) *place = picture, isDone = true;
    return isDone ? int16_t{0} : int16_t{kNotForThisChart};
  });
}

// --- Legend ---

// By the numbers of methods. Free: at a place of its own.
constexpr struct {
  // The index is the number of the place, so 5 is {1, 3} and 8 is {2, 5}. PlaceOf searches the
  // same table backwards, which needs the pairs to be distinct.
  uint8_t across, down;
} kPlaces[] = {{0, 0}, {1, 2}, {1, 4}, {3, 2}, {3, 4}, {1, 3}, {3, 3}, {2, 1}, {2, 5}};
constexpr int32_t kFreePlace = 0;

int32_t PlaceOf(const ChartLegend& legend) {
  // Across 0 alone decides that the legend is free; `down` isn't looked at. Other pairs missing
  // from the table give kNoAnswer.
  if (legend.across == 0) return kFreePlace;
  const auto found = std::ranges::find_if(kPlaces, [&](const auto& place) {
    return place.across == legend.across && place.down == legend.down;
  });
  return found == std::end(kPlaces) ? kNoAnswer : static_cast<int32_t>(found - kPlaces);
}

int16_t CtGetLegend(ChartCall& call) {
  return call.ReadChart(2, [&](const ChartRecord& chart) {
    const ChartLegend& legend = chart.settings.legend;
    call.PutAll(3, {double(legend.shown), double(legend.isColumn), double(legend.reversed),
                    double(legend.sampleAfterText), double(PlaceOf(legend)),
                    double(legend.box.left), double(legend.box.top)});
    return int16_t{0};
  });
}

int16_t CtSetLegend(ChartCall& call) {
  constexpr ChoiceRange kPixels{-7776, 7776};
  return call.ChangeChart(2, [&](ChartRecord& chart) {
    ChartLegend& legend = chart.settings.legend;
    call.TakeFlag(3, legend.shown);
    call.TakeFlag(4, legend.isColumn);
    call.TakeFlag(5, legend.reversed);
    call.TakeFlag(6, legend.sampleAfterText);
    const int32_t place = call.Long(7);
    // A place outside the table, such as -1, still succeeds: the four flags above are already set,
    // and the position stays as it is.
    if (place < 0 || place >= std::ssize(kPlaces)) return int16_t{0};
    legend.across = kPlaces[place].across;
    legend.down = kPlaces[place].down;
    // Fixed places end here, so parameters 8 and 9 matter only for a free legend.
    if (place != kFreePlace) return int16_t{0};
    // Starting from the present corner means that a coordinate which isn't taken moves nothing.
    int16_t left = legend.box.left, top = legend.box.top;
    call.Take(8, kPixels, left);
    call.Take(9, kPixels, top);
    // Moves the box and keeps its size. With left at 10 and 25 wanted, both vertical sides shift
    // by 15.
    OffsetRect(&legend.box, left - legend.box.left, top - legend.box.top);
    // The chart reaches as far as the legend does.
    chart.source.attachment = 1;
    chart.SetFrame({});
    return int16_t{0};
  });
}

// --- Names of series ---

int16_t CtGetSeriesName(ChartCall& call) {
  return call.ReadChart(2, [&](const ChartRecord& chart) {
    const std::vector<LegendEntry>& entries = chart.settings.legend.entries;
    const int32_t series = call.Long(3);
    // Series count from 1, so series 1 is entry 0. A number outside the entries gives no answer
    // and no error.
    if (series >= 1 && series <= std::ssize(entries))
      call.AnswerText(entries[static_cast<size_t>(series - 1)].text);
    return int16_t{0};
  });
}

int16_t CtSetSeriesName(ChartCall& call) {
  return call.ChangeChart(2, [&](ChartRecord& chart) {
    std::vector<LegendEntry>& entries = chart.settings.legend.entries;
    const int32_t series = call.Long(3);
    // Names are cut to 255 bytes, so one of 300 loses its last 45. Numbers outside the entries
    // change nothing; no entry is added.
    if (series >= 1 && series <= std::ssize(entries))
      entries[static_cast<size_t>(series - 1)] = {call.Text(4).substr(0, UINT8_MAX), true};
    return int16_t{0};
  });
}

// The getters of lines, fills and texts answer from parameter 5, after chart and part; the legend
// has no part, so its answers start at 3.
constexpr ChartCommand kCommands[] = {
    {kGetChartPartLineCommand, CtGetPartPen, 5},  {kSetChartPartLineCommand, CtSetPartPen},
    {kGetChartPartFillCommand, CtGetPartFill, 5}, {kSetChartPartFillCommand, CtSetPartFill},
    {kGetChartPartTextCommand, CtGetPartText, 5}, {kSetChartPartTextCommand, CtSetPartText},
    {kChartPartPictureCommand, CtGetPartPicture}, {kSetChartPartPictureCommand, CtSetPartPicture},
    {kGetChartLegendCommand, CtGetLegend, 3},     {kSetChartLegendCommand, CtSetLegend},
    {kChartSeriesNameCommand, CtGetSeriesName},   {kSetChartSeriesNameCommand, CtSetSeriesName},
};

}  // namespace

std::span<const ChartCommand> PartCommands() { return kCommands; }

}  // namespace zv
