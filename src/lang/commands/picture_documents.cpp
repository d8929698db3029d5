// Open documents that hold a picture behind a head of 512 bytes.
#include "lang/commands/picture_documents.h"

#include "lang/commands/language_documents.h"
#include "lang/commands/picture_args.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/run/bytes_args.h"
#include "lang/interp/run/command_args.h"
#include "platform/dialogs/still_image.h"
#include "platform/files/forks.h"
#include "resources/lang/picture_documents.h"
#include "toolbox/core/memory.h"
#include "toolbox/graphics/pictures/image_transfer.h"

namespace zv {
namespace {

constexpr size_t kHead = 512;

enum Message : int16_t { kNotCompressed = 97, kNotLoaded = 98, kNotSaved = 99 };

// Common end of the three commands: an error is reported with the command's own message and sets
// OK to 0, and no error sets it to 1.
void End(OSErr error, Message message) {
  if (error) ReportError(message, error);
  SetOK(error == 0);
}

// Narrows to 16 bits, so CheckDocument is given the full number instead: 65537 would become 1 here
// and pass for another document.
int16_t DocumentOf(const CommandParams& params) {
  return static_cast<int16_t>(ArgLongint(params, 1));
}

// Returns the first error met, or 0 once argument 4 holds the picture.
OSErr ReadPicture(const CommandParams& params) {
  if (const OSErr error = CheckDocument(ArgLongint(params, 1))) return error;
  std::string bytes;
  if (const OSErr error = ReadWholeFork(DocumentOf(params), &bytes)) return error;
  // A file of exactly 512 bytes has a head but no picture, so it counts as ended too.
  if (bytes.size() <= kHead) return kErrEndOfFile;
  OwnedHandle picture =
      gMemoryMgr.NewHandleFromData(bytes.data() + kHead, static_cast<Size>(bytes.size() - kHead));
  // Without a compressor the picture is assigned as it was read.
  if (const OSType compressor = CompressorOf(ArgText(params, 2)); picture && compressor)
    picture = CompressPictureData(AsPicture(picture), compressor, ArgLongint(params, 3));
  return AssignPicture(params, 4, std::move(picture)) ? OSErr{0} : kErrNoMemory;
}

void ReadDocumentPicture(CommandParams& params) {
  const OSErr error = ReadPicture(params);
  // Keeps the picture of an earlier read from passing for this one.
  if (error) EmptyVariableArgument(params, 4, kZvPicture);
  End(error, kNotLoaded);
}

void WriteDocumentPicture(CommandParams& params) {
  SetOK(false);
  const OwnedHandle picture = PictureOf(params, 2);
  if (!picture) return;
  // The head is written as zeros. The bytes are complete before the fork is replaced, and a
  // document that fails the check isn't touched.
  std::string bytes(kHead, '\0');
  bytes.append(*picture, static_cast<size_t>(GetHandleSize(picture.get())));
  OSErr error = CheckDocument(ArgLongint(params, 1));
  if (!error) error = ReplaceWholeFork(DocumentOf(params), bytes);
  End(error, kNotSaved);
}

void CompressDocumentPicture(CommandParams& params) {
  const int16_t document = DocumentOf(params);
  OSErr error = CheckDocument(ArgLongint(params, 1));
  // Source and target are the same document, so it is compressed in place. A negative argument 3
  // becomes 0 first, since -1 as an unsigned number would be 4294967295.
  if (!error)
    error = CompressPictureFile(document, document,
                                static_cast<uint32_t>(std::max(ArgLongint(params, 3), 0)),
                                CompressorOf(ArgText(params, 2)));
  End(error, kNotCompressed);
}

}  // namespace

void InstallPictureDocuments() {
  RegisterCommand(kReadPictureDocumentCommand, ReadDocumentPicture);
  RegisterCommand(kWritePictureDocumentCommand, WriteDocumentPicture);
  RegisterCommand(kCompressPictureDocumentCommand, CompressDocumentPicture);
}

}  // namespace zv
