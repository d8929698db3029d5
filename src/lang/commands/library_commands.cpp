// The pictures that the database keeps for its forms, menus and methods.
#include "lang/commands/library_commands.h"

#include <algorithm>

#include "data/assets/picture_library.h"
#include "lang/commands/picture_args.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "lang/values/array_value.h"
#include "platform/files/file_types.h"
#include "resources/lang/library_commands.h"
#include "toolbox/core/memory.h"

namespace zv {
namespace {

constexpr int16_t kPictureNotUsed = 111;  // message

// Error 0 sets OK without a message; any other clears it and is reported.
void ReportProblem(int16_t error) {
  if (error) ReportError(kPictureNotUsed, error);
  SetOK(error == 0);
}

// Text is taken as a name and anything else as a number, so the text "12" looks for a picture
// called 12 and not for picture number 12.
int16_t PictureNumber(const CommandParams& params) {
  const uint8_t type = ArgValue(params, 1).type;
  const bool isName = type == kZvText || type == kZvString;
  return isName ? FindPictureListEntry(PStr<31>(ArgText(params, 1))) : ArgInteger(params, 1);
}

void ListPictures(CommandParams& params) {
  const std::vector<LibraryPicture> pictures = ListLibraryPictures();
  const auto count = static_cast<int32_t>(pictures.size());
  // The numbers get their full size at once, while the names grow one by one. If either array
  // can't be prepared, names is null and the loop below doesn't run.
  TypedValue* const ids = PrepareNumericArrayArgument(params, 1, count);
  TypedValue* const names = ids ? BeginResultTextArray(params, 2) : nullptr;
  for (int32_t i = 0; names && i < count; ++i) {
    const LibraryPicture& picture = pictures[static_cast<size_t>(i)];
    SetNumericArrayElement(*ids, i + 1, picture.id);
    // When a name can't be added the work stops, and the later numbers are not filled in.
    if (!AppendResultArrayElement(*names, picture.name)) return;
  }
}

void LoadPicture(CommandParams& params) {
  // Cleared first, so a picture that isn't there leaves OK off without a message.
  SetOK(false);
  const Handle stored = GetLibraryPicture(PictureNumber(params));
  if (!stored) return;
  // The argument gets a new handle with the same bytes, and the library's own handle is not handed
  // over.
  const bool isTaken =
      AssignPicture(params, 2, gMemoryMgr.NewHandleFromData(*stored, GetHandleSize(stored)));
  ReportProblem(isTaken ? int16_t{0} : int16_t{kErrNoMemory});
}

void StorePicture(CommandParams& params) {
  SetOK(false);
  const int32_t id = ArgLongint(params, 2);
  const OwnedHandle picture = PictureOf(params, 1);
  // Picture numbers have 16 bits: 40000 is turned down here, as the cast below would make it
  // -25536.
  if (!picture || id < 0 || id > INT16_MAX) return;
  ReportProblem(
      StoreLibraryPicture({PStr<31>(ArgText(params, 3)), static_cast<int16_t>(id)},
                          {*picture.get(), static_cast<size_t>(GetHandleSize(picture.get()))}));
}

void DeletePicture(CommandParams& params) {
  SetOK(false);
  const int16_t id = PictureNumber(params);
  // A number that is not in the library leaves OK off and shows no message.
  if (std::ranges::count(ListLibraryPictures(), id, &LibraryPicture::id))
    ReportProblem(RemoveLibraryPicture(id));
}

}  // namespace

void InstallLibraryCommands() {
  RegisterCommand(kListLibraryPicturesCommand, ListPictures);
  RegisterCommand(kLoadLibraryPictureCommand, LoadPicture);
  RegisterCommand(kStoreLibraryPictureCommand, StorePicture);
  RegisterCommand(kDeleteLibraryPictureCommand, DeletePicture);
}

}  // namespace zv
