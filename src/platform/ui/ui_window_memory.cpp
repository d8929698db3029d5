/*
 * Keeps the size of the host's window as a line of text in a file in the user's preferences
 * folder. Each new size restarts a timer, and the file is written when that runs out, so a run of
 * changes ends in one write.
 */
#include "platform/ui/ui_window_memory.h"

#include <cstdio>
#include <string>
#include <tuple>

#include "platform/files/catalog.h"
#include "platform/files/folders.h"
#include "platform/files/whole_file.h"
#include "platform/ui/ui_host.h"

namespace zv {
namespace {

constexpr int32_t kQuietTicks = 60;

HostWindowSize gSize;
int32_t gTimer = 0;

// Empty: the user has no folder for it.
std::string PlaceOfSize() {
  FSRef folder;
  std::string path;
  const bool isThere =
      FSFindFolder(kUserDomain, "pref"_4, true, &folder) == 0 && FSRefMakePath(folder, &path) == 0;
  return isThere ? path + "/zvclient.window" : std::string();
}

}  // namespace

std::optional<HostWindowSize> RememberedWindowSize() {
  std::string text;
  HostWindowSize size;
  // Both numbers have to be there: "640x480" is a size, while "640" alone counts as nothing
  // remembered.
  if (ReadWholeFile(PlaceOfSize(), &text) != 0 ||
      std::sscanf(text.c_str(), "%dx%d", &size.width, &size.height) != 2)
    return std::nullopt;
  return size;
}

void RememberWindowSize(HostWindowSize size) {
  gSize = size;
  if (gTimer != 0) HostStopTimer(gTimer);
  gTimer = HostStartTimer(kQuietTicks, [] {
    // Cleared first, so that a later call doesn't stop a timer that has already run out.
    gTimer = 0;
    const std::string path = PlaceOfSize();
    const std::string text =
        std::to_string(gSize.width) + "x" + std::to_string(gSize.height) + "\n";
    if (!path.empty()) std::ignore = ReplaceWholeFile(path, text);  // only a size
    return 0;
  });
}

}  // namespace zv
