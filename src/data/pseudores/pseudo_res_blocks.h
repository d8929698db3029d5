// The space in a local file of structure resources: blocks of 64 bytes, and a bitmap that says
// which are in use. The bitmap lies in pages somewhere in the file, and a table says where. Areas
// are taken at the first place with room, and the file never shrinks.
//
// Files of the other byte order are read and written as they are.
#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/types.h"

namespace zv {

// Calls with an OSErr answer 0 or an error.
class PseudoResBlocks {
 public:
  explicit PseudoResBlocks(int16_t fork) : fFork(fork) {}
  ~PseudoResBlocks();  // closes the fork
  PseudoResBlocks(const PseudoResBlocks&) = delete;
  PseudoResBlocks& operator=(const PseudoResBlocks&) = delete;

  [[nodiscard]] OSErr Create();
  [[nodiscard]] OSErr Open();
  // While somebody writes a file, it says so. It still did when this one was opened: whoever wrote
  // it has not finished.
  bool WasInUse() const { return fWasInUse; }
  [[nodiscard]] OSErr MarkInUse(bool isInUse);

  std::endian Order() const { return fOrder; }
  ResType Signature() const { return fSignature; }

  int64_t FileSize() const;
  [[nodiscard]] OSErr Read(int64_t offset, void* bytes, int32_t size) const;
  [[nodiscard]] OSErr Write(int64_t offset, std::string_view bytes);

  [[nodiscard]] OSErr AllocateBlocks(int64_t size, int32_t& offset);
  void FreeBlocks(int32_t offset, int32_t size);
  static int32_t BlocksFor(int64_t size) { return static_cast<int32_t>((size + 63) / 64); }

  [[nodiscard]] OSErr ReadMap(std::string& map) const;
  [[nodiscard]] OSErr WriteMap(std::string_view map);
  // Writes what changed of the bitmap and of the tables that lead to it.
  [[nodiscard]] OSErr Update();

  // Whether areas lie where the bitmap has blocks in use, each in blocks of its own.
  class AreaCheck;

 private:
  static constexpr int32_t kPageBlocks = 4096, kPageBytes = 512;
  struct Page {
    std::array<uint8_t, kPageBytes> bits{};
    bool isDirty = false;
  };

  int32_t PageCount() const { return static_cast<int32_t>(fPageOffsets.size()); }
  Page* GetBitmapPage(int32_t n);
  int32_t FindFreeBlocks(int32_t count);
  void MarkBlocks(int32_t first, int32_t count, bool isInUse);
  void CoverAllocatedEnd();
  [[nodiscard]] OSErr SeekPseudoResFile(int64_t position);
  [[nodiscard]] OSErr WriteHeader();
  [[nodiscard]] OSErr WritePageOffsets();

  const int16_t fFork;
  std::endian fOrder = std::endian::big;
  bool fWasInUse = false, fIsInUse = false;
  ResType fSignature = "DDUX"_4;
  int32_t fAllocatedEnd = 0;
  int32_t fMapOffset = 0, fMapLength = 0;
  int32_t fPageTableOffset = 0;
  bool fPageTableChanged = false;
  std::vector<int32_t> fPageOffsets;
  std::vector<std::unique_ptr<Page>> fPages;  // read when they are needed
  int32_t fFirstFreePage = 0;                 // none before it has a free block
};

class PseudoResBlocks::AreaCheck {
 public:
  explicit AreaCheck(PseudoResBlocks& blocks) : fBlocks(blocks), fPages(blocks.PageCount()) {}
  // False: it lies outside, in free blocks or in those of an area that was checked before.
  bool ClearCheckBlocks(int32_t offset, int32_t size);

 private:
  PseudoResBlocks& fBlocks;
  std::vector<std::unique_ptr<Page>> fPages;
};

}  // namespace zv
