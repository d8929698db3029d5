// The part of core_foundation.h that deals with files: URLs and bundles.

#include <climits>
#include <cstring>
#include <string_view>
#include <utility>

#include <unistd.h>

#include "platform/base/core_foundation.h"
#include "platform/files/catalog.h"
#include "platform/files/file_names.h"

namespace zv {
namespace {

// Takes the path as given: making a URL doesn't ask whether anything exists there.
CFOwned<CFURL> MakeURL(std::string path) {
  CFOwned<CFURL> url(new CFURL);
  url->path = std::move(path);
  return url;
}

CFOwned<CFString> MakeString(std::u16string text) {
  CFOwned<CFString> string(new CFString);
  string->text = std::move(text);
  return string;
}

// "/Folder/name" becomes "/Folder" and "name".
std::pair<std::string, std::string> SplitPath(const std::string& path) {
  // A slash at the very start stays with the folder, so "/name" becomes "/" and "name" and the
  // folder is never empty for an absolute path.
  const size_t slash = path.rfind('/');
  return {path.substr(0, slash == 0 ? 1 : slash), path.substr(slash + 1)};
}

// Items that don't exist are named from the folder that does.
std::u16string ColonPath(const std::string& path) {
  // Climbs until a folder is found that has a colon path, then appends the other names on the way
  // back. If only "/a" exists, "/a/b/c" becomes the colon path of "/a" followed by ":b:c". The
  // root ends the climb even when its own lookup fails.
  FSRef ref;
  std::u16string colonPath;
  if (!FSPathMakeRef(path, &ref) && !ColonPathOfRef(ref, &colonPath)) return colonPath;
  if (path == "/") return {};
  const auto [folder, name] = SplitPath(path);
  return ColonPath(folder) + u':' + CatalogName(name);
}

// The reverse of ColonPath, with the same climb from the last name to an item that exists. An
// empty result means failure, either because no colon is left to split at or because a name has no
// form on disk, and it passes up through all the levels.
std::string SlashPath(std::u16string_view colonPath) {
  FSRef ref;
  std::string path, name;
  if (!RefFromColonPath(colonPath, &ref) && !FSRefMakePath(ref, &path)) return path;
  if (colonPath.ends_with(u':')) colonPath.remove_suffix(1);
  const size_t colon = colonPath.rfind(u':');
  if (colon == colonPath.npos || DiskName(colonPath.substr(colon + 1), &name)) return {};
  path = SlashPath(colonPath.substr(0, colon));
  return path.empty() ? path : path + (path == "/" ? "" : "/") + name;
}

// "/Volumes/Disk/..." and links in the middle become what they stand for.
std::string RealPath(const std::string& path) {
  FSRef ref;
  std::string real;
  if (!FSPathMakeRef(path, &ref) && !FSRefMakePath(ref, &real)) return real;
  if (path == "/") return path;
  const auto [folder, name] = SplitPath(path);
  real = RealPath(folder);
  return real + (real == "/" ? "" : "/") + name;
}

// Relative paths start at the working directory. Slashes at the end are dropped, except for the
// root's own, because SplitPath would otherwise find an empty last name.
std::string AbsolutePath(const CFString* string) {
  std::string path;
  if (!TextFromUnicode(string->text, kTextEncodingUTF8, path) || path.empty()) return {};
  if (path[0] != '/') {
    char folder[PATH_MAX];
    if (!getcwd(folder, sizeof folder)) return {};
    path = std::string(folder) + "/" + path;
  }
  while (path.size() > 1 && path.ends_with('/')) path.pop_back();
  return RealPath(path);
}

// A program at "/opt/Zv.app/Contents/Linux/zv" gives "/opt/Zv.app"; one outside such a folder
// gives an empty path. readlink adds no zero at the end, so the string is built from the returned
// length.
std::string MainBundlePath() {
  char file[PATH_MAX];
  const ssize_t length = readlink("/proc/self/exe", file, sizeof file);
  std::string path(file, length > 0 ? static_cast<size_t>(length) : 0);
  const size_t contents = path.rfind(".app/Contents/Linux/");
  return contents == path.npos ? "" : path.substr(0, contents + std::strlen(".app"));
}

}  // namespace

CFOwned<CFURL> CFURLCreateFromFSRef(const FSRef& ref) {
  std::string path;
  return FSRefMakePath(ref, &path) ? nullptr : MakeURL(std::move(path));
}

CFOwned<CFURL> CFURLCreateWithFileSystemPath(const CFString* path, CFURLPathStyle style) {
  std::string absolute = style == kCFURLHFSPathStyle ? SlashPath(path->text) : AbsolutePath(path);
  return absolute.empty() ? nullptr : MakeURL(std::move(absolute));
}

// False for a URL whose item doesn't exist, though such a URL can be made.
Boolean CFURLGetFSRef(const CFURL* url, FSRef* ref) { return FSPathMakeRef(url->path, ref) == 0; }

CFOwned<CFString> CFURLCopyFileSystemPath(const CFURL* url, CFURLPathStyle style) {
  if (style == kCFURLHFSPathStyle) return MakeString(ColonPath(url->path));
  return CFStringCreateWithCString(url->path.c_str(), kTextEncodingUTF8);
}

const CFBundle* CFBundleGetMainBundle() {
  // Worked out at the first call and kept until the program ends; callers don't own it. Outside a
  // bundle the result is null, which CFBundleCopyResourcesDirectoryURL must not be given.
  static const CFOwned<CFBundle> bundle = [] {
    CFOwned<CFBundle> made(new CFBundle);
    made->path = MainBundlePath();
    return made;
  }();
  return bundle->path.empty() ? nullptr : bundle.get();
}

CFOwned<CFURL> CFBundleCopyResourcesDirectoryURL(const CFBundle* bundle) {
  return MakeURL(bundle->path + "/Contents/Resources");
}

}  // namespace zv
