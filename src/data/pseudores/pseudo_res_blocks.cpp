/*
 * Keeps the books for the space inside one open fork, in blocks of 64 bytes. Create or Open must
 * come first, because they fill the header fields and page offsets on which the other methods
 * rely. Allocating and freeing change the bitmap only in memory, loading its pages as they are
 * touched. WriteMap puts the bytes of a new map on the disk, and Update then writes the header,
 * the dirty pages and, if it changed, the page table. AreaCheck tests areas against copies of the
 * pages, so a check leaves the real bitmap as it was.
 */
#include "data/pseudores/pseudo_res_blocks.h"

#include <algorithm>

#include "data/pseudores/pseudo_res_error.h"
#include "platform/base/bytes.h"
#include "platform/files/forks.h"
#include "toolbox/core/bits.h"

namespace zv {
namespace {

constexpr int32_t kBlockSize = 64, kHeaderSize = 36;
constexpr ResType kFirstSignature = "DDUU"_4, kLastSignature = "DDUY"_4, kMagic = "Mgic"_4;
constexpr uint32_t kInUseFlag = 1;
constexpr int32_t kMapUnit = 1024;
constexpr int32_t kMostPages = 8192;  // as many as 2 GB have

// Where the parts of a new file lie.
constexpr int32_t kPageTable = 64, kFirstPage = 4160, kNewMap = 4672, kNewEnd = 5696;
// The small table has the 4096 bytes between kPageTable and kFirstPage. The large one holds 32768
// / 4 = 8192 offsets, which is just kMostPages.
constexpr int32_t kSmallTableEntries = 1022, kSmallTableSize = 4096, kLargeTableSize = 32768;

bool IsSignature(ResType signature) {
  return signature >= kFirstSignature && signature <= kLastSignature;
}

constexpr int64_t RoundUp(int64_t size, int64_t unit) { return (size + unit - 1) / unit * unit; }

}  // namespace

PseudoResBlocks::~PseudoResBlocks() { FSCloseFork(fFork); }

OSErr PseudoResBlocks::Create() {
  fAllocatedEnd = kNewEnd;
  fMapOffset = kNewMap;
  fMapLength = 2;
  fPageTableOffset = kPageTable;
  fPageOffsets = {kFirstPage};
  fPages.push_back(std::make_unique<Page>());
  // The new file's 5696 bytes are 89 blocks, all in use from the start. The page and its offset
  // must be in place before this call, or MarkBlocks finds no page and marks nothing.
  MarkBlocks(0, kNewEnd / kBlockSize, true);
  const std::string_view page(reinterpret_cast<const char*>(fPages[0]->bits.data()), kPageBytes);

  ByteWriter bytes;
  for (const int32_t word : {int32_t(fSignature), kNewEnd, kNewMap, kPageTable, fMapLength})
    bytes.U32(static_cast<uint32_t>(word));
  bytes.Zeros(kPageTable - bytes.Size());
  bytes.U32(kFirstPage);
  bytes.Zeros(kFirstPage - bytes.Size());
  bytes.Bytes(page);
  bytes.Zeros(kNewEnd - bytes.Size());
  bytes.Bytes(page);
  return Write(0, bytes.View());
}

OSErr PseudoResBlocks::Open() {
  char bytes[kHeaderSize];
  if (const OSErr error = Read(0, bytes, sizeof bytes); error != 0) return error;
  // The signature is first read as big-endian. If it makes no sense that way the file is taken as
  // little-endian, and the check further down refuses it if that gives no signature either.
  fOrder = IsSignature(ByteReader(bytes, 4).U32()) ? std::endian::big : std::endian::little;
  ByteReader header(bytes, sizeof bytes, fOrder);
  fSignature = header.U32();
  fAllocatedEnd = header.S32();
  fMapOffset = header.S32();
  fPageTableOffset = header.S32();
  fMapLength = header.S32();
  const uint32_t flags = header.U32();
  fWasInUse = header.U32() == kMagic && (flags & kInUseFlag);
  // One page covers 4096 * 64 = 262144 bytes: an end of 5696 needs one page, an end of 262145
  // needs two. An end of 0 gives no page and is refused below.
  const int64_t pages =
      RoundUp(fAllocatedEnd, kPageBlocks * kBlockSize) / (kPageBlocks * kBlockSize);
  if (!IsSignature(fSignature) || pages < 1 || pages > kMostPages) return kNotAPseudoResFile;

  std::string offsets(static_cast<size_t>(pages) * 4, '\0');
  if (Read(fPageTableOffset, offsets.data(), static_cast<int32_t>(offsets.size())) != 0)
    return kDamagedPseudoResMap;
  ByteReader reader(offsets, fOrder);
  for (int32_t n = 0; n < pages; ++n) fPageOffsets.push_back(reader.S32());
  fPages.resize(fPageOffsets.size());
  return 0;
}

OSErr PseudoResBlocks::MarkInUse(bool isInUse) {
  // The machine may fail, too: the mark must not go before what it vouches for is on the disk.
  if (!isInUse)
    if (const OSErr error = FSFlushFork(fFork); error != 0) return error;
  // The flag is kept as well as written, so that each later WriteHeader, such as the one in
  // Update, repeats the same mark.
  fIsInUse = isInUse;
  return WriteHeader();
}

int64_t PseudoResBlocks::FileSize() const {
  int64_t size = 0;
  return FSGetForkSize(fFork, &size) == 0 ? size : 0;
}

OSErr PseudoResBlocks::Read(int64_t offset, void* bytes, int32_t size) const {
  if (const OSErr error = FSSetForkPosition(fFork, kPosFromStart, offset); error != 0) return error;
  int64_t read = 0;
  return FSReadFork(fFork, size, bytes, &read);
}

OSErr PseudoResBlocks::Write(int64_t offset, std::string_view bytes) {
  if (const OSErr error = SeekPseudoResFile(offset); error != 0) return error;
  return FSWriteFork(fFork, static_cast<int64_t>(bytes.size()), bytes.data());
}

// Areas that were taken and not yet written may begin behind the end of the file.
OSErr PseudoResBlocks::SeekPseudoResFile(int64_t position) {
  const OSErr error = FSSetForkPosition(fFork, kPosFromStart, position);
  // Only a position behind the end of the file is mended, and only up to one page past the
  // allocated end; other errors go back as they are. With a file of 6208 bytes and position 7000,
  // 792 bytes are missing, so it grows by 1024 to 7232.
  if (error != kErrEndOfFile || position >= int64_t{fAllocatedEnd} + kPageBytes) return error;
  const int64_t end = FileSize();
  const OSErr growError = FSSetForkSize(fFork, end + RoundUp(position - end, kPageBytes));
  return growError != 0 ? growError : FSSetForkPosition(fFork, kPosFromStart, position);
}

PseudoResBlocks::Page* PseudoResBlocks::GetBitmapPage(int32_t n) {
  // Null for a page that the file doesn't have; MarkBlocks relies on it to stop at the end of the
  // bitmap.
  if (n < 0 || n >= PageCount()) return nullptr;
  if (!fPages[n]) {
    fPages[n] = std::make_unique<Page>();
    if (fPageOffsets[n] < fAllocatedEnd &&
        Read(fPageOffsets[n], fPages[n]->bits.data(), kPageBytes) != 0) {
      // Blocks of which nothing is known must not be given away.
      fPages[n]->bits.fill(0xFF);
    }
  }
  return fPages[n].get();
}

// The first of so many free blocks in a row. They may go on behind the allocated end.
int32_t PseudoResBlocks::FindFreeBlocks(int32_t count) {
  const auto isFull = [](const Page& page) {
    return std::ranges::all_of(page.bits, [](uint8_t byte) { return byte == 0xFF; });
  };
  while (fFirstFreePage < PageCount() && isFull(*GetBitmapPage(fFirstFreePage))) ++fFirstFreePage;

  // The run is carried from page to page, so that an area may begin at the end of one page and go
  // on in the next. The start changes only when a page reports a new one.
  int32_t run = 0, start = 0;
  for (int32_t n = fFirstFreePage; n < PageCount() && run < count; ++n) {
    const int32_t found = FindFreeBitRun(GetBitmapPage(n)->bits, run, count);
    if (found >= 0) start = n * kPageBlocks + found;
  }
  // A run that is still too short here reaches the end of the last page, and AllocateBlocks adds
  // what is missing behind it. Without any run the area begins at the allocated end.
  return run > 0 ? start : fAllocatedEnd / kBlockSize;
}

void PseudoResBlocks::MarkBlocks(int32_t first, int32_t count, bool isInUse) {
  for (int32_t block = first; block < first + count; ++block) {
    Page* page = GetBitmapPage(block / kPageBlocks);
    if (!page) return;
    // The lowest bit of a byte is its first block: block 10 is bit 2 of byte 1.
    uint8_t& byte = page->bits[block % kPageBlocks / 8];
    const uint8_t bit = static_cast<uint8_t>(1 << block % 8);
    byte = static_cast<uint8_t>(isInUse ? byte | bit : byte & ~bit);
    page->isDirty = true;
  }
}

// Each page lies in blocks of its own, which may need a further page.
void PseudoResBlocks::CoverAllocatedEnd() {
  constexpr int64_t kCovered = int64_t{kPageBlocks} * kBlockSize;
  // A new page lengthens the file itself, so the test is made again after each. With one page and
  // an end of 262208, the new page goes to 262656 and the end becomes 263168, which two pages
  // cover.
  while (PageCount() * kCovered < fAllocatedEnd) {
    const auto offset = static_cast<int32_t>(RoundUp(fAllocatedEnd, kPageBytes));
    fPageOffsets.push_back(offset);
    fPages.push_back(std::make_unique<Page>());
    fAllocatedEnd = offset + kPageBytes;
    fPageTableChanged = true;
  }
}

OSErr PseudoResBlocks::AllocateBlocks(int64_t size, int32_t& offset) {
  const int32_t count = BlocksFor(size);
  const int32_t first = FindFreeBlocks(count);
  const int64_t end = (int64_t{first} + count) * kBlockSize;
  // Refused before anything has changed. The 262144 bytes kept below the limit leave room for the
  // bitmap pages that CoverAllocatedEnd may add, so the end still fits 32 bits.
  if (end > INT32_MAX - kPageBlocks * kBlockSize) return kErrDiskFull;

  const int32_t oldPages = PageCount();
  fAllocatedEnd = std::max(fAllocatedEnd, static_cast<int32_t>(end));
  CoverAllocatedEnd();
  // The blocks of new pages can be marked only now, since the bits for them may lie in those very
  // pages.
  for (int32_t n = oldPages; n < PageCount(); ++n)
    MarkBlocks(fPageOffsets[n] / kBlockSize, kPageBytes / kBlockSize, true);
  MarkBlocks(first, count, true);
  offset = first * kBlockSize;
  return 0;
}

void PseudoResBlocks::FreeBlocks(int32_t offset, int32_t size) {
  if (size <= 0 || offset < 0) return;
  const int32_t first = offset / kBlockSize;
  // Counts every block that the bytes touch: 1024 bytes at 4672 run from block 73 to block 88,
  // which makes 16.
  MarkBlocks(first, (offset + size - 1) / kBlockSize - first + 1, false);
  // Without this, FindFreeBlocks would go on skipping a page that has room again.
  fFirstFreePage = std::min(fFirstFreePage, first / kPageBlocks);
}

OSErr PseudoResBlocks::ReadMap(std::string& map) const {
  // Added in 64 bits, so that a large offset and length can't wrap round and pass. The test also
  // comes before the length is used to reserve memory.
  if (fMapOffset < 0 || fMapLength < 0 || int64_t{fMapOffset} + fMapLength > FileSize())
    return kDamagedPseudoResMap;
  map.resize(static_cast<size_t>(fMapLength));
  return Read(fMapOffset, map.data(), fMapLength);
}

// Its area is reserved in whole kilobytes, so that it can grow a little where it is.
OSErr PseudoResBlocks::WriteMap(std::string_view map) {
  const int64_t area = RoundUp(static_cast<int64_t>(map.size()), kMapUnit);
  const int64_t oldArea = RoundUp(fMapLength, kMapUnit);
  int32_t offset = fMapOffset;
  // A map that grows from 1000 to 1020 bytes stays in its kilobyte and is overwritten there; one
  // of 1030 needs 2048 bytes and moves.
  if (area != oldArea) {
    if (const OSErr error = AllocateBlocks(area, offset); error != 0) return error;
  }
  const OSErr error = Write(offset, map);
  // After a move one of the two areas is given up: the old one if the write went well, otherwise
  // the new one. The old one must not be freed earlier, as the fields still lead to it when the
  // write fails.
  if (offset != fMapOffset) {
    const auto [unused, size] =
        error == 0 ? std::pair(fMapOffset, oldArea) : std::pair(offset, area);
    FreeBlocks(unused, static_cast<int32_t>(size));
  }
  if (error != 0) return error;
  fMapOffset = offset;
  fMapLength = static_cast<int32_t>(map.size());
  return 0;
}

OSErr PseudoResBlocks::Update() {
  // The table moves once, when it outgrows its place behind the header. This comes first because
  // it changes the bitmap and the table's offset, both of which are written below.
  if (fPageTableChanged && fPageTableOffset == kPageTable && PageCount() > kSmallTableEntries) {
    int32_t offset = 0;
    if (const OSErr error = AllocateBlocks(kLargeTableSize, offset); error != 0) return error;
    FreeBlocks(kPageTable, kSmallTableSize);
    fPageTableOffset = offset;
  }
  if (const OSErr error = WriteHeader(); error != 0) return error;
  for (int32_t n = 0; n < PageCount(); ++n) {
    if (!fPages[n] || !fPages[n]->isDirty) continue;
    const std::string_view bits(reinterpret_cast<const char*>(fPages[n]->bits.data()), kPageBytes);
    if (const OSErr error = Write(fPageOffsets[n], bits); error != 0) return error;
    fPages[n]->isDirty = false;
  }
  return fPageTableChanged ? WritePageOffsets() : OSErr{0};
}

OSErr PseudoResBlocks::WriteHeader() {
  ByteWriter header(fOrder);
  header.U32(fSignature);
  for (const int32_t word : {fAllocatedEnd, fMapOffset, fPageTableOffset, fMapLength})
    header.U32(static_cast<uint32_t>(word));
  header.U32(fIsInUse ? kInUseFlag : 0);
  header.U32(kMagic);
  header.Zeros(kHeaderSize - header.Size());
  return Write(0, header.View());
}

OSErr PseudoResBlocks::WritePageOffsets() {
  ByteWriter offsets(fOrder);
  for (const int32_t offset : fPageOffsets) offsets.U32(static_cast<uint32_t>(offset));
  const OSErr error = Write(fPageTableOffset, offsets.View());
  // After a failure the table still counts as changed, so the next Update tries again.
  fPageTableChanged = error != 0;
  return error;
}

bool PseudoResBlocks::AreaCheck::ClearCheckBlocks(int32_t offset, int32_t size) {
  // Keeps the block numbers within the pages that exist, so GetBitmapPage has no null to give
  // below.
  if (offset < 0 || size < 0 || int64_t{offset} + size > fBlocks.fAllocatedEnd) return false;
  for (int32_t block = offset / kBlockSize; block < BlocksFor(int64_t{offset} + size); ++block) {
    auto& page = fPages[block / kPageBlocks];
    if (!page) page = std::make_unique<Page>(*fBlocks.GetBitmapPage(block / kPageBlocks));
    uint8_t& byte = page->bits[block % kPageBlocks / 8];
    const uint8_t bit = static_cast<uint8_t>(1 << block % 8);
    if (!(byte & bit)) return false;
    // Cleared in the copy only. A second area that claims this block finds the bit gone and fails.
    byte = static_cast<uint8_t>(byte & ~bit);
  }
  return true;
}

}  // namespace zv
