/*
 * Writes the clipboard's flavors to one file in the user's cache and reads back what another
 * client wrote. The file carries a hash of the host clipboard's text and image, so ShareScrap has
 * to run after the host has its new content, and TakeSharedScrap refuses a file whose hash no
 * longer fits. gSeen remembers the file last looked at, which lets HasNewSharedScrap tell another
 * client's write from this one's.
 */
#include "platform/ui/shared_scrap.h"

#include <sys/stat.h>

#include <cstdlib>
#include <filesystem>
#include <functional>
#include <string_view>
#include <tuple>
#include <utility>

#include "platform/base/bytes.h"
#include "platform/files/whole_file.h"
#include "platform/ui/ui_host.h"

namespace zv {
namespace {

namespace fs = std::filesystem;

constexpr uint32_t kFileMark = "ZvSc"_4;
constexpr uint16_t kVersion = 1;
constexpr size_t kLargest = 64 * 1024 * 1024;

// Of the file that was seen last, or written here.
using Identity = std::tuple<uint64_t, int64_t, int64_t>;
Identity gSeen;

// Empty: the user has no folders.
fs::path Folder() {
  const char *cache = std::getenv("XDG_CACHE_HOME"), *home = std::getenv("HOME");
  if (cache && *cache) return fs::path(cache) / "zvclient";
  return home && *home ? fs::path(home) / ".cache/zvclient" : fs::path();
}

std::string FilePath() { return (Folder() / "clipboard").string(); }

// Inode and modification time to the nanosecond tell a replaced file from the old one; a missing
// file gives all zeros.
Identity FindIdentity() {
  struct stat file {};
  if (stat(FilePath().c_str(), &file) != 0) return {};
  return {file.st_ino, file.st_mtim.tv_sec, file.st_mtim.tv_nsec};
}

// Of what every program can see there.
uint64_t MarkOfHostClipboard() {
  const std::u16string text = HostClipboardText();
  return std::hash<std::u16string>()(text) ^ (std::hash<std::string>()(HostClipboardImage()) << 1);
}

}  // namespace

void ShareScrap(const std::vector<ScrapFlavor>& flavors) {
  ByteWriter file(kLargest, std::endian::big);
  file.U32(kFileMark);
  file.U16(kVersion);
  file.U64(MarkOfHostClipboard());
  file.U32(static_cast<uint32_t>(flavors.size()));
  for (const ScrapFlavor& flavor : flavors) {
    file.U32(flavor.type);
    file.U32(flavor.flags);
    file.U32(static_cast<uint32_t>(flavor.data.size()));
    file.Bytes(flavor.data);
  }
  const fs::path folder = Folder();
  // On failure the old file goes too, since it describes an earlier clipboard.
  if (!file.Ok() || folder.empty()) return StopSharingScrap();
  std::error_code error;
  fs::create_directories(folder, error);
  fs::permissions(folder, fs::perms::owner_all, error);  // nobody else reads what is copied
  if (error || ReplaceWholeFile(FilePath(), file.View()) != 0) return StopSharingScrap();
  gSeen = FindIdentity();
}

void StopSharingScrap() {
  std::error_code unknown;
  if (!Folder().empty()) fs::remove(FilePath(), unknown);
  gSeen = {};
}

bool HasNewSharedScrap() {
  const Identity now = FindIdentity();
  // The exchange notes the file even when the answer is no, so a second call without a new write
  // gives false. A file that vanished isn't news.
  return std::exchange(gSeen, now) != now && now != Identity();
}

std::vector<ScrapFlavor> TakeSharedScrap() {
  std::string bytes;
  std::error_code missing;
  const uintmax_t size = fs::file_size(FilePath(), missing);
  if (missing || size > kLargest || ReadWholeFile(FilePath(), &bytes) != 0) return {};
  ByteReader file(bytes);
  const bool isOurs = file.U32() == kFileMark && file.U16() == kVersion;
  if (!isOurs || file.U64() != MarkOfHostClipboard()) return {};
  // Type, flags and length take 4 bytes each, so 10 flavors need at least 120; an absurd count
  // fails here, before the loop.
  constexpr size_t kSmallest = 12;
  const uint32_t count = file.U32();
  std::vector<ScrapFlavor> flavors;
  if (!file.Expect(count, kSmallest)) return {};
  for (uint32_t i = 0; i < count && file.Ok(); ++i) {
    // Braces evaluate from left to right, so type is read before flags.
    ScrapFlavor flavor{.type = file.U32(), .flags = file.U32(), .data = {}};
    flavor.data = file.Bytes(file.U32());
    flavors.push_back(std::move(flavor));
  }
  return file.Ok() ? flavors : std::vector<ScrapFlavor>();
}

}  // namespace zv
