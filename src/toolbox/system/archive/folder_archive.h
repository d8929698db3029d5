// Unpacks archives of whole folders, which the server sends: new versions of the program and what
// clients keep copies of.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "toolbox/system/archive/folder_archive_format.h"
#include "toolbox/system/archive/segment_stream.h"

namespace zv {

enum ExtractionPhase : int32_t { kExtractionStarts, kExtractionGoesOn, kExtractionEnds };
// Told how many bytes are done, resources included, and how many data bytes there are; it may ask
// to stop.
using FolderArchiveProgress =
    std::function<void(ExtractionPhase phase, int64_t done, int64_t total, bool& stop)>;

// Calls answer 0 or a FileError.
class VFileFolderUnStream final : public VObject {
 public:
  VFileFolderUnStream();
  ~VFileFolderUnStream() override;

  // The archive, or its first segment. The file stays the caller's.
  int32_t SetArchiveFile(VFile* file);
  int32_t SetArchivePath(const VString& path);
  // Made when it is missing. Without one, everything is read and nothing written.
  int32_t SetDestinationFolder(const VString& path);
  void SetProgressCallback(FolderArchiveProgress progress) { fProgress = std::move(progress); }

  // Once. Files that are there already are replaced. What was written before an error stays; an
  // archive that names a place outside the destination is damaged, and nothing of it is written.
  int32_t Extract();
  const VFileErrorStack& GetErrors() const { return fErrors; }

 private:
  struct Entry {
    std::vector<std::u16string> names;  // folders from the destination on, then the file
    OSType creator, type;
    uint32_t dataSize, resourceSize;
  };

  int32_t ReadHeader();
  int32_t ReadEntries(VStream& header);
  int32_t ExtractEntries();
  int32_t ExtractEntry(VStream& from, const Entry& entry);
  int32_t MakeFolderOf(const Entry& entry, VText& path);
  int32_t CopyFork(VStream& from, uint32_t size, VFile* file, bool resourceFork);
  int32_t CopyBytes(VStream& from, uint32_t size, VFile* file);
  bool MustStop(ExtractionPhase phase);
  void NoteErrorOf(const VFile& file);

  VFile* fArchive = nullptr;
  std::unique_ptr<VFile> fOwnArchive;
  VText fDestination;  // ends with ":"; empty: none
  FolderArchiveProgress fProgress;
  VFileErrorStack fErrors;

  std::unique_ptr<VFileStreamCutter> fSegments;
  FolderArchiveLayers fLayers;
  std::vector<Entry> fEntries;
  int64_t fDone = 0, fTotal = 0;
  bool fIsIncomplete = false;  // a folder could not be made
};

}  // namespace zv
