/*
 * Fills the Mac and the Windows table of one family while the object is constructed. The
 * constructor tries a conversion file first and turns to the resources only when the file gives no
 * tables. Line ends are set last, because both ways of loading replace the tables as a whole.
 */
#include "toolbox/system/intl/converter_data.h"

#include <strings.h>

#include <algorithm>
#include <filesystem>
#include <string>
#include <vector>

#include "platform/files/resources.h"
#include "platform/files/whole_file.h"
#include "toolbox/core/extensions_folder.h"

namespace zv {
namespace {

bool HasMacName(const std::string& path) {
  const std::string name = std::filesystem::path(path).filename();
  return name.size() > 4 && strncasecmp(name.c_str(), "mac_", 4) == 0;
}

// The family's file as a whole; empty without one. Of several, that with a name for the Mac.
std::string ReadTableFile(int32_t family) {
  std::vector<std::string> paths;
  std::error_code error;
  // With an error code, a folder that can't be opened gives an empty loop instead of an exception.
  for (const auto& item :
       std::filesystem::directory_iterator(ExtensionsFolder() + "/Language Support", error)) {
    if (item.is_regular_file(error)) paths.push_back(item.path());
  }
  std::ranges::sort(paths);
  // The sort makes the choice independent of the folder's order, and the stable partition keeps it
  // within both groups: a.cvt, mac_b.cvt becomes mac_b.cvt, a.cvt.
  std::ranges::stable_partition(paths, HasMacName);
  for (const std::string& path : paths) {
    std::string file;
    if (ReadWholeFile(path, &file) == 0 && FamilyOfConversionFile(file) == family) return file;
  }
  return {};
}

std::string_view ResourceBytes(ResType type, int32_t id) {
  const Handle resource = GetResource(type, static_cast<int16_t>(id));
  if (!resource) return {};
  return {*resource, static_cast<size_t>(GetHandleSize(resource))};
}

}  // namespace

VIntlConverterData::VIntlConverterData(int32_t family) {
  fIsFromFile = LoadTableFile(family);
  if (!fIsFromFile) LoadTableResources(family);
  fMac.SetLineEnd('\r');
  // Two bytes go in with the first in the high half: 0x0D << 8 | 0x0A is 0x0D0A.
  fWindows.SetLineEnd('\r' << 8 | '\n');
}

bool VIntlConverterData::LoadTableFile(int32_t family) {
  const auto file = ReadConversionFile(ReadTableFile(family));
  if (!file) return false;
  fMac = CodePageTable(file->mac);
  fWindows = CodePageTable(file->windows);
  return true;
}

void VIntlConverterData::LoadTableResources(int32_t family) {
  const std::string_view macToUnicode = ResourceBytes("macu"_4, family),
                         unicodeToMac = ResourceBytes("umac"_4, family),
                         winToUnicode = ResourceBytes("winu"_4, family),
                         unicodeToWin = ResourceBytes("uwin"_4, family);
  // All four or none: a single missing resource leaves both tables as they were constructed.
  if (macToUnicode.empty() || unicodeToMac.empty() || winToUnicode.empty() || unicodeToWin.empty())
    return;
  fMac = CodePageTable::FromResources(macToUnicode, unicodeToMac);
  fWindows = CodePageTable::FromResources(winToUnicode, unicodeToWin);
}

}  // namespace zv
