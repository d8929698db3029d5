/*
 * Fills gSettings from constants, resources and the system, and opens the resource files that are
 * to stay open. Resources of the business kits must be in place before the settings are read,
 * because a search for a resource goes through the open files and takes the first match. A
 * resource that is missing or too short leaves a usual or earlier value, so starting up doesn't
 * fail for it.
 */
#include "app/application_init.h"

#include <algorithm>
#include <vector>

#include "forms/look/look_manager.h"
#include "lang/tokens/vocabulary.h"
#include "platform/base/bytes.h"
#include "platform/draw/fonts.h"
#include "platform/draw/quickdraw_text.h"
#include "platform/files/process.h"
#include "platform/files/resources.h"
#include "platform/files/script_manager.h"
#include "resources/app/startup.h"
#include "resources/lang/vocabulary.h"
#include "shell/application_menus.h"
#include "shell/base/locations.h"
#include "toolbox/core/display_settings.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/preferences.h"
#include "toolbox/core/scopes.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/graphics/quickdraw/offscreen.h"
#include "toolbox/screen/window_help.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/folder_iterator.h"
#include "toolbox/system/files/spec_files.h"
#include "toolbox/views/lists/list_services.h"

namespace zv {
namespace {

constexpr OSType kCreator = "Zv+6"_4;
constexpr int16_t kUsualFont = 1, kUsualFontSize = 12;

// Glyphs are smoothed, and as wide as they are drawn.
void SetTextAntialiasing() {
  constexpr uint32_t kSmoothWithItsOwnWidths = 7;
  SwapQDTextFlags(kSmoothWithItsOwnWidths);
}

// If the program can't find its own file, it goes on without these fonts.
void ActivateOwnFonts() {
  ProcessSerialNumber self;
  ProcessInfo program;
  if (GetCurrentProcess(&self) == 0 && GetProcessInformation(self, &program) == 0)
    FMActivateFonts(program.file, 0);
}

// A missing folder or file gives -1, so that the caller can try the next place.
int16_t OpenResourcesIn(SpecialLocation place, const VString& name) {
  const std::unique_ptr<VFolder> folder = GetSpecialLocation(place, false);
  FSSpec file;
  if (!folder || VFile(*folder, name).GetFSSpec(file) != 0) return -1;
  return OpenResourceForkOfFile(file, kPermRead);
}

// Either the file type or the extension is enough, and the extension counts in capitals too.
bool IsBusinessKit(VFile& file) {
  VStr<255> extension;
  file.GetExtension(extension);
  extension.ToLower();
  return file.GetType() == "ZvRS"_4 || extension.EqualsCString(".zxr");
}

// More than one script is enabled, and the system's own has characters of two bytes.
bool DetectTwoByteScript() {
  enum : int16_t { kEnabledScripts = 4, kTwoByteForm = 14, kSystemScript = 18 };
  const Handle forced = GetResource("Scrp"_4, 128);
  // A resource of exactly one byte decides the matter and the system isn't asked; one of any other
  // size is ignored.
  if (forced && GetHandleSize(forced) == 1) return **forced != 0;
  return GetScriptManagerVariable(kEnabledScripts) > 1 &&
         GetScriptManagerVariable(kTwoByteForm) == 0 &&
         GetScriptManagerVariable(kSystemScript) != 0;
}

void ReadPatternCharacters() {
  const Handle stored = GetResource("COM#"_4, 8);
  // Taken from the field itself, so the two can't differ in length. A shorter resource is not
  // copied in part.
  constexpr size_t kCount = std::size(decltype(gSettings.patternCharacters){});
  if (!stored || GetHandleSize(stored) < Size{kCount}) return;
  std::copy_n(*stored, kCount, gSettings.patternCharacters);
}

void ReadWildcard() {
  const PStr<255> stored = GetIndexedString(kWildcardText);
  // Only the first character counts; an empty text leaves the wildcard as it was.
  if (!stored.IsEmpty()) gSettings.wildcard = stored.View()[0];
}

// Of what the program itself writes: a missing or odd value is the usual one.
void ReadStandardFont() {
  // Static because the functions given to gListServices capture nothing and read it long after
  // this one has returned.
  static int16_t size;
  const Handle stored = GetResource("INTZ"_4, 0);
  ByteReader words(stored ? *stored : nullptr,
                   stored ? static_cast<size_t>(GetHandleSize(stored)) : 0);
  // Font 0 is accepted, so Ok must tell whether a number was there at all. Font and size fall back
  // separately: a stored 3 and 0 give font 3 in size 12.
  const int16_t font = words.S16();
  gSettings.applicationFont = words.Ok() && font >= 0 ? font : kUsualFont;
  size = words.S16();
  if (size <= 0) size = kUsualFontSize;
  gListServices.Font = [] { return gSettings.applicationFont; };
  gListServices.FontSize = [] { return size; };
}

}  // namespace

void InitStartupDefaults() {
  gSettings.applicationCreator = kCreator;
  gSettings.century = 0;  // until a method chooses one, see FirstYearOfTwoDigits
  gSettings.defaultWindow = GetMainScreenBounds();
}

int16_t OpenApplicationResourceFile() {
  OpenPreferencesFile();
  VText name(GetIndexedString(kHelpFileText));
  name.AppendCString(".rsr");
  // Opening a resource file makes it the current one. This brings back the one from before on
  // either way out.
  const StResFile current(CurResFile());
  // The first place that has the file wins, and the others aren't looked at.
  for (const SpecialLocation place : {kExtensionsFolder, kPreferencesFolder, kExecutableFolder}) {
    if (const int16_t file = OpenResourcesIn(place, name); file != -1) return file;
  }
  return -1;
}

void InitApplication() {
  ActivateOwnFonts();
  SetTextAntialiasing();
  // Before anything below reads a resource, so that a kit can replace what the program brings
  // along.
  if (const auto extensions = GetSpecialLocation(kExtensionsFolder, false))
    ScanBusinessKitFiles(*extensions);
  gSettings.twoByteScript = DetectTwoByteScript();
  ReadStandardFont();
  ReadPatternCharacters();
  ReadWildcard();
  InitDisplaySettings();
  CreateLookManager();
  BuildApplicationMenus();
  BuildCommandLists();
  UpdateSortOrder(false);
  SetOffscreenMode(kOffscreenOff);
}

void ScanBusinessKitFiles(const VFolder& extensions) {
  // Gathered first, as the order of opening matters and the folder gives the files in an order of
  // its own.
  std::vector<FSSpec> kits;
  VFileIterator files(extensions, kWalkFiles);
  for (auto file = files.First(); file; file = files.Next()) {
    FSSpec spec;
    if (IsBusinessKit(static_cast<VFile&>(*file)) && file->GetFSSpec(spec) == 0)
      kits.push_back(spec);
  }
  // Backwards by name, without regard to case and accents, because the file opened last is
  // searched first: A, B and C are opened as C, B, A, and a search begins in A.
  std::ranges::sort(kits, std::greater(), [](const FSSpec& kit) {
    return UpperCaseStripDiacriticsHandle(PView(kit.name));
  });
  // A kit that can't be opened is passed over, and the rest still count.
  for (const FSSpec& kit : kits) OpenResourceForkOfFile(kit, kPermCurrent);
}

}  // namespace zv
