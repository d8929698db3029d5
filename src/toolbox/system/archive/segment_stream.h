// The lowest stream of an archive: files of a limited size, one after the other.
#pragma once

#include <cstdint>
#include <memory>

#include "toolbox/core/file_stream.h"
#include "toolbox/system/archive/archive_layer.h"
#include "toolbox/system/files/file.h"

namespace zv {

// Names the segments after "archive.mac" in its place. Called with 0 when an archive is opened to
// be read, whose path is then in `target`, so that it can correct the other texts; else it writes
// the segment's path into `target`, or the new name of the first file when `firstAsPart`.
using SegmentNamingHook = void (*)(VString& basePath, VString& baseName, VString& extension,
                                   VString& target, uint32_t segment, bool firstAsPart);

// "archive.mac" alone, or "archive.part001.mac", "archive.part002.mac" and so on. What was closed
// can be opened again the same way and goes on where it stopped.
class VFileStreamCutter final : public ArchiveStream {
 public:
  // The file stays the caller's. It gets its new name as soon as there is a second one. Sizes are
  // in bytes and count a header of 12; what has no room for more means the largest size.
  explicit VFileStreamCutter(VFile* file, uint32_t segmentSize = 0);
  void SetNamingHook(SegmentNamingHook hook) { fHook = hook; }

  int16_t DoOpenReading() override;
  int16_t DoOpenWriting() override;
  int16_t DoCloseReading() override;
  int16_t DoCloseWriting(bool trim) override;

 private:
  int16_t DoPutData(const void* bytes, int32_t count) override;
  int16_t DoGetData(void* bytes, int32_t& count) override;

  VFile* CurrentFile() const { return fLaterFile ? fLaterFile.get() : fFirstFile; }
  void GetSegmentName(VText& name, bool firstAsPart);
  bool Resumes(Mode mode) const;
  void NoteClosed(Mode mode);

  int16_t OpenStream(Mode mode);
  int16_t MakeFile(VFile& file);
  int16_t WriteHeader();
  int16_t ReadHeader();
  int16_t NameFirstAsPart();
  int16_t BeginNextToWrite();
  int16_t BeginNextToRead();

  VFile* fFirstFile;
  std::unique_ptr<VFile> fLaterFile;  // of the second segment and those behind it
  std::unique_ptr<VFileStream> fStream;
  VText fBasePath, fBaseName, fExtension;
  SegmentNamingHook fHook = nullptr;

  int32_t fArchiveID;  // the same in all segments
  uint32_t fSegment = 1;
  int64_t fSegmentSize;
  int64_t fDone = 0;  // of the segment, with its header; 0: that is still to come

  VText fLastPath;
  Mode fLastMode = kClosed;
  int64_t fLastPosition = 0;
};

}  // namespace zv
