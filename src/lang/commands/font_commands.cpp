// Fonts, texts for other platforms, and what pictures are.
#include "lang/commands/font_commands.h"

#include <algorithm>

#include "lang/commands/language_documents.h"
#include "lang/commands/mac_windows_text.h"
#include "lang/commands/picture_args.h"
#include "lang/commands/resource_args.h"
#include "lang/interp/run/bytes_args.h"
#include "lang/interp/run/target_args.h"
#include "platform/base/bytes.h"
#include "platform/draw/cg_image.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/fonts.h"
#include "platform/draw/icon_family.h"
#include "platform/ui/ui_menus.h"
#include "resources/lang/font_commands.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/memory.h"

namespace zv {
namespace {

// --- Fonts ---

// As the system's menus list them.
void ListFonts(CommandParams& params) {
  const MenuRef menu = NewMenu(0, PStr<1>());
  AppendResMenu(menu, "FONT"_4);
  TypedValue* const names = BeginResultTextArray(params, 1);
  for (int16_t i = 1; names && i <= CountMenuItems(menu); ++i) {
    Str255 name;
    GetMenuItemText(menu, i, name);
    if (!AppendResultArrayElement(*names, TextOf(name))) break;
  }
  DisposeMenu(menu);
}

void TellFontNumber(CommandParams& params) {
  FMFontFamily family = 0;
  GetFNum(PStr<255>(ArgText(params, 1)), &family);
  SetResultLongint(params, family);
}

void TellFontName(CommandParams& params) {
  Str255 name = {};
  GetFontName(static_cast<FMFontFamily>(ArgInteger(params, 1)), name);
  SetResultText(params, TextOf(name));
}

// --- Texts ---

void ToWindows(CommandParams& params) {
  SetResultText(params, MacToWindowsText(ArgText(params, 1)));
}
void ToMac(CommandParams& params) { SetResultText(params, WindowsToMacText(ArgText(params, 1))); }

// The map of 256 characters that web pages go through, too.
void ThroughMap(CommandParams& params, int16_t id) {
  std::string text(ArgText(params, 1));
  const Handle map = GetResource("ISO "_4, id);
  if (map && GetHandleSize(map) >= 256)
    for (char& character : text) character = (*map)[static_cast<uint8_t>(character)];
  SetResultText(params, text);
}

void ToIso(CommandParams& params) { ThroughMap(params, 0); }
void FromIso(CommandParams& params) { ThroughMap(params, 1); }

void TellCommandName(CommandParams& params) {
  constexpr int16_t kCommandNames = 8;
  const PStr<255> name = GetIndexedString(kCommandNames, ArgInteger(params, 1));
  SetResultText(params, name.View());
  SetOK(!name.IsEmpty());
}

// --- Pictures ---

void TellPictureSize(CommandParams& params) {
  const Handle picture = GetArgumentTargetValue(params, 1, kZvPicture);
  SetResultLongint(params, picture ? GetHandleSize(picture) : 0);
}

// Its frame, and the three numbers that end a value.
void TellPictureProperties(CommandParams& params) {
  int32_t properties[5] = {};
  const Handle value = GetArgumentTargetValue(params, 1, kZvPicture);
  const size_t size = value ? static_cast<size_t>(GetHandleSize(value)) : 0;
  constexpr size_t kTrailer = 6;
  if (size >= sizeof(Picture) + kTrailer) {
    Rect frame;
    QDGetPictureBounds(reinterpret_cast<PicHandle>(value), &frame);
    properties[0] = frame.right - frame.left;
    properties[1] = frame.bottom - frame.top;
    ByteReader trailer(*value + size - kTrailer, kTrailer);
    for (int i = 2; i < 5; ++i) properties[i] = trailer.S16();
  }
  for (int i = 0; i < 5; ++i)
    if (HasArg(params, i + 2)) SetArgumentLongint(params, i + 2, properties[i]);
}

// The largest in which the icon was drawn.
int16_t LargestSide(SysIconRef icon) {
  constexpr std::pair<IconElement, int16_t> kSides[] = {
      {kThumbnailPixels, 128}, {kHugePixels, 48}, {kLargePixels, 32}};
  Handle stored = nullptr;
  if (IconRefToIconFamily(icon, &stored) != 0) return 16;
  const OwnedHandle family(stored), data = gMemoryMgr.NewEmptyHandle();
  for (const auto& [element, side] : kSides)
    if (GetIconFamilyData(family.get(), element, data.get()) == 0) return side;
  return 16;
}

// On white. Null: the file has no icon, or there is no memory.
OwnedHandle MakeDocumentIconPicture(const FSSpec& file, int32_t wantedSide) {
  constexpr int32_t kLargest = 1024;
  SysIconRef icon = nullptr;
  if (GetIconRefFromFile(file, &icon) != 0) return nullptr;
  const int32_t side = wantedSide > 0 ? std::min(wantedSide, kLargest) : LargestSide(icon);
  Rect box;
  SetRect(&box, 0, 0, side, side);
  const OwnedWorld world = MakeWorld(box, 32);
  OwnedHandle picture;
  if (CGContextRef context = nullptr; world) {
    const StPort inWorld(world.get());
    EraseRect(&box);
    if (CreateCGContextForPort(world.get(), &context) == 0) {
      PlotIconRefInContext(context, {0, 0, double(side), double(side)}, icon);
      CGContextRelease(context);
      picture = RecordPixels(box);
    }
  }
  ReleaseIconRef(icon);
  return picture;
}

void ReadDocumentIcon(CommandParams& params) {
  constexpr int16_t kNotOpened = 75;
  SetOK(false);
  const auto document = ChooseDocument({.path = ArgText(params, 1)}, kNotOpened);
  OwnedHandle picture =
      document ? MakeDocumentIconPicture(document->file, ArgLongint(params, 3)) : nullptr;
  const bool isMade = picture && AssignPicture(params, 2, std::move(picture));
  if (!isMade) AssignToArgument(params, 2, gMemoryMgr.NewEmptyHandle(), kZvPicture);
  SetOK(isMade);
}

}  // namespace

void InstallFontCommands() {
  RegisterCommand(kListFontsCommand, ListFonts);
  RegisterCommand(kFontNumberCommand, TellFontNumber);
  RegisterCommand(kFontNameCommand, TellFontName);
  RegisterCommand(kMacToWindowsCommand, ToWindows);
  RegisterCommand(kWindowsToMacCommand, ToMac);
  RegisterCommand(kMacToISOCommand, ToIso);
  RegisterCommand(kISOToMacCommand, FromIso);
  RegisterCommand(kPictureSizeCommand, TellPictureSize);
  RegisterCommand(kPicturePropertiesCommand, TellPictureProperties);
  RegisterCommand(kDocumentIconCommand, ReadDocumentIcon);
  RegisterCommand(kCommandNameCommand, TellCommandName);
}

}  // namespace zv
