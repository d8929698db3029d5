/*
 * Looks up the project method named for a chart's tips and runs it with four long integers. Both
 * the command enabler and the language host have to agree before it runs.
 */
#include "chart/drawing/data/tip_method.h"

#include "data/records/lists_behind.h"
#include "lang/interp/process/method_lookup.h"
#include "lang/interp/run/method_call.h"
#include "lang/interp/run/method_runner.h"
#include "lang/tokens/command_enabler.h"
#include "net/link/language_host.h"
#include "shell/base/debug_log.h"

namespace zv {

void CallTipMethod(const DataTips& tips, int32_t area, int32_t chart, const ChartPoint& point) {
  const PView name(tips.method);
  // An empty name and an unknown one both give 0 and end silently; only a refusal is logged.
  const int16_t method = name.empty() ? 0 : FindProjectMethodByName(name, MethodsFound::kAll);
  if (method == 0) return;
  if (!GetFormulaCommandEnabler().IsRoutineListed(name) || !gLanguageHost.MayRunMethod(method)) {
    if (gDebugLogIsOn) WriteDebugLogLine("refused tip method " + tips.method);
    return;
  }
  MethodParameters parameters;
  // The order here is the order of the method's parameters.
  for (const int32_t number : {area, chart, point.category, point.series}) {
    OwnedValue& value = parameters.slots.emplace_back();
    value.type = kZvLongint;
    value.longint = number;
  }
  // Stays alive until the method has returned.
  const RecordsInHand inHand;
  RunProjectMethod(method, {.parameters = parameters.slots});
}

}  // namespace zv
