/*
 * Keeps Apple event values as nested AEDesc trees and moves events both ways. Outgoing ones go
 * through AESend, which works out a path or URL and passes it to OpenFileOutside or
 * OpenURLOutside. Incoming ones travel in two halves: PostOpenDocuments and PostOpenAddress store
 * the full event in gArrived, then post a record that holds just class and ID. AEProcessAppleEvent
 * matches that record to the stored event and calls the handler from gHandlers. Both containers
 * are shared by the whole program and have no lock.
 */
#include "platform/ui/apple_events.h"

#include <algorithm>
#include <cstring>
#include <deque>

#include "platform/files/catalog.h"
#include "platform/ui/outer.h"
#include "platform/ui/ui_events.h"

namespace zv {
namespace {

constexpr OSType kListType = "list"_4;

// At most one exists for a class and ID, for AEInstallEventHandler removes the previous one first.
struct InstalledHandler {
  OSType eventClass, eventID;
  AEHandler handler;
  intptr_t reference;
};
std::vector<InstalledHandler> gHandlers;

// Events whose record is still on its way; a handler may ask for them long after.
std::deque<AEDesc> gArrived;

template <class T>
std::string BytesOf(const T& value) {
  // Raw memory of the object, so this suits only types that can be copied byte by byte.
  return {reinterpret_cast<const char*>(&value), sizeof value};
}

template <class T>
T ValueOf(const std::string& bytes) {
  // Short data leaves the rest of the value zero, and surplus bytes are ignored. Copying also
  // avoids reading a string's buffer at the wrong alignment.
  T value{};
  std::memcpy(&value, bytes.data(), std::min(bytes.size(), sizeof value));
  return value;
}

// The value's bytes as another type; false when there is no way.
bool Coerce(const AEDesc& desc, OSType type, std::string* bytes) {
  if (type == desc.type || type == "****"_4) {
    *bytes = desc.data;
    return true;
  }
  if (desc.type == "fss "_4 && type == "fsrf"_4) {
    FSRef ref;
    // The bytes are filled in even when this fails, so callers must go by the returned bool.
    const bool exists = FSpMakeFSRef(ValueOf<FSSpec>(desc.data), &ref) == 0;
    *bytes = BytesOf(ref);
    return exists;
  }
  if (desc.type == "fsrf"_4 && type == "fss "_4) {
    FSSpec spec;
    const FSRef ref = ValueOf<FSRef>(desc.data);
    const bool exists = FSGetCatalogInfo(ref, kCatNone, nullptr, nullptr, &spec) == 0;
    *bytes = BytesOf(spec);
    return exists;
  }
  // Text isn't converted either: the 'utxt' address from PostOpenAddress can't be had as 'TEXT'.
  return false;
}

OSStatus CopyOut(const std::string& bytes, void* data, size_t size, size_t* actualSize) {
  std::memcpy(data, bytes.data(), std::min(size, bytes.size()));
  // The full size, even if less was copied: a 10-byte value read into 4 bytes of room gives 4
  // bytes, the size 10 and no error.
  if (actualSize) *actualSize = bytes.size();
  return 0;
}

// The result points into the event's own items and holds only until these change.
const AEDesc* FindParameter(const AEDesc& event, OSType key) {
  for (const auto& [itemKey, value] : event.items)
    if (itemKey == key) return &value;
  return nullptr;
}

// The path of the item that a parameter names, itself or as the first of a list; empty: none.
std::string PathOfParameter(const AEDesc& event, OSType key) {
  const AEDesc* value = FindParameter(event, key);
  if (value && value->type == kListType)
    value = value->items.empty() ? nullptr : &value->items[0].second;
  std::string ref, path;
  if (!value || !Coerce(*value, "fsrf"_4, &ref)) return {};
  return FSRefMakePath(ValueOf<FSRef>(ref), &path) == 0 ? path : std::string();
}

bool IsFileManager(const AEDesc& target) {
  if (target.type == "sign"_4) return ValueOf<OSType>(target.data) == kFileManagerSignature;
  ProcessInfo info;
  return target.type == "psn "_4 &&
         GetProcessInformation(ValueOf<ProcessSerialNumber>(target.data), &info) == 0 &&
         info.signature == kFileManagerSignature;
}

// The target is kept as an ordinary parameter under this key, where AESend looks it up.
constexpr OSType kTargetKey = "addr"_4;

}  // namespace

OSStatus AECreateDesc(OSType type, const void* data, size_t size, AEDesc* desc) {
  *desc = {};
  // The descriptor has been emptied by now, so the data must not come from the descriptor itself.
  desc->type = type;
  desc->data.assign(static_cast<const char*>(data), size);
  return 0;
}

OSStatus AEGetDescData(const AEDesc& desc, OSType type, void* data, size_t size,
                       size_t* actualSize) {
  std::string bytes;
  // When coercion fails, neither the caller's buffer nor actualSize is touched.
  return Coerce(desc, type, &bytes) ? CopyOut(bytes, data, size, actualSize) : kAECoercionFailed;
}

OSStatus AECreateList(AEDesc* list) {
  *list = {};
  list->type = kListType;
  return 0;
}

OSStatus AEPutPtr(AEDesc* list, int32_t index, OSType type, const void* data, size_t size) {
  AEDesc item;
  AECreateDesc(type, data, size, &item);
  return AEPutDesc(list, index, item);
}

OSStatus AEPutDesc(AEDesc* list, int32_t index, const AEDesc& item) {
  if (list->type != kListType || index < 0) return kErrParameter;
  const size_t count = list->items.size();
  // With two items, 0 and 3 append, 1 and 2 replace, and 4 is kAENotFound; a list never gets gaps.
  if (index == 0 || static_cast<size_t>(index) == count + 1) {
    list->items.emplace_back(0, item);
  } else if (static_cast<size_t>(index) <= count) {
    list->items[index - 1].second = item;
  } else {
    return kAENotFound;
  }
  return 0;
}

OSStatus AECountItems(const AEDesc& list, int32_t* count) {
  *count = static_cast<int32_t>(list.items.size());
  return list.type == kListType ? 0 : kErrParameter;
}

OSStatus AEGetNthPtr(const AEDesc& list, int32_t index, OSType type, void* data, size_t size,
                     size_t* actualSize) {
  // Index 0, which appends in AEPutDesc, must be refused here, as it would read before the first
  // item.
  if (index < 1 || static_cast<size_t>(index) > list.items.size()) return kAENotFound;
  return AEGetDescData(list.items[index - 1].second, type, data, size, actualSize);
}

OSStatus AECreateAppleEvent(OSType eventClass, OSType eventID, const AEDesc& target,
                            AEDesc* event) {
  *event = {};
  event->type = "aevt"_4;
  event->eventClass = eventClass;
  event->eventID = eventID;
  return AEPutParamDesc(event, kTargetKey, target);
}

OSStatus AEPutParamPtr(AEDesc* event, OSType key, OSType type, const void* data, size_t size) {
  AEDesc value;
  AECreateDesc(type, data, size, &value);
  return AEPutParamDesc(event, key, value);
}

OSStatus AEPutParamDesc(AEDesc* event, OSType key, const AEDesc& value) {
  // Keeps keys unique, so FindParameter has one answer. The erasing shifts items, so the value
  // must not be a reference into this same event.
  std::erase_if(event->items, [key](const auto& item) { return item.first == key; });
  event->items.emplace_back(key, value);
  return 0;
}

OSStatus AEGetParamDesc(const AEDesc& event, OSType key, OSType type, AEDesc* value) {
  const AEDesc* found = FindParameter(event, key);
  if (!found) return kAENotFound;
  if (type == found->type || type == "****"_4) {
    *value = *found;
    return 0;
  }
  // A single item serves where a list is wanted.
  if (type == kListType) {
    AECreateList(value);
    return AEPutDesc(value, 0, *found);
  }
  std::string bytes;
  // Coerced into a local string first, so a failure leaves the caller's value as it was.
  if (!Coerce(*found, type, &bytes)) return kAECoercionFailed;
  return AECreateDesc(type, bytes.data(), bytes.size(), value);
}

OSStatus AESend(const AEDesc& event) {
  const AEDesc* target = FindParameter(event, kTargetKey);
  // Comes before the kind is looked at, so a URL event must be addressed to the file manager, too.
  if (!target || !IsFileManager(*target)) return kErrNoSuchProcess;

  const std::pair kind(event.eventClass, event.eventID);
  if (kind == std::pair("GURL"_4, "GURL"_4)) {
    AEDesc url;
    const OSStatus error = AEGetParamDesc(event, kAEDirectObject, "TEXT"_4, &url);
    return error ? error : OpenURLOutside(url.data);
  }
  std::string path;
  if (kind == std::pair("misc"_4, "mvis"_4)) {
    path = PathOfParameter(event, kAEDirectObject);
    // "/a/b.txt" becomes "/a", and "/b.txt" becomes "/" thanks to the lower limit of 1. An empty
    // path has to skip this: rfind would give npos, and resize would throw.
    if (path.size() > 1) path.resize(std::max<size_t>(path.rfind('/'), 1));  // the folder shows it
  } else if (kind == std::pair(kAECoreClass, kAEOpenDocuments)) {
    path = PathOfParameter(event, kAEDirectObject);
  } else if (kind == std::pair("FNDR"_4, "sope"_4)) {
    path = PathOfParameter(event, kAESelection);
  } else {
    return kErrNoSuchProcess;
  }
  return path.empty() ? kErrNotFound : OpenFileOutside(path);
}

OSStatus AEInstallEventHandler(OSType eventClass, OSType eventID, AEHandler handler,
                               intptr_t reference) {
  // The result doesn't matter, as there is often nothing to replace.
  AERemoveEventHandler(eventClass, eventID);
  gHandlers.push_back({eventClass, eventID, handler, reference});
  return 0;
}

OSStatus AERemoveEventHandler(OSType eventClass, OSType eventID) {
  const size_t removed = std::erase_if(gHandlers, [&](const InstalledHandler& installed) {
    return installed.eventClass == eventClass && installed.eventID == eventID;
  });
  return removed ? 0 : kAENotHandled;
}

OSStatus AEProcessAppleEvent(const EventRecord* record) {
  const auto eventClass = static_cast<OSType>(record->message);
  const OSType eventID = AppleEventIDOf(*record);

  // Events without parameters need no place here: their record says all.
  AEDesc event;
  AECreateAppleEvent(eventClass, eventID, {}, &event);
  // The search starts at the oldest, so events of the same kind are handled in the order in which
  // they were posted.
  const auto arrived = std::find_if(gArrived.begin(), gArrived.end(), [&](const AEDesc& other) {
    return other.eventClass == eventClass && other.eventID == eventID;
  });
  if (arrived != gArrived.end()) {
    // Taken out before the handler runs, which may post or process events itself and must not meet
    // this one again. Without a handler the event is dropped.
    event = std::move(*arrived);
    gArrived.erase(arrived);
  }
  for (const InstalledHandler& installed : gHandlers) {
    if (installed.eventClass != eventClass || installed.eventID != eventID) continue;
    AEDesc reply;
    // Returning at once matters: the handler may install or remove handlers, after which the loop
    // could not go on.
    return installed.handler(event, &reply, installed.reference);
  }
  return kAENotHandled;
}

void PostOpenDocuments(const std::vector<std::string>& paths) {
  AEDesc documents, event;
  AECreateList(&documents);
  for (const std::string& path : paths) {
    FSRef ref;
    FSSpec spec;
    // Paths that can't be resolved are left out; if none remains, no event is posted.
    if (FSPathMakeRef(path, &ref) == 0 &&
        FSGetCatalogInfo(ref, kCatNone, nullptr, nullptr, &spec) == 0)
      AEPutPtr(&documents, 0, "fss "_4, &spec, sizeof spec);
  }
  if (documents.items.empty()) return;
  AECreateAppleEvent(kAECoreClass, kAEOpenDocuments, {}, &event);
  AEPutParamDesc(&event, kAEDirectObject, documents);
  // Stored before it is announced, so that the record finds its parameters.
  gArrived.push_back(std::move(event));
  PostAppleEvent(kAECoreClass, kAEOpenDocuments);
}

void PostOpenAddress(std::u16string_view address) {
  AEDesc event;
  AECreateAppleEvent(kAEGetURL, kAEGetURL, {}, &event);
  // The size is in bytes, two for each UTF-16 unit, without a terminator: "ab" gives 4.
  AEPutParamPtr(&event, kAEDirectObject, "utxt"_4, address.data(), address.size() * 2);
  gArrived.push_back(std::move(event));
  PostAppleEvent(kAEGetURL, kAEGetURL);
}

}  // namespace zv
