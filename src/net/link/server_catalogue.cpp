/*
 * Brings a local cache folder in line with the server's list of files. RefreshServerResourceCache
 * fetches the list, ReadCatalogue decodes it, and a CacheRefresher works through it under a lock
 * that holds off other programs of the same user. The refresher starts with the whole list as
 * wanted, deletes local files that aren't listed, strikes out those that are current and downloads
 * the rest. For some kinds the files are archives, whose expanded items lie in a second folder and
 * are found through an index file. A failure ends the session and the program.
 */
#include "net/link/server_catalogue.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>

#include "net/link/cache_index.h"
#include "net/link/link_host.h"
#include "net/link/request_link.h"
#include "net/link/server_code.h"
#include "net/link/server_download.h"
#include "net/link/server_session.h"
#include "net/link/structure_cache.h"
#include "platform/base/clock.h"
#include "platform/files/catalog.h"
#include "resources/net/link.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/formatted_strings.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/stream_file.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/folder_iterator.h"
#include "toolbox/system/files/safe_file_name.h"

namespace zv {
namespace {

// An entry on the wire is two name slots of 32 bytes and five numbers of 4 bytes: 64 + 20 = 84.
// ReadCatalogue has to read exactly these fields to stay aligned with the next entry.
constexpr size_t kEntrySize = 84, kNameSize = 32;
constexpr int32_t kPieceSize = 2048;
// In seconds, and exclusive: dates 9 seconds apart count as equal, 10 seconds apart don't.
constexpr int64_t kDateTolerance = 10;
// Protects a listed file from being replaced. A file that the catalogue doesn't list is deleted in
// spite of it, since CompareFile looks for the entry first.
constexpr uint16_t kNeverReplaced = 0x4000;  // a Finder flag
constexpr uint16_t kOwnerAlone = 0600;
constexpr OSType kOwnCreator = "????"_4;

struct CacheFolders {
  SpecialLocation files;     // as they come from the server, with the index
  SpecialLocation contents;  // what archives expand to; the same: nothing is expanded
};

// Client archives have the same folder twice, so Expands() is false for them and they stay packed.
// The structure cache leaves the switch and gets the server files folder, also unexpanded.
CacheFolders FoldersOf(CacheKind kind) {
  switch (kind) {
    case kOwnPluginCache: return {kOwnPluginCacheFolder, kOwnPluginArchivesFolder};
    case kPluginCache: return {kPluginCacheFolder, kPluginArchivesFolder};
    case kExtrasCache: return {kExtrasCacheFolder, kExtrasFolder};
    case kClientArchives: return {kTemporaryFolder, kTemporaryFolder};
    case kStructureCache: break;
  }
  return {kServerFilesFolder, kServerFilesFolder};
}

// While isKnown is false, info holds nothing to compare and the file has to be fetched again.
struct FileFacts {
  FSCatalogInfo info;
  bool isKnown = false;
};

FileFacts FactsOf(const VPath& file) {
  FileFacts facts;
  FSRef place;
  constexpr uint32_t kAsked = kCatContentModDate | kCatFinderInfo | kCatDataSize | kCatResourceSize;
  facts.isKnown = file.GetFSRef(place) && FSGetCatalogInfo(place, kAsked, &facts.info) == 0;
  return facts;
}

// Type, date and sizes must all agree, unless the flag settles it beforehand. A resourceSize of -1
// means that the server gives one size for the file, which may then match either fork.
bool IsUpToDate(const FileFacts& facts, const CatalogueEntry& entry) {
  const FSCatalogInfo& info = facts.info;
  if (info.finderInfo.fdFlags & kNeverReplaced) return true;
  if (info.finderInfo.fdType != entry.type) return false;
  const int64_t age = UTCToSeconds(info.contentModDate) - entry.modified;
  if (std::abs(age) >= kDateTolerance) return false;
  if (entry.resourceSize == -1)
    return info.dataLogicalSize == entry.dataSize || info.rsrcLogicalSize == entry.dataSize;
  return info.dataLogicalSize == entry.dataSize && info.rsrcLogicalSize == entry.resourceSize;
}

// The digits 1, 2 and 3 in the pattern stand for the kind of item, its name and the cache. The
// loop walks over the pattern alone, so a digit within an inserted name, as in "Tool 2", is not
// replaced in its turn.
void ReportMissingServerItem(const CachedArchive& archive, CacheKind kind) {
  const PStr<255> pattern = GetIndexedString(kServerFileMissingText);
  const PStr<255> what = GetIndexedString(archive.isFile ? kMissingFileText : kMissingFolderText);
  PStr<255> name;
  archive.item.ToPString(name);
  std::string line;
  for (const char character : pattern.View()) {
    switch (character) {
      case '1': line += what.View(); break;
      case '2': line += name.View(); break;
      case '3': line += kind == kExtrasCache ? "\"Extras\"" : "\"Plugin\""; break;
      default: line += character; break;
    }
  }
  gLinkHost.WriteDebugLog(line);
}

// Serves one Run. When Run returns false, CouldStore tells whether writing to the disk was the
// cause, which decides what the user is told.
class CacheRefresher {
 public:
  CacheRefresher(CacheKind kind, std::vector<CatalogueEntry> entries, bool quiet)
      : fKind(kind), fFolders(FoldersOf(kind)), fWanted(std::move(entries)), fQuiet(quiet) {}

