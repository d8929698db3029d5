// The clipboard: the newest scrap, a list of flavors. Texts and pictures are shared with other
// programs.
#pragma once

#include <string>
#include <string_view>

#include "platform/ui/ui_types.h"

namespace zv {

// The reference changes whenever the clipboard was cleared or another program filled it.
OSStatus GetCurrentScrap(ScrapRef* out);
OSStatus ClearCurrentScrap();
// For who asks often: what another program has copied may be known a tenth of a second later.
bool IsInCurrentScrap(uint32_t type);

// Replaces data of the same type. Older scraps are refused.
OSStatus PutScrapFlavor(ScrapRef scrap, uint32_t type, uint32_t flags, int32_t size,
                        const void* data);
// The sources above know how pictures become PNG, and back. Empty: they can't.
struct ScrapPictures {
  std::string (*toPng)(std::string_view picture) = nullptr;
  std::string (*fromPng)(std::string_view png) = nullptr;
};
inline ScrapPictures gScrapPictures;

OSStatus GetScrapFlavorSize(ScrapRef scrap, uint32_t type, int32_t* size);
OSStatus GetScrapFlavorData(ScrapRef scrap, uint32_t type, int32_t* size, void* data);

}  // namespace zv
