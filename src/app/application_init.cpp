#include "app/application_init.h"

#include <algorithm>
#include <vector>

#include "forms/look/look_manager.h"
#include "lang/tokens/vocabulary.h"
#include "platform/bytes.h"
#include "platform/fonts.h"
#include "platform/machine.h"
#include "platform/process.h"
#include "platform/quickdraw_text.h"
#include "platform/resources.h"
#include "platform/script_manager.h"
#include "shell/application_menus.h"
#include "shell/base/locations.h"
#include "toolbox/core/display_settings.h"
#include "toolbox/core/hooks.h"
#include "toolbox/core/preferences.h"
#include "toolbox/core/window_help.h"
#include "toolbox/graphics/quickdraw/offscreen.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/folder_iterator.h"

namespace zv {
namespace {

constexpr OSType kCreator = "Zv+6"_4;

void ActivateOwnFonts() {
  ProcessSerialNumber self;
  ProcessInfo program;
  if (GetCurrentProcess(&self) == 0 && GetProcessInformation(self, &program) == 0)
    FMActivateFonts(program.file, 0);
  constexpr uint32_t kSmoothWithItsOwnWidths = 7;
  SwapQDTextFlags(kSmoothWithItsOwnWidths);
}

// Files in the extensions folder whose resources go before the program's. The first by name is the
// first to be searched, so it opens last.
void ScanBusinessKitFiles() {
  constexpr OSType kKitType = "ZvRS"_4;
  const std::unique_ptr<VFolder> folder = GetSpecialLocation(kExtensionsFolder, false);
  if (!folder) return;
  std::vector<FSSpec> kits;
  VFileIterator files(*folder, kWalkFiles);
  for (auto file = files.First(); file; file = files.Next()) {
    VStr<255> extension;
    file->GetExtension(extension);
    extension.ToLower();
    FSSpec spec;
    const bool isKit =
        static_cast<VFile&>(*file).GetType() == kKitType || extension.EqualsCString(".zxr");
    if (isKit && file->GetFSSpec(spec) == 0) kits.push_back(spec);
  }
  for (const FSSpec& kit : std::vector(kits.rbegin(), kits.rend())) FSpOpenResFile(kit, 0);
}

// More than one script is enabled, and the system's own has characters of two bytes.
bool DetectTwoByteScript() {
  enum : int16_t { kEnabledScripts = 4, kTwoByteForm = 14, kSystemScript = 18 };
  const Handle forced = GetResource("Scrp"_4, 128);
  if (forced && GetHandleSize(forced) == 1) return **forced != 0;
  return GetScriptManagerVariable(kEnabledScripts) > 1 &&
         GetScriptManagerVariable(kTwoByteForm) == 0 &&
         GetScriptManagerVariable(kSystemScript) != 0;
}

void ReadPatternCharacters() {
  const Handle stored = GetResource("COM#"_4, 8);
  constexpr size_t kCount = std::size(decltype(gSettings.patternCharacters){});
  if (!stored || GetHandleSize(stored) < Size{kCount}) return;
  std::copy_n(*stored, kCount, gSettings.patternCharacters);
}

// Of what the program itself writes: a missing or odd value is the usual one.
void ReadStandardFonts() {
  enum { kFont, kLargeSize, kSmallSize, kWords };
  int16_t words[kWords] = {1, 12, 9};
  if (const Handle stored = GetResource("INTZ"_4, 0)) {
    ByteReader reader(*stored, static_cast<size_t>(GetHandleSize(stored)));
    for (int i = 0; i < kWords; ++i) {
      const int16_t word = reader.S16();
      const bool isUsable = i == kFont ? word >= 0 : word > 0;
      if (reader.Ok() && isUsable) words[i] = word;
    }
  }
  gSettings.applicationFont = words[kFont];
}

}  // namespace

void InitApplication() {
  gSettings.applicationCreator = kCreator;
  gSettings.defaultWindow = GetMainScreenBounds();
  ActivateOwnFonts();
  ScanBusinessKitFiles();
  gSettings.twoByteScript = DetectTwoByteScript();
  ReadStandardFonts();
  ReadPatternCharacters();
  InitDisplaySettings();
  CreateLookManager();
  BuildApplicationMenus();
  BuildCommandLists();
  UpdateSortOrder(false);
  SetOffscreenMode(kOffscreenOff);
}

int32_t ComputeDataCacheSize() {
  constexpr OSType kMemory = "mem!"_4;
  enum : int16_t {
    kMaximum = -2,
    kMinimum = -3,
    kReserve = -5,
    kPercentage = -6,
    kFixedSize = -7,
    kAdapts = -8,
  };
  constexpr int32_t kMB = 1 << 20;
  if (ReadPrefLong(kMemory, kAdapts, 1) == 0) return ReadPrefLong(kMemory, kFixedSize, 16 * kMB);
  return ClampCacheSize(
      {.maximum = ReadPrefLong(kMemory, kMaximum, 100 * kMB),
       .minimum = ReadPrefLong(kMemory, kMinimum, 16 * kMB),
       .reserve = ReadPrefLong(kMemory, kReserve, 128 * kMB),
       .percentage = static_cast<int16_t>(ReadPrefLong(kMemory, kPercentage, 50))},
      HostPhysicalMemory());
}

int32_t ClampCacheSize(const CacheLimits& limits, int32_t physicalMemory) {
  if (limits.maximum <= limits.minimum) return limits.minimum;
  const int64_t size = limits.reserve < physicalMemory
                           ? int64_t{limits.percentage} * ((physicalMemory - limits.reserve) / 100)
                           : limits.minimum;
  return static_cast<int32_t>(std::clamp<int64_t>(size, limits.minimum, limits.maximum));
}

}  // namespace zv
