#include "toolbox/system/archive/segment_stream.h"

#include <algorithm>
#include <cstdio>
#include <limits>

#include "platform/base/bytes.h"
#include "toolbox/system/files/folder.h"
#include "toolbox/system/host/system_services.h"

namespace zv {
namespace {

constexpr OSType kSegmentTag = "VFSC"_4;
constexpr int32_t kHeaderSize = 12;  // tag, archive, segment
constexpr uint32_t kLargestSegment = 0x80000000;
constexpr std::u16string_view kFirstPart = u".part001";

// Whatever its case.
void RemoveFirstPart(VText& text) {
  const int32_t length = static_cast<int32_t>(kFirstPart.size());
  const int32_t rest = text.GetLength() - length;
  if (rest < 0) return;
  VStr<8> end(text.GetView().substr(static_cast<size_t>(rest)));
  end.ToLower();
  if (end.GetView() == kFirstPart) text.KeepSubString(1, rest);
}

// The user shows where the next segment is.
std::unique_ptr<VFile> AskForSegment(const VFile& missing) {
  VGetFileDialogFilter filter;
  filter.AddFilter(std::make_unique<VFileFilter>());
  VText name;
  missing.GetName(name);
  filter.SetMessage(name);
  filter.SetPreferenceKey("VSCT"_4);
  return VSystem::RunGetFileDialog(filter);
}

}  // namespace

VFileStreamCutter::VFileStreamCutter(VFile* file, uint32_t segmentSize)
    : fFirstFile(file),
      fArchiveID(VSystem::RandomInRange(std::numeric_limits<int32_t>::min(),
                                        std::numeric_limits<int32_t>::max())),
      fSegmentSize(segmentSize > kHeaderSize ? segmentSize : kLargestSegment) {
  if (!file) return;
  file->GetExtension(fExtension);
  fBasePath = file->GetPathText();
  file->GetName(fBaseName);
  for (VText* base : {&fBasePath, &fBaseName})
    base->KeepSubString(1, base->GetLength() - fExtension.GetLength());
}

void VFileStreamCutter::GetSegmentName(VText& name, bool firstAsPart) {
  if (fHook) return fHook(fBasePath, fBaseName, fExtension, name, fSegment, firstAsPart);
  name = firstAsPart ? fBaseName : fBasePath;
  char part[20];
  std::snprintf(part, sizeof part, ".part%03u", fSegment);
  if (firstAsPart || fSegment > 1) name.AppendCString(part);
  name.AppendString(fExtension);
}

bool VFileStreamCutter::Resumes(Mode mode) const {
  return fLastMode == mode && CurrentFile()->GetPathText().GetView() == fLastPath.GetView();
}

void VFileStreamCutter::NoteClosed(Mode mode) {
  fLastPath = CurrentFile()->GetPathText();
  fLastMode = mode;
  fLastPosition = fStream->GetPos();
}

int16_t VFileStreamCutter::OpenStream(Mode mode) {
  fStream = std::make_unique<VFileStream>(CurrentFile());
  fError = mode == kReading ? fStream->DoOpenReading() : fStream->DoOpenWriting();
  fMode = fError ? kClosed : mode;
  if (fError) fStream.reset();
  return fError;
}

int16_t VFileStreamCutter::MakeFile(VFile& file) {
  file.SetTypeAndCreator(0, 0);
  const int32_t error = file.Create(true);
  if (!error) file.Close();
  return static_cast<int16_t>(error);
}

int16_t VFileStreamCutter::DoOpenWriting() {
  if (const int16_t error = CheckMode(kClosed)) return error;
  if (!fFirstFile) return kStreamNoMemory;
  if (fBasePath.IsEmpty()) return kStreamNothingThere;
  const bool goesOn = Resumes(kWriting);
  if (!goesOn) {
    if ((fError = MakeFile(*CurrentFile()))) return fError;
  }
  if (!OpenStream(kWriting) && goesOn) fError = fStream->SetPos(fStream->GetSize());
  return fError;
}

int16_t VFileStreamCutter::DoCloseWriting(bool trim) {
  if (const int16_t error = CheckMode(kWriting)) return error;
  NoteClosed(kWriting);
  fMode = kClosed;
  const int16_t closeError = fStream->DoCloseWriting(trim);
  fStream.reset();
  const int16_t error = std::exchange(fError, kStreamNotOpen);
  return error ? error : closeError;
}

int16_t VFileStreamCutter::DoPutData(const void* bytes, int32_t count) {
  if (const int16_t error = CheckMode(kWriting)) return error;
  const auto* from = static_cast<const char*>(bytes);
  while (count > 0 && !fError) {
    if (fDone == 0 && WriteHeader()) break;
    const auto now = static_cast<int32_t>(std::min<int64_t>(count, fSegmentSize - fDone));
    fError = fStream->PutData(from, now);
    fDone += now;
    from += now;
    count -= now;
    if (!fError && fDone == fSegmentSize) BeginNextToWrite();
  }
  return fError;
}

int16_t VFileStreamCutter::WriteHeader() {
  for (const uint32_t field : {kSegmentTag, static_cast<uint32_t>(fArchiveID), fSegment})
    fError = fStream->PutLong(static_cast<int32_t>(field));
  fDone = kHeaderSize;
  return fError;
}

int16_t VFileStreamCutter::BeginNextToWrite() {
  fError = fStream->DoCloseWriting(true);
  fStream.reset();
  fMode = kClosed;
  if (!fError && fSegment == 1) NameFirstAsPart();
  if (fError) return fError;
  ++fSegment;
  VText path;
  GetSegmentName(path, false);
  auto file = std::make_unique<VFile>(path);
  if ((fError = MakeFile(*file))) {
    --fSegment;
    return fError;
  }
  fLaterFile = std::move(file);
  fDone = 0;
  return OpenStream(kWriting);
}

int16_t VFileStreamCutter::NameFirstAsPart() {
  VText name;
  GetSegmentName(name, true);
  const std::unique_ptr<VFolder> folder = fFirstFile->GetParentFolder();
  if (!folder) return fError = kStreamNoMemory;
  VFile old(*folder, name);
  if (old.Exists()) fError = static_cast<int16_t>(old.Delete());
  if (!fError) fError = static_cast<int16_t>(fFirstFile->Rename(name));
  return fError;
}

int16_t VFileStreamCutter::DoOpenReading() {
  if (const int16_t error = CheckMode(kClosed)) return error;
  if (!fFirstFile) return kStreamNoMemory;
  if (fBasePath.IsEmpty() || !CurrentFile()->Exists()) return kStreamNothingThere;
  const bool goesOn = Resumes(kReading);
  if (!OpenStream(kReading) && goesOn) fError = fStream->SetPos(fLastPosition);
  if (fHook) {
    VText path(CurrentFile()->GetPathText());
    fHook(fBasePath, fBaseName, fExtension, path, 0, false);
  } else {
    RemoveFirstPart(fBasePath);
    RemoveFirstPart(fBaseName);
  }
  return fError;
}

int16_t VFileStreamCutter::DoCloseReading() {
  if (const int16_t error = CheckMode(kReading)) return error;
  NoteClosed(kReading);
  fMode = kClosed;
  fStream->DoCloseReading();
  fStream.reset();
  return std::exchange(fError, kStreamNotOpen);
}

int16_t VFileStreamCutter::DoGetData(void* bytes, int32_t& count) {
  int32_t left = std::exchange(count, 0);
  if (const int16_t error = CheckMode(kReading)) return error;
  while (left > 0 && !fError) {
    if (fDone == 0 && ReadHeader()) break;
    const int64_t inSegment = std::max<int64_t>(fStream->GetSize() - fDone, 0);
    auto now = static_cast<int32_t>(std::min<int64_t>(left, inSegment));
    fError = fStream->GetData(static_cast<char*>(bytes) + count, now);
    fDone += now;
    count += now;
    left -= now;
    if (left > 0 && !fError) BeginNextToRead();
  }
  return fError;
}

int16_t VFileStreamCutter::ReadHeader() {
  char bytes[kHeaderSize];
  int32_t count = kHeaderSize;
  if ((fError = fStream->GetData(bytes, count))) return fError;
  const auto order = OrderOfTag({bytes, kHeaderSize}, kSegmentTag);
  ByteReader header(bytes, kHeaderSize, order.value_or(std::endian::big));
  header.Skip(sizeof kSegmentTag);
  const int32_t archive = header.S32();
  if (fSegment == 1) fArchiveID = archive;
  if (!order || archive != fArchiveID || header.U32() != fSegment) return fError = kArchiveDamaged;
  fDone = kHeaderSize;
  return 0;
}

int16_t VFileStreamCutter::BeginNextToRead() {
  fStream->DoCloseReading();
  fStream.reset();
  fMode = kClosed;
  ++fSegment;
  VText path;
  GetSegmentName(path, false);
  auto file = std::make_unique<VFile>(path);
  if (!file->Exists()) file = AskForSegment(*file);
  if (!file) return fError = kStreamNothingThere;
  fLaterFile = std::move(file);
  fDone = 0;
  return OpenStream(kReading);
}

}  // namespace zv
