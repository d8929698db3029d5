/*
 * Builds the lists that file dialogs show, and remembers how a dialog was left. ListNavItems walks
 * a folder in batches and hands the entries to DescribeItem, which follows aliases, works out what
 * the user may do with an item and leaves the last word to PassesFilters. The memories lie in one
 * text file in the preferences folder, which is read anew at each use and rewritten as a whole.
 * The order of its lines matters: NavPlaces reads them backwards to offer the folders used last.
 */
#include "platform/dialogs/nav_items.h"

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <ranges>
#include <sstream>

#include "platform/files/catalog.h"
#include "platform/files/date_time.h"
#include "platform/files/folders.h"
#include "platform/files/text_utils.h"
#include "platform/files/volumes.h"
#include "platform/files/whole_file.h"

namespace zv {
namespace {

constexpr char kMemoryName[] = "ZvClient File Dialogs";
// DescribeItem and PassesFilters read the catalog record that these bits fill, so a field used
// there must be asked for here.
constexpr uint32_t kListedFields =
    kCatNodeFlags | kCatContentModDate | kCatFinderInfo | kCatDataSize;

// Goes from seconds since 1904 to seconds since 1970 for localtime_r, then back through year,
// month and day for LongDateString. The day shown is thus the local one.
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
  // The limit is 999.5 and not 1000, as %.0f would round 999.5 up to "1000". So 999,500 bytes pass
  // through 999.5 KB and end as "1.0 MB".
  for (; size >= 999.5 && unit + 1 < std::size(kUnits); ++unit) size /= 1000;
  char text[32];
  // Above bytes, one decimal is kept below 9.95: 1,234 gives "1.2 KB", while 9,960 gives "10 KB"
  // and not "10.0 KB".
  std::snprintf(text, sizeof text, unit && size < 9.95 ? "%.1f %s" : "%.0f %s", size, kUnits[unit]);
  return {text, text + std::char_traits<char>::length(text)};
}

bool PassesFilters(const FSRef& ref, const LSItemInfo& info, const FSCatalogInfo& catalog,
                   const NavRules& rules) {
  // Folders pass whatever types are listed; otherwise the files below them would be out of reach.
  const bool isWanted =
      info.isFolder || rules.types.empty() ||
      std::find(rules.types.begin(), rules.types.end(), info.type) != rules.types.end();
  // The filter is asked about what has passed the type list, and can still refuse a folder.
  if (!isWanted || !rules.filter) return isWanted;
  AEDesc desc;
  AECreateDesc("fsrf"_4, &ref, sizeof ref, &desc);
  return rules.filter(desc, {info.isFolder, catalog.finderInfo}, rules.userData);
}

// False: the item isn't listed.
bool DescribeItem(const FSRef& ref, const HFSUniStr255& name, const NavRules& rules,
                  NavItem* item) {
  item->ref = ref;
  // Taken before an alias is followed, so the list shows the alias's own name beside the date and
  // size of its target.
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

  // A package counts as a document under kNavSupportPackages and as a folder otherwise. As a
  // document it can be entered with kNavAllowOpenPackages alone.
  const bool isDocument =
      !info.isFolder || (info.isPackage && (rules.options & kNavSupportPackages));
  item->isFolder = !isDocument;
  item->canEnter = info.isFolder && (!isDocument || (rules.options & kNavAllowOpenPackages));
  // The two sides agree for a document in an open or save dialog, and for a folder where a folder
  // is to be chosen.
  item->canChoose = isDocument == (rules.kind != NavKind::kChooseFolder);
  item->date = DateText(catalog.contentModDate);
  if (!info.isFolder) item->size = SizeText(catalog.dataLogicalSize);
  // The other dialogs show all files, so that the user knows where he is.
  if (rules.kind != NavKind::kOpen && !info.isFolder) return true;
  // Reached by files when opening, and by folders in each kind of dialog.
  return PassesFilters(item->ref, info, catalog, rules);
}

std::u16string NameOf(const FSRef& ref) {
  HFSUniStr255 name;
  if (FSGetCatalogInfo(ref, kCatNone, nullptr, &name) != 0) return {};
  return {name.unicode, name.length};
}

NavItem FolderItem(const FSRef& folder, const std::u16string& name) {
  return {.ref = folder, .name = name, .isFolder = true, .canEnter = true};
}

std::string MemoryPath() {
  FSRef folder;
  std::string path;
  // The preferences folder is made if there is none. An empty path means that it couldn't be had.
  const bool found =
      FSFindFolder(kUserDomain, "pref"_4, true, &folder) == 0 && FSRefMakePath(folder, &path) == 0;
  return found ? path + '/' + kMemoryName : std::string();
}

// By the keys of their dialogs, the latest one last. Each is a line of key, window and folder.
std::vector<std::pair<OSType, NavMemory>> ReadMemories() {
  std::string text;
  std::vector<std::pair<OSType, NavMemory>> memories;
  if (ReadWholeFile(MemoryPath(), &text) != 0) return memories;
  std::istringstream lines(text);
  for (std::string line; std::getline(lines, line);) {
    // An example is "646f6373 40 60 440 660 /tmp/My files": the key is hexadecimal, the window
    // decimal. The folder takes the rest of the line, so it may contain spaces. A line that lacks
    // a part is skipped.
    std::istringstream fields(line);
    OSType key;
    NavMemory memory;
    Rect& window = memory.window;
    if (fields >> std::hex >> key >> std::dec >> window.top >> window.left >> window.bottom >>
            window.right &&
        std::getline(fields >> std::ws, memory.folder))
      memories.emplace_back(key, memory);
  }
  return memories;
}

}  // namespace

