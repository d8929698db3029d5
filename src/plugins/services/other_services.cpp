/*
 * Offers plug-ins a mixed set of host services, from handles, compression and file digests to
 * folders, the network, dialogs, tips, settings, pictures and the speller. Each service takes its
 * arguments from a HostCallBlock and answers in the same block, often over an argument, so the
 * meaning of a field differs from call to call. The services do not call one another; what
 * outlasts a call lies in globals, such as the display settings and the permission for tips, and
 * in the folders that TellPlace lends. InstallOtherServices registers them all.
 */
#include "plugins/services/services.h"

#include <algorithm>
#include <cstdlib>
#include <map>

#include "lang/tokens/token_stream.h"
#include "net/components/network_options.h"
#include "net/link/connect_flow.h"
#include "net/link/database_steps.h"
#include "net/link/process_status.h"
#include "plugins/services/command_run.h"
#include "plugins/services/table_service.h"
#include "resources/lang/alert_commands.h"
#include "resources/lang/web_commands.h"
#include "shell/app_window.h"
#include "shell/base/locations.h"
#include "shell/design_host.h"
#include "shell/session.h"
#include "shell/tip_window.h"
#include "shell/tool_bar.h"
#include "toolbox/controls/spelling/speller.h"
#include "toolbox/core/display_settings.h"
#include "toolbox/core/md5.h"
#include "toolbox/core/window_host.h"
#include "toolbox/graphics/pictures/image_transfer.h"
#include "toolbox/system/archive/lz3a.h"
#include "toolbox/system/archive/lzss.h"
#include "toolbox/system/files/file.h"

