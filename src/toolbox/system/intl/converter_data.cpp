#include "toolbox/system/intl/converter_data.h"

#include <strings.h>

#include <algorithm>
#include <filesystem>
#include <string>
#include <vector>

#include "platform/bytes.h"
#include "platform/resources.h"
#include "platform/whole_file.h"
#include "toolbox/core/extensions_folder.h"

namespace zv {
namespace {

struct FileHeader {
  beu32 magic;
  be32 reserved;
  be32 family;
  beu32 macToUnicode, unicodeToMac, winToUnicode, unicodeToWin;  // places in the file
  be32 unused[4];
};
static_assert(sizeof(FileHeader) == 44);

FileHeader HeaderOf(std::string_view file) { return ByteReader(file).Get<FileHeader>(); }

bool IsForFamily(std::string_view file, int32_t family) {
  return file.size() >= sizeof(FileHeader) && HeaderOf(file).magic == "UCVT"_4 &&
         HeaderOf(file).family == family;
}

bool HasMacName(const std::string& path) {
  const std::string name = std::filesystem::path(path).filename();
  return name.size() > 4 && strncasecmp(name.c_str(), "mac_", 4) == 0;
}

// The family's file as a whole; empty without one. Of several, that with a name for the Mac.
std::string ReadTableFile(int32_t family) {
  std::vector<std::string> paths;
  std::error_code error;
  for (const auto& item :
       std::filesystem::directory_iterator(ExtensionsFolder() + "/Language Support", error)) {
    if (item.is_regular_file(error)) paths.push_back(item.path());
  }
  std::ranges::sort(paths);
  std::ranges::stable_partition(paths, HasMacName);
  for (const std::string& path : paths) {
    std::string file;
    if (ReadWholeFile(path, &file) == 0 && IsForFamily(file, family)) return file;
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
  fWindows.SetLineEnd('\r' << 8 | '\n');
}

bool VIntlConverterData::LoadTableFile(int32_t family) {
  const std::string file = ReadTableFile(family);
  if (file.empty()) return false;
  const auto tableAt = [&](uint32_t place) {
    return std::string_view(file).substr(std::min<size_t>(place, file.size()));
  };
  const FileHeader header = HeaderOf(file);
  auto mac = CodePageTable::FromFile(tableAt(header.macToUnicode), "macu"_4,
                                     tableAt(header.unicodeToMac), "umac"_4);
  auto windows = CodePageTable::FromFile(tableAt(header.winToUnicode), "winu"_4,
                                         tableAt(header.unicodeToWin), "uwin"_4);
  if (!mac || !windows || mac->BytesPerChar() != windows->BytesPerChar()) return false;
  fMac = std::move(*mac);
  fWindows = std::move(*windows);
  return true;
}

void VIntlConverterData::LoadTableResources(int32_t family) {
  const std::string_view macToUnicode = ResourceBytes("macu"_4, family),
                         unicodeToMac = ResourceBytes("umac"_4, family),
                         winToUnicode = ResourceBytes("winu"_4, family),
                         unicodeToWin = ResourceBytes("uwin"_4, family);
  if (macToUnicode.empty() || unicodeToMac.empty() || winToUnicode.empty() || unicodeToWin.empty())
    return;
  fMac = CodePageTable::FromResources(macToUnicode, unicodeToMac);
  fWindows = CodePageTable::FromResources(winToUnicode, unicodeToWin);
}

}  // namespace zv
