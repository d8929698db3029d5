/*
 * Puts calls to the operating system behind plain functions: version, clock, random numbers, kinds
 * of characters, alerts, dialogs for files and colours, and inline input. InstallSystemServices
 * only registers two start steps. When the toolbox starts, StartSystem loads the file types and
 * international settings and makes the inline input document, which StopSystem destroys. Before
 * and after that span the functions for inline input do nothing. The file dialogs by name look up
 * a resource ID and pass it to those by ID, which share RunStoredDialog.
 */
#include "toolbox/system/host/system_services.h"

#include <cstdlib>
#include <optional>

#include "platform/base/machine.h"
#include "platform/base/numbers.h"
#include "platform/draw/draw_screen.h"
#include "platform/files/date_time.h"
#include "platform/files/process.h"
#include "platform/files/resources.h"
#include "platform/ui/sound.h"
#include "resources/toolbox/system.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/start_steps.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/screen/colours.h"
#include "toolbox/system/files/file_types.h"
#include "toolbox/system/files/mac_resource_file.h"
#include "toolbox/system/files/system_dialog.h"
#include "toolbox/system/host/fonts.h"
#include "toolbox/system/host/input_document.h"
#include "toolbox/system/host/regional_settings.h"
#include "toolbox/system/intl/intl_manager.h"

