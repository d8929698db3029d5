#include "toolbox/system/files/clipboard.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "platform/ui/ui_scrap.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/memory.h"
#include "toolbox/core/string.h"
#include "toolbox/system/files/picture_services.h"

namespace zv {
namespace {

constexpr OSType kUnicodeText = "utxt"_4, kMacText = "TEXT"_4;

ScrapRef gRemembered = nullptr;

// What the last text field cut or copied and nobody exported yet.
std::string gTextEditCopy;
bool gHasTextEditCopy = false;

ScrapRef Current() {
  ScrapRef scrap = nullptr;
  GetCurrentScrap(&scrap);
  return scrap;
}

int32_t SizeIn(ScrapRef scrap, OSType type) {
  int32_t size = 0;
  const OSStatus error = GetScrapFlavorSize(scrap, type, &size);
  return error ? error : size;
}

}  // namespace

int32_t GetClipboardFlavorSize(OSType type) { return SizeIn(Current(), type); }

bool ClipboardHasFlavor(OSType type) { return GetClipboardFlavorSize(type) >= 0; }

OSType FindClipboardFlavor(std::span<const OSType> types) {
  const auto found = std::ranges::find_if(types, ClipboardHasFlavor);
  return found == types.end() ? 0 : *found;
}

bool MayPaste(std::initializer_list<OSType> types) {
  return std::ranges::any_of(types, IsInCurrentScrap);
}

int32_t GetClipboardData(Handle data, OSType type) {
  const ScrapRef scrap = Current();  // other programs may copy something longer at any time
  int32_t size = SizeIn(scrap, type);
  if (!data) return size;
  if (size >= 0 && !gMemoryMgr.SetHandleSize(data, size)) size = gMemoryMgr.GetLastError();
  if (size >= 0) {
    const StLock lock(data);
    if (const OSStatus error = GetScrapFlavorData(scrap, type, &size, *data)) size = error;
  }
  if (size < 0) gMemoryMgr.SetHandleSize(data, 0);
  return size;
}

OSStatus ClearClipboard() { return ClearCurrentScrap(); }

OSStatus PutClipboardData(int32_t size, OSType type, const void* data) {
  std::string picture;
  if (type == "PICT"_4 && size > 0 && data) {
    picture.assign(static_cast<const char*>(data), static_cast<size_t>(size));
    if (gPictureServices.LimitComponents(picture)) data = picture.data();
  }
  const OSStatus error = PutScrapFlavor(Current(), type, 0, size, data);
  LastError = static_cast<OSErr>(error);
  return error;
}

bool GetClipboardText(VString& text) {
  constexpr OSType kTypes[] = {kUnicodeText, kMacText};
  const OSType type = FindClipboardFlavor(kTypes);
  const OwnedHandle data(NewHandle(0));
  const int32_t size = type && data ? GetClipboardData(data.get(), type) : -1;
  if (size < 0) return false;
  const char* bytes = *data.get();
  if (type == kMacText) {
    text.SetChars({bytes, size_t(size)}, kMacCharSet);
    return true;
  }
  std::u16string characters(size_t(size) / 2, u'\0');  // an odd byte at the end is no character
  std::memcpy(characters.data(), bytes, characters.size() * 2);
  text.SetUniChars(characters);
  return true;
}

bool PutClipboardText(const VString& text) {
  const UniView unicode(text);
  const ByteView mac(text);
  const std::u16string_view characters = unicode;
  const std::string_view bytes = mac;
  const auto size = static_cast<int32_t>(characters.size() * 2);
  const bool hasUnicode = PutClipboardData(size, kUnicodeText, characters.data()) == 0;
  const bool hasBytes =
      PutClipboardData(static_cast<int32_t>(bytes.size()), kMacText, bytes.data()) == 0;
  return hasUnicode || hasBytes;
}

void RememberClipboard() { gRemembered = Current(); }

bool ClipboardHasChanged() { return Current() != gRemembered; }

void CopyTextEditSelection(TEHandle edit, bool cut) {
  const TERec& record = **edit;
  const int32_t start = record.selEnd > 0 ? record.selStart : 0;
  const int32_t end = record.selEnd > 0 ? record.selEnd : record.teLength;
  gTextEditCopy.assign(*record.hText + start, end - start);
  gHasTextEditCopy = true;
  cut ? TECut(edit) : TECopy(edit);
}

OSStatus ExportTextEditClipboard() {
  if (!gHasTextEditCopy) return 0;
  const OSStatus error =
      PutClipboardData(static_cast<int32_t>(gTextEditCopy.size()), "TEXT"_4, gTextEditCopy.data());
  gTextEditCopy.clear();
  gHasTextEditCopy = false;
  return error;
}

}  // namespace zv
