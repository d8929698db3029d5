/*
 * Holds the server used last and a sorted list of favourites, and stores them as records of equal
 * size. Load passes what it reads through AddFavourite, so stored favourites meet the same checks
 * as new ones. Adding and removing change only memory until Save writes the whole file anew.
 */
#include "net/tcp/tcp_preferences.h"

#include <algorithm>

#include "platform/base/bytes.h"
#include "platform/files/catalog.h"
#include "platform/files/folders.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/folder.h"

namespace zv {
namespace {

constexpr size_t kMostFavourites = 128;
constexpr OSType kFileType = "FLEG"_4, kFileCreator = "RAVU"_4;

// A whole record of the file: the server used last comes first, then the favourites.
struct ServerRecord {
  be32 unused{0};
  PStr<255> name, address;
};
static_assert(sizeof(ServerRecord) == 516);

constexpr uint16_t kFileFlags = 0x0480;

VFile PreferencesFile(bool create) {
  FSRef folder;
  FSFindFolder(kOnStartUpDisk, "pref"_4, create, &folder);
  return VFile(VFolder(folder), VText(PView("TCP.pref")), kFileType, kFileCreator);
}

// Open then.
bool Create(VFile& file) {
  FSSpec place;
  return file.Create() == 0 && file.GetFSSpec(place) == 0 &&
         FSpSetFInfo(place, {kFileType, kFileCreator, kFileFlags}) == 0;
}

}  // namespace

void TcpPreferences::Load() {
  *this = TcpPreferences();
  VFile file = PreferencesFile(false);
  if (file.Open(StreamFile::kRead) != 0) return;
  std::vector<ServerRecord> records(kMostFavourites + 1);
  auto count = static_cast<int32_t>(records.size() * sizeof(ServerRecord));
  file.GetData(records.data(), count);
  // The division drops a record that is cut off: of 1300 bytes read, two records of 516 count and
  // the last 268 are ignored.
  records.resize(static_cast<size_t>(count) / sizeof(ServerRecord));
  for (const ServerRecord& record : records) {
    // The first record is told by its address, so the loop must go by reference.
    if (&record == records.data())
      last = {record.name, record.address};
    else
      AddFavourite(record.name, record.address);
  }
}

bool TcpPreferences::Save() const {
  ByteWriter bytes;
  bytes.Put(ServerRecord{be32(0), last.name, last.address});
  for (const StoredServer& server : fFavourites)
    bytes.Put(ServerRecord{be32(0), server.name, server.address});
  VFile file = PreferencesFile(true);
  if (!(file.Exists() ? file.Open(StreamFile::kReadWrite) == 0 : Create(file))) return false;
  // The new bytes go over the old ones, then the file is cut. Without the cut, a removed favourite
  // would leave 516 old bytes at the end for Load to read.
  const bool isWritten = file.PutDataAt(bytes.Data(), static_cast<int32_t>(bytes.Size()), 0) == 0 &&
                         file.SetSize(static_cast<int64_t>(bytes.Size())) == 0;
  // Close stands first so that it is called after a failed write too.
  return file.Close() == 0 && isWritten;
}

int TcpPreferences::AddFavourite(PView name, PView address) {
  // This search needs the list sorted by name. It ends at the same name, if there is one, or else
  // where the new one belongs.
  const auto place = std::lower_bound(
      fFavourites.begin(), fFavourites.end(), name,
      [](const StoredServer& server, PView wanted) { return server.name.View() < wanted; });
  const bool isKnown = place != fFavourites.end() && place->name == name;
  if (isKnown || name.empty() || address.empty() || fFavourites.size() == kMostFavourites)
    return -1;
  const auto position = static_cast<int>(place - fFavourites.begin());
  fFavourites.insert(place, {name, address});
  return position;
}

void TcpPreferences::RemoveFavourite(int position) {
  // The position must be that of a present favourite, so never the -1 of AddFavourite.
  fFavourites.erase(fFavourites.begin() + position);
}

}  // namespace zv
