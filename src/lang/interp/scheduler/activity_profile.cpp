/*
 * Charges time to one category at a time: a switch adds what has passed since the last switch to
 * the category that ends, then starts the next. The sums grow in one set and move to another when
 * the period is over, so readers get finished figures.
 */
#include "lang/interp/scheduler/activity_profile.h"

#include "platform/base/clock.h"

namespace zv {
namespace {

constexpr uint64_t kPeriod = 3000000;  // microseconds

struct {
  bool isOn = false;
  ProfileCategory current = kProfileScheduler;
  uint64_t start = 0;  // of the current one
  uint64_t periodStart = 0;
  ProfileCounts counts, last;
} gProfile;

uint64_t Now() {
  uint64_t now;
  Microseconds(&now);
  return now;
}

void ChangeTo(ProfileCategory category) {
  if (!gProfile.isOn) return;
  const uint64_t now = Now();
  gProfile.counts.microseconds[gProfile.current] += now - gProfile.start;
  ++gProfile.counts.calls[gProfile.current];
  gProfile.current = category;
  gProfile.start = now;
  // Looked at only on a switch, so a period may run longer: with switches at 2.9 and 3.4 seconds,
  // it ends at 3.4.
  if (now - gProfile.periodStart <= kPeriod) return;
  gProfile.last = gProfile.counts;
  gProfile.counts = {};
  gProfile.periodStart = now;
}

}  // namespace

const char* ProfileCategoryName(ProfileCategory category) {
  constexpr const char* kNames[] = {"sch_Sheduler", "sch_Process",      "sch_System",
                                    "sch_Network",  "sch_DirectUpdate", "sch_ToolBar"};
  return kNames[category];
}

void ProfileLeave(ProfileCategory category) { ChangeTo(category); }
// Goes back to the scheduler, whichever category was current before.
void ProfileEnter() { ChangeTo(kProfileScheduler); }

void SetProfiling(bool on) {
  if (on == gProfile.isOn) return;
  gProfile = {.isOn = on, .start = Now(), .periodStart = Now()};
}

const ProfileCounts& LastProfile() { return gProfile.last; }

}  // namespace zv
