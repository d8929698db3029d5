/*
 * Keeps a list of values in one of three vectors, of reals, texts or dates, chosen once from the
 * type number. Readers and setters ask the variant which vector it holds and check the position,
 * so a wrong type or place reads as an empty value and writes nothing. The sample data at the end
 * are built from the same lists.
 */
#include "chart/drawing/chart_data.h"

#include <cmath>

#include "chart/drawing/plot/chart_calendar.h"

namespace zv {

// Types other than text and dates land in the vector of reals, unknown numbers included, while
// fType keeps the number as given.
ChartValueList::ChartValueList(int16_t type, size_t count) : fType(type) {
  if (type == kAlphaValues || type == kTextValues) {
    fValues = std::vector<std::string>(count);
  } else if (type == kDateValues) {
    fValues = std::vector<DateRecord>(count);
  } else {
    fValues = std::vector<double>(count);
  }
}

ChartValueList ChartValueList::Of(std::vector<double> numbers, int16_t type) {
  ChartValueList list(type);
  // For a text or date type the numbers are dropped and the list stays empty, so that type and
  // vector agree.
  if (std::holds_alternative<std::vector<double>>(list.fValues)) list.fValues = std::move(numbers);
  return list;
}

ChartValueList ChartValueList::Of(std::vector<std::string> texts) {
  ChartValueList list(kTextValues);
  list.fValues = std::move(texts);
  return list;
}

size_t ChartValueList::Count() const {
  return std::visit([](const auto& values) { return values.size(); }, fValues);
}

void ChartValueList::Resize(size_t count) {
  // Added places hold 0, empty text or the empty date.
  std::visit([count](auto& values) { values.resize(count); }, fValues);
}

double ChartValueList::Number(size_t index) const {
  if (const auto* numbers = std::get_if<std::vector<double>>(&fValues)) {
    const double number = index < numbers->size() ? (*numbers)[index] : 0;
    // Infinity and NaN become 0 here, on reading; the list itself still holds them.
    return std::isfinite(number) ? number : 0;
  }
  return HasDates() && index < Count() ? ChartDayOf(Date(index)) : 0;
}

// The view points into the list: changing that text or resizing the list can leave it dangling.
std::string_view ChartValueList::Text(size_t index) const {
  const auto* texts = std::get_if<std::vector<std::string>>(&fValues);
  return texts && index < texts->size() ? std::string_view((*texts)[index]) : std::string_view();
}

DateRecord ChartValueList::Date(size_t index) const {
  const auto* dates = std::get_if<std::vector<DateRecord>>(&fValues);
  return dates && index < dates->size() ? (*dates)[index] : DateRecord{};
}

void ChartValueList::Set(size_t index, double number) {
  auto* numbers = std::get_if<std::vector<double>>(&fValues);
  if (numbers && index < numbers->size()) (*numbers)[index] = number;
}

void ChartValueList::Set(size_t index, std::string text) {
  auto* texts = std::get_if<std::vector<std::string>>(&fValues);
  if (texts && index < texts->size()) (*texts)[index] = std::move(text);
}

void ChartValueList::Set(size_t index, const DateRecord& date) {
  auto* dates = std::get_if<std::vector<DateRecord>>(&fValues);
  if (dates && index < dates->size()) (*dates)[index] = date;
}

ChartData SampleChartData() {
  const std::vector<double> numbers = {1, 2, 3};
  const std::vector<double> series[] = {{50, 15, 10}, {60, 25, 20}, {70, 35, 30}};
  ChartData data{.categories = ChartValueList::Of(numbers, kIntegerValues),
                 .series = {},
                 .names = ChartValueList::Of(numbers, kIntegerValues)};
  // Each inner list is one series, so the first category shows 50, 60 and 70.
  for (const auto& values : series)
    data.series.push_back({.values = ChartValueList::Of(values, kIntegerValues)});
  return data;
}

}  // namespace zv
