/*
 * Writes a folder as an archive: first a compressed header that lists all files with their sizes,
 * then the forks through the chosen layers. The list is gathered before anything is written, and
 * both parts follow its order, which is how a reader matches contents to files. Header and
 * contents go one after the other onto the same segments.
 */
#include "toolbox/system/archive/folder_archive_writer.h"

#include <algorithm>
#include <string>

#include "toolbox/system/archive/compress_stream.h"
#include "toolbox/system/archive/segment_stream.h"
#include "toolbox/system/files/folder_iterator.h"

namespace zv {
namespace {

struct Entry {
  std::unique_ptr<VFile> file;
  VText path;  // in the archive
};

// Goes down into folders but lists only files, so an empty folder leaves no trace in the archive.
void AddEntries(const VFolder& folder, const VText& path, std::vector<Entry>& entries) {
  VFileIterator items(folder, kWalkFolders | kWalkFiles | kWalkInvisible);
  while (std::unique_ptr<VPath> item = items.Next()) {
    VText itemPath(path), name;
    item->GetName(name);
    itemPath.AppendUniChar(u'/');
    itemPath.AppendString(name);
    if (item->IsFolder()) {
      AddEntries(static_cast<VFolder&>(*item), itemPath, entries);
    } else {
      // The entry takes over the item and keeps it until its forks are written.
      entries.push_back({std::unique_ptr<VFile>(static_cast<VFile*>(item.release())), itemPath});
    }
  }
}

int32_t WriteHeader(VStream& to, const FolderArchiveLayers& layers,
                    const std::vector<Entry>& entries) {
  to.PutLong(kFolderArchiveTag);
  to.PutLong(kFolderArchiveVersion);
  to.PutByte(layers.compressed);
  to.PutLong(layers.groupSize);
  to.PutLong(layers.step);
  to.PutLong(static_cast<int32_t>(entries.size()));
  for (const Entry& entry : entries) {
    entry.path.WriteToStream(to);
    to.PutLong(static_cast<int32_t>(entry.file->GetCreator()));
    to.PutLong(static_cast<int32_t>(entry.file->GetType()));
    // By these sizes the reader knows where a fork ends and the next tag begins.
    for (const ForkChoice fork : {kDataFork, kResourceFork})
      to.PutLong(static_cast<int32_t>(entry.file->GetSize(fork)));
  }
  return to.GetError();
}

int32_t WriteFork(VStream& to, VFile& file, bool resourceFork) {
  int64_t left = file.GetSize(resourceFork ? kResourceFork : kDataFork);
  // No tag either, as the reader expects none when the header gives a resource size of 0. An empty
  // data fork does get its tag.
  if (resourceFork && left == 0) return 0;
  to.PutLong(kForkTag);
  int32_t error = file.Open(StreamFile::kRead, resourceFork);
  std::string buffer(kCopyBytes, '\0');
  while (left > 0 && !error) {
    auto count = static_cast<int32_t>(std::min<int64_t>(left, kCopyBytes));
    error = file.GetData(buffer.data(), count);
    if (!error) error = to.PutData(buffer.data(), count);
    // `count` may have changed: it now holds what GetData got.
    left -= count;
  }
  file.Close();
  return error;
}

}  // namespace

int32_t WriteFolderArchive(const VFolder& folder, VFile& archive, const FolderArchiveLayers& layers,
                           uint32_t segmentSize, ArchivedFolder what) {
  std::vector<Entry> entries;
  // Paths begin with "./", as the reader demands: "./a.txt", or "./Docs/a.txt" when the folder
  // Docs itself is included.
  VText path("."), name;
  if (what == ArchivedFolder::kWithFolder && folder.GetName(name) == 0) {
    path.AppendUniChar(u'/');
    path.AppendString(name);
  }
  AddEntries(folder, path, entries);
  VFileStreamCutter segments(&archive, segmentSize);
  {
    // Lives only in this block, so it is closed and gone before the contents open the same
    // segments.
    VCompressStream header(&segments);
    int32_t error = header.DoOpenWriting();
    if (!error) error = WriteHeader(header, layers, entries);
    const int32_t closeError = header.DoCloseWriting(true);
    if (error || closeError) return error ? error : closeError;
  }
  const LayerStack stack(segments, layers);
  VStream& to = stack.Top();
  int32_t error = to.DoOpenWriting();
  for (const Entry& entry : entries) {
    for (const bool resourceFork : {false, true})
      if (!error) error = WriteFork(to, *entry.file, resourceFork);
  }
  // Closes even after an error, and the earlier error is the one answered.
  const int32_t closeError = to.DoCloseWriting(true);
  return error ? error : closeError;
}

}  // namespace zv