namespace zv {
namespace {

std::optional<VTSMTEDoc> gInlineInput;

bool StartSystem() {
  // The file types are read from whichever resource file is current at this moment, so the one
  // that holds them must be current when the toolbox starts.
  VMacResFile program(CurResFile());
  gFileTypes.Load(program);
  VSystem::LoadIntlSettings();
  gInlineInput.emplace(false);
  return true;
}

void StopSystem() { gInlineInput.reset(); }

bool IsBetween(uint8_t character, uint8_t first, uint8_t last) {
  return character >= first && character <= last;
}

bool IsPlainNameStart(uint8_t character) {
  return IsBetween(character, 'a', 'z') || IsBetween(character, 'A', 'Z') || character == '_';
}

// The numbers are codes of the Mac Roman set: 128 to 159 run from Ä to ü, 174 and 190 are Æ and æ,
// and 203 to 207 are À, Ã, Õ, Œ and œ.
bool IsAccentedLetter(uint8_t character) {
  return IsBetween(character, 128, 159) || character == 174 || character == 190 ||
         IsBetween(character, 203, 207);
}

// Shows a dialog for which `filter` was made.
template <class Filter, class Run>
std::unique_ptr<VFile> RunStoredDialog(Filter&& filter, int16_t id, OSType* chosenType,
                                       const VFolder* defaultFolder, Run run) {
  // The resource ID doubles as the key for the dialog's preferences. Key and folder must both be
  // set before `run` shows the dialog.
  filter.SetPreferenceKey(id);
  if (defaultFolder && defaultFolder->Exists()) filter.SetDefaultFolder(defaultFolder);
  std::unique_ptr<VFile> file = run(filter);
  // Read after the dialog has run, and also when `file` is null, so callers should look at the
  // file before they use the type.
  if (chosenType) *chosenType = filter.GetChosenDefaultType();
  return file;
}

}  // namespace

void InstallSystemServices() {
  AtToolboxStart(kStartSystem, StartSystem, StopSystem);
  AtToolboxStart(
      kStartFonts,
      [] {
        VSystem::LoadFonts();
        return true;
      },
      nullptr);
}

namespace VSystem {

// Where the system doesn't know "sys2", the packed number of "sysv" is returned as it is, or 0 if
// that is unknown too. Otherwise the parts are put together: 10.5.8 gives 0x1000 + 16 * 5 + 8 =
// 0x1058. Each part has four bits, so versions compare correctly as numbers while both parts are
// below 16.
int32_t GetOSVersion() {
  int32_t minor = 0, patch = 0, version = 0;
  if (Gestalt("sys2"_4, &minor) != 0) {
    Gestalt("sysv"_4, &version);
    return version;
  }
  if (Gestalt("sys3"_4, &patch) != 0) patch = 0;
  return 0x1000 + 16 * minor + patch;
}

bool HasQuickTime() {
  int32_t version = 0;
  return Gestalt("qtim"_4, &version) == 0 && version > 0;
}

std::unique_ptr<VFile> GetApplicationFile() {
  ProcessSerialNumber program;
  ProcessInfo info;
  // The second call needs the process number that the first one fills in, so it is skipped when
  // the first fails.
  if (GetCurrentProcess(&program) != 0 || GetProcessInformation(program, &info) != 0) return {};
  return std::make_unique<VFile>(info.file);
}

LocalDateTime GetLocalDateTime() {
  DateTimeRec now;
  GetTime(&now);
  // The system counts weekdays from 1 for Sunday, so Saturday, 7, becomes 6.
  return {now.year, now.month,  now.day,   static_cast<int16_t>(now.dayOfWeek - 1),
          now.hour, now.minute, now.second};
}

// Random gives a signed 16-bit number, which is moved up to the range 0 to 65535 and scaled. From
// 10 to 20, a Random of 0 gives 10 + 32768 * 10 / 65536 = 15, and the highest, 32767, gives 19.
// From 20 to 10 the distance is 10 as well, so results lie between 20 and 29. The product needs 64
// bits, as the distance alone can exceed 32.
int32_t RandomInRange(int32_t first, int32_t second) {
  const int64_t distance = std::abs(int64_t{second} - first);
  return static_cast<int32_t>(first + (Random() + 32768) * distance / 65536);
}

bool IsCharOfClass(uint8_t character, uint8_t charClass) {
  const bool isDigit = IsBetween(character, '0', '9');
  switch (charClass) {
    case kTypeableChar:
      // The byte is unsigned, so codes from 128 up count as typeable. 127 is the delete character.
      return character == '\t' || character == '\r' || (character >= 32 && character != 127);
    case kNameChar: return isDigit || IsPlainNameStart(character) || IsAccentedLetter(character);
    case kNameStart: return IsPlainNameStart(character) || IsAccentedLetter(character);
    case kPlainNameChar: return isDigit || IsPlainNameStart(character);
    case kPlainNameStart: return IsPlainNameStart(character);
    case kDigitChar: return isDigit;
    default: return false;
  }
}

void Beep() { SysBeep(0); }

void Alert(const VString& text) {
  PStr<255> message;
  text.ToPString(message);
  StandardAlertMessage(message);
}

void SetCurrentScript(int32_t dialect) {
  if (VIntlManagerRoot* languages = VIntlManagerRoot::Get()) languages->SetCurrentScript(dialect);
}

std::unique_ptr<VFile> GetFileDialog(VResourceFile& file, int16_t id, OSType* chosenType,
                                     const VFolder* defaultFolder) {
  return RunStoredDialog(VGetFileDialogFilter(file, id), id, chosenType, defaultFolder,
                         [](VGetFileDialogFilter& filter) { return NavGetFile(filter); });
}

std::unique_ptr<VFile> GetFileDialogByName(VResourceFile& file, const VString& name,
                                           OSType* chosenType, const VFolder* defaultFolder) {
  return GetFileDialog(file, file.GetIDByName("FGET"_4, name), chosenType, defaultFolder);
}

std::unique_ptr<VFile> PutFileDialog(const VString& defaultName, VResourceFile& file, int16_t id,
                                     OSType* chosenType, const VFolder* defaultFolder) {
  return RunStoredDialog(
      VPutFileDialogFilter(file, id), id, chosenType, defaultFolder,
      [&](VPutFileDialogFilter& filter) { return NavPutFile(defaultName, filter); });
}

std::unique_ptr<VFile> PutFileDialogByName(const VString& defaultName, VResourceFile& file,
                                           const VString& name, OSType* chosenType,
                                           const VFolder* defaultFolder) {
  return PutFileDialog(defaultName, file, file.GetIDByName("FPUT"_4, name), chosenType,
                       defaultFolder);
}

bool PickColor(uint32_t& color) {
  constexpr Point kCentered{-1, -1};
  const SystemDialogScope scope;
  const RGBColor before = RGBFromLong(static_cast<int32_t>(color));
  RGBColor after;
  // The order matters: no dialog opens without room for it, and `after` is compared only once
  // GetColor has succeeded. In each case that returns false `color` keeps its value.
  if (!scope.HasRoom() ||
      !GetColor(kCentered, GetIndexedString(kChooseColourText), &before, &after) || after == before)
    return false;
  color = static_cast<uint32_t>(LongFromRGB(after));
  return true;
}

void ActivateInlineInput(bool force) {
  if (gInlineInput && (force || !VTSMTEDoc::AnyDocumentActive())) gInlineInput->Activate();
}

void DeactivateInlineInput(bool force) {
  if (gInlineInput && (force || !gInlineInput->IsActive())) gInlineInput->Deactivate();
}

}  // namespace VSystem
}  // namespace zv
