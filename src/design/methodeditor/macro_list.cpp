/*
 * Keeps the list of macros that all callers share and reads it again when the files have changed.
 * Macros() loads it at the first call; ReloadMacrosIfChanged compares the dates of the files with
 * those noted at the last load. Load replaces the list as a whole and fills the menu from it, so
 * indexes and references into the old one are void afterwards.
 */
#include "design/methodeditor/macro_list.h"

#include <algorithm>
#include <iterator>
#include <memory>
#include <optional>

#include "design/common/design_commands.h"
#include "design/methodeditor/method_files.h"
#include "platform/files/resources.h"
#include "resources/design/method_editor.h"
#include "shell/application_menus.h"
#include "shell/base/locations.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/folder_iterator.h"

namespace zv {
namespace {

// What it was made of tells whether the files are still the same.
struct {
  // Apart from the list, because a list without macros may be loaded as well.
  bool isLoaded = false;
  std::vector<int64_t> dates;
  ME_MacroArray macros;
} gMacros;

using Files = std::vector<std::unique_ptr<VFile>>;

// The main one first, then those of the folder in the order of their names.
Files MacroFiles() {
  Files files;
  const std::unique_ptr<VFolder> folder = GetSpecialLocation(kPreferencesFolder, true);
  if (!folder) return files;
  // It is added whether it exists or not, so in a list that isn't empty the first file is the one
  // that WriteExamples may create.
  files.push_back(std::make_unique<VFile>(*folder, VText(GetIndexedString(kMacroFileText)),
                                          "TEXT"_4, "ttxt"_4));
  const VFolder others(*folder, VText("Macros"));
  if (!others.Exists()) return files;
  VFileIterator walk(others, kWalkFiles | kWalkResolveAliases);
  for (std::unique_ptr<VPath> path = walk.First(); path; path = walk.Next())
    if (auto* file = dynamic_cast<VFile*>(path.get())) {
      // `path` and `file` are the same object. Its owner changes here; a path that is no file
      // stays with `path` and is deleted there.
      std::ignore = path.release();
      files.emplace_back(file);
    }
  return files;
}

std::vector<int64_t> DatesOf(const Files& files) {
  std::vector<int64_t> dates;
  for (const auto& file : files) dates.push_back(file->GetModificationDate(nullptr, nullptr));
  return dates;
}

// With line feeds, as people's editors have them.
void WriteExamples(VFile& file) {
  constexpr int16_t kExamples = 1000;
  const Handle text = GetResource("TEXT"_4, kExamples);
  // A file that is there already is left alone, whatever it holds.
  if (!text || file.Exists()) return;
  std::string lines(*text, static_cast<size_t>(GetHandleSize(text)));
  std::ranges::replace(lines, '\r', '\n');
  if (file.Create() != 0) return;
  std::ignore = file.PutData(lines.data(), static_cast<int32_t>(lines.size()));
  std::ignore = file.Close();
}

// Nothing: it can't be read as a whole.
std::string ReadText(VFile& file) {
  constexpr int16_t kToRead = 1;
  constexpr int64_t kMost = 4 << 20;
  const int64_t size = file.GetSize();
  if (size <= 0 || size > kMost || file.Open(kToRead) != 0) return {};
  std::string bytes(static_cast<size_t>(size), '\0');
  auto count = static_cast<int32_t>(size);
  // `count` goes in as the size that is wanted, and a different one coming back means that a part
  // is missing.
  const bool isWhole = file.GetData(bytes.data(), count) == 0 && count == size;
  std::ignore = file.Close();
  return isWhole ? TextOfMethodFile(bytes) : std::string();
}

void Load(Files files) {
  // Comes before the dates are taken. The other way round, the new file would look like a change
  // at the next check.
  if (!files.empty()) WriteExamples(*files[0]);
  gMacros = {.isLoaded = true, .dates = DatesOf(files)};
  for (const auto& file : files)
    std::ranges::move(ReadMacros(ReadText(*file)), std::back_inserter(gMacros.macros));
  if (const MenuRef menu = GetApplicationMenu(MenuOfCommand(kFirstMacroCommand)))
    FillMacroMenu(menu);
}

}  // namespace

const ME_MacroArray& Macros() {
  if (!gMacros.isLoaded) Load(MacroFiles());
  return gMacros.macros;
}

bool ReloadMacrosIfChanged() {
  // The dates are compared in order and number, so a file that is added or removed counts as a
  // change, too.
  Files files = MacroFiles();
  if (gMacros.isLoaded && gMacros.dates == DatesOf(files)) return false;
  Load(std::move(files));
  return true;
}

void FillMacroMenu(MenuRef menu) {
  while (CountMenuItems(menu) > 0) DeleteMenuItem(menu, 1);
  for (const ME_Macro& macro : gMacros.macros)
    if (macro.isInMenus) AppendMenuItemText(menu, PStr<255>(macro.name));
}

// Counts down on macros that are in menus. If the second of three isn't, item 2 passes over it and
// gives index 2.
int32_t MacroOfMenuItem(int16_t item) {
  for (int32_t i = 0; i < std::ssize(Macros()); ++i)
    if (Macros()[static_cast<size_t>(i)].isInMenus && --item == 0) return i;
  return -1;
}

}  // namespace zv
