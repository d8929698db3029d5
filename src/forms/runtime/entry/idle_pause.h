// For loops of events that show no form, as EntryIdle::SleepTicks.
#pragma once

#include <cstdint>

namespace zv {

constexpr int32_t kPauseWhileMoving = 5;  // ticks; areas of plug-ins and moving pictures

int32_t SleepTicksWithoutForm();

}  // namespace zv
