// How the main loop shares the processor between this program and others, as the database keeps it.
#pragma once

#include <cstdint>

#include "lang/interp/scheduler/scheduler.h"

namespace zv {

constexpr int16_t kOwnSchedulerPreset = 3;  // values that are none of the presets 0 to 2
SchedulerSettings SchedulerPresetTicks(int16_t preset);
// A preset as -3 to -1, or three numbers in a byte each: ticks between two looks for events, the
// longest sleep, and that while some process is busy.
SchedulerSettings DecodeSchedulerSetting(int32_t code);
int16_t MatchSchedulerPreset(const SchedulerSettings& settings);

// Of the resources 'schd'; a negative id is that of clients. Both answer 0 or an error of the
// structure's resources. Without a resource the settings are preset 1.
int16_t LoadSchedulerSetting(int16_t id, SchedulerSettings& settings);
int16_t WriteSchedulerPrefs(int16_t id, const SchedulerSettings& settings);

void InstallSchedulerParameter();

// When a database opens: stores the preset where there is none.
void UseStoredSchedulerSettings();

}  // namespace zv
