/*
 * Gives the language its commands on pictures: reading and writing image files, turning them into
 * bytes, compressing them and making thumbnails. A handler takes its arguments by position,
 * fetches the source through PictureOf, passes it to an importer, exporter or compressor and
 * assigns the result to another argument or back to the same one. Loading, saving and conversion
 * to bytes report through OK, while the other handlers here don't set it. InstallPictureCommands
 * binds the handlers to their command numbers.
 */
#include "lang/commands/picture_commands.h"

#include <algorithm>

#include "lang/commands/language_documents.h"
#include "lang/commands/picture_args.h"
#include "lang/interp/run/bytes_args.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/files/catalog.h"
#include "resources/lang/picture_commands.h"
#include "toolbox/graphics/pictures/image_transfer.h"

namespace zv {
namespace {

// A cancelled dialog leaves argument 2 as it was. Any other failure, such as a bad path or a
// chosen file that can't be imported, empties it, so that the method doesn't go on with an older
// picture. The document variable is cleared in both cases.
void LoadPictureFile(CommandParams& params) {
  SetOK(false);
  const bool asksUser = ArgText(params, 1).empty();
  const auto document = SelectDocumentToOpen({.path = ArgText(params, 1), .attachToWindow = true});
  const bool isRead =
      document && AssignPicture(params, 2, ImportPictureFromFile(document->file, nullptr));
  const bool isCancelled = asksUser && !document;  // which changes nothing
  if (!isRead && !isCancelled) EmptyVariableArgument(params, 2, kZvPicture);
  if (!isRead) SetDocumentVariable({});
  SetOK(isRead);
}

void SavePictureFile(CommandParams& params) {
  SetOK(false);
  const std::string_view code = ArgText(params, 3);
  // A format code has four characters or is left out, which means PICT. Any other length ends the
  // command with OK at 0 before a dialog can appear.
  if (!code.empty() && code.size() != 4) return;
  const OSType format = code.empty() ? "PICT"_4 : FormatOf(code);
  // Fetched before the dialog, so that nobody is asked for a place when there is nothing to save.
  const OwnedHandle picture = PictureOf(params, 2);
  if (!picture) return;
  const auto document = SelectDocumentToSave({.path = ArgText(params, 1), .type = format});
  if (!document) return;
  // A document that is there changes only with the whole image.
  const OwnedHandle image = ExportPictureToFormat(AsPicture(picture), format);
  const bool isSaved =
      image && WriteDocument(document->path, format,
                             {*image, static_cast<size_t>(GetHandleSize(image.get()))}) == 0;
  if (!isSaved) SetDocumentVariable({});
  SetOK(isSaved);
}

void ConvertToBlob(CommandParams& params, OSType format) {
  const OwnedHandle picture = PictureOf(params, 1);
  OwnedHandle image = picture ? ExportPictureToFormat(AsPicture(picture), format) : nullptr;
  // Noted before the move below, which leaves image null. A failed conversion still assigns an
  // empty blob, so the target doesn't keep its former bytes.
  const bool isMade = image != nullptr;
  AssignBlobToArgument(params, 2, isMade ? std::move(image) : gMemoryMgr.NewEmptyHandle());
  SetOK(isMade);
}

void PictureToBlob(CommandParams& params) { ConvertToBlob(params, FormatOf(ArgText(params, 3))); }
void PictureToGif(CommandParams& params) { ConvertToBlob(params, "GIFf"_4); }

void PictureFormats(CommandParams& params) {
  const std::vector<ImageFormat> formats = ListGraphicsExporters();
  if (TypedValue* codes = BeginResultTextArray(params, 1)) {
    for (const ImageFormat& format : formats) {
      char code[4];
      // The highest byte comes first: shifts of 24, 16, 8 and 0 turn the type of "GIFf" into G, I,
      // F, f, whatever the byte order of the machine.
      for (int i = 0; i < 4; ++i) code[i] = static_cast<char>(format.type >> (24 - 8 * i));
      AppendResultArrayElement(*codes, std::string_view(code, sizeof code));
    }
  }
  // Filled from the same list as the codes, so equal positions in the two arrays belong to the
  // same format.
  if (TypedValue* names = HasArg(params, 2) ? BeginResultTextArray(params, 2) : nullptr)
    for (const ImageFormat& format : formats) AppendResultArrayElement(*names, format.name);
}

void CompressPictureValue(CommandParams& params) {
  const OwnedHandle picture = PictureOf(params, 1);
  if (!picture) return;
  // Replaces the picture in its own argument. TrailerOf is evaluated before the call, and so while
  // the argument still holds the old value.
  AssignPicture(params, 1,
                CompressPictureData(AsPicture(picture), CompressorOf(ArgText(params, 2)),
                                    ArgLongint(params, 3)),
                TrailerOf(params, 1));
}

// --- Thumbnails ---

enum ThumbnailMode : int32_t { kStretched = 2, kWithoutMargin = 5, kCentred = 6 };

// These defaults stay for arguments that ReadThumbnail doesn't accept. A depth of 0 means that
// none of the listed depths was asked for.
struct Thumbnail {
  int width = 48, height = 48, mode = kCentred, depth = 0;
};

// Zero and negative numbers give the usual size, and large ones are cut: 5000 becomes 4000.
int PositiveOr(int32_t number, int usual) { return number > 0 ? std::min(number, 4000) : usual; }

Thumbnail ReadThumbnail(const CommandParams& params) {
  Thumbnail wanted;
  wanted.width = PositiveOr(ArgLongint(params, 3), wanted.width);
  wanted.height = PositiveOr(ArgLongint(params, 4), wanted.height);
  const int32_t mode = ArgLongint(params, 5), depth = ArgLongint(params, 6);
  if (mode == kStretched || mode == kWithoutMargin) wanted.mode = mode;
  if (std::ranges::count(std::initializer_list{1, 2, 4, 8, 16, 32}, depth)) wanted.depth = depth;
  return wanted;
}

// Draws the picture into an offscreen world and records its pixels. A picture of 192 by 96 in a
// box of 48 by 48 has the scale 0.25 and becomes 48 by 24; centred it starts at top 12, and
// without margin the box itself shrinks to 48 by 24.
OwnedHandle MakeThumbnail(PicHandle picture, const Thumbnail& wanted) {
  Rect frame, box, place;
  QDGetPictureBounds(picture, &frame);
  int width = frame.right - frame.left, height = frame.bottom - frame.top;
  if (width < 1 || height < 1) return nullptr;
  SetRect(&box, 0, 0, wanted.width, wanted.height);
  place = box;
  if (wanted.mode != kStretched) {
    // The 1.0 keeps small pictures from being enlarged.
    const double scale =
        std::min({1.0, double(wanted.width) / width, double(wanted.height) / height});
    width = std::max(1, static_cast<int>(width * scale));
    // A flat picture of 1000 by 2 in a 48 box would otherwise get a height of 0.
    height = std::max(1, static_cast<int>(height * scale));
    const int left = (wanted.width - width) / 2, top = (wanted.height - height) / 2;
    SetRect(&place, left, top, left + width, top + height);
    if (wanted.mode == kWithoutMargin) {
      SetRect(&place, 0, 0, width, height);
      box = place;
    }
  }
  const OwnedWorld world = MakeWorld(box, static_cast<int16_t>(wanted.depth));
  if (!world) return nullptr;
  // Declared after the world, so it is destroyed before the world is. The pixels are recorded
  // while it is still in scope.
  const StPort inWorld(world.get());
  DrawPicture(picture, &place);
  return RecordPixels(box);
}

void CreateThumbnail(CommandParams& params) {
  const OwnedHandle picture = PictureOf(params, 1);
  const bool isMade =
      picture && AssignPicture(params, 2, MakeThumbnail(AsPicture(picture), ReadThumbnail(params)));
  // Not for an empty variable: it may be a photo that wasn't read.
  if (!picture && params.args[0].kind == CommandArgument::kField)
    return AssignToArgument(params, 2, nullptr, kZvPicture);
  // In a loop through records it would still hold the one before.
  if (!isMade) EmptyVariableArgument(params, 2, kZvPicture);
}

}  // namespace

void InstallPictureCommands() {
  RegisterCommand(kCompressPictureCommand, CompressPictureValue);
  RegisterCommand(kLoadPictureCommand, LoadPictureFile);
  RegisterCommand(kCreateThumbnailCommand, CreateThumbnail);
  RegisterCommand(kSavePictureCommand, SavePictureFile);
  RegisterCommand(kPictureFormatsCommand, PictureFormats);
  RegisterCommand(kPictureToBLOBCommand, PictureToBlob);
  RegisterCommand(kPictureToGIFCommand, PictureToGif);
}

}  // namespace zv
