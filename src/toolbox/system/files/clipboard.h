// The clipboard, and what text fields cut or copied.
#pragma once

#include <initializer_list>
#include <span>

#include "platform/base/types.h"
#include "platform/ui/text_edit.h"

namespace zv {

class VString;

// Sizes are in bytes; a result below 0 is the platform's error, such as when the type isn't there.
int32_t GetClipboardFlavorSize(OSType type);
bool ClipboardHasFlavor(OSType type);
OSType FindClipboardFlavor(std::span<const OSType> types);  // the first that is there; 0: none
// Whether one of them is there. For menus and buttons, which ask several times for each key: they
// may hear of what another program has copied a tenth of a second later.
bool MayPaste(std::initializer_list<OSType> types);
int32_t GetClipboardData(Handle data, OSType type);  // the handle is empty after an error

OSStatus ClearClipboard();
OSStatus PutClipboardData(int32_t size, OSType type, const void* data);

// False: there is none.
bool GetClipboardText(VString& text);
// Beside what is there already. False: nobody could paste it.
bool PutClipboardText(const VString& text);

// Whether anybody changed the clipboard since it was last remembered.
void RememberClipboard();
bool ClipboardHasChanged();

// Text fields keep what they cut or copy to themselves until it is exported.
void CopyTextEditSelection(TEHandle edit, bool cut);
OSStatus ExportTextEditClipboard();

}  // namespace zv
