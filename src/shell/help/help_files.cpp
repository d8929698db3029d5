/*
 * Finds pages of help on the disk and hands them to the browser as file URLs. The pages of the
 * program and of the database are looked up by name, those of plug-ins by reading the folders in
 * gHelpFolders anew at each call. A missing page travels on as a HelpFile with an empty path, for
 * which OpenHelpFile answers false.
 */
#include "shell/help/help_files.h"

#include <algorithm>
#include <filesystem>

#include "net/link/server_session.h"
#include "platform/files/catalog.h"
#include "platform/ui/outer.h"
#include "shell/base/locations.h"
#include "toolbox/core/utf8.h"
#include "toolbox/system/files/folder.h"

namespace zv {
namespace {

namespace fs = std::filesystem;

constexpr const char* kExtension = ".htm";

std::vector<std::string> gHelpFolders;

std::string PathOf(int32_t location) {  // empty: there is no such folder
  const std::unique_ptr<VFolder> folder = GetSpecialLocation(location, false);
  FSRef place;
  std::string path;
  if (!folder || !folder->GetFSRef(place) || FSRefMakePath(place, &path) != 0) return {};
  return path;
}

// Two extensions are cut off, in this spelling alone: "Sales.ZvB" gives "Sales", but "Sales.v2"
// stays whole.
std::string DatabaseName() {
  const fs::path name(std::string(gCurrentServer.name.View()));
  const std::string extension = name.extension();
  return extension == ".ZvB" || extension == ".ZvC" ? name.stem().string() : name.string();
}

HelpFile PageIn(const fs::path& folder, const std::string& name) {
  const fs::path page = folder / (TextToUtf8(name) + kExtension);
  std::error_code error;
  return {name, fs::is_regular_file(page, error) ? page.string() : std::string()};
}

void AddPagesIn(const std::string& folder, std::vector<HelpFile>& pages) {
  std::error_code error;
  std::vector<HelpFile> found;
  for (const auto& entry : fs::directory_iterator(folder, error)) {
    const std::string extension = entry.path().extension();
    if (entry.is_regular_file(error) && (extension == kExtension || extension == ".HTM"))
      found.push_back({TextFromUtf8(entry.path().stem().string()), entry.path()});
  }
  // Sorted within one folder; the folders themselves keep the order in which they were added.
  std::ranges::sort(found, {}, &HelpFile::name);
  pages.insert(pages.end(), found.begin(), found.end());
}

}  // namespace

HelpFile ProgramHelp() {
  const std::string programs = PathOf(kExecutableFolder);
  return PageIn(fs::path(programs).parent_path() / "Resources", "ZvClient Help");
}

HelpFile DatabaseHelp() {
  const std::string name = DatabaseName();
  // With a slash the name would lead to another folder: "/x", joined to a path, even replaces it.
  if (name.empty() || name.find('/') != name.npos) return {};
  for (const int32_t location :
       {kExecutableFolder, kClientLocalFolder, kServerFilesFolder, kMacPluginsFolder}) {
    const std::string folder = PathOf(location);
    if (folder.empty()) continue;
    if (HelpFile page = PageIn(folder, name); !page.path.empty()) return page;
  }
  return {name, {}};
}

std::vector<HelpFile> PluginHelp() {
  std::vector<HelpFile> pages;
  for (const std::string& folder : gHelpFolders) AddPagesIn(folder, pages);
  return pages;
}

// A folder added twice would show its pages twice. The texts are compared, so "/a" and "/a/" are
// two folders.
void AddHelpFolder(const std::string& path) {
  if (std::ranges::find(gHelpFolders, path) == gHelpFolders.end()) gHelpFolders.push_back(path);
}

void ForgetHelpFolders() { gHelpFolders.clear(); }

bool OpenHelpFile(const HelpFile& file, int32_t topic) {
  return !file.path.empty() && OpenURLOutside(MakeFileURL(file.path, topic)) == 0;
}

std::string MakeFileURL(std::string_view path, int32_t topic) {
  std::string url = "file://" + PercentEncode(path);
  if (topic != 0) url += "#" + std::to_string(topic);
  return url;
}

std::string PercentEncode(std::string_view path) {
  constexpr std::string_view kEncoded = " \"%&:<=>#?";
  constexpr char kDigits[] = "0123456789ABCDEF";
  std::string encoded;
  for (const char c : path) {
    // A char may be negative, and the shifted value would then point in front of kDigits. The two
    // bytes of "é" give "%C3%A9".
    const auto byte = static_cast<uint8_t>(c);
    if (byte < ' ' || byte >= 127 || kEncoded.find(c) != kEncoded.npos)
      encoded += {'%', kDigits[byte >> 4], kDigits[byte & 15]};
    else
      encoded += c;
  }
  return encoded;
}

}  // namespace zv