std::vector<NavItem> ListNavItems(const FSRef& folder, const NavRules& rules) {
  constexpr int32_t kAtOnce = 64;
  std::vector<NavItem> items;
  FSIterator iterator;
  if (FSOpenIterator(folder, &iterator) != 0)
    return {{.name = u"This folder can't be read.", .isFolder = true}};
  std::vector<FSRef> refs(kAtOnce);
  std::vector<HFSUniStr255> names(kAtOnce);
  for (OSErr error = 0; error == 0;) {
    int32_t count;
    error = FSGetCatalogInfoBulk(iterator, kAtOnce, &count, kCatNone, nullptr, refs.data(),
                                 names.data());
    // The batch is handled before the loop tests the error, so items that come with the call that
    // ends the listing aren't lost.
    for (int32_t i = 0; i < count; ++i) {
      NavItem item;
      if (DescribeItem(refs[i], names[i], rules, &item)) items.push_back(std::move(item));
    }
  }
  FSCloseIterator(iterator);
  return items;
}

std::vector<NavItem> FolderAndThoseAbove(const FSRef& folder) {
  std::vector<NavItem> folders = {FolderItem(folder, NameOf(folder))};
  // ParentFolderOf gives a volume back unchanged, which ends the climb.
  for (FSRef at = folder, parent; (parent = ParentFolderOf(at)) != at; at = parent)
    folders.push_back(FolderItem(parent, NameOf(parent)));
  return folders;
}

std::vector<NavItem> NavPlaces() {
  constexpr size_t kLastUsed = 5;
  std::vector<NavItem> places;
  const auto add = [&places](const FSRef& folder, const std::u16string& name) {
    // The first entry for a folder stays, with its name: a home folder that turns up again among
    // the volumes is still "Home".
    if (std::ranges::find(places, folder, &NavItem::ref) == places.end())
      places.push_back(FolderItem(folder, name));
  };
  FSRef place;
  const char* home = std::getenv("HOME");
  if (home && FSPathMakeRef(home, &place) == 0) add(place, u"Home");
  for (const OSType type : {"desk"_4, "docs"_4, "down"_4})
    if (FSFindFolder(kUserDomain, type, false, &place) == 0) add(place, NameOf(place));
  for (const MountedVolume* volume : MountedVolumes())
    if (FSPathMakeRef(volume->root, &place) == 0) add(place, volume->name);
  // The limit counts from here. With 6 places so far the list ends at 11. Remembered folders that
  // are gone or listed already don't use up a place.
  const size_t count = places.size();
  for (const auto& [key, memory] : ReadMemories() | std::views::reverse)
    if (places.size() < count + kLastUsed && FSPathMakeRef(memory.folder, &place) == 0)
      add(place, NameOf(place));
  return places;
}

FSRef FolderToBeginWith() {
  FSRef folder;
  const char* home = std::getenv("HOME");
  // Home is tried when there is no documents folder, and the root when that fails too.
  if (FSFindFolder(kUserDomain, "docs"_4, false, &folder) != 0 &&
      (!home || FSPathMakeRef(home, &folder) != 0))
    FSPathMakeRef("/", &folder);
  return folder;
}

FSRef ParentFolderOf(const FSRef& item) {
  FSRef parent;
  FSCatalogInfo info;
  // A reference to a parent isn't enough; it must also lead to something that the catalog knows.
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
  for (const auto& [known, memory] : ReadMemories())
    if (known == key) return memory;
  return {};
}

void RememberNavDialog(OSType key, const NavMemory& memory) {
  // A memory is one line of the file, so a folder with a line break in its path isn't remembered.
  // What the key had before stays.
  if (memory.folder.find('\n') != memory.folder.npos) return;
  auto memories = ReadMemories();
  // Taking out the old entry and adding the new one at the end keeps one line for the key and the
  // latest one last.
  std::erase_if(memories, [key](const auto& known) { return known.first == key; });
  memories.emplace_back(key, memory);
  std::ostringstream text;
  for (const auto& [known, kept] : memories)
    text << std::hex << known << std::dec << ' ' << kept.window.top << ' ' << kept.window.left
         << ' ' << kept.window.bottom << ' ' << kept.window.right << ' ' << kept.folder << '\n';
  ReplaceWholeFile(MemoryPath(), text.str());
}

}  // namespace zv
