/*
 * Turns image files into recorded pictures and pictures back into image files, through a fixed
 * table of components. A caller finds a table row and opens an instance of it, hands the instance
 * its input, and then asks for the picture or the export. Import goes by the bytes themselves: a
 * stored picture is copied, other images are decoded and recorded in a port without pixels. Export
 * writes the picture's own bytes or draws it into an image for the row's encoder.
 */
#include "platform/dialogs/still_image.h"

#include <algorithm>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/bytes.h"
#include "platform/base/memory.h"
#include "platform/dialogs/still_image_objects.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_core.h"
#include "platform/draw/draw_image.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/image_codecs.h"
#include "platform/draw/picture_compressed.h"
#include "platform/draw/picture_opcodes.h"
#include "platform/draw/picture_recorder.h"
#include "platform/files/catalog.h"
#include "platform/files/forks.h"
#include "platform/files/whole_file.h"

namespace zv {

namespace {

constexpr size_t kPictureFileHeader = 512;
constexpr OSType kCreator = "ogle"_4;
constexpr uint32_t kReadsFiles = 4096;  // flag of importers that file dialogs ask for

std::string EncodeJpeg(const PixelImage& image) {
  constexpr int kUsualQuality = 85;
  return WriteJpeg(image, kUsualQuality);
}

constexpr ComponentDescription Importer(OSType format) {
  return {kGraphicsImporter, format, "ZvCl"_4, kReadsFiles, 0};
}
constexpr ComponentDescription Exporter(OSType format) {
  return {kGraphicsExporter, format, "ZvCl"_4, 0, 0};
}

// Exporters stand in the order in which menus offer them.
const ComponentRecord kComponents[] = {
    {Exporter("PICT"_4), "PICT"_p, "Writes pictures"_p, "pict"_4, nullptr},
    {Exporter("JPEG"_4), "JPEG"_p, "Writes JPEG images"_p, "jpg "_4, EncodeJpeg},
    {Exporter("PNGf"_4), "PNG"_p, "Writes PNG images"_p, "png "_4, WritePng},
    {Exporter("TIFF"_4), "TIFF"_p, "Writes TIFF images"_p, "tif "_4, WriteTiff},
    {Exporter("BMPf"_4), "BMP"_p, "Writes BMP images"_p, "bmp "_4, WriteBmp},
    {Exporter("GIFf"_4), "GIF"_p, "Writes GIF images"_p, "gif "_4, WriteGif},
    {Exporter("WBMP"_4), "WBMP"_p, "Writes WBMP images"_p, "wbmp"_4, WriteWbmp},
    {Importer("PICT"_4), "PICT"_p, "Reads pictures"_p, "pict"_4, nullptr},
    {Importer("JPEG"_4), "JPEG"_p, "Reads JPEG images"_p, "jpg "_4, nullptr},
    {Importer("PNGf"_4), "PNG"_p, "Reads PNG images"_p, "png "_4, nullptr},
    {Importer("GIFf"_4), "GIF"_p, "Reads GIF images"_p, "gif "_4, nullptr},
    {Importer("TIFF"_4), "TIFF"_p, "Reads TIFF images"_p, "tif "_4, nullptr},
    {Importer("BMPf"_4), "BMP"_p, "Reads BMP images"_p, "bmp "_4, nullptr},
    {{kCompressionSettings, "imag"_4, "ZvCl"_4, 0, 0}, "Compression"_p, ""_p, 0, nullptr},
};

// A zero field in what is wanted matches anything, and flags count just where the mask has bits.
// With flags and mask both 4096, importers pass and exporters, whose flags are 0, don't.
bool Fits(const ComponentDescription& one, const ComponentDescription& wanted) {
  const auto same = [](OSType has, OSType asked) { return !asked || has == asked; };
  return same(one.type, wanted.type) && same(one.subtype, wanted.subtype) &&
         same(one.manufacturer, wanted.manufacturer) &&
         (one.flags & wanted.flagsMask) == (wanted.flags & wanted.flagsMask);
}

// The length byte is stored too, so an empty text takes one byte. A null handle means the text
// isn't wanted.
void SetText(Handle handle, ConstStr255Param text) {
  if (!handle) return;
  SetHandleSize(handle, text[0] + 1);
  if (!MemError()) std::copy_n(text, text[0] + 1, reinterpret_cast<unsigned char*>(*handle));
}

// Makes a port without pixels current for a scope, to record in.
class RecordingPort {
 public:
  RecordingPort() : fPort(CreateNewPort()) { SetPort(fPort); }
  ~RecordingPort() { DisposePort(fPort); }
  RecordingPort(const RecordingPort&) = delete;
  RecordingPort& operator=(const RecordingPort&) = delete;

