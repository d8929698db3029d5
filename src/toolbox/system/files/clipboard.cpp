#include "toolbox/system/files/clipboard.h"

#include <string>

#include "platform/ui/ui_scrap.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/memory.h"

namespace zv {
namespace {

ScrapRef gRemembered = nullptr;

// What the last text field cut or copied and nobody exported yet.
std::string gTextEditCopy;
bool gHasTextEditCopy = false;

ScrapRef Current() {
  ScrapRef scrap = nullptr;
  GetCurrentScrap(&scrap);
  return scrap;
}

}  // namespace

int32_t GetClipboardFlavorSize(OSType type) {
  int32_t size = 0;
  const OSStatus error = GetScrapFlavorSize(Current(), type, &size);
  return error ? error : size;
}

bool ClipboardHasFlavor(OSType type) { return GetClipboardFlavorSize(type) >= 0; }

int32_t GetClipboardData(Handle data, OSType type) {
  int32_t size = GetClipboardFlavorSize(type);
  if (!data) return size;
  if (size >= 0 && !gMemoryMgr.SetHandleSize(data, size)) size = gMemoryMgr.GetLastError();
  if (size >= 0) {
    const StLock lock(data);
    if (const OSStatus error = GetScrapFlavorData(Current(), type, &size, *data)) size = error;
  }
  if (size < 0) gMemoryMgr.SetHandleSize(data, 0);
  return size;
}

OSStatus ClearClipboard() { return ClearCurrentScrap(); }

OSStatus PutClipboardData(int32_t size, OSType type, const void* data) {
  const OSStatus error = PutScrapFlavor(Current(), type, 0, size, data);
  LastError = static_cast<OSErr>(error);
  return error;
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
