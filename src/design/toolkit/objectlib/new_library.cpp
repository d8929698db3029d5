#include "design/toolkit/objectlib/new_library.h"

#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <utility>

#include "data/pseudores/pseudo_res_file.h"
#include "design/toolkit/objectlib/library_files.h"
#include "net/protocol/resource_types.h"
#include "platform/base/bytes.h"
#include "platform/base/numbers.h"
#include "platform/base/text_memory.h"
#include "platform/files/resources.h"
#include "toolbox/core/password_scrambling.h"

namespace zv {
namespace {

constexpr int16_t kTableId = 1, kFormListId = 1;
constexpr size_t kSettingsSize = 3648;

std::string FirstSettings() {
  constexpr int32_t kSaveInterval = 54000;
  constexpr int16_t kPort = 8080;
  StructurePrefs settings{};
  settings.tableCount = int16_t{1};
  settings.options[0] = 0x11;
  settings.options[1] = 0x0E;
  settings.kind = settings.version = 15;
  settings.check = kStructureCheck;
  beRect none;
  none = Rect{0, 0, -1, -1};
  settings.mainWindow = settings.tableWindow = settings.toolWindow = none;
  settings.designWindows[0] = settings.designWindows[1] = none;
  settings.saveInterval = kSaveInterval;
  settings.port = kPort;
  settings.sortsUsers = 1;
  settings.startsOldMethods = settings.dialogLook = settings.defaultLook = 1;
  std::ranges::fill(settings.filler4, uint8_t{1});
  TableEntry table{};
  table.definition = kTableId;
  ByteWriter out;
  out.Put(settings);
  out.Put(table);
  out.Zeros(kSettingsSize - out.Size());
  return std::string(out.View());
}

std::string FirstTable() {
  ByteWriter out;
  out.Zeros(4);
  out.U16(kFormListId);
  out.Zeros(90);
  return std::string(out.View());
}

std::string TableName() {
  ByteWriter out;
  out.PStringSlot("Table1", 32);
  return std::string(out.View());
}

std::string NewIdentity() {
  constexpr size_t kSize = 16;
  constexpr uint8_t kRandomVersion = 0x40, kVariant = 0x80;
  std::string identity(kSize, '\0');
  SecureRandom(identity.data(), identity.size());
  identity[6] = static_cast<char>((identity[6] & 0x0F) | kRandomVersion);
  identity[8] = static_cast<char>((identity[8] & 0x3F) | kVariant);
  return identity;
}

std::string ProgramInformation() {
  const Handle stored = GetResource("INZv"_4, 1);
  return std::string(stored ? BytesOfHandle(stored) : std::string_view());
}

}  // namespace

OSErr WriteNewLibrary(const FSSpec& document) {
  const std::string zeros(50, '\0'), two(2, '\0');
  std::string nobody(4, '\0');
  ScramblePasswordBlock(nobody);
  const std::pair<PseudoResKey, std::string> parts[] = {
      {{"INZv"_4, 0}, ProgramInformation()},
      {{kStructureType, 0}, FirstSettings()},
      {{kTableType, kTableId}, FirstTable()},
      {{kTableFormsType, kFormListId}, std::string(sizeof(FormListRecord), '\0')},
      {{kTableNamesType, 0}, TableName()},
      {{kMethodsType, 0}, two},
      {{kMenuBarsType, 0}, two},
      {{kChoiceListsType, 0}, zeros},
      {{kTipsType, 0}, two},
      {{kUsersType, 0}, nobody},
      {{kUsersType, 1}, nobody},
      {{"UUID"_4, 0}, NewIdentity()}};
  const std::string path = MakePrivateFile({});
  if (path.empty()) return kErrDiskFull;
  const FSSpec place = SpecOf(path);
  unlink(path.c_str());
  CPseudoResFile file(place, false);
  bool isWritten = file.Create(kLibraryCreator, kLibraryType);
  for (const auto& [key, bytes] : parts)
    isWritten = isWritten && (bytes.empty() || file.AddResourceData(bytes, key));
  const OSErr error = isWritten ? OSErr{0} : PseudoResError();
  file.Close(true);
  const std::optional<std::string> bytes = ReadDocument(path);
  unlink(path.c_str());
  if (error != 0) return error;
  return bytes ? ReplaceDocument(document, *bytes) : kErrDiskFull;
}

FormRecord NewLibraryEntry(PView name, int16_t form) {
  // Where the settings that each form has lie.
  constexpr std::pair<size_t, int16_t> kUsual[] = {
      {48, 100},  {172, 10},  {174, 10}, {176, 12}, {178, 1},  {182, 1},  {184, 1},
      {188, 100}, {190, 100}, {218, 1},  {222, 10}, {224, 20}, {226, 30}, {228, 40}};
  constexpr uint8_t kFlags = 0x26;
  FormRecord entry{};
  char* const bytes = reinterpret_cast<char*>(&entry);
  for (const auto& [place, value] : kUsual) {
    be16 stored;
    stored = value;
    std::memcpy(bytes + place, &stored, sizeof stored);
  }
  entry.name = name;
  entry.id = form;
  entry.flags = kFlags;
  entry.redrawsHighlight = 1;
  return entry;
}

}  // namespace zv
