/*
 * Reads the list of menu bars, a 16-bit count followed by as many 16-bit ids, into gMenuBars.
 */
#include "net/link/menu_bar_load.h"

#include "net/link/language_host.h"
#include "net/link/server_reply.h"
#include "net/protocol/resource_types.h"
#include "toolbox/core/structure_calls.h"

namespace zv {
namespace {

constexpr int16_t kMenuBarsMessage = 5;

}  // namespace

bool LoadMenuBars() {
  const Handle list = gStructure.GetResource(kMenuBarsType, 0);  // may yield
  if (!list) {
    // After a failed read the old list stays; without an error, a missing resource means no menu
    // bars.
    if (gStructure.ReadingError() == 0) gMenuBars.clear();
    return true;
  }
  ByteReader ids(*list, static_cast<size_t>(GetHandleSize(list)));
  const int16_t count = ids.S16();
  if (!ids.Expect(count, sizeof(int16_t))) {
    gLanguageHost.ReportError(kMenuBarsMessage, kNoReplyError);
    StopFlag() = true;
    return false;
  }
  gMenuBars.clear();
  // The order gives the numbers: menu bar 1 is at index 0.
  for (int16_t i = 0; i < count; ++i) gMenuBars.push_back(ids.S16());
  return true;
}

}  // namespace zv
