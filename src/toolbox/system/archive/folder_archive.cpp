/*
 * Unpacks a folder archive in two passes over the same segments. The first reads the header and
 * turns all its paths into lists of names; the second goes through the layers that the header
 * describes and copies the forks of each file in the order of the entries. The contents can only
 * be read forwards, so each fork must be taken whole, even when there is no file to write it to.
 * Errors end the work at once, except that a folder that can't be made only leaves its files out.
 */
#include "toolbox/system/archive/folder_archive.h"

#include <algorithm>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "toolbox/system/archive/compress_stream.h"
#include "toolbox/system/files/folder.h"

namespace zv {
namespace {

constexpr int32_t kLongestPath = 4096;

// Archives come from outside and hold programs: a path must not lead out of the destination. What
// follows "::" is a remark.
std::optional<std::vector<std::u16string>> NamesOfPath(std::u16string_view path) {
  // "./Docs/a.txt::x" becomes "Docs" and "a.txt". The loop also runs when `begin` equals the
  // length, so that "./" and "./Docs/" yield an empty name and are refused.
  constexpr std::u16string_view kRoot = u"./";
  path = path.substr(0, path.find(u"::"));
  if (!path.starts_with(kRoot)) return {};
  std::vector<std::u16string> names;
  for (size_t begin = kRoot.size(), end; begin <= path.size(); begin = end + 1) {
    end = std::min(path.find(u'/', begin), path.size());
    const std::u16string_view name = path.substr(begin, end - begin);
    // A colon would divide the name into further folders, as it separates them in the paths built
    // later. The length 2 is given because the zero character would otherwise end the literal.
    if (name.empty() || name == u"." || name == u".." ||
        name.find_first_of(std::u16string_view(u":\0", 2)) != name.npos)
      return {};
    names.emplace_back(name);
  }
  return names;
}

bool IsLink(const VFolder& folder) {
  VText path;
  if (!folder.GetPosixPath(path)) return false;
  // With a slash at its end the path would name what the link points to instead of the link.
  std::string text(std::string_view(ByteView(path, kUtf8CharSet)));
  while (text.ends_with('/')) text.pop_back();
  std::error_code error;
  return std::filesystem::is_symlink(text, error);
}

bool IsForkTag(VStream& from) {
  char tag[sizeof kForkTag];
  int32_t count = sizeof tag;
  // The tag is accepted in either byte order.
  return from.GetData(tag, count) == 0 && OrderOfTag({tag, sizeof tag}, kForkTag);
}

}  // namespace

VFileFolderUnStream::VFileFolderUnStream() = default;
VFileFolderUnStream::~VFileFolderUnStream() = default;

int32_t VFileFolderUnStream::SetArchiveFile(VFile* file) {
  fOwnArchive.reset();
  fArchive = file;
  return file ? kFileOk : kFileNotFound;
}

int32_t VFileFolderUnStream::SetArchivePath(const VString& path) {
  // Owned here because the segments keep reading from the file after this call.
  fOwnArchive = std::make_unique<VFile>(path);
  fArchive = fOwnArchive.get();
  return kFileOk;
}

int32_t VFileFolderUnStream::SetDestinationFolder(const VString& path) {
  fDestination = path;
  // Names are appended directly to the destination, so the separator has to be there already.
  if (!fDestination.GetView().ends_with(u':')) fDestination.AppendUniChar(u':');
  return CreateFolderPath(fDestination) ? kFileOk : kFileNotFound;
}

int32_t VFileFolderUnStream::Extract() {
  // All paths are read and checked before the first file is created, so a bad one at the end still
  // stops everything in time.
  const int32_t error = ReadHeader();
  return error ? error : ExtractEntries();
}

int32_t VFileFolderUnStream::ReadHeader() {
  if (!fArchive || !fArchive->Exists()) return kFileNotFound;
  fSegments = std::make_unique<VFileStreamCutter>(fArchive);
  VCompressStream header(fSegments.get());
  int32_t error = header.DoOpenReading();
  if (!error) error = ReadEntries(header);
  // When the entries end exactly with a full block, an empty one follows that no entry asks for.
  // It has to be read here, or the contents would seem to begin with it.
  if (!error) error = header.ReadToEnd();
  header.DoCloseReading();
  if (error) NoteErrorOf(*fArchive);
  return error;
}

int32_t VFileFolderUnStream::ReadEntries(VStream& header) {
  const auto tag = static_cast<OSType>(header.GetLong());
  // The tag was read in the stream's usual order; if it came out reversed, all numbers after it
  // are reversed as well.
  if (tag == ReverseBytes(kFolderArchiveTag)) header.SetFormat(kLittleEndian, kKeepFormat);
  const bool isKnown = tag == kFolderArchiveTag || tag == ReverseBytes(kFolderArchiveTag);
  const int32_t version = header.GetLong();
  fLayers.compressed = header.GetByte();
  fLayers.groupSize = header.GetLong();
  fLayers.step = header.GetLong();
  if (header.GetError()) return header.GetError();
  if (!isKnown || version != kFolderArchiveVersion || !fLayers.AreSound()) return kArchiveDamaged;

  // Nothing is reserved for the count: entries are added as they are read, and a count that is too
  // high ends with an error of the stream.
  for (auto count = static_cast<uint32_t>(header.GetLong()); count > 0; --count) {
    VStr<kLongestPath> path;
    const int32_t result = path.ReadFromStream(header);
    if (header.GetError()) return header.GetError();
    // An empty path has no numbers behind it, so the next thing to read is another path.
    if (result == kStoredStringEmpty) continue;
    const auto names = NamesOfPath(path.GetView());
    if (result || !names) return kArchiveDamaged;
    Entry entry{.names = *names};
    // The same order in which WriteHeader puts them.
    for (uint32_t* field : {&entry.creator, &entry.type, &entry.dataSize, &entry.resourceSize})
      *field = static_cast<uint32_t>(header.GetLong());
    if (header.GetError()) return header.GetError();
    fTotal += entry.dataSize;
    fEntries.push_back(std::move(entry));
  }
  return header.GetError();
}

int32_t VFileFolderUnStream::ExtractEntries() {
  const LayerStack layers(*fSegments, fLayers);
  VStream& from = layers.Top();
  int32_t error = MustStop(kExtractionStarts) ? int32_t{kFileCancelled} : from.DoOpenReading();
  for (const Entry& entry : fEntries) {
    if (error) break;
    error = ExtractEntry(from, entry);
  }
  from.DoCloseReading();
  // Called after errors, too, so that whoever was told of the start hears of the end. A stop at
  // this point replaces an earlier error.
  if (MustStop(kExtractionEnds)) error = kFileCancelled;
  return error || !fIsIncomplete ? error : int32_t{kFileNotFound};
}

int32_t VFileFolderUnStream::ExtractEntry(VStream& from, const Entry& entry) {
  std::unique_ptr<VFile> file;
  if (!fDestination.IsEmpty()) {
    VText path;
    if (const int32_t error = MakeFolderOf(entry, path)) return error;
    if (!path.IsEmpty()) file = std::make_unique<VFile>(path, entry.type, entry.creator);
  }
  int32_t error = file ? file->Create(true) : int32_t{kFileOk};
  // Done for empty files as well, since their tag is in the contents all the same. Resources have
  // a tag only if there are any.
  if (!error) error = CopyFork(from, entry.dataSize, file.get(), false);
  if (!error && entry.resourceSize) error = CopyFork(from, entry.resourceSize, file.get(), true);
  if (error && file) NoteErrorOf(*file);
  return error;
}

// The path is empty when there is no folder for the file, which is then left out.
int32_t VFileFolderUnStream::MakeFolderOf(const Entry& entry, VText& path) {
  VText folderPath(fDestination);
  // Goes through all names but the last, which is the file's. From "Disk:Out:" and A, B, c.txt
  // come "Disk:Out:A:", "Disk:Out:A:B:" and at last "Disk:Out:A:B:c.txt".
  for (size_t i = 0; i + 1 < entry.names.size(); ++i) {
    folderPath.AppendUniChars(entry.names[i]);
    folderPath.AppendUniChar(u':');
    VFolder folder(folderPath);
    // Clean names are not enough: a link among the folders could still lead out of the
    // destination. Each level is looked at before anything is made in it.
    if (IsLink(folder)) return kArchiveDamaged;
    if (folder.ExistsAsOtherKind() || (!folder.Exists() && folder.Create() != 0)) {
      fIsIncomplete = true;
      return kFileOk;
    }
  }
  path = folderPath;
  path.AppendUniChars(entry.names.back());
  return kFileOk;
}

int32_t VFileFolderUnStream::CopyFork(VStream& from, uint32_t size, VFile* file,
                                      bool resourceFork) {
  int32_t error = kFileOk;
  if (!IsForkTag(from)) error = from.GetError() ? from.GetError() : int32_t{kArchiveDamaged};
  // A new file is open for its data.
  if (!error && file && !file->IsOpen()) error = file->Open(StreamFile::kWrite, resourceFork);
  if (!error) error = CopyBytes(from, size, file);
  // Closes after errors, too. It also lets the resources be opened next, as a file that is still
  // open would not be opened again.
  const int32_t closeError = file ? file->Close() : int32_t{kFileOk};
  return error ? error : closeError;
}

int32_t VFileFolderUnStream::CopyBytes(VStream& from, uint32_t size, VFile* file) {
  std::string buffer(std::min<uint32_t>(size, kCopyBytes), '\0');
  for (uint32_t left = size; left > 0;) {
    auto count = static_cast<int32_t>(std::min<uint32_t>(left, kCopyBytes));
    // Has to come before GetData, which puts the number of bytes it got into `count`. A fork of
    // 70000 bytes takes steps of 32768, 32768 and 4464.
    left -= static_cast<uint32_t>(count);
    if (const int16_t error = from.GetData(buffer.data(), count)) return error;
    fDone += count;
    const int32_t error = file ? file->PutData(buffer.data(), count) : int32_t{kFileOk};
    if (error) return error;
    if (MustStop(kExtractionGoesOn)) return kFileCancelled;
  }
  return kFileOk;
}

bool VFileFolderUnStream::MustStop(ExtractionPhase phase) {
  bool stop = false;
  const bool isRunning = phase == kExtractionGoesOn;
  if (fProgress) fProgress(phase, isRunning ? fDone : 0, isRunning ? fTotal : 0, stop);
  return stop;
}

void VFileFolderUnStream::NoteErrorOf(const VFile& file) {
  const VFileErrorStack& errors = file.GetErrors();
  // Errors are counted from 1, so the count is the place of the latest.
  if (const VFileError* last = errors.GetAt(errors.GetCount())) fErrors.Push(*last);
}

}  // namespace zv
