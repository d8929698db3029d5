/*
 * Turns a print record into one block of bytes and back. The block holds a head, the classic image
 * of 120 bytes, the flattened settings and the flattened page format, in this order. When reading,
 * the content field and the two sizes decide which part counts: the image alone, values in the
 * head, or the flattened parts. In the last case the image is still compared, and wins where it
 * disagrees. Swapping works on the stored bytes themselves and must run before the block is read.
 */
#include "toolbox/graphics/printing/stored_print_record.h"

#include <algorithm>
#include <cstring>

#include "platform/base/bytes.h"

namespace zv {
namespace {

enum ContentKind : int16_t { kClassicImageOnly = 0, kFlattenedSettings = 1, kHeaderValues = 2 };

// The image of the classic record follows, then the flattened settings, then the page format.
struct StoredPrintRecord {
  // These fields are the stored layout itself, big-endian and without gaps. Offsets in
  // SwapPrintRecordBytes repeat it as plain numbers, so a change here needs one there.
  be32 imageOffset;
  be16 version;
  be32 settingsSize, formatSize;
  be16 content;  // ContentKind
  beu32 copies, firstPage, lastPage;
  be16 orientation;
  be64 scale;  // percent, a real
  be16 colorMode;
  be64 unused[2];  // the reals 300 and 300
  uint8_t reserved[10];
};
static_assert(sizeof(StoredPrintRecord) == 66);

constexpr size_t kImageSize = kClassicPrintRecordSize;

// The view borrows the handle's bytes. A temporary handle serves only until the end of the
// statement that makes it.
std::string_view BytesOf(const OwnedHandle& handle) {
  return handle ? std::string_view(*handle.get(), GetHandleSize(handle.get())) : std::string_view();
}

// Where the two say the same about paper and device.
bool AgreesWith(std::string_view a, std::string_view b) {
  // Together the parts cover bytes 0 to 45 without a gap. Differences from byte 46 on don't count.
  constexpr struct { size_t at, size; } kCompared[] = {{0, 2}, {2, 14}, {16, 8}, {24, 8}, {32, 14}};
  return std::ranges::all_of(kCompared, [&](const auto& part) {
    return a.substr(part.at, part.size) == b.substr(part.at, part.size);
  });
}

bool UseFlattened(PrintRecord& record, std::string_view settings, std::string_view format) {
  const auto handleOf = [](std::string_view bytes) {
    return gMemoryMgr.NewHandleFromData(bytes.data(), static_cast<Size>(bytes.size()));
  };
  PMPrintSettings newSettings = nullptr;
  PMPageFormat newFormat = nullptr;
  // Each half is taken on its own: if one can't be read, the record keeps its former object for
  // it. Only when both fail is the answer false.
  if (PMUnflattenPrintSettings(handleOf(settings).get(), &newSettings) == kPMNoError)
    record.SetSettings(newSettings);
  if (PMUnflattenPageFormat(handleOf(format).get(), &newFormat) == kPMNoError)
    record.SetFormat(newFormat);
  return newSettings || newFormat;
}

void UseHeaderValues(PrintRecord& record, const StoredPrintRecord& head) {
  const PMPrintSettings settings = record.Settings();
  PMSetCopies(settings, head.copies);
  PMSetPageRange(settings, 1, kPMAllPages);
  PMSetFirstPage(settings, head.firstPage);
  PMSetLastPage(settings, head.lastPage);
  PMSetColorMode(settings, static_cast<uint16_t>(head.colorMode));
  PMSetOrientation(record.Format(), static_cast<uint16_t>(head.orientation));
  PMSetScale(record.Format(), std::bit_cast<double>(int64_t{head.scale}));
}

}  // namespace

OwnedHandle PrintRecordBuildStored(const PrintRecord& record) {
  const OwnedHandle image = GetOldPrintRecord(record);
  Handle flat = nullptr;
  PMFlattenPrintSettings(record.Settings(), &flat);
  const OwnedHandle settings(flat);
  // Otherwise a failing second call would leave the first handle here, and two owners would free
  // it.
  flat = nullptr;
  PMFlattenPageFormat(record.Format(), &flat);
  const OwnedHandle format(flat);
  if (!image || !settings || !format) return nullptr;

  StoredPrintRecord head{};
  // The image begins at 66, so the settings begin at 186 and the format at 186 plus settingsSize.
  head.imageOffset = sizeof head;
  head.version = 1;
  head.settingsSize = GetHandleSize(settings.get());
  head.formatSize = GetHandleSize(format.get());
  head.content = kFlattenedSettings;
  uint32_t number = 0;
  PMGetCopies(record.Settings(), &number);
  head.copies = number;
  PMGetFirstPage(record.Settings(), &number);
  head.firstPage = number;
  PMGetLastPage(record.Settings(), &number);
  head.lastPage = number;
  uint16_t word = 0;
  PMGetColorMode(record.Settings(), &word);
  head.colorMode = static_cast<int16_t>(word);
  PMGetOrientation(record.Format(), &word);
  head.orientation = static_cast<int16_t>(word);
  double real = 0;
  PMGetScale(record.Format(), &real);
  // The bits of the real are stored, not a rounded number: 100 percent becomes 0x4059000000000000.
  head.scale = std::bit_cast<int64_t>(real);
  for (be64& resolution : head.unused) resolution = std::bit_cast<int64_t>(300.0);

  ByteWriter bytes;
  bytes.Put(head);
  for (const OwnedHandle* part : {&image, &settings, &format}) bytes.Bytes(BytesOf(*part));
  return gMemoryMgr.NewHandleFromData(bytes.Data(), static_cast<Size>(bytes.Size()));
}

bool PrintRecordApplyStored(PrintRecord& record, std::string_view stored) {
  ByteReader bytes(stored);
  const auto head = bytes.Get<StoredPrintRecord>();
  if (!bytes.Ok()) return false;
  const int64_t settingsSize = head.settingsSize, formatSize = head.formatSize;
  // Two sizes of 0 mean the image alone, whatever content says, even kHeaderValues.
  const bool isImageOnly = head.content == kClassicImageOnly || (!settingsSize && !formatSize);
  if (head.content == kHeaderValues && !isImageOnly) {
    UseHeaderValues(record, head);
    return true;
  }
  // In 64 bits the sum of two large sizes can't overflow, and an offset that points into the head
  // is turned away.
  const int64_t offset = head.imageOffset;
  if (offset < static_cast<int64_t>(sizeof head) || settingsSize < 0 || formatSize < 0)
    return false;
  bytes.Seek(static_cast<size_t>(offset));
  const std::string_view image = bytes.Bytes(kImageSize);
  if (!bytes.Ok()) return false;
  if (isImageOnly) return UseOldPrintRecord(record, image);

  if (head.content != kFlattenedSettings) return false;
  // The length must fit exactly: sizes of 500 and 300 need 800 bytes behind the image. That is why
  // the rest, after the settings, can be taken as the format.
  if (static_cast<int64_t>(bytes.Left()) != settingsSize + formatSize) return false;
  const std::string_view settings = bytes.Bytes(static_cast<size_t>(settingsSize));
  if (!UseFlattened(record, settings, bytes.Rest())) return false;
  // Programs that know only the classic record have changed that alone.
  if (!AgreesWith(BytesOf(GetOldPrintRecord(record)), image)) UseOldPrintRecord(record, image);
  // The flattened parts are in place by now, so an image that can't be converted doesn't make this
  // a failure.
  return true;
}

void SwapPrintRecordBytes(Handle stored) {
  const auto size = static_cast<size_t>(GetHandleSize(stored));
  // Turns count neighbouring fields of the given width: (16, 4, 3) turns 16 to 19, 20 to 23 and 24
  // to 27. It stops at the end of the block, so a short record or a wild image offset writes
  // nothing outside.
  const auto swap = [&](size_t at, size_t width, int count = 1) {
    for (; count > 0 && at + width <= size; --count, at += width)
      std::reverse(*stored + at, *stored + at + width);
  };
  // Offset and version are turned first, because the head is read as big-endian just below. The
  // bytes 01 00 become 00 01, version 1. This works only toward big-endian: a record already in
  // that order would show version 256 and be left half turned.
  swap(0, 4);
  swap(4, 2);
  if (size < sizeof(StoredPrintRecord)) return;
  const auto& head = *HPtr<StoredPrintRecord>(stored);
  if (head.version != 1 || head.imageOffset < 0) return;
  swap(6, 4, 2);
  swap(14, 2);
  swap(16, 4, 3);
  swap(28, 2);
  swap(30, 8);
  swap(38, 2);
  swap(40, 8, 2);
  swap(56, 2, 4);

  const auto image = static_cast<size_t>(int32_t{head.imageOffset});
  // Words by their place in the image. Bytes 30, 31, 56 to 61, 68, 69, 80 and 81 keep their order,
  // and 70 to 77 are two longer fields turned below. The flattened parts behind the image aren't
  // turned.
  constexpr struct {
    size_t at;
    int count;
  } kWords[] = {{0, 1},  {2, 7},  {16, 4}, {24, 1}, {26, 1}, {28, 1}, {32, 7}, {46, 1}, {48, 1},
                {50, 1}, {52, 1}, {54, 1}, {62, 1}, {64, 1}, {66, 1}, {78, 1}, {82, 19}};
  for (const auto& words : kWords) swap(image + words.at, 2, words.count);
  swap(image + 70, 4, 2);
}

}  // namespace zv
