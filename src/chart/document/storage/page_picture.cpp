/*
 * Draws objects into a QuickDraw picture, appends a block that stores them, and gets them back
 * from such a picture. DrawPagePicture records the drawing, and WithBlock puts a 64-byte directory
 * and up to three parts behind it: settings, objects and publications. For reading, FindDirectory
 * searches the data for a block in either byte order, and ReadPicture takes the parts in the order
 * just given, as publications are checked against the objects. A picture that yields no stored
 * objects becomes a single picture object instead.
 */
#include "chart/document/storage/page_picture.h"

#include <algorithm>
#include <array>
#include <optional>

#include "chart/document/objects/object_drawing.h"
#include "chart/document/objects/object_geometry.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"

namespace zv {
namespace {

constexpr size_t kDirectorySize = 64, kLeastPicture = 10;

struct Part {
  uint32_t offset = 0, length = 0;
};

// What stands at the start of the block; offsets count from there.
struct Directory {
  size_t start = 0;
  PageByteOrder from;
  uint32_t length = 0;
  Part settings, objects, publications;
};

// Data of the picture may hold the same four letters.
std::optional<Directory> DirectoryAt(std::string_view data, size_t start, std::endian order) {
  // `start` must not lie beyond the data, or the subtraction wraps; FindDirectory passes positions
  // that find returned.
  if (data.size() - start < kDirectorySize) return {};
  ByteReader bytes(data.substr(start, kDirectorySize), order);
  bytes.Skip(sizeof(uint32_t));
  // Braces fix the order of the reads, version before length; arguments in parentheses would leave
  // it open.
  Directory directory{.start = start, .from = {order, bytes.U32()}, .length = bytes.U32()};
  const size_t left = data.size() - start;
  if (directory.length < kDirectorySize || directory.length > left) return {};
  for (Part* part : {&directory.settings, &directory.objects, &directory.publications}) {
    *part = {bytes.U32(), bytes.U32()};
    // Added in 64 bits: offset 0xFFFFFFF0 and length 0x20 would wrap to 0x10 in 32 bits and seem
    // to fit. A part of length 0 is absent, so its offset doesn't matter.
    const bool fits = uint64_t{part->offset} + part->length <= directory.length;
    if (part->length != 0 && (part->offset < kDirectorySize || !fits)) return {};
  }
  return directory;
}

std::optional<Directory> FindDirectory(std::string_view data) {
  constexpr std::pair<std::string_view, std::endian> kSignatures[] = {
      {"CTDC", std::endian::big}, {"CDTC", std::endian::little}};
  // The big-endian letters are tried throughout the data before the little-endian ones. Where
  // DirectoryAt refuses a match, the search goes on one byte later.
  for (const auto& [signature, order] : kSignatures)
    for (size_t at = data.find(signature); at != data.npos; at = data.find(signature, at + 1))
      if (auto directory = DirectoryAt(data, at, order)) return directory;
  return {};
}

// `document`: writes its settings, too. None: there is no memory for it.
OwnedHandle WithBlock(const ChartObjectList& objects, const ChartDocument* document,
                      OwnedHandle picture) {
  if (!picture) return nullptr;
  ByteWriter parts;
  std::array<Part, 3> places;
  // Offsets include the directory, which is put in front later. Without a document, 101 bytes of
  // objects get {64, 101}, while the other two parts stay {0, 0} and ReadPicture skips them.
  const auto add = [&](Part& place, const auto& write) {
    place.offset = static_cast<uint32_t>(kDirectorySize + parts.Size());
    write();
    place.length = static_cast<uint32_t>(kDirectorySize + parts.Size()) - place.offset;
  };
  if (document) add(places[0], [&] { WriteSettings(*document, parts); });
  add(places[1], [&] { WriteObjects(objects, parts); });
  if (document && !document->GetPublications().empty())
    add(places[2], [&] { WritePublications(document->GetPublications(), parts); });
  // Makes the block even without counting the pad in a part: 101 bytes get one zero, and the block
  // is 64 + 102 = 166 long.
  parts.Zeros(parts.Size() % 2);

  ByteWriter block;
  block.U32("CTDC"_4);
  block.U32(kNewestPage);
  block.U32(static_cast<uint32_t>(kDirectorySize + parts.Size()));
  for (const Part& place : places) {
    block.U32(place.offset);
    block.U32(place.length);
  }
  // So far 12 + 3 * 8 = 36 bytes are written; 28 zeros fill the directory up to the first part.
  block.Zeros(kDirectorySize - block.Size());
  block.Bytes(parts.View());
  const Size before = GetHandleSize(picture.get());
  SetHandleSize(picture.get(), before + static_cast<Size>(block.Size()));
  // When memory is short, SetHandleSize leaves the size as it was. `*picture` is read after this,
  // since growing can move the data.
  if (GetHandleSize(picture.get()) == before) return nullptr;
  std::ranges::copy(block.View(), *picture + before);
  return picture;
}

}  // namespace

OwnedHandle DrawPagePicture(const ChartObjectList& objects, bool showsValues) {
  DocRect area{0, 0, -kUnitsPerPixel, kUnitsPerPixel};
  if (!objects.empty()) {
    area = InkBounds(*objects.front());
    for (const ChartObjectRef& object : objects) area.Include(InkBounds(*object));
  }
  const ObjectDrawing drawing{{{area.top, area.left}}, showsValues, true};
  const Rect frame = drawing.place.ToPort(area);
  // One pixel is enough, because the drawing is recorded and not looked at here.
  const OwnedWorld world = MakeWorld({0, 0, 1, 1});
  if (!world) return nullptr;
  const StPort port(world.get());
  ClipRect(&frame);  // before it begins: other programs refuse pictures with a clip beyond them
  OwnedHandle picture(reinterpret_cast<Handle>(OpenPicture(&frame)));
  if (!picture) return nullptr;
  DrawObjects(objects, drawing, area);
  // ClosePicture ends the recording of the current port, so the world has to be current again
  // whatever DrawObjects set.
  SetPort(world.get());
  ClosePicture();
  return GetHandleSize(picture.get()) > static_cast<Size>(kLeastPicture) ? std::move(picture)
                                                                         : nullptr;
}

OwnedHandle MakeObjectsPicture(const ChartObjectList& objects) {
  return WithBlock(objects, nullptr, DrawPagePicture(objects));
}

OwnedHandle MakePagePicture(const ChartDocument& document) {
  const PageSettings& settings = document.settings;
  const ChartObjectList& objects = document.GetObjects();
  const ChartObjectList none;
  // With kPageAlone the visible picture is a blank pixel and the objects stand in the block; with
  // kPictureAlone they are drawn but not stored. Settings are written either way.
  OwnedHandle picture =
      DrawPagePicture(settings.storing == kPageAlone ? none : objects, settings.showsValues);
  return WithBlock(settings.storing == kPictureAlone ? none : objects, &document,
                   std::move(picture));
}

PictureContents ReadPicture(std::string_view picture) {
  PictureContents read;
  const auto directory = FindDirectory(picture);
  // Having no block is no error: `error` stays kPageIsSound and both flags stay false.
  if (!directory) return read;
  const auto part = [&](const Part& place) {
    return ByteReader(picture.substr(directory->start + place.offset, place.length),
                      directory->from.order);
  };
  const uint32_t version = directory->from.version;
  if (version < kOldestPage) read.error = kPageTooOld;
  if (version > kNewestPage) read.error = kPageTooNew;
  if (read.error) return read;
  if (directory->settings.length > 0) {
    ByteReader bytes = part(directory->settings);
    read.error = ReadSettings(bytes, directory->from, read.page);
    read.isWholePage = true;
  }
  // An error stops the parts that follow, but `page` keeps what was read before it, so `error` has
  // to be looked at first.
  if (!read.error && directory->objects.length > 0) {
    ByteReader bytes = part(directory->objects);
    read.error = ReadObjects(bytes, directory->from, read.page.contents.objects);
    read.hasObjects = !read.error;
  }
  if (!read.error && directory->publications.length > 0) {
    ByteReader bytes = part(directory->publications);
    read.error = ReadPublications(bytes, read.page);
  }
  // Comes after the publications, which name objects by their stored ids.
  NumberObjects(read.page.contents.objects, read.page.lastId);
  return read;
}

ChartObjectList ObjectsOfPicture(std::string_view data) {
  PictureContents contents = ReadPicture(data);
  if (contents.hasObjects && !contents.page.contents.objects.empty())
    return std::move(contents.page.contents.objects);
  const std::string_view alone = StripPicture(data);
  OwnedHandle picture(NewHandleOf(alone.data(), alone.size()));
  Rect frame{};
  // Without a handle the frame stays all zero, and the next test refuses it.
  if (picture) QDGetPictureBounds(reinterpret_cast<PicHandle>(picture.get()), &frame);
  if (frame.right <= frame.left || frame.bottom <= frame.top) return {};
  const DocRect bounds{0, 0, -UnitsOfPixels(frame.bottom - frame.top),
                       UnitsOfPixels(frame.right - frame.left)};
  return {std::make_shared<const ChartObject>(MakePicture(bounds, std::move(picture)))};
}

ChartObjectList ObjectsOfPicture(std::string_view picture, const PageFormat& page) {
  ChartObjectList objects = ObjectsOfPicture(picture);
  const bool isPhoto = objects.size() == 1 && objects[0]->id == 0;  // else it was on a page
  if (!isPhoto) return objects;
  const DocRect& bounds = objects[0]->bounds;
  // The smaller ratio makes both sides fit: 1600 by 900 on a page of 800 by 600 gives min(0.5,
  // 0.67) = 0.5, so 800 by 450. Smaller photos aren't enlarged.
  const double factor = std::min(double(page.width) / double(bounds.Width()),
                                 double(page.height) / double(bounds.Height()));
  if (factor >= 1) return objects;
  auto fitted = std::make_shared<ChartObject>(*objects[0]);
  ScaleObject(*fitted, {}, factor, factor);
  return {std::move(fitted)};
}

// The result is a view into the argument and lasts no longer than its data. If the block stands at
// 0, there is no picture before it and the data comes back whole.
std::string_view StripPicture(std::string_view picture) {
  const auto directory = FindDirectory(picture);
  return directory && directory->start > 0 ? picture.substr(0, directory->start) : picture;
}

}  // namespace zv
