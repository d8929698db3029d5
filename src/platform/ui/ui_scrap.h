// The clipboard: the newest scrap, a list of flavors. Text is shared with other programs.
#pragma once

#include "platform/ui/ui_types.h"

namespace zv {

// The reference changes whenever the clipboard was cleared or another program filled it.
OSStatus GetCurrentScrap(ScrapRef* out);
OSStatus ClearCurrentScrap();
OSStatus LoadScrap();

// Replaces data of the same type. Older scraps are refused.
OSStatus PutScrapFlavor(ScrapRef scrap, uint32_t type, uint32_t flags, int32_t size,
                        const void* data);
OSStatus GetScrapFlavorSize(ScrapRef scrap, uint32_t type, int32_t* size);
OSStatus GetScrapFlavorData(ScrapRef scrap, uint32_t type, int32_t* size, void* data);

}  // namespace zv
