// What other running clients of the same user get of the clipboard beside texts and pictures, which
// is all that the host passes on: a file in the user's cache, which goes with the text or picture
// that the host had when it was written.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace zv {

struct ScrapFlavor {
  uint32_t type = 0, flags = 0;
  std::string data;
};

void ShareScrap(const std::vector<ScrapFlavor>& flavors);
void StopSharingScrap();  // the clipboard has nothing of that kind
// Whether another client has shared something since the last look.
bool HasNewSharedScrap();
// Empty: the host's clipboard has changed since, or the file can't be read.
std::vector<ScrapFlavor> TakeSharedScrap();

}  // namespace zv
