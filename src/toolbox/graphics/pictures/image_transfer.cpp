/*
 * Converts pictures to and from other formats with the graphics importers and exporters of
 * QuickTime. Components are opened for one job and closed by OwnedComponent, and results are
 * handed out as handles that the caller owns. InstallImageTransfer connects these conversions to
 * the file and scrap services, which reach them only through the tables that it fills.
 */
#include "toolbox/graphics/pictures/image_transfer.h"

#include <algorithm>
#include <cstring>

#include "platform/base/text_memory.h"
#include "platform/dialogs/still_image.h"
#include "platform/ui/ui_scrap.h"
#include "toolbox/graphics/pictures/picture_scan.h"
#include "toolbox/system/files/picture_services.h"

namespace zv {
namespace {

// A unique_ptr doesn't call this for null, so a component that couldn't be opened needs no special
// care.
struct ComponentCloser {
  void operator()(ComponentInstanceRecord* component) const { CloseComponent(component); }
};
using OwnedComponent = std::unique_ptr<ComponentInstanceRecord, ComponentCloser>;

template <class Visit>
void ForEachFormat(OSType kind, Visit visit) {
  const ComponentDescription wanted{kind};
  // Null starts the search, and each component found is where the next search goes on. The subtype
  // passed to the visitor is the file format.
  for (Component one = nullptr; (one = FindNextComponent(one, &wanted));) {
    ComponentDescription found;
    GetComponentInfo(one, &found, nullptr, nullptr);
    visit(one, found.subtype);
  }
}

std::span<const PictureFileType> ReadableTypes() {
  // Filled at the first call and then kept, as every importer has to be opened for its extension.
  // Importers registered later are not in the list, and one that names no extension has 0.
  static const std::vector<PictureFileType> types = [] {
    std::vector<PictureFileType> known;
    ForEachFormat(kGraphicsImporter, [&](Component component, OSType type) {
      const OwnedComponent importer(OpenComponent(component));
      OSType extension = 0;
      GraphicsExportGetDefaultFileNameExtension(importer.get(), &extension);
      known.push_back({type, extension});
    });
    return known;
  }();
  return types;
}

std::string BytesOfHandle(const OwnedHandle& data) {
  return data ? std::string(*data.get(), static_cast<size_t>(GetHandleSize(data.get())))
              : std::string();
}

std::string PngOfPicture(std::string_view picture) {
  // The exporter wants a picture handle, so the bytes go into a temporary one that lives until the
  // export is done.
  const OwnedHandle copy =
      gMemoryMgr.NewHandleFromData(picture.data(), static_cast<Size>(picture.size()));
  if (!copy) return {};
  return BytesOfHandle(ExportPictureToFormat(reinterpret_cast<PicHandle>(copy.get()), "PNGf"_4));
}

std::string PictureOfPng(std::string_view png) {
  const OwnedHandle image = gMemoryMgr.NewHandleFromData(png.data(), static_cast<Size>(png.size()));
  // Declared behind the image, so the importer is closed before the data that it reads are
  // disposed of.
  const OwnedComponent importer(OpenDefaultComponent(kGraphicsImporter, "PNGf"_4));
  PicHandle picture = nullptr;
  if (image && importer && GraphicsImportSetDataHandle(importer.get(), image.get()) == 0)
    GraphicsImportGetAsPicture(importer.get(), &picture);
  // The picture is disposed of once its bytes are copied. If a step before failed it is null, and
  // the text is empty.
  return BytesOfHandle(OwnedHandle(reinterpret_cast<Handle>(picture)));
}

}  // namespace

OwnedHandle ImportPictureFromFile(const FSSpec& file, int32_t* error) {
  ComponentInstance opened = nullptr;
  PicHandle picture = nullptr;
  OSErr result = GetGraphicsImporterForFile(&file, &opened);
  const OwnedComponent importer(opened);
  if (!result) result = GraphicsImportGetAsPicture(importer.get(), &picture);
  // Only a lack of memory is told apart; other failures count as a file that can't be read.
  if (error) *error = result == 0 ? 0 : result == kMemoryFull ? kImageNoMemory : kImageNotRead;
  return OwnedHandle(reinterpret_cast<Handle>(picture));
}

std::vector<ImageFormat> ListGraphicsExporters() {
  std::vector<ImageFormat> formats;
  ForEachFormat(kGraphicsExporter, [&](Component component, OSType type) {
    const OwnedHandle name = gMemoryMgr.NewEmptyHandle();
    ComponentDescription description;
    GetComponentInfo(component, &description, name.get(), nullptr);
    // The handle holds a Pascal string, its length in the first byte.
    formats.push_back({type, reinterpret_cast<ConstStr255Param>(*name.get())});
  });
  return formats;
}

OwnedHandle ExportPictureToFormat(PicHandle picture, OSType format) {
  const OwnedComponent exporter(OpenDefaultComponent(kGraphicsExporter, format));
  // Starts empty; the exporter makes it as large as the image needs.
  OwnedHandle image = gMemoryMgr.NewEmptyHandle();
  if (!exporter || !image) return nullptr;
  GraphicsExportSetInputPicture(exporter.get(), picture);
  GraphicsExportSetOutputHandle(exporter.get(), image.get());
  return GraphicsExportDoExport(exporter.get(), nullptr) == 0 ? std::move(image) : nullptr;
}

OwnedHandle CompressPictureData(PicHandle picture, OSType compressor, int32_t quality) {
  OwnedHandle compressed = gMemoryMgr.NewEmptyHandle();
  const bool isDone =
      compressed && CompressPicture(picture, reinterpret_cast<PicHandle>(compressed.get()),
                                    static_cast<uint32_t>(std::max(quality, 0)), compressor) == 0;
  return isDone ? std::move(compressed) : nullptr;
}

std::optional<ImageCompression> AskImageCompression() {
  const OwnedComponent dialog(OpenDefaultComponent(kCompressionSettings, 0));
  SpatialSettings settings;
  // The dialog gets the default settings before it opens and is asked for them again after it
  // closes. Cancelling makes the request return an error, which ends the chain.
  if (!dialog || SCSetInfo(dialog.get(), kSpatialSettings, &settings) != 0 ||
      SCRequestImageSettings(dialog.get()) != 0 ||
      SCGetInfo(dialog.get(), kSpatialSettings, &settings) != 0)
    return std::nullopt;
  return ImageCompression{settings.codecType, static_cast<int32_t>(settings.quality)};
}

void InstallImageTransfer() {
  // Assigns the whole tables, so entries not named here lose what they held.
  gPictureServices = {.FileTypes = ReadableTypes, .LimitComponents = LimitPictureComponents};
  gScrapPictures = {.toPng = PngOfPicture, .fromPng = PictureOfPng};
}

}  // namespace zv
