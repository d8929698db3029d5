/*
 * Moves BLOBs, pictures and texts between a method's arguments and the clipboard. General commands
 * name the kind of data by a four-character type, which ArgFlavor reads; picture and text commands
 * have theirs built in. Those that write a picture or a text clear the clipboard first, while
 * AddToClipboard can gather several types. Apart from the size query, each command reports through
 * OK.
 */
#include "lang/commands/clipboard_commands.h"

#include <optional>

#include "forms/model/runtime/picture_value.h"
#include "lang/interp/run/bytes_args.h"
#include "lang/interp/run/command_args.h"
#include "platform/base/bytes.h"
#include "resources/lang/clipboard_commands.h"
#include "toolbox/system/files/clipboard.h"

namespace zv {
namespace {

// Longer texts are refused by TextFromClipboard, not cut.
constexpr size_t kLongestText = 32000;

// The first four characters of the argument.
std::optional<OSType> ArgFlavor(const CommandParams& params) {
  const std::string_view text = ArgText(params, 1);
  // Too short for a type. Callers treat this like data that is not there. Longer arguments count
  // by their first four characters.
  if (text.size() < sizeof(OSType)) return std::nullopt;
  return ByteReader(text).U32();
}

bool Put(OSType type, std::string_view data) {
  return PutClipboardData(static_cast<int32_t>(data.size()), type, data.data()) == 0;
}

void ClipboardSize(CommandParams& params) {
  const auto type = ArgFlavor(params);
  SetResultNumber(params, type ? GetClipboardFlavorSize(*type) : 0);
}

void GetFromClipboard(CommandParams& params) {
  const auto type = ArgFlavor(params);
  OwnedHandle data(NewHandle(0));
  const bool isThere = data && type && GetClipboardData(data.get(), *type) >= 0;
  // Assigned in either case: a type that is too short leaves an empty BLOB behind.
  AssignBlobToArgument(params, 2, std::move(data));
  SetOK(isThere);
}

void AddToClipboard(CommandParams& params) {
  const auto type = ArgFlavor(params);
  // Only a type that is already present clears the clipboard, and with it the other types.
  // Different types can thus be added one after another.
  if (type && ClipboardHasFlavor(*type)) ClearClipboard();
  const Handle data = GetArgumentBlob(params, 2);
  const auto size = static_cast<size_t>(data ? GetHandleSize(data) : 0);
  // An argument without data puts zero bytes there, from a pointer that is still valid.
  SetOK(type && Put(*type, {data ? *data : "", size}));
}

void PictureToClipboard(CommandParams& params) {
  TypedValue picture{.type = kZvPicture};
  picture.bytes.data = GetArgumentTargetValue(params, 1, kZvPicture);
  ClearClipboard();
  CopyPictureToClipboard(picture);
  // The copy itself reports nothing here, so the clipboard is asked whether a picture arrived.
  SetOK(ClipboardHasFlavor("PICT"_4));
}

void PictureFromClipboard(CommandParams& params) {
  OwnedValue picture = PastePictureFromClipboard();
  const bool isThere = picture.bytes.data != nullptr;
  // The exchange gives the handle away and leaves null, so that picture does not release what the
  // argument now owns.
  AssignToArgument(params, 1, OwnedHandle(std::exchange(picture.bytes.data, nullptr)), kZvPicture);
  SetOK(isThere);
}

void TextToClipboard(CommandParams& params) {
  ClearClipboard();
  SetOK(Put("TEXT"_4, ArgText(params, 1)));
}

void TextFromClipboard(CommandParams& params) {
  const int32_t size = GetClipboardFlavorSize("TEXT"_4);
  const OwnedHandle data(NewHandle(0));
  // The size is tested before the read, and the read must return the same size. Otherwise the
  // result is an empty text and OK is false.
  const bool isThere = data && size > 0 && static_cast<size_t>(size) <= kLongestText &&
                       GetClipboardData(data.get(), "TEXT"_4) == size;
  SetResultText(params, isThere ? std::string_view(*data, static_cast<size_t>(size)) : "");
  SetOK(isThere);
}

}  // namespace

void InstallClipboardCommands() {
  RegisterCommand(kClipboardSizeCommand, ClipboardSize);
  RegisterCommand(kGetFromClipboardCommand, GetFromClipboard);
  RegisterCommand(kAddToClipboardCommand, AddToClipboard);
  RegisterCommand(kPictureToClipboardCommand, PictureToClipboard);
  RegisterCommand(kPictureFromClipboardCommand, PictureFromClipboard);
  RegisterCommand(kTextToClipboardCommand, TextToClipboard);
  RegisterCommand(kTextFromClipboardCommand, TextFromClipboard);
}

}  // namespace zv
