/*
 * Moves pictures between command arguments and handles, removing the trailer on the way in and
 * appending it on the way out. It also records pixels as a picture and turns four-character codes
 * into format and compressor types.
 */
#include "lang/commands/picture_args.h"

#include <algorithm>

#include "lang/interp/run/bytes_args.h"
#include "platform/base/bytes.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "toolbox/core/memory.h"

namespace zv {
namespace {

constexpr Size kTrailer = sizeof(PictureTrailer);

}  // namespace

OwnedHandle PictureOf(const CommandParams& params, int n) {
  const Handle value = GetArgumentTargetValue(params, n, kZvPicture);
  // A value no longer than the trailer counts as no picture. Of 100 bytes, 94 are the picture and
  // the trailer starts at offset 94.
  const Size size = value ? GetHandleSize(value) - kTrailer : 0;
  return size > 0 ? gMemoryMgr.NewHandleFromData(*value, size) : nullptr;
}

PictureTrailer TrailerOf(const CommandParams& params, int n) {
  const Handle value = GetArgumentTargetValue(params, n, kZvPicture);
  const Size size = value ? GetHandleSize(value) - kTrailer : 0;
  return size > 0 ? *reinterpret_cast<const PictureTrailer*>(*value + size) : PictureTrailer{};
}

bool AssignPicture(const CommandParams& params, int n, OwnedHandle picture,
                   const PictureTrailer& trailer) {
  if (!picture) return false;
  const Size size = GetHandleSize(picture.get());
  // The handle must grow before the trailer is written, and is dereferenced again afterwards
  // because growing can move its block.
  if (!gMemoryMgr.SetHandleSizeClear(picture.get(), size + kTrailer)) return false;
  *reinterpret_cast<PictureTrailer*>(*picture + size) = trailer;
  AssignToArgument(params, n, std::move(picture), kZvPicture);
  return true;
}

OwnedHandle RecordPixels(const Rect& box) {
  CGrafPtr port = nullptr;
  GetPort(&port);
  const PicHandle recorded = OpenPicture(&box);
  if (!recorded) return nullptr;
  const BitMap* const pixels = GetPortBitMapForCopyBits(port);
  // Copying the port onto itself leaves the pixels in place; while a picture is open, the drawing
  // is recorded into it.
  CopyBits(pixels, pixels, &box, &box, kSrcCopy, nullptr);
  ClosePicture();
  return OwnedHandle(reinterpret_cast<Handle>(recorded));
}

OSType FormatOf(std::string_view code) {
  const OSType type = code.size() < 4 ? 0 : ByteReader(code).U32();
  return type == "jpeg"_4 ? "JPEG"_4 : type;
}

OSType CompressorOf(std::string_view code) {
  constexpr OSType kKnown[] = {"rpza"_4, "jpeg"_4, "rle "_4, "raw "_4, "smc "_4, "cvid"_4};
  if (code.size() < 4) return 0;
  std::string lower(code.substr(0, 4));
  std::ranges::transform(lower, lower.begin(), [](char c) {
    return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 'a' - 'A') : c;
  });
  const OSType type = ByteReader(lower).U32();
  // Known compressors match in either case, so "JPEG" gives 'jpeg'; an unknown code keeps its own
  // capitals.
  return std::ranges::count(kKnown, type) ? type : ByteReader(code).U32();
}

}  // namespace zv