namespace zv {
namespace {

using Call = HostCallBlock;

// --- Memory ---

void WorkOnHandle(Call& call, int16_t) {
  enum : intptr_t {
    kMake = 1,
    kDispose,
    kResize,
    kTellSize,
    kLock,
    kUnlock,
    kTellState,
    kSetState
  };
  const Handle handle = HandleOfCall(call);
  const auto size = static_cast<Size>(call.long2);
  // Making a handle comes before the validity test, because the block has no handle to work on
  // yet.
  if (call.long1 == kMake) {
    call.handle = reinterpret_cast<intptr_t>(NewHandle(size));
    if (!call.handle) call.error = kZvNoMemory;
    return;
  }
  // A bad handle is passed over without an error. For a lock the address is cleared, so that the
  // plug-in does not take an old one for the answer.
  if (!IsHandleValid(handle)) {
    if (call.long1 == kLock) call.long3 = 0;
    return;
  }
  switch (call.long1) {
    case kDispose: DisposeHandle(handle); break;
    case kResize:
      SetHandleSize(handle, size);
      // SetHandleSize returns nothing; whether growing has failed is known only from MemError,
      // which must be asked at once.
      call.error = MemError();
      break;
    case kTellSize: call.long2 = GetHandleSize(handle); break;
    case kLock:
      HLock(handle);
      // The address holds only while the handle is locked; once unlocked, the block may move.
      call.long3 = reinterpret_cast<intptr_t>(*handle);
      break;
    case kUnlock: HUnlock(handle); break;
    // Widened without its sign: a state of 0x80 is told as 128, not as -128.
    case kTellState: call.long2 = static_cast<uint8_t>(HGetState(handle)); break;
    case kSetState: HSetState(handle, static_cast<int8_t>(call.long2)); break;
  }
}

// A stored LZ3a block has shrunk by nothing; LZSS tells by 0 that there is no room.
void CompressBlock(Call& call, int16_t) {
  const auto* source = AtAddress<const void>(call.long1);
  auto* target = AtAddress<void>(call.long3);
  const auto length = static_cast<int32_t>(call.long2), room = static_cast<int32_t>(call.long4);
  // The handle field holds no handle here. Its low byte picks the method: 1 and 0x101 mean LZ3a, 0
  // and 2 mean LZSS. A flag1 of 1 compresses, and other values expand.
  const bool isFast = (call.handle & 0xFF) == 1, compresses = call.flag1 == 1;
  if (!source || !target || length < 0) {
    call.long5 = kDamagedBlock;
  } else if (compresses) {
    call.long5 = (isFast ? CompressBlockLZ3a : CompressBlockLZSS)(source, target, length, 0);
    // A first byte of 1 marks a block that LZ3a has stored as it was. Its size is turned into 0,
    // so that the plug-in needs just one test for both methods.
    if (isFast && call.long5 > 0 && *AtAddress<const uint8_t>(call.long3) == 1) call.long5 = 0;
  } else {
    call.long5 = (isFast ? ExpandBlockLZ3a : ExpandBlockLZSS)(source, target, room, length);
  }
}

// --- Files ---

// 0 or a FileError.
int32_t DigestFile(VFile& file, MD5Digest& digest) {
  constexpr int32_t kPiece = 32768;
  VChecksumMD5 checksum;
  std::string piece(kPiece, 0);
  int32_t count = kPiece;
  // GetData sets count to the bytes it has read, and a short piece ends the loop. 70000 bytes come
  // as 32768, 32768 and 4464; 65536 bytes need a third read, which finds the end and adds nothing.
  while (count == kPiece) {
    const int32_t error = file.GetData(piece.data(), count);
    if (error != 0 && error != kFileAtEnd) return error;
    checksum.AddData(piece.data(), static_cast<uint32_t>(count));
  }
  digest = checksum.GetDigest();
  return 0;
}

void TellDigest(Call& call, int16_t) {
  // The first is for a path that is null or leads to no file, the second for a file that exists
  // but cannot be opened or read to its end.
  constexpr int16_t kNoSuchFile = -43, kNotReadable = -38;
  const char* path = AtAddress<const char>(call.long1);
  VFile file{PView(path ? path : "")};
  if (!path || !file.Exists()) {
    call.error = kNoSuchFile;
    return;
  }
  MD5Digest digest;
  const bool isRead = file.Open(kPermRead) == 0 && DigestFile(file, digest) == 0;
  file.Close();
  if (!isRead) {
    call.error = kNotReadable;
    return;
  }
  char* text = reinterpret_cast<char*>(call.text);
  // Each byte gives two digits, the high half first, so 0xA7 becomes a7. The 16 bytes of an MD5
  // digest make 32 characters and a closing zero.
  for (const uint8_t byte : digest) {
    *text++ = "0123456789abcdef"[byte >> 4];
    *text++ = "0123456789abcdef"[byte & 0xF];
  }
  *text = 0;
}

// Lent: each place has one, which is looked up anew.
void TellPlace(Call& call, int16_t) {
  static auto* places = new std::map<int32_t, std::unique_ptr<VFolder>>;  // outlives all exits
  constexpr int32_t kLongestPath = 246;
  const auto kind = static_cast<int32_t>(call.long1);
  std::unique_ptr<VFolder>& place = (*places)[kind];
  // The new folder takes the place of the earlier one of this kind, so a pointer answered before
  // for the same kind is no longer valid.
  place = GetSpecialLocation(kind, call.long2 != 0);
  call.handle = reinterpret_cast<intptr_t>(place.get());
  // A path of more than 246 characters is not cut but left empty, while the folder is still
  // answered.
  call.text[0] = 0;
  if (place && place->GetPathText().GetLength() <= kLongestPath)
    place->GetPathText().ToPString(call.text);
}

// --- The network ---

void ChooseServer(Call& call, int16_t) {
  constexpr size_t kAddressBytes = 256;
  ConnectionFile choice;
  call.handle = 0;
  call.text[0] = 0;
  // If the dialog ends without a choice, the cleared handle and name are the answer, with no
  // error.
  if (!RunConnectDialog(choice, false)) return;
  const ConnectionBlock& server = choice.server;
  std::ranges::copy(server.serverName.View(), reinterpret_cast<char*>(call.text));
  call.text[std::min<size_t>(server.serverName.View().size(), sizeof call.text - 1)] = 0;
  // This is plain C memory, not a handle, though it is told in that field, and it is left to the
  // plug-in. calloc fills it with zeros, so an address of fewer than 256 bytes is closed by one.
  char* address = static_cast<char*>(std::calloc(1, kAddressBytes));
  if (address) std::ranges::copy(server.addressText.View(), address);
  call.handle = reinterpret_cast<intptr_t>(address);
}

void ListOwnAddresses(Call& call, int16_t) {
  // Without an array, or with a negative count, the span is empty and nothing is written through
  // it.
  const std::span addresses(
      AtAddress<uint32_t>(call.long1),
      static_cast<size_t>(call.long1 ? std::max<intptr_t>(call.long2, 0) : 0));
  call.long3 = GetInterfaceAddresses(addresses);
}

void OpenAddress(Call& call, int16_t) {
  const Handle text = HandleOfCall(call);
  if (!IsHandleValid(text)) return;
  OwnedValue address;
  SetValueFromText({*text, static_cast<size_t>(GetHandleSize(text))}, address);
  CommandArgument arguments[2];
  CopyValue(address, arguments[0].value);
  arguments[1].kind = CommandArgument::kMark;
  arguments[1].mark = kMultiply;  // as it is
  // Just the code "URL " in long1 leaves the mark out; with other values both arguments are
  // passed.
  const bool isPlain = call.long1 != intptr_t{"URL "_4};
  RunCommand(kOpenWebAddressCommand, std::span(arguments).first(isPlain ? 2 : 1));
}

// --- The screen ---

void AskForText(Call& call, int16_t) {
  constexpr int32_t kAnswerBytes = 81;
  OwnedValue texts[4];
  CommandArgument arguments[4];
  const intptr_t given[] = {call.long1, call.long2, call.long3, call.long4};
  // A null address counts as an empty text, so the command gets four arguments in each case.
  for (int i = 0; i < 4; ++i) {
    const auto* text = AtAddress<const uint8_t>(given[i]);
    SetValueFromText(text ? PView(text) : PView(), texts[i]);
    CopyValue(texts[i], arguments[i].value);
  }
  const OwnedValue answer = RunCommand(kRequestCommand, arguments);
  call.flag1 = ProcessOK() != 0;
  // The second text is also the place for the answer. It is overwritten only if the user confirms,
  // and it must have room for 81 bytes: the length byte and 80 characters.
  if (call.flag1 && call.long2)
    PBuffer(AtAddress<uint8_t>(call.long2), kAnswerBytes).Assign(ValueText(answer));
}

void ShowTipOfCall(Call& call, int16_t) {
  const auto* beside = AtAddress<const Rect>(call.long1);
  if (!beside) return;
  Rect place = *beside;
  // With "WHER" the tip belongs to a point: h 100 and v 50 give top and bottom 50, left and right
  // 100. Even then long1 must lead to a rectangle, or no tip is shown.
  if (call.long2 == intptr_t{"WHER"_4}) {
    const auto h = static_cast<int16_t>(call.long3), v = static_cast<int16_t>(call.long4);
    place = {.top = v, .left = h, .bottom = v, .right = h};
  }
  constexpr int32_t kNameBytes = 81;
  const PView text =
      call.long5 == intptr_t{"TIPS"_4} ? PView(call.text) : PView(PBuffer(call.name, kNameBytes));
  gDesignHost.ShowTipWindow(text, place);
}

void ShowToolBarOfCall(Call& call, int16_t) {
  enum : intptr_t { kClose = 0, kOpen = 1, kToggle = 2 };
  // A height of 0 means that the bar is hidden, so toggling shows it. Values other than the three
  // do nothing.
  if (call.long1 == kToggle) return ShowToolBar(gWindowHost.ToolBarHeight() == 0);
  if (call.long1 == kOpen || call.long1 == kClose) ShowToolBar(call.long1 == kOpen);
}

// Keeps the plug-in's number within the array of settings. Outside it, reading leaves shortArg2 as
// it was, and changing does nothing.
bool IsSetting(const Call& call) {
  return call.shortArg1 >= 0 && call.shortArg1 < kDisplaySettingCount;
}

void ReadSetting(Call& call, int16_t) {
  if (IsSetting(call)) call.shortArg2 = gDisplaySettings[size_t(call.shortArg1)];
}

void ChangeSetting(Call& call, int16_t) {
  constexpr int16_t kMainWindowRight = kMainWindowTop + 3;
  if (!IsSetting(call)) return;
  gDisplaySettings[size_t(call.shortArg1)] = call.shortArg2;
  // The edges of the main window are four neighbouring settings: top, left, bottom, right.
  // Changing one moves the window at once, with the other three taken as they are stored. Without
  // a window the setting is kept all the same.
  if (!gMainWindow || call.shortArg1 < kMainWindowTop || call.shortArg1 > kMainWindowRight) return;
  const int16_t* edges = &gDisplaySettings[kMainWindowTop];
  const Rect place{.top = edges[0], .left = edges[1], .bottom = edges[2], .right = edges[3]};
  SetWindowBounds(gMainWindow, kWindowContentRgn, &place);
}

void ExportPicture(Call& call, int16_t) {
  const auto picture = AtAddress<std::remove_pointer_t<PicHandle>>(call.handle);
  // The format is GIF unless the plug-in names another along with "QTIM". An invalid picture
  // handle answers 0.
  const OSType format =
      call.long2 == intptr_t{"QTIM"_4} ? static_cast<OSType>(call.long3) : "GIFf"_4;
  call.long1 =
      IsHandleValid(HandleOfCall(call)) ? GiveAway(ExportPictureToFormat(picture, format)) : 0;
}

// -1: the speller that is in use, if there is one.
void TellSpeller(Call& call, int16_t) {
  constexpr intptr_t kAsItIs = -1;
  // A language counts only along with "USID". Without that code, or with -1, GetSpeller is asked
  // for 0.
  const bool namesLanguage = call.long1 == intptr_t{"USID"_4};
  const auto language =
      namesLanguage && call.long3 != kAsItIs ? static_cast<int32_t>(call.long3) : 0;
  const std::shared_ptr<SpellerSession> speller = GetSpeller(language);
  call.handle = speller ? reinterpret_cast<intptr_t>(&speller->GetLibrary()) : 0;
  call.long1 = speller ? speller->GetReference() : 0;
  call.long2 = speller ? speller->GetPersonalDictionary() : 0;
  call.long3 = speller ? speller->GetLanguage() : 0;
}

constexpr HostService kServices[] = {
    {kZvHandleWork, WorkOnHandle},
    {kZvCompress, CompressBlock},
    {kZvFileDigest, TellDigest},
    {kZvPlace, TellPlace},

    {kZvChooseServer, ChooseServer},
    {kZvOwnAddresses, ListOwnAddresses},
    {kZvOpenAddress, OpenAddress},

    {kZvRequest, AskForText},
    {kZvShowTip, ShowTipOfCall},
    {kZvMayShowTips, [](Call& call, int16_t) { call.long1 = gTipsAreAllowed; }},
    {kZvAllowTips, [](Call& call, int16_t) { gTipsAreAllowed = call.long1 != 0; }},
    {kZvShowToolBar, ShowToolBarOfCall},
    {kZvGetSetting, ReadSetting},
    {kZvChangeSetting, ChangeSetting},
    {kZvPictureToFormat, ExportPicture},
    {kZvSpeller, TellSpeller},
};

}  // namespace

void InstallOtherServices() {
  RegisterHostServices(kServices);
  // A plug-in may have forbidden tips, and that must not outlast the plug-ins.
  AtDatabaseClose(kUnloadPlugins, [](bool) { gTipsAreAllowed = true; });
}

}  // namespace zv
