/*
 * Runs the project methods named in gChartMethods, telling them of a command's error or a page's
 * event. Both tellers wrap their numbers and texts as OwnedValue and hand them to Call, which
 * finds the method by name and runs it. While it runs, gIsTelling is set for the process, so
 * errors and events that the method itself causes aren't told again.
 */
#include "chart/editor/chart_methods.h"

#include <vector>

#include "chart/editor/chart_area.h"
#include "data/records/entered_record.h"
#include "lang/interp/process/method_lookup.h"
#include "lang/interp/run/method_call.h"
#include "lang/interp/run/method_runner.h"
#include "resources/charts/pages.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/processes.h"

namespace zv {
namespace {

PerProcess<bool> gIsTelling;  // what such a method does isn't told again

OwnedValue NumberValue(int32_t number) {
  OwnedValue value;
  value.type = kZvLongint;
  value.longint = number;
  return value;
}

void Call(PView name, std::vector<OwnedValue> parameters) {
  const int16_t method = name.empty() ? 0 : FindProjectMethodByName(name, MethodsFound::kAll);
  if (method == 0 || *gIsTelling) return;
  *gIsTelling = true;
  // The run gets only a view of these slots, so they have to live until it returns.
  MethodParameters slots;
  for (OwnedValue& value : parameters) slots.slots.push_back(std::move(value));
  {
    const OpenRecords open;
    RunProjectMethod(method, {.parameters = slots.slots});
  }
  *gIsTelling = false;
}

}  // namespace

PStr<255> TextOfChartError(int16_t error) {
  constexpr int16_t kLastText = 66;
  return error >= 1 && error <= kLastText ? GetIndexedString(kPageErrorTexts[error]) : PStr<255>();
}

void TellErrorMethod(int16_t error) {
  if (gChartMethods.onError.IsEmpty()) return;
  const ChartArea* area = ChartArea::GetCurrent();
  std::vector<OwnedValue> parameters(2);
  parameters[0] = NumberValue(area ? area->GetReference() : 0);
  parameters[1] = NumberValue(error);
  SetValueFromText(TextOfChartError(error).View(), parameters.emplace_back());
  Call(gChartMethods.onError, std::move(parameters));
}

bool TellEventMethod(const ChartArea& area) {
  const auto event = static_cast<int>(area.GetDocument().GetEvent());
  // Event n is bit n - 1 of the mask. With a mask of 5, event 3 gives 5 >> 2 & 1, which is 1, so
  // it is told, and the method gets 1 << 2, which is 4. Event 2 is left out.
  if (event == 0 || !(area.eventMask >> (event - 1) & 1)) return false;
  const bool isWindow = area.IsOwnWindow();
  std::vector<OwnedValue> parameters;
  for (const int32_t number : {area.GetReference(), 1 << (event - 1),
                               isWindow ? -1 : int32_t{area.GetTable()}, int32_t{area.GetField()}})
    parameters.push_back(NumberValue(number));
  Call(gChartMethods.onEvent, std::move(parameters));
  return true;
}

}  // namespace zv
