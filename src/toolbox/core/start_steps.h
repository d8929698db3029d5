// What the rooms of the toolbox make at its start.
#pragma once

namespace zv {

// Objects of the toolbox, made at start-up in this order and destroyed in the reverse one.
enum StartStep {
  kStartLanguages,
  kStartEngine,
  kStartSystem,
  kStartKeyboard,
  kStartFonts,
  kStartCursor,
  kStartTips,
  kStartClipboard,
  kStartLooks,
  kStartMenus,
  kStartTextEngines,
  kStartSteps,
};
// `start` answers false when the program can't run without what it should have made.
void AtToolboxStart(StartStep step, bool (*start)(), void (*stop)());

}  // namespace zv
