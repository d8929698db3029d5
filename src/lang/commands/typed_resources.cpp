// Pictures, texts and lists of texts in files with resources. The first argument is the number.
#include "lang/commands/typed_resources.h"

#include <algorithm>
#include <vector>

#include "lang/commands/picture_args.h"
#include "lang/commands/resource_args.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/run/target_args.h"
#include "lang/values/array_value.h"
#include "platform/base/bytes.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_icon.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "resources/lang/typed_resources.h"
#include "toolbox/core/memory.h"

namespace zv {
namespace {

// The view points into the handle's own block and is no copy, so it holds only until the handle is
// released, resized or moved.
std::string_view BytesOf(Handle resource) {
  return {*resource, static_cast<size_t>(GetHandleSize(resource))};
}

// --- Pictures ---

// The target keeps its picture when memory is short.
void TakePicture(const CommandParams& params, OwnedHandle picture) {
  const bool isTaken = AssignPicture(params, 2, std::move(picture));
  if (!isTaken) ReportError(kPictureNotUsed, kErrNoMemory);
  SetOK(isTaken);
}

void ReadPicture(CommandParams& params) {
  SetOK(false);
  // If the file has no such picture, the target stays as it is and OK stays false. Otherwise the
  // target gets a new handle made from the stored bytes, because the stored one belongs to the
  // resource file.
  const CommandResFile file(params, 3);
  if (const Handle stored = file.Find("PICT"_4, ArgLongint(params, 1)))
    TakePicture(params, gMemoryMgr.NewHandleFromData(*stored, GetHandleSize(stored)));
}

void WritePicture(CommandParams& params) {
  SetOK(false);
  const OwnedHandle picture = PictureOf(params, 2);
  // Without a picture the command ends before the file is looked up, so a resource already stored
  // under that number stays, and OK is false.
  if (!picture) return;
  const CommandResFile file(params, 3);
  file.Put("PICT"_4, ArgLongint(params, 1), BytesOf(picture.get()));
}

// What lies outside of the icon's mask stays open.
OwnedHandle PictureOfIcon(CIcon& icon, Handle data) {
  // The colour pixels lie in a handle of their own, while the mask's bits follow straight behind
  // the CIcon record. That is why `icon` has to be a reference into the original block: behind a
  // copy on the stack there would be no mask.
  icon.pixMap.baseAddr = *data;
  icon.mask.baseAddr = reinterpret_cast<char*>(&icon + 1);
  const Rect frame = icon.pixMap.bounds;
  const OwnedWorld world = MakeWorld(frame);
  if (!world) return nullptr;
  // Makes the offscreen world the current port until the function returns. OpenPicture records
  // what is drawn in the current port, so this has to come first.
  const StPort inWorld(world.get());
  const BitMap* port = GetPortBitMapForCopyBits(world.get());
  const PicHandle picture = OpenPicture(&frame);
  // Gives the picture a clip of the icon's size; otherwise it would record whatever clip the port
  // happens to have.
  ClipRect(&frame);
  // The mask clears the pixels it covers, then the icon is merged into the cleared place. In the
  // other order the mask would wipe out the icon just drawn.
  CopyBits(&icon.mask, port, &icon.mask.bounds, &frame, kSrcBic, nullptr);
  CopyBits(&icon.pixMap, port, &frame, &frame, kSrcOr, nullptr);
  ClosePicture();
  return OwnedHandle(reinterpret_cast<Handle>(picture));
}

void ReadIcon(CommandParams& params) {
  SetOK(false);
  const CommandResFile file(params, 3);
  const int32_t id = ArgLongint(params, 1);
  // GetCIcon takes a number but no file, so this makes sure first that the chosen file has the
  // icon. It also tests the whole 32-bit number before the cast cuts it to 16 bits.
  if (!file.Find("cicn"_4, id)) return;
  const CIconHandle icon = GetCIcon(static_cast<int16_t>(id));
  if (!icon) return;
  // The picture is drawn from the icon's own memory, so the icon may be disposed of only
  // afterwards. GetCIcon has made it for the caller, who must release it.
  TakePicture(params, PictureOfIcon(**icon, (*icon)->data));
  DisposeCIcon(icon);
}

// --- Texts ---

void ReadText(CommandParams& params) {
  const CommandResFile file(params, 2);
  const Handle text = file.Find("TEXT"_4, ArgLongint(params, 1));
  // A missing resource and an empty one both give an empty text; only OK tells them apart.
  SetResultText(params, text ? BytesOf(text) : std::string_view());
  SetOK(text != nullptr);
}

void WriteText(CommandParams& params) {
  const CommandResFile file(params, 3);
  file.Put("TEXT"_4, ArgLongint(params, 1), ArgText(params, 2));
}

void ReadString(CommandParams& params) {
  const CommandResFile file(params, 2);
  const Handle stored = file.Find("STR "_4, ArgLongint(params, 1));
  // The resource is a length byte with that many characters behind it, so the length has to be
  // read off and not taken from the handle's size.
  SetResultText(params, stored ? ByteReader(BytesOf(stored)).PString() : std::string_view());
  SetOK(stored != nullptr);
}

void WriteString(CommandParams& params) {
  const CommandResFile file(params, 3);
  ByteWriter string;
  string.PString(ArgText(params, 2));
  file.Put("STR "_4, ArgLongint(params, 1), string.View());
}

// --- Lists of texts ---

// Not more than there are, whatever the count says.
std::vector<std::string_view> ReadStrings(Handle list) {
  // The list is a 16-bit count followed by strings packed one behind another, each with its length
  // byte. If the count says 5 but the bytes end after two strings, the loop stops with two. The
  // views point into the resource, so they must be used while it is still loaded.
  ByteReader bytes(BytesOf(list));
  std::vector<std::string_view> strings;
  for (uint16_t left = bytes.U16(); left > 0 && bytes.Left() > 0; --left)
    strings.push_back(bytes.PString());
  return strings;
}

void ReadStringOfList(CommandParams& params) {
  const CommandResFile file(params, 3);
  const Handle list = file.Find("STR#"_4, ArgLongint(params, 1));
  const auto strings = list ? ReadStrings(list) : std::vector<std::string_view>();
  const int32_t index = ArgLongint(params, 2);
  // Strings count from 1. In a list of three, index 3 reads strings[2], while 0 and 4 give an
  // empty text and OK false. The lower test also keeps 0 from becoming strings[-1].
  const bool isThere = index >= 1 && static_cast<size_t>(index) <= strings.size();
  SetResultText(params, isThere ? strings[static_cast<size_t>(index) - 1] : std::string_view());
  SetOK(isThere);
}

void ListToArray(CommandParams& params) {
  SetOK(false);
  const CommandResFile file(params, 3);
  const Handle list = file.Find("STR#"_4, ArgLongint(params, 1));
  // The array is begun only once the list is found, so a wrong number leaves the old elements in
  // place. If an element can't be appended later on, OK stays false.
  TypedValue* const array = list ? BeginResultTextArray(params, 2) : nullptr;
  if (!array) return;
  for (const std::string_view string : ReadStrings(list))
    if (!AppendResultArrayElement(*array, string)) return;
  SetOK(true);
}

void ArrayToList(CommandParams& params) {
  constexpr int32_t kMostStrings = 32000;
  SetOK(false);
  const TypedValue* array = ArgTarget(params, 1, TargetUse::kRead);
  if (!array || (array->type != kZvTextArray && array->type != kZvStringArray)) return;
  // Caps the count so that it fits the 16-bit field written ahead of the strings. Of 40000
  // elements the first 32000 are stored, and the count says 32000, so it agrees with the strings
  // that follow.
  const int32_t count = std::min(GetArraySize(*array), kMostStrings);
  ByteWriter list;
  list.U16(static_cast<uint16_t>(count));
  // Elements count from 1; element 0 is not stored.
  for (int32_t i = 1; i <= count; ++i) list.PString(ArrayElementText(*array, i));
  const CommandResFile file(params, 3);
  file.Put("STR#"_4, ArgLongint(params, 2), list.View());
}

}  // namespace

void InstallTypedResources() {
  RegisterCommand(kReadPictureResourceCommand, ReadPicture);
  RegisterCommand(kWritePictureResourceCommand, WritePicture);
  RegisterCommand(kReadIconResourceCommand, ReadIcon);
  RegisterCommand(kReadTextResourceCommand, ReadText);
  RegisterCommand(kWriteTextResourceCommand, WriteText);
  RegisterCommand(kReadStringResourceCommand, ReadString);
  RegisterCommand(kWriteStringResourceCommand, WriteString);
  RegisterCommand(kReadStringOfListCommand, ReadStringOfList);
  RegisterCommand(kStringListToArrayCommand, ListToArray);
  RegisterCommand(kArrayToStringListCommand, ArrayToList);
}

}  // namespace zv
