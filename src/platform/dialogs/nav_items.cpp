#include "platform/dialogs/nav_items.h"

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "platform/files/catalog.h"
#include "platform/files/date_time.h"
#include "platform/files/folders.h"
#include "platform/files/volumes.h"
#include "platform/files/whole_file.h"
#include "platform/ui/ui_labels.h"

namespace zv {
namespace {

constexpr char kMemoryName[] = "ZvClient File Dialogs";
constexpr uint32_t kListedFields =
    kCatNodeFlags | kCatContentModDate | kCatFinderInfo | kCatDataSize;

std::u16string DateText(const UTCDateTime& date) {
  const time_t seconds = UTCToSeconds(date) - kSecondsFrom1904To1970;
  tm local = {};
  localtime_r(&seconds, &local);
  LongDateRec record;
  record.year = static_cast<int16_t>(local.tm_year + 1900);
  record.month = static_cast<int16_t>(local.tm_mon + 1);
  record.day = static_cast<int16_t>(local.tm_mday);
  int64_t longSeconds;
  LongDateToSeconds(record, &longSeconds);
  Str255 text;
  LongDateString(longSeconds, kShortDate, text, nullptr);
  return UnicodeOf(text);
}

std::u16string SizeText(int64_t bytes) {
  constexpr const char* kUnits[] = {"bytes", "KB", "MB", "GB", "TB"};
  double size = static_cast<double>(bytes);
  size_t unit = 0;
  for (; size >= 999.5 && unit + 1 < std::size(kUnits); ++unit) size /= 1000;
  char text[32];
  std::snprintf(text, sizeof text, unit && size < 9.95 ? "%.1f %s" : "%.0f %s", size, kUnits[unit]);
  return {text, text + std::char_traits<char>::length(text)};
}

bool PassesFilters(const FSRef& ref, const LSItemInfo& info, const FSCatalogInfo& catalog,
                   const NavRules& rules) {
  const bool isWanted =
      info.isFolder || rules.types.empty() ||
      std::find(rules.types.begin(), rules.types.end(), info.type) != rules.types.end();
  if (!isWanted || !rules.filter) return isWanted;
  AEDesc desc;
  AECreateDesc("fsrf"_4, &ref, sizeof ref, &desc);
  return rules.filter(desc, {info.isFolder, catalog.finderInfo}, rules.userData);
}

// False: the item isn't listed.
bool DescribeItem(const FSRef& ref, const HFSUniStr255& name, const NavRules& rules,
                  NavItem* item) {
  item->ref = ref;
  item->name.assign(name.unicode, name.length);
  LSItemInfo info;
  if (LSCopyItemInfoForRef(ref, &info) != 0 || info.isInvisible) return false;
  if (info.isAlias && !(rules.options & kNavDontResolveAliases)) {
    Boolean isFolder, wasAlias;
    if (FSResolveAliasFile(&item->ref, true, &isFolder, &wasAlias) != 0 ||
        LSCopyItemInfoForRef(item->ref, &info) != 0)
      return false;
  }
  FSCatalogInfo catalog;
  if (FSGetCatalogInfo(item->ref, kListedFields, &catalog) != 0) return false;

  const bool isDocument =
      !info.isFolder || (info.isPackage && (rules.options & kNavSupportPackages));
  item->isFolder = !isDocument;
  item->canEnter = info.isFolder && (!isDocument || (rules.options & kNavAllowOpenPackages));
  item->canChoose = isDocument == (rules.kind != NavKind::kChooseFolder);
  item->date = DateText(catalog.contentModDate);
  if (!info.isFolder) item->size = SizeText(catalog.dataLogicalSize);
  // The other dialogs show all files, so that the user knows where he is.
  if (rules.kind != NavKind::kOpen && !info.isFolder) return true;
  return PassesFilters(item->ref, info, catalog, rules);
}

std::u16string NameOf(const FSRef& ref) {
  HFSUniStr255 name;
  if (FSGetCatalogInfo(ref, kCatNone, nullptr, &name) != 0) return {};
  return {name.unicode, name.length};
}

std::string MemoryPath() {
  FSRef folder;
  std::string path;
  const bool found =
      FSFindFolder(kUserDomain, "pref"_4, true, &folder) == 0 && FSRefMakePath(folder, &path) == 0;
  return found ? path + '/' + kMemoryName : std::string();
}

// Lines of key, window and folder.
std::vector<std::string> ReadMemoryLines() {
  std::string text;
  std::vector<std::string> lines;
  if (ReadWholeFile(MemoryPath(), &text) != 0) return lines;
  std::istringstream stream(text);
  for (std::string line; std::getline(stream, line);) lines.push_back(line);
  return lines;
}

}  // namespace

std::vector<NavItem> ListNavItems(const FSRef& folder, const NavRules& rules) {
  constexpr int32_t kAtOnce = 64;
  std::vector<NavItem> items;
  FSIterator iterator;
  if (FSOpenIterator(folder, &iterator) != 0) return items;
  std::vector<FSRef> refs(kAtOnce);
  std::vector<HFSUniStr255> names(kAtOnce);
  for (OSErr error = 0; error == 0;) {
    int32_t count;
    error = FSGetCatalogInfoBulk(iterator, kAtOnce, &count, kCatNone, nullptr, refs.data(),
                                 names.data());
    for (int32_t i = 0; i < count; ++i) {
      NavItem item;
      if (DescribeItem(refs[i], names[i], rules, &item)) items.push_back(std::move(item));
    }
  }
  FSCloseIterator(iterator);
  return items;
}

std::vector<NavPlace> NavPlacesAround(const FSRef& folder) {
  std::vector<NavPlace> places;
  for (FSRef at = folder;;) {
    places.push_back({at, NameOf(at)});
    const FSRef parent = ParentFolderOf(at);
    if (parent == at) break;
    at = parent;
  }
  FSRef place;
  places.emplace_back();
  for (const MountedVolume* volume : MountedVolumes())
    if (FSPathMakeRef(volume->root, &place) == 0) places.push_back({place, volume->name});
  places.emplace_back();
  const char* home = std::getenv("HOME");
  if (home && FSPathMakeRef(home, &place) == 0) places.push_back({place, u"Home"});
  if (FSFindFolder(kUserDomain, "docs"_4, false, &place) == 0)
    places.push_back({place, u"Documents"});
  return places;
}

FSRef FolderToBeginWith() {
  FSRef folder;
  const char* home = std::getenv("HOME");
  if (FSFindFolder(kUserDomain, "docs"_4, false, &folder) != 0 &&
      (!home || FSPathMakeRef(home, &folder) != 0))
    FSPathMakeRef("/", &folder);
  return folder;
}

FSRef ParentFolderOf(const FSRef& item) {
  FSRef parent;
  FSCatalogInfo info;
  const bool hasParent =
      FSGetCatalogInfo(item, kCatNone, nullptr, nullptr, nullptr, &parent) == 0 &&
      FSGetCatalogInfo(parent, kCatNodeID, &info) == 0;
  return hasParent ? parent : item;
}

bool IsExistingFolder(const FSRef& item) {
  FSCatalogInfo info;
  return FSGetCatalogInfo(item, kCatNodeFlags, &info) == 0 && (info.nodeFlags & kNodeFolder);
}

NavMemory RecallNavDialog(OSType key) {
  for (const std::string& line : ReadMemoryLines()) {
    std::istringstream fields(line);
    OSType lineKey;
    Rect window;
    std::string folder;
    if (fields >> std::hex >> lineKey >> std::dec >> window.top >> window.left >> window.bottom >>
            window.right &&
        lineKey == key && std::getline(fields >> std::ws, folder))
      return {window, folder};
  }
  return {};
}

void RememberNavDialog(OSType key, const NavMemory& memory) {
  if (memory.folder.find('\n') != memory.folder.npos) return;
  std::ostringstream line;
  line << std::hex << key << ' ' << std::dec;
  const std::string start = line.str();
  line << memory.window.top << ' ' << memory.window.left << ' ' << memory.window.bottom << ' '
       << memory.window.right << ' ' << memory.folder;
  std::string text;
  for (const std::string& other : ReadMemoryLines())
    if (!other.starts_with(start)) text += other + '\n';
  ReplaceWholeFile(MemoryPath(), text + line.str() + '\n');
}

}  // namespace zv
