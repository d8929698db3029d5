#pragma once

// Apple events: messages between programs. Four come in: open documents, open an address, quit and
// preferences.
// Those that go out reach the file manager and the browser, which are all that answers here.

#include <string>
#include <utility>
#include <vector>

#include "platform/files/file_types.h"
#include "platform/files/process.h"
#include "platform/ui/ui_types.h"

namespace zv {

constexpr OSStatus kAECoercionFailed = -1700;
constexpr OSStatus kAENotFound = -1701;
constexpr OSStatus kAENotHandled = -1708;

constexpr OSType kAECoreClass = "aevt"_4;
constexpr OSType kAEOpenDocuments = "odoc"_4;
constexpr OSType kAEQuit = "quit"_4;
constexpr OSType kAEPreferences = "pref"_4;
constexpr OSType kAEGetURL = "GURL"_4;  // both its class and its ID

constexpr OSType kAEDirectObject = "----"_4;
constexpr OSType kAESelection =
    "fsel"_4;  // the items that 'FNDR' 'sope' opens in its direct object

// A value of any kind: plain bytes, a list ('list') or an event ('aevt') with its parameters. It
// owns what it holds and may be copied.
struct AEDesc {
  OSType type = "null"_4;
  std::string data;
  std::vector<std::pair<OSType, AEDesc>> items;  // by key; keys of a list are 0
  OSType eventClass = 0;
  OSType eventID = 0;
};

// Plain values. A type that the value doesn't have is made of it when there is a way: 'fss ' and
// 'fsrf' name the same item. `size` bytes at most; kAECoercionFailed, kAENotFound.
OSStatus AECreateDesc(OSType type, const void* data, size_t size, AEDesc* desc);
OSStatus AEGetDescData(const AEDesc& desc, OSType type, void* data, size_t size,
                       size_t* actualSize = nullptr);

// Lists count from 1; index 0 appends.
OSStatus AECreateList(AEDesc* list);
OSStatus AEPutPtr(AEDesc* list, int32_t index, OSType type, const void* data, size_t size);
OSStatus AEPutDesc(AEDesc* list, int32_t index, const AEDesc& item);
OSStatus AECountItems(const AEDesc& list, int32_t* count);
OSStatus AEGetNthPtr(const AEDesc& list, int32_t index, OSType type, void* data, size_t size,
                     size_t* actualSize = nullptr);

// Events. A target is a 'psn ' (ProcessSerialNumber) or a 'sign' (signature) value.
OSStatus AECreateAppleEvent(OSType eventClass, OSType eventID, const AEDesc& target, AEDesc* event);
OSStatus AEPutParamPtr(AEDesc* event, OSType key, OSType type, const void* data, size_t size);
OSStatus AEPutParamDesc(AEDesc* event, OSType key, const AEDesc& value);
OSStatus AEGetParamDesc(const AEDesc& event, OSType key, OSType type, AEDesc* value);

// The file manager shows ('misc' 'mvis') or opens ('aevt' 'odoc', 'FNDR' 'sope') items, the browser
// opens a URL ('GURL' 'GURL'). kErrNoSuchProcess for everything else. No reply is awaited.
OSStatus AESend(const AEDesc& event);

using AEHandler = OSErr (*)(const AEDesc& event, AEDesc* reply, intptr_t reference);
OSStatus AEInstallEventHandler(OSType eventClass, OSType eventID, AEHandler handler,
                               intptr_t reference);
OSStatus AERemoveEventHandler(OSType eventClass, OSType eventID);

// A high-level event record holds the class as its message and the ID as its place.
inline OSType AppleEventIDOf(const EventRecord& record) {
  return static_cast<OSType>(static_cast<uint16_t>(record.where.v)) << 16 |
         static_cast<uint16_t>(record.where.h);
}

// Handles the event that such a record announced, however long ago.
OSStatus AEProcessAppleEvent(const EventRecord* record);

// The user gave us documents to open: lets the event arrive, whose direct object lists them.
void PostOpenDocuments(const std::vector<std::string>& paths);
void PostOpenAddress(std::u16string_view address);  // the same; the direct object is 'utxt'

}  // namespace zv
