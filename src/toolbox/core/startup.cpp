/*
 * Runs the start functions registered with AtToolboxStart in the order of StartStep, and at the
 * end the stop functions in the reverse order. Steps must be registered before ToolboxInit, which
 * goes through the table once. The host is set before the steps run, so they can already use
 * CallHost.
 */
#include "toolbox/core/startup.h"

#include <cstdlib>

#include "platform/files/process.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/start_steps.h"
#include "toolbox/core/string_converter.h"

namespace zv {
namespace {

struct Step {
  bool (*start)() = nullptr;
  void (*stop)() = nullptr;
};
Step gSteps[kStartSteps];

bool gIsRunning = false;
ZvHostCall gHost = nullptr;
int32_t gForcedDialect = 0;

}  // namespace

void AtToolboxStart(StartStep step, bool (*start)(), void (*stop)()) {
  gSteps[step] = {start, stop};
}

void ToolboxInit(ZvHostCall host, int32_t dialect) {
  gIsRunning = true;
  gHost = host;
  gForcedDialect = dialect;
  for (const Step& step : gSteps) {
    if (!step.start || step.start()) continue;
    gDialogHost.Note("The program can't start: memory or a part of it is missing.");
    // Skips static destructors, and the stop functions of the steps already made aren't called
    // either.
    std::quick_exit(EXIT_FAILURE);
  }
}

void ToolboxShutdown() {
  if (!gIsRunning) return;
  // Cleared before the stop functions run, so that a nested call returns at once and nothing is
  // stopped twice.
  gIsRunning = false;
  for (int step = kStartSteps; step-- > 0;) {
    if (gSteps[step].stop) gSteps[step].stop();
  }
  SetDefaultConverter({});
  gHost = nullptr;
}

void QuitApplication() {
  ToolboxShutdown();
  ExitToShell();
}

void CallHost(int16_t selector, HostCallBlock& block) {
  if (gHost) {
    gHost(selector, &block);
  } else {
    block.error = -1;
  }
}

int32_t ForcedDialect() { return gForcedDialect; }

}  // namespace zv
