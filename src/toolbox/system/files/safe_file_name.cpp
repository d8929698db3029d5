#include "toolbox/system/files/safe_file_name.h"

#include <algorithm>
#include <cstdio>
#include <string>

#include "toolbox/core/md5.h"

namespace zv {
namespace {

constexpr size_t kLongestOnDisk = 255;  // bytes of UTF-8

bool IsUnsafe(UniChar character) {
  return character < 0x20 || character == 0x7F || character == u':' || character == u'/';
}

size_t BytesOnDisk(std::u16string_view name) {
  return std::string_view(ByteView(VText(name), kUtf8CharSet)).size();
}

std::u16string MarkOf(std::u16string_view name) {
  const MD5Digest digest =
      VChecksumMD5::Compute(name.data(), static_cast<uint32_t>(name.size() * sizeof(UniChar)));
  char mark[10];
  std::snprintf(mark, sizeof mark, "_%02x%02x%02x%02x", digest[0], digest[1], digest[2], digest[3]);
  return {mark, mark + 9};
}

}  // namespace

VText SafeFileName(const VString& name) {
  const UniView characters(name);
  std::u16string safe{std::u16string_view(characters)};
  std::ranges::replace_if(safe, IsUnsafe, u'_');
  if (safe.find_first_not_of(u'.') == safe.npos) safe += u'_';
  if (BytesOnDisk(safe) <= kLongestOnDisk) return VText(safe);

  const std::u16string mark = MarkOf(safe);
  safe.resize(std::min(safe.size(), kLongestOnDisk));
  while (BytesOnDisk(safe) + mark.size() > kLongestOnDisk) safe.pop_back();
  return VText(safe + mark);
}

}  // namespace zv
