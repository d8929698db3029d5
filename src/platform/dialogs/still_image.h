// Still pictures: importing image files, exporting and compressing pictures.
//
// The services are components, found by type and subtype: 'grip' imports, 'grex' exports, 'scdi'
// asks for compression settings. Their subtypes are the file types of the formats.
#pragma once

#include <string>

#include "platform/draw/draw_types.h"
#include "platform/files/file_types.h"
#include "platform/ui/ui_types.h"

namespace zv {

constexpr OSType kGraphicsImporter = "grip"_4, kGraphicsExporter = "grex"_4;
constexpr OSType kCompressionSettings = "scdi"_4;

struct ComponentDescription {
  OSType type = 0, subtype = 0, manufacturer = 0;  // 0 looks for any
  uint32_t flags = 0, flagsMask = 0;
};
struct ComponentRecord;
using Component = const ComponentRecord*;
struct ComponentInstanceRecord;
using ComponentInstance = ComponentInstanceRecord*;

// The next one after `after` (null: the first) that fits; null at the end.
Component FindNextComponent(Component after, const ComponentDescription* wanted);
// Name and information are length-prefixed texts; the handles may be null.
OSErr GetComponentInfo(Component component, ComponentDescription* description, Handle name,
                       Handle information);
ComponentInstance OpenComponent(Component component);
ComponentInstance OpenDefaultComponent(OSType type, OSType subtype);  // null: there is none
OSErr CloseComponent(ComponentInstance instance);                     // null is ignored

// --- Importing ---

// Files are known by their contents, whatever type or name they have. Results: kErrNoMemory, a file
// error, or kImageUnreadable when no importer understands the image.
OSErr GetGraphicsImporterForFile(const FSSpec* file, ComponentInstance* importer);
// The handle stays the caller's and must outlive its use.
OSErr GraphicsImportSetDataHandle(ComponentInstance importer, Handle image);
// The caller owns the picture. JPEG images stay compressed in it.
OSErr GraphicsImportGetAsPicture(ComponentInstance importer, PicHandle* picture);

// The file of a picture that was made of a JPEG and holds nothing else, as others may see it:
// without the notes of the camera. Empty: it is another one.
std::string StoredJpegOf(PicHandle picture);

// --- Exporting ---

OSErr GraphicsExportSetInputPicture(ComponentInstance exporter, PicHandle picture);
OSErr GraphicsExportSetOutputHandle(ComponentInstance exporter, Handle output);
OSErr GraphicsExportDoExport(ComponentInstance exporter, uint32_t* size);  // may be null
OSErr GraphicsExportGetDefaultFileNameExtension(ComponentInstance exporter, OSType* extension);

// --- Compressing ---

constexpr uint32_t kBestCompressionQuality = 0x400;
// Puts a copy of the picture into `target` in which 'jpeg' compresses the images of many colours.
// Other compressors leave them as they are.
OSErr CompressPicture(PicHandle source, PicHandle target, uint32_t quality, OSType compressor);
// The same for open files, each a picture behind 512 bytes; both may be the same.
OSErr CompressPictureFile(int16_t source, int16_t target, uint32_t quality, OSType compressor);

// Asks the user how to compress, through a component of the type 'scdi'. Set what is proposed and a
// picture to show it on, which stays the caller's; then request, and get what was chosen.
struct SpatialSettings {
  OSType codecType = "jpeg"_4;
  Component codec = nullptr;
  int16_t depth = 0;
  uint32_t quality = kBestCompressionQuality / 2;
};
constexpr OSType kSpatialSettings = "sptl"_4;
OSErr SCSetInfo(ComponentInstance dialog, OSType kind, const void* settings);
OSErr SCGetInfo(ComponentInstance dialog, OSType kind, void* settings);
OSErr SCRequestImageSettings(ComponentInstance dialog);  // kErrCancelled when the user cancels

}  // namespace zv
