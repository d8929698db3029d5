/*
 * Frees memory when an allocation can't be met. GrowZone is what the platform calls: it lets
 * ReleaseCaches ask the registered release functions one by one, and gives up the emergency
 * reserve only when they freed less than was needed. RestoreEmergencyReserve makes the reserve
 * again once calls have stopped for a while. They share the reserve handle, the busy flag and the
 * time of the last call.
 */
#include "toolbox/core/grow_zone.h"

#include <algorithm>
#include <utility>

#include "platform/base/clock.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/memory_pressure.h"

namespace zv {
namespace {

constexpr Size kReserveSize = 64000;
constexpr Size kTrialSize = 128000;  // can be had: memory is no longer short
constexpr uint32_t kQuietTicks = 600;
constexpr int32_t kLeastToFree = 65536;
constexpr int32_t kResourceExtra = 2500;
constexpr int16_t kReserveUsedDialog = 900;
constexpr int16_t kMemoryLowDialog = 999;

int32_t (*gReleases[kPressureSteps])(int32_t wanted);

Handle gReserve = nullptr;
bool gReserveReleased = false;
bool gIsBusy = false;
uint32_t gLastCall = 0;

// Asks one cache after the other until enough is free.
class Release {
 public:
  explicit Release(int32_t target) : fTarget(target) {}

  bool IsEnough() const { return fFreed >= fTarget; }
  int64_t Freed() const { return fFreed; }

  void Ask(PressureStep step, int32_t extra = 0) {
    if (!IsEnough()) AskAlways(step, extra);
  }
  void AskAlways(PressureStep step, int32_t extra = 0) {
    // A step asked through AskAlways still runs when the target is met; max keeps a surplus from
    // turning into a negative request.
    const int64_t wanted = std::max(int64_t{0}, fTarget - fFreed) + extra;
    if (gReleases[step]) fFreed += gReleases[step](static_cast<int32_t>(std::min(wanted, kMost)));
  }

 private:
  static constexpr int64_t kMost = INT32_MAX;
  int64_t fTarget, fFreed = 0;
};

int64_t ReleaseCaches(int32_t target) {
  Release release(target);
  release.Ask(kFreePictures);
  release.Ask(kFreeIcons);
  release.Ask(kFreeStructureResources, kResourceExtra);
  if (release.IsEnough()) return release.Freed();
  release.Ask(kFreeCompiledCode);
  release.Ask(kFreeStructureResources);  // code that was given up no longer holds them
  release.AskAlways(kFreeWebPages);
  release.Ask(kFreePlugins);
  release.Ask(kFreeRecordBlocks);
  release.Ask(kFreeOffscreen);
  release.AskAlways(kNoteInDebugger);
  return release.Freed();
}

int32_t GrowZone(Size needed) {
  // Noted before the early return, so that a refused call also puts off making the reserve again.
  gLastCall = TickCount();
  if (gIsBusy || needed <= 0) return 0;
  const bool mayReleaseReserve = gMayReleaseReserve && !gReserveIsHeld;
  gIsBusy = true;
  // A request for 100 bytes still asks the caches for 65536.
  int64_t freed = ReleaseCaches(std::max(needed, kLeastToFree));
  if (mayReleaseReserve && freed < needed && gReserve) {
    freed += kReserveSize;
    DisposeEmergencyReserve();
    gReserveReleased = true;
    // gIsBusy is still set, so an allocation that fails while the dialog shows gets 0 instead of
    // entering the caches again.
    gDialogHost.MemoryIsLow(kReserveUsedDialog);
  }
  gIsBusy = false;
  return static_cast<int32_t>(std::min<int64_t>(freed, INT32_MAX));
}

}  // namespace

void AtMemoryPressure(PressureStep step, int32_t (*release)(int32_t wanted)) {
  gReleases[step] = release;
}

void InstallGrowZone() {
  if (!gReserve) gReserve = NewHandle(kReserveSize);
  SetGrowZone(GrowZone);
}

void RestoreEmergencyReserve() {
  // The unsigned difference stays right when the tick count wraps round.
  if (gReserve || TickCount() - gLastCall < kQuietTicks) return;
  // The trial handle is a temporary, freed at the end of this condition, before the smaller
  // reserve is made.
  if (!NewHandleKeepReserve(kTrialSize)) return;
  gReserve = NewHandleKeepReserve(kReserveSize).release();
  gReserveReleased = !gReserve;
}

void DisposeEmergencyReserve() {
  if (gReserve) DisposeHandle(std::exchange(gReserve, nullptr));
}

bool ReserveReleased() { return gReserveReleased; }

void MemoryLowAlert() {
  gDialogHost.MemoryIsLow(kMemoryLowDialog);
  LastError = kMemoryLowError;
}

}  // namespace zv