  bool Run();
  bool CouldStore() const { return fCouldStore; }  // false: the disk is full, or can't be written

 private:
  bool Expands() const { return fFolders.contents != fFolders.files; }
  // The index lies among the archives in the same folder but is read as it is, not expanded.
  bool IsArchive(const VString& name) const {
    return Expands() && !name.EqualsPString(kCacheIndexName);
  }
  const CachedArchive* FindArchive(const VString& name) const;
  std::unique_ptr<VPath> ExpandedItem(const CachedArchive& archive) const;

  void EmptyUnlistedContents();
  void CompareFiles();
  void CompareFile(VFile& file);
  void DeleteFile(VFile& file, const VString& name);
  bool DownloadAll();
  bool Download(const CatalogueEntry& entry);
  bool ReceiveFork(ServerDownload& download, VFile& file, int32_t size, bool resourceFork);
  void Expand(VFile& archive);
  void DropUnfinished();
  void ReportMissingItems() const;

  const CacheKind fKind;
  const CacheFolders fFolders;
  std::vector<CatalogueEntry> fWanted;  // those that are up to date leave it
  const bool fQuiet;
  bool fCouldStore = true;
  std::unique_ptr<VFolder> fFiles, fContents;
  std::vector<CachedArchive> fIndex;
  // Names of archives whose expansion failed. DropUnfinished deals with them after the downloads.
  std::vector<VText> fNotExpanded;
  // Bytes over both forks of the wanted files, for the progress display.
  int32_t fReceived = 0, fTotal = 0;
};

// The result points into fIndex and is valid until Download reads the index anew.
const CachedArchive* CacheRefresher::FindArchive(const VString& name) const {
  const auto found = std::find_if(fIndex.begin(), fIndex.end(), [&](const CachedArchive& archive) {
    return archive.archive.Equals(name);
  });
  return found == fIndex.end() ? nullptr : &*found;
}

std::unique_ptr<VPath> CacheRefresher::ExpandedItem(const CachedArchive& archive) const {
  if (archive.isFile) return std::make_unique<VFile>(*fContents, archive.item);
  return std::make_unique<VFolder>(*fContents, archive.item);
}

bool CacheRefresher::Run() {
  if (fKind == kClientArchives) {
    std::erase_if(fWanted,
                  [](const auto& entry) { return entry.name.EqualsPString("archive.win"); });
  }
  if (Expands()) {
    fContents = GetSpecialLocation(fFolders.contents, true);
    // Without a folder the run fails if something was to be stored in it, and succeeds if nothing
    // was wanted. The assignment is also the result.
    if (!fContents) return fCouldStore = fWanted.empty();
    // The old index has to be read before the comparison: it tells which expanded item belongs to
    // an archive that is about to be deleted.
    fIndex = ReadCacheIndex(fFolders.files);
    EmptyUnlistedContents();
  }
  // It lies among the contents, and may have gone with them.
  fFiles = GetSpecialLocation(fFolders.files, true);
  if (!fFiles) return fCouldStore = fWanted.empty();
  CompareFiles();
  // Kept in a variable because DropUnfinished has to run after a failed download too. An archive
  // that can't be expanded doesn't make the run fail.
  const bool isDone = DownloadAll();
  DropUnfinished();
  return isDone;
}

// Without an index nothing tells which item came from which archive, so the contents are cleared.
// CompareFile then finds no index entry for the archives that are current and expands them again.
void CacheRefresher::EmptyUnlistedContents() {
  if (fIndex.empty() && fContents->Exists()) fContents->DeleteContents(true);
}

void CacheRefresher::CompareFiles() {
  // The walk asks for files alone, which the cast below relies on.
  VFileIterator files(*fFiles, kWalkFiles | kWalkInvisible);
  while (const std::unique_ptr<VPath> entry = files.Next())
    CompareFile(static_cast<VFile&>(*entry));
}

// An unlisted file is deleted. One that differs stays in fWanted and is overwritten by Download.
// One that is current leaves fWanted.
void CacheRefresher::CompareFile(VFile& file) {
  VText name;
  file.GetName(name);
  // Structure files are passed over here, or they would be deleted as unlisted.
  if (IsStructureFileName(name)) return;
  const auto entry = std::find_if(fWanted.begin(), fWanted.end(),
                                  [&](const auto& wanted) { return wanted.name.Equals(name); });
  if (entry == fWanted.end()) {
    DeleteFile(file, name);
    return;
  }
  const FileFacts facts = FactsOf(file);
  if (!facts.isKnown || !IsUpToDate(facts, *entry)) return;
  fWanted.erase(entry);
  if (!IsArchive(name)) return;
  const CachedArchive* archive = FindArchive(name);
  // The archive is current but its item is gone or unknown to the index. Expanding the local copy
  // again saves a download.
  if (!archive || !ExpandedItem(*archive)->Exists()) Expand(file);
}

// The expanded item goes first, while the index can still lead to it. An archive without an index
// entry loses just its own file.
void CacheRefresher::DeleteFile(VFile& file, const VString& name) {
  if (const CachedArchive* archive = Expands() ? FindArchive(name) : nullptr) {
    if (archive->isFile)
      VFile(*fContents, archive->item).Delete();
    else
      VFolder(*fContents, archive->item).Delete();
  }
  file.Delete();
}

bool CacheRefresher::DownloadAll() {
  if (fWanted.empty()) return true;
  // A size of -1 means that there is none and must not lower the total: sizes of 3000 and -1 add
  // 3000.
  for (const CatalogueEntry& entry : fWanted)
    fTotal += std::max(entry.dataSize, 0) + std::max(entry.resourceSize, 0);
  gDialogHost.OpenProgress(
      {.title = GetIndexedString(fQuiet ? kUpdatingFilesText : kFetchingFilesText),
       .canStop = false});
  // Stops at the first download that fails. The progress display is closed in either case.
  const bool isDone = std::all_of(fWanted.begin(), fWanted.end(),
                                  [this](const CatalogueEntry& entry) { return Download(entry); });
  gDialogHost.CloseProgress();
  return isDone;
}

// The request holds the kind, the name under which the server knows the file, and an empty second
// name slot. The reply starts with the sizes of the two forks, and their bytes follow in the same
// order, so the data fork has to be received before the resource fork.
bool CacheRefresher::Download(const CatalogueEntry& entry) {
  ByteWriter body;
  body.U32(static_cast<uint32_t>(fKind));
  body.PStringSlot(entry.askedName.View(), kNameSize);
  body.Zeros(kNameSize);
  ServerDownload download;
  const ServerReply reply = download.Begin({req_GetFileFinder, body.View()});
  ByteReader sizes = reply.Reader();
  const int32_t dataSize = sizes.S32(), resourceSize = sizes.S32();
  if (reply.Error() != 0 || !sizes.Ok()) return false;
  // With both sizes at -1 there is nothing to receive. The exchange is finished, no local file is
  // created, and it counts as a success.
  if (dataSize == -1 && resourceSize == -1) {
    download.Finish();
    return true;
  }

  const OSType creator =
      entry.creator == kOwnCreator ? gSettings.applicationCreator : entry.creator;
  VFile file(*fFiles, entry.name, entry.type, creator);
  // Creates the file even when both forks are empty, since ReceiveFork opens nothing for a size of
  // 0.
  if (file.Create(true) != 0 || file.Close() != 0) return fCouldStore = false;
  if (!ReceiveFork(download, file, dataSize, false)) return false;
  if (!ReceiveFork(download, file, resourceSize, true)) return false;
  download.Finish();

  // The server's date is set after the last write, which would have changed it. The next run
  // compares this date in IsUpToDate; without it the file would be fetched every time.
  FSRef place;
  FSCatalogInfo info;
  info.contentModDate = SecondsToUTC(entry.modified);
  info.permissions.mode = kOwnerAlone;
  if (!file.GetFSRef(place) ||
      FSSetCatalogInfo(place, kCatContentModDate | kCatPermissions, info) != 0)
    return false;
  if (IsArchive(entry.name)) {
    Expand(file);
  } else if (Expands()) {
    // In a cache that expands, the one file that isn't an archive is the index. FindArchive and
    // DropUnfinished go by the new one from here on.
    fIndex = ReadCacheIndex(fFolders.files);
    ReportMissingItems();
  }
  return true;
}

// Copies one fork in pieces of at most 2048 bytes: 5000 bytes come as 2048, 2048 and 904.
bool CacheRefresher::ReceiveFork(ServerDownload& download, VFile& file, int32_t size,
                                 bool resourceFork) {
  if (size <= 0) return true;
  if (file.Open(StreamFile::kWrite, resourceFork) != 0) return fCouldStore = false;
  char piece[kPieceSize];
  bool isReceived = true;
  for (int32_t left = size; left > 0 && isReceived && fCouldStore;) {
    const int32_t count = std::min(left, kPieceSize);
    isReceived = download.ReceiveServerBytes(piece, count) == 0;
    // A piece that didn't arrive isn't written and leaves fCouldStore true, so that a broken
    // transfer isn't reported as a full disk.
    fCouldStore = !isReceived || file.PutData(piece, count) == 0;
    left -= count;
    fReceived += count;
    if (!fQuiet) gDialogHost.UpdateProgress(fReceived, fTotal);
  }
  // Closes after a failure as well. A failing close counts as a failure to store, as buffered
  // bytes may be written only then.
  fCouldStore &= file.Close() == 0;
  return isReceived && fCouldStore;
}

// A failure is noted by name and doesn't stop the remaining downloads.
void CacheRefresher::Expand(VFile& archive) {
  if (!ExpandServerArchive(archive, *fContents)) archive.GetName(fNotExpanded.emplace_back());
}

// A half unpacked folder would count as there. The next start fetches the archive again.
void CacheRefresher::DropUnfinished() {
  for (const VText& name : fNotExpanded) {
    VFile archive(*fFiles, name);
    // Deletes the archive together with what was unpacked of it. With the archive gone, the next
    // comparison finds no current copy.
    DeleteFile(archive, name);
    PStr<63> shown;
    name.ToPString(shown);
    Alert(FormatIndexedString(kNotUnpackedText, {PView(shown)}));
  }
}

// Writes to the debug log and has no effect on the result of the run.
void CacheRefresher::ReportMissingItems() const {
  for (const CachedArchive& archive : fIndex) {
    if (!ExpandedItem(archive)->Exists()) ReportMissingServerItem(archive, fKind);
  }
}

// Two programs of one user may open a database for the first time together. The later one waits
// until its files are there.
class CacheLock {
 public:
  CacheLock() {
    constexpr int32_t kPatience = 60 * kTicksPerSecond;
    const std::unique_ptr<VFolder> folder = GetSpecialLocation(kClientLocalFolder, true);
    FSRef place;
    std::string path;
    if (!folder || !folder->GetFSRef(place) || FSRefMakePath(place, &path) != 0) return;
    // The folder itself serves as the lock, so no lock file is needed. O_CLOEXEC keeps a program
    // started meanwhile from inheriting the descriptor and holding the lock on.
    fFolder = open(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    // LOCK_NB makes each try return at once, so the program can yield between tries. EWOULDBLOCK
    // means that another program has the lock; any other error ends the wait, as trying again
    // wouldn't help.
    WaitYielding([this] { return flock(fFolder, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK; },
                 kPatience);
  }
  // Closing the descriptor releases the lock.
  ~CacheLock() {
    if (fFolder >= 0) close(fFolder);
  }
  // A copy would close the same descriptor twice.
  CacheLock(const CacheLock&) = delete;
  CacheLock& operator=(const CacheLock&) = delete;

 private:
  int fFolder = -1;
};

// A failure to store takes precedence over the texts about fetching. The alert comes before the
// session is closed and the program told to quit.
void Fail(CacheKind kind, bool couldStore) {
  Alert(!couldStore               ? kFilesNotStoredText
        : kind == kClientArchives ? kNewVersionNotFetchedText
                                  : kFilesNotFetchedText);
  CloseServerSession();
  gLinkHost.QuitWithoutServer();
}

}  // namespace

// A reply without a body gives an empty catalogue, which is valid and different from nullopt.
// Otherwise a count and the server's name come before the entries, and the rest must have room for
// them: 3 entries need 252 bytes.
std::optional<Catalogue> ReadCatalogue(const ServerReply& reply) {
  Catalogue catalogue;
  if (!reply.HasBody()) return catalogue;
  ByteReader bytes = reply.Reader();
  const int16_t count = bytes.S16();
  catalogue.serverName = bytes.PStringSlot(64);
  if (!bytes.Expect(count, kEntrySize)) return std::nullopt;
  for (int16_t i = 0; i < count; ++i) {
    CatalogueEntry entry;
    const std::string_view name = bytes.PStringSlot(kNameSize);
    const std::string_view asked = bytes.PStringSlot(kNameSize);
    // The local name becomes part of a path and is made fit for that. The name to ask for keeps
    // the server's spelling, and an empty one means that it is the same as the first.
    entry.name = SafeFileName(VText(PView(name)));
    entry.askedName = asked.empty() ? name : asked;
    entry.type = bytes.U32();
    entry.creator = bytes.U32();
    entry.modified = bytes.U32();
    entry.dataSize = bytes.S32();
    entry.resourceSize = bytes.S32();
    catalogue.entries.push_back(std::move(entry));
  }
  return catalogue;
}

void RefreshServerResourceCache(CacheKind kind, bool quiet) {
  const be32 body(kind);
  const ServerReply reply = sendxrequest(req_GetZvXCatInfo, BytesOf(body));
  std::optional<Catalogue> catalogue = ReadCatalogue(reply);
  bool isDone = reply.Error() == 0 && catalogue, couldStore = true;
  if (isDone) {
    if (!catalogue->serverName.IsEmpty()) NameCurrentServer(catalogue->serverName);
    // Held while files are compared, fetched and the structure file refreshed. It is released at
    // the end of this block, before Fail shows its alert, so another program doesn't wait for the
    // user.
    const CacheLock lock;
    CacheRefresher refresher(kind, std::move(catalogue->entries), quiet);
    isDone = refresher.Run();
    couldStore = refresher.CouldStore();
    // Runs after the other files are in place, and not at all when one of them failed.
    if (isDone && kind == kStructureCache) isDone = RefreshStructureFile(couldStore);
  }
  if (!isDone) Fail(kind, couldStore);
}

}  // namespace zv