  template <class Draw>
  PicHandle Record(const Rect& frame, Draw draw) {
    PicHandle picture = fPort ? OpenPicture(&frame) : nullptr;
    if (!picture) return nullptr;
    draw(fPort, static_cast<PictureRecorder&>(*fPort->recorder));
    ClosePicture();
    // A picture no longer than its fixed part holds no operations and counts as a failure. It is
    // freed here, so callers need to test for null alone.
    if (GetHandleSize(reinterpret_cast<Handle>(picture)) > static_cast<Size>(sizeof(Picture)))
      return picture;
    KillPicture(picture);
    return nullptr;
  }
  // Other programs take the region that clips it for the size of an image.
  template <class Draw>
  PicHandle RecordImage(const Rect& frame, Draw draw) {
    if (fPort) ClipRect(&frame);
    return Record(frame, draw);
  }

 private:
  // Must stay the first member: it is then made before the constructor changes the port and
  // destroyed after DisposePort has run.
  const StPort fBefore;
  CGrafPtr fPort;
};

// Where the picture of a file starts: behind a header of zeros, or at once. Null: it is none.
std::string_view PictureIn(std::string_view bytes) {
  // The version comes right behind the picture's fixed part, so it is looked for there, first with
  // 512 bytes skipped and then with none.
  for (const size_t start : {kPictureFileHeader, size_t{0}}) {
    if (bytes.size() < start + sizeof(Picture)) continue;
    ByteReader operations(bytes.substr(start + sizeof(Picture)));
    const uint16_t first = operations.U16(), version = operations.U16();
    const bool isNew = first == kOpVersion && version == kPictureVersion2;
    if (operations.Ok() && (isNew || first == kPictureVersion1)) return bytes.substr(start);
  }
  return {};
}

OSErr ImporterFor(std::string_view bytes, ComponentInstance* importer) {
  const OSType type = PictureIn(bytes).empty() ? ImageTypeOf(bytes) : "PICT"_4;
  *importer = type ? OpenDefaultComponent(kGraphicsImporter, type) : nullptr;
  return *importer ? OSErr{0} : kImageUnreadable;
}

// The dots of a large photograph take several times as much room as its file, more than a record
// has.
bool IsKeptAsFile(std::string_view bytes, const PixelImage& image) {
  // This limit of 1,048,576 must be exceeded: an opaque PNG of 1024 by 1024 is still drawn as
  // dots, while one of 1200 by 900, with 1,080,000, keeps its file.
  constexpr size_t kPixelsOfPhotograph = 1 << 20;
  const OSType type = ImageTypeOf(bytes);
  return type == "JPEG"_4 || image.isSeeThrough ||
         (type == "PNGf"_4 && image.pixels.size() > kPixelsOfPhotograph);
}

OSErr PictureOfImage(std::string_view bytes, PicHandle* picture) {
  OSErr error;
  const auto image = DecodeImage(bytes, &error);
  if (!image) return error;
  if (!image->isWhole) return kImageUnreadable;
  // Whoever reads the picture finds it upright.
  const std::string upright = UprightJpeg(bytes, *image);
  // Starts over with the turned file, so that the frame below gets the sides of the upright image.
  if (!upright.empty()) return PictureOfImage(upright, picture);
  const Rect frame{0, 0, static_cast<int16_t>(image->height), static_cast<int16_t>(image->width)};
  *picture = RecordingPort().RecordImage(frame, [&](CGrafPtr port, PictureRecorder& recorder) {
    if (IsKeptAsFile(bytes, *image))
      recorder.File(port, bytes, frame);
    else
      DrawPixelImage(port, *image, frame, frame, kSrcCopy, nullptr);
  });
  return *picture ? OSErr{0} : kErrNoMemory;
}

// A white image of the picture's size with the picture on it. Worlds hold part of its width.
OSErr DrawImageOf(PicHandle picture, PixelImage& image) {
  Rect frame;
  QDGetPictureBounds(picture, &frame);
  // Moves the corner to (0, 0), so right and bottom become width and height: left 20 and right 220
  // turn into 0 and 200.
  OffsetRect(&frame, -frame.left, -frame.top);
  if (const OSErr error = image.SetSize(frame.right, frame.bottom)) return error;
  CGrafPtr before;
  GDHandle device;
  GetGWorld(&before, &device);
  OSErr error = 0;
  // Each pass makes a world for one upright strip and draws the whole picture at its full frame,
  // so just the part inside the strip lands in it. A picture two and a half times as wide as
  // kWidestDeepMap takes three passes, the last one half as wide.
  for (int left = 0; left < frame.right && !error; left += kWidestDeepMap) {
    Rect part = frame;
    part.left = static_cast<int16_t>(left);
    part.right = static_cast<int16_t>(std::min<int>(left + kWidestDeepMap, frame.right));
    GWorldPtr world;
    error = NewGWorld(&world, 32, &part, nullptr, nullptr, 0);
    if (error) break;
    SetGWorld(world, nullptr);
    DrawPicture(picture, &frame);
    const DeepPixels pixels(**GetGWorldPixMap(world), part, DeepPixels::kRead);
    for (int v = 0; v < frame.bottom; ++v)
      std::copy_n(pixels.At(left, v), part.right - left, image.Row(v) + left);
    // The caller's port comes back before the world goes, or the current port would be one that is
    // disposed of.
    SetGWorld(before, device);
    DisposeGWorld(world);
  }
  return error;
}

OSErr Export(PicHandle picture, Component exporter, std::string* bytes) {
  if (!picture) return kImageUnreadable;
  // A row without an encoder means the picture format itself: 512 zeros and then the picture's
  // bytes, the layout that PictureIn tries first.
  if (!exporter->encode) {
    const auto handle = reinterpret_cast<Handle>(picture);
    bytes->assign(kPictureFileHeader, '\0');
    bytes->append(*handle, static_cast<size_t>(GetHandleSize(handle)));
    return 0;
  }
  PixelImage image;
  if (const OSErr error = DrawImageOf(picture, image)) return error;
  *bytes = exporter->encode(image);
  return bytes->empty() ? kErrNoMemory : OSErr{0};
}

}  // namespace

// To list all matches, pass null first and then each result in turn. Results point into the table
// and aren't to be freed.
Component FindNextComponent(Component after, const ComponentDescription* wanted) {
  const Component start = after ? after + 1 : std::begin(kComponents);
  const auto found = std::find_if(start, std::end(kComponents), [wanted](const auto& component) {
    return Fits(component.description, *wanted);
  });
  return found == std::end(kComponents) ? nullptr : found;
}

OSErr GetComponentInfo(Component component, ComponentDescription* description, Handle name,
                       Handle information) {
  if (!component) return kErrParameter;
  *description = component->description;
  SetText(name, component->name);
  SetText(information, component->information);
  return 0;
}

ComponentInstance OpenComponent(Component component) {
  return component ? new ComponentInstanceRecord{component} : nullptr;
}

ComponentInstance OpenDefaultComponent(OSType type, OSType subtype) {
  const ComponentDescription wanted{type, subtype};
  return OpenComponent(FindNextComponent(nullptr, &wanted));
}

OSErr CloseComponent(ComponentInstance instance) {
  delete instance;
  return 0;
}

// Each step runs only if those before it succeeded, so the caller gets the first error, and the
// importer stays null unless all went well. The bytes choose the importer, not the file's name.
OSErr GetGraphicsImporterForFile(const FSSpec* file, ComponentInstance* importer) {
  *importer = nullptr;
  FSRef ref;
  std::string path, bytes;
  OSErr error = FSpMakeFSRef(*file, &ref);
  if (!error) error = FSRefMakePath(ref, &path);
  if (!error) error = ReadWholeFile(path, &bytes);
  if (!error) error = ImporterFor(bytes, importer);
  if (!error) (*importer)->file = std::move(bytes);
  return error;
}

OSErr GraphicsImportSetDataHandle(ComponentInstance importer, Handle image) {
  if (!importer || !image) return kErrParameter;
  importer->data = image;
  return 0;
}

OSErr GraphicsImportGetAsPicture(ComponentInstance importer, PicHandle* picture) {
  *picture = nullptr;
  if (!importer) return kErrParameter;
  // The bytes decide here too, not the type with which the importer was opened. A stored picture
  // is copied without the 512 bytes that may precede it.
  const std::string_view bytes = importer->Bytes(), stored = PictureIn(bytes);
  if (stored.empty()) return PictureOfImage(bytes, picture);
  *picture = reinterpret_cast<PicHandle>(NewHandleOf(stored.data(), stored.size()));
  return *picture ? OSErr{0} : kErrNoMemory;
}

// It is one when its file makes the same picture again.
std::string StoredJpegOf(PicHandle picture) {
  constexpr std::string_view kBegin = "\xFF\xD8\xFF", kEnd = "\xFF\xD9";
  const auto bytesOf = [](PicHandle any) {
    const auto handle = reinterpret_cast<Handle>(any);
    return std::string_view(*handle, static_cast<size_t>(GetHandleSize(handle)));
  };
  const std::string_view stored = bytesOf(picture);
  // The first start mark and the last end mark bound the candidate: with them at 100 and 5000 it
  // is 4902 bytes long. Such bytes can also occur by chance, so the comparison below decides.
  const size_t begin = stored.find(kBegin), end = stored.rfind(kEnd);
  if (begin == stored.npos || end == stored.npos || end < begin) return {};
  const std::string_view file = stored.substr(begin, end + kEnd.size() - begin);
  Rect frame;
  QDGetPictureBounds(picture, &frame);
  const PicHandle again = RecordingPort().RecordImage(
      frame, [&](CGrafPtr port, PictureRecorder& recorder) { recorder.File(port, file, frame); });
  // Compared before KillPicture, as the view points into the new picture's handle. One different
  // byte gives an empty result.
  const bool isSame = again && bytesOf(again) == stored;
  KillPicture(again);
  return isSame ? JpegWithoutNotes(file) : std::string();
}

OSErr GraphicsExportSetInputPicture(ComponentInstance exporter, PicHandle picture) {
  if (!exporter) return kErrParameter;
  exporter->picture = picture;
  return 0;
}

OSErr GraphicsExportSetOutputHandle(ComponentInstance exporter, Handle output) {
  if (!exporter) return kErrParameter;
  exporter->output = output;
  return 0;
}

// The export is built in full before the output is touched, so if it fails the handle keeps its
// old content. The size may be null.
OSErr GraphicsExportDoExport(ComponentInstance exporter, uint32_t* size) {
  if (!exporter || !exporter->output) return kErrParameter;
  std::string bytes;
  if (const OSErr error = Export(exporter->picture, exporter->component, &bytes)) return error;
  SetHandleSize(exporter->output, static_cast<Size>(bytes.size()));
  if (const OSErr error = MemError()) return error;
  std::ranges::copy(bytes, *exporter->output);
  if (size) *size = static_cast<uint32_t>(bytes.size());
  return 0;
}

OSErr GraphicsExportGetDefaultFileNameExtension(ComponentInstance exporter, OSType* extension) {
  if (!exporter) return kErrParameter;
  *extension = exporter->component->extension;
  return 0;
}

// The picture is recorded anew from its own operations.
OSErr CompressPicture(PicHandle source, PicHandle target, uint32_t quality, OSType compressor) {
  constexpr int kLeast = 20, kMost = 98;  // of JPEG's scale to 100
  if (!source || !target) return kErrParameter;
  OwnedHandle made;
  // With any other compressor nothing is recorded, and the target becomes a plain copy of the
  // source.
  if (compressor == "jpeg"_4) {
    Rect frame;
    QDGetPictureBounds(source, &frame);
    const auto record = [&](CGrafPtr, PictureRecorder& recorder) {
      // The limit is applied before the cast, so a huge quality can't turn negative. The scale
      // runs from 20 at quality 0 to 98 at the best, with about 59 halfway. Dividing before
      // multiplying would give 0 for any share below the best.
      const int share = static_cast<int>(std::min(quality, kBestCompressionQuality));
      recorder.CompressImages(kLeast + (kMost - kLeast) * share / int{kBestCompressionQuality});
      DrawPicture(source, &frame);
    };
    made.reset(reinterpret_cast<Handle>(RecordingPort().Record(frame, record)));
    if (!made) return kErrNoMemory;
  }
  const Handle from = made ? made.get() : reinterpret_cast<Handle>(source);
  const auto to = reinterpret_cast<Handle>(target);
  SetHandleSize(to, GetHandleSize(from));
  if (const OSErr error = MemError()) return error;
  std::copy_n(*from, GetHandleSize(from), *to);
  return 0;
}

OSErr CompressPictureFile(int16_t source, int16_t target, uint32_t quality, OSType compressor) {
  std::string bytes;
  if (const OSErr error = ReadWholeFork(source, &bytes)) return error;
  // The source must begin with the 512-byte header; unlike in PictureIn, no picture is looked for
  // at the very start.
  if (bytes.size() < kPictureFileHeader + sizeof(Picture)) return kImageUnreadable;
  const std::string_view stored = std::string_view(bytes).substr(kPictureFileHeader);
  // The second handle starts empty because CompressPicture refuses null and sets the size itself.
  const OwnedHandle picture(NewHandleOf(stored.data(), stored.size())), compressed(NewHandle(0));
  if (!picture || !compressed) return kErrNoMemory;
  const OSErr error =
      CompressPicture(reinterpret_cast<PicHandle>(picture.get()),
                      reinterpret_cast<PicHandle>(compressed.get()), quality, compressor);
  if (error) return error;
  // Keeps the source's own header, whatever it holds, and puts the new picture behind it. The
  // target fork is written only when all of this is ready.
  bytes.resize(kPictureFileHeader);
  bytes.append(*compressed, static_cast<size_t>(GetHandleSize(compressed.get())));
  return ReplaceWholeFork(target, bytes);
}

}  // namespace zv
