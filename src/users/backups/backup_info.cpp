#include "users/backups/backup_info.h"

#include <unistd.h>

#include <filesystem>
#include <utility>

#include "net/link/request_link.h"
#include "platform/files/catalog.h"
#include "resources/forms/shell/backups.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/preferences.h"
#include "toolbox/core/scalars.h"
#include "toolbox/core/stream.h"
#include "toolbox/core/string.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/folder.h"

namespace zv {
namespace {

// Opened on the reply, whose numbers are little-endian whatever the server's order.
template <class Read>
bool ReadReply(RequestCode request, Read read) {
  ServerReply reply = sendxrequest(request);
  if (reply.Error() != 0 || !reply.HasBody()) return false;
  const std::string_view bytes = reply.Bytes();
  VPtrStream stream(bytes.data(), static_cast<int64_t>(bytes.size()));
  if (stream.DoOpenReading() != 0) return false;
  stream.SetFormat(kLittleEndian, kBigEndian);
  read(stream);
  stream.DoCloseReading();
  return true;
}

// Empty when nothing is there: the server may see other disks than this client.
std::string HostPath(const std::string& colons) {
  FSRef item;
  std::string path;
  const bool isFound = !colons.empty() &&
                       RefFromColonPath(UniView(VText(PView(colons))), &item) == 0 &&
                       FSRefMakePath(item, &path) == 0;
  return isFound ? path : std::string();
}

bool MayWriteInto(const std::string& folder) {
  const std::string path = HostPath(folder);
  return !path.empty() && access(path.c_str(), W_OK) == 0;
}

constexpr ResType kPathPreference = "BXPP"_4;
constexpr int16_t kPathPreferenceId = 1;
constexpr int32_t kStoredPathSize = 255;  // with its length

}  // namespace

std::string ReadBackupPathPreference() {
  Str255 path{};
  if (ReadPrefResource(kPathPreference, kPathPreferenceId, path, kStoredPathSize,
                       kStructurePreferences) != 0)
    return {};
  return path[0] < kStoredPathSize ? std::string(PView(path)) : std::string();
}

// One that is too long would lead elsewhere.
void StoreBackupPathPreference(PView path) {
  if (path.size() >= kStoredPathSize) return;
  const PStr<255> stored(path);
  NotePreferenceFailure(WritePrefResource(kPathPreference, kPathPreferenceId, stored.bytes,
                                          kStoredPathSize, kStructurePreferences));
}

bool FetchBackupSettings(BackupSettings& settings, std::string& database) {
  if (!ReadReply(req_GetBackupInfo,
                 [&](VStream& stream) { ReadBackupReply(stream, settings, database); }))
    return false;
  if (!MayWriteInto(database.substr(0, database.rfind(':') + 1))) database.clear();
  return true;
}

int64_t GetDatabaseSize(const std::string& database) {
  std::error_code error;
  const auto size = std::filesystem::file_size(HostPath(database), error);
  return error ? 0 : static_cast<int64_t>(size);
}

int64_t GetRoomForBackups(const std::string& folder) {
  std::error_code error;
  const auto space = std::filesystem::space(HostPath(folder), error);
  return error ? 0 : static_cast<int64_t>(space.available);
}

std::string FolderOfBackupSettings(const std::string& database) {
  return database.substr(0, database.rfind(':') + 1) + "Preferences:Backup:";
}

bool MayStoreBackupSettings(const std::string& database) {
  const std::string folder = FolderOfBackupSettings(database);
  if (!CreateFolderPath(VText(PView(folder))) || !MayWriteInto(folder)) return false;
  const std::string document = HostPath(folder + "Backup.xml");
  return document.empty() || access(document.c_str(), W_OK) == 0;
}

bool ChangeBackupSettings(const std::string& database, BackupSettings settings,
                          const std::function<void(BackupSettings&)>& change, VString& error) {
  const std::string folder = FolderOfBackupSettings(database);
  if (!CreateFolderPath(VText(PView(folder)))) return false;
  VFile file{VText(PView(folder + "Backup.xml"))};
  if (!ReadBackupSettings(file, database, settings, error)) return false;
  change(settings);
  return WriteBackupSettings(file, database, settings, error);
}

bool FetchRestoreSettings(BackupMoment& last) {
  return ReadReply(req_GetRestoreInfo, [&](VStream& stream) { ReadBackupMoment(stream, last); });
}

int16_t BackUpDatabase() { return sendxrequest(req_fullbackup).Error(); }

PStr<255> BackupStatusText(int16_t status) {
  constexpr std::pair<int16_t, TextId> kTexts[] = {
      {0, kBackupIsWholeText},          {1401, kBackupStoppedText},
      {1404, kBackupFolderMissingText}, {1405, kBackupDiskFullText},
      {1406, kBackupFolderLockedText},  {1407, kBackupOfDamagedText},
      {1408, kBackupLacksFileText}};
  for (const auto& [code, text] : kTexts)
    if (code == status) return GetIndexedString(text);
  return {};
}

BackupMoment CurrentMoment() {
  VDate today;
  VHour now;
  today.SetToToday();
  now.SetToNow();
  return {today.GetDate(), now.GetLong()};
}

}  // namespace zv
