/*
 * Cuts the bytes that pass through into units of a fixed size and joins them again, while
 * subclasses give each unit its format. Puts fill one shared buffer and hand it to WriteUnit when
 * it is full; gets empty it and then call ReadUnit for more. The first error stays in fError and
 * stops further work until a close reports it.
 */
#include "toolbox/system/archive/archive_layer.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "platform/base/bytes.h"
#include "toolbox/system/files/file_errors.h"

namespace zv {

int16_t ArchiveStream::CheckMode(Mode wanted) const {
  if (fMode == wanted) return 0;
  switch (fMode) {
    case kClosed: return kStreamNotOpen;
    case kReading: return wanted == kClosed ? kStreamAlreadyOpen : kStreamIsReading;
    case kWriting: return wanted == kClosed ? kStreamAlreadyOpen : kStreamIsWriting;
  }
  return 0;
}

std::optional<std::endian> OrderOfTag(std::string_view bytes, OSType tag) {
  const uint32_t found = ByteReader(bytes).U32();
  if (found == tag) return std::endian::big;
  if (found == ReverseBytes(tag)) return std::endian::little;
  return {};
}

int16_t ArchiveLayer::Open(Mode mode) {
  if (const int16_t error = CheckMode(kClosed)) return error;
  if (!fInner) return kStreamNothingThere;
  // Stays set when the inner stream fails to open, so the layer has to be closed before it can be
  // opened again.
  fMode = mode;
  fUnit.clear();
  fTaken = 0;
  return fError = mode == kReading ? fInner->DoOpenReading() : fInner->DoOpenWriting();
}

int16_t ArchiveLayer::DoCloseReading() {
  if (const int16_t error = CheckMode(kReading)) return error;
  fMode = kClosed;
  const int16_t innerError = fInner->DoCloseReading();
  // From here on fError says that the stream is not open. An error of the pass goes before one of
  // closing the inner stream.
  const int16_t error = std::exchange(fError, kStreamNotOpen);
  return error ? error : innerError;
}

int16_t ArchiveLayer::DoCloseWriting(bool trim) {
  if (const int16_t error = CheckMode(kWriting)) return error;
  // Has to come before the mode changes, as it writes nothing in a closed layer.
  WriteLastUnit();
  fMode = kClosed;
  const int16_t innerError = fInner->DoCloseWriting(trim);
  const int16_t error = std::exchange(fError, kStreamNotOpen);
  return error ? error : innerError;
}

int16_t ArchiveLayer::WriteLastUnit() {
  if (fMode != kWriting || fError) return fError;
  // The unit may be empty: 65536 bytes in units of 32768 make two full units and an empty one,
  // which marks the end.
  fError = WriteUnit(fUnit);
  fUnit.clear();
  return fError;
}

int16_t ArchiveLayer::DoPutData(const void* bytes, int32_t count) {
  if (const int16_t error = CheckMode(kWriting)) return error;
  std::string_view left(static_cast<const char*>(bytes), static_cast<size_t>(std::max(count, 0)));
  while (!left.empty() && !fError) {
    const size_t now = std::min(left.size(), fUnitSize - fUnit.size());
    fUnit.append(left.substr(0, now));
    left.remove_prefix(now);
    if (fUnit.size() < fUnitSize) break;
    fError = WriteUnit(fUnit);
    fUnit.clear();
  }
  return fError;
}

int16_t ArchiveLayer::DoGetData(void* bytes, int32_t& count) {
  const auto wanted = static_cast<size_t>(std::max(count, 0));
  count = 0;
  if (const int16_t error = CheckMode(kReading)) return error;
  size_t done = 0;
  while (done < wanted) {
    if (fTaken == fUnit.size()) ReadNextUnit();
    if (fError) break;
    const size_t now = std::min(wanted - done, fUnit.size() - fTaken);
    std::memcpy(static_cast<char*>(bytes) + done, fUnit.data() + fTaken, now);
    fTaken += now;
    done += now;
  }
  // After an error this still tells how many bytes were copied before it.
  count = static_cast<int32_t>(done);
  return fError;
}

size_t ArchiveLayer::ReadNextUnit() {
  fTaken = 0;
  fError = ReadUnit(fUnit);
  if (fError) fUnit.clear();
  return fUnit.size();
}

int16_t ArchiveLayer::ReadInner(std::string& bytes, size_t count) {
  bytes.resize(count);
  auto read = static_cast<int32_t>(count);
  const int16_t error = fInner->GetData(bytes.data(), read);
  if (error) return error;
  return static_cast<size_t>(read) == count ? 0 : kStreamEnd;
}

}  // namespace zv
